#pragma once
// Summarizes a payroll update from the service: how many records of each kind were changed or deleted.
#include "exchange/summarydata.h"
#include "host/ofxmodel/amount.h"

#include <cstdint>
#include <set>

class OEPayCheck;
class OEPayrollTxMod;
class OEPayrollUpdateData;
class OEPayrollUpdateRs;

class PAYROLL_API CPayrollUpdateResponseSummary : public CWendraSummaryData {
public:
    CPayrollUpdateResponseSummary() : CWendraSummaryData(UpdateResponseSummary) {}

    // What the company does not take from an update. It is not counted as changed.
    struct Skipped {
        bool records; // company information, employees, payroll items and paychecks
        bool payrollTxs;
        bool depositsOnly; // paychecks for which HasDepositsOnly returns true
    };

    // The reply owns the objects and must stay alive while they are used here. Either may be null.
    void SetResponse(OEPayrollUpdateData* data, OEPayrollUpdateRs* response, Skipped skipped = {});
    void ForgetResponse() { // keeps the counts
        m_data = nullptr;
        m_response = nullptr;
    }
    bool Calculate() override;

    // Direct deposit notices, which are counted separately. Returns null if the index is out of range.
    OEPayrollTxMod* GetDirectDepositTx(std::uint32_t index) const;
    std::uint16_t GetDirectDepositTxCount() const { return m_directDepositTxs; }
    std::uint16_t GetUnrecordedPaycheckCount() const { return m_unrecordedPaychecks; }
    std::uint16_t GetUnrecordedVoidCount() const { return m_unrecordedVoids; }
    // Whether the company file rightly lacks the paycheck: it is void, or the company has deleted it, and the service
    // did not know that yet when it sent the update. If the log of deletions cannot be read, this is true of every
    // paycheck that the company file lacks.
    bool NeedsNoRecord(const OEPayCheck& paycheck) const;
    bool KnowsDeletions() const { return m_knowsDeletions; }
    bool LeavesOutPaychecks() const { return m_skipped.records; } // the company file has taken none of them
    OEPayrollUpdateData* GetUpdateData() const { return m_data; }
    OEPayrollUpdateRs* GetUpdateResponse() const { return m_response; }

    static OEPayrollAmount GetPaycheckAmount(const OEPayCheck& paycheck); // including direct deposits
    static bool IsUnrecordedPaycheck(const OEPayCheck& paycheck); // the service has it, the company file does not
    static bool IsUnrecordedVoid(const OEPayCheck& paycheck);     // void at the service, but not in the company file
    // Without the tax service a company sends only the deposits of its paychecks, or just the amounts of its checks.
    // The paychecks cannot be recreated from that. The service still has them when the tax service has begun.
    static bool HasDepositsOnly(const OEPayCheck& paycheck);

private:
    OEPayrollUpdateData* m_data = nullptr;
    OEPayrollUpdateRs* m_response = nullptr;
    std::uint16_t m_directDepositTxs = 0;
    std::uint16_t m_unrecordedPaychecks = 0;
    std::uint16_t m_unrecordedVoids = 0;
    Skipped m_skipped = {};
    std::set<std::uint32_t> m_deletedPaychecks; // service IDs; the upload that follows empties the log
    bool m_knowsDeletions = true;
};
