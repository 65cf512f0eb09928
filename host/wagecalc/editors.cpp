#include "host/wagecalc/editors.h"

#include "host/desk/desk.h"
#include "host/hostbase/codes.h"
#include "host/hostbase/money.h"
#include "host/hostbase/states.h"
#include "host/hostbase/texts.h"
#include "host/hostbase/typedamount.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/filingstatus.h"
#include "resources/texts/service.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <string>
#include <vector>

namespace {

using Employee = CPayrollEmployee;
using StateType = VxEnumerations::StateType;

constexpr std::int32_t lastFederalStatus = noFederalWithholding;

struct TaxField {
    std::string name;
    std::string text;
    std::function<bool(Employee&, const std::string&)> set; // returns false if the text is not valid for the field
};

template <class T>
TaxField Number(const char* name, T value, void (Employee::*set)(T), std::int32_t max = std::numeric_limits<T>::max()) {
    return {name, std::to_string(value), [set, max](Employee& employee, const std::string& text) {
                std::int32_t number = 0;
                if (!StringToVXTypeConverter::StringToLong(text, number) || number < 0 || number > max) return false;
                (employee.*set)(static_cast<T>(number));
                return true;
            }};
}

// An empty state exempts the employee from the tax.
TaxField State(const char* name, StateType value, void (Employee::*set)(StateType),
               void (Employee::*setSubject)(std::uint8_t)) {
    return {name, StateNameFromStateType(value).str(), [set, setSubject](Employee& employee, const std::string& text) {
                const StateType state = GetStateTypeFromString(text);
                (employee.*set)(state);
                (employee.*setSubject)(state != 0);
                return state != 0 || text.empty();
            }};
}

std::vector<TaxField> LocalFields(const Employee& employee) {
    std::vector<TaxField> fields;
    for (std::int16_t i = 0; i < employee.GetNumLocalItems(); ++i) {
        const auto add = [&](const char* suffix, auto get, auto set) {
            fields.push_back({employee.GetLocalItemsPayItem(i).GetName().str() + suffix, (employee.*get)(i).str(),
                              [i, set](Employee& edited, const std::string& text) {
                                  (edited.*set)(i, text);
                                  return true;
                              }});
        };
        add(" 1", &Employee::GetLocalItemsLocalMisc1, &Employee::SetLocalItemsLocalMisc1);
        add(" 2", &Employee::GetLocalItemsLocalMisc2, &Employee::SetLocalItemsLocalMisc2);
        add(" 3", &Employee::GetLocalItemsLocalMisc3, &Employee::SetLocalItemsLocalMisc3);
    }
    return fields;
}

std::vector<TaxField> FieldsOf(const Employee& employee, EmpTaxTabIDType tab) {
    if (tab == FederalTaxTab) {
        return {
            Number("filing status", employee.GetFedFilingStatus(), &Employee::SetFedFilingStatus, lastFederalStatus),
            Number("allowances", employee.GetFedAllowances(), &Employee::SetFedAllowances),
            Number("Social Security", employee.GetSubjectToSSEC(), &Employee::SetSubjectToSSEC, 1),
            Number("Medicare", employee.GetSubjectToMCARE(), &Employee::SetSubjectToMCARE, 1),
            Number("FUTA", employee.GetSubjectToFUTA(), &Employee::SetSubjectToFUTA, 1)};
    }
    if (tab == StateTaxTab) {
        return {Number("filing status", employee.GetStateFilingStatus(), &Employee::SetStateFilingStatus),
                Number("allowances", employee.GetStateAllowances(), &Employee::SetStateAllowances),
                State("unemployment", employee.GetSUIState(), &Employee::SetSUIState, &Employee::SetSubjectToSUI),
                State("disability", employee.GetSDIState(), &Employee::SetSDIState, &Employee::SetSubjectToSDI)};
    }
    return LocalFields(employee);
}

// Records that the filing status was chosen from the current list. Returns whether that changes the employee.
bool UpdateStatusVersion(Employee& employee, DateType32 today) {
    const std::int32_t version = CStateWHFStatusPickList(today).mSetState(employee.GetSWHState());
    if (employee.GetSWHState() == 0 || employee.GetStateTaxVersion() == version) return false;
    employee.SetStateTaxVersion(version);
    return true;
}

void Warn(const std::string& text, TextId source = {}) {
    Box box;
    box.kind = BoxKind::Warning;
    box.icon = IconWarning;
    box.module = source.module;
    box.list = source.list;
    box.entry = source.entry;
    box.text = text;
    GetDesk().Message(box);
}

// Shows the dialog until the user cancels it or `take` returns no objection to the values.
bool Edit(const char* dialog, Values& values, const std::function<std::string()>& take) {
    while (GetDesk().Dialog(dialog, values)) {
        const std::string objection = take();
        if (objection.empty()) return true;
        Warn(objection);
    }
    return false;
}

// --- direct deposit

std::string AccountField(std::int16_t index, const char* field) {
    return "account " + std::to_string(index + 1) + " " + field;
}

Values DepositValues(const Employee& employee, std::int16_t accounts) {
    Values values{{"employee", employee.GetName().str()}};
    for (std::int16_t i = 0; i < accounts; ++i) {
        values[AccountField(i, "amount")] =
            i < employee.GetNumDirDep() ? Money2Str(employee.GetDirDepAcct(i).amount).str() : "";
        values[AccountField(i, "bank")] = employee.GetDirDepBankName(i).str();
        values[AccountField(i, "kind")] = employee.GetDirDepAccntType(i) == DepositToSavings ? "savings" : "checking";
        values[AccountField(i, "number")] = employee.GetDirDepAccntNum(i).str();
        values[AccountField(i, "routing number")] = employee.GetDirDepRoutingNum(i).str();
    }
    return values;
}

// Returns what is wrong with the account, or "".
std::string ReadAccount(Values& values, std::int16_t index, DirDepAcctTag& account) {
    const auto field = [&](const char* name) { return values[AccountField(index, name)]; };
    const auto wrong = [&](const char* name, const char* rule) { return "The " + AccountField(index, name) + rule; };
    const std::string bank = field("bank"), routing = field("routing number"), number = field("number");
    if (bank.size() >= sizeof account.name) return wrong("bank", " has too long a name. Shorten it.");
    if (!ACHCheckDigitOK(routing)) return wrong("routing number", " is not valid. Check its nine digits.");
    if (number.size() >= sizeof account.accountNumber || number.find_first_not_of("0123456789-") != number.npos)
        return wrong("number", " is not valid. Enter up to 26 digits and hyphens.");
    if (field("kind") != "checking" && field("kind") != "savings")
        return wrong("kind", " must be checking or savings.");
    if (!ReadAmount(field("amount"), false, account.amount) || account.amount.IsNegative() ||
        (account.amount.IsPercentage() && QntyCreate(true, 100, 0, true) < account.amount)) {
        return wrong("amount", " must be a sum such as 250.00, or a share such as 20%.");
    }
    CopyText(account.name, sizeof account.name, bank);
    CopyText(account.routingNumber, sizeof account.routingNumber, routing);
    CopyText(account.accountNumber, sizeof account.accountNumber, number);
    account.kind = field("kind") == "savings" ? DepositToSavings : DepositToChecking;
    return "";
}

// Changes the employee only if all values are right. Otherwise returns what is wrong.
std::string TakeDeposit(Values& values, std::int16_t shown, Employee& employee) {
    std::vector<DirDepAcctTag> accounts;
    for (std::int16_t i = 0; i < shown; ++i) {
        if (values[AccountField(i, "number")].empty()) continue;
        if (!accounts.empty() && !accounts.back().amount.IsNonZero())
            return "Enter an amount for every account but the last. Without one, that gets the rest of the pay.";
        if (std::string objection = ReadAccount(values, i, accounts.emplace_back()); !objection.empty())
            return objection;
    }
    const bool removed = std::ssize(accounts) < employee.GetNumDirDep(); // maybe the one that got the rest of the pay
    if (removed && !accounts.empty()) accounts.back().amount = refBalEmptyDollar;
    employee.SetUseDirDep(!accounts.empty());
    employee.SetNumDirDep(static_cast<std::int16_t>(accounts.size()));
    for (std::int16_t i = 0; const DirDepAcctTag& account : accounts) employee.SetDirDepAcct(i++, account);
    return "";
}

} // namespace

