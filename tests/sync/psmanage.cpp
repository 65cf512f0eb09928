// The upload from collection to confirmation: what is locked, what is sent, and what is marked afterwards.
#include "sync/psmanage.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "exchange/payrolldatarequestsummary.h"
#include "exchange/payrolllevelhandler.h"
#include "exchange/psqueue.h"
#include "exchange/queueguard.h"
#include "foundation/deletedlogs.h"
#include "host/cannedqueries/cannedqueries.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/filingbridge/compliance.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/query.h"
#include "host/ofxmodel/builder.h"
#include "host/ofxmodel/objects.h"
#include "host/postings/paycheck.h"
#include "host/recordstore/lists.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "host/windows/machine.h"
#include "mapping/fieldwriter.h"
#include "mapping/pscptx.h"
#include "resources/texts/multiuser.h"
#include "rules/restrictiongate.h"
#include "service/behaviours.h"
#include "service/psidshared.h"
#include "service/psmark.h"
#include "service/servicestates.h"
#include "sync/payrollservicehelper.h"
#include "tests/exchange/service.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using Levels = CPayrollLevelHandler;
using testing::HasSubstr;

std::int64_t QueryInt(const std::string& query) {
    Statement statement(query);
    return statement.Step() ? statement.Int(0) : -1;
}
std::int64_t CountTrans(const std::string& where) { return QueryInt("SELECT count(*) FROM trans WHERE " + where); }

std::int64_t Occurrences(const std::string& text, const std::string& part) {
    std::int64_t count = 0;
    for (std::size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) ++count;
    return count;
}

// An upload leaves out what is dated before the service's first year, and the bakery's oldest payroll is of 2024.
void LetTheServiceStartIn2024() {
    ASSERT_TRUE(GetPPayrollDynPrefs()->SetWendraDtActive(DateToDateAndTime({12, 1, 2024}, 12, 0, 0)));
}

// --- whole sends

class WholeSend : public BakeryTest {
public:
    WholeSend() {
        example::GiveServices();
        SetConnected(true);
        desk.OnDialog("pin", [](Values& values) {
            values["pin"] = "4711";
            return true;
        });
        desk.AllowBoxes();
    }
    ~WholeSend() override { COfxPayrollQueue::DeleteQueue(); }

    // Sends an update, then the payroll data. Returns the body of the data post, or "" if there was none.
    std::string Send(const std::function<void()>& afterQueuing = [] {}) {
        OETestHooks::Get().posts.clear();
        status.Clear();
        {
            const QueueGuard queue(DefaultTransfer);
            queue->AddPayrollUpdateQueueItem(NormalUpdate);
            queue->GetItem(queue->AddPayrollDataQueueItem(false, false, false, NullDate))->SetState(REQUEST_PENDING);
            afterQueuing();
            succeeded = queue->PSSessionSendRequest(status);
        }
        EXPECT_TRUE(HeldLocks().empty());
        return service.Posts().size() == 2 ? service.Posts()[1].body : "";
    }
    std::int64_t Waiting() const { return CountTrans("onlineState = 1"); }
    std::int64_t Marked() const {
        return QueryInt("SELECT count(*) FROM employee WHERE toSend") +
               QueryInt("SELECT count(*) FROM pay_item WHERE to_send");
    }

    FakeService service;
    PSStatusLog status;
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    bool succeeded = false;
};

TEST_F(WholeSend, AcceptedRecordsAreUnmarked) {
    CWendraDeletedItemsLog deleted;
    deleted.AppendPaycheck(40000);
    deleted.AppendEmp(77);
    WendraPaycheckTaxLineTag voided;
    CWendraVoidPaycheckLog().Append(&voided);
    prefs.SetWendraSendCompanyInfo(1);
    prefs.SetWendraSendFullPaycheckMods(1);
    DBPreferences::SetCompanyDBPreference("OnlinePayrollServiceInfoReset", "true");
    const std::int64_t paychecks = CountTrans("view = 20 AND onlineState = 1"), marked = Marked();
    ASSERT_GT(paychecks, 0);
    // While the request is under way another user deletes one more.
    service.tamper = [&](OETestReply&, std::size_t post) {
        EXPECT_EQ(HeldLocks().size(), static_cast<std::size_t>(marked + paychecks));
        if (post == 2) deleted.AppendPaycheck(12);
    };

    const std::string sent = Send();
    ASSERT_TRUE(succeeded);
    EXPECT_EQ(Occurrences(sent, "<PAYCHK>"), paychecks);
    EXPECT_EQ(Occurrences(sent, "<EMP>") + Occurrences(sent, "<PITEM>"), marked);
    EXPECT_EQ(Occurrences(sent, "<COINFOMOD>"), 1);
    EXPECT_EQ(service.ValueOf(sent, "PAYCHKDELID"), "40000");
    EXPECT_EQ(service.ValueOf(sent, "EMPDELID"), "77");

    EXPECT_EQ(Waiting(), 0);
    EXPECT_EQ(CountTrans("onlineState = 2 AND payrollEverSent = 1"), paychecks);
    EXPECT_EQ(Marked(), 0);
    EXPECT_EQ(deleted.FirstEmp(), 0);
    EXPECT_EQ(deleted.FirstPaycheck(), 12u); // left for the next send
    EXPECT_EQ(deleted.NextPaycheck(), 0u);
    EXPECT_EQ(CWendraVoidPaycheckLog().First(), nullptr);
    EXPECT_EQ(prefs.GetWendraSendCompanyInfo(), 0);
    EXPECT_EQ(prefs.GetWendraSendFullPaycheckMods(), 0);
    EXPECT_EQ(prefs.GetWendraToken(), "21");
    EXPECT_EQ(prefs.GetServerNextPayCheckID(), 400u);
    std::string reset;
    DBPreferences::GetCompanyDBPreference("OnlinePayrollServiceInfoReset", reset);
    EXPECT_EQ(reset, "false");

    service.tamper = nullptr;
    EXPECT_EQ(Occurrences(Send(), "<PAYCHK>"), 0);
    EXPECT_TRUE(succeeded);
}

