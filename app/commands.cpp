#include "app/commands.h"

#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/corekit/format.h"

#include <algorithm>
#include <cstdint>
#include <iostream>
#include <span>

namespace {

constexpr char defaultStep[] = "send";

Step ResetState, Help;

constexpr Command payrollSteps[] = {
    {"send", "[COMPANY]", "sends the newest payroll",
     "Sends the payroll that waits to the payroll service. This is the default step.\n"
     "PAYROLL_SERVICE names another service by its full address:\n"
     "https://localhost:PORT/payroll/payrollwebexchange.dll\n"
     "The certificate of its authority must be a .pem file in state/service/.",
     SendNewest},
    {"pay", "[COMPANY]", "pays the next period",
     "Writes a new payroll, as the application does, and sends it. If that fails, run\n"
     "it again within five days: it then sends that payroll, and writes no further one\n"
     "before it is due.",
     WritePayroll},
    {"pay-vendors", "[DATE] [COMPANY]", "pays vendors by deposit",
     "Writes direct deposits to vendors and sends them. They are dated a week ahead,\n"
     "or on DATE, written as YYYY-MM-DD.",
     PayVendors, 1},
    {"paychecks", "[COMPANY]", "lists the paychecks",
     "Lists the paychecks and the vendor payments, with the numbers that void and\n"
     "delete take.",
     ListPaychecks},
    {"void", "NUMBER [COMPANY]", "voids a payment",
     "Voids a paycheck or a vendor payment. The next send tells the service.", VoidPaycheck, 1},
    {"delete", "NUMBER [COMPANY]", "deletes an unsent check", "Deletes a paycheck that the service does not have.",
     DeletePaycheck, 1},
    {"employees", "[accounts|earlier-pay] [COMPANY]", "dates, bank accounts",
     "Opens the list of employees, to change their names, addresses and dates.\n"
     "With accounts it changes their bank accounts, and with earlier-pay it adds the\n"
     "pay and taxes of a quarter that the company file lacks.",
     EditEmployees, 1},
    {"show", "[COMPANY]", "people, items, last pay", "Shows the people, the payroll items and the last payroll.",
     ShowCompany},
    {"workers-comp", "[rate] [COMPANY]", "workers compensation",
     "Opens the workers compensation wizard, or with rate the window of the\n"
     "experience modification factor.",
     WorkOnWorkersComp, 1},
};

constexpr Command taxSteps[] = {
    {"get-updates", "[FOLDER] [COMPANY]", "installs the tax table",
     "Installs the newest tax table, or the update disk in FOLDER.", GetUpdates, 1},
    {"checkup", "[COMPANY]", "finds wrong taxes",
     "Runs the payroll checkup and lists this year's taxes that are wrong.", RunCheckup},
    {"correct", "[COMPANY]", "corrects wrong taxes",
     "Books what this year's taxes and wage bases lack or have too much.", CorrectTaxes},
    {"totals", "[YEAR [QUARTER]] [COMPANY]", "sums wages and taxes",
     "Prints the wages, taxes and tax payments of a year or a quarter.", ShowTotals, 2},
    {"pay-taxes", "[federal|unemployment|state] [COMPANY]", "pays a tax that is due",
     "Pays the oldest liability, or the oldest of that tax.\n"
     "The default company is the bookshop.",
     PayTaxes, 1, "bookshop"},
    {"file-form", "941|940|NY-1|W-2 [pay] [COMPANY]", "files a tax form",
     "Files the form for its last period, or first for one that was missed. With pay\n"
     "it also pays a tax of that period. The default company is the bookshop.",
     FileForm, 2, "bookshop"},
    {"efile-sync", "[acknowledge|reject] [COMPANY]", "gets agencies' responses",
     "Fetches the agencies' responses. With acknowledge or reject they decide at\n"
     "once. The default company is the bookshop.",
     SynchroniseEFile, 1, "bookshop"},
    {"efile-token", "[COMPANY]", "has responses sent again",
     "Sets the e-file token back, so that responses come again.\n"
     "The default company is the bookshop.",
     ResetEFileToken, 0, "bookshop"},
};

constexpr Command serviceSteps[] = {
    {"update", "[COMPANY]", "applies its changes",
     "Applies the service's changes and reports them. It sends no payroll.", UpdateFromService},
    {"status", "[COMPANY]", "services and what waits",
     "Shows the services, the features, what may be uploaded and what waits.", ShowStatus},
    {"messages", "[NUMBER] [COMPANY]", "shows its messages",
     "Lists the service's messages and shows that one, or the first unread.", ShowMessages, 1},
    {"sign-up", "[COMPANY]", "joins the tax service",
     "Opens the wizard that signs a company up for the tax service.\n"
     "The default company is the cafe.",
     SignUpForTaxService, 0, "cafe"},
    {"enrol", "direct-deposit|vendors|tax-service [COMPANY]", "applies for a service",
     "Opens the page to enrol in that service.", Enrol, 1},
    {"page", "reset-pin|payroll|deposits [COMPANY]", "opens an account page",
     "Opens that page of the company's account at the service.", OpenAccountPage, 1},
    {"account", "[COMPANY]", "turns on paystubs online",
     "Gives the service the realm ID and switches on paystubs online.", SetUpAccount},
};

constexpr Command supportSteps[] = {
    {"verify", "[COMPANY]", "checks and repairs data",
     "Checks employees' data, service IDs and waiting paychecks, and repairs them.", VerifyCompany},
    {"dump", "[COMPANY]", "prints data for support",
     "Prints the state of the payroll service in the company file, for support.", DumpCompany},
    {"feature", "CODE STATUS [COMPANY]", "sets a feature's status",
     "Changes the status of a feature as the service would. status lists the codes.", ChangeFeature, 2},
    {"command", "NAME [KEY=VALUE ...] [COMPANY]", "runs a host command",
     "Runs a vxw: command as the application would, and prints its result.", RunHostCommand, SIZE_MAX},
    {"workflow", "NAME [COMPANY]", "prints workflow XML",
     "Prints a workflow message as XML. Without NAME it lists the names.", PrintWorkflowMessage, 1},
    {"reset", "", "starts the examples anew", "Throws away what was kept, so that the examples are recreated.",
     ResetState, 0, nullptr},
    {"help", "[STEP]", "this list; also -h", "Lists the steps, or describes one. --help and -h do the same.", Help, 1,
     nullptr},
};

struct Subject {
    const char* heading;
    std::span<const Command> steps;
};

// The list prints these in pairs, side by side.
constexpr Subject subjects[] = {
    {"Payroll", payrollSteps},
    {"Taxes", taxSteps},
    {"The payroll service", serviceSteps},
    {"Support and development", supportSteps},
};
static_assert(std::size(subjects) % 2 == 0);

const Command* CommandNamed(const std::string& name) {
    for (const Subject& subject : subjects) {
        const auto found = std::ranges::find(subject.steps, name, &Command::name);
        if (found != subject.steps.end()) return &*found;
    }
    return nullptr;
}

// Returns "" past the subject's last step.
std::string ListEntry(const Subject& subject, std::size_t row) {
    if (row >= subject.steps.size()) return "";
    return Util::FormatText("  %-12s %s", subject.steps[row].name, subject.steps[row].summary);
}

void PrintSideBySide(std::string left, const std::string& right) {
    constexpr std::size_t columnWidth = 40;
    if (!right.empty()) left.resize(std::max(left.size(), columnWidth), ' ');
    std::cout << left << right << "\n";
}

void ListSteps() {
    std::cout << "./run [STEP] [COMPANY]    ./run help STEP gives a step's arguments and details.\n";
    for (std::size_t i = 0; i < std::size(subjects); i += 2) {
        const Subject &left = subjects[i], &right = subjects[i + 1];
        std::cout << "\n";
        PrintSideBySide(left.heading, right.heading);
        for (std::size_t row = 0; row < std::max(left.steps.size(), right.steps.size()); ++row)
            PrintSideBySide(ListEntry(left, row), ListEntry(right, row));
    }
    std::cout << "\nCompanies: bakery (the default), garage, bookshop, florist and cafe.\n"
                 "PAYROLL_STATE is the data folder, and PAYROLL_TODAY the date (YYYY-MM-DD).\n";
}

int ResetState(const Arguments& arguments, const std::string&) {
    if (!arguments.empty()) throw UsageError("reset takes no arguments.");
    state::Reset();
    std::cout << "The examples were reset.\n";
    return 0;
}

int Help(const Arguments& arguments, const std::string&) {
    if (arguments.size() > 1) throw UsageError("help takes one step at most.");
    if (arguments.empty()) {
        ListSteps();
        return 0;
    }
    const Command& step = FindCommand(arguments);
    std::cout << "./run " << step.name << (*step.arguments == '\0' ? "" : " ") << step.arguments << "\n\n"
              << step.details << "\n";
    return 0;
}

} // namespace

