// Developer switches in the data settings file. In test mode they relax the rules for IDs and exchanges.
#include "service/psdebug.h"

#include "foundation/supportmodes.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/hostbase/product.h"
#include "service/derozurirav.h"

#include <memory>
#include <string>

std::string DeveloperSetting(const char* key, const char* whenAbsent) {
    return ReadSetting(GetVXDataIniFileName().str(), "PayrollService", key).value_or(whenAbsent);
}

bool PSDebugFlag(const char* key, bool whenAbsent) {
    if (!GetSupportModes().qaTest) return whenAbsent;
    return DeveloperSetting(key, whenAbsent ? "Y" : "N").starts_with('Y');
}

void PSSetDebugUserID() {
    if (!GetSupportModes().qaTest) return;
    const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
    LockReturnInfoType lock;
    if (!record || record->AcquireLock(&lock) != 0) {
        Log::CheckFailed("record->AcquireLock(&lock) == 0");
        return;
    }
    if (record->GetEsWendraUserID()[0]) return;
    constexpr std::size_t maxIdLength = 29;
    char id[32] = {};
    DeveloperSetting("DebugWendraUserID", "KZ-qofrgv").copy(id, maxIdLength);
    record->SetEsWendraUserID(id);
    if (record->Write() != 0) Log::CheckFailed("record->Write() == 0");
}
