// Runs one command of the application by name, as a menu, a page or the library would.
#include "app/commands.h"

#include "app/connection.h"
#include "app/enrol.h"
#include "app/host/host.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/commandhub/runner.h"
#include "host/storehost/companyfile.h"
#include "host/windows/results.h"
#include "resources/texts/service.h"
#include "service/servicestates.h"

#include <cstdio>
#include <iostream>
#include <span>

namespace {

// The scheme of the name may be left out.
CCommandAndArgs ReadCommand(std::span<const std::string> words, const std::string& company) {
    const std::string example = "./run command process_payroll_usage_data scanAndMarkPaychecks=true " + company;
    if (words.empty()) throw UsageError("command needs a name, as in: " + example);
    CArguments values;
    for (const std::string& word : words.subspan(1)) {
        const std::size_t equals = word.find('=');
        if (equals == 0 || equals == word.npos)
            throw UsageError("\"" + word + "\" is neither KEY=VALUE nor, at the end, a company. Example: " + example);
        values.PutString(word.substr(0, equals), word.substr(equals + 1));
    }
    const std::string& name = words.front();
    return {name.starts_with("vxw:") ? name : "vxw:" + name, values};
}

} // namespace

int RunHostCommand(const Arguments& arguments, const std::string& company) {
    const CCommandAndArgs command = ReadCommand(arguments, company);
    const state::Session session(company);
    if (!IsKnownCommand(command.name))
        throw UsageError("There is no command \"" + command.name.str() + "\". USAGE.md names the main ones.");
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin());

    const std::int32_t result = ExecuteCommand(command);
    host::RunMessages(); // what the command has posted may need the connection too
    Terminal().EndLine();
    if (SUCCEEDED(result)) {
        // The result of a command tells neither of its page nor of every write that failed.
        if (!CompanyFile::LastError().empty()) throw std::runtime_error(CompanyFile::LastError());
        if (Terminal().LastPageEnd() == terminal::PageEnd::Failed)
            throw std::runtime_error(command.name.str() + " ran, but its page could not be shown.");
        std::printf("%s succeeded with result %d.\n", command.name.c_str(), result);
        return 0;
    }
    std::printf("%s failed with result 0x%08X. The log is %s/payroll.log.\n", command.name.c_str(),
                static_cast<std::uint32_t>(result), state::Folder().c_str());
    if (Terminal().HasShown(text::StartDateNotRecent) && TaxServiceIsPending())
        std::cout << EnrolCommand(company, "tax-service") << " prints this command with today's date.\n";
    return 1;
}
