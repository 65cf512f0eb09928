// The numbers behind the names of queries and lists. The host application fixes them, and all other code uses the
// names on both sides of a call, so only this test notices when one changes.
#include "host/hostbase/query.h"
#include "host/journalengine/views.h"
#include "host/recordstore/lists.h"

#include <gtest/gtest.h>

#include <initializer_list>
#include <utility>

namespace {

// Both sides are widened to std::int64_t, which takes negative numbers such as -9988 as well as
// 32-bit unsigned ones. The name comes first in a pair and the number expected for it second.
void ExpectNumbers(std::initializer_list<std::pair<std::int64_t, std::int64_t>> pairs) {
    // EXPECT_EQ lets the loop go on after a mismatch, so one run reports all wrong numbers of a
    // list. A failure prints the two values but not the name, which has to be looked up by its
    // expected number.
    for (const auto& [named, number] : pairs) EXPECT_EQ(named, number);
}

TEST(HostNumbers, Columns) {
    // The DQE names at the end join a row kind in the upper 16 bits to a column in the lower 16.
    // TXNCheTransaction_id is 2623226 = 40 * 65536 + 0x6FA, so RowKind::Checks with
    // Col::Transaction. EDLVbaVendor_bank_account_id, 0x020006FF, joins
    // RowKind::VendorBankAccounts (512 = 0x200) to Col::VendorBankAccount. A new number for a row
    // kind or column therefore has to be carried into these as well.
    const std::pair<ColumnId, std::uint32_t> columns[] = {
        {Col::AgencyAckNumber, 0x05D},
        {Col::Amount, 0x06B},
        {Col::AmountState, 0x06E},
        {Col::ServiceId, 0x095},
        {Col::BirthDate, 0x0CA},
        {Col::CompanyPaidHalf, 0x11B},
        {Col::ConfirmationCode, 0x12F},
        {Col::VendorDepositGuid, 0x1A0},
        {Col::VendorDepositStatus, 0x1A2},
        {Col::EPayStatus, 0x1C9},
        {Col::EfpServerId, 0x1CB},
        {Col::Employee, 0x1EB},
        {Col::ErrorCode, 0x218},
        {Col::ErrorHelpText, 0x219},
        {Col::ErrorMessage, 0x21A},
        {Col::BlobName, 0x234},
        {Col::Hours, 0x291},
        {Col::IncomeSubjectToTax, 0x29B},
        {Col::IsVendorDeposit, 0x2CE},
        {Col::UnusedListFlag, 0x2D3},
        {Col::IsDeleted, 0x2D5},
        {Col::EverSent, 0x2EA},
        {Col::IsInactive, 0x2FA},
        {Col::OnService, 0x30C},
        {Col::IsDraft, 0x31A},
        {Col::UnusedTransactionFlag, 0x31C},
        {Col::IsOwnLine, 0x349},
        {Col::ToSend, 0x364},
        {Col::IsVoid, 0x374},
        {Col::KeyPermission, 0x391},
        {Col::Name, 0x400},
        {Col::OnlineState, 0x438},
        {Col::PayPeriodBegin, 0x466},
        {Col::PayPeriodEnd, 0x467},
        {Col::EffectiveDate, 0x47F},
        {Col::HistoryType, 0x480},
        {Col::PayItem, 0x483},
        {Col::HistoryRecord, 0x4FA},
        {Col::Quantity, 0x50F},
        {Col::QuantityState, 0x514},
        {Col::Rate, 0x518},
        {Col::RateUnused, 0x519},
        {Col::RateState, 0x51A},
        {Col::ServerTimestamp, 0x5A4},
        {Col::SpecialItem, 0x618},
        {Col::HistoryStatus, 0x643},
        {Col::HistoryStatusMessage, 0x645},
        {Col::SubmitMethod, 0x660},
        {Col::Line, 0x68D},
        {Col::CreatedAt, 0x6E0},
        {Col::TipsWageBase, 0x6E1},
        {Col::Date, 0x6F8},
        {Col::Transaction, 0x6FA},
        {Col::VendorBankAccount, 0x6FF},
        {Col::View, 0x709},
        {Col::WageBase, 0x75F},
        {Col::WorkersCompCode, 0x76C},
        {DQE::TXNCheTransaction_id, 2623226},
        {DQE::TXNCheDirect_deposit_status, 2621858},
        {DQE::TXNBchTransaction_id, 1967866},
        {DQE::TXNBchDirect_deposit_status, 1966498},
        {DQE::EDLVbaVendor_bank_account_id, 0x020006FF},
    };
    for (const auto& [column, number] : columns) EXPECT_EQ(column.value, number);
}

// Checks (40) and BillPaymentChecks (30) are also the upper halves of the TXNChe and TXNBch
// columns above: 1966498 = 30 * 65536 + 0x1A2.
TEST(HostNumbers, RowKinds) {
    ExpectNumbers({
        {RowKind::WithDrafts, -9988},       {RowKind::PaychecksAndLines, 20},
        {RowKind::BillPaymentChecks, 30},   {RowKind::Checks, 40},
        {RowKind::Employees, 77},           {RowKind::NonPayrollLines, 88},
        {RowKind::KeyPermissions, 117},     {RowKind::Blobs, 135},
        {RowKind::EmployeeDetails, 225},    {RowKind::EmployeePayrollInfo, 231},
        {RowKind::Adjustments, 247},        {RowKind::AdjustmentLines, 248},
        {RowKind::LiabilityPayments, 249},  {RowKind::LiabilityPaymentLines, 250},
        {RowKind::PayHistory, 251},         {RowKind::Paychecks, 253},
        {RowKind::PaycheckLines, 254},      {RowKind::PayItems, 256},
        {RowKind::VendorBankAccounts, 512},
    });
}

// Views and row kinds are numbered separately and overlap: 20 is both TVIEW_PAYCHECK and
// RowKind::PaychecksAndLines, 30 both TVIEW_EFPLIABCHECK and RowKind::BillPaymentChecks. A number
// passed in the wrong place can thus still be a valid one.
TEST(HostNumbers, ViewsAndRecordKinds) {
    ExpectNumbers({{TVIEW_NONE, 0}, {TVIEW_DEPOSIT, 2}, {TVIEW_PAYCHECK, 20}, {TVIEW_LIABCHECK, 21}});
    ExpectNumbers({{TVIEW_BEGINBALCHECK, 22}, {TVIEW_LIABADJUST, 23}, {TVIEW_TRANSFER, 26}, {TVIEW_CARRYOVER, 28}});
    ExpectNumbers({{TVIEW_EFPLIABCHECK, 30}, {TVIEW_PRIORPMT, 31}, {TVIEW_REFUNDCHECK, 32}});
    ExpectNumbers({{RECKIND_CHECK, 3}, {RECKIND_BILLPMTCHECK, 14}});
}

// Each group has its own numbering, so a number has a meaning only together with the argument it
// is passed for: 1 is Ascending, MajorHalf, accountList, HideInactive and WriteNew.
TEST(HostNumbers, QueryAndListArguments) {
    ExpectNumbers({{DQE::NoAggregation, 0}, {DQE::Count, 2}, {DQE::Smallest, 3}, {DQE::Largest, 4}});
    ExpectNumbers({{DQE::Ascending, 1}, {DQE::Descending, 2}});
    ExpectNumbers({{NotCompanyPaid, 0}, {MajorHalf, 1}, {MinorHalf, 2}});
    ExpectNumbers({{accountList, 1}, {nameList, 2}, {unusedList, 4}, {payItemList, 18}, {reportsList, 27}});
    ExpectNumbers({{AllRecordsView, 0}, {EmployeeView, 3}, {ShowInactive, 0}, {HideInactive, 1}});
    ExpectNumbers({{WriteNew, 1}, {WriteChanged, 2}});
}

} // namespace
