#pragma once
// Converts values of the company file to OFX values and back. Plain texts are converted in foundation/ofxtext.h.
#include "foundation/ofxtext.h"
#include "host/corekit/baltype.h"
#include "host/corekit/log.h"
#include "host/corekit/timetype.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"
#include "host/ofxmodel/amount.h"
#include "host/ofxmodel/codes.h"
#include "host/ofxmodel/datetime.h"
#include "host/ofxmodel/string.h"

#include <cstdint>
#include <memory>

class CAbstractEdListElement;
class CAccnt;
class OEBankAccount;
class OEDirectDepositAccount;
struct DirDepAcctTag;

// The check number of a transaction that is still to be printed.
inline constexpr char ofxToBePrinted[] = "TOPRINT";

// --- names

// Returns the qualified name (an account's without its number), or the no-value marker.
OEString VXListElementToOfxName(const CAbstractEdListElement& element);
OEString VXAccountToOfxName(const CAccnt& account);

// Whether a downloaded name replaces a record's account, agency or class: `found` was found for it, or it is a marker,
// which removes the old one. A name for which the user chose no record leaves the old one alone.
template <class Record>
bool ReplacesRecord(const Record& found, const OEString& name) {
    return found.IsValid() || ReadOfxText(name).IsEmpty();
}

// --- amounts and dates

OEPayrollAmount VXBalTypeToOfxPayrollAmount(const BalType& amount);
BalType OfxPayrollAmountToVXBalType(const OEPayrollAmount& amount);
TimeType OfxPayrollAmountToVXTime(const OEPayrollAmount& hours);
OEPayrollDateTime VXDateToOfxPayrollDateTime(DateType32 date);
DateType32 OfxPayrollDateTimeToVXDate(const OEDateTimeBase& date); // the day as it is shown there

std::int16_t DateToQuarterNumber(DateType32 date); // 1 to 4; the null date means today
// Returns the quarter's first or last day. For a quarter outside 1 to 4 only the year is set.
DateType32& GetQuarterDateOfCurrentYear(DateType32& date, std::uint16_t quarter, bool last);

// --- codes

// Pairs a value of the company file with its OFX value. A table ends with 0xFFFF on both sides.
struct OfxPair {
    std::uint16_t vx;
    std::uint16_t ofx;
};
extern const OfxPair ofxFederalTaxPaymentFrequencies[];
extern const OfxPair ofxSpecialPayItemTypes[];
extern const OfxPair ofxPayPeriods[];
extern const OfxPair ofxEmployeeTypes[];
extern const OfxPair ofxSeasonalTypes[];
extern const OfxPair ofxGenders[];
extern const OfxPair ofxFederalFilingStatuses[];
extern const OfxPair ofxAccrualPeriods[];

// Returns false if the key is not in the table; `result` is then the default.
bool LookupPairTable(bool toOfx, const OfxPair* table, std::int32_t key, std::uint16_t byDefault,
                     std::uint16_t& result);
// These translate a value with a pair table. For an unknown value they log the error and return the default.
std::uint16_t VXCodeToOfx(const OfxPair* table, std::int32_t value, std::uint16_t byDefault, Log::Format error);
std::int16_t OfxCodeToVX(const OfxPair* table, std::uint16_t value, std::uint16_t byDefault, Log::Format error);

// Logs an error and returns 0 for an unknown value.
OETaxFormLine VXW2TrackingToOfxTaxFormLine(W2TrackingTypeType tracking);
W2TrackingTypeType OfxTaxFormLineToVXW2Tracking(OETaxFormLine line);
bool HasTaxFormLine(W2TrackingTypeType tracking);
constexpr std::uint16_t VXW2TrackingToOfxW2TaxTrackCode(W2TrackingTypeType tracking) {
    return static_cast<std::uint16_t>(tracking);
}
constexpr std::uint16_t VXDDAccountTypeToOfx(std::int16_t kind) {
    return kind == DepositToChecking || kind == DepositToSavings ? kind : 0;
}

// --- accounts that are paid to by direct deposit

// These two report a failure and return null.
std::unique_ptr<OEBankAccount> VXBankAccountToOfx(Util::TextView routingNumber, Util::TextView accountNumber,
                                                  std::int16_t kind);
std::unique_ptr<OEDirectDepositAccount> VXDirectDepositAccountInfoToOfx(
    const BalType& amount, Util::TextView name, Util::TextView routingNumber, Util::TextView accountNumber,
    std::int16_t kind);
// Sets the fields that the OFX account carries. Returns false and sets nothing if a number is longer than its field,
// since a truncated number would identify another account.
bool OfxDirectDepositAccountToVX(const OEDirectDepositAccount& from, DirDepAcctTag& to);
