#include "app/terminal/editors.h"

#include "app/format.h"
#include "app/host/edits.h"
#include "app/host/waitingpayroll.h"
#include "app/terminal/fields.h"
#include "app/terminal/words.h"
#include "host/dialogkit/fields.h"
#include "host/hostbase/codes.h"
#include "host/hostbase/states.h"
#include "host/hostbase/typedamount.h"
#include "host/ledgerentries/name.h"
#include "host/recordstore/records.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/editors.h"
#include "host/wagecalc/employee.h"
#include "host/windows/paths.h"
#include "service/validate.h"

#include <iomanip>
#include <iostream>
#include <memory>

namespace terminal {
namespace {

// Leaves out the values that only identify what is edited.
Fields FieldsOf(const Values& values) {
    Fields fields;
    for (const auto& [name, text] : values) {
        if (name != "employee" && name != "tab") fields.push_back({name, text});
    }
    return fields;
}

Values With(Values values, const Fields& fields) {
    for (const Field& field : fields) values[field.label] = field.text;
    return values;
}

// A company with a service and a PIN confirms a change of bank accounts with it.
bool MayChangeBankAccounts() {
    const ReadWatch reads;
    if (!HasPSUserID() || !host::CanSend()) return !reads.Failed();
    const std::unique_ptr<PayrollValidator> validator(PayrollValidator::GetPayrollValidator());
    return validator && validator->AuthenticateIfValidPayrollUser(DDBankChange);
}

std::string ObjectionTo(const host::EditResult& result) {
    return result ? "" : Trimmed("Nothing was saved. " + result.reason);
}

// --- the list of employees

// Returns their record numbers.
std::vector<std::int32_t> PrintEmployees(const std::string& title) {
    std::cout << "\n[" << title << "]\n";
    const ReadWatch reads;
    std::vector<std::int32_t> records;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive)) {
        records.push_back(employee.GetRecNum());
        std::cout << std::setw(4) << records.size() << "  " << employee.GetName().str() << "\n";
    }
    if (reads.Failed()) std::cout << "Not all employees could be read. Type show to try again.\n";
    return records;
}

// Calls `edit` with the record number of each employee that the user picks.
bool PickEmployees(Answers& answers, const std::string& name, const std::string& title, bool allowNew,
                   void (*edit)(Answers&, std::int32_t)) {
    const std::string window = "dialog " + name;
    const std::string usage = std::string("The lines are: edit NUMBER, ") + (allowNew ? "new, " : "") + "close, show.";
    std::vector<std::int32_t> records;
    const auto show = [&] {
        records = PrintEmployees(title);
        std::cout << usage << "\n";
    };
    show();
    if (!answers.OpenOrCancel(window)) return false;
    while (std::optional<std::string> line = answers.Line(window, window + "> ")) {
        const std::string word = LowerCase(TakeWord(*line));
        const std::int32_t number = ToNumber(*line).value_or(0);
        if (word == "close" || word == "ok" || word == "cancel" || word == "esc") return true;
        if (word == "edit" && number >= 1 && number <= std::ssize(records)) {
            edit(answers, records[static_cast<std::size_t>(number - 1)]);
        } else if (word == "new" && allowNew) {
            edit(answers, CPayrollEmployee::newRecord);
        } else if (word != "show" && word != "help") {
            answers.Refuse(usage);
            continue;
        }
        show();
    }
    return false;
}

// --- one employee

enum EmployeeField : std::size_t {
    First,
    Last,
    TaxId,
    Street,
    City,
    State,
    Zip,
    Lived,
    Worked,
    Born,
    Hired,
    Released,
    Inactive
};

Fields FieldsOf(const CPayrollEmployee& employee) {
    return {{"first name", employee.GetFirst().str()},
            {"last name", employee.GetLast().str()},
            {"Social Security number", employee.GetTaxID().str()},
            {"street", employee.GetStreet1().str()},
            {"city", employee.GetCity().str()},
            {"state", employee.GetState().str()},
            {"ZIP code", employee.GetZip().str()},
            {"state lived, for taxes", StateNameFromStateType(employee.GetStateLived()).str()},
            {"state worked, for taxes", StateNameFromStateType(employee.GetStateWorked()).str()},
            {"birth date", DayText(employee.GetBirthDate())},
            {"hire date", DayText(employee.GetHireDate())},
            {"release date", DayText(employee.GetReleaseDate())},
            {"inactive, 1 or 0", employee.GetIsHidden() ? "1" : "0"}};
}

