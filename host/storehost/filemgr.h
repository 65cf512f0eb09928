#pragma once
// What callers may ask of the open company file.
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"
#include "host/windows/paths.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

namespace DBMgr {

class FileMetaData {
public:
    explicit FileMetaData(std::string guid = {}) : m_guid(std::move(guid)) {}
    Util::TString GetGuid() const { return m_guid; }

private:
    std::string m_guid;
};

class IDBFileMgr {
public:
    virtual std::int32_t GetKind() = 0; // 2; 1 is the old index file
    virtual bool IsUsable() = 0;
    virtual Util::Status GetRealmId(Util::TString& out) = 0; // "" when the file has none
    // Property 22 is the file's own ID, at most 255 characters; there is no other one.
    virtual Util::Status GetProperty(std::int32_t property, char* out, std::uint32_t size) = 0;
    virtual Util::TString GetUserName() = 0;
    virtual void GetConnectionInfo(Util::TString& engine, Util::TString& name, std::int32_t& number) = 0;
    virtual std::int32_t GetServerMode() = 0; // 2 = no server; then the other three are not asked
    virtual Util::TString GetServerName() = 0;
    virtual Util::TString GetServerAddress() = 0;
    virtual std::int32_t GetServerPort() = 0;

    static Util::TString DecodeUserName(const Util::TString& text) { return text; } // names are kept plain
    // False when there is no such company file.
    static bool GetFileMetaData(const GlueFSSpecTag& location, FileMetaData& out);

protected:
    ~IDBFileMgr() = default;
};

struct DBManager {
    static IDBFileMgr* GetActiveFileMgr(); // null while no company file is open
};

// How the open file is reached; back to these values with each file that is opened. A test may set others.
struct Connection {
    std::int32_t kind = 2;
    std::int32_t serverMode = 2;
    std::string serverName;
    std::string serverAddress;
    std::int32_t serverPort = 0;
};
Connection& TheConnection();

void SetRealmId(const std::string& realm); // in the open file

} // namespace DBMgr

#pragma GCC visibility pop
