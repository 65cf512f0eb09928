// The services of the example companies, which most tests of sending build on.
#include "host/journalengine/views.h"
#include "tests/fixture/fixture.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "host/hostbase/query.h"
#include "host/recordstore/lists.h"
#include "host/wagecalc/employee.h"
#include "service/fsfeatures.h"
#include "service/psdates.h"
#include "service/psidqueries.h"
#include "service/psmark.h"
#include "service/waitingpaychecks.h"

#include <set>

namespace {

// The pay dates whose paychecks wait to be sent.
std::set<DateType32> Waiting() {
    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    // The date is the only column selected, which is why it is read as column 0 below.
    query.SetSelect(Col::Date);
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    EXPECT_TRUE(query.DoQuery().Succeeded());
    std::set<DateType32> dates;
    // The set keeps one entry for all paychecks of the same day.
    for (bool row = query.First(); row; row = query.Next()) dates.insert(query.GetDateType(0));
    return dates;
}

} // namespace

TEST_F(BakeryTest, SendsItsNewestPayrollFirst) {
    example::GiveServices();
    EXPECT_TRUE(PSTestServiceStatus(PSBothServices, PSServiceActive));
    EXPECT_TRUE(IsFeatureActivated(FeatureTFP));
    const std::vector<DateType32> dates = example::PayDates({});
    // The tax service begins on the day after the second newest pay date, so of all payrolls only
    // the newest falls under it. That is why a single date waits to be sent.
    EXPECT_EQ(GetOnTaxServiceDate(), IncDate(dates[dates.size() - 2]));
    EXPECT_EQ(Waiting(), std::set<DateType32>{dates.back()});
    EXPECT_TRUE(ExistPaychecksToSend());
    EdListViewIter people(GetNameListPtr(), EmployeeView, ShowInactive);
    CPayrollEmployee employee;
    // Nothing has been sent yet, so even inactive employees must count as new and be marked.
    for (people.First(employee); employee.IsValid(); people.Next(employee)) {
        EXPECT_TRUE(WendraEmployeeIsNew(employee) && employee.GetToSend()) << employee.GetRecNum();
    }
    // No internal check may have failed while the services were set up.
    EXPECT_TRUE(log.checks.empty());
}

TEST_F(GarageTest, UploadsToTheCloud) {
    example::GiveServices();
    EXPECT_TRUE(IsFeatureActivated(FeatureCLOUD2));
    // The garage has the upload alone, with neither the tax service nor direct deposit in any
    // state of use.
    EXPECT_FALSE(PSTestServiceStatus(PSEitherService, PSServiceInUse));
    EXPECT_TRUE(log.checks.empty());
}
