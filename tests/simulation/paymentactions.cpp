// The actions that pay vendors, pay taxes and file forms.
#include "app/example/vendors.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/filingbridge/efexml.h"
#include "host/journalengine/records.h"
#include "host/postings/transaction.h"
#include "host/windows/http.h"
#include "resources/forms.h"
#include "tests/simulation/actions.h"
#include "tests/simulation/failures.h"

#include <map>
#include <memory>
#include <stdexcept>

namespace {

using std::to_string;

const std::string livePayments =
    "SELECT rec FROM trans WHERE vendorDirectDeposit AND NOT isVoid AND "
    "directDepositStatus <> " +
    to_string(VendorDepositFeeCheck);
const std::string vendorAndTaxChecks = "SELECT rec FROM trans WHERE (vendorDirectDeposit OR efpServerId)";
// An exchange is most likely to concern the newest records.
const std::string newest = " ORDER BY rec DESC LIMIT ";

std::string VoidPayment(std::uint32_t record) {
    static const std::map<host::VendorVoid, const char*> outcomes{
        {host::VendorVoid::Done, "done"},
        {host::VendorVoid::AlreadyVoid, "void already"},
        {host::VendorVoid::NoPayment, "no payment"},
        {host::VendorVoid::InUse, "in use"},
        {host::VendorVoid::Failed, "failed"}};
    return outcomes.at(host::VoidVendorPayment(record)) + (": voided vendor payment " + to_string(record));
}

} // namespace

void Actions::AnswerPaymentForms() {
    m_desk.OnForm(form::LateVendorPayment::Id, [](FormDriver& form) {
        form.Type(form::LateVendorPayment::Answer, "yes");
        form.Press(FormButton::Ok);
    });
    m_desk.OnDialog("agency_sign_in", [this](Values& values) {
        values["user"] = "clerk";
        values["password"] = "heron";
        values["remember"] = Pick(2) ? "1" : "0";
        return true;
    });
    m_desk.OnForm(form::Unanswered::Id, [](FormDriver& form) {
        failures::UserIsAsked();
        form.Press(FormButton::Ok);
    });
}

void Actions::WatchRequests() {
    for (; m_requestsSeen < HttpClient::Sent().size(); ++m_requestsSeen) {
        const std::string& url = HttpClient::Sent()[m_requestsSeen].url;
        if (url.ends_with(vendorPath) || url.ends_with(efexml::path)) failures::RequestPosted();
    }
}

// Keeps a vendor payment, a fee check or a tax payment locked, as an open window would.
std::string Actions::Hold() {
    const std::uint32_t record = PickRecord(vendorAndTaxChecks + newest + (Pick(2) ? "1" : "4"));
    std::unique_ptr<CTransaction> check;
    if (record == 0 || CTransaction::Create(record, nullptr, check) < 0 || !check->AcquireWriteLock())
        return "nothing to lock";
    m_windows.push_back({true, [open = std::shared_ptr(std::move(check))] { return "closed a check's window"; }});
    return "locked check " + to_string(record);
}

// --- vendors

// Some of the dates are too late for the bank, so that a void does not recover the money.
std::string Actions::PayVendor() {
    const auto payments = example::VendorPayments(DateAdd(GetSystemDate(), static_cast<std::int32_t>(Pick(12)) - 2));
    host::NewVendorPayment payment = payments.at(static_cast<std::size_t>(Pick(2)));
    payment.cents = 1 + Pick(900'00);
    const std::uint32_t record = host::WriteVendorPayment(payment);
    return record == 0 ? "failed: no vendor payment" : "done: vendor payment " + to_string(record);
}

std::string Actions::VoidVendorPayment() {
    return VoidPayment(PickRecord(livePayments + newest + (Pick(3) == 0 ? "2" : "12")));
}

std::string Actions::VoidWaitingPayment() {
    return VoidPayment(
        PickRecord(livePayments + " AND directDepositStatus = " + to_string(VendorDepositToSend) + " ORDER BY rec"));
}

// Voids the payments that would hold back all others, today or tomorrow. One whose response was lost holds back none.
std::string Actions::VoidTooOld() {
    constexpr std::int32_t daysToSend = 7;
    std::string outcome = "looked for old payments";
    for (const host::VendorCheck& check : host::WaitingVendorPayments()) {
        if (!check.isVoid && !check.atService && check.date <= DateSub(GetSystemDate(), daysToSend))
            outcome += "; " + VoidPayment(check.record);
    }
    return outcome;
}

// --- taxes

// An exception is how the host layer reports the other user's payroll lock and a failed read.
std::string Actions::WithEFiling(const std::function<host::EFileResult(host::EFiling&)>& work) try {
    using Outcome = host::EFileResult::Outcome;
    static const std::map<Outcome, const char*> outcomes{
        {Outcome::Done, "done: "},
        {Outcome::NotSent, "not sent: "},
        {Outcome::Rejected, "rejected: "},
        {Outcome::Unknown, "unknown: "},
        {Outcome::Incomplete, "incomplete: "}};
    HttpClient::OnWait([this] { WatchRequests(); }); // there is no progress form that would report the request
    host::EFiling filing;
    const host::EFileResult result = work(filing);
    return outcomes.at(result.outcome) + result.reason;
} catch (const std::runtime_error& error) {
    return std::string("stopped: ") + error.what();
}

std::string Actions::PayTax() {
    return WithEFiling([](host::EFiling& filing) { return filing.Pay(nullptr); });
}

// Prefers a form that has not been filed yet. W-2 forms can always be handed over.
std::string Actions::FileForm() {
    const char* name = "W-2";
    bool withPayment = false;
    const std::string outcome = WithEFiling([&](host::EFiling& filing) {
        for (const char* const other : {"940", "941", "NY-1"}) {
            const host::TaxFormKind& form = *host::FindTaxFormKind(other);
            if (Pick(6) != 0 && !host::IsFiled(form, host::PeriodToFile(form))) name = other;
        }
        withPayment = name == std::string("NY-1") && Pick(4) != 0;
        return filing.File(*host::FindTaxFormKind(name), withPayment);
    });
    return outcome + " (" + name + (withPayment ? " with its payment)" : ")");
}

std::string Actions::Synchronise() {
    return WithEFiling([](host::EFiling& filing) { return filing.Synchronise(); });
}

// The responses after the new token come a second time.
std::string Actions::SetTokenBack() {
    return WithEFiling([this](host::EFiling&) {
        const auto token = static_cast<std::uint32_t>(Pick(std::max(GetPPayrollDynPrefs()->GetFPLastToken(), 1u)));
        if (!GetPPayrollDynPrefs()->SetFPLastToken(token)) throw std::logic_error("The token could not be stored.");
        return host::EFileResult{.reason = "token " + to_string(token)};
    });
}
