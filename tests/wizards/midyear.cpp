// What the checkup and a correction make of a year in which something changed: a row for each change. A row first pays
// the employee and changes her setup, then names the taxes that it is about. Its figures are those of the four
// quarters, each "wage base / tax / rate".
#include "exchange/newofx.h"
#include "foundation/taxratechange.h"
#include "host/storehost/statement.h"
#include "mapping/pscpitem.h"
#include "mapping/pscutil.h"
#include "tests/wizards/taxyear.h"
#include "wizards/verifcallbacks.h"

using Figures = std::vector<std::string>; // a text for each tax

namespace {

// Ann earns 1,000.00 a month. Today is December 20.
class Year : public TaxYearTest {
public:
    Year() {
        std::vector<TaxLaw> laws = Laws();
        // Both laws must be in the list before Fill, which puts the whole table in place at once.
        laws.push_back(
            {.law = 301, .category = StateWithholdingTax, .jurisdiction = newYork, .payer = TaxLaw::EmployeePays});
        laws.push_back({.law = 304,
                        .category = OtherTax,
                        .jurisdiction = newYork,
                        .locality = 12,
                        .payer = TaxLaw::EmployeePays,
                        .selfAdjusting = true,
                        .rateFromItem = true});
        CTaxTable::Fill({.laws = laws});
        withholding = Item("NY - Withholding");
        cityTax = Item("NY - City Resident");
        // A withheld tax has a negative rate, hence -3%. The law has rateFromItem set, so the item
        // has to carry the rate: 1,000.00 gives a line of -30.00, which the figures show as 30.
        Edit<CCPayItem>(cityTax, [](auto& item) { item.SetDefaultAmount(-PerCent(3, 0)); });
        StopClockAt({12, 20, year});
    }

    // Pays her in each of the months, with these taxes at the rate of the day.
    void PayIn(std::initializer_list<std::int32_t> months, std::initializer_list<std::int32_t> taxes,
               std::int64_t gross = 1'000'00) const {
        // An empty list of taxes gives a paycheck with pay but no tax lines, which is how a row
        // makes an exemption or a missing tax. The rate is read during the call, so a row must
        // change a rate before it pays the months that are to have it.
        for (const std::int32_t month : months) {
            std::vector<Line> lines;
            for (const std::int32_t tax : taxes)
                lines.push_back({tax, BalToCents(BalMultiply(BalFromCents(gross), RateOf(tax, month))), gross});
            Pay(ann, month, 15, gross, lines);
        }
    }

    // The service changes the tax's rate from July on.
    static void Download(std::int32_t tax, BalType rate) {
        // The message finds the item by the service's ID, not by its record number, so the item
        // first gets an ID made from that number: item 7 gets 107.
        const auto id = static_cast<std::int16_t>(100 + tax);
        Edit<CCPayItem>(tax, [&](auto& item) { item.SetPayrollServiceID(id); });
        // The former rate is read before the message is applied and ends on June 30. This keeps
        // quarters 1 and 2 at the old rate, such as 3% until June and 4% from July for the city's
        // tax.
        auto former = NEW_OFX(RateChange);
        former->SetRate(VXBalTypeToOfxPayrollAmount(CCPayItem(tax).GetDefaultAmount()));
        former->SetSunsetDate(VXDateToOfxPayrollDateTime({6, 30, year}));
        OEPayrollItemMod change;
        change.SetPayrollItemID(std::to_string(id));
        change.SetTaxItem(NEW_OFX(TaxItem).release());
        change.GetTaxItem()->SetRate(VXBalTypeToOfxPayrollAmount(rate));
        change.GetTaxItem()->SetTaxRateChanged(true);
        change.GetTaxItem()->AppendRateChange(former.release());
        bool created = false;
        // The ID must lead to the existing item. A newly created one would leave the tax under
        // test at its old rate.
        EXPECT_TRUE(OfxPayrollItemModToVXPayrollItem(&change, nullptr, nullptr, created) && !created);
    }

