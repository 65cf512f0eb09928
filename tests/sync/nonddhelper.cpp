// Companies without direct deposit: eligibility, the progress of the marking, and tracking events.
#include "sync/nonddhelper.h"

#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/switches.h"
#include "host/recordstore/lists.h"
#include "host/small/cloudgate.h"
#include "host/small/eventbeacon.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/filemgr.h"
#include "host/wagecalc/employee.h"
#include "host/windows/clock.h"
#include "sync/nonddemployeesmarker.h"
#include "sync/nonddstatehelper.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

std::string Preference(const char* name) {
    std::string value = "(never written)";
    DBPreferences::GetCompanyDBPreference(name, value);
    return value;
}

void Set(const char* key, const std::string& value = "1") { FileSystem::SetRemoteValue({"NonDD", key}, value); }

// The garage company, set up to meet every eligibility condition.
class NonDD : public GarageTest {
public:
    NonDD() {
        for (const char* key : {"Enabled", "EnabledV2", "TVQDisabled"}) Set(key);
        SetServiceKey("4LANE-1190-08", 2); // has usage reporting and paycheck viewing
        SetFeatureStatus(FeatureUSAGERPT);
        NonDDStateHelper::GetInstance().SetAccessPoint("");
        TrackingLines::Clear();
    }

    bool Decide() {
        helper.SetNonDDEligibilityStatus();
        return helper.GetNonDDEligibilityStatus();
    }

    NonDDHelper& helper = NonDDHelper::GetInstance();
    NonDDStateHelper& state = NonDDStateHelper::GetInstance();
};

} // namespace

TEST_F(NonDD, AnEnrolmentEndsTheEligibilityWhateverIsStored) {
    ASSERT_TRUE(Decide());
    SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR);
    EXPECT_FALSE(helper.GetNonDDEligibilityStatus());
    EXPECT_EQ(Preference("NON_DD_ELIGIBLE"), "1");
}

TEST_F(NonDD, EachConditionIsRequiredForEligibility) {
    EXPECT_TRUE(helper.GetNonDDEligibilityStatus()); // computed on first use
    EXPECT_EQ(Preference("NON_DD_ELIGIBLE"), "1");
    const struct {
        const char* what;
        std::function<void()> violate, restore;
    } cases[] = {
        {"direct deposit applied for", [] { SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR); },
         [] { SetFeatureStatus(FeatureDD, ESG_FS_TERMINATED); }},
        {"paycheck viewing", [] { SetFeatureStatus(FeatureSRK2); },
         [] { SetFeatureStatus(FeatureSRK2, ESG_FS_INACTIVE); }},
        {"more employees than the limit", [] { Set("EmployeeThresholdEnabled"), Set("EmployeeThreshold", "4"); },
         [] { DBPreferences::SetCompanyDBPreference("NON_DD_STARTED", "1"); }},
        {"not in the experiment", [] { Set("TVQDisabled", "0"); },
         [] { TVQExperimentHelper::getInstance().Set("122805", 0); }},
        {"no usage reporting", [] { SetFeatureStatus(FeatureUSAGERPT, ESG_FS_INACTIVE); },
         [] { Set("LegacyEnabled"); }},
        {"incomplete address", [] { PrefGetPrefHandle()->SetLegalZip(""); },
         [] { PrefGetPrefHandle()->SetLegalZip("01960"); }},
    };
    for (const auto& one : cases) {
        one.violate();
        EXPECT_FALSE(Decide()) << one.what;
        one.restore();
        EXPECT_TRUE(Decide()) << one.what;
    }
    Set("EnabledV2", "0");
    SetFeatureStatus(FeatureDD);
    EXPECT_FALSE(Decide());
    EXPECT_EQ(Preference("NON_DD_ELIGIBLE"), "1"); // unchanged
}

TEST_F(NonDD, TheMarkingStateIsStoredAndReset) {
    EXPECT_EQ(state.GetNonDDState(), NOT_STARTED);
    state.SetNonDDState(ALL_EMPLOYEES_MARKED);
    EXPECT_EQ(state.GetNonDDState(), ALL_EMPLOYEES_MARKED);
    DBPreferences::SetCompanyDBPreference("NON_DD_PAYCHECK_START_TIMESTAMP", std::string(GetVXSystemTimeString()));
    state.Reset(true);
    EXPECT_EQ(state.GetNonDDState(), ALL_EMPLOYEES_MARKED);
    EXPECT_EQ(Preference("NON_DD_INACTIVE_EMPLOYEES_RECNUM"), "4294967295");
    EXPECT_EQ(Preference("NON_DD_PAYCHECK_START_TIMESTAMP"), "");
    state.Reset(false);
    EXPECT_EQ(Preference("NON_DD_STATE"), "NOT_STARTED");
    EXPECT_EQ(Preference("NON_DD_ACTIVE_EMPLOYEES_RECNUM"), "");
    EXPECT_THAT(TrackingLines::All().back().text, HasSubstr("MESSAGE=NonDDState=NOT_STARTED"));
    state.SetNonDDState(NonDDState(9));
    EXPECT_EQ(Preference("NON_DD_STATE"), "NOT_STARTED");
    DBPreferences::SetCompanyDBPreference("NON_DD_STATE", "all_employees_marked");
    EXPECT_EQ(state.GetNonDDState(), NOT_STARTED);
}

