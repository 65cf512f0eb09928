// An update's own decisions, with replies that the local service would not give: IDs, questions and the token.
#include "sync/psmanage.h"

#include "app/example/services.h"
#include "exchange/psqueue.h"
#include "exchange/queueguard.h"
#include "foundation/deletedlogs.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/filingbridge/compliance.h"
#include "host/recordstore/lists.h"
#include "host/small/editioninfo.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/testing.h"
#include "host/windows/machine.h"
#include "resources/messages.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "service/hcmhelper.h"
#include "tests/exchange/service.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using std::to_string;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

using Numbers = std::vector<std::int64_t>;

Numbers Column(const std::string& query) {
    Numbers values;
    for (Statement rows(query); rows.Step();) values.push_back(rows.Int(0));
    return values;
}

std::string TextOf(const std::string& query) {
    Statement row(query);
    return std::string(row.Step() ? row.Text(0) : "");
}

const std::string payment = "<PAYROLLTXMOD><PAYROLLTXID>9<DTTX>20250312<ACCTNAME>Checking<PAYROLLTXTYPE>3<AMT>-5.00"
                            "<TXLINE><PITEMID>15<AMT>5.00</TXLINE></PAYROLLTXMOD>";

// The bakery before its first send. The service expects paycheck 400, transaction 300, employee 90 and item 80.
class Update : public BakeryTest {
public:
    Update() {
        example::GiveServices();
        prefs.SetWendraToken("20");
        SetConnected(true);
        desk.OnDialog("pin", [](Values& values) {
            values["pin"] = "4711";
            return true;
        });
        desk.AllowBoxes();
    }

    // Returns the final status.
    PSStatErrCode Exchange(bool withUpload, PayrollServiceTransferType type = DefaultTransfer) {
        OETestHooks::Get().posts.clear();
        desk.boxes.clear();
        PSStatusLog status;
        {
            const QueueGuard queue(type);
            queue->AddPayrollUpdateQueueItem(NormalUpdate);
            if (withUpload)
                queue->GetItem(queue->AddPayrollDataQueueItem(false, false, false, NullDate))
                    ->SetState(REQUEST_PENDING);
            queue->PSSessionSendRequest(status);
        }
        EXPECT_TRUE(HeldLocks().empty());
        return status.GetErrorCode();
    }
    // The cloud exchange applies no download, so these records need nothing but their IDs.
    PSStatErrCode RenumberFor(const std::string& records) {
        service.more = "<PAYROLLUPDATEDATA>" + records + "</PAYROLLUPDATEDATA>";
        return Exchange(false, CloudTransfer);
    }

    static Numbers PaycheckIds() {
        return Column("SELECT payrollServiceID FROM trans WHERE onlineState = 1 ORDER BY rec");
    }
    static Numbers EmployeeIds() { return Column("SELECT PayrollServiceID FROM employee ORDER BY rec"); }
    static Numbers ItemIds() { return Column("SELECT service_id FROM pay_item ORDER BY rec"); }
    static std::string ListId(const std::string& table, const std::string& condition) {
        return "<VXUNIQUEID>" + TextOf("SELECT printf('%X-%d', rec, created) FROM " + table + " WHERE " + condition);
    }
    static std::string EmployeeListId(std::int64_t id) {
        return ListId("name", "rec = (SELECT rec FROM employee WHERE PayrollServiceID = " + to_string(id) + ")");
    }
    static std::string PaycheckListId(std::int64_t id) {
        return "<VXUNIQUEID>" + TextOf("SELECT rec || '-' || timeStamp FROM trans WHERE view = 20 AND " +
                                       ("payrollServiceID = " + to_string(id)));
    }

    FakeService service;
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
};

// --- IDs

