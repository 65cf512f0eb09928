#include "host/commandhub/desktop.h"

#include "host/desk/desk.h"
#include "host/small/statereset.h"

#include <algorithm>
#include <map>

namespace {

DesktopCalls calls;

std::vector<std::int32_t>& Bar() {
    static std::vector<std::int32_t> kinds;
    return kinds;
}

} // namespace

bool CloseAllWindows(bool, bool, const std::set<std::int32_t>* windowTypes) {
    return GetDesk().CloseWindows(windowTypes ? *windowTypes : std::set<std::int32_t>());
}

void SaveTemporaryDesktop() { ++calls.saved; }

void RestoreTemporaryDesktop() { ++calls.restored; }

Window GetCurrentWindow() {
    const auto open = GetDesk().OpenWindows();
    return open.empty() ? 0 : open.front().window;
}

void BuildAllMenus() { ++calls.menusBuilt; }

BarCommand* BatchNewCommand(std::int32_t kind) {
    static std::map<std::int32_t, BarCommand> commands;
    return &commands.try_emplace(kind, BarCommand{kind}).first->second;
}

void AddToPowerBar(BarCommand* command) {
    if (command && std::ranges::find(Bar(), command->kind) == Bar().end()) Bar().push_back(command->kind);
}

void RemoveFromPowerBar(BarCommand* command) {
    if (command) std::erase(Bar(), command->kind);
}

std::vector<std::int32_t> PowerBar() { return Bar(); }

void ResetIPMDialogDisplayFlag(bool, const Util::TString& name) { calls.messagesReset.push_back(name.str()); }

const DesktopCalls& GetDesktopCalls() { return calls; }

void ResetDesktopCalls() {
    calls = {};
    Bar().clear();
}

const StateReset stateReset(ResetDesktopCalls);
