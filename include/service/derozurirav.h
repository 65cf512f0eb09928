#pragma once
// The payroll service record: what the company has subscribed to, its key and user ID at the service, the status of
// each feature, billing data. A company file has one. Readers use the cached record; a change goes like this:
//
//     const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
//     LockReturnInfoType lock;
//     if (record->AcquireLock(&lock) != 0) return false; // in use elsewhere
//     record->SetEsWendraUserID(id);
//     const bool written = record->Write() == 0;
//     record->Unlock(); // or when the object is destroyed
//
// Functions return 0, E_FAIL or one of the codes below, except the few that return a count or an index.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"
#include "host/hostbase/locks.h"
#include "host/windows/results.h"
#include "service/fsfeatures.h"
#include "service/servicelevel.h"

#include <cstdint>
#include <memory>

inline constexpr std::int32_t serviceNotLocked = static_cast<std::int32_t>(0x80040500);
inline constexpr std::int32_t serviceInUse = static_cast<std::int32_t>(0x80040603);
inline constexpr std::int32_t serviceNotWritten = static_cast<std::int32_t>(0x80040505);

struct ESGServiceInfoTag;

struct ESGServiceFeature {
    char featureCode[11] = {};
    std::int32_t featureStatus = ESG_FS_INACTIVE;
};

struct ESGSurchargeOrder {
    DateType32 month; // its first day
};

class PAYROLL_API ESGService {
public:
    ESGService();
    ESGService(const ESGService& other); // without its lock
    ESGService& operator=(const ESGService& other);
    virtual ~ESGService();

    virtual CWendraAppNum::ServiceType GetServiceType() const = 0;
    virtual DateType32 GetCpUsageDataSubscriptionActivationDate() const;
    virtual std::int32_t SetCpUsageDataSubscriptionActivationDate(DateType32 date);
    virtual std::int32_t GetRecNum() const = 0;
    virtual void Reset(); // clears the key, the features and the agreement subtype

protected:
    virtual void SetInfo(const ESGServiceInfoTag& info);
    virtual const ESGServiceInfoTag& GetInfo() const;
    virtual ESGServiceInfoTag& GetInfo();

public:
    // Locks the record and reads it again, so that another user's changes are not lost.
    std::int32_t AcquireLock(LockReturnInfoType* info);
    void Unlock() { m_lock.Unlock(); }
    bool IsLocked() const { return m_isNew || m_lock.IsHeld(); }
    std::int32_t Write();
    void MarkValidAfterLoad();

    // Setters return serviceNotLocked and change nothing unless the record is locked or new.
    const char (&GetEsServiceKey() const)[20];
    std::int32_t SetEsServiceKey(char (&key)[20]); // the caller's text becomes upper case too
    const char (&GetEsWendraUserID() const)[32];
    std::int32_t SetEsWendraUserID(const char (&id)[32]);
    std::int32_t GetEsAgreementSubType() const;
    std::int32_t SetEsAgreementSubType(std::int32_t subtype); // sends CNotifyServiceLevelChanged first
    EmployeeManagement::ServiceLevel GetServiceLevel() const;
    const unsigned char (&GetEsFeatureUsageFlag() const)[10];
    std::int32_t SetEsFeatureUsageFlag(const unsigned char (&flags)[10]);
    DateType32 GetEsCCExpireDate() const;
    std::int32_t SetEsCCExpireDate(DateType32 date);

    // The feature list. Its operations change any object, but only a locked or new one can be written.
    std::int32_t GetNumFeatures() const;
    std::int32_t AddFeature(const char* code, std::int32_t status); // returns the new count
    std::int32_t GetFeatureByIndex(std::int32_t index, ESGServiceFeature* feature) const;
    std::int32_t GetFeatureCode(std::int32_t index, char* code) const; // `code` must hold 11 bytes
    Util::TString GetFeatureCode(std::int32_t index) const;
    std::int32_t GetFeatureStatus(std::int32_t index) const;
    std::int32_t GetFeatureStatus(std::int32_t index, std::int32_t& status) const;
    std::int32_t GetIndexByFeatureCode(const char* code) const; // ignores case; -1 if the code isn't listed
    std::int32_t UpdateFeature(std::int32_t index, const ESGServiceFeature* feature);
    std::int32_t UpdateFeatureCode(std::int32_t index, const char* code);
    std::int32_t UpdateFeatureStatus(std::int32_t index, std::int32_t status);
    void ClearFeatureList();

