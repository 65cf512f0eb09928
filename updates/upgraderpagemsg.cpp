#include "updates/upgraderpagemsg.h"

#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/dialogkit/waiting.h"
#include "host/storehost/failedreads.h"
#include "host/windows/results.h"
#include "rules/workerscompmanager.h"
#include "service/behaviours.h"
#include "service/constrictor.h"
#include "service/featurestatuschange.h"
#include "service/reminders.h"
#include "service/servicesguide.h"
#include "updates/appmessages.h"
#include "updates/updatechannels.h"

#include <algorithm>
#include <utility>

namespace {

using namespace EmployeeManagement;

constexpr std::int32_t federalFormsSubtype = 1; // the subtypes above it also have state forms
constexpr std::int32_t highestSubtype = 3;

OpenUpgraderPageAppMsg* pending = nullptr;

void SwitchFormsChannelsOn(std::int32_t subtype) {
    if (subtype < federalFormsSubtype || subtype > highestSubtype) return;
    const auto switchOn = [](const Util::TString& name) { SetChannelDownloadState(name.c_str(), true, true, false); };
    if (SubscriptionDrivenBehaviors().CanReceiveOnlineUpdates()) {
        switchOn(GetVXFViewerChannelName());
        switchOn(GetVXFFedChannelName());
        if (subtype > federalFormsSubtype) switchOn(GetVXFStateChannelName());
    }
    _UtilWritePrivateProfileString(
        GetPayrollChannelsCheckINISectionName().c_str(), GetPayrollChannelsCheckINIDataId().c_str(), "Y",
        GetPayrollChannelsCheckFilename().c_str(), __FILE__, __LINE__);
}

// Returns false after a failed read: the defaults would replace the settings of a company that has used the feature.
bool BringsWorkersCompForTheFirstTime(FSService service, std::int32_t oldSubtype, std::int32_t newSubtype) {
    const ReadWatch reads;
    const ServiceType type = ServiceLevel(service).GetType();
    return ServicesGuide::IsFeatureIncluded(ServiceLevel(type, newSubtype), FeatureWC) &&
           !ServicesGuide::IsFeatureIncluded(ServiceLevel(type, oldSubtype), FeatureWC) &&
           !HasFeatureBeenAvailable(FeatureWC) && !reads.Failed();
}

void IntroduceWorkersComp(WorkersCompManager& manager) {
    if (FAILED(manager.SetTracking(false)) || FAILED(manager.SetExcludeOvertimePremium(true)))
        Log::Error("The first settings of workers compensation could not be stored");
    manager.Initialize();
    try {
        PostWorkersCompPromoReminder();
    } catch (const _com_error& error) {
        Log::Error("The alert about workers compensation could not be posted: %s", error.ErrorMessage());
    }
}

} // namespace

OpenUpgraderPageAppMsg::~OpenUpgraderPageAppMsg() {
    if (pending == this) pending = nullptr;
}

std::int32_t OpenUpgraderPageAppMsg::ProcessMsg() {
    if (pending == this) pending = nullptr; // a request that comes meanwhile gets a message of its own
    const std::uint32_t requested = std::exchange(requests, 0);
    marks = 0;
    if (requested & SetUpChannels) SetUpChannelsForServiceChange(*this, oldSubtype, newSubtype);
    if ((requested & FeaturesChanged) && std::ranges::count(featureChanges, FeatureDD4V, &FeatureChange::feature) > 0)
        CDirectDepositConstrictorManager::GetInstance()->UpdateConstrictorStatus();
    return 0;
}

OpenUpgraderPageAppMsg* PostOpenUpgraderPageAppMsg(FSService service, std::int32_t oldSubtype, std::int32_t newSubtype,
                                                   bool paySup) {
    if (!pending) pending = new OpenUpgraderPageAppMsg;
    pending->requests |= OpenUpgraderPageAppMsg::SetUpChannels;
    pending->marks |= OpenUpgraderPageAppMsg::SetUpChannels;
    pending->oldSubtype = oldSubtype;
    pending->newSubtype = newSubtype;
    pending->paySup = paySup;
    pending->service = service;
    return pending;
}

void SetUpChannelsForServiceChange(const OpenUpgraderPageAppMsg& message, std::int32_t oldSubtype,
                                   std::int32_t newSubtype) {
    const WaitCursor waiting;
    SwitchFormsChannelsOn(newSubtype);
    WorkersCompManager& workersComp = *WorkersCompManager::GetInstance();
    if (BringsWorkersCompForTheFirstTime(message.service, oldSubtype, newSubtype)) IntroduceWorkersComp(workersComp);
    workersComp.UpdateConstrictorStatus();
    UpdateFeaturesBeenAvailable();
}
