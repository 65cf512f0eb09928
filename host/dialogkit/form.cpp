#include "host/dialogkit/form.h"

#include "host/commandhub/runner.h"
#include "host/corekit/log.h"
#include "host/corekit/scopedvalue.h"
#include "host/desk/desk.h"
#include "host/dialogkit/drive.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/modeless.h"
#include "host/dialogkit/objects.h"
#include "host/dialogkit/openform.h"
#include "host/small/statereset.h"
#include "host/wageassets/resources.h"
#include "host/windows/http.h"
#include "host/windows/messagequeue.h"
#include "host/windows/screen.h"
#include "resources/texts/formquestions.h"

#include <algorithm>
#include <map>
#include <utility>

namespace {

bool notifyingChange = false;

std::map<std::int16_t, std::int32_t>& Refused() {
    static std::map<std::int16_t, std::int32_t> forms;
    return forms;
}

std::shared_ptr<FormWinTag>& LastClosed() {
    static std::shared_ptr<FormWinTag> form;
    return form;
}

// The drivers of modeless forms. Each stays valid after its form has closed, until the next form opens.
std::vector<std::shared_ptr<FormDriver>>& ModelessDrivers() {
    static std::vector<std::shared_ptr<FormDriver>> drivers;
    return drivers;
}

bool IsModalFormOpen() {
    return std::ranges::any_of(OpenForms(), [](const auto& form) { return form->modal && form->IsOpen(); });
}

// Called while a transfer waits, to keep the form that runs it responsive.
void NotifyWorkingForm() {
    for (auto form = OpenForms().rbegin(); form != OpenForms().rend(); ++form)
        if ((*form)->working) return (*form)->NotifyChanged();
}

const bool connected = [] {
    SetModalFormTest(IsModalFormOpen);
    HttpClient::OnWait(NotifyWorkingForm);
    OnPlace([](Window window, std::int32_t show) {
        for (const auto& form : OpenForms())
            if (form->window == window && show != 0) form->visible = true;
    });
    return true;
}();

// The objects of a plain form, which sends every event to its procedure.
struct PlainForm final : FormMgrTag {
    using FormMgrTag::FormMgrTag;

    std::int64_t SendEvent(FormEventType event, FormObjTag* object, std::int64_t a, std::int64_t b) override {
        return window.Send(event, object, a, b);
    }

    bool LeaveField(FormObjTag& object, std::string text) override {
        if (object.def.maxLength > 0) text = TruncateToBytes(text, static_cast<std::size_t>(object.def.maxLength));
        if (!PrepareField(object, text)) return false;
        const void* value = object.value ? object.value->Prepared() : text.c_str();
        if (SendEvent(FormEvent::FieldLeft, &object, reinterpret_cast<std::int64_t>(value), 1) != 0) return false;
        if (!PassesAddedFilter(object) || !StoreField(object, text)) return false;
        SendEvent(FormEvent::FieldChanged, &object, 0, 0);
        return true;
    }

    bool Tick(FormObjTag& object, bool on) override {
        return LeaveField(object, std::to_string(object.def.kind == ObjectKind::RadioButton ? object.def.value : on));
    }

    bool Press(FormObjTag& button) override {
        if (button.def.kind != ObjectKind::Button) return false;
        // Only the low 16 bits of the result count.
        if (static_cast<std::int16_t>(SendEvent(FormEvent::Press, &button, 0, 0)) != 0) return true;
        if (!window.IsOpen() || !button.def.closes) return true;
        if (button.def.number != FormButton::Ok) window.Close(button.def.number);
        else if (SendEvent(FormEvent::Ok, &button, 0, 0) != FormReply::StayOpen) Accept();
        return true;
    }

    bool CloseBox() override {
        if (!window.def.closeBox) return false;
        if (SendEvent(FormEvent::CloseBox, nullptr, 0, 0) == 0) {
            window.Close(FormButton::Cancel);
            return true;
        }
        const bool keep = MessageContextContainer(Util::SourceContext(HERE))
                              .YesNoMsgO(window.title, text::SaveChangesQuestion, true) != 0;
        if (!keep) window.Close(FormButton::Cancel);
        else if (SendEvent(FormEvent::Ok, Find(FormButton::Ok), 0, 0) != FormReply::StayOpen) Accept();
        return !window.IsOpen();
    }

