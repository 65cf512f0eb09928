#include "exchange/payrollupdateresponseformatter.h"

#include "exchange/onlinesendmanager.h"
#include "exchange/payrollupdateresponsesummary.h"
#include "foundation/ofxtext.h"
#include "host/corekit/log.h"
#include "host/hostbase/money.h"
#include "host/hostbase/texts.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "resources/texts/depositnotice.h"
#include "service/behaviours.h"
#include "service/servicestates.h"

#include <algorithm>
#include <array>
#include <map>
#include <vector>

namespace {

using Summary = CPayrollUpdateResponseSummary;

constexpr char companyInfoChanged[] = "Company information changed";
constexpr char unrecordedPaychecksNotice[] =
    "These paycheck transactions have been processed by the payroll\n"
    "service, but were not recorded in your Vexley register.\n"
    "\n";
// Entered again, a paycheck that the company uploads is a new one to the service.
constexpr char countedTwiceAdvice[] =
    "Call the payroll service and have these paychecks deleted there before\n"
    "you recreate them in Vexley. Otherwise they will count twice.\n"
    "\n";
constexpr char unrecordedDepositsAdvice[] =
    "To correct your Vexley data, recreate these paychecks\n"
    "in Vexley, but DO NOT mark them for Direct Deposit.\n"
    "If you do, your employees will receive an additional payment.\n"
    "\n"
    "Search the Help index for \"direct deposit, recreating paychecks\" for instructions.\n";
constexpr char unrecordedVoidsAdvice[] =
    "The payroll service has voided these paychecks, but they are not void\n"
    "in your Vexley register. Void them in Vexley too.\n\n";

std::string Plain(const OEString& received) { return std::string(ReadOfxText(received).View()); }

std::string DateText(const OEDateTimeBase& date) {
    return DateToString(OfxPayrollDateTimeToVXDate(date), FourDigitYear).str();
}

// --- the lists of transactions

struct TransactionRow {
    std::string date, number, name;
    OEPayrollAmount amount;
};

TransactionRow RowOf(const OEPayCheck& paycheck) {
    const OEPayCheckInfo* const info = paycheck.GetPayCheckInfo();
    return {DateText(paycheck.GetDateTx()), info ? Plain(info->GetCheckNumber()) : "YTD",
            Plain(paycheck.GetEmployeeName()), Summary::GetPaycheckAmount(paycheck)};
}

TransactionRow RowOf(const OEPayrollTx& transaction) {
    return {DateText(transaction.GetDateTx()), Plain(transaction.GetRefrenceNumber()), Plain(transaction.GetName()),
            transaction.GetAmount()};
}

void AppendRow(ReportText& text, const TransactionRow& row, bool recorded) {
    enum Column : std::int32_t { Date = 3, Number = 15, Name = 25, EndOfName = 48, Amount = 50 };
    text.AppendColumnText(row.date, Date);
    text.AppendColumnText(row.number, Number);
    text.AppendColumnText(row.name, Name);
    if (recorded) text.AppendColumnText(". ", EndOfName);
    text.AppendColumnText(row.amount.GetText().View(), Amount);
    text.AppendNewlines(1);
}

enum class InRegister : std::uint8_t { Recorded, NotVoid, Missing };

std::vector<TransactionRow> PaycheckRows(const Summary& update, InRegister wanted) {
    std::vector<TransactionRow> rows;
    const OEPayrollUpdateData& data = *update.GetUpdateData();
    for (std::uint32_t i = 0; i < data.GetNumPayCheckMod(); ++i) {
        const OEPayCheck& paycheck = *data.GetPayCheckMod(i);
        if (update.NeedsNoRecord(paycheck)) continue;
        InRegister state = InRegister::Recorded;
        if (Summary::IsUnrecordedPaycheck(paycheck)) state = InRegister::Missing;
        else if (Summary::IsUnrecordedVoid(paycheck)) state = InRegister::NotVoid;
        if (state == wanted) rows.push_back(RowOf(paycheck));
    }
    return rows;
}

void AppendRows(ReportText& text, const std::vector<TransactionRow>& rows, bool recorded) {
    for (const TransactionRow& row : rows) AppendRow(text, row, recorded);
    text.AppendNewlines(1);
}

// --- direct deposit notices

bool IsCredit(const OEPayrollTx& transaction) { return transaction.GetPayrollTxType() == OEOtherDirectDepositTx; }

// Breaks lines at blanks. A word that is longer than the width is not broken.
std::string Wrap(std::string_view rest, std::size_t width, std::string_view lineBreak) {
    std::string wrapped;
    while (rest.size() > width) {
        const std::size_t blank = rest.rfind(' ', width - 1);
        const bool breaks = blank != std::string_view::npos && blank > 0;
        wrapped += rest.substr(0, breaks ? blank : width);
        if (breaks) wrapped += lineBreak;
        rest.remove_prefix(breaks ? blank + 1 : width);
    }
    return wrapped += rest;
}

std::string WrappedMemo(const OEPayrollTx& transaction) {
    constexpr std::int32_t longestMemo = 1000;
    constexpr std::size_t lineWidth = 40;
    std::string memo = Plain(transaction.GetMemo());
    if (memo.empty() && transaction.GetNumTxLine() > 0) memo = Plain(transaction.GetTxLine(0)->GetMemo());
    return Wrap(CutToWidth(memo, longestMemo), lineWidth, ResourceText(text::DepositMemoBreak).str());
}

// --- tax rates

struct YearsRates {
    BalType quarters[4];
};

YearsRates CurrentRatesOf(const CCPayItem& item) {
    YearsRates rates;
    item.GetQuarterlyTaxRates(GetSystemDate(), rates.quarters);
    for (BalType& rate : rates.quarters) rate = BalAbs(rate); // that of a withheld tax is stored as negative
    return rates;
}

// Returns the rates by the name of their payroll item, or none if an item of the update is incomplete.
std::map<std::string, YearsRates> ChangedRates(const OEPayrollUpdateData& data) {
    std::map<std::string, YearsRates> rates;
    for (std::uint32_t i = 0; i < data.GetNumPayrollItemMod(); ++i) {
        const OEPayrollItemMod& change = *data.GetPayrollItemMod(i);
        if (!change.AllRequiredPresent()) {
            Log::CheckFailed("((OEDataObj*) pOfxPayrollItemMod)->AllRequiredPresent()");
            return {};
        }
        const OETaxItem* const tax = change.GetTaxItem();
        if (!tax || data.PayrollItemWasDeleted(change.GetPayrollItemID())) continue;
        if (!tax->AllRequiredPresent()) {
            Log::CheckFailed("((OEDataObj*) pOfxTaxItem)->AllRequiredPresent()");
            return {};
        }
        if (!tax->ValidateTag(OE_ID_HALVPS_TAXRATECHANGED)) continue;
        CCPayItem item;
        VXWendraPayItemIDToPayItem(item, change.GetPayrollItemID());
        if (item.IsValid()) rates[item.GetName().str()] = CurrentRatesOf(item);
    }
    return rates;
}

void AppendQuarters(ReportText& text, std::string_view label, const std::array<std::string, 4>& cells,
                    std::int32_t column) {
    constexpr std::int32_t columnWidth = 8;
    text.AppendText(label);
    for (const std::string& cell : cells) {
        text.AppendColumnText(cell, column);
        column += columnWidth;
    }
    text.AppendNewlines(1);
}

std::string WithDots(const std::string& line) { return line.empty() ? line : line + "..."; }

} // namespace

