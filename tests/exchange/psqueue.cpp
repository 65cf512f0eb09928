// Whole sends against a fake service: what is sent, what is stored, and what a misbehaving service must not break.
#include "exchange/psqueue.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "exchange/pspalvosession.h"
#include "exchange/queueguard.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/dialogkit/openform.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/refuse.h"
#include "host/storehost/transactionguards.h"
#include "host/wageassets/resources.h"
#include "host/windows/machine.h"
#include "resources/forms.h"
#include "rules/restrictiongate.h"
#include "service/behaviours.h"
#include "service/derozurirav.h"
#include "service/fsfeatures.h"
#include "service/payrollstatus.h"
#include "service/sessionpin.h"
#include "sync/psmanage.h"
#include "tests/exchange/service.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

class SendTest : public BakeryTest {
public:
    SendTest() {
        example::GiveServices();
        GetPPayrollDynPrefs()->SetWendraToken("17");
        SetConnected(true);
        desk.OnDialog("pin", [this](Values& values) {
            values["pin"] = pin;
            return !pin.empty();
        });
        desk.OnPage([](PageDriver& page) { page.Close(); }); // help about connections
        objects = OETestHooks::LiveObjects();
    }
    ~SendTest() override { COfxPayrollQueue::DeleteQueue(); }

    // Sends an update and then the payroll data, as most sends do.
    bool Send() {
        const QueueGuard queue(DefaultTransfer);
        queue->AddPayrollUpdateQueueItem(NormalUpdate);
        COfxQueueItem* const data = queue->GetItem(queue->AddPayrollDataQueueItem(false, false, false, NullDate));
        data->SetState(REQUEST_PENDING);
        return queue->PSSessionSendRequest(status);
    }
    std::string Token() const { return GetPPayrollDynPrefs()->GetWendraToken().str(); }

    void ExpectNothingLeft() const {
        EXPECT_TRUE(GetSessionPin().IsEmpty());
        EXPECT_EQ(OETestHooks::LiveObjects(), objects);
        EXPECT_EQ(OETestHooks::LiveRequests(), 0);
        EXPECT_TRUE(OpenForms().empty());
        EXPECT_EQ(PSPalvoSession::_pPaySession, nullptr);
        EXPECT_EQ(PSSessionBase::_pSessionBase, nullptr);
        EXPECT_EQ(GetActivePayrollServiceManager(), nullptr);
    }

    FakeService service;
    PSStatusLog status;
    std::string pin = "4711";
    std::int32_t objects = 0;
};

TEST_F(SendTest, AnUpdateThenThePayrollData) {
    desk.AllowBoxes();
    OETestHooks::Get().refused["NewPayrollRq"] = 1000; // counts them
    EXPECT_TRUE(Send());
    EXPECT_EQ(OETestHooks::Get().calls["NewPayrollRq"], 1); // the payroll is collected once
    EXPECT_EQ(status.GetErrorCode(), PSStatSuccess);
    ASSERT_EQ(service.Posts().size(), 2u);
    EXPECT_FALSE(service.Has(service.Posts()[0], "<PAYROLLTRNRQ>"));
    EXPECT_TRUE(service.Has(service.Posts()[1], "<PAYROLLTRNRQ>"));
    for (const OETestPost& post : service.Posts()) {
        EXPECT_EQ(post.body.front(), '<'); // no header lines
        EXPECT_EQ(service.ValueOf(post.body, "USERPASS"), "4711");
    }
    EXPECT_EQ(service.ValueOf(service.Posts()[0].body, "TOKEN"), "17");
    EXPECT_EQ(service.ValueOf(service.Posts()[1].body, "TOKEN"), "21"); // the token from the update
    EXPECT_EQ(Token(), "21");
    EXPECT_EQ(GetPPayrollDynPrefs()->GetServerNextPayCheckID(), 400u);
    EXPECT_EQ(GetPPayrollDynPrefs()->GetErrorRecoveryState(), 0);
    EXPECT_EQ(GetPPayrollDynPrefs()->GetPayrollAccessDate(), GetSystemDate());
    EXPECT_FALSE(log.Has("4711"));
    ExpectNothingLeft();
}

