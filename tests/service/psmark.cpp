#include "service/psmark.h"

#include "app/example/example.h"
#include "app/host/host.h"
#include "foundation/deletedlogs.h"
#include "foundation/supportreset.h"
#include "host/cannedqueries/cannedqueries.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/desk/drivers.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/query.h"
#include "host/hostbase/working.h"
#include "host/journalengine/checkpoint.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/ofxmodel/objects.h"
#include "host/recordstore/lists.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"
#include "mapping/pscptxdownload.h"
#include "resources/forms.h"
#include "resources/messages.h"
#include "rules/restrictiongate.h"
#include "service/firstuploadmarks.h"
#include "service/psidqueries.h"
#include "service/psids.h"
#include "service/psidverify.h"
#include "service/psrecords.h"
#include "service/waitingpaychecks.h"
#include "sync/markingrules.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <algorithm>
#include <vector>

namespace {

// The bakery on a Monday in September, with the tax service.
class SendMarks : public PayrollTest {
protected:
    SendMarks() {
        StopClockAt({9, 16, 2024});
        example::MakeBakery(":memory:");
        host::CompanyIsOpen();
        SetFeatureStatus(FeatureTFP);
        ProblemCheckpoint::ClearFindings();
    }
    ~SendMarks() override { CTaxTable::Remove(); }

    static CPayrollDynPrefs& Counters() { return *GetPPayrollDynPrefs(); }

    // Returns the main lines of all payroll transactions, the earliest first.
    static std::vector<TargType> Transactions() {
        DQEWrapper query;
        for (const std::int32_t kind : {RowKind::Adjustments, RowKind::LiabilityPayments, RowKind::Paychecks})
            query.SetTrans(kind);
        query.SetSelect(Col::Line);
        query.SetSorting(Col::Date, DQE::Ascending);
        EXPECT_TRUE(query.DoQuery().Succeeded());
        std::vector<TargType> lines;
        for (bool row = query.First(); row; row = query.Next()) lines.emplace_back(query.GetUnsignedLong(0), 1, 0, 0);
        return lines;
    }
    static std::uint32_t Store(TViewType view, DateType32 date, const CCPayItem& item, DateType32 thru = {}) {
        TransTag trans;
        TargType& own = trans.AddTarget();
        own.Head().view = view;
        own.SetDate(date);
        own.SetThruDate(thru);
        trans.AddTarget().SetPayItem(item);
        EXPECT_NE(StoreTrans(trans), 0u);
        return trans.GetTarget(0)->GetRecNum();
    }
    // Sets a transaction to the state that it has after a send.
    static void Sent(std::uint32_t line, std::uint32_t id, bool onService = false, std::uint8_t mark = EverSent) {
        TransTag trans;
        ASSERT_TRUE(TransTag::ReadTrans(TargNumToMasterNum(line), &trans));
        TargType& own = *trans.GetTarget(0);
        own.SetPayrollServiceID(id);
        own.SetOnlineState(ONLINE_SENT);
        own.SetPayrollEverSent(mark);
        own.SetOnService(onService);
        ASSERT_NE(StoreTrans(trans), 0u);
    }
    static std::int32_t StateOf(std::uint32_t line) { return TargType(line, 1, 0, 0).GetOnlineState(); }

