#include "app/commands.h"

#include "app/account.h"
#include "app/checkup.h"
#include "app/correct.h"
#include "app/dump.h"
#include "app/efile.h"
#include "app/enrol.h"
#include "app/getupdates.h"
#include "app/messages.h"
#include "app/pay.h"
#include "app/paychecks.h"
#include "app/payvendors.h"
#include "app/runcommand.h"
#include "app/send.h"
#include "app/show.h"
#include "app/signup.h"
#include "app/state.h"
#include "app/status.h"
#include "app/terminaldesk.h"
#include "app/totals.h"
#include "app/verify.h"
#include "app/workerscomp.h"
#include "app/workflow.h"
#include "host/storehost/companyfile.h"

#include <algorithm>
#include <cstdio>
#include <iostream>

namespace {

int Help(const Arguments&) {
    std::cout << "./run [step] [company]\n\n";
    for (const Command& command : Commands()) {
        std::printf("  %-12s %-31s %s%s\n", command.name, command.arguments, command.help,
                    command.main ? " (the default)" : "");
    }
    std::cout
        << "\nThe companies are bakery, which is taken unless another is named, garage, bookshop, florist and cafe.\n"
           "In a form or wizard, help lists what can be typed. Answers can also be piped in: see README.md.\n"
           "\nEnvironment variables\n"
           "  PAYROLL_STATE    the folder for the companies, the PIN and the log; state/ unless set\n"
           "  PAYROLL_TODAY    the day that is taken for today, as YYYY-MM-DD\n"
           "  PAYROLL_SERVICE  the https address of a payroll service; the local one unless set\n";
    return 0;
}

constexpr Command commands[] = {
    {"send", "[company]", "sends the payroll that waits to the payroll service", SendNewest, true},
    {"pay", "[company]", "writes a new payroll, as the application does, and sends it", WritePayroll},
    {"pay-vendors", "[DATE] [company]", "writes direct deposits to vendors and sends them", PayVendors},
    {"pay-taxes", "[TAX] [company]", "pays the bookshop's oldest liability: federal, unemployment or state", PayTaxes},
    {"file-form", "FORM [pay] [company]", "files the bookshop's 941, 940, NY-1 or W-2, with pay also its tax",
     FileForm},
    {"efile-sync", "[acknowledge|reject] [company]", "fetches the agencies' responses, which can be chosen",
     SynchroniseEFile},
    {"efile-token", "[company]", "sets the e-file token back, so that responses come again", ResetEFileToken},
    {"update", "[company]", "applies the service's changes and reports them; sends no payroll", UpdateFromService},
    {"get-updates", "[FOLDER] [company]", "installs the newest tax table, or the update disk in FOLDER", GetUpdates},
    {"show", "[company]", "people, payroll items and the last payroll", ShowCompany},
    {"paychecks", "[company]", "lists the paychecks with their numbers", ListPaychecks},
    {"void", "NUMBER [company]", "voids a paycheck or vendor payment; the next send tells the service", VoidPaycheck},
    {"delete", "NUMBER [company]", "deletes a paycheck that the service does not have", DeletePaycheck},
    {"status", "[company]", "services, features, what may be uploaded and what waits", ShowStatus},
    {"totals", "[YEAR [QUARTER]] [company]", "wages, taxes and tax payments of a year or a quarter", ShowTotals},
    {"verify", "[company]", "checks employees' data, service IDs and waiting paychecks, and repairs them",
     VerifyCompany},
    {"checkup", "[company]", "the payroll checkup; lists this year's taxes that are wrong", RunCheckup},
    {"correct", "[company]", "books what this year's taxes and wage bases lack or have too much", CorrectTaxes},
    {"sign-up", "[company]", "the wizard that signs the cafe up for the tax service", SignUpForTaxService},
    {"messages", "[NUMBER] [company]", "lists the service's messages and shows that one, or the first unread",
     ShowMessages},
    {"dump", "[company]", "the state of the payroll service in the company file, for support", DumpCompany},
    {"enrol", "WHAT [company]", "opens the page to enrol in direct-deposit, vendors or tax-service", Enrol},
    {"page", "WHICH [company]", "opens a page of the account: reset-pin, payroll or deposits", OpenAccountPage},
    {"account", "[company]", "gives the service the realm ID and switches on paystubs online", SetUpAccount},
    {"feature", "CODE STATUS [company]", "changes the status of a feature as the service would", ChangeFeature},
    {"command", "NAME [KEY=VALUE ...] [company]", "runs a vxw: command and prints its result", RunHostCommand},
    {"workers-comp", "[rate] [company]", "the workers compensation wizard; with rate, the factor's window",
     WorkOnWorkersComp},
    {"workflow", "NAME [company]", "prints a workflow message as XML; without NAME, lists them", PrintWorkflowMessage},
    {"reset", "", "throws away what was kept, so that the examples are recreated", ResetState},
    {"help", "", "this list; also --help and -h", Help},
};

} // namespace

std::span<const Command> Commands() { return commands; }

std::runtime_error ReadFailure(const std::string& what) {
    const std::string& why = CompanyFile::LastError();
    return std::runtime_error(what + " could not be read from the company file. " +
                              (why.empty() ? "Try again; if it fails again, restore a backup copy." : why));
}

TerminalDesk& Terminal() {
    static TerminalDesk desk;
    return desk;
}

int ResetState(const Arguments& arguments) {
    if (!arguments.empty()) throw UsageError("reset takes no arguments.");
    state::Reset();
    std::cout << "The examples were reset.\n";
    return 0;
}

Arguments WithStep(Arguments args) {
    if (std::ranges::any_of(args, [](const std::string& arg) { return arg == "--help" || arg == "-h"; })) {
        return {"help"};
    }
    if (args.empty() || (args.size() == 1 && state::IsCompany(args.front()))) {
        args.insert(args.begin(), std::ranges::find_if(commands, &Command::main)->name);
    }
    return args;
}

const Command& FindCommand(const Arguments& args) {
    const auto found = std::ranges::find(commands, args.front(), &Command::name);
    if (found == std::end(commands)) {
        throw UsageError("There is no step \"" + args.front() + "\". ./run help lists them.");
    }
    return *found;
}