// Whatever the service does, the exchange ends with a status that describes it, and nothing is lost.
TEST_F(SendTest, AMisbehavingServiceBreaksNothing) {
    using Tamper = std::function<void(OETestReply&, std::size_t)>;
    struct Case {
        const char* what;
        PSStatErrCode code;
        std::size_t posts;
        Tamper tamper;
        std::string token = "17"; // what is stored afterwards
    };
    const auto replace = [](std::size_t post, std::string from, std::string to) {
        return [=](OETestReply& reply, std::size_t n) {
            std::string& body = reply.body.front();
            if (n != post) return;
            const std::size_t at = body.find(from);
            ASSERT_NE(at, std::string::npos) << from;
            body.replace(at, from.size(), to);
        };
    };
    const auto refused = [](const char* number) {
        return [=](OETestReply& reply, std::size_t) {
            reply.status = 500;
            reply.headers = {{"Halvern-VOZ-Status", number}};
        };
    };
    const auto body = [](std::string text) { return [=](OETestReply& reply, std::size_t) { reply.body = {text}; }; };
    const Case cases[] = {
        {"no connection", PSStatGatewayError, 1, [](OETestReply& reply, std::size_t) { reply.noConnection = true; }},
        {"gateway refuses", PSStatGatewayRefusedRequest, 1, refused("900001")},
        {"gateway rejects the client", PSStatGatewayRejectedClient, 1, refused("400001")},
        {"gateway status is not a number", PSStatGatewayError, 1, refused("what?")},
        {"breaks off", PSStatReplyBroken, 1, [](OETestReply& reply, std::size_t) { reply.breaksOff = true; }},
        {"empty", PSStatReplyNotOfx, 1, body("")},
        {"a web page", PSStatReplyNotOfx, 1, body("<html><body>Down for maintenance</body></html>")},
        {"cut off", PSStatReplyCutOff, 1, body("<OFX><SIGNONMSGSRSV1><SONRS><STATUS><CODE>0")},
        {"two responses", PSStatUnexpectedResponse, 1,
         [](OETestReply& reply, std::size_t) { reply.body.push_back(reply.body.front().substr(17)); }},
        {"no next IDs", PSStatIncompleteReply, 1, replace(1, "<PAYCHKNEXTID>400", "")},
        {"wrong PIN", PSStatSignOnRefused, 1, replace(1, "<CODE>0<SEVERITY>0", "<CODE>15500<SEVERITY>2")},
        {"no response to the update", PSStatNoResponse, 1,
         [](OETestReply& reply, std::size_t) {
             std::string& text = reply.body.front();
             text.erase(text.find("<PAYROLLMSGSRSV1>"), text.find("</OFX>") - text.find("<PAYROLLMSGSRSV1>"));
         }},
        {"token -1", PSStatTokenRefused, 1, replace(1, "<TOKEN>21", "<TOKEN>-1")},
        {"a next ID out of range", PSStatNotProcessed, 1, replace(1, "<PITEMNEXTID>80", "<PITEMNEXTID>40000")},
        {"data refused", PSStatRequestRefused, 2,
         replace(2, "<CODE>0<SEVERITY>0</STATUS><PAYROLLRS>", "<CODE>2000<SEVERITY>2</STATUS><PAYROLLRS>"), "21"},
        {"data changed by the service", PSStatNotProcessed, 2,
         replace(2, "<PAYROLLRS>", "<PAYROLLRS><PAYCHKMOD></PAYCHKMOD>"), "21"},
        {"response to another data request", PSStatNoResponse, 2, replace(2, "<TRNUID>", "<TRNUID>no"), "21"},
        {"no connection for the data", PSStatGatewayError, 2,
         [](OETestReply& reply, std::size_t n) { reply.noConnection = n == 2; }, "21"},
    };
    desk.AllowBoxes();
    for (const Case& one : cases) {
        SCOPED_TRACE(one.what);
        OETestHooks::Get().posts.clear();
        GetPPayrollDynPrefs()->SetWendraToken("17");
        service.tamper = one.tamper;
        const std::int32_t waiting = PayrollStatus::GetPaychecksMarkedToSend();
        const std::size_t boxes = desk.boxes.size();
        status.Clear();

        EXPECT_FALSE(Send());
        EXPECT_EQ(status.GetErrorCode(), one.code);
        EXPECT_EQ(service.Posts().size(), one.posts);
        EXPECT_EQ(Token(), one.token);
        EXPECT_EQ(PayrollStatus::GetPaychecksMarkedToSend(), waiting);
        EXPECT_EQ(desk.boxes.size(), boxes + 1); // exactly one message is shown
        ExpectNothingLeft();
    }
    EXPECT_FALSE(log.Has("4711"));
}