    template <class Change>
    void EditAnn(Change change) const {
        Edit<CPayrollEmployee>(ann, change);
    }

    // Makes her subject to the city's tax only.
    void LiveInTheCity() const {
        // Social security is switched off because the paychecks of the city's rows have no lines
        // for it, which the checkup would report. The local row has to be inserted before an item
        // can be set in it.
        EditAnn([this](auto& employee) {
            employee.SetSubjectToSSEC(0);
            employee.LocalItemsInsert(0);
            employee.SetLocalItemsPayItem(0, CCPayItem(cityTax));
        });
    }

    // The taxes are pointers to members because the rows are built before there is a Year that
    // holds the record numbers; this->*tax looks the number up in the running test.
    Figures FiguresOf(const std::vector<std::int32_t Year::*>& taxes) const {
        Figures figures;
        for (const auto tax : taxes) {
            std::string quarters;
            for (std::int32_t quarter = 0; quarter < 4; ++quarter)
                quarters += (quarter == 0 ? "" : " | ") + FiguresOf(this->*tax, quarter);
            figures.push_back(quarters);
        }
        return figures;
    }

    // Returns the same as "1 3 ".
    static std::string WrongQuarters() {
        // The handle ends with VerifTerminate, so the four quarters are read before it. The
        // callback counts them from 0 and the text from 1.
        void* const results = VerifInit(/*perQuarter=*/1, 0);
        std::string quarters;
        for (std::int32_t quarter = 0; quarter < 4; ++quarter)
            if (VerifIsEePbForQtr(results, 0, quarter)) quarters += std::to_string(quarter + 1) + " ";
        VerifTerminate(results);
        return quarters;
    }

    std::int32_t withholding, cityTax;

private:
    static BalType RateOf(std::int32_t tax, std::int32_t month) { return CCPayItem(tax).GetTaxRate({month, 15, year}); }

