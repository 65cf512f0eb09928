#include "host/dialogkit/wizard.h"

#include "host/corekit/log.h"
#include "host/desk/desk.h"
#include "host/dialogkit/drive.h"
#include "host/dialogkit/openform.h"
#include "host/wageassets/forms.h"
#include "host/wageassets/resources.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

// The objects of one pane, which sends the user's actions to the wizard.
struct PaneManager final : FormMgrTag {
    PaneManager(FormWinTag& window, CWizardIF& wizard, const PaneDef& pane, const WizardFields& fields)
        : FormMgrTag(window), wizard(wizard), pane(pane), title{.number = PaneTitleObject, .text = pane.title} {
        objects.push_back(std::make_unique<FormObjTag>(*this, title));
        Build(pane.objects, {});
        for (const WizardField& field : fields) {
            if (FormObjTag* object = Find(field.object)) object->picks = field.picks;
            Bind(field);
        }
    }

    CWizardIF* Wizard() const override { return &wizard; }

    std::int64_t SendEvent(FormEventType event, FormObjTag* object, std::int64_t a, std::int64_t b) override {
        return window.Within([&] {
            return wizard.UserSubFormProc(this, event, object, object ? object->def.number : std::int16_t{0}, a, b);
        });
    }

    // Sends each character as a key press, which the wizard may discard or change.
    std::string Typed(FormObjTag& object, const std::string& text) {
        if (object.def.kind != ObjectKind::Edit) return text;
        std::string taken;
        for (const char character : text) {
            KeyEvent key{static_cast<unsigned char>(character)};
            const bool swallowed = wizard.OnBeforeKey(this, pane.number, object.def.number, key);
            if (!swallowed && key.code != 0) taken += static_cast<char>(key.code);
        }
        return taken;
    }

    bool LeaveField(FormObjTag& object, std::string text) override {
        selected = object.def.number;
        if (object.picks && !text.empty()) {
            const auto items = object.picks->Items();
            const auto item = std::ranges::find_if(items, [&](const PickListTag::Item& one) {
                return text == one.text || text == std::to_string(one.id);
            });
            if (item == items.end()) return false;
            text = object.value && object.value->IsText() ? item->text : std::to_string(item->id);
        }
        std::string changeable = Typed(object, text);
        constexpr std::size_t minBufferSize = 1024;
        changeable.resize(std::max(changeable.size() + 1, minBufferSize)); // the wizard may lengthen the text
        const std::int16_t field = object.def.number;
        if (!wizard.OnValidateField(pane.number, field, &object, changeable.data(), false, true)) return false;
        changeable.resize(std::strlen(changeable.c_str()));
        if (!PrepareField(object, changeable) || !StoreField(object, changeable)) return false;
        SendEvent(FormEvent::FieldChanged, &object, 0, 0);
        wizard.OnDataChanged(this, field);
        return true;
    }

    bool Tick(FormObjTag& object, bool on) override {
        const std::string value = std::to_string(object.def.kind == ObjectKind::RadioButton ? object.def.value : on);
        if (!PrepareField(object, value) || !StoreField(object, value)) return false;
        SendEvent(FormEvent::Press, &object, 0, 0);
        wizard.OnButtonClick(this, pane.number, object.def.number);
        wizard.OnDataChanged(this, object.def.number);
        return true;
    }

    bool Press(FormObjTag& button) override {
        if (button.def.kind != ObjectKind::Button) return false;
        SendEvent(FormEvent::Press, &button, 0, 0);
        wizard.OnButtonClick(this, pane.number, button.def.number);
        return true;
    }

    bool CloseBox() override {
        wizard.CloseWizard();
        return !window.IsOpen();
    }

    CWizardIF& wizard;
    const PaneDef& pane;
    const ObjectDef title;
};

class WizardFrame {
public:
    WizardFrame(const FormDef& def, Window owner, CWizardIF& wizard, const WizardFields& fields);
    ~WizardFrame();
    WizardFrame(const WizardFrame&) = delete;
    WizardFrame& operator=(const WizardFrame&) = delete;

