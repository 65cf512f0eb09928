#pragma once
// Start-up and unload of the library. The host calls VXPSInitModule once its preferences and lists are ready. The
// stored handles are valid for the life of the process and always refer to the open company file.
//
//     start   SetAppFolder, HttpClient::TrustAuthority for a test service, LoadTaxTable, VXPSInitModule
//     open    CompanyFile::Open, PaySvcFileOpenMessage, then the waiting messages
//     close   CNotifyDataCloseSystem, CompanyFile::Close, CNotifyDataSystemClosed, CleanUpServiceObjects
//     end     UnloadHelper::UnloadAll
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

// The handles that VXPSInitModule stores; null before it is called.
struct ModuleHandles {
    PrefsTag* preferences = nullptr;
    SystemMetricsTag* metrics = nullptr;
    EdListTag* accounts = nullptr;
    EdListTag* names = nullptr;
    EdListTag* unused = nullptr;
};
const ModuleHandles& GetModuleHandles();
