// The bookshop and the cafe go through a year with the program alone. The test moves the day and plays the provider's
// staff; it changes no company file.
#include "app/example/services.h"
#include "app/host/localservice.h"
#include "app/host/staff.h"
#include "host/filingbridge/eferecords.h"
#include "host/ofxmodel/objects.h"
#include "tests/program/printedtotals.h"
#include "tests/program/program.h"
#include "tests/program/signupscript.h"
#include "tests/year/wages.h"

#include <gmock/gmock.h>

#include <regex>
#include <span>
#include <sstream>
#include <stdexcept>

namespace {

using host::ServiceHoldings;
using testing::ContainsRegex;
using testing::HasSubstr;

constexpr std::int32_t year = 2025, monthsInQuarter = 3, monthsInYear = 12;
constexpr DateType32 firstDay(1, 1, year), lastDay(12, 31, year);
constexpr DateType32 signUpDay(5, 20, year), firstOfSignUpMonth(5, 1, year);
constexpr std::int32_t daysToNextRun = 7; // from a pay date; the next payroll is then dated a week ahead

std::string Written(DateType32 date) {
    return Util::FormatText("%d-%02d-%02d", date.GetYear(), date.GetMonth(), date.GetDay());
}

std::string Printed(DateType32 date) { return DateToString(date, FourDigitYear).str(); }

// Returns the first group of the pattern's first match.
std::string Find(const std::string& text, const std::string& pattern) {
    std::smatch match;
    if (!std::regex_search(text, match, std::regex(pattern))) throw std::runtime_error(pattern + " is not in\n" + text);
    return match[1];
}

// A failure names only the figures that differ, and by how many cents.
void ExpectSame(const char* what, Figures actual, const Figures& expected) {
    // Subtracting the expected figures leaves the differences. This works only if AddFigure drops
    // a figure that reaches zero; a key that is missing on one side stays with its full amount.
    for (const auto& [key, cents] : expected) AddFigure(actual, key, -cents);
    EXPECT_THAT(actual, testing::IsEmpty()) << what;
}

// --- what the service holds

template <class Record>
const Record& WithId(const std::vector<Record>& records, std::int64_t id) {
    // An unknown id makes the index equal to the size, and at() throws. The reference points into
    // the records, so the holdings must outlive it.
    return records.at(static_cast<std::size_t>(std::ranges::find(records, id, &Record::id) - records.begin()));
}

template <class Record>
std::int64_t IdOf(const std::vector<Record>& records, const std::string& name) {
    return records.at(static_cast<std::size_t>(std::ranges::find(records, name, &Record::name) - records.begin())).id;
}

bool CountsIn(const ServiceHoldings::Entry& entry, DateType32 first) {
    return !entry.voided && DateInRange(StringToDate(entry.date), first, lastDay);
}

// Positive, by payroll item.
ByName TaxesOn(const ServiceHoldings& held, const ServiceHoldings::Entry& entry) {
    ByName found;
    for (const ServiceHoldings::Line& line : entry.lines) {
        // A withheld tax lowers the paycheck and so is a negative line; a company tax is positive.
        // Turning the first round gives both the sign that Wages uses.
        if (const Tax* tax = FindTax(WithId(held.items, line.item).name))
            AddFigure(found, tax->item, tax->withheld ? -line.cents : line.cents);
    }
    return found;
}

Figures WagesAndTaxesAt(const ServiceHoldings& held) {
    Figures figures;
    const auto addTaxes = [&](const ServiceHoldings::Entry& entry) {
        for (const auto& [item, cents] : TaxesOn(held, entry))
            AddTax(figures, WithId(held.people, entry.person).name, *FindTax(item), cents);
    };
    for (const ServiceHoldings::Entry& paycheck : held.paychecks) {
        if (!CountsIn(paycheck, firstDay)) continue;
        const std::string& employee = WithId(held.people, paycheck.person).name;
        std::int64_t beforeTaxes = paycheck.cents;
        // The service gives the net amount, while AddTax takes withheld taxes off the net pay.
        // They are therefore added back first: a net 800.00 with 200.00 withheld goes in as
        // 1,000.00 and ends at 800.00 again.
        for (const auto& [item, cents] : TaxesOn(held, paycheck)) beforeTaxes += FindTax(item)->withheld ? cents : 0;
        AddPay(figures, employee, "Net pay", beforeTaxes);
        addTaxes(paycheck);
        for (const ServiceHoldings::Line& line : paycheck.lines) {
            const std::string& item = WithId(held.items, line.item).name;
            // Deductions and withheld taxes are negative lines. Company taxes and the 401(k) match
            // are positive but no pay of the employee, so they are excluded by name.
            const bool isPay = line.cents > 0 && !FindTax(item) && item != "401(k) Match";
            if (isPay) AddPay(figures, employee, "Gross pay", line.cents);
        }
    }
    for (const ServiceHoldings::Entry& transaction : held.transactions) {
        if (CountsIn(transaction, firstDay) && transaction.type == OELiabilityAdjustmentTx) addTaxes(transaction);
    }
    return figures;
}

// By payroll item, less refunds. January's payments are for the year before.
ByName TaxesPaidAt(const ServiceHoldings& held) {
    ByName paid;
    for (const ServiceHoldings::Entry& transaction : held.transactions) {
        if (!CountsIn(transaction, {2, 1, year}) || transaction.type == OELiabilityAdjustmentTx) continue;
        for (const ServiceHoldings::Line& line : transaction.lines) {
            if (const Tax* tax = FindTax(WithId(held.items, line.item).name)) AddFigure(paid, tax->item, line.cents);
        }
    }
    return paid;
}

// --- what "totals" prints

// Leaves out the wage bases and the payments.
Figures WagesAndTaxesIn(Figures totals) {
    // The keys that AddPay and AddTax build end in Gross pay, Net pay or /tax, so only these can
    // be compared with Wages::Between.
    std::erase_if(totals, [](const auto& one) { return !one.first.ends_with(" pay") && !one.first.ends_with("/tax"); });
    return totals;
}

ByName TaxesPaidIn(const Figures& totals) {
    ByName paid;
    for (const auto& [key, cents] : totals) {
        // The key of a payment starts with the payroll item, that of a wage figure with an
        // employee or All employees, for which FindTax returns null.
        if (const Tax* tax = FindTax(key.substr(0, key.find('/')))) AddFigure(paid, tax->item, cents);
    }
    return paid;
}

class Year : public ProgramTest {
public:
    struct Company {
        std::string name;
        std::string userId;
        Wages wages;
        DateType32 nextRun; // of "pay"
    };

