#pragma once
// Adds up the payroll of a range of dates for the host's tax forms: by period, for the company and each employee. It
// only reads the company file.
//
//     PayrollTotalsAccumulator totals(begin, end, params);
//     totals.Notify(employee); // each employee of the form; only the two finishing calls need this
//     if (!totals.AccumulateTotals()) return false;
//     totals.AccumulateHireActTotals(); // as the form needs them
//     totals.FinalizeFutaForStateTotals();
//     Fill(totals.GetCompanyGeneralTotalsList());
//
// References to lists, payroll items and masters are valid until the next run.
#include "api.h"
#include "wizards/hireact.h"
#include "wizards/monthsworked.h"
#include "wizards/payiteminfo.h"
#include "wizards/payrolltotals.h"
#include "wizards/statetotals.h"

#include <cstdint>
#include <map>
#include <memory>
#include <set>

class CPayrollEmployee;
class FutaForStateAccumulator;

namespace VxEnumerations {
// With any other value, each date is a period too.
enum PayrollTotalsBreakoutType : std::int32_t {
    BreakoutByDate = 0,
    BreakoutByYear = 1,
    BreakoutByQuarter = 2,
    BreakoutByMonth = 3,
};
} // namespace VxEnumerations

struct PayrollTotalsCalcParams {
    enum MonthsWorked : std::int32_t { NoMonthsWorked = 0, MonthsOfEachEmployee = 1, MonthsOfCompany = 2 };

    VxEnumerations::PayrollTotalsBreakoutType breakout = VxEnumerations::BreakoutByYear;
    bool employeeTaxItemTotals = false; // tax item totals for each employee, too
    bool tipsSubjectToTax = false;      // tax item totals carry the tips that are subject to the tax
    bool hours = false;                 // tax item totals carry the hours of their transactions
    std::uint8_t w2BatchFilter = 0;     // unless 0, only the employees from `filterFrom` to `filterTo` count
    Util::TString filterFrom;
    Util::TString filterTo;
    std::int32_t monthsWorked = NoMonthsWorked;
};

// What the lines of a paycheck or adjustment share.
class PAYROLL_API PayrollMasterInfo {
public:
    PayrollMasterInfo() = default;
    PayrollMasterInfo(std::uint32_t transaction, DateType32 payPeriodBegin, DateType32 payPeriodEnd, std::int32_t year);

    DateType32 GetPayPeriodBeginDate() const { return m_payPeriodBegin; }
    DateType32 GetPayPeriodEndDate() const { return m_payPeriodEnd; }
    // The months of the year whose 12th day lies in the pay period. January is 0, and the end month is excluded.
    std::uint16_t GetFirstMonth() const { return m_firstMonth; }
    std::uint16_t GetEndMonth() const { return m_endMonth; }
    // Reads the hours on first use. After a failed read they are still -1.
    const HoursTotal& GetHoursTotals();

private:
    std::uint32_t m_transaction = 0;
    DateType32 m_payPeriodBegin;
    DateType32 m_payPeriodEnd;
    std::uint16_t m_firstMonth = 0;
    std::uint16_t m_endMonth = 0;
    HoursTotal m_hours;
};

class PAYROLL_API PayrollTotalsAccumulator {
public:
    // Both dates are included. `params` must outlive the accumulator.
    PayrollTotalsAccumulator(const DateType32& begin, const DateType32& end, const PayrollTotalsCalcParams& params);
    virtual ~PayrollTotalsAccumulator();
    PayrollTotalsAccumulator(const PayrollTotalsAccumulator&) = delete;
    PayrollTotalsAccumulator& operator=(const PayrollTotalsAccumulator&) = delete;

    void Notify(const CPayrollEmployee& employee);
    // Each of these starts from nothing. One that returns false could not read all it needs and leaves its totals
    // empty, so that no partial sum gets onto a form.
    bool AccumulateTotals();
    bool AccumulateHireActTotals() { return m_hireAct.AccumulateTotals(); }
    bool FinalizeFutaForStateTotals();

    // --- results
    PayrollTotalsList& GetCompanyGeneralTotalsList() { return m_generalTotals; }
    PayrollTotalsList& GetCompanyTaxItemTotalsList() { return m_taxItemTotals; }
    PayrollTotalsList& GetCompanyTaxPaymentTotalsList() { return m_paymentTotals; }
    PayrollTotalsList& GetCompanyMonthsWorkedSummaryList() { return m_monthsWorkedSummary; }
    PayrollTotalsList& GetCountyTaxItemTotalsList() { return m_countyTaxItemTotals; } // a run adds nothing to it
    // An employee without lines has empty lists.
    PayrollTotalsList& GetGeneralTotalsListByEmployee(std::int32_t employee) { return m_employeeGeneral[employee]; }
    PayrollTotalsList& GetTaxItemTotalsListByEmployee(std::int32_t employee) { return m_employeeTaxItems[employee]; }
    PayrollTotalsList& GetMonthsWorkedListByEmployee(std::int32_t employee) { return m_employeeMonths[employee]; }
    void GetEmployeeAmounts(std::int32_t employee, double& gross, double& net); // over all periods

