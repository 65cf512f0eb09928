#include "service/firstuploadmarks.h"

#include "foundation/recordchange.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/query.h"
#include "host/journalengine/targtype.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/lists.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "service/behaviours.h"
#include "service/ddsendhelper.h"
#include "service/psdates.h"
#include "service/psidqueries.h"
#include "service/psmark.h"
#include "service/servicestates.h"

#include <algorithm>
#include <vector>

namespace {

// A first upload marks all paychecks of the year. Also true if the paychecks cannot be read.
bool OldestPaycheckOfYearWaits() {
    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    query.SetSelect(Col::OnlineState);
    query.SetStatement(Col::Date, SelectOp::AtLeast, FirstDateOfCalYear(GetSystemDate()));
    query.SetSorting(Col::Date, DQE::Ascending);
    query.SetLimit(1);
    return !query.DoQuery().Succeeded() || (query.First() && query.GetInt(0) == ONLINE_TO_SEND);
}

bool FirstUploadHasFailed() { return !TaxServiceIsActive() && MarksMayBeOfFirstUpload(); }

enum Column : std::int32_t { Line, View, ServiceId, EverSentMark, OnService, IsVoid, Date };

DQEWrapper WaitingTransactions() {
    DQEWrapper query;
    for (const std::int32_t kind : {RowKind::Adjustments, RowKind::LiabilityPayments, RowKind::Paychecks})
        query.SetTrans(kind);
    for (const ColumnId column :
         {Col::Line, Col::View, Col::ServiceId, Col::EverSent, Col::OnService, Col::IsVoid, Col::Date})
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

// Whether the service has the paycheck and need not learn of a void. A send of direct deposits would strip it of its
// wages and taxes there. After the start of the tax service, a send would withdraw its taxes, which are the company's.
bool IsAtService(const DQEWrapper& row) {
    return PSGetTxKind(row.GetInt(View)) == PSTXN_PAYCHECK && row.GetInt(EverSentMark) == EverSent &&
           row.GetInt(IsVoid) == 0;
}

// The paychecks that the service is to pay, or to pay no longer, are the only ones that an ordinary send carries.
bool IsToBePaid(const DQEWrapper& row) {
    return row.GetInt(OnService) != 0 && PSGetTxKind(row.GetInt(View)) == PSTXN_PAYCHECK && !IsAtService(row);
}

// Only paychecks have a mark of their own for a post without a reply.
bool IsUnknownToService(const DQEWrapper& row, bool afterUpdate) {
    if (PSGetTxKind(row.GetInt(View)) == PSTXN_PAYCHECK) return row.GetInt(EverSentMark) == NeverSent;
    return afterUpdate && !WendraIDEverAcked(row.GetInt(View), row.GetUnsignedLong(ServiceId));
}

// The paychecks that it has paid, the withdrawals that it has made itself, and tax payments from an earlier time with
// the tax service. Without that service, no send would clear their marks.
bool IsHeldByService(const DQEWrapper& row, bool afterUpdate) {
    if (row.GetInt(OnService) != 0 || IsAtService(row)) return true;
    return afterUpdate && PSGetTxKind(row.GetInt(View)) != PSTXN_PAYCHECK && !IsUnknownToService(row, afterUpdate);
}

bool MarkAsSent(std::uint32_t line, TViewType view) {
    return ChangeLine(line, view, [](TargType& stored) {
        stored.SetOnlineState(ONLINE_SENT);
        return true;
    });
}

enum class NewMark : std::uint8_t { Unchanged, Sent, None };

// Gives each transaction that waits the mark that `choose` returns for its row.
template <class Choose>
bool ChangeMarks(Choose choose) {
    const ReadWatch reads;
    RollbackOnExit transaction;
    DQEWrapper query = WaitingTransactions();
    if (!transaction || !query.DoQuery().Succeeded()) return false;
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
    for (const auto& [line, view, mark] : changes) {
        if (!(mark == NewMark::Sent ? MarkAsSent(line, view) : ClearPayrollServiceTx(line, view, ClearEverSent)))
            return false;
    }
    return !reads.Failed() && transaction.Commit();
}

bool UnmarkHistory(bool afterUpdate) {
    return ChangeMarks([afterUpdate](const DQEWrapper& row) {
        if (IsToBePaid(row)) return NewMark::Unchanged;
        if (IsHeldByService(row, afterUpdate)) return NewMark::Sent;
        return IsUnknownToService(row, afterUpdate) ? NewMark::None : NewMark::Unchanged;
    });
}

// Whether the service may have a failed first upload, whose response was then lost. An upload without paychecks, as in
// January, leaves none that could show whether it has arrived.
bool FirstUploadMayHaveArrived() {
    return GetPPayrollDynPrefs()->GetErrorRecoveryState() != 0 &&
           (AnyOfHistoryIs(SentUnanswered) || !AnyOfHistoryIs(NeverSent));
}

} // namespace

// A first upload asks for full modifications, and only an accepted upload clears that flag. The application may have
// been withdrawn since. In a host's company file, any other upload can have set the flag too.
bool MarksMayBeOfFirstUpload() {
    if (!GetPPayrollDynPrefs()->GetWendraSendFullPaycheckMods()) return false;
    const bool uploadsData = EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData();
    return !uploadsData || (TaxServiceIsInUse() && OldestPaycheckOfYearWaits());
}

bool UnmarkHistoryOfFailedUpload(bool afterUpdate) {
    const ReadWatch reads;
    return FirstUploadHasFailed() ? UnmarkHistory(afterUpdate) : !reads.Failed();
}

bool UnmarkHistoryOfStoppedUpload() { return UnmarkHistory(/*afterUpdate=*/true); }

bool UnmarkHistoryOfRefusedUpload() {
    const ReadWatch reads;
    const bool waits = TaxServiceIsActive() && !AnyOfHistoryIs(EverSent);
    return waits && !reads.Failed() ? UnmarkHistory(/*afterUpdate=*/true) : !reads.Failed();
}

bool UnmarkHistoryOfLostUpload() {
    const ReadWatch reads;
    const bool waits = TaxServiceIsActive() && MarksMayBeOfFirstUpload();
    return waits ? UnmarkHistory(/*afterUpdate=*/true) : !reads.Failed();
}

bool UnmarkPaidPaychecks() {
    return ChangeMarks([](const DQEWrapper& row) { return IsAtService(row) ? NewMark::Sent : NewMark::Unchanged; });
}

bool UnmarkAfterFailedUpload() {
    const ReadWatch reads;
    const bool mayHaveArrived = FirstUploadMayHaveArrived();
    return !reads.Failed() && (mayHaveArrived || UnmarkHistoryOfRefusedUpload()) && UnmarkPaidPaychecks();
}

bool UnmarkUnusedPayrollItems() {
    const ReadWatch reads;
    const EmployeeManagement::SubscriptionDrivenBehaviors service;
    const bool areUploaded = !TaxServiceIsOff() || DDSendHelper::IsDDSendAvailable() ||
                             service.CanUploadCloudOrNonDDData() || service.CanUploadUsageData();
    if (areUploaded) return !reads.Failed();
    std::vector<std::int32_t> waiting;
    EdListViewIter all(GetPayItemListPtr(), AllRecordsView, ShowInactive);
    CCPayItem item;
    for (all.First(item); item.IsValid(); all.Next(item)) {
        if (item.GetToSend() && WendraPayrollItemIsNew(item)) waiting.push_back(item.GetRecNum());
    }
    const auto unmark = [](std::int32_t record) {
        CCPayItem one(record);
        return ChangeRecord(one, [&] {
                   one.SetPayrollServiceID(0);
                   one.SetToSend(0);
                   return true;
               }) == RecordChange::Done;
    };
    if (reads.Failed() || waiting.empty()) return !reads.Failed();
    RollbackOnExit transaction;
    return transaction && std::ranges::all_of(waiting, unmark) && transaction.Commit();
}

bool HandChecksToTaxService(DateType32 start) {
    RollbackOnExit transaction;
    DQEWrapper query = WaitingTransactions();
    if (!transaction || !query.DoQuery().Succeeded()) return false;
    std::vector<std::uint32_t> earlier, later; // no query may run over data that is being changed
    bool lacksTaxes = false;                   // the service has only the amounts of a later check
    for (bool row = query.First(); row; row = query.Next()) {
        if (query.GetInt(View) != TVIEW_PAYCHECK || query.GetInt(OnService) != 0) continue;
        const bool isEarlier = query.GetDateType(Date) < start, isKnown = query.GetInt(EverSentMark) != NeverSent;
        if (isEarlier && isKnown) continue; // without its ID, the next download would count it as missing here
        (isEarlier ? earlier : later).push_back(query.GetUnsignedLong(Line));
        lacksTaxes |= isKnown;
    }
    const auto unmark = [](std::uint32_t line) { return ClearPayrollServiceTx(line, TVIEW_PAYCHECK, ClearEverSent); };
    const auto handOver = [](std::uint32_t line) {
        return ChangeLine(line, TVIEW_PAYCHECK, [](TargType& stored) {
            stored.SetOnService(true);
            return true;
        });
    };
    return std::ranges::all_of(earlier, unmark) && std::ranges::all_of(later, handOver) &&
           (!lacksTaxes || GetPPayrollDynPrefs()->SetWendraSendFullPaycheckMods(1)) && transaction.Commit();
}

bool SettleFailedUploadBeforeActivation() {
    const ReadWatch reads;
    if (!FirstUploadHasFailed()) return !reads.Failed();
    if (!FirstUploadMayHaveArrived()) return UnmarkHistory(/*afterUpdate=*/true) && !reads.Failed();
    RollbackOnExit transaction;
    return transaction && MarkPayrollServiceItems(GetSystemDate(), false, TaxServiceIsWantedNextYear()) &&
           UnmarkPaidPaychecks() && !reads.Failed() && transaction.Commit();
}