TEST_F(Update, RecordsTakeTheIDsThatTheServiceKnowsThemByAndTheOthersTakeFreeOnes) {
    RunSql("UPDATE employee SET toSend = 0 WHERE PayrollServiceID IN (2, 4, 5, 6)");
    const std::string known =
        "<EMPDELID>5<EMPMOD><EMPID>1" + EmployeeListId(1) + "</EMPMOD><EMPMOD><EMPID>50" + EmployeeListId(2) +
        "</EMPMOD><EMPMOD><EMPID>65539" + EmployeeListId(3) + "</EMPMOD><EMPMOD><EMPID>6</EMPMOD><PITEMMOD><PITEMID>1" +
        ListId("pay_item", "service_id = 1") + "</PITEMMOD><PITEMMOD><PITEMID>70" +
        ListId("pay_item", "service_id = 2") + "</PITEMMOD><PAYCHKMOD><PAYCHKID>1" + PaycheckListId(1) +
        "</PAYCHKMOD><PAYCHKMOD><PAYCHKID>77" + PaycheckListId(3) + "</PAYCHKMOD><PAYCHKMOD><PAYCHKID>78" +
        PaycheckListId(3) + "</PAYCHKMOD>";
    ASSERT_EQ(RenumberFor(known), PSStatSuccess);
    // 65539 is no ID. Of those who do not wait, 5 and 6 have IDs that the service has used for others.
    EXPECT_THAT(EmployeeIds(), ElementsAre(1, 50, 90, 4, 91, 92, 93, 94));
    EXPECT_THAT(Column("SELECT toSend FROM employee ORDER BY rec"), ElementsAre(1, 0, 1, 0, 0, 0, 1, 1));
    EXPECT_THAT(PaycheckIds(), ElementsAre(1, 400, 77, 401, 402, 403));
    const Numbers items = ItemIds();
    EXPECT_THAT(Numbers(items.begin(), items.begin() + 4), ElementsAre(1, 70, 80, 81));
}

TEST_F(Update, CountersOnlyGrowAndWithoutUpdateDataNothingIsRenumbered) {
    prefs.SetLocalNextPayCheckID(500);
    ASSERT_EQ(Exchange(false), PSStatSuccess);
    EXPECT_EQ(prefs.GetLocalNextPayCheckID(), 500u);
    EXPECT_EQ(prefs.GetLocalNextPayrollTxID(), 300u);
    EXPECT_EQ(prefs.GetLocalNextEmployeeID(), 90);
    EXPECT_EQ(prefs.GetLocalNextPayrollItemID(), 80);
    ASSERT_EQ(RenumberFor("<EMPDELID>89"), PSStatSuccess); // the next IDs have not risen since
    EXPECT_THAT(PaycheckIds(), ElementsAre(1, 2, 3, 4, 5, 6));
}

// Another copy of the file may have sent records under the IDs of some that were deleted here before they were sent.
TEST_F(Update, ADeletionIsForgottenWhenTheServiceGetsItsIDFromElsewhere) {
    ASSERT_EQ(Exchange(false, CloudTransfer), PSStatSuccess);
    CWendraDeletedItemsLog log;
    for (const std::int16_t id : {89, 90, 91}) ASSERT_TRUE(log.AppendEmp(id) && log.AppendPayItem(id - 10));
    service.nextIds = "<PAYCHKNEXTID>400<PAYROLLTXNEXTID>300<EMPNEXTID>91<PITEMNEXTID>81";
    ASSERT_EQ(Exchange(false, CloudTransfer), PSStatSuccess);
    EXPECT_EQ(log.FirstEmp(), 89);
    EXPECT_EQ(log.NextEmp(), 91);
    EXPECT_EQ(log.NextEmp(), 0);
    EXPECT_EQ(log.FirstPayItem(), 79);
    EXPECT_EQ(log.NextPayItem(), 81);
    EXPECT_EQ(log.NextPayItem(), 0);
}

