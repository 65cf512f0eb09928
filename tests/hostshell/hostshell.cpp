// Deferred messages, permissions, the application's state, tokens.
#include "host/hostshell/application.h"
#include "host/hostshell/messages.h"
#include "host/hostshell/permissions.h"
#include "host/hostshell/tokenstore.h"
#include "host/storehost/companyfile.h"
#include "host/windows/messagequeue.h"
#include "tests/hostshell/packages.h"

#include <gtest/gtest.h>

namespace {

template <class Base>
class Noted : public Base {
public:
    Noted(std::string& log, char name) : m_log(log), m_name(name) {}
    ~Noted() override { m_log += '~'; }
    std::int32_t ProcessMsg() override {
        m_log += m_name;
        return 0;
    }

private:
    std::string& m_log;
    char m_name;
};

TEST(Messages, RunOnceLaterAndAreDeleted) {
    std::string log;
    new Noted<AppMsg>(log, 'a');
    new Noted<SequencedAppMsg>(log, 's');
    new Noted<AppMsg>(log, 'b');
    new Noted<SequencedAppMsg>(log, 't');
    EXPECT_EQ(WaitingMessages().size(), 4u);
    EXPECT_EQ(log, "");
    MessageQueue::RunWaiting();
    EXPECT_EQ(log, "a~b~");
    EXPECT_TRUE(RunNextSequenced());
    EXPECT_EQ(log, "a~b~s~");
    EXPECT_TRUE(RunNextSequenced());
    EXPECT_FALSE(RunNextSequenced());
    EXPECT_EQ(log, "a~b~s~t~");
    EXPECT_TRUE(WaitingMessages().empty());
}

TEST(Messages, LeaveTheQueueWhenDestroyedBeforeRunning) {
    std::string log;
    {
        Noted<AppMsg> message(log, 'a');
        Noted<SequencedAppMsg> sequenced(log, 's');
        const Noted<AppMsg> copy(message);
        EXPECT_EQ(WaitingMessages().size(), 2u);
    }
    MessageQueue::RunWaiting();
    EXPECT_FALSE(RunNextSequenced());
    EXPECT_EQ(log, "~~~");
    new Noted<AppMsg>(log, 'a');
    DropMessages();
    MessageQueue::RunWaiting();
    EXPECT_EQ(log, "~~~~");
}

// Posts another sequenced message and runs a nested message loop; the new message must wait for the outermost loop.
class Nesting : public SequencedAppMsg {
public:
    explicit Nesting(std::string& log) : m_log(log) {}
    std::int32_t ProcessMsg() override {
        new Noted<SequencedAppMsg>(m_log, 'i');
        new Noted<AppMsg>(m_log, 'm');
        MessageQueue::RunWaiting();
        m_log += RunNextSequenced() ? '!' : '.';
        return 0;
    }

private:
    std::string& m_log;
};

TEST(Messages, RunInSequenceFromTheOutermostLoopOnly) {
    std::string log;
    new Nesting(log);
    while (RunNextSequenced()) {
    }
    EXPECT_EQ(log, "m~.i~");
}

TEST(Permissions, AreGrantedUnlessRefused) {
    ResetPermissions();
    EXPECT_TRUE(FeaturePermissionAvailable(ProgramFeature::Payroll, 0, true));
    SetPermission(ProgramFeature::Payroll, 0, false);
    SetLaunchApproval(ProgramFeature::PayrollSetup, false);
    EXPECT_FALSE(FeaturePermissionAvailable(ProgramFeature::Payroll, 0, false));
    EXPECT_TRUE(FeaturePermissionAvailable(ProgramFeature::Payroll, 1, false));
    EXPECT_FALSE(ApproveLaunchFeature(ProgramFeature::PayrollSetup, 0, true).ApproveAll().Succeeded());
    EXPECT_TRUE(ApproveLaunchFeature(ProgramFeature::Payroll, 0, true).ApproveAll().Succeeded());
    EXPECT_EQ(PermissionChecks().size(), 5u);
    EXPECT_EQ(PermissionChecks()[3], (PermissionCheck{ProgramFeature::PayrollSetup, 0, true, true}));
    ResetPermissions();
    EXPECT_TRUE(FeaturePermissionAvailable(ProgramFeature::Payroll, 0, false));
}

TEST(Application, FollowsTheCompanyFile) {
    const Publisher publisher;
    const ApplicationFolder folder(publisher);
    EXPECT_FALSE(SystemIsOpen());
    EXPECT_EQ(GetDataFilename().str(), "");
    EXPECT_EQ(GetStartupDir().str(), "C:\\");
    CompanyFile::Create("C:\\My Company.vxw");
    EXPECT_TRUE(SystemIsOpen());
    EXPECT_EQ(GetDataFilename().str(), "C:\\My Company.vxw");
    EXPECT_EQ(GetVXCurDataFSSpec()->GetFileName(), "My Company.vxw");
    CompanyFile::Close();
    CompanyFile::Create(":memory:");
    EXPECT_TRUE(SystemIsOpen());
    EXPECT_EQ(GetVXCurDataFSSpec()->GetPath(), "");
    CompanyFile::Close();
    EXPECT_FALSE(SystemIsOpen());
}

TEST(Application, LeavesMultiUserModeAndQuits) {
    ApplicationState& state = GetApplicationState();
    state.multiUser = state.patchWaits = true;
    SetMultiUserMode(1);
    EXPECT_TRUE(MultiUserMode());
    SetMultiUserMode(0);
    SetMultiUserMode(1);
    EXPECT_FALSE(MultiUserMode());
    EXPECT_TRUE(CheckForPatch(1, PatchQuery, 0));
    EXPECT_TRUE(CheckForPatch(1, PatchInstall, 0));
    EXPECT_FALSE(CheckForPatch(1, PatchQuery, 0));
    state.canQuit = false;
    EXPECT_EQ(VxQuit(), 0);
    EXPECT_EQ(MessageQueue::GetMessageA(), -1);
    state.canQuit = true;
    EXPECT_EQ(VxQuit(), 1);
    EXPECT_EQ(MessageQueue::GetMessageA(), 0);
    MessageQueue::Reset();
    state = {};
}

TEST(TokenStore, ReportsMissingEntriesAndFailures) {
    SimpleAuthTokenStore& store = SimpleAuthTokenStore::GetInstance();
    Util::TString value("as it was");
    EXPECT_FALSE(store.GetSimpleAuthToken("PayrollService", value));
    store.Set("PayrollService", {"name key", {}});
    store.Set("PayrollBankAccountUpdateService", {"", {{"KountURL", "https://example.test/"}}});
    EXPECT_FALSE(store.GetAttribute("PayrollBankAccountUpdateService", "MerchantId", value));
    EXPECT_EQ(value.str(), "as it was");
    EXPECT_TRUE(store.GetSimpleAuthToken("PayrollService", value));
    EXPECT_EQ(value.str(), "name key");
    store.Fail(true);
    EXPECT_THROW(store.GetSimpleAuthToken("PayrollService", value), std::exception);
    store.Reset();
}

} // namespace
