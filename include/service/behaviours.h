#pragma once
// What the company's payroll service allows and requires the program to do. Code calls these predicates instead of
// testing features itself. The object has no state: each result is computed when it is called for.
#include "api.h"

#include <cstdint>

namespace EmployeeManagement {

class PAYROLL_API ISubscriptionDrivenBehaviors {
public:
    virtual ~ISubscriptionDrivenBehaviors() = default;
    virtual bool MustDoPayrollUpgrade() const = 0; // the service key has a type that is no longer supported
    virtual bool MustDisplayPayEmployeesFirstTimeUseMessage() const = 0;
    virtual bool MustPerformUsageDataValidation() const = 0;
    virtual bool MustTrackPaychecksForCloudUpload() const = 0;
    virtual bool CanReceiveOnlineUpdates() const = 0;
    virtual bool MustTrackPaychecksForUsageReporting() const = 0;
    virtual bool CanUploadPayrollData() const = 0;
    virtual bool CanUploadUsageData() const = 0;
    virtual bool CanUploadCloudData() const = 0;
    virtual bool CanUploadCloudOrNonDDData() const = 0;
    virtual bool CanOpenEligiblePAYWCUrl() const = 0;
    virtual bool ShouldDDStatusShowAsDisk() const = 0;
    virtual bool ShouldRemoveActivateDDMenuItem() const = 0;
    virtual bool ShouldTurnOnBackgroundChannels() const = 0;
    virtual bool ShouldPromptForPendingPaychecks() const = 0;
    virtual bool CanVerifyPayrollServiceData() const = 0;
    virtual bool ShouldOnlyVerifyPayrollServiceData() const = 0;
    virtual bool IsZeroPSIDInvalidForVerify() const = 0;
    virtual bool HasSupportedSubscriptionType() const = 0;
    virtual bool ShouldAddEmployeeToDeletedLog() const = 0;
    virtual bool ShouldAddPayItemToDeletedLog() const = 0;
    virtual bool ShouldAddTransToDeletedLog() const = 0;
    virtual bool ShouldDisplayManageCloudMenuItem() const = 0;
    virtual bool HasCloudFeatureActivatedInCompanyFile() const = 0;
    virtual bool ShouldRestrictUpdateDuringSync() const = 0;
};

class PAYROLL_API SubscriptionDrivenBehaviors : public ISubscriptionDrivenBehaviors {
public:
    bool MustDoPayrollUpgrade() const override;
    bool MustDisplayPayEmployeesFirstTimeUseMessage() const override;
    bool MustPerformUsageDataValidation() const override;
    bool MustTrackPaychecksForCloudUpload() const override;
    bool CanReceiveOnlineUpdates() const override;
    bool MustTrackPaychecksForUsageReporting() const override;
    bool CanUploadPayrollData() const override;
    bool CanUploadUsageData() const override;
    bool CanUploadCloudData() const override;
    bool CanUploadCloudOrNonDDData() const override;
    bool CanOpenEligiblePAYWCUrl() const override;
    bool ShouldDDStatusShowAsDisk() const override;
    bool ShouldRemoveActivateDDMenuItem() const override;
    bool ShouldTurnOnBackgroundChannels() const override;
    bool ShouldPromptForPendingPaychecks() const override;
    bool CanVerifyPayrollServiceData() const override;
    bool ShouldOnlyVerifyPayrollServiceData() const override;
    bool IsZeroPSIDInvalidForVerify() const override;
    bool HasSupportedSubscriptionType() const override;
    bool ShouldAddEmployeeToDeletedLog() const override;
    bool ShouldAddPayItemToDeletedLog() const override;
    bool ShouldAddTransToDeletedLog() const override;
    bool ShouldDisplayManageCloudMenuItem() const override;
    bool HasCloudFeatureActivatedInCompanyFile() const override;
    bool ShouldRestrictUpdateDuringSync() const override;

    virtual bool MustSendPaychecksFromSendCenter() const;
    virtual bool MustSendPaychecksFromMessageExchange() const;
    virtual bool MustHaveValidUsageDataActiveDate() const;
    virtual bool ShouldWarnAboutDatesAndTotalsOnDataUpload() const;
    virtual bool IsWorkersCompEnabled() const;
    virtual bool CanRemindEmployeeCreation() const;
    virtual bool CheckPaychecksExistForOstrel() const;
    virtual bool HasAccessToSendData() const;
    virtual bool HasActivatedWorkersComp() const;
    virtual bool CanSendW2AvalibilityNotification() const;
    virtual bool DisplayToSendStatusforDD() const;
    virtual bool DisplayToSendStatusforOstrel() const;
};

} // namespace EmployeeManagement

// What the Send Center shows, kept until the next Init.
class PAYROLL_API COnlineFeatureSendStatus {
public:
    static void Init();

    static std::uint8_t GetShowDDAndUsageDataInSendCenter() { return m_showDD; }
    static void SetShowDDInSendCenter(std::uint8_t show) { m_showDD = show; }
    static std::uint8_t GetShowDD4VInSendCenter() { return m_showDD4V; }
    static void SetShowDD4VInSendCenter(std::uint8_t show) { m_showDD4V = show; }
    static std::uint8_t GetShowCloudInSendCenter() { return m_showCloud; }
    static void SetShowCloudInSendCenter(std::uint8_t show) { m_showCloud = show; }
    static std::uint8_t GetIsCloudV2Offered() { return m_cloudV2; }
    static void SetCloudV2Offered(std::uint8_t offered) { m_cloudV2 = offered; }
    static std::uint8_t GetIsSRKV2Offered() { return m_srkV2; }
    static void SetIsSRKV2Offered(std::uint8_t offered) { m_srkV2 = offered; }
    static std::uint8_t GetIsSignInFailed() { return m_signInFailed; }
    static void SetIsSignInFailed(std::uint8_t failed) { m_signInFailed = failed; }

private:
    static std::uint8_t m_showDD;
    static std::uint8_t m_showDD4V;
    static std::uint8_t m_showCloud;
    static std::uint8_t m_cloudV2;
    static std::uint8_t m_srkV2;
    static std::uint8_t m_signInFailed;
};