TEST_F(WholeSend, CompanyInformationThatAnotherUserMarksMeanwhileGoesWithTheNextSend) {
    for (const bool wasMarked : {true, false}) {
        prefs.SetWendraSendCompanyInfo(wasMarked);
        service.tamper = [&](OETestReply&, std::size_t post) {
            if (post == 2) prefs.SetWendraSendCompanyInfo(1);
        };
        Send();
        ASSERT_TRUE(succeeded);
        service.tamper = nullptr;
        EXPECT_EQ(Occurrences(Send(), "<COINFOMOD>"), 1) << wasMarked;
        EXPECT_EQ(prefs.GetWendraSendCompanyInfo(), 0);
    }
}

// Otherwise the void would count as sent, and its taxes would be subtracted from a later advice again.
TEST_F(WholeSend, PaychecksStayMarkedIfTheVoidLogCannotBeCleared) {
    WendraPaycheckTaxLineTag voided;
    ASSERT_TRUE(CWendraVoidPaycheckLog().Append(&voided));
    const std::int64_t paychecks = CountTrans("view = 20 AND onlineState = 1");
    service.tamper = [](OETestReply&, std::size_t post) {
        if (post == 2) Refuse(StoreOperation::Write, {.table = "raw", .record = CWendraVoidPaycheckLog().LastEntry()});
    };
    Send();
    EXPECT_NE(CWendraVoidPaycheckLog().First(), nullptr);
    EXPECT_EQ(CountTrans("view = 20 AND onlineState = 1"), paychecks);
    EXPECT_THAT(desk.Texts(), testing::Contains(HasSubstr("accepted your payroll, but")));
}

TEST_F(WholeSend, ADeletionThatCannotBeReadIsNotClearedUnsent) {
    CWendraDeletedItemsLog().AppendPaycheck(40000);
    const std::int64_t waiting = Waiting();
    EXPECT_EQ(Send([] { Refuse(StoreOperation::Read, {.table = "raw", .record = 1}, -1); }), "");
    EXPECT_FALSE(succeeded);
    EXPECT_EQ(Waiting(), waiting);

    ClearRefusals();
    EXPECT_EQ(service.ValueOf(Send(), "PAYCHKDELID"), "40000");
    EXPECT_TRUE(succeeded);
}

TEST_F(WholeSend, AFailedSummaryIsNotTreatedAsEmpty) {
    const QueueGuard queue(DefaultTransfer);
    Refuse(StoreOperation::Read, {.table = "trans"});
    EXPECT_EQ(queue->AddPayrollDataQueueItem(false, false, false, NullDate), COfxQueue::noIndex);
    EXPECT_NE(queue->AddPayrollDataQueueItem(false, false, false, NullDate), COfxQueue::noIndex);
}

// The service reports a status only to a company whose token is older than the change.
TEST_F(WholeSend, TheTokenIsUnchangedIfAStatusCannotBeStored) {
    prefs.SetWendraToken("17");
    const std::int64_t waiting = Waiting();
    const auto expectNoChange = [&](const char* status, const StoreTarget& locked) {
        SCOPED_TRACE(status);
        service.more = status;
        Refuse(StoreOperation::Lock, locked, -1);
        EXPECT_FALSE(PSSendUpdateRequestOnly(true, false, false));
        ClearRefusals();
        EXPECT_EQ(prefs.GetWendraToken(), "17");
        EXPECT_TRUE(BothServicesAreActive());
        EXPECT_EQ(Waiting(), waiting);
    };
    expectNoChange("<DIRDEPSTATUS><DIRDEPMODE>3</DIRDEPSTATUS>", {.lock = LockKind::Record});
    expectNoChange("<TAXSERVICESTATUS><TAXSERVICEMODE>3</TAXSERVICESTATUS>", {.lock = LockKind::Transaction});
    EXPECT_TRUE(PSSendUpdateRequestOnly(true, false, false));
    EXPECT_FALSE(TaxServiceIsActive());
}

TEST_F(WholeSend, RejectedRecordsStayMarked) {
    LetTheServiceStartIn2024();
    Statement("UPDATE trans SET onlineState = 1, payrollServiceID = 5000 + rec WHERE view = 21").Step();
    CWendraDeletedItemsLog().AppendPaycheck(40000);
    const std::int64_t waiting = Waiting(), marked = Marked();
    ASSERT_GT(CountTrans("view = 21 AND onlineState = 1"), 0);
    service.dataStatus = "<CODE>2000<SEVERITY>2";
    std::int64_t everSent = 0;
    service.tamper = [&](OETestReply&, std::size_t post) {
        if (post == 2) everSent = CountTrans("view = 21 AND payrollEverSent = 1");
    };
    EXPECT_NE(Send(), "");
    EXPECT_FALSE(succeeded);
    EXPECT_EQ(everSent, CountTrans("view = 21 AND onlineState = 1")); // a lost reply must not make them new again
    EXPECT_EQ(CountTrans("payrollEverSent <> 0"), 0);
    EXPECT_EQ(Waiting(), waiting);
    EXPECT_EQ(Marked(), marked);
    EXPECT_EQ(CWendraDeletedItemsLog().FirstPaycheck(), 40000u);
}

TEST_F(WholeSend, TheReplyCanChangeAPaymentAndAddOne) {
    const auto payment = static_cast<std::uint32_t>(QueryInt("SELECT max(rec) FROM trans WHERE view = 21"));
    RunSql("UPDATE trans SET payrollServiceID = 150, onlineState = 2, payrollEverSent = 1 WHERE rec = ?", payment);
    TransTag stored;
    ASSERT_TRUE(TransTag::ReadTrans(payment, &stored));
    const auto change = VXTransToOfxPayrollTxMod(&stored);
    for (const char* id : {"150", "270"}) {
        change->SetPayrollTxID(id);
        change->SetMemo("Corrected");
        OEBuffer text;
        ASSERT_TRUE(WriteObject(*change, text, OENoLineEnds, false));
        service.moreInData += text.View();
    }
    const std::int64_t all = CountTrans("1"), waiting = Waiting();
    const auto corrected = [] { return QueryInt("SELECT count(*) FROM line WHERE memo = 'Corrected'"); };
    service.tamper = [&](OETestReply&, std::size_t post) {
        if (post == 2) Refuse(StoreOperation::Lock, {.record = payment, .lock = LockKind::Transaction}, -1);
    };
    Send(); // another user has the payment open
    ClearRefusals();
    EXPECT_EQ(status.GetErrorCode(), PSStatRecordsLocked);
    EXPECT_EQ(corrected(), 0);
    EXPECT_EQ(Waiting(), waiting);

    service.tamper = nullptr;
    for (int time = 0; time < 2; ++time) {
        Send();
        EXPECT_TRUE(succeeded);
        EXPECT_EQ(corrected(), 2);
        EXPECT_EQ(CountTrans("1"), all + 1);
        EXPECT_EQ(Waiting(), 0);
    }
}

