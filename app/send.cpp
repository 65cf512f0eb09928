// The main job: the newest payroll goes to the payroll service.
#include "app/commands.h"
#include "app/connection.h"
#include "app/host/sendcenter.h"
#include "app/latepayroll.h"
#include "app/paydates.h"
#include "app/send.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/hostbase/money.h"
#include "include/foundation/psmark.h"
#include "include/service/behaviours.h"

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

// Texts of the Send Center, one after the other, each with an empty line behind it.
class Report {
public:
    void Show(const host::SendReport::Text& text) {
        Terminal().EndLine();
        std::cout << text.summary << "\n" << Fresh(text.detail) << "\n\n";
        last_ = text.detail;
    }

private:
    // A confirmation ends with all that was sent, which stands above it already.
    std::string_view Fresh(std::string_view text) const {
        const auto [end, other] = std::mismatch(text.rbegin(), text.rend(), last_.rbegin(), last_.rend());
        text = text.substr(0, static_cast<std::size_t>(text.rend() - end));
        text.remove_prefix(std::min(text.find_first_not_of('\n'), text.size()));
        return text.substr(0, text.find_last_not_of('\n') + 1);
    }

    std::string last_;
};

void TellNothingWaits() {
    const DateType32 newest = NewestPayDate();
    std::cout << "There is nothing to send.";
    if (!newest.IsZero() && newest < GetSystemDate()) {
        std::cout << " The newest payroll was that of " << DateToString(newest, 2).str()
                  << "; ./run pay writes the next one.";
    }
    std::cout << "\n";
}

}

int SendWaiting(const Connection& connection) {
    if (!EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadPayrollData()) {
        std::cout << "Nothing can be sent: the company has no payroll service that takes its payroll.\n";
        return 1;
    }
    if (!host::PayrollWaits()) {
        TellNothingWaits();
        ShowHoldings(connection);
        return 0;
    }
    Report report;
    const bool sent = host::SendPayroll([&](const auto& text) { report.Show(text); }).sent;
    if (!sent || ExistPaychecksToSend()) {
        std::cout << "The payroll still waits to be sent.\n"; // the service may have it when only its answer got lost
        return 1;
    }
    ShowHoldings(connection);
    std::cout << "\nAll is sent.\n";
    return 0;
}

int SendNewest(const Words& arguments) {
    if (arguments.size() > 1) throw UsageError("send takes one company at most.");
    const state::Session session(arguments.empty() ? "bakery" : arguments.front());
    const Connection connection;
    Terminal().AnswerAlone(Connection::Pin());
    return RenewLatePayroll() ? SendWaiting(connection) : 1;
}

int UpdateFromService(const Words& arguments) {
    if (arguments.size() > 1) throw UsageError("update takes one company at most.");
    const state::Session session(arguments.empty() ? "bakery" : arguments.front());
    const Connection connection;
    Connection::Pin();
    Terminal().HintPin("it stands in " + Connection::PinPath());
    return PSSendUpdateRequestOnly(false, false, false) ? 0 : 1;
}
