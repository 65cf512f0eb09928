// The message at the end of an update, the action that follows it, and the pages about an update.
#include "service/validate.h"

#include "host/commandhub/runner.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/product.h"
#include "host/hostbase/texts.h"
#include "host/hostshell/application.h"
#include "host/small/remotesession.h"
#include "host/wageassets/resources.h"
#include "host/windows/results.h"
#include "resources/messages.h"
#include "resources/texts/updateresults.h"
#include "service/payrollstatus.h"
#include "updates/updatechannels.h"
#include "updates/updatepayrollinfo.h"
#include "updates/updatesteps.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

constexpr char connectionHelp[] = "HAP_PAYROLL_UPDATE_ERROR_12XXX";
constexpr char installHelp[] = "HAP_PAYROLL_UPDATE_ERROR_15XXX";
constexpr char componentHelp[] = "HAP_PAYROLL_UPDATE_ERROR_PSXXX";

struct ChannelError {
    std::int32_t code;
    TextId text;
    const char* helpTopic; // null: the message offers no help
};

constexpr ChannelError channelErrors[] = {
    {411, text::DownloadError411, nullptr},
    {1373, text::DownloadError1373, nullptr},
    {12002, text::DownloadError12002, connectionHelp},
    {12007, text::DownloadError12007, connectionHelp},
    {12029, text::DownloadError12029, connectionHelp},
    {15103, text::DownloadError15103, installHelp},
    {15104, text::DownloadError15104, nullptr},
    {15105, text::DownloadError15105, nullptr},
    {15202, text::DownloadError15202, installHelp},
    {15203, text::DownloadError15203, installHelp},
    {15212, text::DownloadError15212, installHelp},
    {15214, text::DownloadError15214, nullptr},
    {15215, text::DownloadError15215, installHelp},
    {15216, text::DownloadError15215, installHelp},
    {15217, text::DownloadError15215, installHelp},
    {15221, text::DownloadError15215, installHelp},
    {15222, text::DownloadError15222, installHelp},
    {15223, text::DownloadError15223, installHelp},
    {15224, text::DownloadError15215, installHelp},
    {15225, text::DownloadError15215, installHelp},
    {15226, text::DownloadError15215, installHelp},
    {15227, text::DownloadError15227, nullptr},
    {15228, text::DownloadError15215, installHelp},
    {15240, text::DownloadError15240, installHelp},
    {15241, text::DownloadError15241, "HAP_PAYROLL_UPDATE_ERROR_15241"},
    {15242, text::DownloadError15242, installHelp},
    {15243, text::DownloadError15243, nullptr},
    {15244, text::DownloadError15244, nullptr},
    {15245, text::DownloadError15245, nullptr},
    {15246, text::DownloadError15246, nullptr},
    {15247, text::DownloadError15247, nullptr},
    {15250, text::DownloadError15250, installHelp},
    {15261, text::DownloadError15261, nullptr},
    {15262, text::DownloadError15262, nullptr},
    {15263, text::DownloadError15263, nullptr},
    {15270, text::DownloadError15270, nullptr},
    {15271, text::DownloadError15271, installHelp},
    {15273, text::DownloadError15273, nullptr},
    {15274, text::DownloadError15274, nullptr},
    {15275, text::DownloadError15275, nullptr},
    {15276, text::DownloadError15276, installHelp},
    {15281, text::DownloadError15281, nullptr},
};

// Returns the position of the button that the user chose.
std::int32_t ShowMessage(TextId id, std::int32_t icon, std::int32_t errorCode, std::vector<MsgText> buttons) {
    Choice box;
    box.icon = icon;
    box.buttonSet = ButtonSet::Labelled;
    box.caption = text::UpdateCaption;
    box.buttons = std::move(buttons);
    box.text = id;
    box.text.text = ParamString(ResourceText(id), "", "payupdat", "00/00/0000", "", errorCode, "", "").str();
    return MessageContextContainer({HERE}).VXMSG_MessageO(box);
}

// The message comes back after the help, unless the status file turns that off.
void ShowFailure(TextId id, std::int32_t errorCode, const char* helpTopic) {
    constexpr std::int32_t helpButton = 0;
    if (!helpTopic) {
        ShowMessage(id, IconWarning, errorCode, {text::UpdateOk});
        return;
    }
    while (ShowMessage(id, IconWarning, errorCode, {text::UpdateGetHelp, text::UpdateClose}) == helpButton) {
        ExecuteCommand(CCommandAndArgs(
            Util::FormatText("vxw:vxhelp?src=payupdat&action=show&hapid=%s&scope=topic&mode=default", helpTopic)));
        if (PayrollStatus::GetDisableLoopPayrollUpdateErrorMessage()) return;
    }
}

NextAction AskAfterCancel() {
    switch (VXActionMessageWithHelpO({HERE}, message::UpdateStopped, "HAP_PAYROLL_DD_NOT_ACTIVE")) {
    case answer::UpdateStopped::StartAgain: return NextResetAndUpdate;
    case answer::UpdateStopped::UpdateSettings: return NextUpdateSettings;
    default: return NoNextAction;
    }
}

