// The comparison with an external tax engine.
#include "wizards/vertex.h"

#include "host/postings/paycheck.h"
#include "host/windows/taxengine.h"
#include "tests/wizards/taxyear.h"

using testing::ElementsAre;

namespace {

// Notes what it is given, and returns the scripted results.
class ScriptedEngine : public TaxEngine {
public:
    HRESULT Open(const std::string&, const std::string&, const std::string&, const std::string&) override {
        ++opened;
        return openResult;
    }
    HRESULT Reset() override { return S_OK; }
    HRESULT SetPeriodsElapsed(double periods) override { return Note("elapsed %.2f", periods); }
    HRESULT SetPeriodsAYear(double periods) override { return Note("periods %g", periods); }
    HRESULT SetStateLived(std::int32_t code) override { return Note("lives %d", code); }
    HRESULT SetStateWorked(std::int32_t code) override { return Note("works %d", code); }
    HRESULT SetFutaRate(double rate) override { return Note("FUTA %g", rate); }
    HRESULT SetCompanyRate(std::int32_t type, double rate) override { return Note("rate %d %g", type, rate); }
    HRESULT SetCheckDate(std::int32_t m, std::int32_t d, std::int32_t y) override { return Note("%d/%d/%d", m, d, y); }
    HRESULT Start(std::int32_t jurisdiction, std::int32_t tax) override { return Note("tax %d %d", jurisdiction, tax); }
    HRESULT Set(TaxParameter parameter, std::int32_t value) override { return Note("%d = %d", parameter, value); }
    HRESULT End() override { return S_OK; }
    HRESULT Calculate() override { return S_OK; }
    // Asking for the first result starts the list again. Past its end the call still returns S_OK,
    // so only the default TaxResult shows that nothing is left.
    HRESULT NextResult(bool first, TaxResult& out) override {
        m_next = first ? 0 : m_next + 1;
        out = m_next < results.size() ? results[m_next] : TaxResult();
        return S_OK;
    }
    HRESULT GetJurisdictionName(std::int32_t code, std::string& out) override { return Name("place ", code, out); }
    HRESULT GetTaxName(std::int32_t code, std::string& out) override { return Name("tax ", code, out); }

    std::vector<std::string> given;
    std::vector<TaxResult> results;
    HRESULT openResult = S_OK;
    std::int32_t opened = 0;

private:
    template <class... Values>
    HRESULT Note(const char* format, Values... values) {
        given.push_back(Util::FormatText(format, values...));
        return S_OK;
    }
    static HRESULT Name(const char* kind, std::int32_t code, std::string& out) {
        out = kind + std::to_string(code);
        return S_OK;
    }

    std::size_t m_next = 0;
};

class SideBySide : public TaxYearTest {
public:
    SideBySide() { SetTaxEngine(&engine); }

    HRESULT Init(std::int16_t periods = 26, DateType32 periodDate = {1, 14, year}) {
        Edit<CPayrollEmployee>(ann, [&](auto& employee) { employee.SetPayPeriod(periods); });
        std::unique_ptr<CPaycheck> paycheck;
        const std::uint32_t stored = Pay(ann, 1, 17, 1'000'00, {{newYorkSui}, {Item("Federal Unemployment")}});
        CPaycheck::Create(stored, nullptr, paycheck);
        // Whatever the engine was given while the paycheck was made is dropped here, so that the
        // list starts with the calls of InitPaycheckInfo and a test may rely on their positions.
        engine.given.clear();
        return CVtxTaxCalc::InitPaycheckInfo({1, 17, year}, periodDate, *paycheck);
    }

    // The row is matched with its padding, right-aligned in columns of 40, 15, 15 and 15, so a
    // number in the wrong column is not found.
    bool HasRow(const char* name, const char* own, const char* other, const char* difference) const {
        return log.Has(Util::FormatText("%40s %15s %15s %15s", name, own, other, difference));
    }

    ScriptedEngine engine;
};

} // namespace

