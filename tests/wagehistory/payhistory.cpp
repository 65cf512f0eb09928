#include "host/wagehistory/payhistory.h"

#include "host/hostbase/query.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"

#include <gtest/gtest.h>

namespace {

TEST(PayHistory, AddsARowEachTime) {
    CompanyFile::Create(":memory:");
    DMPayHistory::IDBPayHistory history;
    history.SetPayrollHistoryTypeId(PayHistoryPayment);
    history.SetVxRecordNumberId(31);
    history.SetStatus("VXSent");
    ASSERT_TRUE(history.Add().Succeeded());
    history.SetStatus("EFEReject");
    history.SetErrorCode("17");
    ASSERT_TRUE(history.Add().Succeeded());
    Refuse(StoreOperation::Write, {.table = "pay_history"});
    EXPECT_FALSE(history.Add().Succeeded());
    ClearRefusals();

    DQEWrapper rows;
    rows.SetTrans(RowKind::PayHistory);
    rows.SetSelect(Col::HistoryStatus);
    rows.SetSelect(Col::ErrorCode);
    rows.SetStatement(Col::HistoryRecord, SelectOp::Equal, 31);
    ASSERT_TRUE(rows.DoQuery().Succeeded() && rows.First());
    EXPECT_EQ(rows.GetText(0), "VXSent");
    EXPECT_FALSE(rows.HasValue(1));
    ASSERT_TRUE(rows.Next());
    EXPECT_EQ(rows.GetText(0), "EFEReject");
    EXPECT_EQ(rows.GetText(1), "17");
    EXPECT_FALSE(rows.Next());
    CompanyFile::Close();
}

} // namespace
