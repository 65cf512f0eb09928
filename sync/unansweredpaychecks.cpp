#include "sync/unansweredpaychecks.h"

#include "foundation/deletedlogs.h"
#include "foundation/depositcutoff.h"
#include "foundation/recordchange.h"
#include "host/corekit/log.h"
#include "host/hostbase/select.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "service/payqueries.h"
#include "service/psidqueries.h"
#include "sync/downloadindex.h"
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

// A void could not log the tax lines while the paycheck was unanswered, and it has erased their amounts. The log holds
// what the liability account was credited with, so the taxes that the company pays are negated.
bool LogVoidedTaxes(const OEPayCheckMod& paycheck, DateType32 date) {
    for (std::uint32_t i = 0; i < paycheck.GetNumTaxLine(); ++i) {
        const OETaxLine& line = *paycheck.GetTaxLine(i);
        CCPayItem item;
        if (!VXWendraPayItemIDToPayItem(item, line.GetPayrollItemID())) return false;
        if (!PSIsOnServiceTaxItem(item, 0)) continue;
        const BalType amount = OfxPayrollAmountToVXBalType(line.GetAmount());
        WendraPaycheckTaxLineTag entry{
            .payItem = item.GetPayrollServiceID(),
            .amount = item.GetIsEmployeeRec() ? amount : -amount,
            .wageBase = OfxPayrollAmountToVXBalType(line.GetWageBase()),
            .tipsWageBase = OfxPayrollAmountToVXBalType(line.GetTipsWageBase()),
            .date = date};
        const bool hasAmount = amount.IsNonZero() || entry.wageBase.IsNonZero() || entry.tipsWageBase.IsNonZero() ||
                               OfxPayrollAmountToVXBalType(line.GetTaxableWages()).IsNonZero();
        if (hasAmount && !CWendraVoidPaycheckLog().Append(&entry)) return false;
    }
    return true;
}

bool MarkReceived(const TargType& own, const OEPayCheckMod& atService) {
    const auto mark = [](TargType& stored) {
        stored.SetPayrollEverSent(EverSent);
        if (stored.GetOnlineState() == ONLINE_NOT_TO_SEND) stored.SetOnlineState(ONLINE_SENT);
        return true;
    };
    return ChangeLine(own.GetRecNum(), own.GetView(), mark) &&
           (!own.Head().isVoid || atService.GetVoid() || LogVoidedTaxes(atService, own.GetDate()));
}

UnansweredPaychecks::Outcome Failure(std::uint32_t line) {
    Log::Error("PS_ERROR: the unanswered paycheck with recnum=%ld could not be read or saved\n", line);
    return {.failed = true};
}

} // namespace

bool LogVoidsOfUnacknowledged(const OEPayrollUpdateData& data, std::uint32_t nextId) {
    const DownloadIndex<OEPayCheckMod> download(data);
    if (download.IsEmpty()) return true;
    for (const std::uint32_t line : WaitingLines(/*paychecks=*/true)) {
        TargType own;
        if (!own.Read(line)) return false;
        if (own.GetPayrollEverSent() != EverSent || !own.Head().isVoid || WendraTargEverAcked(&own)) continue;
        const std::uint32_t id = own.GetPayrollServiceID();
        const OEPayCheckMod* const held = id < nextId ? download.WithServiceID(id) : nullptr;
        if (held && !held->GetVoid() && !LogVoidedTaxes(*held, own.GetDate())) return false;
    }
    return true;
}

bool IsTooOldDeposit(const TargType& own) {
    TransTag paycheck;
    return own.GetOnService() && own.GetDate() < OldestSendableDepositDate() &&
           TransTag::ReadTrans(own.GetMasterRecNum(), &paycheck, nullptr, 0, own.GetView()) && PaysByDeposit(paycheck);
}

bool UnansweredPaychecks::Lock() {
    m_paychecks.clear();
    m_locks = NewLockList<TargLockList>();

    DQEWrapper query =
        DQE::Select({RowKind::Paychecks, RowKind::Adjustments}, {Col::Line, Col::View, Col::Transaction});
    query.SetStatement(Col::EverSent, SelectOp::Equal, SentUnanswered);
    if (!query.DoQuery().Succeeded()) {
        Log::Error("PS_ERROR: the query for unanswered paychecks failed\n");
        return false;
    }
    for (bool row = query.First(); row; row = query.Next()) {
        TargLock* const lock = LockLine(*m_locks, query.GetUnsignedLong(0), query.GetInt(1), query.GetTransPtrType(2));
        if (lock) m_paychecks.push_back(lock);
    }
    return true;
}

void UnansweredPaychecks::Forget(std::uint32_t line) {
    std::erase_if(m_paychecks, [line](const TargLock* lock) { return lock->line == line; });
}

UnansweredPaychecks::Outcome UnansweredPaychecks::ResetThoseNotReceived(std::uint32_t nextId) const {
    Outcome outcome;
    for (TargLock* const lock : m_paychecks) {
        TargType own;
        if (!own.Read(lock->line)) return Failure(lock->line);
        // Another user's send may have changed the mark between the query and the lock.
        if (own.GetPayrollEverSent() != SentUnanswered || own.GetPayrollServiceID() < nextId) continue;
        if (CTargChange::ExecuteChangeUnit(lock, std::make_unique<MarkPayrollTargEverSentUnit>(false)) != 0)
            return Failure(lock->line);
        outcome.changed = true;
        outcome.tooOldDeposit |= IsTooOldDeposit(own);
        outcome.history |= !own.GetOnService();
    }
    return outcome;
}

UnansweredPaychecks::Outcome UnansweredPaychecks::MarkThoseReceived(const OEPayrollUpdateData& data) const {
    const DownloadIndex<OEPayCheckMod> download(data);
    if (download.IsEmpty()) return {};
    Outcome outcome;
    std::vector<std::uint32_t> lines = WaitingLines(/*paychecks=*/true);
    for (const TargLock* const lock : m_paychecks) lines.push_back(lock->line); // after a return they do not wait
    for (const std::uint32_t line : lines) {
        TargType own;
        if (!own.Read(line)) return Failure(line);
        const std::uint8_t mark = own.GetPayrollEverSent();
        if (mark == EverSent || (mark == SentUnanswered && !IsLocked(line))) continue;
        const OEPayCheckMod* const same = FindInDownload(download, own).same;
        const std::uint32_t id = own.GetPayrollServiceID();
        // With an ID that does not count as known, the paycheck would be sent as new, and a refusal would free it.
        if (!same || ServiceIDOf(*same) != id || !WendraIDEverAcked(own.GetView(), id)) continue;
        if (!MarkReceived(own, *same)) return Failure(line);
        outcome.changed = true;
    }
    return outcome;
}
