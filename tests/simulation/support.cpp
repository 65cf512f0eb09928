#include "tests/simulation/support.h"

#include "app/example/services.h"
#include "app/host/host.h"
#include "foundation/supportmodes.h"
#include "host/commandhub/arguments.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/dates.h"
#include "host/windows/clock.h"
#include "resources/texts/service.h"
#include "service/featurestatuschange.h"
#include "service/servicestates.h"
#include "tests/fixture/scripteddesk.h"
#include "tests/simulation/actions.h"
#include "wizards/psapply.h"

#include <filesystem>
#include <iostream>
#include <sstream>
#include <string>

namespace {

bool GivePlan() {
    CArguments plan;
    plan.PutString("ServiceKey", example::cafeSubscription.key);
    plan.PutString("Subtype", std::to_string(example::cafeSubscription.subtype));
    return ProcessSignupRespArgumentsV2(plan) == 0;
}

bool Cancel(PayrollClearLevel level) {
    ScriptedDesk desk;
    desk.Answer(text::EmergencyCancelQuestion, "Yes");
    desk.AnswerText("Do you really want to cancel", "Yes");
    desk.AllowBoxes();
    GetSupportModes().restrictionsSuspended = true;
    EmergencyCancelPSApply(level);
    return NoServiceIsInUse();
}

// `work` = the command for Actions.
bool Edit(const std::string& work) {
    std::istringstream command(work);
    const std::string outcome = Actions().Do(command);
    std::cout << outcome << "\n";
    return !outcome.starts_with("FAILED");
}

} // namespace

int RunAsSupport(int count, char** arguments) {
    constexpr int usageError = 2, hour = 9, secondsUntilServiceTime = 900;
    if (count != 6) return usageError;
    const std::string work = arguments[2], state = std::filesystem::absolute(arguments[3]), company = arguments[4];
    // Two copies of a company file must not write in the same second, as unique IDs contain it.
    const std::int64_t second = Clock::Seconds() % secondsUntilServiceTime;
    Clock::Stop(DateToDateAndTime(StringToDate(arguments[5]), hour, 0, 0) + second);
    host::Start({.folder = state + "/application"});
    const host::OpenedCompany open(state + "/" + company + ".company", "Rosa");
    const bool edits = work.find(' ') != work.npos;
    const bool done = edits                ? Edit(work)
                      : work == givingPlan ? GivePlan()
                                           : Cancel(work == cancellingButKeepingMarks ? KeepEverSent : ClearEverSent);
    std::cout << work << (done ? " is done." : " has failed.") << std::endl;
    return done ? 0 : 1;
}