TEST_F(SideBySide, GivesTheEngineThePaycheckAndLogsBothResults) {
    ASSERT_EQ(Init(), S_OK);
    CVtxTaxCalc::StartParams(2);
    CVtxTaxCalc::SetParamFilingStatus(11);
    CVtxTaxCalc::SetParamWageBase(BalFromCents(999'99));
    // The refused tax passes nothing on: the list below has one tax line, from StartParams(2). The
    // filing status 11 arrives as 10, and the wage base of 999.99 as 999, cut to whole dollars and
    // not rounded.
    EXPECT_EQ(CVtxTaxCalc::StartParams(14), E_FAIL);
    EXPECT_THAT(
        engine.given, ElementsAre("lives 330000000", "works 330000000", "periods 26", "elapsed 1.00", "1/17/2025",
                                  "FUTA 0.006", "rate 9 0.041", "rate 8 0", "tax 1 11", "2 = 10", "5 = 999"));

    CVtxTaxCalc::SetVXTaxCalcResult(2, socialSecurity, -1);
    // The second result replaces the first for the same tax, and the sign is dropped: the row
    // shows 62.00, not 63.00 or 1.00. The engine's 61.50 then leaves a difference of 0.50.
    CVtxTaxCalc::SetVXTaxCalcResult(2, socialSecurity, -62);
    CVtxTaxCalc::SetVXOtherTaxCalcResult(56, newYorkSui, 41);
    // The first result has the pair 1 and 11 with which StartParams(2) began its tax, so both
    // amounts meet in one row. The second has no counterpart, nor has the company tax, so their
    // rows show Invalid.
    engine.results = {{true, 1, 11, 61.5}, {true, 7, 3, 9}};
    EXPECT_EQ(CVtxTaxCalc::DisplayCalcResults(), S_OK);
    EXPECT_TRUE(HasRow("Social Security Employee", "62.00", "61.50", "0.50"));
    EXPECT_TRUE(HasRow("NY - Unemployment Company", "41.00", "Invalid", "--"));
    EXPECT_TRUE(HasRow("place 7 (tax 3)", "Invalid", "9.00", "--"));
}

TEST_F(SideBySide, CountsThePayPeriodsThatHaveElapsed) {
    // For 24 periods, January 15 is 15 / 31 of two periods, or 0.97; for 12, February 14 is 1 + 14
    // / 28 = 1.50; for 52, January 14 is 14 / 7 = 2.00. A single yearly period is 1.00 even on
    // June 1.
    const struct {
        std::int16_t periods, month, day;
        const char* elapsed;
    } cases[] = {{52, 1, 14, "2.00"}, {24, 1, 15, "0.97"}, {24, 1, 31, "2.00"},  {12, 2, 14, "1.50"},
                 {4, 3, 31, "1.00"},  {4, 5, 15, "1.50"},  {365, 2, 1, "32.00"}, {1, 6, 1, "1.00"}};
    for (const auto& [periods, month, day, elapsed] : cases) {
        Init(periods, {month, day, year});
        EXPECT_EQ(engine.given.at(3), std::string("elapsed ") + elapsed) << periods;
    }
}

TEST_F(SideBySide, KeepsTwentyResults) {
    Init();
    // One more result than fits: the codes 0 to 19 are logged and 20 is lost. The full list also
    // turns away a further result with S_FALSE, until Clear makes room.
    for (std::int32_t tax = 0; tax < 21; ++tax) engine.results.push_back({true, 99, tax, 1});
    CVtxTaxCalc::DisplayCalcResults();
    EXPECT_TRUE(log.Has("(tax 19)") && !log.Has("(tax 20)"));
    EXPECT_EQ(CVtxTaxCalc::SetVXTaxCalcResult(1, 0, 1), S_FALSE);
    CVtxTaxCalc::Clear(1);
    EXPECT_EQ(CVtxTaxCalc::SetVXTaxCalcResult(1, 0, 1), S_OK);
    EXPECT_EQ(CVtxTaxCalc::DisplayCalcResults(), E_FAIL);
}

TEST_F(SideBySide, AnEngineThatDoesNotOpenIsTriedAgain) {
    engine.openResult = E_FAIL;
    EXPECT_THROW(Init(), _com_error);
    EXPECT_EQ(CVtxTaxCalc::EndParams(), E_FAIL);
    engine.openResult = S_OK;
    EXPECT_EQ(Init(), S_OK);
    // One failed and one good attempt. A remembered failure would leave the count at 1.
    EXPECT_EQ(engine.opened, 2);
}
