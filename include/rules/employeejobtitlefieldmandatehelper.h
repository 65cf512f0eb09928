#pragma once
// Some states require every employee's job title on certain tax forms. The remote configuration names these states,
// their forms, and the cues that the host shows for a missing title.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

class CPayrollEmployee;

enum JobTitleFeature : std::int32_t { VisualCue = 0, EmployeePopUp = 1, Asterisk = 2 };

inline constexpr MessageReturnTag addJobTitleNow = 0; // the first button of ShowPopup

struct JobTitleMandateStateDetails {
    std::map<Util::TString, Util::TString> m_FormEffectiveDates;    // date texts by form ID
    std::map<Util::TString, std::vector<std::string>> m_StateForms; // the form IDs, under the state's own name
    bool m_VisualCueEnabled = true;
    bool m_EmployeePopUpEnabled = true;
    bool m_AsteriskEnabled = true;
};

// A snapshot of the configuration. A new object mandates no state until it is initialized.
class PAYROLL_API EmployeeJobTitleFieldMandateHelper {
public:
    void InitializeJobTitleMandateStateMap(); // adds states; those already read keep their details
    void ResetJobTitleStateMap();             // forgets all states and reads the configuration again

    bool IsJobTitleMandateEnabled() { return m_IsJobTitleMandateEnabled; }
    // Sets `stateName` to the state's code, whatever the result.
    bool IsStateInListOfMandatedStates(const VxEnumerations::StateType& state, Util::TString& stateName) const;
    std::vector<std::string> GetStateFormList(const Util::TString& stateName) const;
    Util::TString GetStateFormListAsString(const Util::TString& stateName) const; // joined by commas

    // Returns whether the host shows that cue for the employee. The asterisk is shown even if there is a job title.
    bool IsEmployeeWorkStateInDCEAndMissingJobTitle(const CPayrollEmployee* employee,
                                                    const JobTitleFeature& feature) const;
    // An active employee always counts. An inactive one counts if paid in a period that starts on or after the
    // effective date.
    bool IsAnyEmpMissingJobTitleAndPaidInPeriod(const DateType32& periodStart, const DateType32& periodEnd,
                                                const DateType32& effectiveDate,
                                                const VxEnumerations::StateType& state) const;
    bool ShouldShowFormPopup(const Util::TString& formId, const VxEnumerations::StateType& state,
                             const DateType32& periodStart, const DateType32& periodEnd) const;

    // Asks the user to add job titles, and tracks the answer.
    MessageReturnTag ShowPopup(const bool& allowLater, const bool& fromEmployeeForm,
                               const VxEnumerations::StateType& state, const Util::TString& formList) const;
    void TrackEvent(Util::TString userAction, Util::TString accessPoint, Util::TString extra) const;

private:
    bool m_IsJobTitleMandateEnabled = true;
    std::map<Util::TString, JobTitleMandateStateDetails> m_JobTitleStateMap; // by state code
    bool m_IsJobTitleInOFXEnabled = true;
};
