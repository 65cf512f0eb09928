#pragma once
// The dialog in which the user picks a file to open. An extension may add to it and is notified when it opens and
// closes.
#include "host/corekit/tstring.h"
#include "host/desk/types.h"

#include <cstdint>
#include <functional>

#pragma GCC visibility push(default)

class CFileOpenDlgExtBase {
public:
    enum HookMessage : std::int32_t { DialogOpens = 1, DialogCloses = 2, HelpRequested = 3 };

    virtual ~CFileOpenDlgExtBase() = default;
    virtual void Initialize(Module) {} // called before the dialog opens

    void EnableTemplate(Module module, std::int16_t dialog);
    // The hook receives a HookMessage.
    void SetHook(std::function<void(std::int32_t message)> hook) { m_hook = std::move(hook); }
    void CallHook(std::int32_t message) const {
        if (m_hook) m_hook(message);
    }

private:
    std::function<void(std::int32_t)> m_hook;
    Module m_module = Module::None;
    std::int16_t m_template = 0;
};

// `path` is the initial path and receives the chosen one. Returns false, leaving `path` unchanged, if the user cancels.
bool DoFileOpenDlg(Window window, const char* title, const char* typeText, const char* defaultExtension,
                   Util::TString& path, std::int32_t option, const char* helpId, CFileOpenDlgExtBase* extension);
Util::TString GetFileDialogHapID();

#pragma GCC visibility pop
