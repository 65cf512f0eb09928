#include "wizards/initialsend.h"

#include "exchange/psqitems.h"
#include "exchange/queueguard.h"
#include "foundation/recordchange.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/format.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/filingbridge/payrolllock.h"
#include "host/hostbase/select.h"
#include "host/hostshell/delivery.h"
#include "host/journalengine/targtype.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/payitemsearch.h"
#include "host/recordstore/records.h"
#include "host/small/statereset.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "resources/texts/service.h"
#include "service/firstuploadmarks.h"
#include "service/preservicedata.h"
#include "service/psdates.h"
#include "service/psdebug.h"
#include "service/psids.h"
#include "service/psmark.h"
#include "service/psrecords.h"
#include "service/servicestates.h"
#include "service/serviceutils.h"
#include "service/waitingpaychecks.h"
#include "updates/updatechannels.h"
#include "updates/updatesteps.h"
#include "wizards/balancingexports.h"
#include "wizards/signupchecks.h"
#include "wizards/signuprecord.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace {

constexpr std::int16_t sendingSetupStep = 1; // the step of a full setup that sends the data

bool offerBackup = false;
const StateReset stateReset([] { offerBackup = false; });

// Selects the paychecks that the service pays and that wait to be sent.
DQEWrapper WaitingServicePaychecks() {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Line});
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(Col::OnService, SelectOp::NotEqual, 0);
    query.SetExistsOnly();
    return query;
}

// A failed query counts as a paycheck that waits.
bool Finds(DQEWrapper& query) { return !query.DoQuery().Succeeded() || query.ResultExists(); }

// Whether a paycheck waits that the service is to pay and may not have yet.
bool UnpaidPaychecksWait() {
    DQEWrapper query = WaitingServicePaychecks();
    query.SetStatement(Col::EverSent, SelectOp::NotEqual, EverSent);
    return Finds(query);
}

// The same for direct deposits alone. A check that has replaced one after the end of direct deposit may still wait.
bool UnpaidDepositsWait() {
    const ReadWatch reads;
    DQEWrapper query = DQE::Select({RowKind::PaycheckLines}, {Col::Line});
    SelectDepositsToPay(query);
    query.SetExistsOnly();
    return Finds(query) || reads.Failed();
}

// Whether the void of a paycheck waits whose deposit the service may still stop, or whose taxes an earlier tax service
// has withdrawn and gives back. Once the new one is active, a send would end the chance to repeat the first upload.
bool UrgentVoidsWait() {
    const bool returnsToTaxService =
        TaxServiceIsPending() && DirectDepositIsActive() && GetPPayrollDynPrefs()->GetWendraDtActive() != 0;
    DQEWrapper query = WaitingServicePaychecks();
    query.SetStatement(Col::IsVoid, SelectOp::Equal, true);
    query.SetStatement(
        Col::Date, SelectOp::AtLeast, returnsToTaxService ? PSGetLastValidServiceDate() : GetSystemDate());
    return Finds(query);
}

// Whether the company file has a withdrawal of taxes by the service. A failed query counts as one.
bool ServiceHasWithdrawnTaxes() {
    DQEWrapper query = DQE::Select({RowKind::LiabilityPaymentLines}, {Col::PayItem});
    query.SetStatement(Col::OnService, SelectOp::NotEqual, 0);
    query.SetStatement(Col::Date, SelectOp::AtLeast, GetOnTaxServiceDate());
    if (!query.DoQuery().Succeeded()) return true;
    for (bool row = query.First(); row; row = query.Next()) {
        if (const CCPayItem item(query.GetInt(0)); item.IsValid() && item.IsTax()) return true;
    }
    return false;
}

// The service pays and stops nothing for a first upload, so the paychecks that it is to pay or not to pay must go
// before. A failed first upload leaves the year's paychecks waiting, which must not bar its repetition.
bool PaychecksMustGoFirst() {
    PutBackFormerMarks(); // of voids that the service knows. A failure is reported when the data is marked
    const ReadWatch reads;
    const bool isRepeated = !TaxServiceIsPending() || FirstUploadIsUnconfirmed();
    return UnpaidPaychecksWait() || UrgentVoidsWait() || (!isRepeated && ExistPaychecksToSend()) || reads.Failed();
}

bool IsRecent(DateType32 initialDate, DateType32 today) {
    if (!initialDate.IsValid() || DateToQuarter(initialDate) != DateToQuarter(today)) return false;
    const std::int32_t age = DateMinusDate(today, initialDate);
    return age >= -1 && age <= initialDateTolerance;
}

