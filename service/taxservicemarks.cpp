#include "service/taxservicemarks.h"

#include "foundation/recordchange.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/select.h"
#include "host/journalengine/targtype.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/records.h"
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

// Selects the paychecks that wait and whose taxes the service does not pay.
DQEWrapper WaitingChecks() {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Line, Col::Date, Col::EverSent});
    query.SetStatement(Col::View, SelectOp::Equal, TVIEW_PAYCHECK);
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(Col::OnService, SelectOp::Equal, false);
    return query;
}

// The service pays the taxes of that paycheck.
bool HandOver(std::uint32_t line, TViewType view) {
    return ChangeLine(line, view, [](TargType& stored) {
        stored.SetOnService(true);
        return true;
    });
}

} // namespace

bool HandChecksToTaxService(bool hadTaxService) {
    const DateType32 start = GetOnTaxServiceDate();
    RollbackOnExit transaction;
    DQEWrapper query = WaitingChecks();
    if (!transaction || !query.DoQuery().Succeeded()) return false;
    std::vector<std::uint32_t> earlier, later; // no query may run over data that is being changed
    bool lacksTaxes = false;                   // the service has only the amounts of a later check
    for (bool row = query.First(); row; row = query.Next()) {
        const bool isEarlier = query.GetDateType(1) < start, isKnown = query.GetInt(2) != NeverSent;
        if (isKnown && (isEarlier || hadTaxService))
            continue; // without its ID, the next download would count it as missing
        (isEarlier ? earlier : later).push_back(query.GetUnsignedLong(0));
        lacksTaxes |= isKnown;
    }
    const auto unmark = [](std::uint32_t line) { return ClearPayrollServiceTx(line, TVIEW_PAYCHECK, ClearEverSent); };
    const auto handOver = [](std::uint32_t line) { return HandOver(line, TVIEW_PAYCHECK); };
    return std::ranges::all_of(earlier, unmark) && std::ranges::all_of(later, handOver) &&
           (!lacksTaxes || GetPPayrollDynPrefs()->SetWendraSendFullPaycheckMods(1)) && transaction.Commit();
}

bool MarkPayrollSinceFirstUpload() {
    const DateType32 start = GetOnTaxServiceDate();
    if (start.IsZero()) return true;
    DQEWrapper query = DQE::Select(
        {RowKind::Adjustments, RowKind::LiabilityPayments, RowKind::Paychecks}, {Col::Line, Col::View, Col::Date});
    query.SetStatement(Col::Date, SelectOp::AtLeast, FirstDateOfCalYear(start));
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_NOT_TO_SEND);
    query.SetStatement(Col::EverSent, SelectOp::Equal, NeverSent); // the upload has carried the others
    if (!query.DoQuery().Succeeded()) return false;
    struct Found {
        std::uint32_t line;
        TViewType view;
        bool isPaidByService;
    };
    std::vector<Found> found; // no query may run over data that is being changed
    for (bool row = query.First(); row; row = query.Next()) {
        const TViewType view = query.GetInt(1);
        const bool isPaycheck = PSGetTxKind(view) == PSTXN_PAYCHECK;
        found.push_back({query.GetUnsignedLong(0), view, isPaycheck && PSIsInOnServiceQtr(query.GetDateType(2))});
    }
    return std::ranges::all_of(found, [](const Found& one) {
        return MarkPayrollServiceTx(one.line, one.view, /*renumber=*/false) &&
               (!one.isPaidByService || HandOver(one.line, one.view));
    });
}

bool UnmarkUnusedPayrollItems() {
    const ReadWatch reads;
    const EmployeeManagement::SubscriptionDrivenBehaviors service;
    const bool areUploaded = !TaxServiceIsOff() || DDSendHelper::IsDDSendAvailable() ||
                             service.CanUploadCloudOrNonDDData() || service.CanUploadUsageData();
    if (areUploaded) return !reads.Failed();
    std::vector<std::int32_t> waiting;
    for (CCPayItem& item : Records<CCPayItem>(AllRecordsView, ShowInactive)) {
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