// Otherwise the payroll would wait to be paid again, in a company without a service.
TEST_F(WholeSend, AReplyThatAlsoEndsTheTaxServiceConfirmsThePayroll) {
    service.tamper = [](OETestReply& reply, std::size_t post) {
        if (post != 2) return;
        const std::string end = "<TAXSERVICESTATUS><TAXSERVICEMODE>3</TAXSERVICESTATUS>";
        std::string& body = reply.body.front();
        body.insert(body.find("<PAYROLLTRNRS>"), end);
    };
    Send();
    EXPECT_TRUE(succeeded);
    EXPECT_EQ(status.GetErrorCode(), PSStatSuccess);
    EXPECT_FALSE(TaxServiceIsActive());
    EXPECT_EQ(Waiting(), 0);
}

// A January payment for last year is marked by its date, so it must not be left out because of its period.
TEST_F(WholeSend, APaymentOfTaxesFromBeforeTheFirstYearOfTheServiceIsSent) {
    const auto waitFor = [](DateType32 period) {
        RunSql("UPDATE trans SET onlineState = 1, payrollServiceID = 5000, payrollDate = ? "
               "WHERE rec = (SELECT max(rec) FROM trans WHERE view = 21)",
               std::int64_t{period.Raw()});
    };
    waitFor({12, 31, 2024});
    CPayrollDataRequestSummary summary;
    COnlineFeatureSendStatus::SetShowCloudInSendCenter(1);
    summary.Calculate();
    EXPECT_EQ(summary.GetAddedLiabilityTxCount(), 1);
    EXPECT_EQ(Occurrences(Send(), "<PAYROLLTX>"), 1);
    EXPECT_TRUE(succeeded);
    EXPECT_EQ(Waiting(), 0);

    waitFor({12, 31, 2023});
    EXPECT_EQ(Occurrences(Send(), "<PAYROLLTX>"), 0);
}

// The service may have paid them, or may never have seen them.
TEST_F(WholeSend, PaychecksWithoutAReplyCountAsSentAndAreResentAsNew) {
    const std::int64_t paychecks = Waiting();
    service.tamper = [](OETestReply& reply, std::size_t post) {
        if (post == 2) reply.body = {"<OFX>"};
    };
    const std::int64_t deposits = Occurrences(Send(), "<DIRDEP>");
    ASSERT_FALSE(succeeded);
    ASSERT_GT(deposits, 0);
    std::unique_ptr<CPaycheck> paycheck;
    const auto deletion = [&] {
        CPaycheck::Create(static_cast<std::uint32_t>(QueryInt("SELECT max(rec) FROM trans WHERE onlineState = 1")),
                          nullptr, paycheck);
        return CPaycheckPayrollServiceHelper(paycheck.get()).PreLockValidateForDelete();
    };
    EXPECT_EQ(deletion(), RESULT_WAS_SENT);

    // A rejected second post proves nothing about the first while the service's next ID is above the paychecks' IDs.
    service.tamper = nullptr;
    service.dataStatus = "<CODE>2000<SEVERITY>2";
    const std::string again = Send();
    EXPECT_EQ(Occurrences(again, "<PAYCHK>"), paychecks);
    EXPECT_EQ(Occurrences(again, "<DIRDEP>"), deposits);
    EXPECT_EQ(deletion(), RESULT_WAS_SENT);
    CPayrollDataRequestSummary summary;
    {
        const QueueGuard queue(DefaultTransfer);
        summary.Calculate();
    }
    EXPECT_EQ(summary.GetNewPaycheckCount(), paychecks); // the summary shows what will be withdrawn

    prefs.SetServerNextPayCheckID(1);
    service.nextIds = "<PAYCHKNEXTID>1<PAYROLLTXNEXTID>300<EMPNEXTID>90<PITEMNEXTID>80"; // it never got them
    Send();
    EXPECT_EQ(deletion(), 0);
}

// The next update shows what has become of the data.
TEST_F(WholeSend, AWarningInPlaceOfASuccessIsNoRefusal) {
    const std::int64_t waiting = Waiting();
    service.dataStatus = "<CODE>0<SEVERITY>1";
    EXPECT_NE(Send(), "");
    EXPECT_FALSE(succeeded);
    EXPECT_EQ(CountTrans("view = 20 AND onlineState = 1 AND payrollEverSent = 2"), waiting);
}

TEST_F(WholeSend, NothingIsPostedIfTheEverSentFlagCannotBeStored) {
    Statement("CREATE TRIGGER full BEFORE UPDATE ON trans WHEN new.rec = " +
              std::to_string(QueryInt("SELECT max(rec) FROM trans WHERE onlineState = 1")) +
              " BEGIN SELECT raise(ABORT, 'full'); END")
        .Step();
    EXPECT_EQ(Send(), "");
    EXPECT_FALSE(succeeded);
    EXPECT_EQ(status.GetErrorCode(), PSStatNotPrepared);
    EXPECT_TRUE(log.Has("Failed to mark Ever Sent flag on transaction"));
    EXPECT_EQ(CountTrans("payrollEverSent <> 0"), 0);
}

