#pragma once
// Information about the open company file.
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"
#include "host/windows/paths.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

namespace DBMgr {

enum FileKind : std::int32_t { OldIndexFile = 1, DatabaseFile = 2 };
inline constexpr std::int32_t FileIdProperty = 22;
inline constexpr std::int32_t NoServer = 2; // a server mode

class FileMetaData {
public:
    explicit FileMetaData(std::string guid = {}) : m_guid(std::move(guid)) {}
    Util::TString GetGuid() const { return m_guid; }

private:
    std::string m_guid;
};

class IDBFileMgr {
public:
    virtual std::int32_t GetKind() = 0; // a FileKind
    virtual bool IsUsable() = 0;
    virtual Util::Status GetRealmId(Util::TString& out) = 0; // "" when the file has none
    // The only property is FileIdProperty: the file's ID, at most 255 characters.
    virtual Util::Status GetProperty(std::int32_t property, char* out, std::uint32_t size) = 0;
    virtual Util::TString GetUserName() = 0;
    virtual void GetConnectionInfo(Util::TString& engine, Util::TString& name, std::int32_t& number) = 0;
    virtual std::int32_t GetServerMode() = 0; // with NoServer, the next three do not apply
    virtual Util::TString GetServerName() = 0;
    virtual Util::TString GetServerAddress() = 0;
    virtual std::int32_t GetServerPort() = 0;

    static Util::TString DecodeUserName(const Util::TString& text) { return text; } // names are not encoded
    // Returns false if there is no such company file.
    static bool GetFileMetaData(const GlueFSSpecTag& location, FileMetaData& out);

protected:
    ~IDBFileMgr() = default;
};

struct DBManager {
    static IDBFileMgr* GetActiveFileMgr(); // null while no company file is open
};

// The connection to the open file. Opening a file restores these defaults; tests may change them.
struct Connection {
    std::int32_t kind = DatabaseFile;
    std::int32_t serverMode = NoServer;
    std::string serverName;
    std::string serverAddress;
    std::int32_t serverPort = 0;
};
Connection& TheConnection();

void SetRealmId(const std::string& realm); // in the open file

} // namespace DBMgr

#pragma GCC visibility pop
