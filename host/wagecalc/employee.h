#pragma once
// An employee: a name plus its payroll data. The record belongs to the name list; its payroll fields are in a separate
// table, under the same record number.
#include "host/corekit/baltype.h"
#include "host/corekit/status.h"
#include "host/corekit/timetype.h"
#include "host/hostbase/enums.h"
#include "host/hostbase/storeddate.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/wagecalc/compliance.h"
#include "host/wagecalc/hrdata.h"
#include "host/wagecalc/payschedule.h"

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

enum AccrualType : std::int16_t {
    AccruesNever = 0,
    AccruesAtYearStart = 1,
    AccruesEveryPaycheck = 2,
    AccruesEveryHour = 3,
};
enum EmploymentType : std::int16_t {
    RegularEmployee = 0,
    OfficerEmployee = 1,
    StatutoryEmployee = 2,
    OwnerWithoutPayData = 3,
};
enum TimeCardUse : std::int16_t { UsesTimeCards = 1, UsesNoTimeCards = 2 };
enum W4Form : std::int16_t { W4FirstForm = 1, W4SecondForm = 2 };

// The federal filing status of an employee who is not subject to federal withholding.
inline constexpr std::int32_t noFederalWithholding = 11;

// A bank account that an employee is paid to. Texts that fill their field have no terminator.
struct DirDepAcctTag {
    char name[32] = {};
    char routingNumber[10] = {};
    char accountNumber[27] = {};
    std::int16_t kind = 0; // a DepositAccountKind
    BalType amount;
};

struct EmployeeRecord {
    using StateType = VxEnumerations::StateType;

    struct Earning {
        std::uint32_t payItem = 0;
        BalType amount;
    };
    struct CustomItem {
        std::uint32_t payItem = 0;
        BalType amount;
        BalType limit;
    };
    struct LocalItem {
        std::uint32_t payItem = 0;
        std::int16_t locality = 0;
        std::string w2LocalName;
        std::int32_t taxVersion = 0;
        std::string misc1, misc2, misc3; // misc3 may have the form "<code>. <county>"
    };

    EmployeeRecord() { SubjectToSWH = SubjectToSUI = SubjectToSDI = 1, FedW4Year = W4FirstForm, StateTaxVersion = -1; }

#define VALUE(Type, Name) Type Name{};
#define QUERIED(Type, Name, Column) Type Name{};
#define OPTIONAL(Type, Name, Column) Type Name{};
#define TEXT(Name, Width) std::string Name;
#define LINK(Class, Name) std::uint32_t Name = 0;
#include "host/wagecalc/employeefields.inc"
#undef VALUE
#undef QUERIED
#undef OPTIONAL
#undef TEXT
#undef LINK
    StateType suiState = 0; // unemployment; applies only while the employee is subject to it
    StateType sdiState = 0; // disability
    std::vector<Earning> earnings;
    std::vector<CustomItem> customItems;
    std::vector<LocalItem> localItems;
    std::vector<DirDepAcctTag> dirDepAccts;

    static const RecordTable<EmployeeRecord>& Table();
};
extern template class Stored<EmployeeRecord>;

class CPayrollEmployee : public CName {
public:
    using StateType = VxEnumerations::StateType;
    static constexpr std::int16_t maxDirDep = 9;

    explicit CPayrollEmployee(std::int32_t record = 0, std::int32_t feature = 1);
    explicit CPayrollEmployee(const CName& name);
    // Returns the element as an employee, or null if it is not one.
    static CPayrollEmployee* DownCast(CAbstractEdListElement* element);

#define VALUE(Type, Name)                               \
    Type Get##Name() const { return m_employee->Name; } \
    void Set##Name(Type value) { m_employee.Set(&EmployeeRecord::Name, value); }
#define QUERIED(Type, Name, Column) VALUE(Type, Name)
#define OPTIONAL(Type, Name, Column) VALUE(Type, Name)
#define TEXT(Name, Width)                                        \
    Util::TString Get##Name() const { return m_employee->Name; } \
    void Set##Name(Util::TextView text) { m_employee.Set(&EmployeeRecord::Name, CutToWidth(text, Width)); }
#define LINK(Class, Name)                                                                  \
    Class Get##Name() const { return Class(static_cast<std::int32_t>(m_employee->Name)); } \
    void Set##Name(const Class& value) { m_employee.Set(&EmployeeRecord::Name, value.GetRecNum()); }
#include "host/wagecalc/employeefields.inc"
#undef VALUE
#undef QUERIED
#undef OPTIONAL
#undef TEXT
#undef LINK

