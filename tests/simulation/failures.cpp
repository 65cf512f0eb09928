#include "tests/simulation/failures.h"

#include "host/storehost/refuse.h"

#include <sqlite3.h>
#include <unistd.h>
#include <csignal>
#include <cstddef>
#include <map>
#include <stdexcept>

namespace failures {
namespace {

constexpr std::int32_t never = -1;
std::int32_t writesLeft = never;
std::int32_t stepsLeft = never;
std::int32_t cancelLeft = never;

bool CountDown(std::int32_t& left) { return left != never && left-- == 0; }

[[noreturn]] void PowerFails() {
    for (;;) kill(getpid(), SIGKILL);
}

// Replaces SQLite's pwrite. At the scheduled failure it writes half of the data and kills the process.
ssize_t Write(int file, const void* data, std::size_t size, off_t at) {
    if (CountDown(writesLeft)) {
        if (pwrite(file, data, size / 2, at) < 0) PowerFails();
        PowerFails();
    }
    return pwrite(file, data, size, at);
}

void WatchWrites() {
    static const bool watched = [] {
        sqlite3_vfs* const files = sqlite3_vfs_find(nullptr);
        bool any = false;
        for (const char* const name : {"pwrite", "pwrite64"}) {
            if (!files->xGetSystemCall(files, name)) continue;
            any |= files->xSetSystemCall(files, name, reinterpret_cast<sqlite3_syscall_ptr>(Write)) == SQLITE_OK;
        }
        return any;
    }();
    if (!watched) throw std::runtime_error("SQLite's writes can't be watched.");
}

const std::map<std::string, StoreOperation> refusals{
    {"lock", StoreOperation::Lock},
    {"refuse", StoreOperation::Write},
    {"begin", StoreOperation::Begin},
    {"end", StoreOperation::End}};

} // namespace

void Plan(const std::string& what, std::int32_t place) {
    WatchWrites();
    if (what == "write") writesLeft = place;
    else if (what == "step") stepsLeft = place;
    else if (what == "cancel") cancelLeft = place;
    else Refuse(refusals.at(what), {}, 1, lockHeldElsewhere, place);
}

void Clear() {
    writesLeft = stepsLeft = cancelLeft = never;
    ClearRefusals();
}

bool StepShown() {
    if (CountDown(stepsLeft)) PowerFails();
    return CountDown(cancelLeft);
}

} // namespace failures
