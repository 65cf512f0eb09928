#pragma once
// Books the fees for direct deposits to vendors, as checks to the payroll service. The service reports a fee again
// under the same reference when payments are repeated or voided, and its check is then rewritten.
//
// Results are negative on failure, and nothing is stored then.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/filingbridge/billpayment.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <memory>
#include <string>

class CCheck;

class PAYROLL_API DD4VFeeManager {
public:
    using FeeType = FileAndPayFeeTypes::FeeTypesEnum;

    static HRESULT RecordFeeTxn(const std::string& reference, DateType32 date, BalType amount, BalType salesTax,
                                FeeType type, std::int16_t deposits);

    // Asks the user for the account that the fees are paid from, if there is none. Does nothing inside a host
    // transaction, since other users would wait for the answer. Returns false if a read or a write failed.
    static bool AskForMissingAccount();
    // Returns S_FALSE and writes no check if an account or the payee is missing, as when the user declines to choose
    // the account.
    static HRESULT CreateNewFeeTxn(const std::string& reference, DateType32 date, BalType amount, BalType salesTax,
                                   FeeType type, std::int16_t deposits);
    // Returns null if there is none, and also if the search failed, which counts as a failed read.
    static std::unique_ptr<CCheck> FindMatchingFeeTxn(const std::string& reference);
    static HRESULT AdjustFeeTxnForVoids(CCheck* check, BalType amount, BalType salesTax, FeeType type,
                                        std::int16_t deposits);
};
