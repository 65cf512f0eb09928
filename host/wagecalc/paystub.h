#pragma once
// The contents of one paycheck's paystub, used by uploads, messages and printing.
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

class CCPayItem;
class CPaycheck;

#pragma GCC visibility push(default)

enum class PaystubSection { None, Earnings, PreTax, AdjustNet, Tax, Deposit, NonTaxCompany, TaxCompany };

PaystubSection PaystubSectionOf(const CCPayItem& item);
const char* PaystubCategoryName(PaystubSection section); // "EarningItem"; "" for None

struct PaystubAddress {
    std::array<Util::TString, 5> lines;
};

struct PaystubEmployeeInfo {
    Util::TString uniqueId;
    Util::TString firstName;
    Util::TString middleName;
    Util::TString lastName;
    PaystubAddress address;
    Util::TString ssn; // only its last four digits
    Util::TString federalFilingStatus;
    std::int16_t federalFilingStatusCode = 0;
    Util::TString stateFilingStatus;
    std::int16_t stateFilingStatusCode = 0;
    std::int16_t federalAllowances = 0;
    std::int16_t stateAllowances = 0;
    BalType federalExtra;
    BalType stateExtra;
    Util::TString taxFilingState;
    std::int32_t createTimeStamp = 0;
    std::int32_t modTimeStamp = 0;
    BalType federalClaimDependents;
    BalType federalOtherIncome;
    BalType federalDeductions;
    bool federalMultipleJobs = false;
    Util::TString federalW4Preference; // "1" or "2", the kind of form
};

struct PaystubEmployerInfo {
    Util::TString name;
    PaystubAddress address;
    Util::TString agencyId;
    Util::TString nameAddressFederalId;
};

struct PaystubPayPeriod {
    DateType32 begin;
    DateType32 end;
    DateType32 checkDate;
};

struct PaystubLineItem {
    Util::TString name;
    Util::TString quantityAmount;
    Util::TString quantityTime;
    BalType rate;
    BalType currentAmount;
    BalType yearToDateAmount;
    BalType incomeSubjectToTax;
    BalType wageBase;
    bool employeePaid = false;
    Util::TString uniqueId;
    Util::TString accountName;
};

struct PaystubDirectDepositLineItem {
    Util::TString name;
    BalType amount;
    Util::TString uniqueId;
    Util::TString accountName;
    Util::TString bankName;
    Util::TString routingNumber;
    Util::TString accountNumber;  // only its last four digits
    std::int16_t accountType = 0; // a DepositAccountKind
};

struct PaystubPaidTimeOffLineItem {
    Util::TString name;
    Util::TString available;
    Util::TString yearToDateUsed;
    Util::TString uniqueId;
    Util::TString accountName;
};

namespace EmployeeManagement {

class IExportablePaystub {
public:
    virtual ~IExportablePaystub() = default;
    virtual bool IsValid() const = 0;
    virtual std::int32_t GetPaycheckID() const = 0; // at the payroll service
    virtual Util::TString GetUniqueID() const = 0;
    virtual Util::TString GetCheckNumber() const = 0;
    virtual std::int32_t GetCreateTimeStamp() const = 0;
    virtual std::int32_t GetModTimeStamp() const = 0;
    virtual void GetEmployeeInfo(PaystubEmployeeInfo& info) const = 0;
    virtual void GetEmployerInfo(PaystubEmployerInfo& info) const = 0;
    virtual void GetPayPeriod(PaystubPayPeriod& period) const = 0;
    virtual BalType GetGrossPay() const = 0;
    virtual BalType GetYTDGrossPay() const = 0;
    virtual BalType GetNetPay() const = 0;
    virtual BalType GetYTDNetPay() const = 0;
    virtual BalType GetAdjustedNetPay() const = 0;
    virtual BalType GetYTDAdjustedNetPay() const = 0;
    virtual BalType GetTaxes() const = 0;
    virtual BalType GetYTDTaxes() const = 0;
    virtual BalType GetPreTaxDeductions() const = 0;
    virtual BalType GetYTDPreTaxDeductions() const = 0;
    virtual void GetEarningsLineItems(std::vector<PaystubLineItem>& items) const = 0;
    virtual void GetPreTaxDeductionLineItems(std::vector<PaystubLineItem>& items) const = 0;
    virtual void GetAdjNetPayLineItems(std::vector<PaystubLineItem>& items) const = 0;
    virtual void GetTaxLineItems(std::vector<PaystubLineItem>& items) const = 0;
    virtual void GetDirectDepositLineItems(std::vector<PaystubDirectDepositLineItem>& items) const = 0;
    virtual void GetNonTaxCompanyContributionLineItems(std::vector<PaystubLineItem>& items) const = 0;
    virtual void GetTaxCompanyContributionLineItems(std::vector<PaystubLineItem>& items) const = 0;
    virtual void GetPaidTimeOffLineItems(std::vector<PaystubPaidTimeOffLineItem>& items) const = 0;
    virtual void GetUserMessages(std::vector<Util::TString>& messages) const = 0;
    virtual void GetCompanyMessages(std::vector<Util::TString>& messages) const = 0;
};

// The paystub of a stored paycheck, its payee and the company's preferences. It also lists the items that only
// earlier paychecks of the year had.
class ExportablePaystubImpl final : public IExportablePaystub {
public:
    explicit ExportablePaystubImpl(CPaycheck* paycheck);
    ~ExportablePaystubImpl() override;

    bool IsValid() const override; // paycheck and payee are valid
    std::int32_t GetPaycheckID() const override;
    Util::TString GetUniqueID() const override;
    Util::TString GetCheckNumber() const override; // "" while the check is to be printed
    std::int32_t GetCreateTimeStamp() const override;
    std::int32_t GetModTimeStamp() const override;
    void GetEmployeeInfo(PaystubEmployeeInfo& info) const override;
    void GetEmployerInfo(PaystubEmployerInfo& info) const override;
    void GetPayPeriod(PaystubPayPeriod& period) const override;
    BalType GetGrossPay() const override;
    BalType GetYTDGrossPay() const override;
    BalType GetNetPay() const override; // before direct deposit
    BalType GetYTDNetPay() const override;
    BalType GetAdjustedNetPay() const override;
    BalType GetYTDAdjustedNetPay() const override;
    BalType GetTaxes() const override;
    BalType GetYTDTaxes() const override;
    BalType GetPreTaxDeductions() const override;
    BalType GetYTDPreTaxDeductions() const override;
    void GetEarningsLineItems(std::vector<PaystubLineItem>& items) const override;
    void GetPreTaxDeductionLineItems(std::vector<PaystubLineItem>& items) const override;
    void GetAdjNetPayLineItems(std::vector<PaystubLineItem>& items) const override;
    void GetTaxLineItems(std::vector<PaystubLineItem>& items) const override;
    void GetDirectDepositLineItems(std::vector<PaystubDirectDepositLineItem>& items) const override;
    void GetNonTaxCompanyContributionLineItems(std::vector<PaystubLineItem>& items) const override;
    void GetTaxCompanyContributionLineItems(std::vector<PaystubLineItem>& items) const override;
    void GetPaidTimeOffLineItems(std::vector<PaystubPaidTimeOffLineItem>& items) const override;
    void GetUserMessages(std::vector<Util::TString>& messages) const override;
    void GetCompanyMessages(std::vector<Util::TString>& messages) const override;

    void SetPaystubMessage(Util::TextView message); // sets the company's message

private:
    struct Content;
    std::unique_ptr<Content> m_content;
};

} // namespace EmployeeManagement

#pragma GCC visibility pop
