#include "efile/efpsynchrequest.h"

#include "host/corekit/log.h"

namespace EFP {

HRESULT EFPSynchRequest::SubmitRequest() {
    Log::Information("Synching to EFE, token=%d", GetEFPToken());
    return GetTransactionProcessor()->Synchronize(GetServiceCredentials(), GetEFPToken(), GetTransactionResponseList());
}

HRESULT EFPSynchRequest::ProcessResults() {
    HRESULT result = GetTransactionResponseList().GetHResult();
    if (FAILED(result)) return result;
    Log::Detail("Processing %d sync results from EFE", GetTransactionResponseList().GetCount());
    const Applied applied = ApplyResponses();
    if (FAILED(applied.firstFailure)) result = applied.anyUnmatched ? Unresolved : applied.firstFailure;
    if (applied.allFetched) NotifyOfUnanswered(result);
    return result;
}

void EFPSynchRequest::LogFailedResponse(HRESULT result) const {
    if (result == Unresolved) return;
    Log::Detail("Something went wrong processing the sync response: %s", _com_error(result).ErrorMessage());
}

} // namespace EFP
