// The deferred messages of the foundation: the payroll channels, the feature sync and the e-file component.
#include "updates/appmessages.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/inifile.h"
#include "host/hostshell/delivery.h"
#include "host/hostshell/permissions.h"
#include "host/small/cloudgate.h"
#include "host/storehost/refuse.h"
#include "host/wagecalc/filepayupdate.h"
#include "host/windows/libraries.h"
#include "resources/messages.h"
#include "service/flexsubs.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"
#include "tests/hostshell/packages.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

class DeferredMessages : public BakeryTest {
public:
    DeferredMessages() {
        DropMessages();
        example::GiveServices();
    }

    // Runs what follows the opening of a file, and returns the channels that were stored.
    static std::string ChannelsAtOpening() {
        DeliveryService::GetScript().calls.clear();
        host::CompanyIsOpen();
        host::RunMessages();
        std::string channels;
        for (const std::string& call : DeliveryService::GetScript().calls) {
            if (call.starts_with("SetCommitService")) channels += call.substr(call.find(' '));
        }
        return channels;
    }

    static std::string Switch() {
        return ReadSetting(GetPayrollChannelsCheckFilename(), GetPayrollChannelsCheckINISectionName(),
                           "HasTurnedOnPayrollChannels")
            .value_or("");
    }
    static void SetSwitch(const std::string& value) {
        ASSERT_TRUE(_UtilWritePrivateProfileString(
            GetPayrollChannelsCheckINISectionName().c_str(), GetPayrollChannelsCheckINIDataId().c_str(), value.c_str(),
            GetPayrollChannelsCheckFilename().c_str(), __FILE__, __LINE__));
    }

    static bool Syncs() {
        bool called = false;
        LibraryTable::Set<void(Util::TString&, Util::TString&, Util::TString&)>(
            "cloudgate.dll", "SetHttpWebRequestParams", [&](auto&, auto&, auto&) { called = true; });
        FeaturesSync().ProcessMsg();
        LibraryTable::Remove("cloudgate.dll");
        return called;
    }
};

TEST_F(DeferredMessages, TheChannelsAreSwitchedOnOnceForEachCompany) {
    EXPECT_EQ(ChannelsAtOpening(), " Payroll fviewer fedforms stateforms");
    EXPECT_EQ(DeliveryService::Value("Payroll", "Background"), "1");
    EXPECT_TRUE(std::filesystem::exists(Folder() / "Components/Payroll/VXPayrollData.ini"));
    EXPECT_EQ(ChannelsAtOpening(), "");

    host::CloseCompany();
    example::MakeGarage(":memory:");
    example::GiveServices();
    EXPECT_EQ(ChannelsAtOpening(), " Payroll fviewer fedforms"); // its service has no state forms
}

TEST_F(DeferredMessages, TheChannelsWaitForPayrollAndAReadableServiceRecord) {
    PrefGetPrefHandle()->SetPayrollSetting(PayrollOff);
    EXPECT_EQ(ChannelsAtOpening(), "");
    EXPECT_EQ(Switch(), "");
    PrefGetPrefHandle()->SetPayrollSetting(PayrollOn);

    CleanUpServiceObjects();
    EmptyFeatureCaches();
    Refuse(StoreOperation::Read, {.table = "raw"}, -1);
    DelayedLaunchCheckPayrollSubAndDownloadChannels().ProcessMsg();
    ClearRefusals();
    EXPECT_EQ(Switch(), "");

    DeliveryService::GetScript().failures["SetCommitService"] = -1;
    ChannelsAtOpening();
    EXPECT_EQ(Switch(), "");
}

TEST_F(DeferredMessages, TheChannelsOfACompanyWithoutAServiceAreSwitchedOnOnceItHasOne) {
    SetServiceKey(""); // no online updates
    EXPECT_EQ(ChannelsAtOpening(), "");
    EXPECT_EQ(Switch(), "Y");
    SetServiceKey("4KEY");
    DeliveryService::GetScript().failures["SetCommitService"] = -1;
    ChannelsAtOpening();
    DeliveryService::GetScript().failures.clear();
    EXPECT_EQ(ChannelsAtOpening(), " Payroll fviewer fedforms stateforms");
    EXPECT_EQ(ChannelsAtOpening(), "");
}