    // The number of commits to the company file.
    static std::int32_t& Commits() {
        static std::int32_t commits = 0;
        static const bool watching = [] {
            CompanyFile::OnIdle([] { ++commits; });
            return true;
        }();
        (void)watching;
        return commits;
    }
};

TEST_F(SendMarks, AWaitingTaxAdjustmentLosesOnlyTheMarkOfAFirstUpload) {
    const std::uint32_t adjustment = Store(TVIEW_LIABADJUST, {9, 10, 2024}, CCPayItem(1));
    for (const bool waitedBefore : {false, true}) {
        ASSERT_TRUE(!waitedBefore || MarkPayrollServiceTx(adjustment, TVIEW_LIABADJUST, false));
        ASSERT_TRUE(KeepFormerMarks());
        ASSERT_TRUE(MarkPayrollServiceTx(adjustment, TVIEW_LIABADJUST, false));
        ASSERT_TRUE(PutBackFormerMarks());
        EXPECT_EQ(StateOf(adjustment), waitedBefore ? ONLINE_TO_SEND : ONLINE_NOT_TO_SEND);
        ASSERT_TRUE(MarkPayrollServiceTx(adjustment, TVIEW_LIABADJUST, false));
        ASSERT_TRUE(PutBackFormerMarks());
        EXPECT_EQ(StateOf(adjustment), ONLINE_TO_SEND) << "marked since";
    }
}

TEST_F(SendMarks, RecordsAreNumberedMarkedAndAcknowledged) {
    SetDefaultServerIDs(false);
    EXPECT_FALSE(ExistPaychecksToSend());
    Commits() = 0;
    ASSERT_TRUE(MarkPayrollServiceItems(GetSystemDate(), false));
    EXPECT_EQ(Commits(), 1);
    EXPECT_EQ(OpenWorkingDialogs(), 0);
    EXPECT_TRUE(ExistPaychecksToSend());

    // Paychecks and other transactions are numbered separately, in date order.
    std::uint32_t paychecks = 0, others = 0;
    for (const TargType& line : Transactions()) {
        const bool paycheck = PSGetTxKind(line.GetView()) == PSTXN_PAYCHECK;
        EXPECT_EQ(line.GetPayrollServiceID(), paycheck ? ++paychecks : ++others);
        EXPECT_EQ(line.GetOnlineState(), ONLINE_TO_SEND);
    }
    EXPECT_GT(paychecks, 40u);
    EXPECT_GT(others, 2u);
    EXPECT_EQ(Counters().GetLocalNextPayCheckID(), paychecks + 1);
    EXPECT_EQ(Counters().GetLocalNextPayrollTxID(), others + 1);
    std::set<std::int32_t> waiting;
    EmployeesThatHavePaychecksToSend(waiting);
    EXPECT_EQ(waiting.size(), 8u);

    Counters().SetServerNextEmployeeID(Counters().GetLocalNextEmployeeID());
    Counters().SetServerNextPayrollItemID(Counters().GetLocalNextPayrollItemID());
    Counters().SetServerNextPayCheckID(paychecks + 1);
    Counters().SetServerNextPayrollTxID(others + 1);
    TargType sent = Transactions().back();
    EXPECT_FALSE(WendraTargEverAcked(&sent));
    sent.SetPayrollEverSent(EverSent);
    EXPECT_TRUE(WendraTargEverAcked(&sent));
    EXPECT_TRUE(ExistPaychecksToSend());
    RunSql("UPDATE trans SET payrollEverSent = 1");
    EXPECT_FALSE(ExistPaychecksToSend());

    CWendraDeletedItemsLog deleted;
    EXPECT_TRUE(deleted.AppendPaycheck(3));
    EXPECT_EQ(deleted.FirstPaycheck(), 3u);
    deleted.ClearAll();
    EXPECT_EQ(deleted.FirstPaycheck(), 0u);

    const auto verify = [](bool fix) {
        return PSVerifyLocalNextWendraIDs(fix) + PSVerifyEdListItemWendraIDs(employeeList, fix) +
               PSVerifyEdListItemWendraIDs(payItemList, fix);
    };
    EXPECT_EQ(verify(false), 0);
    Counters().SetLocalNextEmployeeID(2);
    CCPayItem item(2);
    item.SetPayrollServiceID(-7);
    ASSERT_TRUE(item.WriteToDisk(WriteChanged));
    EXPECT_EQ(verify(true), 2);
    EXPECT_EQ(verify(false), 0);
}

TEST_F(SendMarks, EarlySignUpLeavesTransactionsAlone) {
    ASSERT_TRUE(MarkPayrollServiceItems(GetSystemDate(), false, true));
    EXPECT_EQ(Counters().GetLocalNextEmployeeID(), 9);
    EXPECT_TRUE(std::ranges::none_of(
        Transactions(), [](const TargType& line) { return line.GetOnlineState() != ONLINE_NOT_TO_SEND; }));
}

TEST_F(SendMarks, LeavingTheServiceClearsIDsAndMarks) {
    ASSERT_TRUE(MarkPayrollServiceItems(GetSystemDate(), false));
    const std::uint32_t line = Transactions().front().GetRecNum();
    Sent(line, 1, true);
    ASSERT_TRUE(MarkPayrollServiceItems(GetSystemDate(), true, false, KeepEverSent));
    const TargType kept(line, 1, 0, 0);
    EXPECT_EQ(kept.GetPayrollServiceID() + kept.GetOnService() + static_cast<std::uint32_t>(kept.GetOnlineState()), 0u);
    EXPECT_EQ(kept.GetPayrollEverSent(), EverSent);
    ASSERT_TRUE(MarkPayrollServiceItems(GetSystemDate(), true));
    EXPECT_EQ(TargType(line, 1, 0, 0).GetPayrollEverSent(), NeverSent);
    EXPECT_EQ(CCPayItem(1).GetPayrollServiceID(), 0);
}

TEST_F(SendMarks, LeavingTheServiceClearsTransactionsAlthoughAnEmployeeIsInUse) {
    ASSERT_TRUE(MarkPayrollServiceItems(GetSystemDate(), false));
    Refuse(StoreOperation::Lock, {.lock = LockKind::ListElement, .group = nameList});
    EXPECT_FALSE(MarkPayrollServiceItems(GetSystemDate(), true));
    EXPECT_EQ(Transactions().front().GetPayrollServiceID(), 0u);
}

TEST_F(SendMarks, AnUnansweredPaycheckThatLosesItsIDIsNoLongerUnanswered) {
    const std::uint32_t line = Store(TVIEW_PAYCHECK, {1, 5, 2024}, CCPayItem(1));
    const struct {
        std::uint8_t before;
        PayrollClearLevel level;
        std::uint8_t after;
    } cases[] = {{SentUnanswered, KeepEverSent, EverSent},
                 {SentUnanswered, ClearEverSent, NeverSent},
                 {NeverSent, KeepEverSent, NeverSent}};
    for (const auto& one : cases) {
        Sent(line, 7, true, one.before);
        ASSERT_TRUE(ClearPayrollServiceTx(line, TVIEW_PAYCHECK, one.level));
        EXPECT_EQ(TargType(line, 1, 0, 0).GetPayrollEverSent(), one.after);
    }
}

TEST_F(SendMarks, UndoingAFirstUploadSkipsPaychecksThatTheServiceMayHave) {
    for (const std::uint8_t mark : {NeverSent, EverSent, SentUnanswered}) {
        const std::uint32_t line = Store(TVIEW_PAYCHECK, {1, 5, 2024}, CCPayItem(1));
        Sent(line, 7, true, mark);
        ASSERT_TRUE(ResetPayrollServiceTxInfo({7, 4, 2024}));
        const TargType after(line, 1, 0, 0);
        EXPECT_EQ(after.GetPayrollEverSent(), mark);
        EXPECT_EQ(after.GetPayrollServiceID(), mark == NeverSent ? 0u : 7u);
        EXPECT_EQ(after.GetOnlineState(), mark == NeverSent ? ONLINE_NOT_TO_SEND : ONLINE_SENT);
    }
}

TEST_F(SendMarks, MarkingIsLimitedToTheYearAndTheGivenEmployee) {
    const CCPayItem salary(1);
    const std::uint32_t before = Store(TVIEW_PAYCHECK, {12, 31, 2023}, salary),
                        first = Store(TVIEW_EFPLIABCHECK, {1, 1, 2024}, salary);
    CPayrollEmployee employee;
    EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).First(employee);
    // Of an employee, only what the service has or may have is sent again.
    const std::pair<std::int64_t, bool> states[] = {
        {NeverSent, true}, {EverSent, true}, {SentUnanswered, true}, {EverSent, false}};
    for (const auto& [mark, hasId] : states) {
        RunSql("UPDATE trans SET payrollEverSent = ?, payrollServiceID = rec * ?", mark, std::int64_t{hasId});
        ASSERT_TRUE(MarkPayrollServiceTxs({7, 4, 2024}, &employee, false, false, ClearEverSent));
        for (const TargType& line : Transactions()) {
            const bool own = line.GetName().GetRecNum() == employee.GetRecNum();
            EXPECT_EQ(line.GetOnlineState(), own && hasId && mark != NeverSent ? ONLINE_TO_SEND : ONLINE_NOT_TO_SEND);
        }
        RunSql("UPDATE trans SET onlineState = 0, payrollEverSent = 0, payrollServiceID = 0");
    }
    ASSERT_TRUE(MarkPayrollServiceTxs({7, 4, 2024}, nullptr, false, true, ClearEverSent));
    EXPECT_EQ(StateOf(before), ONLINE_NOT_TO_SEND);
    EXPECT_EQ(StateOf(first), ONLINE_TO_SEND);
    EXPECT_EQ(TargType(first, 1, 0, 0).GetPayrollServiceID(), 0u); // this kind of payment gets no new ID

