/*
 * Checks when the payroll service reminds, posts an alert, starts a sync, maps a bank account or
 * offers its plug-in. A common fixture fixes the date, gives the company its services and records
 * the commands that are run, so a test can count starts instead of performing them. Most
 * conditions come from stored state such as permissions, feature status, preferences, ini files
 * and remote values. The tests change that state between calls, so the order of their steps
 * matters. The two derived fixtures add helpers that sum up an outcome as one text.
 */
#include "service/reminders.h"
#include "app/example/services.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/desk/drivers.h"
#include "host/filingbridge/upcomingpayments.h"
#include "host/hostshell/permissions.h"
#include "host/ledgerentries/account.h"
#include "host/small/editioninfo.h"
#include "host/small/eventbeacon.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/refuse.h"
#include "host/windows/alertstore.h"
#include "host/windows/clock.h"
#include "resources/forms.h"
#include "service/derozurirav.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

namespace {

class Reminders : public GarageTest {
public:
    Reminders() {
        // All dates in the tests are relative to this day, 4 March 2025.
        StopClockAt({3, 4, 2025});
        example::GiveServices();
        WatchCommands(&runs);
    }
    // The watcher holds the address of runs, so it must be taken off before that member is
    // destroyed.
    ~Reminders() override { WatchCommands(nullptr); }