TEST_F(WholeSend, APaymentGetsANewIDIfTheServiceHasUsedItsID) {
    LetTheServiceStartIn2024();
    const std::int64_t known = QueryInt("SELECT min(rec) FROM trans WHERE view = 21");
    const std::int64_t fresh = QueryInt("SELECT max(rec) FROM trans WHERE view = 21");
    RunSql("UPDATE trans SET onlineState = 1, payrollServiceID = 298, payrollEverSent = 1 WHERE rec = ?", known);
    RunSql("UPDATE trans SET onlineState = 1, payrollServiceID = 299 WHERE rec = ?", fresh);
    prefs.SetServerNextPayrollTxID(299);
    prefs.SetLocalNextPayrollTxID(300);
    service.nextIds = "<PAYCHKNEXTID>400<PAYROLLTXNEXTID>302<EMPNEXTID>90<PITEMNEXTID>80";
    const std::int64_t late = QueryInt("SELECT min(rec) FROM trans WHERE view = 21 AND rec > " + std::to_string(known));
    service.tamper = [&](OETestReply&, std::size_t post) { // another user writes one while the update is under way
        if (post == 1) RunSql("UPDATE trans SET onlineState = 1, payrollServiceID = 300 WHERE rec = ?", late);
    };
    const std::string sent = Send();
    ASSERT_TRUE(succeeded);
    EXPECT_EQ(service.ValueOf(sent.substr(sent.find("<PAYROLLTX>")), "PAYROLLTXID"), "302");
    EXPECT_EQ(service.ValueOf(sent.substr(sent.find("<PAYROLLTXMOD>")), "PAYROLLTXID"), "298");
    EXPECT_EQ(QueryInt("SELECT payrollServiceID FROM trans WHERE rec = " + std::to_string(fresh)), 302);
    EXPECT_EQ(QueryInt("SELECT payrollServiceID FROM trans WHERE rec = " + std::to_string(late)), 303);
    EXPECT_EQ(prefs.GetLocalNextPayrollTxID(), 304u);
    EXPECT_EQ(Waiting(), 0);
}

// No partial upload is sent: the user sees a message, and the next send includes everything.
TEST_F(WholeSend, ARecordLockedByAnotherUserBlocksTheUpload) {
    const std::int64_t waiting = Waiting(), marked = Marked();
    const auto paycheck = static_cast<std::uint32_t>(QueryInt("SELECT max(rec) FROM trans WHERE onlineState = 1"));
    const struct {
        StoreTarget target;
        const char* line;
    } cases[] = {
        {{.record = paycheck, .lock = LockKind::Transaction}, "Failed to acquire lock on Transaction, recnum="},
        {{.lock = LockKind::ListElement, .group = nameList}, "Failed to acquire lock on Employee, recnum="},
        {{.lock = LockKind::ListElement, .group = payItemList}, "Failed to acquire on Payroll Item, recnum="}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.line);
        desk.boxes.clear();
        Refuse(StoreOperation::Lock, one.target, -1);
        EXPECT_EQ(Send(), "");
        ClearRefusals();
        EXPECT_FALSE(succeeded);
        EXPECT_EQ(status.GetErrorCode(), PSStatNotPrepared);
        EXPECT_TRUE(log.Has(one.line));
        ASSERT_FALSE(desk.boxes.empty());
        EXPECT_EQ(desk.boxes.front().entry, text::LockNotTaken.entry);
        EXPECT_EQ(Waiting(), waiting);
        EXPECT_EQ(Marked(), marked);
    }
    EXPECT_EQ(Occurrences(Send(), "<PAYCHK>"), waiting);
    EXPECT_TRUE(succeeded);
}

// --- paychecks whose post never reached the service

class LostPost : public WholeSend {
public:
    // The update, which is the first post, gets its reply. The payroll data, the second, gets none.
    LostPost() {
        NextPaycheckIdIs(firstId);
        service.tamper = [](OETestReply& reply, std::size_t post) {
            if (post == 2) reply.body = {"<OFX>"};
        };
        EXPECT_NE(Send(), "");
        EXPECT_EQ(Unanswered(), paychecks);
        service.tamper = nullptr;
        service.token = "22";
    }
    void NextPaycheckIdIs(std::int64_t id) { service.nextIds = "<PAYCHKNEXTID>" + std::to_string(id) + otherIds; }
    bool Update() {
        const bool updated = PSSendUpdateRequestOnly(true, false, false);
        EXPECT_TRUE(HeldLocks().empty());
        return updated;
    }
    static std::int64_t Unanswered() { return CountTrans("payrollEverSent = 2"); }
    static void DaysAfterPayday(std::int32_t days) { StopClockAt(DateAdd(example::PayDates({}).back(), days)); }

    const std::string otherIds = "<PAYROLLTXNEXTID>300<EMPNEXTID>90<PITEMNEXTID>80";
    const std::int64_t paychecks = Waiting();
    const std::int64_t firstId = QueryInt("SELECT min(payrollServiceID) FROM trans WHERE onlineState = 1");
    const std::int64_t last = QueryInt("SELECT max(rec) FROM trans WHERE onlineState = 1");
};

TEST_F(LostPost, AnUpdateFreesThePaychecksFromItsNextIDOn) {
    RunSql("UPDATE trans SET view = 22 WHERE rec = ?", last); // an opening balance counts as a paycheck
    NextPaycheckIdIs(firstId + 2);
    ASSERT_TRUE(Update());
    EXPECT_EQ(Unanswered(), 2);
    EXPECT_EQ(
        CountTrans("payrollEverSent = 0 AND onlineState = 1 AND payrollServiceID >= " + std::to_string(firstId + 2)),
        paychecks - 2);
}

TEST_F(LostPost, ThePaychecksAreSentAsNewWithTheNextSend) {
    DaysAfterPayday(7);
    EXPECT_EQ(Occurrences(Send(), "<PAYCHK>"), paychecks);
    EXPECT_TRUE(succeeded);
    EXPECT_EQ(CountTrans("onlineState = 2 AND payrollEverSent = 1"), paychecks);
}

TEST_F(LostPost, ADepositThatHasBecomeTooOldStopsTheUpload) {
    DaysAfterPayday(8);
    EXPECT_EQ(Send(), "");
    EXPECT_EQ(status.GetErrorCode(), PSStatSuccessWithText);
    EXPECT_THAT(desk.Texts(), testing::Contains(HasSubstr("give these paychecks a later date")));
    EXPECT_EQ(Unanswered(), 0);
    EXPECT_EQ(Waiting(), paychecks);
    EXPECT_EQ(prefs.GetWendraToken(), "22");
}

