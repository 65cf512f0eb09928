#include "efile/efptransaction.h"

#include "efile/efpcommunicationmanager.h"
#include "efile/efpservicecredentials.h"
#include "efile/efpshared.h"
#include "efile/efptransactionresponse.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/waiting.h"
#include "host/hostbase/clocktime.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/taxforms.h"

#include <algorithm>
#include <cstdio>
#include <set>

namespace EFP {
namespace {

std::uint32_t lastFilingId = 0;
std::set<std::uint32_t> possiblyTaken; // the IDs of what this process has submitted

const StateReset stateReset([] {
    lastFilingId = 0;
    possiblyTaken.clear();
});

} // namespace

std::optional<std::uint32_t> NewFilingId() {
    const auto forms = VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject();
    for (std::uint32_t id = std::max(GetVXRealSystemTime(), lastFilingId + 1);; ++id) {
        VXPayrollTaxForm form;
        const HRESULT found = forms.FindByEfpServerId(static_cast<std::int32_t>(id), form);
        if (SUCCEEDED(found)) continue;
        std::uint32_t check = 0;
        if (found != TaxRecordNotFound || CLiabilityCheck::GetTransactionByEfpServerId(id, check) < 0)
            return std::nullopt;
        if (check == 0) return lastFilingId = id;
    }
}

HRESULT EFPTransaction::Submit() {
    const WaitCursor waitCursor;
    m_handled = m_unresolved = m_tokenHeld = false;
    m_responses = IEFPTransactionResponseListAdapter();
    SetConfirmationCode("");

    HRESULT result = Prepare();
    const bool sentBefore = possiblyTaken.contains(m_transactionId);
    if (SUCCEEDED(result)) result = Send();
    if (!WasNotTaken(result)) return result;
    if (sentBefore) return EfeOutcomeUnknown; // the engine can have it from the earlier submission
    possiblyTaken.erase(m_transactionId);
    return result;
}

HRESULT EFPTransaction::Send() {
    if (m_transactionId != 0) {
        possiblyTaken.insert(m_transactionId);
        // A window that still waits may list this transaction, which the engine can have from now on.
        if (m_manager && m_manager->IsLimboMessageBuilt()) m_manager->ProcessForLimboTransactions(m_transactionId);
    }
    const HRESULT result = SubmitRequest();
    return FAILED(result) ? result : ProcessResults();
}

HRESULT EFPTransaction::Prepare() try {
    const HRESULT result = Initialize();
    if (FAILED(result)) return result;
    if (IsInTransaction()) { // its rollback would also undo the record of what the engine has
        Log::CheckFailed("!IsInTransaction()");
        return E_FAIL;
    }
    return Preprocess();
} catch (const StoreError& error) { // unreadable preferences; the result tells the host that nothing was sent
    ReportFailedRead(error);
    return E_FAIL;
}

void EFPTransaction::SetConfirmationCode(const char* code) {
    std::snprintf(m_confirmationCode, sizeof m_confirmationCode, "%s", code ? code : "");
}

HRESULT EFPTransaction::Initialize() {
    m_manager = EFPCommunicationManager::GetEFPCommunicationManager();
    m_processor = m_manager->GetTransactionProcessor();
    m_processor3 = m_manager->GetTransactionProcessor3();
    m_manager->InitializeLimboTransactionHandling();
    m_token = m_manager->GetLastEFPToken();
    return S_OK;
}

HRESULT EFPTransaction::Preprocess() {
    const HRESULT result = m_processor->CreateServiceCredentials(m_serviceCredentials);
    if (FAILED(result)) return result;
    const ReadWatch reads;
    EFPServiceCredentials().SetData(m_serviceCredentials);
    return reads.Failed() ? E_FAIL : result;
}

void EFPTransaction::ResetTokenIfRequested() {
    if (!DebugSwitchIsOn("ResetEFEToken")) return;
    m_token = 0;
    GetPPayrollDynPrefs()->SetFPLastToken(0);
}

HRESULT EFPTransaction::ProcessResults() {
    const HRESULT overall = m_responses.GetHResult();
    Applied applied;
    if (FAILED(overall)) {
        Log::Detail("Cancel or error returned, rolling back txn, VX filing id = %d", m_transactionId);
    } else {
        Log::Detail("Processing %d responses from EFE", m_responses.GetCount());
        applied = ApplyResponses();
    }
    // The host deletes a transaction that was not taken, and an item that could not be fetched may be its response.
    if (!applied.ownResponseCame && applied.allFetched) {
        Log::Detail(
            "Cancel or error returned for submitted transaction, rolling back txn, VX filing id=%d", m_transactionId);
        return NotTaken;
    }
    if (m_unresolved) Log::Detail("Couldn't find a transaction (from the sync request)");
    const HRESULT result = m_unresolved ? Unresolved : overall;
    if (m_handled && applied.allFetched) NotifyOfUnanswered(result);
    return result;
}

EFPTransaction::Applied EFPTransaction::ApplyResponses() {
    Applied applied;
    const auto noteFailure = [&](HRESULT result) {
        m_unresolved = true;
        if (result == Unresolved) applied.anyUnmatched = true;
        if (SUCCEEDED(applied.firstFailure)) applied.firstFailure = result;
        LogFailedResponse(result);
    };
    const EFPTransactionResponseFactory& factory = *EFPTransactionResponseFactory::GetEFPTransactionResponseFactory();
    for (std::int32_t i = 0; i < m_responses.GetCount(); ++i) {
        IEFPTransactionResponseAdapter item;
        if (const HRESULT fetched = m_responses.Item(i, item); FAILED(fetched)) {
            applied.allFetched = false;
            m_tokenHeld = true;
            noteFailure(fetched);
            continue;
        }
        const auto response = factory.GetTransactionResponse(this, item);
        if (!response) continue;
        const HRESULT result = response->UpdateTransaction(item);
        m_manager->ProcessForLimboTransactions(response->GetTransactionId()); // the engine has it, applied or not
        const bool isOwn = m_transactionId != 0 && response->GetTransactionId() == m_transactionId;
        if (isOwn) applied.ownResponseCame = true;
        if (FAILED(result)) noteFailure(result);
        else if (isOwn) m_handled = true;
    }
    return applied;
}

void EFPTransaction::LogFailedResponse(HRESULT result) const {
    Log::Detail("Failed when calling UpdateTransaction for %d: %s", m_transactionId, _com_error(result).ErrorMessage());
}

void EFPTransaction::NotifyOfUnanswered(HRESULT result) {
    if (m_manager->OnSubmitCompleteLimboNotification()) return;
    Log::Detail("Did not get a response for a previously VXSent transaction (from the sync request): %s",
                _com_error(result).ErrorMessage());
}

} // namespace EFP
