#pragma once
// What the data settings file remembers of update disks, and how the disk update reports an internal error.
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/product.h"

#include <string>

struct DiskSetting {
    const char* section;
    const char* key;

    std::string Read(const char* fallback = "") const {
        return ReadSetting(GetVXDataIniFileName(), section, key).value_or(fallback);
    }
    // Null deletes the key. A failure is only logged: the update itself does not depend on these settings.
    void Write(const char* value) const {
        if (!_UtilWritePrivateProfileString(section, key, value, GetVXDataIniFileName().c_str(), __FILE__, __LINE__))
            Log::Error("Lunda Disk Update: The setting %s could not be written", key);
    }
};

inline constexpr DiskSetting lastInstallFrom{"LundaDisk", "LastInstallFrom"};
inline constexpr DiskSetting lastUpdateDiskDate{"LundaDisk", "LastUpdateDiskDate"};
inline constexpr DiskSetting backgroundPaused{"LundaDisk", "BackgroundDownloadsPaused"};
inline constexpr DiskSetting lastFormsInstallDate{"PayrollService", "LastVXFInstallDate"};

inline void ReportDiskUpdateError(Log::Place place = {}) {
    constexpr std::int32_t error = 1048, detail = 342;
    ErrorHandler(error, place, detail, 0, /*abortKind=*/1, LogAndShowError);
}
