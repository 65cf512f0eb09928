/*
 * Keeps the handlers of one payload type and passes announcements to them, while allowing handlers
 * to come and go during a pass.
 */
#include "host/hostbase/notify.h"

#include <algorithm>

void CNotificationBase::NotifyHelper(NotifyLinkedList* list, const void* data) {
    if (list) list->ForEach([data](CNotificationBase& handler) { handler.NotifyPasser(&handler, data); });
}

NotifyLinkedList::NotifyLinkedList() : m_handlers(std::make_shared<std::vector<CNotificationBase*>>()) {}
NotifyLinkedList::~NotifyLinkedList() = default;

void NotifyLinkedList::Add(CNotificationBase* handler) { m_handlers->push_back(handler); }

void NotifyLinkedList::Remove(CNotificationBase* handler) {
    std::replace(m_handlers->begin(), m_handlers->end(), handler, static_cast<CNotificationBase*>(nullptr));
    // ForEach holds a second reference to the vector while it runs. Erasing then would shift the
    // slots under its index, so the null stays.
    const bool passing = m_handlers.use_count() > 1;
    if (!passing) std::erase(*m_handlers, nullptr);
}

bool NotifyLinkedList::IsEmpty() const {
    // Null slots don't count, so the last handler's destructor can delete the list even during a
    // pass.
    return std::all_of(m_handlers->begin(), m_handlers->end(), [](const auto* handler) { return !handler; });
}