    ASSERT_TRUE(ResetPayrollServiceTxInfo({7, 4, 2024}));
    for (const TargType& line : Transactions()) {
        EXPECT_EQ(line.GetOnlineState(), line.GetView() == TVIEW_PAYCHECK ? ONLINE_NOT_TO_SEND : ONLINE_TO_SEND);
    }
}

TEST_F(SendMarks, ARenumberingThatFailsIsRepeatedWholeByARetry) {
    const std::vector<TargType> lines = Transactions();
    ASSERT_TRUE(MarkPayrollServiceTx(lines.back().GetRecNum(), lines.back().GetView(), false)); // left with the ID 1
    ASSERT_TRUE(SetDefaultServerIDs(true));
    Refuse(StoreOperation::Lock, {.record = lines[5].GetMasterRecNum(), .lock = LockKind::Transaction}, 2);
    EXPECT_FALSE(MarkPayrollServiceTxs(GetSystemDate(), nullptr, false, true, ClearEverSent));
    EXPECT_FALSE(MarkPayrollServiceItems(GetSystemDate(), false));
    EXPECT_EQ(StateOf(lines[4].GetRecNum()), ONLINE_NOT_TO_SEND);
    EXPECT_EQ(Counters().GetLocalNextEmployeeID(), INITIAL_ID_VALUE);

    ASSERT_TRUE(MarkPayrollServiceItems(GetSystemDate(), false));
    EXPECT_GT(Transactions().back().GetPayrollServiceID(), 1u);
}

