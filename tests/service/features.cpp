/*
 * Checks how the services of a company are stored, cached, changed and turned into decisions. A
 * feature's status comes from the catalogue and from the service record in the company file, and
 * caches stand in front of both. Most tests set a status, change or damage one of these sources,
 * often as another user or with a refused read or write, and then ask again. Changing a status
 * also has effects on the token, the next IDs and the payroll item, which must be stored together
 * with it or not at all.
 */
#include "service/fsfeatures.h"

#include "app/host/catalogue.h"
#include "app/host/host.h"
#include "host/bankdetails/keypermissions.h"
#include "host/bankdetails/vendoraccount.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/hostbase/rawrecord.h"
#include "host/hostshell/application.h"
#include "host/hostshell/messages.h"
#include "host/hostshell/permissions.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/transactionguards.h"
#include "host/windows/clock.h"
#include "resources/messages.h"
#include "service/behaviours.h"
#include "service/derozurirav.h"
#include "service/derozuriravimage.h"
#include "service/featurestatuschange.h"
#include "service/flexsubs.h"
#include "service/psdates.h"
#include "service/servicerecordchange.h"
#include "service/servicesguidefile.h"
#include "service/sessionpin.h"
#include "service/validate.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <sqlite3.h>
#include <algorithm>
#include <cstdio>
#include <memory>
#include <string>

namespace {

using EmployeeManagement::GetServiceFromServiceLevel;
using EmployeeManagement::ServiceLevel;
using EmployeeManagement::SubscriptionDrivenBehaviors;

// A company with a service of type 4, subtype 3, and a catalogue that knows it.
class Features : public PayrollTest {
protected:
    // The catalogue is written before the company is opened, so that opening finds it. The first
    // character of the key selects the type, so "4key" with subtype 3 leads to the section
    // ServiceType4_3. Subtype 5 offers direct deposit alone, which the tests use for a level
    // without usage reporting.
    Features() {
        WriteCatalogue("[ServiceType4_3]\nFeatureList=DD,TFP,USAGERPT,CLOUD2,SF,WC\n"
                       "[ServiceType4_5]\nFeatureList=DD\n"
                       "[Feature_SF]\nType=offline\n"
                       "[Feature_EFP]\nType=Offline\n"
                       "[Feature_GUIDELINE]\nStatus=3\n");
        CompanyFile::Create(Company(), "Rosa");
        StoreUser({.name = "Rosa", .owner = true});
        host::CompanyIsOpen();
        Subscribe("4key", 3);
    }

    // A real file can be closed and opened again, or opened by a second connection, which a
    // company in memory would not allow.
    std::string Company() const { return Folder() / "company.vxw"; }

    // The new text replaces the whole catalogue. The monitor and the caches have to be dropped as
    // well, or they could go on answering from the old one.
    void WriteCatalogue(const std::string& body) {
        host::WriteCatalogue(Folder().string(), body);
        ServicesGuideFileMonitor::ReleaseMonitor();
        EmptyFeatureCaches();
    }

