#include "mapping/pscutil.h"

#include "host/corekit/log.h"
#include "host/ledgerentries/account.h"
#include "host/wagecalc/employee.h"
#include "host/windows/characters.h"
#include "mapping/fieldwriter.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <string>
#include <string_view>

// --- names

OEString VXListElementToOfxName(const CAbstractEdListElement& element) {
    return element.IsValid() ? TextOrNoValue(element.GetQualifiedName()) : OEString(ofx::NoValue);
}

OEString VXAccountToOfxName(const CAccnt& account) {
    return account.IsValid() ? TextOrNoValue(account.GetQualifiedNameNoANum()) : OEString(ofx::NoValue);
}

// --- amounts and dates

OEPayrollAmount VXBalTypeToOfxPayrollAmount(const BalType& amount) {
    OEPayrollAmount result;
    if (amount.IsEmpty()) {
        result.SetEmpty();
        return result;
    }
    const auto decimals = static_cast<std::int16_t>(
        BaltypeLimits::GetLimit(amount.IsQuantity() ? BaltypeLimits::QuantityDecimals : BaltypeLimits::DollarDecimals));
    result = OEPayrollAmount(0, OEPrecisionInteger(amount.HasValue() ? amount.value : 0, decimals));
    result.SetDollar(!amount.IsQuantity());
    result.SetPercent(amount.IsPercentage());
    return result;
}

BalType OfxPayrollAmountToVXBalType(const OEPayrollAmount& amount) {
    if (amount.IsEmpty()) return {BalType::NoValue, 0};
    BalType result =
        BalFromDecimal(amount.GetDigits(), amount.GetDecimals(), amount.IsDollar() ? BalDollar : BalQuantity);
    if (amount.IsPercent()) result.flags |= BalType::Percentage;
    return amount.GetSign() == 1 ? result : -result;
}

TimeType OfxPayrollAmountToVXTime(const OEPayrollAmount& hours) {
    return BalType2TimeType(OfxPayrollAmountToVXBalType(hours));
}

OEPayrollDateTime VXDateToOfxPayrollDateTime(DateType32 date) {
    OEPayrollDateTime result;
    if (date.IsZero()) return result;
    result.SetDate(date.GetFullYear(), date.GetMonth(), date.GetDay());
    result.SetTimeZone("PST", 0, 0);
    return result;
}

DateType32 OfxPayrollDateTimeToVXDate(const OEDateTimeBase& date) {
    return date.IsEmpty() ? DateType32() : DateType32(date.GetMonth(), date.GetDay(), date.GetFullYear());
}

std::int16_t DateToQuarterNumber(DateType32 date) {
    const DateType32 first = QuarterToDate(DateToQuarter(date.IsZero() ? GetSystemDate() : date), FirstDayOfPeriod);
    return static_cast<std::int16_t>(first.GetMonth() % 3 == 1 ? (first.GetMonth() + 2) / 3 : 0);
}

DateType32& GetQuarterDateOfCurrentYear(DateType32& date, std::uint16_t quarter, bool last) {
    const std::int32_t year = GetSystemDate().GetFullYear();
    if (quarter >= 1 && quarter <= 4) date = QuarterToDate(year * 4 + quarter - 1, last);
    else date.Set(date.GetMonth(), date.GetDay(), year);
    return date;
}

// --- codes

namespace {

constexpr std::uint16_t endOfTable = 0xFFFF;

// The W-2 tracking types that have a line on tax forms. From 45 to 99 both count up together.
constexpr OfxPair taxFormLines[] = {
    {0, 0},
    {1, 1},
    {2, 2},
    {3, 3},
    {4, 4},
    {6, 5},
    {7, 6},
    {8, 7},
    {9, 8},
    {10, 9},
    {11, 10},
    {12, 11},
    {13, 12},
    {14, 13},
    {15, 14},
    {17, 15},
    {19, 16},
    {29, 17},
    {endOfTable, endOfTable},
};
constexpr std::int32_t firstInStep = 45;
constexpr std::int32_t lastInStep = 99;
constexpr std::int32_t stepBetween = 27;

} // namespace

const OfxPair ofxFederalTaxPaymentFrequencies[] = {{1, 1}, {2, 2}, {3, 0}, {4, 3}, {endOfTable, endOfTable}};
const OfxPair ofxSpecialPayItemTypes[] = {
    {1, 0},   {2, 1},   {3, 2},   {4, 3},   {5, 4},
    {6, 5},   {7, 6},   {8, 7},   {9, 8},   {10, 9},
    {11, 10}, {12, 11}, {13, 12}, {14, 13}, {endOfTable, endOfTable}};
const OfxPair ofxPayPeriods[] = {
    {365, 0}, {52, 1}, {26, 2}, {24, 3}, {12, 4}, {4, 5}, {1, 6}, {endOfTable, endOfTable}};
const OfxPair ofxEmployeeTypes[] = {{0, 0}, {1, 1}, {2, 2}, {3, 3}, {4, 4}, {endOfTable, endOfTable}};
const OfxPair ofxSeasonalTypes[] = {{0, 0}, {1, 1}, {2, 2}, {endOfTable, endOfTable}};
const OfxPair ofxGenders[] = {{0, 0}, {1, 1}, {2, 2}, {endOfTable, endOfTable}};
const OfxPair ofxFederalFilingStatuses[] = {{1, 1}, {3, 2}, {5, 3}, {endOfTable, endOfTable}};
const OfxPair ofxAccrualPeriods[] = {
    {AccruesAtYearStart, 0}, {AccruesEveryPaycheck, 1}, {AccruesEveryHour, 2}, {endOfTable, endOfTable}};

