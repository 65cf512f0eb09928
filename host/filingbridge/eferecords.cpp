/*
 * Creates payment subcategories and turns e-file statuses into their stored texts and into wording
 * for users.
 */
#include "host/filingbridge/eferecords.h"

#include "host/journalengine/faults.h"

HRESULT IEFPPaymentAdapter::CreateSubcategory(IEFPSubcategoryAdapter& out) const {
    // A nonzero refusal is returned before the output is touched.
    if (const HRESULT refused = TakeRefusal("CreateSubcategory")) return refused;
    out = IEFPSubcategoryAdapter();
    return S_OK;
}

namespace LiabilityPayment {

const Util::TString* EFPStatusStringMap::GetkStrs() {
    // The order must follow EFPStatus, because EFPStatusText indexes without a check: EFPRejected
    // is 2 and gives "EFEReject".
    static const Util::TString texts[] = {"VXSent", "EFESubmit", "EFEReject", "AgencyAck"};
    return texts;
}

Util::TString EFPGetStatusMessage(const Util::TString& status) {
    if (status == EFPStatusText(EFPSent)) return "Sent; no answer yet";
    if (status == EFPStatusText(EFPSubmitted)) return "Received by the filing service";
    if (status == EFPStatusText(EFPRejected)) return "Rejected";
    if (status == EFPStatusText(EFPAcknowledged)) return "Acknowledged by the agency";
    return status;
}

} // namespace LiabilityPayment
