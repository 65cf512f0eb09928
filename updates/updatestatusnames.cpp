// The names of an update's statuses, and the developer's window in which they can be edited.
#include "service/validate.h"

#include "host/corekit/inifile.h"
#include "host/corekit/text.h"
#include "host/hostbase/product.h"
#include "host/small/remotesession.h"
#include "host/small/statereset.h"
#include "service/serviceutils.h"
#include "service/viewdatabuffer.h"
#include "updates/updatepayrollinfo.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <span>
#include <string>

namespace {

using Names = std::span<const char* const>; // in the order of their values

constexpr const char* channelNames[] = {
    "CHANSTAT_NONE",    "CHANSTAT_UPTODATE", "CHANSTAT_OLDEDITION", "CHANSTAT_TTAVAIL",
    "CHANSTAT_UPDATED", "CHANSTAT_ERROR",    "CHANSTAT_CANCELLED"};
constexpr const char* taxTableNames[] = {
    "TTSTAT_NONE",
    "TTSTAT_UPTODATE",
    "TTSTAT_UPDATED",
    "TTSTAT_ERROR",
    "TTSTAT_DATE",
    "TTSTAT_DATE_EXPIRED",
    "TTSTAT_TABLE_OLDPAYCHK",
    "TTSTAT_TABLE_ONGRACE",
    "TTSTAT_TABLE_OUTOFDATE",
    "TTSTAT_TABLE_OK"};
constexpr const char* formsNames[] = {"VXFSTAT_NONE", "VXFSTAT_UPTODATE", "VXFSTAT_UPDATED", "VXFSTAT_ERROR"};
constexpr const char* componentNames[] = {
    "CPSPTE_STAT_NONE", "CPSPTE_STAT_UPTODATE", "CPSPTE_STAT_UPDATED", "CPSPTE_STAT_ERROR"};

bool tweakConfirmed = false;

const char* NameOf(Names names, std::int32_t status) {
    return status >= 0 && status < std::ssize(names) ? names[static_cast<std::size_t>(status)] : "";
}

void CopyName(char* text, Names names, std::int32_t status) {
    if (const char* name = NameOf(names, status); text && *name != '\0') std::strcpy(text, name);
}

template <class Status>
Status ValueOf(Names names, const char* name) {
    const auto found = std::ranges::find_if(
        names, [&](const char* one) { return name && Util::CompareStrings(one, name, Util::CaseIgnored) == 0; });
    return static_cast<Status>(found == names.end() ? 0 : found - names.begin());
}

} // namespace

void VexleyValidator::GetChannelStatusString(char* text, ChannelStatus status) const {
    CopyName(text, channelNames, status);
}

void VexleyValidator::GetTTValidationStatusString(char* text, TTValidationStatus status) const {
    CopyName(text, taxTableNames, status);
}

void VexleyValidator::GetVXFormsValidationStatusString(char* text, VXFormsValidationStatus status) const {
    CopyName(text, formsNames, status);
}

void VexleyValidator::GetCPSPTEValidationStatusString(char* text, CPSPTEValidationStatus status) const {
    CopyName(text, componentNames, status);
}

ChannelStatus VexleyValidator::GetChannelStatusEnum(const char* name) const {
    return ValueOf<ChannelStatus>(channelNames, name);
}

TTValidationStatus VexleyValidator::GetTTValidationStatusEnum(const char* name) const {
    return ValueOf<TTValidationStatus>(taxTableNames, name);
}

VXFormsValidationStatus VexleyValidator::GetVXFormsValidationStatusEnum(const char* name) const {
    return ValueOf<VXFormsValidationStatus>(formsNames, name);
}

CPSPTEValidationStatus VexleyValidator::GetCPSPTEValidationStatusEnum(const char* name) const {
    return ValueOf<CPSPTEValidationStatus>(componentNames, name);
}

bool AllowPayrollUpdateMessageTweak() {
    if (!ReadSetting(GetVXDataIniFileName(), "debugging", "PayrollUpdateMessageTweak").value_or("N").starts_with('Y'))
        return false;
    tweakConfirmed = tweakConfirmed || OLPChangeDebugSettingOk("Tweak payroll update message");
    return tweakConfirmed;
}

void VexleyValidator::TestingPayrollUpdateMessages() {
    Util::TString text;
    FormatNumberedArgs(
        text,
        "m_ChannelStatus=%1&m_ChannelErrorCode=%2&m_CPSValidationStatus=%3&m_TTValidationStatus=%4&"
        "m_VXFormsValidationStatus=%5",
        NameOf(channelNames, m_ChannelStatus), std::to_string(m_ChannelErrorCode).c_str(),
        NameOf(componentNames, m_CPSValidationStatus), NameOf(taxTableNames, m_TTValidationStatus),
        NameOf(formsNames, m_VXFormsValidationStatus));
    ViewDataBuffer(0, "Set your error codes for display messages", text, nullptr);
    for (std::int32_t i = 0; i <= std::ranges::count(std::string_view(text), '&'); ++i) {
        Util::TString part, key, rest;
        GetDelimitedField(text, i, '&', part, false);
        GetDelimitedField(part, 0, '=', key, true);
        GetDelimitedField(part, 1, '=', rest, true);
        const char* const value = rest.c_str();
        if (key == "m_ChannelStatus") m_ChannelStatus = GetChannelStatusEnum(value);
        if (key == "m_ChannelErrorCode")
            m_ChannelErrorCode = static_cast<std::int32_t>(std::strtoll(value, nullptr, 10));
        if (key == "m_CPSValidationStatus") m_CPSValidationStatus = GetCPSPTEValidationStatusEnum(value);
        if (key == "m_TTValidationStatus") m_TTValidationStatus = GetTTValidationStatusEnum(value);
        if (key == "m_VXFormsValidationStatus") m_VXFormsValidationStatus = GetVXFormsValidationStatusEnum(value);
    }
}

const StateReset stateReset([] { tweakConfirmed = false; });
