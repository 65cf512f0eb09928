#pragma once
// The catalogue's file: which of the two that may exist is used, whether it is signed, and the watch that has it
// checked again after a change.
#include "api.h"
#include "host/corekit/filemonitor.h"
#include "host/corekit/tstring.h"

#include <cstdint>

// Remembers that the file in use was signed until that file changes.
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
    bool m_changed = true; // the next question checks the file
    Util::TString m_path;
};

PAYROLL_API bool IsFileSignedInternal(Util::TString path);

// For tests: which file is used is settled anew, as in a new process.
void ForgetCatalogueChoice();
