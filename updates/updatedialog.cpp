#include "updates/updatedialog.h"

#include "host/commandhub/runner.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/objects.h"
#include "host/hostbase/filedialog.h"
#include "host/hostbase/files.h"
#include "host/hostshell/application.h"
#include "host/wageassets/resources.h"
#include "host/windows/screen.h"
#include "resources/forms.h"
#include "resources/texts/files.h"
#include "resources/texts/warnings.h"
#include "updates/disksettings.h"
#include "updates/updatedescription.h"

#include <utility>

namespace {

constexpr std::int64_t keepOpen = -1; // as the result of a button's event

// --- drives

enum class DriveState : std::uint8_t { NoDrive, Ready, BadPath, NoDisk, NotReady, Other };

DriveState StateOfDrive(const std::string& folder) {
    constexpr std::int32_t invalidData = 13, removable = 1;
    Util::TString drive, rest, name, extension;
    GlueSplit(folder.c_str(), drive, rest, name, extension);
    if (drive.IsEmpty()) return DriveState::NoDrive;
    switch (GetDriveStatus((drive + "\\").c_str())) {
    case 0: return DriveState::Ready;
    case ErrorPathNotFound:
    case invalidData: return DriveState::BadPath;
    case ErrorNotReady: return GlueGetDriveType(drive.c_str()) == removable ? DriveState::NoDisk : DriveState::NotReady;
    default: return DriveState::Other;
    }
}

void Stop(TextId text, Window window, Log::Place place = {}) {
    MessageContextContainer(place).StopMsgNativeO(text, window);
}

// Returns false if the user declines.
bool AskForDisk(const std::string& folder, Window owner) {
    const auto procedure = [&](FormWinTag*, FormEventType event, FormObjTag*, std::int16_t object, std::int64_t,
                               std::int64_t) -> std::int64_t {
        const bool isOk = event == FormEvent::Press && object == FormButton::Ok;
        return isOk && StateOfDrive(folder) != DriveState::Ready ? keepOpen : 0;
    };
    std::int16_t button = FormButton::Cancel;
    FormWinCreate(GetVXPInstance(), form::InsertDisk::Id, procedure, nullptr, owner, nullptr, true, &button);
    return button != FormButton::Cancel;
}

// --- the file dialog

// Adds a picture and a help topic to the file dialog.
class CFileOpenDlg_InstUpdateFrom : public CFileOpenDlgExtBase {
public:
    void Initialize(Module module) override {
        CFileOpenDlgExtBase::Initialize(module == Module::None ? GetVXPInstance() : module);
        EnableTemplate(GetVXPInstance(), form::InstallFromBrowser::Id);
        SetHook([this](std::int32_t message) { OnMessage(message); });
    }

private:
    void OnMessage(std::int32_t message) {
        if (message == DialogOpens) m_picture = LoadImageA(GetVXPInstance(), form::InstallFromBrowser::Picture);
        if (message == DialogCloses) DeleteObject(std::exchange(m_picture, 0));
        if (message == HelpRequested) {
            ExecuteCommandInCurrentContext(CCommandAndArgs(
                Util::FormatText("vxw:vxhelp?action=show&hapid=%s&scope=topic&mode=default", GetFileDialogHapID())));
        }
    }

    Picture m_picture = 0;
};

} // namespace

void EnsureDatExtension(std::string& fileName) {
    const std::size_t dot = fileName.find('.');
    if (fileName.empty() || (dot != std::string::npos && dot + 1 < fileName.size())) return;
    fileName += fileName.ends_with('.') ? "dat" : ".dat";
}

// --- finding the file

bool CInstallUpdateDlg::TakeIfFound(const std::string& folder) {
    m_found = IsFile((folder + updateDescriptionName).c_str());
    if (m_found) m_folder = folder;
    return m_found;
}

bool CInstallUpdateDlg::OnCreate() {
    m_fileName = updateDescriptionName;
    m_folder.clear();
    m_found = false;
    const auto drives = Drives();
    if (!drives) {
        Log::CheckFailed("pBuf");
        ReportDiskUpdateError();
        return true;
    }
    for (const Drive& drive : *drives) {
        if (GetDriveTypeA(drive.root.c_str()) == DriveCdRom && TakeIfFound(drive.root)) return true;
    }
    if (const std::string last = lastInstallFrom.Read(); !last.empty()) TakeIfFound(FolderOfFile(last));
    return true;
}

std::string CInstallUpdateDlg::Path() const { return GlueMergePathAndFilename(m_folder.c_str(), m_fileName.c_str()); }

// --- the form

