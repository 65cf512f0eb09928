#include "exchange/summarytextformatter.h"

#include "efile/vendordatarequestsummary.h"
#include "exchange/summarydata.h"
#include "foundation/ofxtext.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/money.h"
#include "host/hostbase/working.h"
#include "host/ofxmodel/objects.h"
#include "host/ofxmodel/utility.h"
#include "resources/texts/working.h"
#include "service/behaviours.h"
#include "service/servicestates.h"

#include <utility>

namespace {

constexpr std::int32_t grossColumn = 46, netColumn = 59, depositColumn = 72;

std::string ServerMessage(const OEString& reason) {
    const OEString text = ReadOfxText(reason);
    return text.IsEmpty() ? "" : "Server message:\n" + std::string(text.View()) + "\n";
}

std::string DateText(const OEDateTimeBase& date) { return OEDataConversion::DateTimeToString(date).GetText(); }

std::string TerminationText(const OETaxServiceTermination& termination) {
    std::string text = "Tax service was terminated as of " + DateText(termination.GetDateTermination()) + "\n";
    text += termination.GetFundsDisbursed()
                ? "Halvern payroll service will disburse funds collected for tax payments.\n"
                : "Halvern payroll service will refund you funds collected for tax payments.\n";
    text += termination.GetFormsFiledAtYearEnd()
                ? "Halvern payroll service will file your tax forms at end of this year.\n"
                : "Halvern payroll service will NOT file your tax forms at end of this year.\n";
    return text;
}

void AddTableHeading(ReportText& text, bool directDepositOnly) {
    text.AppendText("Paychecks");
    if (!directDepositOnly) {
        text.AppendColumnText("Gross", grossColumn, Align::Ends);
        text.AppendColumnText("Net", netColumn, Align::Ends);
    }
    text.AppendColumnText("Direct", depositColumn, Align::Ends);
    text.AppendText("\n");
    if (!directDepositOnly) {
        text.AppendColumnText("Wages", grossColumn, Align::Ends);
        text.AppendColumnText("Pay", netColumn, Align::Ends);
    }
    text.AppendColumnText("Deposit", depositColumn, Align::Ends);
    text.AppendText("\n");
}

template <class Paid> // a run or a paycheck
void AddAmounts(ReportText& text, const Paid& paid, bool directDepositOnly) {
    if (!directDepositOnly) {
        text.AppendColumnText(Money2Str(paid.gross), grossColumn, Align::Ends);
        text.AppendColumnText(Money2Str(paid.net), netColumn, Align::Ends);
    }
    text.AppendColumnText(Money2Str(paid.directDeposit), depositColumn, Align::Ends);
    text.AppendText("\n");
}

// "Deleted 2 employees."
void AddCount(ReportText& text, const char* before, std::uint32_t count, const char* noun) {
    if (count == 0) return;
    text.AppendText(before + Counted(count, noun) + ".\n\n");
    Percent(1);
}

constexpr char liabilityTransaction[] = "liability payment or adjustment transaction";

} // namespace

std::string Counted(std::uint32_t count, const std::string& noun) {
    return std::to_string(count) + " " + noun + (count == 1 ? "" : "s");
}

CWendraDataFormatter::CWendraDataFormatter(std::shared_ptr<CWendraSummaryData> summary)
    : m_summary(std::move(summary)) {}

CWendraDataFormatter::~CWendraDataFormatter() = default;

void CWendraDataFormatter::SetSummary(std::shared_ptr<CWendraSummaryData> summary) { m_summary = std::move(summary); }

std::string CWendraDataFormatter::GetVendorDetail() {
    if (!m_summary) return {};
    EnsureDetail();
    return m_vendor.Text();
}

std::string CWendraDataFormatter::GetDetail() {
    if (!m_summary) return {};
    EnsureDetail();
    return m_header.Text() + m_detail.Text();
}

std::string CWendraDataFormatter::GetSummary(SummaryLineType line) {
    if (!m_summary) return {};
    BuildSummaryLine(line);
    return m_line;
}

std::string CWendraDataFormatter::GetSummary() {
    if (!m_summary) return {};
    if (m_line.empty()) BuildDefaultSummaryLine();
    return m_line;
}

