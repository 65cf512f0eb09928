// The lock file contains the seats (one for each process that has the company file open), followed by the lock table
// (one entry for each lock). The kernel keeps the byte locks of a file in a list, so a byte lock for each entry would
// cost quadratic time. Instead each process locks one byte far beyond the end of the file, its ticket, and writes that
// number into its entries of the table. An entry counts only while its ticket is locked, and the kernel unlocks it when
// the process closes the file or dies. Tickets are random, so a later process never inherits entries, whatever its seat
// or ID.
//
// Entries never move, and taking or freeing a lock changes one entry only. A process that is killed at any point
// therefore leaves nothing to repair.

#include "host/storehost/locks.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/lockbatch.h"
#include "host/storehost/refuse.h"
#include "host/storehost/users.h"
#include "host/windows/characters.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <cstddef>
#include <cstring>
#include <functional>
#include <map>
#include <optional>
#include <random>
#include <thread>
#include <unordered_map>

namespace {
struct Seat { // one process that has the file open
    std::int32_t process;
    char user[60];
};
static_assert(sizeof(Seat) == 64);
constexpr off_t seats = 1024;

struct Entry { // one lock
    off_t key;
    off_t ticket; // 0 = the entry is free
};

// The lock table is a series of hash tables, each four times as large as the one before. A key has one bucket in each
// level and uses the first that has a free entry. Bytes that were never written read as free entries.
using Bucket = std::array<Entry, 16>;
constexpr off_t tableStart = seats * sizeof(Seat);
constexpr std::uint64_t firstBuckets = 256, levelGrowth = 4;
constexpr int levels = 10;

// The bytes that are locked: one for each seat, the guard, lock keys (see ByteOf) and tickets.
constexpr off_t guardByte = seats;
constexpr off_t firstTicket = off_t{1} << 61, lastTicket = 2 * firstTicket - 1;

constexpr std::int32_t noProcess = 0, unknownProcess = -1;

// Maps a key to a unique offset by packing kind, group and record side by side. Kinds count from 1, so that kind 0 is
// left for the seats and the guard.
off_t ByteOf(const LockKey& key) {
    return (static_cast<off_t>(key.kind) << 48) | (static_cast<off_t>(key.group) << 32) |
           static_cast<off_t>(key.record);
}

struct KeyHash {
    std::size_t operator()(const LockKey& key) const noexcept { return static_cast<std::size_t>(ByteOf(key)); }
};

struct Held {
    std::int32_t count = 0; // 0 while the release waits for the end of the host transaction or of a LockBatch
    off_t entry = 0;        // offset in the lock file; 0 if the key's own byte is locked instead
};

struct LockFile {
    int file = -1; // the one descriptor: closing any other would free every lock of the process
    off_t ticket = 0;
    std::int32_t opening = 0; // counts the files opened, so that a late release frees no lock in a newer file
    std::int32_t batches = 0; // the LockBatch objects that exist
    std::unordered_map<LockKey, Held, KeyHash> holds;
    std::vector<LockKey> ended; // the locks whose count was 0; some may have been taken again or freed since
    std::map<std::int32_t, std::string>
        knownHolders; // users whose locks blocked us; they may be gone when a message names them
};

LockFile& Locks() {
    static auto& locks = *new LockFile; // static objects may release locks during process exit
    return locks;
}

bool SetByte(int type, off_t byte) {
    struct flock lock {};
    lock.l_type = static_cast<short>(type);
    lock.l_whence = SEEK_SET;
    lock.l_start = byte;
    lock.l_len = 1;
    int result;
    do result = fcntl(Locks().file, F_SETLK, &lock);
    while (result != 0 && errno == EINTR);
    return result == 0;
}

// Returns another process that has locked one of these bytes. A failed query must not make a holder look dead.
std::int32_t HolderOf(off_t byte, off_t count = 1) {
    struct flock lock {};
    lock.l_type = F_WRLCK;
    lock.l_whence = SEEK_SET;
    lock.l_start = byte;
    lock.l_len = count;
    if (fcntl(Locks().file, F_GETLK, &lock) != 0) return unknownProcess;
    if (lock.l_type == F_UNLCK) return noProcess;
    return lock.l_pid > 0 ? lock.l_pid : unknownProcess;
}

bool IsLockedByOther(int error) { return error == EACCES || error == EAGAIN; }

template <class Value>
bool WriteAt(off_t place, const Value& value) {
    return pwrite(Locks().file, &value, sizeof value, place) == sizeof value;
}

// Lets one process at a time search the table and add to it, which takes milliseconds at most. The wait has a limit
// because the other process may have been suspended at that very moment.
class TableGuard {
public:
    static constexpr std::chrono::seconds usualTimeout{10}, noWait{0};