VXPEditEmpTaxResult VXPEditEmpTaxes(const void*, std::int32_t, CPayrollEmployee& employee, DateType32 today,
                                    EmpTaxTabIDType tab) {
    const std::vector<TaxField> fields = FieldsOf(employee, tab);
    Values values{{"employee", employee.GetName().str()}, {"tab", std::to_string(tab)}};
    for (const TaxField& field : fields) values[field.name] = field.text;
    Employee trial = employee;
    bool changed = false;
    const auto take = [&]() -> std::string {
        trial = employee;
        changed = tab == StateTaxTab && UpdateStatusVersion(trial, today);
        for (const TaxField& field : fields) {
            const std::string& typed = values[field.name];
            if (typed == field.text) continue;
            if (!field.set(trial, typed)) return "\"" + typed + "\" is not a value for " + field.name + ". Correct it.";
            changed = true;
        }
        return "";
    };
    if (!Edit("employee_taxes", values, take) || !changed) return {};
    if (!trial.Save()) {
        Warn(ResourceText(text::ChangeNotSaved).str(), text::ChangeNotSaved);
        return {};
    }
    employee.SetRecNum(employee.GetRecNum()); // reads it again, and keeps the lock
    return {true, tab == FederalTaxTab, tab == StateTaxTab};
}

bool VXPEditEmpDirectDeposit(CPayrollEmployee& employee) {
    const auto shown =
        static_cast<std::int16_t>(std::min<std::int32_t>(employee.GetNumDirDep() + 1, Employee::maxDirDep));
    const Values before = DepositValues(employee, shown);
    Values values = before;
    const auto take = [&] { return values == before ? "" : TakeDeposit(values, shown, employee); };
    return Edit("employee_deposit", values, take) && DepositValues(employee, shown) != before;
}

void DoSetupYTD() {
    Values values;
    GetDesk().Dialog("ytd_setup", values);
}
