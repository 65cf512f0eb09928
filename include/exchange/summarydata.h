#pragma once
// What one exchange with the payroll service sends, or has brought: counts, lists and totals. The Send Center's texts
// are made from it, and warnings are decided by it. Queue item and send manager share a summary, so it outlives the
// item.
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"
#include "api.h"
#include "exchange/summaryline.h"

#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <vector>

class VendorDataRequestSummary;

enum SummaryKind : std::int32_t {
    PlainSummary = 0,
    DataRequestSummary = 1,
    DataResponseSummary = 2,
    UpdateResponseSummary = 3,
    WarningSummary = 4,
};

class PAYROLL_API CWendraSummaryData {
public:
    struct Entity { // an employee or a payroll item
        std::uint32_t listElement;
        std::int16_t serviceID;
        std::string name;
    };
    struct Paycheck {
        std::string checkNumber;
        std::string employee;
        BalType gross;
        BalType net;
        BalType directDeposit;
    };
    struct PayrollRun { // the paychecks of one day
        DateType32 date;
        BalType gross;
        BalType net;
        BalType directDeposit;
        std::vector<Paycheck> paychecks;
    };

    virtual ~CWendraSummaryData();
    CWendraSummaryData(const CWendraSummaryData&) = delete;
    CWendraSummaryData& operator=(const CWendraSummaryData&) = delete;

    virtual bool Calculate() = 0; // anew, from the summary's source
    virtual SummaryKind GetKind() const { return kind_; }
    virtual void Reset(); // but for the dates and the late direct deposits
    virtual void CollectTransactions() {}
    virtual void CollectDeletedItems() {}
    virtual bool CollectEmployees() { return false; }
    virtual bool CollectPayrollItems() { return false; }

    std::uint16_t GetNewPaycheckCount() const { return counts_.newPaychecks; }
    std::uint16_t GetDirectDepositPaycheckCount() const { return counts_.directDepositPaychecks; } // of the new ones
    std::uint16_t GetVoidedPaycheckCount() const { return counts_.voidedPaychecks; }
    std::uint16_t GetModifiedPaycheckCount() const { return counts_.modifiedPaychecks; }
    std::uint16_t GetDeletedPaycheckCount() const { return counts_.deletedPaychecks; }
    std::uint16_t GetAddedLiabilityTxCount() const { return counts_.addedLiabilityTxs; }
    std::uint16_t GetModifiedLiabilityTxCount() const { return counts_.modifiedLiabilityTxs; }
    std::uint16_t GetDeletedLiabilityTxCount() const { return counts_.deletedLiabilityTxs; }
    std::uint16_t GetNewEmployeeCount() const { return counts_.newEmployees; }
    std::uint16_t GetModifiedEmployeeCount() const { return counts_.modifiedEmployees; }
    std::uint16_t GetDeletedEmployeeCount() const { return counts_.deletedEmployees; }
    std::uint16_t GetNewPayrollItemCount() const { return counts_.newPayrollItems; }
    std::uint16_t GetModifiedPayrollItemCount() const { return counts_.modifiedPayrollItems; }
    std::uint16_t GetDeletedPayrollItemCount() const { return counts_.deletedPayrollItems; }
    bool IsCompanyInfoModified() const { return companyInfoModified_; }
    bool HasOtherChanges() const; // than paychecks

    const std::vector<Entity>& GetNewEmployees() const { return newEmployees_; }
    const std::vector<Entity>& GetModifiedEmployees() const { return modifiedEmployees_; }
    const std::vector<Entity>& GetNewPayrollItems() const { return newPayrollItems_; }
    const std::vector<Entity>& GetModifiedPayrollItems() const { return modifiedPayrollItems_; }

    const std::vector<PayrollRun>& GetPayrollRuns() const { return runs_; } // by date
    void AddPaycheckToRun(DateType32 date, Paycheck paycheck);

    VendorDataRequestSummary& GetVendorRequestSummary() const { return *vendorSummary_; }
    // Record numbers; the list stays as it is while a payment is too old to be sent.
    void GetUnsentVendorPayments(std::vector<std::uint32_t>& payments) const;
    void GetVoidedVendorPayments(std::vector<std::uint32_t>& payments) const;

    const std::vector<SummaryLine>& GetLateDirectDepositLines() const { return lateDirectDeposits_; }
    const std::set<DateType32>& GetDirectDepositDates() const { return directDepositDates_; } // those in time
    const std::set<DateType32>& GetNonDirectDepositDates() const { return nonDirectDepositDates_; }

protected:
    explicit CWendraSummaryData(SummaryKind kind);

    struct Counts {
        std::uint16_t newPaychecks = 0;
        std::uint16_t directDepositPaychecks = 0;
        std::uint16_t voidedPaychecks = 0;
        std::uint16_t modifiedPaychecks = 0;
        std::uint16_t deletedPaychecks = 0;
        std::uint16_t addedLiabilityTxs = 0;
        std::uint16_t modifiedLiabilityTxs = 0;
        std::uint16_t deletedLiabilityTxs = 0;
        std::uint16_t newEmployees = 0;
        std::uint16_t modifiedEmployees = 0;
        std::uint16_t deletedEmployees = 0;
        std::uint16_t newPayrollItems = 0;
        std::uint16_t modifiedPayrollItems = 0;
        std::uint16_t deletedPayrollItems = 0;
    };
    Counts counts_;
    bool companyInfoModified_ = false;
    std::vector<Entity> newEmployees_;
    std::vector<Entity> modifiedEmployees_;
    std::vector<Entity> newPayrollItems_;
    std::vector<Entity> modifiedPayrollItems_;
    std::vector<SummaryLine> lateDirectDeposits_;
    std::set<DateType32> directDepositDates_;
    std::set<DateType32> nonDirectDepositDates_;

private:
    SummaryKind kind_;
    std::vector<PayrollRun> runs_;
    std::unique_ptr<VendorDataRequestSummary> vendorSummary_; // never null
};