// --- lines

bool CWendraDataFormatter::HasChanges() const {
    return m_summary->GetVoidedPaycheckCount() || m_summary->GetModifiedPaycheckCount() ||
           m_summary->GetDeletedPaycheckCount() || m_summary->HasOtherChanges();
}

bool CWendraDataFormatter::BuildDefaultSummaryLine() {
    if (m_summary->GetNewPaycheckCount() != 0) BuildPaycheckLine();
    else if (HasChanges()) BuildPayrollDataLine();
    else m_line = "Payroll Data: Nothing to send at this time.";
    return true;
}

bool CWendraDataFormatter::BuildPayrollDataLine() {
    const CWendraSummaryData& s = *m_summary;
    std::string changes;
    const auto add = [&](bool any, const std::string& what) {
        if (any) changes += (changes.empty() ? "" : ", ") + what;
    };
    add(s.GetVoidedPaycheckCount(), Counted(s.GetVoidedPaycheckCount(), "voided paycheck"));
    add(s.GetModifiedPaycheckCount(), Counted(s.GetModifiedPaycheckCount(), "modified paycheck"));
    add(s.GetNewEmployeeCount() || s.GetModifiedEmployeeCount() || s.GetDeletedEmployeeCount(), "employees");
    add(s.GetNewPayrollItemCount() || s.GetModifiedPayrollItemCount() || s.GetDeletedPayrollItemCount(),
        "payroll items");
    add(s.IsCompanyInfoModified(), "company info");
    m_line = "Payroll Data: " + (changes.empty() ? "Miscellaneous changes" : changes) + "...";
    return true;
}

// --- report

bool CWendraDataFormatter::EnsureDetail() { return m_summary && (!m_detail.IsEmpty() || BuildDetail()); }

bool CWendraDataFormatter::BuildDetail() {
    const CWendraSummaryData& s = *m_summary;
    constexpr std::int32_t sections = 13;
    const auto steps = static_cast<std::int32_t>(
        s.GetNewPaycheckCount() + s.GetNewEmployeeCount() + s.GetModifiedEmployeeCount() + s.GetNewPayrollItemCount() +
        s.GetModifiedPayrollItemCount() + s.GetVendorRequestSummary().GetUnsentCount() + sections);
    const WorkingDialog working(text::PreparingReport, steps);
    bool good = AddFundsToWithdraw() && AddPaycheckDetail();
    if (COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter()) {
        good = good && AddTaxAdjustmentDetail() && AddEmployeeAddAndModLines() && AddDeletedEmployeeLines() &&
               AddPayrollItemAddAndModLines() && AddDeletedPayrollItemLines() && AddAddedTransactionLines() &&
               AddModifiedTransactionLines() && AddDeletedPaycheckLines() && AddDeletedTransactionLines() &&
               AddCompanyInfoLine();
        AddSeparator();
    }
    m_payrollDetail.AppendReport(m_detail);
    if (good && COnlineFeatureSendStatus::GetShowDD4VInSendCenter()) {
        good = AddVendorPaymentRunSummary(m_vendor) && AddVoidedVendorPaymentLines(m_vendor);
        if (good) m_detail.AppendReport(m_vendor);
    }
    return good;
}

bool CWendraDataFormatter::AddPayrollRunSummary(ReportText& text, bool directDepositOnly) {
    constexpr std::int32_t nameColumn = 9;
    for (const CWendraSummaryData::PayrollRun& run : m_summary->GetPayrollRuns()) {
        text.AppendText("\nPayroll Run Summary for " + DateToString(run.date, FourDigitYear).str() + ":\n\n");
        AddTableHeading(text, directDepositOnly);
        text.AppendText("Total");
        AddAmounts(text, run, directDepositOnly);
        for (const CWendraSummaryData::Paycheck& paycheck : run.paychecks) {
            text.AppendText(paycheck.checkNumber.empty() ? "TOPRINT" : paycheck.checkNumber);
            if (MayShowEmployee(paycheck.employeeRecord)) text.AppendColumnText(paycheck.employee, nameColumn);
            AddAmounts(text, paycheck, directDepositOnly);
        }
    }
    return true;
}

