// What surrounds a send: the PIN, and what the user is offered after it.
#include "exchange/pssessionsend.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "exchange/psqueue.h"
#include "exchange/queueguard.h"
#include "host/commandhub/runner.h"
#include "host/corekit/remoteconfig.h"
#include "host/small/eventbeacon.h"
#include "host/wageassets/resources.h"
#include "host/windows/libraries.h"
#include "host/windows/machine.h"
#include "resources/texts/service.h"
#include "service/servicerecordchange.h"
#include "service/sessionpin.h"
#include "tests/exchange/service.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using Text = Util::TString;
constexpr char bridge[] = "cloudgate.dll";
constexpr char complete[] = "The exchange with the payroll service is complete.";

// Tests steer the stubs through the members below. The PIN dialog reads pin each time it opens,
// and the context stub reads hasContext at each call, so a test can change either between two
// sends.
class AfterSendTest : public BakeryTest {
public:
    AfterSendTest() {
        example::GiveServices();
        SetConnected(true);
        WatchCommands(&commands);
        desk.OnDialog("pin", [this](Values& values) {
            values["pin"] = pin;
            return true;
        });
        desk.AllowBoxes();
        WriteFile("VXData.ini", "[Addresses]\nStepUpHost=identity.example\n");
    }
    ~AfterSendTest() override {
        // The watched vector is a member of this fixture, so the watch has to end before the
        // members are destroyed.
        WatchCommands(nullptr);
        // Puts back a handler that returns 1, since one test makes this command return 0.
        SetHostCommand("vxw:ltooplugin", [](const auto&...) { return 1; });
    }

    // Sets the remote switch and replaces three functions of the library. The context stub
    // succeeds or fails as hasContext says, and the step-up stub opens nothing but adds "flow
    // plug-in page" to shown.
    void SwitchStepUpOn() {
        FileSystem::SetRemoteValue({"PAYROLLKYBMFA", "RUNPAYROLL", "ENABLED"}, "1");
        LibraryTable::Set<bool()>(bridge, "CheckIfPayrollKYBMFAIsEnabled", [] { return true; });
        LibraryTable::Set<bool(_bstr_t&, _bstr_t&, _bstr_t&, Text, Text, Text, Text, Text, bool&)>(
            bridge, "GetPluginContext",
            [this](_bstr_t&, _bstr_t&, _bstr_t& context, Text, Text roles, Text, Text, Text, bool& flag) {
                EXPECT_EQ(roles, ",\"OfferingRoles\" : \"Payroll_Manager\"");
                context = "here";
                flag = true;
                return hasContext;
            });
        LibraryTable::Set<bool(Text, Text, _bstr_t, _bstr_t, bool)>(
            bridge, "performPluginStepUp", [this](Text flow, Text plugIn, _bstr_t page, _bstr_t context, bool flag) {
                // The flag and the context were handed out by the GetPluginContext stub, so these
                // two checks prove that the send passes them on.
                EXPECT_TRUE(flag);
                EXPECT_STREQ(context, "here");
                shown.push_back(flow.str() + " " + plugIn.str() + " " + static_cast<const char*>(page));
                return true;
            });
    }

    // The guard is local, so its queue is held just for this send and the tests look at the
    // results afterwards.
    bool Send(PayrollServiceTransferType type) {
        const QueueGuard queue(type);
        return queue->PSSendUpdateRequestOnly(false, false, false);
    }
    // Counts over all boxes since the test began, so the expected number grows from send to send.
    std::int64_t SuccessMessages() const { return std::ranges::count(desk.Texts(), complete); }

    FakeService service;
    std::string pin = "4711";
    bool hasContext = true;
    std::vector<CommandRun> commands;
    std::vector<std::string> shown;
};

TEST_F(AfterSendTest, AStepUpFollowsADirectDepositSend) {
    SwitchStepUpOn();
    EXPECT_TRUE(Send(DirectDepositTransfer));
    EXPECT_THAT(shown, testing::ElementsAre("RUNPAYROLL OnDemandOTPPlugin "
                                            "https://identity.example/http.halvern/KYBMFA/RunPayrollKYBMFA.html?"));
    // The step-up takes the place of the success message, so none has been shown yet.
    EXPECT_EQ(SuccessMessages(), 0);

    EXPECT_TRUE(Send(OstrelTransfer)); // never with the tax service
    EXPECT_EQ(shown.size(), 1u);
    EXPECT_EQ(SuccessMessages(), 1);

    // Without a context the user gets the ordinary message instead: shown stays at one entry and
    // the messages go from 1 to 2.
    hasContext = false;
    EXPECT_TRUE(Send(DirectDepositTransfer));
    EXPECT_EQ(shown.size(), 1u);
    EXPECT_EQ(SuccessMessages(), 2);

    // A refused sign-on makes the send itself fail, and then there is no success message either.
    service.signOnStatus = "<CODE>15500<SEVERITY>2";
    EXPECT_FALSE(Send(DirectDepositTransfer));
    EXPECT_EQ(SuccessMessages(), 2);
}