    void Run();
    void Show(std::int16_t pane);
    void Close(); // unless the wizard keeps it open
    bool Next();
    bool Back();
    bool Finish();

    struct Buttons {
        bool next = false, back = false, finish = false, leave = true;
        std::string leaveText = "Cancel", finishText = "Finish";
    };

    CWizardIF& wizard;
    const WizardFields& fields;
    std::shared_ptr<FormWinTag> window;
    Buttons buttons;
    std::int16_t pane = 0;
    std::int32_t delay = 0;
    std::int32_t panesShown = 0;

private:
    void SetButtons();

    std::int16_t m_prev = 0;
    std::int16_t m_next = 0;
    std::vector<std::unique_ptr<FormMgrTag>> m_former; // earlier panes, whose objects may still be in use
};

namespace {

class FrameDriver final : public ObjectsDriver<WizardDriver> {
public:
    explicit FrameDriver(WizardFrame& frame) : ObjectsDriver(*frame.window), m_frame(frame) {}

    std::int16_t Pane() const override { return m_frame.pane; }
    std::int32_t PanesShown() const override { return m_frame.panesShown; }
    bool CanNext() const override { return m_frame.buttons.next; }
    bool CanBack() const override { return m_frame.buttons.back; }
    bool CanFinish() const override { return m_frame.buttons.finish; }
    std::string LeaveText() const override { return m_frame.buttons.leave ? m_frame.buttons.leaveText : ""; }
    std::string FinishText() const override { return m_frame.buttons.finishText; }

    bool Next() override {
        return Do(m_frame.buttons.next, [this] { return m_frame.Next(); });
    }
    bool Back() override {
        return Do(m_frame.buttons.back, [this] { return m_frame.Back(); });
    }
    bool Finish() override {
        return Do(m_frame.buttons.finish, [this] { return m_frame.Finish(); });
    }
    bool Cancel() override {
        return Do(m_frame.buttons.leave, [this] { return Leave(m_frame.wizard.OnCancel(m_frame.pane)); });
    }
    bool Esc() override {
        return Do(true, [this] { return Leave(m_frame.wizard.OnEsc(m_frame.pane)); });
    }
    bool Key(std::int16_t code) override {
        return Do(true, [&] {
            FormMgrTag& manager = *m_form->manager;
            KeyEvent key{code};
            return manager.selected ? !m_frame.wizard.OnBeforeKey(&manager, m_frame.pane, manager.selected, key)
                                    : !m_frame.wizard.OnBeforeWizardKey(&manager, m_frame.pane, code, key);
        });
    }

private:
    bool Leave(bool allowed) {
        if (allowed) m_frame.Close();
        return !m_form->IsOpen();
    }
    template <class Action>
    bool Do(bool isOn, Action action) {
        if (!m_form->IsOpen() || !isOn) return false;
        const bool done = m_form->Within(action);
        RunIdle(*m_form);
        return done;
    }

    WizardFrame& m_frame;
};

} // namespace

WizardFrame::WizardFrame(const FormDef& def, Window owner, CWizardIF& wizard, const WizardFields& fields)
    : wizard(wizard), fields(fields) {
    const FormProc procedure =
        [&wizard](FormWinTag* form, FormEventType event, FormObjTag* object, std::int16_t number, std::int64_t a,
                  std::int64_t b) { return wizard.UserFormProc(form, event, object, number, a, b); };
    window = std::make_shared<FormWinTag>(def, procedure, nullptr, owner);
    window->modal = true;
    window->sendsIdle = false;
    window->manager = std::make_unique<PaneManager>(*window, wizard, def.panes.front(), WizardFields());
    OpenForms().push_back(window);
    wizard.m_frame = this;
}

WizardFrame::~WizardFrame() {
    wizard.m_frame = nullptr;
    std::erase(OpenForms(), window);
}