TEST_F(DeferredMessages, TheSwitchAloneDecidesWhetherTheChannelsAreSwitchedOn) {
    for (const std::string value : {"N", "y", "Y", "Yes"}) {
        std::filesystem::remove(Folder() / "Components/Payroll/VXPayrollData.ini");
        SetSwitch(value);
        EXPECT_EQ(ChannelsAtOpening().empty(), value.starts_with('Y')) << value;
    }
    SetServiceKey("4KEY", 1); // the plan has changed since then
    EXPECT_EQ(ChannelsAtOpening(), " Payroll fviewer fedforms");
}

TEST_F(DeferredMessages, TheBridgeGetsTheSettingsOfTheFeatureSyncUncut) {
    const std::string url = "https://sync.test/" + std::string(900, 'x');
    SetCatalogue("FeaturesSync", "FeaturesSyncUrl", url);
    CloudGate::Register();
    ChannelsAtOpening();
    EXPECT_EQ(CloudGate::FeatureSync().url, url);
    EXPECT_THAT(CloudGate::FeatureSync().parameters, HasSubstr("=100200301"));
    EXPECT_EQ(CloudGate::FeatureSync().minutes, "60");

    LibraryTable::Remove("cloudgate.dll", "SetHttpWebRequestParams");
    FeaturesSync().ProcessMsg();
    EXPECT_TRUE(log.Has("pFuncPtrSyncFromPSP pointer is null"));
    EXPECT_EQ(LibraryTable::Loads("cloudgate.dll"), LibraryTable::Releases("cloudgate.dll"));
}

TEST_F(DeferredMessages, WhoTakesPartInTheFeatureSync) {
    const struct {
        const char *available, *none, *active;
        std::int32_t workersComp;
        bool syncs;
    } cases[] = {
        {"y", "Y", "Y", ESG_FS_INACTIVE, false},    {"Y", "Yes", "Y", ESG_FS_INACTIVE, false},
        {"Y", "Y", "N", ESG_FS_INACTIVE, true},     {"Y", "Y", "N", ESG_FS_ACTIVE, false},
        {"Y", "Y", "Y", ESG_FS_APPLIED_FOR, false}, {"Y", "N", "Y", ESG_FS_ACTIVE, true},
    };
    for (const auto& one : cases) {
        SetCatalogue("FeaturesSync", "Available", one.available);
        SetCatalogue("FeaturesSync", "FeaturesSync_WC_None", one.none);
        SetCatalogue("FeaturesSync", "FeaturesSync_WC_Active", one.active);
        SetFeatureStatus(FeaturePAYGOWC, one.workersComp);
        EXPECT_EQ(Syncs(), one.syncs) << &one - cases;
    }
    SetPermission(ProgramFeature::Payroll, 0, false);
    EXPECT_FALSE(Syncs());
    ResetPermissions();
    SetServiceKey("");
    EXPECT_FALSE(Syncs());
    host::CloseCompany();
    EXPECT_FALSE(Syncs());
}

TEST_F(DeferredMessages, MissingFilingsAreReported) {
    desk.AnswerMessage(message::FilingsWithoutReply);
    new DelayedLaunchFilePayMissingTxnMsg;
    host::RunMessages();
}

TEST_F(DeferredMessages, TheFilingComponentIsInstalledOnlyWithTheRightSignature) {
    const Publisher publisher, stranger;
    WriteFile("Channels.pub", publisher.PublicKey());
    for (const Publisher* signer : {&stranger, &publisher}) {
        WriteFile("new.package", signer->Package("efile", "2", {{"Components\\EFile\\rules.dat", "new"}}));
        DeliveryService::AddPending("C:\\new.package", "efile");
        EXPECT_EQ(DoFilePayUpdate(true, false) == 0, signer == &publisher);
        EXPECT_EQ(std::filesystem::exists(Folder() / "Components/EFile/rules.dat"), signer == &publisher);
    }
}

} // namespace