// Also marks the records that the service already has: it knows them without their tax data.
template <class Record>
bool MarkAll(Records<Record> all) {
    std::vector<std::int32_t> numbers;
    for (const Record& record : all) numbers.push_back(record.GetRecNum());
    return std::ranges::all_of(numbers, [](std::int32_t number) {
        Record one(number);
        const auto mark = [&] {
            if (one.GetPayrollServiceID() == 0) one.SetPayrollServiceID();
            one.SetToSend(1);
            return one.GetPayrollServiceID() != 0;
        };
        return ChangeRecord(one, mark) == RecordChange::Done;
    });
}

bool CheckTaxServiceIsAppliedFor() {
    const ReadWatch reads; // after a failed read the marking fails too, with its own message
    if (!TaxServiceIsOff() || reads.Failed()) return true;
    WarnMsgO({HERE}, text::TaxServiceNotAppliedFor);
    return false;
}

InitialPSDataResultType RefuseUnprepared() {
    WarnMsgO({HERE}, textlist::Service,
             "Your payroll data could not be prepared, so nothing was sent. Make sure that nobody is editing an "
             "employee, a payroll item or a paycheck and that the disk is not full, and try again.");
    return InitialDataNotSent;
}

// Whether the company has a day since which the active tax service pays its taxes.
bool TaxServiceHasStarted() {
    return TaxServiceIsActive() &&
           (GetOnTaxServiceDate().IsValid() || GetPPayrollDynPrefs()->GetPSOnlineActiveDate().IsValid());
}

// Stores when the tax service starts. The upload reads it from the company preferences, which may hold an older choice.
// Returns no value if it is stored, or must not change because the upload is repeated after the start.
std::optional<InitialPSDataResultType> StoreStart(bool nextQuarter) {
    if (TaxServiceHasStarted()) return std::nullopt;
    const auto quarter = static_cast<std::int32_t>(QuarterIndexOf(GetSystemDate())) + (nextQuarter ? 1 : 0);
    const std::int32_t stored = IsQTStartCorrect(quarter);
    if (stored == StartNotStored) return RefuseUnprepared();
    if (stored != StartBarredByNextYear) return std::nullopt;
    WarnMsgO({HERE}, text::PayrollDatedNextYear);
    return InitialDataBadStart;
}

// Marks everything or nothing: the service would take a part of the year for the whole.
bool MarkInitialData(bool startsNextYear) {
    if (!SetStartupDDItem() || !CreatePayrollServiceVendor()) return false;
    const ReadWatch reads;
    RollbackOnExit transaction;
    return transaction && KeepFormerMarks() && SetDefaultServerIDs(false) &&
           MarkPayrollServiceItems(GetSystemDate(), false, startsNextYear, ClearEverSent) &&
           MarkAll<CCPayItem>({AllRecordsView, ShowInactive}) &&
           MarkAll<CPayrollEmployee>({EmployeeView, ShowInactive}) &&
           GetPPayrollDynPrefs()->SetWendraSendFullPaycheckMods(1) &&
           GetPPayrollDynPrefs()->SetPSOnlineActiveDate({}) && // that of an earlier sign-up
           !reads.Failed() && transaction.Commit();
}

// The start date depends on today, so the sign-on compares today with the service's date.
class SignOnDateCheck {
public:
    SignOnDateCheck() { SetSignOnDateTolerance(initialDateTolerance, text::StartDateNotRecent.entry); }
    ~SignOnDateCheck() { SetSignOnDateTolerance(-1, 0); }
    SignOnDateCheck(const SignOnDateCheck&) = delete;
    SignOnDateCheck& operator=(const SignOnDateCheck&) = delete;
};

InitialPSDataResultType Exchange(const QueueGuard& queue, DateType32 filingStart) {
    const SignOnDateCheck dateCheck;
    if (!WarnAboutMissingUserID()) return InitialDataNotSent;
    const bool succeeded =
        queue->PSSendUpdateAndDataRequests(false, false, false, false, /*taxReady=*/true, filingStart);
    // The session also succeeds when the update makes it hold the data back.
    if (succeeded) return queue->GetPayrollDataQueueItem() ? InitialDataNotSent : InitialDataSent;
    return IsSignOnDateOutOfTolerance() ? InitialDataClockDiffers : InitialDataNotSent;
}

InitialPSDataResultType FinishInitialSend(DateType32 today) {
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    const DateType32 from = std::max(GetOnTaxServiceDate(), today);
    if (!prefs.SetPSOnlineActiveDate(from)) {
        Log::CheckFailed("SetPSOnlineActiveDate");
        return InitialDataNotSent;
    }
    const MessageContextContainer message({HERE});
    if (prefs.GetFullSetup()) {
        message.InfoMsgO(text::DataSentInSetup);
    } else {
        const Util::TString format = ResourceText(text::InitialDataWasSent);
        message.InfoMsgO(textlist::Service, Util::FormatText(format.c_str(), DateToString(from, FourDigitYear)));
    }
    if (AnyServiceIsActive()) offerBackup = true;
    return InitialDataSent;
}

} // namespace

bool IsBackupToBeOffered() { return offerBackup; }