    // Moves the day forward, and pays both companies on the way whenever that is due.
    void GoTo(DateType32 day) {
        // Going day by day lets each payroll run on its own day, with today set before Pay needs
        // it. The next run is compared for equality, so one that is already past would not be
        // caught up. A target before the current day does nothing.
        while (m_day < day) {
            m_day = IncDate(m_day);
            today = Written(m_day);
            for (Company* company : {&bookshop, &cafe}) {
                if (company->nextRun == m_day) Pay(*company);
            }
        }
    }

    // A step with another exit code ends the test, since all later ones depend on it.
    Outcome Do(const Company& company, Arguments step, const std::string& lines = "", std::int32_t code = 0) const {
        step.push_back(company.name);
        const Outcome outcome = Pipe(step, lines);
        if (outcome.code != code)
            throw std::runtime_error(today + ": " + testing::PrintToString(step) + "\n" + outcome.text);
        return outcome;
    }

    // The wages that the example company has for this year when it is made.
    void NoteFirstWages(Company& company) const {
        // Each row is date, gross, deductions and name, with the amounts in cents. Deductions are
        // stored negative and turned round, and taxes are left out, since Wages works them out
        // itself. The doubled percent signs survive FormatText for the printf in SQL, and the
        // order by date is what Wages::Add needs.
        const Arguments rows = Sql(
            Util::FormatText("SELECT printf('%%d %%d %%d %%s', t.date, sum(l.amount * (i.type <= %d OR i.type = %d)), "
                             "-sum(l.amount * (i.type = %d)), n.name) FROM trans t JOIN line l ON l.trans = t.rec "
                             "JOIN pay_item i ON i.rec = l.payItem JOIN name n ON n.rec = l.employee "
                             "WHERE t.view = %d AND t.date >= %u GROUP BY t.rec ORDER BY t.date",
                             AdditionItem, BonusItem, DeductionItem, TVIEW_PAYCHECK, firstDay.Raw()),
            company.name);
        // Without a paycheck, LastPayDate below would read the back of an empty vector.
        if (rows.empty()) throw std::runtime_error("The " + company.name + " has no paychecks.");
        for (const std::string& row : rows) {
            std::istringstream columns(row);
            std::uint32_t date = 0;
            Wages::Paycheck paycheck;
            // The name comes last and may hold spaces, so it takes the rest of the row.
            std::getline(columns >> date >> paycheck.gross >> paycheck.deductions >> std::ws, paycheck.employee);
            paycheck.date = DateType32::FromRaw(date);
            company.wages.Add(paycheck);
        }
        company.nextRun = DateAdd(company.wages.LastPayDate(), daysToNextRun);
    }

