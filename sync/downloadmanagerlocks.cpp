// Takes the locks of a download. A refused lock is reported to the user here.
#include "sync/downloadmanager.h"

#include "foundation/lockmessages.h"
#include "foundation/ofxtext.h"
#include "host/corekit/log.h"
#include "host/ofxmodel/objects.h"
#include "host/recordstore/records.h"
#include "host/wagecalc/employee.h"
#include "mapping/downloadlocks.h"
#include "mapping/pscptxdownload.h"
#include "mapping/recordids.h"

#include <string>

namespace {

bool LockListIfChanged(std::int32_t type, std::uint32_t changes, ListLockHolder& lock) {
    constexpr std::int32_t timeStampKind = 7;
    const EdListTag* const list = EdListTypeToList(type);
    EdListRefreshList(list, timeStampKind);
    if (changes == 0) return true;
    LockReturnInfoType refused;
    lock.reset(EdListLockList(list, &refused));
    if (!lock) MU_WendraOnlineLockListFailMsg(refused, list).ShowMessage();
    return lock != nullptr;
}

} // namespace

bool CDownloadManager::AcquireLocks() {
    const OEPayrollUpdateData& data = *m_pUpdateData;
    return LockListIfChanged(nameList, data.GetNumEmployeeMod() + data.GetNumEmployeeDelID(), m_pEmployeeListLock) &&
           LockListIfChanged(
               payItemList, data.GetNumPayrollItemMod() + data.GetNumPayrollItemDelID(), m_pPayItemListLock) &&
           AcquirePayrollTxLocks() && AcquirePaycheckLocks() && AcquireEmployeeLocks() && AcquirePayrollItemLocks();
}

bool CDownloadManager::AcquirePayrollTxLocks() {
    const OEPayrollUpdateData& data = *m_pUpdateData;
    EdListInternalLockList* const records = m_pInternalLocks.get();
    for (std::uint32_t i = 0; i < data.GetNumPayrollTxMod(); ++i) {
        const OEPayrollTxMod* const change = data.GetPayrollTxMod(i);
        if (!LockStoredPayrollTxs(*change, records, m_pTransLocks.get()) || !LockOfxPayrollTxRecords(change, records))
            return false;
    }
    if (!LockServiceLiabilityAccount(records)) return false;
    for (std::uint32_t i = 0; i < data.GetNumPayrollTxDelID(); ++i) {
        const auto stored = FindPayrollTxs(OfxTransactionID(data.GetPayrollTxDelID(i)), true);
        if (!stored) return false;
        for (const std::uint32_t trans : *stored)
            if (!ReadAndLockTransaction(trans, records, m_pTransLocks.get())) return false;
    }
    return true;
}

bool CDownloadManager::AcquirePaycheckLocks() {
    std::unordered_set<std::string> employees; // each is looked up once
    for (std::uint32_t i = 0; i < m_pUpdateData->GetNumPayCheckMod(); ++i) {
        const OEPayCheckMod* const change = m_pUpdateData->GetPayCheckMod(i);
        const OEString employee = change->GetEmployeeID();
        if (!LockStoredPaycheck(*change, m_pInternalLocks.get(), m_pTransLocks.get()) ||
            (employees.emplace(employee.View()).second && !AcquireEmployeeLock(employee)) ||
            !LockOfxPayCheckRecords(change, m_pInternalLocks.get())) {
            return false;
        }
    }
    return true;
}

bool CDownloadManager::AcquireEmployeeLocks() {
    const OEPayrollUpdateData& data = *m_pUpdateData;
    for (std::uint32_t i = 0; i < data.GetNumEmployeeMod(); ++i)
        if (!AcquireEmployeeLock(data.GetEmployeeMod(i)->GetEmployeeID())) return false;
    for (std::uint32_t i = 0; i < data.GetNumEmployeeDelID(); ++i)
        if (!AcquireEmployeeLock(data.GetEmployeeDelID(i))) return false;
    return true;
}

bool CDownloadManager::AcquirePayrollItemLocks() {
    const OEPayrollUpdateData& data = *m_pUpdateData;
    CCPayItem item;
    for (std::uint32_t i = 0; i < data.GetNumPayrollItemMod(); ++i) {
        if (!VXWendraPayItemIDToPayItem(item, data.GetPayrollItemMod(i)->GetPayrollItemID())) return false;
        if (item.IsValid() && !AcquireLockWithAccounts(item)) return false;
    }
    for (std::uint32_t i = 0; i < data.GetNumPayrollItemDelID(); ++i) {
        if (!VXWendraPayItemIDToPayItem(item, data.GetPayrollItemDelID(i))) return false;
        if (item.IsValid() && !AcquireEdListItemLock(item)) return false;
    }
    // A change may also be matched to one of these items by something other than its ID.
    for (const CCPayItem& own : Records<CCPayItem>(AllRecordsView, ShowInactive)) {
        if ((own.GetSpecial() != 0 || own.GetPayrollServiceID() == 0) && !AcquireLockWithAccounts(own)) return false;
    }
    return true;
}

bool CDownloadManager::AcquireEmployeeLock(const OEString& id) {
    CPayrollEmployee employee;
    return VXWendraEmpIDToEmp(employee, id) && (!employee.IsValid() || AcquireEdListItemLock(employee));
}

bool CDownloadManager::AcquireLockWithAccounts(const CCPayItem& item) {
    return AcquireEdListItemLock(item) && LockPayItemAccounts(item, m_pInternalLocks.get());
}

bool CDownloadManager::AcquireEdListItemLock(const CAbstractEdListElement& element) {
    LockReturnInfoType refused;
    const auto record = static_cast<std::uint32_t>(element.GetRecNum());
    if (m_pWriteLocks->Add(&refused, EdListTypeToList(element.GetListType()), record)) return true;
    Log::Error("Failed to get lock on edlist, recnum=%d", element.GetRecNum());
    MU_WendraOnlineLockFailMsg().ShowMessage();
    return false;
}
