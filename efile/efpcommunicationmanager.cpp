#include "efile/efpcommunicationmanager.h"

#include "efile/efplimbotrans.h"
#include "efile/efppending.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/select.h"
#include "host/hostshell/application.h"
#include "host/small/statereset.h"

#include <algorithm>
#include <utility>

namespace EFP {

// Empties the list when the company file closes: its record numbers mean other payments in the next company.
class LimboReset final : CNotify<CNotifyDataCloseSystem> {
    static void Run() { EFPCommunicationManager::GetEFPCommunicationManager()->ResetLimboMessage(); }
    void OnNotify(const CNotifyDataCloseSystem*) override { Run(); }

    const StateReset m_stateReset{Run, StateReset::DestroyObjects};
};

namespace {

LimboReset limboReset;

void ClearPendingFlags() {
    GetPPayrollDynPrefs()->SetEFPPendingTxns(0);
    GetPPayrollDynPrefs()->SetEFPPendingFilings(0);
}

} // namespace

EFPCommunicationManager* EFPCommunicationManager::GetEFPCommunicationManager() {
    static auto* const manager = new EFPCommunicationManager; // never destroyed: a file may close during exit
    return manager;
}

std::int32_t EFPCommunicationManager::GetLastEFPToken() const {
    return static_cast<std::int32_t>(GetPPayrollDynPrefs()->GetFPLastToken());
}

void EFPCommunicationManager::InitializeLimboTransactionHandling() {
    if (!IsLimboMessageBuilt()) FindLimboTransactions();
}

// A search that fails only leaves its records for the next exchange.
std::int32_t EFPCommunicationManager::FindLimboTransactions() {
    ResetLimboMessage();
    FindPaymentLimboTransactions();
    FindFilingLimboTransactions();
    return static_cast<std::int32_t>(m_unanswered.size());
}

void EFPCommunicationManager::FindPaymentLimboTransactions() {
    DQEWrapper query = DQE::Select({RowKind::LiabilityPayments}, {Col::Transaction, Col::EfpServerId, Col::Date}, true);
    query.SetSorting(Col::Date, DQE::Ascending);
    query.SetStatement(Col::View, SelectOp::Equal, TVIEW_LIABCHECK);
    query.SetStatement(Col::EPayStatus, SelectOp::Equal, EFPStatusText(LiabilityPayment::EFPSent));
    if (!query.DoQuery().Succeeded()) return;
    for (bool row = query.First(); row; row = query.Next()) {
        m_unanswered.push_back(std::make_shared<EFPPendingPayment>(
            query.GetTransPtrType(0), query.GetUnsignedLong(1), query.GetDateType(2)));
    }
}

void EFPCommunicationManager::FindFilingLimboTransactions() {
    std::vector<VXPayrollTaxForm> forms;
    if (FAILED(VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject().List(forms))) return;
    for (const VXPayrollTaxForm& form : forms) {
        if (form.GetEfpFilingStatus() == EFPStatusText(LiabilityPayment::EFPSent))
            m_unanswered.push_back(std::make_shared<EFPPendingFiling>(form));
    }
}

bool EFPCommunicationManager::ProcessForLimboTransactions(std::uint32_t filingId) {
    Log::Detail("Checking if we have a pending transaction that matches VX filing id=%d", filingId);
    bool found = false;
    for (const auto& entry : m_unanswered) { // check and form of a combined submission share their ID
        if (entry->GetFilingId() != filingId) continue;
        Log::Detail("Marking pending transaction we found that matches VX filing id=%d", filingId);
        entry->SetMatched(true);
        found = true;
    }
    if (!found) Log::Detail("No pending transaction that matches VX filing id=%d", filingId);
    return found;
}

bool EFPCommunicationManager::AreLimboTransactionsRemaining() const {
    return std::ranges::any_of(m_unanswered, [](const auto& entry) { return !entry->IsMatched(); });
}

bool EFPCommunicationManager::OnSubmitCompleteLimboNotification() {
    if (!AreLimboTransactionsRemaining()) return true;
    InitLimboMessages(m_unanswered);
    return false;
}

void EFPCommunicationManager::InitLimboMessages(PendingTransactions entries) {
    if (!m_window) m_window = std::make_shared<LimboTransactionUI>(std::move(entries));
}

void EFPCommunicationManager::HandleLimboTransactions() {
    if (MaybeDisplayLimboTransactionMessage() > 0) DeleteLimboTransactions(); // empties the list
    if (!AreLimboTransactionsRemaining()) ClearPendingFlags();
    ResetLimboMessage();
}

std::int32_t EFPCommunicationManager::MaybeDisplayLimboTransactionMessage() {
    const std::shared_ptr<LimboTransactionUI> window = m_window; // the list can be reset while the window is open
    return window ? window->DisplayUI() : 0;
}

bool EFPCommunicationManager::DeleteLimboTransactions() {
    bool allDeleted = true;
    for (const auto& entry : std::exchange(m_unanswered, {})) {
        if (entry->IsMatched()) continue;
        Log::Information(
            "Deleting limbo transaction (name=%s, VX filing id=%d)", entry->GetName(), entry->GetFilingId());
        if (FAILED(entry->DeleteTransaction())) allDeleted = false; // it is listed again after the next exchange
    }
    ResetLimboMessage();
    return allDeleted;
}

void EFPCommunicationManager::ResetLimboMessage() {
    m_unanswered.clear();
    m_window.reset();
}

} // namespace EFP
