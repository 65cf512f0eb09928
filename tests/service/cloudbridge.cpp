#include "service/cloudbridge.h"

#include "host/small/cloudgate.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/filemgr.h"
#include "host/windows/machine.h"
#include "service/payrollstatus.h"
#include "tests/fixture/fixture.h"

#include <stdexcept>

namespace {

class Bridge : public PayrollTest {
public:
    ~Bridge() override {
        EXPECT_EQ(LibraryTable::Loads(), LibraryTable::Releases());
        EXPECT_EQ(OpenStrings(), 0);
    }
};

Util::TString realm = "R1";

TEST_F(Bridge, AMissingBridgeGivesEmptyResults) {
    EXPECT_TRUE(PayrollStatus::GetCompanyPSID().IsEmpty());
    EXPECT_TRUE(PayrollStatus::GetOAuth2HeaderString().IsEmpty());
    EXPECT_FALSE(PayrollStatus::RefreshOAuth2Header());
    EXPECT_FALSE(PayrollStatus::IsUserMmaOrCAOfRealm(realm));
    EXPECT_FALSE(PayrollStatus::CheckIfPayrollKYBMFAIsEnabled());
    LibraryTable::Add(cloudBridge);
    EXPECT_TRUE(PayrollStatus::GetCompanyPSID().IsEmpty());
    EXPECT_FALSE(PayrollStatus::IsUserMmaOrCAOfRealm(realm));
    EXPECT_TRUE(log.lines.empty());
}

TEST_F(Bridge, ReturnsTheDataOfTheSignedInUser) {
    CloudGate::Register();
    CloudGate::User() = {"u1", "Bearer abc", "4711", {{"R1", RealmCompanyAdmin}, {"R2", RealmEmployee}}, true};
    EXPECT_EQ(PayrollStatus::GetCompanyPSID(), "4711");
    EXPECT_TRUE(PayrollStatus::IsUserMmaOrCAOfRealm(realm));
    Util::TString other = "R2", none;
    EXPECT_FALSE(PayrollStatus::IsUserMmaOrCAOfRealm(other));
    EXPECT_FALSE(PayrollStatus::IsUserMmaOrCAOfRealm(none));
    EXPECT_TRUE(PayrollStatus::CheckIfPayrollKYBMFAIsEnabled());
    const std::int32_t loads = LibraryTable::Loads();
    SetConnected(false);
    EXPECT_FALSE(PayrollStatus::CheckIfPayrollKYBMFAIsEnabled());
    EXPECT_EQ(LibraryTable::Loads(), loads);
}

TEST_F(Bridge, HeaderComesWithoutItsLineEnd) {
    for (const auto& [given, wanted] : {std::pair("Bearer a\r\n", "Bearer a"), {"\r\n\n", ""}, {"a\nb", "a\nb"}}) {
        LibraryTable::Set<std::string(const char*, bool)>(
            cloudBridge, "GetOAuth2Header", [given](const char*, bool) { return given; });
        EXPECT_EQ(PayrollStatus::GetOAuth2HeaderString(), wanted);
    }
}

TEST_F(Bridge, ExceptionsAreLoggedAndGiveEmptyResults) {
    const auto fail = [](auto...) -> bool { throw std::runtime_error("broken"); };
    LibraryTable::Set<const char*()>(cloudBridge, "GetPSID", [&]() -> const char* { return fail(), ""; });
    LibraryTable::Set<std::string(const char*, bool)>(
        cloudBridge, "GetOAuth2Header", [&](const char*, bool) { return fail(), ""; });
    LibraryTable::Set<bool()>(cloudBridge, "RefreshOAuth2Header", fail);
    LibraryTable::Set<std::uint8_t(BSTR*)>(cloudBridge, "IsUserAdminOfRealm", fail);
    LibraryTable::Set<bool()>(cloudBridge, "CheckIfPayrollKYBMFAIsEnabled", fail);
    EXPECT_TRUE(PayrollStatus::GetCompanyPSID().IsEmpty());
    EXPECT_TRUE(PayrollStatus::GetOAuth2HeaderString().IsEmpty());
    EXPECT_FALSE(PayrollStatus::RefreshOAuth2Header());
    EXPECT_FALSE(PayrollStatus::IsUserMmaOrCAOfRealm(realm));
    EXPECT_FALSE(PayrollStatus::CheckIfPayrollKYBMFAIsEnabled());
    EXPECT_EQ(log.Count(Util::LogError), 5);
    EXPECT_TRUE(log.Has("RefreshOAuth2Header: Error while refreshing OAuth2 token. Exception: broken"));
}

TEST_F(Bridge, RealmIsThatOfTheOpenFile) {
    EXPECT_TRUE(PayrollStatus::GetRealmID().IsEmpty());
    CompanyFile::Create(":memory:");
    EXPECT_TRUE(PayrollStatus::GetRealmID().IsEmpty());
    DBMgr::SetRealmId("R7");
    EXPECT_EQ(PayrollStatus::GetRealmID(), "R7");
}

} // namespace
