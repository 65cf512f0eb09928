#pragma once
// Locks on records, lists and features of the open company file. They work between processes through a lock table in a
// file beside the company file, and vanish with their process. Within one process every request succeeds, and the lock
// lasts until its last LockHold is released. A lock released during a host transaction is kept until the outermost
// transaction has ended, so that the next holder reads what was written.
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

enum class LockKind : std::uint8_t {
    Record = 1,      // raw record: group = file * tablesPerFile + table
    ListElement = 2, // group = list type
    List = 3,        // group = list type, the whole list
    Transaction = 4,
    Feature = 5, // single-user features by number
    Payroll = 6, // the payroll feature lock
};

inline constexpr std::int32_t tablesPerFile = 4096;

struct LockKey {
    LockKind kind{};
    std::uint16_t group = 0;
    std::uint32_t record = 0;
    auto operator<=>(const LockKey&) const = default;
};

// Owns one reference to a lock and releases it on destruction. Empty if the lock was refused.
class LockHold {
public:
    LockHold() = default;
    ~LockHold() { Release(); }
    LockHold(LockHold&& other) noexcept : m_token(std::move(other.m_token)) {}
    LockHold& operator=(LockHold&& other) noexcept;

    explicit operator bool() const { return m_token != nullptr; }
    void Release();

private:
    friend struct LockTable;
    struct Token;
    std::shared_ptr<Token> m_token;
};

// Values of LockResult::status.
inline constexpr std::int32_t lockUnavailable = 1; // the lock file cannot be used
inline constexpr std::int32_t lockHeldElsewhere = 3;

struct LockResult {
    LockHold hold;            // empty if the lock was refused
    std::int32_t status = 0;  // why the lock was refused; 0 with an empty hold if no file is open
    std::int32_t holder = -1; // process ID
    std::string holderName;   // the user who holds the lock
};

LockResult TakeLock(const LockKey& key);

// Returns the locks that this process holds, one entry for each LockHold.
std::vector<LockKey> HeldLocks();
// Returns the user name of a process that has the company file open, "" for an unknown process.
std::string LockHolderName(std::int32_t process);

#pragma GCC visibility pop

// CompanyFile calls these when it opens, when it closes, and when its outermost transaction has ended.
void OpenLockFile(const std::string& companyFile, const std::string& user);
void CloseLockFile();
void FreeEndedHolds();
