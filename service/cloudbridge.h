#pragma once
// Calls into host libraries that may be missing: load, find the entry point, call, release. The library is released on
// every path, even if the entry point throws, so strings that it owns must be copied inside the call.
//
//     bool refreshed = false;
//     CallBridge<bool()>("RefreshOAuth2Header", [&](const auto& entry) { refreshed = entry(); });
#include "host/corekit/text.h"
#include "host/corekit/tstring.h"
#include "host/windows/libraries.h"
#include "host/windows/results.h"

#include <cstdint>
#include <functional>

inline constexpr char cloudBridge[] = "cloudgate.dll";

enum class LibraryCall : std::uint8_t { Done, NoLibrary, NoEntry };

template <class Signature, class Use>
LibraryCall CallLibrary(const char* library, const char* entry, Use&& use) {
    const LoadedLibrary loaded(library);
    if (!loaded) return LibraryCall::NoLibrary;
    const std::function<Signature> function = loaded.Entry<Signature>(entry);
    if (!function) return LibraryCall::NoEntry;
    use(function);
    return LibraryCall::Done;
}

template <class Signature, class Use>
LibraryCall CallBridge(const char* entry, Use&& use) {
    return CallLibrary<Signature>(cloudBridge, entry, std::forward<Use>(use));
}

// A string in the bridge's format, valid for one call.
class BridgeText {
public:
    explicit BridgeText(const Util::TString& text) : m_text(Util::AllocBSTRFromString(text)) {}
    ~BridgeText() { SysFreeString(m_text); }
    BridgeText(const BridgeText&) = delete;
    BridgeText& operator=(const BridgeText&) = delete;
    BSTR* Address() { return &m_text; }

private:
    BSTR m_text;
};

// Returns whether the signed-in user has a role in a realm. An empty realm ID gives false without calling the bridge.
inline bool HasRealmRole(const char* entry, const Util::TString& realmId) {
    if (realmId.IsEmpty()) return false;
    bool has = false;
    CallBridge<std::uint8_t(BSTR*)>(entry, [&](const auto& check) { has = check(BridgeText(realmId).Address()) != 0; });
    return has;
}
