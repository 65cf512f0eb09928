#include "service/firstuploadmarks.h"

#include "foundation/recordchange.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/hostbase/query.h"
#include "host/journalengine/targtype.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/lists.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "service/behaviours.h"
#include "service/ddsendhelper.h"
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

// A first upload asks for full modifications, and only an accepted upload clears that flag. The application may have
// been withdrawn since. In a host's company file, any other upload can have set the flag too.
bool MarksMayBeOfFirstUpload(bool hasTaxService) {
    if (!GetPPayrollDynPrefs()->GetWendraSendFullPaycheckMods()) return false;
    const bool uploadsData = EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData();
    return !uploadsData || (hasTaxService && OldestPaycheckOfYearWaits());
}

bool FirstUploadHasFailed() { return !TaxServiceIsActive() && MarksMayBeOfFirstUpload(TaxServiceIsPending()); }

enum Column : std::int32_t { Line, View, ServiceId, EverSentMark, OnService, Date };

DQEWrapper WaitingTransactions() {
    DQEWrapper query;
    for (const std::int32_t kind : {RowKind::Adjustments, RowKind::LiabilityPayments, RowKind::Paychecks})
        query.SetTrans(kind);
    for (const ColumnId column : {Col::Line, Col::View, Col::ServiceId, Col::EverSent, Col::OnService, Col::Date})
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

// The paychecks that the service is to pay are the only ones that an ordinary send carries.
bool IsToBePaid(const DQEWrapper& row) {
    return row.GetInt(OnService) != 0 && PSGetTxKind(row.GetInt(View)) == PSTXN_PAYCHECK;
}

// Only paychecks have a mark of their own for a post without a reply.
bool IsUnknownToService(const DQEWrapper& row, bool afterUpdate) {
    if (PSGetTxKind(row.GetInt(View)) == PSTXN_PAYCHECK) return row.GetInt(EverSentMark) == NeverSent;
    return afterUpdate && !WendraIDEverAcked(row.GetInt(View), row.GetUnsignedLong(ServiceId));
}

// Withdrawals, which the service has made itself, and tax payments from an earlier time with the tax service. Without
// it, no send would clear their marks.
bool IsHeldByService(const DQEWrapper& row, bool afterUpdate) {
    if (row.GetInt(OnService) != 0) return true;
    return afterUpdate && PSGetTxKind(row.GetInt(View)) != PSTXN_PAYCHECK && !IsUnknownToService(row, afterUpdate);
}

bool MarkAsSent(std::uint32_t line, TViewType view) {
    return ChangeLine(line, view, [](TargType& stored) {
        stored.SetOnlineState(ONLINE_SENT);
        return true;
    });
}

bool UnmarkHistory(bool afterUpdate) {
    const ReadWatch reads;
    RollbackOnExit transaction;
    DQEWrapper query = WaitingTransactions();
    if (!transaction || !query.DoQuery().Succeeded()) return false;
    struct Found {
        std::uint32_t line;
        TViewType view;
        bool isHeld;
    };
    std::vector<Found> history; // no query may run over data that is being changed
    for (bool row = query.First(); row; row = query.Next()) {
        const bool isHeld = IsHeldByService(query, afterUpdate);
        if (!IsToBePaid(query) && (isHeld || IsUnknownToService(query, afterUpdate)))
            history.push_back({query.GetUnsignedLong(Line), query.GetInt(View), isHeld});
    }
    for (const auto& [line, view, isHeld] : history) {
        if (!(isHeld ? MarkAsSent(line, view) : ClearPayrollServiceTx(line, view, ClearEverSent))) return false;
    }
    return !reads.Failed() && transaction.Commit();
}

} // namespace

bool UnmarkHistoryOfFailedUpload(bool afterUpdate) {
    const ReadWatch reads;
    return FirstUploadHasFailed() ? UnmarkHistory(afterUpdate) : !reads.Failed();
}

bool UnmarkHistoryOfStoppedUpload() { return UnmarkHistory(/*afterUpdate=*/true); }

bool UnmarkHistoryOfLostUpload() {
    const ReadWatch reads;
    const bool waits = TaxServiceIsActive() && MarksMayBeOfFirstUpload(/*hasTaxService=*/true);
    return waits ? UnmarkHistory(/*afterUpdate=*/true) : !reads.Failed();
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

// An upload without paychecks, as in January, leaves none that could show whether it has arrived.
bool FirstUploadMayHaveArrived() {
    return FirstUploadHasFailed() && GetPPayrollDynPrefs()->GetErrorRecoveryState() != 0 &&
           (AnyOfHistoryIs(SentUnanswered) || !AnyOfHistoryIs(NeverSent));
}

bool SettleFailedUploadBeforeActivation() {
    const ReadWatch reads;
    if (!FirstUploadHasFailed()) return !reads.Failed();
    if (!FirstUploadMayHaveArrived()) return UnmarkHistory(/*afterUpdate=*/true) && !reads.Failed();
    const PrefsTag& company = *GetPreferences();
    const DateType32 today = GetSystemDate();
    const bool startsLater = company.GetBIsEarlySignUp() && today < company.GetDtSuggstActDate();
    RollbackOnExit transaction;
    return transaction && MarkPayrollServiceItems(today, false, startsLater) && !reads.Failed() && transaction.Commit();
}
