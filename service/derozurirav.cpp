#include "service/derozurirav.h"

#include "host/corekit/check.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/corekit/status.h"
#include "host/corekit/text.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/product.h"
#include "host/hostshell/application.h"
#include "host/small/statereset.h"
#include "host/storehost/stalecount.h"
#include "host/storehost/transactionguards.h"
#include "service/derozuriravimage.h"

#include <cctype>
#include <iterator>
#include <map>
#include <set>
#include <string>
#include <utility>

namespace {

constexpr std::int32_t lastReadSuccess = 102; // the results from dbFound to this one all deliver the record

enum class Stored : std::uint8_t { Found, Absent, Unreadable };

// Reads the record from the company file. The result is Absent only if the file confirms that there is none: an
// unreadable record must not be mistaken for a missing one, or a blank one would be written over it.
Stored ReadImage(std::int32_t number, ESGServiceInfoTag& image) {
    ESGServiceCallback callback;
    const DBRecord record(companyDataFile, serviceRecordTable, static_cast<std::uint32_t>(number), &callback);
    const std::int32_t result = record.Read(DataDictRecordBuffer(&image, ServiceRecordDictionary()));
    if (result >= dbFound && result <= lastReadSuccess) return Stored::Found;
    return result == dbNone && !record.Exists() ? Stored::Absent : Stored::Unreadable;
}

bool WriteImage(std::int32_t number, ESGServiceInfoTag& image) {
    ESGServiceCallback callback;
    const DBRecord record(companyDataFile, serviceRecordTable, static_cast<std::uint32_t>(number), &callback);
    return record.Write(DataDictRecordBuffer(&image, ServiceRecordDictionary()));
}

bool AreEqual(ESGServiceInfoTag a, ESGServiceInfoTag b) {
    const DataDictInfo& dictionary = ServiceRecordDictionary();
    return DataDictRecordBuffer(&a, dictionary).Pack() == DataDictRecordBuffer(&b, dictionary).Pack();
}

// Returns the caller's place, with the file name that the log uses for this file.
Log::Place Here(Log::Place place = {}) {
    place.file = "esgservices";
    return place;
}

Util::TString LastStatusMessage() { return Util::GetStatusHistory().GetLastStatus().GetStatusMessage(); }

// Fills the rest of the field with zeros, since the whole field is stored. `from` may be the field itself.
template <std::size_t size>
void CopyText(char (&to)[size], const char* from) {
    const std::size_t length = from ? strnlen(from, size - 1) : 0;
    if (length > 0) std::memmove(to, from, length);
    std::memset(to + length, 0, size - length);
}

ESGServiceFeature FromEntry(const FeatureEntry& entry) {
    ESGServiceFeature feature;
    CopyText(feature.featureCode, entry.code.data());
    feature.featureStatus = entry.status;
    return feature;
}

FeatureEntry ToEntry(const ESGServiceFeature& feature) {
    FeatureEntry entry{};
    std::copy_n(feature.featureCode, strnlen(feature.featureCode, entry.code.size() - 1), entry.code.begin());
    entry.status = feature.featureStatus;
    return entry;
}

DateType32 FirstOfMonth(DateType32 date) {
    date.SetDay(1);
    return date;
}

} // namespace

// ---- the records that this process has read

class ESGService::DEROzuriravList {
public:
    // Returns null if there is no record. Only the first call reads the company file.
    const ESGServiceInfoTag* Find(std::int32_t number) {
        Refresh();
        const auto found = m_services.find(number);
        if (found != m_services.end()) return &found->second;
        if (m_absent.contains(number) || Read(number) != Stored::Found) return nullptr;
        return &m_services.at(number);
    }
    bool Contains(std::int32_t number) {
        Refresh();
        return m_services.contains(number);
    }

    Stored Read(std::int32_t number) {
        Refresh();
        ESGServiceInfoTag image;
        const Stored stored = ReadImage(number, image);
        if (stored == Stored::Found) Cache(number, std::move(image));
        // Absence is cached only while a company is open, or it would carry over to the next company.
        if (stored == Stored::Absent && SystemIsOpen()) m_absent.insert(number);
        return stored;
    }

