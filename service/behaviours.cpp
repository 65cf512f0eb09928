#include "service/behaviours.h"

#include "host/hostshell/permissions.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "service/derozurirav.h"
#include "service/fsfeatures.h"
#include "service/hcmhelper.h"
#include "service/payrollstatus.h"
#include "service/servicelevel.h"
#include "service/servicestates.h"
#include "service/vendorpermission.h"
#include "sync/nonddhelper.h"

#include <algorithm>

namespace EmployeeManagement {
namespace {

// Agreement subtypes that get no reminder to create employees.
constexpr ServiceSubType subtypesWithoutReminder[] = {4, 5};

// The status file's setting for e-mails about online W-2 forms.
enum W2EmailOption : std::uint32_t { W2EmailWithSRK2 = 1, W2EmailAlways = 2 };

bool IsNonDDCompany() { return NonDDHelper::GetInstance().GetNonDDEligibilityStatus(); }

// If the service record cannot be read, deletions are logged in case the service needs them.
bool LogsDeletions() {
    const ReadWatch reads;
    return TaxServiceIsActive() || IsFeatureActivated(FeatureCLOUD2) || reads.Failed();
}

} // namespace

using Behaviours = SubscriptionDrivenBehaviors;

bool Behaviours::MustDoPayrollUpgrade() const {
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    return record && record->GetEsServiceKey()[0] != '\0' && record->GetServiceType() == CWendraAppNum::SERVICE_NONE;
}

bool Behaviours::MustDisplayPayEmployeesFirstTimeUseMessage() const { return IsFeatureActivated(FeatureUSAGERPT); }
bool Behaviours::MustPerformUsageDataValidation() const { return IsFeatureActivated(FeatureUSAGERPT); }
bool Behaviours::MustTrackPaychecksForUsageReporting() const { return IsFeatureActivated(FeatureUSAGERPT); }
bool Behaviours::MustTrackPaychecksForCloudUpload() const { return CanUploadCloudData(); }
bool Behaviours::MustHaveValidUsageDataActiveDate() const { return IsFeatureIncluded(FeatureUSAGERPT); }

bool Behaviours::CanReceiveOnlineUpdates() const { return IsOnlineServiceLevel(); }
bool Behaviours::ShouldTurnOnBackgroundChannels() const { return IsOnlineServiceLevel(); }
bool Behaviours::ShouldDDStatusShowAsDisk() const { return IsDiskServiceLevel(); }
bool Behaviours::ShouldRemoveActivateDDMenuItem() const { return IsDiskServiceLevel(); }
bool Behaviours::HasSupportedSubscriptionType() const { return IsSupportedServiceLevel(); }
bool Behaviours::CanOpenEligiblePAYWCUrl() const { return HasSupportedSubscriptionType(); }

bool Behaviours::CanUploadPayrollData() const {
    return AnyServiceIsInUse() || IsFeatureActivated(FeatureUSAGERPT) || IsFeatureAvailable(FeatureCLOUD2) ||
           IsNonDDCompany();
}

bool Behaviours::CanUploadUsageData() const {
    return IsFeatureActivated(FeatureUSAGERPT) && !IsFeatureActivated(FeatureCLOUD2) && !TaxServiceIsInUse();
}

bool Behaviours::CanUploadCloudData() const { return IsFeatureAvailable(FeatureCLOUD2); }
bool Behaviours::CanUploadCloudOrNonDDData() const { return IsFeatureAvailable(FeatureCLOUD2) || IsNonDDCompany(); }
bool Behaviours::ShouldDisplayManageCloudMenuItem() const { return IsFeatureIncluded(FeatureCLOUD2); }
bool Behaviours::HasCloudFeatureActivatedInCompanyFile() const { return IsFeatureActivated(FeatureCLOUD2); }
bool Behaviours::MustSendPaychecksFromSendCenter() const { return IsFeatureAvailable(FeatureCLOUD2); }
bool Behaviours::MustSendPaychecksFromMessageExchange() const { return !MustSendPaychecksFromSendCenter(); }

bool Behaviours::ShouldPromptForPendingPaychecks() const {
    return AnyServiceIsActive() || IsFeatureActivated(FeatureCLOUD2);
}

bool Behaviours::CanVerifyPayrollServiceData() const {
    return AnyServiceIsInUse() || IsFeatureActivated(FeatureUSAGERPT) || IsFeatureActivated(FeatureCLOUD2);
}

bool Behaviours::ShouldOnlyVerifyPayrollServiceData() const { return !TaxServiceIsActive(); }
bool Behaviours::IsZeroPSIDInvalidForVerify() const { return TaxServiceIsActive(); }

bool Behaviours::ShouldAddEmployeeToDeletedLog() const { return LogsDeletions(); }
bool Behaviours::ShouldAddPayItemToDeletedLog() const { return LogsDeletions(); }
bool Behaviours::ShouldAddTransToDeletedLog() const { return LogsDeletions(); }

bool Behaviours::ShouldRestrictUpdateDuringSync() const {
    return !TaxServiceIsActive() && !HcmHelper::IsGuidelineEnabledForDR();
}

bool Behaviours::ShouldWarnAboutDatesAndTotalsOnDataUpload() const { return AnyServiceIsInUse(); }

bool Behaviours::IsWorkersCompEnabled() const { return IsFeatureAvailable(FeatureWC); }
bool Behaviours::HasActivatedWorkersComp() const { return IsFeatureAvailable(FeaturePAYGOWC); }

bool Behaviours::CanRemindEmployeeCreation() const {
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    const ServiceLevel level(record ? record->GetServiceType() : CWendraAppNum::SERVICE_NONE);
    return level.GetType() != CWendraAppNum::SERVICE_7 &&
           std::ranges::count(subtypesWithoutReminder, level.GetSubType()) == 0;
}

bool Behaviours::CheckPaychecksExistForOstrel() const { return TaxServiceIsActive(); }
bool Behaviours::DisplayToSendStatusforOstrel() const { return TaxServiceIsActive(); }
bool Behaviours::DisplayToSendStatusforDD() const { return DirectDepositIsActive(); }

bool Behaviours::HasAccessToSendData() const {
    return DirectDepositIsActive() || TaxServiceIsActive() || IsFeatureActivated(FeatureCLOUD2) ||
           IsFeatureActivated(FeatureDD4V);
}

bool Behaviours::CanSendW2AvalibilityNotification() const {
    switch (PayrollStatus::GetEmailOptionForOnlineW2()) {
    case W2EmailWithSRK2: return IsFeatureActivated(FeatureSRK2);
    case W2EmailAlways: return true;
    default: return false;
    }
}

} // namespace EmployeeManagement

