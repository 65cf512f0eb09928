#include "updates/diskupdate.h"

#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/text.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/texts.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/installers.h"
#include "host/windows/paths.h"
#include "resources/messages.h"
#include "resources/texts/warnings.h"
#include "service/serviceutils.h"
#include "service/validate.h"
#include "service/viewdatabuffer.h"
#include "updates/channelinstall.h"
#include "updates/disksettings.h"
#include "updates/installconfirmation.h"
#include "updates/updatechannels.h"
#include "updates/updatedialog.h"
#include "updates/updatepayrollinfo.h"
#include "updates/updatesteps.h"

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

namespace {

constexpr char ownRelease[] = "VX34";
constexpr char diskHelp[] =
    "vxw:vxhelp?src=payupdat&action=show&hapid=HAP_PAYROLL_UPDATE_ERROR_PSXXX&&scope=topic&mode=default";
constexpr char downloadHelp[] = "vxw:vxhelp?action=show&hapid=HAP_PAYROLL_UPDATE_ERROR_PSXXX&scope=topic&mode=default";

void ShowFailure(const std::string& lastUpdate, const char* helpCommand) {
    constexpr MessageReturnTag helpButton = 0;
    constexpr char noDate[] = "00/00/0000";
    Choice box;
    box.module = GetVXPInstance();
    box.icon = IconWarning;
    box.buttonSet = ButtonSet::Labelled;
    box.list = textlist::Warnings.number;
    box.caption = text::DiskUpdateCaption;
    box.buttons = {text::DiskUpdateHelpButton, text::DiskUpdateCloseButton};
    box.text = ParamString(ResourceText(text::DiskUpdateFailed), "", noDate, noDate, "", lastUpdate, "", "");
    if (MessageContextContainer({HERE}).VXMSG_MessageO(box) == helpButton) ExecuteCommand(CCommandAndArgs(helpCommand));
}

// --- checks of names

bool EqualIgnoringCase(const std::string& a, const std::string& b) {
    return Util::CompareStrings(a, b, Util::CaseIgnored) == 0;
}

bool CheckChosenFile(const std::string& path) {
    const bool hasRightName = EqualIgnoringCase(path.substr(FolderOfFile(path).size()), updateDescriptionName);
    if (hasRightName && IsFile(path.c_str())) return true;
    WarnMsgO({HERE}, hasRightName ? text::DescriptionMissing : text::WrongDescriptionName);
    return false;
}

bool StaysBelowItsFolder(std::string path) {
    std::ranges::replace(path, '/', '\\');
    return !path.starts_with('\\') && path.find(':') == std::string::npos &&
           ('\\' + path + '\\').find("\\..\\") == std::string::npos;
}

bool IsFolder(const std::string& path) {
    const std::uint32_t attributes = FileAttributes(path.c_str());
    return attributes != noAttributes && (attributes & folderAttribute) != 0;
}

// The description is not signed, so its version could pass an older tax table off as a newer one. The packages tell
// the true one. If there are several, the oldest counts, since any of them may be imported.
void TakeSignedVersion(CProduct& product, const std::string& folder) {
    std::optional<std::uint32_t> oldest;
    for (const CChannel& channel : product.channels) {
        const std::optional<std::uint32_t> version = TaxTableVersionOf(folder + channel.file);
        if (version) oldest = std::min(*version, oldest.value_or(*version));
    }
    for (CChannel& channel : product.channels) {
        if (oldest && channel.isPayroll) channel.version = std::to_string(*oldest);
    }
}

// --- the update from a disk

// One call of the entry. It makes a pass for each description that the user chooses.
class DiskUpdate {
public:
    enum class End : std::uint8_t { ChooseAgain, Done, NoProduct, Failed };

    explicit DiskUpdate(FormWinTag* caller) : m_caller(caller) {}

    End Run() {
        for (bool first = true; ChooseFile(first); first = false) {
            if (const End end = InstallChosenFile(); end != End::ChooseAgain) return end;
        }
        return End::Done;
    }

