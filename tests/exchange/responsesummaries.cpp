// The summaries of the payroll service's responses.
#include "app/example/services.h"
#include "exchange/payrolldataresponsesummary.h"
#include "exchange/payrollupdateresponsesummary.h"
#include "exchange/psqueue.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "mapping/pscutil.h"
#include "tests/fixture/fixture.h"

namespace {

class ResponseSummaries : public BakeryTest {
public:
    ResponseSummaries() { example::GiveServices(); }
    // The last test creates a queue without a guard. It has to go, because the summary's counts
    // depend on the current queue.
    ~ResponseSummaries() override { COfxPayrollQueue::DeleteQueue(); }
};

OEPayrollAmount Dollars(std::int64_t whole) { return {whole, OEPrecisionInteger(0, 2)}; }

// Five lines of one withdrawal, each with a different mark, show which total a line falls into.
TEST_F(ResponseSummaries, AWithdrawalIsSplitByPurpose) {
    const CCPayItem tax = CCPayItem().FindSpecialPayItem(MedicareEmployee);
    CAccnt fees = CAccnt::FindSpecial(PayrollExpenses, 1); // created when missing
    ASSERT_TRUE(fees.IsValid());
    OEPayrollRs response;
    auto* const transaction = new OEPayrollTx;
    response.AppendPayrollTx(transaction);
    // The first two characters are not part of the name: the summary returns " Checking", with its
    // space.
    transaction->SetAccountName("[~ Checking");
    const auto add = [&](std::int64_t amount) -> OETxLine& {
        auto* const line = new OETxLine;
        line->SetAmount(Dollars(amount));
        transaction->AppendTxLine(line);
        // The line is completed after it was appended, so the transaction has to hold this very
        // object and not a copy.
        return *line;
    };
    add(100).SetIsDirectDeposit(true);
    add(20).SetPayrollItemID(std::to_string(tax.GetPayrollServiceID()));
    add(3).SetAccountName(fees.GetQualifiedNameNoANum().c_str());
    add(50).SetAccountName("Another account");
    add(60); // has no item and no account

    CPayrollDataResponseSummary summary;
    summary.SetResponse(&response, nullptr, nullptr);
    EXPECT_EQ(summary.GetDirectDepositAmount(), Dollars(100));
    EXPECT_EQ(summary.GetTaxAmount(), Dollars(20));
    EXPECT_EQ(summary.GetServiceFee(), Dollars(3));
    EXPECT_TRUE(summary.GetExcessTaxFunds().IsZero());
    // The lines that match no purpose are added up here: 50 for a foreign account and 60 without
    // item or account.
    EXPECT_EQ(summary.GetOtherCharges(), Dollars(110));
    EXPECT_EQ(summary.GetFundingAccountName(), " Checking");
}

// Withdrawals count as the same if both ID and date agree, and then the later one replaces the
// earlier. The 1000 gives way to 30, while the 4 has the same ID but another date and stays: 30 +
// 200 + 4 = 234.
TEST_F(ResponseSummaries, ARepeatedWithdrawalCountsOnce) {
    OEPayrollRs response;
    const auto add = [&](const char* id, DateType32 date, std::int64_t amount) {
        auto* const withdrawal = new OEPayrollTx;
        response.AppendPayrollTx(withdrawal);
        withdrawal->SetPayrollTxID(id);
        withdrawal->SetPayrollTxType(OELiabilityCheckTx);
        withdrawal->SetOnService(true);
        withdrawal->SetDateTx(VXDateToOfxPayrollDateTime(date));
        withdrawal->AppendTxLine(new OETxLine);
        withdrawal->GetTxLine(0)->SetIsDirectDeposit(true);
        withdrawal->GetTxLine(0)->SetAmount(Dollars(amount));
    };
    add("700", {6, 5, 2026}, 1000); // replaced by the third, as in the company file
    add("701", {6, 5, 2026}, 200);
    add("700", {6, 5, 2026}, 30);
    add("700", {6, 19, 2026}, 4);
    CPayrollDataResponseSummary summary;
    summary.SetResponse(&response, nullptr, nullptr);
    EXPECT_EQ(summary.GetDirectDepositAmount(), Dollars(234));
}

TEST_F(ResponseSummaries, DepositNoticesAndUnknownPaychecksAreCountedSeparately) {
    OEPayrollUpdateData data;
    // The four types divide into two changed liabilities and two deposit notices.
    for (const std::uint16_t type : {3, 5, 2, 6}) {
        auto* const transaction = new OEPayrollTxMod;
        transaction->SetPayrollTxType(type);
        data.AppendPayrollTxMod(transaction);
    }
    auto* const paycheck = new OEPayCheckMod;
    paycheck->SetPayCheckID("30000");
    paycheck->SetAmount(Dollars(900)); // without lines
    data.AppendPayCheckMod(paycheck);

    CPayrollUpdateResponseSummary summary;
    summary.SetResponse(&data, nullptr);
    EXPECT_EQ(summary.GetModifiedLiabilityTxCount(), 2);
    ASSERT_EQ(summary.GetDirectDepositTxCount(), 2);
    // The index counts deposit notices from 0, so 1 is the second of them, which is the fourth
    // transaction of the data. An index past the end gives a null pointer.
    EXPECT_EQ(summary.GetDirectDepositTx(1), data.GetPayrollTxMod(3));
    EXPECT_EQ(summary.GetDirectDepositTx(2), nullptr);
    EXPECT_EQ(summary.GetModifiedPaycheckCount(), 1);
    EXPECT_EQ(summary.GetUnrecordedPaycheckCount(), 0);
    // The same paycheck now counts as unrecorded because the option says that only deposits were
    // sent.
    summary.SetResponse(&data, nullptr, {.depositsOnly = true});
    EXPECT_EQ(summary.GetUnrecordedPaycheckCount(), 1);

    // A current queue for direct deposit has this effect without the option. The paycheck moves
    // from one count to the other and is not counted in both.
    COfxPayrollQueue::CreateQueue(DirectDepositTransfer);
    summary.SetResponse(&data, nullptr);
    EXPECT_EQ(summary.GetModifiedPaycheckCount(), 0);
    EXPECT_EQ(summary.GetUnrecordedPaycheckCount(), 1);
    // Null data is allowed and clears what the reused summary held before.
    summary.SetResponse(nullptr, nullptr);
    EXPECT_FALSE(summary.HasOtherChanges());
}

} // namespace
