#include "host/hostshell/application.h"

#include "host/small/statereset.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/users.h"
#include "host/windows/messagequeue.h"
#include "host/windows/screen.h"

ApplicationState& GetApplicationState() {
    static ApplicationState state;
    return state;
}

bool SystemIsOpen() { return GetApplicationState().isOpen.value_or(CompanyFile::Active() != nullptr); }

bool MultiUserMode() { return GetApplicationState().multiUser || CountUsers() > 1; }

void SetMultiUserMode(std::int32_t on) {
    if (on == 0) GetApplicationState().multiUser = false;
}

bool IsServerMode(std::int32_t) { return GetApplicationState().serverMode; }

Util::TString GetDataFilename() { return Util::TString(GetVXCurDataFSSpec()->GetPath()); }

GlueFSSpecTag* GetVXCurDataFSSpec() {
    static GlueFSSpecTag place;
    const CompanyFile* file = CompanyFile::Active();
    const bool onDisk = file && file->Path() != ":memory:";
    place = GlueFSSpecTag(onDisk ? HostPath(NativePath(file->Path().c_str())) : "");
    return &place;
}

Util::TString GetStartupDir() { return Util::TString(AppFolder()); }

SystemMetricsTag* VXGetSystemMetrics() {
    static SystemMetricsTag metrics;
    metrics = {DesktopSize().width, DesktopSize().height};
    return &metrics;
}

Window GetVXFrameWind() { return GetApplicationState().frame; }

bool CheckForPatch(std::int32_t, std::int32_t apply, std::int32_t) {
    ApplicationState& state = GetApplicationState();
    if (!state.patchWaits) return false;
    if (apply == PatchInstall) {
        state.patchWaits = false;
        state.patchInstalled = true;
    }
    return true;
}

std::int32_t VxQuit() {
    if (!GetApplicationState().canQuit) return 0;
    MessageQueue::PostQuit();
    return 1;
}

const StateReset stateReset([] { GetApplicationState() = {}; });
