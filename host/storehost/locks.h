#pragma once
// Locks on things of the open company file. They hold between processes through a table of holds in a
// file beside the company file, and vanish with their process. Inside one process every taker gets the lock and
// each hold frees only itself. A hold that ends while a host transaction is open is kept until the outermost one
// has ended, so that the next holder reads what was written.
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

enum class LockKind : std::uint8_t {
    Record = 1,      // raw record: group = file * 4096 + table
    ListElement = 2, // group = list type
    List = 3,        // group = list type, the whole list
    Transaction = 4,
    Feature = 5, // single-user features by number
    Payroll = 6, // the payroll feature lock
};

struct LockThing {
    LockKind kind{};
    std::uint16_t group = 0;
    std::uint32_t record = 0;
    auto operator<=>(const LockThing&) const = default;
};

// A hold on a thing; empty when none was given. Frees itself.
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

struct LockAnswer {
    LockHold hold;            // empty: refused
    std::int32_t status = 0;  // 3 = held elsewhere, 1 = no lock can be had; 0 with an empty hold = no file is open
    std::int32_t holder = -1; // process number
    std::string holderName;   // the user who has it
};

LockAnswer TakeLock(const LockThing& thing);

// What this process holds now, each thing once for each hold.
std::vector<LockThing> HeldLocks();
// The user name of a process that has the open file open, "" for an unknown one.
std::string LockHolderName(std::int32_t process);

#pragma GCC visibility pop

// CompanyFile calls these when it opens, when it closes, and when its outermost transaction has ended.
void OpenLockFile(const std::string& companyFile, const std::string& user);
void CloseLockFile();
void FreeEndedHolds();