void SetName(CPayrollEmployee& employee, const std::string& first, const std::string& last) {
    if (employee.GetFirst().str() == first && employee.GetLast().str() == last) return;
    employee.SetFirst(first);
    employee.SetLast(last);
    employee.SetName(NameMerge(first, employee.GetMi(), last, false));
    employee.SetPrintAs(employee.GetName());
    employee.SplitNameFillInitials();
}

// Returns what is wrong with the fields, or "".
std::string Take(const Fields& fields, CPayrollEmployee& employee) {
    const auto state = [&](EmployeeField field) { return GetStateTypeFromString(fields[field].text); };
    Util::TString taxId(fields[TaxId].text);
    DateType32 born, hired, released;
    if (fields[First].text.empty() || fields[Last].text.empty()) return "Enter the first and the last name.";
    if (!taxId.IsEmpty() && !SSNType(taxId).IsValid()) return "The Social Security number is not valid.";
    if (!fields[Zip].text.empty() && !IsValidZipUS(fields[Zip].text)) return "The ZIP code is not valid.";
    for (const EmployeeField field : {State, Lived, Worked}) {
        if (!fields[field].text.empty() && state(field) == 0) return "Enter a state by its two letters, such as NY.";
    }
    if (!ReadDate(fields[Born].text, born) || !ReadDate(fields[Hired].text, hired) ||
        !ReadDate(fields[Released].text, released)) {
        return "Enter a date such as " + DayText(GetSystemDate()) + ".";
    }
    if (!released.IsZero() && released < hired)
        return "The release date is before the hire date. If the employee is back, type " +
               std::to_string(Released + 1) + " empties the release date.";
    if (fields[Inactive].text != "0" && fields[Inactive].text != "1")
        return "Enter 1 if the employee is inactive, and 0 if not.";
    if (!taxId.IsEmpty()) SSNType(taxId).Normalize();
    SetName(employee, fields[First].text, fields[Last].text);
    employee.SetTaxID(taxId);
    employee.UpdateAddress(
        fields[Street].text, employee.GetStreet2(), fields[City].text, state(State), fields[Zip].text);
    if (employee.GetStateWorked() != state(Worked)) {
        employee.SetSUIState(state(Worked));
        employee.SetSDIState(state(Worked));
    }
    employee.SetStateLived(state(Lived));
    employee.SetStateWorked(state(Worked));
    employee.SetBirthDate(born);
    employee.SetHireDate(hired);
    employee.SetReleaseDate(released);
    employee.SetIsHidden(fields[Inactive].text == "1");
    return "";
}

// A new employee starts with the company's defaults.
CPayrollEmployee ReadEmployee(std::int32_t record) {
    CPayrollEmployee employee(record);
    if (record != CPayrollEmployee::newRecord) return employee;
    employee.SetType(EmployeeName);
    employee.FillFromEmpTemplate();
    employee.SetSUIState(employee.GetStateWorked());
    employee.SetSDIState(employee.GetStateWorked());
    return employee;
}

void EditEmployee(Answers& answers, std::int32_t record) {
    const bool isNew = record == CPayrollEmployee::newRecord;
    const CPayrollEmployee shown = ReadEmployee(record);
    const Fields before = FieldsOf(shown);
    Fields fields = before;
    EditFields(answers, "employee", isNew ? "New employee" : shown.GetName().str(), fields, [&]() -> std::string {
        // The record is read again: a refused save spoils the object, and another user may have changed other fields.
        CPayrollEmployee employee = ReadEmployee(record);
        if (!isNew && !employee.IsValid()) return "The employee could not be read.";
        Fields merged = FieldsOf(employee);
        for (std::size_t i = 0; i < fields.size(); ++i) {
            if (fields[i].text != before[i].text) merged[i] = fields[i];
        }
        const std::string objection = Take(merged, employee);
        return objection.empty() ? ObjectionTo(host::SaveEmployee(employee)) : objection;
    });
}

// --- earlier pay

// The first field is the date; one for each of the items follows.
std::string SaveEarlierPay(const CPayrollEmployee& employee, const Fields& fields,
                           const std::vector<std::int32_t>& items) {
    DateType32 date;
    if (!ReadDate(fields.front().text, date) || date.IsZero() || GetSystemDate() < date)
        return "Enter the date of the last of these paychecks, " + DayText(GetSystemDate()) + " at the latest.";
    std::map<std::int32_t, std::int64_t> amounts;
    for (std::size_t i = 0; i < items.size(); ++i) {
        const Field& field = fields[i + 1];
        BalType amount;
        if (field.text.empty()) continue;
        if (!ReadAmount(field.text, false, amount) || amount.IsPercentage() || amount.IsNegative())
            return "Enter " + field.label + " as an amount without a sign.";
        amounts[items[i]] = BalToCents(amount);
    }
    return amounts.empty() ? "Enter at least one amount."
                           : ObjectionTo(host::SaveOpeningBalance(employee, date, amounts));
}