    std::int32_t WriteService(ESGService& record);

    void Clear() {
        m_absent.clear();
        m_services.clear();
    }

private:
    // After a rollback or another user's change, reads the cached records again. Callers may hold pointers to the texts
    // of a record, so it keeps its place in memory.
    void Refresh() {
        const std::uint64_t now = StaleCount();
        if (now == m_staleCount) return;
        m_staleCount = now;
        for (auto known = m_services.begin(); known != m_services.end();) {
            ESGServiceInfoTag stored;
            const bool found = ReadImage(known->first, stored) == Stored::Found;
            if (found && !AreEqual(stored, known->second)) known->second = std::move(stored);
            known = found ? std::next(known) : m_services.erase(known);
        }
        m_absent.clear();
    }

    void Cache(std::int32_t number, ESGServiceInfoTag image) {
        m_services[number] = std::move(image);
        m_absent.erase(number);
    }

    // Whether the file holds something that this process has neither read nor written.
    bool ChangedByAnotherUser(std::int32_t number) const {
        ESGServiceInfoTag stored;
        const Stored found = ReadImage(number, stored);
        if (found != Stored::Found) return found != Stored::Absent;
        const auto known = m_services.find(number);
        return known == m_services.end() || !AreEqual(stored, known->second);
    }

    std::map<std::int32_t, ESGServiceInfoTag> m_services;
    std::set<std::int32_t> m_absent;
    std::uint64_t m_staleCount = 0; // at the last check
};

ESGService::DEROzuriravList ESGService::m_ServicesList;

std::int32_t ESGService::DEROzuriravList::WriteService(ESGService& record) {
    Log::Trace({"DEROzuriravList::WriteService CurrentStatus:%s", Here()}, LastStatusMessage());
    if (!record.IsLocked()) return serviceNotLocked;
    if (!record.IsDirty() && !record.IsNew()) return 0;
    const std::int32_t number = record.GetRecNum();
    Refresh();
    RollbackOnExit transaction;
    // A new record has no lock. Another user may have been first.
    if (!transaction || (!record.m_lock.IsHeld() && ChangedByAnotherUser(number))) return serviceNotWritten;
    Log::Trace({"DEROzuriravList::WriteService Just Before Write - CurrentStatus:%s", Here()}, LastStatusMessage());
    if (!WriteImage(number, record.GetInfo()) || !transaction.Commit()) return serviceNotWritten;
    Log::Trace({"DEROzuriravList::WriteService DBRecord Write succeeded", Here()});
    Cache(number, record.GetInfo());
    record.SetDirty(false);
    return 0;
}

void ESGService::ResetServicesCache() { m_ServicesList.Clear(); }

// ---- the record object

ESGService::ESGService() : m_info(std::make_unique<ESGServiceInfoTag>()) {}

ESGService::ESGService(const ESGService& other)
    : m_info(std::make_unique<ESGServiceInfoTag>(other.GetInfo())),
      m_hasData(other.m_hasData),
      m_isDirty(other.m_isDirty),
      m_isNew(other.m_isNew) {}

ESGService& ESGService::operator=(const ESGService& other) {
    if (this == &other) return *this;
    *m_info = other.GetInfo();
    m_lock = other.m_lock;
    m_hasData = other.m_hasData;
    m_isDirty = other.m_isDirty;
    m_isNew = other.m_isNew;
    return *this;
}

ESGService::~ESGService() = default;

void ESGService::SetInfo(const ESGServiceInfoTag& info) { *m_info = info; }

const ESGServiceInfoTag& ESGService::GetInfo() const { return *m_info; }

ESGServiceInfoTag& ESGService::GetInfo() { return const_cast<ESGServiceInfoTag&>(std::as_const(*this).GetInfo()); }

