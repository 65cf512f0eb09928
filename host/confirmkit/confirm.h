#pragma once
// The questions that a change to a transaction may raise. The plain one asks nobody and allows nothing; the one for
// a window asks the user through the program.
#include <cstdint>

#pragma GCC visibility push(default)

enum _BOTXNConfirmPayChkDateChangeType : std::int32_t {
    TXNCONFIRM_DATE_FIRST = 1,
    TXNCONFIRM_DATE_SECOND = 2,
    TXNCONFIRM_DATE_THIRD = 3,
};

class TXNConfirm {
public:
    TXNConfirm() = default;
    virtual ~TXNConfirm() = default;

    // 1 = the user overrides the restriction on a paycheck's date.
    virtual std::int32_t ConfirmPayChkDateChange(_BOTXNConfirmPayChkDateChangeType kind);
};

class TXNConfirmUI : public TXNConfirm {
public:
    // The program's own question: 0 = overridden, any other code = not.
    using Asker = std::int32_t (*)(_BOTXNConfirmPayChkDateChangeType kind);

    explicit TXNConfirmUI(std::int32_t formWindow = 0) : m_formWindow(formWindow) {}

    std::int32_t ConfirmPayChkDateChange(_BOTXNConfirmPayChkDateChangeType kind) override;
    std::int32_t GetFormWindow() const { return m_formWindow; }

    static void SetAsker(Asker asker);

private:
    std::int32_t m_formWindow;
};

#pragma GCC visibility pop
