// The payroll queue items, each with a response that the test builds.
#include "exchange/psqitems.h"

#include "app/example/services.h"
#include "exchange/payrolldatarequestsummary.h"
#include "exchange/payrolldatawarningsummary.h"
#include "exchange/payrollupdateresponsesummary.h"
#include "exchange/pspalvosession.h"
#include "exchange/psqdataitems.h"
#include "exchange/psqueue.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/payloads.h"
#include "host/ofxmodel/ofxmodel.h"
#include "host/ofxmodel/testhooks.h"
#include "host/recordstore/lists.h"
#include "host/windows/clock.h"
#include "resources/texts/service.h"
#include "rules/restrictiongate.h"
#include "service/derozurirav.h"
#include "service/sessionpin.h"
#include "sync/psmanage.h"
#include "tests/fixture/fixture.h"

namespace {

// An item to which the test can pass a response, as the queue does.
template <class Item>
class WithResponse : public Item {
public:
    using Item::Item;
    bool Process(OEDataObj* response) {
        this->m_pOfxResponse = response;
        return this->ProcessResponse();
    }
    template <class Request>
    Request& As() {
        return static_cast<Request&>(*this->GetOfxRequest());
    }
};

struct StatusFields {
    std::int32_t severity = 0; // -1 = none
    std::int32_t code = -1;
    const char* message = "";
};

OEStatus* NewStatus(const StatusFields& fields) {
    auto* const status = new OEStatus;
    if (fields.severity >= 0) status->SetSeverity(static_cast<std::uint16_t>(fields.severity));
    if (fields.code >= 0) status->SetCode(fields.code);
    if (*fields.message) status->SetMessage(fields.message);
    return status;
}

class QueueItems : public BakeryTest {
public:
    QueueItems() {
        example::GiveServices();
        queue = COfxPayrollQueue::CreateQueue(OstrelTransfer);
        session = std::make_unique<PSPalvoSession>(queue);
    }
    ~QueueItems() override {
        session.reset();
        COfxPayrollQueue::DeleteQueue();
    }
    PSStatErrCode Recorded() const { return session->GetPayStatusObj().GetErrorCode(); }
    void ForgetStatus() { session->ClearStatus(); }

