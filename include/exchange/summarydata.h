#pragma once
// Counts, lists and totals of what one exchange with the payroll service sends or receives. The Send Center's texts and
// warnings are based on it. The queue item and the send manager share a summary, so it can outlive the item.
#include "api.h"
#include "exchange/summaryline.h"
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"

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
        std::uint32_t employeeRecord = 0;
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

    virtual bool Calculate() = 0; // recalculates from the summary's source
    virtual SummaryKind GetKind() const { return m_kind; }
    virtual void Reset(); // keeps the dates and the late direct deposits
    virtual void CollectTransactions() {}
    virtual void CollectDeletedItems() {}
    virtual bool CollectEmployees() { return false; }
    virtual bool CollectPayrollItems() { return false; }

    std::uint16_t GetNewPaycheckCount() const { return m_counts.newPaychecks; }
    std::uint16_t GetDirectDepositPaycheckCount() const { return m_counts.directDepositPaychecks; } // of the new ones
    std::uint16_t GetVoidedPaycheckCount() const { return m_counts.voidedPaychecks; }
    std::uint16_t GetModifiedPaycheckCount() const { return m_counts.modifiedPaychecks; }
    std::uint16_t GetDeletedPaycheckCount() const { return m_counts.deletedPaychecks; }
    std::uint16_t GetAddedLiabilityTxCount() const { return m_counts.addedLiabilityTxs; }
    std::uint16_t GetModifiedLiabilityTxCount() const { return m_counts.modifiedLiabilityTxs; }
    std::uint16_t GetDeletedLiabilityTxCount() const { return m_counts.deletedLiabilityTxs; }
    std::uint16_t GetNewEmployeeCount() const { return m_counts.newEmployees; }
    std::uint16_t GetModifiedEmployeeCount() const { return m_counts.modifiedEmployees; }
    std::uint16_t GetDeletedEmployeeCount() const { return m_counts.deletedEmployees; }
    std::uint16_t GetNewPayrollItemCount() const { return m_counts.newPayrollItems; }
    std::uint16_t GetModifiedPayrollItemCount() const { return m_counts.modifiedPayrollItems; }
    std::uint16_t GetDeletedPayrollItemCount() const { return m_counts.deletedPayrollItems; }
    bool IsCompanyInfoModified() const { return m_companyInfoModified; }
    bool HasOtherChanges() const; // changes other than paychecks

    const std::vector<Entity>& GetNewEmployees() const { return m_newEmployees; }
    const std::vector<Entity>& GetModifiedEmployees() const { return m_modifiedEmployees; }
    const std::vector<Entity>& GetNewPayrollItems() const { return m_newPayrollItems; }
    const std::vector<Entity>& GetModifiedPayrollItems() const { return m_modifiedPayrollItems; }

    const std::vector<PayrollRun>& GetPayrollRuns() const { return m_runs; } // by date
    void AddPaycheckToRun(DateType32 date, Paycheck paycheck);

    VendorDataRequestSummary& GetVendorRequestSummary() const { return *m_vendorSummary; }
    // These return record numbers. The first leaves `payments` unchanged if the payments are held back.
    void GetUnsentVendorPayments(std::vector<std::uint32_t>& payments) const;
    void GetVoidedVendorPayments(std::vector<std::uint32_t>& payments) const;

    const std::vector<SummaryLine>& GetLateDirectDepositLines() const { return m_lateDirectDeposits; }
    // excluding those that are too old to be sent
    const std::set<DateType32>& GetDirectDepositDates() const { return m_directDepositDates; }
    const std::set<DateType32>& GetNonDirectDepositDates() const { return m_nonDirectDepositDates; }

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
    Counts m_counts;
    bool m_companyInfoModified = false;
    std::vector<Entity> m_newEmployees;
    std::vector<Entity> m_modifiedEmployees;
    std::vector<Entity> m_newPayrollItems;
    std::vector<Entity> m_modifiedPayrollItems;
    std::vector<SummaryLine> m_lateDirectDeposits;
    std::set<DateType32> m_directDepositDates;
    std::set<DateType32> m_nonDirectDepositDates;

private:
    SummaryKind m_kind;
    std::vector<PayrollRun> m_runs;
    std::unique_ptr<VendorDataRequestSummary> m_vendorSummary; // never null
};
