#include "exchange/silentpayroll.h"

#include "exchange/psstat.h"
#include "foundation/deletedlogs.h"
#include "host/corekit/log.h"
#include "host/journalengine/views.h"
#include "host/small/instancegate.h"
#include "host/storehost/failedreads.h"
#include "host/windows/machine.h"
#include "service/behaviours.h"
#include "service/payrollstatus.h"
#include "service/servicestates.h"
#include "sync/nonddentitiesprocessor.h"
#include "sync/nonddstatehelper.h"
#include "sync/paycheckonlinedata.h"

#include <optional>
#include <vector>

using EmployeeManagement::PaycheckOnlineData;

namespace {

bool CanStart(const char* logSuffix) {
    if (MultiInstanceSupport::IsMIMode() && MultiInstanceSupport::IsMyInstanceRestricted()) {
        Log::Trace("Silent Payroll Send failed%s because we can only perform Payroll operations in the first running "
                   "instance of Vexley.",
                   logSuffix);
        return false;
    }
    if (InternetGetConnectedState()) return true;
    Log::Trace("Silent Payroll Send failed%s because there is not an active internet connection.", logSuffix);
    return false;
}

bool TakeLock(VXPLock& lock, const char* logSuffix) {
    LockReturnInfoType info{0, -1, nullptr};
    if (lock.LockFeature(&info, false)) return true;
    Log::Trace("Silent Payroll Send failed%s because the Payroll feature is already locked", logSuffix);
    return false;
}

// Returns nullopt if the lookup fails.
std::optional<bool> AnyPaycheckToSend(PaycheckOnlineData::Kind kind) {
    std::vector<EmployeeManagement::PaycheckUsageTransRecNum> paychecks;
    if (!PaycheckOnlineData().GetPaycheckRecNums(paychecks, kind, ONLINE_TO_SEND).Succeeded()) return std::nullopt;
    return !paychecks.empty();
}

template <class Send>
std::int32_t Run(Send& send) {
    if (!send.Init()) return PSStatStarted;
    PSStatusLog log;
    const bool good = send.GoOnline(log);
    // The log is empty if the send ended before it went online.
    return !good && log.GetErrorCode() == PSStatNothing ? PSStatStarted : log.GetErrorCode();
}

std::int32_t RunWithData(bool usageDataOnly, bool useUsageDataTimeouts, bool displaySendFailure) {
    const ReadWatch reads;
    CSilentPayroll send(usageDataOnly, useUsageDataTimeouts, displaySendFailure);
    if (send.HasData()) return Run(send);
    return reads.Failed() ? PSStatStarted : PSStatNothing;
}

} // namespace

std::int32_t RunSilentPayrollSend(bool useUsageDataTimeouts, bool displaySendFailure) {
    return RunWithData(false, useUsageDataTimeouts, displaySendFailure);
}

std::int32_t RunSilentUsageDataSend(bool useUsageDataTimeouts, bool displaySendFailure) {
    return RunWithData(true, useUsageDataTimeouts, displaySendFailure);
}

std::int32_t RunSilentNonDDPayrollSend() {
    CSilentNonDDPayroll send;
    return Run(send);
}

// --- usage data

CSilentPayroll::CSilentPayroll(bool usageDataOnly, bool useUsageDataTimeouts, bool displaySendFailure)
    : m_handler(displaySendFailure ? std::make_unique<COLSDataUsageErrorMessageHandler>()
                                   : std::make_unique<COLSDataUsageMessageHandler>()),
      m_manager(m_handler.get(), BackgroundTransfer),
      m_usageDataOnly(usageDataOnly),
      m_hasData(HasDataToSend()) {
    Log::Detail("PAYROLL_LEVEL: Constructing CSilentPayroll");
    m_manager.SetUseUsageDataTimeout(useUsageDataTimeouts);
    if (!m_hasData) return;
    m_manager.AddItemType(COnlineSendManager::PayrollUpdate);
    m_manager.AddItemType(COnlineSendManager::UsageData);
}

bool CSilentPayroll::HasDataToSend() const {
    if (!EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadUsageData()) return false;
    // Direct deposit paychecks must be sent from the Send Center. While any are waiting, nothing is sent here.
    if (!m_usageDataOnly && DirectDepositIsActive() &&
        AnyPaycheckToSend(PaycheckOnlineData::DirectDepositAndVoided).value_or(true))
        return false;
    return CWendraDeletedItemsLog().FirstPaycheck() != 0 ||
           AnyPaycheckToSend(PaycheckOnlineData::RegularAndVoided).value_or(false);
}

bool CSilentPayroll::Init() { return CanStart("") && m_manager.Init(false, false); }

bool CSilentPayroll::GoOnline(PSStatusLog& log) {
    if (!TakeLock(m_lock, "")) return false;
    m_manager.EnableRequest(COnlineSendManager::UsageData, true);
    const bool good = m_manager.GoOnline(log) && m_lock.IsLocked();
    m_lock.UnlockFeature();
    return good;
}

// --- companies without direct deposit

CSilentNonDDPayroll::CSilentNonDDPayroll() : m_manager(&m_handler, DirectDepositTransfer) {
    m_manager.AddItemType(COnlineSendManager::PayrollUpdate);
    m_manager.AddItemType(COnlineSendManager::PayrollData);
}

bool CSilentNonDDPayroll::Init() {
    if (!CanStart(" for Non DD") || !m_manager.Init(false, false)) return false;
    COnlineFeatureSendStatus::SetShowDD4VInSendCenter(0); // vendors are paid only after the user was asked
    return true;
}

bool CSilentNonDDPayroll::GoOnline(PSStatusLog& log) {
    if (!TakeLock(m_lock, " for non DD")) return false;
    m_manager.EnableRequest(COnlineSendManager::PayrollData, true);
    const bool good = m_manager.GoOnline(log);
    m_lock.UnlockFeature();
    if (!good) return false;
    NonDDProxyEntitiesProcessor().UpdateState();
    PayrollStatus::PayrollQuickLogToSplunkAndDataLake(
        "PAYROLL_NONDD", "SEND_GOONLINE", NonDDStateHelper::GetInstance().GetAccessPoint(), "UPDATE_STATE");
    Log::Trace("SilentNonDDPayroll: Updating state");
    Log::Trace("CSilentNonDDPayroll: Non DD data sent sucessfully");
    return true;
}
