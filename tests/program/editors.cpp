// The application's editors, worked at the terminal.
#include "host/wagecalc/editors.h"
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "host/journalengine/views.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtablefile.h"
#include "host/windows/machine.h"
#include "host/windows/paths.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"
#include "tests/program/typeddesk.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

class TerminalEditors : public PayrollTest {
public:
    TerminalEditors() {
        EXPECT_TRUE(LoadTaxTable());
        StopClockAt({5, 20, 2026});
        example::MakeCafe(":memory:");
    }

    static std::int64_t Number(const std::string& sql) {
        Statement row(sql);
        return row.Step() ? row.Int(0) : -1;
    }

    static CPayrollEmployee Employee(const std::string& name) {
        return CPayrollEmployee(static_cast<std::int32_t>(Number("SELECT rec FROM name WHERE name = '" + name + "'")));
    }

    // The line that types into a payroll item's field of the earlier pay.
    static std::string TypeAmount(const std::string& item, const std::string& amount) {
        const std::int64_t before =
            Number("SELECT count(*) FROM pay_item WHERE name <> 'Direct Deposit' AND rec < "
                   "(SELECT rec FROM pay_item WHERE name = '" +
                   item + "')");
        return "type " + std::to_string(before + 2) + " " + amount + "\n";
    }

    static bool EditFederalTaxes() {
        CPayrollEmployee employee = Employee("Tomas Berg");
        return VXPEditEmpTaxes(nullptr, taxEditorOfWizards, employee, GetSystemDate(), FederalTaxTab).changed;
    }
};

TEST_F(TerminalEditors, AWrongTaxValueIsAskedForAgain) {
    TypedDesk user(TypedDesk::Piped, "dialog employee_taxes\ntype 4 3\ntype 1 yes\nok\nbox 0\n"
                                     "dialog employee_taxes\ntype 1 0\ntype 5 12\nok\nbox 0\n"
                                     "dialog employee_taxes\ntype 5 1\nok\n");
    EXPECT_TRUE(EditFederalTaxes());
    EXPECT_EQ(user.Failure(), "");
    EXPECT_EQ(Employee("Tomas Berg").GetFedAllowances(), 3);
    EXPECT_EQ(Employee("Tomas Berg").GetSubjectToFUTA(), 0);
}

TEST_F(TerminalEditors, TheTaxEditorSaysWhenItsSaveFails) {
    TypedDesk user(TypedDesk::Piped, "dialog employee_taxes\ntype 4 3\nok\nbox 10175/510\n");
    Refuse(StoreOperation::Write, {.table = "employee"});
    EXPECT_FALSE(EditFederalTaxes());
    EXPECT_EQ(user.Failure(), "");
    EXPECT_EQ(Employee("Tomas Berg").GetFedAllowances(), 1);
}

TEST_F(TerminalEditors, OnlyAValidBankAccountIsTaken) {
    const std::string account = "type 2 Harbor Savings\ntype 3 savings\ntype 4 4711\ntype 5 021000021\n";
    const std::pair<const char*, const char*> wrong[] = {
        {"type 5 021000022", "routing number is not valid"},
        {"type 4 47x11", "number is not valid"},
        {"type 1 -5", "must be a sum"},
        {"type 1 101%", "must be a sum"},
        {"type 3 loan", "checking or savings"},
    };
    CPayrollEmployee employee = Employee("Tomas Berg");
    for (const auto& [line, warning] : wrong) {
        TypedDesk user(TypedDesk::Typed, account + line + "\nok\ncancel\n");
        EXPECT_FALSE(VXPEditEmpDirectDeposit(employee));
        EXPECT_THAT(user.Shown(), HasSubstr(warning));
        EXPECT_EQ(employee.GetNumDirDep() + employee.GetUseDirDep(), 0);
    }
    TypedDesk user(TypedDesk::Typed, account + "ok\ntype 9 815\ntype 10 011401533\nok\ntype 1 20%\nok\n");
    EXPECT_TRUE(VXPEditEmpDirectDeposit(employee));
    EXPECT_TRUE(VXPEditEmpDirectDeposit(employee));
    EXPECT_THAT(user.Shown(), HasSubstr("every account but the last"));
    EXPECT_EQ(employee.GetUseDirDep(), 1);
    EXPECT_EQ(employee.GetDirDepAccntType(0), DepositToSavings);
    EXPECT_EQ(employee.GetDirDepAcct(0).amount, QntyCreate(true, 20, 0, true));
    EXPECT_EQ(employee.GetDirDepAccntNum(1).str(), "815");
    EXPECT_EQ(employee.GetDirDepRoutingNum(1).str(), "011401533");
    TypedDesk closing(TypedDesk::Typed, "type 9\nok\n"); // the account that had the rest
    EXPECT_TRUE(VXPEditEmpDirectDeposit(employee));
    EXPECT_EQ(employee.GetNumDirDep(), 1);
    EXPECT_FALSE(employee.GetDirDepAcct(0).amount.IsNonZero());
    employee.SetUseDirDep(0); // as after a recovery
    TypedDesk ending(TypedDesk::Typed, "type 4\nok\n");
    EXPECT_TRUE(VXPEditEmpDirectDeposit(employee));
    EXPECT_EQ(employee.GetNumDirDep(), 0);
}

