#pragma once
// The confirmation report of the direct deposits to vendors: what will be withdrawn, then the payments.
#include "api.h"
#include "exchange/summarytextformatter.h"
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"

class PAYROLL_API VendorDataResponseFormatter : public CWendraDataFormatter {
public:
    // `detail` is the request's text about the vendor payments.
    VendorDataResponseFormatter(BalType fee, BalType directDeposit, Util::TString detail);

    static const char* GetVendorReportTitle() { return "Vendor Payment Confirmation Report..."; }
    Util::TString GetVendorReport();

private:
    void AddActualFunds();

    BalType m_fee;
    BalType m_directDeposit;
    ReportText m_report{ReportText::unlimited};
    Util::TString m_vendorDetail;
};
