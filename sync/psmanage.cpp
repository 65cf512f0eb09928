#include "sync/psmanage.h"

#include "exchange/payrolllevelhandler.h"
#include "exchange/psqueue.h"
#include "exchange/psqueuedebug.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/filingbridge/compliance.h"
#include "host/journalengine/marks.h"
#include "host/journalengine/targtype.h"
#include "host/ofxmodel/objects.h"
#include "host/recordstore/records.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "mapping/namedictionaries.h"
#include "service/psidqueries.h"
#include "sync/payrolltargunits.h"
#include "sync/sentversions.h"

#include <algorithm>
#include <utility>

namespace {
// Logs the failure. Always returns false.
bool NotMarked(const PendingTxEntry& entry) {
    Log::Error("Failed to mark Ever Sent flag on transaction, recnum=%ld", entry.targRecNum);
    return false;
}
} // namespace

// The name mappings of an earlier exchange may be out of date, or belong to another company.
CPayrollServiceManager::CPayrollServiceManager(COfxPayrollQueue* queue) : m_pQueue(queue) { VXPayOFXMapReset(); }

CPayrollServiceManager* GetActivePayrollServiceManager() {
    const COfxPayrollQueue* const queue = COfxPayrollQueue::GetQueue();
    return queue ? queue->GetPayrollServiceManager() : nullptr;
}

// --- compliance settings of the employees

// Runs once in an exchange. Invalid settings do not stop the upload: the download reports them to the user.
void CPayrollServiceManager::ValidateComplianceSettings() {
    const CPayrollLevelHandler level(
        COfxPayrollQueue::GetCurrentActiveQueueType(), COfxPayrollQueue::GetTransferType());
    if (!level.FindPayrollField(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCCOMPLIANCE, false)) {
        m_bAllComplianceSettingsValid = true;
        return;
    }
    if (m_bComplianceSettingsValidated) return;
    m_bComplianceSettingsValidated = true;
    m_bAllComplianceSettingsValid = true;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, HideInactive)) {
        const bool valid = ValidateEmployeeComplianceSettings(employee, employee.GetToSend());
        if (!valid && employee.GetReleaseDate().GetFullYear() == 0) m_bAllComplianceSettingsValid = false;
    }
}

// Keeps the settings of an employee who is sent. If the compliance rules fail to run, the employee counts as valid.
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

const std::vector<VXComplianceItemSettingGroup>* CPayrollServiceManager::FindEmployeeComplianceSettings(
    const CPayrollEmployee& employee) const {
    const auto found = m_complianceSettings.find(employee.GetRecNum());
    return found == m_complianceSettings.end() ? nullptr : &found->second;
}

// --- IDs that were assigned twice

// The service's withdrawals and the company's payments share one range of IDs. While a reply is pending, or after it
// was lost, both sides may assign the same ID: the payment would then overwrite the withdrawal at the service.
std::vector<std::uint32_t> CPayrollServiceManager::OvertakenPayrollTxs() const {
    std::vector<std::uint32_t> lines;
    for (const PendingTxEntry& entry : m_uploadDataInfo.m_pToSendPayrollTxs) {
        TargType line(entry.targRecNum, 1, 0, entry.view);
        if (!WendraTargEverSent(&line) && WendraIDEverAcked(entry.view, line.GetPayrollServiceID()))
            lines.push_back(entry.targRecNum);
    }
    return lines;
}

bool CPayrollServiceManager::RenumberOvertakenPayrollTxs() {
    const std::vector<std::uint32_t> lines = OvertakenPayrollTxs();
    if (lines.empty() || DebugIgnoreServerIDs()) return true;
    CommitOnExit all;
    if (!all) return false;
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    const std::uint32_t firstFree = counters.GetServerNextPayrollTxID();
    if (counters.GetLocalNextPayrollTxID() < firstFree && !counters.SetLocalNextPayrollTxID(firstFree)) return false;
    const auto renumber = [this](std::uint32_t line) {
        return ChangeLocked(line, std::make_unique<SetPayrollTargServiceIDUnit>(false, 0));
    };
    return std::ranges::all_of(lines, renumber) && all.Commit();
}

// --- marking before the post

// Marks all or nothing: a transaction posted without its mark could be deleted here as never sent and still be paid.
bool CPayrollServiceManager::MarkUploadDataPending(const OEPayrollRq& upload) {
    const auto markTransaction = [&](const PendingTxEntry& entry) {
        return SetTargEverSent(entry.targRecNum, entry.view, true) || NotMarked(entry);
    };
    m_surelyNew.clear();
    RollbackOnExit all;
    if (all && std::ranges::all_of(m_uploadDataInfo.m_pToSendPayrollTxs, markTransaction) &&
        (!m_sendsPaychecks || SetPaychecksPosted()) && StorePostedVersions(VersionsOf(upload)) && all.Commit()) {
        return true;
    }
    all.Rollback();
    Log::Error("PS_ERROR: the transactions that are to be sent could not be marked\n");
    return false;
}

bool CPayrollServiceManager::SetTargEverSent(std::uint32_t line, TViewType view, bool everSent) {
    return TargType(line, 1, 0, view).GetPayrollEverSent() == everSent ||
           ChangeLocked(line, std::make_unique<MarkPayrollTargEverSentUnit>(everSent));
}

// Marks the paychecks that are about to be posted for the first time: no earlier post can have delivered these.
bool CPayrollServiceManager::SetPaychecksPosted() {
    const std::vector<PendingTxEntry>& paychecks = m_uploadDataInfo.m_pToSendPaychecks;
    const auto marks = ReadTransMarks(TransactionsOf(paychecks));
    if (!marks) return false;
    std::vector<PendingTxEntry> neverSent;
    for (std::size_t i = 0; i < paychecks.size(); ++i) {
        const TransMarks& stored = (*marks)[i];
        if (stored.trans == 0) return NotMarked(paychecks[i]);
        if (stored.payrollEverSent != NeverSent) continue;
        neverSent.push_back(paychecks[i]);
        m_surelyNew.insert(paychecks[i].targRecNum);
    }
    const std::size_t marked = StoreTransMarks(TransactionsOf(neverSent), SentUnanswered);
    return marked == neverSent.size() || NotMarked(neverSent[marked]);
}

// Runs under the lock that the upload holds.
bool CPayrollServiceManager::ChangeLocked(std::uint32_t line, std::unique_ptr<CTargChange::TargChangeUnit> change) {
    TargLock* const lock = m_uploadDataInfo.m_pToSendTargLocks->GetLockForTarg(line);
    return lock && CTargChange::ExecuteChangeUnit(lock, std::move(change)) == 0;
}
