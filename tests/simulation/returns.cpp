// How a company of a walk leaves all services and comes back, and what its books must show.
#include "host/journalengine/views.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/codes.h"
#include "host/storehost/companyfile.h"
#include "tests/program/printedtotals.h"
#include "tests/simulation/provider.h"
#include "tests/simulation/reader.h"
#include "tests/simulation/support.h"
#include "tests/simulation/walk.h"

#include <array>
#include <cstdlib>
#include <filesystem>
#include <regex>

namespace {

bool IsActive(const std::string& feature, const std::string& status) {
    return std::regex_search(status, std::regex("\n  " + feature + " +ACTIVE"));
}

// In the last confirmation that the program has printed; 0 without one.
std::int64_t LastCents(const std::string& printed, const std::string& label) {
    const std::size_t line = printed.rfind("\n" + label + " ");
    if (line == printed.npos) return 0;
    std::string amount;
    std::istringstream(printed.substr(line + 1 + label.size())) >> amount;
    return CentsOf(amount);
}

} // namespace

using host::LocalService;

// --- leaving

void Walk::LeaveByUpdate() {
    AsProvider([&](LocalService& service) {
        constexpr auto ended = LocalService::Status::Terminated;
        service.SetServices(UserId(), ended, ended);
        return "ends both services";
    });
    Do({"update"});
}

// The service goes on with direct deposit, but the company has to enrol for it again.
void Walk::EndTaxService() {
    AsProvider([&](LocalService& service) {
        m_servicesChanged = true;
        service.SetServices(UserId(), {}, LocalService::Status::Terminated);
        return "ends the tax service";
    });
    Do({"pay"});
}

void Walk::Support(const std::string& work) {
    static const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    const std::string arguments = " " + m_company + " " + m_clerk.today;
    Note("build/test/tests/test_simulation " + std::string(supportOption) + " '" + work + "' state" + arguments);
    const std::string command = program + " " + supportOption + " '" + work + "' " + m_clerk.state + arguments + " >" +
                                m_clerk.state + "/support";
    const bool failed = std::system(command.c_str()) != 0;
    if (std::getenv("SIMULATION_TALKS")) std::cout << std::ifstream(m_clerk.state + "/support").rdbuf() << std::flush;
    if (failed) throw Finding("support", work);
}

// The company learns of it with its next update.
void Walk::TurnDown() {
    AsProvider([&](LocalService& service) {
        m_servicesChanged = true;
        service.SetServices(UserId(), LocalService::Status::Terminated, {});
        return "turns down the application";
    });
    Do({"update"});
}

// The last payroll, if it is still to be paid and the other copy lacks it. The next one must be for the same period.
void Walk::WithdrawPayroll() {
    const std::string paychecks =
        " FROM trans WHERE NOT isVoid AND NOT isDraft AND view = " + std::to_string(TVIEW_PAYCHECK);
    std::int64_t known = m_day.Raw();
    Reader(File() + ".copy").Each("SELECT max(date)" + paychecks, [&](const Reader::Row& row) {
        known = std::max(known, row.Int(0));
    });
    const std::string newest =
        paychecks + " AND date > " + std::to_string(known) + " AND date = (SELECT max(date)" + paychecks + ")";
    for (const std::string& end : m_clerk.Sql("SELECT DISTINCT payPeriodEnd" + newest, m_company))
        m_withdrawn.insert(end);
    // A company that has left its service no longer knows what that has. It keeps a paycheck that is deleted then, and
    // an update brings it back, but the company can tell it of a void when it returns.
    std::set<std::string> held;
    WithService([&](const LocalService& service) {
        for (const std::string& id : Accounts())
            for (const auto& paycheck : service.Holdings(id).paychecks) held.insert(paycheck.uniqueId);
    });
    std::vector<std::pair<std::string, bool>> found; // whether each can be deleted
    Reader(File()).Each("SELECT rec, rec || '-' || timeStamp, payrollServiceID" + newest, [&](const Reader::Row& row) {
        found.emplace_back(row.Text(0), row.Int(2) != 0 || !held.contains(row.Text(1)));
    });
    for (const auto& [paycheck, canBeDeleted] : found) {
        const bool isDeleted = canBeDeleted && Pick(3) != 0 && Do({"delete", paycheck}).code == 0;
        if (!isDeleted) Do({"void", paycheck});
    }
}

