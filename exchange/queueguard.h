#pragma once
// Creates the payroll queue for a scope. The guard is empty if the queue cannot be created, for example during another
// exchange, whose queue it leaves alone.
#include "exchange/psqueue.h"

class QueueGuard {
public:
    explicit QueueGuard(PayrollServiceTransferType type) : m_queue(COfxPayrollQueue::CreateQueue(type)) {}
    ~QueueGuard() {
        if (m_queue) COfxPayrollQueue::DeleteQueue();
    }
    QueueGuard(const QueueGuard&) = delete;
    QueueGuard& operator=(const QueueGuard&) = delete;

    explicit operator bool() const { return m_queue != nullptr; }
    COfxPayrollQueue* operator->() const { return m_queue; }
    COfxPayrollQueue* Get() const { return m_queue; }

private:
    COfxPayrollQueue* m_queue;
};
