#pragma once
// Notifications: an object derived from CNotify<T> receives every T that is announced while it lives. Each payload type
// has one list of handlers in the whole process, which exists as long as there is a handler. Handlers are constructed
// while libraries load, so the list pointer needs no constructor. The payload type must have default visibility, or
// each library gets a list of its own.
#include <cstddef>
#include <memory>
#include <vector>

namespace Util {
class Status;
}

#pragma GCC visibility push(default)

class NotifyLinkedList;

class CNotificationBase {
public:
    virtual ~CNotificationBase() = default;
    virtual void NotifyPasser(CNotificationBase* handler, const void* data) = 0;

protected:
    static void NotifyHelper(NotifyLinkedList* list, const void* data);
};

class NotifyLinkedList {
public:
    NotifyLinkedList();
    ~NotifyLinkedList();
    NotifyLinkedList(const NotifyLinkedList&) = delete;
    void Add(CNotificationBase* handler);
    void Remove(CNotificationBase* handler);
    bool IsEmpty() const;
    // Calls every handler that is registered now. One that is destroyed meanwhile is skipped, even if the list is
    // destroyed with it.
    template <class Call>
    void ForEach(Call call) const {
        const auto handlers = m_handlers;
        const std::size_t count = handlers->size();
        for (std::size_t i = 0; i < count; ++i) {
            if (CNotificationBase* handler = (*handlers)[i]) call(*handler);
        }
    }

private:
    // A handler that is removed during ForEach leaves a null slot, which a later Remove erases.
    std::shared_ptr<std::vector<CNotificationBase*>> m_handlers;
};

// The base of all handlers: a handler is in the list for its type from construction to destruction.
template <class Handler>
class ListedHandler : public CNotificationBase {
public:
    ListedHandler(const ListedHandler&) = delete;
    ListedHandler& operator=(const ListedHandler&) = delete;
    ~ListedHandler() override {
        s_pNotifyList->Remove(this);
        if (!s_pNotifyList->IsEmpty()) return;
        delete s_pNotifyList;
        s_pNotifyList = nullptr;
    }
    static constinit inline NotifyLinkedList* s_pNotifyList = nullptr;

protected:
    ListedHandler() {
        if (!s_pNotifyList) s_pNotifyList = new NotifyLinkedList;
        s_pNotifyList->Add(this);
    }
};

template <class T>
class CNotify : public ListedHandler<CNotify<T>> {
public:
    void NotifyPasser(CNotificationBase* handler, const void* data) override {
        static_cast<CNotify*>(handler)->OnNotify(static_cast<const T*>(data));
    }
    virtual void OnNotify(const T* data) = 0;

    static void NotifyAll(const T* data) {
        if (CNotify::s_pNotifyList) CNotificationBase::NotifyHelper(CNotify::s_pNotifyList, data);
    }

protected:
    CNotify() = default;
};

// Like CNotify, but for approvals: every handler can record an objection in the result.
template <class T>
class Approve : public ListedHandler<Approve<T>> {
public:
    void NotifyPasser(CNotificationBase* handler, const void* data) override {
        const auto& request = *static_cast<const Request*>(data);
        static_cast<Approve*>(handler)->OnApprove(*request.result, *request.data);
    }
    virtual void OnApprove(Util::Status& result, const T& data) = 0;

    static void ApproveAll(Util::Status& result, const T& data) {
        const Request request{&result, &data};
        if (Approve::s_pNotifyList) CNotificationBase::NotifyHelper(Approve::s_pNotifyList, &request);
    }

protected:
    Approve() = default;

private:
    struct Request {
        Util::Status* result;
        const T* data;
    };
};

#pragma GCC visibility pop
