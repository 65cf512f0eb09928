// The marking in batches, one batch at a time: historical paychecks, the birth-date sync and the unmarker.
#include "app/host/sendcenter.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/query.h"
#include "host/small/eventbeacon.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/refuse.h"
#include "service/featurestatuschange.h"
#include "sync/employeemodfordobsync.h"
#include "sync/historicalpaychecksmarking.h"
#include "sync/markingsupport.h"
#include "sync/nonddentitiesprocessor.h"
#include "tests/fixture/service.h"
#include "tests/sync/bookshop.h"

#include <algorithm>

namespace {

using FileSystem::SetRemoteValue;
using testing::IsEmpty;

constexpr char lastPaycheck[] = "CLOUDDATA_LASTPAYCHECK_MARKED";
constexpr char lastActive[] = "ACTIVEEMPLOYEEPREF";
constexpr char birthDates[] = "EmployeeBirthDateFeature";

Util::Status MarkHistory() {
    return PaycheckManagement::HistoricalPaychecksMarking::PrepareHistoricalPaychecksForCloudUpload();
}
Util::Status MarkBirthDates() { return PaycheckManagement::EmployeeModForDOBSync::PrepareDataForEmployeeMod(); }

void Store(const char* preference, const std::string& value) {
    ASSERT_TRUE(DBPreferences::SetCompanyDBPreference(preference, value).Succeeded());
}

std::int64_t Tracked(const std::string& part) {
    return std::ranges::count_if(
        TrackingLines::All(), [&](const TrackingLine& line) { return line.text.find(part) != std::string::npos; });
}

void RefuseLock(LockKind kind, std::int64_t record) {
    Refuse(StoreOperation::Lock, {.table = "", .record = static_cast<std::uint32_t>(record), .lock = kind}, -1);
}

// The bookshop began to send today, with the employee portal. A batch has five paychecks.
class Batches : public BookshopTest {
public:
    Batches() {
        Make();
        PSOnStatusChange(FeatureCLOUD2, ESG_FS_ACTIVE, 0);
        SetFeatureStatus(FeatureSRK2);
        Store("CREWLANEAUTOENABLEDSTAMP", "03/04/2025");
        SetRemoteValue({"HistoricalCloudUpload", "Threshold"}, "5");
        all = Paychecks();
    }

    // The n-th newest paychecks, from `first` up to but not including `end`, in ascending order.
    Numbers Newest(std::int32_t first, std::int32_t end) const { return {all.end() - end, all.end() - first}; }
    std::int64_t Newest(std::int32_t n) const { return Newest(n, n + 1).front(); }

    static void PretendSent() {
        RunSql("UPDATE trans SET onlineState = 2 WHERE onlineState = 1");
        RunSql("UPDATE employee SET toSend = 0");
        Store("CLOUDDATA_MARKEDANDSENT", "TRUE");
    }

    Numbers all;
};

class BirthDates : public Batches {
public:
    BirthDates() {
        SetRemoteValue({birthDates, "ExistingEmployeeDOBEnabled"}, "1");
        SetRemoteValue({birthDates, "MaxEmployeeModChunk"}, " 2 each");
    }
    static Numbers Marked() { return NumbersOf("SELECT rec FROM employee WHERE toSend ORDER BY rec"); }

    const Numbers people = NumbersOf("SELECT rec FROM employee ORDER BY rec"); // the fourth is inactive
};

} // namespace

TEST_F(Batches, GoFromTheNewestPaycheckBackAndWaitForTheirSend) {
    RunSql("UPDATE trans SET onlineState = 1, payrollServiceID = 1 WHERE rec = ?", Newest(1));
    RunSql("UPDATE trans SET isVoid = 1 WHERE rec = ?", Newest(5));
    ASSERT_TRUE(MarkHistory().Succeeded());
    EXPECT_EQ(WaitingPaychecks(), Newest(0, 5));
    EXPECT_EQ(Tracked("NUMHISTORICAL_PAYCHECKS=" + std::to_string(all.size() - 2) + "; NUM_ACTIVE_EMP=5;"), 1);
    EXPECT_EQ(Tracked("NUMHISTORICAL_PAYCHECKS_MARKED=4; NUMTOTAL_PAYCHECKS_MARKED=5; FAILED_MARKING=0;"), 1);

    RunSql("UPDATE trans SET onlineState = 0");
    MarkHistory();
    EXPECT_THAT(WaitingPaychecks(), IsEmpty());
    PretendSent();
    MarkHistory();
    EXPECT_EQ(WaitingPaychecks(), Newest(6, 11));
    EXPECT_EQ(Tracked("PAYCHECKS_BEGIN"), 1);
}

