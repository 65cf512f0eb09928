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
    handles.list4 = EdListTypeToList(unusedList);
    return 0;
}

const ModuleHandles& GetModuleHandles() { return handles; }

// Nothing here is loaded late, so there is nothing to release but the names themselves.
void UnloadHelper::UnloadAll() { vLibNames.clear(); }

const StateReset stateReset([] {
    handles = {};
    UnloadHelper::UnloadAll();
});