    explicit TableGuard(std::chrono::seconds timeout = usualTimeout) {
        constexpr std::chrono::microseconds pause{100};
        const auto limit = std::chrono::steady_clock::now() + timeout;
        while (!SetByte(F_WRLCK, guardByte)) {
            m_error = errno;
            if (!IsLockedByOther(m_error) || std::chrono::steady_clock::now() > limit) return;
            std::this_thread::sleep_for(pause);
        }
        m_error = 0;
    }
    ~TableGuard() {
        if (m_error == 0) SetByte(F_UNLCK, guardByte);
    }
    TableGuard(const TableGuard&) = delete;
    TableGuard& operator=(const TableGuard&) = delete;
    int Error() const { return m_error; }

private:
    int m_error = 0;
};

// Spreads any pattern of record numbers evenly over the buckets (the mixing step of SplitMix64).
std::uint64_t Hash(off_t key) {
    auto bits = static_cast<std::uint64_t>(key);
    bits = (bits ^ (bits >> 30)) * 0xBF58476D1CE4E5B9u;
    bits = (bits ^ (bits >> 27)) * 0x94D049BB133111EBu;
    return bits ^ (bits >> 31);
}

// Returns the other process that wrote the entry, if it still has the file open.
std::int32_t OwnerOf(const Entry& entry) {
    return entry.ticket >= firstTicket && entry.ticket <= lastTicket ? HolderOf(entry.ticket) : noProcess;
}

// Returns an entry of the bucket that is free or whose process is gone, or else the bucket's end.
Bucket::const_iterator FreeEntryIn(const Bucket& bucket) {
    const auto empty = std::ranges::find(bucket, 0, &Entry::ticket);
    if (empty != bucket.end()) return empty;
    off_t alive = Locks().ticket; // avoids repeated system calls for the same process
    return std::ranges::find_if(bucket, [&](const Entry& entry) {
        if (entry.ticket == Locks().ticket || entry.ticket == alive) return false;
        alive = entry.ticket;
        return OwnerOf(entry) == noProcess;
    });
}

struct Claim {
    int error = 0;
    std::int32_t holder = noProcess;
    off_t entry = 0; // if there is no error and no holder: the offset for our entry, 0 if the table is full
};

ssize_t ReadBucket(off_t place, Bucket& bucket) { return pread(Locks().file, bucket.data(), sizeof bucket, place); }

// `read` works like ReadBucket.
template <class Read>
Claim SearchTable(off_t key, Read read) {
    Claim found;
    off_t levelStart = tableStart;
    std::uint64_t buckets = firstBuckets;
    for (int level = 0; level < levels; ++level) {
        const off_t place = levelStart + static_cast<off_t>(Hash(key) % buckets * sizeof(Bucket));
        Bucket bucket{};
        const ssize_t size = read(place, bucket);
        if (size < 0) return {.error = errno};
        for (const Entry& entry : bucket) {
            const std::int32_t holder = entry.key == key ? OwnerOf(entry) : noProcess;
            if (holder != noProcess) return {.holder = holder};
        }
        if (found.entry == 0) {
            const auto freeEntry = FreeEntryIn(bucket);
            if (freeEntry != bucket.cend()) found.entry = place + (freeEntry - bucket.cbegin()) * off_t{sizeof(Entry)};
        }
        if (size == 0) break; // the file ends before this bucket
        levelStart += static_cast<off_t>(buckets * sizeof(Bucket));
        buckets *= levelGrowth;
    }
    return found;
}

// Locks a key that this process does not hold. If its entry cannot be written (a full disk), the key's own byte is
// locked instead, which is slower but needs no disk space.
Claim ClaimKey(off_t key) {
    const TableGuard guard;
    if (IsLockedByOther(guard.Error())) {
        const std::int32_t holder = HolderOf(guardByte);
        return {.holder = holder == noProcess ? unknownProcess : holder};
    }
    if (guard.Error() != 0) return {.error = guard.Error()};
    if (const std::int32_t holder = HolderOf(key); holder != noProcess) return {.holder = holder};
    const Claim found = SearchTable(key, ReadBucket);
    if (found.error != 0 || found.holder != noProcess) return found;
    const off_t ticket = Locks().ticket;
    if (ticket != 0 && found.entry != 0 && WriteAt(found.entry, Entry{key, ticket})) return found;
    return {.error = SetByte(F_WRLCK, key) ? 0 : errno};
}

// The whole table in memory, for changing many entries with few system calls. It holds the guard.
class TableCopy {
public:
    // Returns false if the table is not available, or if changing so few entries one by one is cheaper.
    bool Load(std::size_t changes) {
        constexpr std::size_t fewestChanges = 64, entriesPerChange = 256;
        if (changes < fewestChanges || Locks().ticket == 0) return false;
        struct stat file {};
        if (m_guard.emplace(TableGuard::noWait).Error() != 0 || fstat(Locks().file, &file) != 0) return false;
        const auto size = static_cast<std::size_t>(std::max(file.st_size - tableStart, off_t{0}));
        if (size / sizeof(Entry) > changes * entriesPerChange) return false;
        Grow(size / sizeof(Entry));
        return pread(Locks().file, m_entries.data(), size, tableStart) == static_cast<ssize_t>(size);
    }

