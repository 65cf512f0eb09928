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

#include <utility>

namespace {

constexpr std::int32_t amountColumn = ReportText::amountColumn, nameColumn = 25, depositColumn = 72;

constexpr std::uint32_t reportMoneyFormat = 0x2000; // the host layer formats this like the default

std::string Money(BalType amount) { return Money2Str(amount, reportMoneyFormat); }

bool IsLarge(BalType adjustments) { return BalAbs(adjustments) > BalType_ONE_DOLLAR; }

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
    return PaysVendors() && Vendors().GetUnsentCount() != 0;
}

bool CPayrollDataRequestFormatter::PaysVendors() const {
    return COnlineFeatureSendStatus::GetShowDD4VInSendCenter() && !Vendors().AreHeldBack();
}

BalType CPayrollDataRequestFormatter::PayrollFunds() const {
    if (!COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter()) return {};
    const CPayrollDataRequestSummary& request = Request();
    return BalAdd(BalAdd(request.GetTaxTotal(), request.GetDirectDepositTotal()), request.GetTaxAdjustmentTotal());
}

BalType CPayrollDataRequestFormatter::VendorFunds() const { return PaysVendors() ? Vendors().GetTotal() : BalType(); }

bool CPayrollDataRequestFormatter::AddFundsToWithdraw() {
    if (ShowsFunds()) {
        const CPayrollDataRequestSummary& request = Request();
        const bool withTaxes = !request.IsDirectDepositTransfer();
        m_header.AppendText("Funds to be withdrawn for payment by Service\n(not including applicable fees):\n\n");
        if (COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter()) {
            if (withTaxes) m_header.AppendAmountLine("Payroll Taxes:", Money(request.GetTaxTotal()));
            if (withTaxes && request.GetTaxAdjustmentTotal().IsNonZero())
                m_header.AppendAmountLine("Tax Adjustments*:", Money(request.GetTaxAdjustmentTotal()));
            m_header.AppendAmountLine("Employee Direct Deposit:", Money(request.GetDirectDepositTotal()));
        }
        if (COnlineFeatureSendStatus::GetShowDD4VInSendCenter())
            m_header.AppendAmountLine(
                "Vendor Payments(Direct Deposit):", Money(BalAdd(BalFromCents(0), VendorFunds())));
        if (withTaxes) {
            m_header.AppendAmountLine("", "----------");
            m_header.AppendText("Total:");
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
    m_detail.AppendText(IsLarge(total) ? "\nTax Adjustments*:\n\n" : "\nTax Adjustments:\n\n");
    m_detail.AppendAmountLine("Tax", "Amount");
    for (const auto& [item, amount] : Request().GetTaxAdjustments())
        if (amount.IsNonZero()) m_detail.AppendAmountLine(item, Money(amount));
    m_detail.AppendAmountLine("", "-----------");
    m_detail.AppendAmountLine("Total:", Money(total));
    if (IsLarge(total)) m_detail.AppendText(TaxRateHelp());
    return true;
}

// The access rules of the employee list decide. The first refusal is logged, and the send goes on.
bool CPayrollDataRequestFormatter::MayShowEmployee(std::uint32_t record) {
    if (!DLPEngine::ISDLPApplicableForType(nameList, AccessToSync, nullptr)) return true;
    DLPEngine* const rules = DLPEngine::getInstance();
    if (!rules || rules->IsAccessAllowed(nameList, static_cast<std::int32_t>(record), AccessToView)) return true;
    if (!std::exchange(m_refusalLogged, true)) {
        Log::Error("DLPError module=payroll entityType=EMPLOYEE error=Atleast one employee which needs to be send to "
                   "payroll service is not permitted for this DLP user");
    }
    return false;
}

// Records that the service has confirmed since the summary was calculated are left out.
bool CPayrollDataRequestFormatter::AddEmployeeAddAndModLines() {
    const std::int16_t next = GetPPayrollDynPrefs()->GetServerNextEmployeeID();
    m_detail.AppendText("\n\n");
    for (const CWendraSummaryData::Entity& employee : m_summary->GetNewEmployees())
        if (employee.serviceID >= next && MayShowEmployee(employee.listElement))
            AddNameLine(m_detail, "Added employee:", employee.name);
    for (const CWendraSummaryData::Entity& employee : m_summary->GetModifiedEmployees())
        if (employee.serviceID < next && MayShowEmployee(employee.listElement))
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
    if (!PaysVendors()) return true;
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
    if (const std::uint32_t count = PaysVendors() ? Vendors().GetUnsentCount() : 0)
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
        if (!HasChanges()) return "No payroll information to send";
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
