// The warnings before a send, and how the handler's results affect the send.
#include "exchange/onlinesendmanager.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "efile/vendordatarequestsummary.h"
#include "exchange/olsmessagehandler.h"
#include "exchange/onlinepayroll.h"
#include "exchange/payrolldatarequestsummary.h"
#include "exchange/psqueue.h"
#include "exchange/silentpayroll.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/money.h"
#include "host/hostbase/query.h"
#include "host/hostshell/application.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wageassets/resources.h"
#include "host/windows/machine.h"
#include "host/windows/results.h"
#include "resources/texts/service.h"
#include "service/behaviours.h"
#include "service/payrollstatus.h"
#include "service/psids.h"
#include "service/psmark.h"
#include "service/validate.h"
#include "tests/exchange/service.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <cstring>
#include <functional>
#include <map>
#include <vector>

namespace {

using ItemType = COnlineSendManager::ItemType;
using enum COnlineSendManager::ItemType;

// The host passes the item types as numbers.
static_assert(PayrollUpdate == 1 && PayrollData == 2 && UsageData == 10 && SignOnCheck == 12);

// Records the messages and handles them as the test specifies. Returns null for all others.
class Recorder : public COLSMessageHandler {
public:
    void* HandleMessage(COLSMessage* message) override {
        received.push_back(message->GetID());
        const auto found = actions.find(message->GetID());
        return found == actions.end() ? nullptr : found->second(*message);
    }
    std::vector<std::uint32_t> received;
    std::map<std::uint32_t, std::function<void*(COLSMessage&)>> actions;
};

class SendManager : public BakeryTest {
public:
    SendManager() {
        example::GiveServices();
        GetPPayrollDynPrefs()->SetWendraToken("17");
        SetConnected(true);
        desk.AllowBoxes();
        desk.OnPage([](PageDriver& page) { page.Close(); }); // help about connections
        handler.actions[OLSMessage::GetPin] = [](COLSMessage& message) -> void* {
            std::strcpy(message.GetParam<char>(OLSParam::PinBuffer), "4711");
            SetOutParam<std::uint8_t>(message, OLSParam::PinGiven, 1);
            return nullptr;
        };
    }
    ~SendManager() override { ClearRefusals(); }

    std::unique_ptr<COnlineSendManager> Make(const std::vector<ItemType>& types = {PayrollUpdate, PayrollData}) {
        auto manager = std::make_unique<COnlineSendManager>(&handler, DefaultTransfer);
        for (const ItemType type : types) manager->AddItemType(type);
        return manager;
    }
    std::vector<std::int32_t> QueuedKinds() const {
        std::vector<std::int32_t> kinds;
        for (const auto& item : COfxPayrollQueue::GetQueue()->GetItems()) kinds.push_back(item->GetKind());
        return kinds;
    }

