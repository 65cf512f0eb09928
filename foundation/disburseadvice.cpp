#include "foundation/disburseadvice.h"

#include "foundation/ofxtext.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "mapping/recordids.h"

bool GetPayItemFromOfxTxLine(const OETxLine* line, CCPayItem& item) {
    constexpr std::int16_t directDeposit = 13;
    if (line->ValidateTag(1100)) VXWendraPayItemIDToPayItem(item, OfxStringToLong(line->GetPayrollItemID()));
    else if (line->GetIsDirectDeposit()) item.FindSpecialPayItem(directDeposit);
    else return false;
    return true;
}