    COfxPayrollQueue* queue;
    std::unique_ptr<PSPalvoSession> session;
};

TEST_F(QueueItems, IsSyncRequestFailsItsCheckForTheSignOn) {
    constexpr char failed[] =
        "Cannot Continue--check for OE_ID_HALVPS_PAYROLLMSGSRQV1 == m_queue.MsgIDToMsgSetID (tag) failed.";
    EXPECT_TRUE(queue->GetItem(queue->AddPayrollUpdateQueueItem(NormalUpdate))->IsSyncRequest());
    EXPECT_FALSE(log.Has(failed));
    ASSERT_TRUE(queue->AddSignOnQueueItem());
    EXPECT_FALSE(queue->GetPayrollSignOnQueueItem()->IsSyncRequest());
    EXPECT_TRUE(log.Has(failed));
}

// --- sign-on

std::unique_ptr<OESignOnRs> MakeSignOnResponse(std::int64_t serverTime, const StatusFields& fields = {}) {
    auto response = std::make_unique<OESignOnRs>();
    OEDateTime time;
    time.Set(serverTime);
    response->SetDtServer(time);
    response->SetStatus(NewStatus(fields));
    return response;
}

TEST_F(QueueItems, TheSignOnHasTheRequiredFields) {
    SetSessionPin(" secret77");
    WithResponse<CPayrollSignOnQueueItem> item(*queue);
    ASSERT_TRUE(item.BuildRequest());
    const auto& request = item.As<PayrollSignOnRq>();
    EXPECT_EQ(request.GetUserPass(), "[~ secret77");
    EXPECT_EQ(request.GetUserId(), "100200301");
    EXPECT_EQ(request.GetLanguage(), "ENG");
    EXPECT_EQ(request.GetAppIdString(), "VXW");
    EXPECT_EQ(request.GetFullFilename(), "^@~*"); // in memory
    EXPECT_EQ(request.GetOAuth2(), "^@~*");
    EXPECT_FALSE(request.GetUniqueFileID().IsEmpty());
    EXPECT_TRUE(request.GetIPAddress().View().starts_with("FileInfo:")) << request.GetIPAddress().View();
    const std::string number = request.GetSubsNum().GetText();
    EXPECT_EQ(number.find_first_not_of("0123456789"), std::string::npos) << number;
    EXPECT_FALSE(number.empty());
    EXPECT_FALSE(log.Has("secret77"));
}

TEST_F(QueueItems, TheSignOnResultFollowsItsStatus) {
    const std::int64_t now = Clock::Seconds();
    const struct {
        StatusFields fields;
        std::int64_t clock;
        PSStatErrCode code;
    } cases[] = {
        {{0}, now, PSStatSuccess},       {{0}, now - 1790, PSStatSuccess},
        {{1}, now, PSStatSignOnRefused}, {{2, 15500, "Wrong PIN"}, now, PSStatusLog::MapOFXStatusToPSStat(15500)},
        {{-1}, now, PSStatNotProcessed}, {{7}, now, PSStatSuccess},
    };
    for (const auto& [fields, clock, code] : cases) {
        SCOPED_TRACE(fields.severity);
        ForgetStatus();
        WithResponse<CPayrollSignOnQueueItem> item(*queue);
        EXPECT_EQ(item.Process(MakeSignOnResponse(clock, fields).get()), code == PSStatSuccess);
        EXPECT_EQ(Recorded(), code);
        EXPECT_EQ(session->GetPayStatusObj().GetServerString(), fields.message);
    }
    WithResponse<CPayrollSignOnQueueItem> item(*queue);
    item.Process(MakeSignOnResponse(now).get());
    EXPECT_EQ(queue->GetConnectTime().GetTimeT(), now);
    item.Process(MakeSignOnResponse(now, {1, 15500}).get());
    EXPECT_FALSE(queue->GetConnectTime().IsValid());
}

TEST_F(QueueItems, AsksBeforeItSetsTheClock) {
    const struct {
        std::int64_t ahead;
        const char* answer; // null if the user is not asked
        std::int16_t toleratedDays;
        PSStatErrCode code;
    } cases[] = {
        {1800, nullptr, -1, PSStatSuccess},   {-1801, "No", -1, PSStatClockNotSet},
        {1801, "Yes", -1, PSStatSuccess},     {5 * 86400, "Yes", -1, PSStatSuccess},
        {3 * 86400, "Yes", 3, PSStatSuccess}, {-4 * 86400, "Yes", 3, PSStatDateOutOfTolerance},
    };
    for (const auto& [ahead, answer, toleratedDays, code] : cases) {
        SCOPED_TRACE(ahead);
        ForgetStatus();
        StopClockAt({6, 12, 2024});
        const std::int64_t now = Clock::Seconds();
        SetSignOnDateTolerance(toleratedDays, 219);
        const bool isSet = answer && std::string(answer) == "Yes";
        if (answer) desk.AnswerText("2024", answer);
        if (isSet) desk.Answer(text::ClockWasSet);
        WithResponse<CPayrollSignOnQueueItem> item(*queue);
        EXPECT_EQ(item.Process(MakeSignOnResponse(now + ahead).get()), code == PSStatSuccess);
        EXPECT_EQ(Recorded(), code);
        EXPECT_EQ(IsSignOnDateOutOfTolerance(), code == PSStatDateOutOfTolerance);
        EXPECT_EQ(Clock::Seconds(), isSet ? now + ahead : now);
    }
    SetSignOnDateTolerance(-1, 0);
}

TEST_F(QueueItems, DevelopersCanLeaveTheClockAlone) {
    PSRestrictionsPasswordManager::SetQATest();
    WriteFile("VXData.ini", "[PayrollService]\nDebugOFXSyncServerTime=N\n");
    WithResponse<CPayrollSignOnQueueItem> item(*queue);
    EXPECT_TRUE(item.Process(MakeSignOnResponse(Clock::Seconds() - 36000).get()));
}

// --- enrolment

TEST_F(QueueItems, EnrolmentKeepsTheUserID) {
    const struct {
        const char* id;
        StatusFields fields;
        PSStatErrCode code;
    } cases[] = {
        {"__OFX_EMPTY_STRING__", {0}, PSStatNoUserID},
        {"^@~*", {0}, PSStatNoUserID},
        {"12345678901234567890123456789012", {0}, PSStatNoUserID}, // 32 characters don't fit
        {"555", {2, 3}, PSStatEnrollmentRefused},
        {"555", {2}, PSStatEnrollmentRefused},
        {"555", {2, 0}, PSStatEnrollmentRefused},
        {"555", {1, 2003}, PSStatusLog::MapOFXStatusToPSStat(2003)},
        {"1234567890123456789012345678901", {0}, PSStatSuccess},
    };
    for (const auto& [id, fields, code] : cases) {
        SCOPED_TRACE(id);
        ForgetStatus();
        OETransRs response(OE_ID_HALVPS_PAYROLLENROLLTRNRS);
        response.SetStatus(NewStatus(fields));
        auto* const enrolled = new OEPayrollEnrollRs;
        enrolled->SetUserID(id);
        response.SetActualResponse(enrolled);
        WithResponse<CPayrollEnrollQueueItem> item(*queue, nullptr);
        ASSERT_TRUE(item.BuildRequest());
        EXPECT_TRUE(item.MatchRequest(&response));
        EXPECT_EQ(item.Process(&response), code == PSStatSuccess);
        EXPECT_EQ(Recorded(), code);
        EXPECT_STREQ(CachedClassicServiceRecord()->GetEsWendraUserID(), code == PSStatSuccess ? id : "100200301");
    }
}

// --- update

TEST_F(QueueItems, UpdatePassesItsTokenToTheDataRequest) {
    GetPPayrollDynPrefs()->SetWendraToken("");
    const std::uint32_t data = queue->AddPayrollDataQueueItem(false, false, false, NullDate);
    auto& dataRequest = static_cast<OESyncRq&>(*queue->GetItem(data)->GetOfxRequest());
    EXPECT_EQ(dataRequest.GetToken(), "^@~*");
    EXPECT_TRUE(dataRequest.GetRejectIfMissing());

    OEPayrollUpdateRs response;
    response.SetToken("42");
    response.SetPayCheckNextID("1");
    response.SetPayrollTxNextID("1");
    response.SetEmployeeNextID("1");
    response.SetPayrollItemNextID("1");
    WithResponse<CPayrollUpdateQueueItem> item(*queue);
    ASSERT_TRUE(item.BuildRequest());
    EXPECT_FALSE(item.As<OESyncRq>().GetRejectIfMissing());
    ASSERT_TRUE(item.MatchRequest(&response));
    EXPECT_TRUE(item.Process(&response));
    EXPECT_EQ(queue->GetStatCode(), PSStatSuccess);
    EXPECT_EQ(dataRequest.GetToken(), "42");
}

TEST_F(QueueItems, ARefusedTokenFailsTheUpdateButKeepsItsSummary) {
    OEPayrollUpdateRs response;
    response.SetToken("-1");
    auto* const update = new OEPayrollUpdateData;
    update->AppendEmployeeDelID("5");
    response.SetPayrollUpdateData(update);
    std::shared_ptr<CWendraSummaryData> summary;
    {
        WithResponse<CPayrollUpdateQueueItem> item(*queue);
        ASSERT_TRUE(item.BuildRequest());
        EXPECT_FALSE(item.Process(&response));
        summary = item.GetResponseSummary();
        EXPECT_EQ(static_cast<CPayrollUpdateResponseSummary&>(*summary).GetUpdateResponse(), &response);
    }
    EXPECT_EQ(Recorded(), PSStatTokenRefused);
    EXPECT_EQ(queue->GetStatCode(), PSStatNotProcessed);
    EXPECT_EQ(summary->GetDeletedEmployeeCount(), 1);
    EXPECT_EQ(static_cast<CPayrollUpdateResponseSummary&>(*summary).GetUpdateResponse(), nullptr);
}

// --- payroll data

using DataItem = WithResponse<CPayrollDataQueueItem>;

std::unique_ptr<OEPayrollUpdateRs> MakeDataResponse(const OEString& id, const StatusFields& fields,
                                                    std::int32_t count = 1) {
    auto response = std::make_unique<OEPayrollUpdateRs>();
    response->SetToken("43");
    for (std::int32_t i = 0; i < count; ++i) {
        auto* const transaction = new OETransRs(OE_ID_HALVPS_PAYROLLTRNRS);
        transaction->SetTransUserID(id);
        transaction->SetStatus(NewStatus(fields));
        transaction->SetActualResponse(new OEPayrollRs);
        response->AppendTrans(transaction);
    }
    return response;
}

TEST_F(QueueItems, DataMatchesOnlyTheResponseToItsOwnRequest) {
    DataItem item(*queue, false, false, false, NullDate, false);
    ASSERT_TRUE(item.BuildRequest());
    const OEString id = item.As<OESyncRq>().GetTrans(0)->GetTransUserID();
    EXPECT_TRUE(item.MatchRequest(MakeDataResponse(id, {0}).get()));
    EXPECT_FALSE(item.MatchRequest(MakeDataResponse("another", {0}).get()));
    EXPECT_FALSE(item.MatchRequest(MakeDataResponse(id, {0}, 2).get()));
    EXPECT_FALSE(item.MatchRequest(MakeSignOnResponse(0).get()));
    EXPECT_EQ(item.GetRequestSummary(), nullptr);
    EXPECT_EQ(item.GetResponseSummary(), nullptr);
}

TEST_F(QueueItems, RefusedDataFails) {
    for (const auto& [fields, code] : {std::pair{StatusFields{2, -1, "No"}, PSStatErrCode{PSStatRequestRefused}},
                                       std::pair{StatusFields{1, 2003}, PSStatusLog::MapOFXStatusToPSStat(2003)},
                                       std::pair{StatusFields{-1}, PSStatErrCode{PSStatNotProcessed}}}) {
        SCOPED_TRACE(code);
        ForgetStatus();
        DataItem item(*queue, false, false, false, NullDate, true);
        ASSERT_TRUE(item.BuildRequest());
        EXPECT_FALSE(item.Process(MakeDataResponse("1", fields).get()));
        EXPECT_EQ(Recorded(), code);
    }
}

TEST_F(QueueItems, AWarningReplacesTheReport) {
    auto response = MakeDataResponse("1", {0});
    auto* const warning = new OEWarning;
    response->GetTrans(0)->SetWarning(warning);
    DataItem item(*queue, false, false, false, NullDate, true);
    ASSERT_TRUE(item.BuildRequest());
    EXPECT_EQ(item.GetResponseSummary()->GetKind(), DataResponseSummary);
    item.Process(response.get());
    ASSERT_EQ(item.GetResponseSummary()->GetKind(), WarningSummary);
    EXPECT_EQ(static_cast<PayrollDataWarningResponseSummary&>(*item.GetResponseSummary()).GetWarning(), warning);
}

TEST_F(QueueItems, EveryFillingStartsWithANewRequest) {
    DataItem item(*queue, false, false, false, NullDate, false);
    ASSERT_TRUE(item.BuildRequest());
    const auto id = [&] { return std::string(item.As<OESyncRq>().GetTrans(0)->GetTransUserID().GetText()); };
    const std::string first = id();
    item.OnEdListElementChanged(CNotifyDataEdListElement{payItemList});
    EXPECT_FALSE(item.RefreshRequestData()); // nothing is in it yet
    ASSERT_TRUE(item.PrepareRequestData());
    EXPECT_EQ(id(), first);
    EXPECT_FALSE(item.RefreshRequestData()); // nothing has changed
    item.OnEdListElementChanged(CNotifyDataEdListElement{payItemList});
    EXPECT_TRUE(item.RefreshRequestData());
    const std::string second = id();
    EXPECT_NE(second, first);
    ASSERT_TRUE(item.PrepareRequestData());
    EXPECT_NE(id(), second);

    // If the request cannot be refilled, it is not sent.
    OETestHooks::Get().noTransactionID = true;
    item.OnEdListElementChanged(CNotifyDataEdListElement{nameList});
    EXPECT_TRUE(item.RefreshRequestData());
    const std::unique_ptr<OERequest> request(OEDataObj::GetFactory()->NewRequest());
    EXPECT_FALSE(item.AddRequestToMessageSet(request.get()));
    EXPECT_EQ(request->GetNumMessageSet(), 0u);
    EXPECT_EQ(queue->GetStatCode(), PSStatNotPrepared);
    EXPECT_FALSE(item.PrepareRequestData());
}

TEST_F(QueueItems, AnUnansweredOrCancelledItemFailsThePass) {
    DataItem item(*queue, false, false, false, NullDate, false);
    ASSERT_TRUE(item.BuildRequest());
    EXPECT_TRUE(item.CheckResponseReceived());
    item.SetState(REQUEST_WAITING);
    EXPECT_FALSE(item.CheckResponseReceived());
    EXPECT_EQ(queue->GetStatCode(), PSStatNoResponse);
    item.SetState(REQUEST_ACTIVE);
    session->AbortRequest();
    EXPECT_FALSE(item.CheckResponseReceived());
    EXPECT_EQ(queue->GetStatCode(), PSStatCancelled);
}

} // namespace
