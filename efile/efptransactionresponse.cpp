#include "efile/efptransactionresponse.h"

#include "efile/efpaudittrail.h"
#include "efile/efpfilingresponse.h"
#include "efile/efppaymentresponse.h"
#include "efile/efptransaction.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/storehost/failedreads.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string>

namespace EFP {
namespace {

std::optional<std::int32_t> StoredToken() try {
    return static_cast<std::int32_t>(GetPPayrollDynPrefs()->GetFPLastToken());
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return std::nullopt;
}

} // namespace

HRESULT EFPTransactionResponse::UpdateTransaction(const IEFPTransactionResponseAdapter& response) {
    m_response = response;
    return S_OK;
}

void EFPTransactionResponse::BeginResponse(const IEFPTransactionResponseAdapter& response) {
    constexpr std::int32_t decimal = 10;
    m_response = response;
    // Payments send the ID unsigned and filings signed; the 32 bits are the same.
    SetTransactionId(static_cast<std::uint32_t>(std::strtoll(response.clientFilingId.c_str(), nullptr, decimal)));
    Log::Information("Processing response for token=%d, VX filing id=%d, EFE filing id=%d", response.efeToken,
                     m_transactionId, response.efeFilingId);
}

HRESULT EFPTransactionResponse::FinishResponse(std::initializer_list<HRESULT> results) {
    if (std::ranges::any_of(results, [](HRESULT result) { return FAILED(result) && result != Unresolved; })) {
        HoldToken();
    } else {
        UpdateToken();
    }
    const auto failure = std::ranges::find_if(results, FAILED);
    return failure == results.end() ? S_OK : *failure;
}

void EFPTransactionResponse::UpdateToken() {
    const std::optional<std::int32_t> stored = StoredToken();
    const std::int32_t token = m_response.efeToken;
    Log::Detail("VX Token = %d, EFE Token = %d", stored.value_or(0), token);
    if (!stored || token <= *stored || (m_transaction && m_transaction->m_tokenHeld)) return;
    // If the token is not stored, the response merely comes again.
    if (!GetPPayrollDynPrefs()->SetFPLastToken(static_cast<std::uint32_t>(token))) return;
    GetPPayrollDynPrefs()->SetEverSentToEFilePay(1);
    PrefsWriteAll(PrefGroupOnline);
    Log::Detail("VX token updated to %d", token);
}

void EFPTransactionResponse::HoldToken() {
    if (m_transaction) m_transaction->m_tokenHeld = true;
    const std::int32_t token = m_response.efeToken;
    const std::int32_t stored = StoredToken().value_or(m_transaction ? m_transaction->GetEFPToken() : 0);
    if (token <= 0 || stored < token) return;
    if (!GetPPayrollDynPrefs()->SetFPLastToken(static_cast<std::uint32_t>(token - 1)))
        Log::Error("The e-file token could not be set back to %d", token - 1);
}

Util::TString EFPTransactionResponse::GetAgencyAckNumber() const {
    IEFPTransactionAckAdapter first;
    return SUCCEEDED(m_response.acks.Item(0, first)) ? first.number : Util::TString();
}

Util::TString EFPTransactionResponse::TrackingNumber() const { return std::to_string(m_response.efeFilingId); }

void EFPTransactionResponse::SetConfirmationCode() const {
    if (m_transaction && m_transaction->GetTransactionID() == m_transactionId)
        m_transaction->SetConfirmationCode(TrackingNumber().c_str());
}

HRESULT EFPTransactionResponse::WriteHistory(LiabilityPayment::EFPHistoryType type, std::uint32_t record,
                                             const Util::TString& submitMethod,
                                             const Util::TString& rulesIdentifier) const {
    Log::Detail("Creating audit trail entries");
    EFPAuditTrail::Data entry;
    entry.historyType = type;
    entry.recordNumber = record;
    entry.submitMethod = submitMethod;
    entry.confirmationCode = TrackingNumber();
    entry.status = m_response.status;
    entry.statusMessage = LiabilityPayment::EFPGetStatusMessage(m_response.status);
    entry.serverTimestamp = m_response.serverTime;
    entry.rulesIdentifier = rulesIdentifier;
    if (m_response.status == EFPStatusText(LiabilityPayment::EFPAcknowledged))
        entry.agencyAckNumber = GetAgencyAckNumber();
    const HRESULT result = EFPAuditTrail().CreateResponseEntries(entry, m_response.errors);
    Log::Information("Finished creating audit trail entries");
    return result;
}

HRESULT W2WarehousingResponse::UpdateTransaction(const IEFPTransactionResponseAdapter& response) {
    EFPTransactionResponse::UpdateTransaction(response);
    Log::Information("Processing response for token=%d, EFE filing id=%d", response.efeToken, response.efeFilingId);
    UpdateToken();
    return S_OK;
}

EFPTransactionResponseFactory* EFPTransactionResponseFactory::GetEFPTransactionResponseFactory() {
    static EFPTransactionResponseFactory factory;
    return &factory;
}

std::unique_ptr<EFPTransactionResponse> EFPTransactionResponseFactory::GetTransactionResponse(
    EFPTransaction* transaction, const IEFPTransactionResponseAdapter& response) const {
    switch (response.type) {
    case EfePayment: return std::make_unique<EFPPaymentResponse>(transaction);
    case EfeFiling: return std::make_unique<EFPFilingResponse>(transaction);
    case EfePaymentAndFiling: return std::make_unique<EFPPaymentAndFilingResponse>(transaction);
    case EfeW2: return std::make_unique<W2WarehousingResponse>(transaction);
    default: Log::Detail("Transaction response type %d is unsupported", response.type); return nullptr;
    }
}

} // namespace EFP