// In the application's own windows. The pay stays: nothing protects what the service has paid while the company is
// away.
void Walk::EditPayroll() {
    static constexpr std::array edits{
        "hire", "person", "deduction", "dismiss", "item", "makeitem", "remark", "remark", "delete"};
    constexpr std::int64_t seeds = 100'000;
    SetDay(DateAdd(m_day, 1)); // UserEdits knows the newest value by its time
    Support(std::string(OneOf(edits)) + " " + std::to_string(Pick(seeds)));
    m_edits.Observe(File());
}

void Walk::CancelServices(const char* work) {
    ForgetIds();
    Support(work);
    m_hasLeft = m_servicesChanged = true;
}

void Walk::PauseDeposits() {
    m_servicesChanged = true;
    using Status = LocalService::Status;
    const bool byProvider = Pick(2) != 0;
    for (const auto& [status, name] : {std::pair(Status::Terminated, "TERMINATED"), {Status::Active, "ACTIVE"}}) {
        if (byProvider) {
            AsProvider([&](LocalService& service) {
                service.SetServices(UserId(), status, {});
                return std::string("direct deposit is now ") + name;
            });
            Do({"update"});
        } else {
            Do({"feature", "DD", name});
        }
        if (status == Status::Active) continue;
        if (Pick(2)) WithdrawPayroll();
        Do({"pay"});
    }
}

// --- coming back, to both services

bool Walk::HasBothServices() const {
    const std::string status = Status();
    return IsActive("DD", status) && IsActive("TFP", status);
}

Outcome Walk::EnrolByPages() {
    Outcome last;
    for (const char* const service : {"direct-deposit", "tax-service"}) {
        last = Do({"enrol", service});
        if (last.Has("Run this step again")) last = Do({"enrol", service}); // confirms the bank account
    }
    return last;
}

// Without a connection.
void Walk::FailFirstUpload() {
    EnrolByPages();
    SendBalance(noService);
}

// Of a paycheck whose taxes a former tax service has withdrawn. That upload would take over the void without giving
// them back, so it must be refused.
void Walk::VoidBeforeFirstUpload() {
    EnrolByPages();
    static const std::regex returns("\n  DD +ACTIVE[^]*\n  TFP +(APPLIED|VERIFIED)");
    if (!std::regex_search(Status(), returns)) return;
    struct Paycheck {
        std::string number, uniqueId;
        DateType32 date;
    };
    std::vector<Paycheck> taxed;
    const Reader file(File());
    file.Each("ATTACH '" + m_clerk.state + "/service/" + UserId() + ".account' AS service", {});
    file.Each(
        "SELECT rec, paycheck, date FROM trans JOIN taxesWithdrawn ON paycheck = rec || '-' || timeStamp "
        "WHERE NOT isVoid AND onService AND payrollEverSent = 1",
        [&](const Reader::Row& row) {
            taxed.push_back({row.Text(0), row.Text(1), DateType32::FromRaw(static_cast<std::uint32_t>(row.Int(2)))});
        });
    if (taxed.empty()) return;
    const auto [number, uniqueId, date] = OneOf(taxed);
    const auto isVoidAtService = [&] {
        bool isVoid = false;
        WithService([&](const LocalService& service) {
            for (const auto& paycheck : service.Holdings(UserId()).paychecks)
                isVoid |= paycheck.uniqueId == uniqueId && paycheck.voided;
        });
        return isVoid;
    };
    if (isVoidAtService()) return; // another copy has sent that
    // The void of a later paycheck could also stop a deposit.
    if (date >= m_day) SetDay(IncDate(date));
    Do({"void", number});
    SendBalance();
    if (isVoidAtService()) throw Finding("the taxes of a void are lost", number);
}