TEST_F(Batches, EndAtTheSendTillDateAndGoOnWhenItMovesBack) {
    SetRemoteValue({"HistoricalCloudUpload", "Threshold"}, "99999999999"); // does not fit, so 100
    SetRemoteValue({"HistoricalCloudUpload", "SendTillDate"}, "02/01/2025");
    MarkHistory();
    EXPECT_EQ(WaitingPaychecks(), Paychecks("date >= " + std::to_string(DateType32(2, 1, 2025).Raw())));
    PretendSent();
    MarkHistory();
    MarkHistory();
    EXPECT_EQ(Tracked("PAYCHECKS_END"), 1);
    SetRemoteValue({"HistoricalCloudUpload", "SendTillDate"}, "");
    MarkHistory();
    EXPECT_THAT(Paychecks("onlineState = 0"), IsEmpty());
}

TEST_F(Batches, EndBeforeALockedPaycheckAndPassADamagedOne) {
    RefuseLock(LockKind::Transaction, Newest(0));
    MarkHistory();
    EXPECT_EQ(CompanyPreference(lastPaycheck) + CompanyPreference("CLOUDDATA_MARKEDANDSENT"), "");
    ClearRefusals();
    RefuseLock(LockKind::Transaction, Newest(2));
    MarkHistory();
    EXPECT_EQ(WaitingPaychecks(), Newest(0, 2));
    ClearRefusals();

    PretendSent();
    Refuse(StoreOperation::Write, {.table = "trans", .record = static_cast<std::uint32_t>(Newest(2))}, -1);
    MarkHistory();
    EXPECT_EQ(WaitingPaychecks(), Newest(3, 8));
    EXPECT_EQ(Tracked("FAILED_MARKING=1"), 1);
}

TEST_F(Batches, PaychecksThatHaveBecomeTooOldForASendDoNotFillABatch) {
    const std::uint32_t lastDay = DateType32(12, 31, 2023).Raw();
    for (const std::int64_t one : Newest(5, 10))
        RunSql("UPDATE trans SET onlineState = 1, payrollServiceID = rec, payrollDate = ? WHERE rec = ?", lastDay, one);
    MarkHistory();
    EXPECT_EQ(WaitingPaychecks(), Newest(0, 10));
}

TEST_F(Batches, APaycheckWithoutAnIdIsTriedAgain) {
    ASSERT_TRUE(GetPPayrollDynPrefs()->SetLocalNextPayCheckID(UINT32_MAX));
    MarkHistory();
    EXPECT_THAT(WaitingPaychecks(), IsEmpty());
    EXPECT_EQ(CompanyPreference(lastPaycheck), "");
}

TEST_F(Batches, MarksAndProgressAreStoredTogetherOrNotAtAll) {
    const std::function<void()> faults[] = {
        [] { Refuse(StoreOperation::Begin); },
        [] { Refuse(StoreOperation::End, {}, -1); },
        [] { Refuse(StoreOperation::Write, {.table = "preference"}, 1, lockHeldElsewhere, 1); },
        [] { Refuse(StoreOperation::Read, {.table = "preference"}); },
        [] { FailQuery(QueryFailure::Fails, 1); },
    };
    Store("NON_DD_ELIGIBLE", "0");
    for (const auto& fault : faults) {
        SCOPED_TRACE(&fault - faults);
        fault();
        EXPECT_FALSE(MarkHistory().Succeeded());
        ClearRefusals();
        EXPECT_THAT(WaitingPaychecks(), IsEmpty());
        EXPECT_EQ(CompanyPreference(lastPaycheck), "");
    }
}

