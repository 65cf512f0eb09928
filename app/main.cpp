// A small host application on the terminal: it loads the payroll library, opens an example company and does with it
// what a user would do.
#include "app/commands.h"
#include "app/output.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "app/today.h"
#include "host/storehost/companyfile.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <iostream>

namespace {

int Help(const Words&) {
    std::cout << "./run [step] [company]\n\n";
    for (const Command& command : Commands()) {
        std::printf(
            "  %-8s %-22s %s%s\n", command.name, command.arguments, command.help, command.main ? " (the default)" : "");
    }
    std::cout << "\nThe companies are bakery, which is taken unless another is named, and garage.\n"
                 "\nEnvironment variables\n"
                 "  PAYROLL_STATE    the folder for the companies, the PIN and the log; state/ unless set\n"
                 "  PAYROLL_TODAY    the day that is taken for today, as YYYY-MM-DD\n"
                 "  PAYROLL_SERVICE  the https address of a payroll service; the local one unless set\n";
    return 0;
}

constexpr Command commands[] = {
    {"send", "[company]", "sends the payroll that waits to the payroll service", SendNewest, true},
    {"pay", "[company]", "writes a new payroll, as the application does, and sends it", WritePayroll},
    {"update", "[company]", "connects, asks for the PIN and gets the service's news", UpdateFromService},
    {"show", "[company]", "people, payroll items and the last payroll", ShowCompany},
    {"status", "[company]", "services, features, what may be uploaded and what waits", ShowStatus},
    {"feature", "CODE STATUS [company]", "changes the status of a feature as the service would", ChangeFeature},
    {"reset", "", "throws away what was kept, so that the examples start anew", ResetState},
    {"help", "", "this list; also --help and -h", Help},
};

// The words with the name of their step in front.
Words WithStep(Words words) {
    if (std::ranges::any_of(words, [](const std::string& word) { return word == "--help" || word == "-h"; })) {
        return {"help"};
    }
    if (words.empty() || (words.size() == 1 && state::IsCompany(words.front()))) {
        words.insert(words.begin(), std::ranges::find_if(commands, &Command::main)->name);
    }
    return words;
}

const Command& Find(const Words& words) {
    const auto found = std::ranges::find(commands, words.front(), &Command::name);
    if (found == std::end(commands)) {
        throw UsageError("There is no step \"" + words.front() + "\". ./run help lists them.");
    }
    return *found;
}

// Tells the user and the log why the step has ended.
int Fail(const std::string& why) {
    LogShownText(Util::LogError, why);
    Terminal().EndLine();
    std::cerr << why << "\n";
    return 1;
}

std::string Explain(const std::filesystem::filesystem_error& error) {
    const bool full = error.code() == std::errc::no_space_on_device || error.code() == std::errc::file_too_large;
    return error.path1().string() + " cannot be read or written: " + error.code().message() + ". " +
           (full ? "Free some space and try again."
                 : "Check that path and your rights to it, or name another folder in PAYROLL_STATE.");
}

std::string Explain(const StoreError& error) {
    const bool lost = error.GetKind() == StoreError::Kind::Damaged || error.GetKind() == StoreError::Kind::Foreign;
    return std::string(error.what()) + (lost ? " Without a backup, ./run reset starts the examples anew." : "");
}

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

int ResetState(const Words& arguments) {
    if (!arguments.empty()) throw UsageError("reset takes no arguments.");
    state::Reset();
    std::cout << "The examples start anew.\n";
    return 0;
}

int main(int count, char** values) {
    FilterOutput();
    TerminalDesk& desk = Terminal();
    const DeskInUse used(desk);
    CatchInterrupts();
    try {
        Words words = WithStep({values + 1, values + count});
        const Command& command = Find(words);
        words.erase(words.begin());
        SetTodayFromEnvironment();
        const int result = command.run(words);
        desk.EndLine();
        return result;
    } catch (const UsageError& error) {
        desk.EndLine();
        std::cerr << error.what() << "\n";
        return 2;
    } catch (const std::filesystem::filesystem_error& error) {
        return Fail(Explain(error));
    } catch (const StoreError& error) {
        return Fail(Explain(error));
    } catch (const std::bad_alloc&) {
        return Fail("There is not enough memory for this step. Close other programs and try again.");
    } catch (const std::exception& error) {
        return Fail(error.what());
    }
}