std::int32_t ESGService::Load() {
    const std::int32_t number = GetRecNum();
    m_hasData = m_ServicesList.Read(number) == Stored::Found;
    if (!m_hasData) return E_FAIL;
    SetInfo(*m_ServicesList.Find(number));
    m_isDirty = false;
    m_isNew = false;
    return 0;
}

std::int32_t ESGService::AcquireLock(LockReturnInfoType* info) {
    if (m_isNew && m_ServicesList.Read(GetRecNum()) == Stored::Absent) return 0;
    if (m_lock.IsHeld() || !m_lock.AcquireLock(info, companyDataFile, serviceRecordTable, GetRecNum(), 0))
        return serviceInUse;
    const std::int32_t loaded = Load();
    if (loaded != 0) m_lock.Unlock();
    return loaded;
}

std::int32_t ESGService::Write() {
    EmptyFeatureCaches();
    return m_ServicesList.WriteService(*this);
}

void ESGService::MarkValidAfterLoad() {
    m_hasData = true;
    m_isNew = false;
}

template <class Change>
std::int32_t ESGService::Set(Change change) {
    if (!IsLocked()) return serviceNotLocked;
    change(GetInfo());
    m_isDirty = true;
    return 0;
}

void ESGService::Reset() {
    Set([](ESGServiceInfoTag& info) {
        CopyText(info.serviceKey, "");
        info.reserved22 = 0;
        info.formerNextBillDate = NullDate;
        info.cardExpireDate = NullDate;
    });
    ClearFeatureList();
    SetEsAgreementSubType(0);
}

DateType32 ESGService::GetCpUsageDataSubscriptionActivationDate() const { return GetInfo().usageDataActivationDate; }

std::int32_t ESGService::SetCpUsageDataSubscriptionActivationDate(DateType32 date) {
    return Set([&](ESGServiceInfoTag& info) { info.usageDataActivationDate = date; });
}

const char (&ESGService::GetEsServiceKey() const)[20] { return GetInfo().serviceKey; }

std::int32_t ESGService::SetEsServiceKey(char (&key)[20]) {
    return Set([&](ESGServiceInfoTag& info) {
        for (char& character : key) character = static_cast<char>(std::toupper(static_cast<unsigned char>(character)));
        CopyText(info.serviceKey, key);
    });
}

const char (&ESGService::GetEsWendraUserID() const)[32] { return GetInfo().wendraUserId; }

std::int32_t ESGService::SetEsWendraUserID(const char (&id)[32]) {
    return Set([&](ESGServiceInfoTag& info) { CopyText(info.wendraUserId, id); });
}

std::int32_t ESGService::GetEsAgreementSubType() const { return GetInfo().agreementSubType; }

std::int32_t ESGService::SetEsAgreementSubType(std::int32_t subtype) {
    if (!IsLocked()) return serviceNotLocked;
    const CNotifyServiceLevelChanged change{this, GetServiceLevel(), {GetServiceType(), subtype}};
    if (change.oldLevel != change.newLevel) CNotify<CNotifyServiceLevelChanged>::NotifyAll(&change);
    return Set([&](ESGServiceInfoTag& info) { info.agreementSubType = subtype; });
}

EmployeeManagement::ServiceLevel ESGService::GetServiceLevel() const {
    return {GetServiceType(), GetEsAgreementSubType()};
}

const unsigned char (&ESGService::GetEsFeatureUsageFlag() const)[10] { return GetInfo().featureUsage; }

std::int32_t ESGService::SetEsFeatureUsageFlag(const unsigned char (&flags)[10]) {
    return Set([&](ESGServiceInfoTag& info) { std::ranges::copy(flags, info.featureUsage); });
}

DateType32 ESGService::GetEsCCExpireDate() const { return GetInfo().cardExpireDate; }

std::int32_t ESGService::SetEsCCExpireDate(DateType32 date) {
    return Set([&](ESGServiceInfoTag& info) { info.cardExpireDate = date; });
}

// ---- its features

std::int32_t ESGService::GetNumFeatures() const { return GetInfo().features.Count(); }

