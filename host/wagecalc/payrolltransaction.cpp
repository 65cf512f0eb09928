#include "host/wagecalc/payrolltransaction.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/entryeditor/tedit.h"
#include "host/journalengine/transtag.h"
#include "host/postings/transaction.h"
#include "host/wagecalc/testing.h"

namespace EmployeeManagement {

namespace {
enum EverSentMark : std::uint8_t { neverSent = 0, accepted = 1, sentUnanswered = 2 };
}

PayrollTransactionProxy::PayrollTransactionProxy(CPayrollTransaction& transaction, const TransTag* stored)
    : transaction_(transaction), stored_(stored && stored->GetNumTargets() >= 0 ? stored : nullptr) {}

TViewType PayrollTransactionProxy::GetViewType() const { return transaction_.GetView(); }
bool PayrollTransactionProxy::IsDraft() const { return transaction_.IsDraft(); }
bool PayrollTransactionProxy::IsVoid() const { return transaction_.IsVoid(); }
bool PayrollTransactionProxy::IsBeingVoided() const {
    return IsVoid() && stored_ && !stored_->GetTarget(0)->Head().isVoid;
}
std::uint32_t PayrollTransactionProxy::GetRecNum() const { return transaction_.GetRecNum(); }
const OnlineStateType& PayrollTransactionProxy::GetOnlineState() const {
    return onlineState_ = transaction_.GetOnlineState();
}
void PayrollTransactionProxy::SetOnlineState(OnlineStateType state) { transaction_.SetOnlineState(state); }
std::uint32_t PayrollTransactionProxy::GetPayrollServiceID() const { return transaction_.GetPayrollServiceID(); }
void PayrollTransactionProxy::SetPayrollServiceID(std::uint32_t id) { transaction_.SetPayrollServiceID(id); }
const CName& PayrollTransactionProxy::GetPayee() const { return payee_ = transaction_.GetPayee(); }
const DateType32& PayrollTransactionProxy::GetDate() const { return date_ = transaction_.GetDate(); }
bool PayrollTransactionProxy::IsEverAccepted() const { return transaction_.GetPayrollEverSent() == accepted; }
bool PayrollTransactionProxy::IsSentUnanswered() const { return transaction_.GetPayrollEverSent() == sentUnanswered; }
bool PayrollTransactionProxy::HasOldTransactionData() const { return stored_ != nullptr; }
OnlineStateType PayrollTransactionProxy::GetOldOnlineState() const {
    return stored_ ? stored_->GetTarget(0)->GetOnlineState() : ONLINE_NOT_TO_SEND;
}
bool PayrollTransactionProxy::WasOldEverSent() const {
    return stored_ && stored_->GetTarget(0)->GetPayrollEverSent() != neverSent;
}
bool PayrollTransactionProxy::HasDirectDepositTarget() const {
    return IsDirectDepositPaycheck(transaction_.GetTEditHandle());
}
// An unanswered paycheck keeps its mark: it must be sent as new again, since a modification pays nothing.
void PayrollTransactionProxy::SetSendAsModification(bool send) {
    if (send && transaction_.GetPayrollEverSent() == neverSent) transaction_.SetPayrollEverSent(accepted);
}

namespace {
class PayrollServerPreferences final : public IPayrollServerPreferences {
public:
    std::uint32_t GetNextPaycheckServiceID() const override {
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
}

IPayrollServerPreferences* PreferencesFactory::GetPayrollServerPreferences() {
    return new PayrollServerPreferences;
}

} // namespace EmployeeManagement

bool IsDirectDepositPaycheck(TEditTag* edit) {
    return edit && HasDirectDepositTarget(*edit->GetTrans());
}

bool IsDDPaychFromCancelledPR(TEditTag* edit) {
    return edit && edit->GetTrans()->GetMaster()->Fields().cancelledRun;
}

// Opening balances are transactions of their own here, so there is never one to make.
std::int32_t CreateAdjustingTxns(DateType32) {
    return WageTests::AdjustingTxns();
}