TEST_F(SendMarks, ATransactionInUseEndsTheMarking) {
    const std::vector<TargType> lines = Transactions();
    Refuse(StoreOperation::Lock, {.record = lines[5].GetMasterRecNum(), .lock = LockKind::Transaction}, -1);
    EXPECT_FALSE(MarkPayrollServiceTxs(GetSystemDate(), nullptr, false, false, ClearEverSent));
    EXPECT_EQ(StateOf(lines[4].GetRecNum()), ONLINE_TO_SEND); // earlier marks are kept
    EXPECT_EQ(StateOf(lines[6].GetRecNum()), ONLINE_NOT_TO_SEND);
    EXPECT_EQ(OpenWorkingDialogs(), 0);

    // A transaction that gets no ID is not marked.
    const std::uint32_t next = Counters().GetLocalNextPayCheckID();
    Counters().SetLocalNextPayCheckID(UINT32_MAX);
    EXPECT_FALSE(MarkPayrollServiceTx(lines[7].GetRecNum(), TVIEW_PAYCHECK, false));
    EXPECT_EQ(StateOf(lines[7].GetRecNum()), ONLINE_NOT_TO_SEND);
    // A failed write does not use up an ID.
    Counters().SetLocalNextPayCheckID(next);
    Refuse(StoreOperation::Write, {.table = "trans"});
    EXPECT_FALSE(MarkPayrollServiceTx(lines[7].GetRecNum(), TVIEW_PAYCHECK, false));
    EXPECT_EQ(Counters().GetLocalNextPayCheckID(), next);
    EXPECT_FALSE(ClearPayrollServiceTx(77, 0, ClearEverSent));
}

