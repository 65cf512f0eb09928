#pragma once
// Confirmations that a change to a transaction may need. TXNConfirm refuses without asking; TXNConfirmUI asks the user
// through a callback that the program sets.
#include <cstdint>

#pragma GCC visibility push(default)

enum _BOTXNConfirmPayChkDateChangeType : std::int32_t {
    TXNCONFIRM_DATE_LATE = 1,
    TXNCONFIRM_DATE_FIRST_OF_QUARTER = 2,
    TXNCONFIRM_DATE_CONDENSED = 3,
};

class TXNConfirm {
public:
    TXNConfirm() = default;
    virtual ~TXNConfirm() = default;

    // Returns 1 if the user overrides the restriction on a paycheck's date.
    virtual std::int32_t ConfirmPayChkDateChange(_BOTXNConfirmPayChkDateChangeType kind);
};

class TXNConfirmUI : public TXNConfirm {
public:
    // The callback that asks the user. It returns 0 if the user overrides the restriction.
    using Asker = std::int32_t (*)(_BOTXNConfirmPayChkDateChangeType kind);

    std::int32_t ConfirmPayChkDateChange(_BOTXNConfirmPayChkDateChangeType kind) override;

    static void SetAsker(Asker asker);
};

#pragma GCC visibility pop