void Walk::ReturnByPage() {
    Outcome last; // each can ask for one void that another copy has sent
    for (std::int32_t triesLeft = 8; triesLeft > 0 && !HasBothServices(); --triesLeft) {
        last = EnrolByPages();
        FollowAdvice(last.text); // such as the first upload
        // It refuses to hide payroll that a restored backup lacks, or that waits to be sent.
        if (!HasBothServices()) Do({"send"});
    }
    if (!HasBothServices()) throw Finding("cannot return by the page", last.text);
}

// It needs a plan with the tax service, which a company loses when it leaves.
void Walk::ReturnByWizard() {
    if (Status().find("Payroll service\n  none") != std::string::npos) Support(givingPlan);
    Outcome signedUp = Do({"sign-up"});
    for (std::int32_t triesLeft = 3; triesLeft > 0 && signedUp.Has("goes on with it."); --triesLeft) {
        const bool mustSend = signedUp.Has("Send your waiting paychecks first"); // such as a void from meanwhile
        if (mustSend) Do({"send"});
        else if (!RepeatVoid(signedUp.text)) Do({signedUp.Has("./run correct") ? "correct" : "update"});
        signedUp = Do({"sign-up"});
    }
    if (signedUp.Has("goes on with it."))
        throw Finding("cannot return by the wizard", signedUp.text.substr(signedUp.text.rfind("\n== ")));
}

// --- the books

// A new payroll is sent with what the company's services pay. Returns false if it was none, or if they paid nothing
// although both have begun.
bool Walk::CheckConfirmation(const std::string& shown) const {
    std::string paid = shown.substr(0, shown.find("Vendor Payment Confirmation Report"));
    const std::size_t written = paid.find("  written");
    if (written == paid.npos) return false; // an upload of earlier payroll
    paid.erase(0, written);
    if (!m_ofStaff.paychecks.empty()) return false; // one of them can be the newest
    if (shown.find(Util::FormatText("\n%s\n", warningTitle)) != shown.npos) return false;
    std::int64_t deposits = 0, taxes = 0; // of the newest payroll
    Reader(File()).Each(
        Util::FormatText(
            "SELECT sum(-l.amount * (ddAccountNumber <> '')), sum(iif(major, l.amount, -l.amount) * (i.type "
            "BETWEEN %d AND %d)) FROM line l JOIN trans t ON t.rec = l.trans JOIN pay_item i ON i.rec = "
            "payItem WHERE NOT minor AND NOT isVoid AND NOT isDraft AND t.view = %d AND t.date = (SELECT "
            "max(date) FROM trans WHERE view = t.view AND NOT isVoid)",
            FederalTaxItem, OtherTaxItem, TVIEW_PAYCHECK),
        [&](const Reader::Row& row) {
            deposits = row.Int(0);
            taxes = row.Int(1);
        });
    const std::string status = Status();
    const bool paysDeposits = std::regex_search(status, std::regex("\n  DD +(APPLIED|VERIFIED|ACTIVE)"));
    if (!paysDeposits) deposits = 0;
    const bool startsLater = shown.find("and the company itself those") != shown.npos;
    if (!IsActive("TFP", status) || startsLater) taxes = 0;
    if (LastCents(paid, "Direct Deposit") != deposits || LastCents(paid, "Taxes") != taxes)
        throw Finding("the newest payroll", std::to_string(deposits) + " cents of deposits and " +
                                                std::to_string(taxes) + " of taxes were not confirmed\n" + paid);
    return deposits != 0 || taxes != 0 || startsLater;
}

