#include "app/host/staff.h"

#include "app/host/localservice.h"
#include "app/service/fields.h"
#include "host/ofxmodel/buffer.h"
#include "host/ofxmodel/builder.h"
#include "host/ofxmodel/dictionary.h"
#include "host/ofxmodel/objects.h"

#include <stdexcept>

namespace host {
namespace {

using std::to_string;

OEPayrollDateTime Day(const std::string& date) {
    std::string digits = date;
    std::erase(digits, '-');
    const auto day = OEDateTimeBase::Read(digits);
    if (!day || day->IsEmpty()) throw std::runtime_error("\"" + date + "\" is not a date of the form 2026-01-31.");
    return OEPayrollDateTime(*day);
}

std::string Written(const OEDataObj& record) {
    OEBuffer text;
    WriteObject(record, text, OENoLineEnds, false);
    return std::string(text.View());
}

void SetName(OEEmployee& employee, const std::string& first, const std::string& last) {
    auto* const address = new OEAddrInfo;
    employee.SetAddrInfo(address);
    address->SetFirst(first);
    address->SetMi(std::string(ofx::NoValue));
    address->SetLast(last);
    employee.SetEmployeeName(first + " " + last);
}

void SetNumber(OEPayCheck& paycheck, const std::string& number) {
    paycheck.SetPayCheckInfo(new OEPayCheckInfo);
    paycheck.GetPayCheckInfo()->SetCheckNumber(number);
}

} // namespace

std::int64_t Staff::Run(std::string_view command, std::initializer_list<std::string_view> arguments) {
    std::string line = fields::Join({command, m_userId});
    for (const std::string_view argument : arguments) fields::Append(line, argument);
    const std::vector<std::string> response = m_service.RunCommand(line);
    return response.empty() ? 0 : std::stoll(response.front());
}

std::int64_t Staff::Add(const OEDataObj& record, std::int64_t model) {
    return Run("add", {Written(record), to_string(model)});
}

void Staff::Change(const OEDataObj& record) { Run("change", {Written(record)}); }

void Staff::SetLegalName(const std::string& name) {
    OECompanyInfoMod company;
    company.SetLegalName(name);
    Change(company);
}

void Staff::SetPlan(std::int32_t agreementSubtype) {
    OECompanyInfoMod company;
    company.SetSubtype(std::to_string(agreementSubtype));
    Change(company);
}

void Staff::StartTaxService(const std::string& date) { Run("start tax service", {Day(date).GetText().View()}); }

std::int64_t Staff::AddEmployee(const std::string& first, const std::string& last) {
    OEEmployeeMod employee;
    SetName(employee, first, last);
    employee.SetInactive(false);
    return Add(employee);
}

void Staff::RenameEmployee(std::int64_t id, const std::string& first, const std::string& last) {
    OEEmployeeMod employee;
    employee.SetEmployeeID(to_string(id));
    SetName(employee, first, last);
    Change(employee);
}

void Staff::DeleteEmployee(std::int64_t id) { Run("delete", {"person", to_string(id)}); }

std::int64_t Staff::AddItem(const std::string& name, std::int64_t model) {
    OEPayrollItemMod item;
    item.SetPayrollItemName(name);
    return Add(item, model);
}

void Staff::RenameItem(std::int64_t id, const std::string& name) {
    OEPayrollItemMod item;
    item.SetPayrollItemID(to_string(id));
    item.SetPayrollItemName(name);
    Change(item);
}

void Staff::DeleteItem(std::int64_t id) { Run("delete", {"item", to_string(id)}); }

std::int64_t Staff::AddPaycheck(const std::string& date, std::int64_t model) {
    OEPayCheckMod paycheck;
    paycheck.SetDateTx(Day(date));
    SetNumber(paycheck, std::string(ofx::NoValue));
    return Add(paycheck, model);
}

void Staff::VoidPaycheck(std::int64_t id) {
    OEPayCheckMod paycheck;
    paycheck.SetPayCheckID(to_string(id));
    paycheck.SetVoid(true);
    Change(paycheck);
}

void Staff::SetPaycheckMemo(std::int64_t id, const std::string& memo) {
    OEPayCheckMod paycheck;
    paycheck.SetPayCheckID(to_string(id));
    paycheck.SetMemo(memo);
    Change(paycheck);
}

void Staff::SetCheckNumber(std::int64_t id, const std::string& number) {
    OEPayCheckMod paycheck;
    paycheck.SetPayCheckID(to_string(id));
    SetNumber(paycheck, number);
    Change(paycheck);
}

std::int64_t Staff::AddAdjustment(const std::string& date, std::int64_t item, std::int64_t cents) {
    OEPayrollTxMod adjustment;
    adjustment.SetPayrollTxType(OELiabilityAdjustmentTx);
    adjustment.SetDateTx(Day(date));
    adjustment.SetDatePayPeriodEnd(Day(date));
    adjustment.SetAmount(OEPayrollAmount());
    auto* const line = new OETxLine;
    adjustment.AppendTxLine(line);
    line->SetPayrollItemID(to_string(item));
    line->SetAmount(OEPayrollAmount(0, OEPrecisionInteger(cents, 2)));
    return Add(adjustment);
}

void Staff::SetTransactionMemo(std::int64_t id, const std::string& memo) {
    OEPayrollTxMod transaction;
    transaction.SetPayrollTxID(to_string(id));
    transaction.SetMemo(memo);
    Change(transaction);
}

void Staff::DeleteTransaction(std::int64_t id) { Run("delete", {"transaction", to_string(id)}); }

std::int64_t Staff::ReturnDeposit(std::int64_t paycheck, const std::string& date, const std::string& reason) {
    return Run("return deposit", {to_string(paycheck), Day(date).GetText().View(), reason});
}

void Staff::Warn(const std::string& title, const std::string& body) { Run("warn", {title, body}); }

} // namespace host