// The next update treats the data as possibly received.
TEST_F(SendTest, AnUploadWithoutAReplyIsRemembered) {
    desk.AllowBoxes();
    service.tamper = [](OETestReply& reply, std::size_t n) { reply.breaksOff = n == 2; };
    EXPECT_FALSE(Send());
    EXPECT_EQ(service.Posts().size(), 2u);
    EXPECT_EQ(GetPPayrollDynPrefs()->GetErrorRecoveryState(), 1);
}

// A rollback would also undo the record of what the service has paid.
TEST_F(SendTest, NothingIsSentWhileAHostTransactionIsOpen) {
    const RollbackOnExit transaction;
    EXPECT_FALSE(Send());
    EXPECT_TRUE(service.Posts().empty());
}

// What has changed since the last payroll send is marked for the next one.
TEST_F(SendTest, OnlyAPayrollSendCountsAsTheLastOne) {
    desk.AllowBoxes();
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    WriteFile("VXData.ini", "[DDSend]\nTVQDisabled=1\n");
    const auto lastSend = [] {
        std::string time;
        DBPreferences::GetCompanyDBPreference("DDSEND_LAST_SENT_TIMESTAMP", time);
        return time;
    };
    EXPECT_TRUE(PSSendUpdateRequestOnly(false, false, false));
    EXPECT_EQ(lastSend(), "");
    EXPECT_TRUE(Send());
    EXPECT_NE(lastSend(), "");
}

TEST_F(SendTest, ACopyOfTheQueueTakesNothingFromIt) {
    const QueueGuard queue(DefaultTransfer);
    queue->AddPayrollUpdateQueueItem(NormalUpdate);
    queue->SetLongTimeout(true);
    SetSessionPin("4711");
    {
        COfxPayrollQueue copy = *COfxPayrollQueue::GetQueue();
        EXPECT_TRUE(copy.UseLongTimeout());
        copy.SetUseUsageDataTimeout(true);
        *COfxPayrollQueue::GetQueue() = copy;
    }
    EXPECT_TRUE(queue->UseUsageDataTimeout());
    EXPECT_EQ(GetSessionPin().str(), "4711");
    desk.AllowBoxes();
    EXPECT_TRUE(queue->PSSessionSendRequest(status));
    EXPECT_EQ(Token(), "21");
}

TEST_F(SendTest, TheUserCancels) {
    desk.AllowBoxes();
    // Cancels while the request is built, while the first reply arrives, and between the passes.
    const auto cancelAt = [&](std::size_t post, const char* label) {
        desk.OnChanged([=, this](FormDriver& form) {
            if (service.Posts().size() >= post && form.Text(form::ExchangeProgress::Description).starts_with(label))
                form.Press(FormButton::Cancel);
        });
        OETestHooks::Get().posts.clear();
        status.Clear();
        EXPECT_FALSE(Send());
        EXPECT_TRUE(status.GetErrorCode() == PSStatAborted || status.GetErrorCode() == PSStatCancelled)
            << status.GetErrorCode();
        ExpectNothingLeft();
        return service.Posts().size();
    };
    EXPECT_EQ(cancelAt(0, "Collecting"), 0u);
    EXPECT_EQ(cancelAt(1, "Receiving"), 1u);
    EXPECT_EQ(cancelAt(1, "Applying"), 1u);
    EXPECT_GT(PayrollStatus::GetPaychecksMarkedToSend(), 0);
}

TEST_F(SendTest, NothingIsSentWithoutConnectionOrPin) {
    pin = "";
    EXPECT_FALSE(Send());
    EXPECT_EQ(status.GetErrorCode(), PSStatNothing);
    pin = "4711";
    SetConnected(false);
    desk.AllowBoxes();
    EXPECT_FALSE(Send());
    EXPECT_TRUE(service.Posts().empty());
    ExpectNothingLeft();
}

TEST_F(SendTest, TheServiceEndsWhileDataWaits) {
    desk.AllowBoxes();
    service.more = "<TAXSERVICESTATUS><TAXSERVICEMODE>3<REASON>Unpaid</TAXSERVICESTATUS>"
                   "<DIRDEPSTATUS><DIRDEPMODE>3</DIRDEPSTATUS>";
    EXPECT_FALSE(Send());
    EXPECT_EQ(service.Posts().size(), 1u);
    EXPECT_EQ(status.GetErrorCode(), PSStatNotPrepared);
    EXPECT_FALSE(IsFeatureActivated(FeatureTFP));
    EXPECT_THAT(desk.Texts(), testing::Contains(testing::HasSubstr("Your tax service has ended.\nReason: Unpaid")));
    ExpectNothingLeft();
}

