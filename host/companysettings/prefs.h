#pragma once
// The open company's preferences. One object serves the whole process: it may be fetched before any file is open,
// and everything in it is empty while none is.
//
// Getters read the company file each time, so that another user's change is seen at once. What is set here is known
// to this process only, until PrefsWriteAll writes the fields that were set, and no others.
#include "host/corekit/baltype.h"
#include "host/corekit/timetype.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"

#include <array>
#include <cstdint>

#pragma GCC visibility push(default)

// What a new employee starts with.
struct EmpTemplate {
    std::int16_t payPeriod = 26; // periods a year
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

    // Named texts of the company, "" when never written. Writing throws a standard exception when it fails.
    Util::TString ReadDBPreferences(Util::TextView name) const;
    void WriteDBPreferences(Util::TextView name, Util::TextView value);
};

PrefsTag* PrefGetPrefHandle();
PrefsTag* GetPreferences();

enum PrefReadTag : std::int32_t {
    PrefGroupCompany = 2, // the fields that were set on PrefsTag
    PrefGroupOnline = 7,  // written after an exchange; holds nothing that is not stored yet
};
// False = a field was not stored; it has the file's value again.
bool PrefsWriteAll(std::int32_t group);

// For tests: from now on the functions that give a preferences object answer null, or give it again.
void HidePreferences(bool hide);
bool PreferencesAreHidden();

// --- payroll on and off, currency

bool PayrollIsIntegrated();
// Stores the payroll setting that its caller has just set, and refreshes the menus. False = not stored.
bool VXPayChangePreference(std::int16_t on, const void* form, bool directDepositOnly);
void VXPaySetMenuState();
bool IsHomeCurrencyUSD();

// Other windows of the application.
bool AnyWindowsOpenSpecial(std::int32_t);
bool PrefCloseAllWindows(std::int32_t, std::int32_t);

// The payroll preferences while the user edits them; state 2 = payroll is on.
class PayEdit {
public:
    explicit PayEdit(std::int32_t state = 0) : m_state(state) {}
    std::int32_t GetPayrollState() const { return m_state; }
    void SetPayrollState(std::int32_t state) { m_state = state; }

private:
    std::int32_t m_state;
};

#pragma GCC visibility pop
