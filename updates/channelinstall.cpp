#include "updates/channelinstall.h"

#include "host/corekit/files.h"
#include "host/corekit/folders.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/working.h"
#include "host/hostshell/deliverymanager.h"
#include "host/wagecalc/installers.h"
#include "host/windows/clock.h"
#include "host/windows/messagequeue.h"
#include "host/windows/paths.h"
#include "resources/texts/updateresults.h"
#include "resources/texts/warnings.h"
#include "resources/texts/working.h"
#include "service/putils.h"
#include "updates/disksettings.h"
#include "updates/taxtableinstall.h"
#include "updates/updatesteps.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace {

// A working dialog whose total and steps stop at the largest number that it can hold.
class Display {
public:
    Display(TextId caption, std::int64_t total)
        : m_left(static_cast<std::int32_t>(std::min<std::int64_t>(total, INT32_MAX))),
          m_dialog(caption, m_left, WorkingStyle::Cancellable) {}

    void Advance(std::int32_t steps) {
        steps = std::min(steps, m_left);
        m_left -= steps;
        Percent(steps); // an install runs to its end, also after a cancel
    }

private:
    std::int32_t m_left;
    WorkingDialog m_dialog;
};

// --- copying

std::string ImportFolder() {
    return Util::ReDirectFile::GetReDirectFileInstance().GetDirectoryFromId(Util::ReDirectFile::Components);
}

std::int32_t WeightOf(const CChannel& channel) {
    const std::int64_t value = std::strtoll(channel.value.c_str(), nullptr, 10);
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(value, 0, INT32_MAX));
}

bool WaitForFileInUse(const std::string& path) {
    constexpr std::int32_t maxChecks = 61;
    constexpr std::uint32_t pause = 1000; // milliseconds
    for (std::int32_t check = 0; check < maxChecks; ++check) {
        Sleep(pause);
        if (FileAttributes(path.c_str()) != noAttributes || GetLastError() == ErrorFileNotFound) return true;
    }
    return false;
}

// Returns 0 or the error of the last attempt.
std::uint32_t CopyWithRetry(const std::string& source, const std::string& target) {
    constexpr std::int32_t maxAttempts = 2;
    for (std::int32_t attempt = 1;; ++attempt) {
        if (Util::_VXCopyFile(source.c_str(), target.c_str(), true)) return 0;
        const std::uint32_t error = GetLastError();
        if (error != ErrorInUse || !WaitForFileInUse(target) || attempt == maxAttempts) return error;
    }
}

bool MakeWritable(const std::string& copy) {
    const bool exists = IsFile(copy.c_str());
    if (exists && Util::_VXSetFileAttributes(copy.c_str(), normalFileAttribute)) return true;
    WarnMsgO({HERE}, exists ? text::UpdateFileProtected : text::CopiedFileMissing);
    return false;
}

bool CopyUpdateFiles(const CUpdateDataType& update, const CProduct& product) {
    const std::string from = ProductFolder(update, product);
    const std::string to = ImportFolder();
    std::int64_t total = 0;
    for (const CChannel& channel : product.channels) total += WeightOf(channel);
    Display display(text::CopyingUpdate, total);

    bool complete = true;
    for (const CChannel& channel : product.channels) {
        if (const std::uint32_t error = CopyWithRetry(from + channel.file, to + channel.file)) {
            WarnMsgO({HERE}, text::UpdateFileNotCopied);
            Log::Error("\nLunda Disk Update: OS error when copying the update file %s to destination %s .\nError=%d, "
                       "msg=%s\n",
                       channel.file, to, error, FormatMessageA(error));
            complete = false;
        }
        if (!MakeWritable(to + channel.file)) return false;
        display.Advance(WeightOf(channel));
    }
    return complete;
}

// --- calls to the delivery service

void LogCOMError(const char* call, HRESULT result) {
    Log::Error("\nLunda Disk Update: COM call %s failed: error=0x%8.8x, HRESULT_CODE=%d\n", call, result,
               HRESULT_CODE(result));
}

void LogChannelCOMError(const char* call, const std::string& channel, HRESULT result) {
    Log::Error("\nLunda Disk Update: COM call %s for %s channel failed: error=0x%8.8x, HRESULT_CODE=%d\n", call,
               channel, result, HRESULT_CODE(result));
}

// Returns whether the call succeeded, and logs a failure.
bool CheckCall(const char* call, HRESULT result) {
    if (!SUCCEEDED(result)) LogCOMError(call, result);
    return SUCCEEDED(result);
}

bool SetBackgroundDownloads(bool on) {
    return CheckCall(
        "put_BackgroundDownloadEnabled", DeliverySystemServiceManager().SetGlobalBackgroundDownloadEnabled(on));
}

bool CommitBackgroundDownloads() {
    return CheckCall("CommitBackgroundState", DeliverySystemServiceManager().SetCommitBackgroundState());
}

// Switches background downloads off until Resume, or the end of the scope. A setting notes this meanwhile: after an
// install that was killed, the next one switches them on again.
class BackgroundPause {
public:
    BackgroundPause() {
        if (!CheckCall("get_BackgroundDownloadEnabled",
                       DeliverySystemServiceManager().GetGlobalBackgroundDownloadEnabled(&m_wasOn)))
            return;
        m_wasOn = m_wasOn || backgroundPaused.Read() == "Y";
        if (m_wasOn) backgroundPaused.Write("Y");
        m_paused = SetBackgroundDownloads(false) && CommitBackgroundDownloads();
    }
    ~BackgroundPause() {
        if (m_paused) Resume();
    }
    BackgroundPause(const BackgroundPause&) = delete;
    BackgroundPause& operator=(const BackgroundPause&) = delete;

