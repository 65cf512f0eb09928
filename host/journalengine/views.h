#pragma once
// A view is the kind of a transaction: paycheck, liability payment, deposit ... Its number is stored in the company
// file and sent to the service.
#include <cstdint>

#pragma GCC visibility push(default)

using TViewType = std::int32_t;
enum : TViewType {
    TVIEW_NONE = 0, // vendor checks and all others without a view of their own
    TVIEW_DEPOSIT = 2,
    TVIEW_PAYCHECK = 20,
    TVIEW_LIABCHECK = 21,
    TVIEW_BEGINBALCHECK = 22,
    TVIEW_LIABADJUST = 23,
    TVIEW_TRANSFER = 26,
    TVIEW_CARRYOVER = 28,
    TVIEW_EFPLIABCHECK = 30,
    TVIEW_PRIORPMT = 31,
    TVIEW_REFUNDCHECK = 32,
};

// Record kinds of non-payroll transactions.
enum : std::int32_t { RECKIND_CHECK = 3, RECKIND_BILLPMTCHECK = 14 };

using OnlineStateType = std::int32_t;
enum : OnlineStateType { ONLINE_NOT_TO_SEND = 0, ONLINE_TO_SEND = 1, ONLINE_SENT = 2 };

// Values of a transaction's ever-sent mark.
enum : std::uint8_t {
    NeverSent = 0,
    EverSent = 1,
    // A paycheck that was posted but has no reply yet. The service may have it, so edits treat it as sent. The service
    // may also not have it, whatever its next ID says, so it is resent as new: a modification would never be paid.
    SentUnanswered = 2,
};

// The cleared mark of a line.
enum : std::int8_t { LINE_NOT_CLEARED = 0, LINE_CLEARED = 2 };

using LiabAdjustTypeType = std::int32_t;
enum : LiabAdjustTypeType {
    LIABADJUST_PRIORPMT = 0,
    LIABADJUST_REFUND = 1,
    LIABADJUST_ADJUST = 2,
    LIABADJUST_CARRYOVER = 3,
};
// Whether an adjustment changes the amount owed, as opposed to recording a payment.
inline bool TypeIsAccrual(LiabAdjustTypeType type) { return type == LIABADJUST_ADJUST || type == LIABADJUST_CARRYOVER; }

enum PSTXNTYPE : std::int32_t { PSTXN_OTHER = 0, PSTXN_PAYCHECK = 1, PSTXN_PAYMENT = 2, PSTXN_ADJUSTMENT = 3 };

constexpr std::int32_t NON_EXCLUSIVE = 0;

bool ViewIsPayroll(TViewType view);
bool ViewIsAccrual(TViewType view); // paychecks, opening balances, adjustments, carry-overs
bool ViewIsPayment(TViewType view); // liability checks, prior payments, refunds
// Views whose through date, when set, decides the period that they belong to.
bool ViewHasThruDate(TViewType view);

#pragma GCC visibility pop
