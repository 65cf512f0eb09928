// What the service's responses change in the company file: service states, next IDs and the token.
#include "sync/psmanage.h"

#include "app/example/services.h"
#include "exchange/psqueue.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/ofxmodel/objects.h"
#include "host/storehost/refuse.h"
#include "host/windows/clock.h"
#include "resources/texts/service.h"
#include "service/derozurirav.h"
#include "service/featurestatuschange.h"
#include "service/fsfeatures.h"
#include "service/psdates.h"
#include "service/psidshared.h"
#include "tests/fixture/fixture.h"

#include <cstdlib>
#include <ctime>

namespace {

class ServiceResponseTest : public BakeryTest {
public:
    ServiceResponseTest() {
        example::GiveServices();
        manager = COfxPayrollQueue::CreateQueue(DefaultTransfer)->GetPayrollServiceManager();
        prefs.SetWendraToken("17");
        response.SetToken("21");
        response.SetPayCheckNextID("400");
        response.SetPayrollTxNextID("3000000000"); // more than 31 bits
        response.SetEmployeeNextID("90");
        response.SetPayrollItemNextID("80");
    }
    ~ServiceResponseTest() override { COfxPayrollQueue::DeleteQueue(); }

    CPayrollServiceManager* manager = nullptr;
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    OEPayrollUpdateRs response;
};

TEST_F(ServiceResponseTest, TokenAndNextIDs) {
    prefs.SetLocalNextEmployeeID(100);
    prefs.SetLocalNextPayCheckID(5);
    EXPECT_TRUE(manager->UpdateTokenAndIds(&response, true));
    EXPECT_EQ(prefs.GetWendraToken(), "21");
    EXPECT_EQ(prefs.GetServerNextPayCheckID(), 400u);
    EXPECT_EQ(prefs.GetServerNextPayrollTxID(), 3'000'000'000u);
    EXPECT_EQ(prefs.GetServerNextEmployeeID(), 90);
    EXPECT_EQ(prefs.GetLocalNextEmployeeID(), 100); // never lowered
    EXPECT_EQ(prefs.GetLocalNextPayCheckID(), 400u);
    char shared[32];
    PSReadSharedInfo(
        text::LastTokenSection.entry, CachedClassicServiceRecord()->GetEsWendraUserID(), shared, sizeof shared);
    EXPECT_STREQ(shared, "21");
    EXPECT_FALSE(log.Has("token=21"));

    for (const char* none : {"", "-1", "^@~*"}) { // a company without a token would get and send everything again
        response.SetToken(none);
        EXPECT_TRUE(manager->UpdateTokenAndIds(&response, false));
        EXPECT_EQ(prefs.GetWendraToken(), "21") << none;
    }
}

TEST_F(ServiceResponseTest, AResponseThatCannotBeStoredChangesNothing) {
    for (const char* tooLarge : {"40000", "4294967297"}) {
        response.SetEmployeeNextID(tooLarge);
        EXPECT_FALSE(manager->UpdateTokenAndIds(&response, true)) << tooLarge;
    }
    response.SetEmployeeNextID("90");
    Refuse(StoreOperation::Begin);
    EXPECT_FALSE(manager->UpdateTokenAndIds(&response, true));
    ClearRefusals();
    EXPECT_EQ(prefs.GetWendraToken(), "17");
    EXPECT_NE(prefs.GetServerNextPayCheckID(), 400u);
}

TEST_F(ServiceResponseTest, TokenAndNextIDsAreStoredTogetherOrNotAtAll) {
    for (const char* field : {"ServerNextPayCheckID", "ServerNextPayrollTxID", "ServerNextEmployeeID",
                              "ServerNextPayrollItemID", "LocalNextEmployeeID", "LocalNextPayCheckID", "WendraToken"}) {
        Refuse(StoreOperation::Write, {.table = field});
        EXPECT_FALSE(manager->UpdateTokenAndIds(&response, true)) << field;
        EXPECT_EQ(prefs.GetWendraToken(), "17") << field;
        EXPECT_NE(prefs.GetServerNextPayCheckID(), 400u) << field;
    }
    char shared[32];
    PSReadSharedInfo(
        text::LastTokenSection.entry, CachedClassicServiceRecord()->GetEsWendraUserID(), shared, sizeof shared);
    EXPECT_STRNE(shared, "21");
}

TEST_F(ServiceResponseTest, DirectDepositModes) {
    struct Case {
        std::uint16_t mode;
        PSStatErrCode code;
        std::int32_t status;
        const char* message;
    };
    const Case cases[] = {
        {OEModeApplied, PSStatSuccess, ESG_FS_ACTIVE, ""}, // an active service stays active
        {OEModeVerified, PSStatSuccess, ESG_FS_VERIFIED, ""},
        {9, PSStatNotProcessed, ESG_FS_VERIFIED, ""},
        {OEModeTerminated, PSStatSuccess, ESG_FS_TERMINATED,
         "Your direct deposit service has ended.\nReason: Unpaid\n\n"},
        {OEModeApplied, PSStatSuccess, ESG_FS_APPLIED_FOR, ""},
    };
    for (const Case& one : cases) {
        OEDirectDepositStatus status;
        status.SetDirectDepositMode(one.mode);
        status.SetReason("Unpaid");
        OEString message;
        EXPECT_EQ(manager->UpdateDirectDepositStatus(&status, message), one.code);
        EXPECT_EQ(GetFeatureActivationStatus(FeatureDD), one.status);
        EXPECT_EQ(message, one.message);
    }
}

// After the tax service has ended, the provider may go on reporting the statuses of before.
TEST_F(ServiceResponseTest, ACompanyWithoutAServiceTakesAStatusOnlyInARecovery) {
    PSOnStatusChange(FeatureTFP, ESG_FS_TERMINATED, 0);
    OEDirectDepositStatus deposit;
    deposit.SetDirectDepositMode(OEModeActive);
    OETaxServiceStatus tax;
    tax.SetTaxServiceMode(OEModeVerified);
    for (const std::uint8_t recovery : {0, 1}) {
        manager->m_bDisasterRecovery = recovery;
        OEString message;
        EXPECT_EQ(manager->UpdateDirectDepositStatus(&deposit, message), PSStatSuccess);
        EXPECT_EQ(manager->UpdateTaxServiceStatus(&tax, message), PSStatSuccess);
        EXPECT_EQ(GetFeatureActivationStatus(FeatureDD), recovery ? ESG_FS_ACTIVE : ESG_FS_INACTIVE);
        EXPECT_EQ(GetFeatureActivationStatus(FeatureTFP), recovery ? ESG_FS_VERIFIED : ESG_FS_INACTIVE);
    }
}

using WithoutPlan = BakeryTest;
TEST_F(WithoutPlan, ACompanyThatHasNeverHadAServiceTakesEachStatus) {
    CPayrollServiceManager* const manager = COfxPayrollQueue::CreateQueue(DefaultTransfer)->GetPayrollServiceManager();
    OEString message;
    OEDirectDepositStatus deposit;
    deposit.SetDirectDepositMode(OEModeActive);
    EXPECT_EQ(manager->UpdateDirectDepositStatus(&deposit, message), PSStatSuccess);
    EXPECT_EQ(GetFeatureActivationStatus(FeatureDD), ESG_FS_ACTIVE);
    OETaxServiceStatus tax;
    tax.SetTaxServiceMode(OEModeVerified);
    EXPECT_EQ(manager->UpdateTaxServiceStatus(&tax, message), PSStatSuccess);
    EXPECT_EQ(GetFeatureActivationStatus(FeatureTFP), ESG_FS_VERIFIED);
    COfxPayrollQueue::DeleteQueue();
}

TEST_F(ServiceResponseTest, AStatusIsNotPassedOverWhenTheServiceRecordCannotBeRead) {
    OEDirectDepositStatus deposit;
    deposit.SetDirectDepositMode(OEModeTerminated);
    OETaxServiceStatus tax;
    tax.SetTaxServiceMode(OEModeTerminated);
    OEString message;
    ESGService::ResetServicesCache();
    Refuse(StoreOperation::Read, {.table = "raw"}, -1);
    EXPECT_EQ(manager->UpdateDirectDepositStatus(&deposit, message), PSStatNotProcessed);
    EXPECT_EQ(manager->UpdateTaxServiceStatus(&tax, message), PSStatNotProcessed);
    EXPECT_TRUE(message.IsEmpty());
}

TEST_F(ServiceResponseTest, TheTaxServiceStartsOnTheDateInTheResponse) {
    OETaxServiceStatus status;
    status.SetTaxServiceMode(OEModeActive);
    OEPayrollDateTime day;
    day.SetDate(2024, 7, 1);
    status.SetDateActive(day);
    OEString message;
    EXPECT_EQ(manager->UpdateTaxServiceStatus(&status, message), PSStatSuccess);
    DateType32 stored;
    stored.Set(prefs.GetWendraDtActive(), LocalZone);
    EXPECT_EQ(stored, DateType32(7, 1, 2024));

    status.SetDateActive(OEPayrollDateTime());
    EXPECT_EQ(manager->UpdateTaxServiceStatus(&status, message), PSStatNotProcessed);
    EXPECT_TRUE(message.IsEmpty());
}

class InTimeZone {
public:
    explicit InTimeZone(const char* zone) { Set(zone); }
    ~InTimeZone() { Set("America/New_York"); }
    InTimeZone(const InTimeZone&) = delete;
    InTimeZone& operator=(const InTimeZone&) = delete;

private:
    static void Set(const char* zone) {
        setenv("TZ", zone, 1);
        tzset();
    }
};

TEST_F(ServiceResponseTest, TheTaxServiceStartsOnTheSameDayInEveryTimeZone) {
    // A host's company file can hold local midnight, reckoned with the time zone's offset of 1970.
    const auto localMidnight = [](DateType32 day) {
        constexpr std::int32_t offsetOfNewYork = 5;
        return static_cast<std::uint32_t>(
            FromSystemTime({day.GetYear(), day.GetMonth(), day.GetDay(), offsetOfNewYork}));
    };
    for (const DateType32 start : {DateType32(1, 1, 2026), DateType32(5, 15, 2026), DateType32(7, 1, 2026)}) {
        OETaxServiceStatus status;
        status.SetTaxServiceMode(OEModeActive);
        OEPayrollDateTime day;
        day.SetDate(start.GetFullYear(), start.GetMonth(), start.GetDay());
        status.SetDateActive(day);
        for (const char* const stores : {"America/New_York", "Pacific/Honolulu", "America/Indiana/Petersburg"}) {
            OEString message;
            {
                const InTimeZone zone(stores);
                EXPECT_EQ(manager->UpdateTaxServiceStatus(&status, message), PSStatSuccess);
            }
            const std::uint32_t now = prefs.GetWendraDtActive();
            for (const char* const reads :
                 {"America/New_York", "America/Chicago", "America/Los_Angeles", "Pacific/Honolulu"}) {
                SCOPED_TRACE(DateToString(start, FourDigitYear).str() + ", stored in " + stores + ", read in " + reads);
                const InTimeZone zone(reads);
                prefs.SetWendraDtActive(now);
                EXPECT_EQ(GetOnTaxServiceDate(), start);
                prefs.SetWendraDtActive(localMidnight(start));
                EXPECT_EQ(GetOnTaxServiceDate(), start);
            }
        }
    }
}

} // namespace
