/*
 * Sets up a small company on a stopped clock, so that a test can book paychecks line by line, run
 * the payroll checkup over them and look at what it booked. The constructor stores the tax laws,
 * the pay items and one employee, and keeps their record numbers for the tests. Pay stores a
 * paycheck, Check and Correct both go through Verify with a new wizard, and Booked then lists the
 * adjustment lines. The number of the last line listed is kept between calls, so each call to
 * Booked moves the starting point of the next.
 */
#pragma once
// A company without payroll, a small tax table, and an employee whose paychecks the test writes line by line.
#include "app/example/example.h"
#include "app/host/host.h"
#include "host/entryeditor/paylines.h"
#include "host/hostbase/money.h"
#include "host/hostbase/query.h"
#include "host/hostbase/states.h"
#include "host/journalengine/store.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"
#include "tests/fixture/fixture.h"
#include "wizards/paydiag.h"

#include <gmock/gmock.h>

class TaxYearTest : public PayrollTest {
public:
    static constexpr std::int32_t year = 2025;
    static constexpr std::int32_t newYorkSuiLaw = 303, newJerseySuiLaw = 403;

    // Today is 20 August. Social Security is 6.2% up to 20,000.00. Unemployment is 4.1% up to 12,500.00 in New York
    // and 2% up to 5,000.00 in New Jersey.
    TaxYearTest() {
        StopClockAt({8, 20, year});
        example::MakeGarage(":memory:", {0, 1, {1, 3, year - 1}});
        host::CompanyIsOpen();
        // Laws reads newYork and newJersey. Their initialisers run before this body, so both
        // states are already known here.
        CTaxTable::Fill({.laws = Laws()});
        salary = Item("Salary");
        socialSecurity = Item("Social Security Employee");
        socialSecurityCompany = Item("Social Security Company");
        newYorkSui = Item("NY - Unemployment Company");
        CCPayItem item(CCPayItem::newRecord);
        item.SetName("NJ - Unemployment");
        item.SetPayItemType(StateUnemploymentItem);
        item.SetState(newJersey);
        // New Jersey's 2% is held by the item as its default amount; the state laws in the table
        // carry no rate.
        item.SetDefaultAmount(PerCent(2, 0));
        item.FixDiskRecord(1);
        item.WriteToDisk(WriteNew);
        newJerseySui = item.GetRecNum();
        ann = Hire("Ann");
    }

    // The fraction counts hundred-thousandths of a percent, so PerCent(6, 20000) is 6.2% and
    // PerCent(2, 0) is 2%.
    static BalType PerCent(std::int64_t whole, std::uint32_t fraction) {
        return QntyCreate(true, whole, fraction, true);
    }

    std::vector<TaxLaw> Laws() const {
        const auto federal = [](std::int32_t law) {
            return TaxLaw{.law = law,
                          .category = OtherFederalTax,
                          .selfAdjusting = true,
                          .rate = PerCent(6, 20000),
                          .limit = BalFromCents(20'000'00)};
        };
        const auto unemployment = [](std::int32_t law, std::int32_t state, std::int64_t limit) {
            return TaxLaw{.law = law,
                          .category = UnemploymentTax,
                          .jurisdiction = state,
                          .payer = 1,
                          .selfAdjusting = true,
                          .quarterlySelfAdjusting = true,
                          .limit = BalFromCents(limit)};
        };
        return {federal(SocialSecurityEmployeeLaw), federal(SocialSecurityCompanyLaw),
                unemployment(newYorkSuiLaw, newYork, 12'500'00), unemployment(newJerseySuiLaw, newJersey, 5'000'00)};
    }

    static std::int32_t Item(const char* name) {
        CCPayItem item;
        // A missing item fails the test and prints its name but does not stop it: gtest's fatal
        // assertions cannot be used in a function that returns a value.
        EXPECT_TRUE(item.StringToItem(name)) << name;
        return item.GetRecNum();
    }

    // The employee works in New York and is subject to Social Security only.
    std::int32_t Hire(const char* name) const {
        CPayrollEmployee employee(CPayrollEmployee::newRecord);
        employee.SetName(name);
        employee.SetType(EmployeeName);
        employee.SetStateLived(newYork);
        employee.SetStateWorked(newYork);
        employee.SetSubjectToSSEC(1);
        employee.WriteToDisk(WriteNew);
        return employee.GetRecNum();
    }

    // Loads the whole record, lets the caller change it in memory and writes it back, so one call
    // can change several fields with a single write.
    template <class Record, class Change>
    static void Edit(std::int32_t number, Change change) {
        Record record(number);
        change(record);
        record.WriteToDisk(WriteChanged);
    }

    // Makes the employee subject to that state's unemployment tax only.
    static void WorkIn(std::int32_t employee, VxEnumerations::StateType state) {
        // The state of residence is not touched: an employee from Hire still lives in New York
        // after moving to work in New Jersey.
        Edit<CPayrollEmployee>(employee, [&](CPayrollEmployee& record) {
            record.SetSubjectToSSEC(0);
            record.SetStateWorked(state);
            record.SetSUIState(state);
        });
    }

