#include "mapping/disburseadvice.h"

#include "foundation/ofxtext.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "mapping/recordids.h"

bool GetPayItemFromOfxTxLine(const OETxLine* line, CCPayItem& item) {
    if (line->ValidateTag(OE_ID_HALVPS_PITEMID))
        VXWendraPayItemIDToPayItem(item, OfxStringToLong(line->GetPayrollItemID()));
    else if (line->GetIsDirectDeposit()) item.FindSpecialPayItem(DirectDeposit);
    else return false;
    return true;
}
