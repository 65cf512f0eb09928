#include "host/hostshell/messages.h"

#include "host/corekit/scopedvalue.h"
#include "host/small/statereset.h"
#include "host/windows/messagequeue.h"

#include <deque>
#include <utility>

// A slot in the queue; empty once its message has run or was destroyed.
struct AppMsg::Ticket {
    AppMsg* message = nullptr;
    bool sequenced = false;
};

namespace {

using Tickets = std::deque<std::shared_ptr<AppMsg::Ticket>>;

// Outlives static objects: messages may still wait while the process ends.
Tickets& Waiting() {
    static auto& tickets = *new Tickets;
    return tickets;
}

constinit bool runsSequenced = false;

// Removes the message from the queue and passes its ownership to the caller.
std::unique_ptr<AppMsg> Take(const std::shared_ptr<AppMsg::Ticket>& ticket) {
    std::erase(Waiting(), ticket);
    return std::unique_ptr<AppMsg>(std::exchange(ticket->message, nullptr));
}

void Run(const std::shared_ptr<AppMsg::Ticket>& ticket) {
    if (const auto message = Take(ticket)) message->ProcessMsg();
}

std::shared_ptr<AppMsg::Ticket> Queue(AppMsg* message, bool sequenced) {
    auto ticket = std::make_shared<AppMsg::Ticket>(message, sequenced);
    Waiting().push_back(ticket);
    return ticket;
}

} // namespace

AppMsg::AppMsg(const void*) : m_ticket(Queue(this, false)) {
    MessageQueue::Post([ticket = m_ticket] { Run(ticket); });
}

AppMsg::AppMsg(Sequenced) : m_ticket(Queue(this, true)) {}

AppMsg::~AppMsg() {
    if (!m_ticket || !m_ticket->message) return;
    m_ticket->message = nullptr;
    std::erase(Waiting(), m_ticket);
}

bool RunNextSequenced() {
    if (runsSequenced) return false;
    for (const auto& ticket : Waiting()) {
        if (!ticket->sequenced) continue;
        const ScopedValue running(runsSequenced, true);
        Run(std::shared_ptr(ticket));
        return true;
    }
    return false;
}

std::vector<AppMsg*> WaitingMessages() {
    std::vector<AppMsg*> messages;
    for (const auto& ticket : Waiting()) messages.push_back(ticket->message);
    return messages;
}

void DropMessages() {
    while (!Waiting().empty()) Take(std::shared_ptr(Waiting().front()));
}

const StateReset stateReset(DropMessages, StateReset::DestroyObjects);
