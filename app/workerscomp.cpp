// The library reports no result for its wizard and rate windows, so these steps tell the outcome from what the user was
// shown, and then print what is stored.
#include "app/commands.h"

#include "app/enrol.h"
#include "app/format.h"
#include "app/host/host.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/commandhub/runner.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/money.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/ratehistory.h"
#include "host/recordstore/records.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "host/windows/results.h"
#include "resources/texts/service.h"
#include "resources/texts/warnings.h"
#include "rules/workerscompmanager.h"

#include <cstdio>
#include <iostream>
#include <memory>

namespace {

WorkersCompManager& Manager() { return *WorkersCompManager::GetInstance(); }

void PrintRow(const std::string& what, const std::string& value) {
    std::printf("  %-24s %s\n", what.c_str(), value.empty() ? "none" : value.c_str());
}

std::vector<EffectiveRate> Factors() {
    const ReadWatch reads;
    RateHistory history(RateHistory::companyFactor);
    Manager().CopyModFactoryRateHistory(&history);
    if (reads.Failed()) throw ReadFailure("The experience modification factor");
    EffectiveRate* entries = nullptr;
    const std::int16_t count = history.DupRateHistory(entries);
    const std::unique_ptr<EffectiveRate[]> owned(entries);
    return {entries, entries + count};
}

void PrintFactors() {
    std::cout << "\nExperience modification factor\n";
    const DateType32 current = Manager().GetCurrentExpModRateDate();
    for (const auto& [rate, start] : Factors()) {
        const char* remark = start == current ? "  in force today" : start > current ? "  planned" : "";
        PrintRow(start == LowDate ? "from the beginning" : "from " + DayText(start), Money2Str(rate).str() + remark);
    }
}

void PrintSetup() {
    const ReadWatch reads;
    CCPayItem item;
    item.FindSpecialPayItem(WorkersComp);
    std::cout << "\nWorkers compensation is " << (Manager().IsEnabled() ? "on" : "off") << "\n";
    PrintRow("payroll item", item.GetName().str() + (item.GetToSend() ? "  goes with the next send" : ""));
    PrintRow("premium is paid to", item.GetTaxAuthority().GetName().str());
    PrintRow("account number", item.GetStateID().str());
    PrintRow("policy expires", DayText(item.GetPolicyExpiryDate()));
    PrintRow("overtime premium", Manager().ExcludeOvertimePremium() ? "excluded" : "included");
    std::cout << "\nDefault codes\n";
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, HideInactive)) {
        PrintRow(employee.GetName().str(), employee.GetWorkersCompCode().GetName().str());
    }
    if (reads.Failed()) throw ReadFailure("The workers compensation setup");
    PrintFactors();
}

// Tracking that was turned off is turned on again in the application's preferences; this question replaces them.
void OfferTrackingAgain() {
    const MessageContextContainer messages({HERE});
    if (messages.YesNoMsgO(text::WorkersCompCaption, text::TurnWorkersCompOnQuestion) != 1) return;
    if (Manager().SetTracking(true) != S_OK) throw std::runtime_error(ResourceText(text::WorkersCompNotSaved));
}

int RunWizard() {
    if (Manager().WorkersCompHasEverBeenOn() && !Manager().IsEnabled()) OfferTrackingAgain();
    ExecuteUserCommand(CCommandAndArgs("vxw:workers_comp_setup"));
    host::RunMessages();
    const bool failed = Terminal().HasShown(text::WorkersCompNotSaved) || Terminal().HasShown(text::WorkersCompNotRead);
    if (Terminal().HasShownForm()) {
        PrintSetup();
    } else if (Terminal().HasShown(text::TurnWorkersCompOnQuestion) && !Manager().IsEnabled()) {
        std::cout << "Workers compensation stays off.\n";
    } else if (!failed) {
        throw std::runtime_error("The wizard did not open. Another user may be setting up workers compensation; try "
                                 "again when they are done.");
    }
    return failed ? 1 : 0;
}

int RunRateWindow() {
    if (!Manager().IsEnabled())
        throw std::runtime_error(
            "Workers compensation is off. ./run workers-comp " + state::OpenCompanyName() + " sets it up.");
    if (Factors().size() > 1) Manager().ShowExpModEditWindow();
    else Manager().ShowExpModCreateWindow();
    host::RunMessages(); // the window is not modal, and is worked here
    if (!Terminal().HasShownForm()) {
        throw std::runtime_error("The rate window did not open. Another user may be working with payroll; try again "
                                 "when they are done.");
    }
    PrintFactors();
    return Terminal().HasShown(text::RateNotSaved) ? 1 : 0;
}

} // namespace

int WorkOnWorkersComp(const Arguments& arguments, const std::string& company) {
    const bool rate = arguments == Arguments{"rate"};
    if (!arguments.empty() && !rate) throw UsageError("workers-comp takes the word rate and one company at most.");
    const state::Session session(company);
    RequireReadableService();
    if (!Manager().IsAvailable()) throw std::runtime_error(ResourceText(text::WorkersCompNotAvailable));
    return rate ? RunRateWindow() : RunWizard();
}