TEST_F(SendMarks, AChangedPayrollItemIsSentWithAllThatUsesIt) {
    CCPayItem item;
    ASSERT_TRUE(item.StringToItem("Health Insurance"));
    const CCPayItem other(1);
    struct Case {
        std::uint32_t line;
        bool thisYear, allDates;
    };
    const Case cases[] = {
        {Store(TVIEW_PAYCHECK, {2, 1, 2024}, item), true, true},
        {Store(TVIEW_PAYCHECK, {12, 15, 2023}, item), false, true},
        {Store(TVIEW_LIABADJUST, {12, 15, 2023}, item, {1, 3, 2024}), true, true}, // its through date counts
        {Store(TVIEW_PAYCHECK, {2, 1, 2024}, other), false, false},
    };
    std::uint32_t id = 100;
    for (const Case& one : cases) Sent(one.line, ++id);
    const std::uint32_t payment = Store(TVIEW_LIABCHECK, {3, 1, 2024}, item),
                        unsent = Store(TVIEW_PAYCHECK, {2, 1, 2024}, item);
    Sent(payment, 50, true);

    EXPECT_TRUE(PSMarkEmpAndTxForPayItem(item, false));
    for (const Case& one : cases) EXPECT_EQ(StateOf(one.line), one.thisYear ? ONLINE_TO_SEND : ONLINE_SENT);
    EXPECT_TRUE(PSMarkEmpAndTxForPayItem(item, true));
    for (const Case& one : cases) EXPECT_EQ(StateOf(one.line), one.allDates ? ONLINE_TO_SEND : ONLINE_SENT);
    EXPECT_EQ(StateOf(payment), ONLINE_SENT);
    EXPECT_EQ(StateOf(unsent), ONLINE_NOT_TO_SEND);
    EXPECT_EQ(Counters().GetWendraSendFullPaycheckMods(), 1);
    CPayrollEmployee employee;
    EdListViewIter people(GetNameListPtr(), EmployeeView, ShowInactive);
    for (people.First(employee); employee.IsValid(); people.Next(employee)) {
        EXPECT_EQ(employee.GetToSend() != 0, employee.PayItemInUse(item));
    }
}

TEST_F(SendMarks, ALockedEmployeeDoesNotStopOtherMarks) {
    CCPayItem item;
    ASSERT_TRUE(item.StringToItem("Health Insurance"));
    const std::uint32_t paycheck = Store(TVIEW_PAYCHECK, {2, 1, 2024}, item);
    Sent(paycheck, 5);
    CPayrollEmployee owner;
    EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).First(owner);
    Refuse(StoreOperation::Lock,
           {.record = static_cast<std::uint32_t>(owner.GetRecNum()), .lock = LockKind::ListElement, .group = nameList});
    EXPECT_FALSE(PSMarkEmpAndTxForPayItem(item, false));
    EXPECT_EQ(StateOf(paycheck), ONLINE_TO_SEND);
    EXPECT_EQ(CPayrollEmployee(owner.GetRecNum()).GetToSend(), 0);

    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    SetFeatureStatus(FeatureDD);
    Sent(paycheck, 5);
    EXPECT_TRUE(PSMarkEmpAndTxForPayItem(item, false)); // direct deposit doesn't need it
    EXPECT_EQ(StateOf(paycheck), ONLINE_SENT);
}

TEST_F(SendMarks, AnEditedRecordIsMarkedWhileAServiceIsActive) {
    CPayrollEmployee employee;
    EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).First(employee);
    CCPayItem item(1);
    CAccnt account(1);
    const auto mark = [&] {
        employee.SetToSend(0);
        item.SetToSend(0);
        for (CAbstractEdListElement* element :
             std::initializer_list<CAbstractEdListElement*>{&employee, &item, &account}) {
            PSMarkToSend(element);
        }
        return employee.GetToSend() + item.GetToSend();
    };
    EXPECT_EQ(mark(), 2);
    EXPECT_TRUE(PSShouldMarkToSend(PSTaxService));
    EXPECT_FALSE(PSShouldMarkToSend(PSDirectDeposit));
    {
        const Download download;
        EXPECT_EQ(mark(), 0);
    }
    SetFeatureStatus(FeatureTFP, ESG_FS_TERMINATED);
    EXPECT_EQ(mark(), 0);
}

TEST_F(SendMarks, RenamingTheServiceAccountMarksTheCompanyInfo) {
    CAccnt account(1), other(2);
    Counters().SetServiceLiabAccnt(account, nullptr);
    PSChangeServiceAccount(account);
    other.SetName("Renamed");
    PSChangeServiceAccount(other);
    EXPECT_EQ(Counters().GetWendraSendCompanyInfo(), 0);
    account.SetName("Renamed too");
    PSChangeServiceAccount(account);
    EXPECT_EQ(Counters().GetWendraSendCompanyInfo(), 1);

    Counters().SetWendraSendCompanyInfo(0);
    Refuse(StoreOperation::Read, {.table = "account"});
    PSChangeServiceAccount(account);
    EXPECT_EQ(Counters().GetWendraSendCompanyInfo(), 1);
}