TEST_F(Update, ANextIDBelowTheStoredOneOrTooLargeEndsTheExchange) {
    ASSERT_EQ(Exchange(false), PSStatSuccess);
    service.token = "22";
    const struct {
        const char* ids;
        std::string lowered;
    } cases[] = {{"<PAYCHKNEXTID>399<PAYROLLTXNEXTID>300<EMPNEXTID>90<PITEMNEXTID>80", "Paycheck"},
                 {"<PAYCHKNEXTID>401<PAYROLLTXNEXTID>299<EMPNEXTID>90<PITEMNEXTID>80", "Payroll tx"},
                 {"<PAYCHKNEXTID>401<PAYROLLTXNEXTID>300<EMPNEXTID>89<PITEMNEXTID>80", "Employee"},
                 {"<PAYCHKNEXTID>401<PAYROLLTXNEXTID>300<EMPNEXTID>90<PITEMNEXTID>79", "Payroll item"},
                 {"<PAYCHKNEXTID>401<PAYROLLTXNEXTID>300<EMPNEXTID>32768<PITEMNEXTID>80", ""}};
    const std::string lacksPayroll = ResourceText(text::ServiceLacksPayroll).str();
    const auto warningOf = [&](const std::string& lowered) {
        return lowered + " Server ID should never be lower than VX ID!\n\n" + lacksPayroll;
    };
    for (const auto& [ids, lowered] : cases) {
        SCOPED_TRACE(ids);
        service.nextIds = ids;
        EXPECT_EQ(Exchange(true), PSStatNotProcessed);
        // "Send again later" would be wrong advice.
        if (!lowered.empty()) EXPECT_THAT(desk.Texts(), ElementsAre(warningOf(lowered)));
        else EXPECT_THAT(desk.Texts(), Not(Contains(HasSubstr(lacksPayroll))));
        EXPECT_EQ(service.Posts().size(), 1u);
        EXPECT_EQ(prefs.GetWendraToken(), "21");
        EXPECT_EQ(prefs.GetLocalNextPayCheckID(), 400u);
    }
    service.nextIds = cases[0].ids;
    SetFeatureStatus(FeatureCLOUD2);
    EXPECT_EQ(Exchange(false), PSStatNotProcessed);
    EXPECT_THAT(desk.Texts(), ElementsAre(warningOf("Paycheck")));
    EXPECT_EQ(Exchange(false, BackgroundTransfer), PSStatNotProcessed);
    EXPECT_THAT(desk.Texts(), Not(Contains(HasSubstr(lacksPayroll))));
    EXPECT_TRUE(log.Has("Paycheck Server ID should never be lower than VX ID!"));
}

// Its deposit may have been paid, so it must not look as if it had never arrived.
TEST_F(Update, ANextIDBelowTheStoredOneSaysNothingOfAnUnansweredPaycheckWhenTheTaxServiceBegins) {
    ASSERT_EQ(Exchange(false), PSStatSuccess);
    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    RunSql("UPDATE trans SET payrollServiceID = 350, payrollEverSent = ? WHERE payrollServiceID = 1 AND view = 20",
           SentUnanswered);
    service.nextIds = "<PAYCHKNEXTID>300<PAYROLLTXNEXTID>300<EMPNEXTID>90<PITEMNEXTID>80";
    service.more = "<TAXSERVICESTATUS><TAXSERVICEMODE>2</TAXSERVICESTATUS>";
    EXPECT_EQ(Exchange(false), PSStatNotProcessed);
    EXPECT_THAT(Column("SELECT payrollEverSent FROM trans WHERE payrollServiceID = 350"), ElementsAre(SentUnanswered));
}

TEST_F(Update, ARenumberingThatFailsChangesNothing) {
    const auto last = static_cast<std::uint32_t>(Column("SELECT max(rec) FROM trans WHERE onlineState = 1")[0]);
    const Numbers employees = EmployeeIds(), items = ItemIds(), paychecks = PaycheckIds();
    const struct {
        StoreOperation operation;
        StoreTarget target;
        PSStatErrCode status;
    } cases[] = {{StoreOperation::Lock, {.lock = LockKind::ListElement, .group = nameList}, PSStatRecordsLocked},
                 {StoreOperation::Lock, {.lock = LockKind::ListElement, .group = payItemList}, PSStatRecordsLocked},
                 {StoreOperation::Lock, {.record = last, .lock = LockKind::Transaction}, PSStatRecordsLocked},
                 {StoreOperation::Write, {.table = "pay_item"}, PSStatNotProcessed},
                 {StoreOperation::Write, {.table = "trans", .record = last}, PSStatNotProcessed},
                 {StoreOperation::Read, {.table = "pay_item"}, PSStatNotProcessed},
                 {StoreOperation::Begin, {}, PSStatNotProcessed}};
    for (const auto& one : cases) {
        SCOPED_TRACE(&one - cases);
        service.tamper = [&](OETestReply&, std::size_t) { Refuse(one.operation, one.target, -1); };
        EXPECT_EQ(RenumberFor("<EMPDELID>89"), one.status);
        ClearRefusals();
        EXPECT_EQ(EmployeeIds(), employees);
        EXPECT_EQ(ItemIds(), items);
        EXPECT_EQ(PaycheckIds(), paychecks);
        EXPECT_EQ(prefs.GetLocalNextPayCheckID(), 7u);
    }
}

