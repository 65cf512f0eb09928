// What the host layer reports of a submission.
#include "app/host/efiling.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostbase/clocktime.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "rules/employeemandatoryfieldhelper.h"
#include "service/psdates.h"
#include "tests/efile/localengine.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using testing::ContainsRegex;
using testing::IsEmpty;
using testing::ThrowsMessage;

using HostEFiling = PayrollTest;

// "Try again" alone would have the user pay the next liability, or pay this one in another way.
TEST_F(HostEFiling, AReadThatFailsAfterThePaymentDoesNotHideIt) {
    host::LocalService engine((Folder() / "service").string());
    MakeEFilingBookshop((Folder() / "shop.pay").string(), engine);
    desk.OnDialog("agency_sign_in", [](Values& values) {
        Refuse(StoreOperation::Read, {.table = "trans"}, /*times=*/-1);
        values = {{"user", "clerk"}, {"password", "heron"}};
        return true;
    });
    EXPECT_EQ(host::EFiling().Pay(nullptr).outcome, host::EFileResult::Outcome::Unknown);
    EXPECT_EQ(engine.EFileSubmissions(example::bookshopSubscription.userId).size(), 1u);
}

TEST_F(HostEFiling, MissingJobTitlesStopAStateFormUnlessTheyAreLeftForLater) {
    host::LocalService engine((Folder() / "service").string());
    MakeEFilingBookshop((Folder() / "shop.pay").string(), engine);
    const std::string section = "JobTitleMandateInitiative";
    FileSystem::SetRemoteValue({section, "IsMandateEnabledForAnyState"}, "1");
    FileSystem::SetRemoteValue({section, "MandatedStates"}, "NY");
    FileSystem::SetRemoteValue({section, "NY", "FormIDs_EffectiveDate"}, "NY-1:01/01/2020");
    EmployeeMandatoryFieldHelper::GetInstance()->ResetEmployeeRequiredInfoFields();
    desk.OnDialog("agency_sign_in", [](Values& values) {
        values = {{"user", "clerk"}, {"password", "heron"}};
        return true;
    });
    static std::int32_t checks = 0;
    desk.AnswerText("on these forms: NY-1.", "Later"); // as whoever leaves the question does
    EXPECT_FALSE(host::EFiling([] { return ++checks == 2; }).File(*host::FindTaxFormKind("NY-1"), false));
    for (const bool later : {false, true}) {
        desk.AnswerText("on these forms: NY-1.", later ? "Later" : "Add Now");
        EXPECT_EQ(static_cast<bool>(host::EFiling().File(*host::FindTaxFormKind("NY-1"), false)), later);
        EXPECT_EQ(engine.EFileSubmissions(example::bookshopSubscription.userId).size(), later ? 1u : 0u);
    }
}

TEST_F(HostEFiling, TheRefusalOfAFormThatTheTaxServiceFilesNamesNoOtherForm) {
    host::LocalService engine((Folder() / "service").string());
    MakeEFilingBookshop((Folder() / "shop.pay").string(), engine);
    SetFeatureStatus(FeatureTFP);
    GetPPayrollDynPrefs()->SetWendraDtActive(DateToDateAndTime({1, 2, 2025}, 12, 0, 0));
    desk.AllowBoxes();
    EXPECT_FALSE(host::EFiling().File(*host::FindTaxFormKind("NY-1"), false));
    EXPECT_THAT(desk.Texts(), testing::ElementsAre(testing::HasSubstr("The tax service files this form")));
}

// The bookshop owes the taxes of February.
class HostEFilingAndServices : public PayrollTest {
public:
    HostEFilingAndServices() {
        MakeEFilingBookshop((Folder() / "shop.pay").string(), engine);
        desk.AllowBoxes();
        desk.OnDialog("agency_sign_in", [](Values& values) {
            values = {{"user", "clerk"}, {"password", "heron"}};
            return true;
        });
    }
    static void StartTaxService(DateType32 day) {
        SetFeatureStatus(FeatureTFP);
        GetPPayrollDynPrefs()->SetWendraDtActive(TimeOfServiceStart(day));
        GetPPayrollDynPrefs()->SetServerNextPayCheckID(100);
        GetPPayrollDynPrefs()->SetServerNextPayrollTxID(100);
    }

    host::LocalService engine{(Folder() / "service").string()};
};

TEST_F(HostEFilingAndServices, TheTaxesOfTheTaxServicesFirstQuarterAreDueUnlessItWillWithdrawThem) {
    StartTaxService({1, 2, 2025});
    const std::size_t due = host::DueLiabilities().size();
    EXPECT_GT(due, 0u);
    const auto setPaycheck = [](const std::string& values) {
        RunSql("UPDATE trans SET " + values + " WHERE rec = (SELECT max(rec) FROM trans WHERE view = 20 AND date < ?)",
               std::int64_t{DateType32(3, 1, 2025).Raw()});
    };
    // Such an ID is left by an update that failed before it could bring the withdrawal.
    for (const char* const unsettled : {"onlineState = 1", "payrollServiceID = 100"}) {
        setPaycheck(unsettled);
        EXPECT_THAT(host::DueLiabilities(), IsEmpty()) << unsettled;
        setPaycheck("onlineState = 2, payrollServiceID = 99");
        EXPECT_EQ(host::DueLiabilities().size(), due);
    }
    StartTaxService({9, 30, 2024});
    EXPECT_THAT(host::DueLiabilities(), IsEmpty());
}

// The user may not delete a payment that the tax service has.
TEST_F(HostEFilingAndServices, ACheckThatRepeatsAnIdIsReplacedEvenIfTheTaxServiceHasIt) {
    ASSERT_TRUE(host::EFiling().Pay(nullptr));
    StartTaxService({1, 2, 2025});
    RunSql("UPDATE trans SET ePayStatus = 'VXSent', ePayRules = ePayRules + 1, onlineState = 2, payrollEverSent = 1, "
           "payrollServiceID = 1 WHERE efpServerId");
    GetPPayrollDynPrefs()->SetFPLastToken(0);
    const host::EFileResult result = host::EFiling().Synchronise();
    EXPECT_TRUE(result) << result.reason;
}

TEST_F(HostEFilingAndServices, ACompanyThatHasLeftIsToldWhatToAskTheAgency) {
    ASSERT_TRUE(host::EFiling().Pay(host::FindTaxKind("federal")));
    SetFeatureStatus(FeatureFP, ESG_FS_INACTIVE);
    EXPECT_THAT([] { host::EFiling(); },
                ThrowsMessage<std::runtime_error>(ContainsRegex("Ask the agency.*Federal 941 taxes of 02/28/2025")));
}

} // namespace