TEST_F(LostPost, ADepositThatHasBecomeTooOldIsNamedAlsoIfTheTaxServiceBegins) {
    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    service.more = "<TAXSERVICESTATUS><TAXSERVICEMODE>2<DTACTIVE>20250301</TAXSERVICESTATUS>";
    DaysAfterPayday(8);
    EXPECT_EQ(Send(), "");
    EXPECT_THAT(desk.Texts(), testing::Contains(HasSubstr("give these paychecks a later date")));
}

TEST_F(LostPost, OldChecksAndVoidedDepositsDoNotStopTheUpload) {
    for (Statement deposits("SELECT DISTINCT trans FROM line JOIN trans ON trans.rec = line.trans "
                            "WHERE onlineState = 1 AND ddAccountNumber <> '' ORDER BY 1");
         deposits.Step();) {
        std::unique_ptr<CPaycheck> paycheck;
        ASSERT_EQ(CPaycheck::Create(static_cast<std::uint32_t>(deposits.Int(0)), nullptr, paycheck), 0);
        ASSERT_EQ(paycheck->Void(), 0);
        ASSERT_EQ(paycheck->Save(), 0);
    }
    DaysAfterPayday(8);
    EXPECT_EQ(Occurrences(Send(), "<PAYCHK>"), paychecks);
    EXPECT_EQ(status.GetErrorCode(), PSStatSuccess);
}

// The stored next ID is not above the paychecks here, but only a next ID in a reply proves that they were lost.
TEST_F(LostPost, WithoutProofNeitherAnUpdateNorARefusalFreesThem) {
    service.dataStatus = "<CODE>2000<SEVERITY>2";
    NextPaycheckIdIs(0); // the reply has no next ID
    EXPECT_NE(Send(), "");
    EXPECT_EQ(Unanswered(), paychecks);
    NextPaycheckIdIs(firstId);
    Refuse(StoreOperation::Read, {.table = "preference"}, -1); // a support reset may be in effect
    Update();
    ClearRefusals();
    EXPECT_EQ(Unanswered(), paychecks);
    DBPreferences::SetCompanyDBPreference("OnlinePayrollServiceInfoReset", "true");
    EXPECT_EQ(Occurrences(Send(), "<PAYCHK>"), paychecks);
    EXPECT_EQ(Unanswered(), paychecks);
}

TEST_F(LostPost, AReplayedReplyWhoseIDsAreIgnoredFreesNone) {
    PSRestrictionsPasswordManager::SetQATest();
    WriteFile("reply.ofx", service.ReplyTo("<PAYROLLUPDATERQ>"));
    WriteFile("VXData.ini", "[PayrollService]\nDebugOFXResponseFileLocal=Y\nDebugIgnoreServerIDs=Y\n"
                            "DebugOFXResponseFile=" +
                                (Folder() / "reply.ofx").string() + "\n");
    ASSERT_TRUE(Update());
    EXPECT_EQ(prefs.GetWendraToken(), "22");
    EXPECT_EQ(Unanswered(), paychecks);
}

// Another user may post such a paycheck after the service has written its reply to the update.
TEST_F(LostPost, OnlyPaychecksLockedBeforeTheUpdateAreFreed) {
    const std::int64_t first = QueryInt("SELECT min(rec) FROM trans WHERE onlineState = 1");
    RunSql("UPDATE trans SET payrollEverSent = 0 WHERE rec = ?", first);
    Refuse(StoreOperation::Lock, {.record = static_cast<std::uint32_t>(last), .lock = LockKind::Transaction}, -1);
    service.tamper = [&](OETestReply&, std::size_t) {
        EXPECT_EQ(std::ssize(HeldLocks()), paychecks - 2);
        ClearRefusals();
        RunSql("UPDATE trans SET payrollEverSent = 2 WHERE rec = ?", first);
    };
    ASSERT_TRUE(Update());
    EXPECT_EQ(Unanswered(), 2);
    EXPECT_EQ(CountTrans(Util::FormatText("payrollEverSent = 2 AND rec IN (%d, %d)", first, last)), 2);
}

TEST_F(LostPost, MarksAndTokenAreStoredTogetherOrNotAtAll) {
    const auto expectFailure = [&](const char* cause) {
        SCOPED_TRACE(cause);
        EXPECT_FALSE(Update());
        EXPECT_EQ(Unanswered(), paychecks);
        EXPECT_EQ(prefs.GetWendraToken(), "21");
    };
    service.nextIds = "<PAYCHKNEXTID>1<PAYROLLTXNEXTID>300<EMPNEXTID>40000<PITEMNEXTID>80";
    expectFailure("the token cannot be stored");
    NextPaycheckIdIs(firstId);
    Refuse(StoreOperation::Write, {.table = "trans", .record = static_cast<std::uint32_t>(last)});
    expectFailure("the last mark cannot be stored");
    FailQuery(QueryFailure::Fails);
    expectFailure("the paychecks cannot be found");
    EXPECT_TRUE(log.Has("the query for unanswered paychecks failed"));
}

TEST_F(LostPost, TheSharedTokenIsNeverAheadOfTheStoredOne) {
    constexpr std::int32_t mostCommits = 30; // more than an update performs
    for (std::int32_t commits = 0; commits < mostCommits; ++commits) {
        service.token = std::to_string(100 + commits);
        Refuse(StoreOperation::End, {}, 1, lockHeldElsewhere, commits);
        Update();
        ClearRefusals();
        EXPECT_FALSE(IsPSTokenOutOfSynch()) << "when a commit fails after " << commits;
    }
    EXPECT_EQ(prefs.GetWendraToken().str(), service.token);
}

