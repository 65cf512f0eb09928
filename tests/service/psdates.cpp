#include "service/psdates.h"

#include "app/host/host.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/product.h"
#include "host/hostbase/query.h"
#include "host/hostbase/working.h"
#include "host/journalengine/store.h"
#include "host/journalengine/targtype.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/datetime.h"
#include "host/recordstore/lists.h"
#include "host/small/editioninfo.h"
#include "host/storehost/companyfile.h"
#include "host/wagecalc/taxtable.h"
#include "host/windows/clock.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

namespace {

using ServiceClock = PayrollTest;

TEST_F(ServiceClock, DayClosesAtFivePacific) {
    struct Case {
        SystemTime utc;
        DateType32 date;
        bool closed;
    };
    for (const Case& one :
         {Case{{2024, 1, 10, 0, 59, 0, 0}, {1, 9, 2024}, false}, // standard time
          {{2024, 1, 10, 1, 0, 0, 0}, {1, 9, 2024}, true},
          {{2024, 1, 10, 7, 59, 0, 0}, {1, 9, 2024}, true},
          {{2024, 1, 10, 8, 0, 0, 0}, {1, 10, 2024}, false},
          {{2024, 7, 10, 0, 0, 0, 0}, {7, 9, 2024}, true}, // daylight time
          {{2024, 7, 9, 23, 59, 0, 0}, {7, 9, 2024}, false},
          {{2024, 3, 11, 0, 30, 0, 0}, {3, 10, 2024}, true}, // the day of the change
          {{2024, 11, 4, 0, 30, 0, 0}, {11, 3, 2024}, false}}) {
        Clock::Stop(one.utc);
        EXPECT_EQ(GetSystemDateInPST(), one.date) << one.utc.month << " " << one.utc.hour;
        EXPECT_EQ(IsItBeyond5pmPST(), one.closed) << one.utc.month << " " << one.utc.hour;
    }
}

TEST_F(ServiceClock, CutoffCountsBusinessDays) {
    struct Case {
        SystemTime utc;
        std::int16_t days;
        DateType32 cutoff;
    };
    for (const Case& one :
         {Case{{2024, 6, 8, 18, 0, 0, 0}, 0, {6, 10, 2024}}, // Saturday morning
          {{2024, 6, 8, 0, 30, 0, 0}, 0, {6, 10, 2024}},     // Friday evening
          {{2024, 6, 7, 18, 0, 0, 0}, 0, {6, 7, 2024}},
          {{2024, 6, 7, 18, 0, 0, 0}, 2, {6, 11, 2024}},
          {{2024, 7, 3, 18, 0, 0, 0}, 1, {7, 5, 2024}}, // over a holiday
          {{2024, 6, 7, 18, 0, 0, 0}, -1, {6, 7, 2024}}}) {
        Clock::Stop(one.utc);
        EXPECT_EQ(GetCutoffDateForWarning(one.days), one.cutoff) << one.days;
        EXPECT_EQ(PSNextBusinessDay(one.days), one.cutoff);
    }
    EXPECT_EQ(log.checks, (std::vector<std::string>{"dayOffset >= 0", "dayOffset >= 0"}));
}

TEST_F(ServiceClock, TextsOfVersionAndQuarter) {
    SetCurrentSystemVersion({4, 24, 0, 7});
    TaxTableData table;
    table.version = 22401;
    CTaxTable::Fill(table);
    SetEdition({"Plus", 0, {}});
    Util::TString version = "before";
    EXPECT_TRUE(PSGetAppVerString(version, false));
    EXPECT_EQ(version, "24.00.R.7/22401");
    PSGetAppVerString(version, true);
    EXPECT_EQ(version, "24.00.R.7/22401#Plus");
    CTaxTable::Remove();
    SetEdition({});
    SetCurrentSystemVersion({2, 24, 1, 7});
    PSGetAppVerString(version, true);
    EXPECT_EQ(version, "24.01.A.7/0");
    SetCurrentSystemVersion({});

    char label[32];
    EXPECT_STREQ(PSGetQuarterLabel(label, DateToQuarter({8, 15, 2024})), "Q3, 2024");
    EXPECT_STREQ(PSGetQuarterLabel(label, DateToQuarter({12, 31, 2023})), "Q4, 2023");
    EXPECT_EQ(PSGetQuarterLabel(nullptr, 1), nullptr);
    Clock::Stop(1700000000);
    EXPECT_EQ(GetOfxCurrentDateTime().GetTimeT(), 1700000000);
}

TEST_F(ServiceClock, ThroughDateCountsForSomeViews) {
    const DateType32 date(1, 10, 2024), through(12, 31, 2023);
    for (const TViewType view :
         {TVIEW_LIABCHECK, TVIEW_BEGINBALCHECK, TVIEW_LIABADJUST, TVIEW_CARRYOVER, TVIEW_PRIORPMT, TVIEW_REFUNDCHECK}) {
        EXPECT_EQ(PSGetTargDate(view, date, through), through) << view;
        EXPECT_EQ(PSGetTargDate(view, date, NullDate), date) << view;
    }
    for (const TViewType view : {TVIEW_PAYCHECK, TVIEW_EFPLIABCHECK, TVIEW_NONE})
        EXPECT_EQ(PSGetTargDate(view, date, through), date) << view;
}

class TaxService : public GarageTest {
public:
    void ActiveSince(DateType32 date) {
        SetFeatureStatus(FeatureTFP);
        GetPPayrollDynPrefs()->SetWendraDtActive(DateToDateAndTime(date, 12, 0, 0));
    }
};

TEST_F(TaxService, StartsWithTheYearOfItsActivation) {
    StopClockAt({6, 5, 2024});
    EXPECT_TRUE(GetOnTaxServiceDate().IsZero());
    EXPECT_EQ(PSGetLastValidServiceDate(), DateType32(1, 1, 2023));
    EXPECT_FALSE(DateSubjectToTaxService({6, 5, 2024}));
    EXPECT_FALSE(PSIsInOnServiceQtr({6, 5, 2024}));
    for (const DateType32 start : {DateType32(5, 2, 2021), {1, 1, 2025}}) { // the second is ahead
        ActiveSince(start);
        EXPECT_EQ(PSGetLastValidServiceDate(), DateType32(1, 1, 2023));
    }
    for (const DateType32 start : {DateType32(7, 1, 2024), {5, 2, 2024}}) { // also when it has not come yet
        ActiveSince(start);
        EXPECT_EQ(PSGetLastValidServiceDate(), DateType32(1, 1, 2024));
    }
    EXPECT_EQ(GetOnTaxServiceDate(), DateType32(5, 2, 2024));
    EXPECT_TRUE(DateSubjectToTaxService({1, 1, 2024}));
    EXPECT_FALSE(DateSubjectToTaxService({12, 31, 2023}));
    EXPECT_TRUE(PSIsInOnServiceQtr({4, 1, 2024}));
    EXPECT_FALSE(PSIsInOnServiceQtr({3, 31, 2024}));
}

// A company whose only payroll is what a test stores.
class Quarters : public PayrollTest {
public:
    void Fresh() {
        host::CloseCompany();
        CompanyFile::Create(":memory:");
        host::CompanyIsOpen();
        GetPPayrollDynPrefs()->SetServerNextPayCheckID(10); // the service knows the IDs below 10
    }
    static std::uint32_t Store(DateType32 date, std::uint32_t id, std::uint8_t sent, TViewType view = TVIEW_PAYCHECK) {
        TransTag trans;
        TargType& line = trans.AddTarget();
        line.Head().view = view;
        line.SetDate(date);
        line.SetPayrollServiceID(id);
        line.SetPayrollEverSent(sent);
        line.SetOnlineState(sent ? ONLINE_SENT : ONLINE_TO_SEND);
        return StoreTrans(trans);
    }
};

TEST_F(Quarters, EditStatusDependsOnNearbyPaychecks) {
    struct Paycheck {
        DateType32 date;
        std::uint32_t id;
        std::uint8_t sent; // the ever-sent mark
    };
    struct Case {
        const char* name;
        std::vector<Paycheck> paychecks;
        std::int32_t status;
    };
    const DateType32 before(2, 5, 2024), in(5, 5, 2024), later(8, 5, 2024), latest(11, 5, 2024), longAgo(11, 5, 2023);
    for (const Case& one : std::vector<Case>{
             {"none", {}, NoDecidingPaycheck},
             {"later sent", {{later, 5, EverSent}, {latest, 0, NeverSent}}, LaterQuarterSent},
             {"later unsent", {{later, 0, NeverSent}}, LaterQuarterUnsent},
             {"later unsent wins over this one", {{later, 0, NeverSent}, {in, 5, EverSent}}, LaterQuarterUnsent},
             {"acknowledged", {{in, 0, NeverSent}, {in, 5, EverSent}}, QuarterAcknowledged},
             {"unacknowledged", {{in, 12, EverSent}, {before, 0, NeverSent}}, QuarterUnacknowledged},
             {"previous unacknowledged",
              {{before, 5, EverSent}, {before, 12, EverSent}},
              PreviousQuarterUnacknowledged},
             {"previous acknowledged", {{before, 5, EverSent}}, NoDecidingPaycheck},
             {"later unanswered", {{later, 5, SentUnanswered}}, LaterQuarterSent},
             {"unanswered", {{in, 5, SentUnanswered}}, QuarterUnacknowledged},
             {"previous unanswered", {{before, 5, SentUnanswered}}, PreviousQuarterUnacknowledged},
             {"long ago", {{longAgo, 0, NeverSent}}, NoDecidingPaycheck}}) {
        Fresh();
        for (const Paycheck& paycheck : one.paychecks) ASSERT_NE(Store(paycheck.date, paycheck.id, paycheck.sent), 0u);
        EXPECT_EQ(PSGetQuarterEditStatus({6, 1, 2024}), one.status) << one.name;
    }
    Store(in, 5, EverSent);
    FailQuery(QueryFailure::Fails);
    EXPECT_EQ(PSGetQuarterEditStatus({6, 1, 2024}), NoDecidingPaycheck);
}

TEST_F(TaxService, QuartersBeforeItsFirstYearAreUnrestricted) {
    ActiveSince({5, 2, 2024});
    EXPECT_EQ(PSGetQuarterEditStatus({12, 31, 2023}), BeforeService);
}

// Sets the on-service flag of all payroll items.
void PutItemsOnService(bool on) {
    EdListViewIter items(GetPayItemListPtr(), AllRecordsView, ShowInactive);
    CCPayItem item;
    for (items.First(item); item.IsValid(); items.Next(item)) {
        item.SetOnPayrollService(on);
        item.WriteToDisk(WriteChanged);
    }
}

TEST_F(TaxService, FindsServiceLiabilitiesAfterAQuarter) {
    const DateType32 today = GetSystemDate();
    std::vector<WorkingShown> shown;
    WatchWorkingDialogs(&shown);
    PutItemsOnService(false);
    EXPECT_FALSE(FuturePayrollTxExist(DateAdd(today, -200)));
    PutItemsOnService(true);
    EXPECT_TRUE(FuturePayrollTxExist(DateAdd(today, -200)));
    EXPECT_FALSE(FuturePayrollTxExist(DateAdd(today, 200)));
    WatchWorkingDialogs(nullptr);
    EXPECT_EQ(shown.size(), 3u);
    EXPECT_EQ(OpenWorkingDialogs(), 0);
}

} // namespace
