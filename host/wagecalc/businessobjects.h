#pragma once
// Creates the objects that read and write tax forms (taxforms.h) and year-to-date records (ytdrecords.h).

#pragma GCC visibility push(default)

class VXPayrollTaxFormBusinessObject;
class VXPayrollTaxFormTemplateBusinessObject;
class VXPayrollYTDBusinessObject;

struct VXBusinessObjectFactory {
    static VXPayrollTaxFormBusinessObject GetVXPayrollTaxFormBusinessObject();
    static VXPayrollTaxFormTemplateBusinessObject GetVXPayrollTaxFormTemplateBusinessObject();
    static VXPayrollYTDBusinessObject GetVXPayrollYTDBusinessObject();
};

#pragma GCC visibility pop