    std::vector<CommandRun> runs;
};

TEST_F(Reminders, LiabilitiesAreDueSevenDaysAheadNotEight) {
    const auto reminds = [](UpcomingPayment payment) {
        // A payment due in June always stands first, so the function has to look past an entry
        // that is too far off.
        FilingsAndPaymentsModel::SetUpcomingPayments({{{6, 1, 2025}, NullDate}, payment});
        return NeedToShowPayLiabilitiesReminder();
    };
    constexpr DateType32 inSeven{3, 11, 2025}, inEight{3, 12, 2025}, overdue{1, 31, 2025};
    EXPECT_TRUE(reminds({inSeven, NullDate}));
    // Either date of a payment is enough. Here the first is eight days ahead, 12 March, and the
    // second seven, 11 March.
    EXPECT_TRUE(reminds({inEight, inSeven}));
    EXPECT_FALSE(reminds({inEight, inEight}));
    EXPECT_FALSE(reminds({NullDate, NullDate}));
    EXPECT_TRUE(reminds({NullDate, overdue}));

    // The overdue payment of the last call is still set, so a false from here on comes from the
    // permission or the feature and not from the dates.
    SetPermission(33, 2, false);
    EXPECT_FALSE(NeedToShowPayLiabilitiesReminder());
    ResetPermissions();
    SetFeatureStatus(FeatureTFP);
    EXPECT_FALSE(NeedToShowPayLiabilitiesReminder());
    // In a sample file the reminder appears although the feature is still active.
    PrefGetPrefHandle()->SetCurrentFileIsSample(1);
    EXPECT_TRUE(NeedToShowPayLiabilitiesReminder());
}

TEST_F(Reminders, NoneOfLiabilitiesComesWithoutAReadableServiceRecord) {
    FilingsAndPaymentsModel::SetUpcomingPayments({{{3, 5, 2025}, NullDate}});
    EXPECT_TRUE(NeedToShowPayLiabilitiesReminder());
    // The call above may have filled the caches. They are emptied so that the next one has to read
    // the record and meets the refusal.
    ESGService::ResetServicesCache();
    EmptyFeatureCaches();
    Refuse(StoreOperation::Read, {.table = "raw"}, -1);
    EXPECT_FALSE(NeedToShowPayLiabilitiesReminder());
}

TEST_F(Reminders, TheWorkersCompAlertIsPostedOnceWhereItIsOffered) {
    PostWorkersCompPromoReminder(); // its page has no host
    WriteFile("VXData.ini", "[Addresses]\nWCAlertHost=offers.example\n");
    for (const std::int32_t excluded : {1, 29, 36, 49, 52}) {
        PrefGetPrefHandle()->SetLegalState(excluded);
        PostWorkersCompPromoReminder();
    }
    // This state is not excluded, which leaves the flag in the file as the obstacle.
    PrefGetPrefHandle()->SetLegalState(2);
    WriteFile("Components/Payroll/PAYSTAT.DAT", "[WCREMINDER]\nActivationFlag=N\n");
    PostWorkersCompPromoReminder();
    // One check covers every attempt so far: no host, five excluded states and the flag N.
    EXPECT_TRUE(runs.empty());

    WriteFile("Components/Payroll/PAYSTAT.DAT", "");
    PostWorkersCompPromoReminder();
    PostWorkersCompPromoReminder();
    EXPECT_EQ(runs.size(), 1u);
    EXPECT_EQ(AlertStore::Values("", "VEXLEY.Payroll.WorkersComp.PromoReminder")["action"],
              "vxw:browser?url=http://offers.example/wc_30day_alert");
}

TEST_F(Reminders, TheSyncStartsOnlyAfterAPauseLongerThanTheFrequency) {
    // The pause is counted from the previous call, not from the previous start. After 10 and
    // another 10 seconds, 20 have passed since the first run, and still nothing starts; 11 seconds
    // without a call do it. The very first call starts at once.
    const std::pair<std::int32_t, std::size_t> calls[] = {{0, 1}, {10, 1}, {10, 1}, {11, 2}}; // pause, runs so far
    for (const auto& [seconds, count] : calls) {
        Clock::Stop(Clock::Seconds() + seconds);
        TriggerNonDDFrequencyBasedWorkflow();
        ASSERT_EQ(runs.size(), count);
    }
    EXPECT_EQ(runs.back().name, "vxw:process_payroll_nondd_data");
    EXPECT_EQ(runs.back().arguments.ToText(), "accessPoint=NONDD_FREQUENCY");

    // The failure arrives as an exception. It has to be logged and must not leave the function, or
    // the test would fail.
    Refuse(StoreOperation::Read, {.table = "preference"}, 1, refuseByThrowing);
    TriggerNonDDFrequencyBasedWorkflow();
    EXPECT_TRUE(log.Has("TriggerNonDDFrequencyBasedWorkflow: encountered exception: "));
}

// --- the bank account of the money movement plug-in

class AccountMapping : public Reminders {
public:
    static void Add(const std::string& name, std::int16_t type = BankAccount) {
        CAccnt account(CAbstractEdListElement::newRecord);
        account.SetName(name);
        account.SetType(type);
        ASSERT_TRUE(account.Save());
    }
    // Returns the liability account afterwards, and its name at the service.
    static std::string Map(const char* name) {
        // The name is passed in a shared string, and the function empties it again, so that one
        // name is handled once.
        strVXBankAccountStrFromKORVA = name;
        EXPECT_EQ(ProcessBankAccountMappingForKORVA(), 0);
        EXPECT_EQ(strVXBankAccountStrFromKORVA, "");
        CAccnt account;
        GetPPayrollDynPrefs()->GetServiceLiabAccnt(account);
        return account.GetName().str() + "|" + GetPPayrollDynPrefs()->GetServiceLiabAccntNameOnServer().str();
    }
};

TEST_F(AccountMapping, TakesTheOneBankAccountOfThatNameOrAsksOnce) {
    Add("Savings");
    Add("Reserve");
    Add("Rent", ExpenseAccount);
    // Upper and lower case do not matter for a match, and a direct match stores no name for the
    // service. An empty name leaves the account alone.
    EXPECT_EQ(Map("SAVINGS"), "Savings|");
    EXPECT_EQ(Map(""), "Savings|");

    // Rent exists but is an expense account, so the user is asked. Cancelling changes nothing, and
    // the same name leads to the question again.
    desk.OnForm(form::ChooseAccount::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    EXPECT_EQ(Map("Rent"), "Savings|");
    desk.OnForm(form::ChooseAccount::Id, [](FormDriver& form) {
        form.PickRecord(form::ChooseAccount::Choice, "Reserve");
        form.Press(FormButton::Ok);
    });
    EXPECT_EQ(Map("Rent"), "Reserve|Rent");
    // The stored name Rent now answers for Reserve, again regardless of case. The count below
    // confirms that no third form came up.
    EXPECT_EQ(Map("rent"), "Reserve|Rent");
    EXPECT_EQ(desk.forms.size(), 2u);
}

TEST_F(AccountMapping, FailsWithoutAskingIfTheFileCannotBeUsed) {
    Add("Savings");
    for (const StoreOperation operation : {StoreOperation::Read, StoreOperation::Write}) {
        Refuse(operation, {}, -1);
        EXPECT_EQ(MatchServiceLiabilityAccount(nullptr, 4, "Savings"), 0);
        // Without this the refused reads would continue into the second round, and it would no
        // longer show that refused writes alone are enough.
        ClearRefusals();
    }
}

// --- the address compliance plug-in

class CompliancePlugin : public Reminders {
public:
    CompliancePlugin() {
        // PAYEE_MTL and PCB_MTL get no switch here. The first is offered all the same, the second
        // is not.
        SetFeatureStatus(FeatureDD);
        for (const char* key : {"Enabled", "HPB_MTL", "MENU"}) Set(key, "1");
        TrackingLines::Clear();
    }
    static void Set(const char* key, const char* value) {
        FileSystem::SetRemoteValue({"PayrollMTLAddressV2Plugin", key}, value);
    }
    // Returns the places where the plug-in may be launched, each followed by a blank, or an empty
    // text if there are none.
    static std::string Offered(bool display = true) {
        std::string places;
        for (const char* place : {"PAYEE_MTL", "HPB_MTL", "PCB_MTL", "MENU"}) {
            if (CanLaunchMTLCompliancePlugin(place, display)) places += std::string(place) + " ";
        }
        return places;
    }
};

TEST_F(CompliancePlugin, FollowsTheSwitchesAndTheCompanysStatus) {
    EXPECT_EQ(Offered(), "PAYEE_MTL HPB_MTL MENU ");
    // Three places were offered, but a single line is tracked, the one for HPB_MTL.
    ASSERT_EQ(TrackingLines::All().size(), 1u);
    EXPECT_EQ(TrackingLines::All()[0].text,
              "Event=PAYROLL_MTL,ACTION=VX_Banner_MTL_SHOW,PARAMS=ACCESSPOINT=HPB_MTL;REALMID=NoRealm");
    // With this edition the payee place is not offered, even though its switch is set to 1.
    Set("PAYEE_MTL", "1");
    SetEdition({"", sumaralimited, {}});
    EXPECT_EQ(Offered(), "HPB_MTL MENU ");
    PrefGetPrefHandle()->SetMTLComplianceStatus("Completed");
    EXPECT_EQ(Offered(), "");
    // Once the status is Completed, HPB_MTL still passes when the question is not about display.
    // The loop below needs this remaining place to see an obstacle take effect.
    EXPECT_EQ(Offered(false), "HPB_MTL ");

    const std::function<void(bool)> obstacles[] = {
        [](bool on) { Set("Enabled", on ? "0" : "1"); },
        [](bool on) { Set("SumaraSKUDisabled", on ? "1" : "0"); },
        [](bool on) { SetFeatureStatus(FeatureDD, on ? ESG_FS_APPLIED_FOR : ESG_FS_ACTIVE); },
        [](bool on) { PrefGetPrefHandle()->SetKORVAUsedForMoneyMovementOnboarding(on); },
    };
    for (const auto& obstacle : obstacles) {
        // Each obstacle is put up and taken away again, so the next one is tested alone and the
        // place must come back.
        for (const bool on : {true, false}) {
            obstacle(on);
            EXPECT_EQ(Offered(false).empty(), on) << &obstacle - obstacles;
        }
    }
}

TEST_F(CompliancePlugin, WaitsSomeDaysBeforeItIsOfferedAgainForAPayee) {
    const auto offered = [](const char* lastSeen) {
        DBPreferences::SetUserDBPreference("MTL_PLUGIN_LAST_SEEN_IN_PAYEE", lastSeen);
        return CanLaunchMTLCompliancePlugin("PAYEE_MTL", true);
    };
    // Three days after it was last seen the plug-in is offered again, after two it is not. An
    // unreadable date does not hold it back. With the wait set to 4, the three days since 1 March
    // no longer suffice.
    EXPECT_TRUE(offered("03/01/2025"));
    EXPECT_FALSE(offered("03/02/2025"));
    EXPECT_TRUE(offered("no date"));
    Set("DaysToNotShowMTLInPayEE", "4");
    EXPECT_FALSE(offered("03/01/2025"));
}

} // namespace