// The post has shared next IDs that the service never saw.
TEST_F(LostPost, AnUpdateIsEnoughForABackupFromBeforeThePost) {
    RunSql("UPDATE trans SET payrollServiceID = 0, payrollEverSent = 0, onlineState = 0 WHERE onlineState = 1");
    prefs.SetLocalNextPayCheckID(static_cast<std::uint32_t>(firstId));
    EXPECT_TRUE(IsPSTokenOutOfSynch());
    ASSERT_TRUE(Update());
    EXPECT_FALSE(IsPSTokenOutOfSynch());
}

// --- collecting

class Upload : public BakeryTest {
public:
    Upload() {
        example::GiveServices();
        manager = COfxPayrollQueue::CreateQueue(OstrelTransfer)->GetPayrollServiceManager();
    }
    ~Upload() override { COfxPayrollQueue::DeleteQueue(); }

    bool Collect(Levels::PayrollLevel level) { return upload.Collect(UploadLevel(Levels(level))); }
    bool Build(OEPayrollRq& into, Levels::PayrollLevel which = Levels::OstrelLevel) {
        const UploadLevel level{Levels(which)};
        return manager->AddOfxUploadData(&into);
    }
    // Also marks the paychecks of the oldest payroll to be sent. Returns their date.
    static DateType32 MarkOldest() {
        Statement("UPDATE trans SET onlineState = 1, payrollServiceID = 9000 + rec WHERE view = 20 AND date = "
                  "(SELECT min(date) FROM trans WHERE view = 20)")
            .Step();
        return DateType32::FromRaw(static_cast<std::uint32_t>(QueryInt("SELECT min(date) FROM trans WHERE view = 20")));
    }

    CPayrollServiceManager* manager = nullptr;
    CUploadDataInfo upload;
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
};

TEST_F(Upload, TheEmployeesOfPaychecksAreCollectedToo) {
    LetTheServiceStartIn2024();
    Statement("UPDATE employee SET toSend = 0").Step();
    const DateType32 oldest = MarkOldest();
    Statement("UPDATE trans SET payrollDate = date").Step();
    ASSERT_TRUE(Collect(Levels::OstrelLevel));
    EXPECT_EQ(static_cast<std::int64_t>(upload.m_pToSendPaychecks.size()), CountTrans("onlineState = 1"));
    EXPECT_EQ(static_cast<std::int64_t>(upload.m_pToSendEmployees.size()),
              QueryInt("SELECT count(DISTINCT payee) FROM trans WHERE onlineState = 1"));
    EXPECT_TRUE(upload.m_bHasUnackedPaychecks);
    EXPECT_EQ(upload.m_dtFirstUnackedPaycheck, oldest);
    EXPECT_EQ(upload.m_dtLastUnackedPaycheck.Raw(), QueryInt("SELECT max(date) FROM trans WHERE onlineState = 1"));
    EXPECT_EQ(upload.m_nMaxEmployeeID, QueryInt("SELECT max(PayrollServiceID) FROM employee"));

    Statement("UPDATE trans SET payrollEverSent = 1 WHERE onlineState = 1").Step();
    prefs.SetServerNextPayCheckID(1'000'000);
    const std::size_t held = HeldLocks().size();
    ASSERT_TRUE(Collect(Levels::OstrelLevel)); // the service knows them all
    EXPECT_EQ(HeldLocks().size(), held);
    EXPECT_FALSE(upload.m_bHasUnackedPaychecks);
    EXPECT_TRUE(upload.m_dtFirstUnackedPaycheck.IsZero() && upload.m_dtLastUnackedPaycheck.IsZero());
}

TEST_F(Upload, EachPaycheckIsCollectedOnce) {
    SetFeatureStatus(FeatureCLOUD2); // two options now select the same paychecks
    ASSERT_TRUE(Collect(Levels::UsageDataLevel));
    std::set<std::uint32_t> lines;
    for (const PendingTxEntry& entry : upload.m_pToSendPaychecks) lines.insert(entry.targRecNum);
    EXPECT_EQ(lines.size(), upload.m_pToSendPaychecks.size());
    EXPECT_EQ(static_cast<std::int64_t>(lines.size()), CountTrans("onlineState = 1"));
}

// An upload without its paychecks would be confirmed, and their absence would go unnoticed.
TEST_F(Upload, AFailedQueryIsNotAnEmptyResult) {
    CWendraDeletedItemsLog deleted;
    deleted.AppendPaycheck(7);
    DQE::SetCannedFault("RegularAndVoidPaychecks", DQE::CannedFault::RunFails);
    EXPECT_FALSE(Collect(Levels::UsageDataLevel));
    EXPECT_TRUE(log.Has("the query for the paychecks to send failed"));
    DQE::ClearCannedFaults();
    FailQuery(QueryFailure::Fails);
    EXPECT_FALSE(Collect(Levels::OstrelLevel));
    EXPECT_TRUE(log.Has("the query for the payroll transactions to send failed"));

    Statement("UPDATE trans SET onlineState = 0").Step();
    EXPECT_TRUE(Collect(Levels::UsageDataLevel)); // a deletion alone is enough for an upload
    deleted.ClearAll();
    EXPECT_FALSE(Collect(Levels::UsageDataLevel));
}

TEST_F(Upload, ComplianceSettingsAreValidatedOnceAndKeptForSentEmployees) {
    std::int32_t validations = 0;
    CPayrollEmployee bad, left;
    EdListViewIter all(EdListTypeToList(nameList), EmployeeView, HideInactive);
    all.First(left);
    left.AcquireWriteLock();
    left.SetReleaseDate({1, 5, 2024});
    left.WriteToDisk(WriteChanged);
    left.ReleaseWriteLock();
    all.Next(bad);
    std::set<std::int32_t> invalid{left.GetRecNum()};
    bad.SaveComplianceItemSetting("tax", "NY", {"exempt", "no", 1, ""}, false);
    ComplianceDataHelper::SetRules(
        {{"tax"},
         [&](const auto&, bool& valid, const CPayrollEmployee& employee, bool) {
             ++validations;
             valid = !invalid.contains(employee.GetRecNum());
             return Util::Status();
         },
         {}});
    OEPayrollRq request;
    ASSERT_TRUE(Build(request));
    EXPECT_TRUE(manager->m_bAllComplianceSettingsValid); // released employees are ignored
    ASSERT_TRUE(manager->FindEmployeeComplianceSettings(bad));
    EXPECT_EQ(manager->FindEmployeeComplianceSettings(bad)->at(0).settings.at(0).name, "exempt");
    const std::int32_t before = validations;
    OEPayrollRq again;
    ASSERT_TRUE(Build(again));
    EXPECT_EQ(validations, before);

    COfxPayrollQueue::DeleteQueue();
    manager = COfxPayrollQueue::CreateQueue(OstrelTransfer)->GetPayrollServiceManager();
    invalid = {bad.GetRecNum()};
    OEPayrollRq next;
    ASSERT_TRUE(Build(next)); // the download reports it to the user
    EXPECT_FALSE(manager->m_bAllComplianceSettingsValid);
    OETestHooks::Get().refused = {{"NewEmployeeComplianceSetting", 1}};
    OEPayrollRq incomplete;
    EXPECT_FALSE(Build(incomplete));
}

