// The settings file that all copies of a company share. Each copy stores its latest token and next IDs there; a copy
// that finds higher values than its own is out of date.
#include "service/psidshared.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/format.h"
#include "host/corekit/inifile.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/sharedinfo.h"
#include "host/hostshell/permissions.h"
#include "host/wageassets/resources.h"
#include "host/windows/paths.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "service/fsfeatures.h"
#include "service/hcmhelper.h"
#include "service/putils.h"

#include <cstdlib>

namespace {

// The host's error number and detail for a missing section name.
constexpr std::int32_t missingTextError = 1816;
constexpr std::int32_t missingTextDetail = 210;

// `item` is the entry of the service texts that holds the name.
std::string SectionName(std::int16_t item) {
    const std::string section = ResourceText(textlist::Service.Entry(item)).str();
    if (section.empty())
        ErrorHandler(missingTextError, {HERE}, missingTextDetail, item, /*abortKind=*/1, LogAndShowError);
    return section;
}

bool HasFolder(const CSharedInfo& shared) {
    const std::uint32_t attributes = FileAttributes(shared.GetFolder().c_str());
    return (attributes != noAttributes && (attributes & folderAttribute)) || CreateFolder(shared.GetFolder().c_str());
}

// Tokens and next IDs use all 32 bits, and a token may have more.
std::uint64_t Number(const char* text) { return std::strtoull(text, nullptr, 10); }

// The first number that the copies of this company share in that section, or 0.
std::uint64_t SharedNumber(TextId section) {
    char text[255] = {};
    return PSReadSharedInfo(section.entry, GetPsid().c_str(), text, sizeof text) > 0 ? Number(text) : 0;
}

} // namespace

std::int32_t PSReadSharedInfo(std::int16_t item, const char* key, char* out, std::int32_t size) {
    if (!key || !*key || !out || size <= 0) return 0;
    *out = '\0';
    const std::string section = SectionName(item);
    if (section.empty()) return 0;
    return static_cast<std::int32_t>(_UtilGetPrivateProfileString(
        section.c_str(), key, "", out, static_cast<std::uint32_t>(size), CSharedInfo().GetIniPath().c_str(), __FILE__,
        __LINE__));
}

bool PSWriteSharedInfo(std::int16_t item, const char* key, const char* value) {
    if (!key || !*key) return false;
    const CSharedInfo shared;
    if (!HasFolder(shared)) return false;
    const std::string section = SectionName(item);
    return !section.empty() &&
           _UtilWritePrivateProfileString(section.c_str(), key, value, shared.GetIniPath().c_str(), __FILE__, __LINE__);
}

void PSWriteLocalNextIDs() {
    const CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    const std::string ids =
        Util::FormatText("%lu,%lu,%lu,%lu", counters.GetLocalNextPayCheckID(), counters.GetLocalNextPayrollTxID(),
                         counters.GetLocalNextEmployeeID(), counters.GetLocalNextPayrollItemID());
    PSWriteSharedInfo(text::NextIDsSection.entry, GetPsid().c_str(), ids.c_str());
}

bool IsPSTokenOutOfSynch() {
    return SharedNumber(text::LastTokenSection) > Number(GetPPayrollDynPrefs()->GetWendraToken().c_str()) ||
           OtherCopyHasNewerPaychecks();
}

bool OtherCopyHasNewerPaychecks() {
    return SharedNumber(text::NextIDsSection) > GetPPayrollDynPrefs()->GetLocalNextPayCheckID(); // it comes first
}

void PSWarnOutOfSyncToken() {
    if (!FeaturePermissionAvailable(ProgramFeature::Payroll, 0, false) || !IsPSTokenOutOfSynch()) return;
    if (!PSTestServiceStatus(PSEitherService, PSServiceActive) && !HcmHelper::IsGuidelineEnabledForDR()) return;
    WarnMsgO({HERE}, text::CompanyFileOutOfDate);
}