    // Stores key and subtype directly in the service record, under a lock. An empty key leaves the
    // company without a service level.
    static void Subscribe(const char* key, std::int32_t subtype) {
        const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
        LockReturnInfoType lock;
        ASSERT_EQ(record->AcquireLock(&lock), 0);
        char text[20] = {};
        std::snprintf(text, sizeof text, "%s", key);
        record->SetEsServiceKey(text);
        record->SetEsAgreementSubType(subtype);
        ASSERT_EQ(record->Write(), 0);
    }
};

TEST_F(Features, DirectDepositStaysOnWhenTheCompanyIsOpenedAgain) {
    DropMessages(); // closing would run the payroll update that opening has posted
    EXPECT_FALSE(IsDirectDepositActive(1));
    PSOnStatusChange(FeatureDD, ESG_FS_ACTIVE, 0);
    EXPECT_TRUE(IsDirectDepositActive(0));
    EXPECT_TRUE(IsFeatureActivated(FeatureDD));

    host::CloseCompany();
    EXPECT_FALSE(IsDirectDepositActive(0));
    // A second company must not inherit the status that was cached for the first.
    CompanyFile::Create(":memory:");
    host::CompanyIsOpen();
    EXPECT_FALSE(IsDirectDepositActive(0));
    host::CloseCompany();
    host::OpenCompany(Company(), "Rosa");
    // The status now comes from the stored record, since the caches have meanwhile served another
    // company.
    EXPECT_TRUE(IsDirectDepositActive(0));
    EXPECT_TRUE(log.checks.empty());
}

TEST_F(Features, TakeTheirStatusFromTypeThenRecordThenCatalogue) {
    // There is nothing in the record yet, so the status 3 of the catalogue applies. The next step
    // shows that an entry in the record overrides it.
    EXPECT_EQ(GetFeatureActivationStatus(FeatureGUIDELINE), ESG_FS_TERMINATED);
    SetFeatureStatus(FeatureGUIDELINE, ESG_FS_APPLIED_FOR);
    EXPECT_EQ(GetFeatureActivationStatus("GUIDELINE"), ESG_FS_APPLIED_FOR);
    SetFeatureStatus(FeatureSF, ESG_FS_TERMINATED);
    // The catalogue declares this feature offline and the level includes it, so it is active even
    // though the record says terminated.
    EXPECT_EQ(GetFeatureActivationStatus(FeatureSF), ESG_FS_ACTIVE);
    SetFeatureStatus(FeatureEFP, ESG_FS_ACTIVE);
    EXPECT_EQ(GetFeatureActivationStatus(FeatureEFP), ESG_FS_INACTIVE); // not in the level
    SetFeatureStatus(FeatureDD4V, ESG_FS_ACTIVE);
    EXPECT_FALSE(IsFeatureActivated(FeatureDD4V));
    // The general question also asks whether the level includes the feature, and it does not. This
    // function answers from the stored status nevertheless.
    EXPECT_TRUE(IsDD4VActive());

    // Without a key there is no level to include features, but a status in the record can still be
    // read.
    Subscribe("", 3);
    EXPECT_FALSE(IsFeatureIncluded(FeatureDD));
    EXPECT_EQ(GetFeatureActivationStatus(FeatureGUIDELINE), ESG_FS_APPLIED_FOR);
}

// What is edited before the catalogue is repaired must be marked for the next upload.
TEST_F(Features, OnlyUploadsOfDataGoOnWithADamagedCatalogue) {
    desk.AnswerMessage(message::CatalogueNotGenuine, "", -1);
    for (const FSFeature feature : {FeatureCLOUD2, FeatureTFP}) SetFeatureStatus(feature, ESG_FS_ACTIVE);
    // The catalogue is intact, then damaged, then repaired. The last round shows that the damaged
    // state is not remembered.
    for (const bool damaged : {false, true, false}) {
        WriteCatalogue("[ServiceType4_3]\nFeatureList=DD,TFP,USAGERPT,CLOUD2,SF,WC\n");
        if (damaged) WriteFile("Components/Payroll/DEROzurirav.dat", "[ServiceType4_3]\n");
        EXPECT_TRUE(IsFeatureActivated(FeatureCLOUD2));
        EXPECT_TRUE(SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData());
        EXPECT_FALSE(IsFeatureActivated(FeatureUSAGERPT)); // not active in the service record
        // The tax service stops while the catalogue is damaged, but the upload checked above goes
        // on.
        EXPECT_EQ(IsFeatureActivated(FeatureTFP), !damaged);
    }
}

TEST_F(Features, AreFixedInASampleCompany) {
    SetFeatureStatus(FeatureDD, ESG_FS_ACTIVE);
    // The sample flag changes what the caches should hold, so they are emptied after it is set.
    PrefGetPrefHandle()->SetCurrentFileIsSample(1);
    EmptyFeatureCaches();
    for (const FSFeature feature : {FeatureWC, FeaturePC, FeatureNTG, FeatureRTE, FeatureBFF, FeatureEFF}) {
        EXPECT_TRUE(IsFeatureActivated(feature)) << feature;
    }
    // The stored status is active, yet a sample company has only its fixed set of features.
    EXPECT_FALSE(IsFeatureActivated(FeatureDD));
    EXPECT_EQ(GetFeatureActivationStatus(FeatureDD), ESG_FS_INACTIVE);
    EXPECT_TRUE(VexleyValidator().IsFileSample());
    // The validator also needs an open company, while IsCompanySample looks at the preference
    // alone.
    GetApplicationState().isOpen = false;
    EXPECT_FALSE(VexleyValidator().IsFileSample());
    EXPECT_TRUE(IsCompanySample());
}

// The host passes these masks as numbers.
static_assert(PSTaxService == 1 && PSDirectDeposit == 2 && PSEitherService == 3 && PSBothServices == 7);
// Combined masks contain the simple ones: pending 18 includes applied 2, and in use 22 is pending
// plus active 4. One test can therefore accept several states.
static_assert(PSServiceApplied == 2 && PSServiceActive == 4 && PSServiceOff == 9 && PSServicePending == 18 &&
              PSServiceInUse == 22);

// For a single service only its own status matters, which is why the last case is false although
// the tax service is applied for. Either service needs one match, both services need two. Verified
// counts as active for direct deposit but not for the tax service.
TEST_F(Features, TestServicesAgainstAMask) {
    struct {
        std::int32_t taxService, directDeposit;
        PSServiceType services;
        PSServiceStatus accepted;
        bool matches;
    } const cases[] = {
        {ESG_FS_VERIFIED, ESG_FS_VERIFIED, PSDirectDeposit, PSServiceActive,
         true}, // verified direct deposit counts as active
        {ESG_FS_VERIFIED, ESG_FS_VERIFIED, PSTaxService, PSServiceActive, false},
        {ESG_FS_VERIFIED, ESG_FS_VERIFIED, PSDirectDeposit, PSServiceApplied, false},
        {ESG_FS_INACTIVE, ESG_FS_VERIFIED, PSDirectDeposit, PSServiceInUse, true},
        {ESG_FS_INACTIVE, ESG_FS_ACTIVE, PSEitherService, PSServiceActive, true},
        {ESG_FS_INACTIVE, ESG_FS_ACTIVE, PSBothServices, PSServiceActive, false},
        {ESG_FS_ACTIVE, ESG_FS_ACTIVE, PSBothServices, PSServiceActive, true},
        {ESG_FS_TERMINATED, ESG_FS_INACTIVE, PSTaxService, PSServiceOff, true},
        {ESG_FS_APPLIED_FOR, ESG_FS_INACTIVE, PSDirectDeposit, PSServicePending, false},
    };
    for (const auto& one : cases) {
        SetFeatureStatus(FeatureTFP, one.taxService);
        SetFeatureStatus(FeatureDD, one.directDeposit);
        EXPECT_EQ(PSTestServiceStatus(one.services, one.accepted), one.matches)
            << one.taxService << one.directDeposit << " " << one.services << " " << one.accepted;
    }
}

TEST_F(Features, ChangeNothingWhileTheRecordIsInUse) {
    SetFeatureStatus(FeatureDD, ESG_FS_ACTIVE);
    GetPPayrollDynPrefs()->SetWendraToken("77");
    // This refusal is used up by one lock, and the next one by one write, so the two failures are
    // tried separately.
    Refuse(StoreOperation::Lock, {.lock = LockKind::Record});
    PSOnStatusChange(FeatureDD, ESG_FS_TERMINATED, 0);
    EXPECT_EQ(log.checks, std::vector<std::string>{"FALSE"});
    Refuse(StoreOperation::Write, {.table = "raw"});
    PSOnStatusChange(FeatureDD, ESG_FS_TERMINATED, 0);
    EXPECT_EQ(log.checks.size(), 2u);
    EXPECT_TRUE(IsDirectDepositActive(0));
    // A terminated direct deposit could clear the token. It is still there, so the effects did not
    // run ahead of the refused change.
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken(), "77");
    EXPECT_TRUE(HeldLocks().empty());
}