const Summary& CPayrollUpdateResponseFormatter::Update() const { return static_cast<const Summary&>(*m_summary); }

bool CPayrollUpdateResponseFormatter::HasText(std::int32_t item, std::int32_t index) const {
    if (!m_summary || !Update().GetUpdateResponse()) return false;
    if (item != COnlineSendManager::DirectDepositTxs) return index == 0;
    return index >= 0 && Update().GetDirectDepositTx(static_cast<std::uint32_t>(index));
}

std::string CPayrollUpdateResponseFormatter::GetResponseSummary(std::int32_t item, std::int32_t index) {
    if (!HasText(item, index)) return "";
    const OEPayrollUpdateRs& response = *Update().GetUpdateResponse();
    switch (item) {
    case COnlineSendManager::PayrollUpdate: return WithDots(BuildChangesLine());
    case COnlineSendManager::DirectDepositTxs: {
        const bool credit = IsCredit(*Update().GetDirectDepositTx(static_cast<std::uint32_t>(index)));
        return WithDots(ResourceText(credit ? text::CreditReceived : text::DepositReturned).str());
    }
    case COnlineSendManager::TaxServiceStatus:
        return WithDots(BuildTaxServiceStatusLine(response.GetTaxServiceStatus()));
    case COnlineSendManager::DirectDepositStatus:
        return WithDots(BuildDirectDepositStatusLine(response.GetDirectDepositStatus()));
    case COnlineSendManager::TaxRateUpdates: return "Tax Rate Updates...";
    default: return "";
    }
}

