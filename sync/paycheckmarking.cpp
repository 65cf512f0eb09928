#include "sync/paycheckmarking.h"

#include "host/corekit/format.h"

using Util::Status;

namespace {

constexpr auto voidedNumbered = " --> Voided paycheck for %s on %s now has the following PSID %lu.";

Util::Ops::Message LineAt(std::int32_t level, const Util::SourceContext& place) { return {level, 5, place}; }

Status WithNumber(Status status, const char* name, std::int64_t number) {
    status.SetAttribute(name, number);
    return status;
}

} // namespace

Status Answer(std::int32_t code, const char* message) {
    Status status(code);
    status.SetMessage(message);
    return status;
}

Status AnswerAndLog(std::int32_t code, const char* message, const Util::SourceContext& place, std::int32_t level) {
    LineAt(level, place).Plain(message);
    return Answer(code, message);
}

std::optional<Status> WhyNotMarkable(const EmployeeManagement::IPayrollTransaction& transaction) {
    if (transaction.GetViewType() != TVIEW_PAYCHECK) {
        return WithNumber(Answer(Status::Failure, "ProcessSavedPaycheck() only operates on paycheck transactions. "
                                                  "Detected transaction type %view%"),
                          "view", transaction.GetViewType());
    }
    if (transaction.IsDraft()) {
        return Answer(Status::NothingToDo,
                      "This transaction is currently marked as draft transaction. This might sometimes happen because "
                      "this is a early pass of processing happening before the transaction draft bit has been marked.");
    }
    return {};
}

Status NoDeletedPaycheck(const EmployeeManagement::IPayrollTransaction& transaction) {
    return WithNumber(Answer(Status::Failure, "ProcessDeletedPaycheck() only operates on paycheck transactions. "
                                              "Detected transaction type %view%"),
                      "view", transaction.GetViewType());
}

void PaycheckMarking::Log(std::int32_t level, const char* line) const {
    LineAt(level, place_)(line, paycheck_.GetPayee().GetName(), DateToString(paycheck_.GetDate(), 2),
                          purpose_.ofMarks);
}

void PaycheckMarking::LogNumbered(const char* line) const {
    LineAt(Util::LogInformation, place_)(line, paycheck_.GetPayee().GetName(), DateToString(paycheck_.GetDate(), 2),
                                         paycheck_.GetPayrollServiceID());
}

Status PaycheckMarking::Mark(const char* marked, const char* numbered) {
    // The service couldn't tell a paycheck without an ID from a new one.
    if (!AssignPaycheckServiceID(paycheck_, preferences_)) {
        return Answer(Status::Failure, "No payroll-service ID could be given.");
    }
    paycheck_.SetOnlineState(ONLINE_TO_SEND);
    Log(Util::LogInformation, marked);
    LogNumbered(numbered);
    return Status::Done;
}

Status PaycheckMarking::MarkVoided(const std::function<bool()>& dateConforms) {
    if (!paycheck_.HasOldTransactionData()) {
        return AnswerAndLog(Status::Failure,
                            "No old transaction data is available. It is required to process the voided paycheck.",
                            place_, Util::LogError);
    }
    Log(Util::LogDetail, "Checking if voided paycheck for %s on %s should be marked for %s...");
    if (!dateConforms()) {
        return AnswerAndLog(Status::NothingToDo,
                            "Paycheck being voided has date that does not conform to business rules; it does not need "
                            "to be marked.",
                            place_);
    }
    return MarkVoidedByOldState();
}

Status PaycheckMarking::MarkVoidedByOldState() {
    const OnlineStateType before = paycheck_.GetOldOnlineState();
    if (before == ONLINE_TO_SEND && !paycheck_.WasOldEverSent()) {
        paycheck_.SetOnlineState(ONLINE_NOT_TO_SEND);
        Log(Util::LogInformation, " --> Voided paycheck for %s on %s unmarked for %s because it was never sent.");
        if (AssignPaycheckServiceID(paycheck_, preferences_)) LogNumbered(voidedNumbered);
        return Answer(Status::Done,
                      "Voided paycheck unmarked for sending because it was never sent in the first place.");
    }
    if (before == ONLINE_TO_SEND) {
        return AnswerAndLog(Status::NothingToDo, "Paycheck being voided was already queued to be sent.", place_);
    }
    if (before == ONLINE_SENT && paycheck_.IsBeingVoided()) {
        return Mark(" --> Voided paycheck for %s on %s marked to be sent for %s.", voidedNumbered);
    }
    if (before == ONLINE_SENT) {
        return AnswerAndLog(Status::NothingToDo,
                            "Previously voided paycheck was already sent and acknowleged- no need to resend.", place_);
    }
    const std::string neverSent =
        Util::FormatText("Paycheck being voided was never sent- no need mark for %s.", purpose_.inShort);
    return AnswerAndLog(Status::NothingToDo, neverSent.c_str(), place_);
}

Status PaycheckMarking::RecordDeleted(EmployeeManagement::IDeletedItemsLog& deletedItems,
                                      std::int32_t onFailure) const {
    const std::uint32_t id = paycheck_.GetPayrollServiceID();
    LineAt(Util::LogDetail, place_)("Recording deletion of paycheck with WendraidTxId=%lu", id);
    if (deletedItems.AppendPaycheck(id)) {
        LineAt(Util::LogDetail, place_)("Deleted paycheck with WendraTxnId=%lu was successfully tracked for %s.", id,
                                        purpose_.ofMarks);
        return Status::Done;
    }
    LineAt(onFailure, place_)("An error occured while recording deletion of paycheck with WendraTxnId=%lu", id);
    return WithNumber(Answer(Status::Failure, "An error occured while recording deletion of paycheck with "
                                              "WendraTxnId=%psid%"),
                      "psid", id);
}
