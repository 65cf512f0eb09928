// What the library does when a company file is opened, updated or closed.
#include "service/fileopen.h"
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "host/commandhub/constrictors.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/status.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/hostbase/payloads.h"
#include "host/hostshell/application.h"
#include "host/small/remotesession.h"
#include "service/constrictor.h"
#include "service/statusnotification.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

namespace {

template <class Payload>
struct Listener : CNotify<Payload> {
    void OnNotify(const Payload*) override { rebuilds.push_back(CSubscriptionStatus::GetInstance()->Rebuilds()); }
    std::vector<std::int32_t> rebuilds; // at each notification
};

class FileOpen : public PayrollTest {
public:
    FileOpen() {
        example::MakeGarage(path);
        example::GiveServices();
        WatchCommands(&m_runs);
    }
    ~FileOpen() override { WatchCommands(nullptr); }

    void Reopen() {
        PrefsWriteAll(PrefGroupCompany);
        host::CloseCompany();
        m_runs.clear();
        host::OpenCompany(path, "Rosa");
    }
    std::ptrdiff_t Scans() const {
        return std::ranges::count_if(m_runs, [](const CommandRun& run) {
            return run.name == "vxw:process_payroll_usage_data" && run.mode == CommandMode::Delayed &&
                   run.result == 0 && run.arguments.ToText() == "scanAndMarkPaychecks=true&oneTime=true";
        });
    }
    std::ptrdiff_t ScansAfterOpening() {
        Reopen();
        host::RunMessages();
        return Scans();
    }

    const std::string path = Folder() / "garage.company";

private:
    std::vector<CommandRun> m_runs;
};

TEST_F(FileOpen, TheDeferredMessageStartsTheScanAndAnnouncesAWaitingChangeOnce) {
    Listener<CNotifyPayrollSvcStatusChange> listener;
    CNotifyPayrollSvcStatusChange::SetIsUpdateFlag(true);
    Reopen();
    EXPECT_TRUE(listener.rebuilds.empty());
    EXPECT_EQ(Scans(), 0);

    host::RunMessages();
    EXPECT_EQ(Scans(), 1);
    EXPECT_TRUE(GetPPayrollDynPrefs()->GetPayrollUsageTrackingUpgradeDone());
    EXPECT_EQ(ScansAfterOpening(), 1);
    EXPECT_EQ(listener.rebuilds, std::vector{1});
}

TEST_F(FileOpen, AStatusChangeIsAnnouncedWithItsAction) {
    struct : CNotify<CNotifyPayrollSvcStatusChange> {
        void OnNotify(const CNotifyPayrollSvcStatusChange* change) override {
            actions.push_back(change->GetSubsAction());
        }
        std::vector<PayrollSubsAction> actions;
    } listener;
    CNotifyPayrollSvcStatusChange(3).NotifyAll();
    CNotifyPayrollSvcStatusChange().NotifyAll();
    EXPECT_EQ(listener.actions, (std::vector<PayrollSubsAction>{3, 0}));
}

TEST_F(FileOpen, APlanWithUsageReportingButNoStartDateGetsAnUpdate) {
    EXPECT_FALSE(LacksUsageDataDate());
    SetServiceKey("4MILL", 2);
    ASSERT_TRUE(LacksUsageDataDate());
    SetDownloadResult(0);
    desk.AllowBoxes(); // the result of the update
    desk.OnPage([](PageDriver& page) { page.Close(); });
    EXPECT_GE(ScansAfterOpening(), 1);
    EXPECT_FALSE(LacksUsageDataDate());
}

TEST_F(FileOpen, NothingRunsOnAServerForASampleOrWithPayrollSetting3) {
    CNotifyPayrollSvcStatusChange::SetIsUpdateFlag(true);
    GetApplicationState().serverMode = true;
    EXPECT_EQ(ScansAfterOpening(), 0);
    GetApplicationState().serverMode = false;

    PrefGetPrefHandle()->SetCurrentFileIsSample(1);
    EXPECT_EQ(ScansAfterOpening(), 0);
    PrefGetPrefHandle()->SetCurrentFileIsSample(0);

    PrefGetPrefHandle()->SetPayrollSetting(3);
    EXPECT_EQ(ScansAfterOpening(), 0);
    EXPECT_TRUE(CNotifyPayrollSvcStatusChange::GetIsUpdateFlag());
    PrefGetPrefHandle()->SetPayrollSetting(PayrollOff);
    EXPECT_EQ(ScansAfterOpening(), 1);
}

TEST_F(FileOpen, TheHostRebuildsItsStatusBeforeAnUpdateIsAnnounced) {
    Listener<CUpdatePayrollCalled> listener;
    CUpdatePayrollCalled().NotifyAll();
    EXPECT_EQ(listener.rebuilds, std::vector{1});
}

TEST_F(FileOpen, TheVendorMenuIsShownWhileACompanyWithActiveVendorDepositsIsOpen) {
    const VXMenuSection& menu = *FindSectionByWellKnownID(5563);
    SetFeatureStatus(FeatureDD4V, ESG_FS_APPLIED_FOR);
    Reopen();
    EXPECT_FALSE(menu.IsShown());
    SetFeatureStatus(FeatureDD4V, ESG_FS_ACTIVE);
    Reopen();
    EXPECT_TRUE(menu.IsShown());
    EXPECT_TRUE(GetVXConstrictorManager()->Status("SendDirectDepositForVendorAllowed"));
    EXPECT_EQ(CDirectDepositConstrictorManager::GetInstance()->SetConstrictors(), 0);
    host::CloseCompany();
    EXPECT_FALSE(menu.IsShown());
}

TEST_F(FileOpen, AnUpdateIsAlwaysApprovedAndRecordsPayrollSupportFromVersion21) {
    for (const auto& [version, support] : {std::pair{20, 0}, {21, 1}, {33, 1}, {34, 0}}) {
        GetPPayrollDynPrefs()->SetPAYSUP(0);
        Util::Status result = Util::Status::GetFailed();
        Approve<ApproveFileOpenBeforeUpdate>::ApproveAll(result, ApproveFileOpenBeforeUpdate(version));
        EXPECT_TRUE(result.Succeeded());
        EXPECT_EQ(GetPPayrollDynPrefs()->GetPAYSUP(), support) << version;
    }
}

} // namespace
