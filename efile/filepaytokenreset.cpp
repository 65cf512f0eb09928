#include "efile/filepaytokenreset.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/dialogkit/messages.h"
#include "host/wageassets/resources.h"
#include "resources/forms.h"
#include "resources/texts/tokenreset.h"

void FilePayTokenReset::Create() { (new FilePayTokenReset)->DisplayUI(); }

void FilePayTokenReset::DisplayUI() {
    const FormBinds binds{{form::TokenReset::NewToken, &m_newToken}};
    std::int16_t button = FormButton::Ok;
    if (!FormWinCreate(GetVXPInstance(), form::TokenReset::Id, FormProc, this, 0, this, true, &button, binds))
        delete this; // no OnDestroy will come
}

std::int64_t FilePayTokenReset::FormProc(FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t number,
                                         std::int64_t a, std::int64_t b) {
    auto* reset = static_cast<FilePayTokenReset*>(FormWinGetRefCon(form));
    if (!reset) return 0;
    switch (event) {
    case FormEvent::Build: return reset->OnCreate(form, a) ? 0 : std::int64_t{FormReply::Abort};
    case FormEvent::Last: reset->OnDestroy(); return 0;
    case FormEvent::Press: {
        constexpr std::int32_t detailShift = 16;
        std::int16_t detail = 0;
        const auto result = static_cast<std::uint16_t>(reset->OnObjClick(number, a, b, &detail));
        return std::int64_t{static_cast<std::uint16_t>(detail)} << detailShift | result;
    }
    default: return 0;
    }
}

bool FilePayTokenReset::OnCreate(FormWinTag* form, std::int64_t) {
    const std::uint32_t token = GetPPayrollDynPrefs()->GetFPLastToken();
    FormWinSetObjTitle(
        form, form::TokenReset::LastToken, Util::FormatText(ResourceText(text::LastTokenIs).c_str(), token));
    return true;
}

void FilePayTokenReset::OnDestroy() { delete this; }

FilePayTokenReset::FormClickReturnType FilePayTokenReset::OnObjClick(std::int16_t object, std::int64_t, std::int64_t,
                                                                     std::int16_t*) {
    if (object == FormButton::Ok) return OnOk();
    if (object == form::TokenReset::Help) MessageContextContainer({HERE}).InfoMsgOHTML({}, text::ResetTokenHelp);
    return ClickAccepted;
}

FilePayTokenReset::FormClickReturnType FilePayTokenReset::OnOk() {
    const MessageContextContainer messages({HERE});
    if (!messages.YesNoMsgO(text::ResetTokenCaption, text::ResetTokenQuestion) ||
        !messages.YesNoMsgO(text::ResetTokenSureCaption, text::ResetTokenSureQuestion))
        return ClickRefused;
    if (!GetPPayrollDynPrefs()->SetFPLastToken(m_newToken)) {
        WarnMsgO({HERE}, text::TokenNotChanged);
        return ClickRefused;
    }
    PrefsWriteAll(PrefGroupOnline);
    messages.InfoMsgO(text::TokenChanged);
    return ClickAccepted;
}