    void Accept() {
        if (!window.IsOpen() || SendEvent(FormEvent::Accepting, nullptr, 0, 0) == FormReply::DoNotAccept) return;
        SendEvent(FormEvent::Accepted, nullptr, 0, 0);
        window.Close(FormButton::Ok);
    }
};

std::shared_ptr<FormWinTag> OpenForm(Module module, std::int16_t number, FormProc procedure, void* reference,
                                     Window owner, const FormBinds& binds) {
    const FormDef& def = ResourceForm(module, number);
    if (!def || Refused()[number] > 0) {
        if (def) --Refused()[number];
        Log::Error("Form %d cannot be made", number);
        return nullptr;
    }
    LastClosed().reset();
    std::erase_if(ModelessDrivers(), [](const auto& driver) { return !driver->IsOpen(); });
    const auto form = std::make_shared<FormWinTag>(def, std::move(procedure), reference, owner);
    form->manager = std::make_unique<PlainForm>(*form);
    form->manager->Build(def.objects, binds);
    OpenForms().push_back(form);
    return form;
}

// Builds and shows the form. Returns false if its procedure has closed it.
bool Show(FormWinTag& form, void* data, bool hidden) {
    if (form.Send(FormEvent::Build, nullptr, reinterpret_cast<std::int64_t>(data)) == FormReply::Abort && form.IsOpen())
        form.Close(FormButton::Cancel);
    if (!form.IsOpen()) return false;
    form.manager->StartTables();
    form.Send(FormEvent::Center);
    form.visible = !hidden;
    return form.IsOpen();
}

// Returns the button that closed the form.
std::int16_t RunModal(const std::shared_ptr<FormWinTag>& form, void* data, bool hidden) {
    const OpenFormGuard guard(form);
    form->modal = true;
    if (!Show(*form, data, hidden)) return form->closingButton;
    form->Idle();
    if (!form->IsOpen()) return form->closingButton;
    ObjectsDriver<FormDriver> driver(*form);
    GetDesk().Form(driver);
    if (!form->IsOpen()) return form->closingButton;
    Log::Error("The desk left form %d open", form->def.number);
    form->Close(FormButton::Cancel);
    return form->closingButton;
}

// The placeholder that is returned for a modal form, which no longer exists by then.
FormWinTag* Ended() {
    static const FormDef none;
    static FormWinTag ended(none, {}, nullptr, 0);
    ended.closed = true;
    return &ended;
}

} // namespace

std::vector<std::shared_ptr<FormWinTag>>& OpenForms() {
    static std::vector<std::shared_ptr<FormWinTag>> forms;
    return forms;
}

bool IsNotifyingChange() { return notifyingChange; }

void KeepUntilNextForm(const std::shared_ptr<FormWinTag>& form) { LastClosed() = form; }

FormWinTag::FormWinTag(const FormDef& def, FormProc procedure, void* reference, Window owner)
    : def(def), procedure(std::move(procedure)), reference(reference), owner(owner), title(def.title) {
    static Window last = 0;
    window = ++last;
}

std::int64_t FormWinTag::Send(FormEventType event, FormObjTag* object, std::int64_t a, std::int64_t b) {
    if (!procedure || closed) return 0;
    return Within([&] { return procedure(this, event, object, object ? object->def.number : std::int16_t{0}, a, b); });
}

void FormWinTag::Idle() {
    constexpr std::int32_t maxMessages = 1000; // a message that reposts itself must not block the user
    if (sendsIdle) Send(FormEvent::Idle);
    for (std::int32_t left = maxMessages; left > 0 && IsOpen() && MessageQueue::PeekMessageA(); --left) {
        if (MessageQueue::GetMessageA() != MessageQueue::Taken) return Close(FormButton::Cancel); // the program ends
        const ScopedValue inside(working, true);
        MessageQueue::DispatchMessageA();
    }
}

void FormWinTag::Close(std::int16_t button) {
    if (!IsOpen()) return;
    closing = true;
    closingButton = button;
    if (depth == 0 || !modal) Finish();
}

void FormWinTag::Finish() {
    if (std::exchange(ending, true)) return;
    const std::shared_ptr<FormWinTag> keepAlive = shared_from_this();
    visible = false;
    Send(FormEvent::Closing);
    manager->EndTables();
    Send(FormEvent::Last);
    closed = true;
    manager->Unbind();
    std::erase(OpenForms(), keepAlive);
    KeepUntilNextForm(keepAlive);
}

void FormWinTag::NotifyChanged() {
    if (!working || !IsOpen() || notifyingChange) return;
    const ScopedValue inside(notifyingChange, true);
    ObjectsDriver<FormDriver> driver(*this);
    GetDesk().Changed(driver);
}

