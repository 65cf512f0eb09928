#include "service/firstuploadmarks.h"

#include "foundation/recordchange.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/query.h"
#include "host/journalengine/targtype.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "service/psdates.h"
#include "service/psidqueries.h"
#include "service/psmark.h"
#include "service/servicestates.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

constexpr char unconfirmedUpload[] = "FIRST_UPLOAD_UNCONFIRMED";

enum Column : std::int32_t { Line, View, ServiceId, EverSentMark, OnService, IsVoid };

DQEWrapper WaitingTransactions() {
    DQEWrapper query;
    for (const std::int32_t kind : {RowKind::Adjustments, RowKind::LiabilityPayments, RowKind::Paychecks})
        query.SetTrans(kind);
    for (const ColumnId column : {Col::Line, Col::View, Col::ServiceId, Col::EverSent, Col::OnService, Col::IsVoid})
        query.SetSelect(column);
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    return query;
}

// Of the waiting paychecks that only the first upload is to carry. The caller must check a ReadWatch.
bool AnyOfHistoryIs(std::int32_t everSentMark) {
    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    query.SetSelect(Col::Line);
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(Col::OnService, SelectOp::Equal, false);
    query.SetStatement(Col::EverSent, SelectOp::Equal, everSentMark);
    query.SetExistsOnly();
    return query.DoQuery().Succeeded() && query.ResultExists();
}

enum class NewMark : std::uint8_t { Unchanged, Sent, None };

// A paycheck that the service has must not be sent again: a send of direct deposits would strip it of its wages and
// taxes there, and the service would withdraw taxes that the company has paid. An ordinary send carries only those that
// the service is to pay, or to pay no longer.
NewMark MarkOfPaycheck(const DQEWrapper& row) {
    const std::int32_t everSent = row.GetInt(EverSentMark);
    if (everSent == EverSent && row.GetInt(IsVoid) == 0) return NewMark::Sent;
    return everSent == NeverSent && row.GetInt(OnService) == 0 ? NewMark::None : NewMark::Unchanged;
}

// Of the withdrawals that the service has made itself, and of tax payments from an earlier time with the tax service,
// no send of direct deposits would clear the mark. They have no mark for a post without a reply, so only the update
// shows what has arrived.
NewMark MarkOfOther(const DQEWrapper& row, bool afterUpdate) {
    if (row.GetInt(OnService) != 0) return NewMark::Sent;
    if (!afterUpdate) return NewMark::Unchanged;
    return WendraIDEverAcked(row.GetInt(View), row.GetUnsignedLong(ServiceId)) ? NewMark::Sent : NewMark::None;
}

bool IsPaycheck(const DQEWrapper& row) { return PSGetTxKind(row.GetInt(View)) == PSTXN_PAYCHECK; }

bool MarkAsSent(std::uint32_t line, TViewType view) {
    return ChangeLine(line, view, [](TargType& stored) {
        stored.SetOnlineState(ONLINE_SENT);
        return true;
    });
}

// Gives each transaction that waits the mark that `choose` returns for its row.
template <class Choose>
bool ChangeMarks(Choose choose) {
    DQEWrapper query = WaitingTransactions();
    if (!query.DoQuery().Succeeded()) return false;
    struct Change {
        std::uint32_t line;
        TViewType view;
        NewMark mark;
    };
    std::vector<Change> changes; // no query may run over data that is being changed
    for (bool row = query.First(); row; row = query.Next()) {
        const NewMark mark = choose(query);
        if (mark != NewMark::Unchanged) changes.push_back({query.GetUnsignedLong(Line), query.GetInt(View), mark});
    }
    return std::ranges::all_of(changes, [](const Change& change) {
        return change.mark == NewMark::Sent ? MarkAsSent(change.line, change.view)
                                            : ClearPayrollServiceTx(change.line, change.view, ClearEverSent);
    });
}

bool UnmarkHistory(bool afterUpdate = true) {
    return ChangeMarks([afterUpdate](const DQEWrapper& row) {
        return IsPaycheck(row) ? MarkOfPaycheck(row) : MarkOfOther(row, afterUpdate);
    });
}

// The rest was entered since the upload, or may have arrived with it.
bool UnmarkPaychecksAtService() {
    return ChangeMarks([](const DQEWrapper& row) {
        const bool isAtService = IsPaycheck(row) && MarkOfPaycheck(row) == NewMark::Sent;
        return isAtService ? NewMark::Sent : NewMark::Unchanged;
    });
}

// Until the tax service is active, edits are not marked for it. A repetition of the upload would mark them.
bool MarkWhatWasEnteredSince() {
    return MarkPayrollServiceItems(GetSystemDate(), false, TaxServiceIsWantedNextYear()) && UnmarkPaychecksAtService();
}

// Whether the service may have a failed first upload, whose response was then lost. An upload without paychecks, as in
// January, leaves none that could show whether it has arrived.
bool FirstUploadMayHaveArrived() {
    return GetPPayrollDynPrefs()->GetErrorRecoveryState() != 0 &&
           (AnyOfHistoryIs(SentUnanswered) || !AnyOfHistoryIs(NeverSent));
}

bool Concerns(FirstUploadEvent event) {
    switch (event) {
    case FirstUploadEvent::DepositsAreCollected:
    case FirstUploadEvent::DepositsAreNext:
    case FirstUploadEvent::TaxServiceBegins: return !TaxServiceIsActive() && MarksMayBeOfFirstUpload();
    case FirstUploadEvent::GivenUp:
    case FirstUploadEvent::Failed: return TaxServiceIsActive() && MarksMayBeOfFirstUpload();
    case FirstUploadEvent::StartsNextYear: return true; // the accepted upload has cleared what shows the earlier one
    }
    return false;
}

bool Settle(FirstUploadEvent event) {
    switch (event) {
    case FirstUploadEvent::DepositsAreCollected: return UnmarkHistory(/*afterUpdate=*/false);
    case FirstUploadEvent::TaxServiceBegins:
        return FirstUploadMayHaveArrived() ? MarkWhatWasEnteredSince() : UnmarkHistory();
    case FirstUploadEvent::Failed: return FirstUploadMayHaveArrived() ? UnmarkPaychecksAtService() : UnmarkHistory();
    default: return UnmarkHistory();
    }
}

} // namespace

bool MarksMayBeOfFirstUpload() {
    std::string isUnconfirmed;
    DBPreferences::GetCompanyDBPreference(unconfirmedUpload, isUnconfirmed);
    return isUnconfirmed == "true";
}

bool NoteFirstUpload(bool isUnconfirmed) {
    const ReadWatch reads;
    const bool wasUnconfirmed = MarksMayBeOfFirstUpload();
    if (reads.Failed()) return false;
    return isUnconfirmed == wasUnconfirmed ||
           DBPreferences::SetCompanyDBPreference(unconfirmedUpload, isUnconfirmed ? "true" : "false").Succeeded();
}

bool SettleFirstUploadMarks(FirstUploadEvent event) {
    const ReadWatch reads;
    if (!Concerns(event)) return !reads.Failed();
    RollbackOnExit transaction;
    return transaction && Settle(event) && !reads.Failed() && transaction.Commit();
}
