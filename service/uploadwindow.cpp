#include "service/uploadwindow.h"

#include "host/hostbase/query.h"
#include "host/journalengine/views.h"
#include "service/psdates.h"

void SelectRecentEnough(DQEWrapper& query, bool firstUpload) {
    const auto since = [&](DateType32 date) { return query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, date); };
    since({1, 1, GetSystemDate().GetFullYear() - 1});
    if (firstUpload) return;
    // The January payments for last year belong to the period before the service's first year.
    const std::string payments = InList({TVIEW_LIABCHECK, TVIEW_PRIORPMT, TVIEW_REFUNDCHECK});
    query.SetStatement(
        since(PSGetLastValidServiceDate()), SelectOp::Or, query.SetStatement(Col::View, SelectOp::In, payments));
}
