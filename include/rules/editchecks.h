#pragma once
// The checks that a host runs before the user edits data that the payroll service manages. Unless noted otherwise, a
// check returns true, or a negative code, if the edit is restricted, and shows the reason itself. Checks marked
// "silent" leave the message to the caller. See restrictiongate.h for when restrictions apply at all, and
// paycheckrules.h for dates and voids.
#include "api.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"
#include "host/journalengine/views.h"
#include "host/windows/results.h"

#include <cstdint>

class CCalcPayItem;
class CCPayItem;
class CName;
class CPayrollEmployee;
class PayEdit;
class PrefsTag;
class TransTag;
struct FormMgrTag;
struct TEditTag;

inline constexpr HRESULT RESTRICTED_TABLE_LINE = static_cast<HRESULT>(0x800410B1u);
inline constexpr HRESULT RESTRICTED_W2_TRACKING = static_cast<HRESULT>(0x80041300u);
inline constexpr HRESULT RESTRICTED_STATE = static_cast<HRESULT>(0x80041301u);
inline constexpr HRESULT RESTRICTED_TAXABILITY = static_cast<HRESULT>(0x8004130Cu);
inline constexpr HRESULT RESTRICTED_RETIREMENT_LINE = static_cast<HRESULT>(0x8004442Eu); // the 401(k) provider sets it

// --- the company

// Restricts a company while another copy of its file has had a later exchange, if it has the tax service or has applied
// for it. Support cannot suspend this. With a 401(k) plan whose recovery is switched on, it restricts while the tax
// service is active and not suspended by support, or, with `countDirectDeposit`, while direct deposit is active.
// Without such a plan, a company with direct deposit alone learns only from its next update which paychecks a restored
// backup lacks.
PAYROLL_API std::uint8_t PSRestrictTokenOutOfSynch(std::uint8_t countDirectDeposit);
PAYROLL_API std::uint8_t PSRestrictInterviewPayrollTab();
PAYROLL_API std::uint8_t PSRestrictPayrollPref(PayEdit* edit); // turns payroll back on when it restricts
PAYROLL_API void PSRestrictTerminatedFile();                   // has no effect
// An empty ID is always refused; any other only with `isChange`.
PAYROLL_API std::uint8_t PSRestrictCompanyInfoEmployerID(const char* id, std::uint8_t isChange);
PAYROLL_API std::uint8_t PSRestrictCompanyInfoLegalAddress(const char* street1, const char* street2, const char* city,
                                                           VxEnumerations::StateType state, const char* zip,
                                                           VxEnumerations::CountryType country);

// Fields of the host's company information form.
namespace LegalField {
enum : std::int16_t {
    Name = 5013,
    Street1 = 5017,
    Street2 = 5018,
    City = 5019,
    State = 5020,
    Zip = 5021,
    Country = 5022
};
}
// `value` is the number of a state or country, and for the other fields the address of a text.
PAYROLL_API std::uint8_t PSRestrictCompanyLegalNameAddressChange(std::int16_t field, std::int64_t value,
                                                                 PrefsTag* stored);
PAYROLL_API std::int32_t PSRestrictExcludedStates(VxEnumerations::StateType state);

// --- tax forms that the service files

PAYROLL_API std::uint8_t PSRestrictFedFormDate(DateType32 date);
PAYROLL_API std::uint8_t PSRestrictForm940Year(std::int16_t year);
PAYROLL_API std::uint8_t PSRestrictForm941Date(DateType32 date);
PAYROLL_API std::uint8_t PSRestrictFormW2YearPick(std::int16_t year); // silent
PAYROLL_API void PSRestrictFormW2Message();                           // the message for it

// --- imports: the checks are silent, and PSRestrictImportEnd warns once if any of them has restricted

PAYROLL_API std::uint8_t PSRestrictImportPayrollItem();
PAYROLL_API std::uint8_t PSRestrictImportPayrollEmployee();
PAYROLL_API std::uint8_t PSRestrictImportTransactionType(std::uint16_t type);
PAYROLL_API std::uint8_t PSRestrictImportEnd(); // always returns false

// --- employees