    // Always assigns a new ID. If none is available, the employee is left without one.
    void SetPayrollServiceID();
    void SetRecNum(std::int32_t record) override;

    // --- lists: indexes start at 0; out of range, getters return an empty value and setters do nothing
    std::int16_t GetNumEarnings() const { return static_cast<std::int16_t>(m_employee->earnings.size()); }
    void EarningsInsert(std::int16_t i);
    void EarningsRemove(std::int16_t i);
    CCPayItem GetEarningsPayItem(std::int16_t i) const;
    void SetEarningsPayItem(std::int16_t i, const CCPayItem& item);
    BalType GetEarningsAmount(std::int16_t i) const;
    void SetEarningsAmount(std::int16_t i, BalType amount);

    std::int16_t GetNumCustomItems() const { return static_cast<std::int16_t>(m_employee->customItems.size()); }
    void CustomItemsInsert(std::int16_t i);
    void CustomItemsRemove(std::int16_t i);
    CCPayItem GetCustomItemsPayItem(std::int16_t i) const;
    void SetCustomItemsPayItem(std::int16_t i, const CCPayItem& item);
    BalType GetCustomItemsAmount(std::int16_t i) const;
    void SetCustomItemsAmount(std::int16_t i, BalType amount);
    BalType GetCustomItemsLimit(std::int16_t i) const;
    void SetCustomItemsLimit(std::int16_t i, BalType limit);

    std::int16_t GetNumLocalItems() const { return static_cast<std::int16_t>(m_employee->localItems.size()); }
    void LocalItemsInsert(std::int16_t i);
    void LocalItemsRemove(std::int16_t i);
    CCPayItem GetLocalItemsPayItem(std::int16_t i) const;
    void SetLocalItemsPayItem(std::int16_t i, const CCPayItem& item);
    std::int16_t GetLocalItemsLocality(std::int16_t i) const;
    void SetLocalItemsLocality(std::int16_t i, std::int16_t locality);
    Util::TString GetLocalItemsW2LocalName(std::int16_t i) const;
    void SetLocalItemsW2LocalName(std::int16_t i, Util::TextView text);
    std::int32_t GetLocalItemsTaxVersion(std::int16_t i) const;
    void SetLocalItemsTaxVersion(std::int16_t i, std::int32_t version);
    Util::TString GetLocalItemsLocalMisc1(std::int16_t i) const;
    Util::TString GetLocalItemsLocalMisc2(std::int16_t i) const;
    Util::TString GetLocalItemsLocalMisc3(std::int16_t i) const;
    void SetLocalItemsLocalMisc1(std::int16_t i, Util::TextView text);
    void SetLocalItemsLocalMisc2(std::int16_t i, Util::TextView text);
    void SetLocalItemsLocalMisc3(std::int16_t i, Util::TextView text);

    static std::int16_t GetMaxDirDep() { return maxDirDep; }
    std::int16_t GetNumDirDep() const { return static_cast<std::int16_t>(m_employee->dirDepAccts.size()); }
    void SetNumDirDep(std::int16_t count);
    DirDepAcctTag GetDirDepAcct(std::int16_t i) const;
    void SetDirDepAcct(std::int16_t i, const DirDepAcctTag& account);
    Util::TString GetDirDepBankName(std::int16_t i) const;
    Util::TString GetDirDepRoutingNum(std::int16_t i) const;
    Util::TString GetDirDepAccntNum(std::int16_t i) const;
    std::int16_t GetDirDepAccntType(std::int16_t i) const;

    // --- HR data: one block, whose fields the host's dictionary finds by their position
    void* GetHrData() { return m_hr.Edit().bytes.data(); }
    Util::TString GetHrJobTitle() const;
    void SetHrJobTitle(Util::TextView text);
    Util::TString GetHrEmergencyName1() const;
    Util::TString GetHrEmergencyName2() const;
    Util::TString GetHrEmergencyPhoneNumber1() const;
    Util::TString GetHrEmergencyPhoneNumber2() const;
    std::int32_t GetHrEmergencyRelation1() const;
    std::int32_t GetHrEmergencyRelation2() const;