TEST_F(Features, AreNotCachedAfterAFailedRead) {
    SetFeatureStatus(FeatureTFP, ESG_FS_ACTIVE);
    ESGService::ResetServicesCache();
    Refuse(StoreOperation::Read, {.table = "raw"}, -1);
    GetFeatureActivationStatus(FeatureTFP);
    // While the status is unknown, a deletion is logged anyway, since an entry that is missing
    // could not be made up later.
    EXPECT_TRUE(SubscriptionDrivenBehaviors().ShouldAddEmployeeToDeletedLog());
    ClearRefusals();
    // The right answer returns without emptying any cache, so the failed read left nothing behind.
    EXPECT_EQ(GetFeatureActivationStatus(FeatureTFP), ESG_FS_ACTIVE);
}

TEST_F(Features, AreNotCachedWhileNoCompanyIsOpen) {
    DropMessages(); // closing would run the payroll update that opening has posted
    SetFeatureStatus(FeatureDD, ESG_FS_ACTIVE);
    host::CloseCompany();
    // Asking while the company is closed must not leave "inactive" in the cache for the next
    // company.
    EXPECT_EQ(GetFeatureActivationStatus(FeatureDD), ESG_FS_INACTIVE);
    EXPECT_EQ(CachedServiceRecord(FSService{4}, false), nullptr);
    // Opens only the file, without telling the host, so nothing but the lookup itself can refresh
    // the record.
    CompanyFile::Open(Company(), "Rosa");
    EXPECT_NE(CachedServiceRecord(FSService{4}, false), nullptr);
    EXPECT_EQ(GetFeatureActivationStatus(FeatureDD), ESG_FS_ACTIVE);
}

DBRecord StoredRecord() { return {companyDataFile, serviceRecordTable, ClassicPayrollService::recordNumber}; }

// Reads the stored record as raw bytes, past the caches, so that a test can put an earlier state
// back later.
std::string StoredBytes() {
    std::string bytes(StoredRecord().GetSize(), '\0');
    EXPECT_EQ(StoredRecord().Read(bytes.data(), StoredRecord().GetSize()), dbFound);
    return bytes;
}

// Stores the bytes without the knowledge of this process's caches.
void StoreAsAnotherUser(const std::string& bytes) {
    ASSERT_TRUE(StoredRecord().Write(bytes.data(), static_cast<std::uint32_t>(bytes.size())));
}