TEST_F(Update, TheUploadIsBuiltAgainOnlyIfTheUpdateBringsRecordsOrANewStatus) {
    service.nextIds = "<PAYCHKNEXTID>1<PAYROLLTXNEXTID>1<EMPNEXTID>1<PITEMNEXTID>1";
    ASSERT_EQ(Exchange(false), PSStatSuccess);
    const std::string noRecords = "<PAYROLLUPDATEDATA></PAYROLLUPDATEDATA>";
    const std::string active = "<TAXSERVICESTATUS><TAXSERVICEMODE>2";
    const struct {
        std::string update;
        bool builtAgain;
    } cases[] = {{noRecords + active + "</TAXSERVICESTATUS>", false},
                 {noRecords + active + "<DTACTIVE>20200101</TAXSERVICESTATUS>", true},
                 {"<PAYROLLUPDATEDATA><PAYROLLTXDELID>89</PAYROLLUPDATEDATA>", true}};
    service.dataStatus = "<CODE>2000<SEVERITY>2"; // the paychecks keep waiting
    for (const auto& [update, builtAgain] : cases) {
        SCOPED_TRACE(update);
        service.more = update;
        RunSql("UPDATE line SET memo = ''");
        service.tamper = [](OETestReply&, std::size_t) { RunSql("UPDATE line SET memo = 'changed meanwhile'"); };
        Exchange(true);
        ASSERT_EQ(service.Posts().size(), 2u);
        EXPECT_EQ(FakeService::Has(service.Posts()[1], "changed meanwhile"), builtAgain);
    }
}

TEST_F(Update, TheSecondEmployeeWithAnIDGetsANewOneBeforeTheUpload) {
    service.nextIds = "<PAYCHKNEXTID>1<PAYROLLTXNEXTID>1<EMPNEXTID>1<PITEMNEXTID>1";
    RunSql("UPDATE employee SET PayrollServiceID = 2, toSend = 0 WHERE PayrollServiceID = 7");
    prefs.SetLocalNextEmployeeID(3); // not above the IDs in use
    ASSERT_EQ(Exchange(true), PSStatSuccess);
    EXPECT_THAT(EmployeeIds(), ElementsAre(1, 2, 3, 4, 5, 6, 9, 8));
    EXPECT_THAT(service.Posts().at(1).body, HasSubstr("<EMPID>9"));
}

TEST_F(Update, AnUnacknowledgedPaymentIsRenumberedOnlyIfAnotherTransactionHasItsID) {
    const std::string payment = to_string(Column("SELECT max(rec) FROM trans WHERE view = 21")[0]);
    const std::string listId = TextOf("SELECT rec || '-' || timeStamp FROM trans WHERE rec = " + payment);
    const std::string sameKind = "<PAYROLLTXID>5<PAYROLLTXTYPE>3<DTTX>20240102";
    const struct {
        std::string downloaded;
        bool renumbered;
    } cases[] = {
        {"<PAYROLLTXID>4<VXUNIQUEID>1-1", false},
        {"<PAYROLLTXID>5<VXUNIQUEID>" + listId, false},
        {sameKind + "<ONSERVICE>N", false},
        {"<PAYROLLTXID>5<MEMO>changed", false},
        {sameKind + "<VXUNIQUEID>1-1", true},
        {sameKind + "<ONSERVICE>Y", true},
        {"<PAYROLLTXID>5<PAYROLLTXTYPE>2<DTTX>20240102", true},
        {"<PAYROLLTXID>5<PAYROLLTXTYPE>3<DTTX>20240103", true}};
    for (const auto& [downloaded, renumbered] : cases) {
        SCOPED_TRACE(downloaded);
        RunSql("UPDATE trans SET onlineState = 1, payrollServiceID = 5, payrollEverSent = 1, onService = 0, date = ? "
               "WHERE rec = " +
                   payment,
               std::int64_t{DateType32(1, 2, 2024).Raw()});
        ASSERT_EQ(RenumberFor("<PAYROLLTXMOD>" + downloaded + "</PAYROLLTXMOD>"), PSStatSuccess);
        EXPECT_EQ(Column("SELECT payrollServiceID >= 300 FROM trans WHERE rec = " + payment)[0], renumbered);
        EXPECT_EQ(Column("SELECT payrollEverSent FROM trans WHERE rec = " + payment)[0], !renumbered);
    }
}

