#include "include/sync/psmanage.h"

#include "host/corekit/log.h"
#include "host/filingbridge/compliance.h"
#include "host/hostbase/transactions.h"
#include "host/journalengine/targtype.h"
#include "host/ofxmodel/objects.h"
#include "host/recordstore/lists.h"
#include "host/wagecalc/employee.h"
#include "include/exchange/payrolllevelhandler.h"
#include "include/exchange/psqueue.h"
#include "include/mapping/namedictionaries.h"
#include "include/sync/payrolltargunits.h"

// What names stood for in an earlier exchange may have changed since, and so may the company.
CPayrollServiceManager::CPayrollServiceManager(COfxPayrollQueue* queue) : m_pQueue(queue) { VXPayOFXMapReset(); }

CPayrollServiceManager* GetActivePayrollServiceManager() {
    const COfxPayrollQueue* const queue = COfxPayrollQueue::GetQueue();
    return queue ? queue->GetPayrollServiceManager() : nullptr;
}

// --- what the compliance rules say about the employees

// Once in an exchange. What is not good keeps no upload from being sent: the download tells the user.
void CPayrollServiceManager::ValidateComplianceSettings() {
    const CPayrollLevelHandler level(COfxPayrollQueue::GetCurrentActiveQueueType(),
                                     COfxPayrollQueue::GetTransferType());
    if (!level.FindPayrollField(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCCOMPLIANCE, false)) {
        m_bAllComplianceSettingsValid = true;
        return;
    }
    if (m_bComplianceSettingsValidated) return;
    m_bComplianceSettingsValidated = true;
    m_bAllComplianceSettingsValid = true;
    EdListViewIter active(EdListTypeToList(nameList), 3, 1);
    CPayrollEmployee employee;
    for (active.First(employee); employee.IsValid(); active.Next(employee)) {
        const bool valid = ValidateEmployeeComplianceSettings(employee, employee.GetToSend());
        if (!valid && employee.GetReleaseDate().GetFullYear() == 0) m_bAllComplianceSettingsValid = false;
    }
}

// Keeps the settings of an employee who is sent. Rules that fail say nothing against anybody.
bool CPayrollServiceManager::ValidateEmployeeComplianceSettings(const CPayrollEmployee& employee, bool toSend) {
    std::vector<Util::TString> domains;
    if (!ComplianceDataHelper::GetDomainsForExport(domains).Succeeded()) return true;
    std::vector<VXComplianceItemSettingGroup> groups;
    for (const Util::TString& domain : domains) employee.GetDomainComplianceSettingData(domain, groups);
    bool valid = true;
    if (!ComplianceDataHelper::Validate(groups, valid, employee, toSend).Succeeded()) return true;
    if (toSend) m_complianceSettings.try_emplace(employee.GetRecNum(), std::move(groups));
    return valid;
}

const std::vector<VXComplianceItemSettingGroup>*
CPayrollServiceManager::FindEmployeeComplianceSettings(const CPayrollEmployee& employee) const {
    const auto found = m_complianceSettings.find(employee.GetRecNum());
    return found == m_complianceSettings.end() ? nullptr : &found->second;
}

// --- what is about to be sent

// Paychecks are marked when the service has confirmed them.
void CPayrollServiceManager::MarkUploadDataPending() {
    const Util::Ops::Message error = Util::GetOps().MessageFunctor(Util::LogError, 5, HERE);
    HostTransaction all;
    for (const PendingTxEntry& entry : m_uploadDataInfo.m_pToSendPayrollTxs) {
        if (!SetTargEverSent(entry.targRecNum, entry.view, true))
            error("Failed to mark Ever Sent flag on transaction, recnum=%ld", entry.targRecNum);
    }
    if (all && !all.End()) error("PS_ERROR: the transactions that are sent could not be marked");
}

bool CPayrollServiceManager::SetTargEverSent(std::uint32_t line, TViewType view, bool everSent) {
    if (TargType(line, 1, 0, view).GetPayrollEverSent() == everSent) return true;
    TargLock* const lock = m_uploadDataInfo.m_pToSendTargLocks->GetLockForTarg(line);
    return lock && CTargChange::ExecuteChangeUnit(lock, std::make_unique<MarkPayrollTargEverSentUnit>(everSent)) == 0;
}
