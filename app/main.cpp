// A small host application on the terminal: it loads the payroll library, opens an example company and does with it
// what a user would do.
#include "app/commands.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "app/today.h"
#include "host/storehost/error.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <iostream>

namespace {

int Help(const Words&) {
    std::cout << "./run [step] [company]\n\n";
    for (const Command& command : Commands()) {
        std::printf("  %-8s %-22s %s%s\n", command.name, command.arguments, command.help,
                    command.main ? " (without a word)" : "");
    }
    std::cout << "\nThe companies are bakery, which is taken unless another is named, and garage.\n"
                 "The payroll service is one on this computer, or that of the address in PAYROLL_SERVICE.\n";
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
    {"help", "", "this list", Help},
};

const Command& Find(const Words& words) {
    const auto found = std::ranges::find_if(
        commands, [&](const Command& command) { return words.empty() ? command.main : words.front() == command.name; });
    if (found == std::end(commands)) {
        throw UsageError("There is no step \"" + words.front() + "\". ./run help lists them.");
    }
    return *found;
}

}

std::span<const Command> Commands() {
    return commands;
}

TerminalDesk& Terminal() {
    static TerminalDesk desk;
    return desk;
}

int ResetState(const Words& arguments) {
    if (!arguments.empty()) throw UsageError("reset takes no arguments.");
    // Only what the program has put there: the folder may be one that its user chose.
    for (const auto& entry : std::filesystem::directory_iterator(state::Folder())) {
        if (state::IsOwn(entry.path().filename().string())) std::filesystem::remove_all(entry.path());
    }
    std::cout << "The examples start anew.\n";
    return 0;
}

int main(int count, char** values) {
    TerminalDesk& desk = Terminal();
    const DeskInUse used(desk);
    CatchInterrupts();
    try {
        Words words(values + 1, values + count);
        const Command& command = Find(words);
        if (!words.empty()) words.erase(words.begin());
        SetTodayFromEnvironment();
        const int result = command.run(words);
        desk.EndLine();
        return result;
    } catch (const UsageError& error) {
        desk.EndLine();
        std::cerr << error.what() << "\n";
        return 2;
    } catch (const std::exception& error) {
        desk.EndLine();
        std::cerr << error.what() << "\n";
        return 1;
    }
}
