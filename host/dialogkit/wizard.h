#pragma once
// The wizard frame: a modal window that shows one pane after another and calls its wizard at every step. Fields are
// bound to their targets in both directions, so the wizard validates and saves a pane from the targets.
#include "host/corekit/tstring.h"
#include "host/desk/types.h"
#include "host/dialogkit/fields.h"
#include "host/dialogkit/form.h"

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

inline constexpr std::int16_t PaneTitleObject = 32000; // on every pane
inline constexpr std::int16_t NoPreviousPane = -3;

struct KeyEvent {
    std::int16_t code = 0; // the wizard may change it
};

class CWizardIF {
public:
    virtual ~CWizardIF();
    virtual void OnButtonClick(FormMgrTag*, std::int16_t /*pane*/, std::int16_t /*button*/) {}
    virtual void OnPaneCreated(FormMgrTag*, std::int16_t /*pane*/) {}
    // The text may be changed in place. Returning false keeps the old value and the focus.
    virtual bool OnValidateField(std::int16_t /*pane*/, std::int16_t /*field*/, FormObjTag*, char* /*text*/, bool,
                                 bool /*warn*/) {
        return true;
    }
    // OnValidatePane, OnNext, OnFinish and OnCancel return false to stay on the pane.
    virtual bool OnValidatePane(std::int16_t /*pane*/) { return true; }
    virtual bool OnNext(std::int16_t /*pane*/, std::int16_t& /*next*/) { return true; }
    virtual void OnPrev(std::int16_t /*pane*/, std::int16_t& /*prev*/) {}
    virtual bool OnFinish(std::int16_t /*pane*/) { return true; }
    virtual bool OnCancel(std::int16_t /*pane*/) { return true; }
    virtual void OnDataChanged(FormMgrTag*, std::int16_t /*field*/) {}
    virtual std::int16_t OnDropListWidth(std::int16_t /*field*/) { return 0; }
    virtual std::int16_t GetFirstPane(std::int16_t pane) { return pane; }
    // The neighbours are preset from the form. NoPreviousPane turns Back off; next 0 puts Finish in the place of Next.
    virtual void SetPrevNextAndHapID(std::int16_t /*pane*/, std::int16_t& /*prev*/, std::int16_t& /*next*/,
                                     std::string& /*helpTopic*/) {}
    // The two key handlers return true to discard the key. The second is called while no field has the focus.
    virtual bool OnBeforeKey(FormMgrTag*, std::int16_t /*pane*/, std::int16_t /*field*/, KeyEvent&) { return false; }
    virtual bool OnBeforeWizardKey(FormMgrTag*, std::int16_t /*pane*/, std::int16_t /*key*/, KeyEvent&) {
        return false;
    }
    virtual void OnFirstTimeSetup() {}
    virtual bool Editable(std::int16_t /*pane*/) { return true; }
    virtual void Unlock(std::int16_t /*pane*/) {}
    virtual bool Lock(std::int16_t /*pane*/) { return true; }
    virtual void DoNext(std::int16_t pane); // shows the pane at once, without validation
    virtual bool GetFirstPaneTitle(std::int16_t /*pane*/, std::string& /*title*/) { return false; }
    // The procedures of the frame and of its panes. Their arguments are those of a FormProc.
    virtual std::int64_t UserFormProc(FormWinTag*, FormEventType, FormObjTag*, std::int16_t, std::int64_t,
                                      std::int64_t) {
        return 0;
    }
    virtual std::int64_t UserSubFormProc(FormMgrTag*, FormEventType, FormObjTag*, std::int16_t, std::int64_t,
                                         std::int64_t) {
        return 0;
    }
    virtual bool ShouldEnableFinishBtn(std::int16_t /*pane*/) { return false; }
    virtual bool ShouldEnableLeaveBtn(std::int16_t /*pane*/) { return false; } // true labels Cancel as Leave
    virtual bool ShouldHideLeaveOrCancelBtn(std::int16_t /*pane*/) { return false; }
    virtual bool ShouldHideFinishBtn(std::int16_t /*pane*/) { return false; }
    virtual bool GetHasCustomFinishBtnTitle(std::int16_t /*pane*/, std::string& /*title*/, std::int16_t& /*width*/) {
        return false;
    }
    virtual bool OnEsc(std::int16_t pane) { return OnCancel(pane); }
    virtual bool IsWizardDirty() { return false; }

    void SetNextDelay(std::int32_t milliseconds); // the frame records the delay but never waits
    void CloseWizard();
    void SetWizardTitle(const std::string& title);

private:
    friend class WizardFrame;
    class WizardFrame* m_frame = nullptr; // while it is shown
};

// An object of a pane with its value. A group of radio buttons has one target, which takes the value of the chosen one.
struct WizardField : FormBind {
    enum Kind : std::int32_t { Edit = 2, CheckBox = 6, Table = 9, Radio = 24, PickList = 32, Plain = 69 };

    template <class Target>
    WizardField(std::int16_t object, std::int32_t kind, Target target, std::int64_t extra = 0)
        : FormBind(object, std::move(target), extra), kind(kind) {}
    template <class T>
    WizardField(std::int16_t object, std::int32_t kind, T* target, const PickListTag* list)
        : FormBind(object, target), kind(kind), picks(list) {}

    std::int32_t kind;
    const PickListTag* picks = nullptr;
};
using WizardFields = std::vector<WizardField>;

// Modal: returns when the frame has closed.
void Wizard(Module module, std::int16_t form, Window owner, CWizardIF* wizard, const WizardFields& fields);

#pragma GCC visibility pop