    // In cents, as booked. A tax's income is the paycheck's gross unless it is given.
    struct Line {
        std::int32_t item = 0;
        std::int64_t amount = 0;
        std::int64_t wageBase = 0;
        // An explicit 0 is booked as zero income, while no value stands for the gross. The wage
        // base has no such fallback and stays 0 unless given.
        std::optional<std::int64_t> income;
    };

    // The salary line is put in front of the given lines, so callers pass only the taxes and other
    // items. Amounts withheld from the employee are negative and company taxes positive, as in
    // PayShort.
    std::uint32_t Pay(std::int32_t employee, std::int32_t month, std::int32_t day, std::int64_t gross,
                      std::vector<Line> lines, TViewType view = TVIEW_PAYCHECK) const {
        TransTag trans;
        trans.SetTotTargets(0);
        trans.GetMaster()->Fields().view = view;
        trans.GetMaster()->SetDate({month, day, year});
        lines.insert(lines.begin(), {salary, gross});
        for (const Line& line : lines) {
            CCalcPayItem item(line.item);
            item.amount = BalFromCents(line.amount);
            if (item.IsTax()) {
                item.wageBase = BalFromCents(line.wageBase);
                item.taxableWages = BalFromCents(line.income.value_or(gross));
            }
            AddItemTargets(trans, item);
        }
        // Target 0 takes the amount that balances the others, so it can be worked out only after
        // all lines have been added.
        trans.GetTarget(0)->Fields().amount = BalancingAmount(trans);
        // The bound is inclusive because targets are numbered from 0 up to GetNumTargets.
        for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) trans.GetTarget(i)->SetName(CName(employee));
        const std::uint32_t stored = StoreTrans(trans);
        EXPECT_NE(stored, 0u);
        return stored;
    }

    // Pays 1,000.00, of which too little Social Security is withheld by that many cents.
    void PayShort(std::int32_t employee, std::int32_t month, std::int64_t cents) const {
        // The full tax is 6.2% of 1,000.00, which is 62.00. With cents = 5'00 the employee's line
        // becomes -57.00, while the company's line keeps the full 62.00.
        Pay(employee, month, 15, 1'000'00,
            {{socialSecurity, -62'00 + cents, 1'000'00}, {socialSecurityCompany, 62'00, 1'000'00}});
    }

    // These run a verification of all employees and return its problem mask.
    std::int32_t Check() { return Verify(false); }
    std::int32_t Correct(const CVfyWizBase::RecordSet* items = nullptr) { return Verify(true, items); }

    // Returns the adjustment lines that were booked since the last call: "date item: amount / wage base / income".
    std::vector<std::string> Booked() {
        DQEWrapper query;
        query.SetTrans(RowKind::AdjustmentLines);
        // The order of this list fixes the column numbers 0 to 5 that are read below.
        for (const ColumnId column :
             {Col::Line, Col::EffectiveDate, Col::PayItem, Col::Amount, Col::WageBase, Col::IncomeSubjectToTax})
            query.SetSelect(column);
        query.SetStatement(Col::Line, SelectOp::Greater, m_lastLine);
        query.SetStatement(Col::CompanyPaidHalf, SelectOp::NotEqual, MinorHalf);
        EXPECT_TRUE(query.DoQuery().Succeeded());
        const auto cents = [&](std::int32_t column) {
            return BalToCents(query.GetBalType(column, DQE::NoStateColumn));
        };
        std::vector<std::string> lines;
        for (bool row = query.First(); row; row = query.Next()) {
            // After the loop this holds the number of the last row read. If there was no row, the
            // old mark stays.
            m_lastLine = query.GetInt(0);
            const DateType32 date = query.GetDateType(1);
            // An amount of -5.00 on 20 August with no wage base or income reads "8/20 Social
            // Security Employee: -500 / 0 / 0".
            lines.push_back(Util::FormatText("%d/%d %s: %lld / %lld / %lld", date.GetMonth(), date.GetDay(),
                                             CCPayItem(query.GetInt(2)).GetName(), cents(3), cents(4), cents(5)));
        }
        return lines;
    }

    const VxEnumerations::StateType newYork = GetStateTypeFromString("NY");
    const VxEnumerations::StateType newJersey = GetStateTypeFromString("NJ");
    std::int32_t salary, socialSecurity, socialSecurityCompany, newYorkSui, newJerseySui, ann;
    CWizPayDiag::LeftOver left; // of the last verification

private:
    std::int32_t Verify(bool correct, const CVfyWizBase::RecordSet* items = nullptr) {
        CWizPayDiag wizard;
        // The start mode is set before the wizard is initialised, and only for a correcting run.
        if (correct) wizard.SetWizStartMode(CheckupStartMode::AllPeriods);
        EXPECT_TRUE(wizard.PayDiagInit() && wizard.EmployeeInit(correct, nullptr, items, false));
        wizard.VerifyEmpTrans(wizard.GetToday(), true, CWizPayDiag::allEmployees, true);
        // The wizard ends with this call, so what it left over is kept in a member for the test to
        // look at.
        left = wizard.GetLeftOver();
        return wizard.GetProblemMask();
    }

    std::int32_t m_lastLine = 0;
};