PAYROLL_API std::uint8_t PSRestrictEditBeforeChangeNameType();
PAYROLL_API std::uint8_t PSRestrictQuickAddEmployee();
PAYROLL_API std::uint8_t PSRestrictEmployeeAddress(CPayrollEmployee& employee);
// `field` is that of the host's tax form for employees. A new employee only gets a warning.
PAYROLL_API std::uint8_t PSRestrictEmployeeExemptStatus(std::int16_t field, CName* employee);
PAYROLL_API std::uint8_t PSRestrictEmployeeHireReleaseDates(DateType32 hired, DateType32 released);
PAYROLL_API std::uint8_t PSRestrictEmployeeNameChange(std::uint8_t changed);                 // only warns
PAYROLL_API std::uint8_t PSRestrictEmployeeSSNChange(std::uint8_t changed, const char* ssn); // only warns
PAYROLL_API std::uint8_t PSRestrictEmployeeSSNNotEmpty(const char* ssn);
PAYROLL_API std::uint8_t PSRestrictEmployeeState(CName* employee, VxEnumerations::EmployeeTypeType type,
                                                 VxEnumerations::StateType state);
PAYROLL_API std::uint8_t PSRestrictLocalTaxState();      // silent
PAYROLL_API std::uint8_t PSRestrictStatutoryFWHStatus(); // silent

// --- payroll items

PAYROLL_API std::uint8_t PSAllowTaxabilityConfirmation(CCPayItem* item); // silent; returns true if it is allowed
PAYROLL_API std::uint8_t PSRestrictChangePayItemStateID(CCPayItem* item, std::uint8_t); // `item` has the old ID
// Checks the state ID that is typed in the host's payroll item form.
PAYROLL_API std::uint8_t PSRestrictNonEmptyPayItemStateID(CCPayItem* item, FormMgrTag* form);
// For a change to whether `other` counts towards the gross of `tax`.
PAYROLL_API std::uint8_t PSRestrictGrossAffectsPItem(const CCPayItem* tax, const CCPayItem* other);
PAYROLL_API std::uint8_t PSRestrictMergePayrollItems(const CCPayItem&, const CCPayItem&);
PAYROLL_API std::uint8_t PSRestrictPItemDefaultTaxabilityButton(CCPayItem* item); // silent
// The last two arguments are passed on to IsTaxabilitySetToDefault.
PAYROLL_API std::int32_t PSRestrictPItemTaxability(const CCPayItem* item, const CCPayItem* tax, std::uint16_t row,
                                                   std::uint8_t affects);
PAYROLL_API std::int32_t PSRestrictPItemW2Tracking(CCPayItem* item);
PAYROLL_API std::uint8_t PSRestrictW2TrackingForPayItemType(PayItemTypeType type, W2TrackingTypeType tracking);

// --- paychecks and other payroll transactions

PAYROLL_API std::uint8_t PSRestrictTEditCanNew(); // silent
// Restricts while the service has not acknowledged the employee's last paycheck, unless that has the same date.
PAYROLL_API std::uint8_t PSRestrictCreatePaycheck(const CName& employee, const DateType32& date, std::uint8_t show);
PAYROLL_API std::uint8_t PSRestrictPaycheck(std::int16_t field, TEditTag* edit); // a field of the host's paycheck form
PAYROLL_API std::int32_t PSRestrictPaycheckTableEdit(CCalcPayItem* line, const DateType32& date); // silent
PAYROLL_API std::uint8_t PSRestrictSentTransactions(TEditTag* edit);

// --- liabilities and year-to-date amounts

PAYROLL_API void PSMemLiabCheckUseWarn(const char* name);   // always warns; `name` may be null or ""
PAYROLL_API std::uint8_t PSRestrictMemorizeLiabCheck();     // silent
PAYROLL_API std::uint8_t PSRestrictUseMemorizedLiabCheck(); // silent
// Whether the tax service handles this item in the quarter of the date; silent. That includes the payroll of the
// company's first upload, whose taxes the service does not pay. So the company pays what is still owed for the quarter
// in which the tax service has started and the next one, once none of their paychecks waits to be sent.
PAYROLL_API std::uint8_t PSRestrictPayLiabPayItem(const CCPayItem& item, DateType32 date);
PAYROLL_API std::uint8_t PSRestrictEditLiabAdjust(TEditTag* edit, LiabAdjustTypeType type, DateType32 date,
                                                  CCalcPayItem** items, std::int16_t count); // silent
PAYROLL_API std::uint8_t PSRestrictLiabAdjustTable(CCPayItem* item, DateType32 date);
PAYROLL_API std::uint8_t PSRestrictThruDate(DateType32 oldDate, DateType32 newDate, TransTag* transaction);
PAYROLL_API std::int32_t PSRestrictEmpYTDTable(CCPayItem* item, const DateType32& date); // silent
PAYROLL_API std::uint8_t PSRestrictYTDDate(const DateType32& oldDate, const DateType32& newDate);
