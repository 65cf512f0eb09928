#include "host/wagecalc/payprinthelper.h"

#include "host/corekit/status.h"
#include "host/corekit/text.h"
#include "host/hostbase/money.h"
#include "host/ledgerentries/name.h"
#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/codes.h"

#include <string>

namespace {

using EmployeeManagement::IExportablePaystub;
using Util::TString;

template <class Item>
std::vector<Item> Get(const IExportablePaystub& paystub, void (IExportablePaystub::*get)(std::vector<Item>&) const) {
    std::vector<Item> items;
    (paystub.*get)(items);
    return items;
}

std::vector<PaystubLineItem> ItemsOf(const IExportablePaystub& paystub, PaystubSection section) {
    using I = IExportablePaystub;
    switch (section) {
    case PaystubSection::Earnings: return Get(paystub, &I::GetEarningsLineItems);
    case PaystubSection::PreTax: return Get(paystub, &I::GetPreTaxDeductionLineItems);
    case PaystubSection::AdjustNet: return Get(paystub, &I::GetAdjNetPayLineItems);
    case PaystubSection::Tax: return Get(paystub, &I::GetTaxLineItems);
    case PaystubSection::NonTaxCompany: return Get(paystub, &I::GetNonTaxCompanyContributionLineItems);
    case PaystubSection::TaxCompany: return Get(paystub, &I::GetTaxCompanyContributionLineItems);
    default: return {};
    }
}

std::string Element(const std::string& name, Util::TextView value) {
    return "<" + name + ">" + Util::XMLEncode(value).str() + "</" + name + ">\n";
}

std::string Group(const std::string& name, std::initializer_list<std::pair<const char*, TString>> values) {
    std::string xml = "<" + name + ">\n";
    for (const auto& [child, value] : values) xml += Element(child, value);
    return xml + "</" + name + ">\n";
}

std::string Elements(const char* name, const std::vector<TString>& values) {
    std::string xml;
    for (const TString& value : values) xml += Element(name, value);
    return xml;
}

TString LineOf(const PaystubAddress& address, std::int32_t index) {
    return index >= 0 && index < std::ssize(address.lines) ? address.lines[static_cast<std::size_t>(index)] : TString();
}

PayStubTargetType& AddTarget(std::vector<PayStubTargetType>& targets, PayStubTargetType::Kind kind, TString name) {
    PayStubTargetType& target = targets.emplace_back();
    target.kind = kind;
    target.name = std::move(name);
    return target;
}

} // namespace

CPayPrintHelper::CPayPrintHelper(TEditTag* edit, std::int16_t, bool) : m_record(edit ? edit->GetRecNum() : 0) {}

CPayPrintHelper::~CPayPrintHelper() = default;

bool CPayPrintHelper::PrepareTransForPrint() {
    const ReadWatch reads;
    m_paystub.reset();
    if (m_record == 0 || CPaycheck::Create(m_record, std::make_unique<TXNConfirm>(), m_paycheck) < 0) return false;
    m_paystub = std::make_unique<EmployeeManagement::ExportablePaystubImpl>(m_paycheck.get());
    m_paystub->SetPaystubMessage(m_message);
    m_paystub->GetEmployeeInfo(m_employee);
    m_paystub->GetEmployerInfo(m_employer);
    m_paystub->GetPayPeriod(m_period);
    return !reads.Failed();
}

TString CPayPrintHelper::GetXMLRecNum() const {
    TString text;
    text.Format("%08X", m_record);
    return text;
}

TString CPayPrintHelper::GetXMLListID() const {
    TString text;
    text.Format("%lX-%ld", m_record, m_paystub->GetCreateTimeStamp());
    return text;
}

TString CPayPrintHelper::GetXMLTimeStamp() const { return std::to_string(m_paystub->GetCreateTimeStamp()); }
TString CPayPrintHelper::GetXMLModTimeStamp() const { return std::to_string(m_paystub->GetModTimeStamp()); }
TString CPayPrintHelper::GetXMLCheckNbr() const { return m_paystub->GetCheckNumber(); }
TString CPayPrintHelper::GetXMLPayPeriodBegin() const { return DateToString(m_period.begin, FourDigitYear); }
TString CPayPrintHelper::GetXMLPayPeriodEnd() const { return DateToString(m_period.end, FourDigitYear); }
TString CPayPrintHelper::GetXMLCheckDate() const { return DateToString(m_period.checkDate, FourDigitYear); }

std::uint32_t CPayPrintHelper::GetXMLEmployeeExportableID() const {
    std::int32_t id = 0;
    m_paycheck->GetPayee().GetExportableID(id);
    return static_cast<std::uint32_t>(id);
}

TString CPayPrintHelper::GetXMLEmployeeAddress(std::int16_t line) const { return LineOf(m_employee.address, line - 1); }

TString CPayPrintHelper::GetEmployeeSSN(bool masked) const {
    return masked ? m_employee.ssn : m_paycheck->GetPayee().GetTaxID();
}

TString CPayPrintHelper::GetXMLEmpFedFilingAllowance() const { return std::to_string(m_employee.federalAllowances); }
TString CPayPrintHelper::GetXMLEmpStateFilingAllowance() const { return std::to_string(m_employee.stateAllowances); }
TString CPayPrintHelper::GetXMLEmpFedExtras() const { return Money2Str(m_employee.federalExtra); }
TString CPayPrintHelper::GetXMLEmpStateExtras() const { return Money2Str(m_employee.stateExtra); }
TString CPayPrintHelper::GetXMLEmpErAddress(std::int16_t line) const { return LineOf(m_employer.address, line); }

