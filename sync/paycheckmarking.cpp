/*
 * Decides how the online state of one paycheck changes, gives it a payroll-service ID and reports
 * the outcome as a status. The free functions build the statuses for refusals, while
 * PaycheckMarking changes the paycheck. MarkVoided checks its preconditions and leaves the
 * decision to MarkVoidedByOldState, which looks at the state from before the edit and uses Mark
 * when the void has to be sent. Nothing here saves the paycheck, so the caller must store it
 * afterwards, as ChangePaycheck does.
 */
#include "sync/paycheckmarking.h"

#include "host/corekit/format.h"
#include "host/corekit/log.h"

using Util::Status;

namespace {

constexpr auto voidedNumbered = " --> Voided paycheck for %s on %s now has the following PSID %lu.";

// The name must match the placeholder in the message: "view" belongs to %view%. The status is
// taken by value, so a temporary can be passed in and returned with the number attached.
Status WithNumber(Status status, const char* name, std::int64_t number) {
    status.SetAttribute(name, number);
    return status;
}

} // namespace

Status StatusWithReason(std::int32_t code, const char* message) {
    Status status(code);
    status.SetMessage(message);
    return status;
}

Status LoggedStatus(std::int32_t code, const char* message, Log::Place place, Util::LogLevel level) {
    Log::Plain(level, message, place);
    return StatusWithReason(code, message);
}

// The type is tested first and yields a failure, because another kind of transaction is a caller's
// mistake. A draft is an expected case and yields NothingToDo.
std::optional<Status> WhyNotMarkable(const EmployeeManagement::IPayrollTransaction& transaction) {
    if (transaction.GetViewType() != TVIEW_PAYCHECK) {
        return WithNumber(
            StatusWithReason(Status::Failure, "ProcessSavedPaycheck() only operates on paycheck transactions. "
                                              "Detected transaction type %view%"),
            "view", transaction.GetViewType());
    }
    if (transaction.IsDraft()) {
        return StatusWithReason(
            Status::NothingToDo,
            "This transaction is currently marked as draft transaction. This might sometimes happen because "
            "this is a early pass of processing happening before the transaction draft bit has been marked.");
    }
    return {};
}

// This does not test the type itself; the caller has already found that the transaction is no
// paycheck.
Status NoDeletedPaycheck(const EmployeeManagement::IPayrollTransaction& transaction) {
    return WithNumber(
        StatusWithReason(Status::Failure, "ProcessDeletedPaycheck() only operates on paycheck transactions. "
                                          "Detected transaction type %view%"),
        "view", transaction.GetViewType());
}

Status NoUsageDataRequired(Log::Place place) {
    return LoggedStatus(Status::NoActionRequired, "Current service does not demand that usage data be sent.", place);
}

Status PaycheckNotLoaded(std::uint32_t record) {
    return WithNumber(StatusWithReason(Status::Failure, "Could not load paycheck for masterRecNum=%masterRecNum%"),
                      "masterRecNum", record);
}

Status PaycheckNotSaved(std::uint32_t record) {
    return WithNumber(StatusWithReason(Status::Failure, "Could not save paycheck for masterRecNum=%masterRecNum%"),
                      "masterRecNum", record);
}

void PaycheckMarking::LogPaycheck(Util::LogLevel level, const char* line) const {
    Log::Write(level, {line, m_place}, m_paycheck.GetPayee().GetName(),
               DateToString(m_paycheck.GetDate(), FourDigitYear), m_purpose.ofMarks);
}

// Unlike the lines for LogPaycheck, the third placeholder here takes the ID and must be %lu. The
// ID is read at this moment, so it has to be assigned before the call.
void PaycheckMarking::LogNumbered(const char* line) const {
    Log::Information({line, m_place}, m_paycheck.GetPayee().GetName(),
                     DateToString(m_paycheck.GetDate(), FourDigitYear), m_paycheck.GetPayrollServiceID());
}

