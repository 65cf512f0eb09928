#include "exchange/payrolldatarequestformatter.h"

#include "efile/vendordatarequestsummary.h"
#include "exchange/payrolldatarequestsummary.h"
#include "foundation/addresses.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/money.h"
#include "host/hostbase/working.h"
#include "host/recordstore/lists.h"
#include "host/small/accessguard.h"
#include "host/wageassets/resources.h"
#include "resources/texts/service.h"
#include "service/behaviours.h"
#include "service/servicestates.h"

#include <algorithm>
#include <vector>

namespace {

constexpr std::int32_t amountColumn = 44, nameColumn = 25, depositColumn = 72;

constexpr std::uint32_t reportMoneyFormat = 0x2000; // the host layer formats this like the default

std::string Money(BalType amount) { return Money2Str(amount, reportMoneyFormat); }

void AddAmountLine(ReportText& text, const std::string& name, BalType amount) {
    text.AppendText(name);
    text.AppendColumnText(Money(amount), amountColumn, Align::Ends);
    text.AppendText("\n");
}

bool IsLarge(BalType adjustments) { return BalAbs(adjustments) > BalType_ONE_DOLLAR; }

// The employees whose names the user may not see, according to the access rules of the employee list.
class HiddenEmployees {
public:
    HiddenEmployees()
        : m_rules(
              DLPEngine::ISDLPApplicableForType(nameList, AccessToSync, nullptr) ? DLPEngine::getInstance() : nullptr) {
    }
    bool Has(const CWendraSummaryData::Entity& employee) {
        const bool hidden =
            m_rules &&
            !m_rules->IsAccessAllowed(nameList, static_cast<std::int32_t>(employee.listElement), AccessToView);
        if (hidden && !m_logged) {
            Log::Error(
                "DLPError module=payroll entityType=EMPLOYEE error=Atleast one employee which needs to be send to "
                "payroll service is not permitted for this DLP user");
        }
        m_logged = m_logged || hidden;
        return hidden;
    }

private:
    DLPEngine* m_rules;
    bool m_logged = false;
};

void AddNameLine(ReportText& text, const char* what, const std::string& name) {
    text.AppendText(what);
    text.AppendColumnText(name, nameColumn);
    text.AppendText("\n");
}

std::string TaxRateHelp() {
    const std::string host = AddressSetting("TaxRateHost");
    const std::string reason = "\n\n*Tax Adjustments may be a result of changes made by the Payroll Service.";
    if (host.empty()) return reason + "\n";
    return reason + " Visit\nhttps://" + host +
           "/rate  for answers to frequently asked questions about tax rate changes.\n";
}

} // namespace

const CPayrollDataRequestSummary& CPayrollDataRequestFormatter::Request() const {
    return static_cast<const CPayrollDataRequestSummary&>(*m_summary);
}

const VendorDataRequestSummary& CPayrollDataRequestFormatter::Vendors() const {
    return m_summary->GetVendorRequestSummary();
}

// --- report

bool CPayrollDataRequestFormatter::ShowsFunds() const {
    if (COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter()) {
        if (Request().GetNewPaycheckCount() != 0 || Request().GetTaxAdjustmentTotal().IsNonZero()) return true;
    }
    return COnlineFeatureSendStatus::GetShowDD4VInSendCenter() && Vendors().GetUnsentCount() != 0;
}

BalType CPayrollDataRequestFormatter::PayrollFunds() const {
    if (!COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter()) return {};
    const CPayrollDataRequestSummary& request = Request();
    return BalAdd(BalAdd(request.GetTaxTotal(), request.GetDirectDepositTotal()), request.GetTaxAdjustmentTotal());
}

BalType CPayrollDataRequestFormatter::VendorFunds() const {
    return COnlineFeatureSendStatus::GetShowDD4VInSendCenter() ? Vendors().GetTotal() : BalType();
}

