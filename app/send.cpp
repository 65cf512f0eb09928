// The main job: the newest payroll goes to the payroll service.
#include "app/send.h"

#include "app/commands.h"
#include "app/connection.h"
#include "app/enrol.h"
#include "app/format.h"
#include "app/host/paydates.h"
#include "app/host/vendorpayments.h"
#include "app/host/waitingpayroll.h"
#include "app/sendreport.h"
#include "app/signup.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "app/vendorchecks.h"
#include "exchange/psqueue.h"
#include "host/commandhub/runner.h"
#include "host/filingbridge/payrolllock.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/windows/results.h"
#include "resources/texts/confirmations.h"
#include "service/psdates.h"
#include "service/psidshared.h"
#include "service/servicestates.h"
#include "service/waitingpaychecks.h"
#include "sync/historicalpaychecksmarking.h"

#include <unistd.h>

#include <algorithm>
#include <iostream>

namespace {

enum class Next : std::uint8_t { Nothing, NewPayroll }; // what follows the send
enum class Outcome : std::uint8_t { NothingWaited, Sent, Failed };

struct Result {
    Outcome payroll;
    bool vendorsEnded = false; // see host::SendReport
};

// --- before the send

// Gets the service's changes and prints their report.
host::SendReport Update() {
    host::SendReport result = host::GetUpdate(TextPrinter());
    PrintObstacle(result);
    return result;
}

// Once `pay` has written its payroll, a send is enough.
const char* Repetition(Next next) { return next == Next::NewPayroll ? "run this step again" : "send again"; }

// For a company that does not need the update. Returns false if the user has cancelled it.
bool GoesOnWithoutUpdate() {
    if (IsCancelled()) return false;
    std::cout << "The company pays its employees itself, so the payroll goes on without that update.\n\n";
    return true;
}

// Returns false if the update failed and is needed, or if the user should look at its changes first.
bool CatchUp(Next next, bool isNeeded, host::WaitingDeposits& waiting) {
    const ReadWatch reads;
    const host::MissingPayrollWatch missing;
    const host::SendReport update = Update();
    waiting.LeaveOutKnown(update.reported);
    if (reads.Failed()) throw ReadFailure("What waits to be sent");
    if (!update.updated) return !isNeeded && GoesOnWithoutUpdate();
    if (!update.lacksPayroll && !missing.ServiceHadMore()) return true;
    PrintServiceHadMorePayroll(Repetition(next));
    return false;
}

bool Renew(const host::Payrolls& late) {
    Terminal().AgreeAlone(text::FirstPaycheckOfQuarter);
    const host::Renewal renewal = host::RenewPayrolls(late);
    PrintRenewal(late, renewal);
    return static_cast<bool>(renewal.result);
}

// Prints the reason and returns false if nothing may be sent.
bool Prepare(Next next, host::WaitingDeposits& waiting) {
    // A company that only uploads pays by check itself, also while the service is away.
    const bool newPayroll = next == Next::NewPayroll, needsUpdate = host::NeedsUpdateFirst(newPayroll);
    if ((newPayroll || needsUpdate) && !CatchUp(next, needsUpdate, waiting)) return false;
    Terminal().CheckScript();
    const host::Payrolls late = host::LateNeverSent();
    if (late.empty()) return true;
    // The Send Center asks about a late payroll, but does not see one that is too old for the service.
    const DateType32 oldest = late.begin()->first;
    if (!Terminal().IsAnybodyThere() || oldest < PSGetLastValidServiceDate()) return Renew(late);
    std::cout << "The payroll of " << DayText(oldest) << " is late. Unless you confirm that date, it is dated "
              << DayText(host::SoonestPayDate())
              << " and sent, also after Cancel.\nTo send nothing, press Ctrl-C in the window that follows.\n";
    return true;
}

// --- the send

// Whoever pays by hand what the service has got would pay it twice.
void PrintMayHavePaid(Next next) {
    std::cout << "The payroll service may have the payroll that waits, since the response to its send was lost. Do not "
                 "pay it in another way, but "
              << Repetition(next) << ": it is paid only once.\n";
}

// A late payroll is recreated if the user declines to send it as it is, or if its deposits are too old. A user who
// cancels leaves it unchanged, and sends nothing else either.
host::SendReport SendOrRenew(bool mayRepeat = false) {
    Terminal().CancelWorkWithQuestions(); // the exchange can ask for an account that the service's changes name
    const host::SendReport result = host::SendPayroll(TextPrinter(mayRepeat), IsCancelled);
    if (result.heldBack != host::HeldBack::TooLate || IsCancelled()) return result;
    const host::Payrolls late = host::LateNeverSent();
    if (late.empty()) return result;
    return Renew(late) ? host::SendPayroll(TextPrinter(), IsCancelled) : host::SendReport();
}

// Returns false when the company has left its payroll service since `waiting` was read, and tells the user.
bool StillHasService(const host::WaitingDeposits& waiting) {
    const ReadWatch reads;
    if (host::CanSend()) return true;
    if (reads.Failed()) throw ReadFailure("The company's payroll service");
    PrintServiceLeft(waiting);
    return false;
}

// Whether what waits can go with the new payroll. Then a company that pays its employees itself can also do so while
// the service is away. But the new payroll has checks in place of unpaid deposits, so those that wait are sent first.
// An exchange also comes first if a deposit was sent and this file has no withdrawal for it: if the response was lost,
// the next one brings it.
bool CanWaitForNewPayroll() {
    return !AnyServiceIsInUse() && host::ReadWaitingDeposits().toPay.empty() && host::UnpaidDeposits().empty();
}

// Whether payroll waits to be sent. If none does, the data that goes in batches is marked first.
bool HasPayrollToSend() {
    if (host::PayrollWaits()) return true;
    host::MarkNextBatches();
    return host::PayrollWaits();
}

// Whether they went shows in their status; the Send Center's result is that of the payroll.
Result SendVendorPayments() {
    const host::SendReport result = SendOrRenew();
    PrintObstacle(result);
    return {Outcome::NothingWaited, result.vendorsEnded};
}

// Whether the next payroll pays a period again whose deposits were voided too late. Tells the user.
bool ReportPaidAgain(const std::vector<host::UnpaidDeposit>& voidedTooLate, Next next) {
    const auto isPaidAgain = [](const host::UnpaidDeposit& deposit) { return host::IsPaidAgain(deposit.date); };
    if (std::ranges::none_of(voidedTooLate, isPaidAgain)) return false;
    std::cout << "All paychecks of that payroll are void, so the next payroll pays the same period again. If "
                 "nobody is to get that money twice, settle it first."
              << (next == Next::NewPayroll ? " Then run this step again.\n" : "\n");
    return true;
}

// `waiting` was read before anything that can end the service.
Result SendWaitingPayroll(Next next, bool mayRepeat, host::WaitingDeposits& waiting) {
    const ReadWatch reads;
    const bool hadTaxService = TaxServiceIsActive();
    const std::vector<host::UnpaidDeposit> voidedTooLate = host::DepositsVoidedTooLate();
    const host::SendReport result = SendOrRenew(mayRepeat);
    const bool taxServiceBegan = !hadTaxService && TaxServiceIsActive(); // the library has told the user
    const bool allSent = result.sent && !ExistPaychecksToSend();
    if (reads.Failed()) throw ReadFailure("What waits to be sent");
    if (result.sent) PrintVoidedTooLate(voidedTooLate);
    if (allSent) {
        const bool stops = ReportPaidAgain(voidedTooLate, next) && next == Next::NewPayroll;
        return {stops ? Outcome::Failed : Outcome::Sent, result.vendorsEnded};
    }
    waiting.LeaveOutKnown(result.reported);
    if (!StillHasService(waiting)) return {Outcome::Failed};
    PrintObstacle(result);
    if (result.sent) std::cout << "Some paychecks were left out or changed during the send. Send again.\n";
    else if (result.status == PSStatSuccessWithText && !taxServiceBegan) PrintCheckFirst(Repetition(next));
    if (host::ServiceMayHavePaid()) PrintMayHavePaid(next);
    else std::cout << "The payroll still waits to be sent.\n";
    return {Outcome::Failed, result.vendorsEnded};
}

// Returns the outcome of the payroll. Vendor payments are sent with it, or alone if no new payroll follows.
Result Send(Next next) {
    const bool mayRepeat = host::ServiceMayHavePaid();
    host::WaitingDeposits waiting = host::ReadWaitingDeposits();
    const bool prepared = Prepare(next, waiting);
    const bool hasService = StillHasService(waiting);
    if (!hasService || !prepared) {
        std::cout << "Nothing was sent.\n";
        if (hasService && host::ServiceMayHavePaid()) PrintMayHavePaid(next);
        return {Outcome::Failed};
    }
    if (next == Next::NewPayroll && CanWaitForNewPayroll()) return {Outcome::NothingWaited};
    if (HasPayrollToSend()) return SendWaitingPayroll(next, mayRepeat, waiting);
    if (next == Next::Nothing && host::VendorPaymentsWait()) return SendVendorPayments();
    return {Outcome::NothingWaited};
}

// --- exchanges without the Send Center

// The library shows nothing when an exchange fails in the background.
void PrintSilentFailure(const char* what, const std::string& advice) {
    std::cout << what << " failed. ";
    if (!CompanyFile::LastError().empty()) std::cout << CompanyFile::LastError() << "\n";
    else std::cout << advice << "; the reason is in " << state::Folder() << "/payroll.log.\n";
}

// Runs a background command. Its result does not show every write that failed, such as that of a date.
bool Upload(const CCommandAndArgs& command, const std::string& company) {
    const bool succeeded = SUCCEEDED(ExecuteCommand(command)) && CompanyFile::LastError().empty();
    Terminal().EndLine();
    if (succeeded) return true;
    VXPLock lock; // while another user has it, an upload fails and shows nothing
    LockReturnInfoType refusal;
    if (!lock.LockFeature(&refusal, /*warnUser=*/false) && refusal.lockStatus == RECORD_IN_USE) {
        PrintObstacle({.heldBack = host::HeldBack::OtherUser});
    } else { // without the PIN, an upload gets no changes that another copy of the company file has made
        PrintSilentFailure("The upload", "Run ./run update " + company + ", then ./run send " + company);
    }
    return false;
}

Outcome SendUsageData(const std::string& company) {
    if (!Upload({"vxw:process_payroll_usage_data", "sendUsageData=true"}, company)) return Outcome::Failed;
    if (host::OnlyUsageDataWaits()) return Outcome::NothingWaited;
    std::cout << "The checks were reported to the payroll service as usage data.\n";
    return Outcome::Sent;
}

// An update can still report that a service has begun. To a company without one it lists nothing that another copy has
// sent, and the copy counts as up to date afterwards.
bool UpdateWithoutSendCenter() {
    const bool isOutdated = OtherCopyHasNewerPaychecks();
    const bool updated = PSSendUpdateRequestOnly(false, false, false);
    Terminal().EndLine();
    if (!updated) PrintSilentFailure("The update", "Try again");
    if (updated && isOutdated && !host::CanSend()) {
        std::cout << "Another copy of this company file has sent payroll that no update brings here. Keep new "
                     "paychecks for periods that the payroll service has paid, but do not hand them out.\n\n";
    }
    return updated;
}

bool UsesSendCenter() { return host::CanSend() && !host::UploadsInBackground() && !host::OnlyReportsUsage(); }

int UploadNextBatch(const Connection& connection, const std::string& company) {
    if (!Upload({"vxw:process_payroll_nondd_data", ""}, company)) return 1;
    std::cout << "This company uploads its payroll in the background, a batch at a time.\n";
    PrintHoldings(connection);
    const bool tooOld = ReportTooOld(company);
    const bool heldBack = ReportHeldBackDeposits();
    const std::int32_t left = host::PaychecksNotUploaded();
    if (left == 0) std::cout << (tooOld || heldBack ? "\nEverything else is sent.\n" : "\nAll is sent.\n");
    else std::cout << "\n" << left << " paychecks are left. ./run send " << company << " uploads the next batch.\n";
    return 0;
}

// --- the report

// For a send that has not failed: prints what the service has got and what is left. Returns the exit code.
int ReportResult(const Connection& connection, const std::string& company, const Result& sent, bool vendorsWaited) {
    const bool anythingWaited = sent.payroll == Outcome::Sent || vendorsWaited;
    const bool heldBack = ReportHeldBackDeposits();
    if (!anythingWaited && !heldBack) PrintNothingToSend(company);
    PrintHoldings(connection);
    if (vendorsWaited) ShowVendorChecks(connection);
    const bool vendorsLeft = ReportWaitingVendorPayments(company, sent.vendorsEnded);
    const bool unmarked = ReportUnmarkedPayroll();
    if (!unmarked && sent.payroll == Outcome::Sent && host::NewestPayDate() < GetOnTaxServiceDate()) {
        std::cout << "\n";
        PrintWhoPaysTaxes();
    }
    ReportPendingTaxService(company);
    const bool tooOld = ReportTooOld(company);
    if (ReportUnpaidDeposits(company) || vendorsLeft) return 1;
    if (!anythingWaited) return 0;
    if (PaycheckManagement::HistoricalPaychecksMarking::HasBegunAndIsUnfinished()) {
        std::cout << "\nWhat waited is sent. Earlier paychecks are uploaded in batches; ./run send " << company
                  << " looks for the next one.\n";
    } else {
        const bool voidsLeft = !host::WaitingVendorPayments().empty(); // which only vendor deposits could send
        std::cout << (unmarked || tooOld || voidsLeft || heldBack ? "\nEverything else is sent.\n"
                                                                  : "\nAll is sent.\n");
    }
    return 0;
}

} // namespace

