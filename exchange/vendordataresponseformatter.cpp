#include "exchange/vendordataresponseformatter.h"

#include "foundation/ofxtext.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/ledgerentries/account.h"

#include <utility>

VendorDataResponseFormatter::VendorDataResponseFormatter(BalType fee, BalType directDeposit, Util::TString detail)
    : m_fee(fee), m_directDeposit(directDeposit), m_vendorDetail(std::move(detail)) {}

void VendorDataResponseFormatter::AddActualFunds() {
    const auto dollars = [](BalType amount) { return Util::FormatText("%.2f", Bal2Double(amount)); };
    m_report.AppendText("Actual funds to be withdrawn:\n");
    m_report.AppendAmountLine("Direct Deposit service fee", dollars(m_fee));
    m_report.AppendAmountLine("Direct Deposit", dollars(m_directDeposit));
    m_report.AppendAmountLine("", "-----------");
    m_report.AppendAmountLine("Total payment", dollars(BalAdd(m_fee, m_directDeposit)));
    m_report.AppendText("\n");

    CAccnt account;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(account);
    const std::string name = account.IsValid() ? account.GetQualifiedNameNoANum().str() : std::string();
    if (!name.empty()) m_report.AppendText("to be withdrawn from " + name + ".\n\n");
}

Util::TString VendorDataResponseFormatter::GetVendorReport() {
    m_report.Clear();
    AddActualFunds();
    m_report.AppendSeparator();
    m_report.AppendText(m_vendorDetail.str());
    return std::string(ReadOfxText(OEString(m_report.Text())).View());
}