std::string CPayrollUpdateResponseFormatter::GetResponseDetail(std::int32_t item, std::int32_t index) {
    m_text.Clear();
    if (!HasText(item, index)) return "";
    const OEPayrollUpdateRs& response = *Update().GetUpdateResponse();
    if (item == COnlineSendManager::TaxServiceStatus)
        return BuildTaxServiceStatusDetail(response.GetTaxServiceStatus());
    if (item == COnlineSendManager::DirectDepositStatus)
        return BuildDirectDepositStatusDetail(response.GetDirectDepositStatus());

    const OEPayrollUpdateData* const data = Update().GetUpdateData();
    if (!data) return "";
    if (item == COnlineSendManager::PayrollUpdate) {
        AddPayrollItemDetail(*data);
        AddEmployeeDetail(*data);
        AddTransactionDetail(*data);
        if (Update().IsCompanyInfoModified()) m_text.AppendText(companyInfoChanged);
    }
    if (item == COnlineSendManager::DirectDepositTxs) AddDirectDepositNotice(index);
    if (item == COnlineSendManager::TaxRateUpdates) AddTaxComplianceUpdateDetail(*data);
    return m_text.Text();
}

bool CPayrollUpdateResponseFormatter::AddBlankLines(std::int32_t count) {
    m_text.AppendNewlines(count);
    return true;
}

std::string CPayrollUpdateResponseFormatter::BuildChangesLine() const {
    const Summary& update = Update();
    std::string line;
    const auto add = [&](const std::string& part) { line += (line.empty() ? "" : ", ") + part; };
    const auto addCount = [&](std::uint32_t count, const char* noun) {
        if (count != 0) add(Counted(count, noun));
    };
    addCount(update.GetModifiedPayrollItemCount(), "payroll item change");
    addCount(update.GetDeletedPayrollItemCount(), "deleted payroll item");
    addCount(update.GetModifiedEmployeeCount(), "employee change");
    addCount(update.GetDeletedEmployeeCount(), "deleted employee");
    addCount(update.GetModifiedLiabilityTxCount() + update.GetModifiedPaycheckCount(), "new or modified transaction");
    addCount(update.GetDeletedLiabilityTxCount(), "deleted transaction");
    addCount(update.GetUnrecordedPaycheckCount() + update.GetUnrecordedVoidCount(), "unrecoverable transaction");
    if (update.IsCompanyInfoModified()) add(companyInfoChanged);
    return line;
}

void CPayrollUpdateResponseFormatter::AddDeletedCount(std::uint32_t count, const char* noun) {
    if (count != 0) m_text.AppendText(Counted(count, noun) + "\n\n");
}

void CPayrollUpdateResponseFormatter::AddPayrollItemDetail(const OEPayrollUpdateData& data) {
    if (Update().GetModifiedPayrollItemCount() != 0) {
        m_text.AppendText("Recovered payroll items:\n");
        for (std::uint32_t i = 0; i < data.GetNumPayrollItemMod(); ++i) {
            const OEPayrollItemMod& item = *data.GetPayrollItemMod(i);
            if (item.ValidateTag(OE_ID_HALVPS_PITEMNAME)) m_text.AppendText(Plain(item.GetPayrollItemName()) + '\n');
        }
        AddBlankLines(1);
    }
    AddDeletedCount(Update().GetDeletedPayrollItemCount(), "deleted payroll item");
}

void CPayrollUpdateResponseFormatter::AddEmployeeDetail(const OEPayrollUpdateData& data) {
    if (Update().GetModifiedEmployeeCount() != 0) {
        m_text.AppendText("Recovered employee entries:\n");
        for (std::uint32_t i = 0; i < data.GetNumEmployeeMod(); ++i) {
            const OEEmployeeMod& change = *data.GetEmployeeMod(i);
            if (change.ValidateTag(OE_ID_HALVPS_EMPNAME)) {
                m_text.AppendText(Plain(change.GetEmployeeName()) + '\n');
                continue;
            }
            CPayrollEmployee employee;
            VXWendraEmpIDToEmp(employee, change.GetEmployeeID());
            if (employee.IsValid()) m_text.AppendText(employee.GetQualifiedName().str() + '\n');
            else Log::Error("PS_ERROR: Could not find employee with ID %s\n", change.GetEmployeeID().GetText());
        }
        AddBlankLines(1);
    }
    AddDeletedCount(Update().GetDeletedEmployeeCount(), "deleted employee");
}

