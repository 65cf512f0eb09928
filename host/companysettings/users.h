#pragma once
// The users of the company file. The current user is the one who opened the file in this process.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

struct UserRecord {
    std::string name;
    bool owner = false;
    bool admin = false;
    bool accountant = false;
    bool hasPassword = false; // the password is kept by the application, not in the company file
};

class CUser {
public:
    CUser() = default;
    CUser(std::uint32_t id, const UserRecord& record) : m_id(id), m_record(record) {}

    std::uint32_t GetID() const { return m_id; } // 0 = no user
    Util::TString GetName() const { return m_record.name; }
    bool IsOwner() const { return m_record.owner; }
    bool IsAdmin() const { return m_record.admin; }
    bool IsAccountant() const { return m_record.accountant; }
    bool HasPassword() const { return m_record.hasPassword; }

private:
    std::uint32_t m_id = 0;
    UserRecord m_record;
};

CUser GetCurrentUser();
std::uint32_t GetCurrentUserID();
Util::TString VXGetUserName(std::uint32_t id, std::int16_t list = 1); // "" for an unknown one
bool UserHasAPassword();
bool CurrentUserIsOwner();
bool CurrentUserIsAdminUser();

// Iterates over the file's users in ID order: for (CUserIterator i; i.Next();) i.GetUser()...
class CUserIterator {
public:
    bool Next();
    const CUser& GetUser() const { return m_user; }
    std::uint32_t GetID() const { return m_user.GetID(); }

private:
    CUser m_user;
};

// Asks the current user to sign in again if the user has a password. Returns a negative value if the sign-in fails.
std::int32_t AuthenticateCurrentUser();

// Adds a user, or updates the one with that name. Returns the ID, or 0 on failure.
std::uint32_t StoreUser(const UserRecord& user);

#pragma GCC visibility pop
