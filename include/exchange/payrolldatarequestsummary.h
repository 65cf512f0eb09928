#pragma once
// Summarizes what a payroll data request is about to send, from the current state of the company file: paychecks and
// liability transactions marked to send, deleted records, employees and payroll items, money totals, and which payments
// are late.
#include "exchange/summarydata.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

struct TransAmounts;

class PAYROLL_API CPayrollDataRequestSummary : public CWendraSummaryData {
public:
    using TaxAdjustments = std::map<std::string, BalType>; // by payroll item

    CPayrollDataRequestSummary() : CWendraSummaryData(DataRequestSummary) {}

    bool Calculate() override; // returns false if a read or the payroll item query fails
    void Reset() override;     // keeps the tax adjustments by item
    void CollectTransactions() override;
    void CollectDeletedItems() override;
    bool CollectEmployees() override;
    bool CollectPayrollItems() override;

    bool IsDirectDepositTransfer() const { return m_directDepositTransfer; }
    DateType32 GetDirectDepositCutoffDate() const { return m_directDepositCutoff; } // older deposits cannot be sent
    DateType32 GetWarningCutoffDate() const { return m_warningCutoff; }             // earlier paychecks are late
    bool HasLateDirectDeposit() const { return m_lateDirectDeposit; }
    bool HasPriorQuarterPaycheck() const { return m_priorQuarterPaycheck; }
    bool HasDirectDepositBeforeWarningCutoff() const { return m_directDepositBeforeWarning; }
    bool HasTaxesBeforeWarningCutoff() const { return m_taxesBeforeWarning; }
    BalType GetGrossTotal() const { return m_gross; }
    BalType GetDirectDepositTotal() const { return m_directDeposit; }
    BalType GetTaxTotal() const { return m_taxes; }
    BalType GetTaxAdjustmentTotal() const { return m_taxAdjustment; }
    TaxAdjustments GetTaxAdjustments() const { return m_taxAdjustments; }

private:
    struct MarkedTx; // a transaction to send
    struct Amounts;  // of one paycheck
    class Records;

    void CollectMarkedTransactions();
    bool AddLiabilityTx(const MarkedTx& tx, Records& records); // returns false if it cannot be read
    bool AddPaycheck(const MarkedTx& tx, Records& records);
    void AddNewPaycheck(const TransAmounts& paycheck, DateType32 date, Records& records);
    void CheckDate(const std::string& payee, DateType32 date, const Amounts& amounts, bool wasSent);
    void AddTaxAdjustments(const TransAmounts& adjustment, Records& records);

    bool m_directDepositTransfer = false;
    DateType32 m_directDepositCutoff;
    DateType32 m_warningCutoff;
    bool m_lateDirectDeposit = false;
    bool m_priorQuarterPaycheck = false;
    bool m_directDepositBeforeWarning = false;
    bool m_taxesBeforeWarning = false;
    BalType m_gross;
    BalType m_directDeposit;
    BalType m_taxes;
    BalType m_taxAdjustment;
    TaxAdjustments m_taxAdjustments;
};
