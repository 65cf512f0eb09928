#include "updates/payrollsetupinstaller.h"

#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/hostshell/application.h"
#include "host/small/statereset.h"
#include "service/payrollstatus.h"
#include "service/serviceutils.h"
#include "updates/updatechannels.h"

namespace {

bool started = false;

Util::TString StagesOf(PayComponentStartType start) {
    switch (start) {
    case ApplicationStart: return "VXStartup,FirstCPSStartup,PreCPSStartup,CPSStartup,PostCPSStartup";
    case FirstComponentStart:
    case BeforeFirstComponentStart: return "FirstCPSStartup,PreCPSStartup,CPSStartup,PostCPSStartup";
    case ComponentStart:
    case BeforeComponentStart: return "CPSStartup,PostCPSStartup";
    }
    return {};
}

} // namespace

VXCPSInstaller::VXCPSInstaller(const Util::TString& dataFile, const Util::TString& settingsFile) {
    Log::Trace("VX-CPS Installer starting: %s", dataFile);
    m_dataFile = dataFile;
    m_settingsFile = settingsFile.IsEmpty() ? GetPayrollChannelPath() + "CPS\\CPS.INI" : settingsFile;
    const bool patch = Util::FindString(dataFile, "PatchStaging", 0, Util::CaseIgnored) >= 0;
    m_manifestFile = GetStartupDir() + "components\\manifest\\af\\" + (patch ? "Patch\\" : "OCD\\") +
                     GetPayrollChannelName() + ".RVK";
}

void VXCPSInstaller::SetInstallMode(PayComponentStartType start) {
    const Util::TString stages = StagesOf(start);
    if (!stages.IsEmpty()) m_allowedStages += m_allowedStages.IsEmpty() ? stages : "," + stages;
    if (start == FirstComponentStart || start == ComponentStart) started = true;
}

bool VXCPSInstaller::InstallModeIsAllowed(const char* section) {
    const Util::TString stage = ReadSetting(m_dataFile, section, "InstallMode").value_or("CPSStartup");
    Util::TString allowed;
    for (std::int32_t i = 0; GetDelimitedField(m_allowedStages, i, ',', allowed, false); ++i) {
        if (allowed == stage) return true;
    }
    return false;
}

bool VXCPSInstaller::hasCPSBeenStarted() { return started; }

const StateReset stateReset([] { started = false; });
