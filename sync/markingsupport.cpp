#include "sync/markingsupport.h"

#include "host/hostbase/clocktime.h"
#include "host/hostbase/switches.h"
#include "host/storedsettings/dbpreferences.h"
#include "service/payrollstatus.h"
#include "sync/nonddstatehelper.h"

#include <cstdlib>
#include <utility>

std::int32_t SwitchNumber(const char* section, const char* key, std::int32_t usual) {
    const std::string text = KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE(section, key);
    const std::int64_t number = std::strtoll(text.c_str(), nullptr, 10);
    return !text.empty() && std::in_range<std::int32_t>(number) ? static_cast<std::int32_t>(number) : usual;
}

std::string CompanyPreference(const char* name) {
    std::string value;
    DBPreferences::GetCompanyDBPreference(name, value);
    return value;
}

DateType32 DayOfStoredTime(const char* name) {
    const std::uint32_t seconds = SystemTimeAndTimeTConverter::timestamp(CompanyPreference(name));
    return seconds == 0 ? DateType32() : DateAndTimeToDate(seconds);
}

void TrackNonDD(const char* action, const std::string& message) {
    PayrollStatus::PayrollQuickLogToSplunkAndDataLake(
        "PAYROLL_NONDD", action, NonDDStateHelper::GetInstance().GetAccessPoint(), message);
}
