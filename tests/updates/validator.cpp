// Which channels an update downloads, and the message that ends it.
#include "service/validate.h"

#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostshell/delivery.h"
#include "host/hostshell/permissions.h"
#include "host/small/eventbeacon.h"
#include "host/small/remotesession.h"
#include "host/wagecalc/installers.h"
#include "host/windows/clock.h"
#include "resources/forms.h"
#include "resources/messages.h"
#include "resources/texts/updateresults.h"
#include "service/derozurirav.h"
#include "tests/fixture/service.h"
#include "tests/updates/updatetest.h"
#include "updates/updatechannels.h"
#include "updates/updatepayrollinfo.h"

#include <functional>

namespace {

using Texts = std::vector<std::string>;

const std::string all = "Payroll~NewFeatures~fviewer~fedforms~stateforms";

// Every channel was updated yesterday, and a download succeeds without fetching anything.
class Validator : public UpdateTest {
public:
    Validator() {
        SetDownloadResult(0);
        for (const char* channel : {"Payroll", "NewFeatures", "fviewer", "fedforms", "stateforms"})
            DeliveryService::SetValue(channel, "LastUpdate", "2025_03_03");
        desk.OnPage([](PageDriver& page) { page.Close(); });
    }

    static void Age(const char* channel) { DeliveryService::SetValue(channel, "LastUpdate", "2025_03_02"); }
    static void LetInstallWait(std::int32_t polls = 1) { DeliveryService::GetScript().pending["Payroll"] = polls; }

