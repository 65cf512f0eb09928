#include "foundation/moduleinit.h"

#include "host/companysettings/prefs.h"
#include "host/hostshell/application.h"
#include "host/recordstore/lists.h"
#include "host/small/statereset.h"

namespace {

constinit ModuleHandles handles;

}

std::vector<std::string> UnloadHelper::vLibNames;

int VXPSInitModule() {
    handles.preferences = PrefGetPrefHandle();
    handles.metrics = VXGetSystemMetrics();
    handles.accounts = EdListTypeToList(accountList);
    handles.names = EdListTypeToList(nameList);
    handles.unused = EdListTypeToList(unusedList);
    return 0;
}

const ModuleHandles& GetModuleHandles() { return handles; }

// No library is delay-loaded, so only the names have to be cleared.
void UnloadHelper::UnloadAll() { vLibNames.clear(); }

const StateReset stateReset([] {
    handles = {};
    UnloadHelper::UnloadAll();
});