int SendWaiting(const Connection& connection, const std::string& company) {
    if (WaitsForSignUp(company)) return 1;
    if (host::UploadsInBackground()) return UploadNextBatch(connection, company);
    if (!host::CanSend()) {
        std::cout << "Nothing can be sent: the company has no payroll service that takes its payroll. Enrol it first: "
                  << EnrolCommand(company) << "\n";
        ReportHeldBackDeposits();
        return 1;
    }
    // A restored backup may know nothing of the services that the company has by now.
    if (host::OnlyReportsUsage() && IsPSTokenOutOfSynch() && !UpdateWithoutSendCenter()) return 1;
    const bool vendorsWaited = host::VendorPaymentsWait();
    Result sent = host::OnlyReportsUsage() ? Result{Outcome::NothingWaited} : Send(Next::Nothing);
    if (sent.payroll == Outcome::NothingWaited && host::OnlyUsageDataWaits()) sent.payroll = SendUsageData(company);
    if (sent.payroll == Outcome::Failed) {
        if (vendorsWaited) ShowVendorChecks(connection); // they can have gone without the payroll
        ReportWaitingVendorPayments(company, sent.vendorsEnded);
        return 1;
    }
    return ReportResult(connection, company, sent, vendorsWaited);
}

bool SendEarlierPayroll() {
    // Only an update shows that a deposit whose response was lost has not arrived, so that a check can replace it, and
    // what the service has paid since a backup was made that is now restored.
    const bool isOutdated = OtherCopyHasNewerPaychecks();
    const bool needsUpdate = !host::SendsDeposits() && (isOutdated || host::ServiceMayHavePaid());
    const bool isUpdated = !needsUpdate || UpdateWithoutSendCenter();
    if (!isUpdated && isOutdated && !host::UploadsInBackground()) return false; // it could pay a period again
    if (!UsesSendCenter()) return isUpdated || GoesOnWithoutUpdate();
    const Outcome outcome = Send(Next::NewPayroll).payroll;
    if (outcome == Outcome::Sent)
        std::cout << (host::VendorPaymentsWait() ? "The earlier payroll" : "What waited") << " is sent.\n\n";
    return outcome != Outcome::Failed;
}