NextAction ReportChannelFailure(ChannelStatus status, std::int32_t code) {
    Log::Error("Payroll Update Failed - Channel Error : %d", code);
    TrackUpdateEvent(Util::FormatText("PAYROLLUPDATE_FAILED ERROR_CODE=%d", code));
    const auto known = std::ranges::find(channelErrors, code, &ChannelError::code);
    if (known != std::end(channelErrors)) {
        ShowFailure(known->text, code, known->helpTopic);
        return NoNextAction;
    }
    if (status == CHANSTAT_CANCELLED) return AskAfterCancel();
    ShowFailure(IsSimplePayrollEdition() ? text::SimpleEditionUpdateError : text::OtherUpdateError, code, nullptr);
    return NoNextAction;
}

struct InstallFailure {
    TextId text;
    const char* status;
    const char* logged;
};

std::optional<InstallFailure> InstallFailureOf(const PayrollValidator& validator) {
    if (validator.m_CPSValidationStatus == CPSPTE_STAT_ERROR)
        return {{text::SetupFilesUnreadable, "CPSPTE_STAT_ERROR", "Vexley can't read your payroll setup files."}};
    if (validator.m_TTValidationStatus == TTSTAT_ERROR) {
        return {
            {text::TaxTableNotInstalled, "TTSTAT_ERROR", "Vexley is having trouble installing your payroll update."}};
    }
    if (validator.m_VXFormsValidationStatus != VXFSTAT_ERROR) return std::nullopt;
    return {{text::TaxFormsNotInstalled, "VXFSTAT_ERROR",
             "Vexley is having trouble installing your Payroll Tax Forms updates."}};
}

// The arguments that both pages share; the address is below the application's folder.
CArguments LocalPage(const Util::TString& address) {
    CArguments page;
    page.PutString("url", address);
    page.PutString("HideURL", "y");
    page.PutString("showToolbar", "y");
    page.PutString("modal", "no");
    page.PutString("relativeURL", "y");
    return page;
}

} // namespace

bool VexleyValidator::DisplayUpdateResult(bool) {
    const std::int32_t code = HRESULT_CODE(m_ChannelErrorCode);
    NextAction next = NoNextAction;
    if (m_ChannelStatus == CHANSTAT_ERROR || m_ChannelStatus == CHANSTAT_CANCELLED) {
        next = ReportChannelFailure(m_ChannelStatus, code);
    } else if (const std::optional<InstallFailure> failure = InstallFailureOf(*this)) {
        Log::Error("Payroll Update Failed - %s", failure->logged);
        TrackUpdateEvent(Util::FormatText("PAYROLLUPDATE_FAILED ERROR_CODE=%s", failure->status));
        ShowFailure(failure->text, code, componentHelp);
    } else {
        const bool updated = (m_TTValidationStatus == TTSTAT_UPDATED && m_NewTaxComplianceFiles) ||
                             m_VXFormsValidationStatus == VXFSTAT_UPDATED;
        ShowMessage(
            updated ? text::PayrollWasUpdated : text::PayrollIsUpToDate, IconInformation, code, {text::UpdateOk});
        if (updated) next = NextShowTaxTable;
    }
    if (next != NoNextAction) SetNextAction(next);
    return next != NoNextAction;
}

bool PayrollValidator::DoNextAction() {
    switch (std::exchange(m_NextAction, NoNextAction)) {
    case NextShowTaxTable: DisplayTaxTableFile(); return true;
    case NextResetAndUpdate:
        if (FAILED(ResetPayrollChannel())) {
            TrackUpdateEvent("ResetPayrollChannel_FAILED");
            return false;
        }
        UpdatePayrollInfo(false, false, false, nullptr, true);
        return true;
    case NextUpdateSettings: OLUpdateConfigure(); return true;
    default: return false;
    }
}

bool PayrollValidator::DisplayTaxTableFile() {
    Util::TString address;
    if (!PayrollStatus::GetPaystatString(GetTaxTableSectionName(), "DisplayPage", address)) return false;
    CArguments page = LocalPage(address + "?Service=LUNDA");
    page.PutString("target", "PayrollUpdateInformation");
    const bool shown = ExecuteCommand(CCommandAndArgs("vxw:vxbrowser", page)) > 0;
    for (const char* key : {"LastFVInstallDate", "LastTTInstallDate", "LastVXFInstallDate"})
        _UtilWritePrivateProfileString(
            "PayrollService", key, nullptr, GetVXDataIniFileName().c_str(), __FILE__, __LINE__);
    return shown;
}

void VexleyValidator::DisplayChannelErrorPage(std::int32_t code) {
    constexpr char name[] = "FAQ_UpdateErrors.htm";
    const bool inHelp = IsFile((GetStartupDir() + "Components\\Help\\FAQ\\" + name).c_str());
    CArguments page = LocalPage(Util::FormatText("Components/%s/%s#%d", inHelp ? "Help/FAQ" : "VXUpdate", name, code));
    page.PutString("center", "y");
    page.PutString("target", "ChanErrorPg");
    page.PutString("unique", "y");
    ExecuteCommand(CCommandAndArgs("vxw:vxbrowser", page));
}