    // A description that could not be used is not found by itself the next time.
    void ForgetUnlessOnCdRom() const {
        if (GetDriveTypeA(FolderOfFile(m_update.path).c_str()) != DriveCdRom) Forget();
    }

private:
    bool ChooseFile(bool first);
    End InstallChosenFile();
    End InstallProduct(CProduct& product);
    bool ValidateChannelRec(CChannel& channel, const std::string& folder);
    void OfferPageOnce(bool& offered, const std::string& folder);
    void Forget() const;

    FormWinTag* m_caller;
    CUpdateDataType m_update;
    bool m_diskPageOffered = false;
    bool m_productPageOffered = false;
    std::set<std::int32_t> m_warningsShown;
};

void ReportInstall(const std::string& before, const std::string& described, bool taxTableInstalled) {
    const std::string after = GetInstalledTaxTableText();
    const bool formsInstalled = !lastFormsInstallDate.Read().empty();
    if (formsInstalled) lastFormsInstallDate.Write(nullptr);
    const bool isCompared = formsInstalled || (taxTableInstalled && !after.empty() && !described.empty());
    if (isCompared && described != after) {
        Log::Trace(
            "\nLunda Disk Update: Install file TT version (%s) differs from tt installed (%s)\n", described, after);
    }
    const bool changed = formsInstalled || (isCompared && after != before);
    VXInfoMsgO({HERE}, (changed ? message::UpdatedFromDisk : message::NothingNewOnDisk).number);
    if (changed) DisplayTTInfo();
}

bool DiskUpdate::ChooseFile(bool first) {
    m_update = {};
    CInstallUpdateDlg dialog;
    if (first) dialog.OnCreate();
    if (!dialog.WasFound() && !dialog.Show()) return false;
    m_update.path = dialog.Path();
    return true;
}

DiskUpdate::End DiskUpdate::InstallChosenFile() {
    if (!CheckChosenFile(m_update.path)) return End::ChooseAgain;
    OfferPageOnce(m_diskPageOffered, FolderOfFile(m_update.path));
    if (!ReadLundaDiskUpdateFile(m_update)) {
        WarnMsgO({HERE}, text::DescriptionUnreadable);
        Forget();
        return End::ChooseAgain;
    }
    const auto product = std::ranges::find(m_update.products, ownRelease, &CProduct::release);
    if (product != m_update.products.end()) return InstallProduct(*product);
    WarnMsgO({HERE}, text::UpdateForOtherVersion);
    return End::NoProduct;
}

DiskUpdate::End DiskUpdate::InstallProduct(CProduct& product) {
    const std::string folder = ProductFolder(m_update, product);
    if (!StaysBelowItsFolder(product.path) || !IsFolder(folder)) {
        WarnMsgO({HERE}, text::UpdateFolderMissing);
        return End::Failed;
    }
    OfferPageOnce(m_productPageOffered, folder);
    bool valid = true;
    for (CChannel& channel : product.channels) valid = ValidateChannelRec(channel, folder) && valid;
    if (!valid) return End::Failed;

    const std::string before = GetInstalledTaxTableText();
    const std::string described = GetDiskTaxTableText(product);
    TakeSignedVersion(product, folder);
    m_update.choice = ConfirmInstall(m_update, product);
    FormWinUpdate(m_caller);
    if (m_update.choice == InstallChoice::OtherDisk) return End::ChooseAgain;
    if (m_update.choice == InstallChoice::Cancel) return End::Done;

    bool taxTableInstalled = false;
    if (!DoInstall(m_update, product, taxTableInstalled)) return End::Failed;
    lastInstallFrom.Write(m_update.path.c_str());
    ReportInstall(before, described, taxTableInstalled);
    return End::Done;
}

// The name of an update file is five characters followed by its date in brackets.
bool DiskUpdate::ValidateChannelRec(CChannel& channel, const std::string& folder) {
    constexpr std::size_t bracketPosition = 5;
    const auto refuse = [this](TextId warning) {
        if (m_warningsShown.insert(warning.entry).second) WarnMsgO({HERE}, warning);
        return false;
    };
    const std::string& file = channel.file;
    if (file.size() <= bracketPosition || file.find_first_of("\\/:") != std::string::npos)
        return refuse(text::WrongUpdateFileName);
    if (!IsFile((folder + file).c_str())) return refuse(text::UpdateFileMissing);
    channel.isPayroll = channel.alias == payrollAlias;
    return file[bracketPosition] == '[' || refuse(text::WrongUpdateFileName);
}

void DiskUpdate::OfferPageOnce(bool& offered, const std::string& folder) {
    if (std::exchange(offered, true)) return;
    OfferNewInfoPage(folder);
    FormWinUpdate(m_caller);
}

void DiskUpdate::Forget() const {
    if (!m_update.path.empty() && EqualIgnoringCase(lastInstallFrom.Read(), m_update.path)) lastInstallFrom.Write("");
}

// --- the update by download

// Returns false if the channel cannot be reset or the e-file component cannot be installed; every other failure is
// shown as the update's result.
bool DownloadAndInstall() {
    const std::string before = GetInstalledTaxTableText();
    if (const HRESULT reset = ResetPayrollChannel(); !SUCCEEDED(reset)) {
        Log::Error("\nLunda Disk Update: ResetPayrollChannel failed: error=0x%8.8x, HRESULT_CODE=%d\n", reset,
                   HRESULT_CODE(reset));
        return false;
    }
    VexleyValidator validator;
    const OnlineConnectionGuard connection;
    bool installed = false;
    if (validator.UpdatePayrollChannel(/*install=*/false, /*force=*/true, nullptr)) {
        installed = InstallDownloadedTable(validator, true, false);
        DoVXFormsDiskInstall();
        if (InstallNewEFileComponent() < 0) return false;
    }
    ShowUpdateResult(validator, true);
    if (installed && GetInstalledTaxTableText() == before) VXInfoMsgO({HERE}, message::NothingNewOnDisk.number);
    return true;
}

} // namespace

