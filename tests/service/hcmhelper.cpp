#include "service/hcmhelper.h"

#include "host/commandhub/runner.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/recordstore/lists.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/refuse.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/testing.h"
#include "service/derozurirav.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

namespace {

class Provider : public GarageTest {
public:
    Provider() {
        for (const char* key : {"EnabledV2", "Ostrel", "Diy"}) FileSystem::SetRemoteValue({"Hcm", key}, "1");
        FileSystem::SetRemoteValue({"Duduruzur", "EnabledV2"}, "1");
        WageTests::SetPayrollMenuState(3);
    }

    static std::string Preference(const char* name) { return GetPreferences()->ReadDBPreferences(name); }
    static void SetPreference(const char* name, const char* value) {
        GetPreferences()->WriteDBPreferences(name, value);
    }
};

TEST_F(Provider, AvailabilityFollowsSwitchesAndService) {
    for (const auto& [state, available] : {std::pair(2, false), {3, true}, {6, true}, {7, false}}) {
        WageTests::SetPayrollMenuState(state);
        EXPECT_EQ(HcmHelper::IsHcmAvailable(), available) << state;
        EXPECT_EQ(HcmHelper::IsGuidelineEnabled(), available) << state;
        EXPECT_EQ(Preference("GUIDELINE401KENABLED"), available ? "T" : "F");
    }
    WageTests::SetPayrollMenuState(3);
    SetFeatureStatus(FeatureTFP);
    FileSystem::SetRemoteValue({"Hcm", "Diy"}, "0");
    EXPECT_TRUE(HcmHelper::IsHcmAvailable());
    FileSystem::SetRemoteValue({"Hcm", "Ostrel"}, "0");
    FileSystem::SetRemoteValue({"Hcm", "Diy"}, "1");
    EXPECT_FALSE(HcmHelper::IsHcmAvailable());
}

TEST_F(Provider, IsNeverAvailableInSampleFiles) {
    GetPreferences()->SetCurrentFileIsSample(1);
    EXPECT_FALSE(HcmHelper::IsHcmAvailable());
    EXPECT_TRUE(log.Has("HCM is not enabled for Sample Company file"));
}

TEST_F(Provider, StatusComesFromTheRecordBeforeThePreference) {
    constexpr char preference[] = "GUIDELINE401KSTATUS";
    SetPreference(preference, "1");
    Refuse(StoreOperation::Read, {.table = "preference"}); // an unreadable value is not overwritten
    EXPECT_EQ(HcmHelper::GetGuidelineStatus(), GUIDELINE_NONE);
    EXPECT_EQ(HcmHelper::GetGuidelineStatus(), GUIDELINE_STARTED);
    EXPECT_EQ(Preference(preference), "1");
    EXPECT_TRUE(HcmHelper::IsGuidelineIntegrationInProgress());
    SetPreference(preference, "7");
    EXPECT_EQ(HcmHelper::GetGuidelineStatus(), GUIDELINE_NONE);
    EXPECT_EQ(Preference(preference), "0");
    SetPreference("HCM_UNASSIGNED_ON_TERMINATION", "t");
    for (const auto& [stored, status] :
         {std::pair(ESG_FS_APPLIED_FOR, GUIDELINE_APPLIED),
          {ESG_FS_ACTIVE, GUIDELINE_INTEGRATED},
          {ESG_FS_TERMINATED, GUIDELINE_TERMINATED},
          {ESG_FS_VERIFIED, GUIDELINE_NONE}}) {
        EXPECT_TRUE(HcmHelper::SetGuidelineStatus(stored));
        EXPECT_EQ(HcmHelper::GetGuidelineStatus(), status);
        EXPECT_EQ(Preference(preference), std::to_string(status));
        EXPECT_EQ(HcmHelper::IsGuidelineIntegrated(), stored == ESG_FS_ACTIVE);
        EXPECT_EQ(HcmHelper::IsGuidelineIntegrationInProgress(), stored == ESG_FS_APPLIED_FOR);
        EXPECT_EQ(HcmHelper::IsGuidelineEnabledForDR(), stored == ESG_FS_APPLIED_FOR || stored == ESG_FS_ACTIVE);
    }
}

TEST_F(Provider, OnlyChangedAnswersAreWritten) {
    EXPECT_FALSE(HcmHelper::IsGuidelineIntegrated());
    Refuse(StoreOperation::Write, {.table = "preference"}, -1); // as while another user writes
    EXPECT_FALSE(HcmHelper::IsGuidelineIntegrated());
    EXPECT_FALSE(log.Has("Exe"));
    EXPECT_FALSE(log.Has("Exception"));
    WageTests::SetPayrollMenuState(2);
    EXPECT_FALSE(HcmHelper::IsGuidelineIntegrated());
    EXPECT_TRUE(log.Has("Unable to write GUIDELINE_401K_ENABLED pref."));
}

TEST_F(Provider, TerminationUnassignsOnceItIsStored) {
    ASSERT_TRUE(HcmHelper::SetGuidelineStatus(ESG_FS_ACTIVE));
    Refuse(StoreOperation::Write, {.table = "raw"});
    EXPECT_FALSE(HcmHelper::SetGuidelineStatus(ESG_FS_TERMINATED));
    Refuse(StoreOperation::Lock);
    EXPECT_FALSE(HcmHelper::SetGuidelineStatus(ESG_FS_TERMINATED));
    EXPECT_FALSE(HcmHelper::SetGuidelineStatus(9)); // no such status
    EXPECT_TRUE(WaitingCommands().empty());
    EXPECT_EQ(HcmHelper::GetGuidelineStatus(), GUIDELINE_INTEGRATED);
    EXPECT_TRUE(HcmHelper::SetGuidelineStatus(ESG_FS_TERMINATED));
    const auto waiting = WaitingCommands();
    ASSERT_EQ(waiting.size(), 1u);
    EXPECT_EQ(waiting[0].name, "vxw:HCM401KUnassignCommand");
    EXPECT_EQ(waiting[0].arguments.GetString("key"), "HCM_UNASSIGNED_ON_TERMINATION");
    ClearWaitingCommands();
}

TEST_F(Provider, AnyValueSwitchesDisasterRecoveryOff) {
    EXPECT_TRUE(HcmHelper::IsGuidelineDREnabledInIniOrDCE());
    for (const char* const any : {"0", "1"}) {
        FileSystem::SetRemoteValue({"Duduruzur", "DisasterRecovery"}, any);
        EXPECT_FALSE(HcmHelper::IsGuidelineDREnabledInIniOrDCE()) << any;
    }
    for (const auto& [value, kept] : {std::pair("", "T"), {"1", "F"}}) {
        FileSystem::SetRemoteValue({"Duduruzur", "ForcePayrollValidationDR"}, value);
        UpdateGuidelineStatus();
        EXPECT_EQ(Preference("CF_RESTORE_PAYROLL_VALIDATION_SUCCESSFULL"), kept);
    }
}

TEST_F(Provider, AValidationThatCannotBeStoredDoesNotThrow) {
    Refuse(StoreOperation::Write, {.table = "preference"});
    UpdateGuidelineStatus();
    EXPECT_TRUE(log.Has("validation was not stored"));
}

TEST_F(Provider, OwnPayrollItemsAreProtected) {
    EXPECT_FALSE(HcmHelper::IsGuidelinePItemOperationBlocked(""));
    EXPECT_FALSE(HcmHelper::IsGuidelinePItemOperationBlocked("401k Emp."));
    desk.AnswerText("401(k)");
    EXPECT_TRUE(HcmHelper::IsGuidelinePItemOperationBlocked("<b>duduruZUR"));
    EXPECT_EQ(desk.boxes.back().caption, "&lt;b&gt;duduruZUR");
}

TEST_F(Provider, OnlyActiveEmployeesMustBeComplete) {
    WageTests::SetMandatoryFields(true);
    EXPECT_FALSE(HcmHelper::IsEmployeeInfoMissing());
    WageTests::SetMandatoryFields(false);
    EXPECT_TRUE(HcmHelper::IsEmployeeInfoMissing());
    EdListViewIter employees(EdListTypeToList(nameList), EmployeeView, ShowInactive);
    CPayrollEmployee employee;
    for (employees.First(employee); employee.IsValid(); employees.Next(employee)) {
        employee.SetIsHidden(true);
        employee.WriteToDisk(WriteChanged);
    }
    EXPECT_FALSE(HcmHelper::IsEmployeeInfoMissing());
}

TEST_F(Provider, TrackingLinesIdentifyTheCompany) {
    DBMgr::SetRealmId("R1");
    CSubscriptionStatus::GetInstance()->Set("Plus", "");
    HcmHelper::InitializeTrackingParams();
    TrackingLines::Clear();
    HcmHelper::TrackingForGuideline("ACTION", "POINT", "X=1;");
    ASSERT_EQ(TrackingLines::All().size(), 1u);
    EXPECT_EQ(TrackingLines::All()[0].text.find("Event=Duduruzur,UserAction=ACTION,AccessPoint=POINT,"
                                                "PARAMS=X=1;REALM=R1;SUBSCRIPTION_TYPE=Plus;DDSTATUS=FALSE;,"),
              0u);
    CSubscriptionStatus::GetInstance()->Set("", "");
}

} // namespace