    void Pay(Company& company) const {
        constexpr std::int32_t payPeriod = 14, longWeekend = 3;
        // The program picks the pay date, so it is read from its answer. The gap of 14 to 17 days
        // must be checked before PayEverybodyAgain, which moves LastPayDate to the new date.
        const DateType32 date = StringToDate(Find(Do(company, {"pay"}).text, "Payroll of (\\S+)"));
        EXPECT_THAT(DateMinusDate(date, company.wages.LastPayDate()),
                    testing::AllOf(testing::Ge(payPeriod), testing::Le(payPeriod + longWeekend)))
            << company.name << " on " << today;
        company.wages.PayEverybodyAgain(date);
        company.nextRun = DateAdd(date, daysToNextRun);
    }

    // --- the bookshop

    // It has the last month of the old year to pay, and signs in at each agency for the first time.
    void OpenBookshop() {
        const std::string signIn = "dialog agency_sign_in\nlantern-clerk\nheron-4711\nyes\n";
        EXPECT_THAT(Do(bookshop, {"get-updates"}).text, HasSubstr("Your payroll was updated."));
        NoteFirstWages(bookshop);
        Do(bookshop, {"pay-taxes", "federal"}, signIn);
        Do(bookshop, {"pay-taxes", "state"}, signIn);
        Do(bookshop, {"file-form", "941"});
        Do(bookshop, {"file-form", "NY-1"});
        // Counted after the old year's payments and forms and before the first ones of this year,
        // so that ExpectAgenciesPaidOnce can skip exactly these.
        m_submissionsOfLastYear = Service().EFileSubmissions(bookshop.userId).size();
    }

    void CheckUp() const {
        EXPECT_THAT(Do(bookshop, {"get-updates"}).text, HasSubstr("Your payroll is up to date."));
        const std::string panes = SignUpScript::Next({20002, 19963, 19990, 20003}) + "pane 20015\nfinish\n";
        const Outcome checked = Do(bookshop, {"checkup"}, panes);
        EXPECT_TRUE(checked.Has("No differences") && !checked.Has("wage bases:")) << today << checked.text;
    }

    void FileFederalFormAndPayTheRest() const {
        constexpr std::int32_t kindsOfTax = 3;
        Outcome last = Do(bookshop, {"file-form", "941", "pay"});
        // Pays until nothing is due, with at most 3 x 3 = 9 runs, so a tax that stays due cannot
        // keep the test in an endless loop.
        for (std::int32_t i = 0; i < kindsOfTax * monthsInQuarter && !last.Has("No taxes are due."); ++i)
            last = Do(bookshop, {"pay-taxes"});
    }

    void PayAndFileLastQuarter(bool rejectedAtFirst) {
        for (std::int32_t i = 0; i < monthsInQuarter; ++i) Do(bookshop, {"file-form", "NY-1", "pay"});
        FileFederalFormAndPayTheRest();
        if (rejectedAtFirst) {
            // Only the federal submissions are refused. A day later the sync must report their
            // taxes as due again, and the federal form and payments are sent a second time; the
            // state's are not repeated.
            Service().DecideForAgency(bookshop.userId, "US", /*acknowledge=*/false);
            GoTo(IncDate(m_day));
            EXPECT_THAT(Do(bookshop, {"efile-sync"}).text, HasSubstr("Taxes that are due"));
            FileFederalFormAndPayTheRest();
        }
        GoTo(IncDate(m_day));
        Do(bookshop, {"efile-sync"});
        // Exit code 1 is the expected answer here: after the sync nothing may be left to pay.
        EXPECT_THAT(Do(bookshop, {"pay-taxes"}, "", 1).text, HasSubstr("No such liability is due."));
    }