// The ID comes before the state, so a paycheck that gets none keeps its previous online state and
// is not queued. Both log lines are written after the changes they report.
Status PaycheckMarking::Mark(const char* marked, const char* numbered) {
    // The service could not distinguish a paycheck without an ID from a new one.
    if (!AssignPaycheckServiceID(m_paycheck, m_preferences)) {
        return StatusWithReason(Status::Failure, "No payroll-service ID could be given.");
    }
    m_paycheck.SetOnlineState(ONLINE_TO_SEND);
    LogPaycheck(Util::LogInformation, marked);
    LogNumbered(numbered);
    return Status::Done;
}

Status PaycheckMarking::MarkVoided(const std::function<bool()>& dateConforms) {
    // The old state decides everything that follows, so a void without it is an error and not
    // merely a case with nothing to do. The date is not checked in that case.
    if (!m_paycheck.HasOldTransactionData()) {
        return LoggedStatus(
            Status::Failure, "No old transaction data is available. It is required to process the voided paycheck.",
            m_place, Util::LogError);
    }
    LogPaycheck(Util::LogDetail, "Checking if voided paycheck for %s on %s should be marked for %s...");
    if (!dateConforms()) {
        return LoggedStatus(Status::NothingToDo,
                            "Paycheck being voided has date that does not conform to business rules; it does not need "
                            "to be marked.",
                            m_place);
    }
    return MarkVoidedByOldState();
}

// The old online state gives four outcomes. Queued but never sent: the mark is removed. Queued
// again after an earlier sending: it stays queued. Sent: it is marked again, but only if this edit
// is the one that voids it. In any other state the service has nothing to correct, and the
// paycheck is left alone.
Status PaycheckMarking::MarkVoidedByOldState() {
    const OnlineStateType before = m_paycheck.GetOldOnlineState();
    if (before == ONLINE_TO_SEND && !m_paycheck.WasOldEverSent()) {
        m_paycheck.SetOnlineState(ONLINE_NOT_TO_SEND);
        LogPaycheck(
            Util::LogInformation, " --> Voided paycheck for %s on %s unmarked for %s because it was never sent.");
        // The paycheck is unmarked whether or not it gets an ID; a failure here only leaves out
        // the log line.
        if (AssignPaycheckServiceID(m_paycheck, m_preferences)) LogNumbered(voidedNumbered);
        return StatusWithReason(
            Status::Done, "Voided paycheck unmarked for sending because it was never sent in the first place.");
    }
    // The service has received this paycheck before, so the mark must stay for the void to reach
    // it.
    if (before == ONLINE_TO_SEND) {
        return LoggedStatus(Status::NothingToDo, "Paycheck being voided was already queued to be sent.", m_place);
    }
    if (before == ONLINE_SENT && m_paycheck.IsBeingVoided()) {
        return Mark(" --> Voided paycheck for %s on %s marked to be sent for %s.", voidedNumbered);
    }
    // The paycheck was already void before this edit, so marking it would send the same void
    // twice.
    if (before == ONLINE_SENT) {
        return LoggedStatus(Status::NothingToDo,
                            "Previously voided paycheck was already sent and acknowleged- no need to resend.", m_place);
    }
    const std::string neverSent =
        Util::FormatText("Paycheck being voided was never sent- no need mark for %s.", m_purpose.inShort);
    return LoggedStatus(Status::NothingToDo, neverSent.c_str(), m_place);
}

// Only the ID is recorded, so this needs the paycheck while its ID can still be read. The failure
// is both logged and returned, and the caller picks the log level because it knows how serious the
// loss is.
Status PaycheckMarking::RecordDeleted(EmployeeManagement::IDeletedItemsLog& deletedItems,
                                      Util::LogLevel onFailure) const {
    const std::uint32_t id = m_paycheck.GetPayrollServiceID();
    Log::Detail({"Recording deletion of paycheck with WendraidTxId=%lu", m_place}, id);
    if (deletedItems.AppendPaycheck(id)) {
        Log::Detail(
            {"Deleted paycheck with WendraTxnId=%lu was successfully tracked for %s.", m_place}, id, m_purpose.ofMarks);
        return Status::Done;
    }
    Log::Write(onFailure, {"An error occured while recording deletion of paycheck with WendraTxnId=%lu", m_place}, id);
    return WithNumber(StatusWithReason(Status::Failure, "An error occured while recording deletion of paycheck with "
                                                        "WendraTxnId=%psid%"),
                      "psid", id);
}
