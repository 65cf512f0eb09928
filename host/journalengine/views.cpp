#include "host/journalengine/views.h"

bool ViewIsAccrual(TViewType view) {
    return view == TVIEW_PAYCHECK || view == TVIEW_BEGINBALCHECK || view == TVIEW_LIABADJUST || view == TVIEW_CARRYOVER;
}

bool ViewIsPayment(TViewType view) {
    return view == TVIEW_LIABCHECK || view == TVIEW_EFPLIABCHECK || view == TVIEW_PRIORPMT || view == TVIEW_REFUNDCHECK;
}

bool ViewIsPayroll(TViewType view) { return ViewIsAccrual(view) || ViewIsPayment(view); }

bool ViewHasThruDate(TViewType view) {
    return ViewIsPayroll(view) && view != TVIEW_PAYCHECK && view != TVIEW_EFPLIABCHECK;
}