void WizardFrame::Run() {
    wizard.OnFirstTimeSetup();
    window->Send(FormEvent::Build);
    window->visible = true;
    Show(wizard.GetFirstPane(window->def.panes.front().number));
    while (window->IsOpen()) {
        m_former.clear();
        window->Idle();
        if (!window->IsOpen()) break;
        const std::int32_t before = panesShown;
        FrameDriver driver(*this);
        GetDesk().Wizard(driver);
        if (!window->IsOpen() || panesShown != before) continue;
        Log::Error("The desk left wizard %d at pane %d", window->def.number, pane);
        window->Close(0);
    }
}

void WizardFrame::Show(std::int16_t number) {
    if (!window->IsOpen()) return;
    const PaneDef* def = window->def.Pane(number);
    if (!def) {
        Log::Error("Wizard %d has no pane %d", window->def.number, number);
        return;
    }
    ++panesShown;
    pane = number;
    m_prev = def->prev;
    m_next = def->next;
    std::string help; // the desk shows no help topics
    wizard.SetPrevNextAndHapID(pane, m_prev, m_next, help);

    window->manager->Unbind();
    m_former.push_back(std::move(window->manager));
    window->manager = std::make_unique<PaneManager>(*window, wizard, *def, fields);
    FormMgrTag& manager = *window->manager;
    manager.SendEvent(FormEvent::Build, nullptr);
    manager.StartTables();
    wizard.OnPaneCreated(&manager, number);
    if (pane != number || !window->IsOpen()) return; // the wizard has already left this pane
    manager.SendEvent(FormEvent::PaneComplete, nullptr);
    SetButtons();
}

void WizardFrame::SetButtons() {
    buttons = {};
    if (wizard.ShouldEnableLeaveBtn(pane)) buttons.leaveText = "Leave";
    buttons.leave = !wizard.ShouldHideLeaveOrCancelBtn(pane);
    buttons.next = m_next != 0;
    buttons.back = m_prev != 0 && m_prev != NoPreviousPane;
    buttons.finish = wizard.ShouldEnableFinishBtn(pane) || !buttons.next;
    if (wizard.ShouldHideFinishBtn(pane)) buttons.finish = false;
    std::int16_t width = 0;
    wizard.GetHasCustomFinishBtnTitle(pane, buttons.finishText, width);
}

bool WizardFrame::Next() {
    std::int16_t next = m_next;
    const std::int16_t left = pane;
    if (!wizard.OnValidatePane(left) || !wizard.OnNext(left, next)) return false;
    Show(next);
    return true;
}

bool WizardFrame::Back() {
    std::int16_t prev = m_prev;
    wizard.OnPrev(pane, prev);
    Show(prev);
    return true;
}

bool WizardFrame::Finish() {
    if (!wizard.OnValidatePane(pane) || !wizard.OnFinish(pane)) return false;
    Close();
    return !window->IsOpen();
}

void WizardFrame::Close() {
    if (window->IsOpen() && window->Send(FormEvent::Accepting) != FormReply::DoNotAccept) window->Close(0);
}

CWizardIF::~CWizardIF() = default;

void CWizardIF::DoNext(std::int16_t pane) {
    if (m_frame) m_frame->Show(pane);
}

void CWizardIF::SetNextDelay(std::int32_t milliseconds) {
    if (m_frame) m_frame->delay = milliseconds;
}

void CWizardIF::CloseWizard() {
    if (m_frame) m_frame->Close();
}

void CWizardIF::SetWizardTitle(const std::string& title) {
    if (m_frame) FormWinSetTitle(m_frame->window.get(), title);
}

void Wizard(Module module, std::int16_t form, Window owner, CWizardIF* wizard, const WizardFields& fields) {
    const FormDef& def = ResourceForm(module, form);
    if (!wizard || def.panes.empty()) {
        Log::Error("Wizard %d cannot be made", form);
        return;
    }
    WizardFrame(def, owner, *wizard, fields).Run();
}
