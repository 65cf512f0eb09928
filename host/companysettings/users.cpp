#include "host/companysettings/users.h"

#include "host/desk/desk.h"
#include "host/storehost/recordtable.h"

namespace {
const RecordTable<UserRecord>& Users() {
    using T = UserRecord;
    static const RecordTable<UserRecord> table(
        "user",
        {FieldOf("name", &T::name), FieldOf("owner", &T::owner), FieldOf("admin", &T::admin),
         FieldOf("accountant", &T::accountant), FieldOf("hasPassword", &T::hasPassword)},
        {"name"});
    return table;
}

CUser FindUser(const std::string& name) {
    for (CUserIterator i; i.Next();) {
        if (i.GetUser().GetName() == name) return i.GetUser();
    }
    return {};
}

// The user who creates a company file owns it.
const bool known = [] {
    Users();
    CompanyFile::OnCreate([] { StoreUser({.name = CompanyFile::Active()->User(), .owner = true, .admin = true}); });
    return true;
}();
} // namespace

CUser GetCurrentUser() { return CompanyFile::Active() ? FindUser(CompanyFile::Active()->User()) : CUser(); }

std::uint32_t GetCurrentUserID() { return GetCurrentUser().GetID(); }

Util::TString VXGetUserName(std::uint32_t id, std::int16_t) {
    UserRecord user;
    return id != 0 && Users().Load(id, user) ? Util::TString(user.name) : Util::TString();
}

bool UserHasAPassword() { return GetCurrentUser().HasPassword(); }

bool CurrentUserIsOwner() { return GetCurrentUser().IsOwner(); }

bool CurrentUserIsAdminUser() { return GetCurrentUser().IsAdmin(); }

bool CUserIterator::Next() {
    UserRecord record;
    const std::uint32_t id = Users().LoadNext(m_user.GetID(), record);
    m_user = id ? CUser(id, record) : CUser();
    return id != 0;
}

std::int32_t AuthenticateCurrentUser() {
    const CUser user = GetCurrentUser();
    if (user.GetID() == 0) return -1;
    if (!user.HasPassword()) return 0;
    Values values{{"user", user.GetName()}};
    return GetDesk().Dialog("sign_in", values) ? 0 : -1;
}

std::uint32_t StoreUser(const UserRecord& user) {
    const std::uint32_t id = FindUser(user.name).GetID();
    if (id == 0) return Users().Insert(user);
    UserRecord before;
    return Users().Load(id, before) && Users().Update(id, before, user) ? id : 0;
}
