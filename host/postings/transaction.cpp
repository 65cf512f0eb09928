/*
 * Chooses the class that fits a stored transaction and carries it through load, lock, change,
 * save, void and delete over one edit buffer. Creation reads the header first to pick the class,
 * then loads the record into the buffer. Derived classes take part through hooks: ApplyChanges
 * runs before a merge or a void, Prepare runs before a store, and Loaded follows each of these
 * steps. Voiding changes only memory, and its flag stays set until Save succeeds, so a merge in
 * between clears the amounts again.
 */
#include "host/postings/transaction.h"

#include "host/corekit/tstring.h"
#include "host/hostbase/writelockguard.h"
#include "host/journalengine/faults.h"
#include "host/postings/check.h"
#include "host/postings/epayrules.h"
#include "host/postings/liability.h"
#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"

namespace {

// The amounts that voiding sets to zero on every line.
constexpr BalType LineRecord::*voidedAmounts[] = {
    &LineRecord::amount, &LineRecord::wageBase, &LineRecord::incomeSubjectToTax, &LineRecord::tipsWageBase};

bool HasMoney(const TransTag& trans) {
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) {
        for (const auto amount : voidedAmounts) {
            if ((trans.GetTarget(i)->Fields().*amount).IsNonZero()) return true;
        }
    }
    return false;
}
} // namespace

std::int32_t CTransaction::Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                                  std::unique_ptr<CTransaction>& out, std::int32_t, TViewType view) {
    return Create(trans, std::move(confirm), out, view, false);
}

std::unique_ptr<CTransaction> CTransaction::CreateToRead(std::uint32_t trans) {
    std::unique_ptr<CTransaction> created;
    if (trans != 0) Create(trans, nullptr, created, TVIEW_NONE, true);
    return created;
}

std::int32_t CTransaction::Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                                  std::unique_ptr<CTransaction>& out, TViewType view, bool toRead) {
    TransRecord head;
    head.view = view;
    try {
        if (trans != 0 && !TransTable().Load(trans, head)) return E_FAIL;
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        return E_FAIL;
    }
    // The lambda moves `confirm` away, so it may run only once for each call of Create; every
    // branch below therefore returns its result at once.
    const auto make = [&](auto tag) {
        using Concrete = typename decltype(tag)::type;
        const std::int32_t result = Make<Concrete>(trans, std::move(confirm), out, toRead);
        // Make hands the constructor nothing but the confirm object, so a new transaction gets the
        // requested view here. A stored one keeps the view it was loaded with.
        if (result >= 0 && trans == 0) out->m_edit->SetView(view);
        return result;
    };
    switch (head.view) {
    case TVIEW_PAYCHECK: return make(std::type_identity<CPaycheck>());
    case TVIEW_BEGINBALCHECK: return make(std::type_identity<CBeginBal>());
    case TVIEW_LIABCHECK:
    case TVIEW_EFPLIABCHECK: return make(std::type_identity<CLiabilityCheck>());
    case TVIEW_LIABADJUST:
    case TVIEW_CARRYOVER:
    case TVIEW_PRIORPMT: return make(std::type_identity<CLiabilityAdjust>());
    case TVIEW_REFUNDCHECK: return make(std::type_identity<CLiabilityRefund>());
    default: break;
    }
    // The record kind counts only when the view has no class of its own: a check with
    // TVIEW_PAYCHECK has already become a CPaycheck.
    if (head.recordKind == RECKIND_CHECK) return make(std::type_identity<CCheck>());
    return make(std::type_identity<CTransaction>());
}

CTransaction::CTransaction(std::unique_ptr<TXNConfirm> confirm, TViewType view)
    : m_edit(new TEditTag), m_confirm(confirm ? std::move(confirm) : std::make_unique<TXNConfirm>()) {
    CountBuffer(1); // FreeTEdit decrements the count
    m_edit->SetView(view);
    m_edit->OnRead([this] { ApplyChanges(); });
}

CTransaction::~CTransaction() = default;

std::int32_t CTransaction::Load(std::uint32_t trans, bool toRead) {
    if (trans == 0) return 0;
    if (!(toRead ? m_edit->FillToRead(trans) : m_edit->Fill(trans)) || m_edit->Current().GetNumTargets() < 0 ||
        !Accepts(Head()))
        return E_FAIL;
    Loaded(true);
    return 0;
}

std::int32_t CTransaction::GetEditState() const { return m_edit->GetStoredTrans() ? Recorded : NeverRecorded; }

bool CTransaction::AcquireWriteLock(LockReturnInfoType* info) {
    // Pending changes must be in the buffer before the stored record is read again, so that the
    // merge takes them into account.
    ApplyChanges();
    // Other objects in this process may share the lock and may have stored changes since.
    if (HoldsWriteLock() ? !m_edit->Refresh() : !m_edit->Lock(info)) return false;
    AfterMerge();
    return true;
}

void CTransaction::AfterMerge() {
    if (m_voiding) ClearAmounts(); // also clears the lines that others added meanwhile
    Loaded(false);
}

void CTransaction::ReleaseWriteLock() { m_edit->Unlock(); }

std::int32_t CTransaction::Save() {
    const WriteLockGuard lock(*this);
    if (!lock) return E_FAIL;
    // The order matters: Prepare may still change the record, so the check for money in a void
    // comes after it and directly before the store.
    const bool stored = Prepare() && !PutsMoneyIntoVoid() && m_edit->Store();
    if (stored) {
        // If the store is rolled back, the void is unsaved again and later merges must clear the
        // amounts once more.
        if (m_voiding) m_onRollback.Add([this] { m_voiding = true; });
        m_voiding = false;
        Loaded(true);
    }
    return stored ? 0 : E_FAIL;
}

bool CTransaction::PutsMoneyIntoVoid() {
    const TransTag* stored = m_edit->GetStoredTrans();
    // Refuses only the change from zero to nonzero: if the stored void still holds an amount, or
    // nothing is stored yet, the result is false.
    return stored && IsVoid() && stored->GetMaster()->Fields().isVoid && !HasMoney(*stored) &&
           HasMoney(*m_edit->GetTrans());
}

std::int32_t CTransaction::Delete() { return m_edit->Remove() ? 0 : E_FAIL; }

void CTransaction::ClearAmounts() {
    TransTag& trans = m_edit->Current();
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) {
        for (const auto amount : voidedAmounts) trans.GetTarget(i)->Fields().*amount = BalFromCents(0);
    }
}

std::int32_t CTransaction::Void() {
    // Changes applied after the clearing could bring amounts back, so they go in first.
    ApplyChanges();
    ClearAmounts();
    m_voiding = true;
    TransRecord& head = Head();
    head.isVoid = true;
    // A vendor payment must be cancelled at the service even if it still waits: the response to its send may be lost.
    if (head.vendorDirectDeposit &&
        (head.directDepositStatus == VendorDepositToSend || head.directDepositStatus == VendorDepositSent)) {
        head.directDepositStatus = VendorDepositVoidToSend;
    }
    Loaded(false);
    return 0;
}

std::int32_t CTransaction::IsClass(const char*) const { return E_NOINTERFACE; }

std::int32_t CTransaction::GetNumLines() { return m_edit->GetTrans()->GetNumTargets() + 1; }

TargType* CTransaction::GetLine(std::int32_t index) { return m_edit->GetTrans()->GetTarget(index); }

Util::TString CTransaction::GetListID() const {
    return std::to_string(GetRecNum()) + '-' + std::to_string(GetTimeStamp());
}