std::uint8_t COnlineFeatureSendStatus::m_showDD = 0;
std::uint8_t COnlineFeatureSendStatus::m_showDD4V = 0;
std::uint8_t COnlineFeatureSendStatus::m_showCloud = 0;
std::uint8_t COnlineFeatureSendStatus::m_cloudV2 = 0;
std::uint8_t COnlineFeatureSendStatus::m_srkV2 = 0;
std::uint8_t COnlineFeatureSendStatus::m_signInFailed = 0;

void COnlineFeatureSendStatus::Init() {
    m_signInFailed = 0;
    m_cloudV2 = m_srkV2 = EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudData();
    m_showDD = FeaturePermissionAvailable(ProgramFeature::Payroll, 0, false);
    m_showDD4V = UserMayPayVendors() && IsFeatureAvailable(FeatureDD4V);
    m_showCloud = m_showDD && m_cloudV2;
}

const StateReset stateReset([] {
    COnlineFeatureSendStatus::SetShowDDInSendCenter(0);
    COnlineFeatureSendStatus::SetShowDD4VInSendCenter(0);
    COnlineFeatureSendStatus::SetShowCloudInSendCenter(0);
    COnlineFeatureSendStatus::SetCloudV2Offered(0);
    COnlineFeatureSendStatus::SetIsSRKV2Offered(0);
    COnlineFeatureSendStatus::SetIsSignInFailed(0);
});
