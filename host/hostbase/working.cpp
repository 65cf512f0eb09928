#include "host/hostbase/working.h"

#include "host/desk/desk.h"
#include "host/hostbase/texts.h"
#include "host/small/statereset.h"
#include "host/windows/messagequeue.h"

#include <vector>

namespace {

std::vector<Progress>& Dialogs() {
    static std::vector<Progress> dialogs;
    return dialogs;
}

std::vector<WorkingShown>* watched = nullptr;

// Dispatches a limited number of pending messages, so that one that reposts itself cannot block the work.
void ServeMessages() {
    constexpr std::int32_t maxMessages = 100;
    for (std::int32_t left = maxMessages; left > 0 && MessageQueue::PeekMessageA(); --left) {
        if (MessageQueue::GetMessageA() != MessageQueue::Taken) return;
        MessageQueue::DispatchMessageA();
    }
}

} // namespace

void DoWorking(Module module, std::int32_t total, std::int32_t list, std::int32_t entry, std::int32_t style) {
    Progress progress;
    progress.caption = GetIndStringC(module, list, entry);
    progress.total = total;
    progress.canCancel = style == WorkingStyle::Cancellable;
    progress.module = module;
    progress.list = list;
    progress.entry = entry;
    Dialogs().push_back(std::move(progress));
}

bool Percent(std::int32_t steps, bool) {
    if (Dialogs().empty()) return true;
    Dialogs().back().done += steps;
    const Progress shown = Dialogs().back();
    const bool proceed = GetDesk().Working(shown) || !shown.canCancel;
    ServeMessages();
    return proceed;
}

void EndWorking() {
    if (Dialogs().empty()) return;
    const Progress& ended = Dialogs().back();
    if (watched) watched->push_back({ended.module, ended.list, ended.entry, ended.total, ended.done});
    Dialogs().pop_back();
}

std::int32_t OpenWorkingDialogs() { return static_cast<std::int32_t>(Dialogs().size()); }

void WatchWorkingDialogs(std::vector<WorkingShown>* ended) { watched = ended; }

const StateReset stateReset([] {
    Dialogs().clear();
    watched = nullptr;
});
