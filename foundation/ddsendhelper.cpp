#include "include/foundation/ddsendhelper.h"

#include "host/corekit/log.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostbase/switches.h"
#include "include/service/flexsubs.h"
#include "include/service/fsfeatures.h"

#include <string>

bool DDSendHelper::IsDDSendAvailable() {
    constexpr PSServiceType taxService = 1;
    constexpr PSServiceStatus active = 4;
    return !KillSwitchHelper::getInstance().IsFeatureEnabled("DDSend", "DDSendDisabled") &&
           !IsFeatureAvailable(FeatureSRK2) && !PSTestServiceStatus(taxService, active) && IsDirectDepositActive(1) &&
           IsFeatureEnableInTVQ();
}

bool DDSendHelper::IsFeatureEnableInTVQ() {
    if (KillSwitchHelper::getInstance().IsFeatureEnabled("DDSend", "TVQDisabled")) {
        Util::GetOps().MessageFunctor(1, 5, HERE)("DDSend Experimentation is disabled through DCE");
        return true;
    }
    std::string experiment;
    FileSystem::DCE::GetValue2("DDSend", "ExperimentNumber", experiment);
    if (experiment.empty()) experiment = "63775";
    const TVQExperimentHelper& helper = TVQExperimentHelper::getInstance();
    return helper.IsFeatureAvailableInTvq(experiment, helper.getValue(0));
}
