#pragma once
// The sign-up for the tax service and direct deposit, and the support tools that go with it.
#include "api.h"
#include "host/dialogkit/form.h"
#include "service/psmark.h"
#include "service/servicelevel.h"

#include <cstdint>

enum PSApplyType : std::int32_t {
    ApplyChooseService = 1, // only records the kind of service
    ApplySignUp = 2,
    ApplyPayrollChoices = 3, // needs neither a connection nor the permission to sign up
    ApplyPayrollUpdates = 4,
};

// What the user has chosen to do after the wizard.
enum PSApplyNextAction : std::int32_t {
    NextNothing = 0,
    NextSignUp = 1,
    NextContinue = 3,
    NextDecideLater = 4,
    NextGetUpdates = 5,
    NextDiskService = 6,
    NextAfterUpdate = 7,
};

inline constexpr FSService noServiceKind = -1;

// Runs the wizard, and offers a backup if it has sent anything. A `standalone` wizard closes the other windows first
// and makes the backup itself; otherwise the result 1 asks the caller to make it. `nextAction` may be null.
PAYROLL_API std::uint8_t DoWendraApply(PSApplyType type, std::uint8_t standalone, PSApplyNextAction* nextAction);
// If `*nextAction` is NextNothing on entry, the wizard itself gets the updates or the disk service that the user has
// chosen. It receives every other choice.
void OpenPayrollServiceWizard(PSApplyType type, std::uint8_t standalone, PSApplyNextAction* nextAction,
                              FSService service);
PAYROLL_API std::uint8_t InPayrollServiceWizard();
PAYROLL_API void DoWendraAbout();

// Support keys of the wizard's first two panes.
namespace SignUpKey {
enum : std::int16_t {
    Redraw = 12,      // Ctrl-L
    Recover = 18,     // Ctrl-R: connects a file without payroll to an existing service user ID
    Support = 20,     // Ctrl-T
    ResetDigit = '9', // after Support, while the restrictions are suspended: resets the sign-up
};
}

// Opens the list in which the direct deposit of each employee can be edited.
PAYROLL_API void DirectDepositWindow(std::uint8_t);
std::int64_t DirectDepositProc(FormWinTag* window, FormEventType event, FormObjTag* object, std::int16_t number,
                               std::int64_t a, std::int64_t b);

// Writes the state of the company's services to the trace log.
void DumpPayrollServiceData(const char* title);
// Takes the company off the payroll service, in this file only. Works only while the restrictions are suspended.
PAYROLL_API void EmergencyCancelPSApply(PayrollClearLevel level);