// After a new payroll, which must be for the first of these periods. The others follow.
void Walk::CheckWithdrawnPeriods() {
    if (m_withdrawn.empty()) return;
    const std::string end = *m_withdrawn.begin();
    m_withdrawn.clear();
    const std::string paychecks =
        "SELECT rec FROM trans WHERE NOT isVoid AND NOT isDraft AND view = " + std::to_string(TVIEW_PAYCHECK);
    if (m_clerk.Sql(paychecks + " AND payPeriodEnd = " + end, m_company).empty())
        throw Finding("nobody is paid for a period", "its payroll was withdrawn, and no other one written: " + end);
}

void Walk::CheckYear() const {
    const Outcome totals = m_clerk.Run({"totals", std::to_string(m_day.GetFullYear()), m_company});
    CompanyFile::Open(File());
    const Figures ofPaychecks = FiguresBySql({1, 1, m_day.GetFullYear()}, {12, 31, m_day.GetFullYear()});
    CompanyFile::Close();
    if (FiguresOf(totals) != ofPaychecks) throw Finding("the totals differ from the paychecks", totals.text);
    // The staff can add paychecks for a period that the company has paid.
    if (!m_ofStaff.paychecks.empty() || m_repeatsPeriod) return;

    const Reader file(File());
    // Each sign-up can add an equal correction without amounts.
    file.Each("SELECT printf('%d-%02d-%02d %s %d', date >> 16, date >> 8 & 255, date & 255, document, l.amount) FROM "
              "trans t JOIN line l ON l.trans = t.rec AND position = 0 WHERE NOT isVoid AND t.view IN (" +
                  std::to_string(TVIEW_LIABCHECK) + ", " + std::to_string(TVIEW_LIABADJUST) +
                  ") AND EXISTS (SELECT 1 FROM line WHERE trans = t.rec AND amount <> 0) GROUP BY t.view, date, "
                  "document, payee, l.amount, (SELECT group_concat(payItem || ':' || amount) FROM line WHERE trans = "
                  "t.rec) HAVING count(*) > 1",
              [](const Reader::Row& row) { throw Finding("a payment is there twice", row.Text(0)); });
    file.Each("SELECT name FROM name WHERE deleted = 0 AND type = " + std::to_string(EmployeeName) +
                  " GROUP BY first, last HAVING count(*) > 1",
              [](const Reader::Row& row) { throw Finding("an employee is there twice", row.Text(0)); });
    file.Each(
        "SELECT n.name || ' for the period until ' || printf('%02d/%02d', payPeriodEnd >> 8 & 255, payPeriodEnd & "
        "255) FROM trans t JOIN line l ON l.trans = t.rec AND position = 0 JOIN name n ON n.rec = l.name "
        "WHERE t.view = " +
            std::to_string(TVIEW_PAYCHECK) +
            " AND NOT isVoid AND NOT isDraft GROUP BY n.rec, payPeriodEnd "
            "HAVING count(*) > 1",
        [](const Reader::Row& row) { throw Finding("two paychecks", row.Text(0)); });
}

// The company file has no withdrawal of the payroll service more often than the service itself.
void Walk::CheckWithdrawals() {
    std::map<std::string, std::int32_t> times;
    WithService([&](const LocalService& service) {
        for (const std::string& id : Accounts())
            for (const auto& one : service.Holdings(id).transactions)
                if (one.type == OELiabilityCheckTx) ++times[one.date + " " + std::to_string(one.cents)];
    });
    const Reader file(File());
    file.Each(
        "SELECT printf('%d-%02d-%02d %d', date >> 16, date >> 8 & 255, date & 255, amount) FROM trans t "
        "JOIN line ON trans = t.rec AND position = 0 JOIN name n ON n.rec = payee WHERE NOT isVoid AND t.view = " +
            std::to_string(TVIEW_LIABCHECK) + " AND n.name LIKE 'Halvern%'",
        [&](const Reader::Row& row) {
            if (--times[row.Text(0)] < 0) throw Finding("a withdrawal is booked twice", row.Text(0));
        });
}
