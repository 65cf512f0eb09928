#include "wizards/pverify.h"

#include "foundation/moduleinit.h"
#include "foundation/recordchange.h"
#include "host/hostbase/addresses.h"
#include "host/hostbase/states.h"
#include "host/journalengine/checkpoint.h"
#include "host/journalengine/targtype.h"
#include "host/storehost/filemgr.h"
#include "host/wagecalc/employee.h"

namespace {

template <class Check>
void ForEachEmployee(Check check) {
    EdListViewIter employees(GetModuleHandles().names, EmployeeView, ShowInactive);
    CPayrollEmployee employee;
    for (employees.First(employee); employee.IsValid(); employees.Next(employee)) check(employee);
}

void CheckLastPaycheck(CPayrollEmployee& employee, const VerifyEmpYTDEmployeeTag& found, bool fix) {
    ProblemCheckpoint checkpoint(HERE);
    const bool wrongDate = employee.GetLastCheckDate() != found.lastCheckDate;
    const bool wrongMaster = employee.GetLastCheckMaster() != found.lastCheckMaster;
    if (wrongDate) {
        checkpoint.LogProblem(
            ProblemCheckpoint::WrongLastCheckDate, DateToString(employee.GetLastCheckDate(), FourDigitYear),
            DateToString(found.lastCheckDate, FourDigitYear), employee.GetName(), employee.GetRecNum());
    }
    if (wrongMaster) {
        checkpoint.LogProblem(ProblemCheckpoint::WrongLastCheckMaster, employee.GetLastCheckMaster(),
                              found.lastCheckMaster, employee.GetName(), employee.GetRecNum());
    }
    if (!fix || (!wrongDate && !wrongMaster)) return;
    const RecordChange change = ChangeRecord(employee, [&] {
        employee.SetLastCheckDate(found.lastCheckDate);
        employee.SetLastCheckMaster(found.lastCheckMaster);
        return true;
    });
    if (change != RecordChange::Done) return;
    employee.VerifyEmpData(1);
    if (wrongDate) checkpoint.ProblemFixed(ProblemCheckpoint::ValueReplaced);
    if (wrongMaster) checkpoint.ProblemFixed(ProblemCheckpoint::ValueReplaced);
}

void VerifyEmpLastCheck(VerifyEmpYTDMap& employees, bool fix) {
    ForEachEmployee([&](CPayrollEmployee& employee) {
        CheckLastPaycheck(employee, employees.at(GetEmpYTDIndex(employee, employees)), fix);
    });
}

struct Address {
    explicit Address(const CName& name) { name.GetFormalCityStateAddr(street1, street2, city, state, zip); }

    Util::TString street1, street2, city, zip;
    VxEnumerations::StateType state = 0;
};

bool AddressLinesMatch(const CName& employee) {
    const Address fields(employee);
    const auto lines = ComposeAddrBlockFromAddrFields(
        {fields.street1, fields.street2}, fields.city, GetStateStringInfo(fields.state), fields.zip);
    std::int16_t number = 0;
    for (const Util::TString& line : lines) {
        // City, state and ZIP code together may be longer than a stored line.
        if (employee.GetAddr(++number) != CutToWidth(line, NameRecord::addressLineWidth)) return false;
    }
    return true;
}

bool RewriteAddressLines(CPayrollEmployee& employee) {
    const RecordChange change = ChangeRecord(employee, [&] {
        const Address fields(employee);
        employee.UpdateAddress(fields.street1, fields.street2, fields.city, fields.state, fields.zip);
        return true;
    });
    return change == RecordChange::Done;
}

} // namespace

void AddEmpYTDTarg(const TargType& target, DateType32 date, VerifyEmpYTDMap& employees, std::int32_t year) {
    VerifyEmpYTDEmployeeTag& employee = employees.at(GetEmpYTDIndex(target.GetSiblingName(), employees));
    const std::int32_t item = target.GetPayItem().GetRecNum();
    PayYTDTag& sums = employee.years[year][item];
    sums.payItem = item;
    const auto quarter = static_cast<std::size_t>(DateToQuarter(date) % PayYTDTag::quarters);
    const auto add = [quarter](PayYTDTag::Quarters& sum, BalType amount) { BalAddPtr(&sum[quarter], &amount); };
    add(sums.amount, target.GetAmount());
    add(sums.wageBase, target.GetWageBase());
    add(sums.tipsWageBase, target.GetTipsWageBase());
    add(sums.incomeSubjectToTax, target.GetIncomeSubjectToTax());
}

std::int32_t GetEmpYTDIndex(const CName& employee, VerifyEmpYTDMap& employees) {
    const auto [entry, isNew] = employees.try_emplace(employee.GetRecNum());
    if (isNew) entry->second.employee = employee;
    return entry->first;
}

bool VerifyEmpYTDBal(VerifyEmpYTDMap& employees, bool fix) {
    VerifyEmpLastCheck(employees, fix);
    DBMgr::IDBFileMgr* file = DBMgr::DBManager::GetActiveFileMgr();
    if (!file || file->GetKind() != DBMgr::DatabaseFile) return true;
    return VXPayrollYTDVerifier(fix).Execute(employees).Succeeded();
}

bool VerifyEmpAddress(bool fix) {
    ForEachEmployee([fix](CPayrollEmployee& employee) {
        if (AddressLinesMatch(employee)) return;
        const bool fixed = fix && RewriteAddressLines(employee);
        ProblemCheckpoint(HERE).LogProblem(
            ProblemCheckpoint::WrongAddressLines,
            fixed ? ProblemCheckpoint::AddressFixed : ProblemCheckpoint::AddressNotFixed, employee.GetRecNum(),
            employee.GetName());
    });
    return false;
}
