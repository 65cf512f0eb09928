// The main job: the newest payroll goes to the payroll service.
#include "app/send.h"
#include "app/commands.h"
#include "app/connection.h"
#include "app/deposits.h"
#include "app/enrol.h"
#include "app/host/sendcenter.h"
#include "app/latepayroll.h"
#include "app/paycheckquery.h"
#include "app/paydates.h"
#include "app/payvendors.h"
#include "app/signup.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "exchange/psqueue.h"
#include "foundation/payrollstatus.h"
#include "foundation/psdates.h"
#include "foundation/psidshared.h"
#include "foundation/waitingpaychecks.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/money.h"
#include "host/journalengine/views.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/windows/results.h"
#include "service/behaviours.h"
#include "service/servicestates.h"
#include "sync/historicalpaychecksmarking.h"
#include "sync/nonddhelper.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <iostream>
#include <string_view>

namespace {

std::string Dollars(std::int64_t cents) { return Money2Str(BalFromCents(cents)); }

void ShowHoldings(const Connection& connection) {
    const auto held = connection.Holdings();
    if (!held) return;
    std::cout << "\nThe payroll service now holds\n";
    const auto line = [](const char* what, const std::string& value) {
        std::printf("  %-24s %12s\n", what, value.c_str());
    };
    line("people", std::to_string(held->people.size()));
    line("payroll items", std::to_string(held->items.size()));
    line("paychecks", std::to_string(held->paychecks.size()));
    line("paid by check", Dollars(held->NetPay()));
    line("paid by direct deposit", Dollars(held->Deposited()));
    line("paid in all", Dollars(held->NetPay() + held->Deposited()));
}

// Prints the Send Center's texts, each followed by an empty line.
class Report {
public:
    void Show(const host::SendReport::Text& text) {
        Terminal().EndLine();
        const std::string_view detail =
            Trimmed(text.kind == text.Confirmation ? Fresh(Trimmed(text.detail)) : text.detail);
        std::cout << text.summary << "\n" << detail << (detail.empty() ? "\n" : "\n\n");
        if (text.kind == text.Request) m_request = Trimmed(WithoutVendorPayments(text.detail));
    }

private:
    // Drops the end of a confirmation, which repeats the request text printed before it.
    std::string_view Fresh(std::string_view text) const {
        const auto [end, other] = std::mismatch(text.rbegin(), text.rend(), m_request.rbegin(), m_request.rend());
        return text.substr(0, static_cast<std::size_t>(text.rend() - end));
    }

    // A request lists the vendor payments after its last separator, and the payroll's confirmation leaves them out.
    static std::string_view WithoutVendorPayments(std::string_view request) {
        constexpr std::string_view separatorEnd = "--------------------\n";
        const std::size_t last = request.rfind(separatorEnd);
        return last == request.npos ? request : request.substr(0, last + separatorEnd.size());
    }

    static std::string_view Trimmed(std::string_view text) {
        text.remove_prefix(std::min(text.find_first_not_of('\n'), text.size()));
        return text.substr(0, text.find_last_not_of('\n') + 1);
    }