TString CPayPrintHelper::GetXMLGrossPay() const { return Money2Str(m_paystub->GetGrossPay()); }
TString CPayPrintHelper::GetXMLYTDGrossPay() const { return Money2Str(m_paystub->GetYTDGrossPay()); }
TString CPayPrintHelper::GetXMLNetPay() const { return Money2Str(m_paystub->GetNetPay()); }
TString CPayPrintHelper::GetXMLYTDNetPay() const { return Money2Str(m_paystub->GetYTDNetPay()); }
TString CPayPrintHelper::GetXMLAdjNet() const { return Money2Str(m_paystub->GetAdjustedNetPay()); }
TString CPayPrintHelper::GetXMLYTDAdjNet() const { return Money2Str(m_paystub->GetYTDAdjustedNetPay()); }
TString CPayPrintHelper::GetXMLTaxes() const { return Money2Str(m_paystub->GetTaxes()); }
TString CPayPrintHelper::GetXMLYTDTaxes() const { return Money2Str(m_paystub->GetYTDTaxes()); }
TString CPayPrintHelper::GetXMLPreTaxDeductions() const { return Money2Str(m_paystub->GetPreTaxDeductions()); }
TString CPayPrintHelper::GetXMLYTDPreTaxDeductions() const { return Money2Str(m_paystub->GetYTDPreTaxDeductions()); }

TString CPayPrintHelper::Section(PaystubSection section) const {
    std::string xml;
    for (const PaystubLineItem& item : ItemsOf(*m_paystub, section)) {
        xml += Group(
            PaystubCategoryName(section),
            {{"ListID", item.uniqueId},
             {"Name", item.name},
             {"Hours", item.quantityTime},
             {"Quantity", item.quantityAmount},
             {"Rate", Money2Str(item.rate)},
             {"Amount", Money2Str(item.currentAmount)},
             {"YTDAmount", Money2Str(item.yearToDateAmount)},
             {"IncomeSubjectToTax", Money2Str(item.incomeSubjectToTax)},
             {"WageBase", Money2Str(item.wageBase)},
             {"EmployeePaid", item.employeePaid ? "TRUE" : "FALSE"},
             {"AccountName", item.accountName}});
    }
    return xml;
}

TString CPayPrintHelper::GetXMLDDItem() const {
    std::string xml;
    for (const auto& deposit : Get(*m_paystub, &IExportablePaystub::GetDirectDepositLineItems)) {
        xml += Group(
            PaystubCategoryName(PaystubSection::Deposit),
            {{"ListID", deposit.uniqueId},
             {"Name", deposit.name},
             {"Amount", Money2Str(deposit.amount)},
             {"AccountName", deposit.accountName},
             {"BankName", deposit.bankName},
             {"RoutingNumber", deposit.routingNumber},
             {"AccountNumber", deposit.accountNumber},
             {"AccountType", DepositAccountKindName(deposit.accountType)}});
    }
    return xml;
}

TString CPayPrintHelper::GetXMLUserMessage() const {
    return Elements("UserMessage", Get(*m_paystub, &IExportablePaystub::GetUserMessages));
}

TString CPayPrintHelper::GetXMLCompanyMessage() const {
    return Elements("CompanyMessage", Get(*m_paystub, &IExportablePaystub::GetCompanyMessages));
}

TString CPayPrintHelper::GetXMLTimeOffItems() const {
    std::string xml;
    for (const auto& item : Get(*m_paystub, &IExportablePaystub::GetPaidTimeOffLineItems))
        xml += Group(
            "TimeOffItem", {{"Name", item.name}, {"Available", item.available}, {"YTDUsed", item.yearToDateUsed}});
    return xml;
}

std::vector<PayStubTargetType> CPayPrintHelper::GetPayStubTargets() const {
    using Kind = PayStubTargetType::Kind;
    constexpr std::pair<PaystubSection, PayStubTable> tables[] = {
        {PaystubSection::Earnings, EarningsTable},
        {PaystubSection::PreTax, EarningsTable},
        {PaystubSection::Tax, TaxesTable},
        {PaystubSection::AdjustNet, TaxesTable},
        {PaystubSection::NonTaxCompany, OtherItemsTable},
        {PaystubSection::TaxCompany, OtherItemsTable}};
    std::vector<PayStubTargetType> targets;
    for (const auto& [section, table] : tables) {
        for (const PaystubLineItem& item : ItemsOf(*m_paystub, section)) {
            auto& target = AddTarget(targets, item.quantityTime.IsEmpty() ? Kind::Quantity : Kind::Hours, item.name);
            target.table = table;
            target.hours = item.quantityTime;
            target.quantity = item.quantityAmount;
            target.rate = item.rate;
            target.amount = item.currentAmount;
            target.yearToDate = item.yearToDateAmount;
        }
    }
    const auto addTexts = [&](const TString& name, const TString& first, const TString& second) {
        PayStubTargetType& target = AddTarget(targets, Kind::Texts, name);
        target.firstText = first;
        target.secondText = second;
    };
    for (const auto& deposit : Get(*m_paystub, &IExportablePaystub::GetDirectDepositLineItems))
        addTexts(deposit.name, deposit.accountNumber, Money2Str(deposit.amount));
    for (const auto& item : Get(*m_paystub, &IExportablePaystub::GetPaidTimeOffLineItems))
        addTexts(item.name, item.available, item.yearToDateUsed);
    for (const auto get : {&IExportablePaystub::GetUserMessages, &IExportablePaystub::GetCompanyMessages}) {
        for (const TString& message : Get(*m_paystub, get)) AddTarget(targets, Kind::NameOnly, message);
    }
    return targets;
}
