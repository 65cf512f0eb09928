#include "rules/elemphrcomponent.h"

#include "host/ledgerentries/resources.h"
#include "host/recordstore/component.h"
#include "host/wagecalc/employee.h"
#include "resources/picklists.h"

#include <algorithm>
#include <cstdint>
#include <new>

namespace {

// The host's numbers for dictionaries, components, data sources and presentations.
constexpr std::int32_t employeeDictionary = 5, supervisorDictionary = 2;
constexpr std::int32_t hrComponentType = 5;
constexpr std::int32_t fromRecordField = 1;
constexpr std::int16_t lastDayWorkedField = 66;
enum Presentation : std::int32_t { AsValue = 2, AsChoiceList = 5, AsRecordReference = 6 };
constexpr std::int32_t entryOptions = 14; // the same for all HR fields

struct HrField {
    const char* name;
    std::int32_t entry;
    ElDataType type;
    std::int32_t position; // in the HR data block, in bytes
    std::int32_t size;
    std::int16_t choiceList = 0;
    std::int16_t sourceField = 0; // set if the value comes from a field of the record instead of the block
};

constexpr std::int32_t highestEntry = 35; // entry 15 is not used

// In the order of registration.
constexpr HrField hrFields[] = {
    {"Marital Status", 32, ElChoice, 596, 4, pick::MaritalStatus::Id},
    {"US Citizen", 24, ElChoice, 564, 4, pick::YesOrNo::Id},
    {"Ethnicity", 17, ElText, 399, 32},
    {"Disabled", 25, ElChoice, 568, 4, pick::YesOrNo::Id},
    {"Disability Description", 18, ElText, 431, 42},
    {"I9 On File", 27, ElChoice, 576, 4, pick::YesOrNo::Id},
    {"I9 Expiration Date", 5, ElDate, 24, 4},
    {"US Veteran", 26, ElChoice, 572, 4, pick::YesOrNo::Id},
    {"Military Status", 29, ElChoice, 584, 4, pick::MilitaryStatus::Id},
    {"Emergency Name (1)", 7, ElText, 36, 42},
    {"Emergency Phone (1)", 9, ElText, 120, 22},
    {"Emergency Relation (1)", 30, ElChoice, 588, 4, pick::EmergencyRelation::Id},
    {"Emergency Name (2)", 8, ElText, 78, 42},
    {"Emergency Phone (2)", 10, ElText, 142, 22},
    {"Emergency Relation (2)", 31, ElChoice, 592, 4, pick::EmergencyRelation::Id},
    {"Original Hire Date", 1, ElDate, 8, 4},
    {"Adjusted Service Date", 4, ElDate, 20, 4},
    {"Part-Time/Full-Time", 28, ElChoice, 580, 4, pick::WorkingTime::Id},
    {"Exempt Status", 33, ElChoice, 600, 4, pick::OvertimeStatus::Id},
    {"Key Employee", 23, ElChoice, 560, 4, pick::YesOrNo::Id},
    {"Job Title", 13, ElText, 228, 42},
    {"Supervisor", 34, ElRecord, 624, 1880},
    {"Department", 16, ElText, 367, 32},
    {"Job Description", 14, ElText, 270, 65},
    {"Target Bonus", 35, ElAmount, 2504, 9},
    {"Compensation Effective Date", 6, ElDate, 28, 4},
    {"Last Day Worked", 2, ElDate, 12, 4, 0, lastDayWorkedField},
    {"Last Day on Benefits", 3, ElDate, 16, 4},
    {"Termination Type", 12, ElText, 196, 32},
    {"Termination Reason", 11, ElText, 164, 32},
    {"Rehire", 20, ElChoice, 548, 4, pick::YesOrNo::Id},
    {"Protest Unemployment", 21, ElChoice, 552, 4, pick::YesOrNo::Id},
    {"Severance Paid", 22, ElChoice, 556, 4, pick::YesOrNo::Id},
    {"Severance Description", 19, ElText, 473, 42},
};

class ElEmpHrComponent : public CElComponent {
public:
    ElEmpHrComponent()
        : CElComponent(employeeDictionary, hrComponentType, highestEntry, GetVXListsInstance(), GetNameListPtr(), 1) {}

    void* GetDataBlock(CAbstractEdListElement* element) override {
        CPayrollEmployee* const employee = CPayrollEmployee::DownCast(element);
        return employee ? employee->GetHrData() : nullptr;
    }

    bool InitEntries() override {
        return std::ranges::all_of(hrFields, [this](const HrField& field) { return Register(field); });
    }

private:
    bool Register(const HrField& field) {
        const bool isRecord = field.type == ElRecord;
        const Presentation presentation = isRecord ? AsRecordReference : field.choiceList ? AsChoiceList : AsValue;
        const std::int32_t source = field.sourceField ? fromRecordField : std::int32_t{ElFromDataBlock};
        return InitEntry(field.entry, field.type, source, field.sourceField, field.position, field.size, presentation,
                         isRecord ? supervisorDictionary : 0, field.choiceList, 0, entryOptions, field.name, "");
    }
};

} // namespace

void HrRegisterEmployeeComponent() {
    if (auto* const component = new (std::nothrow) ElEmpHrComponent) ElDictRegisterComponent(component);
}
