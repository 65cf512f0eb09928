// The validator's work on the update channels: which are out of date, and their download.
#include "service/validate.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/hostshell/deliverymanager.h"
#include "host/small/remotesession.h"
#include "host/wagecalc/installers.h"
#include "host/windows/clock.h"
#include "host/windows/results.h"
#include "service/derozurirav.h"
#include "service/fsfeatures.h"
#include "service/payrollstatus.h"
#include "service/putils.h"
#include "service/serviceutils.h"
#include "updates/updatechannels.h"

#include <optional>

namespace {

constexpr std::int32_t upToDateDays = 2;

Util::TString Field(const char* text, std::int32_t number) {
    Util::TString field;
    GetDelimitedField(text, number, '_', field, false);
    return field;
}

// Returns the zero date if the channel was never updated.
DateType32 LastUpdateOf(const Util::TString& channel) {
    char text[100] = {};
    if (FAILED(DeliverySystemServiceManager().GetLastUpdate(channel, text, sizeof text))) {
        TrackUpdateEvent("ServiceManager.GetLastUpdate_FAILED");
        return NullDate;
    }
    const DateType32 date = MakeDateFromString((Field(text, 1) + "/" + Field(text, 2) + "/" + Field(text, 0)).c_str());
    return date.IsValid() ? date : NullDate;
}

// Returns nullopt if the delivery service fails.
std::optional<bool> IsInstallPending(const Util::TString& channel) {
    std::int32_t count = 0;
    if (FAILED(DeliverySystemServiceManager().GetInstallPending(channel, &count))) return std::nullopt;
    return count != 0;
}

void WaitForInstalls() {
    constexpr std::int32_t mostPolls = 7200;
    constexpr std::uint32_t pollMilliseconds = 100;
    bool busy = true;
    for (std::int32_t poll = 0; busy && poll < mostPolls; ++poll) {
        busy = false;
        for (const Util::TString& channel :
             {GetPayrollChannelName(), GetVXFViewerChannelName(), GetVXFFedChannelName(), GetVXFStateChannelName()}) {
            const std::optional<bool> pending = IsInstallPending(channel);
            if (!pending) return;
            busy = busy || *pending;
        }
        Sleep(pollMilliseconds);
    }
}

// The channel's files are fetched anew if they have no version or came with the program's installer.
bool NeedsReset(const Util::TString& versionSection) {
    Util::TString version, source;
    if (!PayrollStatus::GetPaystatString(versionSection, "Version", version)) return true;
    PayrollStatus::GetPaystatString(versionSection, "Source", source);
    return source.str().starts_with('I') || source.str().starts_with('i');
}

// Only a host that calls UpdatePayrollChannel itself can ask for state forms, since UpdatePayrollInfo clears the list's
// action.
bool ListAsksForStateForms(const ServiceList* services) {
    constexpr std::int32_t stateFormsAdded = 1;
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    if (!services || services->GetAction() == 0 || !record) return false;
    const std::int32_t index = services->Find(record->GetServiceLevel());
    return index >= 0 && services->GetResult(index) == stateFormsAdded;
}

} // namespace

bool PayrollValidator::SetPayrollBackground(bool on) {
    return SetChannelDownloadState(GetPayrollChannelName().c_str(), on, true, false);
}

bool PayrollValidator::SetEFileBackground(bool on) { return ::SetEFileBackground(on); }

bool PayrollValidator::CheckChannelUpToDate(const Util::TString& channel, std::int32_t days) {
    const DateType32 lastUpdate = LastUpdateOf(channel);
    const std::optional<bool> pending = IsInstallPending(GetPayrollChannelName()); // the other channels depend on it
    if (!pending) TrackUpdateEvent("ServiceManager.GetInstallPending_FAILED");
    return !pending.value_or(true) && DateSub(GetSystemDate(), days) < lastUpdate;
}

bool PayrollValidator::ServiceChannelNeedsUpdate(FSService service) {
    const bool supported = service == CWendraAppNum::SERVICE_4 || service == CWendraAppNum::SERVICE_7 ||
                           service == CWendraAppNum::SERVICE_8;
    return supported && !CheckChannelUpToDate(GetPayrollChannelName(), upToDateDays);
}

// --- editions