bool CPayrollDataRequestFormatter::AddFundsToWithdraw() {
    if (ShowsFunds()) {
        const CPayrollDataRequestSummary& request = Request();
        const bool withTaxes = !request.IsDirectDepositTransfer();
        m_header.AppendText("Funds to be withdrawn for payment by Service\n(not including applicable fees):\n\n");
        if (COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter()) {
            if (withTaxes) AddAmountLine(m_header, "Payroll Taxes:", request.GetTaxTotal());
            if (withTaxes && request.GetTaxAdjustmentTotal().IsNonZero())
                AddAmountLine(m_header, "Tax Adjustments*:", request.GetTaxAdjustmentTotal());
            AddAmountLine(m_header, "Employee Direct Deposit:", request.GetDirectDepositTotal());
        }
        if (COnlineFeatureSendStatus::GetShowDD4VInSendCenter())
            AddAmountLine(m_header, "Vendor Payments(Direct Deposit):", BalAdd(BalFromCents(0), VendorFunds()));
        if (withTaxes) {
            m_header.AppendColumnText("----------", amountColumn, Align::Ends);
            m_header.AppendText("\nTotal:");
            m_header.AppendColumnText(Money(BalAdd(PayrollFunds(), VendorFunds())), amountColumn, Align::Ends);
        }
        AddSeparator();
    }
    Percent(1);
    return true;
}

bool CPayrollDataRequestFormatter::AddPaycheckDetail() {
    if (COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter() && Request().GetNewPaycheckCount() != 0)
        AddPayrollRunSummary(m_detail, Request().IsDirectDepositTransfer());
    return true;
}

bool CPayrollDataRequestFormatter::AddTaxAdjustmentDetail() {
    const BalType total = Request().GetTaxAdjustmentTotal();
    if (!total.IsNonZero()) return true;
    m_detail.AppendText(IsLarge(total) ? "\nTax Adjustments*:\n\nTax" : "\nTax Adjustments:\n\nTax");
    m_detail.AppendColumnText("Amount", amountColumn, Align::Ends);
    m_detail.AppendText("\n");
    for (const auto& [item, amount] : Request().GetTaxAdjustments())
        if (amount.IsNonZero()) AddAmountLine(m_detail, item, amount);
    m_detail.AppendColumnText("-----------", amountColumn, Align::Ends);
    m_detail.AppendText("\n");
    AddAmountLine(m_detail, "Total:", total);
    if (IsLarge(total)) m_detail.AppendText(TaxRateHelp());
    return true;
}

// Records that the service has confirmed since the summary was calculated are left out.
bool CPayrollDataRequestFormatter::AddEmployeeAddAndModLines() {
    const std::int16_t next = GetPPayrollDynPrefs()->GetServerNextEmployeeID();
    HiddenEmployees hidden;
    m_detail.AppendText("\n\n");
    for (const CWendraSummaryData::Entity& employee : m_summary->GetNewEmployees())
        if (employee.serviceID >= next && !hidden.Has(employee))
            AddNameLine(m_detail, "Added employee:", employee.name);
    for (const CWendraSummaryData::Entity& employee : m_summary->GetModifiedEmployees())
        if (employee.serviceID < next && !hidden.Has(employee))
            AddNameLine(m_detail, "Modified employee:", employee.name);
    return true;
}

bool CPayrollDataRequestFormatter::AddPayrollItemAddAndModLines() {
    const std::int16_t next = GetPPayrollDynPrefs()->GetServerNextPayrollItemID();
    for (const CWendraSummaryData::Entity& item : m_summary->GetNewPayrollItems())
        if (item.serviceID >= next) AddNameLine(m_detail, "Added payroll item:", item.name);
    for (const CWendraSummaryData::Entity& item : m_summary->GetModifiedPayrollItems())
        if (item.serviceID < next) AddNameLine(m_detail, "Modified payroll item:", item.name);
    return true;
}

bool CPayrollDataRequestFormatter::AddVendorPaymentRunSummary(ReportText& text) {
    constexpr std::int32_t payeeColumn = 9;
    const auto addRight = [&](const std::string& value) {
        text.AppendColumnText(value, depositColumn, Align::Ends);
        text.AppendText("\n");
    };
    for (const VendorDataRequestSummary::Run& run : Vendors().GetRuns()) {
        text.AppendText(
            "\nVendor Payment Run Summary for " + DateToString(run.date, FourDigitYear).str() + ":\n\nPayments");
        addRight("Direct");
        addRight("Deposit");
        text.AppendText("Total");
        addRight(Money2Str(run.total));
        text.AppendText("TOPRINT");
        for (const VendorDataRequestSummary::Payment& payment : run.payments) {
            text.AppendColumnText(payment.payee, payeeColumn);
            addRight(Money2Str(payment.amount));
        }
    }
    return true;
}