    Recorder handler;
    FakeService service;
};

TEST_F(SendManager, ItemsAreQueuedOncePerKind) {
    using Kinds = std::vector<std::int32_t>;
    struct Case {
        std::vector<ItemType> types;
        Kinds kinds;
    };
    const Case cases[] = {
        {{PayrollData, PayrollData}, {DataQueueItem}},
        {{PayrollUpdate, SignOnCheck}, {UpdateQueueItem, UpdateQueueItem}},
        {{SignOnCheck, PayrollUpdate}, {UpdateQueueItem}},
        {{ItemType{3}, DirectDepositStatus}, {}},
    };
    for (const Case& one : cases) {
        const auto manager = Make(one.types);
        EXPECT_TRUE(manager->Init(false, false));
        EXPECT_EQ(QueuedKinds(), one.kinds);
    }
}

TEST_F(SendManager, EnabledDataIsPendingAndAnEnabledUpdateIsActive) {
    const auto manager = Make();
    manager->EnableRequest(PayrollData, true); // not there yet
    ASSERT_TRUE(manager->Init(false, false));
    manager->EnableRequest(PayrollData, true);
    manager->EnableRequest(PayrollUpdate, true);
    EXPECT_EQ(manager->GetItemOfType(PayrollData)->GetState(), REQUEST_PENDING);
    EXPECT_EQ(manager->GetItemOfType(PayrollUpdate)->GetState(), REQUEST_ACTIVE);
    manager->EnableRequest(PayrollData, false);
    EXPECT_EQ(manager->GetItemOfType(PayrollData)->GetState(), REQUEST_INACTIVE);
}

TEST_F(SendManager, ASecondManagerLeavesTheFirstQueueAlone) {
    const auto first = Make();
    ASSERT_TRUE(first->Init(false, false));
    {
        const auto second = Make();
        EXPECT_EQ(handler.received, std::vector<std::uint32_t>{OLSMessage::CantCreatePayrollQueue});
        EXPECT_FALSE(second->Init(false, true));
        PSStatusLog status;
        EXPECT_FALSE(second->GoOnline(status));
    }
    EXPECT_NE(first->GetItemOfType(PayrollData), nullptr);
    EXPECT_EQ(COfxPayrollQueue::GetQueue()->GetSendManager(), first.get());
}

TEST_F(SendManager, WithoutServiceIdsNothingIsSent) {
    ASSERT_TRUE(EmployeeAssignPSIDs(true, false)); // clears all service IDs
    Refuse(StoreOperation::Begin, {}, -1);
    const auto manager = Make();
    ClearRefusals();
    EXPECT_FALSE(manager->Init(false, false));
    EXPECT_TRUE(log.Has("Failed to set PSID on"));
    EXPECT_TRUE(manager->ClearAndInitQueue());
    EXPECT_TRUE(manager->Init(false, false));
}

TEST_F(SendManager, PayrollItemsAreNumberedOnceAUsedOneHasNoServiceId) {
    const auto countUnnumbered = [] {
        Statement count("SELECT count(*) FROM pay_item WHERE service_id IS NULL");
        return count.Step() ? count.Int(0) : -1;
    };
    const auto countQueries = [this] {
        const std::uint32_t before = QueriesRun();
        Make();
        return QueriesRun() - before;
    };
    const std::uint32_t usual = countQueries();
    RunSql("UPDATE pay_item SET service_id = NULL, to_send = 0 "
           "WHERE NOT EXISTS (SELECT 1 FROM line WHERE payItem = pay_item.rec)");
    ASSERT_GT(countUnnumbered(), 1);
    EXPECT_EQ(countQueries(), usual + 1); // one search for all of them
    EXPECT_GT(countUnnumbered(), 1);
    RunSql("UPDATE pay_item SET service_id = NULL WHERE rec = (SELECT max(payItem) FROM line)");
    Make();
    EXPECT_EQ(countUnnumbered(), 0);
}

TEST_F(SendManager, ANewPayrollItemIsNumberedBeforeItIsSent) {
    CCPayItem item(CCPayItem::newRecord);
    item.SetName("Bonus");
    item.SetPayItemType(SalaryItem);
    PSMarkToSend(&item);
    ASSERT_TRUE(item.Save());
    ASSERT_EQ(CCPayItem(item.GetRecNum()).GetPayrollServiceID(), 0);
    Make();
    EXPECT_NE(CCPayItem(item.GetRecNum()).GetPayrollServiceID(), 0);
}

// The update of the first send activates the tax service, so that its upload would lack the taxes.
TEST_F(SendManager, TheSendAfterTheStartOfTheTaxServiceIncludesTheTaxes) {
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    service.more = "<TAXSERVICESTATUS><TAXSERVICEMODE>2<DTACTIVE>20250101</TAXSERVICESTATUS>";
    const auto manager = Make();
    const auto isSent = [&] {
        EXPECT_TRUE(manager->ClearAndInitQueue() && manager->Init(false, false));
        manager->EnableRequest(PayrollData, true);
        PSStatusLog status;
        manager->GoOnline(status);
        return !manager->GetItemOfType(PayrollData);
    };
    EXPECT_FALSE(isSent());
    EXPECT_TRUE(isSent());
    EXPECT_TRUE(service.Has(service.Posts().back(), "<TAXLINE>"));
}

TEST_F(SendManager, TheLiabilityAccountIsAskedForAndKept) {
    CAccnt account;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(account);
    const std::int32_t record = account.GetRecNum();
    GetPPayrollDynPrefs()->SetServiceLiabAccnt(CAccnt(), nullptr);
    const auto stored = [] {
        CAccnt now;
        GetPPayrollDynPrefs()->GetServiceLiabAccnt(now);
        return now.IsValid() ? now.GetRecNum() : 0;
    };

    CAccnt another(record);
    handler.actions[OLSMessage::PromptForLiability] = [&](COLSMessage&) { return &another; };
    EXPECT_FALSE(Make()->Init(false, true));
    EXPECT_EQ(stored(), 0);
    handler.actions[OLSMessage::PromptForLiability] = [&](COLSMessage& message) -> void* {
        message.GetParam<CAccnt>(OLSParam::LiabilityAccount)->SetRecNum(record);
        return message.GetParam(OLSParam::LiabilityAccount);
    };
    EXPECT_TRUE(Make()->Init(false, true));
    EXPECT_EQ(stored(), record);
    EXPECT_TRUE(GetPPayrollDynPrefs()->GetWendraSendCompanyInfo()) << "or the service brings the former one back";

    const auto manager = Make();
    ASSERT_TRUE(manager->Init(false, false));
    handler.received.clear();
    Refuse(StoreOperation::Read, {.table = "account", .record = static_cast<std::uint32_t>(record)}, -1);
    EXPECT_FALSE(manager->Init(false, true));
    EXPECT_TRUE(handler.received.empty()); // an unreadable account is not a missing one
}

// The user is shown the amount needed and may send anyway.
TEST_F(SendManager, WarnsOfInsufficientFunds) {
    CAccnt savings(CAccnt::newRecord);
    savings.SetName("Savings");
    savings.SetType(BankAccount);
    ASSERT_TRUE(savings.WriteToDisk(WriteNew));
    std::vector<std::string> texts;
    handler.actions[OLSMessage::WarnInsufficientFunds] = [&](COLSMessage& message) -> void* {
        for (const std::int32_t n : {OLSParam::Balance, OLSParam::AccountName, OLSParam::AmountNeeded})
            texts.push_back(message.GetParam<const Util::TString>(n)->str());
        return nullptr;
    };
    EXPECT_TRUE(Make()->Init(false, true)); // the bakery's own account has enough
    EXPECT_TRUE(texts.empty());

    GetPPayrollDynPrefs()->SetServiceLiabAccnt(savings, nullptr);
    const auto manager = Make();
    EXPECT_TRUE(manager->Init(false, true));
    const auto summary = std::static_pointer_cast<CPayrollDataRequestSummary>(manager->GetRequestSummary(PayrollData));
    const BalType needed =
        BalAdd(BalAdd(summary->GetDirectDepositTotal(), summary->GetTaxTotal()), summary->GetTaxAdjustmentTotal());
    EXPECT_EQ(texts, (std::vector<std::string>{"0.00", "Savings", Money2Str(needed).str()}));
}

// From the day before payday, the funds cannot arrive in time. A week later the payroll can no longer be sent.
TEST_F(SendManager, LatePayrollIsSentOnlyWhenConfirmed) {
    const DateType32 payday = example::PayDates({}).back();
    using Messages = std::vector<std::uint32_t>;
    StopClockAt(payday);
    DateType32 reported;
    bool confirm = true;
    handler.actions[OLSMessage::WarnLatePayroll] = [&](COLSMessage& message) -> void* {
        EXPECT_EQ(*message.GetParam<const std::uint8_t>(OLSParam::TaxesLate), 1);
        EXPECT_EQ(*message.GetParam<const std::uint8_t>(OLSParam::DirectDepositLate), 1);
        reported = *message.GetParam<const DateType32>(OLSParam::EarliestLateDate);
        return confirm ? &message : nullptr;
    };
    EXPECT_TRUE(Make()->Init(false, true));
    EXPECT_EQ(reported, payday);
    EXPECT_EQ(handler.received, Messages{OLSMessage::WarnLatePayroll});
    confirm = false;
    EXPECT_FALSE(Make()->Init(false, true));
    handler.received.clear();
    EXPECT_TRUE(Make()->Init(true, true)); // stops before that question
    EXPECT_TRUE(handler.received.empty());

    StopClockAt(DateAdd(payday, 8));
    handler.received.clear();
    EXPECT_FALSE(Make()->Init(false, true));
    EXPECT_EQ(handler.received, Messages{OLSMessage::WarnRestrictedPayments});
    EXPECT_FALSE(COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter());
}

TEST_F(SendManager, ASendCenterThatWasOpenedInTimeAsksAgainWhenItSendsLate) {
    const DateType32 payday = example::PayDates({}).back();
    const struct {
        DateType32 sentOn;
        std::uint32_t warning;
    } cases[] = {{payday, OLSMessage::WarnLatePayroll}, {DateAdd(payday, 8), OLSMessage::WarnRestrictedPayments}};
    for (const auto& one : cases) {
        StopClockAt(DateSub(payday, 7));
        handler.received.clear();
        const auto manager = Make();
        ASSERT_TRUE(manager->Init(false, true));
        EXPECT_TRUE(handler.received.empty());
        StopClockAt(one.sentOn);
        PSStatusLog status;
        EXPECT_FALSE(manager->GoOnline(status));
        EXPECT_EQ(handler.received, std::vector{one.warning});
    }
    EXPECT_TRUE(service.Posts().empty());
}

TEST_F(SendManager, ALatePayrollThatTheHostLeavesOutDoesNotHoldUpTheUpdate) {
    const DateType32 payday = example::PayDates({}).back();
    StopClockAt(DateSub(payday, 7));
    const auto manager = Make();
    ASSERT_TRUE(manager->Init(false, true));
    manager->EnableRequest(PayrollData, false);
    StopClockAt(payday);
    PSStatusLog status;
    EXPECT_TRUE(manager->GoOnline(status));
    EXPECT_EQ(std::ranges::count(handler.received, OLSMessage::WarnLatePayroll), 0);
    EXPECT_EQ(service.Posts().size(), 1u);
}

TEST_F(SendManager, TheLatePayrollIsThatOfACheckWhileTheDepositsAreInTime) {
    const DateType32 payday = example::PayDates({}).back(), today = DateSub(payday, 7);
    StopClockAt(today);
    RunSql("UPDATE trans SET date = ?, payrollDate = ? WHERE rec = (SELECT min(rec) FROM trans WHERE onlineState = ? "
           "AND rec NOT IN (SELECT trans FROM line WHERE ddAccountNumber <> ''))",
           today.Raw(), today.Raw(), ONLINE_TO_SEND);
    DateType32 reported;
    handler.actions[OLSMessage::WarnLatePayroll] = [&](COLSMessage& message) -> void* {
        EXPECT_EQ(*message.GetParam<const std::uint8_t>(OLSParam::DirectDepositLate), 0);
        reported = *message.GetParam<const DateType32>(OLSParam::EarliestLateDate);
        return &message;
    };
    EXPECT_TRUE(Make()->Init(false, true));
    EXPECT_EQ(reported, today);
}

TEST_F(SendManager, TheUpdateIsDownloadedOnlyAfterASuccessfulSend) {
    struct Case {
        std::int32_t result;
        std::vector<std::uint32_t> received;
        bool logged;
    };
    const std::vector<std::uint32_t> sent = {OLSMessage::GetPin, OLSMessage::GetProgressDialogSettings,
                                             OLSMessage::LaunchForegroundDownload},
                                     withInstructions = {
                                         OLSMessage::GetPin, OLSMessage::GetProgressDialogSettings,
                                         OLSMessage::LaunchForegroundDownload, OLSMessage::UpdatePayrollInstructMsg};
    for (const Case& one : {Case{0, sent, true}, Case{ResultFromError(ErrorCancelled), sent, false},
                            Case{ResultFromError(ErrorNoConnection), withInstructions, false}}) {
        handler.actions[OLSMessage::LaunchForegroundDownload] = [&](COLSMessage& message) -> void* {
            SetOutParam(message, OLSParam::DownloadResult, one.result);
            return nullptr;
        };
        handler.actions[OLSMessage::UpdatePayrollInstructMsg] = [](COLSMessage& message) -> void* {
            EXPECT_EQ(*message.GetParam<const std::int16_t>(OLSParam::DownloadError), ErrorNoConnection);
            return nullptr;
        };
        const auto manager = Make();
        ASSERT_TRUE(manager->Init(false, false));
        manager->EnableRequest(PayrollData, true);
        handler.received.clear();
        log.lines.clear();
        PSStatusLog status;
        EXPECT_TRUE(manager->GoOnline(status));
        EXPECT_EQ(status.GetErrorCode(), PSStatSuccess);
        std::erase(handler.received, OLSMessage::ResponseDataChanged); // responses, one by one
        EXPECT_EQ(handler.received, one.received);
        EXPECT_EQ(log.Has("Payroll Update completed successfully."), one.logged);
    }
    service.tamper = [](OETestReply& reply, std::size_t) { reply.noConnection = true; };
    const auto manager = Make();
    ASSERT_TRUE(manager->Init(false, false));
    handler.received.clear();
    PSStatusLog status;
    EXPECT_FALSE(manager->GoOnline(status));
    EXPECT_EQ(
        handler.received, (std::vector<std::uint32_t>{OLSMessage::GetPin, OLSMessage::GetProgressDialogSettings}));
}

struct Center final : COnlinePayroll {
    using COnlinePayroll::COnlinePayroll;
    void OnVendorResponse(const Util::TString&, const Util::TString&) override {}
};

TEST_F(SendManager, EverythingIsSentThatTheHostHasNotSwitchedOff) {
    constexpr ItemType nothing{};
    const struct {
        const char* what;
        ItemType payroll, switchedOff;
        std::size_t posts;
        bool good, sent;
        PSStatErrCode code;
    } cases[] = {
        {"no update", PayrollData, PayrollUpdate, 0, false, false, PSStatStarted},
        {"no payroll", PayrollData, PayrollData, 1, true, false, PSStatSuccess},
        {"all", PayrollData, nothing, 2, true, true, PSStatSuccess},
        {"usage data too", UsageData, nothing, 2, true, true, PSStatSuccess}, // without the direct deposits
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        OETestHooks::Get().posts.clear();
        RunSql("UPDATE trans SET onlineState = 1, payrollEverSent = 0 WHERE onlineState = 2");
        const std::int32_t waiting = PayrollStatus::GetPaychecksMarkedToSend();
        const auto manager = Make({PayrollUpdate, one.payroll});
        ASSERT_TRUE(manager->Init(false, false));
        manager->EnableRequest(one.switchedOff, false);
        PSStatusLog status;
        EXPECT_EQ(manager->GoOnline(status), one.good);
        EXPECT_EQ(status.GetErrorCode(), one.code);
        EXPECT_EQ(service.Posts().size(), one.posts);
        EXPECT_EQ(PayrollStatus::GetPaychecksMarkedToSend() < waiting, one.sent);
    }
}

TEST_F(SendManager, ASecondTryNeedsANewQueue) {
    Center center(&handler);
    ASSERT_TRUE(center.Init(false));
    service.signOnStatus = "<CODE>15500<SEVERITY>2"; // a wrong PIN
    EXPECT_FALSE(center.GoOnline());
    service.signOnStatus = "<CODE>0<SEVERITY>0";
    const std::size_t boxes = desk.boxes.size();
    EXPECT_FALSE(center.GoOnline());
    EXPECT_EQ(center.GetStatusLog().GetErrorCode(), PSStatStarted);
    EXPECT_EQ(desk.boxes.size(), boxes + 1);
    EXPECT_EQ(service.Posts().size(), 1u);
    center.ClearQueue();
    EXPECT_TRUE(center.Init(false) && center.GoOnline());
    EXPECT_EQ(PayrollStatus::GetPaychecksMarkedToSend(), 0);
}

TEST_F(SendManager, AnUpdateAloneSendsNoPayroll) {
    const std::int32_t waiting = PayrollStatus::GetPaychecksMarkedToSend();
    Center center(&handler);
    EXPECT_TRUE(center.AddQueueItems(nullptr) && center.GoOnline());
    EXPECT_EQ(service.Posts().size(), 1u);
    EXPECT_EQ(PayrollStatus::GetPaychecksMarkedToSend(), waiting);
    center.ClearQueue();
    EXPECT_TRUE(center.Init(false) && center.AddQueueItems(nullptr) && center.GoOnline()); // not alone
    EXPECT_EQ(PayrollStatus::GetPaychecksMarkedToSend(), 0);
}

TEST_F(SendManager, ACompanyThatCannotSendHereIsToldWhy) {
    for (const FSFeature feature : {FeatureTFP, FeatureDD}) SetFeatureStatus(feature, ESG_FS_INACTIVE);
    EXPECT_FALSE(Make()->Init(false, true));
    EXPECT_EQ(desk.Texts(), std::vector{ResourceText(text::NoPayrollService).str()});
    desk.boxes.clear();
    EXPECT_EQ(RunSilentNonDDPayrollSend(), PSStatStarted); // which shows nothing, like a PIN check
    EXPECT_FALSE(VexleyValidator().AuthenticateIfValidPayrollUser(DDBankChange));
    EXPECT_TRUE(desk.boxes.empty());
    constexpr std::int32_t levelWithUsageReporting = 2;
    SetServiceKey("4LANE-1190-08", levelWithUsageReporting);
    SetFeatureStatus(FeatureUSAGERPT);
    Center center(&handler);
    const std::vector<std::string> told{ResourceText(text::UploadsInBackground).str()};
    EXPECT_FALSE(center.Init(false));
    EXPECT_EQ(desk.Texts(), told);
    desk.boxes.clear();
    EXPECT_TRUE(center.AddQueueItems(nullptr));
    EXPECT_FALSE(center.GoOnline());
    EXPECT_EQ(desk.Texts(), told);
    EXPECT_TRUE(service.Posts().empty());
}

TEST_F(SendManager, TextsWithoutASummary) {
    Center center(&handler);
    EXPECT_STREQ(center.GetRequestSummary(PayrollData), "Nothing to show.");
    EXPECT_STREQ(center.GetRequestSummary(PayrollData, SummaryLinePaychecks), "Nothing to show.");
    EXPECT_STREQ(center.GetRequestSummary(PayrollData, SummaryLineFunds), "");
    EXPECT_STREQ(center.GetRequestDetail(PayrollData), "Nothing to show.");
    EXPECT_STREQ(center.GetResponseSummary(UsageData, UsageData, 0), "GetResponseSummary(?)");
    EXPECT_STREQ(center.GetResponseDetail(UsageData, UsageData, 0), "GetResponseDetail(?)");
}

TEST_F(SendManager, ACopySharesTheSend) {
    auto first = std::make_unique<Center>();
    ASSERT_TRUE(first->Init(true));
    const auto copy = std::make_unique<Center>(*first);
    first.reset();
    EXPECT_NE(copy->GetItemOfType(PayrollData), nullptr);
    copy->ClearQueue();
    EXPECT_EQ(copy->GetItemOfType(PayrollData), nullptr);
    EXPECT_TRUE(copy->Init(true));
}

TEST_F(SendManager, PatchesAreOfferedUnlessSwitchedOff) {
    const auto check = [](std::int32_t action) {
        return COnlinePayroll::CheckForPatches(static_cast<COnlinePayroll::PatchAction>(action));
    };
    EXPECT_FALSE(check(0));
    GetApplicationState().patchWaits = true;
    WriteFile("VXData.ini", "[PayrollService]\nCheckForPatches=n\n");
    for (const std::int32_t action : {0, 1, 2}) EXPECT_FALSE(check(action));
    WriteFile("VXData.ini", "");
    EXPECT_TRUE(check(0));
    EXPECT_TRUE(desk.boxes.empty());
    EXPECT_TRUE(check(1));
    EXPECT_EQ(desk.boxes.size(), 1u);
    EXPECT_FALSE(check(3));
    EXPECT_TRUE(check(2));
    GetApplicationState() = {};
}

} // namespace