    Claim Search(off_t key) const {
        return SearchTable(key, [this](off_t place, Bucket& bucket) -> ssize_t {
            if (IndexOf(place) >= m_entries.size()) return 0;
            std::copy_n(&m_entries[IndexOf(place)], bucket.size(), bucket.begin());
            return sizeof bucket;
        });
    }

    void Set(off_t place, const Entry& entry) {
        Grow(IndexOf(place));
        m_entries[IndexOf(place)] = entry;
        m_changed[IndexOf(place)] = true;
    }

    // Writes the changes in ascending order, and returns the offset at which that failed, or else the table's end. The
    // entries of other processes are left out, because they are freed without the guard.
    off_t Store() const {
        for (std::size_t first = 0; first < m_entries.size(); ++first) {
            if (!m_changed[first]) continue;
            std::size_t last = first;
            for (std::size_t i = first; i < m_entries.size() && !IsForeign(m_entries[i]); ++i) {
                if (m_changed[i]) last = i;
            }
            const std::size_t size = (last + 1 - first) * sizeof(Entry);
            const ssize_t written = pwrite(Locks().file, &m_entries[first], size, PlaceOf(first));
            if (written != static_cast<ssize_t>(size)) return PlaceOf(first) + std::max(written, ssize_t{0});
            first = last;
        }
        return PlaceOf(m_entries.size());
    }

private:
    static std::size_t IndexOf(off_t place) { return static_cast<std::size_t>(place - tableStart) / sizeof(Entry); }
    static off_t PlaceOf(std::size_t index) { return tableStart + static_cast<off_t>(index * sizeof(Entry)); }
    static bool IsForeign(const Entry& entry) { return entry.ticket != 0 && entry.ticket != Locks().ticket; }

    // Adds free entries up to the end of the bucket with that entry.
    void Grow(std::size_t index) {
        if (index < m_entries.size()) return;
        constexpr std::size_t perBucket = std::tuple_size_v<Bucket>;
        m_entries.resize((index / perBucket + 1) * perBucket);
        m_changed.resize(m_entries.size());
    }