    void EndQuarter(std::int32_t quarter, bool rejectedAtFirst = false) {
        constexpr std::int32_t daysToFile = 10;
        // The quarter counts from 1, so quarter 2 ends on June 30 and is filed on July 10. The
        // fourth is filed in the next January; payrolls that come due on the way are run as well,
        // and the year's sums leave out paychecks dated after December 31.
        const DateType32 end = QuarterToDate(DateToQuarter(firstDay) + quarter - 1, LastDayOfPeriod);
        GoTo(end);
        CheckUp();
        GoTo(DateAdd(end, daysToFile));
        PayAndFileLastQuarter(rejectedAtFirst);
    }

    void FileYearEndForms() {
        Do(bookshop, {"file-form", "940"});
        Do(bookshop, {"file-form", "W-2"});
        GoTo(IncDate(m_day));
        const std::string listed = Do(bookshop, {"efile-sync"}).text;
        const auto expectFiled = [&](const std::string& form, std::int32_t months) {
            // Steps through the ends of the periods: with 3 months these are March 31, June 30,
            // September 30 and December 31. Each must be listed as acknowledged, and not just the
            // latest.
            for (std::int32_t month = months; month <= monthsInYear; month += months) {
                const DateType32 end = MonthToDate(DateToMonth({month, 1, year}), LastDayOfPeriod);
                EXPECT_THAT(listed, ContainsRegex("form  " + form + " +" + Printed(end) + " +Acknowledged"));
            }
        };
        expectFiled("New York monthly return", 1);
        expectFiled("Federal quarterly return", monthsInQuarter);
        expectFiled("Federal unemployment return", monthsInYear);
    }

    // --- the cafe