TEST_F(Update, AnUnansweredPaycheckThatAnotherUserHadLockedIsNotRenumbered) {
    RunSql("UPDATE trans SET payrollEverSent = 2 WHERE onlineState = 1");
    const auto first = static_cast<std::uint32_t>(Column("SELECT min(rec) FROM trans WHERE onlineState = 1")[0]);
    const std::string other = "<PAYCHKMOD><PAYCHKID>1<VXUNIQUEID>1-1</PAYCHKMOD>";
    Refuse(StoreOperation::Lock, {.record = first, .lock = LockKind::Transaction}); // only before the request
    EXPECT_EQ(RenumberFor(other), PSStatRecordsLocked);
    EXPECT_THAT(PaycheckIds(), ElementsAre(1, 2, 3, 4, 5, 6));
    EXPECT_EQ(RenumberFor(other), PSStatSuccess);
    EXPECT_THAT(PaycheckIds(), ElementsAre(400, 2, 3, 4, 5, 6));
    EXPECT_THAT(Column("SELECT payrollEverSent FROM trans WHERE onlineState = 1"), ElementsAre(0, 2, 2, 2, 2, 2));
}

// The service reports a paycheck that it has changed itself without the list ID.
TEST_F(Update, AnUnansweredPaycheckIsAlsoRecognizedByItsEmployeeAndDate) {
    ASSERT_EQ(Exchange(false), PSStatSuccess);
    RunSql("UPDATE trans SET payrollEverSent = ? WHERE onlineState = 1", SentUnanswered);
    service.token = "22";
    service.more = "<PAYROLLUPDATEDATA><PAYCHKMOD><PAYCHKID>1<EMPID>1<DTTX>20250311</PAYCHKMOD>"
                   "<PAYCHKMOD><PAYCHKID>2<DTTX>20250311</PAYCHKMOD></PAYROLLUPDATEDATA>";
    ASSERT_EQ(Exchange(false), PSStatSuccess);
    EXPECT_THAT(Column("SELECT payrollServiceID FROM trans WHERE payrollEverSent = 1"), ElementsAre(1));
    ASSERT_EQ(RenumberFor("<PAYCHKMOD><PAYCHKID>3<EMPID>3<DTTX>20250225</PAYCHKMOD>"), PSStatSuccess);
    EXPECT_THAT(PaycheckIds(), ElementsAre(1, 2, 400, 4, 5, 6));
}

// --- the download and the token

TEST_F(Update, OnlyADirectDepositExchangeWarnsOfChangedCompanyInformation) {
    const auto rename = [&](const std::string& name, PayrollServiceTransferType type) {
        service.more = "<PAYROLLUPDATEDATA><COINFOMOD><LEGALNAME>" + name + "</COINFOMOD></PAYROLLUPDATEDATA>";
        return Exchange(false, type);
    };
    EXPECT_EQ(rename("First", OstrelTransfer), PSStatSuccess);
    EXPECT_EQ(rename("Second", DirectDepositTransfer), PSStatSuccessWithText);
    EXPECT_EQ(std::ranges::count(desk.boxes, text::CompanyPreferencesChanged.entry, &Box::entry), 1);
    EXPECT_EQ(rename("Second", DirectDepositTransfer), PSStatSuccess);
    SetEdition({.name = "", .id = 0, .features = {"NUN_Brisvane"}});
    EXPECT_EQ(rename("Third", DirectDepositTransfer), PSStatSuccessWithText);
    EXPECT_EQ(std::ranges::count(desk.boxes, text::CompanySettingsChanged.entry, &Box::entry), 1);
}

TEST_F(Update, WithDirectDepositAloneAnUpdateRestoresAPaymentWithAWarningButARecoveryDoesNot) {
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    service.more = "<PAYROLLUPDATEDATA>" + payment + "</PAYROLLUPDATEDATA>";
    prefs.SetServerNextPayrollItemID(80); // the items keep their IDs
    const std::string payments = "SELECT count(*) FROM trans WHERE view <> 20 AND payrollServiceID = 9";
    ASSERT_TRUE(PSSendUpdateRequestOnly(false, false, /*disasterRecovery=*/true));
    EXPECT_THAT(Column(payments), ElementsAre(0));

    EXPECT_EQ(Exchange(false, DirectDepositTransfer), PSStatSuccessWithText);
    EXPECT_THAT(Column(payments), ElementsAre(1));
    EXPECT_EQ(std::ranges::count(desk.boxes, text::DepositsRecreated.entry, &Box::entry), 1);
}

