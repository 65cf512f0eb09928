#pragma once
// Payments to agencies, adjustments of what is owed, and refunds.
#include "host/postings/transaction.h"

#include <cstdint>
#include <memory>

#pragma GCC visibility push(default)

class CLiabilityCheck : public CPayrollTransaction {
public:
    static std::int32_t Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                               std::unique_ptr<CLiabilityCheck>& out, std::int32_t feature = 1);
    // Finds the payment with that filing number of the e-file engine. Sets `trans` to 0 if there is none or the number
    // is 0.
    static std::int32_t GetTransactionByEfpServerId(std::uint32_t filingId, std::uint32_t& trans);
    // As GetLine, but null for a line without payroll item.
    const TargType* GetPaymentLine(std::int32_t index);

protected:
    bool Accepts(const TransRecord& head) const override;

private:
    friend class CTransaction;
    explicit CLiabilityCheck(std::unique_ptr<TXNConfirm> confirm);
};

class CLiabilityAdjust : public CPayrollTransaction {
public:
    static std::int32_t Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                               std::unique_ptr<CLiabilityAdjust>& out, std::int32_t feature = 1);

protected:
    bool Accepts(const TransRecord& head) const override;

private:
    friend class CTransaction;
    explicit CLiabilityAdjust(std::unique_ptr<TXNConfirm> confirm);
};

class CLiabilityRefund : public CPayrollTransaction {
public:
    static std::int32_t Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                               std::unique_ptr<CLiabilityRefund>& out, std::int32_t feature = 1);

protected:
    bool Accepts(const TransRecord& head) const override;

private:
    friend class CTransaction;
    explicit CLiabilityRefund(std::unique_ptr<TXNConfirm> confirm);
};

#pragma GCC visibility pop