std::int32_t ESGService::AddFeature(const char* code, std::int32_t status) {
    ESGServiceFeature feature;
    CopyText(feature.featureCode, code);
    feature.featureStatus = status;
    return AddFeature(&feature);
}

std::int32_t ESGService::AddFeature(const ESGServiceFeature* feature) {
    if (!Log::Check(feature, "serviceFeature!=NULL", Here())) return -1;
    m_isDirty = true;
    return GetInfo().features.Append(ToEntry(*feature)) ? GetNumFeatures() : -1;
}

std::int32_t ESGService::GetFeatureByIndex(std::int32_t index, ESGServiceFeature* feature) const {
    if (!Log::Check(index != -1 && feature, "index!=-1 && serviceFeature!=NULL", Here())) return E_FAIL;
    if (index < 0 || index >= GetNumFeatures()) return E_FAIL;
    *feature = FromEntry(GetInfo().features.Entries()[static_cast<std::size_t>(index)]);
    return 0;
}

std::int32_t ESGService::GetFeatureCode(std::int32_t index, char* code) const {
    if (!Log::Check(index != -1 && code, "index!=-1 && featureCode!=NULL", Here())) return E_FAIL;
    ESGServiceFeature feature;
    if (GetFeatureByIndex(index, &feature) != 0) return E_FAIL;
    std::strcpy(code, feature.featureCode);
    return 0;
}

Util::TString ESGService::GetFeatureCode(std::int32_t index) const {
    ESGServiceFeature feature;
    return index >= 0 && GetFeatureByIndex(index, &feature) == 0 ? feature.featureCode : "";
}

std::int32_t ESGService::GetFeatureStatus(std::int32_t index) const {
    ESGServiceFeature feature;
    return index >= 0 && GetFeatureByIndex(index, &feature) == 0 ? feature.featureStatus : ESG_FS_INACTIVE;
}

std::int32_t ESGService::GetFeatureStatus(std::int32_t index, std::int32_t& status) const {
    if (!Log::Check(index != -1, "index!=-1", Here())) return E_FAIL;
    ESGServiceFeature feature;
    if (GetFeatureByIndex(index, &feature) != 0) return E_FAIL;
    status = feature.featureStatus;
    return 0;
}

std::int32_t ESGService::GetIndexByFeatureCode(const char* code) const {
    if (!Log::Check(code, "featureCode!=NULL", Here())) return -1;
    const std::span<const FeatureEntry> features = GetInfo().features.Entries();
    const auto found = std::ranges::find_if(features, [&](const FeatureEntry& feature) {
        return Util::CompareStrings(feature.code.data(), code, Util::CaseIgnored) == 0;
    });
    return found == features.end() ? -1 : static_cast<std::int32_t>(found - features.begin());
}

std::int32_t ESGService::UpdateFeature(std::int32_t index, const ESGServiceFeature* feature) {
    if (!Log::Check(index != -1 && feature, "index!=-1 && serviceFeature!=NULL", Here())) return E_FAIL;
    if (index < 0 || index >= GetNumFeatures()) return E_FAIL;
    GetInfo().features.Entries()[static_cast<std::size_t>(index)] = ToEntry(*feature);
    m_isDirty = true;
    return 0;
}

std::int32_t ESGService::UpdateFeatureCode(std::int32_t index, const char* code) {
    if (!Log::Check(index != -1 && code, "index!=-1 && featureCode!=NULL", Here())) return E_FAIL;
    ESGServiceFeature feature;
    if (GetFeatureByIndex(index, &feature) != 0) return E_FAIL;
    CopyText(feature.featureCode, code);
    return UpdateFeature(index, &feature);
}

std::int32_t ESGService::UpdateFeatureStatus(std::int32_t index, std::int32_t status) {
    if (index == -1 || status < ESG_FS_INACTIVE || status > ESG_FS_VERIFIED) {
        Log::CheckFailed("index!=-1 && (featureStatus==ESG_FS_INACTIVE || featureStatus==ESG_FS_APPLIED_FOR || "
                         "featureStatus==ESG_FS_VERIFIED || featureStatus==ESG_FS_ACTIVE || "
                         "featureStatus==ESG_FS_TERMINATED)",
                         Here());
        return E_FAIL;
    }
    ESGServiceFeature feature;
    if (GetFeatureByIndex(index, &feature) != 0) return E_FAIL;
    feature.featureStatus = status;
    return UpdateFeature(index, &feature);
}