TEST_F(Batches, NoneIsMarkedWithoutAStartWithTheTaxServiceOrWithAnUnreadableProgress) {
    const std::pair<std::function<void()>, std::function<void()>> cases[] = {
        {[] { SetFeatureStatus(FeatureSRK2, ESG_FS_INACTIVE); }, [] { SetFeatureStatus(FeatureSRK2); }},
        {[] { Store(lastPaycheck, "x"); }, [] { Store(lastPaycheck, "0"); }},
        {[] {
             SetRemoteValue({"HistoricalCloudUpload", "SendTillDate"}, "03/04/2025");
         },
         [] {
             SetRemoteValue({"HistoricalCloudUpload", "SendTillDate"}, "");
         }},
        {[] { SetServiceKey("4LAMP-5264-13", 3), SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR); },
         [] { SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE); }},
    };
    for (const auto& [violate, restore] : cases) {
        violate();
        EXPECT_TRUE(MarkHistory().Succeeded());
        EXPECT_THAT(WaitingPaychecks(), IsEmpty());
        restore();
    }
    MarkHistory();
    EXPECT_EQ(WaitingPaychecks(), Newest(0, 5));
}

TEST_F(BirthDates, ActiveEmployeesComeFirstAndEachChunkWaitsForItsSend) {
    RunSql("UPDATE employee SET birthDate = NULL WHERE rec = ?", people[1]);
    const Numbers chunks[] = {{people[0], people[2]}, {people[4], people[5]}, {}, {people[3]}, {}};
    for (const Numbers& chunk : chunks) {
        PretendSent();
        EXPECT_TRUE(MarkBirthDates().Succeeded());
        if (!chunk.empty()) MarkBirthDates();
        EXPECT_EQ(Marked(), chunk);
    }
    EXPECT_EQ(Tracked("EMPLOYEETYPE=Inactive; EMPLOYEECOUNT=1;"), 1);
}

TEST_F(BirthDates, AFailureNeverClosesAKind) {
    PretendSent();
    for (const QueryFailure failure : {QueryFailure::Fails, QueryFailure::Throws}) {
        FailQuery(failure);
        EXPECT_FALSE(MarkBirthDates().Succeeded());
    }
    RefuseLock(LockKind::ListElement, people[0]);
    MarkBirthDates();
    EXPECT_EQ(CompanyPreference(lastActive), "");
    ClearRefusals();
    RefuseLock(LockKind::ListElement, people[1]);
    MarkBirthDates();
    EXPECT_EQ(Marked(), Numbers{people[0]});
    EXPECT_EQ(CompanyPreference(lastActive), std::to_string(people[0]));
}

TEST_F(BirthDates, EachSendTakesOneBatchOfBothUntilAllHasArrived) {
    desk.AllowBoxes();
    desk.OnDialog("pin", [](Values& values) { return values["pin"] = "4711", true; });
    for (std::size_t sent = 0; sent < all.size();) {
        ASSERT_TRUE(host::SendPayroll().sent);
        sent = std::min(sent + 5, all.size());
        ASSERT_EQ(service.Holdings(userId).paychecks.size(), sent);
    }
    EXPECT_EQ(CompanyPreference("INACTIVEEMPLOYEEPREF"), allRecordsMarked);
    EXPECT_EQ(Tracked("EMPLOYEECOUNT=2;"), 2);
    EXPECT_EQ(Tracked("EMPLOYEECOUNT=1;"), 2);
    host::MarkNextBatches();
    EXPECT_FALSE(host::PayrollWaits());
}

TEST_F(BookshopTest, TheUnmarkerActsOnlyWhileTheHistoryIsStillToBeMarked) {
    Make();
    const Numbers all = Paychecks();
    RunSql("UPDATE trans SET onlineState = 1, payrollServiceID = rec WHERE view = 20");
    RunSql("UPDATE trans SET payrollEverSent = 2 WHERE rec = ?", all[1]);
    PayByDeposit({all[2]});
    NonDDProxyEntitiesProcessor().MarkPayrollEntities();
    SetRemoteValue({"NonDD", "PaycheckUnmarkingEnabled"}, "1");
    Store(nonDDStarted, "1");
    NonDDProxyEntitiesProcessor().MarkPayrollEntities();
    EXPECT_EQ(WaitingPaychecks(), all);

    Store(nonDDStarted, "");
    RefuseLock(LockKind::Transaction, all[0]);
    NonDDProxyEntitiesProcessor().MarkPayrollEntities();
    // The service may have the second one, and has still to pay the third.
    EXPECT_EQ(WaitingPaychecks(), (Numbers{all[0], all[1], all[2]}));
    EXPECT_EQ(Tracked("FAILED_UNMARKING=2"), 1);
}
