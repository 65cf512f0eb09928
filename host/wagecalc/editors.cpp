#include "host/wagecalc/editors.h"

#include "host/desk/desk.h"
#include "host/hostbase/codes.h"
#include "host/hostbase/states.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/filingstatus.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <string>
#include <vector>

namespace {

using Employee = CPayrollEmployee;
using StateType = VxEnumerations::StateType;

struct TaxField {
    std::string name;
    std::string text;
    std::function<bool(Employee&, const std::string&)> set; // returns false if the text is no value of the field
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
        return {Number("filing status", employee.GetFedFilingStatus(), &Employee::SetFedFilingStatus),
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

// A status that the user has accepted is one of the current list. Returns whether that changes the employee.
bool UpdateStatusVersion(Employee& employee, DateType32 today) {
    const std::int32_t version = CStateWHFStatusPickList(today).mSetState(employee.GetSWHState());
    if (employee.GetSWHState() == 0 || employee.GetStateTaxVersion() == version) return false;
    employee.SetStateTaxVersion(version);
    return true;
}

} // namespace

VXPEditEmpTaxResult VXPEditEmpTaxes(const void*, std::int32_t, CPayrollEmployee& employee, DateType32 today,
                                    EmpTaxTabIDType tab) {
    std::vector<TaxField> fields = FieldsOf(employee, tab);
    Values values{{"employee", employee.GetName().str()}, {"tab", std::to_string(tab)}};
    for (const TaxField& field : fields) values[field.name] = field.text;
    if (!GetDesk().Dialog("employee_taxes", values)) return {};

    std::erase_if(fields, [&](const TaxField& field) { return values[field.name] == field.text; });
    const auto apply = [&](Employee& to) {
        if (!std::ranges::all_of(fields, [&](const TaxField& field) { return field.set(to, values[field.name]); }))
            return false;
        return (tab == StateTaxTab && UpdateStatusVersion(to, today)) || !fields.empty();
    };
    Employee trial = employee;
    if (!apply(trial) || !trial.Save()) return {};
    employee.SetRecNum(employee.GetRecNum()); // reads it again, and keeps the lock
    return {true, tab == FederalTaxTab, tab == StateTaxTab};
}

void DoSetupYTD() {
    Values values;
    GetDesk().Dialog("ytd_setup", values);
}
