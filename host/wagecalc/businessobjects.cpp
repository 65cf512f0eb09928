#include "host/wagecalc/businessobjects.h"

#include "host/wagecalc/taxforms.h"
#include "host/wagecalc/ytdrecords.h"

VXPayrollTaxFormBusinessObject VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject() { return {}; }

VXPayrollTaxFormTemplateBusinessObject VXBusinessObjectFactory::GetVXPayrollTaxFormTemplateBusinessObject() {
    return {};
}

VXPayrollYTDBusinessObject VXBusinessObjectFactory::GetVXPayrollYTDBusinessObject() { return {}; }