bool PayrollValidator::GetPayrollEdition(Util::TString& edition) {
    char text[100] = {};
    if (FAILED(DeliverySystemServiceManager().GetEdition(GetPayrollChannelName(), text, sizeof text))) return false;
    edition = text;
    return true;
}

bool PayrollValidator::UpdatePayrollEdition() {
    Util::TString edition;
    if (!GetPayrollEdition(edition)) return false;
    CPayrollDynPrefs* const prefs = GetPPayrollDynPrefs();
    if (prefs && (prefs->GetPayrollChannelEdition() == edition || prefs->SetPayrollChannelEdition(edition)))
        return true;
    Log::Error("The edition of the payroll channel could not be stored in the company file");
    return false;
}

bool PayrollValidator::ValidateChannelEdition() {
    const CPayrollDynPrefs* const prefs = GetPPayrollDynPrefs();
    const Util::TString recorded = prefs ? prefs->GetPayrollChannelEdition() : Util::TString();
    Util::TString installed;
    if (recorded.IsEmpty() || (GetPayrollEdition(installed) && installed >= recorded)) return true;
    m_ChannelStatus = CHANSTAT_OLDEDITION;
    return false;
}

// --- the update

bool PayrollValidator::IsPayrollChannelDownloadMismatch(bool& federal, bool& viewer, bool& state, bool stateWanted) {
    return CheckPayrollChannelDownloadMismatch(federal, viewer, state, stateWanted);
}

Util::TString PayrollValidator::OutOfDateChannels(bool force, const ServiceList* services) {
    const auto isOld = [&](const Util::TString& name) { return force || !CheckChannelUpToDate(name, upToDateDays); };
    const bool payroll = isOld(GetPayrollChannelName()) || isOld(GetNewFeaturesChannelName());
    const bool forms = IsFeatureIncluded(FeatureSF) || IsFeatureIncluded(FeatureBFF) || IsFeatureIncluded(FeatureEFF);
    const bool stateWanted = forms && (IsStateFormsAvailable() || ListAsksForStateForms(services));
    bool viewer = forms && isOld(GetVXFViewerChannelName());
    bool federal = forms && isOld(GetVXFFedChannelName());
    bool state = stateWanted && isOld(GetVXFStateChannelName());
    if (PayrollStatus::IsForceFGDwnldEnabled() && forms && !(viewer && federal && state))
        IsPayrollChannelDownloadMismatch(federal, viewer, state, stateWanted);

    Util::TString list;
    const auto add = [&](bool wanted, const Util::TString& name) {
        if (wanted) list += list.IsEmpty() ? name : "~" + name;
    };
    add(payroll, GetPayrollChannelName());
    add(payroll, GetNewFeaturesChannelName());
    add(viewer, GetVXFViewerChannelName());
    add(federal, GetVXFFedChannelName());
    add(state, GetVXFStateChannelName());
    return list;
}

bool PayrollValidator::DownloadChannels(const Util::TString& channels) {
    Util::TString first, second, third;
    GetLabelsForDownload(GetPayrollChannelName(), first, second, third);
    const std::int32_t result = DoForegroundDownload(channels, first, second, third);
    if (SUCCEEDED(result)) return true;
    m_ChannelErrorCode = result;
    m_ChannelStatus = HRESULT_CODE(result) == ErrorCancelled ? CHANSTAT_CANCELLED : CHANSTAT_ERROR;
    return false;
}

bool PayrollValidator::InstallPendingChannels() {
    if (FAILED(DeliverySystemServiceManager().Install())) return false;
    WaitForInstalls();
    return ValidateChannelEdition();
}

bool PayrollValidator::UpdatePayrollChannel(bool install, bool force, ServiceList* services) {
    if (IsChannelDownloadSkipped()) return true;
    const std::optional<bool> pending = IsInstallPending(GetPayrollChannelName());
    if (!pending) TrackUpdateEvent("ServiceManager.GetInstallPending_PayrollChannel_FAILED");
    const bool reset = NeedsReset(GetDATVersionSectionName());
    const bool installs = pending.value_or(false) && (install || reset);
    if (reset && !installs) ResetPayrollChannel();

    if (!installs || !InstallPendingChannels()) {
        const Util::TString channels = OutOfDateChannels(force || reset || installs, services);
        if (!channels.IsEmpty() && !DownloadChannels(channels)) return false;
    }
    UpdatePayrollEdition();
    return true;
}