bool CPayrollDataRequestFormatter::AddVoidedVendorPaymentLines(ReportText& text) {
    if (const std::uint32_t count = Vendors().GetVoidedCount())
        text.AppendText(Counted(count, "voided payment") + ".\n\n");
    return true;
}

// --- lines

bool CPayrollDataRequestFormatter::BuildPaycheckLine() {
    const CPayrollDataRequestSummary& request = Request();
    const bool depositsOnly = request.IsDirectDepositTransfer();
    m_line += Counted(request.GetNewPaycheckCount(), depositsOnly ? "Direct Deposit Paycheck" : "Paycheck") + " for ";
    if (depositsOnly) {
        m_line += Money(request.GetDirectDepositTotal());
    } else {
        m_line += Money(request.GetGrossTotal()) + " (taxes " + Money(request.GetTaxTotal());
        if (request.GetDirectDepositTotal().IsNonZero())
            m_line += ", dir. dep. " + Money(request.GetDirectDepositTotal());
        m_line += ")";
    }
    m_line += "...";
    return true;
}

std::string CPayrollDataRequestFormatter::PaychecksText() const {
    const CPayrollDataRequestSummary& request = Request();
    if (!COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter()) return {};
    std::string text;
    if (const std::uint16_t count = request.GetNewPaycheckCount()) {
        text = Counted(count, "paycheck");
        if (TaxServiceIsActive()) text += " for " + Money(request.GetGrossTotal());
        if (COnlineFeatureSendStatus::GetIsSRKV2Offered()) text += count == 1 ? " with pay stub" : " with pay stubs";
    }
    if (const std::uint16_t count = request.GetVoidedPaycheckCount())
        text += (text.empty() ? "" : "; ") + Counted(count, "voided paycheck");
    return text;
}

std::string CPayrollDataRequestFormatter::VendorPaymentsText() const {
    if (!COnlineFeatureSendStatus::GetShowDD4VInSendCenter()) return {};
    std::string text;
    if (const std::uint32_t count = Vendors().GetUnsentCount())
        text = Counted(count, "Direct Deposit vendor payment") + " for " + Money(Vendors().GetTotal());
    if (const std::uint32_t count = Vendors().GetVoidedCount())
        text += (text.empty() ? "" : "; ") + Counted(count, "voided payment");
    return text;
}

std::string CPayrollDataRequestFormatter::SummaryText(SummaryLineType line) {
    const CPayrollDataRequestSummary& request = Request();
    const auto withValue = [](const std::string& before, BalType amount, const char* after = "") {
        return amount.IsNonZero() ? before + Money(amount) + after : std::string();
    };
    switch (line) {
    case SummaryLinePaychecks: return PaychecksText();
    case SummaryLineTaxes: return withValue("Taxes: ", request.GetTaxTotal());
    case SummaryLineDirectDeposit:
        return withValue("Direct Deposit for " + Counted(request.GetDirectDepositPaycheckCount(), "paycheck") + ": ",
                         request.GetDirectDepositTotal());
    case SummaryLineFunds:
        return withValue(
            "Funds to be withdrawn: ", BalAdd(PayrollFunds(), VendorFunds()), ", excluding applicable fees");
    case SummaryLinePayrollData:
        if (!request.HasOtherChanges()) return "No payroll information to send";
        BuildPayrollDataLine();
        return m_line;
    case SummaryLineTaxAdjustments:
        return withValue(IsLarge(request.GetTaxAdjustmentTotal()) ? "Tax adjustments*: " : "Tax adjustments: ",
                         request.GetTaxAdjustmentTotal());
    case SummaryLineVendorPayments: return VendorPaymentsText();
    case SummaryLineCloud:
        return COnlineFeatureSendStatus::GetShowCloudInSendCenter()
                   ? ResourceText(text::CloudDataLine).str()
                   : std::string();
    case SummaryLineCloudChanges:
        return COnlineFeatureSendStatus::GetIsCloudV2Offered() &&
                       (request.GetNewEmployeeCount() || request.GetModifiedEmployeeCount() ||
                        request.GetDeletedEmployeeCount() || request.IsCompanyInfoModified())
                   ? ResourceText(text::CloudChangesLine).str()
                   : std::string();
    case SummaryLineMessage: return ResourceText(text::GetMessagesLine).str();
    }
    return {};
}

bool CPayrollDataRequestFormatter::BuildSummaryLine(SummaryLineType line) {
    EnsureDetail();
    m_line = SummaryText(line);
    return true;
}
