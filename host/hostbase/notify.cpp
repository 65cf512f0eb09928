#include "host/hostbase/notify.h"

#include <algorithm>

void CNotificationBase::NotifyHelper(NotifyLinkedList* list, const void* data) {
    if (list) list->ForEach([data](CNotificationBase& handler) { handler.NotifyPasser(&handler, data); });
}

NotifyLinkedList::NotifyLinkedList() : handlers_(std::make_shared<std::vector<CNotificationBase*>>()) {}
NotifyLinkedList::~NotifyLinkedList() = default;

void NotifyLinkedList::Add(CNotificationBase* handler) { handlers_->push_back(handler); }

void NotifyLinkedList::Remove(CNotificationBase* handler) {
    std::replace(handlers_->begin(), handlers_->end(), handler, static_cast<CNotificationBase*>(nullptr));
    const bool passing = handlers_.use_count() > 1;
    if (!passing) std::erase(*handlers_, nullptr);
}

bool NotifyLinkedList::IsEmpty() const {
    return std::all_of(handlers_->begin(), handlers_->end(), [](const auto* handler) { return !handler; });
}
