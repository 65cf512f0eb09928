#pragma once
// Remote switches: features that are turned on and off, and values that are set, without a new version. The data
// settings file comes first, then the remote configuration.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <map>
#include <string>

#pragma GCC visibility push(default)

class KillSwitchHelper {
public:
    static KillSwitchHelper& getInstance();

    // "1", "Y" and "TRUE" are on, in any letter case; all else is off, an unknown key too.
    bool IsFeatureEnabled(const Util::TString& section, const Util::TString& key) const;
    bool IsFeatureKeyExistAndEnabled(const Util::TString& section, const Util::TString& key) const;
    bool IsFeatureEnabledInDCE(const Util::TString& section, const Util::TString& key) const; // remote only
    Util::TString GetKeyValueFromIniOrDCE(const Util::TString& section, const Util::TString& key) const;
};

// Experiments that this installation takes part in.
class TVQExperimentHelper {
public:
    static TVQExperimentHelper& getInstance();

    std::int32_t getValue(std::int32_t number) const; // always 0
    bool IsFeatureAvailableInTvq(const Util::TString& experiment, std::int32_t value) const;

    // For the program and tests: the value that this installation has in an experiment.
    void Set(const std::string& experiment, std::int32_t value) { m_values[experiment] = value; }
    void Clear();

private:
    std::map<std::string, std::int32_t> m_values;
};

#pragma GCC visibility pop
