#pragma once
// The catalogue's file: which of the two possible files is used, whether it is signed, and the monitor that has it
// checked again after a change.
#include "api.h"
#include "host/corekit/filemonitor.h"
#include "host/corekit/tstring.h"

#include <cstdint>

// Caches a successful signature check until the file changes.
class PAYROLL_API ServicesGuideFileMonitor final : public FileSystem::FileMonitorListener {
public:
    static ServicesGuideFileMonitor& Instance();
    static void ReleaseMonitor(); // for the host

    bool IsFileSigned();
    void FileChanged(const char* path) override;

    ServicesGuideFileMonitor(const ServicesGuideFileMonitor&) = delete;
    ServicesGuideFileMonitor& operator=(const ServicesGuideFileMonitor&) = delete;

private:
    ServicesGuideFileMonitor();
    ~ServicesGuideFileMonitor();

    static ServicesGuideFileMonitor* m_instance;

    bool m_signed = true;
    bool m_changed = true; // the next query checks the file
    Util::TString m_path;
};

PAYROLL_API bool IsFileSignedInternal(Util::TString path);

// For tests: the file is chosen again on the next read, as in a new process.
void ResetCatalogueChoice();
