#include "host/storehost/filemgr.h"

#include "host/small/statereset.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/database.h"
#include "host/storehost/failedreads.h"

#include <algorithm>
#include <cstring>

namespace DBMgr {
namespace {
constexpr std::size_t maxIdLength = 255;
constexpr const char* realmProperty = "realm";

class FileMgr final : public IDBFileMgr {
public:
    std::int32_t GetKind() override { return TheConnection().kind; }
    bool IsUsable() override { return true; }

    Util::Status GetRealmId(Util::TString& out) override try {
        out = CompanyFile::Active()->GetProperty(realmProperty);
        return Util::Status::GetSucceeded();
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        return Util::Status::GetFailed();
    }

    Util::Status GetProperty(std::int32_t property, char* out, std::uint32_t size) override {
        if (property != FileIdProperty || !out || size == 0) return Util::Status::GetFailed();
        const std::string& guid = CompanyFile::Active()->Guid();
        const std::size_t length = std::min<std::size_t>({guid.size(), size - 1, maxIdLength});
        std::memcpy(out, guid.data(), length);
        out[length] = '\0';
        return Util::Status::GetSucceeded();
    }

    Util::TString GetUserName() override { return CompanyFile::Active()->User(); }
    void GetConnectionInfo(Util::TString& engine, Util::TString& name, std::int32_t& number) override {
        engine = "local";
        name = GlueFSSpecTag(CompanyFile::Active()->Path()).GetFileName();
        number = 0;
    }
    std::int32_t GetServerMode() override { return TheConnection().serverMode; }
    Util::TString GetServerName() override { return TheConnection().serverName; }
    Util::TString GetServerAddress() override { return TheConnection().serverAddress; }
    std::int32_t GetServerPort() override { return TheConnection().serverPort; }
};
} // namespace

IDBFileMgr* DBManager::GetActiveFileMgr() {
    static FileMgr manager;
    return CompanyFile::Active() ? &manager : nullptr;
}

Connection& TheConnection() {
    static Connection connection;
    return connection;
}

void SetRealmId(const std::string& realm) {
    if (CompanyFile::Active()) CompanyFile::Active()->SetProperty(realmProperty, realm);
}

bool IDBFileMgr::GetFileMetaData(const GlueFSSpecTag& location, FileMetaData& out) {
    const std::string guid = CompanyFile::GuidOf(location.GetPath());
    if (guid.empty()) return false;
    out = FileMetaData(guid);
    return true;
}

} // namespace DBMgr

const StateReset stateReset([] { DBMgr::TheConnection() = {}; });
