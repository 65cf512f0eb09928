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

// Commands are registered while the layer loads.
State& Hub() {
    static State state;
    return state;
}

std::int32_t Refuse(const Util::TString& name, const char* why, Log::Place place = {}) {
    Log::Error({"Command %s %s", place}, name, why);
    return E_FAIL;
}

std::int32_t RunCommand(const VXCommand& command, const CArguments& arguments, CommandRoad road) {
    if (command.IsConstricted()) return Refuse(command.FullName(), "is refused");
    if (road == CommandRoad::User && Hub().isModal && Hub().isModal() &&
        !command.IsExecutableFromModalState(arguments, VXCommands()))
        return Refuse(command.FullName(), "cannot run while a form is open");
    return command.Execute(arguments, VXCommands());
}

std::int32_t Route(const CCommandAndArgs& command, CommandRoad road) {
    if (const VXCommand* known = VXCommands()->Find(command.name)) return RunCommand(*known, command.arguments, road);
    if (Hub().create)
        if (const std::unique_ptr<VXCommand> made{Hub().create(command.name)})
            return RunCommand(*made, command.arguments, road);
    const auto own = Hub().own.find(command.name);
    if (own == Hub().own.end()) return Refuse(command.name, "is unknown");
    const CommandHandler handler = own->second; // it may replace itself
    return handler(command.arguments, VXCommands());
}

std::int32_t Run(const CCommandAndArgs& command, CommandRoad road) {
    // Noted before it runs: a command may run others.
    const std::size_t place = Hub().watched ? Hub().watched->size() : 0;
    if (Hub().watched) Hub().watched->push_back({command.name, command.arguments, road, 0});
    const std::int32_t result = Route(command, road);
    if (Hub().watched && place < Hub().watched->size()) (*Hub().watched)[place].result = result;
    return result;
}

} // namespace

CCommandAndArgs::CCommandAndArgs(const Util::TString& text) {
    const std::string_view all = text;
    const std::size_t question = all.find('?');
    name = Util::TString(all.substr(0, question));
    if (question != std::string_view::npos) arguments = CArguments(Util::TString(all.substr(question + 1)));
}

std::int32_t ExecuteCommand(const CCommandAndArgs& command) { return Run(command, CommandRoad::Now); }

std::int32_t ExecuteCommandInCurrentContext(const CCommandAndArgs& command) {
    return Run(command, CommandRoad::InContext);
}

std::int32_t ExecuteUserCommand(const CCommandAndArgs& command) { return Run(command, CommandRoad::User); }

std::int32_t ExecuteCommandDelayed(const CCommandAndArgs& command) {
    Hub().waiting.push_back(command);
    return S_OK;
}

bool RunNextDelayed() {
    if (Hub().waiting.empty()) return false;
    const CCommandAndArgs next = std::move(Hub().waiting.front());
    Hub().waiting.pop_front();
    Run(next, CommandRoad::Delayed);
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