TEST_F(Features, CompanyInformationWaitsToBeSentWhenDirectDepositBeginsOnlyIfTheCompanyHadAService) {
    const struct {
        FSFeature before;
        std::int32_t status;
        std::uint8_t waits;
    } cases[] = {
        {FeatureDD, ESG_FS_INACTIVE, 0},
        {FeatureDD, ESG_FS_APPLIED_FOR, 1},
        {FeatureTFP, ESG_FS_ACTIVE, 1},
        {FeatureCLOUD2, ESG_FS_ACTIVE, 1},
    };
    for (const auto& one : cases) {
        // Each round begins without any service, so that the case alone decides whether the
        // company had one before.
        for (const FSFeature feature : {FeatureDD, FeatureTFP, FeatureCLOUD2})
            SetFeatureStatus(feature, ESG_FS_INACTIVE);
        SetFeatureStatus(one.before, one.status);
        // The mark is set beforehand, so a 0 at the end means that the beginning of direct deposit
        // has cleared it.
        GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(1);
        PSOnStatusChange(FeatureDD, ESG_FS_ACTIVE, 0);
        EXPECT_TRUE(IsDirectDepositActive(0));
        // The difference of the pointers is the index of the case, printed if the check fails.
        EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraSendCompanyInfo(), one.waits) << &one - cases;
    }
}

// Direct deposit must not begin a second time, since that would number records again.
TEST_F(Features, AStatusThatAnotherUserStoredIsNotANewOne) {
    const std::string before = StoredBytes();
    PSOnStatusChange(FeatureDD, ESG_FS_ACTIVE, 0);
    const std::string theirs = StoredBytes();
    // Puts the old record back and empties the caches, so this process believes direct deposit is
    // off. The active record is then stored behind its back, as if another user had been quicker.
    StoreAsAnotherUser(before);
    CleanUpServiceObjects();
    EmptyFeatureCaches();
    ASSERT_FALSE(IsDirectDepositActive(0));
    StoreAsAnotherUser(theirs);

    GetPPayrollDynPrefs()->SetServerNextPayrollTxID(0); // the beginning would set it
    PSOnStatusChange(FeatureDD, ESG_FS_ACTIVE, 0);
    // The change has to compare with the stored record and not with the cached one. Otherwise it
    // would take the status for new and run the beginning again.
    EXPECT_TRUE(IsDirectDepositActive(0));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetServerNextPayrollTxID(), 0u);
}

// Otherwise the paychecks that this user writes after another one's send has activated a service would never be sent.
TEST_F(Features, AStatusThatAnotherUserStoresIsSeenAtOnce) {
    // A second connection to the same file acts as the other user, past all caches of this
    // process.
    sqlite3* file = nullptr;
    ASSERT_EQ(sqlite3_open(Company().c_str(), &file), SQLITE_OK);
    const auto asAnotherUser = [file](const char* sql) {
        EXPECT_EQ(sqlite3_exec(file, sql, nullptr, nullptr, nullptr), SQLITE_OK) << sqlite3_errmsg(file);
    };
    PSOnStatusChange(FeatureDD, ESG_FS_ACTIVE, 0);
    // A temporary table belongs to its connection alone, so the copy of the active record leaves
    // the company file unchanged.
    asAnotherUser("CREATE TEMP TABLE active AS SELECT * FROM raw");
    PSOnStatusChange(FeatureDD, ESG_FS_INACTIVE, 0);
    ASSERT_FALSE(IsDirectDepositActive(0));
    asAnotherUser("REPLACE INTO raw SELECT * FROM active");
    // No cache was emptied since the last question, so the lookup itself has to notice the foreign
    // write.
    EXPECT_TRUE(IsDirectDepositActive(0));
    sqlite3_close(file);
}

TEST_F(Features, KeepTheUsageFlagsThatAnotherUserStored) {
    // The flags are bits numbered by feature. The remaining nine bytes of the array are zero, so
    // each call replaces all earlier flags.
    const auto storeFlags = [](unsigned char firstFlags) {
        const unsigned char flags[10] = {firstFlags};
        ASSERT_TRUE(ChangeServiceRecord([&](auto& record) { return record.SetEsFeatureUsageFlag(flags); }));
    };
    storeFlags(1 << FeatureWC);
    const std::string theirs = StoredBytes();
    storeFlags(0);
    StoreAsAnotherUser(theirs);
    ASSERT_FALSE(HasFeatureBeenAvailable(FeatureWC)); // this process has not seen it yet

    // The update must add its flags to those in the stored record. If it started from the stale
    // cached copy, it would wipe out the other user's flag.
    EXPECT_TRUE(UpdateFeaturesBeenAvailable());
    EXPECT_TRUE(HasFeatureBeenAvailable(FeatureSF));
    // The catalogue does not declare this feature offline, so its flag can only come from the
    // other user.
    EXPECT_TRUE(HasFeatureBeenAvailable(FeatureWC));
}

// A reply of the service may contain a status that this version does not know.
TEST_F(Features, KeepTheirStatusWhenTheNewOneIsUnknown) {
    const std::int32_t features = CachedClassicServiceRecord()->GetNumFeatures();
    PSOnStatusChange(FeatureDD4V, 9, 0); // not in the record yet
    // An unknown status must not even create an entry for a feature that had none.
    EXPECT_EQ(CachedClassicServiceRecord()->GetNumFeatures(), features);
    SetFeatureStatus(FeatureDD, ESG_FS_ACTIVE);
    GetPPayrollDynPrefs()->SetWendraToken("77");
    PSOnStatusChange(FeatureDD, -1, 0);
    EXPECT_TRUE(IsDirectDepositActive(0));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken(), "77");
    // One failed check for each of the two unknown values, 9 and -1.
    EXPECT_EQ(std::ranges::count(log.checks, "FALSE"), 2);
}