void ServeSendCommand(const std::string& company) {
    SetHostCommand("vxw:update_service", [company](const CArguments&, const VXCommandMap*) {
        std::optional<Connection> own;
        if (!Connection::Current()) own.emplace();
        Terminal().SupplyPin(Connection::Pin());
        return SendWaiting(*Connection::Current(), company) == 0 ? S_OK : E_FAIL;
    });
}

int SendNewest(const Arguments&, const std::string& company) {
    const state::Session session(company);
    RequireEnrolment(company);
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin());
    return SendWaiting(connection, company);
}

int UpdateFromService(const Arguments&, const std::string& company) {
    const state::Session session(company);
    RequireEnrolment(company);
    const Connection connection;
    const std::string pin = Connection::Pin();
    if (isatty(STDIN_FILENO) != 0) Terminal().HintPin("stored in " + Connection::PinPath());
    else Terminal().SupplyPin(pin);
    if (!UsesSendCenter()) {
        if (!UpdateWithoutSendCenter()) return 1;
        if (!UsesSendCenter()) {
            std::cout << "The company is up to date with the payroll service.\n";
            return 0;
        }
        Terminal().SupplyPin(pin); // a service has begun, and only the Send Center gets its payroll data
    }
    host::WaitingDeposits waiting = host::ReadWaitingDeposits();
    const host::MissingPayrollWatch missing;
    const host::SendReport result = Update();
    waiting.LeaveOutKnown(result.reported);
    if (result.lacksPayroll || missing.ServiceHadMore()) PrintServiceHadMorePayroll("go on");
    if (result.updated && result.responses.empty()) std::cout << "The payroll service reports no changes.\n";
    StillHasService(waiting);
    return result.updated ? 0 : 1;
}
