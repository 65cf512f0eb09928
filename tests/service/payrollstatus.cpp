#include "service/payrollstatus.h"

#include "host/corekit/remoteconfig.h"
#include "tests/fixture/fixture.h"

#include <stdexcept>

namespace {

class StatusFile : public PayrollTest {
public:
    void Has(const std::string& section, const std::string& keys) {
        WriteFile("Components/Payroll/PAYSTAT.DAT", "[" + section + "]\n" + keys + "\n");
    }
};

TEST_F(StatusFile, UsesDefaultsWithoutAFile) {
    std::filesystem::remove(Folder() / "Components/Payroll/PAYSTAT.DAT");
    EXPECT_FALSE(PayrollStatus::FileExists());
    EXPECT_EQ(PayrollStatus::GetDataXferTimeoutInSeconds(), 300);
    EXPECT_EQ(PayrollStatus::GetSignonTimeoutInSeconds(), 120);
    EXPECT_EQ(PayrollStatus::GetUsageDataSignonTimeoutInSeconds(), 10);
    EXPECT_EQ(PayrollStatus::GetUsageDataXferTimeoutInSeconds(), 20);
    EXPECT_EQ(PayrollStatus::GetPayrollTaxEngineLogVerbosity(), 2);
    EXPECT_TRUE(PayrollStatus::GetBrandedLogoGeneralAvailabilityFlag());
    EXPECT_TRUE(PayrollStatus::IsPayrollAuthEnabled());
    EXPECT_TRUE(PayrollStatus::IsForceFGDwnldEnabled());
    EXPECT_TRUE(PayrollStatus::GetShouldUseUploadThreshold());
    EXPECT_FALSE(PayrollStatus::GetDD4VPayBillsGeneralAvailabilityFlag());
    EXPECT_EQ(PayrollStatus::GetUploadThreshold(), 0u);
    EXPECT_EQ(PayrollStatus::getDdStatusHeight(), 0);
    EXPECT_TRUE(PayrollStatus::GetHelpURLForOnlineW2().IsEmpty());
    std::int32_t kept = 7;
    EXPECT_FALSE(PayrollStatus::GetPaystatValue("A", "B", kept));
    EXPECT_EQ(kept, 7);
}

TEST_F(StatusFile, FlagsFollowOneOfThreeRules) {
    struct Case {
        const char* value;
        bool yes, yesOrAbsent, oneOrAbsent;
    };
    for (const Case& one :
         {Case{"Y", true, true, false},
          {"y", true, true, false},
          {"N", false, false, false},
          {"Yes", false, false, false},
          {"1", false, false, true},
          {"0", false, false, false},
          {"", false, true, true}}) {
        const std::string value = one.value;
        Has("BrandedLogo", "EnableForTreskPayAcct=" + value + "\nGeneralAvailabilityFlag=" + value +
                               "\n[PayrollAuth]\nEnable=" + value);
        EXPECT_EQ(PayrollStatus::GetLogoEnabledForTreskPayAccountants(), one.yes) << value;
        EXPECT_EQ(PayrollStatus::GetBrandedLogoGeneralAvailabilityFlag(), one.yesOrAbsent) << value;
        EXPECT_EQ(PayrollStatus::IsPayrollAuthEnabled(), one.oneOrAbsent) << value;
    }
}

TEST_F(StatusFile, NumbersAreLimitedToTheirRange) {
    struct Case {
        const char* value;
        std::int16_t seconds, level;
        std::uint32_t threshold;
        std::uint16_t masks;
    };
    for (const Case& one :
         {Case{"7", 7, 7, 7, 7},
          {"40000", 32767, 2, 40000, 40000},
          {"-5", 32767, 2, 4294967291u, 65531},
          {"0", 0, 0, 0, 0},
          {"abc", 0, 0, 0, 0},
          {"12abc", 12, 12, 12, 12},
          {"70000", 32767, 2, 70000, 4464},
          {"99999999999", 32767, 2, 4294967295u, 65535}}) {
        const std::string value = one.value;
        Has("OFXConnection", "DataXferTimeoutInSeconds=" + value + "\n[PayrollTaxEngine]\nLogLevel=" + value +
                                 "\n[CloudDataUpload]\nUploadThreshold=" + value + "\n[PAYCARD]\nNumOfMask=" + value);
        EXPECT_EQ(PayrollStatus::GetDataXferTimeoutInSeconds(), one.seconds) << value;
        EXPECT_EQ(PayrollStatus::GetPayrollTaxEngineLogVerbosity(), one.level) << value;
        EXPECT_EQ(PayrollStatus::GetUploadThreshold(), one.threshold) << value;
        EXPECT_EQ(PayrollStatus::GetNumOfPayCardAccounts(), one.masks) << value;
    }
}

TEST_F(StatusFile, InvalidWindowSizesThrow) {
    Has("DdStatusFeature", "Height=abc\nWidth=99999999999");
    EXPECT_THROW(PayrollStatus::getDdStatusHeight(), std::invalid_argument);
    EXPECT_THROW(PayrollStatus::getDdStatusWidth(), std::out_of_range);
    Has("DdStatusFeature", "Height=480px\nWidth=");
    EXPECT_EQ(PayrollStatus::getDdStatusHeight(), 480);
    EXPECT_EQ(PayrollStatus::getDdStatusWidth(), 0);
}

TEST_F(StatusFile, TextsAreTruncatedAndHaveNoFallback) {
    Has("PAYCARD", "MaskBankName12=Granite\n[OnlineW2]\nHelpURL=" + std::string(1200, 'x') +
                       "\n[Vexley Locations]\nWelcomePacketEFP=plain");
    EXPECT_EQ(PayrollStatus::GetPayCardNBankName(12), "Granite");
    EXPECT_EQ(PayrollStatus::GetHelpURLForOnlineW2().GetLength(), 999u);
    EXPECT_EQ(PayrollStatus::GetEFPWelcomeKitURL(false), "plain");
    EXPECT_TRUE(PayrollStatus::GetEFPWelcomeKitURL(true).IsEmpty());
}

TEST_F(StatusFile, OnlyASingleZeroTurnsARemoteSwitchOff) {
    EXPECT_TRUE(PayrollStatus::IsOTSFixAvailable());
    for (const char* on : {"", "1", "00", " 0", "False"}) {
        FileSystem::SetRemoteValue({"enableOTSFix"}, on);
        EXPECT_TRUE(PayrollStatus::IsOTSFixAvailable()) << on;
    }
    FileSystem::SetRemoteValue({"enableOTSFix"}, "0");
    EXPECT_FALSE(PayrollStatus::IsOTSFixAvailable());
}

TEST_F(StatusFile, SelectsTheSourceOfTheSelfSetupFlag) {
    Has("EmployeeSelfSetup", "EnableSelfSetup=y");
    EXPECT_TRUE(PayrollStatus::IsEmployeeSelfSetupEnabled());
    Has("EmployeeSelfSetup", "DCEOn=Y\nEnableSelfSetup=Y");
    EXPECT_FALSE(PayrollStatus::IsEmployeeSelfSetupEnabled());
    FileSystem::SetRemoteValue({"EmployeeSelfSetup", "EnableSelfSetup"}, "1");
    EXPECT_TRUE(PayrollStatus::IsEmployeeSelfSetupEnabled());
}

TEST_F(StatusFile, MoneyMovementFlagsUseTheFirstCharacter) {
    WriteFile("VXData.ini", ""); // the shipped settings switch the plug-in off
    EXPECT_TRUE(PayrollStatus::IsKORVAEnabledFromVXWIni());
    EXPECT_FALSE(PayrollStatus::ShouldClearPrefFlag());
    for (const auto& [value, yes] : {std::pair("Yes", true), {"y", false}, {"No", false}}) {
        WriteFile("VXData.ini", std::string("[MoneyMovementOnboarding]\nUseKORVA=") + value + "\nClearFlag=" + value);
        EXPECT_EQ(PayrollStatus::IsKORVAEnabledFromVXWIni(), yes) << value;
        EXPECT_EQ(PayrollStatus::ShouldClearPrefFlag(), yes) << value;
    }
}

} // namespace