// A start ahead of the clock would bar all paychecks.
TEST_F(NonDD, AfterARestartTheFormerPaycheckStartIsTakenAgainUnlessItIsAheadOfTheClock) {
    const std::string now(GetVXSystemTimeString());
    Clock::Stop(Clock::Seconds() - 60);
    const std::string earlier(GetVXSystemTimeString());
    Clock::Stop(Clock::Seconds() + 120);
    const std::string later(GetVXSystemTimeString());
    Clock::Stop(Clock::Seconds() - 60);
    for (const auto& [former, taken] : {std::pair{earlier, earlier}, {later, now}, {"17", now}}) {
        DBPreferences::SetCompanyDBPreference("NON_DD_PAYCHECK_START_TIMESTAMP", former);
        state.Reset(false); // each run of this stage resets the start again
        state.Reset(true);
        state.SetNonDDState(PAYROLL_ITEMS_MARKED);
        NonDDEmployeesMarker().UpdateState();
        EXPECT_EQ(state.GetNonDDState(), ALL_EMPLOYEES_MARKED);
        EXPECT_EQ(Preference("NON_DD_PAYCHECK_START_TIMESTAMP"), taken) << former;
    }
}

TEST_F(NonDD, BatchSizesFollowTheRemoteSettingIfItIsANumber) {
    const struct {
        const char* value;
        std::int32_t batch;
    } cases[] = {{"", 50}, {"25", 25}, {"0", 0}, {"2 5", 50}, {"-5", 50}, {"5x", 50}, {"4294967296", 50}};
    for (const auto& one : cases) {
        Set("PaycheckMarkingThreshold", one.value);
        Set("EmployeeMarkingThreshold", one.value);
        EXPECT_EQ(state.GetPaycheckMarkingThreshold(), one.batch) << one.value;
        EXPECT_EQ(state.GetEmployeeMarkingThreshold(), static_cast<std::uint32_t>(one.batch)) << one.value;
    }
    state.SetAccessPoint("POST_PAYCHECK_CREATION");
    EXPECT_EQ(state.GetPaycheckMarkingThreshold(), 10);
}

TEST_F(NonDD, TheHeaderIsThatOfTheSignedInUser) {
    EXPECT_EQ(helper.OAuth2HeaderForUser(), "");
    CloudGate::Register();
    CloudGate::User().header = "Authorization: Bearer t\r\n";
    EXPECT_EQ(helper.OAuth2HeaderForUser(), "");
    CloudGate::User().userId = "rosa";
    EXPECT_EQ(helper.OAuth2HeaderForUser(), "Authorization: Bearer t");
}

TEST_F(NonDD, TheCompanyProfileIsTrackedOnce) {
    std::vector<CPayrollEmployee> people;
    EdListViewIter all(GetNameListPtr(), EmployeeView, ShowInactive);
    CPayrollEmployee employee;
    for (all.First(employee); employee.IsValid(); all.Next(employee)) people.push_back(employee);
    ASSERT_EQ(people.size(), 5u);
    const char* numbers[] = {"123-45-6789", "123456789", "222-22-2222", "---", ""}; // the last two have no digit
    for (std::size_t i = 0; i < people.size(); ++i) {
        people[i].SetTaxID(numbers[i]);
        ASSERT_TRUE(people[i].WriteToDisk(WriteChanged));
    }
    Set("EnabledOnce");
    helper.TrackForTargetBaseIdentification();
    ASSERT_EQ(TrackingLines::All().size(), 1u);
    EXPECT_THAT(TrackingLines::All()[0].text, HasSubstr("Event=NonDDTargetBase"));
    EXPECT_THAT(TrackingLines::All()[0].text, HasSubstr("TOTAL_EMPLOYEES=5;"));
    EXPECT_THAT(TrackingLines::All()[0].text, HasSubstr("; EMPLOYEES_WITH_SSN=4; EMPLOYEES_WITH_UNIQUE_SSN=1;"));
    EXPECT_THAT(TrackingLines::All()[0].text, HasSubstr("ORVANTA=Yes; LEGAL_ADDRESS_PRESENT=Yes; USER_LOGGED_IN=No"));
    EXPECT_THAT(TrackingLines::All()[0].text, testing::Not(HasSubstr("6789")));
    helper.TrackForTargetBaseIdentification();
    EXPECT_EQ(TrackingLines::All().size(), 1u);
}

TEST_F(NonDD, OnlyTheRoleInTheCompanysRealmIsTracked) {
    FileSystem::SetRemoteValue({"Tracking", "RoleTracking"}, "1");
    CloudGate::Register();
    const auto trackedLine = [&] {
        TrackingLines::Clear();
        helper.UserRoleBasedTracking();
        return TrackingLines::All().empty() ? "" : TrackingLines::All()[0].text;
    };
    EXPECT_THAT(trackedLine(), HasSubstr("DirectDeposit=No;ORVANTA=Yes;HYDRATED=False;; "));
    CloudGate::User().userId = "rosa";
    CloudGate::User().roles = {{"9130", RealmEmployee | RealmCompanyAdmin}};
    EXPECT_THAT(trackedLine(), HasSubstr("HYDRATED=True;ROLE=; "));
    DBMgr::SetRealmId("9130");
    EXPECT_THAT(trackedLine(), HasSubstr("HYDRATED=True;ROLE=CompanyAdminOfRealm; "));
}
