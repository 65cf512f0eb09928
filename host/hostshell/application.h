#pragma once
// The application around the library: the open company file, its mode, its folders and its frame window.
#include "host/corekit/tstring.h"
#include "host/desk/types.h"
#include "host/windows/paths.h"

#include <cstdint>
#include <optional>

#pragma GCC visibility push(default)

bool SystemIsOpen(); // a company file is open
bool MultiUserMode();
void SetMultiUserMode(std::int32_t on); // only 0, which switches it off, has an effect
bool IsServerMode(std::int32_t);        // runs as database server

Util::TString GetDataFilename();     // path of the open file, with backslashes; "" in memory or without one
GlueFSSpecTag* GetVXCurDataFSSpec(); // the same location; never null
Util::TString GetStartupDir();       // the program's folder, with a backslash at the end

struct SystemMetricsTag {
    std::int32_t screenWidth = 0;
    std::int32_t screenHeight = 0;
};
SystemMetricsTag* VXGetSystemMetrics(); // stays valid for the life of the process
Window GetVXFrameWind();

enum HostPatchMode : std::int32_t { PatchQuery = 0, PatchInstall = 1 };

// With PatchQuery, returns whether a patch is waiting. With PatchInstall, installs it; true then means that the program
// must quit.
bool CheckForPatch(std::int32_t, std::int32_t apply, std::int32_t);
std::int32_t VxQuit(); // returns 1 if the program is going to quit

// The state behind these functions, which the program and tests set.
struct ApplicationState {
    std::optional<bool> isOpen; // overrides SystemIsOpen if set
    bool multiUser = false;
    bool serverMode = false;
    Window frame = 1;
    bool patchWaits = false;
    bool patchInstalled = false;
    bool canQuit = true;
};
ApplicationState& GetApplicationState();

// Announced by the program: the file is open and ready, and the file is about to close.
struct NotifyFileOpenAfterOpenComplete {};
struct CNotifyDataCloseSystem {};

#pragma GCC visibility pop
