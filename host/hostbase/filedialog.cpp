#include "host/hostbase/filedialog.h"

#include "host/desk/desk.h"
#include "host/hostbase/files.h"

#include <string>

void CFileOpenDlgExtBase::EnableTemplate(Module module, std::int16_t dialog) {
    m_module = module;
    m_template = dialog;
}

bool DoFileOpenDlg(Window, const char* title, const char*, const char*, Util::TString& path, std::int32_t, const char*,
                   CFileOpenDlgExtBase* extension) {
    if (extension) extension->Initialize(Module::Main);
    Util::TString folder, name;
    GlueSplitIntoPathAndFilename(path.c_str(), folder, name);
    Values values{{"title", title ? title : ""}, {"folder", folder}, {"path", path}};

    if (extension) extension->CallHook(CFileOpenDlgExtBase::DialogOpens);
    const bool chosen = GetDesk().Dialog("file", values);
    if (extension && values.contains("help")) extension->CallHook(CFileOpenDlgExtBase::HelpRequested);
    if (extension) extension->CallHook(CFileOpenDlgExtBase::DialogCloses);
    if (!chosen || values["path"].empty()) return false;
    path = values["path"];
    return true;
}

Util::TString GetFileDialogHapID() { return "FileOpen"; }