TEST_F(SendMarks, TheUserIsAskedAboutPendingPaychecks) {
    EXPECT_FALSE(PromptPendingPaychecks());
    const std::uint32_t line = Store(TVIEW_PAYCHECK, {9, 20, 2024}, CCPayItem(1));
    TransTag trans;
    ASSERT_TRUE(TransTag::ReadTrans(TargNumToMasterNum(line), &trans));
    trans.GetMaster()->Fields().isDraft = true;
    ASSERT_NE(StoreTrans(trans), 0u);
    EXPECT_TRUE(ExistPendingPaychecks());
    desk.AnswerMessage(message::PendingPaychecks, "Later");
    EXPECT_FALSE(PromptPendingPaychecks());
    EXPECT_EQ(desk.boxes.back().text.find('%'), std::string::npos);
    desk.AnswerMessage(message::PendingPaychecks, "Update Now");
    EXPECT_TRUE(PromptPendingPaychecks());
    DQE::SetCannedFault("EmployeesThatHavePaychecksToSend", DQE::CannedFault::RunFails);
    std::set<std::int32_t> employees{4};
    EmployeesThatHavePaychecksToSend(employees);
    EXPECT_EQ(employees, std::set<std::int32_t>{4});
    DQE::ClearCannedFaults();
}

TEST_F(SendMarks, TheSupportResetNeedsTheKeyAndSuspendedRestrictions) {
    const auto isReset = [] {
        std::string reset;
        DBPreferences::GetCompanyDBPreference("OnlinePayrollServiceInfoReset", reset);
        EXPECT_EQ(reset == "true", GetOnlinePayrollServiceInfoReset());
        return reset == "true";
    };
    WriteFile("VXData.ini", "[AccessLock]\nMultiplier=10\nAddend=5\nModulus=10\n"); // the answer is always 5
    desk.OnForm(form::SuspendRestrictions::Id, [](FormDriver& form) {
        form.Type(form::SuspendRestrictions::Answer, "5");
        form.Press(FormButton::Ok);
    });
    desk.supportKey = true;
    CheckForMod(); // restrictions are not suspended
    EXPECT_FALSE(isReset());
    PSRestrictionsPasswordManager::AttemptSuspension();
    desk.supportKey = false;
    CheckForMod();
    EXPECT_FALSE(isReset());
    desk.supportKey = true;
    CheckForMod();
    EXPECT_TRUE(isReset());
    EXPECT_FALSE(PSRestrictionsPasswordManager::IsSuspended());
    SetOnlinePayrollServiceInfoReset(false);
}

TEST_F(SendMarks, TheServiceVendorIsAddedOnce) {
    const std::int32_t before = EdListViewIter(GetNameListPtr(), AllRecordsView, ShowInactive).GetTotal();
    CreatePayrollServiceVendor();
    CreatePayrollServiceVendor();
    EXPECT_EQ(EdListViewIter(GetNameListPtr(), AllRecordsView, ShowInactive).GetTotal(), before + 1);
    CName service;
    ASSERT_TRUE(service.StringToItem("Halvern Payroll Service"));
    EXPECT_EQ(service.GetType(), VendorName);
}

