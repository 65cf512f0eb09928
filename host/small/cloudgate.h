#pragma once
// Identity and cloud bridge: who is signed in, and what that user may do in a company's realm. The library reaches it
// by name, through the table of run-time libraries.
#include <cstdint>
#include <functional>
#include <map>
#include <string>

#pragma GCC visibility push(default)

// The roles of a user in a realm, as bit flags.
enum RealmRole : std::uint32_t {
    RealmMember = 1,
    RealmEmployee = 2,
    RealmCompanyAdmin = 4,
    RealmMasterAdmin = 8,
};

// The header and the addresses are secrets: never log them.
struct SignedInUser {
    std::string userId;    // "" if no user is signed in
    std::string header;    // the whole authorization header, without a line end; "" = not signed in
    std::string companyId; // at the payroll service
    std::map<std::string, std::uint32_t> roles; // by realm
    bool stepUpOn = false;                      // the bank-change check of this user is switched on
};

// What the library has handed over for the periodic request that keeps the company's features in step.
struct FeatureSyncSettings {
    std::string url, parameters, minutes;
};

class CloudGate {
public:
    static SignedInUser& User();
    static const FeatureSyncSettings& FeatureSync(); // only kept: this bridge has no timer
    // The callback returns a new header when the old one has expired, or "" on failure. Without it every refresh fails.
    static void OnRefresh(std::function<std::string()> refresh);
    // The callback shows the sign-in screen and returns when it closes; on success it has set the user's header.
    static void OnSignIn(std::function<void(const std::string& source, const std::string& url)> show);

    // Adds the library's entry points to the LibraryTable, or removes the library.
    static void Register(bool on = true);
    static void Reset(); // signs the user out and unregisters the library
};

#pragma GCC visibility pop