    VexleyValidator validator;
};

struct ChannelCase {
    const char* name;
    std::function<void(Validator&)> prepare;
    std::string downloaded;
    bool install = false;
};

const ChannelCase channelCases[] = {
    {"AllAreRecent", [](Validator&) {}, ""},
    {"PayrollComesWithNewFeatures", [](Validator& test) { test.Age("NewFeatures"); }, "Payroll~NewFeatures"},
    {"OneFormsChannelIsOld", [](Validator& test) { test.Age("fedforms"); }, "fedforms"},
    {"ADateIsUnreadable", [](Validator&) { DeliveryService::SetValue("fviewer", "LastUpdate", "2025_13"); }, "fviewer"},
    {"AnInstallWaits", [](Validator& test) { test.LetInstallWait(99); }, all},
    {"NoVersion", [](Validator& test) { test.SetStatusFile("DATVersion", "Version", nullptr); }, all},
    {"FilesOfTheInstaller", [](Validator& test) { test.SetStatusFile("DATVersion", "Source", "installer"); }, all},
    {"NoStateFormsInThePlan",
     [](Validator& test) {
         SetServiceKey("4MILL", 1);
         test.LetInstallWait(99);
     },
     "Payroll~NewFeatures~fviewer~fedforms"},
    {"NoFormsInThePlan",
     [](Validator& test) {
         SetServiceKey("4MILL", 0);
         test.LetInstallWait(99);
     },
     "Payroll~NewFeatures"},
    {"FormsDoNotMatch",
     [](Validator& test) {
         test.SetStatusFile("ForceFGDwld", "Enable", "1");
         GetInstallerScript().stateMismatch = true;
     },
     "stateforms"},
    {"DownloadsAreSkipped",
     [](Validator& test) {
         test.Age("Payroll");
         test.SetDataSetting("debugging", "SkipChannelDownload", "Y");
     },
     ""},
    {"TheInstallIsEnough",
     [](Validator& test) {
         test.Age("Payroll");
         test.LetInstallWait();
     },
     "", true},
    {"TheInstallFails",
     [](Validator& test) {
         test.LetInstallWait();
         DeliveryService::GetScript().failures["Install"] = E_FAIL;
     },
     all, true},
    {"TheInstalledEditionIsTooOld",
     [](Validator& test) {
         test.LetInstallWait();
         GetPPayrollDynPrefs()->SetPayrollChannelEdition("22460");
     },
     all, true},
};

class ChannelChoice : public Validator, public testing::WithParamInterface<std::size_t> {};

TEST_P(ChannelChoice, Downloads) {
    const ChannelCase& one = channelCases[GetParam()];
    one.prepare(*this);
    EXPECT_TRUE(validator.UpdatePayrollChannel(one.install, false, nullptr));
    EXPECT_EQ(RequestedDownloads(), one.downloaded.empty() ? Texts() : Texts{one.downloaded});
}

INSTANTIATE_TEST_SUITE_P(Cases, ChannelChoice, testing::Range(std::size_t{0}, std::size(channelCases)),
                         [](const auto& run) { return channelCases[run.param].name; });

TEST_F(Validator, ACallersListCanAskForStateFormsThatThePlanLacks) {
    SetServiceKey("4MILL", 1);
    Age("stateforms");
    ServiceList services;
    services.Add({CWendraAppNum::SERVICE_4, 1});
    services.SetResult(0, 1);
    EXPECT_TRUE(validator.UpdatePayrollChannel(false, false, &services));
    EXPECT_EQ(RequestedDownloads(), Texts());
    services.SetAction(1);
    EXPECT_TRUE(validator.UpdatePayrollChannel(false, false, &services));
    EXPECT_EQ(RequestedDownloads(), Texts{"stateforms"});
}

TEST_F(Validator, TheFirstUpdateOfAPlanWithUsageReportingStoresItsStart) {
    const auto startAfterUpdate = [] {
        UpdatePayrollInfoEx(WhatClassicService());
        return CachedClassicServiceRecord()->GetCpUsageDataSubscriptionActivationDate();
    };
    desk.Answer(text::PayrollIsUpToDate, "", 3);
    EXPECT_TRUE(startAfterUpdate().IsZero());
    SetServiceKey("4MILL", 2);
    EXPECT_EQ(startAfterUpdate(), DateType32(3, 4, 2025));
    StopClockAt({3, 5, 2025});
    EXPECT_EQ(startAfterUpdate(), DateType32(3, 4, 2025));
}

TEST_F(Validator, WaitsForInstallsTwelveMinutesAtMost) {
    for (const auto& [polls, milliseconds] : {std::pair{1, 100}, {4, 400}, {10'000, 720'000}}) {
        const std::int64_t before = Clock::Slept();
        LetInstallWait(polls);
        EXPECT_TRUE(validator.UpdatePayrollChannel(true, false, nullptr));
        EXPECT_EQ(Clock::Slept() - before, milliseconds);
    }
}

TEST_F(Validator, NothingIsUpdatedWithoutPermissionOrService) {
    SetPermission(ProgramFeature::PayrollSetup, 1, false);
    EXPECT_FALSE(UpdatePayrollInfo(false, true, false, nullptr, false));
    EXPECT_FALSE(UpdateTaxTableOnly(false));
    ResetPermissions();
    ServiceList services;
    services.Add({});
    EXPECT_FALSE(UpdatePayrollInfo(false, true, false, &services, false));
    EXPECT_TRUE(RequestedDownloads().empty());

    services.Add({CWendraAppNum::SERVICE_4, 3});
    desk.Answer(text::PayrollIsUpToDate);
    EXPECT_TRUE(UpdatePayrollInfo(false, true, false, &services, false));
    EXPECT_EQ(RequestedDownloads(), Texts{all});
}

TEST_F(Validator, AFailedDownloadInstallsNothingButReportsUsage) {
    SetStatusFile("Tax Table", "Version", "22451"); // the install would fail with a message of its own
    SetDownloadResult(ResultFromError(15104));
    std::vector<CommandRun> commands;
    WatchCommands(&commands);
    desk.Answer(text::DownloadError15104);
    EXPECT_FALSE(UpdatePayrollInfo(false, true, false, nullptr, false));
    WatchCommands(nullptr);
    EXPECT_EQ(std::ranges::count(commands, "vxw:process_payroll_usage_data", &CommandRun::name), 1);
    EXPECT_EQ(desk.boxes.back().buttons, Texts{"OK"});
    EXPECT_NE(desk.boxes.back().text.find("(error 15104)"), std::string::npos);
}

TEST_F(Validator, TheFirstFailureChoosesTheMessage) {
    validator.m_ChannelStatus = CHANSTAT_ERROR;
    validator.m_ChannelErrorCode = ResultFromError(1);
    validator.m_CPSValidationStatus = CPSPTE_STAT_ERROR;
    validator.m_TTValidationStatus = TTSTAT_ERROR;
    validator.m_VXFormsValidationStatus = VXFSTAT_ERROR;
    const auto shows = [&](TextId message, const char* button) {
        desk.Answer(message, button);
        EXPECT_FALSE(validator.DisplayUpdateResult(false));
    };
    shows(text::OtherUpdateError, "OK");
    validator.m_ChannelStatus = CHANSTAT_TTAVAIL;
    shows(text::SetupFilesUnreadable, "Close");
    validator.m_CPSValidationStatus = CPSPTE_STAT_UPDATED;
    shows(text::TaxTableNotInstalled, "Close");
    validator.m_TTValidationStatus = TTSTAT_UPDATED;
    shows(text::TaxFormsNotInstalled, "Close");
    validator.m_VXFormsValidationStatus = VXFSTAT_UPTODATE;
    shows(text::PayrollIsUpToDate, "OK");
}

TEST_F(Validator, TheMessageComesBackAfterTheHelpAndIsTrackedOnce) {
    TrackingLines::Clear();
    validator.m_ChannelStatus = CHANSTAT_ERROR;
    validator.m_ChannelErrorCode = ResultFromError(15217);
    SetStatusFile("PayrollUpdateError", "DisableHelpMessageLooping", "N");
    desk.Answer(text::DownloadError15215, "Get Help");
    desk.Answer(text::DownloadError15215, "Close");
    EXPECT_FALSE(validator.DisplayUpdateResult(false));
    ASSERT_EQ(TrackingLines::All().size(), 1u);
    EXPECT_EQ(
        TrackingLines::All()[0].text, "Event=PayrollUpdateTrackingEVENTTYPE=PAYROLLUPDATE_FAILED ERROR_CODE=15217");

    SetStatusFile("PayrollUpdateError", "DisableHelpMessageLooping", "Y");
    desk.Answer(text::DownloadError15215, "Get Help");
    EXPECT_FALSE(validator.DisplayUpdateResult(false));
    host::RunMessages();
    EXPECT_EQ(desk.pages, Texts(2, "help:HAP_PAYROLL_UPDATE_ERROR_15XXX"));
}

TEST_F(Validator, ThePageOfAChannelErrorIsTakenFromTheHelpIfItIsThere) {
    validator.DisplayChannelErrorPage(15223);
    WriteFile("Components/Help/FAQ/FAQ_UpdateErrors.htm", "");
    validator.DisplayChannelErrorPage(411);
    host::RunMessages();
    EXPECT_EQ(
        desk.pages,
        (Texts{"Components/VXUpdate/FAQ_UpdateErrors.htm#15223", "Components/Help/FAQ/FAQ_UpdateErrors.htm#411"}));
}

TEST_F(Validator, ACancelledUpdateCanBeStartedAgain) {
    validator.m_ChannelStatus = CHANSTAT_CANCELLED;
    validator.m_ChannelErrorCode = ResultFromError(ErrorCancelled);
    desk.AnswerMessage(message::UpdateStopped, "Start Again", 2);
    ASSERT_TRUE(validator.DisplayUpdateResult(false));
    EXPECT_EQ(validator.m_NextAction, NextResetAndUpdate);
    DeliveryService::GetScript().failures["ResetChannel"] = E_FAIL;
    EXPECT_FALSE(validator.DoNextAction());
    EXPECT_TRUE(RequestedDownloads().empty());

    DeliveryService::GetScript().failures.clear();
    ASSERT_TRUE(validator.DisplayUpdateResult(false));
    desk.Answer(text::PayrollIsUpToDate);
    EXPECT_TRUE(validator.DoNextAction());
    EXPECT_EQ(RequestedDownloads(), Texts{"Payroll~NewFeatures"}); // although they were updated yesterday
    EXPECT_FALSE(validator.DoNextAction());
}

TEST_F(Validator, ADeveloperCanEditTheStatuses) {
    SetDataSetting("debugging", "PayrollUpdateMessageTweak", "Y");
    desk.AnswerText("Tweak payroll update message", "Yes"); // only once
    desk.OnForm(form::DataViewer::Id, [](FormDriver& form) {
        form.Type(form::DataViewer::First, "m_ChannelStatus=unknown&& m_TTValidationStatus=ttstat_error ");
        form.Press(FormButton::Ok);
    });
    SetDownloadResult(E_FAIL);
    desk.Answer(text::TaxTableNotInstalled, "Close", 2);
    UpdatePayrollInfo(false, true, false, nullptr, false);
    UpdatePayrollInfo(false, true, false, nullptr, false);
}

} // namespace
