#pragma once
// Decides whether workers compensation is offered and turned on, keeps the host's menus and commands in step with that,
// and gives access to the experience modification factor. The host itself calculates the premium and prints the
// reports.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/corekit/functor.h"
#include "host/hostbase/dates.h"
#include "service/fsfeatures.h"

#include <array>
#include <cstdint>

class CArguments;
class RateHistory;
class StateReset;
class VXCommandMap;
class WCModFactor;

class PAYROLL_API WorkersCompManager {
public:
    static constexpr FSFeature featureID = FeatureWC;
    static WorkersCompManager* theInstance;
    static WCModFactor* modFactor; // of the open company file

    static WorkersCompManager* GetInstance();
    static void Release(); // before the company file is closed; the manager itself stays

    bool IsAvailable() const; // the edition and the payroll service offer it
    bool IsEnabled() const;   // and the company has turned it on

    // --- menus and commands
    std::uint8_t SetConstrictors(); // once the menus exist; returns 1 if everything was bound
    void UpdateConstrictorStatus(); // after a company file was opened or closed, or its service has changed
    static std::int32_t WorkersCompSetupCmd(const CArguments&, const VXCommandMap*);

    // --- settings. The preference setters return S_OK, or E_FAIL if the value was not stored.
    void Initialize(); // while tracking is on, creates the payroll item for the premium if it is missing
    std::int32_t SetTracking(bool on);
    bool ExcludeOvertimePremium() const;
    std::int32_t SetExcludeOvertimePremium(bool exclude);
    std::uint32_t GetWcWizardStatus() const;     // CPayrollDynPrefs::WcSetupFlag values
    bool SetWcWizardStatus(std::uint32_t flags); // adds them; returns false if they were not stored
    bool WorkersCompHasEverBeenOn() const;

    // --- before paychecks are written
    bool CheckWCSetup(); // offers the setup wizard if it has not been run; returns false if the user chose it
    bool RequirePromptForMissingCode() const;
    bool DisplayMissingCodePrompt() const; // returns false if the user wants to go back

    // --- the experience modification factor. Without an open company file these return a blank rate, the zero date or
    // no entries, and change nothing.
    BalType GetCurrentExpModRate();
    DateType32 GetCurrentExpModRateDate(); // LowDate until an entered rate is in force
    BalType GetNextExpModRate();
    BalType GetExpModRate(DateType32 date);
    // Returns the count, and three arrays that the caller frees with delete[].
    std::int16_t GetExpModRateHistory(DateType32** starts, DateType32** ends, BalType** rates);
    std::int16_t CopyModFactoryRateHistory(RateHistory* into);
    // A future rate replaces the planned one, and a blank rate cancels it. Returns false if the rate could not be
    // stored, is negative or has no date.
    bool SetExpModRate(const BalType& rate, const DateType32& date);
    // The rate windows are not modal.
    void ShowExpModCreateWindow();
    void ShowExpModEditWindow();
    void AddModRateChangedListener(CBFunctor0 listener);
    void RemoveModRateChangedListener(CBFunctor0 listener);
    void DumpRateHistory(); // of the factor and of every code, to the trace log

private:
    struct Constrictor {
        const char* name;
        const char* textWhenTrue;
        const char* textWhenFalse;
        bool (WorkersCompManager::*condition)() const;
        std::uint32_t id = 0;
    };

    WorkersCompManager();
    ~WorkersCompManager();
    WorkersCompManager(const WorkersCompManager&) = delete;
    WorkersCompManager& operator=(const WorkersCompManager&) = delete;

    static WCModFactor* GetModFactor(); // null without an open company file
    // These are evaluated only while a company file is open.
    bool ReportsConditionMet() const;
    bool HideSubmenuConditionMet() const;
    bool SetupConditionMet() const;

    static const StateReset m_stateReset;
    std::array<Constrictor, 5> m_constrictors;
};