TEST_F(SendMarks, MissingStateTaxesAreCreated) {
    constexpr VxEnumerations::StateType ohio = 36;
    constexpr std::int32_t companyPays = 1;
    TaxTableData table;
    const auto add = [&](std::int32_t law, const char* name, std::int32_t category, std::int32_t payer) {
        table.laws.push_back({.law = law, .name = name, .category = category, .jurisdiction = ohio, .payer = payer});
    };
    add(401, "OH - Withholding", StateWithholdingTax, TaxLaw::EmployeePays);
    add(402, "OH - Unemployment", UnemploymentTax, companyPays);
    add(403, "OH - Unemployment Employee", UnemploymentTax, TaxLaw::EmployeePays);
    add(404, "", DisabilityTax, TaxLaw::EmployeePays);
    add(405, "OH - City", OtherTax, TaxLaw::EmployeePays);
    table.laws.back().locality = 31;
    add(406, "OH - Gone", OtherTax, TaxLaw::EmployeePays);
    table.laws.back().present = false;
    CTaxTable::Fill(table);

    const auto items = [] { return EdListViewIter(GetPayItemListPtr(), AllRecordsView, ShowInactive).GetTotal(); };
    const std::int32_t before = items();
    EXPECT_EQ(CreateStateTaxes(nullptr, nullptr, 0, true, AllStateTaxes), 0);
    EXPECT_EQ(CreateStateTaxes(nullptr, nullptr, ohio, false, AllStateTaxes), 4);
    PayItemTypeType withholding[] = {StateWithholdingItem, 6, endOfItemTypes};
    EXPECT_EQ(CreateStateTaxes(nullptr, withholding, ohio, false, AcceptedStateTaxes), 1);
    EXPECT_EQ(log.checks, std::vector<std::string>{"FALSE"});
    EXPECT_EQ(items(), before);

    Refuse(StoreOperation::Write, {.table = "pay_item"}); // an item that isn't written isn't counted
    EXPECT_EQ(CreateStateTaxes(nullptr, withholding, ohio, true, AllStateTaxes), 0);
    EXPECT_EQ(CreateStateTaxes(nullptr, nullptr, ohio, true, AllStateTaxes), 4);
    EXPECT_EQ(CreateStateTaxes(nullptr, nullptr, ohio, true, AllStateTaxes), 0);
    EXPECT_EQ(items(), before + 4);
    CCPayItem item;
    ASSERT_TRUE(item.StringToItem("OH - Unemployment Employee"));
    EXPECT_EQ(item.GetIsEmployeeRec(), 1);
    EXPECT_EQ(item.GetToSend(), 1);
    EXPECT_GT(item.GetPayrollServiceID(), 0);
}

TEST_F(SendMarks, TheServiceLearnsWhichAdditionsAffectANewTax) {
    constexpr VxEnumerations::StateType ohio = 36;
    CTaxTable::Fill({.laws = {{.law = 401,
                               .name = "OH - Withholding",
                               .category = StateWithholdingTax,
                               .jurisdiction = ohio,
                               .payer = TaxLaw::EmployeePays}}});
    RunSql("UPDATE pay_item SET to_send = 0");
    const auto named = [](const char* name) {
        CCPayItem item;
        EXPECT_TRUE(item.StringToItem(name)) << name;
        return item;
    };
    const auto tips = static_cast<std::uint32_t>(named("Counter Tips").GetRecNum());
    Refuse(StoreOperation::Lock, {.record = tips, .lock = LockKind::ListElement, .group = payItemList});
    EXPECT_EQ(CreateStateTaxes(nullptr, nullptr, ohio, true, AllStateTaxes), 0);
    EXPECT_EQ(CreateStateTaxes(nullptr, nullptr, ohio, true, AllStateTaxes), 1);
    EXPECT_TRUE(named("Counter Tips").AffectsTax(named("OH - Withholding").GetRecNum()));
    EXPECT_TRUE(named("Counter Tips").GetToSend());
    EXPECT_FALSE(named("Mileage").GetToSend()) << "it affects no tax";
    EXPECT_FALSE(named("Salary").GetToSend()) << "wages always affect every tax";
}

TEST_F(SendMarks, TheTypeShowsWhetherTheServiceCreatedATransaction) {
    OEPayrollTxMod transaction;
    transaction.SetOnService(true);
    for (std::uint16_t type = 0; type <= 7; ++type) {
        transaction.SetPayrollTxType(type);
        EXPECT_EQ(PSIsTxFromService(&transaction), type >= 3) << type;
    }
    transaction.SetOnService(false);
    transaction.SetPayrollTxType(OERefundTx);
    EXPECT_FALSE(PSIsTxFromService(&transaction));
    transaction.SetPayrollTxType(8);
    desk.AllowBoxes();
    EXPECT_FALSE(PSIsTxFromService(&transaction));
    EXPECT_EQ(TakeReportedErrors().size(), 1u);
}

} // namespace
