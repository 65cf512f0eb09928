#pragma once
// Gives e-file transactions the engine's processors, and tracks the payments and filings that were sent and never
// answered ("limbo" transactions). They are collected before an exchange and matched against its responses. If the
// exchange was complete, the engine never got the remaining ones, and HandleLimboTransactions deletes them.
#include "api.h"
#include "host/filingbridge/efeengine.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace EFP {

class IEFPPendingTransaction;
class LimboTransactionUI;
using PendingTransactions = std::vector<std::shared_ptr<IEFPPendingTransaction>>;

class PAYROLL_API EFPCommunicationManager {
public:
    static EFPCommunicationManager* GetEFPCommunicationManager();
    virtual ~EFPCommunicationManager() = default;

    IEFPTransactionProcessorAdapter* GetTransactionProcessor() { return &m_processor; }
    IEFPTransactionProcessor2Adapter* GetTransactionProcessor2() { return &m_processor2; }
    IEFPTransactionProcessor3Adapter* GetTransactionProcessor3() { return &m_processor3; }
    std::int32_t GetLastEFPToken() const;

    // Returns false if transactions remain unanswered; their window is then prepared.
    bool OnSubmitCompleteLimboNotification();
    // A host calls this after every Submit. It shows a prepared window and then deletes what the window listed.
    void HandleLimboTransactions();

private:
    friend class EFPTransaction;
    friend class LimboReset;

    void InitializeLimboTransactionHandling();
    std::int32_t FindLimboTransactions();
    void FindPaymentLimboTransactions();
    void FindFilingLimboTransactions();
    bool ProcessForLimboTransactions(std::uint32_t filingId);
    void InitLimboMessages(PendingTransactions entries);
    bool IsLimboMessageBuilt() const { return m_window != nullptr; }
    std::int32_t MaybeDisplayLimboTransactionMessage();
    bool DeleteLimboTransactions();
    void ResetLimboMessage();
    bool AreLimboTransactionsRemaining() const;

    PendingTransactions m_unanswered;
    std::shared_ptr<LimboTransactionUI> m_window;
    IEFPTransactionProcessorAdapter m_processor;
    IEFPTransactionProcessor2Adapter m_processor2;
    IEFPTransactionProcessor3Adapter m_processor3;
};

} // namespace EFP
