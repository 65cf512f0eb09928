#pragma once
// Identity and cloud bridge: who is signed in, and what that user may do in a company's realm. The library reaches it
// by name, through the table of run-time libraries.
#include <cstdint>
#include <functional>
#include <map>
#include <string>

#pragma GCC visibility push(default)

// Roles of a user in a realm; they add up.
enum RealmRole : std::uint32_t {
    RealmMember = 1,
    RealmEmployee = 2,
    RealmCompanyAdmin = 4,
    RealmMasterAdmin = 8,
};

// The header and the addresses are secrets: never log them.
struct SignedInUser {
    std::string userId;    // "" = nobody
    std::string header;    // the whole authorization header, without a line end; "" = not signed in
    std::string companyId; // at the payroll service
    std::map<std::string, std::uint32_t> roles; // by realm
    bool stepUpOn = false;                      // the bank-change check of this user is switched on
};

class CloudGate {
public:
    static SignedInUser& User();
    // Gives a fresh header when the old one has run out; "" = that failed. Without it nothing can be refreshed.
    static void OnRefresh(std::function<std::string()> refresh);
    // Shows the sign-in screen and returns when it has closed; a success stands in the user's header then.
    static void OnSignIn(std::function<void(const std::string& source, const std::string& url)> show);

    // Puts the entries into the table, or takes the library away.
    static void Register(bool on = true);
    static void Reset(); // nobody signed in, nothing registered
};

#pragma GCC visibility pop
