#pragma once
// The provider's staff at work on one company's account at the local service. The company gets each change with its
// next update:
//
//     host::Staff staff(service, userId);
//     const std::int64_t employee = staff.AddEmployee("Ann", "Lee");
//     staff.VoidPaycheck(3);
//
// Everything is stored in the service's folder, so a test of the program can start a LocalService on "STATE/service"
// between two steps. IDs are service IDs, as in ServiceHoldings; dates read "2026-01-31". A change that the service
// refuses throws std::runtime_error with the reason.
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>

class OEDataObj;

namespace host {

class LocalService;

class Staff {
public:
    Staff(LocalService& service, std::string userId) : m_service(service), m_userId(std::move(userId)) {}

    // These two take an OEEmployeeMod, OEPayrollItemMod, OEPayCheckMod or OEPayrollTxMod; Change also takes an
    // OECompanyInfoMod. Add returns the new ID, and copies what the record lacks from the one with the ID `model`.
    std::int64_t Add(const OEDataObj& record, std::int64_t model = 0);
    void Change(const OEDataObj& record); // needs its ID; what it lacks stays as it was

    void SetLegalName(const std::string& name);
    void SetPlan(std::int32_t agreementSubtype);
    void StartTaxService(const std::string& date); // makes it active from that day on

    std::int64_t AddEmployee(const std::string& first, const std::string& last);
    void RenameEmployee(std::int64_t id, const std::string& first, const std::string& last);
    void DeleteEmployee(std::int64_t id); // refused while a record at the service uses it

    std::int64_t AddItem(const std::string& name, std::int64_t model);
    void RenameItem(std::int64_t id, const std::string& name);
    void DeleteItem(std::int64_t id); // refused while a record at the service uses it

    // A copy of another paycheck, without check number. The service withdraws nothing for it.
    std::int64_t AddPaycheck(const std::string& date, std::int64_t model);
    void VoidPaycheck(std::int64_t id);
    void SetPaycheckMemo(std::int64_t id, const std::string& memo);
    void SetCheckNumber(std::int64_t id, const std::string& number);

    // A liability adjustment of the company for one payroll item.
    std::int64_t AddAdjustment(const std::string& date, std::int64_t item, std::int64_t cents);
    void SetTransactionMemo(std::int64_t id, const std::string& memo);
    void DeleteTransaction(std::int64_t id);
    // Pays the paycheck's direct deposits back to the company. Returns the ID of that payroll transaction.
    std::int64_t ReturnDeposit(std::int64_t paycheck, const std::string& date, const std::string& reason);

    // The warning comes with the response to the next payroll data that the service accepts with the PIN.
    void Warn(const std::string& title, const std::string& body);

private:
    // Returns the ID in the response, or 0 if it has none.
    std::int64_t Run(std::string_view command, std::initializer_list<std::string_view> arguments);

    LocalService& m_service;
    std::string m_userId;
};

} // namespace host
