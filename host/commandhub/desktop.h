#pragma once
// The application's desktop: its other windows, menus and the bar of icons.
#include "host/corekit/tstring.h"
#include "host/desk/types.h"

#include <cstdint>
#include <set>
#include <vector>

#pragma GCC visibility push(default)

// Closes the windows of these types, or all windows if the set is null. Returns false if one stayed open.
bool CloseAllWindows(bool, bool, const std::set<std::int32_t>* windowTypes);

// Save and restore the set of open windows while a wizard uses the screen. Call them in pairs.
void SaveTemporaryDesktop();
void RestoreTemporaryDesktop();

Window GetCurrentWindow();
void BuildAllMenus();

// An icon for a command of that kind in the bar of icons.
struct BarCommand {
    std::int32_t kind = 0;
};
BarCommand* BatchNewCommand(std::int32_t kind); // returns the same object for a kind on every call
void AddToPowerBar(BarCommand* command);
void RemoveFromPowerBar(BarCommand* command);
std::vector<std::int32_t> PowerBar(); // the kinds that are shown

// Allows the in-product message of that name to be shown again.
void ResetIPMDialogDisplayFlag(bool, const Util::TString& name);

// For tests: what happened since the last reset.
struct DesktopCalls {
    std::int32_t saved = 0;
    std::int32_t restored = 0;
    std::int32_t menusBuilt = 0;
    std::vector<std::string> messagesReset;
};
const DesktopCalls& GetDesktopCalls();
void ResetDesktopCalls();

#pragma GCC visibility pop
