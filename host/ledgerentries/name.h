#pragma once
// Names: customers with their jobs, vendors, employees and other names, all in one list. An employee is a name of type
// EmployeeName with an additional table (see CPayrollEmployee).
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"
#include "host/recordstore/element.h"
#include "host/recordstore/lists.h"

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

// Flags that only employees use; 0 means that the field is required.
struct EmpType {
    std::uint8_t phoneExcused = 0;
    std::uint8_t emailExcused = 0;
};

struct CustomValue {
    std::int32_t index = 0; // of its definition, 0 to 29
    std::string text;
};

// The bank account to which a vendor is paid by direct deposit.
struct VendorDirectDepositAccount {
    std::string payeeReference; // up to 41 characters
    std::uint8_t sendEmail = 0;
    std::int32_t bankAccountId = 0;
    std::string bankAccountGuid;
    std::string referenceName;
    std::string routingNumber;
    std::string accountNumber;
    std::int16_t accountType = 1;
};

struct NameRecord : ListRecord, EmpType {
    // Field widths in characters.
    static constexpr std::int32_t nameWidth = 57, firstWidth = 25, middleWidth = 5, lastWidth = 25, initialsWidth = 3;
    static constexpr std::int32_t taxIdWidth = 15, addressLineWidth = 41, cityWidth = 31, zipWidth = 13;

    std::int16_t type = CustomerName;
    std::string salutation;
    std::string first;
    std::string middle;
    std::string last;
    std::string initials;
    std::string printAs;
    std::string taxId; // as entered, with or without hyphens
    std::string email;
    std::string phone1;
    std::string phone2;
    std::string mobile;
    std::string fax;
    std::string pager;
    std::string billPayAccount;
    std::string noteOrAccount;
    std::string street1;
    std::string street2;
    std::string city;
    std::string zip;
    VxEnumerations::StateType state = 0;
    std::string country;
    std::string address1; // the lines of the printed address, stored in addition to its fields
    std::string address2;
    std::string address3;
    std::string address4;
    std::uint8_t is1099Vendor = 0;
    std::vector<CustomValue> customValues;
    std::vector<VendorDirectDepositAccount> directDeposit; // none or one

    static const RecordTable<NameRecord>& Table();
};
extern template class Stored<NameRecord>;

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
    const EmpType* GetEmpDataPtr() const;                              // null unless the name is an employee
    const VendorDirectDepositAccount* GetDirectDepositAccount() const; // null when none

    Util::TString GetCustomFieldValue(std::int32_t index) const;
    void SetCustomFieldValue(std::int32_t index, Util::TextView text, ChangeCallback* = nullptr);

    // Error codes of the two checks below.
    static constexpr std::int32_t taxIdNotValid = 7010, birthDateNotValid = 7011, taxIdTaken = 7013;

    static Util::TString GetDigitsOnly(Util::TextView text);
    // Returns a negative value on failure and sets `code`. With taxIdTaken, `detail` is the other employee's name.
    std::int32_t IsTaxIDValidAndUnique(Util::TextView taxId, std::int32_t& code, Util::TString& detail) const;
    std::int32_t ValidateDobAndCheckIfInFuture(DateType32 birthDate, std::int32_t& code) const; // negative on failure

    // Direct access to the fields, including those that have no setter.
    const NameRecord& Fields() const { return *m_name; }
    NameRecord& EditFields() { return m_name.Edit(); }

protected:
    struct NotStarted {};
    explicit CName(NotStarted) {} // for derived records, which call Start themselves

    RecordPart* Part(std::int32_t index) override { return index == 0 ? &m_name : nullptr; }
    std::int32_t NameWidth() const override { return NameRecord::nameWidth; }
    void SetItemType(std::int16_t type) override { SetType(type); }

    Stored<NameRecord> m_name;
};

EdListTag* GetNameListPtr();

// "Last, First M" or "First M Last".
Util::TString NameMerge(Util::TextView first, Util::TextView mi, Util::TextView last, bool byLastName);
void NameSplit(Util::TextView name, Util::TString& first, Util::TString& mi, Util::TString& last); // accepts both forms
// Returns another name record with the same name, or an invalid object if there is none.
CName FindDuplicateName(const CName& name);

#pragma GCC visibility pop
