/*
 * Checks the log of deleted items and the log of voided paycheck tax lines, which are kept as
 * numbered raw records under the keys 325 and 326. Entries are appended, walked with First and
 * Next, and cleared; lines in an older format are converted by UpdateData. Much of the checking is
 * about refused reads and writes: these have to be reported, must not pass for an empty log and
 * must not damage what is stored.
 */
#include "foundation/deletedlogs.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/refuse.h"
#include "tests/fixture/fixture.h"

#include <vector>

namespace {

class DeletedLogs : public PayrollTest {
public:
    DeletedLogs() { CompanyFile::Create(":memory:"); }
};

TEST_F(DeletedLogs, EachKindIsIteratedSeparately) {
    CWendraDeletedItemsLog log;
    EXPECT_EQ(log.FirstEmp(), 0);
    EXPECT_TRUE(log.AppendPayItem(5));
    EXPECT_TRUE(log.AppendEmp(7));
    EXPECT_TRUE(log.AppendPaycheck(7));
    EXPECT_TRUE(log.AppendPayItem(-3));
    EXPECT_TRUE(log.AppendEmp(7)); // already logged
    EXPECT_TRUE(log.AppendPaycheck(4000000000));
    EXPECT_TRUE(log.AppendPayItem(0)); // an entry of 0 would end the iteration
    EXPECT_TRUE(log.AppendPayItem(9));
    // Eight appends succeeded, but the repeated employee 7 and the pay item 0 left no record,
    // which makes six.
    EXPECT_EQ(DBKey(325).GetLastRecNum(), 6u);

    CWendraDeletedItemsLog other; // sees the same records
    std::vector<std::int64_t> found;
    for (std::int16_t id = other.FirstPayItem(); id; id = other.NextPayItem()) found.push_back(id);
    for (std::int16_t id = other.FirstEmp(); id; id = other.NextEmp()) found.push_back(id);
    for (std::uint32_t id = other.FirstPaycheck(); id; id = other.NextPaycheck()) found.push_back(id);
    // The kinds lie mixed under one key, so each iteration has to pass over the others. The list
    // is 64 bits wide because it takes negative pay items as well as 4000000000, which exceeds a
    // signed 32-bit number.
    EXPECT_EQ(found, (std::vector<std::int64_t>{5, -3, 9, 7, 7, 4000000000}));
    EXPECT_EQ(other.FirstPayrollTx(), 0u);

    other.ClearAll();
    EXPECT_EQ(log.FirstPayItem(), 0);
    EXPECT_TRUE(log.AppendPayrollTx(12));
    // Numbering starts again at 1 after ClearAll.
    EXPECT_EQ(DBKey(325).GetLastRecNum(), 1u);
    EXPECT_EQ(log.FirstPayrollTx(), 12u);
}

TEST_F(DeletedLogs, AFailedWriteIsReported) {
    // One refusal for each of the two logs; the third append goes through.
    Refuse(StoreOperation::Write, {.table = "raw"}, 2);
    EXPECT_FALSE(CWendraDeletedItemsLog().AppendEmp(7));
    WendraPaycheckTaxLineTag line;
    EXPECT_FALSE(CWendraVoidPaycheckLog().Append(&line));
    EXPECT_TRUE(CWendraDeletedItemsLog().AppendEmp(7));
}

TEST_F(DeletedLogs, AFailedReadIsNotTheEndOfTheLog) {
    CWendraDeletedItemsLog log;
    WendraPaycheckTaxLineTag line{.payItem = 3};
    ASSERT_TRUE(log.AppendEmp(7) && log.AppendEmp(8) && CWendraVoidPaycheckLog().Append(&line));

    // Record 2 still holds employee 8, yet FirstEmp has to stop at record 1. Its 0 looks like the
    // end of the log, so the caller needs ReadWatch to tell the two apart.
    Refuse(StoreOperation::Read, {.table = "raw", .record = 1});
    const ReadWatch reads;
    EXPECT_EQ(log.FirstEmp(), 0); // the entry is not skipped
    EXPECT_TRUE(reads.Failed());

    // With a count of -1 the refusal lasts through all the calls below, until ClearRefusals.
    Refuse(StoreOperation::Read, {.table = "raw"}, -1);
    EXPECT_EQ(DBKey(325).First(), dbUnreadable);
    line.payItem = 4;
    EXPECT_FALSE(CWendraVoidPaycheckLog().Append(&line)); // would replace the first line
    EXPECT_FALSE(log.AppendEmp(9));
    EXPECT_FALSE(log.ClearUpTo(2));
    EXPECT_FALSE(CWendraVoidPaycheckLog().UpdateData(699));
    ClearRefusals();

    // Clearing is all or nothing: a failure at the second record must leave the first in place.
    Refuse(StoreOperation::Write, {.table = "raw", .record = 2});
    EXPECT_FALSE(log.ClearUpTo(2));
    EXPECT_EQ(log.FirstEmp(), 7);
    // Still 3, because the refused Append of pay item 4 replaced nothing.
    EXPECT_EQ(CWendraVoidPaycheckLog().First()->payItem, 3);
}

TEST_F(DeletedLogs, VoidedLinesAreReadBackWithoutTheirFlags) {
    CWendraVoidPaycheckLog log;
    WendraPaycheckTaxLineTag line{
        .payItem = 12,
        .isVoid = 1,
        .isPayment = 1,
        .amount = BalFromCents(-1234),
        .wageBase = BalFromCents(100000),
        .tipsWageBase = {},
        .date = {3, 15, 2024}};
    ASSERT_TRUE(log.Append(&line));
    line.payItem = -1;
    ASSERT_TRUE(log.Append(&line));
    const WendraPaycheckTaxLineTag* found = log.First();
    ASSERT_TRUE(found);
    EXPECT_EQ(found->payItem, 12);
    EXPECT_EQ(found->isVoid + found->isPayment, 0);
    EXPECT_EQ(found->amount.value, -1234);
    EXPECT_EQ(found->wageBase.value, 100000);
    EXPECT_FALSE(found->tipsWageBase.HasValue());
    EXPECT_EQ(found->date, DateType32(3, 15, 2024));
    found = log.Next();
    ASSERT_TRUE(found);
    EXPECT_EQ(found->payItem, -1);
    EXPECT_FALSE(log.Next());
    log.ClearAll();
    EXPECT_FALSE(log.First());
}

// Builds a record in the format before data version 700.
std::string OldRecord(std::int16_t payItem, std::int32_t cents, DateType32 date) {
    std::string bytes;
    // Appends the low bytes of the value, which relies on little-endian order. Negative amounts
    // keep their sign in the top bit of the last byte.
    const auto number = [&](std::int64_t value, std::size_t size) {
        bytes.append(reinterpret_cast<const char*>(&value), size);
    };
    number(payItem, 4);
    // Each amount is a zero byte and five bytes of cents, so a record takes 4 + 3 * 6 + 4 = 26
    // bytes. The amounts differ by a cent to show a mix-up.
    for (std::int32_t i = 0; i < 3; ++i) {
        number(0, 1);
        number(cents + i, 5);
    }
    number(date.Raw(), 4);
    return bytes;
}

TEST_F(DeletedLogs, OldFilesGetLongerAmounts) {
    CWendraVoidPaycheckLog log;
    EXPECT_TRUE(log.UpdateData(699));
    for (std::int16_t item = 1; item <= 3; ++item) {
        const std::string bytes = OldRecord(item, -500 * item, {1, item, 2020});
        // Fills the records 2, 4 and 6, so the update has to cope with gaps in the numbering.
        ASSERT_TRUE(DBRecord(1, 326, static_cast<std::uint32_t>(item) * 2)
                        .Write(bytes.data(), static_cast<std::uint32_t>(bytes.size())));
    }
    Refuse(StoreOperation::Write, {.table = "raw"}, 1, 3, 1);
    EXPECT_FALSE(log.UpdateData(699)); // rolled back, so it can be repeated
    EXPECT_TRUE(log.UpdateData(699));
    EXPECT_TRUE(log.UpdateData(700));
    std::int16_t item = 0;
    for (const WendraPaycheckTaxLineTag* line = log.First(); line; line = log.Next()) {
        ++item;
        EXPECT_EQ(line->payItem, item);
        EXPECT_EQ(line->amount.value, -500 * item);
        // The third amount was built with i = 2; for item 3 that gives -1500 + 2 = -1498.
        EXPECT_EQ(line->tipsWageBase.value, -500 * item + 2);
        EXPECT_EQ(line->date, DateType32(1, item, 2020));
    }
    EXPECT_EQ(item, 3);
    EXPECT_EQ(DBKey(326).GetLastRecNum(), 6u);
}

} // namespace