    // The figures of the hire act.
    double GetEmployeeInfo(std::int32_t employee) const { return m_hireAct.GetEmployeeInfo(employee); }
    void GetCompanyInfo(std::uint32_t& newlyPaid, std::uint32_t& paid, double& exemptWages) const {
        m_hireAct.GetCompanyInfo(newlyPaid, paid, exemptWages);
    }

    const CountyStateTaxAccumulator::CountyTotals& GetCountyTotalsForStateInfo() const {
        return m_counties.GetCountyTotals();
    }
    const std::map<VxEnumerations::StateType, FUTASUITotals>& GetFUTATotalsForStateInfo() const;

    // --- what the run has read
    PayrollItemInfo& GetPayItemInfo(std::int32_t item);
    void ProcessPayItemInfoCache(PayrollItemInfoProcessor& processor); // by record number
    // The extended period is the time after the end date. An unknown transaction gives a master with the number 0.
    PayrollMasterInfo& GetMasterInfo(std::uint32_t transaction);
    PayrollMasterInfo& GetMasterInfoExtendedPeriod(std::uint32_t transaction);
    const DateType32& GetPeriodBeginDate() const { return m_begin; }
    const DateType32& GetPeriodEndDate() const { return m_end; }

    // Returns the county of the employee's county tax, or "None Selected".
    static Util::TString ParseCountyName(const CPayrollEmployee& employee);
    // Gets the period that contains the date.
    static void GetPeriodDates(DateType32 date, VxEnumerations::PayrollTotalsBreakoutType breakout, DateType32& begin,
                               DateType32& end);

protected:
    const PayrollTotalsCalcParams& GetCalcParams() const { return m_params; }
    // Progress is measured in days times payroll items.
    std::int32_t InitAccumulatorProgressRange();
    std::int32_t CalcAccumulatorProgressValue(std::int32_t item, DateType32 date);
    std::int32_t GetAccumulatorProgressRange() const { return m_progress.range; }

private:
    using Masters = std::map<std::uint32_t, PayrollMasterInfo>;
    using EmployeeLists = std::map<std::int32_t, PayrollTotalsList>;
    struct LiabilityLine;
    struct ProgressState {
        static constexpr std::int32_t noItem = 65535;

        std::int32_t lastItem = noItem;
        std::int32_t itemsFinished = 0;
        std::int32_t days = 0;
        std::int32_t range = 0;
    };

    // The functions that return bool return false if their query fails.
    bool ReadAndAccumulate();
    void ClearCachedValues();
    bool BuildPayItemCache();
    void BuildEesForW2BatchFilter();
    bool BuildMasterCache(Masters& masters, DateType32 begin, DateType32 end);
    bool FiltersEmployees() const;
    bool CanAddForThisEmployee(std::int32_t employee) const;

    // Defined in totalslines.cpp.
    bool AccumulatePayments();
    bool AccumulateLiabilities();
    bool AccumulateLiabilitiesExtendedPeriod();
    bool FindTransactionsWithTips(std::set<std::uint32_t>& transactions);
    void AddPaymentLineItem(PayrollItemInfo& item, DateType32 date, double amount, DateType32 txDate);
    void AddLiabilityLineItem(const LiabilityLine& line);
    void AddLiabilityLineItemExtendedPeriod(std::uint32_t transaction, const PayrollItemInfo& item,
                                            std::int32_t employee);
    void AddGeneralTotals(const LiabilityLine& line, const PayrollMasterInfo& master);
    void AddTaxItemTotals(const LiabilityLine& line, PayrollMasterInfo& master);
    void AddMonthsWorked(const PayrollItemInfo& item, std::int32_t employee, const PayrollMasterInfo& master);
    void AddTotalsByPlace(const LiabilityLine& line);

    const PayrollTotalsCalcParams& m_params;
    DateType32 m_begin;
    DateType32 m_end;
    std::map<std::int32_t, PayrollItemInfo> m_items; // the records of the lists point to these
    Masters m_masters;
    Masters m_extendedMasters;
    PayrollMasterInfo m_noMaster;
    std::set<std::int32_t> m_w2BatchEmployees;
    ProgressState m_progress;

    PayrollTotalsList m_generalTotals;
    PayrollTotalsList m_taxItemTotals;
    PayrollTotalsList m_paymentTotals;
    PayrollTotalsList m_monthsWorkedSummary;
    PayrollTotalsList m_countyTaxItemTotals;
    EmployeeLists m_employeeGeneral;
    EmployeeLists m_employeeTaxItems;
    EmployeeLists m_employeeMonths;
    HireActInfoAccumulator m_hireAct;
    CountyStateTaxAccumulator m_counties;
    std::unique_ptr<FutaForStateAccumulator> m_futa;
};
