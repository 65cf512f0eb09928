#pragma once
// Names: customers with their jobs, vendors, employees and other names, all in one list. An employee is a name of type
// 2 with a further table (see CPayrollEmployee).
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"
#include "host/recordstore/element.h"

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

enum NameType : std::int16_t { CustomerName = 0, VendorName = 1, EmployeeName = 2 }; // others: other names

// The employee's own two flags: 0 = the field is required.
struct EmpType {
    std::uint8_t phoneExcused = 0;
    std::uint8_t emailExcused = 0;
};

struct CustomValue {
    std::int32_t index = 0; // of its definition, 0 to 29
    std::string text;
};

// Where a vendor is paid by direct deposit.
struct VendorDirectDepositAccount {
    std::string payeeReference; // 41
    std::uint8_t sendEmail = 0;
    std::int32_t bankAccountId = 0;
    std::string bankAccountGuid;
    std::string referenceName;
    std::string routingNumber;
    std::string accountNumber;
    std::int16_t accountType = 1;
};

struct NameRecord : ListRecord, EmpType {
    std::int16_t type = CustomerName;
    std::string salutation;
    std::string first;    // 25
    std::string middle;   // 5
    std::string last;     // 25
    std::string initials; // 3
    std::string printAs;
    std::string taxId; // 15, as stored, with or without hyphens
    std::string email;
    std::string phone1;
    std::string phone2;
    std::string mobile;
    std::string fax;
    std::string pager;
    std::string billPayAccount;
    std::string noteOrAccount;
    std::string street1; // 41
    std::string street2; // 41
    std::string city;    // 31
    std::string zip;     // 13
    VxEnumerations::StateType state = 0;
    std::string country;
    std::string address1; // the printed address, kept beside its fields; 41 each
    std::string address2;
    std::string address3;
    std::string address4;
    std::uint8_t is1099Vendor = 0;
    std::vector<CustomValue> customValues;
    std::vector<VendorDirectDepositAccount> directDeposit; // none or one

    static const RecordTable<NameRecord>& Table();
};

class CName : public CAbstractEdListElement {
public:
    CName() : CName(0) {}
    explicit CName(std::int32_t record, std::int32_t feature = 1);

    std::int32_t GetListType() const override;

    std::int16_t GetType() const { return m_name->type; }
    void SetType(std::int16_t type) { m_name.Set(&NameRecord::type, type); }
    Util::TString GetSalutation() const { return m_name->salutation; }
    void SetSalutation(Util::TextView text, ChangeCallback* = nullptr);
    Util::TString GetFirst() const { return m_name->first; }
    void SetFirst(Util::TextView text, ChangeCallback* = nullptr);
    Util::TString GetMi() const { return m_name->middle; }
    void SetMi(Util::TextView text, ChangeCallback* = nullptr);
    Util::TString GetLast() const { return m_name->last; }
    void SetLast(Util::TextView text, ChangeCallback* = nullptr);
    Util::TString GetInitials() const { return m_name->initials; }
    void SetInitials(Util::TextView text, ChangeCallback* = nullptr);
    void SplitNameFillInitials(); // from first, middle and last name
    Util::TString GetPrintAs() const { return m_name->printAs; }
    void SetPrintAs(Util::TextView text, std::int16_t variant = 0, ChangeCallback* = nullptr);
    Util::TString GetTaxID() const { return m_name->taxId; }
    void SetTaxID(Util::TextView text, ChangeCallback* = nullptr);

    Util::TString GetEmail() const { return m_name->email; }
    void SetEmail(Util::TextView text, ChangeCallback* = nullptr);
    Util::TString GetTel1() const { return m_name->phone1; }
    void SetTel1(Util::TextView text, ChangeCallback* = nullptr);
    Util::TString GetTel2() const { return m_name->phone2; }
    void SetTel2(Util::TextView text, ChangeCallback* = nullptr);
    Util::TString GetCellularNum() const { return m_name->mobile; }
    Util::TString GetFaxNum() const { return m_name->fax; }
    Util::TString GetPagerNum() const { return m_name->pager; }
    Util::TString GetBillPayAccount() const { return m_name->billPayAccount; }
    void SetBillPayAccount(Util::TextView text, ChangeCallback* = nullptr);
    Util::TString GetNoteOrAccNum() const { return m_name->noteOrAccount; }

    Util::TString GetStreet1() const { return m_name->street1; }
    Util::TString GetStreet2() const { return m_name->street2; }
    Util::TString GetCity() const { return m_name->city; }
    Util::TString GetZip() const { return m_name->zip; }
    Util::TString GetState() const; // the two-letter code, "" when none
    Util::TString GetCountry() const { return m_name->country; }
    Util::TString GetAddr(std::int16_t line) const; // 1 to 4, as stored
    // The address fields, not the stored lines.
    void GetFormalCityStateAddr(Util::TString& street1, Util::TString& street2, Util::TString& city,
                                VxEnumerations::StateType& state, Util::TString& zip) const;

    bool GetIs1099Vendor() const { return m_name->is1099Vendor != 0; }
    const EmpType* GetEmpDataPtr() const;                              // null for a name that is no employee
    const VendorDirectDepositAccount* GetDirectDepositAccount() const; // null when none

    Util::TString GetCustomFieldValue(std::int32_t index) const;
    void SetCustomFieldValue(std::int32_t index, Util::TextView text, ChangeCallback* = nullptr);

    static Util::TString GetDigitsOnly(Util::TextView text);
    // Negative on failure. Code 7010 = not valid, 7013 = another employee has it, whose name is the detail.
    std::int32_t IsTaxIDValidAndUnique(Util::TextView taxId, std::int32_t& code, Util::TString& detail) const;
    std::int32_t ValidateDobAndCheckIfInFuture(DateType32 birthDate, std::int32_t& code) const; // negative likewise

    // The stored struct, for whoever needs a field without a setter.
    const NameRecord& Fields() const { return *m_name; }
    NameRecord& EditFields() { return m_name.Edit(); }

protected:
    struct NotStarted {};
    explicit CName(NotStarted) {} // for derived records, which call Start themselves

    RecordPart* Part(std::int32_t index) override { return index == 0 ? &m_name : nullptr; }
    std::int32_t NameWidth() const override { return 57; }
    void SetItemType(std::int16_t type) override { SetType(type); }

    Stored<NameRecord> m_name;
};

EdListTag* GetNameListPtr();

// "Last, First M" or "First M Last".
Util::TString NameMerge(Util::TextView first, Util::TextView mi, Util::TextView last, bool byLastName);
void NameSplit(Util::TextView name, Util::TString& first, Util::TString& mi, Util::TString& last); // takes both forms
// Another name record with the same name; not valid when there is none.
CName FindDuplicateName(const CName& name);

#pragma GCC visibility pop
