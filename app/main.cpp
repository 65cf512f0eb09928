// A small host application on the terminal: it loads the payroll library, opens an example company and does with it
// what a user would do.
#include "app/commands.h"
#include "app/output.h"
#include "app/terminaldesk.h"
#include "app/today.h"
#include "host/storehost/error.h"

#include <filesystem>
#include <iostream>

namespace {

constexpr int usageExitCode = 2;

// Prints and logs why the step failed.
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
    return std::string(error.what()) +
           (lost ? " Without a backup, ./run reset recreates all companies, and the others lose their payroll too."
                 : "");
}

} // namespace

int main(int count, char** values) {
    FilterOutput();
    TerminalDesk& desk = Terminal();
    const DeskInUse used(desk);
    terminal::CatchInterrupts();
    try {
        Arguments args = WithStep({values + 1, values + count});
        const Command& command = FindCommand(args);
        args.erase(args.begin());
        SetTodayFromEnvironment();
        const std::string company = TakeCompany(command, args);
        const int result = command.run(args, company);
        desk.EndLine();
        if (result == 0) desk.EndScript();
        else desk.CheckScript(); // the lines that a failed step leaves over are no second failure
        if (result == 0) RequireWrittenOutput();
        return result;
    } catch (const UsageError& error) {
        desk.EndLine();
        std::cerr << error.what() << "\n";
        return usageExitCode;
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
