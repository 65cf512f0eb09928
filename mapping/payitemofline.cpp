#include "mapping/payitemofline.h"

#include "foundation/ofxtext.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "mapping/recordids.h"
#include "service/servicestates.h"

namespace {

// Without the tax service a withdrawal has only deposits, and a restored backup may lack the ID of their item. Several
// unknown items are taxes from before the tax service ended.
bool IsDepositItem(std::int32_t unknownId, const OEPayrollTx& transaction) {
    if (transaction.GetPayrollTxType() != OELiabilityCheckTx || !transaction.GetOnService() || TaxServiceIsActive())
        return false;
    for (std::uint32_t i = 0; i < transaction.GetNumTxLine(); ++i) {
        const OETxLine& line = *transaction.GetTxLine(i);
        const std::int32_t id = OfxStringToLong(line.GetPayrollItemID());
        if (!line.ValidateTag(OE_ID_HALVPS_PITEMID) || id == unknownId) continue;
        CCPayItem item;
        if (!VXWendraPayItemIDToPayItem(item, id) || !item.IsValid()) return false;
    }
    return true;
}

} // namespace

bool GetPayItemFromOfxTxLine(const OEPayrollTx& transaction, const OETxLine* line, CCPayItem& item) {
    if (line->ValidateTag(OE_ID_HALVPS_PITEMID)) {
        const std::int32_t id = OfxStringToLong(line->GetPayrollItemID());
        const bool searched = VXWendraPayItemIDToPayItem(item, id);
        if (searched && !item.IsValid() && IsDepositItem(id, transaction)) item.FindSpecialPayItem(DirectDeposit);
        return true;
    }
    if (!line->GetIsDirectDeposit()) return false;
    item.FindSpecialPayItem(DirectDeposit);
    return true;
}
