/*
 * Puts functions about the signed-in user into the LibraryTable under one library name. Those that
 * look up the user read the shared State when they are called, so a change made through User()
 * counts at once, without another Register. Refresh and LaunchKYBScreen go on to the callbacks,
 * and SetHttpWebRequestParams stores what FeatureSync later returns.
 */
#include "host/small/cloudgate.h"

#include "host/corekit/tstring.h"
#include "host/desk/types.h"
#include "host/small/statereset.h"
#include "host/windows/http.h"
#include "host/windows/libraries.h"
#include "host/windows/results.h"

namespace {

constexpr char library[] = "cloudgate.dll";
// Milliseconds for a request of the library. Each send makes one, and goes on without its reply.
constexpr std::uint32_t answerLimit = 5000;

struct State {
    SignedInUser user;
    FeatureSyncSettings featureSync;
    std::function<std::string()> refresh;
    std::function<void(const std::string&, const std::string&)> signIn;
};
State& Gate() {
    static State state;
    return state;
}

// The pointer belongs to the given string, so it holds only until that string is changed or reset.
const char* TextOrNone(const std::string& text) { return text.empty() ? nullptr : text.c_str(); }

std::string Header(const char* userId, bool) {
    const SignedInUser& user = Gate().user;
    // A null or empty ID means the current user. Any other ID must match exactly, or the caller
    // gets an empty header.
    const bool another = userId && *userId && user.userId != userId;
    return another ? "" : user.header;
}

bool Refresh() {
    if (!Gate().refresh) return false;
    const std::string header = Gate().refresh();
    // A failed refresh keeps the old header, so the user still counts as signed in afterwards.
    if (!header.empty()) Gate().user.header = header;
    return !header.empty();
}

// A realm matches if the user has at least one of the given roles there. With the mask 4 | 8, a
// user whose flags are 2 | 8 passes and one with only 2 doesn't. A null realm, an unknown realm or
// no signed-in user gives false.
bool HasRole(const BSTR* realm, std::uint32_t roles) {
    if (!realm || !*realm || Gate().user.userId.empty()) return false;
    const auto found = Gate().user.roles.find(NarrowText(*realm));
    return found != Gate().user.roles.end() && (found->second & roles) != 0;
}

// The mask is captured by value because the stored function outlives this call.
void SetRole(const char* entry, std::uint32_t roles) {
    LibraryTable::Set<std::uint8_t(BSTR*)>(
        library, entry, [roles](BSTR* realm) -> std::uint8_t { return HasRole(realm, roles); });
}

std::int32_t SendRequest(Util::TString url, Util::TString, Util::TString, Util::TString method, Util::TString& reply) {
    HttpRequest request;
    request.url = url.str();
    request.method = method.str();
    // Connecting and waiting idle each get the full limit.
    request.connectLimit = request.idleLimit = answerLimit;
    const HttpReply response = HttpClient::Send(request);
    // A reply with any status but HttpStatusOk is a failure too. The caller's reply text is then
    // left unchanged.
    if (response.failure != HttpReplied || response.status != HttpStatusOk) return E_FAIL;
    reply = Util::TString(response.body);
    return 0;
}

} // namespace

SignedInUser& CloudGate::User() { return Gate().user; }

const FeatureSyncSettings& CloudGate::FeatureSync() { return Gate().featureSync; }

void CloudGate::OnRefresh(std::function<std::string()> refresh) { Gate().refresh = std::move(refresh); }

void CloudGate::OnSignIn(std::function<void(const std::string&, const std::string&)> show) {
    Gate().signIn = std::move(show);
}

void CloudGate::Register(bool on) {
    if (!on) {
        LibraryTable::Remove(library);
        return;
    }
    LibraryTable::Set<const char*()>(library, "GetPSID", [] { return TextOrNone(Gate().user.companyId); });
    LibraryTable::Set<const char*()>(library, "GetIAMUserId", [] { return TextOrNone(Gate().user.userId); });
    LibraryTable::Set<std::string(const char*, bool)>(library, "GetOAuth2Header", Header);
    LibraryTable::Set<bool()>(library, "RefreshOAuth2Header", Refresh);
    LibraryTable::Set<bool()>(library, "AuthorizeUser", [] { return !Gate().user.header.empty(); });
    SetRole("IsUserAdminOfRealm", RealmCompanyAdmin | RealmMasterAdmin);
    SetRole("IsUserCompanyAdminOfRealm", RealmCompanyAdmin);
    SetRole("IsUserMasterAdminOfRealm", RealmMasterAdmin);
    SetRole("IsUserEmployeeOfRealm", RealmEmployee);
    // Accepts any flag, but a realm stored with no flags at all still gives false.
    SetRole("IsUserPartOfRealm", ~0u);
    LibraryTable::Set<bool()>(library, "CheckIfPayrollKYBMFAIsEnabled", [] { return Gate().user.stepUpOn; });
    LibraryTable::Set<void(Window, bool, Util::TString, Util::TString)>(
        library, "LaunchKYBScreen", [](Window, bool, const Util::TString& source, const Util::TString& url) {
            // Without a callback the request for the screen is dropped silently.
            if (Gate().signIn) Gate().signIn(source.str(), url.str());
        });
    // The pages are told who is signed in by a header, so their address stays as it is.
    LibraryTable::Set<void(Util::TString&, Util::TString&, Util::TString&, Util::TString&)>(
        library, "GetCoreV2HydrationURL",
        [](Util::TString&, Util::TString&, Util::TString& url, Util::TString& out) { out = url; });
    LibraryTable::Set<std::int32_t()>(library, "CheckIdentityManagerOAuthTokensExist", [] {
        return static_cast<std::int32_t>(!Gate().user.header.empty());
    });
    LibraryTable::Set<std::int32_t(Util::TString, Util::TString, Util::TString, Util::TString, Util::TString&)>(
        library, "SendRequest", SendRequest);
    LibraryTable::Set<void(Util::TString&, Util::TString&, Util::TString&)>(
        library, "SetHttpWebRequestParams", [](Util::TString& url, Util::TString& parameters, Util::TString& minutes) {
            // Each call replaces all three texts together, so settings of two calls never mix.
            Gate().featureSync = {url.str(), parameters.str(), minutes.str()};
        });
}

void CloudGate::Reset() {
    Register(false);
    // Assigns over the existing State, so references from User() and FeatureSync() stay valid but
    // show empty values. Both callbacks are dropped as well and must be set again.
    Gate() = {};
}

const StateReset stateReset(CloudGate::Reset);
