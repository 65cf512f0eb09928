// The Send Center's texts for a request: its summary lines and its report.
#include "app/example/example.h"
#include "app/example/services.h"
#include "exchange/formatterfactory.h"
#include "exchange/payrolldatarequestsummary.h"
#include "exchange/psqueue.h"
#include "exchange/summarytextformatter.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/recordstore/lists.h"
#include "host/small/accessguard.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

TEST(ReportTexts, AlignInColumns) {
    ReportText text;
    text.AppendText("Taxes");
    text.AppendColumnText("1.50", 12, Align::Ends);
    text.AppendText("\nŽofie Müller is long");
    text.AppendColumnText("x", 12); // replaces the rest of the line
    text.AppendText("\n");
    text.AppendColumnText("middle", 6, Align::Centres);
    text.AppendColumnText("much too long", 3, Align::Ends);
    EXPECT_EQ(text.Text(), "Taxes   1.50\nŽofie Müllerx\nmuch too long");
}

TEST(ReportTexts, TooLongOnesEndAfterAWholeLineAndCountTheRest) {
    const auto countedLines = [](const std::string& text) {
        constexpr std::string_view note = "... and ";
        const std::size_t left = text.rfind(note);
        EXPECT_LE(text.size(), ReportText::defaultLimit);
        EXPECT_GT(text.size(), ReportText::defaultLimit - 100);
        EXPECT_TRUE(text.substr(0, left).ends_with("Žofie Müller                1.50\n"));
        EXPECT_THAT(text, EndsWith(" more lines\n"));
        return std::ranges::count(text, '\n') - 1 + std::stol(text.substr(left + note.size()));
    };
    ReportText payroll, whole;
    for (std::int32_t number = 1; number <= 3000; ++number) {
        payroll.AppendText(std::to_string(number));
        payroll.AppendColumnText("Žofie Müller", 12);
        payroll.AppendAmountLine("", "1.50");
    }
    EXPECT_EQ(countedLines(payroll.Text()), 3000);
    whole.AppendText("Heading\n");
    whole.AppendReport(payroll);
    EXPECT_EQ(countedLines(whole.Text()), 3001);
}

// A summary that the test fills.
class Filled : public CWendraSummaryData {
public:
    explicit Filled(SummaryKind kind = PlainSummary) : CWendraSummaryData(kind) {}
    bool Calculate() override { return true; }
    using CWendraSummaryData::m_companyInfoModified;
    using CWendraSummaryData::m_counts;
};

class SummaryTexts : public BakeryTest {
public:
    SummaryTexts() { example::GiveServices(); }
    ~SummaryTexts() override {
        DeleteFormatters();
        COfxPayrollQueue::DeleteQueue();
        DLPEngine::SetRules({});
    }
    static std::string Line(const std::shared_ptr<Filled>& summary) {
        DeleteFormatters();
        return GetFormatterFor(summary)->GetSummary();
    }
    static CWendraDataFormatter& OfRequest(PayrollServiceTransferType type = OstrelTransfer) {
        COfxPayrollQueue::CreateQueue(type);
        const auto summary = std::make_shared<CPayrollDataRequestSummary>();
        summary->Calculate();
        return *GetFormatterFor(summary);
    }
};

TEST_F(SummaryTexts, TheSummaryLineListsTheChanges) {
    const auto summary = std::make_shared<Filled>();
    EXPECT_EQ(Line(summary), "Payroll Data: Nothing to send at this time.");
    summary->m_counts.deletedEmployees = 2;
    EXPECT_EQ(Line(summary), "Payroll Data: employees...");
    summary->m_counts.deletedEmployees = 0;
    summary->m_counts.voidedPaychecks = 1;
    EXPECT_EQ(Line(summary), "Payroll Data: 1 voided paycheck...");
    summary->m_counts.deletedEmployees = 2;
    summary->m_counts.modifiedPaychecks = 2;
    summary->m_companyInfoModified = true;
    EXPECT_EQ(Line(summary), "Payroll Data: 1 voided paycheck, 2 modified paychecks, employees, company info...");
    const auto other = std::make_shared<Filled>();
    other->m_counts.deletedLiabilityTxs = 1;
    EXPECT_EQ(Line(other), "Payroll Data: Miscellaneous changes...");
    const auto deletion = std::make_shared<Filled>();
    deletion->m_counts.deletedPaychecks = 1;
    EXPECT_EQ(Line(deletion), "Payroll Data: Miscellaneous changes...");
    EXPECT_EQ(GetFormatterFor(std::make_shared<Filled>(static_cast<SummaryKind>(5))), nullptr);
}

