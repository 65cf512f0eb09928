#include "host/wagecalc/codes.h"

#include "host/companysettings/prefs.h"
#include "host/wagecalc/employee.h"

#include <algorithm>
#include <cctype>
#include <span>
#include <string>

namespace {
struct Code {
    std::int32_t number;
    const char* name;
};

constexpr Code filingStatuses[] = {
    {0, "SINGLE"}, {1, "MARRIED"}, {2, "JOINTLY"}, {3, "HEADOFHOUSE"}, {4, "WIDOWED"},  {5, "A"},
    {6, "B"},      {7, "C"},       {8, "D"},       {9, "E"},           {10, "DEFAULT"}, {11, "X"}};
constexpr Code payPeriods[] = {
    {PaidDaily, "Daily"},       {PaidWeekly, "Weekly"},
    {PaidBiweekly, "Biweekly"}, {PaidSemimonthly, "Semimonthly"},
    {PaidMonthly, "Monthly"},   {PaidQuarterly, "Quarterly"},
    {PaidYearly, "Yearly"}};
constexpr Code accrualTypes[] = {{AccruesAtYearStart, "Beginning of year"},
                                 {AccruesEveryPaycheck, "Every paycheck"},
                                 {AccruesEveryHour, "Every hour"}};
constexpr Code accountKinds[] = {{DepositToChecking, "CHECKING"}, {DepositToSavings, "SAVINGS"}};

Util::TString NameIn(std::span<const Code> codes, std::int32_t number) {
    const auto found = std::ranges::find(codes, number, &Code::number);
    return found == codes.end() ? "" : found->name;
}
} // namespace

Util::TString FilingStatusName(std::int32_t status) { return NameIn(filingStatuses, status); }

Util::TString PayPeriodName(std::int32_t periods) { return NameIn(payPeriods, periods); }

Util::TString AccrualTypeName(std::int32_t type) { return NameIn(accrualTypes, type); }

Util::TString DepositAccountKindName(std::int32_t kind) { return NameIn(accountKinds, kind); }

Util::TString Masked(Util::TextView number) {
    std::string masked(number);
    constexpr std::int32_t charactersShown = 4;
    std::int32_t shown = charactersShown;
    for (auto c = masked.rbegin(); c != masked.rend(); ++c) {
        if (std::isalnum(static_cast<unsigned char>(*c)) && shown-- <= 0) *c = 'X';
    }
    return masked;
}
