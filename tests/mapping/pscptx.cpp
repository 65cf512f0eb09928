#include "mapping/pscptx.h"

#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/ledgerentries.h"
#include "host/ofxmodel/testhooks.h"
#include "host/wagecalc/employee.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/infile.h"
#include "tests/mapping/sent.h"

#include <algorithm>
#include <map>
#include <set>
#include <vector>

namespace {

using sent::Elements;
using sent::NameOf;
using testing::ContainerEq;

constexpr const char* payrollTransactions = "view in (21, 23, 28, 30, 31, 32)";

TransTag Read(std::uint32_t record) {
    TransTag trans;
    EXPECT_TRUE(TransTag::ReadTrans(record, &trans));
    return trans;
}

std::set<TViewType> ExpectTransactionsSent() {
    std::set<TViewType> views;
    TransRecord row;
    for (std::uint32_t at = 0; (at = TransTable().LoadNext(at, row, payrollTransactions)) != 0;) {
        const TransTag trans = Read(at);
        const Elements expected = infile::Transaction(at);
        EXPECT_THAT(sent::Of(VXTransToOfxPayrollTx(&trans)), ContainerEq(expected)) << "view " << row.view;
        EXPECT_THAT(sent::Of(VXTransToOfxPayrollTxMod(&trans)), ContainerEq(expected)) << "view " << row.view;
        views.insert(row.view);
    }
    return views;
}

class BakeryPayments : public BakeryTest {
protected:
    static std::uint32_t First(TViewType view) {
        TransRecord row;
        const std::string where = "view = " + std::to_string(view);
        return TransTable().LoadNext(0, row, where.c_str());
    }
};
class GaragePayments : public GarageTest {};

TEST_F(BakeryPayments, AreSentAsStored) {
    EXPECT_THAT(ExpectTransactionsSent(), testing::IsSupersetOf({TVIEW_LIABCHECK, TVIEW_LIABADJUST}));
}
TEST_F(GaragePayments, AreSentAsStored) { EXPECT_FALSE(ExpectTransactionsSent().empty()); }

TEST_F(BakeryPayments, EveryFieldIsMappedToItsElement) {
    const std::uint32_t record = First(TVIEW_LIABCHECK);
    TransTag trans = Read(record);
    TransRecord& head = trans.GetMaster()->Fields();
    head.document = "";
    head.toBePrinted = false;
    head.thruDate = DateType32(9, 30, 2024);
    head.onService = true;
    head.payrollServiceID = 3'000'000'000;
    trans.GetTarget(0)->SetCleared(2);
    trans.GetTarget(0)->SetStrMemo("third quarter ");
    LineRecord& line = trans.GetTarget(1)->Fields();
    line.memo = "all of it";
    line.wageBase = BalFromCents(12345);
    line.incomeSubjectToTax = BalFromCents(-678);
    trans.AddTarget().SetAccount(CAccnt::FindSpecial(PayrollExpenses));
    trans.AddTarget().SetMinorPayItem(1);
    ASSERT_EQ(StoreTrans(trans), record);
    Elements expected = infile::Transaction(record);
    expected.erase("MEMO");
    expected.emplace("MEMO", "third quarter [~");
    const TransTag stored = Read(record);
    EXPECT_THAT(sent::Of(VXTransToOfxPayrollTx(&stored)), ContainerEq(expected));
}

// An adjustment whose own line is a payroll item sends it among the lines.
TEST_F(BakeryPayments, AnOwnLineMayBeAPayrollItem) {
    TransTag trans = Read(First(TVIEW_LIABADJUST));
    trans.GetTarget(0)->SetPayItem(trans.GetTarget(1)->GetPayItem());
    trans.GetTarget(0)->SetStrMemo("own");
    const auto sent = VXTransToOfxPayrollTx(&trans);
    ASSERT_EQ(sent->GetNumTxLine(), static_cast<std::uint32_t>(trans.GetNumTargets()) + 1);
    EXPECT_EQ(sent->GetTxLine(0)->GetMemo(), "own");
    EXPECT_EQ(sent->GetMemo(), "^@~*");
    EXPECT_EQ(sent->GetAmount().GetText(), "0.00");
    const Util::TString openingBalances = CAccnt::FindSpecial(OpeningBalances).GetName();
    EXPECT_EQ(sent->GetAccountName(), trans.GetTarget(0)->GetAccount().IsValid() ? openingBalances.c_str() : "^@~*");
}

TEST_F(BakeryPayments, KindsOfTransactions) {
    const struct {
        OEPayrollTxType type;
        TViewType view;
        std::int32_t beginBal, cleared, adjust, hasItem; // -1 means unchanged
    } cases[] = {{0, 28, 1, 2, 3, 1},   {1, 31, 1, 2, 0, 1},    {2, 23, 1, 2, 2, 1},    {3, 21, -1, -1, -1, 0},
                 {4, 32, -1, -1, 1, 1}, {5, 2, -1, -1, -1, -1}, {6, 2, -1, -1, -1, -1}, {7, 26, -1, 0, -1, 0}};
    for (const auto& one : cases) {
        EXPECT_EQ(OfxPayrollTxTypeToVXTView(one.type), one.view);
        TargType line;
        line.SetIsBeginBal(7), line.SetCleared(7), line.SetLiabAdjustType(7), line.SetHasPayItem(7);
        OfxPayrollTxSetVXTargBits(one.type, line);
        const auto expect = [&](std::int32_t value, std::int32_t wanted) { EXPECT_EQ(value, wanted < 0 ? 7 : wanted); };
        expect(line.GetIsBeginBal(), one.beginBal);
        expect(line.GetCleared(), one.cleared);
        expect(line.GetLiabAdjustType(), one.adjust);
        expect(line.GetHasPayItem(), one.hasItem);
        line.Head().view = one.view;
        const bool upload = one.type <= OERefundTx;
        EXPECT_EQ(VXTargBitsToOfxPayrollTxType(line), upload ? one.type : decltype(one.type){OELiabilityCheckTx});
    }
    EXPECT_EQ(log.Count(Util::LogError), 3); // deposits and transfers come only from the service
    EXPECT_EQ(OfxPayrollTxTypeToVXTView(8), 0);
    TargType line;
    OfxPayrollTxSetVXTargBits(8, line);
    EXPECT_EQ(log.Count(Util::LogError), 5);
    line.Head().view = TVIEW_LIABADJUST;
    line.SetLiabAdjustType(7);
    EXPECT_EQ(VXTargBitsToOfxPayrollTxType(line), OELiabilityCheckTx);
}

TEST_F(BakeryPayments, AreSentWholeOrNotAtAll) {
    const TransTag trans = Read(First(TVIEW_LIABCHECK));
    const std::int32_t objects = OETestHooks::LiveObjects();
    OETestHooks::Get().refused = {{"NewTxLine", 2}};
    EXPECT_EQ(VXTransToOfxPayrollTx(&trans), nullptr);
    EXPECT_THAT(log.checks, testing::ElementsAre("((pOfxFactory) && ((pOfxTxLine=pOfxFactory->NewTxLine()) !=0))"));
    EXPECT_EQ(OETestHooks::LiveObjects(), objects);
    EXPECT_EQ(VXTransToOfxPayrollTx(nullptr), nullptr);
    const TransTag empty;
    EXPECT_EQ(VXTransToOfxPayrollTxMod(&empty), nullptr);
}

} // namespace