void EnterEarlierPayOf(Answers& answers, std::int32_t record) {
    const ReadWatch reads;
    const CPayrollEmployee employee(record);
    Fields fields{{"date of the last of these paychecks", ""}};
    std::vector<std::int32_t> records;
    for (const CCPayItem& item : Records<CCPayItem>(AllRecordsView, HideInactive)) {
        if (item.IsDirDep()) continue;
        fields.push_back({item.GetName().str(), ""});
        records.push_back(item.GetRecNum());
    }
    if (reads.Failed() || !employee.IsValid())
        return answers.Refuse("The employee or the payroll items could not be read.");
    const std::string title = "Pay of " + employee.GetName().str() + " in one quarter that this file lacks";
    if (EditFields(answers, "ytd_amounts", title, fields, [&] { return SaveEarlierPay(employee, fields, records); }))
        std::cout << "The amounts were added to the year of " << employee.GetName().str() << ".\n";
}

} // namespace

bool EditEmployeeTaxes(Answers& answers, Values& values) {
    const std::int32_t tab = ToNumber(values["tab"]).value_or(FederalTaxTab);
    const std::string kind = tab == FederalTaxTab ? "Federal" : tab == StateTaxTab ? "State" : "Local";
    const char* const hint =
        tab == FederalTaxTab ? "; 1 = subject to a tax, 0 = exempt"
        : tab == StateTaxTab ? "; a tax takes its state, or nothing if exempt"
                             : "";
    Fields fields = FieldsOf(values);
    if (!EditFields(
            answers, "employee_taxes", kind + " taxes of " + values["employee"] + hint, fields, [] { return ""; }))
        return false;
    values = With(values, fields);
    return true;
}

bool EditEmployeeDeposit(Answers& answers, Values& values) {
    const std::string title =
        "Bank accounts of " + values["employee"] + "; no amount = the rest of the pay, no number = no account";
    Fields fields = FieldsOf(values);
    const auto confirm = [&] {
        return With(values, fields) == values || MayChangeBankAccounts()
                   ? ""
                   : "The change was not confirmed with the PIN.";
    };
    if (!EditFields(answers, "employee_deposit", title, fields, confirm)) return false;
    values = With(values, fields);
    return true;
}

bool EditEmployeeList(Answers& answers) { return PickEmployees(answers, "employees", "Employees", true, EditEmployee); }

bool EnterEarlierPay(Answers& answers) {
    return PickEmployees(answers, "ytd_setup", "Earlier pay that this file lacks", false, EnterEarlierPayOf);
}

bool AskForAgencySignIn(Answers& answers, Values& values) {
    const std::string window = "dialog agency_sign_in";
    if (values.contains("refused")) std::cout << "The agency refused the sign-in.\n";
    std::cout << "Sign in at the agency " << values["agency"] << " (" << window << ").\n";
    if (!answers.OpenOrCancel(window, "the sign-in is cancelled")) return false;
    values["user"] = answers.Line(window, "User: ").value_or("");
    if (values["user"].empty()) return false;
    values["password"] = answers.SecretLine(window, "Password: ").value_or("");
    if (values["password"].empty()) return false;
    while (const std::optional<std::string> line = answers.Line(window, "Remember it? (yes, no) ")) {
        if (const auto choice = FindName({"no", "yes"}, *line, /*allowStart=*/true); choice && !line->empty()) {
            values["remember"] = std::to_string(*choice);
            return true;
        }
        answers.Refuse("Answer with yes or no.");
    }
    return false;
}

bool ShowFile(const std::string& command, const std::string& path) {
    std::cout << "\n[" << NativePath(path.c_str()).string() << "]\n";
    if (!command.starts_with("write ")) {
        std::cout << "This document cannot be shown at the terminal. Open it with a program of your own.\n";
        return true;
    }
    const std::optional<std::string> text = ReadWholeFile(path.c_str());
    std::cout << text.value_or("The file could not be read.") << "\n";
    return text.has_value();
}

} // namespace terminal