    std::string m_request;
};

bool CanSend() { return EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadPayrollData(); }

// The command that writes the company's next payroll.
std::string PayCommand(const std::string& company) { return "./run pay " + company; }

// --- the send

void PrintWhyHeldBack(host::HeldBack reason) {
    switch (reason) {
    case host::HeldBack::No: break;
    case host::HeldBack::OtherUser:
        std::cout << "Another user is sending or changing this company's payroll. Try again when they are done.\n";
        break;
    case host::HeldBack::NotPrepared:
        std::cout
            << "The exchange could not be prepared: records are in use or unreadable, or no bank account is chosen "
               "for the payroll service. Try again when no other user has the company open.\n";
        break;
    case host::HeldBack::TooLate:
        const Payrolls unanswered = LateUnanswered();
        if (unanswered.empty())
            std::cout << "It is too late for the date of a payment that waits. Send again to give it a later date.\n";
        for (const auto& [date, paychecks] : unanswered) {
            std::cout << paychecks.size() << " paychecks of " << DateToString(date, FourDigitYear).str()
                      << " are held back. The response to their send was lost, the payroll service does not report "
                         "whether it has them, and it is now too late for that date.\n"
                         "Do not pay them in another way. Send again and confirm the late payroll: the payroll "
                         "service pays each paycheck only once.\n";
        }
        break;
    }
}

// The program supplies the stored PIN, so trying again does not help.
void PrintHowToResetPin(const host::SendReport& result) {
    if (result.status != PSStatSignOnRefused) return;
    std::cout << "If the right PIN is no longer in " << Connection::PinPath()
              << ", ./run page reset-pin with the company's name lets the next sign-on set a new one.\n";
}

// Gets the service's changes and prints their report.
host::SendReport Update() {
    Report report;
    host::SendReport result = host::GetUpdate([&](const auto& text) { report.Show(text); });
    PrintWhyHeldBack(result.heldBack);
    PrintHowToResetPin(result);
    return result;
}

std::int64_t PaycheckCount() {
    DQEWrapper query = rows::Select(RowKind::Paychecks, {Col::Transaction});
    std::int64_t count = 0;
    for (bool row = rows::Run(query); row; row = query.Next()) ++count;
    return count;
}

void PrintServiceHadMorePaychecks() {
    std::cout << "The payroll service had payroll that this company file lacked, as happens with a restored backup. "
                 "Check that nobody would be paid twice, then run this step again.\n";
}

// Gets the service's changes. Returns false if that failed, or if the user should look at them first.
bool CatchUp() {
    const std::int64_t paychecks = PaycheckCount();
    const std::uint32_t nextId = host::NextPaycheckId();
    const ReadWatch reads;
    const bool updated = Update().updated;
    if (reads.Failed()) throw ReadFailure("What waits to be sent");
    if (!updated) return false;
    // Without the tax service the missing paychecks are reported, but not added.
    const bool reported = HasDirectDepositOnly() && GetPPayrollDynPrefs()->GetServerNextPayCheckID() > nextId;
    if (!reported && PaycheckCount() == paychecks) return true;
    PrintServiceHadMorePaychecks();
    return false;
}

enum class Next : std::uint8_t { Nothing, NewPayroll }; // what follows the send

// Prints the reason and returns false if nothing may be sent.
bool Prepare(Next next) {
    // Only an update reveals whether the service has paid a late payroll, or the period of the next one.
    const bool late = !LateNeverSent().empty() || !LateUnanswered().empty();
    const bool paysNextPeriod = next == Next::NewPayroll && AnyServiceIsInUse();
    if ((late || paysNextPeriod || IsPSTokenOutOfSynch()) && !CatchUp()) return false;
    Terminal().CheckScript();
    const Payrolls renewable = LateNeverSent();
    if (renewable.empty()) return true;
    // The Send Center asks about a late payroll, but does not see one that is too old for the service.
    const DateType32 oldest = renewable.begin()->first;
    if (!Terminal().IsAnybodyThere() || oldest < PSGetLastValidServiceDate()) return RenewPayrolls(renewable);
    std::cout << "The payroll of " << DateToString(oldest, FourDigitYear).str()
              << " is late. Unless you confirm that date, it is dated "
              << DateToString(SoonestPayDate(), FourDigitYear).str()
              << " and sent, also after Cancel.\nTo send nothing, press Ctrl-C in the window that follows.\n";
    return true;
}

// A late payroll is recreated if the user declines to send it as it is, or if its deposits are too old. Ctrl-C and
// the end of the input leave it unchanged.
host::SendReport SendOrRenew() {
    Report report;
    const auto show = [&](const auto& text) { report.Show(text); };
    const host::SendReport result = host::SendPayroll(show);
    if (result.heldBack != host::HeldBack::TooLate) return result;
    if (terminal::EverInterrupted() || Terminal().HasLeftUnanswered()) return result;
    Terminal().CheckScript();
    const Payrolls late = LateNeverSent();
    if (late.empty()) return result;
    return RenewPayrolls(late) ? host::SendPayroll(show) : host::SendReport();
}

enum class Outcome : std::uint8_t { NothingWaited, Sent, Failed };

// Returns false when the company has left its payroll service since `waiting` was read, and tells the user.
bool StillHasService(const std::vector<UnpaidDeposit>& waiting) {
    const ReadWatch reads;
    if (CanSend()) return true;
    if (reads.Failed()) throw ReadFailure("The company's payroll service");
    ReportServiceLeft(waiting);
    return false;
}

// Whether they went shows in their status afterwards; the Send Center's result is that of the payroll.
void SendVendorPaymentsAlone() {
    const host::SendReport result = SendOrRenew();
    PrintWhyHeldBack(result.heldBack);
    PrintHowToResetPin(result);
}

// Returns the outcome of the payroll. Vendor payments are sent with it, or alone if no new payroll follows.
Outcome Send(Next next) {
    const std::vector<UnpaidDeposit> waiting = WaitingDeposits();
    const bool prepared = Prepare(next);
    if (!StillHasService(waiting) || !prepared) {
        std::cout << "Nothing was sent.\n";
        return Outcome::Failed;
    }
    if (!host::PayrollWaits()) {
        host::MarkNextBatches();
        if (!host::PayrollWaits()) {
            if (next == Next::Nothing && VendorPaymentsWait()) SendVendorPaymentsAlone();
            return Outcome::NothingWaited;
        }
    }
    const ReadWatch reads;
    const bool hadTaxService = TaxServiceIsActive();
    const host::SendReport result = SendOrRenew();
    const bool taxServiceBegan = !hadTaxService && TaxServiceIsActive(); // the library has told the user
    const bool allSent = result.sent && !ExistPaychecksToSend();
    if (reads.Failed()) throw ReadFailure("What waits to be sent");
    if (allSent) return Outcome::Sent;
    if (!StillHasService(waiting)) return Outcome::Failed;
    PrintWhyHeldBack(result.heldBack);
    PrintHowToResetPin(result);
    if (result.sent) std::cout << "Some paychecks were left out or changed during the send. Send again.\n";
    if (!result.sent && result.status == PSStatSuccessWithText && !taxServiceBegan) PrintServiceHadMorePaychecks();
    std::cout << "The payroll still waits to be sent.\n"; // the service may have it if only its response was lost
    return Outcome::Failed;
}

// --- what is left after a send

void PrintNothingToSend(const std::string& company) {
    const DateType32 newest = NewestPayDate();
    std::cout << "There is nothing to send.";
    if (!newest.IsZero() && newest < GetSystemDate()) {
        std::cout << " The newest payroll was that of " << DateToString(newest, FourDigitYear).str() << "; "
                  << PayCommand(company) << " writes the next one.";
    }
    std::cout << "\n";
}

// Returns whether the newest payroll is one that the service was never meant to get.
bool ReportUnmarkedPayroll(const std::string& company) {
    const DateType32 newest = NewestPayDate();
    DQEWrapper query = rows::Select(RowKind::Paychecks, {Col::ServiceId});
    query.SetStatement(Col::Date, SelectOp::Equal, newest);
    std::int32_t count = 0;
    for (bool row = rows::Run(query); row; row = query.Next(), ++count) {
        if (query.GetInt(0) != 0) return false;
    }
    if (count == 0) return false;
    std::cout << "\nThe " << count << " paychecks of " << DateToString(newest, FourDigitYear).str()
              << " are not sent: ";
    if (TaxServiceIsActive() || EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudData()) {
        std::cout << "they were written before the company began to send its payroll. " << PayCommand(company)
                  << " writes a payroll that is sent.\n";
    } else {
        std::cout << "without the tax service, only new paychecks with a direct deposit are sent.\n";
    }
    return true;
}

// Returns whether any paycheck waits that no send will take.
bool ReportTooOld(const std::string& company) {
    DQEWrapper query = rows::Select(RowKind::Paychecks, {Col::Transaction});
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(Col::EffectiveDate, SelectOp::Less, PSGetLastValidServiceDate());
    query.SetExistsOnly();
    if (!rows::Run(query)) return false;
    std::cout << "\nPaychecks or voids dated before " << DateToString(PSGetLastValidServiceDate(), FourDigitYear).str()
              << " wait, but are too old for the payroll service. Tell the service yourself; then ./run verify "
              << company << " takes them out of the send.\n";
    return true;
}

// Returns whether there are any.
bool ReportUnpaidDeposits(const std::string& company) {
    const std::vector<UnpaidDeposit> unpaid = UnpaidDeposits();
    if (unpaid.empty()) return false;
    std::cout << "\nThese direct deposits were not paid, because the company's direct deposit has ended\n";
    ShowDeposits(unpaid);
    std::cout << PayCommand(company) << " writes checks in their place, along with the next payroll.\n";
    return true;
}

// --- a company without a Send Center

// The upload takes no paychecks of earlier years.
std::int32_t PaychecksNotUploaded() {
    DQEWrapper query = rows::Select(RowKind::Paychecks, {});
    query.SetSelect(Col::Transaction, DQE::Count);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    query.SetStatement(Col::OnlineState, SelectOp::NotEqual, ONLINE_SENT);
    query.SetStatement(Col::Date, SelectOp::AtLeast, DateType32(1, 1, GetSystemDate().GetFullYear() - 1));
    return rows::Run(query) ? query.GetInt(0) : 0;
}

// The library shows nothing when an exchange fails in the background.
void PrintSilentFailure(const char* what) {
    std::cout << what << " failed. ";
    if (!CompanyFile::LastError().empty()) std::cout << CompanyFile::LastError() << "\n";
    else std::cout << "Try again; the reason is in " << state::Folder() << "/payroll.log.\n";
}

// Runs a background command. Its result does not show every write that failed, such as that of its progress.
bool Upload(const CCommandAndArgs& command) {
    const bool succeeded = SUCCEEDED(ExecuteCommand(command)) && CompanyFile::LastError().empty();
    Terminal().EndLine();
    if (!succeeded) PrintSilentFailure("The upload");
    return succeeded;
}

// With direct deposit alone, the Send Center does not take a payroll that consists of checks.
bool OnlyUsageDataWaits() {
    return EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadUsageData() &&
           PayrollStatus::GetPaychecksMarkedToSend() > 0 && !ExistPaychecksToSend();
}

Outcome SendUsageData() {
    if (!Upload({"vxw:process_payroll_usage_data", "sendUsageData=true"})) return Outcome::Failed;
    if (OnlyUsageDataWaits()) return Outcome::NothingWaited;
    std::cout << "The checks were reported to the payroll service as usage data.\n";
    return Outcome::Sent;
}

// An update can still report that a service has begun.
int UpdateWithoutSendCenter() {
    const bool updated = PSSendUpdateRequestOnly(false, false, false);
    Terminal().EndLine();
    if (updated) std::cout << "The company is up to date with the payroll service.\n";
    else PrintSilentFailure("The update");
    return updated ? 0 : 1;
}

int UploadNextBatch(const Connection& connection, const std::string& company) {
    if (!Upload({"vxw:process_payroll_nondd_data", ""})) return 1;
    std::cout << "This company uploads its payroll in the background, a batch at a time.\n";
    ShowHoldings(connection);
    const std::int32_t left = PaychecksNotUploaded();
    if (left == 0) std::cout << "\nAll is sent.\n";
    else std::cout << "\n" << left << " paychecks are left. ./run send " << company << " uploads the next batch.\n";
    return 0;
}

} // namespace

