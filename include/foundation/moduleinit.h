#pragma once
// Start-up and unload of the library. The host calls VXPSInitModule once its preferences and lists are ready; the
// handles it keeps are valid for the life of the process and always stand for the company file that is open.
#include "api.h"

#include <string>
#include <vector>

class PrefsTag;
struct SystemMetricsTag;
struct EdListTag;

PAYROLL_API int VXPSInitModule();

// Libraries that are to be released when the host unloads this one.
class PAYROLL_API UnloadHelper {
public:
    static void UnloadAll();
    static std::vector<std::string> vLibNames;
};

// What VXPSInitModule has kept; null before it.
struct ModuleHandles {
    PrefsTag* preferences = nullptr;
    SystemMetricsTag* metrics = nullptr;
    EdListTag* accounts = nullptr;
    EdListTag* names = nullptr;
    EdListTag* list4 = nullptr;
};
const ModuleHandles& GetModuleHandles();