    explicit operator bool() const { return m_paused; }
    // Returns whether the commit succeeded.
    bool Resume() {
        m_paused = false;
        const bool set = SetBackgroundDownloads(m_wasOn);
        const bool committed = CommitBackgroundDownloads();
        if (set && committed) backgroundPaused.Write(nullptr);
        return committed;
    }

private:
    bool m_wasOn = false;
    bool m_paused = false;
};

HRESULT ReadImportError(const std::string& channel, std::int32_t* importError) {
    constexpr std::int32_t harmlessError = 15203;
    std::int32_t error = 0;
    const HRESULT result = DeliverySystemServiceManager().GetError(channel, &error);
    if (!SUCCEEDED(result)) {
        LogChannelCOMError("error", channel, result);
        return result;
    }
    if (error != 0) {
        Log::Error("\nLunda Disk Update: Channel import for channel=%s failed with error=%d (0x%8.8x).\n", channel,
                   error, error);
    }
    if (importError) *importError = error == harmlessError ? 0 : error;
    return result;
}

// --- importing

// The delivery service imports the newest package that it finds for a channel. The copy of an earlier install would be
// imported in place of this disk's file, if that is older or damaged.
bool DeleteEarlierCopies(const CProduct& product) {
    std::vector<std::string> copies;
    for (const CChannel& channel : product.channels) copies.push_back(ImportFolder() + channel.file);
    return std::ranges::all_of(product.channels, [&](const CChannel& channel) {
        const std::string name = Alias2SMChannel(channel.alias);
        return CheckCall("DeleteOtherCopies", DeliverySystemServiceManager().DeleteOtherCopies(name, copies));
    });
}

// The steps of the import's display.
constexpr std::int32_t requestSteps = 4194304;
constexpr std::int32_t waitSteps = 10485760;
constexpr std::int32_t stepsWithoutChannels = 20971520;

enum class Import : std::uint8_t { Done, Refused, ServiceFailed };

Import ImportChannel(const CChannel& channel, Display& display) {
    bool isPayroll = false;
    const std::string name = Alias2SMChannel(channel.alias, &isPayroll);
    if (const HRESULT reset = isPayroll ? DeliverySystemServiceManager().ResetChannel(name) : S_OK; !SUCCEEDED(reset)) {
        LogChannelCOMError("ResetChannel", name, reset);
        return Import::ServiceFailed;
    }
    if (!CheckCall("UpdateNow", DeliverySystemServiceManager().UpdateNow("cmd=importvxcfileonly~" + name)))
        return Import::ServiceFailed;
    display.Advance(requestSteps);
    std::int32_t error = 0;
    if (!SUCCEEDED(WaitTillAgentNotBusy(name, &error))) return Import::ServiceFailed;
    display.Advance(waitSteps);
    return error == 0 ? Import::Done : Import::Refused;
}

// A channel that is refused does not keep the others from being imported.
bool ImportProduct(const CProduct& product, Display& display, bool& taxTableInstalled) {
    display.Advance(requestSteps);
    if (!CheckCall("CancelUpdates", DeliverySystemServiceManager().CancelUpdates())) return false;
    if (!SUCCEEDED(WaitTillAgentNotBusy())) return false;
    display.Advance(waitSteps);

    bool complete = true;
    for (const CChannel& channel : product.channels) {
        const Import import = ImportChannel(channel, display);
        if (import == Import::ServiceFailed) return false;
        if (import == Import::Refused) complete = false;
        if (import != Import::Done || !channel.isPayroll) continue;
        if (InstallTaxTable(true)) {
            taxTableInstalled = true;
        } else {
            WarnMsgO({HERE}, text::DiskTaxTableNotInstalled);
            complete = false;
        }
    }
    DoVXFormsDiskInstall();
    return InstallNewEFileComponent() >= 0 && complete;
}

} // namespace

bool DoInstall(const CUpdateDataType& update, const CProduct& product, bool& taxTableInstalled) {
    taxTableInstalled = false;
    if (!CopyUpdateFiles(update, product) || !DeleteEarlierCopies(product)) return false;
    Display display(
        text::InstallingUpdate, stepsWithoutChannels + std::ssize(product.channels) * (requestSteps + waitSteps));
    BackgroundPause pause;
    if (!pause || !ImportProduct(product, display, taxTableInstalled) || !pause.Resume()) return false;
    lastUpdateDiskDate.Write(update.date.c_str());
    return true;
}

HRESULT WaitTillAgentNotBusy(const std::string& channel, std::int32_t* importError) {
    constexpr std::uint32_t pause = 100; // milliseconds
    HRESULT result = S_OK;
    for (bool busy = true; busy;) {
        Sleep(pause);
        if (!MessageQueue::RunWaiting()) return E_FAIL; // the program is ending
        result = DeliverySystemServiceManager().GetUpdateNowBusy(&busy);
        if (!CheckCall("UpdateNowBusy", result)) return result;
    }
    return channel.empty() ? result : ReadImportError(channel, importError);
}

void DoVXFormsDiskInstall() {
    const bool stateForms = IsStateFormsAvailable();
    if (!HasNewVXFormsUpdate(stateForms, FormsOfDownload)) return;
    DoVXFormsInstall(FormsOfProgram, stateForms, false);
    switch (DoVXFormsInstall(FormsOfDownload, stateForms, false)) {
    case FormsInstalled: break;
    case FormsInUse: WarnMsgO({HERE}, text::DiskFormsInUse); break;
    case FormsViewerLoaded: Log::Trace("VX-Forms: Install aborted due to Viewer being loaded."); break;
    default: WarnMsgO({HERE}, text::DiskFormsNotInstalled); break;
    }
}
