/*
 * Lets the marking rules work on a payroll transaction through an interface. Questions about the
 * present go to the live transaction, those about the old state to the stored tag given at
 * construction, and setters change the live transaction. The functions at the end answer the same
 * kind of question from an edit handle.
 */
#include "host/wagecalc/payrolltransaction.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/entryeditor/tedit.h"
#include "host/journalengine/transtag.h"
#include "host/postings/transaction.h"

namespace EmployeeManagement {

// A stored tag with a negative target count is treated as no old data, so the null checks on
// m_stored cover both cases.
PayrollTransactionProxy::PayrollTransactionProxy(CPayrollTransaction& transaction, const TransTag* stored)
    : m_transaction(transaction), m_stored(stored && stored->GetNumTargets() >= 0 ? stored : nullptr) {}

TViewType PayrollTransactionProxy::GetViewType() const { return m_transaction.GetView(); }
bool PayrollTransactionProxy::IsDraft() const { return m_transaction.IsDraft(); }
bool PayrollTransactionProxy::IsVoid() const { return m_transaction.IsVoid(); }
// Compares now with before: void now, but not void in the stored state. A paycheck that was
// already void, or has no old data, gives false.
bool PayrollTransactionProxy::IsBeingVoided() const {
    return IsVoid() && m_stored && !m_stored->GetTarget(0)->Head().isVoid;
}
std::uint32_t PayrollTransactionProxy::GetRecNum() const { return m_transaction.GetRecNum(); }
// The interface returns a reference, so the value is first copied into a member. The next call
// overwrites what an earlier reference shows.
const OnlineStateType& PayrollTransactionProxy::GetOnlineState() const {
    return m_onlineState = m_transaction.GetOnlineState();
}
void PayrollTransactionProxy::SetOnlineState(OnlineStateType state) { m_transaction.SetOnlineState(state); }
std::uint32_t PayrollTransactionProxy::GetPayrollServiceID() const { return m_transaction.GetPayrollServiceID(); }
void PayrollTransactionProxy::SetPayrollServiceID(std::uint32_t id) { m_transaction.SetPayrollServiceID(id); }
const CName& PayrollTransactionProxy::GetPayee() const { return m_payee = m_transaction.GetPayee(); }
const DateType32& PayrollTransactionProxy::GetDate() const { return m_date = m_transaction.GetDate(); }
bool PayrollTransactionProxy::IsEverAccepted() const { return m_transaction.GetPayrollEverSent() == EverSent; }
bool PayrollTransactionProxy::IsSentUnanswered() const { return m_transaction.GetPayrollEverSent() == SentUnanswered; }
bool PayrollTransactionProxy::HasOldTransactionData() const { return m_stored != nullptr; }
// ONLINE_NOT_TO_SEND is also the answer without old data; HasOldTransactionData tells the two
// apart.
OnlineStateType PayrollTransactionProxy::GetOldOnlineState() const {
    return m_stored ? m_stored->GetTarget(0)->GetOnlineState() : ONLINE_NOT_TO_SEND;
}
// A paycheck that was sent without a reply counts as sent here.
bool PayrollTransactionProxy::WasOldEverSent() const {
    return m_stored && m_stored->GetTarget(0)->GetPayrollEverSent() != NeverSent;
}
bool PayrollTransactionProxy::HasDirectDepositTarget() const {
    return IsDirectDepositPaycheck(m_transaction.GetTEditHandle());
}
// A modification pays nothing. So a paycheck that the service cannot have had yet stays new, and one that was sent
// without a reply keeps its mark.
void PayrollTransactionProxy::SetSendAsModification(bool send) {
    // Passing false does nothing; it does not take back an earlier mark.
    if (!send || m_transaction.GetPayrollEverSent() != NeverSent) return;
    // Asks the edit handle rather than m_stored, which is null when the proxy was built without
    // old data.
    const TransTag* const before = m_transaction.GetTEditHandle()->GetStoredTrans();
    const bool isNew = !before || before->GetMaster()->Fields().isDraft;
    if (!isNew && before->GetTarget(0)->GetOnlineState() != ONLINE_TO_SEND) m_transaction.SetPayrollEverSent(EverSent);
}

namespace {
class PayrollServerPreferences final : public IPayrollServerPreferences {
public:
    std::uint32_t GetNextPaycheckServiceID() const override {
        // Without preferences the result is 0, the same as for an ID that was never set.
        const CPayrollDynPrefs* preferences = GetPPayrollDynPrefs();
        return preferences ? preferences->GetLocalNextPayCheckID() : 0;
    }
    void SetNextPaycheckServiceID(std::uint32_t id) override {
        if (CPayrollDynPrefs* preferences = GetPPayrollDynPrefs()) preferences->SetLocalNextPayCheckID(id);
    }
    std::uint32_t IncrementNextPaycheckServiceID() override {
        CPayrollDynPrefs* preferences = GetPPayrollDynPrefs();
        return preferences ? preferences->IncLocalNextPayCheckID() : 0;
    }
};
} // namespace

IPayrollServerPreferences* PreferencesFactory::GetPayrollServerPreferences() { return new PayrollServerPreferences; }

} // namespace EmployeeManagement

bool IsDirectDepositPaycheck(TEditTag* edit) { return edit && HasDirectDepositTarget(*edit->GetTrans()); }

bool IsDDPaychFromCancelledPR(TEditTag* edit) { return edit && edit->GetTrans()->GetMaster()->Fields().cancelledRun; }

// Opening balances are stored as separate transactions, so no adjustment ever has to be created.
std::int32_t CreateAdjustingTxns(DateType32) { return 1; }
