#pragma once
// The open company's preferences. One object serves the whole process: it may be fetched before any file is open,
// and everything in it is empty while none is.
//
// Getters read the company file each time, so that another user's change is seen immediately. A value that is set is
// visible only in this process until PrefsWriteAll writes it. Fields that were not set are not written.
#include "host/corekit/baltype.h"
#include "host/corekit/timetype.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"

#include <array>
#include <cstdint>

#pragma GCC visibility push(default)

enum PayrollSettingValue : std::int32_t { PayrollOff = 0, PayrollOn = 2 };
enum StreetAddressChoice : std::uint8_t { StreetNotChosen = 0, StreetSameAsMailing = 1, StreetSeparate = 2 };

// A pay period is stored as the number of periods per year.
enum PayFrequency : std::int16_t {
    PaidYearly = 1,
    PaidQuarterly = 4,
    PaidMonthly = 12,
    PaidSemimonthly = 24,
    PaidBiweekly = 26,
    PaidWeekly = 52,
    PaidDaily = 365,
};

// The defaults for a new employee.
struct EmpTemplate {
    std::int16_t payPeriod = PaidBiweekly;
    VxEnumerations::StateType stateLived{};
    VxEnumerations::StateType stateWorked{};
    std::int32_t fedFilingStatus = 0;
    std::uint8_t subjectToSSEC = 1;
    std::uint8_t subjectToMCARE = 1;
    std::uint8_t subjectToFUTA = 1;
    std::uint8_t subjectToAEIC = 0;
    std::uint8_t usesTimeData = 0;
    std::int16_t sickAccrualType = 0;
    std::uint8_t clearSick = 0;
    TimeType sickHrsRate;
    TimeType sickLimit;
    std::int16_t vacAccrualType = 0;
    std::uint8_t clearVacation = 0;
    TimeType vacationHrsRate;
    TimeType vacationLimit;
};

class PrefsTag {
public:
    using StateType = VxEnumerations::StateType;
    using CountryType = VxEnumerations::CountryType;
    using AddressLines = std::array<Util::TString, 5>;

#define VALUE(Type, Name)   \
    Type Get##Name() const; \
    void Set##Name(Type value);
#define TEXT(Name, Width)            \
    Util::TString Get##Name() const; \
    void Set##Name(Util::TextView text);
#include "host/companysettings/prefsfields.inc"
#undef VALUE
#undef TEXT

    void GetCompanyTaxID(char (&out)[128]) const; // the federal employer ID
    AddressLines GetAddressLines() const;         // as printed
    void SetAddressLines(const AddressLines& lines);
    void CopyFromEmpTemplate(EmpTemplate& into) const;
    void CopyToEmpTemplate(const EmpTemplate& from);

    // Read and write the company's named texts. One that was never written reads as "". A failed write throws a
    // standard exception.
    Util::TString ReadDBPreferences(Util::TextView name) const;
    void WriteDBPreferences(Util::TextView name, Util::TextView value);
};

PrefsTag* PrefGetPrefHandle();
PrefsTag* GetPreferences();

enum PrefReadTag : std::int32_t {
    PrefGroupCompany = 2, // the fields that were set on PrefsTag
    PrefGroupOnline = 7,  // written after an exchange; never has unsaved values
};
// Returns false if a field was not stored; that field reverts to the file's value.
bool PrefsWriteAll(std::int32_t group);

// For tests: while `hide` is true, the functions that return a preferences object return null.
void HidePreferences(bool hide);
bool PreferencesAreHidden();

// --- payroll on and off, currency

bool PayrollIsIntegrated();
// Stores the payroll setting that the caller has just set. Returns false if the write fails.
bool VXPayChangePreference(std::int16_t on, const void* form, bool directDepositOnly);
void VXPaySetMenuState();
bool IsHomeCurrencyUSD();

// Check for and close the application's other windows.
bool AnyWindowsOpenSpecial(std::int32_t);
bool PrefCloseAllWindows(std::int32_t, std::int32_t);

// The payroll preferences while the user edits them. The state is a PayrollSettingValue.
class PayEdit {
public:
    explicit PayEdit(std::int32_t state = PayrollOff) : m_state(state) {}
    std::int32_t GetPayrollState() const { return m_state; }
    void SetPayrollState(std::int32_t state) { m_state = state; }

private:
    std::int32_t m_state;
};

#pragma GCC visibility pop