// --- building

TEST_F(Upload, KnownEmployeesAndItemsAreSentAsModifications) {
    prefs.SetServerNextEmployeeID(3);
    prefs.SetServerNextPayrollItemID(5);
    Statement("UPDATE employee SET toSend = 0 WHERE PayrollServiceID = 2").Step(); // a paycheck refers to it
    OEPayrollRq request;
    ASSERT_TRUE(Build(request));
    EXPECT_EQ(request.GetNumEmployeeMod(), 2u);
    for (std::uint32_t i = 0; i < request.GetNumEmployeeMod(); ++i) {
        const OEEmployeeMod& employee = *request.GetEmployeeMod(i);
        EXPECT_EQ(employee.GetPayroll() == nullptr, employee.GetEmployeeID() == "2"); // only the hours are sent
    }
    EXPECT_EQ(request.GetNumEmployee(), static_cast<std::uint32_t>(QueryInt("SELECT count(*) FROM employee")) - 2);
    EXPECT_EQ(request.GetNumPayrollItemMod(), 4u);

    OEPayrollRq whole;
    ASSERT_TRUE(Build(whole, Levels::DirectDepositLevel));
    for (std::uint32_t i = 0; i < whole.GetNumEmployeeMod(); ++i)
        EXPECT_NE(whole.GetEmployeeMod(i)->GetEmployeeID(), "");
}

TEST_F(Upload, CompanyInformationFollowsTheOptions) {
    const DateType32 start{7, 1, 2024}, suggested = IncDate(GetSystemDate());
    const auto build = [&](bool taxReady, DateType32 quarter) {
        auto request = std::make_unique<OEPayrollRq>();
        manager->m_bSendTaxReady = taxReady;
        manager->m_dtFileQuarterStart = quarter;
        EXPECT_TRUE(Build(*request));
        return request;
    };
    const auto startOf = [](const std::unique_ptr<OEPayrollRq>& request) {
        return OfxPayrollDateTimeToVXDate(request->GetCompanyInfoMod()->GetFileQuarterStartDate());
    };
    prefs.SetWendraSendCompanyInfo(0);
    EXPECT_EQ(build(false, {})->GetCompanyInfoMod(), nullptr);
    auto request = build(true, {});
    ASSERT_TRUE(request->GetCompanyInfoMod());
    EXPECT_TRUE(request->GetCompanyInfoMod()->GetTaxReady());
    EXPECT_FALSE(request->GetCompanyInfoMod()->ValidateTag(OE_ID_HALVPS_DTFILEQTRSTART));
    DBMgr::SetRealmId("913");
    request = build(false, start);
    EXPECT_EQ(startOf(request), start);
    EXPECT_EQ(request->GetCompanyInfoMod()->GetRealmId(), "913");
    PrefGetPrefHandle()->SetBIsEarlySignUp(1);
    PrefGetPrefHandle()->SetDtSuggstActDate(suggested);
    EXPECT_EQ(startOf(build(false, start)), suggested);

    prefs.SetWendraSendCompanyInfo(1);
    OETestHooks::Get().refused = {{"NewCompanyInfoMod", 1}};
    OEPayrollRq none;
    EXPECT_FALSE(Build(none));
    EXPECT_LT(manager->m_hrStatus, 0);
}

// --- confirming

class Confirmation : public Upload {
public:
    Confirmation() {
        EXPECT_TRUE(Build(request));
        response.SetToken("21");
        for (const auto set : {&OEPayrollUpdateRs::SetPayCheckNextID, &OEPayrollUpdateRs::SetPayrollTxNextID,
                               &OEPayrollUpdateRs::SetEmployeeNextID, &OEPayrollUpdateRs::SetPayrollItemNextID})
            (response.*set)("900");
        prefs.SetWendraToken("17");
        prefs.SetErrorRecoveryState(1);
        deleted.AppendPaycheck(7); // since the upload was built
    }
    PSStatErrCode Confirm() { return manager->ConfirmUploadData(&request, &response, nullptr, true, false); }
    OEPayCheck& FirstPaycheck() { return *request.GetPayrollRun(0)->GetPayCheck(0); }

    OEPayrollRq request;
    OEPayrollUpdateRs response;
    CWendraDeletedItemsLog deleted;
};

TEST_F(Confirmation, StopsAtAPaycheckThatTheUploadDidNotLock) {
    const OEString id = FirstPaycheck().GetPayCheckID();
    FirstPaycheck().SetPayCheckID("4000000001");
    EXPECT_EQ(Confirm(), PSStatSuccessWithText);
    EXPECT_THAT(log.checks, testing::Contains("numTargets > 0"));
    Statement("UPDATE trans SET payrollServiceID = 4000000001 WHERE rec = (SELECT min(rec) FROM trans WHERE view = 20)")
        .Step();
    EXPECT_EQ(Confirm(), PSStatSuccessWithText);
    EXPECT_THAT(log.checks, testing::Contains("pTargLock"));
    EXPECT_EQ(prefs.GetWendraToken(), "17"); // the service will report its state again
    EXPECT_EQ(prefs.GetErrorRecoveryState(), 1);

    // An old paycheck with the same ID is skipped.
    Statement("UPDATE trans SET payrollServiceID = ? WHERE payrollServiceID = 4000000001").Bind(1, id.View()).Step();
    FirstPaycheck().SetPayCheckID(id);
    EXPECT_EQ(Confirm(), PSStatSuccess);
    EXPECT_EQ(CountTrans("onlineState = 1"), 0);
    EXPECT_EQ(QueryInt("SELECT onlineState FROM trans WHERE rec = (SELECT min(rec) FROM trans WHERE view = 20)"), 0);
}