TEST_F(Features, AreRestoredByARollback) {
    RollbackOnExit download;
    SetFeatureStatus(FeatureCLOUD2);
    EXPECT_TRUE(IsFeatureActivated(FeatureCLOUD2));
    // The rollback must undo the cached status along with the stored one.
    download.Rollback();
    EXPECT_FALSE(IsFeatureActivated(FeatureCLOUD2));
    // The index -1 means that the entry itself is gone, not just set to inactive.
    EXPECT_EQ(CachedClassicServiceRecord()->GetIndexByFeatureCode("CLOUD2"), -1);

    RollbackOnExit refused; // the commit will fail
    SetFeatureStatus(FeatureCLOUD2);
    // The failure comes at the very end, after the status was written inside the transaction. A
    // failed commit must have the same effect as a rollback.
    Refuse(StoreOperation::End);
    EXPECT_FALSE(refused.Commit());
    EXPECT_FALSE(IsFeatureActivated(FeatureCLOUD2));
}

TEST_F(Features, EndOfDirectDepositResetsTokenAndNextIDs) {
    // If the level reported usage, the token would still be needed, so this level shows the effect
    // of direct deposit ending.
    Subscribe("4key", 5); // without usage reporting
    SetFeatureStatus(FeatureDD, ESG_FS_VERIFIED);
    GetPPayrollDynPrefs()->SetWendraToken("77");
    GetPPayrollDynPrefs()->SetServerNextEmployeeID(12);
    PSOnStatusChange(FeatureDD, ESG_FS_INACTIVE, 0);
    EXPECT_TRUE(GetPPayrollDynPrefs()->GetWendraToken().IsEmpty());
    EXPECT_EQ(GetPPayrollDynPrefs()->GetServerNextEmployeeID(), 1);
}

TEST_F(Features, TheTaxServiceThatAUserStartsInTheEveningStartsOnThatDay) {
    // Midnight in UTC on March 5 is still the evening of March 4 in New York. The local date must
    // win, or the tax service would start a day late.
    Clock::Stop(SystemTime{2025, 3, 5, 0, 0, 0, 0}); // 7 pm in New York
    desk.AnswerText("should have valid IDs");
    PSOnStatusChange(FeatureTFP, ESG_FS_ACTIVE, 1);
    EXPECT_EQ(GetOnTaxServiceDate(), DateType32(3, 4, 2025));
}

// Without its token, a company would get all its payroll again and lose the voids that wait.
TEST_F(Features, EndOfDirectDepositLeavesTheTaxServiceItsTokenAndNextIDs) {
    Subscribe("4key", 5);
    SetFeatureStatus(FeatureDD, ESG_FS_ACTIVE);
    SetFeatureStatus(FeatureTFP, ESG_FS_ACTIVE);
    GetPPayrollDynPrefs()->SetWendraToken("77");
    GetPPayrollDynPrefs()->SetServerNextEmployeeID(12);
    PSOnStatusChange(FeatureDD, ESG_FS_TERMINATED, 0);
    // The same end of direct deposit as in the test that resets them, but the active tax service
    // still uses the token and the next ID.
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken(), "77");
    EXPECT_EQ(GetPPayrollDynPrefs()->GetServerNextEmployeeID(), 12);
}

TEST_F(Features, EndOfTheTaxServiceEmptiesTheRecord) {
    SetFeatureStatus(FeatureDD, ESG_FS_ACTIVE);
    PSOnStatusChange(FeatureTFP, ESG_FS_ACTIVE, 0);
    ASSERT_TRUE(PSTestServiceStatus(PSBothServices, PSServiceActive));
    // Ending an active tax service ends direct deposit too: no feature is left, and the service
    // type becomes none.
    PSOnStatusChange(FeatureTFP, ESG_FS_TERMINATED, 0);
    EXPECT_EQ(CachedClassicServiceRecord()->GetNumFeatures(), 0);
    EXPECT_EQ(CachedClassicServiceRecord()->GetServiceType(), CWendraAppNum::SERVICE_NONE);
    EXPECT_FALSE(PSTestServiceStatus(PSEitherService, PSServiceInUse));
    EXPECT_TRUE(log.checks.empty());
    EXPECT_TRUE(HeldLocks().empty());
}