bool LookupPairTable(bool toOfx, const OfxPair* table, std::int32_t key, std::uint16_t byDefault,
                     std::uint16_t& result) {
    result = byDefault;
    if (!table) return false;
    for (; (toOfx ? table->vx : table->ofx) != endOfTable; ++table) {
        if ((toOfx ? table->vx : table->ofx) != key) continue;
        result = toOfx ? table->ofx : table->vx;
        return true;
    }
    return false;
}

std::uint16_t VXCodeToOfx(const OfxPair* table, std::int32_t value, std::uint16_t byDefault, Log::Format error) {
    std::uint16_t result = 0;
    if (!LookupPairTable(true, table, value, byDefault, result)) Log::Error(error);
    return result;
}

std::int16_t OfxCodeToVX(const OfxPair* table, std::uint16_t value, std::uint16_t byDefault, Log::Format error) {
    std::uint16_t result = 0;
    if (!LookupPairTable(false, table, value, byDefault, result)) Log::Error(error);
    return static_cast<std::int16_t>(result);
}

bool HasTaxFormLine(W2TrackingTypeType tracking) {
    OETaxFormLine line = 0;
    return (tracking >= firstInStep && tracking <= lastInStep) ||
           LookupPairTable(true, taxFormLines, tracking, 0, line);
}

OETaxFormLine VXW2TrackingToOfxTaxFormLine(W2TrackingTypeType tracking) {
    if (tracking >= firstInStep && tracking <= lastInStep) return static_cast<OETaxFormLine>(tracking - stepBetween);
    return VXCodeToOfx(taxFormLines, tracking, 0, "PS_ERROR: Cannot convert VX w2 tracking type to OFX TAXFORMLINE\n");
}

W2TrackingTypeType OfxTaxFormLineToVXW2Tracking(OETaxFormLine line) {
    if (line >= firstInStep - stepBetween && line <= lastInStep - stepBetween) return line + stepBetween;
    return OfxCodeToVX(taxFormLines, line, 0, "PS_ERROR: Cannot convert OFX TAXFORMLINE to VX w2 tracking type.\n");
}

// --- accounts that are paid to by direct deposit

std::unique_ptr<OEBankAccount> VXBankAccountToOfx(Util::TextView routingNumber, Util::TextView accountNumber,
                                                  std::int16_t kind) {
    auto bank = NEW_OFX(BankAccount);
    if (!bank) return nullptr;
    const FieldWriter write(*bank);
    write.Text<&OEBankAccount::SetBankID>(routingNumber);
    write.Text<&OEBankAccount::SetAccountID>(accountNumber);
    write.Number<&OEBankAccount::SetAccountType>(VXDDAccountTypeToOfx(kind));
    return bank;
}

std::unique_ptr<OEDirectDepositAccount> VXDirectDepositAccountInfoToOfx(
    const BalType& amount, Util::TextView name, Util::TextView routingNumber, Util::TextView accountNumber,
    std::int16_t kind) {
    auto account = NEW_OFX_NAMED(DirectDepositAccount, DDAccount);
    auto bank = account ? VXBankAccountToOfx(routingNumber, accountNumber, kind) : nullptr;
    if (!bank) return nullptr;
    const FieldWriter write(*account);
    write.Text<&OEDirectDepositAccount::SetAccountName>(name);
    write.Amount<&OEDirectDepositAccount::SetAmount>(amount);
    write.Child<&OEDirectDepositAccount::SetBankAccountTo>(std::move(bank));
    return account;
}

namespace {

// A field that the text fills has no terminator. A longer text is cut before the first character that doesn't fit.
template <std::size_t Size>
void SetField(char (&field)[Size], const OEString& text) {
    const std::string_view kept = FirstBytes(std::string_view(text.GetText(), text.GetLength()), Size);
    std::fill(std::ranges::copy(kept, field).out, std::end(field), '\0');
}

template <std::size_t Size>
bool Fits(const OEString& number, const char (&)[Size]) {
    return number.GetLength() <= Size;
}

} // namespace

bool OfxDirectDepositAccountToVX(const OEDirectDepositAccount& from, DirDepAcctTag& to) {
    const OEBankAccount* const bank = from.GetBankAccountTo();
    if (bank) {
        const OEString routingNumber = ReadOfxText(bank->GetBankID());
        const OEString accountNumber = ReadOfxText(bank->GetAccountID());
        if (!Fits(routingNumber, to.routingNumber) || !Fits(accountNumber, to.accountNumber)) return false;
        if (bank->ValidateTag(OE_ID_BANKID)) SetField(to.routingNumber, routingNumber);
        if (bank->ValidateTag(OE_ID_ACCTID)) SetField(to.accountNumber, accountNumber);
        if (bank->ValidateTag(OE_ID_ACCTTYPE)) {
            const std::uint16_t kind = bank->GetAccountType();
            to.kind = kind == DepositToChecking || kind == DepositToSavings ? static_cast<std::int16_t>(kind) : -1;
        }
    }
    if (from.ValidateTag(OE_ID_HALVPS_ACCTNAME)) SetField(to.name, ReadOfxText(from.GetAccountName()));
    if (from.ValidateTag(OE_ID_HALVPS_AMT)) to.amount = OfxPayrollAmountToVXBalType(from.GetAmount());
    return true;
}