    std::optional<TableGuard> m_guard;
    std::vector<Entry> m_entries;
    std::vector<bool> m_changed;
};

// Whether another process has locked the own byte of one of these keys, or of a key between them.
bool OwnBytesAreLocked(std::span<const LockKey> keys) {
    const auto [first, last] = std::ranges::minmax(keys);
    return HolderOf(ByteOf(first), ByteOf(last) - ByteOf(first) + 1) != noProcess;
}

// The first user of the file also drops the old table. A process that gets no ticket locks the keys' own bytes.
void TakeTicket() {
    std::random_device random;
    Locks().ticket = std::uniform_int_distribution<off_t>(firstTicket, lastTicket)(random);
    const TableGuard guard;
    if (guard.Error() == 0 && HolderOf(firstTicket, lastTicket - firstTicket + 1) == noProcess) {
        [[maybe_unused]] const int ignored = ftruncate(Locks().file, tableStart); // dead entries do no harm
    }
    if (!SetByte(F_WRLCK, Locks().ticket)) Locks().ticket = 0;
}

// Takes the first free seat. The seat of a dead process is free, because the kernel has unlocked its byte.
void TakeSeat(const std::string& user) {
    for (off_t seat = 0; seat < seats; ++seat) {
        if (!SetByte(F_WRLCK, seat)) continue;
        Seat mine{getpid(), {}};
        FirstBytes(user, sizeof mine.user - 1).copy(mine.user, sizeof mine.user - 1);
        WriteAt(seat * off_t{sizeof mine}, mine); // on a full disk others see no name, but the locks still work
        return;
    }
}

// Returns false if the key is still locked. No guard is needed, since no other process writes an entry whose ticket is
// locked.
bool FreeKey(const LockKey& key) {
    LockFile& locks = Locks();
    const off_t entry = locks.holds.at(key).entry;
    const bool freed = entry != 0 ? WriteAt(entry + off_t{offsetof(Entry, ticket)}, off_t{0})
                                  : locks.file < 0 || SetByte(F_UNLCK, ByteOf(key));
    if (freed) locks.holds.erase(key);
    return freed;
}

bool IsEnded(const LockKey& key) {
    const auto hold = Locks().holds.find(key);
    return hold != Locks().holds.end() && hold->second.count == 0;
}

// Frees ended locks with few writes. Those that remain are left to FreeKey.
void FreeTogether(std::size_t count) {
    TableCopy table;
    if (!table.Load(count)) return;
    const auto endedEntry = [](const Held& held) { return held.count == 0 && held.entry != 0; };
    for (const auto& [key, held] : Locks().holds) {
        if (endedEntry(held)) table.Set(held.entry, {});
    }
    const off_t written = table.Store();
    std::erase_if(Locks().holds, [&](const auto& hold) {
        return endedEntry(hold.second) && hold.second.entry + off_t{offsetof(Entry, ticket)} < written;
    });
}

bool ReleasesWait() { return Locks().batches > 0 || (CompanyFile::Active() && CompanyFile::Active()->Depth() > 0); }

// A lock that cannot be freed now is tried again whenever a host transaction has ended.
void EndHold(const LockKey& key) {
    LockFile& locks = Locks();
    const auto hold = locks.holds.find(key);
    if (hold == locks.holds.end() || --hold->second.count > 0) return;
    if (ReleasesWait() || !FreeKey(key)) locks.ended.push_back(key);
}
} // namespace

struct LockHold::Token {
    LockKey key;
    std::int32_t opening;
    ~Token() {
        if (opening == Locks().opening) EndHold(key);
    }
};

struct LockTable {
    static LockHold Hold(const LockKey& key) {
        LockHold hold;
        ++Locks().holds[key].count;
        hold.m_token = std::make_shared<LockHold::Token>(key, Locks().opening);
        return hold;
    }
};

LockHold& LockHold::operator=(LockHold&& other) noexcept {
    if (this != &other) m_token = std::move(other.m_token);
    return *this;
}

void LockHold::Release() { m_token.reset(); }

namespace {
// The disk or network drive cannot provide locks; trying again does not help.
LockResult Failed(int error) {
    const std::string reason = std::strerror(error);
    CompanyFile::Report({StoreError::Kind::Failed, "Nothing can be locked beside the company file: " + reason +
                                                       ". Check that its disk is a local one and has free space."});
    LockResult result;
    result.status = lockUnavailable;
    return result;
}
} // namespace

