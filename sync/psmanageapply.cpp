// Applies the payroll transactions and changed paychecks that come with the service's response to an upload.
#include "exchange/pspalvosession.h"
#include "exchange/psqueue.h"
#include "host/corekit/scopedvalue.h"
#include "host/ofxmodel/objects.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "mapping/downloadlocks.h"
#include "mapping/predownload.h"
#include "mapping/pscpchk.h"
#include "mapping/pscptxdownload.h"
#include "sync/locklists.h"
#include "sync/psmanage.h"

namespace {

struct Locks {
    LockListHolder<EdListInternalLockList> records = NewLockList<EdListInternalLockList>();
    LockListHolder<TransLockList> transactions = NewLockList<TransLockList>();
};

bool LockAll(const OEPayrollRs& payroll, const Locks& locks) {
    EdListInternalLockList* const records = locks.records.get();
    for (std::uint32_t i = 0; i < payroll.GetNumPayrollTx(); ++i) {
        if (!LockOfxPayrollTxRecords(payroll.GetPayrollTx(i), records)) return false;
    }
    if (!LockServiceLiabilityAccount(records)) return false;
    for (std::uint32_t i = 0; i < payroll.GetNumPayrollTxMod(); ++i) {
        const OEPayrollTxMod* const change = payroll.GetPayrollTxMod(i);
        if (!LockStoredPayrollTxs(*change, records, locks.transactions.get()) ||
            !LockOfxPayrollTxRecords(change, records)) {
            return false;
        }
    }
    for (std::uint32_t i = 0; i < payroll.GetNumPayCheckMod(); ++i) {
        const OEPayCheckMod* const change = payroll.GetPayCheckMod(i);
        if (!LockStoredPaycheck(*change, records, locks.transactions.get()) ||
            !LockOfxPayCheckRecords(change, records)) {
            return false;
        }
    }
    return true;
}

} // namespace

PSStatErrCode CPayrollServiceManager::ApplyPayrollRs(OEPayrollRs& payroll) {
    const std::uint32_t all = payroll.GetNumPayrollTx() + payroll.GetNumPayrollTxMod() + payroll.GetNumPayCheckMod();
    if (all == 0) return PSStatSuccess;
    const ScopedValue downloading(m_bDownloading, 1);
    const auto total = static_cast<std::int32_t>(all);
    StepDone(ProgressPhase::UpdatingPayrollTxs, 0, total);
    const ReadWatch reads;
    if (!CPreDownloadDataManager().ProcessOfxPayrollRs(&payroll))
        return reads.Failed() ? PSStatNotProcessed : PSStatNamesNotResolved;
    const Locks locks;
    const bool locked = LockAll(payroll, locks);
    if (reads.Failed()) return PSStatNotProcessed;
    if (!locked) {
        // The user has already been shown who holds the lock.
        if (PSPalvoSession* const session = PSPalvoSession::_pPaySession) session->DisableMsgDisplay();
        return PSStatRecordsLocked;
    }
    CommitOnExit transaction;
    if (!transaction) return PSStatStarted;

    std::int32_t done = 0;
    const auto apply = [&](std::int32_t phase, std::uint32_t count, auto applyOne) {
        for (std::uint32_t i = 0; i < count; ++i) {
            if (!applyOne(i)) return false;
            StepDone(phase, ++done, total);
        }
        return true;
    };
    EdListInternalLockList* const records = locks.records.get();
    TransLockList* const transactions = locks.transactions.get();
    bool created = false;
    // A failure stops only the remaining records of the same kind.
    bool good = apply(ProgressPhase::ApplyingReply, payroll.GetNumPayrollTx(),
                      [&](auto i) { return OfxPayrollTxToVXTrans(payroll.GetPayrollTx(i), records); });
    good &= apply(ProgressPhase::UpdatingPayrollTxs, payroll.GetNumPayrollTxMod(), [&](auto i) {
        return OfxPayrollTxModToVXTrans(payroll.GetPayrollTxMod(i), transactions, records, created);
    });
    good &= apply(ProgressPhase::UpdatingPaychecks, payroll.GetNumPayCheckMod(), [&](auto i) {
        return OfxPayCheckModToVXTrans(payroll.GetPayCheckMod(i), transactions, records, created);
    });
    return transaction.Commit() && good ? PSStatSuccess : PSStatNotProcessed;
}
