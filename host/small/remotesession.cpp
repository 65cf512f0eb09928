/*
 * Covers the online side of payroll: connection checks, PIN entry, channel downloads, and requests
 * for the send center or browser, which go to callbacks. DoForegroundDownload splits the channel
 * list and calls Download for each name; that gets the package with Fetch and passes it to
 * Install. One shared State holds the callbacks, the preset outcomes and a log of the requested
 * downloads.
 */
#include "host/small/remotesession.h"

#include "host/corekit/inifile.h"
#include "host/corekit/text.h"
#include "host/desk/desk.h"
#include "host/hostbase/product.h"
#include "host/hostshell/delivery.h"
#include "host/small/statereset.h"
#include "host/windows/http.h"
#include "host/windows/machine.h"
#include "host/windows/paths.h"
#include "host/windows/results.h"
#include "host/windows/screen.h"

#include <strings.h>
#include <cstdio>
#include <cstring>
#include <fstream>

namespace {

// Without the terminating zero, so a caller's PIN buffer needs 26 bytes.
constexpr std::size_t maxPinLength = 25;
constexpr SystemErrorCode connectionLost{12030};

struct State {
    bool diallingConnects = false;
    std::optional<std::int32_t> downloadResult;
    std::vector<std::string> downloads;
    std::string pinSignature;
    std::function<void()> openSendCenter;
    std::function<void(const std::string&)> launchBrowser;
};
State& Session() {
    static State state;
    return state;
}

void ShowNoConnection() {
    MessageBoxA("There is no connection to the internet. Check your connection, then try again.",
                "No Internet Connection", MessageBoxFlag::None);
}

// Splits at '~' and skips empty names: "a~~b~" gives "a" and "b".
std::vector<std::string> Split(std::string_view list) {
    std::vector<std::string> names;
    while (!list.empty()) {
        const std::string_view name = list.substr(0, list.find('~'));
        if (!name.empty()) names.emplace_back(name);
        // Removes the name and its separator. The last name may have no separator, and removing
        // more than is left would be undefined, hence the limit.
        list.remove_prefix(std::min(name.size() + 1, list.size()));
    }
    return names;
}

HttpReply Fetch(const std::string& host, const std::string& channel, const std::string& title) {
    HttpRequest request;
    // Channel and edition are encoded, so a character such as '&' or '/' in them can't change the
    // structure of the address.
    request.url =
        "https://" + host + "/channels/" + Util::EncodeURIComponent(channel, Util::UriEncodePlus).str() +
        "?edition=" + Util::EncodeURIComponent(DeliveryService::KnownEdition(channel), Util::UriEncodePlus).str();
    // Holds the title by reference, so it must not be called after Fetch has returned.
    request.progress = [&](HttpPhase, std::uint64_t soFar, std::uint64_t total) {
        Progress progress;
        progress.caption = title;
        // Counted in KiB, so that sizes of 2 GiB and more still fit 32 bits: 5242880 bytes become
        // 5120. Less than 1024 bytes shows as 0.
        progress.done = static_cast<std::int32_t>(soFar / 1024);
        progress.total = static_cast<std::int32_t>(total / 1024);
        progress.canCancel = true;
        return GetDesk().Working(progress);
    };
    return HttpClient::Send(request);
}

// Keeps the package in the download folder until it is installed.
std::int32_t Install(const std::string& channel, const std::string& package) {
    const std::string folder = DeliveryService::DownloadFolder();
    if (FileAttributes(folder.c_str()) == noAttributes && !CreateFolder(folder.c_str()))
        return ResultFromError(GetLastError());
    const std::string path = folder + '\\' + channel + ".package";
    std::ofstream out(NativePath(path.c_str()), std::ios::binary | std::ios::trunc);
    out.write(package.data(), static_cast<std::streamsize>(package.size()));
    // Closing writes out what is still buffered, so the stream is checked only afterwards. A
    // failure to open, write or close ends up in the same result.
    out.close();
    if (!out) return ResultFromError(ErrorDiskFull);
    // The package is entered as pending before it is installed, so an installation that breaks off
    // has already been noted. A status other than 0 skips the installation.
    if (const std::int32_t status = DeliveryService::AddPending(path, channel)) return status;
    return DeliveryService::InstallPackage(path, channel);
}

std::int32_t Download(const std::string& host, const std::string& channel, const std::string& title) {
    const HttpReply reply = Fetch(host, channel, title);
    if (reply.failure == HttpCancelled) return ResultFromError(ErrorCancelled);
    // Status 0 is reported as no connection, any other status as a connection lost on the way.
    if (reply.failure == HttpTransport) return ResultFromError(reply.status == 0 ? ErrorNoConnection : connectionLost);
    if (reply.failure == HttpReplied && reply.status == HttpStatusOk) return Install(channel, reply.body);
    // Only a reply without content gets past this test: a 404 is refused here, while a 204 goes on
    // to the line below.
    if (reply.failure != HttpReplied || reply.status != HttpStatusNoContent)
        return ResultFromError(ErrorDownloadRefused);
    return DeliveryService::SetUpdatedToday(channel); // nothing newer
}

} // namespace

