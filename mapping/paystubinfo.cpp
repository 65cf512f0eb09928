#include "mapping/paystubinfo.h"

#include "host/hostbase/enums.h"
#include "host/hostbase/money.h"
#include "host/small/statereset.h"

#include <algorithm>
#include <cctype>
#include <vector>

using EmployeeManagement::IExportablePaystub;

namespace {

std::string_view lineEnd;

constexpr std::int32_t dateFormat = 10;
constexpr std::uint32_t withSeparators = 1; // the employee's own amounts; all others are sent as plain numbers

// Such text would be read as a tag, close an element early and cut off everything after it.
bool HoldsEndTag(std::string_view value) {
    for (std::size_t at = value.find("</"); at != value.npos; at = value.find("</", at + 1)) {
        if (at + 2 < value.size() && std::isalpha(static_cast<unsigned char>(value[at + 2]))) return true;
    }
    return false;
}

const char* AccountTypeName(std::int16_t type) {
    return type == DepositToChecking ? "CHECKING" : type == DepositToSavings ? "SAVINGS" : "";
}

} // namespace

Util::TString PaystubInfoBuilder::Build(bool lineEnds) {
    if (lineEnds) lineEnd = "\n";
    m_text.clear();
    if (!m_paystub || !m_paystub->IsValid()) return {};
    AddPaycheck();
    AddEmployee();
    AddEmployer();
    AddPayPeriod();
    AddTotals();
    AddLineItems();
    return m_text;
}

void PaystubInfoBuilder::FormatIntElement(const char* tag, std::int32_t value) {
    FormatValueElement(tag, std::to_string(value));
}

void PaystubInfoBuilder::FormatValueElement(const char* tag, std::string_view value) {
    if (value.empty() || HoldsEndTag(value)) return;
    m_text.append("<").append(tag).append(">").append(value).append(lineEnd);
}

void PaystubInfoBuilder::FormatBoolElement(const char* tag, bool value) {
    FormatValueElement(tag, value ? "TRUE" : "FALSE");
}

void PaystubInfoBuilder::FormatAmountElement(const char* tag, const BalType& amount, std::uint32_t format) {
    FormatValueElement(tag, Money2Str(amount, format));
}

void PaystubInfoBuilder::FormatDateElement(const char* tag, DateType32 date) {
    if (date.IsValid()) FormatValueElement(tag, DateToString(date, dateFormat));
}

template <class Content>
void PaystubInfoBuilder::FormatAggregate(const char* tag, Content content) {
    m_text.append("<").append(tag).append(">").append(lineEnd);
    content();
    m_text.append("</").append(tag).append(">").append(lineEnd);
}

void PaystubInfoBuilder::FormatAddress(const PaystubAddress& address) {
    const auto& lines = address.lines;
    if (std::ranges::all_of(lines, &Util::TString::IsEmpty)) return;
    FormatAggregate("I.ADDRESS", [&] {
        constexpr const char* tags[] = {"I.LINE1", "I.LINE2", "I.LINE3", "I.LINE4", "I.LINE5"};
        for (std::size_t i = 0; i < lines.size(); ++i) FormatValueElement(tags[i], lines[i]);
    });
}

void PaystubInfoBuilder::AddPaycheck() {
    FormatIntElement("I.PAYCHKID", m_paystub->GetPaycheckID());
    FormatValueElement("I.VXUNIQUEID", m_paystub->GetUniqueID());
    FormatValueElement("I.CHKNUM", m_paystub->GetCheckNumber());
    FormatIntElement("I.CREATETIMESTAMP", m_paystub->GetCreateTimeStamp());
    FormatIntElement("I.MODTIMESTAMP", m_paystub->GetModTimeStamp());
}

