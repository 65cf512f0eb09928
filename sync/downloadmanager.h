#pragma once
// Writes one download of the payroll service into the company file. All records that it names by their service IDs are
// locked before the first of them is written, and stay locked until the object is destroyed. A record is stored whole
// or not at all, and what earlier steps have stored before a failure stays: the service sends the same download again,
// and applying a change twice does no harm.
#include "exchange/psstat.h"
#include "host/recordstore/lists.h"
#include "sync/locklists.h"
#include "sync/sentversions.h"

#include <cstdint>
#include <optional>
#include <unordered_set>

class CCPayItem;
class CPayrollServiceManager;
class OEEmployeeMod;
class OEPayCheckMod;
class OEPayrollItemMod;
class OEPayrollTxMod;
class OEPayrollUpdateData;
class OEString;

class CDownloadManager {
public:
    // Uses the manager's skip flags, disaster-recovery flag and queue.
    CDownloadManager(CPayrollServiceManager* manager, OEPayrollUpdateData* data);

    // Returns false on failure, which is then recorded in the session's status log. The two flags are also set after a
    // failure, since what was written before it stays.
    bool Update(bool& transRecreated, bool& companyInfoChanged);
    bool FoundRecordsLocked() const { return m_foundRecordsLocked; } // by another user, so that nothing was applied

private:
    bool RemoveWhatUndoesEdits();
    bool LockAndApply();
    static bool Report(PSStatErrKind kind, PSStatErrCode code);

    // Locking (downloadmanagerlocks.cpp)
    bool AcquireLocks();
    bool AcquirePayrollTxLocks();
    bool AcquirePaycheckLocks();
    bool AcquireEmployeeLocks();
    bool AcquirePayrollItemLocks();
    bool AcquireEmployeeLock(const OEString& id);
    bool AcquireLockWithAccounts(const CCPayItem& item);
    bool AcquireEdListItemLock(const CAbstractEdListElement& element);

    // Applying
    PSStatErrCode ApplyUpdate();
    bool EnufDiskSpace() const;
    bool ReadDeletedIDs();
    bool UpdateCompanyInfo();
    bool UpdatePayrollItems();
    bool UpdateEmployees();
    bool UpdatePaychecks();
    bool UpdateEmployeeSickAndVacationTime();
    bool UpdatePayrollTxs();
    void UpdateSickAccruedYTDForModifiedEmployees();
    bool UpdatePayrollItem(const OEPayrollItemMod& change);
    bool UpdateEmployee(const OEEmployeeMod& change, bool hoursOnly);
    bool UpdatePaycheck(const OEPayCheckMod& change, bool& recreated);
    bool UpdatePayrollTx(const OEPayrollTxMod& change, bool& recreated);
    bool DeleteVXEmployee(std::int32_t id);
    bool DeleteVXPayrollItem(std::int32_t id);

    // Progress
    void Announce(std::int32_t phase, std::uint32_t records);
    void ShowProgress() const;
    template <class Apply>
    bool ApplyRecord(Apply apply);
    template <class Apply>
    bool ApplyEach(std::uint32_t count, Apply apply);

    CPayrollServiceManager* m_pManager;
    OEPayrollUpdateData* m_pUpdateData;
    LockListHolder<EdListWriteLockList> m_pWriteLocks = NewLockList<EdListWriteLockList>();
    LockListHolder<EdListInternalLockList> m_pInternalLocks = NewLockList<EdListInternalLockList>();
    LockListHolder<TransLockList> m_pTransLocks = NewLockList<TransLockList>();
    ListLockHolder m_pPayItemListLock; // both are null unless the download changes the list
    ListLockHolder m_pEmployeeListLock;
    std::int32_t m_nDone = 0;
    std::int32_t m_nTotal = 1;
    struct {
        std::int32_t phase = 0, done = 0, records = 0;
    } m_step;
    bool m_bTransRecreated = false;
    bool m_bCompanyInfoChanged = false;
    bool m_foundRecordsLocked = false;
    Versions m_receivedCompanyInfo; // all of it, also what is not applied
    struct {
        std::unordered_set<std::uint32_t> paychecks, payrollTxs;
        std::unordered_set<std::int32_t> employees, payItems;
    } m_deletedHere; // service IDs of the deletions that wait to be sent
    std::optional<std::unordered_set<std::int32_t>> m_itemsOfEmployees; // read for the first deleted payroll item
};
