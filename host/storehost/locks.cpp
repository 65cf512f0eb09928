// The lock file: a table of who has the company file open, and far behind its end one byte for each thing that can
// be locked. The system forgets the locks of a process that has died.
#include "host/storehost/locks.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/holds.h"
#include "host/storehost/refuse.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <map>

namespace {
struct Seat {   // one process that has the file open
    std::int32_t process;
    char user[60];
};
static_assert(sizeof(Seat) == 64);
constexpr off_t seats = 1024;

// No two things share a byte: kind, group and record stand side by side. Kinds count from 1, so that kind 0 is left
// for the seats.
off_t ByteOf(const LockThing& thing) {
    return (static_cast<off_t>(thing.kind) << 48) | (static_cast<off_t>(thing.group) << 32) |
           static_cast<off_t>(thing.record);
}

struct LockFile {
    int file = -1;   // the one descriptor: closing any other would free every lock of the process
    std::int32_t opening = 0;   // counts the files opened, so that a late release frees nothing of a newer one
    std::map<LockThing, std::int32_t> holds;   // 0 = waits for the end of the host transaction
    std::map<std::int32_t, std::string> met;   // who refused us a lock: he may be gone when a message names him
};

LockFile& Locks() {
    static auto& locks = *new LockFile;   // holds in static objects may be released while the process ends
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

// The process that holds the byte; 0 = nobody else, -1 = one that this system does not know.
std::int32_t HolderOf(off_t byte) {
    struct flock lock {};
    lock.l_type = F_WRLCK;
    lock.l_whence = SEEK_SET;
    lock.l_start = byte;
    lock.l_len = 1;
    if (fcntl(Locks().file, F_GETLK, &lock) != 0 || lock.l_type == F_UNLCK) return 0;
    return lock.l_pid > 0 ? lock.l_pid : -1;
}

// Takes the first free seat; one whose process died is free, since its byte is.
void TakeSeat(const std::string& user) {
    for (off_t seat = 0; seat < seats; ++seat) {
        if (!SetByte(F_WRLCK, seat)) continue;
        Seat mine{getpid(), {}};
        std::size_t size = std::min(user.size(), sizeof mine.user - 1);
        while (size < user.size() && size > 0 && (user[size] & 0xC0) == 0x80) --size;   // not inside a letter
        std::memcpy(mine.user, user.data(), size);
        if (pwrite(Locks().file, &mine, sizeof mine, seat * static_cast<off_t>(sizeof mine)) == sizeof mine) return;
        return;   // a full disk: others see no name, and the locks hold all the same
    }
}

void FreeThing(const LockThing& thing) {
    if (Locks().file >= 0) SetByte(F_UNLCK, ByteOf(thing));
}

void EndHold(const LockThing& thing) {
    auto& holds = Locks().holds;
    const auto hold = holds.find(thing);
    if (hold == holds.end() || --hold->second > 0) return;
    if (CompanyFile::Active() && CompanyFile::Active()->Depth() > 0) return;
    holds.erase(hold);
    FreeThing(thing);
}
} // namespace

struct LockHold::Token {
    LockThing thing;
    std::int32_t opening;
    ~Token() {
        if (opening == Locks().opening) EndHold(thing);
    }
};

struct LockTable {
    static LockHold Hold(const LockThing& thing) {
        LockHold hold;
        ++Locks().holds[thing];
        hold.token_ = std::make_shared<LockHold::Token>(thing, Locks().opening);
        return hold;
    }
};

LockHold& LockHold::operator=(LockHold&& other) noexcept {
    if (this != &other) token_ = std::move(other.token_);
    return *this;
}

void LockHold::Release() {
    token_.reset();
}

namespace {
// The disk or network drive has no locks to give; trying again does not help.
LockAnswer Failed() {
    const std::string reason = std::strerror(errno);
    CompanyFile::Report({StoreError::Kind::Failed, "Nothing can be locked beside the company file: " + reason + "."});
    LockAnswer answer;
    answer.status = 1;
    return answer;
}
} // namespace

LockAnswer TakeLock(const LockThing& thing) {
    LockAnswer answer;
    if (!CompanyFile::Active()) return answer;
    if (HasRefusals()) {
        const StoreThing wanted{.record = thing.record, .lock = thing.kind, .group = thing.group};
        answer.status = IsRefused(StoreOperation::Lock, wanted);
        if (answer.status != 0) return answer;
    }
    const LockFile& locks = Locks();
    if (locks.file >= 0 && !locks.holds.contains(thing)) {
        while (!SetByte(F_WRLCK, ByteOf(thing))) {
            if (errno != EACCES && errno != EAGAIN) return Failed();
            answer.holder = HolderOf(ByteOf(thing));
            if (answer.holder == 0) continue;   // freed just now
            answer.status = 3;
            answer.holderName = LockHolderName(answer.holder);
            Locks().met[answer.holder] = answer.holderName;
            return answer;
        }
    }
    answer.holder = -1;
    answer.hold = LockTable::Hold(thing);
    return answer;
}

std::vector<LockThing> HeldLocks() {
    std::vector<LockThing> held;
    for (const auto& [thing, count] : Locks().holds) held.insert(held.end(), static_cast<std::size_t>(count), thing);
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
    const auto met = Locks().met.find(process);
    return met == Locks().met.end() ? std::string() : met->second;
}

void OpenLockFile(const std::string& companyFile, const std::string& user) {
    const std::string path = companyFile + ".lock";
    Locks().file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (Locks().file < 0) {
        throw StoreError(StoreError::Kind::NotOpened,
                         "The lock file beside the company file cannot be opened. Check your rights to the folder.");
    }
    fchmod(Locks().file, 0600);
    TakeSeat(user);
}

void CloseLockFile() {
    LockFile& locks = Locks();
    if (locks.file >= 0) close(locks.file);
    locks.file = -1;
    locks.holds.clear();
    locks.met.clear();
    ++locks.opening;
}

void FreeEndedHolds() {
    std::erase_if(Locks().holds, [](const auto& hold) {
        if (hold.second > 0) return false;
        FreeThing(hold.first);
        return true;
    });
}
