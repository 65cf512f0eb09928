#include "sync/unansweredpaychecks.h"

#include "foundation/depositcutoff.h"
#include "foundation/psidqueries.h"
#include "host/corekit/log.h"
#include "host/hostbase/query.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "sync/payrolltargunits.h"

namespace {

// False for a voided direct deposit, which keeps its line but has no amount.
bool PaysByDeposit(const TransTag& paycheck) {
    for (std::int32_t i = 1; i <= paycheck.GetNumTargets(); ++i) {
        const TargType& line = *paycheck.GetTarget(i);
        if (line.GetHasPayItem() && line.GetAmount().IsNonZero() && line.GetPayItem().IsDirDep()) return true;
    }
    return false;
}

} // namespace

bool UnansweredPaychecks::Lock() {
    LockReturnInfoType info;
    m_paychecks.clear();
    m_locks.reset(TargLockList::AcquireLock(&info));

    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    query.SetTrans(RowKind::Adjustments);
    for (const ColumnId column : {Col::Line, Col::View, Col::Transaction}) query.SetSelect(column);
    query.SetStatement(Col::EverSent, SelectOp::Equal, SentUnanswered);
    if (!query.DoQuery().Succeeded()) {
        Log::Error("PS_ERROR: the query for unanswered paychecks failed\n");
        return false;
    }
    for (bool row = query.First(); row; row = query.Next()) {
        TargLock* const lock =
            m_locks->Add(&info, query.GetUnsignedLong(0), -2, query.GetInt(1), query.GetTransPtrType(2));
        if (lock) m_paychecks.push_back(lock);
    }
    return true;
}

UnansweredPaychecks::Outcome UnansweredPaychecks::ResetThoseNotReceived(std::uint32_t nextId) const {
    const auto failure = [](const TargLock& lock) {
        Log::Error("PS_ERROR: the unanswered paycheck with recnum=%ld could not be read or saved\n", lock.line);
        return Outcome{.failed = true};
    };
    const DateType32 oldestSendable = OldestSendableDepositDate();
    Outcome outcome;
    for (TargLock* const lock : m_paychecks) {
        TransTag paycheck;
        if (!TransTag::ReadTrans(lock->transaction, &paycheck, nullptr, 0, lock->view)) return failure(*lock);
        const TargType& own = *paycheck.GetTarget(0);
        // Another user's send may have changed the mark between the query and the lock.
        if (own.GetPayrollEverSent() != SentUnanswered || own.GetPayrollServiceID() < nextId) continue;
        if (CTargChange::ExecuteChangeUnit(lock, std::make_unique<MarkPayrollTargEverSentUnit>(false)) != 0)
            return failure(*lock);
        outcome.changed = true;
        outcome.tooOldDeposit |= own.GetDate() < oldestSendable && PaysByDeposit(paycheck);
    }
    return outcome;
}
