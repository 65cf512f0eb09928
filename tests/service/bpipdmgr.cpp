// The pages of the offers beyond payroll.
#include "service/bpipdmgr.h"

#include "host/webpane/browser.h"
#include "host/windows/messagequeue.h"
#include "tests/service/servicepages.h"

namespace {

using OfferPages = ServicePagesTest;

TEST_F(OfferPages, AllParametersGoIntoOneText) {
    const EmployeeManagement::ServiceLevel level(CWendraAppNum::SERVICE_4, 1);
    SetCatalogue("HalvernHealthBenefit", "Param", "CoLName,DesAct:OFFER,EmpCount");
    SetCatalogue("LaborLawCompliance", "Param", "");
    std::string parameters;
    EXPECT_FALSE(BPIPDMgr().GetBeyondPayrollParam(level, LaborLawCompliance, parameters));
    EXPECT_TRUE(BPIPDMgr().GetBeyondPayrollParam(level, HealthBenefit, parameters));
    EXPECT_EQ(parameters, "CoLegalName=Corner+Garage+LLC&DesiredAction=OFFER&EmpCount=5");
}

TEST_F(OfferPages, AnOwnWindowPostsToHttpsOnly) {
    EXPECT_EQ(BPIPDMgr().LaunchBrowser("http://offer.example/", "", "a=1", true), E_FAIL);
    EXPECT_EQ(BPIPDMgr().LaunchBrowser("https://offer.example/", "", "a=1", true), S_OK);
    VXWebBrowser::SetFault(VXWebBrowser::Fault::NotCreated);
    EXPECT_EQ(BPIPDMgr().LaunchBrowser("https://offer.example/", "", "a=2", true), E_FAIL);
    MessageQueue::RunWaiting();
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_EQ(shown[0].body, "a=1");
}

} // namespace
