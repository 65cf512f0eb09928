#include "service/servicelevel.h"

#include "host/corekit/log.h"
#include "host/hostbase/notify.h"
#include "host/storehost/failedreads.h"
#include "service/derozurirav.h"
#include "service/fsfeatures.h"
#include "service/psids.h"
#include "service/servicesguide.h"
#include "service/servicestates.h"

#include <algorithm>

namespace {

// The FSService ranges of subtypes 1 to 99, for type 4 (online) and type 8 (disk).
constexpr FSService firstOnline = 100;
constexpr FSService lastOnline = 198;
constexpr FSService firstDisk = 300;
constexpr FSService lastDisk = 398;

// The numbers between the two ranges carry no subtype, although they pass the first test.
bool ContainsEncodedSubtype(FSService service) { return service >= firstOnline && service <= lastDisk; }
bool ContainsEncodedDiskSubtype(FSService service) { return service >= firstDisk && service <= lastDisk; }

CWendraAppNum::ServiceType CurrentType() {
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    return record ? record->GetServiceLevel().GetType() : CWendraAppNum::SERVICE_NONE;
}

// Resets the token and the service's next IDs when a company with no other service gives up usage reporting.
class RemovingUsageDataSubscriptionHandler : public CNotify<CNotifyServiceLevelChanged> {
public:
    void OnNotify(const CNotifyServiceLevelChanged* change) override {
        const ReadWatch reads;
        if (!change || AnyServiceIsInUse() || reads.Failed()) return;
        using EmployeeManagement::ServicesGuide;
        if (!ServicesGuide::IsFeatureIncluded(change->oldLevel, FeatureUSAGERPT)) return;
        if (ServicesGuide::IsFeatureIncluded(change->newLevel, FeatureUSAGERPT)) return;
        if (!ResetTokenAndServerNextIDs()) Log::CheckFailed("ResetTokenAndServerNextIDs()");
    }
};

const RemovingUsageDataSubscriptionHandler usageDataHandler;

} // namespace

namespace EmployeeManagement {

ServiceLevel::ServiceLevel(ServiceType type)
    : m_type(type), m_subtype(HasSubType(type) ? FetchSubtypeFromServiceRecord() : 0) {}

ServiceLevel::ServiceLevel(FSService service) {
    if (ContainsEncodedSubtype(service) && service <= lastOnline) {
        *this = {CWendraAppNum::SERVICE_4, service - firstOnline + 1};
    } else if (ContainsEncodedDiskSubtype(service)) {
        *this = {CWendraAppNum::SERVICE_8, service - firstDisk + 1};
    } else {
        *this = ServiceLevel(static_cast<ServiceType>(service));
    }
}

ServiceLevel::ServiceLevel(char key) { InitFromKeyChar(key); }

void ServiceLevel::InitFromKeyChar(char key) {
    switch (key) {
    case '4': *this = ServiceLevel(CWendraAppNum::SERVICE_4); break;
    case '7': *this = ServiceLevel(CWendraAppNum::SERVICE_7); break;
    case '8': *this = ServiceLevel(CWendraAppNum::SERVICE_8); break;
    case 'D': *this = ServiceLevel(CWendraAppNum::SERVICE_13); break;
    case 'E': *this = ServiceLevel(CWendraAppNum::SERVICE_14); break;
    default: *this = {}; break;
    }
}

ServiceSubType ServiceLevel::FetchSubtypeFromServiceRecord() {
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    return record ? record->GetEsAgreementSubType() : 0;
}

FSService GetServiceFromServiceLevel(const ServiceLevel& level) {
    if (level.GetSubType() == 0) return level.GetType();
    switch (level.GetType()) {
    case CWendraAppNum::SERVICE_4: return firstOnline + level.GetSubType() - 1;
    case CWendraAppNum::SERVICE_8: return firstDisk + level.GetSubType() - 1;
    default: return level.GetType();
    }
}

std::set<CWendraAppNum::ServiceType> SupportedServiceLevels() {
    static const std::set<CWendraAppNum::ServiceType> types{
        CWendraAppNum::SERVICE_4, CWendraAppNum::SERVICE_7, CWendraAppNum::SERVICE_8};
    return types;
}

} // namespace EmployeeManagement

bool IsSupportedServiceLevel() { return IsOnlineServiceLevel() || IsDiskServiceLevel(); }

bool IsOnlineServiceLevel() {
    const CWendraAppNum::ServiceType type = CurrentType();
    return type == CWendraAppNum::SERVICE_4 || type == CWendraAppNum::SERVICE_7;
}

bool IsDiskServiceLevel() { return CurrentType() == CWendraAppNum::SERVICE_8; }

FSService WhatClassicService() {
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    if (!record || !record->GetServiceLevel().IsValid()) return -1;
    return EmployeeManagement::GetServiceFromServiceLevel(record->GetServiceLevel());
}

void ServiceLevelList::AddUnique(const ServiceLevel& level) {
    if (!std::ranges::any_of(m_entries, [&](const Entry& entry) { return entry.level == level; })) Add(level);
}

std::int32_t ServiceLevelList::Find(const ServiceLevel& level) const {
    if (!level.IsValid()) return -1;
    const auto found = std::ranges::find(m_entries, level, &Entry::level);
    return found == m_entries.end() ? -1 : static_cast<std::int32_t>(found - m_entries.begin());
}