    // The cafe can run no payroll before its sign-up, so it is made on this day, with the year's payroll so far.
    void SignUpCafe() {
        constexpr std::int32_t stateTaxes = 5;
        const std::string firstQuarter = Do(cafe, {"totals", std::to_string(year), "1"}).text;
        NoteFirstWages(cafe);
        // NoteFirstWages reads only paychecks, so this adjustment in the company file is noted by
        // hand. Without it the 12.40 would show up as a difference at the end.
        cafe.wages.Add(
            Wages::Adjustment{"Rosa Albers", DateSub(cafe.wages.LastPayDate(), 2), "NY - Withholding", 12'40});
        const Outcome signedUp =
            Do(cafe, {"sign-up"},
               SignUpScript::Whole(SignUpScript::QuarterFrom(firstQuarter), SignUpScript::TaxesDue(stateTaxes)));
        std::int64_t unpaid = 0;
        for (const auto& [item, cents] : TaxesLeftAtSignUp()) unpaid += cents;
        EXPECT_EQ(CentsOf(Find(signedUp.text, "does not withdraw them\\.\\s+Total: (\\S+)")), unpaid);

        const host::LocalService service = Service();
        // The user id is known only after the sign-up, and the later looks at the cafe's holdings
        // need it.
        for (const std::string& userId : service.Companies()) {
            if (service.Holdings(userId).legalName == "JUNIPER CAFE LLC") cafe.userId = userId;
        }
    }

    ByName TaxesLeftAtSignUp() const { return cafe.wages.TaxesBetween(firstOfSignUpMonth, signUpDay); }

    void SetUpWorkersComp() const {
        using Script = SignUpScript;
        const std::string lines =
            "box 10175/439\nyes\n" + Script::On(200, "pick 201 Old Oak Insurance\n") + Script::Next({300}) +
            Script::On(400, "type 403 95\ntype 404 06/01/2025\n") + Script::Next({500, 600}) +
            Script::On(800, "type 801 Premium\n") + "pane 900\nfinish\n";
        EXPECT_THAT(Do(cafe, {"workers-comp"}, lines).text, ContainsRegex("premium is paid to +Old Oak Insurance"));
    }

    void VoidLastPaychecks(const std::vector<std::string>& employees) {
        // Kept from before the loop: once the last employee of that date is voided in Wages,
        // LastPayDate falls back to the payroll before. The printed list is read once too, and the
        // ids in it are found by date and name.
        const DateType32 date = cafe.wages.LastPayDate();
        const std::string list = Do(cafe, {"paychecks"}).text;
        for (const std::string& employee : employees) {
            Do(cafe, {"void", Find(list, "(\\d+)  " + Printed(date) + "  " + employee)},
               "form 32510\ntick 29747\npress OK\nform 30807\npress OK\n");
            cafe.wages.Void(employee, date);
        }
        EXPECT_THAT(Do(cafe, {"send"}).text, HasSubstr("All is sent."));
    }

    static OEPayrollDateTime DayOfService(DateType32 date) {
        std::string day = Written(date);
        std::erase(day, '-');
        return OEPayrollDateTime(OEDateTimeBase::Read(day).value());
    }

    // The staff book a payment of taxes, or a refund, on the cafe's bank account.
    void BookForCafe(host::LocalService& service, OEPayrollTxType type, const ByName& amounts) const {
        const auto dollars = [&](std::int64_t cents) {
            // A payment of 100.00 has a line of 100.00 and a transaction amount of -100.00, money
            // that leaves the bank account. For a refund both signs turn, so TaxesPaidAt can
            // simply add up the lines to get payments less refunds.
            return OEPayrollAmount(0, OEPrecisionInteger(type == OERefundTx ? -cents : cents, 2));
        };
        const ServiceHoldings held = service.Holdings(cafe.userId);
        OEPayrollTxMod transaction;
        std::int64_t sum = 0;
        for (const auto& [item, cents] : amounts) {
            auto* const line = new OETxLine;
            // The line is filled in after it is appended, so the transaction has to keep this
            // object and not a copy.
            transaction.AppendTxLine(line);
            line->SetPayrollItemID(std::to_string(IdOf(held.items, item)));
            line->SetAmount(dollars(cents));
            sum += cents;
        }
        transaction.SetDateTx(DayOfService(StringToDate(today)));
        transaction.SetPayrollTxType(type);
        transaction.SetOnService(true);
        transaction.SetName("Halvern Payroll Service");
        transaction.SetAccountName("Checking");
        transaction.SetAmount(dollars(-sum));
        host::Staff(service, cafe.userId).Add(transaction);
    }

    // The cafe's plan has no electronic payments, so it asks the staff. The next send downloads their payment.
    void StaffPayTheTaxesLeftAtSignUp() const {
        host::LocalService service = Service();
        BookForCafe(service, OELiabilityCheckTx, TaxesLeftAtSignUp());
    }

    // The service's rates of withheld taxes are negative, like those that the company sends.
    void StaffRaiseDisabilityRate(DateType32 firstDay) {
        const char* const disability = "NY - Disability";
        // Tenths with one decimal place: 6 becomes -0.6 percent. That is the 6'000 millionths
        // given to Wages below; the former 5 matches the 5'000 of the tax table.
        const auto tenthsOfPercent = [](std::int64_t tenths) {
            OEPayrollAmount rate(0, OEPrecisionInteger(-tenths, 1));
            rate.SetDollar(false);
            rate.SetPercent();
            return rate;
        };
        host::LocalService service = Service();
        OEPayrollItemMod change;
        change.SetPayrollItemID(std::to_string(IdOf(service.Holdings(cafe.userId).items, disability)));
        auto* const tax = new OETaxItem;
        change.SetTaxItem(tax);
        tax->SetRate(tenthsOfPercent(6));
        tax->SetTaxRateChanged(true);
        auto* const former = new OERateChange;
        tax->AppendRateChange(former);
        former->SetRate(tenthsOfPercent(5));
        // The parameter hides the constant of the same name. The former rate ends on the day
        // before it, so paychecks up to then keep 0.5 percent.
        former->SetSunsetDate(DayOfService(DateSub(firstDay, 1)));
        host::Staff(service, cafe.userId).Change(change);
        // Wages applies the new rate by pay date, so it also covers a paycheck of the quarter that
        // was written before the change.
        cafe.wages.ChangeRate(disability, firstDay, 6'000);
    }

    void StaffVoidLastPaycheck(const std::string& employee) {
        const DateType32 date = cafe.wages.LastPayDate();
        host::LocalService service = Service();
        // Taken before the void, so that the lines of the paycheck can still be read for the
        // refund. Without the refund the payments would exceed the taxes that Wages has after the
        // void.
        const ServiceHoldings held = service.Holdings(cafe.userId);
        for (const ServiceHoldings::Entry& paycheck : held.paychecks) {
            if (paycheck.date != Written(date) || paycheck.person != IdOf(held.people, employee)) continue;
            host::Staff(service, cafe.userId).VoidPaycheck(paycheck.id);
            BookForCafe(service, OERefundTx, TaxesOn(held, paycheck));
        }
        cafe.wages.Void(employee, date);
    }

    // --- the end

    // A tax that was paid twice makes the payments exceed what is owed.
    void ExpectAgreement(const Company& company) const {
        SCOPED_TRACE(company.name);
        const Figures expected = company.wages.Between(firstDay, lastDay);
        const Figures totals = FiguresOf(Do(company, {"totals", std::to_string(year)}));
        ExpectSame("wages and taxes in the totals", WagesAndTaxesIn(totals), expected);
        ExpectSame("payments in the totals", TaxesPaidIn(totals), company.wages.TaxesBetween(firstDay, lastDay));
        ExpectSame("wages and taxes at the service", WagesAndTaxesAt(Service().Holdings(company.userId)), expected);
        EXPECT_THAT(Do(company, {"verify"}).text, HasSubstr("The payroll service data is in order."));

        // The test opens the file itself only after this company's last program step above, and
        // closes it before another step runs.
        CompanyFile::Open(state + "/" + company.name + ".company");
        // Wages is the measure for the printed totals and the service. The company file is
        // compared with the totals instead, which also covers the wage bases and payments that
        // Wages::Between does not give.
        ExpectSame("the company file", FiguresBySql(firstDay, lastDay), totals);
        CompanyFile::Close();
    }

    void ExpectAgenciesPaidOnce() const {
        ByName owed, paid; // by agency
        for (const auto& [item, cents] : bookshop.wages.TaxesBetween(firstDay, lastDay))
            owed[FindTax(item)->agency] += cents;
        const std::vector<host::EFileSubmission> submissions = Service().EFileSubmissions(bookshop.userId);
        // The submissions of the old year come first in the list and are skipped. Rejected ones
        // are left out because their taxes were sent again; counting both would double federal
        // payments of the second quarter.
        for (const host::EFileSubmission& one : std::span(submissions).subspan(m_submissionsOfLastYear)) {
            if (one.status != EFPStatusText(LiabilityPayment::EFPRejected).str())
                AddFigure(paid, one.agency, one.cents);
        }
        ExpectSame("the bookshop's payments at the agencies", paid, owed);
    }

    host::LocalService Service() const { return host::LocalService(state + "/service"); } // only between two steps

    Company bookshop{"bookshop", example::bookshopSubscription.userId, {}, {}};
    Company cafe{"cafe", "", {}, {}};

private:
    DateType32 m_day = firstDay;
    std::size_t m_submissionsOfLastYear = 0;
};

// The steps must stay in the order of their days, since GoTo cannot go back: the second quarter
// with its refusal ends on July 12, before the voids of July 21.
TEST_F(Year, OfTheBookshopAndTheCafeAddsUpToTheCent) {
    GoTo({1, 2, year});
    OpenBookshop();
    EndQuarter(1);

    GoTo(signUpDay);
    SignUpCafe();
    GoTo({6, 10, year});
    SetUpWorkersComp();
    StaffPayTheTaxesLeftAtSignUp();
    EndQuarter(2, /*rejectedAtFirst=*/true);
    StaffRaiseDisabilityRate({7, 1, year});

    GoTo({7, 21, year}); // the payroll of July 25 is voided in time and written again
    VoidLastPaychecks({"Rosa Albers", "Tomas Berg", "Nadia Clemens"});
    // The run that was voided has already moved the next run on to the following payroll, so GoTo
    // would not repeat this one.
    Pay(cafe);
    EndQuarter(3);

    GoTo({10, 22, year}); // after the pay date
    VoidLastPaychecks({"Nadia Clemens"});
    GoTo({11, 5, year});
    // This void happens at the service; the program learns of it from the update below, which must
    // name the employee.
    StaffVoidLastPaycheck("Tomas Berg");
    EXPECT_THAT(Do(cafe, {"update"}).text, HasSubstr("Tomas Berg"));
    GoTo({12, 15, year});
    EXPECT_THAT(Do(cafe, {"checkup"}).text, HasSubstr("No differences"));
    EndQuarter(4);
    FileYearEndForms();

    ExpectAgreement(bookshop);
    ExpectAgenciesPaidOnce();
    ExpectAgreement(cafe);
    const ServiceHoldings held = Service().Holdings(cafe.userId);
    ExpectSame("the cafe's payments at the service", TaxesPaidAt(held), cafe.wages.TaxesBetween(firstDay, lastDay));
    EXPECT_THAT(held.items, testing::Contains(testing::Field(&ServiceHoldings::Item::name, "Premium")));
}

} // namespace
