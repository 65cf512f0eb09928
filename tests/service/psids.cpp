#include "service/psids.h"

#include "exchange/psqueuedebug.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/errors.h"
#include "host/journalengine/checkpoint.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/recordstore/lists.h"
#include "host/recordstore/testing.h"
#include "host/small/eventbeacon.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/refuse.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "rules/restrictiongate.h"
#include "service/derozurirav.h"
#include "service/psdebug.h"
#include "service/psidqueries.h"
#include "service/psidshared.h"
#include "service/psidverify.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <cstring>
#include <set>
#include <vector>

namespace {

using IDs = std::vector<std::int16_t>;

// The bakery's eight people: the fourth is inactive, the fifth was released.
class ServiceIDs : public BakeryTest {
protected:
    ServiceIDs() { ProblemCheckpoint::ClearFindings(); }

    static CPayrollDynPrefs& Counters() { return *GetPPayrollDynPrefs(); }

    // Returns the employees' IDs with the send mark as the sign: 3 is marked, -3 is not.
    static IDs Employees() {
        IDs ids;
        CPayrollEmployee employee;
        EdListViewIter all(GetNameListPtr(), EmployeeView, ShowInactive);
        for (all.First(employee); employee.IsValid(); all.Next(employee)) {
            const std::int32_t id = employee.GetPayrollServiceID();
            ids.push_back(static_cast<std::int16_t>(employee.GetToSend() ? id : -id));
        }
        return ids;
    }
    static std::int32_t Employee(std::int32_t number) {
        CPayrollEmployee employee;
        EdListViewIter all(GetNameListPtr(), EmployeeView, ShowInactive);
        for (all.First(employee); number > 1; --number) all.Next(employee);
        return employee.GetRecNum();
    }
    static void SetEmployee(std::int32_t number, std::int16_t id, bool toSend) {
        CPayrollEmployee employee(Employee(number));
        employee.SetPayrollServiceID(id);
        employee.SetToSend(toSend);
        ASSERT_TRUE(employee.WriteToDisk(WriteChanged));
    }
    static void LockElsewhere(std::int32_t number) {
        Refuse(
            StoreOperation::Lock,
            {.record = static_cast<std::uint32_t>(Employee(number)), .lock = LockKind::ListElement, .group = nameList},
            -1);
    }
    static std::vector<std::string> Findings() {
        std::vector<std::string> texts;
        for (const auto& finding : ProblemCheckpoint::Findings()) texts.push_back(finding.text);
        ProblemCheckpoint::ClearFindings();
        return texts;
    }
};

TEST_F(ServiceIDs, EachEmployeeIsNumberedOnceAndMarked) {
    SetDefaultServerIDs(false);
    SetEmployee(2, 77, false); // while the counter is at its initial value, old IDs are replaced
    EXPECT_TRUE(EmployeeAssignPSIDs(false, false));
    EXPECT_EQ(Employees(), (IDs{1, 2, 3, 4, 5, 6, 7, 8}));
    EXPECT_EQ(Counters().GetLocalNextEmployeeID(), 9);

    SetEmployee(3, 0, false);
    SetEmployee(4, 4, false);
    ListTests::CountWrites();
    EXPECT_TRUE(EmployeeAssignPSIDs(false, false));
    EXPECT_EQ(Employees(), (IDs{1, 2, 9, -4, 5, 6, 7, 8}));
    EXPECT_EQ(ListTests::Writes(nameList, Employee(1)), 0);

    EXPECT_TRUE(EmployeeAssignPSIDs(true, false));
    EXPECT_EQ(Employees(), IDs(8, 0));
    EXPECT_EQ(Counters().GetLocalNextEmployeeID(), 10);
}

TEST_F(ServiceIDs, TheStatusFileDecidesWhichEmployeesAreMarkedInAddition) {
    EXPECT_TRUE(EmployeeAssignPSIDs(false, true));
    EXPECT_EQ(Employees(), (IDs{1, 2, 3, -4, -5, 6, 7, 8}));
    WriteFile("Components/Payroll/PAYSTAT.DAT", "[Cloud2EmployeeResend]\nMarkActiveCurrentEmployees=N\n"
                                                "MarkInactiveEmployees=Y\nMarkReleasedEmployees=Y\n");
    EXPECT_TRUE(EmployeeAssignPSIDs(false, true));
    EXPECT_EQ(Employees(), (IDs{1, 2, 3, 4, 5, 6, 7, 8})); // a change that waits keeps its mark
}

TEST_F(ServiceIDs, PayrollItemsKeepTheirNumbers) {
    const auto marked = [] {
        std::set<std::int16_t> ids;
        CCPayItem item;
        EdListViewIter all(GetPayItemListPtr(), AllRecordsView, ShowInactive);
        for (all.First(item); item.IsValid(); all.Next(item)) {
            if (item.GetToSend()) ids.insert(item.GetPayrollServiceID());
        }
        return ids;
    };
    const auto count =
        static_cast<std::size_t>(EdListViewIter(GetPayItemListPtr(), AllRecordsView, ShowInactive).GetTotal());
    EXPECT_TRUE(PayrollItemAssignPSIDs(false, false));
    EXPECT_EQ(marked().size(), count);
    EXPECT_EQ(*marked().rbegin(), static_cast<std::int16_t>(count));
    {
        CCPayItem item(1);
        item.SetToSend(0);
        ASSERT_TRUE(item.WriteToDisk(WriteChanged));
    }
    EXPECT_TRUE(PayrollItemAssignPSIDs(false, false));
    EXPECT_EQ(marked().size(), count - 1);
    EXPECT_TRUE(PayrollItemAssignPSIDs(false, true));
    EXPECT_EQ(marked().size(), count);
    EXPECT_EQ(Counters().GetLocalNextPayrollItemID(), static_cast<std::int16_t>(count + 1));
}

TEST_F(ServiceIDs, ALockedEmployeeIsNumberedLater) {
    LockElsewhere(2);
    EXPECT_TRUE(EmployeeAssignPSIDs(false, false));
    EXPECT_EQ(Employees(), (IDs{1, 0, 2, 3, 4, 5, 6, 7}));
    TrackingLines::Clear();
    EXPECT_EQ(ModifiedEmployeeAssignPSIDs(UINT32_MAX), 0);
    ASSERT_EQ(TrackingLines::All().size(), 1u);
    EXPECT_NE(TrackingLines::All()[0].text.find("Event=MARKING_ENTITIES,UserAction=ACQUIRE_WRITE_LOCK,AccessPoint="
                                                "EMPLOYEE,PARAMS=AcquireWriteLock=FALSE"),
              std::string::npos);
    ClearRefusals();
    EXPECT_EQ(ModifiedEmployeeAssignPSIDs(UINT32_MAX), 1);
    EXPECT_EQ(Employees()[1], 8);
}

TEST_F(ServiceIDs, ALockedEmployeeWhoKeepsAnOutdatedIDIsAFailure) {
    SetEmployee(2, 77, false);
    LockElsewhere(2);
    EXPECT_FALSE(EmployeeAssignPSIDs(false, false));
    EXPECT_FALSE(EmployeeAssignPSIDs(true, false));
    EXPECT_EQ(Employees(), (IDs{0, -77, 0, 0, 0, 0, 0, 0}));
}

TEST_F(ServiceIDs, AnUnreadableEmployeeDoesNotCountAsLocked) {
    const StoreTarget third{.table = "name", .record = static_cast<std::uint32_t>(Employee(3))};
    for (const std::int32_t goodReads : {1, 2}) { // the list is read, then the record, then again with its lock
        Refuse(StoreOperation::Read, third, 1, lockHeldElsewhere, goodReads);
        EXPECT_FALSE(EmployeeAssignPSIDs(false, false)) << goodReads;
        EXPECT_EQ(Employees(), (IDs{1, 2, 0, 3, 4, 5, 6, 7}));
    }
}

TEST_F(ServiceIDs, FailuresAreReported) {
    Refuse(StoreOperation::Begin);
    EXPECT_FALSE(EmployeeAssignPSIDs(false, false));
    Refuse(StoreOperation::Begin);
    EXPECT_EQ(ModifiedEmployeeAssignPSIDs(0), 0);
    EXPECT_EQ(Employees(), IDs(8, 0));

    // One ID is left. An employee that gets no ID isn't marked either.
    Counters().SetLocalNextEmployeeID(INT16_MAX - 1);
    EXPECT_FALSE(EmployeeAssignPSIDs(false, false));
    EXPECT_EQ(Employees(), (IDs{INT16_MAX - 1, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_TRUE(log.Has("no payroll-service ID"));

    // A failed write does not use up an ID.
    Counters().SetLocalNextEmployeeID(10);
    Refuse(StoreOperation::Write, {.table = "employee", .record = static_cast<std::uint32_t>(Employee(2))});
    EXPECT_FALSE(EmployeeAssignPSIDs(false, false));
    EXPECT_EQ(Employees(), (IDs{INT16_MAX - 1, 0, 10, 11, 12, 13, 14, 15}));
}

TEST_F(ServiceIDs, AFailedReadOfTheCountersMarksNothingAndIsReported) {
    for (const auto mark : {ModifiedEmployeeAssignPSIDs, ModifiedPayrollItemAssignPSIDs}) {
        const ReadWatch reads;
        Refuse(StoreOperation::Read, {.table = "payroll_preferences"});
        EXPECT_EQ(mark(0), 0);
        EXPECT_TRUE(reads.Failed());
    }
    EXPECT_EQ(Employees(), IDs(8, 0));
}

TEST_F(ServiceIDs, ADownloadLeavesTheMarksAlone) {
    const Download download;
    EXPECT_TRUE(PayrollServiceDownloadingData());
    EXPECT_TRUE(EmployeeAssignPSIDs(false, false));
    EXPECT_EQ(Employees(), (IDs{-1, -2, -3, -4, -5, -6, -7, -8}));
    EXPECT_EQ(ModifiedEmployeeAssignPSIDs(0), 0);
}

TEST_F(ServiceIDs, OnlyWhatHasChangedIsMarkedAgain) {
    ASSERT_TRUE(EmployeeAssignPSIDs(false, false));
    CPayrollEmployee employee(Employee(3));
    const auto before = static_cast<std::uint32_t>(employee.GetModTimeStamp());
    for (std::int32_t i = 1; i <= 8; ++i) SetEmployee(i, static_cast<std::int16_t>(i), i == 8);
    employee.SetRecNum(Employee(3));
    const auto after = static_cast<std::uint32_t>(employee.GetModTimeStamp());
    ASSERT_GT(after, before);
    EXPECT_EQ(ModifiedEmployeeAssignPSIDs(after + 10), 0);
    EXPECT_EQ(ModifiedEmployeeAssignPSIDs(before), 7); // the last employee is already marked
    EXPECT_EQ(ModifiedPayrollItemAssignPSIDs(0),
              EdListViewIter(GetPayItemListPtr(), AllRecordsView, ShowInactive).GetTotal());
}

TEST_F(ServiceIDs, CountersBehindTheServiceAreFound) {
    SetDefaultServerIDs(false);
    EXPECT_FALSE(PSVerifyLocalNextWendraIDs(true));
    Counters().SetLocalNextEmployeeID(10);
    Counters().SetServerNextEmployeeID(600);
    EXPECT_TRUE(PSVerifyLocalNextWendraIDs(true)); // too far to be repaired
    EXPECT_EQ(Counters().GetLocalNextEmployeeID(), 10);
    Counters().SetServerNextEmployeeID(400);
    Counters().SetServerNextPayCheckID(4000000000);
    EXPECT_TRUE(PSVerifyLocalNextWendraIDs(true));
    EXPECT_EQ(Counters().GetLocalNextEmployeeID(), 400);
    EXPECT_EQ(Findings(),
              (std::vector<std::string>{
                  "Next Local Employee ID is out of sync.\n   Local ID is 10 - ServerID is 600",
                  "Next Local Employee ID is out of sync.\n   Local ID is 10 - ServerID is 400",
                  "Local Employee ID has been updated.",
                  "Next Local Paycheck ID is out of sync.\n   Local ID is 1 - Server ID is -294967296", ""}));
    ResetServerNextIDs();
    EXPECT_FALSE(PSVerifyLocalNextWendraIDs(false));
    SetDefaultServerIDs(true);
    EXPECT_EQ(Counters().GetLocalNextEmployeeID(), 1);
}

TEST_F(ServiceIDs, BadNumbersOfEmployeesAreReplaced) {
    ASSERT_TRUE(EmployeeAssignPSIDs(false, false));
    for (std::int32_t i = 1; i <= 8; ++i) SetEmployee(i, static_cast<std::int16_t>(i), false);
    EXPECT_FALSE(PSVerifyEdListItemWendraIDs(employeeList, true));
    SetEmployee(2, -5, false);
    SetEmployee(6, 3, false);
    EXPECT_TRUE(PSVerifyEdListItemWendraIDs(employeeList, false));
    EXPECT_EQ(Findings(), std::vector<std::string>{"Invalid employee wendra ID(s) detected"});
    EXPECT_TRUE(PSVerifyEdListItemWendraIDs(employeeList, true));
    EXPECT_EQ(Employees(), (IDs{-1, 9, 3, -4, -5, 10, -7, -8}));
    EXPECT_EQ(Findings(),
              (std::vector<std::string>{
                  "Invalid employee wendra ID(s) detected", "Assigned new ID 9 to employee and marked to send",
                  "Duplicate employee wendra IDs detected", "Assigned new ID 10 to employee and marked to send",
                  "Marked employee ID 3 to send"}));
    EXPECT_FALSE(PSVerifyEdListItemWendraIDs(employeeList, true));

    // The counter is behind: the next numbers are taken as well.
    Counters().SetLocalNextEmployeeID(7);
    SetEmployee(8, 7, false);
    EXPECT_TRUE(PSVerifyEdListItemWendraIDs(employeeList, true));
    const IDs ids = Employees();
    EXPECT_EQ(std::set<std::int16_t>(ids.begin(), ids.end()).size(), 8u);
    LockElsewhere(1);
    SetEmployee(1, -1, false);
    EXPECT_TRUE(PSVerifyEdListItemWendraIDs(employeeList, true));
    EXPECT_EQ(CPayrollEmployee(Employee(1)).GetPayrollServiceID(), -1);
}

TEST_F(ServiceIDs, ARepairThatIsNotCommittedIsNotReportedAsDone) {
    ASSERT_TRUE(EmployeeAssignPSIDs(false, false));
    SetEmployee(2, -5, false);
    // Each commit of the repair fails in turn; the last one is the outermost.
    std::vector<std::string> findings;
    for (std::int32_t skip = 0;; ++skip) {
        Refuse(StoreOperation::End, {}, 1, 3, skip);
        EXPECT_TRUE(PSVerifyEdListItemWendraIDs(employeeList, true));
        if (HasRefusals()) break;
        findings = Findings();
        const bool repaired = CPayrollEmployee(Employee(2)).GetPayrollServiceID() > 0;
        ASSERT_EQ(findings.back().starts_with("Assigned"), repaired) << skip;
        SetEmployee(2, -5, false);
        ClearRefusals();
    }
    ASSERT_FALSE(findings.empty());
    EXPECT_EQ(findings.back(), "The repair could not be stored.");
}

TEST_F(ServiceIDs, CountersAreResetTogetherOrNotAtAll) {
    Counters().SetWendraToken("17");
    Counters().SetServerNextEmployeeID(9);
    Refuse(StoreOperation::Write, {.table = "ServerNextPayCheckID"}, -1);
    EXPECT_FALSE(SetDefaultServerIDs(true));
    EXPECT_FALSE(ResetTokenAndServerNextIDs());
    EXPECT_EQ(Counters().GetServerNextEmployeeID(), 9);
    EXPECT_EQ(Counters().GetWendraToken(), "17");
}

TEST_F(ServiceIDs, PayrollItemsWithTheSameNumberAreOnlyReported) {
    ASSERT_TRUE(PayrollItemAssignPSIDs(false, false));
    const std::int16_t next = Counters().GetLocalNextPayrollItemID();
    for (const auto& [record, id] : {std::pair<std::int32_t, std::int16_t>{3, 2}, {4, -1}}) {
        CCPayItem item(record);
        item.SetPayrollServiceID(id);
        ASSERT_TRUE(item.WriteToDisk(WriteChanged));
    }
    EXPECT_TRUE(PSVerifyEdListItemWendraIDs(payItemList, true));
    EXPECT_EQ(CCPayItem(3).GetPayrollServiceID(), 2);
    EXPECT_EQ(CCPayItem(4).GetPayrollServiceID(), next);
    EXPECT_EQ(Findings().size(), 3u);
    EXPECT_TRUE(PSVerifyEdListItemWendraIDs(accountList, false)); // accounts have no service IDs
}

TEST_F(ServiceIDs, AnOutdatedCopyOfTheCompanyIsDetected) {
    const auto setUser = [](const char* user) {
        const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
        LockReturnInfoType lock;
        ASSERT_EQ(record->AcquireLock(&lock), 0);
        char id[32] = {};
        std::strncpy(id, user, sizeof id - 1);
        record->SetEsWendraUserID(id);
        ASSERT_EQ(record->Write(), 0);
    };
    PSWriteLocalNextIDs(); // writes nothing without a user ID
    EXPECT_FALSE(IsPSTokenOutOfSynch());
    setUser("user-1");
    Counters().SetWendraToken("4294967297");
    EXPECT_TRUE(PSWriteSharedInfo(text::LastTokenSection.entry, "user-1", "4294967296"));
    EXPECT_FALSE(IsPSTokenOutOfSynch());
    EXPECT_TRUE(PSWriteSharedInfo(text::LastTokenSection.entry, "user-1", "4294967298"));
    EXPECT_TRUE(IsPSTokenOutOfSynch());
    EXPECT_TRUE(PSWriteSharedInfo(text::LastTokenSection.entry, "user-1", "5"));

    Counters().SetLocalNextPayCheckID(4000000000);
    Counters().SetLocalNextEmployeeID(12);
    PSWriteLocalNextIDs();
    char text[255];
    EXPECT_EQ(PSReadSharedInfo(text::NextIDsSection.entry, "user-1", text, sizeof text), 17);
    EXPECT_STREQ(text, "4000000000,0,12,0");
    EXPECT_FALSE(IsPSTokenOutOfSynch());
    Counters().SetLocalNextPayCheckID(3999999999);
    EXPECT_TRUE(IsPSTokenOutOfSynch());

    PSWarnOutOfSyncToken(); // the company uses no service
    SetFeatureStatus(FeatureDD);
    desk.Answer(text::CompanyFileOutOfDate);
    PSWarnOutOfSyncToken();

    SetResourceText(text::LastTokenSection, {});
    desk.AllowBoxes();
    EXPECT_EQ(PSReadSharedInfo(text::LastTokenSection.entry, "user-1", text, sizeof text), 0);
    EXPECT_STREQ(text, "");
    EXPECT_FALSE(PSWriteSharedInfo(text::LastTokenSection.entry, "user-1", "6"));
    ResetResourceTexts();
    EXPECT_EQ(TakeReportedErrors().size(), 2u);
}

TEST_F(ServiceIDs, TransactionsAreFoundByTheirID) {
    const auto store = [](TViewType view, std::uint32_t id) {
        TransTag trans;
        TargType& line = trans.AddTarget();
        line.Head().view = view;
        line.SetPayrollServiceID(id);
        trans.AddTarget();
        EXPECT_NE(StoreTrans(trans), 0u);
        return trans.GetTarget(0)->GetRecNum();
    };
    const std::uint32_t paycheck = store(TVIEW_PAYCHECK, 4000000001), opening = store(TVIEW_BEGINBALCHECK, 4000000001),
                        payment = store(TVIEW_LIABCHECK, 4000000001), carryOver = store(TVIEW_CARRYOVER, 8);
    store(TVIEW_DEPOSIT, 9);
    TViewType view = TVIEW_NONE;
    EXPECT_EQ(PayCheckTargFromID(4000000001, &view), paycheck);
    EXPECT_EQ(view, TVIEW_PAYCHECK);
    EXPECT_EQ(PayrollTxTargFromID(4000000001, &view), payment);
    EXPECT_EQ(view, TVIEW_LIABCHECK);
    EXPECT_EQ(PayrollTxTargFromID(8), carryOver);
    EXPECT_EQ(PayrollTxTargFromID(9) + PayCheckTargFromID(8) + PayCheckTargFromID(0), 0u);
    std::vector<std::uint32_t> lines{5};
    PayCheckTargsFromID(lines, 4000000001);
    EXPECT_EQ(lines, (std::vector<std::uint32_t>{paycheck, opening}));
    PayrollTxTargsFromID(lines, 1);
    EXPECT_TRUE(lines.empty());
}

TEST_F(ServiceIDs, SentIDsBelowTheServicesNextIDAreAcknowledged) {
    Counters().SetServerNextPayCheckID(10);
    Counters().SetServerNextPayrollTxID(5);
    struct Case {
        TViewType view;
        std::uint32_t id;
        bool sent, acked;
    };
    const auto line = [](const Case& one) {
        TargType target(1, 0, one.view);
        target.SetPayrollServiceID(one.id);
        target.SetPayrollEverSent(one.sent);
        return target;
    };
    constexpr TViewType nonPayrollView = 25;
    const Case cases[] = {
        {TVIEW_PAYCHECK, 9, true, true},   {TVIEW_BEGINBALCHECK, 10, true, false}, {TVIEW_PAYCHECK, 0, true, false},
        {TVIEW_PAYCHECK, 9, false, false}, {TVIEW_LIABCHECK, 4, true, true},       {TVIEW_EFPLIABCHECK, 9, true, false},
        {nonPayrollView, 4, true, false}};
    for (const Case& one : cases) {
        TargType target = line(one);
        EXPECT_EQ(WendraTargEverAcked(&target), one.acked) << one.view << " " << one.id;
        EXPECT_EQ(WendraTargEverSent(&target), one.sent && one.view != nonPayrollView);
    }
    DBPreferences::SetCompanyDBPreference("OnlinePayrollServiceInfoReset", "true");
    for (const Case& one : cases) {
        TargType target = line(one);
        EXPECT_EQ(WendraTargEverAcked(&target), one.sent && one.view != nonPayrollView) << one.view << " " << one.id;
    }
    TargType unanswered = line(cases[0]);
    unanswered.SetPayrollEverSent(SentUnanswered);
    EXPECT_TRUE(WendraTargEverSent(&unanswered));
    EXPECT_FALSE(WendraTargEverAcked(&unanswered));
}

TEST_F(ServiceIDs, VoidMeansWithoutAmounts) {
    TransTag trans;
    trans.AddTarget().Head().view = TVIEW_PAYCHECK;
    TargType& line = trans.AddTarget();
    EXPECT_TRUE(WendraIsVoid(&trans, VoidEverything));
    line.SetTipsWageBase(BalFromCents(1));
    EXPECT_TRUE(WendraIsVoid(&trans, VoidWageBases | VoidTaxableIncome));
    EXPECT_FALSE(WendraIsVoid(&trans, VoidTips));
    line.SetIncomeSubjectToTax(BalFromCents(1));
    EXPECT_TRUE(WendraIsVoid(&trans, VoidWageBases));
    EXPECT_FALSE(WendraIsVoid(&trans, VoidTaxableIncome));
    line.SetAllAmounts(BalFromCents(-1));
    EXPECT_FALSE(WendraIsVoid(&trans, VoidAmountsOnly));
    line.SetAllAmounts(BalFromCents(0));
    trans.GetTarget(0)->Head().view = TVIEW_DEPOSIT;
    EXPECT_FALSE(WendraIsVoid(&trans, VoidAmountsOnly));
}

TEST_F(ServiceIDs, DevelopersSwitchesNeedTheTestMode) {
    const auto userId = [] { return std::string(CachedClassicServiceRecord()->GetEsWendraUserID()); };
    WriteFile(
        "VXData.ini", "[PayrollService]\nDebugDownloadPatch=N\nDebugShowOFXRequest=Yes\nDebugIgnoreServerIDs=Y\n");
    if (!PSRestrictionsPasswordManager::IsQATest()) { // test mode cannot be switched off
        EXPECT_TRUE(PSDebugFlag("DebugDownloadPatch", true));
        EXPECT_FALSE(PSDebugFlag("DebugShowOFXRequest", false));
        PSSetDebugUserID();
        EXPECT_EQ(userId(), "");
        PSRestrictionsPasswordManager::SetQATest();
    }
    EXPECT_FALSE(PSDebugFlag("DebugDownloadPatch", true));
    EXPECT_TRUE(PSDebugFlag("DebugShowOFXRequest", false));
    EXPECT_TRUE(PSDebugFlag("DebugPayrollService", true));
    EXPECT_FALSE(DebugIgnoreServerIDs()); // no reply is being read from a file
    PSSetDebugUserID();
    EXPECT_EQ(userId(), "KZ-qofrgv");
}

} // namespace