void CPayrollUpdateResponseFormatter::AddTransactionDetail(const OEPayrollUpdateData& data) {
    if (Update().GetModifiedPaycheckCount() != 0) {
        m_text.AppendText("Recovered paychecks and their modifications:\n");
        AppendRows(m_text, PaycheckRows(Update(), InRegister::Recorded), true);
    }
    if (Update().GetModifiedLiabilityTxCount() != 0) {
        m_text.AppendText("New or recovered liability payments and adjustments:\n");
        for (std::uint32_t i = 0; i < data.GetNumPayrollTxMod(); ++i)
            if (data.GetPayrollTxMod(i)->IsOrdinaryTx()) AppendRow(m_text, RowOf(*data.GetPayrollTxMod(i)), true);
        AddBlankLines(1);
    }
    AddDeletedCount(Update().GetDeletedLiabilityTxCount(), "deleted transaction");
    if (Update().GetUnrecordedVoidCount() != 0) {
        m_text.AppendText("Unrecorded voids:\n");
        AppendRows(m_text, PaycheckRows(Update(), InRegister::NotVoid), false);
        m_text.AppendText(unrecordedVoidsAdvice);
    }
    if (Update().GetUnrecordedPaycheckCount() != 0) {
        m_text.AppendText("Unrecorded paychecks and/or paycheck modifications:\n");
        AppendRows(m_text, PaycheckRows(Update(), InRegister::Missing), false);
        m_text.AppendText(unrecordedPaychecksNotice);
        const EmployeeManagement::SubscriptionDrivenBehaviors service;
        const bool uploadsChecks = service.CanUploadCloudData() || service.CanUploadUsageData();
        if (uploadsChecks) m_text.AppendText(countedTwiceAdvice);
        if (!uploadsChecks || AnyServiceIsInUse()) m_text.AppendText(unrecordedDepositsAdvice);
    }
}

void CPayrollUpdateResponseFormatter::AddDirectDepositNotice(std::int32_t index) {
    const OEPayrollTx& transaction = *Update().GetDirectDepositTx(static_cast<std::uint32_t>(index));
    const bool credit = IsCredit(transaction);
    const auto add = [this](std::initializer_list<TextId> entries) {
        for (const TextId entry : entries) m_text.AppendText(ResourceText(entry).str());
    };
    const auto fill = [this](TextId entry, const std::string& value) {
        m_text.AppendText(ParamString(ResourceText(entry), value).str());
    };
    const bool hasPeriod = transaction.ValidateTag(OE_ID_HALVPS_DTPAYPDEND);
    add({credit ? text::CreditOpening : text::DepositOpening});
    fill(text::DepositEmployee, Plain(transaction.GetEmployeeName()));
    fill(text::DepositAmount, Plain(transaction.GetAmount().GetText()));
    fill(text::DepositPeriodEnd, hasPeriod ? DateText(transaction.GetDatePayPeriodEnd()) : "Not available");
    fill(text::DepositDate, DateText(transaction.GetDateTx()));
    fill(credit ? text::CreditNote : text::DepositReason, WrappedMemo(transaction));
    if (credit) {
        add({text::CreditWasEntered, text::CreditCheckAccount, text::DepositCallService});
    } else {
        add({text::DepositNextSteps, text::DepositAskEmployee, text::DepositCorrectRecord, text::DepositCallService,
             text::DepositWriteCheck, text::DepositWasEntered});
    }
}

void CPayrollUpdateResponseFormatter::AddTaxComplianceUpdateDetail(const OEPayrollUpdateData& data) {
    constexpr std::int32_t headingColumn = 32, rateColumn = 31;
    const std::map<std::string, YearsRates> changed = ChangedRates(data);
    if (changed.empty()) return;
    m_text.AppendText("Payroll tax rate changes received from the Payroll Service\n\nCurrent rate:\n\n");
    AppendQuarters(m_text, "Payroll Tax", {"Q1", "Q2", "Q3", "Q4"}, headingColumn);
    AppendQuarters(m_text, "-----------", {"--", "--", "--", "--"}, headingColumn);
    for (const auto& [name, rates] : changed) {
        std::array<std::string, 4> cells;
        std::ranges::transform(rates.quarters, cells.begin(), [](BalType rate) { return Money2Str(rate).str(); });
        AppendQuarters(m_text, name, cells, rateColumn);
    }
}