void SetBackupToBeOffered(bool offer) { offerBackup = offer; }

bool CheckNoPaychecksWait() {
    const MessageContextContainer message({HERE});
    if (!PSTestServiceStatus(PSDirectDeposit, PSServiceActiveOrVerified) && !TaxServiceIsActive()) {
        if (!UnpaidDepositsWait()) return true;
        message.InfoMsgO(text::DepositsWaitWithoutService); // they cannot be sent first
        return false;
    }
    if (!PaychecksMustGoFirst()) return true;
    message.InfoMsgO(IsSimplePayrollEdition() ? text::SendPayrollBeforeData : text::SendPaychecksBeforeData);
    return false;
}

namespace {

bool FirstUploadCanBeRepeated() {
    const CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    if (!TaxServiceIsActive() || !FirstUploadIsUnconfirmed() || prefs.GetPSOnlineActiveDate().IsValid()) return false;
    // A repetition must neither move the start of the service nor carry paychecks that the service is to pay.
    if (DateToQuarter(GetOnTaxServiceDate()) < DateToQuarter(GetSystemDate()) || UnpaidPaychecksWait()) return false;
    // A backup from before the sign-up looks unconfirmed too, but the update brings the payroll that has followed.
    return !ServiceHasWithdrawnTaxes();
}

} // namespace

bool SignUpUploadCanBeRepeated() {
    if (!FirstUploadCanBeRepeated()) return false;
    const std::optional<applyWizardData> answers = SignUpRecord::Resume();
    return answers && answers->hasService;
}

bool CheckServiceCanStart(bool canBeRepeated) {
    if (canBeRepeated || !TaxServiceHasStarted()) return true;
    WarnMsgO({HERE}, text::TaxServiceHasStarted);
    return false;
}

InitialPSDataResultType UploadInitialData(bool startsNextYear, bool fileThisQuarter, DateType32 initialDate) {
    if (!MarkInitialData(startsNextYear)) {
        Log::Error("PS_ERROR: the data of the first upload could not be marked\n");
        return RefuseUnprepared();
    }
    const QueueGuard queue(BalanceFileTransfer);
    if (!queue) return InitialDataNotSent;
    const OnlineConnectionGuard connection;
    const std::int32_t quarter = DateToQuarter(initialDate) + (fileThisQuarter ? 0 : 1);
    const InitialPSDataResultType result = Exchange(queue, QuarterToDate(quarter, FirstDayOfPeriod));
    if (result == InitialDataSent && PSDebugFlag("DebugDownloadPatch", true))
        DownloadChannelInForeground(DeliverySystemChannelMap::Instance().MapPatchNameInChannelList("Patch~Payroll"));
    return result;
}

InitialPSDataResultType SendInitialPSData(bool startsNextQuarter, bool fileThisQuarter, DateType32 initialDate) {
    const DateType32 today = GetSystemDate();
    VXPLock lock;
    if (!lock.LockFeature(nullptr, true)) return InitialDataNotSent;
    const bool taxPending = TaxServiceIsPending();
    // Only these two services together make waiting paychecks more urgent than the date.
    const bool checksPaychecksFirst = taxPending && PSTestServiceStatus(PSDirectDeposit, PSServiceActiveOrVerified);
    if (checksPaychecksFirst && !CheckNoPaychecksWait()) return InitialDataPaychecksWait;
    if (const bool isRecent = IsRecent(initialDate, today); !isRecent || !(startsNextQuarter || fileThisQuarter)) {
        WarnMsgO({HERE}, isRecent ? text::ChooseStartQuarter : text::StartDateNotRecent);
        return InitialDataBadStart;
    }
    if (!CheckTaxServiceIsAppliedFor()) // before anything is marked
        return DirectDepositIsActive() ? InitialDataNotSent : InitialDataNotActivated;
    if (!checksPaychecksFirst && !CheckNoPaychecksWait()) return InitialDataPaychecksWait;
    if (!CheckServiceCanStart(FirstUploadCanBeRepeated())) return InitialDataNotSent;
    if (const auto refusal = StoreStart(startsNextQuarter)) return *refusal;

    const bool startsNextYear = TaxServiceIsWantedNextYear();
    const InitialPSDataResultType result = UploadInitialData(startsNextYear, !startsNextQuarter, initialDate);
    const CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    const bool isActive = DirectDepositIsActive() && (TaxServiceIsActive() || !taxPending);
    const bool setupIsElsewhere = prefs.GetFullSetup() && prefs.GetSetupStep() != sendingSetupStep;
    if (isActive && !setupIsElsewhere) return result == InitialDataSent ? FinishInitialSend(today) : result;
    if (!startsNextYear && !ResetPayrollServiceTxInfo(today)) Log::CheckFailed("ResetPayrollServiceTxInfo(today)");
    return InitialDataNotActivated;
}