void PaystubInfoBuilder::AddEmployee() {
    PaystubEmployeeInfo employee;
    m_paystub->GetEmployeeInfo(employee);
    const bool hasFilingState = !employee.taxFilingState.IsEmpty();
    FormatAggregate("I.EMPLOYEEINFO", [&] {
        FormatValueElement("I.VXUNIQUEID", employee.uniqueId);
        FormatValueElement("I.FIRSTNAME", employee.firstName);
        FormatValueElement("I.MIDDLENAME", employee.middleName);
        FormatValueElement("I.LASTNAME", employee.lastName);
        FormatAddress(employee.address);
        FormatValueElement("I.SSN", employee.ssn);
        FormatValueElement("I.FEDTAXFILINGSTATUS", employee.federalFilingStatus);
        if (!employee.federalFilingStatus.IsEmpty())
            FormatIntElement("I.FEDTAXFILINGSTATUSCODE", employee.federalFilingStatusCode);
        FormatValueElement("I.STATETAXFILINGSTATUS", employee.stateFilingStatus);
        if (!employee.stateFilingStatus.IsEmpty())
            FormatIntElement("I.STATETAXFILINGSTATUSCODE", employee.stateFilingStatusCode);
        FormatIntElement("I.FEDERALALLOWANCES", employee.federalAllowances);
        if (hasFilingState) FormatIntElement("I.STATEALLOWANCES", employee.stateAllowances);
        FormatAmountElement("I.FEDERALEXTRA", employee.federalExtra, withSeparators);
        FormatAmountElement("I.FEDERALCLAIMDEPENDENTS", employee.federalClaimDependents, withSeparators);
        FormatAmountElement("I.FEDERALOTHERINCOME", employee.federalOtherIncome, withSeparators);
        FormatAmountElement("I.FEDERALDEDUCTIONS", employee.federalDeductions, withSeparators);
        FormatBoolElement("I.FEDERALMULTIPLEJOBS", employee.federalMultipleJobs);
        FormatValueElement("I.FEDERALW4EMPPREF", employee.federalW4Preference);
        if (hasFilingState) FormatAmountElement("I.STATEEXTRA", employee.stateExtra, withSeparators);
        FormatValueElement("I.TAXFILINGSTATE", employee.taxFilingState);
        FormatIntElement("I.CREATETIMESTAMP", employee.createTimeStamp);
        FormatIntElement("I.MODTIMESTAMP", employee.modTimeStamp);
    });
}

void PaystubInfoBuilder::AddEmployer() {
    PaystubEmployerInfo employer;
    m_paystub->GetEmployerInfo(employer);
    FormatAggregate("I.EMPLOYERINFO", [&] {
        FormatValueElement("I.NAME", employer.name);
        FormatAddress(employer.address);
        FormatValueElement("I.NAMEADDRFEDID", employer.nameAddressFederalId);
        FormatValueElement("I.AGENCYID", employer.agencyId);
    });
}

void PaystubInfoBuilder::AddPayPeriod() {
    PaystubPayPeriod period;
    m_paystub->GetPayPeriod(period);
    FormatAggregate("I.PAYPERIOD", [&] {
        FormatDateElement("I.BEGINDATE", period.begin);
        FormatDateElement("I.ENDDATE", period.end);
        FormatDateElement("I.CHECKDATE", period.checkDate);
    });
}

void PaystubInfoBuilder::AddTotals() {
    constexpr std::pair<const char*, BalType (IExportablePaystub::*)() const> totals[] = {
        {"I.GROSSPAY", &IExportablePaystub::GetGrossPay},
        {"I.YTDGROSSPAY", &IExportablePaystub::GetYTDGrossPay},
        {"I.NETPAY", &IExportablePaystub::GetNetPay},
        {"I.YTDNETPAY", &IExportablePaystub::GetYTDNetPay},
        {"I.ADJNETPAY", &IExportablePaystub::GetAdjustedNetPay},
        {"I.YTDADJNETPAY", &IExportablePaystub::GetYTDAdjustedNetPay},
        {"I.TAXES", &IExportablePaystub::GetTaxes},
        {"I.YTDTAXES", &IExportablePaystub::GetYTDTaxes},
        {"I.PRETAXDEDUCTIONS", &IExportablePaystub::GetPreTaxDeductions},
        {"I.YTDPRETAXDEDUCTIONS", &IExportablePaystub::GetYTDPreTaxDeductions},
    };
    for (const auto& [tag, get] : totals) FormatAmountElement(tag, (m_paystub->*get)(), MoneyAsData);
}

template <class Item, class Add>
void PaystubInfoBuilder::AddList(void (IExportablePaystub::*get)(std::vector<Item>&) const, const char* list, Add add) {
    std::vector<Item> items;
    (m_paystub->*get)(items);
    if (items.empty()) return;
    FormatAggregate(list, [&] {
        for (const Item& item : items) add(item);
    });
}

