/*
 * Makes scheduled failures happen at exact points of a run. Plan sets one countdown per kind of
 * event, and the hooks for writes, progress steps, user prompts and requests count down and act at
 * zero. The counters are global to the process, so a plan lasts until it fires or Clear resets it.
 */
#include "tests/simulation/failures.h"

#include "host/storehost/refuse.h"
#include "host/windows/http.h"
#include "tests/simulation/user.h"

#include <sqlite3.h>
#include <unistd.h>
#include <algorithm>
#include <csignal>
#include <cstddef>
#include <limits>
#include <map>
#include <stdexcept>
#include <utility>
#include <vector>

namespace failures {
namespace {

constexpr std::int32_t never = -1;
std::int32_t writesLeft = never;
std::int32_t stepsLeft = never;
std::int32_t cancelLeft = never;
std::int32_t pauseLeft = never;
std::int32_t postsLeft = never;
std::vector<std::pair<std::string, std::int32_t>> afterPost;

// With left at 2, two events pass and the third returns true. That call leaves -1, which equals
// never, so a plan fires once.
bool CountDown(std::int32_t& left) { return left != never && left-- == 0; }

[[noreturn]] void PowerFails() {
    // SIGKILL runs no handlers or destructors, so nothing is flushed or rolled back.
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
            // SQLite returns null for a call it was built without; replacing one of the two is
            // enough.
            if (!files->xGetSystemCall(files, name)) continue;
            any |= files->xSetSystemCall(files, name, reinterpret_cast<sqlite3_syscall_ptr>(Write)) == SQLITE_OK;
        }
        return any;
    }();
    if (!watched) throw std::runtime_error("SQLite's writes can't be watched.");
}

const std::map<std::string, StoreOperation> refusals{
    {"lock", StoreOperation::Lock},
    {"read", StoreOperation::Read},
    {"refuse", StoreOperation::Write},
    {"begin", StoreOperation::Begin},
    {"end", StoreOperation::End}};

} // namespace

void Plan(const std::string& what, std::int32_t place) {
    WatchWrites();
    // Once "posted" is pending, later plans wait in afterPost, so "posted" must be planned first.
    if (postsLeft != never && what != "posted") afterPost.emplace_back(what, place);
    else if (what == "posted") postsLeft = place;
    else if (what == "pause") pauseLeft = place;
    else if (what == "offline") HttpClient::Fail(HttpNoConnection, std::numeric_limits<std::int32_t>::max());
    else if (what == "write") writesLeft = place;
    else if (what == "step") stepsLeft = place;
    else if (what == "cancel") cancelLeft = place;
    else Refuse(refusals.at(what), {}, 1, lockHeldElsewhere, place);
}

void Clear() {
    writesLeft = stepsLeft = cancelLeft = pauseLeft = postsLeft = never;
    afterPost.clear();
    HttpClient::Fail(HttpNoConnection, 0);
    ClearRefusals();
}

bool AnyPending() {
    // Resting counters hold -1 and pending ones 0 or more, so the maximum is -1 only if all rest.
    return std::max({writesLeft, stepsLeft, cancelLeft, pauseLeft, postsLeft}) != never || HasRefusals();
}

bool StepShown() {
    if (CountDown(stepsLeft)) PowerFails();
    return CountDown(cancelLeft);
}

void UserIsAsked() {
    if (CountDown(pauseLeft)) PauseUser();
}

void RequestPosted() {
    if (CountDown(postsLeft)) {
        // CountDown has already reset postsLeft, so Plan now sets the counters instead of queueing
        // again. A pause planned with place 0 fires just below, in this same request.
        for (const auto& [what, place] : std::exchange(afterPost, {})) Plan(what, place);
    }
    UserIsAsked();
}

} // namespace failures
