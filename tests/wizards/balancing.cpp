// The balancing data: the reconciler, the stored amounts and the result slides.
#include "host/dialogkit/wizard.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/query.h"
#include "host/hostbase/rawrecord.h"
#include "host/storehost/refuse.h"
#include "resources/forms.h"
#include "tests/fixture/randomyear.h"
#include "tests/wizards/taxyear.h"
#include "wizards/balancingdata.h"
#include "wizards/balancingexports.h"
#include "wizards/balancingrecord.h"
#include "wizards/balancingslides.h"
#include "wizards/payiteminfo.h"
#include "wizards/taxformreconciler.h"
#include "wizards/totalsaccumulator.h"
#include "wizards/wizardguards.h"

#include <cmath>

namespace {

using namespace VXCPS;
using namespace form::SignUp;
using testing::ElementsAre;
using Bytes = std::vector<std::uint8_t>;

std::int64_t Cents(double dollars) { return std::llround(dollars * 100); }

using ReconcilerOfARandomYear = BakeryTest;

TEST_F(ReconcilerOfARandomYear, HasTheWagesAndTaxesOfTheTotals) {
    const RandomYear payroll(7);
    StopClockAt({11, 15, RandomYear::year});
    const TaxFormReconciler reconciler(GatherNow);
    const OtherTaxesList taxes;
    std::int32_t compared = 0;
    for (std::int32_t quarter = 0; quarter <= BalancingData::yearToDate; ++quarter) {
        SCOPED_TRACE(quarter);
        const bool isYear = quarter == BalancingData::yearToDate;
        const std::int32_t first = DateToQuarter({1, 1, RandomYear::year}) + (isYear ? 0 : quarter);
        const PayrollTotalsCalcParams params;
        PayrollTotalsAccumulator totals(QuarterToDate(first, 0), QuarterToDate(first + (isYear ? 3 : 0), 1), params);
        ASSERT_TRUE(totals.AccumulateTotals());
        const auto amount = [&](FederalOtherType kind, std::int32_t tax, std::int32_t line) {
            return BalToCents(reconciler.GetAmount(quarter, kind, tax, CompanyFileAmount, line));
        };
        const auto& general = dynamic_cast<const GeneralTotals&>(**totals.GetCompanyGeneralTotalsList().begin());
        EXPECT_EQ(amount(FederalTaxes, 0, FederalLine::IncomeTax), -Cents(general.GetFedTaxWithheld()));
        EXPECT_EQ(amount(FederalTaxes, 0, FederalLine::SocialSecurityWages),
                  Cents(general.GetSocSecWages() - general.GetSocSecTips()));
        EXPECT_EQ(amount(FederalTaxes, 0, FederalLine::SocialSecurityTips), Cents(general.GetSocSecTips()));
        EXPECT_EQ(amount(FederalTaxes, 0, FederalLine::MedicareWages), Cents(general.GetMedicareWages()));
        EXPECT_EQ(amount(FederalTaxes, 0, FederalLine::AdvanceCredit), Cents(general.GetEIC()));
        for (const PayrollTotalsBase* const record : totals.GetCompanyTaxItemTotalsList()) {
            const auto& ofTax = dynamic_cast<const TaxItemTotals&>(*record);
            const CCPayItem item(ofTax.GetPayItemInfo().GetRecNum());
            const std::optional<std::int32_t> tax = taxes.FindIndex(item.GetRecNum());
            if (!tax) continue;
            ++compared;
            if (item.IsSelfAdjustingTax())
                EXPECT_EQ(amount(StateOrLocalTax, *tax, TaxLine::WageBase), Cents(ofTax.GetTaxableWagesAndTips()));
            else EXPECT_EQ(amount(StateOrLocalTax, *tax, item.GetIsEmployeeRec() ? 1 : 2), -Cents(ofTax.GetAmount()));
        }
    }
    EXPECT_GT(compared, 10);
}

// Ann has earned 1,000.00 in each of the three quarters so far, with Social Security and New York's unemployment tax.
// Nothing has been paid.
class Balancing : public TaxYearTest {
public:
    Balancing() {
        for (const std::int32_t month : {2, 5, 7}) {
            Pay(ann, month, 15, 1'000'00,
                {{socialSecurity, -62'00, 1'000'00},
                 {socialSecurityCompany, 62'00, 1'000'00},
                 {newYorkSui, 41'00, 1'000'00}});
        }
        const BalType rates[] = {PerCent(4, 10000), PerCent(3, 0), PerCent(4, 10000), PerCent(4, 10000)};
        Edit<CCPayItem>(newYorkSui, [&](CCPayItem& item) { item.SetQuarterlyTaxRates(year, rates); });
        sui = OtherTaxesList().FindIndex(newYorkSui).value();
    }

    // Enters the wages of the two earlier quarters, too high by these cents in the second.
    void File(std::int64_t federalError, std::int64_t stateError) const {
        TaxFormReconciler reconciler(DeferGathering);
        for (const std::int32_t quarter : {0, 1}) {
            reconciler.StoreUserAmount(quarter, FederalTaxes, 0, FederalLine::SocialSecurityWages,
                                       BalFromCents(1'000'00 + quarter * federalError));
            reconciler.StoreUserAmount(
                quarter, StateOrLocalTax, sui, TaxLine::WageBase, BalFromCents(1'000'00 + quarter * stateError));
        }
        ASSERT_TRUE(reconciler.SaveState());
    }

    static Bytes Stored() {
        Bytes bytes(record.GetSize());
        record.Read(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
        return bytes;
    }
    static void Store(const Bytes& bytes) {
        ASSERT_TRUE(record.Write(bytes.data(), static_cast<std::uint32_t>(bytes.size())));
    }
    static std::int64_t Entered(std::int32_t quarter, std::int32_t tax, std::size_t line) {
        return BalToCents(BalancingData(GetSystemDate(), false).Find(quarter, tax)->entered[line]);
    }

    static inline const DBRecord record{6, 74};
    std::int32_t sui = 0;
};

TEST_F(Balancing, ADollarPassesAndACentMoreDoesNot) {
    for (const std::int64_t error : {100, -100, 101, -101}) {
        File(error, -error);
        const TaxFormReconciler reconciler(GatherNow);
        EXPECT_EQ(reconciler.IsBalanced(FederalTaxes, 0), std::abs(error) == 100) << error;
        EXPECT_EQ(reconciler.IsBalanced(StateOrLocalTax, sui), std::abs(error) == 100) << error;
    }
    File(0, 0);
    FailQuery(QueryFailure::Fails);
    EXPECT_FALSE(TaxFormReconciler(GatherNow).IsBalanced(StateOrLocalTax, sui == 0 ? 1 : 0));
}

TEST_F(Balancing, PaymentsAreExpectedByTheRateOfEachQuarter) {
    File(0, 0);
    Edit<CCPayItem>(socialSecurityCompany, [](auto& item) { item.SetDefaultAmount({}); }); // so the law's rate counts
    const auto pay = [](DateType32 through, std::vector<BookedLine> lines) {
        Book({.payee = "", .date = DateAdd(through, 10), .lines = lines, .view = TVIEW_LIABCHECK, .thru = through});
    };
    pay({3, 31, year}, {{"Social Security Employee", 124'00}, {"Social Security Company", 124'00}});
    pay({7, 31, year}, {{"Social Security Employee", 62'00}, {"NY - Unemployment Company", 42'01}});
    TaxFormReconciler reconciler(GatherNow);
    reconciler.CalculateFederal();
    reconciler.CalculateState();
    EXPECT_EQ(reconciler.GetAmount(1, FederalTaxes, 0, UserAmount, FederalLine::Payments).value, 124'00);
    EXPECT_EQ(reconciler.GetAmount(0, StateOrLocalTax, sui, UserAmount, TaxLine::Payments).value, 41'00);
    EXPECT_EQ(reconciler.GetAmount(1, StateOrLocalTax, sui, UserAmount, TaxLine::Payments).value, 30'00);
    EXPECT_TRUE(reconciler.ArePaymentsCorrect(PreviousQuarters, FederalTaxes, 0));
    EXPECT_FALSE(reconciler.ArePaymentsCorrect(PreviousQuarters, StateOrLocalTax, sui));
    EXPECT_FALSE(reconciler.ArePaymentsCorrect(CurrentQuarter, FederalTaxes, 0));

    std::uint8_t overpaid = 0;
    EXPECT_EQ(reconciler.Get941ToPay(&overpaid).value, 62'00);
    EXPECT_FALSE(overpaid);
    EXPECT_EQ(reconciler.GetOtherToPay(&overpaid, sui).value, 0);
    EXPECT_TRUE(overpaid);
}

TEST_F(Balancing, WhatIsOutOfRangeIsEmptyAndNotStored) {
    TaxFormReconciler reconciler(DeferGathering);
    const std::int32_t places[][3] = {{-1, sui, 0}, {5, sui, 0}, {0, -1, 0}, {0, 99, 0}, {0, sui, 10}, {0, sui, 1}};
    for (const auto& [quarter, tax, line] : places) {
        reconciler.StoreUserAmount(quarter, StateOrLocalTax, tax, line, BalFromCents(5));
        EXPECT_FALSE(reconciler.GetAmount(quarter, StateOrLocalTax, tax, UserAmount, line).HasValue());
    }
    EXPECT_FALSE(reconciler.GetAmount(0, FederalTaxes, 0, UserAmount, 0).HasValue());
    EXPECT_TRUE(reconciler.GetTaxName(99).IsEmpty());
    EXPECT_EQ(reconciler.Get941ToPay(nullptr).value, 0);
}

TEST_F(Balancing, SavedAmountsAreFoundInTheirYearOnly) {
    File(7, 9);
    const Bytes saved = Stored();
    EXPECT_EQ(saved.size(), 4u + 20u * (2 * (3 * OtherTaxesList().GetCount() + 5) + 1));
    EXPECT_EQ(Entered(1, BalancingData::federal, FederalLine::SocialSecurityWages), 1'000'07);
    EXPECT_EQ(Entered(1, sui, TaxLine::WageBase), 1'000'09);
    ASSERT_TRUE(BalancingData(GetSystemDate(), true).Store());
    EXPECT_EQ(Stored(), saved);

    Refuse(StoreOperation::Read, {.table = "raw"}, -1);
    const BalancingData unread(GetSystemDate(), false);
    ClearRefusals();
    EXPECT_FALSE(unread.Store());
    StopClockAt({8, 20, year + 1});
    EXPECT_EQ(Entered(1, sui, TaxLine::WageBase), 0);
}

TEST_F(Balancing, AnOldRecordIsConvertedOnce) {
    constexpr std::size_t header = 4, entrySize = 20, paddingAt = 2, paddingEnd = 4;
    File(7, 9);
    const Bytes saved = Stored();
    Bytes old(saved.begin(), saved.begin() + header);
    for (std::size_t i = header; i < saved.size(); ++i) {
        const std::size_t place = (i - header) % entrySize;
        if (place < paddingAt || place >= paddingEnd) old.push_back(saved[i]);
    }
    Store(old);
    for (std::int32_t call = 0; call < 2; ++call) {
        EXPECT_TRUE(WendraUpdateData(549));
        EXPECT_EQ(Stored(), saved) << call;
    }
}

TEST_F(Balancing, AnEntryOutOfRangeEndsTheReading) {
    constexpr std::uint32_t company = BalancingRecord::company;
    const BalancingRecord::Entry ends[] = {
        {-1, company, 0, {}}, {2, company, 0, {}}, {0, company, -1, {}}, {0, company, 10, {}}, {0, 0, 0, {}}};
    for (const BalancingRecord::Entry& end : ends) {
        const BalancingRecord stored{year, {{0, company, 0, BalFromCents(1)}, end, {0, company, 0, BalFromCents(2)}}};
        ASSERT_TRUE(stored.Write());
        EXPECT_EQ(Entered(0, BalancingData::federal, 0), 1);
    }
}

TEST_F(Balancing, AMutatedRecordIsReadWithinItsBounds) {
    File(0, 0);
    const Bytes saved = Stored();
    std::mt19937 random(74);
    for (std::int32_t round = 0; round < 300; ++round) {
        Bytes bytes = saved;
        for (std::uint32_t i = 1 + random() % 12; i > 0; --i)
            bytes[random() % (round % 2 ? 64 : bytes.size())] = static_cast<std::uint8_t>(random());
        if (round % 3 == 0) bytes.resize(1 + random() % bytes.size());
        Store(bytes);
        if (round % 5 == 0) {
            ASSERT_TRUE(WendraUpdateData(549)) << round;
        }
        TaxFormReconciler reconciler(DeferGathering);
        reconciler.CalculateFederal();
        reconciler.CalculateState();
        reconciler.IsBalanced(FederalTaxes, 0);
        ASSERT_TRUE(reconciler.SaveState()) << round;
        ASSERT_EQ(Stored().size(), saved.size()) << round;
    }
}

// Shows the slides as the sign-up does, and notes what each shows.
class Slides : public Balancing, public CWizardIF {
public:
    std::vector<std::string> Walk() {
        BalancingData data(GetSystemDate(), true);
        for (const std::int32_t quarter : {0, 1}) {
            for (const std::int32_t tax : {BalancingData::federal, sui}) data.ComputeExpectedTotal(quarter, tax);
        }
        m_slides.emplace(data);
        std::vector<std::string> forward, backward;
        desk.OnWizard(form::SignUp::Id, [&](WizardDriver& user) {
            while (user.Next() && user.Pane() != QuartersMatchPane && user.Pane() != DifferencesFoundPane)
                forward.push_back(Shown(user));
            end = user.Pane();
            while (user.Back() && user.Pane() != ComparePane) backward.insert(backward.begin(), Shown(user));
            user.Cancel();
        });
        const WizardResources resources;
        Wizard(Module::Payroll, form::SignUp::Id, 0, this, {});
        EXPECT_EQ(forward, backward);
        return forward;
    }

    std::int16_t end = 0;

private:
    static std::string Shown(const WizardDriver& user) {
        std::string values = std::to_string(user.Pane());
        for (const std::int16_t object : user.Objects()) {
            if (user.IsShown(object) && user.Kind(object) == ObjectKind::Value) values += " | " + user.Text(object);
        }
        return values;
    }
    std::int16_t GetFirstPane(std::int16_t) override { return ComparePane; }
    void OnPaneCreated(FormMgrTag* form, std::int16_t pane) override { m_slides->SetUpSlide(form, pane); }
    bool OnNext(std::int16_t pane, std::int16_t& next) override {
        next = m_slides->GetNextBalancingResultSlide(pane);
        return true;
    }
    void OnPrev(std::int16_t pane, std::int16_t& prev) override { prev = m_slides->GetPrevBalancingResultSlide(pane); }

    std::optional<BalancingSlides> m_slides;
};

TEST_F(Slides, ADifferenceInWagesEndsTheWalkAndOneInPaymentsIsOnlyShown) {
    File(101, -101);
    EXPECT_THAT(Walk(), ElementsAre("19931 | 2,001.01 | 2,000.00 | 1.01",
                                    "19986 | NY - Unemployment Company | 1,998.99 | 2,000.00 | -1.01"));
    EXPECT_EQ(end, DifferencesFoundPane);
    File(0, 0);
    EXPECT_THAT(Walk(), ElementsAre("19958 | 248.00 | 0.00 | 248.00",
                                    "19966 | NY - Unemployment Company | 71.00 | 0.00 | 71.00", "19967 | 124.00 | 0.00",
                                    "19987 | NY - Unemployment Company | 41.00", "20000 | 165.00"));
    EXPECT_EQ(end, QuartersMatchPane);
    EXPECT_THAT(TakeReportedErrors(), testing::IsEmpty());
}

TEST_F(Slides, ATaxThatIsNotAskedForDoesNotBarTheSend) {
    const std::int32_t local = Item("NY - Commuter District");
    Edit<CCPayItem>(local, [](CCPayItem& item) { item.SetIsEmployeeRec(1); });
    Pay(ann, 3, 15, 1'000'00, {{local, -5'00, 1'000'00}});
    File(0, 0);
    Walk();
    EXPECT_EQ(end, DifferencesFoundPane);
    Edit<CCPayItem>(local, [](CCPayItem& item) { item.SetDefaultAmount(BalFromCents(0)); });
    Walk();
    EXPECT_EQ(end, QuartersMatchPane);
}

} // namespace
