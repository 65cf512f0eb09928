#pragma once
// What a payroll update has brought from the payroll service: how many records of each kind were changed or deleted.
#include "host/ofxmodel/amount.h"
#include "exchange/summarydata.h"

#include <cstdint>

class OEPayCheck;
class OEPayrollTxMod;
class OEPayrollUpdateData;
class OEPayrollUpdateRs;

class PAYROLL_API CPayrollUpdateResponseSummary : public CWendraSummaryData {
public:
    CPayrollUpdateResponseSummary() : CWendraSummaryData(UpdateResponseSummary) {}

    // The objects belong to the reply, which must live as long as they are read here. Either may be missing.
    void SetResponse(OEPayrollUpdateData* data, OEPayrollUpdateRs* response);
    void ForgetResponse() { // the counts stay
        data_ = nullptr;
        response_ = nullptr;
    }
    bool Calculate() override;

    // Notices about direct deposits, counted by themselves; null outside.
    OEPayrollTxMod* GetDirectDepositTx(std::uint32_t index) const;
    std::uint16_t GetDirectDepositTxCount() const { return directDepositTxs_; }
    std::uint16_t GetUnrecordedPaycheckCount() const { return unrecordedPaychecks_; }
    OEPayrollUpdateData* GetUpdateData() const { return data_; }
    OEPayrollUpdateRs* GetUpdateResponse() const { return response_; }

    static OEPayrollAmount GetPaycheckAmount(const OEPayCheck& paycheck); // with what was deposited
    static bool IsUnrecordedPaycheck(const OEPayCheck& paycheck); // the service has it, the company file does not

private:
    OEPayrollUpdateData* data_ = nullptr;
    OEPayrollUpdateRs* response_ = nullptr;
    std::uint16_t directDepositTxs_ = 0;
    std::uint16_t unrecordedPaychecks_ = 0;
};