// An edit while the update is applied: the data must be collected again, and that fails.
TEST_F(SendTest, DataThatCannotBeCollectedAgainIsNotSent) {
    desk.AllowBoxes();
    OETestHooks::Get().refused["NewPayrollRq"] = 2;
    service.tamper = [](OETestReply&, std::size_t) { COfxPayrollQueue::GetQueue()->MarkItemsOfKind(DataQueueItem); };
    EXPECT_FALSE(Send());
    EXPECT_EQ(service.Posts().size(), 1u);
    EXPECT_EQ(status.GetErrorCode(), PSStatNotPrepared);
    ExpectNothingLeft();
}

TEST_F(SendTest, OneQueueAtATime) {
    COfxPayrollQueue* const first = COfxPayrollQueue::CreateQueue(DefaultTransfer);
    EXPECT_EQ(first->GetTransferType(), OstrelTransfer);
    EXPECT_EQ(COfxPayrollQueue::CreateQueue(CloudTransfer), nullptr);
    EXPECT_EQ(COfxPayrollQueue::GetQueue(), first);
    EXPECT_TRUE(log.Has("Cannot Continue--check for m_pQueue==0 failed."));
    EXPECT_EQ(GetActivePayrollServiceManager(), first->GetPayrollServiceManager());

    EXPECT_TRUE(first->AddSignOnQueueItem());
    EXPECT_TRUE(first->AddSignOnQueueItem());
    EXPECT_EQ(first->GetItems().size(), 1u);
    first->Dump();
    EXPECT_TRUE(log.Has("\nPayroll Service Queue:\n"));
    EXPECT_FALSE(first->PSSendUpdateRequestOnly(false, false, false)); // only an empty queue
    COfxPayrollQueue::DeleteQueue();
    ExpectNothingLeft();
}

TEST_F(SendTest, NoCompanyTakesOverTheTransferTypeOfAnother) {
    EXPECT_EQ(COfxPayrollQueue::CreateQueue(DefaultTransfer)->GetTransferType(), OstrelTransfer);
    COfxPayrollQueue::DeleteQueue();
    for (const FSFeature service : {FeatureTFP, FeatureDD}) SetFeatureStatus(service, ESG_FS_INACTIVE);
    EXPECT_EQ(COfxPayrollQueue::CreateQueue(DefaultTransfer)->GetTransferType(), DefaultTransfer);
}

TEST_F(SendTest, WithoutASendManagerTheSendCenterShowsOnlyAFirstUpload) {
    COnlineFeatureSendStatus::Init();
    ASSERT_TRUE(COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter());
    for (const PayrollServiceTransferType type : {DirectDepositTransfer, OstrelTransfer, BalanceFileTransfer}) {
        const QueueGuard queue(type);
        EXPECT_EQ(queue->GetShowDDAndUsageDataInSendCenter(), type == BalanceFileTransfer);
    }
}

// The request manager refers to the session, which ends with each send.
TEST_F(SendTest, TheRequestManagerEndsWithItsSession) {
    desk.AllowBoxes();
    COfxPayrollQueue* const queue = COfxPayrollQueue::CreateQueue(DefaultTransfer);
    for (std::size_t send = 1; send <= 2; ++send) {
        EXPECT_TRUE(queue->PSSendUpdateRequestOnly(false, false, false));
        EXPECT_EQ(service.Posts().size(), send);
        EXPECT_EQ(queue->GetOfxHttpRequestManager(), nullptr);
    }
}

// The status log keeps PSStatSuccessWithText and returns true for every later status.
TEST_F(SendTest, AStepFailsEvenAfterAFinalStatus) {
    using Hooks = OETestHooks;
    const struct {
        const char* step;
        std::function<void(Hooks&)> fail;
        std::size_t posts;
    } cases[] = {{"build", [](Hooks& hooks) { hooks.build = OEBuildNoMemory; }, 0},
                 {"connect", [](Hooks& hooks) { hooks.init = OENetNoConnection; }, 0},
                 {"post", [](Hooks& hooks) { hooks.post = OENetNoConnection; }, 1},
                 {"read", [](Hooks& hooks) { hooks.read = OENetReplyBroken; }, 1},
                 {"parse", [](Hooks& hooks) { hooks.parse = OEParseForced; }, 1}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.step);
        Hooks::Get().posts.clear();
        const QueueGuard queue(DefaultTransfer);
        queue->AddPayrollUpdateQueueItem(NormalUpdate);
        {
            PSPalvoSession session(queue.Get());
            session.SetStatus(PSStepProcessResponses, PSKindResponses, PSStatSuccessWithText);
            one.fail(Hooks::Get());
            EXPECT_FALSE(queue->SendRequest());
        }
        EXPECT_EQ(service.Posts().size(), one.posts);
        EXPECT_EQ(Token(), "17");
    }
}