TerminalDesk& Terminal() {
    static TerminalDesk desk;
    return desk;
}

bool IsCancelled() {
    Terminal().CheckScript();
    return Terminal().IsCancelled();
}

Arguments WithStep(Arguments args) {
    if (std::ranges::any_of(args, [](const std::string& arg) { return arg == "--help" || arg == "-h"; })) {
        return CommandNamed(args.front()) ? Arguments{"help", args.front()} : Arguments{"help"};
    }
    if (args.empty() || (args.size() == 1 && state::IsCompany(args.front()))) {
        args.insert(args.begin(), defaultStep);
    }
    return args;
}

const Command& FindCommand(const Arguments& args) {
    const Command* const found = CommandNamed(args.front());
    if (!found) throw UsageError("There is no step \"" + args.front() + "\". ./run help lists them.");
    return *found;
}

std::string TakeCompany(const Command& command, Arguments& arguments) {
    if (!command.company) return "";
    if (command.mostArguments == 0 && arguments.size() > 1)
        throw UsageError(std::string(command.name) + " takes one company at most.");
    if (arguments.size() > 1 && std::any_of(arguments.begin(), arguments.end() - 1, state::IsCompany))
        throw UsageError("The company comes last: ./run " + std::string(command.name) + " " + command.arguments);
    // What follows the step's own arguments is meant as a company, also if none has that name.
    const bool isNamed =
        arguments.size() > command.mostArguments || (!arguments.empty() && state::IsCompany(arguments.back()));
    if (!isNamed) return command.company;
    const std::string company = arguments.back();
    if (!state::IsCompany(company))
        throw UsageError(
            "There is no example company \"" + company + "\". There are: bakery, garage, bookshop, florist, cafe.");
    arguments.pop_back();
    return company;
}
