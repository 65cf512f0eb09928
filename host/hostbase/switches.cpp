#include "host/hostbase/switches.h"

#include "host/corekit/inifile.h"
#include "host/corekit/remoteconfig.h"
#include "host/corekit/text.h"
#include "host/hostbase/product.h"
#include "host/small/statereset.h"

#include <exception>

namespace {

bool IsOn(const std::string& value) {
    for (const char* on : {"1", "Y", "TRUE"}) {
        if (Util::CompareStrings(value, on, Util::CaseIgnored) == 0) return true;
    }
    return false;
}

// An unreadable value counts as absent, so that a failure never turns a feature on.
std::string Remote(const Util::TString& section, const Util::TString& key) {
    std::string value;
    try {
        FileSystem::DCE::GetValue(section, key, value);
    } catch (const std::exception&) {
        return {};
    }
    return value;
}

} // namespace

KillSwitchHelper& KillSwitchHelper::getInstance() {
    static KillSwitchHelper helper;
    return helper;
}

Util::TString KillSwitchHelper::GetKeyValueFromIniOrDCE(const Util::TString& section, const Util::TString& key) const {
    if (const auto value = ReadSetting(GetVXDataIniFileName(), section, key)) return *value;
    return Remote(section, key);
}

bool KillSwitchHelper::IsFeatureEnabled(const Util::TString& section, const Util::TString& key) const {
    return IsOn(GetKeyValueFromIniOrDCE(section, key));
}

bool KillSwitchHelper::IsFeatureKeyExistAndEnabled(const Util::TString& section, const Util::TString& key) const {
    return IsFeatureEnabled(section, key);
}

bool KillSwitchHelper::IsFeatureEnabledInDCE(const Util::TString& section, const Util::TString& key) const {
    return IsOn(Remote(section, key));
}

TVQExperimentHelper& TVQExperimentHelper::getInstance() {
    static TVQExperimentHelper helper;
    return helper;
}

std::int32_t TVQExperimentHelper::getValue(std::int32_t) const { return 0; }

bool TVQExperimentHelper::IsFeatureAvailableInTvq(const Util::TString& experiment, std::int32_t value) const {
    const auto found = m_values.find(experiment);
    return found != m_values.end() && found->second == value;
}

void TVQExperimentHelper::Clear() { m_values.clear(); }

const StateReset stateReset([] { TVQExperimentHelper::getInstance().Clear(); });
