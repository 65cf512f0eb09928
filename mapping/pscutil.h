#pragma once
// Converts values of the company file to OFX values and back. Plain texts are converted in foundation/ofxtext.h.
#include "foundation/ofxtext.h"
#include "host/corekit/baltype.h"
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

// --- names

// The qualified name, an account's without its number; the marker for none.
OEString VXListElementToOfxName(const CAbstractEdListElement& element);
OEString VXAccountToOfxName(const CAccnt& account);

// --- amounts and dates

OEPayrollAmount VXBalTypeToOfxPayrollAmount(const BalType& amount);
BalType OfxPayrollAmountToVXBalType(const OEPayrollAmount& amount);
TimeType OfxPayrollAmountToVXTime(const OEPayrollAmount& hours);
OEPayrollDateTime VXDateToOfxPayrollDateTime(DateType32 date);
DateType32 OfxPayrollDateTimeToVXDate(const OEDateTimeBase& date); // the day as it is shown there

std::int16_t DateToQuarterNumber(DateType32 date); // 1 to 4; the null date means today
// Its first or last day. For any other quarter only the year is set.
DateType32& GetQuarterDateOfCurrentYear(DateType32& date, std::uint16_t quarter, bool last);

// --- codes

// What a value is called here and there. A table ends with 0xFFFF on both sides.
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

// Returns false if the key is not in the table; `result` is then the default.
bool LookupPairTable(bool toOfx, const OfxPair* table, std::int32_t key, std::uint16_t byDefault,
                     std::uint16_t& result);

OETaxFormLine VXW2TrackingToOfxTaxFormLine(W2TrackingTypeType tracking); // 0, and an error in the log, without one
W2TrackingTypeType OfxTaxFormLineToVXW2Tracking(OETaxFormLine line);
constexpr std::uint16_t VXW2TrackingToOfxW2TaxTrackCode(W2TrackingTypeType tracking) {
    return static_cast<std::uint16_t>(tracking);
}
constexpr std::uint16_t VXDDAccountTypeToOfx(std::int16_t kind) {
    return kind == DepositToChecking || kind == DepositToSavings ? kind : 0;
}

// --- accounts that are paid to by direct deposit

// These two are null when they could not be made, which is reported.
std::unique_ptr<OEBankAccount> VXBankAccountToOfx(Util::TextView routingNumber, Util::TextView accountNumber,
                                                  std::int16_t kind);
std::unique_ptr<OEDirectDepositAccount> VXDirectDepositAccountInfoToOfx(
    const BalType& amount, Util::TextView name, Util::TextView routingNumber, Util::TextView accountNumber,
    std::int16_t kind);
// Sets what the account carries. False = a number is longer than its field: it would be another one, and nothing was
// set.
bool OfxDirectDepositAccountToVX(const OEDirectDepositAccount& from, DirDepAcctTag& to);