void ESGService::ClearFeatureList() {
    GetInfo().features.Clear();
    m_isDirty = true;
}

// ---- the classic record

CWendraAppNum::ServiceType ClassicPayrollService::GetServiceType() const {
    if (!HasData()) return CWendraAppNum::SERVICE_NONE;
    switch (GetEsServiceKey()[0]) {
    case '4': return CWendraAppNum::SERVICE_4;
    case '7': return CWendraAppNum::SERVICE_7;
    case '8': return CWendraAppNum::SERVICE_8;
    default: return CWendraAppNum::SERVICE_NONE;
    }
}

const char (&ClassicPayrollService::GetCpWendraDeliverKey() const)[15] { return GetInfo().deliverKey; }

std::int32_t ClassicPayrollService::SetCpWendraDeliverKey(const char (&key)[15]) {
    return Set([&](ESGServiceInfoTag& info) { CopyText(info.deliverKey, key); });
}

std::uint8_t ClassicPayrollService::GetCpAllowManualCalc() const {
    const std::string always = ReadSetting(GetVXDataIniFileName(), "debugging", "ManualCalcs").value_or("N");
    return always.starts_with('Y') || always.starts_with('y') ? 1 : GetInfo().allowManualCalc;
}

std::int32_t ClassicPayrollService::SetCpAllowManualCalc(std::uint8_t allow) {
    return Set([&](ESGServiceInfoTag& info) { info.allowManualCalc = allow; });
}

DateType32 ClassicPayrollService::GetCpLastRemindDate() const { return GetInfo().lastRemindDate; }

std::int32_t ClassicPayrollService::SetCpLastRemindDate(DateType32 date) {
    return Set([&](ESGServiceInfoTag& info) { info.lastRemindDate = date; });
}

PaymentMethod ClassicPayrollService::GetCpPaymentMethod() const { return GetInfo().paymentMethod; }

std::int32_t ClassicPayrollService::SetCpPaymentMethod(PaymentMethod method) {
    return Set([&](ESGServiceInfoTag& info) { info.paymentMethod = method; });
}

Util::TString ClassicPayrollService::GetCpCcNumber() const { return GetInfo().cardNumber; }

std::int32_t ClassicPayrollService::SetCpCcNumber(const char* number) {
    return Set([&](ESGServiceInfoTag& info) { CopyText(info.cardNumber, number); });
}

DateType32 ClassicPayrollService::GetCpServiceEndDate() const { return GetInfo().serviceEndDate; }

std::int32_t ClassicPayrollService::SetCpServiceEndDate(DateType32 date) {
    return Set([&](ESGServiceInfoTag& info) { info.serviceEndDate = date; });
}

DateType32 ClassicPayrollService::GetCpServiceNextBillDate() const {
    const DateType32 next = GetInfo().nextBillDate;
    return next.IsValid() ? next : GetInfo().formerNextBillDate;
}

std::int32_t ClassicPayrollService::SetCpServiceNextBillDate(DateType32 date) {
    return Set([&](ESGServiceInfoTag& info) { info.nextBillDate = date; });
}

OTLResponseStatusTag ClassicPayrollService::GetOTLResponseStatus() const { return GetInfo().responseStatus; }

std::int32_t ClassicPayrollService::GetOTLStatusLastUpdated() const { return GetInfo().responseStatusTime; }

std::int32_t ClassicPayrollService::SetOTLResponseStatus(OTLResponseStatusTag status) {
    return Set([&](ESGServiceInfoTag& info) {
        info.responseStatus = status;
        info.responseStatusTime = static_cast<std::int32_t>(GetVXRealSystemTime());
    });
}

std::int32_t ClassicPayrollService::GetNumSurchargeOrders() const { return GetInfo().surcharges.Count(); }