bool UploadsInBackground() {
    return NonDDHelper::GetInstance().GetNonDDEligibilityStatus() &&
           !EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudData();
}

int SendWaiting(const Connection& connection, const std::string& company) {
    if (WaitsForSignUp(company)) return 1;
    if (UploadsInBackground()) return UploadNextBatch(connection, company);
    if (!CanSend()) {
        std::cout << "Nothing can be sent: the company has no payroll service that takes its payroll.\n";
        return 1;
    }
    const bool vendorsWaited = VendorPaymentsWait();
    Outcome outcome = Send(Next::Nothing);
    if (outcome == Outcome::NothingWaited && OnlyUsageDataWaits()) outcome = SendUsageData();
    if (outcome == Outcome::NothingWaited && !vendorsWaited) PrintNothingToSend(company);
    if (outcome != Outcome::Failed) ShowHoldings(connection);
    if (vendorsWaited) ShowVendorChecks(connection);
    const bool vendorsLeft = ReportWaitingVendorPayments(company);
    if (outcome == Outcome::Failed) return 1;
    const bool unmarked = ReportUnmarkedPayroll(company);
    const bool tooOld = ReportTooOld(company);
    if (ReportUnpaidDeposits(company) || vendorsLeft) return 1;
    if (outcome != Outcome::Sent && !vendorsWaited) return 0;
    if (PaycheckManagement::HistoricalPaychecksMarking::HasBegunAndIsUnfinished()) {
        std::cout << "\nWhat waited is sent. Earlier paychecks are uploaded in batches; ./run send " << company
                  << " looks for the next one.\n";
    } else {
        std::cout << (unmarked || tooOld ? "\nEverything else is sent.\n" : "\nAll is sent.\n");
    }
    return 0;
}

