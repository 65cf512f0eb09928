#include "service/uploadwindow.h"

#include "host/hostbase/query.h"
#include "host/journalengine/views.h"
#include "host/storehost/failedreads.h"
#include "service/behaviours.h"
#include "service/psdates.h"
#include "service/servicestates.h"
#include "sync/paycheckonlinedata.h"

#include <vector>

namespace {

// Such a company uploads in the background, where nobody enters the PIN that new deposits need. The service would
// refuse the whole upload.
void LeaveOutNewDeposits(DQEWrapper& query) {
    using EmployeeManagement::PaycheckOnlineData;
    if (AnyServiceIsInUse() || EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudData()) return;
    std::vector<EmployeeManagement::PaycheckUsageTransRecNum> deposits;
    // An upload also fails if this does.
    PaycheckOnlineData().GetPaycheckRecNums(deposits, PaycheckOnlineData::DirectDepositAndVoided, ONLINE_TO_SEND);
    std::vector<std::int32_t> records;
    for (const auto& deposit : deposits) records.push_back(static_cast<std::int32_t>(deposit.masterRecNum));
    query.SetStatement(query.SetStatement(Col::Transaction, SelectOp::NotIn, InList(records)), SelectOp::Or,
                       query.SetStatement(Col::EverSent, SelectOp::Equal, EverSent));
}

} // namespace

void SelectForUpload(DQEWrapper& query, bool firstUpload) {
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(Col::ServiceId, SelectOp::NotEqual, 0);
    const auto since = [&](DateType32 date) { return query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, date); };
    since({1, 1, GetSystemDate().GetFullYear() - 1});
    if (firstUpload) return;
    // The January payments for last year belong to the period before the service's first year.
    const std::string payments = InList({TVIEW_LIABCHECK, TVIEW_PRIORPMT, TVIEW_REFUNDCHECK});
    query.SetStatement(
        since(PSGetLastValidServiceDate()), SelectOp::Or, query.SetStatement(Col::View, SelectOp::In, payments));
    LeaveOutNewDeposits(query);
}

std::optional<std::int32_t> PaychecksForUpload() {
    const ReadWatch reads;
    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    query.SetSelect(Col::Transaction, DQE::Count);
    SelectForUpload(query);
    if (!query.DoQuery().Succeeded() || reads.Failed()) return std::nullopt;
    return query.First() ? query.GetInt(0) : 0;
}