void PaystubInfoBuilder::AddLineItems() {
    using Paystub = IExportablePaystub;
    const auto lines = [this](const char* tag, LineForm form) {
        return
            [this, tag, form](const PaystubLineItem& item) { FormatAggregate(tag, [&] { AddLineItem(item, form); }); };
    };
    AddList(&Paystub::GetEarningsLineItems, "I.EARNINGSLINEITEMS", lines("I.EARNINGSLINEITEM", LineForm::Earnings));
    AddList(&Paystub::GetPreTaxDeductionLineItems, "I.PRETAXDEDUCTIONLINEITEMS",
            lines("I.PRETAXDEDUCTIONLINEITEM", LineForm::Plain));
    AddList(&Paystub::GetAdjNetPayLineItems, "I.ADJNETPAYLINEITEMS", lines("I.ADJNETPAYLINEITEM", LineForm::Plain));
    AddList(&Paystub::GetTaxLineItems, "I.TAXLINEITEMS", lines("I.TAXLINEITEM", LineForm::Tax));
    AddList(&Paystub::GetDirectDepositLineItems, "I.DIRECTDEPOSITLINEITEMS",
            [this](const auto& item) { FormatAggregate("I.DIRECTDEPOSITLINEITEM", [&] { AddDirectDeposit(item); }); });
    AddList(&Paystub::GetNonTaxCompanyContributionLineItems, "I.NONTAXCOMPANYCONTRIBUTIONLINEITEMS",
            lines("I.NONTAXCOMPANYCONTRIBUTIONLINEITEM", LineForm::Plain));
    AddList(&Paystub::GetTaxCompanyContributionLineItems, "I.TAXCOMPANYCONTRIBUTIONLINEITEMS",
            lines("I.TAXCOMPANYCONTRIBUTIONLINEITEM", LineForm::Tax));
    AddList(&Paystub::GetPaidTimeOffLineItems, "I.PAIDTIMEOFFLINEITEMS",
            [this](const auto& item) { FormatAggregate("I.PAIDTIMEOFFLINEITEM", [&] { AddPaidTimeOff(item); }); });
    AddList(&Paystub::GetUserMessages, "I.USERMESSAGES",
            [this](const auto& message) { FormatValueElement("I.USERMESSAGE", message); });
    AddList(&Paystub::GetCompanyMessages, "I.COMPANYMESSAGES",
            [this](const auto& message) { FormatValueElement("I.COMPANYMESSAGE", message); });
}

void PaystubInfoBuilder::AddLineItem(const PaystubLineItem& item, LineForm form) {
    FormatValueElement("I.NAME", item.name);
    if (form == LineForm::Earnings) {
        FormatValueElement("I.QTYTIME", item.quantityTime);
        FormatValueElement("I.QTYAMOUNT", item.quantityAmount);
        FormatAmountElement("I.RATE", item.rate, MoneyAsData);
    }
    FormatAmountElement("I.CURAMT", item.currentAmount, MoneyAsData);
    FormatAmountElement("I.YTDAMT", item.yearToDateAmount, MoneyAsData);
    if (form == LineForm::Tax) {
        FormatAmountElement("I.INCOMESUBJECTTOTAX", item.incomeSubjectToTax, MoneyAsData);
        FormatAmountElement("I.WAGEBASE", item.wageBase, MoneyAsData);
    }
    FormatBoolElement("I.EMPPAID", item.employeePaid);
    FormatValueElement("I.VXUNIQUEID", item.uniqueId);
    FormatValueElement("I.ACCTNAME", item.accountName);
}

void PaystubInfoBuilder::AddDirectDeposit(const PaystubDirectDepositLineItem& item) {
    FormatValueElement("I.NAME", item.name);
    FormatAmountElement("I.CURAMT", item.amount, MoneyAsData);
    FormatValueElement("I.VXUNIQUEID", item.uniqueId);
    FormatValueElement("I.ACCTNAME", item.accountName);
    FormatValueElement("I.BANKNAME", item.bankName);
    FormatValueElement("I.ROUTINGNUMBER", item.routingNumber);
    FormatValueElement("I.ACCTNUMBER", item.accountNumber);
    FormatValueElement("I.ACCTTYPE", AccountTypeName(item.accountType));
}

void PaystubInfoBuilder::AddPaidTimeOff(const PaystubPaidTimeOffLineItem& item) {
    FormatValueElement("I.NAME", item.name);
    FormatValueElement("I.AVAILABLE", item.available);
    FormatValueElement("I.YTDUSED", item.yearToDateUsed);
    FormatValueElement("I.VXUNIQUEID", item.uniqueId);
    FormatValueElement("I.ACCTNAME", item.accountName);
}

const StateReset stateReset([] { lineEnd = {}; });
