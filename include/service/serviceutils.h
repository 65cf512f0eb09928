#pragma once
// Small things that the payroll service code shares: texts of names and values, numbered arguments of messages, the
// guard around online work, and two company settings.
#include "api.h"
#include "foundation/payrolltracking.h"
#include "host/corekit/tstring.h"

#include <concepts>
#include <cstdint>
#include <vector>

PAYROLL_API bool ApplySickAccrualFix();

// How many banking days direct deposit and tax payments need; 2 unless the company has another model.
PAYROLL_API std::int32_t GetFundingModelFromDB();
// Keeps the model that the service has sent, "5D" and the like.
void ProcessFundingModel(const Util::TString& model);

// The value behind the first occurrence of `name` and the next "=": in quotes, or up to "&", a space, "<" or ">".
// False, with `value` untouched, when there is none or it doesn't fit.
PAYROLL_API bool GetNamedValue(const char* text, const char* name, char* value, std::int32_t size);

// Field n, from 0. An empty field counts only with `keepSpaces`, and only when more text follows it.
PAYROLL_API bool GetDelimitedField(const Util::TString& source, std::int32_t n, char separator, Util::TString& out,
                                   bool keepSpaces);

// Fills in "%1" to "%9". What is filled in is not searched again; a number without a text stays as it is.
PAYROLL_API void FillNumberedArgs(Util::TString& out, const Util::TString& message,
                                  const std::vector<const char*>& texts);
template <std::convertible_to<const char*>... Texts>
void FormatNumberedArgs(Util::TString& out, Util::TString message, const Texts&... texts) {
    FillNumberedArgs(out, message, {static_cast<const char*>(texts)...});
}

// Appends as much of `source` as a destination of that size has room for.
PAYROLL_API char* CopyBlockCat(char* destination, const char* source, std::int32_t size);

// A connection of the online libraries; it frees itself.
class OnlineConnection {
public:
    virtual void Release(std::int32_t) = 0;

protected:
    ~OnlineConnection() = default;
};

// Ends the internet connection, and the connection object that it was given, at the end of online work.
class PAYROLL_API OnlineConnectionGuard {
public:
    OnlineConnectionGuard() = default;
    ~OnlineConnectionGuard();
    OnlineConnectionGuard(const OnlineConnectionGuard&) = delete;
    OnlineConnectionGuard& operator=(const OnlineConnectionGuard&) = delete;

    OnlineConnection* connection = nullptr;
};

// What the network library hands over with status 1: a text, and where it goes.
struct ZNXCallbackData {
    std::uint64_t reserved = 0;
    char* destination = nullptr;
    std::uint64_t size = 0; // of the destination
    const char* text = nullptr;
};
PAYROLL_API std::uint32_t ZNXCallback(std::uint32_t status, ZNXCallbackData* data);