bool OLPayrollCheckICConnection(std::int32_t dial) {
    // Returns without a message if there is a connection or the caller didn't ask to dial.
    if (InternetGetConnectedState() || dial != ConnectIfOffline) return InternetGetConnectedState();
    if (Session().diallingConnects) SetConnected(true);
    // Asks again, because dialling may just have changed the state.
    if (!InternetGetConnectedState()) ShowNoConnection();
    return InternetGetConnectedState();
}

bool WarnIfNotConnected() {
    if (!InternetGetConnectedState()) ShowNoConnection();
    return InternetGetConnectedState();
}

bool IsHttpUrl(const Util::TString& url, std::int32_t) {
    return strncasecmp(url.c_str(), "http://", 7) == 0 || strncasecmp(url.c_str(), "https://", 8) == 0;
}

// The caller's buffer is written only if the dialog was confirmed; after a cancel it keeps its
// content.
bool OLPayrollGetPin(char* pin, std::int32_t) {
    Values values{{"pin", ""}};
    const bool given = GetDesk().Dialog("pin", values);
    std::string& typed = values["pin"];
    // A longer entry is cut to 25 characters, and the result always ends with a zero.
    if (given) std::snprintf(pin, maxPinLength + 1, "%s", typed.c_str());
    // Wipes the typed text in the full capacity, after it was copied and also after a cancel. A
    // plain memset just before the string is destroyed could be optimised away.
    explicit_bzero(typed.data(), typed.capacity());
    return given;
}

Util::TString GetPINSignature() { return Util::TString(Session().pinSignature); }

void SetPINSignature(const std::string& signature) { Session().pinSignature = signature; }

std::int32_t DoForegroundDownload(const Util::TString& channels, const Util::TString& label1,
                                  const Util::TString& label2, const Util::TString&) {
    // Logged first, so requests that fail or get a preset result appear in RequestedDownloads too.
    Session().downloads.push_back(channels);
    if (Session().downloadResult) return *Session().downloadResult;
    if (!InternetGetConnectedState()) return ResultFromError(ErrorNoConnection);
    const auto host = ReadSetting(GetVXDataIniFileName(), "Addresses", "UpdateHost");
    if (!host || host->empty()) return ResultFromError(ErrorDownloadRefused);
    const Util::TString& title = label1.IsEmpty() ? label2 : label1;
    for (const std::string& channel : Split(channels))
        if (const std::int32_t status = Download(*host, channel, title); status < 0) return status;
    return 0;
}

bool OLPChangeDebugSettingOk(const Util::TString& what) {
    Box box;
    box.kind = BoxKind::Question;
    box.icon = IconQuestion;
    box.caption = "Test Settings";
    box.text = "Test settings are in effect: " + what.str() + ". Do you want to go on with them?";
    box.buttons = {"Yes", "No"};
    // Index 1 is "No", so both the default and cancelling decline; only "Yes", index 0, returns
    // true.
    box.defaultButton = box.cancelButton = 1;
    return GetDesk().Message(box) == 0;
}

void OLUpdateConfigure() {
    Values values;
    GetDesk().Dialog("update_settings", values);
}

void OLPayrollService(bool, bool) {
    if (Session().openSendCenter) Session().openSendCenter();
}

// Would show the messages of an update disk, but there are none.
void OLPayrollLundaMsgs() {}

void LaunchBrowser(Window, const Util::TString& page, bool, bool, bool) {
    if (Session().launchBrowser) Session().launchBrowser(page);
}

void OnOpenSendCenter(std::function<void()> open) { Session().openSendCenter = std::move(open); }

void OnLaunchBrowser(std::function<void(const std::string&)> show) { Session().launchBrowser = std::move(show); }

void SetDialling(bool connects) { Session().diallingConnects = connects; }

// An empty value brings back real downloads.
void SetDownloadResult(std::optional<std::int32_t> result) { Session().downloadResult = result; }

std::vector<std::string> RequestedDownloads() { return Session().downloads; }

void ResetRemoteSession() {
    State& session = Session();
    // Only the two callbacks survive. They are moved into a new State before it is assigned, and
    // the fields not named get their defaults.
    session = {.openSendCenter = std::move(session.openSendCenter), .launchBrowser = std::move(session.launchBrowser)};
}

// Unlike ResetRemoteSession, this drops the callbacks as well.
const StateReset stateReset([] { Session() = {}; });