TEST_F(Features, EndOfATaxServiceThatWasNeverActiveKeepsDirectDeposit) {
    Subscribe("4key", 1);
    SetFeatureStatus(FeatureDD, ESG_FS_ACTIVE);
    // None of these states counts as an active tax service, so its end is only noted and the rest
    // of the record stays.
    for (const std::int32_t before : {ESG_FS_INACTIVE, ESG_FS_APPLIED_FOR, ESG_FS_VERIFIED}) {
        SetFeatureStatus(FeatureTFP, before);
        PSOnStatusChange(FeatureTFP, ESG_FS_TERMINATED, 0);
        EXPECT_EQ(GetFeatureActivationStatus(FeatureTFP), ESG_FS_TERMINATED);
        EXPECT_TRUE(IsDirectDepositActive(0)) << before;
    }
}

TEST_F(Features, AStatusIsNotStoredWithoutItsEffects) {
    Subscribe("4key", 5); // without usage reporting
    SetFeatureStatus(FeatureDD, ESG_FS_ACTIVE);
    GetPPayrollDynPrefs()->SetWendraToken("77");
    // The effects are stored in the preferences, which refuse every write for now. The status in
    // the record has to be taken back with them, for an end as well as for a beginning.
    Refuse(StoreOperation::Write, {.table = "payroll_preferences"}, -1);
    PSOnStatusChange(FeatureDD, ESG_FS_TERMINATED, 0);
    PSOnStatusChange(FeatureTFP, ESG_FS_ACTIVE, 1);
    ClearRefusals();
    EXPECT_TRUE(IsDirectDepositActive(0));
    EXPECT_EQ(GetFeatureActivationStatus(FeatureTFP), ESG_FS_INACTIVE);
    // The user must not be told about a start that was not stored.
    EXPECT_TRUE(desk.boxes.empty());
    EXPECT_TRUE(HeldLocks().empty());

    // The same changes succeed once writing works again, so the failed attempts left nothing that
    // blocks them.
    PSOnStatusChange(FeatureDD, ESG_FS_TERMINATED, 0);
    EXPECT_TRUE(GetPPayrollDynPrefs()->GetWendraToken().IsEmpty());
    desk.AnswerText("should have valid IDs");
    PSOnStatusChange(FeatureTFP, ESG_FS_ACTIVE, 1);
    EXPECT_EQ(GetFeatureActivationStatus(FeatureTFP), ESG_FS_ACTIVE);
    EXPECT_NE(GetPPayrollDynPrefs()->GetWendraDtActive(), 0u);
}

TEST_F(Features, DirectDepositDoesNotBeginWithoutItsPayrollItem) {
    Subscribe("4key", 5);
    const auto hasItem = [] { return CCPayItem().FindSpecialPayItem(DirectDeposit).IsValid(); };
    ASSERT_FALSE(hasItem());
    // Only the first write is refused. The first attempt therefore fails as a whole, and the
    // second creates the item and activates direct deposit.
    Refuse(StoreOperation::Write, {.table = "pay_item"});
    EXPECT_FALSE(ChangeFeatureStatus(FeatureDD, ESG_FS_ACTIVE));
    EXPECT_TRUE(ChangeFeatureStatus(FeatureDD, ESG_FS_ACTIVE));
    EXPECT_TRUE(hasItem());
}

TEST_F(Features, LevelWithoutUsageReportingClearsTheToken) {
    SetFeatureStatus(FeatureTFP, ESG_FS_ACTIVE);
    GetPPayrollDynPrefs()->SetWendraToken("77");
    Subscribe("4key", 5);
    // The active tax service still needs the token, although the new level has no usage reporting.
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken(), "77");
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    Subscribe("4key", 3);
    EXPECT_EQ(GetPPayrollDynPrefs()->GetWendraToken(), "77");
    // Now neither a service nor usage reporting needs the token, so the same change of level
    // clears it.
    Subscribe("4key", 5);
    EXPECT_TRUE(GetPPayrollDynPrefs()->GetWendraToken().IsEmpty());
}

TEST_F(Features, ThatHaveBeenAvailableAreRemembered) {
    EXPECT_FALSE(HasFeatureBeenAvailable(FeatureNone));
    SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR);
    SetFeatureStatus(FeatureCLOUD2, ESG_FS_ACTIVE);
    EXPECT_TRUE(UpdateFeaturesBeenAvailable());
    EXPECT_TRUE(HasFeatureBeenAvailable(FeatureDD));
    EXPECT_TRUE(HasFeatureBeenAvailable(FeatureSF));
    EXPECT_FALSE(HasFeatureBeenAvailable(FeatureCLOUD2)); // only those without a status of their own
    SetFeatureStatus(FeatureDD, ESG_FS_INACTIVE);
    EXPECT_TRUE(UpdateFeaturesBeenAvailable());
    // The flag stays after the feature has ended, since it tells what was once available.
    EXPECT_TRUE(HasFeatureBeenAvailable(FeatureDD));
    Subscribe("8key", 3);
    EXPECT_TRUE(UpdateFeaturesBeenAvailable()); // its level has none
    Subscribe("4key", 3);
    // The catalogue now makes another feature available, so a flag has to be written. The refused
    // write must reach the caller as false.
    WriteCatalogue("[ServiceType4_3]\nFeatureList=DD,SF,WC\n[Feature_WC]\nType=offline\n");
    Refuse(StoreOperation::Write, {.table = "raw"});
    EXPECT_FALSE(UpdateFeaturesBeenAvailable());
}