TEST_F(SummaryTexts, ReportOfAPayroll) {
    CWendraDataFormatter& texts = OfRequest();
    const std::string report = texts.GetDetail();
    EXPECT_THAT(report, HasSubstr("Funds to be withdrawn for payment by Service\n(not including applicable fees):\n\n"
                                  "Payroll Taxes:                      3,757.31\n"
                                  "Employee Direct Deposit:            4,986.74\n"));
    EXPECT_THAT(report, HasSubstr("                                  ----------\n"
                                  "Total:                              8,744.05\n-----"));
    EXPECT_THAT(report, HasSubstr("Paychecks                                Gross          Net       Direct\n"
                                  "                                         Wages          Pay      Deposit\n"
                                  "Total                                 9,829.50     1,958.71     4,986.74\n"
                                  "TOPRINT  Rosa Albers                  3,200.00         0.00     2,125.50\n"));
    EXPECT_THAT(report, HasSubstr("\n1016     Nadia Clemens                1,374.10       999.65         0.00\n"));
    EXPECT_THAT(report, HasSubstr("Added employee:          Rosa Albers\n"));
    EXPECT_EQ(texts.GetDetail(), report); // built once
    EXPECT_EQ(texts.GetSummary(), "6 Paychecks for 9,829.50 (taxes 3,757.31, dir. dep. 4,986.74)...");
}

TEST_F(SummaryTexts, LinesOfARequest) {
    CWendraDataFormatter& texts = OfRequest();
    const std::pair<SummaryLineType, const char*> lines[] = {
        {SummaryLinePaychecks, "6 paychecks for 9,829.50"},
        {SummaryLineTaxes, "Taxes: 3,757.31"},
        {SummaryLineDirectDeposit, "Direct Deposit for 4 paychecks: 4,986.74"},
        {SummaryLineFunds, "Funds to be withdrawn: 8,744.05, excluding applicable fees"},
        {SummaryLinePayrollData, "Payroll Data: employees, payroll items..."},
        {SummaryLineTaxAdjustments, ""},
        {SummaryLineVendorPayments, ""},
        {SummaryLineMessage, "Get messages from the payroll service"},
        {static_cast<SummaryLineType>(10), ""},
    };
    for (const auto& [line, text] : lines) EXPECT_EQ(texts.GetSummary(line), text) << line;
}

TEST_F(SummaryTexts, AChangedPaycheckIsInformationToSend) {
    struct Request : CPayrollDataRequestSummary {
        using CWendraSummaryData::m_counts;
    };
    const auto summary = std::make_shared<Request>();
    EXPECT_EQ(GetFormatterFor(summary)->GetSummary(SummaryLinePayrollData), "No payroll information to send");
    summary->m_counts.modifiedPaychecks = 1;
    EXPECT_EQ(GetFormatterFor(summary)->GetSummary(SummaryLinePayrollData), "Payroll Data: 1 modified paycheck...");
}

TEST_F(SummaryTexts, DirectDepositAloneShowsNothingElse) {
    CWendraDataFormatter& texts = OfRequest(DirectDepositTransfer);
    const std::string report = texts.GetDetail();
    EXPECT_THAT(report, Not(HasSubstr("Payroll Taxes:")));
    EXPECT_THAT(report, Not(HasSubstr("Gross")));
    EXPECT_THAT(report, HasSubstr("TOPRINT  Rosa Albers                                            2,125.50\n"));
    EXPECT_EQ(texts.GetSummary(), "6 Direct Deposit Paychecks for 4,986.74...");
}

TEST_F(SummaryTexts, NamesThatTheUserMayNotSeeAreLeftOut) {
    COfxPayrollQueue::CreateQueue(OstrelTransfer);
    const auto summary = std::make_shared<CPayrollDataRequestSummary>();
    summary->Calculate();
    const auto& employees = summary->GetNewEmployees();
    ASSERT_GE(employees.size(), 3u);
    const auto record = [&](std::size_t i) { return static_cast<std::int32_t>(employees[i].listElement); };
    DLPEngine::SetRules({.listType = nameList, .refused = {record(0), record(1)}});
    GetPPayrollDynPrefs()->SetServerNextEmployeeID(1);
    const std::string report = GetFormatterFor(summary)->GetDetail();
    for (std::size_t i = 0; i < 3; ++i) {
        const std::string line = "Added employee:          " + employees[i].name + "\n";
        EXPECT_EQ(report.find(line) != report.npos, i == 2) << line;
        const std::string inTable = employees[i].name + "  ";
        EXPECT_EQ(report.find(inTable) != report.npos, i == 2) << inTable;
    }
    EXPECT_THAT(report, HasSubstr("TOPRINT                               3,200.00         0.00     2,125.50\n"));
    EXPECT_EQ(log.Count(Util::LogError), 1);
}

} // namespace