ESGSurchargeOrder ClassicPayrollService::GetNthSurchargeOrder(std::int32_t n) const {
    if (n < 0 || n >= GetNumSurchargeOrders()) return {};
    return {GetInfo().surcharges.Entries()[static_cast<std::size_t>(n)]};
}

std::int32_t ClassicPayrollService::AddSurchargeOrder(DateType32 date) {
    if (WasSurchargePaid(date)) return 0;
    bool added = false;
    const std::int32_t result = Set([&](ESGServiceInfoTag& info) {
        Unaligned<DateType32> month;
        month = FirstOfMonth(date);
        added = info.surcharges.Append(month);
        if (added) info.responseStatusTime = static_cast<std::int32_t>(GetVXRealSystemTime());
    });
    return result == 0 && !added ? E_FAIL : result;
}

std::uint8_t ClassicPayrollService::WasSurchargePaid(DateType32 date) const {
    const DateType32 month = FirstOfMonth(date);
    return std::ranges::any_of(GetInfo().surcharges.Entries(), [&](DateType32 paid) { return paid == month; });
}

// ---- factories

ClassicPayrollService* ClassicServiceRecordFactory() {
    auto record = std::make_unique<ClassicPayrollService>();
    auto& services = ClassicPayrollService::m_ServicesList;
    const std::int32_t number = record->GetRecNum();
    const Stored stored = services.Contains(number) ? Stored::Found : services.Read(number);
    if (stored == Stored::Found) record->SetInfo(*services.Find(number));
    record->SetNew(stored == Stored::Absent); // an unreadable record must not be written
    record->SetHasData(stored != Stored::Unreadable);
    return record.release();
}

ESGService* ServiceRecordFactory(const EmployeeManagement::ServiceLevel&) { return ClassicServiceRecordFactory(); }

ESGService* ServiceRecordFactory(const FSService& service) {
    return ServiceRecordFactory(EmployeeManagement::ServiceLevel(service));
}

ESGService* ServiceRecordFactory(const CWendraAppNum::ServiceType&) { return ClassicServiceRecordFactory(); }

namespace {

// A read-only view of the process's cached image, which follows later changes.
template <class Record>
class CachedService : public Record {
public:
    static CachedService& Get() {
        static CachedService record;
        return record;
    }

    const Record* Lookup(bool create) {
        const std::int32_t number = this->GetRecNum();
        bool found = this->m_ServicesList.Find(number) != nullptr;
        if (!found && create) found = this->m_ServicesList.Read(number) == Stored::Found || CreateBlank();
        this->SetHasData(found);
        return found ? this : nullptr;
    }

protected:
    void SetInfo(const ESGServiceInfoTag&) override {}
    const ESGServiceInfoTag& GetInfo() const override {
        static const ESGServiceInfoTag blank;
        const ESGServiceInfoTag* info = this->m_ServicesList.Find(this->GetRecNum());
        return info ? *info : blank;
    }

private:
    CachedService() { this->SetNew(false); } // the record is stored, so a copy needs the lock

    // Never overwrites an existing record. If another user has just created one, that one is used.
    bool CreateBlank() {
        return Record().Write() == 0 || this->m_ServicesList.Read(this->GetRecNum()) == Stored::Found;
    }
};

} // namespace

const ESGService* CachedServiceRecord(const CWendraAppNum::ServiceType&, bool create) {
    return CachedService<ClassicPayrollService>::Get().Lookup(create);
}

const ESGService* CachedServiceRecord(const EmployeeManagement::ServiceLevel& level, bool create) {
    return CachedServiceRecord(level.GetType(), create);
}

const ESGService* CachedServiceRecord(const FSService&, bool create) {
    return CachedServiceRecord(CWendraAppNum::SERVICE_NONE, create);
}

const ClassicPayrollService* CachedClassicServiceRecord() {
    return CachedService<ClassicPayrollService>::Get().Lookup(true);
}

const StateReset stateReset(ESGService::ResetServicesCache);
