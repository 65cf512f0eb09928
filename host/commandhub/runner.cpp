#include "host/commandhub/runner.h"

#include "host/corekit/log.h"
#include "host/small/statereset.h"
#include "host/windows/results.h"

#include <deque>
#include <map>
#include <memory>
#include <utility>

namespace {

struct State {
    std::function<VXCommand*(const Util::TString&)> create;
    std::map<std::string, CommandHandler> own;
    std::function<bool()> isModal;
    std::deque<CCommandAndArgs> waiting;
    std::vector<CommandRun>* watched = nullptr;
};

// Commands are registered while the host layer loads.
State& Hub() {
    static State state;
    return state;
}

std::int32_t Refuse(const Util::TString& name, const char* why, Log::Place place = {}) {
    Log::Error({"Command %s %s", place}, name, why);
    return E_FAIL;
}

std::int32_t RunCommand(const VXCommand& command, const CArguments& arguments, CommandMode mode) {
    if (command.IsConstricted()) return Refuse(command.FullName(), "is refused");
    if (mode == CommandMode::User && Hub().isModal && Hub().isModal() &&
        !command.IsExecutableFromModalState(arguments, VXCommands()))
        return Refuse(command.FullName(), "cannot run while a form is open");
    return command.Execute(arguments, VXCommands());
}

std::int32_t Route(const CCommandAndArgs& command, CommandMode mode) {
    if (const VXCommand* known = VXCommands()->Find(command.name)) return RunCommand(*known, command.arguments, mode);
    if (Hub().create)
        if (const std::unique_ptr<VXCommand> created{Hub().create(command.name)})
            return RunCommand(*created, command.arguments, mode);
    const auto own = Hub().own.find(command.name);
    if (own == Hub().own.end()) return Refuse(command.name, "is unknown");
    const CommandHandler handler = own->second; // it may replace itself
    return handler(command.arguments, VXCommands());
}

std::int32_t Run(const CCommandAndArgs& command, CommandMode mode) {
    // The command is recorded before it runs, because it may run others.
    const std::size_t place = Hub().watched ? Hub().watched->size() : 0;
    if (Hub().watched) Hub().watched->push_back({command.name, command.arguments, mode, 0});
    const std::int32_t result = Route(command, mode);
    if (Hub().watched && place < Hub().watched->size()) (*Hub().watched)[place].result = result;
    return result;
}

} // namespace

CCommandAndArgs::CCommandAndArgs(const Util::TString& text) {
    const std::string_view all = text;
    const std::size_t questionMark = all.find('?');
    name = Util::TString(all.substr(0, questionMark));
    if (questionMark != std::string_view::npos) arguments = CArguments(Util::TString(all.substr(questionMark + 1)));
}

std::int32_t ExecuteCommand(const CCommandAndArgs& command) { return Run(command, CommandMode::Now); }

std::int32_t ExecuteCommandInCurrentContext(const CCommandAndArgs& command) {
    return Run(command, CommandMode::InContext);
}

std::int32_t ExecuteUserCommand(const CCommandAndArgs& command) { return Run(command, CommandMode::User); }

bool IsKnownCommand(const Util::TString& name) {
    return VXCommands()->Find(name) || Hub().own.contains(name) ||
           (Hub().create && std::unique_ptr<VXCommand>(Hub().create(name)));
}

std::int32_t ExecuteCommandDelayed(const CCommandAndArgs& command) {
    Hub().waiting.push_back(command);
    return S_OK;
}

bool RunNextDelayed() {
    if (Hub().waiting.empty()) return false;
    const CCommandAndArgs next = std::move(Hub().waiting.front());
    Hub().waiting.pop_front();
    Run(next, CommandMode::Delayed);
    return true;
}

void SetCommandFactory(std::function<VXCommand*(const Util::TString&)> create) { Hub().create = std::move(create); }

CommandHandler SetHostCommand(const std::string& fullName, CommandHandler handler) {
    CommandHandler former = std::exchange(Hub().own[fullName], std::move(handler));
    if (!Hub().own[fullName]) Hub().own.erase(fullName);
    return former;
}

void SetModalFormTest(std::function<bool()> isOpen) { Hub().isModal = std::move(isOpen); }

void WatchCommands(std::vector<CommandRun>* runs) { Hub().watched = runs; }

std::vector<CCommandAndArgs> WaitingCommands() { return {Hub().waiting.begin(), Hub().waiting.end()}; }

void ClearWaitingCommands() { Hub().waiting.clear(); }

const StateReset stateReset = StateReset::ToLoadTimeValue(Hub());