bool CWendraDataFormatter::AddPaycheckTableHeading() {
    AddTableHeading(m_detail, DirectDepositIsActive() && !TaxServiceIsActive());
    return true;
}

bool CWendraDataFormatter::AddDeletedEmployeeLines() {
    AddCount(m_detail, "Deleted ", m_summary->GetDeletedEmployeeCount(), "employee");
    return true;
}

bool CWendraDataFormatter::AddDeletedPayrollItemLines() {
    AddCount(m_detail, "Deleted ", m_summary->GetDeletedPayrollItemCount(), "payroll item");
    return true;
}

bool CWendraDataFormatter::AddAddedTransactionLines() {
    AddCount(m_detail, "Added ", m_summary->GetAddedLiabilityTxCount(), liabilityTransaction);
    return true;
}

bool CWendraDataFormatter::AddModifiedTransactionLines() {
    AddCount(m_detail, "", m_summary->GetVoidedPaycheckCount(), "voided paycheck");
    AddCount(m_detail, "Modified ", m_summary->GetModifiedLiabilityTxCount(), liabilityTransaction);
    AddCount(m_detail, "Modified ", m_summary->GetModifiedPaycheckCount(), "paycheck");
    return true;
}

bool CWendraDataFormatter::AddDeletedTransactionLines() {
    AddCount(m_detail, "Deleted ", m_summary->GetDeletedLiabilityTxCount(), liabilityTransaction);
    return true;
}

bool CWendraDataFormatter::AddDeletedPaycheckLines() {
    AddCount(m_detail, "Deleted ", m_summary->GetDeletedPaycheckCount(), "paycheck");
    return true;
}

bool CWendraDataFormatter::AddCompanyInfoLine() {
    if (!m_summary->IsCompanyInfoModified()) return true;
    m_detail.AppendText("Modified company information\n\n");
    Percent(1);
    return true;
}

bool CWendraDataFormatter::AddBlankLines(std::int32_t count) {
    m_detail.AppendNewlines(count);
    return true;
}

bool CWendraDataFormatter::AddSeparator() {
    m_detail.AppendSeparator();
    return true;
}

// --- services' statuses

std::string CWendraDataFormatter::BuildDirectDepositStatusDetail(const OEDirectDepositStatus* status) {
    if (!status) return {};
    std::string text = ServerMessage(status->GetReason());
    if (status->ValidateTag(OE_ID_HALVPS_LIMIT))
        text += "Direct deposit limit: " + std::string(status->GetLimit().GetText().View()) + "\n";
    return text;
}

std::string CWendraDataFormatter::BuildDirectDepositStatusLine(const OEDirectDepositStatus* status) {
    if (!status || !status->ValidateTag(OE_ID_HALVPS_DIRDEPMODE)) return {};
    const OEString mode = OEPayrollDataConversion::DirectDepositModeToString(status->GetDirectDepositMode());
    return mode.IsEmpty() ? "" : "Direct deposit service status: " + std::string(mode.View());
}

std::string CWendraDataFormatter::BuildTaxServiceStatusDetail(const OETaxServiceStatus* status) {
    if (!status || !status->ValidateTag(OE_ID_HALVPS_TAXSERVICEMODE)) return {};
    std::string text = ServerMessage(status->GetReason());
    if (status->GetTaxServiceMode() == ESG_FS_ACTIVE && status->ValidateTag(OE_ID_HALVPS_DTACTIVE))
        text += "Tax service active date: " + DateText(status->GetDateActive()) + "\n";
    if (status->GetTaxServiceMode() == ESG_FS_TERMINATED && status->GetTermination())
        text += TerminationText(*status->GetTermination());
    return text;
}

std::string CWendraDataFormatter::BuildTaxServiceStatusLine(const OETaxServiceStatus* status) {
    if (!status || !status->ValidateTag(OE_ID_HALVPS_TAXSERVICEMODE)) return {};
    const OEString mode = OEPayrollDataConversion::TaxServiceModeToString(status->GetTaxServiceMode());
    return mode.IsEmpty() ? "" : "Tax service status: " + std::string(mode.View());
}
