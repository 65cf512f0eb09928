#pragma once
// Small operations that several subsystems share.
#include "api.h"
#include "host/hostbase/enums.h"

#include <cstddef>
#include <cstdint>

// Without `all`, counts only the active employees. Returns 0 if the query fails.
PAYROLL_API std::int32_t GetNumberEmployees(bool all);

bool IsStateExcluded(VxEnumerations::StateType state); // from the payroll service

// Writes an entry of textlist::TimedLogLines to the trace log, with the current date and time.
void PayrollDebugPrintWithTime(std::int16_t entry);

// Both return the buffer. The text is truncated to its size.
char* LongToString(std::int32_t number, char* buffer, std::size_t size);
char* ShortToString(std::int16_t number, char* buffer, std::size_t size);

// A reader of INI files that trims nothing and takes ";" as the start of a comment anywhere in a line.
//
// Gets the value of a key in the first section whose name begins with `section`, or else `fallback`. Letter case is
// ignored. Returns the length of `out`.
PAYROLL_API std::uint32_t GetPrivateProfileStringVX(const char* section, const char* key, const char* fallback,
                                                    char* out, std::uint32_t size, const char* file);
// Gets the section names, each followed by a zero, and one more zero. Returns the characters written without that last
// zero, or `size` - 2 if the names were truncated.
PAYROLL_API std::uint32_t GetPrivateProfileSectionNamesVX(char* out, std::uint32_t size, const char* file);

// Entry points for developers that hosts may call. They do nothing.
PAYROLL_API void PSWriteDebugFlag(const char* key, const char* value);
PAYROLL_API void ShowWendraTestRunner();