LockResult TakeLock(const LockKey& key) {
    LockResult result;
    if (!CompanyFile::Active()) return result;
    if (HasRefusals()) {
        const StoreTarget wanted{.record = key.record, .lock = key.kind, .group = key.group};
        result.status = IsRefused(StoreOperation::Lock, wanted);
        if (result.status != 0) return result;
    }
    LockFile& locks = Locks();
    if (locks.file >= 0 && !locks.holds.contains(key)) {
        const Claim claim = ClaimKey(ByteOf(key));
        if (claim.error != 0) return Failed(claim.error);
        if (claim.holder != noProcess) {
            result.status = lockHeldElsewhere;
            result.holder = claim.holder;
            result.holderName = LockHolderName(result.holder);
            locks.knownHolders[result.holder] = result.holderName;
            return result;
        }
        locks.holds[key].entry = claim.entry;
    }
    result.hold = LockTable::Hold(key);
    return result;
}

LockBatch::LockBatch() { ++Locks().batches; }

LockBatch::~LockBatch() {
    --Locks().batches;
    if (!ReleasesWait()) FreeEndedHolds();
}

void LockBatch::Reserve(std::span<const LockKey> keys) {
    LockFile& locks = Locks();
    TableCopy table;
    if (!table.Load(keys.size()) || OwnBytesAreLocked(keys)) return;
    const std::size_t endedBefore = locks.ended.size();
    locks.holds.reserve(locks.holds.size() + keys.size());
    for (const LockKey& key : keys) {
        if (locks.holds.contains(key)) continue;
        const Claim claim = table.Search(ByteOf(key));
        if (claim.entry == 0) break; // another process holds the lock, or the table is full
        table.Set(claim.entry, {ByteOf(key), locks.ticket});
        locks.holds[key].entry = claim.entry;
        locks.ended.push_back(key);
    }
    const off_t written = table.Store();
    for (const LockKey& key : std::span(locks.ended).subspan(endedBefore)) {
        if (locks.holds.at(key).entry + off_t{sizeof(Entry)} > written) locks.holds.erase(key);
    }
}

std::vector<LockKey> HeldLocks() {
    std::vector<LockKey> held;
    for (const auto& [key, hold] : Locks().holds) {
        held.insert(held.end(), static_cast<std::size_t>(hold.count), key);
    }
    std::ranges::sort(held);
    return held;
}

std::string LockHolderName(std::int32_t process) {
    if (Locks().file < 0 || process <= 0) return {};
    Seat seat;
    for (off_t i = 0; i < seats; ++i) {
        if (pread(Locks().file, &seat, sizeof seat, i * static_cast<off_t>(sizeof seat)) != sizeof seat) break;
        const bool theirs = seat.process == process && (process == getpid() || HolderOf(i) == process);
        if (theirs) return {seat.user, strnlen(seat.user, sizeof seat.user)};
    }
    const auto knownHolders = Locks().knownHolders.find(process);
    return knownHolders == Locks().knownHolders.end() ? std::string() : knownHolders->second;
}

std::int32_t CountUsers() {
    if (!CompanyFile::Active()) return 0;
    std::int32_t users = 1;
    for (off_t seat = 0; Locks().file >= 0 && seat < seats; ++seat) users += HolderOf(seat) != noProcess;
    return users;
}

void OpenLockFile(const std::string& companyFile, const std::string& user) {
    const std::string path = companyFile + ".lock";
    Locks().file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, S_IRUSR | S_IWUSR);
    if (Locks().file < 0) {
        throw StoreError(StoreError::Kind::NotOpened,
                         "The lock file beside the company file cannot be opened. Check your rights to the folder, and "
                         "delete that file if it is a link.");
    }
    fchmod(Locks().file, S_IRUSR | S_IWUSR);
    TakeSeat(user);
    TakeTicket();
}

void CloseLockFile() {
    LockFile& locks = Locks();
    if (locks.file >= 0) close(locks.file);
    locks.file = -1;
    locks.holds.clear();
    locks.ended.clear();
    locks.knownHolders.clear();
    ++locks.opening;
}

void FreeEndedHolds() {
    std::vector<LockKey>& ended = Locks().ended;
    std::erase_if(ended, std::not_fn(IsEnded));
    FreeTogether(ended.size());
    std::erase_if(ended, [](const LockKey& key) { return !IsEnded(key) || FreeKey(key); });
}
