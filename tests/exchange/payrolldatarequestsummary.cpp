#include "exchange/payrolldatarequestsummary.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "exchange/payrolldatarequestformatter.h"
#include "exchange/psqueue.h"
#include "foundation/deletedlogs.h"
#include "foundation/recordchange.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/query.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/lists.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "service/behaviours.h"
#include "service/psdates.h"
#include "service/psidqueries.h"
#include "service/servicerecordchange.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

#include <deque>

namespace {

// The bakery's newest payroll waits to be sent: six paychecks, four of them by direct deposit.
class DataRequest : public BakeryTest {
public:
    DataRequest() {
        example::GiveServices();
        m_payday = example::PayDates({}).back();
    }
    ~DataRequest() override { COfxPayrollQueue::DeleteQueue(); }

    void Calculate(PayrollServiceTransferType type = OstrelTransfer) {
        COfxPayrollQueue::CreateQueue(type);
        m_summary = std::make_unique<CPayrollDataRequestSummary>();
        EXPECT_TRUE(m_summary->Calculate());
    }
    // Returns the main lines of the paychecks to send, ordered by service ID.
    static std::vector<std::uint32_t> Waiting() {
        DQEWrapper query;
        query.SetTrans(RowKind::Paychecks);
        query.SetSelect(Col::Line);
        query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
        query.SetSorting(Col::ServiceId, DQE::Ascending);
        std::vector<std::uint32_t> lines;
        const bool ran = query.DoQuery().Succeeded();
        for (bool row = ran && query.First(); row; row = query.Next()) lines.push_back(query.GetUnsignedLong(0));
        return lines;
    }
    template <class Edit>
    static void Change(std::uint32_t line, Edit edit) {
        ASSERT_TRUE(ChangeLine(line, TVIEW_PAYCHECK, [&](TargType& stored) { return edit(stored), true; }));
    }
    const CPayrollDataRequestSummary& Summary() const { return *m_summary; }
    DateType32 Payday() const { return m_payday; }

private:
    DateType32 m_payday;
    std::unique_ptr<CPayrollDataRequestSummary> m_summary;
};

TEST_F(DataRequest, AddsUpNewPaychecks) {
    Calculate();
    EXPECT_EQ(Summary().GetNewPaycheckCount(), 6);
    EXPECT_EQ(Summary().GetDirectDepositPaycheckCount(), 4);
    EXPECT_EQ(Summary().GetGrossTotal(), BalFromCents(982950));
    EXPECT_EQ(Summary().GetDirectDepositTotal(), BalFromCents(498674));
    EXPECT_TRUE(Summary().GetTaxTotal().IsNonZero());
    EXPECT_FALSE(Summary().GetTaxAdjustmentTotal().HasValue());
    ASSERT_EQ(Summary().GetPayrollRuns().size(), 1u);
    const CWendraSummaryData::PayrollRun& run = Summary().GetPayrollRuns()[0];
    EXPECT_EQ(run.date, Payday());
    EXPECT_EQ(run.gross, BalFromCents(982950));
    ASSERT_EQ(run.paychecks.size(), 6u);
    EXPECT_EQ(run.paychecks[2].employee, "Nadia Clemens");
    EXPECT_EQ(run.paychecks[2].net, BalFromCents(99965));
    EXPECT_EQ(run.paychecks[2].checkNumber, "1016");
    EXPECT_EQ(Summary().GetDirectDepositDates(), std::set<DateType32>{Payday()});
    EXPECT_EQ(Summary().GetNonDirectDepositDates(), std::set<DateType32>{Payday()});
    EXPECT_FALSE(Summary().HasLateDirectDeposit());
}

TEST_F(DataRequest, ATaxThatCorrectsEarlierPayrollReducesTheTaxes) {
    constexpr std::int32_t medicareOfFirstPaycheck = 4640;
    Calculate();
    const BalType before = Summary().GetTaxTotal();
    RunSql(
        "UPDATE line SET amount = -amount WHERE payItem = (SELECT rec FROM pay_item WHERE name = 'Medicare Company') "
        "AND trans = (SELECT min(rec) FROM trans WHERE onlineState = ?)",
        ONLINE_TO_SEND);
    COfxPayrollQueue::DeleteQueue();
    Calculate();
    EXPECT_EQ(BalAdd(Summary().GetTaxTotal(), BalFromCents(2 * medicareOfFirstPaycheck)), before);
}

TEST_F(DataRequest, CountsNoTaxesBeforeTheTaxServiceStarts) {
    GetPPayrollDynPrefs()->SetWendraDtActive(TimeOfServiceStart(DateAdd(Payday(), 100)));
    Calculate();
    EXPECT_EQ(Summary().GetDirectDepositTotal(), BalFromCents(498674));
    EXPECT_FALSE(Summary().GetTaxTotal().IsNonZero());
    EXPECT_FALSE(Summary().HasTaxesBeforeWarningCutoff());
}

TEST_F(DataRequest, AddsUpMorePaychecksThanAreReadAtOnce) {
    constexpr int payrolls = 50;
    for (const std::uint32_t ownLine : Waiting()) {
        LineRecord line;
        TransRecord paycheck;
        ASSERT_TRUE(LineTable().Load(ownLine, line) && TransTable().Load(line.trans, paycheck));
        std::deque<LineRecord> lines;
        LineTable().LoadEach(
            "trans = ?", line.trans, [&](std::uint32_t) -> LineRecord& { return lines.emplace_back(); });
        for (int copy = 1; copy < payrolls; ++copy) {
            const std::uint32_t trans = TransTable().Insert(paycheck);
            for (LineRecord& copied : lines) {
                copied.trans = trans;
                LineTable().Insert(copied);
            }
        }
    }
    Calculate();
    EXPECT_EQ(Summary().GetNewPaycheckCount(), 6 * payrolls);
    EXPECT_EQ(Summary().GetGrossTotal(), BalFromCents(982950 * payrolls));
    EXPECT_EQ(Summary().GetDirectDepositTotal(), BalFromCents(498674 * payrolls));

    Refuse(StoreOperation::Read, {.table = "line", .record = Waiting().back()});
    EXPECT_FALSE(CPayrollDataRequestSummary().Calculate());
}

TEST_F(DataRequest, DistinguishesModifiedFromNewPaychecks) {
    const std::vector<std::uint32_t> lines = Waiting();
    ASSERT_EQ(lines.size(), 6u);
    for (std::size_t i = 0; i < 3; ++i) Change(lines[i], [](TargType& line) { line.SetPayrollEverSent(1); });
    const std::uint32_t second = TargType(lines[1], 1, 0, TVIEW_PAYCHECK).GetPayrollServiceID();
    GetPPayrollDynPrefs()->SetServerNextPayCheckID(second); // the service has confirmed the first one only
    Calculate();
    EXPECT_EQ(Summary().GetModifiedPaycheckCount(), 1);
    EXPECT_EQ(Summary().GetNewPaycheckCount(), 5);

    COfxPayrollQueue::DeleteQueue();
    DBPreferences::SetCompanyDBPreference("OnlinePayrollServiceInfoReset", "true");
    Calculate();
    EXPECT_EQ(Summary().GetModifiedPaycheckCount(), 3);
    EXPECT_EQ(Summary().GetNewPaycheckCount(), 3);
}

TEST_F(DataRequest, NoRunIsListedAfterADepositThatIsTooLate) {
    const DateType32 old = DateAdd(Payday(), 8);
    StopClockAt(old);
    Calculate();
    EXPECT_TRUE(Summary().HasLateDirectDeposit());
    EXPECT_TRUE(Summary().HasDirectDepositBeforeWarningCutoff());
    EXPECT_TRUE(Summary().HasTaxesBeforeWarningCutoff());
    EXPECT_EQ(Summary().GetDirectDepositCutoffDate(), DateAdd(Payday(), 1));
    EXPECT_EQ(Summary().GetNewPaycheckCount(), 6);
    EXPECT_EQ(Summary().GetGrossTotal(), BalFromCents(982950));
    EXPECT_TRUE(Summary().GetPayrollRuns().empty()); // the very first paycheck is too late
    EXPECT_EQ(COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter(), 0);
    const std::vector<SummaryLine> late = Summary().GetLateDirectDepositLines();
    ASSERT_EQ(late.size(), 4u);
    EXPECT_EQ(late[0].name, "Rosa Albers");
    EXPECT_EQ(late[0].kind, "Employee");
    EXPECT_EQ(late[0].amount, "2,125.50");
    EXPECT_EQ(late[0].sortDate, Payday().Raw());
}

TEST_F(DataRequest, ADepositThatWasSentIsNeverTooOld) {
    struct Sent {
        std::uint8_t mark;
        std::uint32_t nextId;
    };
    // Without a response, and with one whose next IDs could not be stored.
    for (const Sent& sent : {Sent{SentUnanswered, 1000}, Sent{EverSent, 1}}) {
        for (const std::uint32_t line : Waiting())
            Change(line, [&](TargType& own) { own.SetPayrollEverSent(sent.mark); });
        GetPPayrollDynPrefs()->SetServerNextPayCheckID(sent.nextId);
        StopClockAt(DateAdd(Payday(), 8));
        COnlineFeatureSendStatus::SetShowDDInSendCenter(1);
        Calculate();
        EXPECT_EQ(Summary().GetNewPaycheckCount(), 6);
        EXPECT_TRUE(Summary().HasDirectDepositBeforeWarningCutoff());
        EXPECT_TRUE(Summary().HasTaxesBeforeWarningCutoff());
        EXPECT_FALSE(Summary().HasLateDirectDeposit());
        EXPECT_EQ(Summary().GetPayrollRuns().size(), 1u);
        EXPECT_TRUE(COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter());
    }
}

TEST_F(DataRequest, SplitsNewFromModifiedRecordsByServiceID) {
    CPayrollEmployee known, fresh;
    EdListViewIter employees(EdListTypeToList(nameList), EmployeeView, HideInactive);
    employees.First(known);
    employees.Next(fresh);
    ASSERT_LT(known.GetPayrollServiceID(), fresh.GetPayrollServiceID());
    GetPPayrollDynPrefs()->SetServerNextEmployeeID(fresh.GetPayrollServiceID());
    CWendraDeletedItemsLog deleted;
    deleted.AppendEmp(90);
    for (const std::uint32_t id : {91, 92}) deleted.AppendPaycheck(id);

    Calculate();
    ASSERT_EQ(Summary().GetModifiedEmployeeCount(), 1);
    ASSERT_EQ(Summary().GetNewEmployeeCount(), 7);
    EXPECT_EQ(Summary().GetModifiedEmployees()[0].name, known.GetName());
    EXPECT_EQ(Summary().GetNewEmployees()[0].name, fresh.GetName());
    EXPECT_EQ(Summary().GetNewEmployees()[0].listElement, static_cast<std::uint32_t>(fresh.GetRecNum()));
    EXPECT_GT(Summary().GetNewPayrollItemCount(), 0);
    EXPECT_EQ(Summary().GetDeletedEmployeeCount(), 1);
    EXPECT_EQ(Summary().GetDeletedPaycheckCount(), 2);
    EXPECT_TRUE(Summary().HasOtherChanges());

    COfxPayrollQueue::DeleteQueue();
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    ASSERT_TRUE(ChangeServiceRecord([](ClassicPayrollService& record) { return record.SetEsAgreementSubType(2); }));
    SetFeatureStatus(FeatureUSAGERPT); // usage reporting has already sent the other paychecks
    Calculate(DirectDepositTransfer);  // sends only direct deposits
    EXPECT_EQ(Summary().GetNewEmployeeCount() + Summary().GetNewPayrollItemCount(), 0);
    EXPECT_EQ(Summary().GetNewPaycheckCount(), 4);
}

TEST_F(DataRequest, AddsUpTaxAdjustmentsByItem) {
    const CCPayItem paid = CCPayItem().FindSpecialPayItem(MedicareEmployee);
    const CCPayItem owed = CCPayItem().FindSpecialPayItem(MedicareCompany);
    TransTag adjustment;
    const auto add = [&](const CCPayItem& item, std::int64_t cents) {
        TargType& line = adjustment.AddTarget();
        line.SetPayItem(item);
        line.SetHasPayItem(1);
        line.SetAllAmounts(BalFromCents(cents));
    };
    TransRecord& head = adjustment.AddTarget().Head();
    head.view = TVIEW_LIABADJUST;
    head.date = Payday();
    head.payrollServiceID = 900;
    head.onlineState = ONLINE_TO_SEND;
    add(paid, 300);
    add(owed, 500);
    add(paid, -1000);
    add(owed, 0);
    TransTag payment(adjustment); // by the company; the service withdraws nothing for it
    payment.GetMaster()->Fields().view = TVIEW_LIABCHECK;
    ASSERT_TRUE(StoreTrans(adjustment) != 0 && StoreTrans(payment) != 0);

    Calculate();
    EXPECT_EQ(Summary().GetAddedLiabilityTxCount(), 2);
    EXPECT_EQ(Summary().GetTaxAdjustmentTotal(), BalFromCents(1200));
    const CPayrollDataRequestSummary::TaxAdjustments sums = Summary().GetTaxAdjustments();
    ASSERT_EQ(sums.size(), 2u);
    EXPECT_EQ(sums.at(paid.GetName()), BalFromCents(700));
    EXPECT_EQ(sums.at(owed.GetName()), BalFromCents(500));

    const auto summary = std::make_shared<CPayrollDataRequestSummary>();
    ASSERT_TRUE(summary->Calculate());
    CPayrollDataRequestFormatter formatter;
    formatter.SetSummary(summary);
    EXPECT_EQ(formatter.GetSummary(SummaryLineTaxAdjustments), "Tax adjustments*: 12.00");
    EXPECT_THAT(formatter.GetDetail(),
                testing::HasSubstr("\nTax Adjustments*:\n\n"
                                   "Tax                                   Amount\n"
                                   "Medicare Company                        5.00\n"
                                   "Medicare Employee                       7.00\n"
                                   "                                 -----------\n"
                                   "Total:                                 12.00\n"
                                   "\n\n*Tax Adjustments may be a result of changes"));
}

} // namespace
