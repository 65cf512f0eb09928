/*
 * Exercises the payroll status functions against companies and configurations staged in code. A
 * test sets up an ini file, a remote value, a feature status or employee records, calls the
 * function and then compares its result, the log or the tracking lines. The fixtures supply the
 * starting points: a scripted sign-in, the garage company, or a new company held in memory. State
 * builds up within a test, so the order of its statements is part of what is checked.
 */
#include "service/companystate.h"

#include "app/host/host.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostbase/query.h"
#include "host/recordstore/lists.h"
#include "host/small/cloudgate.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/filemgr.h"
#include "host/wagecalc/employee.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

namespace {

using Links = PayrollTest;

TEST_F(Links, CarryAnEncodedCodeAndTheVersion) {
    const std::string link = BuildTrackedHelpUrl("ABC");
    EXPECT_EQ(link.find("?track=ABC_KORVA&version=Vexley 2024 34.00.R."), 0u) << link;
    // A raw ampersand in the code would begin another query parameter, so it has to be encoded
    // before it goes into the link.
    EXPECT_EQ(BuildTrackedHelpUrl("A&b=1").str().find("&b"), std::string::npos);
    // The two flags differ, so a mix-up between them would show in the text.
    EXPECT_EQ(TrackAdminRealmEvent("E", "A", true, false), "Event=E,ACTION=A,PARAMS=SYBASE_ADMIN=NO;REALM_EXISTS=YES;");
}

// Scripts the bridge's sign-in screen.
class SignIn : public PayrollTest {
public:
    // The handler stands in for the user. It notes what the sign-in screen was asked to show and,
    // if the sign-in is to succeed, leaves a header behind, by which the caller can tell that
    // somebody is signed in.
    SignIn() {
        CloudGate::Register();
        CloudGate::OnSignIn([this](const std::string& source, const std::string& url) {
            shown += source + " " + url + "\n";
            if (succeeds) CloudGate::User().header = "Bearer x";
        });
    }
    std::string shown;
    bool succeeds = true;
};

TEST_F(SignIn, ShowsTheConfiguredPage) {
    EXPECT_FALSE(PayrollStatus::HCMLaunchKYB("", "")); // no host is set
    WriteFile("VXData.ini", "[Addresses]\nKYBHost=download.example");
    succeeds = false;
    EXPECT_FALSE(PayrollStatus::HCMLaunchKYB("", ""));
    FileSystem::SetRemoteValue({"PayrollHcmKybLoginPlugin", "PreROAURL"}, "https://other.example/page");
    succeeds = true;
    EXPECT_TRUE(PayrollStatus::HCMLaunchKYB("Menu", ""));
    // Exactly two lines show that the call without a host never reached the sign-in screen. An
    // empty source became Hcm401kSync, and the host from the ini file was put before a fixed path.
    // The remote value then replaced the whole address, not just the host.
    EXPECT_EQ(shown, "Hcm401kSync https://download.example/http.halvern/KYBRealm/PreROAV2.html\n"
                     "Menu https://other.example/page\n");
    EXPECT_TRUE(PayrollStatus::HCMLaunchKYB("", "http://plain.example")); // signed in already
}

TEST_F(SignIn, RefusesAnythingButHttps) {
    // The last address has the right scheme but no host, so checking the prefix alone would let it
    // through.
    for (const char* url : {"http://plain.example", "file:///etc/passwd", "https://"})
        EXPECT_FALSE(PayrollStatus::HCMLaunchKYB("", url)) << url;
    // Nothing was shown, so the address is checked before the sign-in screen opens.
    EXPECT_TRUE(shown.empty());
    // Now the library cannot be loaded, and even an acceptable address ends in false and a log
    // entry.
    CloudGate::Register(false);
    EXPECT_FALSE(PayrollStatus::HCMLaunchKYB("", "https://a.example"));
    EXPECT_TRUE(log.Has("HCM::Duduruzur::Failed in loading cloudgate.dll"));
}

class CompanyState : public GarageTest {
public:
    // Applies a change to each employee, inactive ones included, and stores it under a write lock.
    // The assertions leave only this helper, so a test goes on after a failed lock or write.
    template <class Change>
    void ChangeEmployees(Change change) {
        EdListViewIter employees(EdListTypeToList(nameList), EmployeeView, ShowInactive);
        CPayrollEmployee employee;
        for (employees.First(employee); employee.IsValid(); employees.Next(employee)) {
            ASSERT_TRUE(employee.AcquireWriteLock());
            change(employee);
            ASSERT_TRUE(employee.WriteToDisk(WriteChanged));
            employee.ReleaseWriteLock();
        }
    }
};

TEST_F(CompanyState, CountsWhatIsMarked) {
    // Clears whatever marks the example data brings, so that the counts below depend on this test
    // alone.
    ChangeEmployees([](CPayrollEmployee& employee) { employee.SetToSend(0); });
    EXPECT_EQ(PayrollStatus::GetEmployeesMarkedToSend(), 0);
    std::int32_t every = 0;
    // Marks the first, third, fifth and so on. Five employees give three marks, (5 + 1) / 2, and
    // four give two, as the division drops the half.
    ChangeEmployees([&](CPayrollEmployee& employee) { employee.SetToSend(++every % 2); });
    EXPECT_EQ(PayrollStatus::GetEmployeesMarkedToSend(), (every + 1) / 2);
    // A failing query must count as nothing to send and be logged, and the exception must not
    // reach the caller.
    FailQuery(QueryFailure::Throws);
    EXPECT_EQ(PayrollStatus::GetPaychecksMarkedToSend(), 0);
    EXPECT_TRUE(log.Has("PayrollStatus::GetPaychecksMarkedToSend encountered exception: "));
}

TEST_F(CompanyState, TheEmployeeListCountsAsEmptyOnceAllAreReleased) {
    EXPECT_FALSE(PayrollStatus::IsEmployeeListEmpty());
    // The records stay in the list. Only their release dates make it count as empty.
    ChangeEmployees([](CPayrollEmployee& employee) { employee.SetReleaseDate({1, 2, 2020}); });
    EXPECT_TRUE(PayrollStatus::IsEmployeeListEmpty());
}

class NewCompany : public PayrollTest {
public:
    NewCompany() {
        CompanyFile::Create(":memory:");
        host::CompanyIsOpen();
    }
};

TEST_F(NewCompany, QuickLogIdentifiesTheCompany) {
    PayrollStatus::PayrollQuickLogToSplunkAndDataLake("E", "", "", "");
    DBMgr::SetRealmId("R1");
    PayrollStatus::PayrollQuickLogToSplunkAndDataLake("E", "", "", "M");
    ASSERT_EQ(TrackingLines::All().size(), 2u);
    // Without a realm ID the text says NoRealm, and an empty message leaves out its field
    // altogether.
    EXPECT_NE(TrackingLines::All()[0].text.find("PARAMS=REALMID=NoRealm; PSID=; ,"), std::string::npos);
    EXPECT_NE(TrackingLines::All()[1].text.find("PARAMS=REALMID=R1; PSID=; MESSAGE=M; ,"), std::string::npos);
}

TEST_F(NewCompany, FullServiceNeedsPayrollAndAKey) {
    GetPreferences()->SetPayrollSetting(PayrollOn);
    EXPECT_FALSE(PayrollStatus::IsFullPayrollServiceEnabled()); // creates a blank service record
    SetServiceKey("4MILL-0001-01");
    EXPECT_TRUE(PayrollStatus::IsFullPayrollServiceEnabled());
    // The key is still stored here, so this shows that a key without payroll is not enough either.
    GetPreferences()->SetPayrollSetting(PayrollOff);
    EXPECT_FALSE(PayrollStatus::IsFullPayrollServiceEnabled());
}

TEST_F(NewCompany, NewSetupNeedsTheOldOneOff) {
    EXPECT_FALSE(PayrollStatus::IsNewPayrollSetupActive());
    FileSystem::SetRemoteValue({"OldPayrollSetupActive"}, "0");
    EXPECT_TRUE(PayrollStatus::IsNewPayrollSetupActive());
    // An application for the tax service does not yet end the new setup; only the active service
    // does, two lines below.
    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    EXPECT_TRUE(PayrollStatus::IsNewPayrollSetupActive());
    SetFeatureStatus(FeatureTFP);
    EXPECT_FALSE(PayrollStatus::IsNewPayrollSetupActive());
}

} // namespace