TEST_F(Upload, ARequestThatThisManagerHasNotBuiltIsConfirmedButForItsTransactions) {
    CWendraDeletedItemsLog().AppendPaycheck(7);
    WendraPaycheckTaxLineTag voided;
    CWendraVoidPaycheckLog().Append(&voided);
    prefs.SetWendraSendCompanyInfo(1);
    OEPayrollRq sent;
    sent.AppendEmployee(new OEEmployee);
    sent.GetEmployee(0)->SetEmployeeID("1");
    OEPayrollUpdateRs response;
    const auto confirm = [&] { return manager->ConfirmUploadData(&sent, &response, nullptr, true, false); };
    EXPECT_EQ(confirm(), PSStatSuccess);
    EXPECT_EQ(QueryInt("SELECT toSend FROM employee WHERE PayrollServiceID = 1"), 0);
    EXPECT_EQ(CWendraDeletedItemsLog().FirstPaycheck(), 0u);
    EXPECT_EQ(CWendraVoidPaycheckLog().First(), nullptr);
    EXPECT_EQ(prefs.GetWendraSendCompanyInfo(), 0);

    sent.AppendPayrollRun(new OEPayrollRun);
    sent.GetPayrollRun(0)->AppendPayCheck(new OEPayCheck);
    sent.GetPayrollRun(0)->GetPayCheck(0)->SetPayCheckID("1");
    const std::int64_t waiting = CountTrans("onlineState = 1");
    EXPECT_EQ(confirm(), PSStatSuccessWithText);
    EXPECT_THAT(log.checks, testing::Contains("pTargLock"));
    EXPECT_EQ(CountTrans("onlineState = 1"), waiting);
}

TEST_F(Confirmation, ALockedEmployeeStopsItButALockedItemDoesNot) {
    const auto marked = [] { return QueryInt("SELECT count(*) FROM pay_item WHERE to_send"); };
    Refuse(StoreOperation::Lock, {.lock = LockKind::ListElement, .group = nameList}, -1);
    EXPECT_EQ(Confirm(), PSStatSuccessWithText);
    ClearRefusals();
    const std::int64_t before = marked();
    Refuse(StoreOperation::Lock, {.lock = LockKind::ListElement, .group = payItemList}, -1);
    EXPECT_EQ(Confirm(), PSStatSuccess);
    ClearRefusals();
    EXPECT_EQ(marked(), before);
}

TEST_F(Confirmation, UnknownItemsAreFoundByTheirSpecialType) {
    const struct {
        std::int32_t special; // the OFX value, or -1 for none
        PSStatErrCode code;
    } cases[] = {{4, PSStatSuccess}, {6, PSStatSuccess}, {-1, PSStatSuccessWithText}};
    for (const auto& one : cases) {
        Statement("UPDATE pay_item SET to_send = 1 WHERE special IN (5, 7)").Step();
        auto* const item = new OEPayrollItem;
        item->SetPayrollItemID("4711");
        if (one.special >= 0) item->SetPayrollItemSpecialType(static_cast<std::uint16_t>(one.special));
        OEPayrollRq sent;
        sent.AppendPayrollItem(item);
        EXPECT_EQ(manager->ConfirmUploadData(&sent, &response, nullptr, true, false), one.code) << one.special;
        EXPECT_EQ(QueryInt("SELECT to_send FROM pay_item WHERE special = 5"), one.special == 4 ? 0 : 1);
    }
}

TEST_F(Confirmation, ATokenThatCannotBeStoredFailsTheSend) {
    response.SetEmployeeNextID("40000");
    EXPECT_EQ(Confirm(), PSStatNotProcessed);
    EXPECT_EQ(CountTrans("onlineState = 1"), 0); // the service has them anyway
    EXPECT_EQ(prefs.GetErrorRecoveryState(), 1);
}

TEST_F(Confirmation, StopsAtAnUnknownServiceStatus) {
    auto* const status = new OETaxServiceStatus;
    status->SetTaxServiceMode(9);
    response.SetTaxServiceStatus(status);
    const std::int64_t waiting = CountTrans("onlineState = 1");
    EXPECT_EQ(Confirm(), PSStatNotProcessed);
    EXPECT_EQ(CountTrans("onlineState = 1"), waiting);
}

TEST_F(Confirmation, AnUnclearResponseRollsBackOnlyUsageData) {
    const std::int64_t waiting = CountTrans("onlineState = 1");
    ASSERT_TRUE(manager->MarkUploadDataPending(request));
    EXPECT_TRUE(manager->ConfirmUsageUploadData(&request, &response, false, false));
    EXPECT_EQ(CountTrans("onlineState = 1 AND payrollEverSent = 2"), waiting) << "a first post may have arrived";
    const auto everSent = [] { return CountTrans("onlineState = 1 AND payrollEverSent = 1"); };
    Statement("UPDATE trans SET payrollEverSent = 1, payrollServiceID = payrollServiceID + 1000 WHERE onlineState = 1")
        .Step();
    OEPayrollRq sent;
    ASSERT_TRUE(Build(sent));
    EXPECT_EQ(manager->ConfirmUploadData(&sent, &response, nullptr, false, false), PSStatNotProcessed);
    EXPECT_EQ(everSent(), waiting);
    EXPECT_TRUE(manager->ConfirmUsageUploadData(&sent, &response, false, false));
    EXPECT_EQ(everSent(), 0);
    EXPECT_TRUE(manager->ConfirmUsageUploadData(&sent, &response, true, false));
    EXPECT_EQ(CountTrans("onlineState = 1"), 0);
    EXPECT_EQ(prefs.GetWendraToken(), "21");
}

} // namespace