TEST_F(AfterSendTest, NoStepUpWithoutAnAddressForItsPage) {
    SwitchStepUpOn();
    // Replaces the file written by the constructor. The stub would still supply a context, so the
    // logged text here stems from the page address.
    WriteFile("VXData.ini", "[Addresses]\nStepUpHost=\n");
    EXPECT_TRUE(Send(DirectDepositTransfer));
    EXPECT_THAT(shown, testing::IsEmpty());
    EXPECT_TRUE(log.Has("No Plugin Context available for Payroll"));
    EXPECT_EQ(SuccessMessages(), 1);
}

TEST_F(AfterSendTest, ThePlatformMoveComesFirst) {
    SwitchStepUpOn();
    SetHostCommand("vxw:ltooplugin", [](const auto&...) { return 0; }); // the user takes up the offer
    EXPECT_TRUE(Send(DirectDepositTransfer));
    // The accepted offer runs one command and suppresses the step-up, but the success message
    // still appears.
    ASSERT_EQ(commands.size(), 1u);
    EXPECT_EQ(commands[0].arguments.ToText(), "trackingcode=L2OMSendAll&src=PayrollRun");
    EXPECT_TRUE(shown.empty());
    EXPECT_EQ(SuccessMessages(), 1);

    // With the offer switched off remotely the second send runs no command, so the one counted
    // below is from the first send, and the step-up gets its turn.
    FileSystem::SetRemoteValue({"PayrollLegacyToOrvanta", "EnabledInSendCenter"}, "0");
    FileSystem::SetRemoteValue({"PAYROLLKYBMFA", "RUNPAYROLL", "OVERRIDEPAYCHECKEXISTENCE"}, "1"); // all are sent
    EXPECT_TRUE(Send(DirectDepositTransfer));
    EXPECT_EQ(commands.size(), 1u);
    EXPECT_EQ(shown.size(), 1u);
}

TEST_F(AfterSendTest, AnUpdateAloneIsRefusedOnlyWithoutAnAccountAndAService) {
    constexpr char accounts[][32] = {"100200301", ""};
    for (const auto& account : accounts) {
        for (const std::int32_t deposits : {ESG_FS_ACTIVE, ESG_FS_INACTIVE}) {
            // Tax filing is inactive in all four rounds, so the outcome depends on the account and
            // direct deposit alone.
            SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
            SetFeatureStatus(FeatureDD, deposits);
            ASSERT_TRUE(ChangeServiceRecord([&](auto& record) { return record.SetEsWendraUserID(account); }));
            // Leaves just this round's box for the comparison of texts below.
            desk.boxes.clear();
            const bool refused = !*account && deposits == ESG_FS_INACTIVE;
            EXPECT_EQ(Send(DefaultTransfer), !refused);
            EXPECT_EQ(desk.Texts(), std::vector{refused ? ResourceText(text::NoPayrollService).str() : complete});
        }
    }
}

TEST_F(AfterSendTest, ThePinIsForOneSend) {
    // A PIN that is already set is used without a dialog and is gone after the send, so the next
    // send has to ask.
    SetSessionPin("1234"); // typed for something that led to this send
    EXPECT_TRUE(Send(DefaultTransfer));
    EXPECT_TRUE(desk.dialogs.empty());
    EXPECT_TRUE(GetSessionPin().IsEmpty());

    // The dialog accepts 30 digits, but the request carries the first 25.
    pin = std::string(30, '7');
    EXPECT_TRUE(Send(DefaultTransfer));
    EXPECT_EQ(desk.dialogs.size(), 1u);
    EXPECT_EQ(service.ValueOf(service.Posts()[0].body, "USERPASS"), "1234");
    EXPECT_EQ(service.ValueOf(service.Posts()[1].body, "USERPASS"), std::string(25, '7'));
    EXPECT_TRUE(GetSessionPin().IsEmpty());
}

} // namespace
