#include "sync/usagereportingvalidator.h"

#include "host/cannedqueries/cannedqueries.h"
#include "host/hostbase/clocktime.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/failedreads.h"
#include "service/derozurirav.h"
#include "sync/paycheckmarking.h"

#include <memory>
#include <optional>
#include <string>

namespace EmployeeManagement {

using Util::Status;

namespace {

std::optional<DateType32> FirstDate(const DQE::IDBDynamicCannedQuery& query) {
    const std::unique_ptr<DQE::IDBResultSet> rows(query.GetResultSet());
    DQE::IDBRow* const row = rows ? rows->First() : nullptr;
    const DQE::IDBColumn* const created = row ? row->GetColumn(0) : nullptr;
    if (!created || !created->HasValue()) return std::nullopt;
    return DateAndTimeToDate(created->GetTimeStamp());
}

} // namespace

UsageReportingValidator::UsageReportingValidator() : m_pServiceRecord(CachedClassicServiceRecord()) {}

Status UsageReportingValidator::FindOldestUnsentData() {
    const ReadWatch reads;
    const bool reportsUsage = m_subscriptionBehaviors.MustPerformUsageDataValidation();
    if (reads.Failed()) return Status::Failure;
    if (!reportsUsage) return NoUsageDataRequired();
    const DateType32 activation = PayrollSubscription(m_pServiceRecord).GetUsageDataSubscriptionActivationDate();
    const std::unique_ptr<DQE::IDBDynamicCannedQuery> query(
        DQE::DQEFactory::GetDQECannedObject(nullptr, "FindOldestUnsentPaycheck"));
    if (!query) return Status::Failure;
    // Execute fails if a parameter was not accepted.
    query->SetParameter("paramDDSpecialCode", std::to_string(SpecialPayItem::DirectDeposit));
    query->SetParameter("svcActiveTms", std::to_string(DateToDateAndTime(activation, 0, 0, 0)));
    if (const Status run = query->Execute(); !run.Succeeded()) return run;

    const std::optional<DateType32> oldest = FirstDate(*query);
    const std::string message =
        oldest ? Util::FormatText("The oldest unsent paycheck was created on %s", DateToString(*oldest, FourDigitYear))
               : "No unsent paycheck data was found";
    Status status = LoggedStatus(Status::Done, message.c_str());
    status.SetAttribute(unsentDataExistsAttribute, oldest.has_value());
    if (oldest) status.SetAttribute(oldestPaycheckDateAttribute, *oldest);
    return status;
}

} // namespace EmployeeManagement