TEST_F(TerminalEditors, WithAPinNoBankAccountChangesUntilTheServiceHasCheckedIt) {
    host::CloseCompany();
    example::MakeBakery(":memory:", {.employees = 2, .payDates = 2, .newest = {}});
    example::GiveServices();
    SetConnected(false);
    CPayrollEmployee employee = Employee("Tomas Berg");
    TypedDesk user(TypedDesk::Typed, "type 4 666\nok\ncancel\ntype 4 666\nok\n");
    EXPECT_FALSE(VXPEditEmpDirectDeposit(employee));
    EXPECT_THAT(user.Shown(), HasSubstr("not confirmed with the PIN"));
    for (const FSFeature service : {FeatureDD, FeatureTFP}) SetFeatureStatus(service, ESG_FS_INACTIVE);
    EXPECT_TRUE(VXPEditEmpDirectDeposit(employee)); // nobody pays to it any longer
}

TEST_F(TerminalEditors, TheListEditorChangesAndAddsEmployees) {
    TypedDesk user(TypedDesk::Typed,
                   "edit 4\nedit 2\ntype 2 Brandt\ntype 7 1\nok\ntype 7 10014\nok\n"
                   "new\ntype 1 Rosa\ntype 2 Albers\nok\ntype 1 Ida\ntype 3 123456789\ntype 9 NY\nok\n"
                   "edit 1\ntype 2 Lost\ncancel\n"
                   "edit 3\ntype 11 05/18/2026\ntype 12 05/15/2026\nok\ntype 12\ntype 13 1\nok\nclose\n");
    EdListDoEdit(GetNameListPtr(), listEditorMode);
    EXPECT_THAT(user.Shown(), HasSubstr("ZIP code is not valid"));
    EXPECT_THAT(user.Shown(), HasSubstr("missing or taken"));
    EXPECT_THAT(user.Shown(), HasSubstr("before the hire date"));
    EXPECT_TRUE(Employee("Nadia Clemens").GetIsHidden());
    EXPECT_EQ(Employee("Tomas Brandt").GetZip().str(), "10014");
    EXPECT_EQ(Employee("Ida Albers").GetTaxID().str(), "123-45-6789");
    EXPECT_NE(Employee("Ida Albers").GetSUIState(), 0);
    EXPECT_TRUE(Employee("Rosa Albers").IsValid());
}

TEST_F(TerminalEditors, EarlierPayBecomesAnOpeningBalanceWithItsWageBases) {
    RunSql("DELETE FROM pay_year");
    TypedDesk user(TypedDesk::Typed, "edit 2\ntype 1 05/21/2026\n" + TypeAmount("Federal Withholding", "900") +
                                         "ok\ntype 1 01/02/2026\nok\n" + TypeAmount("Hourly", "8,000.00") +
                                         TypeAmount("Federal Unemployment", "42") + "ok\nclose\n");
    DoSetupYTD();
    EXPECT_THAT(user.Shown(), HasSubstr("at the latest"));
    EXPECT_THAT(user.Shown(), HasSubstr("More is withheld"));
    const std::string balance = "(SELECT rec FROM trans WHERE view = " + std::to_string(TVIEW_BEGINBALCHECK) + ")";
    const auto line = [&](const std::string& column, const std::string& item) {
        return Number("SELECT " + column + " FROM line WHERE NOT minor AND isBeginBal AND trans = " + balance +
                      " AND payItem = (SELECT rec FROM pay_item WHERE name = '" + item + "')");
    };
    EXPECT_EQ(line("amount", "Federal Withholding"), -900'00) << user.Shown();
    EXPECT_EQ(line("wageBase", "Federal Withholding"), 8'000'00);
    EXPECT_EQ(line("amount", "Federal Unemployment"), 42'00);
    EXPECT_EQ(line("wageBase", "Federal Unemployment"), 7'000'00);
    EXPECT_EQ(Number("SELECT sum(amount) FROM line WHERE trans IN " + balance), 0);
}

TEST_F(TerminalEditors, ATextFileIsPrinted) {
    WriteFile("log.txt", "Quarter 1 balances.\r\n");
    TypedDesk user(TypedDesk::Piped, "");
    EXPECT_EQ(WinExec(("write \"" + AppFolder() + "log.txt\"").c_str(), 3), ExecStarted);
    EXPECT_THAT(user.Shown(), HasSubstr("Quarter 1 balances."));
}

} // namespace
