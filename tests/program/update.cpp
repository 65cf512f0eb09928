// The step "update", after the provider's staff have made changes at the service.
#include "tests/program/program.h"

#include "app/host/edits.h"
#include "app/host/host.h"
#include "app/host/localservice.h"
#include "app/host/staff.h"
#include "host/postings/paycheck.h"
#include "resources/forms.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>
#include <algorithm>

namespace {

using host::ServiceHoldings;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

constexpr const char* bakeryId = "100200301";
constexpr const char* noChanges = "The payroll service reports no changes.\n";

class Update : public TerminalTest {
public:
    std::string Step(const Arguments& step, std::int32_t code = 0) const {
        const Outcome outcome = Run(step);
        EXPECT_EQ(outcome.code, code) << outcome.text;
        return outcome.text;
    }

    void AtTheService(const std::function<void(host::Staff&)>& work, const char* userId = bakeryId) const {
        host::LocalService service(state + "/service");
        host::Staff staff(service, userId);
        work(staff);
    }

    ServiceHoldings Held() const { return host::LocalService(state + "/service").Holdings(bakeryId); }
};

TEST_F(Update, AppliesAChangeReportsItOnceAndSendsNoPayroll) {
    Step({"update"});
    AtTheService([](host::Staff& staff) { staff.AddEmployee("Nora", "Quist"); });
    EXPECT_THAT(Step({"update"}), ContainsRegex("1 employee change.*Nora Quist"));
    EXPECT_THAT(Step({"show"}), HasSubstr("Quist"));
    EXPECT_TRUE(Held().paychecks.empty());
    EXPECT_THAT(Step({"update"}), testing::EndsWith(noChanges));

    // The first employee that waited had the same ID.
    EXPECT_THAT(Step({"send"}), HasSubstr("All is sent."));
    const ServiceHoldings held = Held();
    EXPECT_EQ(held.people.at(0).name, "Nora Quist");
    EXPECT_EQ(held.paychecks.size(), 6u);
    EXPECT_EQ(std::ranges::count(held.paychecks, 1, &ServiceHoldings::Entry::person), 0);
}

TEST_F(Update, WithoutNewsAsksOnlyForThePinEvenWhenThePayrollIsLate) {
    Step({"update"});
    today = "2025-03-20"; // the deposits that wait are too old to be sent
    Start({"update"});
    ASSERT_TRUE(Shows("PIN of the payroll service"));
    Type(Pin() + "\n");
    EXPECT_TRUE(Shows("reports no changes")) << shown;
    EXPECT_EQ(End(), 0);
    EXPECT_TRUE(Held().paychecks.empty());
}

TEST_F(Update, ReportsAReturnedDeposit) {
    Step({"send"});
    const ServiceHoldings held = Held();
    const auto deposited = std::ranges::find(held.paychecks, 0, &ServiceHoldings::Entry::cents);
    ASSERT_NE(deposited, held.paychecks.end());
    AtTheService([&](host::Staff& staff) { staff.ReturnDeposit(deposited->id, "2025-03-12", "Account closed"); });
    EXPECT_THAT(Step({"update"}), ContainsRegex("A direct deposit was returned.*Reason: Account closed"));
    EXPECT_THAT(Step({"send"}), HasSubstr("There is nothing left to send."));
}

TEST_F(Update, ThePayrollAfterAReturnedDepositFollowsTheOwnersChanges) {
    Step({"send"});
    AtTheService([](host::Staff& staff) { staff.ReturnDeposit(2, "2025-03-12", "Account closed"); });
    EXPECT_THAT(Step({"update"}), HasSubstr("./run employees accounts bakery"));
    const auto edit = [](const std::string& row, const std::string& line) {
        return "form 31458\nclick 31459 " + row + "\npress 31460\ndialog employee_deposit\n" + line +
               "\nok\nbox 0\n"; // the PIN was accepted
    };
    const std::string newAccount = edit("2", "type 4 4711"), byCheck = edit("6", "type 4");
    const std::string hasLeft = "dialog employees\nedit 8\ndialog employee\ntype 12 03/05/2025\nok\n"
                                "dialog employees\nclose\n";
    EXPECT_EQ(Pipe({"employees", "accounts"}, newAccount + byCheck + "form 31458\npress 51\n").code, 0);
    EXPECT_EQ(Pipe({"employees"}, hasLeft).code, 0);
    today = "2025-03-18";
    EXPECT_THAT(Step({"pay"}), Not(HasSubstr("Ivan Holt                written")));
    const std::string deposits =
        "SELECT count(*) || max(ddAccountNumber) FROM line WHERE ddAccountNumber <> '' AND "
        "trans = (SELECT max(t.rec) FROM trans t JOIN name n ON n.rec = t.payee WHERE n.name = ";
    EXPECT_EQ(Sql(deposits + "'Tomas Berg')"), Arguments{"14711"});
    EXPECT_EQ(Sql(deposits + "'Oskar Falk')"), Arguments{""});
}

TEST_F(Update, TakesEveryKindOfChange) {
    Step({"send"});
    const ServiceHoldings held = Held();
    const auto item = [&](const char* name) {
        return std::ranges::find(held.items, name, &ServiceHoldings::Item::name)->id;
    };
    std::int64_t employee = 0, dues = 0, adjustment = 0;
    AtTheService([&](host::Staff& staff) {
        staff.SetLegalName("Mill Bread Inc.");
        staff.RenameEmployee(held.people.at(0).id, "Bo", "Ray");
        employee = staff.AddEmployee("Nora", "Quist");
        dues = staff.AddItem("Union Dues", item("Health Insurance"));
        adjustment = staff.AddAdjustment("2025-03-04", item("Federal Withholding"), 12'34);
        staff.AddPaycheck("2025-03-12", 1);
        staff.VoidPaycheck(2);
        staff.SetCheckNumber(3, "4711");
    });
    const std::string report = Step({"update"});
    for (const char* part : {"Union Dues", "Bo Ray", "4711", "03/12/2025", "Company information changed"})
        EXPECT_THAT(report, HasSubstr(part));
    EXPECT_THAT(Step({"show"}), ContainsRegex("Quist.*Union Dues"));

    AtTheService([&](host::Staff& staff) {
        staff.DeleteEmployee(employee);
        staff.DeleteItem(dues);
        staff.DeleteTransaction(adjustment);
    });
    EXPECT_THAT(Step({"update"}), HasSubstr("1 deleted payroll item, 1 deleted employee, 1 deleted transaction"));
    EXPECT_THAT(Step({"show"}), Not(ContainsRegex("Quist|Union Dues")));
}

// The user has voided paycheck 1. The staff have changed that paycheck and the next, and added a record of each kind.
class InterruptedUpdate : public Update {
public:
    void SetUp() override {
        Step({"send"});
        AtTheService([](host::Staff& staff) {
            staff.SetPaycheckMemo(1, "Checked");
            staff.SetCheckNumber(2, "4711");
            staff.AddEmployee("Nora", "Quist");
            staff.AddPaycheck("2025-03-12", 3);
            staff.ReturnDeposit(2, "2025-03-12", "Account closed");
        });
        StopClockAt({3, 4, 2025});
        host::Start({.folder = state + "/second user"});
        host::OpenCompany(state + "/bakery.company", "Tomas");
        m_desk.AllowBoxes();
        m_desk.OnForm(form::ConfirmVoid::Id, [](FormDriver& form) {
            form.Tick(form::ConfirmVoid::Understood, true);
            form.Press(FormButton::Ok);
        });
        m_desk.OnForm(form::SendAfterVoid::Id, [](FormDriver& form) { form.Press(FormButton::Ok); });
        ASSERT_TRUE(host::VoidTransaction(*Paycheck(1)));
    }
    void TearDown() override { host::CloseCompany(); }

    std::unique_ptr<CPaycheck> Paycheck(std::int32_t id) const {
        const Arguments record =
            Sql("SELECT rec FROM trans WHERE view = 20 AND payrollServiceID = " + std::to_string(id));
        std::unique_ptr<CPaycheck> paycheck;
        CPaycheck::Create(static_cast<std::uint32_t>(std::stoul(record.at(0))), nullptr, paycheck);
        return paycheck;
    }

    // How often the file has the new employee, the new paycheck, the check number and the returned deposit.
    Arguments Applied() const {
        return Sql("SELECT count(*) FROM name WHERE last = 'Quist';"
                   "SELECT count(*) FROM trans WHERE view = 20 AND payrollServiceID > 6;"
                   "SELECT count(*) FROM trans WHERE document = '4711';"
                   "SELECT count(*) FROM trans WHERE view <> 20 AND payrollServiceID > 1");
    }

    void ExpectTheNextUpdateToApplyAllOnce() const {
        EXPECT_THAT(Step({"update"}), ContainsRegex("Nora Quist"));
        EXPECT_THAT(Step({"update"}), testing::EndsWith(noChanges));
        EXPECT_THAT(Applied(), ElementsAre("1", "1", "1", "1"));
        EXPECT_FALSE(Held().Paycheck(1)->voided);
        EXPECT_THAT(Step({"send"}), HasSubstr("All is sent."));
        EXPECT_TRUE(Held().Paycheck(1)->voided);
    }

private:
    ScriptedDesk m_desk;
};

TEST_F(InterruptedUpdate, ThatMeetsARecordOfAnotherProcessLosesNothing) {
    const std::unique_ptr<CPaycheck> inUse = Paycheck(2);
    ASSERT_TRUE(inUse->AcquireWriteLock());
    EXPECT_THAT(Step({"update"}, 1), ContainsRegex("[Aa]nother user"));
    EXPECT_THAT(Applied(), ElementsAre("0", "0", "0", "0"));
    inUse->ReleaseWriteLock();
    ExpectTheNextUpdateToApplyAllOnce();
}

TEST_F(InterruptedUpdate, ThatFailsHalfWayLosesNothing) {
    host::CloseCompany();
    Sql("CREATE TRIGGER full BEFORE INSERT ON trans WHEN new.view <> 20 BEGIN SELECT raise(ABORT, 'full'); END");
    Step({"update"}, 1);
    EXPECT_THAT(Applied(), ElementsAre("1", "1", "1", "0"));
    Sql("DROP TRIGGER full");
    ExpectTheNextUpdateToApplyAllOnce();
}

TEST_F(Update, TheGarageTakesNothing) {
    Step({"pay", "garage"});
    AtTheService([](host::Staff& staff) { staff.AddEmployee("Nora", "Quist"); }, "100200302");
    Step({"update", "garage"});
    EXPECT_THAT(Step({"show", "garage"}), Not(HasSubstr("Quist")));
    EXPECT_THAT(Step({"pay", "garage"}), HasSubstr("All is sent."));
}

TEST_F(Update, AWarningIsPrintedWithTheNextSend) {
    Step({"update"});
    AtTheService([](host::Staff& staff) { staff.Warn("Low funds", "Pay in by Friday."); });
    EXPECT_THAT(Step({"update"}), Not(HasSubstr("Low funds")));
    EXPECT_THAT(Step({"send"}), ContainsRegex("Low funds.*Pay in by Friday"));
}

} // namespace