    // Reads the stored sums, so it sees what the checkup or a correction has written. A sum
    // without GROUP BY yields a row even if no record matches, so Step succeeds for a quarter
    // without pay.
    std::string FiguresOf(std::int32_t tax, std::int32_t quarter) const {
        Statement sums("SELECT sum(wageBase), sum(amount) FROM pay_year WHERE employee = ? AND payItem = ? AND "
                       "quarter = ?");
        EXPECT_TRUE(sums.Bind(1, ann).Bind(2, tax).Bind(3, quarter).Step());
        const std::int64_t sign = CCPayItem(tax).GetIsEmployeeRec() ? -1 : 1; // a withheld tax is stored as negative
        // Amounts are stored in cents, and %g drops trailing zeros: 5580 becomes 55.8. The rate is
        // that of the quarter's first month, 3 * 2 + 1 = 7 for the third, and loses its sign,
        // while the tax keeps its own so that returned pay shows as negative.
        return Util::FormatText(
            "%g / %g / %g%%", static_cast<double>(sums.Int(0)) / 100, static_cast<double>(sums.Int(1) * sign) / 100,
            std::abs(Bal2Double(RateOf(tax, 3 * quarter + 1))) * 100);
    }
};

// The lambda in happens becomes a plain function pointer, so it cannot capture anything and
// reaches the test through its argument. Each text in the Figures belongs to the tax at the same
// place in taxes.
struct Change {
    const char* name;
    void (*happens)(const Year&);
    std::vector<std::int32_t Year::*> taxes;
    const char* wrongQuarters; // in which the checkup reports a wrong tax
    Figures afterCheckup;
    Figures afterCorrection;    // the present setup does not hold for the whole year, which is the default answer
    Figures ifSetupHeldAllYear; // empty if that is not asked
};

// GoogleTest calls this to describe a row in a failure; without it the bytes of the struct would
// be printed.
void PrintTo(const Change& change, std::ostream* out) { *out << change.name; }

// Must stay above the rows, which copy it while static objects are initialized in order of
// definition. Both taxes have the same rate, so Figures(2, ...) can expect one text for the two.
const std::vector<std::int32_t Year::*> socialSecurityTaxes = {&Year::socialSecurity, &Year::socialSecurityCompany};

const Change changes[] = {
    {"ExemptFromSocialSecuritySinceAugust",
     [](const Year& year) {
         year.PayIn({2, 5, 7}, {year.socialSecurity, year.socialSecurityCompany});
         year.PayIn({8, 11}, {});
         // The exemption now contradicts quarters 1 to 3, which have the tax, and agrees with
         // quarter 4. Quarter 3 keeps July's base of 1000 although 2000 were paid in it; a Yes
         // clears all three quarters.
         year.EditAnn([](auto& ann) { ann.SetSubjectToSSEC(0); });
     },
     socialSecurityTaxes, "1 2 3 ", Figures(2, "1000 / 62 / 6.2% | 1000 / 62 / 6.2% | 1000 / 62 / 6.2% | 0 / 0 / 6.2%"),
     Figures(2, "1000 / 62 / 6.2% | 1000 / 62 / 6.2% | 1000 / 62 / 6.2% | 0 / 0 / 6.2%"),
     Figures(2, "0 / 0 / 6.2% | 0 / 0 / 6.2% | 0 / 0 / 6.2% | 0 / 0 / 6.2%")},
    {"ExemptFromStateWithholdingSinceAugust",
     [](const Year& year) {
         // She stays subject to social security, so without its lines the checkup would report
         // that tax, as TaxThatNoPaycheckHas shows. The withholding is 0 at a rate of 0%, so the
         // exemption makes no amount wrong.
         year.PayIn({2, 5, 7, 8, 11}, {year.withholding, year.socialSecurity, year.socialSecurityCompany});
         year.EditAnn([](auto& ann) { ann.SetSubjectToSWH(0); });
     },
     {&Year::withholding},
     "",
     {"1000 / 0 / 0% | 1000 / 0 / 0% | 2000 / 0 / 0% | 1000 / 0 / 0%"},
     {"1000 / 0 / 0% | 1000 / 0 / 0% | 2000 / 0 / 0% | 1000 / 0 / 0%"},
     {}},
    {"OwnersChildWhoTurns18InAugust",
     [](const Year& year) {
         // The reverse of the first row: the setup demands the tax and the early paychecks lack
         // it. With a Yes, quarter 3 takes in July as well and has 2000 and 124.
         year.PayIn({2, 5, 7}, {});
         year.PayIn({8, 11}, {year.socialSecurity, year.socialSecurityCompany});
     },
     socialSecurityTaxes, "1 2 3 ", Figures(2, "0 / 0 / 6.2% | 0 / 0 / 6.2% | 1000 / 62 / 6.2% | 1000 / 62 / 6.2%"),
     Figures(2, "0 / 0 / 6.2% | 0 / 0 / 6.2% | 1000 / 62 / 6.2% | 1000 / 62 / 6.2%"),
     Figures(2, "1000 / 62 / 6.2% | 1000 / 62 / 6.2% | 2000 / 124 / 6.2% | 1000 / 62 / 6.2%")},
    {"TaxThatNoPaycheckHas",
     [](const Year& year) {
         // With no taxed paycheck there is no sign of a change during the year, so no question is
         // expected. The checkup puts all wages into the base, and the correction then adds the
         // tax: 2000 * 6.2% = 124 in quarter 3.
         year.PayIn({2, 5, 7, 8, 11}, {});
     },
     socialSecurityTaxes,
     "1 2 3 4 ",
     Figures(2, "1000 / 0 / 6.2% | 1000 / 0 / 6.2% | 2000 / 0 / 6.2% | 1000 / 0 / 6.2%"),
     Figures(2, "1000 / 62 / 6.2% | 1000 / 62 / 6.2% | 2000 / 124 / 6.2% | 1000 / 62 / 6.2%"),
     {}},
    {"ExemptFromSocialSecurityInJuneAndJuly",
     [](const Year& year) {
         year.PayIn({2, 5}, {year.socialSecurity, year.socialSecurityCompany});
         year.PayIn({6}, {});
         // June has no lines for the tax and July has lines of zero, and both must count as
         // exempt. Quarter 2 keeps May's 1000 and quarter 3 August's.
         year.Pay(year.ann, 7, 15, 1'000'00, {{year.socialSecurity, 0, 0, 0}, {year.socialSecurityCompany, 0, 0, 0}});
         year.PayIn({8, 11}, {year.socialSecurity, year.socialSecurityCompany});
     },
     socialSecurityTaxes, "2 3 ",
     Figures(2, "1000 / 62 / 6.2% | 1000 / 62 / 6.2% | 1000 / 62 / 6.2% | 1000 / 62 / 6.2%"),
     Figures(2, "1000 / 62 / 6.2% | 1000 / 62 / 6.2% | 1000 / 62 / 6.2% | 1000 / 62 / 6.2%"),
     Figures(2, "1000 / 62 / 6.2% | 2000 / 124 / 6.2% | 2000 / 124 / 6.2% | 1000 / 62 / 6.2%")},
    {"ExemptFromUnemploymentInsuranceUntilAugust",
     [](const Year& year) {
         Year::WorkIn(year.ann, year.newYork);
         year.PayIn({2, 5, 7}, {});
         year.PayIn({8, 11}, {year.newYorkSui});
     },
     {&Year::newYorkSui},
     "1 2 3 ",
     {"0 / 0 / 4.1% | 0 / 0 / 4.1% | 1000 / 41 / 4.1% | 1000 / 41 / 4.1%"},
     {"0 / 0 / 4.1% | 0 / 0 / 4.1% | 1000 / 41 / 4.1% | 1000 / 41 / 4.1%"},
     {"1000 / 41 / 4.1% | 1000 / 41 / 4.1% | 2000 / 82 / 4.1% | 1000 / 41 / 4.1%"}},
    {"SinglePaychecksWithoutTheTax",
     [](const Year& year) {
         Year::WorkIn(year.ann, year.newYork);
         // The tax is missing from one paycheck at a time, with taxed pay in between, and this is
         // expected to be an error rather than an exemption. The correction adds 41 for February
         // and 41 for July, so quarter 3 goes from 41 to 82.
         year.PayIn({2, 7}, {});
         year.PayIn({5, 8, 11}, {year.newYorkSui});
     },
     {&Year::newYorkSui},
     "1 3 ",
     {"1000 / 0 / 4.1% | 1000 / 41 / 4.1% | 2000 / 41 / 4.1% | 1000 / 41 / 4.1%"},
     {"1000 / 41 / 4.1% | 1000 / 41 / 4.1% | 2000 / 82 / 4.1% | 1000 / 41 / 4.1%"},
     {}},
    {"PaychecksThatShowNoExemption",
     [](const Year& year) {
         year.PayIn({2}, {year.socialSecurity, year.socialSecurityCompany});
         year.Pay(year.ann, 4, 15, 0, {{Year::Item("Mileage"), 77'00}});
         year.PayIn({5}, {});
         // Neither mileage without wages nor returned pay may pass for an exempt paycheck, which
         // leaves May alone without the tax. The base is 1000 - 100 = 900, and the correction
         // makes the tax 900 * 6.2% = 55.8.
         year.PayIn({6}, {}, -100'00);
         year.PayIn({8, 11}, {year.socialSecurity, year.socialSecurityCompany});
     },
     socialSecurityTaxes,
     "2 ",
     Figures(2, "1000 / 62 / 6.2% | 900 / 0 / 6.2% | 1000 / 62 / 6.2% | 1000 / 62 / 6.2%"),
     Figures(2, "1000 / 62 / 6.2% | 900 / 55.8 / 6.2% | 1000 / 62 / 6.2% | 1000 / 62 / 6.2%"),
     {}},
    {"WagesOverTheLimitWithoutTheTax",
     [](const Year& year) {
         Year::WorkIn(year.ann, year.newJersey);
         year.PayIn({2}, {year.newJerseySui}, 5'000'00);
         // February's 5,000.00 has used up the wage limit, so pay without the tax is right from
         // here on and the base stays at 5000.
         year.PayIn({5, 7}, {});
         year.Pay(year.ann, 11, 15, 1'000'00, {{year.newJerseySui}});
     },
     {&Year::newJerseySui},
     "",
     {"5000 / 100 / 2% | 0 / 0 / 2% | 0 / 0 / 2% | 0 / 0 / 2%"},
     {"5000 / 100 / 2% | 0 / 0 / 2% | 0 / 0 / 2% | 0 / 0 / 2%"},
     {}},
    {"MoveOutOfTheCityInAugust",
     [](const Year& year) {
         year.PayIn({2, 5, 7}, {year.cityTax});
         year.PayIn({8, 11}, {});
         year.EditAnn([](auto& ann) { ann.SetSubjectToSSEC(0); });
     },
     {&Year::cityTax},
     "1 2 3 ",
     {"1000 / 30 / 3% | 1000 / 30 / 3% | 1000 / 30 / 3% | 0 / 0 / 3%"},
     {"1000 / 30 / 3% | 1000 / 30 / 3% | 1000 / 30 / 3% | 0 / 0 / 3%"},
     {"0 / 0 / 3% | 0 / 0 / 3% | 0 / 0 / 3% | 0 / 0 / 3%"}},
    {"MoveIntoTheCityInAugust",
     [](const Year& year) {
         // Quarter 3 is reported because July lacks the tax and August has it. Quarters 1 and 2
         // have no city tax at all and are not reported, unlike social security in
         // OwnersChildWhoTurns18InAugust, yet a Yes fills them too.
         year.PayIn({2, 5, 7}, {});
         year.PayIn({8, 11}, {year.cityTax});
         year.LiveInTheCity();
     },
     {&Year::cityTax},
     "3 ",
     {"0 / 0 / 3% | 0 / 0 / 3% | 1000 / 30 / 3% | 1000 / 30 / 3%"},
     {"0 / 0 / 3% | 0 / 0 / 3% | 1000 / 30 / 3% | 1000 / 30 / 3%"},
     {"1000 / 30 / 3% | 1000 / 30 / 3% | 2000 / 60 / 3% | 1000 / 30 / 3%"}},
    {"OutOfTheCityFromMayToJuly",
     [](const Year& year) {
         year.LiveInTheCity();
         year.PayIn({2, 8, 11}, {year.cityTax});
         // These paychecks are entered after later ones, but the figures go by date. July shares
         // quarter 3 with the taxed August, which is reported; quarter 2 is untaxed throughout and
         // is not.
         year.PayIn({5, 6, 7}, {});
     },
     {&Year::cityTax},
     "3 ",
     {"1000 / 30 / 3% | 0 / 0 / 3% | 1000 / 30 / 3% | 1000 / 30 / 3%"},
     {"1000 / 30 / 3% | 0 / 0 / 3% | 1000 / 30 / 3% | 1000 / 30 / 3%"},
     {"1000 / 30 / 3% | 2000 / 60 / 3% | 2000 / 60 / 3% | 1000 / 30 / 3%"}},
    {"OutOfTheCityForAQuarter",
     [](const Year& year) {
         year.LiveInTheCity();
         year.PayIn({2, 7, 11}, {year.cityTax});
         // The gap ends with the quarter, so no quarter mixes taxed and untaxed pay. Unlike in the
         // row above, nothing is reported or asked.
         year.PayIn({5, 6}, {});
     },
     {&Year::cityTax},
     "",
     {"1000 / 30 / 3% | 0 / 0 / 3% | 1000 / 30 / 3% | 1000 / 30 / 3%"},
     {"1000 / 30 / 3% | 0 / 0 / 3% | 1000 / 30 / 3% | 1000 / 30 / 3%"},
     {}},
    {"MoveToAnotherStateInAugust",
     [](const Year& year) {
         year.PayIn({2, 5, 7}, {year.newYorkSui});
         year.PayIn({8, 11}, {year.newJerseySui});
         // Each paycheck has the tax of one state, so none is missing, and New York's quarters
         // must stay although the setup now names New Jersey.
         Year::WorkIn(year.ann, year.newJersey);
     },
     {&Year::newYorkSui, &Year::newJerseySui},
     "",
     {"1000 / 41 / 4.1% | 1000 / 41 / 4.1% | 1000 / 41 / 4.1% | 0 / 0 / 4.1%",
      "0 / 0 / 2% | 0 / 0 / 2% | 1000 / 20 / 2% | 1000 / 20 / 2%"},
     {"1000 / 41 / 4.1% | 1000 / 41 / 4.1% | 1000 / 41 / 4.1% | 0 / 0 / 4.1%",
      "0 / 0 / 2% | 0 / 0 / 2% | 1000 / 20 / 2% | 1000 / 20 / 2%"},
     {}},
    {"PaychecksWithoutTheTaxAfterAMoveToAnotherState",
     [](const Year& year) {
         year.PayIn({2}, {year.newYorkSui});
         year.PayIn({5, 8, 11}, {year.newJerseySui});
         // June and July have neither state's tax. Their wages go to New Jersey, the state of the
         // present setup: quarter 2 has 1000 + 1000, and its tax rises from 20 to 40.
         year.PayIn({6, 7}, {});
         Year::WorkIn(year.ann, year.newJersey);
     },
     {&Year::newYorkSui, &Year::newJerseySui},
     "2 3 ",
     {"1000 / 41 / 4.1% | 0 / 0 / 4.1% | 0 / 0 / 4.1% | 0 / 0 / 4.1%",
      "0 / 0 / 2% | 2000 / 20 / 2% | 2000 / 20 / 2% | 1000 / 20 / 2%"},
     {"1000 / 41 / 4.1% | 0 / 0 / 4.1% | 0 / 0 / 4.1% | 0 / 0 / 4.1%",
      "0 / 0 / 2% | 2000 / 40 / 2% | 2000 / 40 / 2% | 1000 / 20 / 2%"},
     {}},
    {"RateEnteredByHandInJuly",
     [](const Year& year) {
         Year::WorkIn(year.ann, year.newYork);
         year.PayIn({2, 5}, {year.newYorkSui});
         Year::Edit<CCPayItem>(year.newYorkSui, [](auto& item) {
             const BalType before = item.GetDefaultAmount(), now = Year::PerCent(5, 0);
             // The first two rates repeat the former one, so February and May stay right at 41
             // each, while July and November get 1000 * 5% = 50.
             SetQuarterlyTaxRates(item, {before, before, now, now}, {7, 1, Year::year});
         });
         year.PayIn({7, 11}, {year.newYorkSui});
     },
     {&Year::newYorkSui},
     "",
     {"1000 / 41 / 4.1% | 1000 / 41 / 4.1% | 1000 / 50 / 5% | 1000 / 50 / 5%"},
     {"1000 / 41 / 4.1% | 1000 / 41 / 4.1% | 1000 / 50 / 5% | 1000 / 50 / 5%"},
     {}},
    {"RatesFromTheServiceInJuly",
     [](const Year& year) {
         Year::WorkIn(year.ann, year.newYork);
         year.EditAnn([&](auto& ann) {
             ann.LocalItemsInsert(0);
             ann.SetLocalItemsPayItem(0, CCPayItem(year.cityTax));
         });
         year.PayIn({2, 5}, {year.newYorkSui, year.cityTax});
         Year::Download(year.newYorkSui, Year::PerCent(5, 0));
         Year::Download(year.cityTax, -Year::PerCent(4, 0));
         year.PayIn({7, 11}, {year.newYorkSui, year.cityTax});
     },
     {&Year::newYorkSui, &Year::cityTax},
     "",
     {"1000 / 41 / 4.1% | 1000 / 41 / 4.1% | 1000 / 50 / 5% | 1000 / 50 / 5%",
      "1000 / 30 / 3% | 1000 / 30 / 3% | 1000 / 40 / 4% | 1000 / 40 / 4%"},
     {"1000 / 41 / 4.1% | 1000 / 41 / 4.1% | 1000 / 50 / 5% | 1000 / 50 / 5%",
      "1000 / 30 / 3% | 1000 / 30 / 3% | 1000 / 40 / 4% | 1000 / 40 / 4%"},
     {}},
    {"PayOfAnEarlierQuarterReturned",
     [](const Year& year) {
         year.PayIn({2}, {year.socialSecurity, year.socialSecurityCompany}, 21'000'00);
         // The base of the year stops at 20,000.00, so quarter 1 has 20000 of the 21,000.00 and
         // its tax of 1302 is 62 too high. The return leaves 18,000.00 for the year, which makes
         // quarter 2 18000 - 20000 = -2000, with a tax of -124 once corrected.
         year.PayIn({5}, {}, -3'000'00);
     },
     socialSecurityTaxes,
     "1 ",
     Figures(2, "20000 / 1302 / 6.2% | -2000 / 0 / 6.2% | 0 / 0 / 6.2% | 0 / 0 / 6.2%"),
     Figures(2, "20000 / 1240 / 6.2% | -2000 / -124 / 6.2% | 0 / 0 / 6.2% | 0 / 0 / 6.2%"),
     {}},
    {"PayReturnedAfterAChangeOfRate",
     [](const Year& year) {
         Year::Edit<CCPayItem>(year.newYorkSui, [](auto& item) {
             // Quarters 3 and 4 get no rate of their own and fall back to the default of 4.1%. The
             // pay returned in July is taxed at that rate, -500 * 4.1% = -20.5, and this must not
             // count as wrong.
             item.SetQuarterlyTaxRates(2025, {Year::PerCent(1, 0), Year::PerCent(2, 0), {}, {}});
         });
         year.PayIn({2, 5}, {year.newYorkSui});
         year.PayIn({7}, {year.newYorkSui}, -500'00);
         Year::WorkIn(year.ann, year.newYork);
     },
     {&Year::newYorkSui},
     "",
     {"1000 / 10 / 1% | 1000 / 20 / 2% | -500 / -20.5 / 4.1% | 0 / 0 / 4.1%"},
     {"1000 / 10 / 1% | 1000 / 20 / 2% | -500 / -20.5 / 4.1% | 0 / 0 / 4.1%"},
     {}},
};

class MidYear : public Year, public testing::WithParamInterface<Change> {};

TEST_P(MidYear, LeavesTheOtherQuartersAsTheyWere) {
    const Change& change = GetParam();
    change.happens(*this);
    Check();
    EXPECT_EQ(FiguresOf(change.taxes), change.afterCheckup);
    EXPECT_EQ(WrongQuarters(), change.wrongQuarters);

    const bool isAsked = !change.ifSetupHeldAllYear.empty();
    EXPECT_EQ(left.setupUnclear, std::vector<std::string>(isAsked ? 1 : 0, "Ann"));
    constexpr char question[] = "Do their present settings hold for the whole year?";
    if (isAsked) desk.AnswerText(question);
    Correct();
    EXPECT_EQ(FiguresOf(change.taxes), change.afterCorrection);

    if (!isAsked) return;
    // The default answer has left the figures alone, so this correction starts from the same state
    // and has to ask again.
    desk.AnswerText(question, "Yes");
    Correct();
    EXPECT_EQ(FiguresOf(change.taxes), change.ifSetupHeldAllYear);
    // Called to use up what has been booked so far, so that the call below sees just the bookings
    // of the last correction.
    Booked();
    EXPECT_EQ(Correct(), CheckupResult::Completed); // and does not ask again
    EXPECT_THAT(Booked(), testing::IsEmpty());
    EXPECT_THAT(left.setupUnclear, testing::IsEmpty());
}

// GoogleTest accepts letters and digits here and wants each name once, so a new row needs a name
// in one piece that no other row has.
INSTANTIATE_TEST_SUITE_P(Changes, MidYear, testing::ValuesIn(changes), [](const auto& change) {
    return std::string(change.param.name);
});

} // namespace
