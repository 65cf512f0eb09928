#include "app/host/waitingpayroll.h"

#include "app/host/latepayroll.h"
#include "app/host/paycheckquery.h"
#include "host/journalengine/views.h"
#include "host/ledgerentries/payitem.h"
#include "service/behaviours.h"
#include "service/psdates.h"
#include "service/psidshared.h"
#include "service/servicestates.h"
#include "service/waitingpaychecks.h"
#include "sync/nonddhelper.h"

#include <vector>

namespace host {
namespace {

using EmployeeManagement::SubscriptionDrivenBehaviors;

DQEWrapper CountingPaychecks() {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {});
    query.SetSelect(Col::Transaction, DQE::Count);
    return query;
}

std::int32_t CountOf(DQEWrapper& query) { return rows::Run(query) ? query.GetInt(0) : 0; }

// Neither usage data nor the background upload includes direct deposits that the service has not confirmed.
void LeaveOutNewDeposits(DQEWrapper& query) {
    DQEWrapper lines = DQE::Select({RowKind::PaycheckLines}, {Col::Transaction});
    lines.SetStatement(Col::PayItem, SelectOp::Equal, CCPayItem().FindSpecialPayItem(DirectDeposit).GetRecNum());
    lines.SetStatement(Col::EverSent, SelectOp::NotEqual, EverSent);
    std::vector<std::int32_t> deposits;
    for (bool row = rows::Run(lines); row; row = lines.Next()) deposits.push_back(lines.GetInt(0));
    query.SetStatement(Col::Transaction, SelectOp::NotIn, InList(deposits));
}

bool ChecksWait() {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Transaction});
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    LeaveOutNewDeposits(query);
    return rows::Exist(query);
}

std::int32_t PaycheckCount() {
    DQEWrapper query = CountingPaychecks();
    return CountOf(query);
}

} // namespace

bool CanSend() { return SubscriptionDrivenBehaviors().CanUploadPayrollData(); }

bool SendsDeposits() { return AnyServiceIsInUse() || SubscriptionDrivenBehaviors().CanUploadCloudData(); }

bool UploadsInBackground() {
    return NonDDHelper::GetInstance().GetNonDDEligibilityStatus() &&
           !SubscriptionDrivenBehaviors().CanUploadCloudData();
}

bool OnlyReportsUsage() {
    return SubscriptionDrivenBehaviors().CanUploadUsageData() && !AnyServiceIsInUse() && !UploadsInBackground();
}

bool OnlyUsageDataWaits() {
    return SubscriptionDrivenBehaviors().CanUploadUsageData() && ChecksWait() && !ExistPaychecksToSend();
}

bool NeedsUpdateFirst(bool newPayrollFollows) {
    const bool late = !LateNeverSent().empty() || !LateUnanswered().empty();
    return late || (newPayrollFollows && AnyServiceIsInUse()) || IsPSTokenOutOfSynch();
}

MissingPayrollWatch::MissingPayrollWatch() : m_paychecks(PaycheckCount()) {}

bool MissingPayrollWatch::ServiceHadMore() const { return PaycheckCount() != m_paychecks; }

bool ServiceMayHavePaid() {
    DQEWrapper query = DQE::Select({RowKind::PaycheckLines}, {Col::Transaction});
    SelectDepositsToPay(query);
    query.SetStatement(Col::EverSent, SelectOp::Equal, SentUnanswered);
    return rows::Exist(query);
}

std::int32_t UnmarkedPaychecks(DateType32 date) {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::ServiceId});
    query.SetStatement(Col::Date, SelectOp::Equal, date);
    std::int32_t count = 0;
    for (bool row = rows::Run(query); row; row = query.Next(), ++count) {
        if (query.GetInt(0) != 0) return 0;
    }
    return count;
}

bool TooOldPaychecksWait() {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Transaction});
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(Col::EffectiveDate, SelectOp::Less, PSGetLastValidServiceDate());
    return rows::Exist(query);
}

bool VoidsOfSentPaychecksWait() {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Transaction});
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(Col::EverSent, SelectOp::Equal, EverSent);
    query.SetStatement(Col::OnService, SelectOp::Equal, true);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, true);
    query.SetStatement(Col::Date, SelectOp::AtLeast, PSGetLastValidServiceDate()); // no send takes older ones
    return rows::Exist(query);
}

std::int32_t PaychecksNotUploaded() {
    DQEWrapper query = CountingPaychecks();
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    query.SetStatement(Col::OnlineState, SelectOp::NotEqual, ONLINE_SENT);
    query.SetStatement(Col::Date, SelectOp::AtLeast, PSGetLastValidServiceDate());
    LeaveOutNewDeposits(query);
    return CountOf(query);
}

} // namespace host
