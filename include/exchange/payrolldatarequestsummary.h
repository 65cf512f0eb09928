#pragma once
// What a payroll data request is about to send, as the company file has it at that moment: paychecks and liability
// transactions marked to send, deleted records, employees and payroll items, money totals, and which of it comes late.
#include "exchange/summarydata.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

class TransTag;

class PAYROLL_API CPayrollDataRequestSummary : public CWendraSummaryData {
public:
    using TaxAdjustments = std::map<std::string, BalType>; // by payroll item

    CPayrollDataRequestSummary() : CWendraSummaryData(DataRequestSummary) {}

    bool Calculate() override; // false = the payroll items could not be read
    void Reset() override;     // but for the tax adjustments
    void CollectTransactions() override;
    void CollectDeletedItems() override;
    bool CollectEmployees() override;
    bool CollectPayrollItems() override;

    bool IsDirectDepositTransfer() const { return directDepositTransfer_; }
    DateType32 GetDirectDepositCutoffDate() const { return directDepositCutoff_; } // older ones can't be sent
    DateType32 GetWarningCutoffDate() const { return warningCutoff_; }             // older ones come late
    bool HasLateDirectDeposit() const { return lateDirectDeposit_; }
    bool HasPriorQuarterPaycheck() const { return priorQuarterPaycheck_; }
    bool HasDirectDepositBeforeWarningCutoff() const { return directDepositBeforeWarning_; }
    bool HasTaxesBeforeWarningCutoff() const { return taxesBeforeWarning_; }
    BalType GetGrossTotal() const { return gross_; }
    BalType GetDirectDepositTotal() const { return directDeposit_; }
    BalType GetTaxTotal() const { return taxes_; }
    BalType GetTaxAdjustmentTotal() const { return taxAdjustment_; }
    TaxAdjustments GetTaxAdjustments() const { return taxAdjustments_; }

private:
    struct MarkedTx; // a transaction to send
    struct Amounts;  // of one paycheck

    void CollectMarkedTransactions();
    bool AddLiabilityTx(const MarkedTx& tx); // false = can't be read
    bool AddPaycheck(const MarkedTx& tx);
    void AddNewPaycheck(const TransTag& paycheck, DateType32 date);
    void CheckDate(const std::string& payee, DateType32 date, const Amounts& amounts, bool unanswered);
    void AddTaxAdjustments(const TransTag& adjustment);

    bool directDepositTransfer_ = false;
    DateType32 directDepositCutoff_;
    DateType32 warningCutoff_;
    bool lateDirectDeposit_ = false;
    bool priorQuarterPaycheck_ = false;
    bool directDepositBeforeWarning_ = false;
    bool taxesBeforeWarning_ = false;
    BalType gross_;
    BalType directDeposit_;
    BalType taxes_;
    BalType taxAdjustment_;
    TaxAdjustments taxAdjustments_;
};
