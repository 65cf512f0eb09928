#pragma once
// The kinds of rows and the columns that queries select. The field tables and the queries both use these names.
#include <cstdint>

// A transaction has its own line (line 0) and detail lines. The transaction kinds give one row for each transaction,
// its own line; the kinds that end in "Lines" give the detail lines.
namespace RowKind {
enum : std::int32_t {
    Paychecks = 253,
    PaycheckLines = 254,
    PaychecksAndLines = 20, // both of these
    Adjustments = 247,      // opening balances, liability adjustments and carry-overs
    AdjustmentLines = 248,
    LiabilityPayments = 249, // also prior payments and refunds
    LiabilityPaymentLines = 250,
    NonPayrollLines = 88, // detail lines of all other transactions
    Checks = 40,
    BillPaymentChecks = 30,
    Employees = 77, // the three employee kinds share one row for each employee
    EmployeeDetails = 225,
    EmployeePayrollInfo = 231,
    PayItems = 256,
    KeyPermissions = 117,
    Blobs = 135,
    PayHistory = 251,
    VendorBankAccounts = 512,
    WithDrafts = -9988, // adds pending paychecks, which no query sees otherwise
};
} // namespace RowKind

// The column number is in the lower 16 bits. The upper half may name a kind of rows, which counts only in a query that
// never calls SetTrans: such a query takes its kinds from its columns. The names in Col carry no kind; Of adds one.
struct ColumnId {
    constexpr explicit ColumnId(std::uint32_t value) : value(value) {}
    constexpr std::int32_t Column() const { return static_cast<std::int32_t>(value & 0xFFFF); }
    constexpr std::int32_t Kind() const { return static_cast<std::int32_t>(value >> 16); }
    constexpr ColumnId Of(std::int32_t kind) const {
        return ColumnId(static_cast<std::uint32_t>(kind << 16 | Column()));
    }
    std::uint32_t value;
};

// A "State" column holds the flag byte of the amount before it.
namespace Col {

// Transactions. Every line of a transaction shows the same value.
inline constexpr ColumnId Transaction{1786};   // record number of the transaction
inline constexpr ColumnId View{1801};          // a TViewType
inline constexpr ColumnId Date{1784};          // the date on the transaction
inline constexpr ColumnId EffectiveDate{1151}; // the through date where the view has one and it is set, else the date
inline constexpr ColumnId PayPeriodBegin{1126};
inline constexpr ColumnId PayPeriodEnd{1127};
inline constexpr ColumnId CreatedAt{1760}; // in seconds
inline constexpr ColumnId IsVoid{884};
inline constexpr ColumnId IsDraft{794};      // a pending paycheck; see RowKind::WithDrafts
inline constexpr ColumnId OnlineState{1080}; // an OnlineStateType
inline constexpr ColumnId EverSent{746};
inline constexpr ColumnId OnService{780};
inline constexpr ColumnId IsVendorDeposit{718}; // a vendor payment by direct deposit
inline constexpr ColumnId VendorDepositStatus{418};
inline constexpr ColumnId VendorDepositGuid{416};
inline constexpr ColumnId EPayStatus{457}; // a text
inline constexpr ColumnId EfpServerId{459};
inline constexpr ColumnId UnusedTransactionFlag{796}; // always false

// Lines.
inline constexpr ColumnId Line{1677};     // record number of the line
inline constexpr ColumnId IsOwnLine{841}; // line 0 of its transaction
inline constexpr ColumnId Amount{107};
inline constexpr ColumnId AmountState{110};
inline constexpr ColumnId CompanyPaidHalf{283}; // see CompanyPaidHalf
inline constexpr ColumnId Hours{657};           // compares as seconds, reads as "H:MM:SS"
inline constexpr ColumnId Quantity{1295};
inline constexpr ColumnId QuantityState{1300};
inline constexpr ColumnId Rate{1304};
inline constexpr ColumnId RateUnused{1305}; // always 0; the third argument of GetRate
inline constexpr ColumnId RateState{1306};
inline constexpr ColumnId IncomeSubjectToTax{667}; // total wages and tips
inline constexpr ColumnId WageBase{1887};          // taxable wages and tips
inline constexpr ColumnId TipsWageBase{1761};
inline constexpr ColumnId WorkersCompCode{1900}; // record number

// Transactions or lines, and also list records.
inline constexpr ColumnId ServiceId{149}; // the payroll-service ID of a transaction, employee or payroll item
inline constexpr ColumnId Employee{491};  // record number, of a line or an employee
inline constexpr ColumnId PayItem{1155};  // record number, of a line or a payroll item

// Employees and payroll items.
inline constexpr ColumnId Name{1024};
inline constexpr ColumnId ToSend{868};
inline constexpr ColumnId IsDeleted{725};
inline constexpr ColumnId UnusedListFlag{723}; // always 0
inline constexpr ColumnId IsInactive{762};
inline constexpr ColumnId BirthDate{202};    // employees only
inline constexpr ColumnId SpecialItem{1560}; // payroll items only

// Payroll history.
inline constexpr ColumnId HistoryType{1152};
inline constexpr ColumnId HistoryRecord{1274}; // record number of the payment or filing
inline constexpr ColumnId HistoryStatus{1603};
inline constexpr ColumnId HistoryStatusMessage{1605};
inline constexpr ColumnId SubmitMethod{1632};
inline constexpr ColumnId ServerTimestamp{1444}; // a text
inline constexpr ColumnId ConfirmationCode{303};
inline constexpr ColumnId AgencyAckNumber{93};
inline constexpr ColumnId ErrorCode{536};
inline constexpr ColumnId ErrorHelpText{537};
inline constexpr ColumnId ErrorMessage{538};

// Other tables.
inline constexpr ColumnId BlobName{564};
inline constexpr ColumnId KeyPermission{913};      // record number
inline constexpr ColumnId VendorBankAccount{1791}; // record number

} // namespace Col

// The values of Col::CompanyPaidHalf. What the company pays on top of wages is stored as a pair of lines.
enum CompanyPaidHalf : std::int32_t {
    NotCompanyPaid = 0,
    MajorHalf = 1, // the expense
    MinorHalf = 2, // the liability, with the amount negated
};

// The host's own names for some columns.
namespace DQE {
inline constexpr ColumnId TXNCheTransaction_id = Col::Transaction.Of(RowKind::Checks);
inline constexpr ColumnId TXNCheDirect_deposit_status = Col::VendorDepositStatus.Of(RowKind::Checks);
inline constexpr ColumnId TXNBchTransaction_id = Col::Transaction.Of(RowKind::BillPaymentChecks);
inline constexpr ColumnId TXNBchDirect_deposit_status = Col::VendorDepositStatus.Of(RowKind::BillPaymentChecks);
inline constexpr ColumnId EDLVbaVendor_bank_account_id = Col::VendorBankAccount.Of(RowKind::VendorBankAccounts);
} // namespace DQE
