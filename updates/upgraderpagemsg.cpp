#include "updates/upgraderpagemsg.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/waiting.h"
#include "host/storehost/failedreads.h"
#include "host/windows/results.h"
#include "rules/workerscompmanager.h"
#include "service/constrictor.h"
#include "service/featurestatuschange.h"
#include "service/reminders.h"
#include "service/servicesguide.h"
#include "updates/plansetup.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

using namespace EmployeeManagement;

constexpr std::int32_t federalFormsSubtype = 1; // the subtypes above it also have state forms
constexpr std::int32_t highestSubtype = 3;

OpenUpgraderPageAppMsg* pending = nullptr;

bool SwitchChannelsOn(std::int32_t subtype) {
    const bool hasChannels = subtype >= federalFormsSubtype && subtype <= highestSubtype;
    return !hasChannels || SwitchPayrollChannelsOn(/*withStateForms=*/subtype > federalFormsSubtype);
}

// A plan that the company had from the start was never recorded as having been available, so its use counts too.
bool BringsWorkersCompForTheFirstTime(const WorkersCompManager& manager, FSService service, std::int32_t oldSubtype,
                                      std::int32_t newSubtype) {
    const ServiceType type = ServiceLevel(service).GetType();
    return ServicesGuide::IsFeatureIncluded(ServiceLevel(type, newSubtype), FeatureWC) &&
           !ServicesGuide::IsFeatureIncluded(ServiceLevel(type, oldSubtype), FeatureWC) &&
           !HasFeatureBeenAvailable(FeatureWC) && !manager.WorkersCompHasEverBeenOn();
}

bool IntroduceWorkersComp(WorkersCompManager& manager) {
    if (FAILED(manager.SetTracking(false)) || FAILED(manager.SetExcludeOvertimePremium(true))) {
        Log::Error("The first settings of workers compensation could not be stored");
        return false;
    }
    manager.Initialize();
    try {
        PostWorkersCompPromoReminder();
    } catch (const _com_error& error) {
        Log::Error("The alert about workers compensation could not be posted: %s", error.ErrorMessage());
    }
    return true;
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

void FollowPlanChange(std::int32_t oldSubtype) {
    const std::int32_t subtype = AgreementSubtype();
    if (subtype == oldSubtype) return;
    const CPayrollDynPrefs* const preferences = GetPPayrollDynPrefs();
    PostOpenUpgraderPageAppMsg(WhatClassicService(), oldSubtype, subtype, preferences && preferences->GetPAYSUP() != 0);
}

void SetUpChannelsForServiceChange(const OpenUpgraderPageAppMsg& message, std::int32_t oldSubtype,
                                   std::int32_t newSubtype) {
    const WaitCursor waiting;
    const ReadWatch reads;
    // After a set-up that failed, the next one begins with the plan that the company had before.
    const std::optional<std::int32_t> lastSubtype = SubtypeSetUp();
    if (!lastSubtype) SetSubtypeSetUp(oldSubtype);
    bool complete = SwitchChannelsOn(newSubtype);
    WorkersCompManager& workersComp = *WorkersCompManager::GetInstance();
    const bool isFirst =
        BringsWorkersCompForTheFirstTime(workersComp, message.service, lastSubtype.value_or(oldSubtype), newSubtype);
    // The defaults would replace the settings of a company that has used the feature.
    if (isFirst && !reads.Failed()) complete = IntroduceWorkersComp(workersComp) && complete;
    workersComp.UpdateConstrictorStatus();
    if (complete && !reads.Failed() && UpdateFeaturesBeenAvailable() && !reads.Failed()) SetSubtypeSetUp(newSubtype);
}
