#pragma once
// Small helpers of the payroll service code: parsing of names and values, numbered message arguments, a guard for
// online work, and two company settings.
#include "api.h"
#include "foundation/payrolltracking.h"
#include "host/corekit/tstring.h"

#include <concepts>
#include <cstdint>
#include <vector>

PAYROLL_API bool ApplySickAccrualFix();

// How many banking days direct deposit and tax payments need: 2, unless the company has another model and the switch
// EnableNextDayPayroll is on.
PAYROLL_API std::int32_t GetFundingModelFromDB();
// Stores the funding model that the service sent, such as "5D", if that switch is on. Returns false if the write
// failed.
bool ProcessFundingModel(const Util::TString& model);

// Copies the value after the first occurrence of `name` and the next "=": in quotes, or up to the next "&". Without an
// "&" it ends at a space, without a space at "<", and without that at ">". Returns false and leaves `value` unchanged
// if there is none or it doesn't fit.
PAYROLL_API bool GetNamedValue(const char* text, const char* name, char* value, std::int32_t size);

// Extracts field n, counted from 0. An empty field is found only with `keepSpaces`, and only if more text follows it.
PAYROLL_API bool GetDelimitedField(const Util::TString& source, std::int32_t n, char separator, Util::TString& out,
                                   bool keepSpaces);

// Replaces "%1" to "%9". Inserted text is not searched again, and a number without a text is left unchanged.
PAYROLL_API void FillNumberedArgs(Util::TString& out, const Util::TString& message,
                                  const std::vector<const char*>& texts);
template <std::convertible_to<const char*>... Texts>
void FormatNumberedArgs(Util::TString& out, Util::TString message, const Texts&... texts) {
    FillNumberedArgs(out, message, {static_cast<const char*>(texts)...});
}

// Appends as much of `source` as fits into a destination of `size` bytes.
PAYROLL_API char* CopyBlockCat(char* destination, const char* source, std::int32_t size);

// A connection of the online libraries; it frees itself.
class OnlineConnection {
public:
    virtual void Release(std::int32_t) = 0;

protected:
    ~OnlineConnection() = default;
};

// On destruction, releases `connection` and closes the internet connection.
class PAYROLL_API OnlineConnectionGuard {
public:
    OnlineConnectionGuard() = default;
    ~OnlineConnectionGuard();
    OnlineConnectionGuard(const OnlineConnectionGuard&) = delete;
    OnlineConnectionGuard& operator=(const OnlineConnectionGuard&) = delete;

    OnlineConnection* connection = nullptr;
};

inline constexpr std::uint32_t ZNXStatusText = 1;

// The data that the network library passes with ZNXStatusText: a text and the buffer to copy it to.
struct ZNXCallbackData {
    std::uint64_t reserved = 0;
    char* destination = nullptr;
    std::uint64_t size = 0; // of the destination
    const char* text = nullptr;
};
PAYROLL_API std::uint32_t ZNXCallback(std::uint32_t status, ZNXCallbackData* data);