TEST_F(Features, HaveCodesAndStatusTexts) {
    // The loop relies on the features being numbered from 0 without gaps, and on each of them
    // having a code that leads back to it.
    for (std::int32_t i = 0; i <= FeatureGUIDELINE; ++i) {
        const auto feature = static_cast<FSFeature>(i);
        EXPECT_EQ(GetFeatureFromCode(GetCodeFromFeature(feature)), feature);
    }
    EXPECT_EQ(GetCodeFromFeature(FeatureGENLUNDA), "GENLUNDA");
    // Codes are found regardless of case but have to match as a whole: DDX is not taken for DD.
    EXPECT_EQ(GetFeatureFromCode("paygowc"), FeaturePAYGOWC);
    EXPECT_EQ(GetFeatureFromCode("DDX"), FeatureNone);
    EXPECT_EQ(GetFeatureStatusFromText("verified"), ESG_FS_VERIFIED);
    EXPECT_EQ(GetFeatureStatusFromText(""), -1);
    EXPECT_TRUE(GetFeatureStatusText(7).IsEmpty());
}

TEST_F(Features, DecideWhatTheProgramDoes) {
    // One object serves the whole test, so its answers must follow the current status and not the
    // one at its creation.
    const SubscriptionDrivenBehaviors can;
    SetFeatureStatus(FeatureTFP, ESG_FS_ACTIVE);
    EXPECT_TRUE(can.CanUploadPayrollData());
    EXPECT_TRUE(can.ShouldAddTransToDeletedLog());
    EXPECT_TRUE(can.IsZeroPSIDInvalidForVerify());
    EXPECT_TRUE(can.ShouldPromptForPendingPaychecks());
    EXPECT_FALSE(can.ShouldOnlyVerifyPayrollServiceData());
    EXPECT_FALSE(can.CanUploadUsageData());

    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    EXPECT_FALSE(can.CanUploadPayrollData());
    // Usage reporting alone also allows an upload of payroll data, but deletions are not logged
    // for it.
    SetFeatureStatus(FeatureUSAGERPT, ESG_FS_ACTIVE);
    EXPECT_TRUE(can.CanUploadUsageData());
    EXPECT_TRUE(can.CanUploadPayrollData());
    EXPECT_TRUE(can.CanVerifyPayrollServiceData());
    EXPECT_FALSE(can.ShouldAddTransToDeletedLog());

    SetFeatureStatus(FeatureCLOUD2, ESG_FS_ACTIVE);
    // An active CLOUD2 takes the place of the usage upload.
    EXPECT_FALSE(can.CanUploadUsageData());
    EXPECT_FALSE(can.MustSendPaychecksFromMessageExchange());

    // The type is the first character of the key. Type 4 shows that the subtype matters too: 6
    // brings the reminder and 5 does not. For type 7 the same subtype 6 brings none.
    struct {
        const char* key;
        std::int32_t subtype;
        bool mustUpgrade, remindsOfEmployees, updatesOnline;
    } const levels[] = {
        {"4key", 5, false, false, true},  {"4key", 6, false, true, true}, {"7key", 6, false, false, true},
        {"8key", 4, false, false, false}, {"5key", 4, true, true, false}, {"", 0, false, true, false},
    };
    for (const auto& level : levels) {
        Subscribe(level.key, level.subtype);
        EXPECT_EQ(can.MustDoPayrollUpgrade(), level.mustUpgrade) << level.key;
        EXPECT_EQ(can.CanRemindEmployeeCreation(), level.remindsOfEmployees) << level.key;
        EXPECT_EQ(can.CanReceiveOnlineUpdates(), level.updatesOnline) << level.key;
    }
}

TEST_F(Features, DecideWhatTheSendCenterShows) {
    SetFeatureStatus(FeatureCLOUD2, ESG_FS_ACTIVE);
    // Init takes a snapshot that the getters read. It has to be called again after the permission
    // changes.
    COnlineFeatureSendStatus::Init();
    EXPECT_TRUE(COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter());
    EXPECT_TRUE(COnlineFeatureSendStatus::GetShowCloudInSendCenter());
    EXPECT_FALSE(COnlineFeatureSendStatus::GetShowDD4VInSendCenter());
    SetPermission(ProgramFeature::Payroll, 0, false);
    COnlineFeatureSendStatus::Init();
    EXPECT_FALSE(COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter());
    EXPECT_FALSE(COnlineFeatureSendStatus::GetShowCloudInSendCenter());
    // Being offered depends on the subscription, not on what the current user may do.
    EXPECT_TRUE(COnlineFeatureSendStatus::GetIsCloudV2Offered());
}

