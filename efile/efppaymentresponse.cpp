#include "efile/efppaymentresponse.h"

#include "efile/efpshared.h"
#include "efile/efptransaction.h"
#include "host/corekit/log.h"
#include "host/hostbase/writelockguard.h"
#include "host/postings/epayrules.h"
#include "host/wageassets/resources.h"
#include "resources/texts/submitmethods.h"

#include <string>

namespace EFP {

HRESULT EFPPaymentResponse::UpdateTransaction(const IEFPTransactionResponseAdapter& response) {
    return FinishResponse({Apply(response)});
}

HRESULT EFPPaymentResponse::Apply(const IEFPTransactionResponseAdapter& response) {
    BeginResponse(response);
    const std::optional<std::uint32_t> record = FindMatchingTransaction(GetTransactionId());
    if (!record) return E_FAIL;
    if (*record == 0) {
        Log::Detail("No matching payment found for VX filing id=%d (note: VX filing id == clientFilingId in EFE)",
                    GetTransactionId());
        return Unresolved;
    }
    Log::Detail("Found matching vx txn, master = %d", *record);
    const auto check = OpenLiabilityCheck(*record);
    if (!check) {
        Log::Detail("Could not find liab txn (master=%d) in company file", *record);
        return E_FAIL;
    }
    SetConfirmationCode();
    const HRESULT result = UpdateLiabilityData(*check);
    return FAILED(result) ? result : UpdatePaymentHistory(*check);
}

std::optional<std::uint32_t> EFPPaymentResponse::FindMatchingTransaction(std::uint32_t filingId) {
    std::uint32_t record = 0;
    if (CLiabilityCheck::GetTransactionByEfpServerId(filingId, record) < 0) return std::nullopt;
    return record;
}

HRESULT EFPPaymentResponse::UpdateLiabilityData(CLiabilityCheck& check) const {
    const WriteLockGuard lock(check);
    if (!lock) return E_FAIL;
    HRESULT result = check.SetEPayStatus(Response().status.c_str());
    if (SUCCEEDED(result) && Response().status == EFPStatusText(LiabilityPayment::EFPSubmitted)) {
        const std::string memo(Util::TextView(check.GetMemo()));
        const std::string note = " VX Tracking # " + TrackingNumber().str();
        if (memo.find(note) == std::string::npos) result = check.SetMemo((memo + note).c_str());
    }
    if (SUCCEEDED(result)) result = check.SetDocument(TrackingNumber().c_str());
    if (SUCCEEDED(result)) result = check.Save();
    if (SUCCEEDED(result)) Log::Detail("Liab txn (master=%d) updated with EFE data", check.GetRecNum());
    return result;
}

HRESULT EFPPaymentResponse::UpdatePaymentHistory(const CLiabilityCheck& check) const {
    const TextId method = check.GetEPaySubmit() ? text::SubmitMethodMarkedPayment : text::SubmitMethodPayment;
    return WriteHistory(
        LiabilityPayment::EFPHistoryPayment, check.GetRecNum(), ResourceText(method), check.GetEPayRules().GetCode(0));
}

} // namespace EFP
