#pragma once
// A check to a vendor.
#include "host/postings/transaction.h"

#include <cstdint>
#include <memory>

#pragma GCC visibility push(default)

class CCheck : public CTransaction {
public:
    static std::int32_t Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm, std::unique_ptr<CCheck>& out,
                               std::int32_t feature = 1);
    TargType* AddLine(); // returns null on failure

protected:
    bool Accepts(const TransRecord& head) const override;
    bool Prepare() override; // sets line 0's amount to balance the other lines

private:
    friend class CTransaction;
    explicit CCheck(std::unique_ptr<TXNConfirm> confirm);
};

#pragma GCC visibility pop