TEST_F(Update, DataThatAnExchangeDoesNotApplyComesAgain) {
    service.more = "<PAYROLLUPDATEDATA><EMPDELID>89</PAYROLLUPDATEDATA>";
    for (const PayrollServiceTransferType type : {BackgroundTransfer, CloudTransfer}) {
        EXPECT_EQ(Exchange(false, type), PSStatSuccess);
        EXPECT_EQ(prefs.GetWendraToken(), "20");
        EXPECT_EQ(prefs.GetServerNextPayCheckID(), 1u);
    }
    EXPECT_EQ(Exchange(false), PSStatSuccess);
    EXPECT_EQ(prefs.GetWendraToken(), "21");
}

// A background exchange leaves the service's payments to the next upload of a company without direct deposit.
TEST_F(Update, AFailedReadLosesNoPaymentOfACompanyWithoutDirectDeposit) {
    for (const FSFeature feature : {FeatureDD, FeatureTFP}) SetFeatureStatus(feature, ESG_FS_TERMINATED);
    FileSystem::SetRemoteValue({"NonDD", "EnabledV2"}, "1");
    DBPreferences::SetCompanyDBPreference("NON_DD_ELIGIBLE", "1");
    service.more = "<PAYROLLUPDATEDATA>" + payment + "</PAYROLLUPDATEDATA>";
    bool hasFailed = true;
    for (std::int32_t read = 0; hasFailed; ++read) {
        Refuse(StoreOperation::Read, {"preference"}, 1, lockHeldElsewhere, read);
        Exchange(false, BackgroundTransfer);
        hasFailed = !HasRefusals();
        ClearRefusals();
        ASSERT_EQ(prefs.GetWendraToken(), "20") << "read " << read;
    }
}

TEST_F(Update, WithoutAnyServiceTheTokenAndTheCountersStay) {
    for (const FSFeature feature : {FeatureDD, FeatureTFP}) SetFeatureStatus(feature, ESG_FS_TERMINATED);
    SetServiceKey("4MILL-7781-20", 0);
    EXPECT_EQ(Exchange(false, OstrelTransfer), PSStatSuccess);
    EXPECT_EQ(prefs.GetWendraToken(), "20");
    EXPECT_EQ(prefs.GetLocalNextPayCheckID(), 7u);
}

// --- the user

TEST_F(Update, InvalidComplianceSettingsAreQuestionedOnlyInASendWithoutNews) {
    const auto reject = [](const auto&, bool& valid, const CPayrollEmployee&, bool) {
        valid = false;
        return Util::Status();
    };
    ComplianceDataHelper::SetRules({{"tax"}, reject, {}});
    const auto asked = [&] {
        return std::ranges::count(desk.boxes, message::ComplianceSettingsInvalid.number, &Box::entry);
    };
    service.token = "20";
    EXPECT_EQ(Exchange(false), PSStatSuccess);
    EXPECT_EQ(asked(), 0);

    desk.AnswerMessage(message::ComplianceSettingsInvalid, "Cancel");
    EXPECT_EQ(Exchange(true), PSStatAborted);
    EXPECT_EQ(service.Posts().size(), 1u);

    desk.AnswerMessage(message::ComplianceSettingsInvalid, "Continue");
    EXPECT_EQ(Exchange(true), PSStatSuccess);
    EXPECT_EQ(service.Posts().size(), 2u);

    service.token = "4294967297"; // 1 if it were cut to 32 bits
    EXPECT_EQ(Exchange(true), PSStatSuccess);
    EXPECT_EQ(asked(), 0);
}

TEST_F(Update, TheStatusOfThe401kProviderIsStored) {
    service.more = "<GUIDELINESTATUS><GUIDELINEMODE>1</GUIDELINESTATUS>";
    ASSERT_EQ(Exchange(false), PSStatSuccess);
    EXPECT_EQ(HcmHelper::GetGuidelineStatus(), GUIDELINE_NONE); // the provider is not enabled
    for (const char* key : {"EnabledV2", "Ostrel"}) FileSystem::SetRemoteValue({"Hcm", key}, "1");
    FileSystem::SetRemoteValue({"Duduruzur", "EnabledV2"}, "1");
    WageTests::SetPayrollMenuState(3);
    ASSERT_EQ(Exchange(false), PSStatSuccess);
    EXPECT_EQ(HcmHelper::GetGuidelineStatus(), GUIDELINE_INTEGRATED);
}

} // namespace
