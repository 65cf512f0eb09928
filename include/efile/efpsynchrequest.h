#pragma once
// Fetches and applies the engine's new responses without submitting anything. Submit returns Unresolved if a response
// has no record in the company file, and otherwise the first failure.
#include "efile/efptransaction.h"

namespace EFP {

class PAYROLL_API EFPSynchRequest : public EFPTransaction {
private:
    HRESULT SubmitRequest() override;
    HRESULT ProcessResults() override;
    void LogFailedResponse(HRESULT result) const override;
};

} // namespace EFP