bool DoLundaDiskUpdateFromDisk(FormWinTag* caller, bool) {
    if (!UserMayUpdate()) return false;
    DiskUpdate update(caller);
    const DiskUpdate::End end = update.Run();
    const bool failed = AllowPayrollUpdateMessageTweak() ? SimulateDiskUpdateError() : end == DiskUpdate::End::Failed;
    if (failed) ShowFailure(GetLastUpdateDiskDate(), diskHelp);
    if (failed || end == DiskUpdate::End::NoProduct) update.ForgetUnlessOnCdRom();
    return !failed && end != DiskUpdate::End::Failed;
}

bool DoLundaDiskUpdateFromDld(bool) {
    if (!UserMayUpdate()) return false;
    bool succeeded = DownloadAndInstall();
    if (AllowPayrollUpdateMessageTweak()) succeeded = !SimulateDiskUpdateError();
    if (succeeded) return true;
    const CPayrollDynPrefs* const prefs = GetPPayrollDynPrefs();
    ShowFailure(prefs ? prefs->GetPayrollChannelEdition().str() : "", downloadHelp);
    return false;
}

bool SimulateDiskUpdateError() {
    constexpr std::string_view key = "ShowDiskUpdateError=";
    Util::TString data = ParamString("ShowDiskUpdateError=%1", "N");
    ViewDataBuffer(FSService{}, "Set the value to simulate diskupdate error", data, nullptr);
    std::vector<Util::TString> parts;
    data.Tokenize("&", parts);
    bool simulate = false;
    for (Util::TString& part : parts) {
        part.TrimLeft();
        part.TrimRight();
        if (!std::string_view(part).starts_with(key)) continue;
        Util::TString value(std::string_view(part).substr(key.size()));
        value.TrimLeft();
        simulate = value == "Y";
    }
    return simulate;
}
