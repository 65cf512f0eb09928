// The window that lists the employees so that their direct deposit can be edited.
#include "host/hostshell/application.h"
#include "host/wagecalc/taxtable.h"
#include "resources/forms.h"
#include "resources/texts/formquestions.h"
#include "wizards/panetables.h"
#include "wizards/psapply.h"
#include "wizards/signuphelpers.h"
#include "wizards/vfywzbas.h"

namespace deposits = form::EmployeeDeposits;

namespace {

// Belongs to the window, from its first event to its last.
struct EmployeeList : CVfyWizBase {
    using CVfyWizBase::m_employees;
};

void Press(FormWinTag* window, EmployeeList& list, std::int16_t button) {
    if (button == deposits::Help) SignUp::ShowHelp("HAP_PS_DIRECT_DEPOSIT");
    const CEmpInfo* const selected = RowAt(list.m_employees, ObjSelectedRow({window, deposits::List}));
    bool listError = false;
    if (button == deposits::Edit && selected) SignUp::EditDirectDeposit(*selected, listError);
}

} // namespace

void DirectDepositWindow(std::uint8_t) {
    FormWinCreate(
        GetVXPInstance(), deposits::Id, DirectDepositProc, nullptr, GetVXFrameWind(), nullptr, false, nullptr);
}

std::int64_t DirectDepositProc(FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t number,
                               std::int64_t a, std::int64_t) {
    if (event == FormEvent::Build) {
        auto list = std::make_unique<EmployeeList>();
        if (!CTaxTable::GetTaxTable(true) || !list->EmployeeInit(false, nullptr, nullptr, false))
            return FormReply::Abort;
        FormWinSetRefCon(window, list.release());
    }
    auto* const list = static_cast<EmployeeList*>(FormWinGetRefCon(window));
    if (!list) return 0;
    switch (event) {
    case FormEvent::Center:
        FormWinCenterWindow(window);
        if (list->m_employees.empty()) ObjDisable({window, deposits::Edit});
        break;
    case FormEvent::ListCount: return std::ssize(list->m_employees);
    case FormEvent::ListText:
        if (const CEmpInfo* const info = RowAt(list->m_employees, a)) return reinterpret_cast<std::int64_t>(info->name);
        break;
    case FormEvent::IsList: return number == deposits::List;
    case FormEvent::Click:
        if (number == deposits::ListArea) ObjClick({window, deposits::List});
        break;
    case FormEvent::Press: Press(window, *list, number); break;
    case FormEvent::SaveAndClose:
        FormMgrSaveNClose(FormWinGetFormMgr(window), text::SaveChangesQuestion.list, text::SaveChangesQuestion.entry,
                          text::SaveChangesQuestion.module);
        break;
    case FormEvent::Last:
        FormWinSetRefCon(window, nullptr);
        delete list;
        break;
    default: break;
    }
    return 0;
}
