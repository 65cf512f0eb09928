#include "updates/plansetup.h"

#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/storehost/failedreads.h"
#include "service/behaviours.h"
#include "updates/appmessages.h"
#include "updates/updatechannels.h"

#include <charconv>
#include <string>

namespace {

constexpr char subtypeKey[] = "PlanSetUp";
constexpr char waitingKey[] = "WaitsForOnlineUpdates"; // the switch is set, but no channel is

std::optional<std::string> Read(const Util::TString& key) {
    return ReadSetting(GetPayrollChannelsCheckFilename(), GetPayrollChannelsCheckINISectionName(), key);
}

bool Write(const Util::TString& key, const std::string& value) {
    const bool written = _UtilWritePrivateProfileString(
        GetPayrollChannelsCheckINISectionName().c_str(), key.c_str(), value.c_str(),
        GetPayrollChannelsCheckFilename().c_str(), __FILE__, __LINE__);
    if (!written) Log::Error("The state of the payroll channels could not be stored");
    return written;
}

} // namespace

bool SwitchPayrollChannelsOn(bool withStateForms) {
    const ReadWatch reads;
    const bool allowed = EmployeeManagement::SubscriptionDrivenBehaviors().CanReceiveOnlineUpdates();
    if (reads.Failed()) return false;
    if (!allowed) return Write(waitingKey, "Y") && Write(GetPayrollChannelsCheckINIDataId(), "Y");
    bool all = true;
    const auto switchOn = [&all](const Util::TString& name) {
        all = SetChannelDownloadState(name.c_str(), true, true, false) && all;
    };
    switchOn(GetPayrollChannelName());
    switchOn(GetVXFViewerChannelName());
    switchOn(GetVXFFedChannelName());
    if (withStateForms) switchOn(GetVXFStateChannelName());
    return all && Write(waitingKey, "N") && Write(GetPayrollChannelsCheckINIDataId(), "Y");
}

bool AreChannelsSwitchedOn() {
    const std::optional<std::string> value = Read(GetPayrollChannelsCheckINIDataId());
    return value && value->starts_with('Y');
}

bool DoWaitingChannelsGetUpdates() {
    return Read(waitingKey) == "Y" && EmployeeManagement::SubscriptionDrivenBehaviors().CanReceiveOnlineUpdates();
}

std::optional<std::int32_t> SubtypeSetUp() {
    const std::string value = Read(subtypeKey).value_or("");
    std::int32_t subtype = 0;
    const auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), subtype);
    if (error != std::errc()) return std::nullopt;
    return subtype;
}

void SetSubtypeSetUp(std::int32_t subtype) { Write(subtypeKey, std::to_string(subtype)); }