FormWinTag* FormWinCreate(Module module, std::int16_t number, FormProc procedure, void* reference, Window owner,
                          void* data, bool modal, std::int16_t* closingButton, const FormBinds& binds) {
    const std::shared_ptr<FormWinTag> form = OpenForm(module, number, std::move(procedure), reference, owner, binds);
    if (!form) return nullptr;
    if (modal) {
        const std::int16_t button = RunModal(form, data, false);
        if (closingButton) *closingButton = button;
        return Ended();
    }
    Show(*form, data, false);
    // The desk gets the form after the caller has returned.
    MessageQueue::Post([form] {
        if (!form->IsOpen()) return;
        form->Idle();
        if (!form->IsOpen()) return;
        const auto driver = std::make_shared<ObjectsDriver<FormDriver>>(*form); // kept for as long as the desk has it
        ModelessDrivers().push_back(driver);
        GetDesk().Form(*driver);
    });
    return form.get();
}

FormWinTag* FormWinCreateHidden(Module module, std::int16_t number, FormProc procedure, void* data, Window owner,
                                bool hidden) {
    const std::shared_ptr<FormWinTag> form = OpenForm(module, number, std::move(procedure), data, owner, {});
    if (!form) return nullptr;
    RunModal(form, data, hidden);
    return Ended();
}

void FormWinClose(FormWinTag* form, std::int16_t closingButton, std::int16_t) {
    // The user may have closed the form without its owner noticing.
    const auto open = std::ranges::find(OpenForms(), form, &std::shared_ptr<FormWinTag>::get);
    if (open != OpenForms().end()) form->Close(closingButton);
}

std::vector<WindowInfo> ModelessWindows() {
    std::vector<WindowInfo> windows;
    for (auto form = OpenForms().rbegin(); form != OpenForms().rend(); ++form) {
        const FormWinTag& open = **form;
        if (!open.modal && open.IsOpen()) windows.push_back({open.window, open.title, open.def.number});
    }
    return windows;
}

void CloseModelessWindows(const std::set<std::int32_t>& kinds) {
    const std::vector<std::shared_ptr<FormWinTag>> open = OpenForms();
    for (const auto& form : open)
        if (!form->modal && (kinds.empty() || kinds.contains(form->def.number))) form->Close(FormButton::Cancel);
}

void FormWinSetTitle(FormWinTag* form, const std::string& title) {
    if (!form) return;
    form->title = title;
    form->NotifyChanged();
}

Window FormWinGetWindow(FormWinTag* form) { return form ? form->window : 0; }

void* FormWinGetRefCon(FormWinTag* form) { return form ? form->reference : nullptr; }

void FormWinSetRefCon(FormWinTag* form, void* reference) {
    if (form) form->reference = reference;
}

FormMgrTag* FormWinGetFormMgr(FormWinTag* form) { return form ? form->manager.get() : nullptr; }

bool FormWinIsEditable(FormWinTag* form) { return form && form->editable; }

void FormWinCenterWindow(FormWinTag*) {}

void FormWinUpdate(FormWinTag* form) {
    if (form) form->NotifyChanged();
}

void FormWinWarnMsg(Module module, FormWinTag* form, std::int16_t object, std::int16_t list, std::int32_t entry) {
    WarnMsgO(Util::SourceContext(HERE), module, list, entry);
    if (form) ObjSelect({form, object});
}

void FormWinWarnMsg(FormWinTag* form, std::int16_t object, TextId text) {
    FormWinWarnMsg(text.module, form, object, text.list, text.entry);
}

std::string FormWinGetObjTitle(FormWinTag* form, std::int16_t object, std::int32_t limit) {
    return ObjText({form, object}, limit);
}

void FormWinSetObjTitle(FormWinTag* form, std::int16_t object, const std::string& title) {
    ObjSetText({form, object}, title);
}

FormObjTag* FormWinGetObjHandle(FormWinTag* form, std::int16_t object) {
    return FormMgrGetObjHandle(FormWinGetFormMgr(form), object);
}

void FormWinSetObjFormat(FormWinTag* form, std::int16_t object, std::int32_t format, bool on) {
    FormObjTag* found = FormWinGetObjHandle(form, object);
    if (!found) return;
    found->format = on ? found->format | format : found->format & ~format;
}

void FormWinAddObjFormat(FormWinTag* form, std::int16_t object, std::int32_t format, std::int16_t) {
    FormWinSetObjFormat(form, object, format, true);
}

void FormMgrSaveNClose(FormMgrTag* manager, std::int16_t, std::int32_t, Module) {
    if (!manager || !manager->window.IsOpen()) return;
    if (FormObjTag* ok = manager->Find(FormButton::Ok)) manager->Press(*ok);
}

void RefuseForm(std::int16_t form, std::int32_t times) { Refused()[form] = times; }

const StateReset stateReset(
    [] {
        ModelessDrivers().clear();
        OpenForms().clear();
        LastClosed().reset();
        Refused().clear();
    },
    StateReset::DestroyObjects);