TEST_F(Features, DecideTheEnrolmentStatus) {
    SetFeatureStatus(FeatureDD, ESG_FS_APPLIED_FOR);
    EXPECT_FALSE(IsDirectDepositActive(0));
    // With 1 as its argument, the function also accepts an application that is still under way.
    EXPECT_TRUE(IsDirectDepositActive(1));
    EXPECT_TRUE(IsDirectDepositApplied());
    // A tax service with a verified bank account ends the applied state of direct deposit,
    // although the latter's own status has not changed.
    SetFeatureStatus(FeatureTFP, ESG_FS_VERIFIED);
    EXPECT_FALSE(IsDirectDepositApplied());
    EXPECT_FALSE(IsActiveEFileAndPay());
    WriteCatalogue("[ServiceType4_3]\nFeatureList=TRACCT\n");
    EXPECT_TRUE(IsAccountantUser());
    // Having the accountant feature in the level makes an accountant, but filing and paying also
    // wait for its active status.
    EXPECT_FALSE(IsActiveEFileAndPay());
    SetFeatureStatus(FeatureTRACCT, ESG_FS_ACTIVE);
    EXPECT_TRUE(IsActiveEFileAndPay());
}

TEST_F(Features, ClearPinResetKeysOfUsersOrOfAllThatAreStored) {
    // Loads the permission anew each time, so the tests see what is stored and not an object in
    // memory.
    const auto keyOf = [](std::uint32_t number) {
        DMKeyPermissions::IDBKeyPermissions permission;
        permission.Load(number);
        return permission.GetPinResetKey();
    };
    const std::uint32_t user = GetCurrentUserID();
    // The second number belongs to no user of the company. Clearing by user leaves its key alone,
    // and only the reset of the administrator's password reaches it.
    for (const std::uint32_t number : {user, user + 100}) {
        DMKeyPermissions::IDBKeyPermissions permission;
        permission.Load(number);
        permission.SetPinResetKey("key");
        ASSERT_TRUE(permission.Update().Succeeded());
    }
    ClearPinResetKeys(false);
    EXPECT_EQ(keyOf(user), "");
    EXPECT_EQ(keyOf(user + 100), "key");
    HandleAdminPasswordReset();
    EXPECT_EQ(keyOf(user + 100), "");
}

TEST_F(Features, KnowWhetherAVendorHasABankAccount) {
    EXPECT_FALSE(HasEverAddedVendorBankInfo());
    ASSERT_GT(StoreVendorAccount({.routingNumber = "021000021"}), 0);
    EXPECT_TRUE(HasEverAddedVendorBankInfo());
}

TEST(SessionPin, LeavesNothingBehind) {
    SetSessionPin(Util::TString(std::string("4711")));
    // The copy shares its characters with the stored PIN. A send must therefore finish with it
    // before the PIN is cleared, since clearing overwrites the copy as well.
    const Util::TString forTheSend = GetSessionPin();
    EXPECT_EQ(forTheSend, "4711");
    SetSessionPin("");
    EXPECT_TRUE(GetSessionPin().IsEmpty());
    EXPECT_EQ(forTheSend.str().find("4711"), std::string::npos); // the caller's copy is wiped too
}

TEST_F(Features, LevelsHaveNumbers) {
    // Each number must survive the way into a level and back.
    for (const FSService service : {100, 198, 300, 398, 250, 7, 13}) {
        EXPECT_EQ(GetServiceFromServiceLevel(ServiceLevel(service)), service);
    }
    EXPECT_EQ(ServiceLevel(FSService{4}), ServiceLevel(CWendraAppNum::SERVICE_4, 3)); // the company's subtype
    EXPECT_EQ(ServiceLevel('8'), ServiceLevel(CWendraAppNum::SERVICE_8, 3));
    // A letter stands for a type above 9, as in hexadecimal, where E is 14.
    EXPECT_EQ(ServiceLevel('E').GetType(), CWendraAppNum::SERVICE_14);
    EXPECT_FALSE(ServiceLevel('x').IsValid());
    EXPECT_EQ(GetServiceFromServiceLevel({CWendraAppNum::SERVICE_4, 0}), 4);
    // Type 7 has no subtypes here, so the 5 is dropped.
    EXPECT_EQ(ServiceLevel(CWendraAppNum::SERVICE_7, 5).GetSubType(), 0);
    // Levels are ordered by type first. A higher subtype does not lift type 4 above type 7.
    EXPECT_TRUE(ServiceLevel(CWendraAppNum::SERVICE_4, 2) < ServiceLevel(CWendraAppNum::SERVICE_7, 0));
    // The company's type 4 with subtype 3 has the number 102.
    EXPECT_EQ(WhatClassicService(), 102);

    ServiceLevelList list;
    // Add accepts even an empty level, which takes index 0. The repeated level is stored once, so
    // the count is 2. Find does not report the empty level although it is in the list.
    list.Add({});
    list.AddUnique(ServiceLevel(FSService{7}));
    list.AddUnique(ServiceLevel(FSService{7}));
    EXPECT_EQ(list.GetCount(), 2);
    EXPECT_EQ(list.Find({}), -1);
    EXPECT_EQ(list.Find(ServiceLevel(FSService{7})), 1);
}

} // namespace
