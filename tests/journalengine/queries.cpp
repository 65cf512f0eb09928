// Tests of queries and lists over transactions.
#include "host/hostbase/query.h"
#include "host/journalengine/lists.h"
#include "host/journalengine/store.h"
#include "tests/journalengine/company.h"

namespace {
// Returns the record numbers of the lines that match one condition, in the order in which the
// query delivers them. A query that fails is reported by EXPECT_TRUE, and the helper still returns
// a vector, so a caller that expects no lines relies on that check to tell failure from an empty
// result.
std::vector<std::uint32_t> Lines(std::int32_t kind, ColumnId column, SelectOp op, const QueryValue& value) {
    DQEWrapper query;
    query.SetTrans(kind);
    query.SetSelect(Col::Line);
    query.SetStatement(column, op, value);
    EXPECT_TRUE(query.DoQuery().Succeeded());
    std::vector<std::uint32_t> lines;
    // Only one column was selected, so its index is 0. First is false when nothing matches, which
    // leaves the vector empty.
    for (bool row = query.First(); row; row = query.Next()) lines.push_back(query.GetUnsignedLong(0));
    return lines;
}

// Four transactions made from the same paycheck, each set apart by what one of the queries looks
// for: hours, service id and online state, the draft flag, or the view. They are stored in order
// of date, one a month from January to April.
struct Rows : Company {
    Rows() {
        first = Paycheck(DateType32(1, 10, 2025));
        first.GetTarget(1)->SetHours({3600 * 40, 0});
        StoreTrans(first);
        second = Paycheck(DateType32(2, 10, 2025));
        second.GetTarget(0)->SetPayrollServiceID(7);
        second.GetTarget(0)->SetOnlineState(ONLINE_TO_SEND);
        StoreTrans(second);
        draft = Paycheck(DateType32(3, 10, 2025));
        draft.GetMaster()->Fields().isDraft = true;
        StoreTrans(draft);
        payment = Paycheck(DateType32(4, 10, 2025));
        // The view alone turns the paycheck into a liability payment; its lines stay the same. The
        // thru date lies before the date of the transaction, so that a query can tell the two
        // apart.
        payment.GetMaster()->Fields().view = TVIEW_LIABCHECK;
        payment.GetTarget(0)->SetThruDate(DateType32(3, 31, 2025));
        payment.GetTarget(0)->SetPayrollServiceID(3);
        StoreTrans(payment);
    }
    static std::uint32_t Number(const TransTag& trans, std::int32_t line) { return trans.GetTarget(line)->GetRecNum(); }

    TransTag first, second, draft, payment;
};

TEST_F(Rows, QueriesSelectByRowKindAndColumn) {
    using Numbers = std::vector<std::uint32_t>;
    // The draft has the same view but isn't among the rows of this kind.
    EXPECT_EQ(Lines(RowKind::Paychecks, Col::View, SelectOp::Equal, TVIEW_PAYCHECK),
              (Numbers{Number(first, 0), Number(second, 0)}));
    // A service id that was never set is NULL to a query, while GetPayrollServiceID returns 0 for
    // it.
    EXPECT_EQ(Lines(RowKind::Paychecks, Col::ServiceId, SelectOp::Is, "NULL"), Numbers{Number(first, 0)});
    EXPECT_EQ(Lines(RowKind::Paychecks, Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND), Numbers{Number(second, 0)});
    EXPECT_EQ(Lines(RowKind::PaycheckLines, Col::CompanyPaidHalf, SelectOp::Equal, MinorHalf),
              (Numbers{Number(first, 4), Number(second, 4)}));
    EXPECT_EQ(Lines(RowKind::PaycheckLines, Col::Hours, SelectOp::Greater, 0), Numbers{Number(first, 1)});
    EXPECT_EQ(Lines(RowKind::PaycheckLines, Col::Employee, SelectOp::Equal, employee).size(), 8u);
    // EffectiveDate follows the thru date, March 31, and so matches. The next query asks for Date,
    // which is April 10, and finds nothing.
    EXPECT_EQ(Lines(RowKind::LiabilityPayments, Col::EffectiveDate, SelectOp::AtMost, DateType32(3, 31, 2025)),
              Numbers{Number(payment, 0)});
    EXPECT_EQ(Lines(RowKind::LiabilityPayments, Col::Date, SelectOp::AtMost, DateType32(3, 31, 2025)), Numbers{});
    EXPECT_EQ(
        Lines(RowKind::LiabilityPaymentLines, Col::PayItem, SelectOp::Equal, salary), Numbers{Number(payment, 1)});
}

TEST_F(Rows, ListInOrderOfServiceIds) {
    TCritHolder criteria(GetTCrit());
    criteria->kind = TCritType::anyPayrollView;
    criteria->flags = TCritType::ownLinesOnly;
    criteria->sortCode = TCritType::byPayrollServiceID;
    std::vector<std::uint32_t> ids;
    // The callback captures nothing and gets the vector through refValue, the last argument of
    // CreateTxList. Messages other than lineMessage carry no line to take.
    const auto take = [](TxList* list, std::int32_t message) {
        TargType line;
        if (message != TxList::lineMessage || !line.SetThisTarg(*list)) return;
        static_cast<std::vector<std::uint32_t>*>(list->refValue)->push_back(line.GetPayrollServiceID());
    };
    TxListHolder list(CreateTxList(TxList::readLater, *criteria, take, &ids));
    // With readLater, creation alone calls nothing; the lines come with TxListRead.
    EXPECT_TRUE(ids.empty());
    EXPECT_TRUE(TxListRead(list.get()));
    EXPECT_EQ(ids, (std::vector<std::uint32_t>{0, 3, 7}));
}

TEST_F(Rows, ListStopsWhenTheCallbackSaysSo) {
    TCritType criteria = TCritEditNew();
    criteria.kind = TCritType::givenViews;
    criteria.views = {TVIEW_PAYCHECK};
    criteria.dateFrom = criteria.dateTo = DateType32(2, 10, 2025);
    EXPECT_EQ(TxListHolder(CreateTxList(TxList::readOnCreation, criteria, nullptr, nullptr))->count, 5);
    std::int32_t calls = 0;
    const auto stop = [](TxList* list, std::int32_t) {
        ++*static_cast<std::int32_t*>(list->refValue);
        // The flag is set in the first call, whatever its message, and no second call may follow.
        list->flags |= TxList::stop;
    };
    TxListHolder list(CreateTxList(TxList::readOnCreation, criteria, stop, &calls));
    EXPECT_EQ(calls, 1);
    DateType32 latest;
    EXPECT_TRUE(GetLatestTransDate(latest));
    EXPECT_EQ(latest, DateType32(4, 10, 2025));
}
} // namespace