    static void ResetServicesCache();

protected:
    class DEROzuriravList;
    static DEROzuriravList m_ServicesList;

    bool HasData() const { return m_hasData; }
    bool IsDirty() const { return m_isDirty; }
    bool IsNew() const { return m_isNew; }
    void SetHasData(bool has) { m_hasData = has; }
    void SetDirty(bool dirty) { m_isDirty = dirty; }
    void SetNew(bool isNew) { m_isNew = isNew; }

    // Applies `change` to the image if the record is locked or new.
    template <class Change>
    std::int32_t Set(Change change);
    std::int32_t Load();

private:
    std::int32_t AddFeature(const ESGServiceFeature* feature);

    std::unique_ptr<ESGServiceInfoTag> m_info;
    CRecordLock m_lock;
    bool m_hasData = false;
    bool m_isDirty = false;
    bool m_isNew = true; // not in the company file yet: needs no lock
};

class PAYROLL_API ClassicPayrollService : public ESGService {
public:
    CWendraAppNum::ServiceType GetServiceType() const override; // by the first character of the service key
    static constexpr std::int32_t recordNumber = 1000;
    std::int32_t GetRecNum() const override { return recordNumber; }

    const char (&GetCpWendraDeliverKey() const)[15];
    std::int32_t SetCpWendraDeliverKey(const char (&key)[15]);
    std::uint8_t GetCpAllowManualCalc() const;
    std::int32_t SetCpAllowManualCalc(std::uint8_t allow);
    DateType32 GetCpLastRemindDate() const;
    std::int32_t SetCpLastRemindDate(DateType32 date);
    PaymentMethod GetCpPaymentMethod() const;
    std::int32_t SetCpPaymentMethod(PaymentMethod method);
    Util::TString GetCpCcNumber() const;
    std::int32_t SetCpCcNumber(const char* number);
    DateType32 GetCpServiceEndDate() const;
    std::int32_t SetCpServiceEndDate(DateType32 date);
    DateType32 GetCpServiceNextBillDate() const;
    std::int32_t SetCpServiceNextBillDate(DateType32 date);
    OTLResponseStatusTag GetOTLResponseStatus() const;
    std::int32_t GetOTLStatusLastUpdated() const;
    std::int32_t SetOTLResponseStatus(OTLResponseStatusTag status);

    std::int32_t GetNumSurchargeOrders() const;
    ESGSurchargeOrder GetNthSurchargeOrder(std::int32_t n) const;
    std::int32_t AddSurchargeOrder(DateType32 date); // one a month
    std::uint8_t WasSurchargePaid(DateType32 date) const;

private:
    friend PAYROLL_API ClassicPayrollService* ClassicServiceRecordFactory();
};

// All four return the company's one record, for changing. The caller deletes the object, which releases its lock.
PAYROLL_API ClassicPayrollService* ClassicServiceRecordFactory();
PAYROLL_API ESGService* ServiceRecordFactory(const EmployeeManagement::ServiceLevel& level);
PAYROLL_API ESGService* ServiceRecordFactory(const FSService& service);
PAYROLL_API ESGService* ServiceRecordFactory(const CWendraAppNum::ServiceType& type);

// These return the record for reading, as this process last read or wrote it, or null if there is none. With `create`,
// a company file without a record gets a blank one. Call them again before each use.
PAYROLL_API const ESGService* CachedServiceRecord(const CWendraAppNum::ServiceType& type, bool create);
PAYROLL_API const ESGService* CachedServiceRecord(const EmployeeManagement::ServiceLevel& level, bool create);
PAYROLL_API const ESGService* CachedServiceRecord(const FSService& service, bool create);
PAYROLL_API const ClassicPayrollService* CachedClassicServiceRecord(); // null if it can't be read or created

// Sent before the record stores its new subtype.
struct PAYROLL_API CNotifyServiceLevelChanged {
    const ESGService* record;
    EmployeeManagement::ServiceLevel oldLevel;
    EmployeeManagement::ServiceLevel newLevel;
};