bool SendEarlierPayroll() {
    if (!CanSend() || UploadsInBackground()) return true;
    const Outcome outcome = Send(Next::NewPayroll);
    if (outcome == Outcome::Sent)
        std::cout << (VendorPaymentsWait() ? "The earlier payroll" : "What waited")
                  << " is sent. The new payroll follows.\n\n";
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

int SendNewest(const Arguments& arguments) {
    if (arguments.size() > 1) throw UsageError("send takes one company at most.");
    const std::string company = arguments.empty() ? "bakery" : arguments.front();
    const state::Session session(company);
    RequireEnrolment(company);
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin());
    return SendWaiting(connection, company);
}

int UpdateFromService(const Arguments& arguments) {
    if (arguments.size() > 1) throw UsageError("update takes one company at most.");
    const std::string company = arguments.empty() ? "bakery" : arguments.front();
    const state::Session session(company);
    RequireEnrolment(company);
    const Connection connection;
    const std::string pin = Connection::Pin();
    if (isatty(STDIN_FILENO) != 0) Terminal().HintPin("stored in " + Connection::PinPath());
    else Terminal().SupplyPin(pin);
    if (!CanSend() || UploadsInBackground()) return UpdateWithoutSendCenter();
    const std::vector<UnpaidDeposit> waiting = WaitingDeposits();
    const host::SendReport result = Update();
    if (result.updated && result.responses.empty()) std::cout << "The payroll service reports no changes.\n";
    StillHasService(waiting);
    return result.updated ? 0 : 1;
}
