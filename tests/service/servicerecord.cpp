#include "service/derozurirav.h"

#include "host/hostbase/notify.h"
#include "host/hostbase/rawrecord.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/transactionguards.h"
#include "service/derozuriravimage.h"
#include "service/featurestatuschange.h"
#include "service/flexsubs.h"
#include "tests/fixture/fixture.h"

#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <functional>
#include <memory>
#include <string>
#include <thread>
#include <vector>

namespace {

using Record = std::unique_ptr<ClassicPayrollService>;

Record Fetch() { return Record(ClassicServiceRecordFactory()); }

DBRecord StoredRecord() { return {companyDataFile, serviceRecordTable, ClassicPayrollService::recordNumber}; }
bool IsStored() { return StoredRecord().Exists(); }

void SetKey(ClassicPayrollService& record, const char* text) {
    char key[20] = {};
    std::snprintf(key, sizeof key, "%s", text);
    ASSERT_EQ(record.SetEsServiceKey(key), 0);
}

class ServiceRecord : public PayrollTest {
protected:
    ServiceRecord() { CompanyFile::Create(":memory:"); }
};

TEST(ServiceRecordFormat, GoesThroughTheTransform) {
    std::uint8_t bytes[] = {'a', 'b', 'c'};
    ESGServiceCallback().OnWrite(bytes, 3);
    EXPECT_EQ(std::to_array(bytes), (std::array<std::uint8_t, 3>{0x61, 0x63, 0x61}));
}

// Existing company files must stay readable.
TEST_F(ServiceRecord, IsStoredFieldByField) {
    const Record record = Fetch();
    SetKey(*record, "8abc");
    ASSERT_EQ(record->AddFeature("DD", ESG_FS_ACTIVE), 1);
    ASSERT_EQ(record->Write(), 0);

    const DBRecord stored = StoredRecord();
    std::string bytes(stored.GetSize(), '\0');
    ASSERT_EQ(stored.Read(bytes.data(), stored.GetSize()), dbFound);
    for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<char>(bytes[i] ^ static_cast<char>(i));
    EXPECT_EQ(bytes.size(), 5501u + 15);
    EXPECT_EQ(bytes.substr(0, 5), std::string("8ABC\0", 5));
    EXPECT_EQ(bytes.substr(bytes.size() - 83, 15), std::string("DD\0\0\0\0\0\0\0\0\0\2\0\0\0", 15));
}

TEST_F(ServiceRecord, KeepsATextThatIsSetToItself) {
    const Record record = Fetch();
    const char id[32] = "12345";
    ASSERT_EQ(record->SetEsWendraUserID(id), 0);
    ASSERT_EQ(record->SetEsWendraUserID(record->GetEsWendraUserID()), 0);
    EXPECT_STREQ(record->GetEsWendraUserID(), id);
}

TEST_F(ServiceRecord, IsCreatedBlankOnRequest) {
    EXPECT_EQ(CachedServiceRecord(FSService{4}, false), nullptr);
    EXPECT_FALSE(IsStored());
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    ASSERT_NE(record, nullptr);
    EXPECT_TRUE(IsStored());
    EXPECT_EQ(record->GetServiceType(), CWendraAppNum::SERVICE_NONE);
    EXPECT_EQ(record->GetNumFeatures(), 0);
    EXPECT_EQ(CachedServiceRecord(FSService{7}, false), record);
}

TEST_F(ServiceRecord, IsRecreatedAfterItsCreationIsRolledBack) {
    RollbackOnExit other;
    ASSERT_NE(CachedClassicServiceRecord(), nullptr);
    other.Rollback();
    const Record record = Fetch();
    LockReturnInfoType lock;
    ASSERT_EQ(record->AcquireLock(&lock), 0);
    SetKey(*record, "4key");
    ASSERT_EQ(record->Write(), 0);
    RollbackOnExit another; // an unrelated transaction
    another.Rollback();
    EXPECT_EQ(record->SetCpAllowManualCalc(1), 0);
    EXPECT_EQ(record->Write(), 0);
    EXPECT_TRUE(IsStored());
}

TEST_F(ServiceRecord, ChangesOnlyUnderItsLock) {
    ASSERT_NE(CachedClassicServiceRecord(), nullptr);
    const Record record = Fetch();
    EXPECT_EQ(record->SetCpLastRemindDate({3, 1, 2024}), serviceNotLocked);
    EXPECT_EQ(record->Write(), serviceNotLocked);

    LockReturnInfoType lock;
    ASSERT_EQ(record->AcquireLock(&lock), 0);
    EXPECT_EQ(record->AcquireLock(&lock), serviceInUse);
    EXPECT_EQ(record->SetCpLastRemindDate({3, 1, 2024}), 0);
    Refuse(StoreOperation::Write, {.table = "raw"});
    EXPECT_EQ(record->Write(), serviceNotWritten);
    EXPECT_TRUE(CachedClassicServiceRecord()->GetCpLastRemindDate().IsZero());
    EXPECT_EQ(record->Write(), 0);
    EXPECT_EQ(CachedClassicServiceRecord()->GetCpLastRemindDate(), DateType32(3, 1, 2024));

    ClassicPayrollService copy(*record);
    EXPECT_EQ(copy.SetCpLastRemindDate({}), serviceNotLocked);
    *record = copy;
    EXPECT_TRUE(HeldLocks().empty());

    Refuse(StoreOperation::Lock);
    EXPECT_EQ(record->AcquireLock(&lock), serviceInUse);
    EXPECT_EQ(lock.lockStatus, RECORD_IN_USE);
}

TEST_F(ServiceRecord, ThatCannotBeReadIsNeverOverwritten) {
    const std::string damaged = "not what the dictionary says";
    const DBRecord stored = StoredRecord();
    ASSERT_TRUE(stored.Write(damaged.data(), static_cast<std::uint32_t>(damaged.size())));

    EXPECT_EQ(CachedClassicServiceRecord(), nullptr);
    const Record record = Fetch();
    EXPECT_EQ(record->SetCpAllowManualCalc(1), serviceNotLocked);
    EXPECT_EQ(record->Write(), serviceNotLocked);
    LockReturnInfoType lock;
    EXPECT_EQ(record->AcquireLock(&lock), E_FAIL);
    EXPECT_TRUE(HeldLocks().empty());
    EXPECT_FALSE(IsFeatureActivated(FeatureDD));
    PSOnStatusChange(FeatureDD, ESG_FS_ACTIVE, 0);

    std::string now(stored.GetSize(), '\0');
    ASSERT_EQ(stored.Read(now.data(), stored.GetSize()), dbFound);
    EXPECT_EQ(now, damaged);

    // A failed read is not cached: the record is found once it can be read again.
    ASSERT_TRUE(stored.Delete());
    ASSERT_NE(CachedClassicServiceRecord(), nullptr);
    CleanUpServiceObjects();
    Refuse(StoreOperation::Read, {.table = "raw"}, 4);
    EXPECT_EQ(CachedClassicServiceRecord(), nullptr);
    ClearRefusals();
    EXPECT_NE(CachedClassicServiceRecord(), nullptr);
}

TEST_F(ServiceRecord, ACopyOfTheCachedOneHasItsDataAndNeedsTheLock) {
    const Record first = Fetch();
    SetKey(*first, "4KEY");
    ASSERT_EQ(first->Write(), 0);

    ClassicPayrollService copy(*CachedClassicServiceRecord()), assigned;
    assigned = *CachedClassicServiceRecord();
    for (ClassicPayrollService* record : {&copy, &assigned}) {
        EXPECT_STREQ(record->GetEsServiceKey(), "4KEY");
        EXPECT_EQ(record->Write(), serviceNotLocked);
    }
    EXPECT_STREQ(CachedClassicServiceRecord()->GetEsServiceKey(), "4KEY");
}

TEST_F(ServiceRecord, ThatAnotherUserHasJustCreatedIsNotReplaced) {
    const DBRecord stored = StoredRecord();
    const Record first = Fetch();
    SetKey(*first, "4THEIRS");
    ASSERT_EQ(first->Write(), 0);
    std::string theirs(stored.GetSize(), '\0');
    ASSERT_EQ(stored.Read(theirs.data(), stored.GetSize()), dbFound);

    // This process finds no record and gets a new object; then the other user's record appears.
    const auto loseTheRace = [&] {
        stored.Delete();
        ESGService::ResetServicesCache();
        EXPECT_EQ(CachedServiceRecord(FSService{4}, false), nullptr);
        Record fresh = Fetch();
        stored.Write(theirs.data(), static_cast<std::uint32_t>(theirs.size()));
        return fresh;
    };
    loseTheRace();
    EXPECT_STREQ(CachedClassicServiceRecord()->GetEsServiceKey(), "4THEIRS");
    loseTheRace();
    EXPECT_STREQ(Fetch()->GetEsServiceKey(), "4THEIRS");
    EXPECT_EQ(loseTheRace()->Write(), serviceNotWritten);

    const Record locked = loseTheRace();
    LockReturnInfoType lock;
    ASSERT_EQ(locked->AcquireLock(&lock), 0);
    EXPECT_STREQ(locked->GetEsServiceKey(), "4THEIRS");
    EXPECT_EQ(HeldLocks().size(), 1u);
}

TEST_F(ServiceRecord, AnnouncesANewLevelBeforeStoringIt) {
    struct Listener : CNotify<CNotifyServiceLevelChanged> {
        void OnNotify(const CNotifyServiceLevelChanged* change) override {
            seen.push_back(change->record->GetEsAgreementSubType());
            levels.push_back(EmployeeManagement::GetServiceFromServiceLevel(change->newLevel));
        }
        std::vector<std::int32_t> seen;
        std::vector<FSService> levels;
    } listener;
    const Record record = Fetch();
    SetKey(*record, "4key");
    EXPECT_EQ(record->SetEsAgreementSubType(3), 0);
    EXPECT_EQ(record->SetEsAgreementSubType(3), 0);
    EXPECT_EQ(record->SetEsAgreementSubType(5), 0);
    EXPECT_EQ(listener.seen, (std::vector<std::int32_t>{0, 3}));
    EXPECT_EQ(listener.levels, (std::vector<FSService>{102, 104}));

    SetKey(*record, "7key");
    EXPECT_EQ(record->GetServiceLevel(), EmployeeManagement::ServiceLevel(CWendraAppNum::SERVICE_7, 0));
    EXPECT_EQ(record->SetEsAgreementSubType(6), 0);
    EXPECT_EQ(listener.seen.size(), 2u);
}

TEST_F(ServiceRecord, ListsFeatures) {
    const Record record = Fetch();
    EXPECT_EQ(record->AddFeature("ABCDEFGHIJKLMN", ESG_FS_APPLIED_FOR), 1);
    EXPECT_EQ(record->AddFeature("DD", ESG_FS_ACTIVE), 2);
    EXPECT_EQ(record->GetIndexByFeatureCode("abcdefghij"), 0);
    EXPECT_EQ(record->UpdateFeatureStatus(0, ESG_FS_VERIFIED + 1), E_FAIL);
    EXPECT_EQ(record->UpdateFeatureStatus(0, ESG_FS_VERIFIED), 0);
    EXPECT_EQ(record->UpdateFeatureCode(1, "USAGEREPORTS"), 0);
    EXPECT_EQ(record->GetFeatureStatus(0), ESG_FS_VERIFIED);
    EXPECT_EQ(record->GetFeatureCode(1), "USAGEREPOR");
    EXPECT_EQ(record->GetFeatureStatus(1), ESG_FS_ACTIVE);
    for (const std::int32_t outside : {-2, -1, 2}) {
        std::int32_t status = 9;
        EXPECT_EQ(record->GetFeatureStatus(outside, status), E_FAIL);
        EXPECT_EQ(record->UpdateFeatureStatus(outside, ESG_FS_APPLIED_FOR), E_FAIL);
        EXPECT_EQ(record->GetFeatureStatus(outside), ESG_FS_INACTIVE);
        EXPECT_TRUE(record->GetFeatureCode(outside).IsEmpty());
    }
    const ClassicPayrollService copy(*record);
    record->ClearFeatureList();
    EXPECT_EQ(record->GetNumFeatures(), 0);
    EXPECT_EQ(copy.GetFeatureCode(1), "USAGEREPOR");
}

TEST_F(ServiceRecord, KeepsOneSurchargeAMonth) {
    Record record = Fetch();
    EXPECT_EQ(record->AddSurchargeOrder({3, 15, 2024}), 0);
    ASSERT_EQ(record->Write(), 0);
    record = Fetch();
    EXPECT_EQ(record->AddSurchargeOrder({3, 20, 2024}), 0); // needs no lock, because the month is already listed
    EXPECT_EQ(record->AddSurchargeOrder({4, 1, 2024}), serviceNotLocked);
    EXPECT_EQ(record->GetNumSurchargeOrders(), 1);
    EXPECT_EQ(record->GetNthSurchargeOrder(0).month, DateType32(3, 1, 2024));
    EXPECT_TRUE(record->GetNthSurchargeOrder(1).month.IsZero());
}

// ---- two users of one file

constexpr std::int32_t changesEach = 25;

// Adds one user's features, each under the lock, starting with a file that has no record yet.
void AddFeatures(const std::string& user) {
    for (std::int32_t i = 0; i < changesEach;) {
        const Record record = Fetch();
        LockReturnInfoType lock;
        if (record->AcquireLock(&lock) == 0 &&
            record->AddFeature((user + std::to_string(i)).c_str(), ESG_FS_APPLIED_FOR) > 0 && record->Write() == 0) {
            ++i;
        }
        record->Unlock();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

TEST(OtherServiceUser, DISABLED_ChangesTheRecord) {
    const char* company = std::getenv("COMPANY_FILE");
    if (!company) GTEST_SKIP() << "started by the test below";
    CompanyFile::Open(company, "Second");
    AddFeatures("SECOND");
    CompanyFile::Close();
}

TEST_F(ServiceRecord, LosesNoChangeWithTwoUsers) {
    const std::string company = Folder() / "company.vxw";
    CompanyFile::Create(company, "First");
    const pid_t other = fork();
    if (other == 0) {
        setenv("COMPANY_FILE", company.c_str(), 1);
        execl("/proc/self/exe", "test", "--gtest_also_run_disabled_tests",
              "--gtest_filter=OtherServiceUser.DISABLED_ChangesTheRecord", "--gtest_brief=1",
              static_cast<char*>(nullptr));
        _exit(127);
    }
    AddFeatures("FIRST");
    int status = -1;
    ASSERT_EQ(waitpid(other, &status, 0), other);
    ASSERT_EQ(status, 0);

    CleanUpServiceObjects();
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    EXPECT_EQ(record->GetNumFeatures(), 2 * changesEach);
    for (std::int32_t i = 0; i < changesEach; ++i) {
        EXPECT_GE(record->GetIndexByFeatureCode(("FIRST" + std::to_string(i)).c_str()), 0);
        EXPECT_GE(record->GetIndexByFeatureCode(("SECOND" + std::to_string(i)).c_str()), 0);
    }
}

} // namespace