    // --- derived values
    Util::TString GetSSNStr() const { return GetTaxID(); }
    std::uint8_t GetSubjectToFWH() const { return m_employee->FedFilingStatus != noFederalWithholding; }
    StateType GetSWHState() const { return m_employee->SubjectToSWH ? m_employee->StateLived : 0; }
    StateType GetSUIState() const { return m_employee->SubjectToSUI ? m_employee->suiState : 0; }
    StateType GetSDIState() const { return m_employee->SubjectToSDI ? m_employee->sdiState : 0; }
    void SetSUIState(StateType state) { m_employee.Set(&EmployeeRecord::suiState, state); }
    void SetSDIState(StateType state) { m_employee.Set(&EmployeeRecord::sdiState, state); }
    bool PayItemInUse(const CCPayItem& item) const { return GetDiskItemCount(item) > 0; }
    std::int16_t GetDiskItemCount(const CCPayItem& item) const; // in the three lists
    bool HasPayChecks() const;
    bool HasPayChecksThisYear() const;
    bool HasPayChecksInAPeriod(DateType32 from, DateType32 to) const;
    TimeType CalculateSickAccruedYtd(bool) const; // over this year's paychecks
    // Returns the employee's federal, state or local misc text (0 to 2) for that tax law, as a number.
    std::int32_t GetTaxTableUFN(std::int32_t law, std::int16_t text, DateType32 date) const;
    void GetLocalityName(const CCPayItem& item, char (&out)[132]) const; // the local item's W-2 name

    enum FieldId : std::int16_t {
        EmailField = 1028,
        TaxIdField = 1035,
        BirthDateField = 1037,
        StreetField = 1083,
        HireDateField = 1263,
    };

    // --- operations
    bool LockEmployee(void* form = nullptr);
    // Sets the address and rewrites the address lines that are printed.
    void UpdateAddress(Util::TextView street1, Util::TextView street2, Util::TextView city, StateType state,
                       Util::TextView zip);
    void FillFromEmpTemplate(); // applies the company's defaults for new employees
    // Returns true if all the fields are filled. `ids` is a list of FieldId values that ends with 0.
    bool CheckForMandatoryFields(const std::int16_t* ids) const;
    // Computes the pay period that ends on `end`. If `end` is not set, neither are the results.
    void CalcPayPeriodBegin(DateType32 end, DateType32& begin, DateType32& periodEnd) const;
    void VerifyEmpData(std::int32_t) {}

    // The values that the compliance rules of a state or domain require for the employee. Saving takes effect
    // immediately and replaces the setting with that domain, state and name.
    void GetDomainComplianceSettingData(Util::TextView domain, std::vector<VXComplianceItemSettingGroup>& groups) const;
    Util::Status SaveComplianceItemSetting(Util::TextView domain, Util::TextView state,
                                           const VXComplianceItemSetting& setting, bool);

    // --- formatted values for the employee list message; "" if the field is empty
    Util::TString GetXMLDob() const;
    Util::TString GetXMLHireDate() const;
    Util::TString GetXMLReleaseDate() const;
    Util::TString GetXMLMaskedEmployeeSSN() const; // masks all but the last four digits
    Util::TString GetXMLSickHrsRate() const;
    Util::TString GetXMLSickAccrued() const;
    Util::TString GetXMLSickLimit() const;
    Util::TString GetXMLSickUsed() const;
    Util::TString GetXMLSickYearBeginsOn() const;
    Util::TString GetXMLSickAccrueAfter() const;
    Util::TString GetXMLSickAccrualType() const;
    Util::TString GetXMLVacationHrsRate() const;
    Util::TString GetXMLVacationAccrued() const;
    Util::TString GetXMLVacationLimit() const;
    Util::TString GetXMLVacationUsed() const;
    Util::TString GetXMLVacationYearBeginsOn() const;
    Util::TString GetXMLVacationAccrueAfter() const;
    Util::TString GetXMLVacAccrualType() const;
    Util::TString GetXMLPayScheduleName() const;
    Util::TString GetXMLPaySchedulePayPeriod() const;
    Util::TString GetXMLPayScheduleEndDate() const;
    Util::TString GetXMLPaySchedulePayPeriodDate() const;
    Util::TString GetXMLPayPeriod() const;
    Util::TString GetXMLFilingStatus() const;
    Util::TString GetXMLFederalExtra() const;
    Util::TString GetXMLStateFilingStatus() const;
    Util::TString GetXMLStateExtra() const;

protected:
    RecordPart* Part(std::int32_t index) override {
        return index == 1 ? &m_employee : index == 2 ? &m_hr : CName::Part(index);
    }
    const char* Condition() const override {
        static const std::string condition = "type = " + std::to_string(EmployeeName);
        return condition.c_str();
    }
    bool MatchesCondition() const override { return GetType() == EmployeeName; }

private:
    Stored<EmployeeRecord> m_employee;
    HrPart m_hr;
};

bool VXPEmpHasBeenReleased(const CPayrollEmployee& employee);

#pragma GCC visibility pop