bool CInstallUpdateDlg::Show() {
    const auto procedure = [this](FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t object, std::int64_t,
                                  std::int64_t) { return OnEvent(form, event, object); };
    std::int16_t button = FormButton::Cancel;
    FormWinCreate(GetVXPInstance(), form::InstallFrom::Id, procedure, nullptr, GetVXFrameWind(), nullptr, true, &button,
                  {{form::InstallFrom::FileName, &m_fileName}, {form::InstallFrom::Folder, &m_folder}});
    m_form = nullptr;
    return button == FormButton::Ok;
}

std::int64_t CInstallUpdateDlg::OnEvent(FormWinTag* form, FormEventType event, std::int16_t object) {
    switch (event) {
    case FormEvent::Build:
        m_form = form;
        OnCreate();
        ObjRefresh({form, form::InstallFrom::FileName});
        ObjRefresh({form, form::InstallFrom::Folder});
        return 0;
    case FormEvent::Press: return OnOKButton(object);
    case FormEvent::FieldChanged: OnFieldChanged(object); return 0;
    case FormEvent::Center: FormWinCenterWindow(form); return 0;
    default: return 0;
    }
}

void CInstallUpdateDlg::OnFieldChanged(std::int16_t field) {
    if (field == form::InstallFrom::FileName) EnsureDatExtension(m_fileName);
    if (field == form::InstallFrom::Folder && !m_folder.empty() && !m_folder.ends_with('\\')) m_folder += '\\';
    ObjRefresh({m_form, field});
}

std::int64_t CInstallUpdateDlg::OnOKButton(std::int16_t button) {
    if (button == FormButton::Ok) return Accept() ? 0 : keepOpen;
    if (button != form::InstallFrom::Browse) return 0;
    Browse();
    return keepOpen;
}

bool CInstallUpdateDlg::Accept() {
    if (m_folder.empty() || m_fileName.empty()) {
        WarnMsgO({HERE}, text::FolderAndNameNeeded);
        return false;
    }
    EnsureDatExtension(m_fileName);
    return CheckDriveAndDisplayError(m_folder, FormWinGetWindow(m_form));
}

void CInstallUpdateDlg::Browse() {
    constexpr std::int32_t fileDialogOption = 1;
    const Window window = FormWinGetWindow(m_form);
    std::string start = m_folder.empty() ? CurrentFolder() : m_folder;
    const CheckDriveRetType drive = CheckDriveAndAllowAlternate(start, window);
    if (drive == DriveStop) return;
    if (drive != DriveReady) start = CurrentFolder();
    if (drive == DriveDiskDeclined) m_folder = start;

    Util::TString path = GlueMergePathAndFilename(start.c_str(), m_fileName.c_str());
    CFileOpenDlg_InstUpdateFrom extension;
    if (DoFileOpenDlg(window, "Install From", "Vexley Payroll Disk Install (update3.dat)", "dat", path,
                      fileDialogOption, "HAP_NO_HAP_ID", &extension)) {
        Util::TString folder, name;
        GlueSplitIntoPathAndFilename(path.c_str(), folder, name);
        m_folder = folder.str();
        m_fileName = name.str();
    } else if (drive != DriveDiskDeclined) {
        return;
    }
    OnFieldChanged(form::InstallFrom::Folder);
    OnFieldChanged(form::InstallFrom::FileName);
}

bool CInstallUpdateDlg::CheckDriveAndDisplayError(const std::string& folder, Window window) {
    switch (StateOfDrive(folder)) {
    case DriveState::Ready: return true;
    case DriveState::NoDrive: Stop(text::FolderNeedsDrive, window); break;
    case DriveState::NoDisk: Stop(text::DriveEmpty, window); break;
    case DriveState::NotReady: Stop(text::DriveNotReady, window); break;
    case DriveState::BadPath:
    case DriveState::Other: Stop(text::FolderUnusable, window); break;
    }
    return false;
}

CheckDriveRetType CInstallUpdateDlg::CheckDriveAndAllowAlternate(const std::string& folder, Window window) {
    switch (StateOfDrive(folder)) {
    case DriveState::Ready: return DriveReady;
    case DriveState::NoDisk: return AskForDisk(folder, window) ? DriveReady : DriveDiskDeclined;
    case DriveState::BadPath: Stop(text::BrowseFolderUnusable, window); return DriveUnusable;
    case DriveState::NotReady: Stop(text::BrowseDriveNotReady, window); break;
    case DriveState::Other: Stop(text::BrowseDriveUnreadable, window); break;
    case DriveState::NoDrive: break;
    }
    return DriveStop;
}
