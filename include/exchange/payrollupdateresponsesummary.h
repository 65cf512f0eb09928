#pragma once
// What a payroll update has brought from the payroll service: how many records of each kind were changed or deleted.
#include "exchange/summarydata.h"
#include "host/ofxmodel/amount.h"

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
        m_data = nullptr;
        m_response = nullptr;
    }
    bool Calculate() override;

    // Notices about direct deposits, counted by themselves; null outside.
    OEPayrollTxMod* GetDirectDepositTx(std::uint32_t index) const;
    std::uint16_t GetDirectDepositTxCount() const { return m_directDepositTxs; }
    std::uint16_t GetUnrecordedPaycheckCount() const { return m_unrecordedPaychecks; }
    OEPayrollUpdateData* GetUpdateData() const { return m_data; }
    OEPayrollUpdateRs* GetUpdateResponse() const { return m_response; }

    static OEPayrollAmount GetPaycheckAmount(const OEPayCheck& paycheck); // with what was deposited
    static bool IsUnrecordedPaycheck(const OEPayCheck& paycheck); // the service has it, the company file does not

private:
    OEPayrollUpdateData* m_data = nullptr;
    OEPayrollUpdateRs* m_response = nullptr;
    std::uint16_t m_directDepositTxs = 0;
    std::uint16_t m_unrecordedPaychecks = 0;
};
