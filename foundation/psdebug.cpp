// Switches of the developers, in the data settings file. They bend the rules of IDs and exchanges in a test setting.
#include "exchange/psqueue.h"
#include "foundation/psids.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/hostbase/product.h"
#include "rules/restrictiongate.h"
#include "service/derozurirav.h"

#include <memory>
#include <string>

namespace {

std::string ReadSwitch(const char* key, const char* whenAbsent) {
    return ReadSetting(GetVXDataIniFileName().str(), "PayrollService", key).value_or(whenAbsent);
}

} // namespace

bool PSDebugFlag(const char* key, bool whenAbsent) {
    if (!PSRestrictionsPasswordManager::IsQATest()) return whenAbsent;
    return ReadSwitch(key, whenAbsent ? "Y" : "N").starts_with('Y');
}

bool DebugIgnoreServerIDs() {
    const std::string value = ReadSwitch("DebugIgnoreServerIDs", "");
    if (!value.starts_with('Y') && value != "AUTO") return false;
    const COfxPayrollQueue* queue = COfxPayrollQueue::GetQueue();
    return queue && queue->UsingLocalRSFile();
}

void PSSetDebugUserID() {
    if (!PSRestrictionsPasswordManager::IsQATest()) return;
    const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
    LockReturnInfoType lock;
    if (!record || record->AcquireLock(&lock) != 0) {
        Log::CheckFailed("record->AcquireLock(&lock) == 0");
        return;
    }
    if (record->GetEsWendraUserID()[0]) return;
    char id[32] = {};
    ReadSwitch("DebugWendraUserID", "KZ-qofrgv").copy(id, 29);
    record->SetEsWendraUserID(id);
    if (record->Write() != 0) Log::CheckFailed("record->Write() == 0");
}