// A failed read must not be taken for a company without tax service and user ID.
TEST_F(SendTest, NoQueueAndNoSignOnFromAnUnreadableServiceRecord) {
    ESGService::ResetServicesCache();
    Refuse(StoreOperation::Read, {.table = "raw"}, -1);
    EXPECT_EQ(COfxPayrollQueue::CreateQueue(DefaultTransfer), nullptr);
    COfxPayrollQueue* const queue = COfxPayrollQueue::CreateQueue(OstrelTransfer);
    ASSERT_TRUE(queue);
    EXPECT_FALSE(queue->AddSignOnQueueItem());
    ClearRefusals();
    EXPECT_TRUE(queue->AddSignOnQueueItem());
}

TEST_F(SendTest, Timeouts) {
    const auto seconds = [&](const char* debug, bool longTimeout) {
        WriteFile("VXData.ini", std::string("[PayrollService]\n") + debug);
        const QueueGuard queue(DefaultTransfer);
        queue->SetLongTimeout(longTimeout);
        const auto usual = static_cast<std::int16_t>(queue->GetDefaultTimeout());
        return queue->GetRequestSessionTimeout(usual);
    };
    EXPECT_EQ(seconds("", false), 120);
    EXPECT_EQ(seconds("DebugTimeout=45\n", false), 45);
    EXPECT_EQ(seconds("DebugTimeout=45\n", true), 300);
    EXPECT_EQ(seconds("DebugTimeout=99999\n", false), 32767);
}

TEST_F(SendTest, DeveloperSettingsAreConfirmedOnce) {
    desk.AllowBoxes();
    desk.AnswerText("server URL, user ID", "Yes");
    WriteFile("VXData.ini", "[PayrollService]\n"
                            "DebugServerURL=https://test.example/ofx\nDebugForceUserID=777\n");
    EXPECT_TRUE(Send());
    ASSERT_EQ(service.Posts().size(), 2u);
    for (const OETestPost& post : service.Posts()) EXPECT_EQ(post.url, "https://test.example/ofx");
    EXPECT_EQ(service.ValueOf(service.Posts()[0].body, "USERID"), "777");
    EXPECT_TRUE(PSRestrictionsPasswordManager::IsQATest());
    ExpectNothingLeft();
}

TEST_F(SendTest, DevelopersCanViewARequestAndReplayAReply) {
    PSRestrictionsPasswordManager::SetQATest();
    std::string text;
    desk.OnForm(form::OfxView::Id, [&](FormDriver& form) {
        text = form.Text(form::OfxView::Text);
        form.Press(FormButton::Ok);
    });
    const std::filesystem::path former = std::filesystem::current_path();
    std::filesystem::current_path(Folder()); // a copy of the request is written there
    COfxPayrollQueue::TestDataRequest();
    std::filesystem::current_path(former);
    EXPECT_THAT(text, testing::HasSubstr("<PAYROLLTRNRQ>"));
    ExpectNothingLeft();

    WriteFile("reply.ofx", service.ReplyTo("<PAYROLLUPDATERQ>"));
    WriteFile("VXData.ini", "[PayrollService]\nDebugOFXResponseFileLocal=Y\nDebugIgnoreServerIDs=Y\n"
                            "DebugOFXResponseFile=" +
                                (Folder() / "reply.ofx").string() + "\n");
    const std::uint32_t localNext = GetPPayrollDynPrefs()->GetLocalNextPayCheckID();
    COfxPayrollQueue::TestUpdateResponse();
    EXPECT_TRUE(service.Posts().empty());
    EXPECT_EQ(Token(), "21");
    EXPECT_EQ(GetPPayrollDynPrefs()->GetServerNextPayCheckID(), localNext);
    ExpectNothingLeft();
}

} // namespace
