// The step "update", after the provider's staff have made changes at the service.
#include "tests/program/program.h"

#include "app/host/localservice.h"
#include "app/host/staff.h"

#include <gmock/gmock.h>
#include <algorithm>

namespace {

using host::ServiceHoldings;
using testing::ContainsRegex;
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
    EXPECT_THAT(Step({"send"}), HasSubstr("There is nothing to send."));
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
