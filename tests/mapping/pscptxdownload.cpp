// Payroll transactions that come from the payroll service.
#include "mapping/pscptxdownload.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/entryeditor/tedit.h"
#include "host/hostbase/locks.h"
#include "host/hostbase/query.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "host/postings/transaction.h"
#include "host/recordstore/lists.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "mapping/downloadlocks.h"
#include "mapping/predownload.h"
#include "mapping/pscptx.h"
#include "mapping/pscutil.h"
#include "resources/forms.h"
#include "service/psidqueries.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"
#include "tests/mapping/failedreads.h"
#include "tests/mapping/sent.h"

#include <map>
#include <memory>
#include <vector>

namespace {

using sent::Elements;
using testing::ContainerEq;

// Takes whole cents, so the digit separator before the last two digits reads as a decimal point:
// 312'50 stands for 312.50.
OEPayrollAmount Dollars(std::int64_t cents) { return VXBalTypeToOfxPayrollAmount(BalFromCents(cents)); }

// Passes each record number back to LoadNext until it returns 0. The text is the condition of the
// query, so "1" selects every transaction. Adjust relies on the order: it takes the last number as
// the newest.
std::vector<std::uint32_t> Transactions(const char* where) {
    std::vector<std::uint32_t> found;
    TransRecord row;
    for (std::uint32_t at = 0; (at = TransTable().LoadNext(at, row, where)) != 0;) found.push_back(at);
    return found;
}

// Accounts whose lines add up to zero are left out. An account with offsetting lines therefore
// compares equal to one that has no lines.
std::map<std::int64_t, std::int64_t> Balances() {
    std::map<std::int64_t, std::int64_t> balances;
    for (Statement rows("SELECT account, sum(amount) AS balance FROM line GROUP BY account HAVING balance <> 0");
         rows.Step();)
        balances[rows.Int(0)] = rows.Int(1);
    return balances;
}

// Adds to an example company what a download needs: service IDs on its records, and the two lock
// lists that Apply passes on. One instance may apply several responses in a row, so the locks and
// `created` carry over between them.
template <class Example>
class Download : public Example {
public:
    // A response names payroll items and employees by their service IDs. Without these IDs the
    // converted transactions could not be matched to the records of the file.
    Download() {
        AssignIds<CCPayItem>(GetPayItemListPtr(), AllRecordsView);
        AssignIds<CPayrollEmployee>(GetNameListPtr(), EmployeeView);
    }
    // Gives back the two lists that the member initialisers acquired.
    ~Download() override {
        records->Release();
        transactions->Release();
    }

    // Applies a response from the service the way a download does.
    bool Apply(OEPayrollRs& response) {
        // Names are processed for the whole response first. If that fails, no transaction is
        // tried.
        CPreDownloadDataManager names;
        if (!names.ProcessOfxPayrollRs(&response)) return false;
        bool succeeded = true;
        // The right side of &= is evaluated even after an earlier failure, so every transaction
        // gets its turn and one failure makes the result false. Within one transaction, && keeps
        // it from being booked when its records could not be locked.
        for (std::uint32_t i = 0; i < response.GetNumPayrollTx(); ++i) {
            succeeded &= LockOfxPayrollTxRecords(response.GetPayrollTx(i), records) &&
                         OfxPayrollTxToVXTrans(response.GetPayrollTx(i), records);
        }
        // Modifications follow the complete transactions, so they can change one that the same
        // response has just brought. They also need the transaction locks and report through
        // `created`.
        for (std::uint32_t i = 0; i < response.GetNumPayrollTxMod(); ++i) {
            succeeded &= LockOfxPayrollTxRecords(response.GetPayrollTxMod(i), records) &&
                         OfxPayrollTxModToVXTrans(response.GetPayrollTxMod(i), transactions, records, created);
        }
        return succeeded;
    }

    // Deletes a transaction and restores it from a download. Its elements must then be the same as before.
    void DeleteAndRestore(std::uint32_t record) {
        // This copy is used three times: to build the download, to find the restored transaction
        // and as the standard for the comparison.
        TransTag before;
        ASSERT_TRUE(TransTag::ReadTrans(record, &before));
        // Taken before the removal, because the totals must be back to these values at the end.
        const auto balances = Balances();
        // A transaction without a service ID gets one in the copy only, because the restored one
        // is looked up by it. Record 12, for example, gets 7012.
        if (before.GetTarget(0)->GetPayrollServiceID() == 0) before.GetTarget(0)->SetPayrollServiceID(7000 + record);
        OEPayrollRs response;
        response.AppendPayrollTxMod(VXTransToOfxPayrollTxMod(&before).release());
        // With the record gone, the modification finds nothing to change and has to create the
        // transaction.
        ASSERT_TRUE(RemoveTrans(NON_EXCLUSIVE, record));
        // Tests call this method in a loop. A true left over from the previous record would hide
        // that this one was not created.
        created = false;
        ASSERT_TRUE(Apply(response));
        EXPECT_TRUE(created);
        // The restored transaction may have another record number, so it is found by its service
        // ID: from the ID to the line, and from the line to its transaction.
        const std::uint32_t line = PayrollTxTargFromID(before.GetTarget(0)->GetPayrollServiceID());
        TransTag after;
        ASSERT_TRUE(TransTag::ReadTrans(TargNumToMasterNum(line), &after));
        EXPECT_EQ(after.GetMaster()->Fields().view, before.GetMaster()->Fields().view);
        EXPECT_EQ(after.GetMaster()->Fields().isVoid, before.GetMaster()->Fields().isVoid);
        EXPECT_EQ(after.GetNumTargets(), before.GetNumTargets());
        EXPECT_EQ(after.GetTarget(0)->GetOnlineState(), ONLINE_SENT); // so it is not sent again
        EXPECT_THAT(Sent(after), ContainerEq(Sent(before)));
        EXPECT_THAT(Balances(), ContainerEq(balances));
    }
    // Converts to the form in which a transaction is sent, so two transactions count as equal when
    // the service would receive the same elements.
    static Elements Sent(const TransTag& trans) {
        Elements elements = sent::Of(VXTransToOfxPayrollTx(&trans));
        // The unique ID and time stamps are local to the file, and a downloaded transaction needs no clearing.
        for (const char* own : {"VXUNIQUEID", "CREATETIMESTAMP", "MODTIMESTAMP", "CLEARED"}) elements.erase(own);
        return elements;
    }

    // Works for any record type that has a service ID. Inactive records are included, because
    // older transactions may still refer to them.
    template <class Record>
    static void AssignIds(const EdListTag* list, std::int16_t view) {
        EdListViewIter all(list, view, ShowInactive);
        Record record;
        for (all.First(record); record.IsValid(); all.Next(record)) {
            record.SetPayrollServiceID();
            record.WriteToDisk(WriteChanged);
        }
    }

    // Both lists are acquired before the constructor body runs and serve every Apply call of the
    // test.
    EdListInternalLockList* records = EdListInternalLockList::AcquireLock(nullptr);
    TransLockList* transactions = TransLockList::AcquireLock(nullptr);
    // Set by the conversion of modifications. Only DeleteAndRestore resets it, so after several
    // responses it may describe an earlier one.
    bool created = false;
};

using BakeryDownload = Download<BakeryTest>;
using GarageDownload = Download<GarageTest>;

TEST_F(BakeryDownload, PaymentsComeBackAsTheyWereSent) {
    // The list is complete before the loop starts, because each pass removes a transaction and
    // adds another.
    const std::vector<std::uint32_t> all = Transactions("view IN (21, 23, 28, 30, 31, 32)");
    // Keeps the test from passing on an empty list. The garage test below makes no such demand.
    EXPECT_GT(all.size(), 1u);
    for (const std::uint32_t record : all) DeleteAndRestore(record);
}
TEST_F(GarageDownload, PaymentsComeBackAsTheyWereSent) {
    for (const std::uint32_t record : Transactions("view IN (21, 23, 28, 30, 31, 32)")) DeleteAndRestore(record);
}

TEST_F(BakeryDownload, AVoidPaymentIsVoidAgain) {
    const std::uint32_t record = Transactions("view = 21").front();
    std::unique_ptr<CTransaction> payment;
    // Exactly 0 is required here, so a positive result of Create also ends the test.
    ASSERT_EQ(CTransaction::Create(record, std::make_unique<TXNConfirm>(), payment), 0);
    ASSERT_TRUE(payment->Void() == 0 && payment->Save() == 0);
    payment.reset(); // releases its lock
    // Compares the void mark as well as the amounts, so a payment restored as an ordinary one
    // fails.
    DeleteAndRestore(record);
}

// Books an adjustment of one payroll item, as the company does, and returns its record number.
std::uint32_t Adjust(const char* name, bool wageBaseOnly) {
    CCPayItem item;
    EXPECT_TRUE(item.StringToItem(name)) << name;
    CCalcPayItem line(item.GetRecNum());
    // The wage base of 40.00 differs from the 5.00 that is booked below, so a mix-up of the two
    // changes the elements that are compared.
    line.wageBase = line.taxableWages = BalFromCents(40'00);
    const DateType32 date = GetSystemDate();
    CPayrollEmployee employee;
    EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).First(employee);
    // A change of the wage base alone moves no money, so it is finished with an empty account.
    const CAccnt account = wageBaseOnly ? CAccnt() : CAccnt::FindSpecial(PayrollExpenses);
    const TEditHolder edit(AllocTEdit());
    edit->SetType(TEditTag::newTrans);
    edit->SetView(TVIEW_LIABADJUST);
    // Each step needs the one before it: lock, fill, add the line, finish, record. The first
    // failure skips the rest.
    EXPECT_TRUE(LockTEditForEditing(edit.get()) &&
                FillTEditBuffer(0, edit.get(), TEditTag::newTrans, 0, nullptr, TVIEW_LIABADJUST) &&
                AddTargetForLiabAdjust(
                    edit.get(), line, BalFromCents(5'00), date, "corrected", wageBaseOnly, LIABADJUST_ADJUST) &&
                FinishTransForLiabAdjust(edit.get(), account, LIABADJUST_ADJUST, date, date, employee) &&
                edit->GetTrans()->Record(edit.get()));
    return Transactions("view = 23").back();
}

// Books five payroll items, each with and without an amount, which makes ten adjustments. The
// number of lines is checked in DeleteAndRestore, which compares the targets and the account
// balances before and after.
TEST_F(BakeryDownload, OnlyWhatTheCompanyPaysIsAdjustedByTwoLines) {
    for (const char* name : {"Social Security Company", "401(k) Match", "Medicare Employee", "Mileage", "Salary"}) {
        for (const bool wageBaseOnly : {false, true}) {
            SCOPED_TRACE(std::string(name) + (wageBaseOnly ? ", wage base" : ""));
            DeleteAndRestore(Adjust(name, wageBaseOnly));
        }
    }
}

// Covers transactions that the service itself makes. They all start from one response with ID 700:
// Response builds it, ApplyChanged alters and applies it, Modify sends a partial change, and
// Stored reads the result from the file.
class Withdrawal : public BakeryDownload {
public:
    // Returns a response that withdraws deposits, a fee and a tax from the company's bank account.
    std::unique_ptr<OEPayrollRs> Response(std::int64_t deposits = 1500'00) const {
        auto* const withdrawal = new OEPayrollTx;
        withdrawal->SetType(OE_ID_HALVPS_PAYROLLTX);
        withdrawal->SetPayrollTxID("700");
        withdrawal->SetPayrollTxType(OELiabilityCheckTx);
        withdrawal->SetOnService(true);
        withdrawal->SetDateTx(VXDateToOfxPayrollDateTime({6, 5, 2026}));
        withdrawal->SetName("Halvern Payroll Service");
        withdrawal->SetRefrenceNumber("TOPRINT");
        // This name matches no account. While the transaction is marked as on the service, the
        // company's chosen account is used and the name does not matter.
        withdrawal->SetAccountName("Whatever the service calls it");
        // The amount is the opposite of the sum of the lines: 1500.00 + 12.50 + 300.00 gives
        // -1812.50. MustAddUp shows that a difference of one cent is refused.
        withdrawal->SetAmount(Dollars(-deposits - 312'50));
        // Returns the line so that the caller can set what is special about it. Tests address the
        // lines by their order here: 0 is the deposits, 1 the fee and 2 the tax.
        const auto add = [&](std::int64_t cents) {
            auto* const line = new OETxLine;
            line->SetAmount(Dollars(cents));
            withdrawal->AppendTxLine(line);
            return line;
        };
        add(deposits)->SetIsDirectDeposit(true);
        add(12'50)->SetAccountName("Payroll Expenses");
        add(300'00)->SetPayrollItemID(std::to_string(tax.GetPayrollServiceID()));
        auto response = std::make_unique<OEPayrollRs>();
        response->AppendPayrollTx(withdrawal);
        return response;
    }
    // Several transactions may carry ID 700. The tests then expect to get the one that was booked
    // first.
    static TransTag Stored() {
        TransTag trans;
        EXPECT_TRUE(TransTag::ReadTrans(TargNumToMasterNum(PayrollTxTargFromID(700)), &trans));
        return trans;
    }

    // Applies the response after `edit` has changed its withdrawal. The user picks no payee.
    template <class Edit>
    bool ApplyChanged(Edit edit) {
        // Without a matching vendor the download asks for a payee. The form must have an answer,
        // and cancelling it leaves the payment without one.
        desk.OnForm(form::ChooseName::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
        const auto response = Response();
        // Names an account that the file has, so that a refusal can only come from what `edit`
        // changes.
        response->GetPayrollTx(0)->SetAccountName("Checking");
        // Runs last and can therefore replace any of the values above, including the account name.
        edit(*response->GetPayrollTx(0));
        return Apply(*response);
    }
    // Applies a modification of transaction 700 that carries only what `edit` sets.
    template <class Edit>
    bool Modify(Edit edit) {
        // Type, date and amount stay unset unless `edit` sets them, and what is unset must not
        // change the stored transaction.
        OEPayrollRs response;
        response.AppendPayrollTxMod(new OEPayrollTxMod);
        response.GetPayrollTxMod(0)->SetPayrollTxID("700");
        edit(*response.GetPayrollTxMod(0));
        return Apply(response);
    }
    // Counts instead of looking one up, so that a duplicate shows.
    static std::size_t Booked() { return Transactions("payrollServiceID = 700").size(); }
    static void Unchanged(OEPayrollTx&) {}

    // The base class has numbered the payroll items by the time this member is initialised, so the
    // item already has its service ID.
    CCPayItem tax = CCPayItem().FindSpecialPayItem(FederalWithholding);
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
};

TEST_F(Withdrawal, IsBookedToTheCompanysOwnAccounts) {
    // Starts below the ID of the withdrawal. Booking 700 must move the counter to 701, so that a
    // payment of the company's own does not get the same ID.
    prefs.SetLocalNextPayrollTxID(650);
    CName vendor;
    // The vendor has to exist beforehand, because this test sets no answer for the form that asks
    // for a payee.
    if (!vendor.StringToItem("Halvern Payroll Service")) {
        vendor = CName(CName::newRecord);
        ASSERT_TRUE(vendor.SaveQualifiedName("Halvern Payroll Service", VendorName));
    }
    ASSERT_TRUE(Apply(*Response()));
    const TransTag trans = Stored();
    const TargType& own = *trans.GetTarget(0);
    EXPECT_EQ(own.GetView(), TVIEW_LIABCHECK);
    EXPECT_EQ(own.GetDate(), DateType32(6, 5, 2026));
    EXPECT_EQ(own.GetAccount().GetName().str(), "Checking"); // the company's own choice
    EXPECT_EQ(own.GetName().GetRecNum(), vendor.GetRecNum());
    // The reference number "TOPRINT" becomes the print mark and is not kept as a document number.
    EXPECT_TRUE(own.GetToBePrinted());
    EXPECT_TRUE(own.GetDocument().IsEmpty());
    EXPECT_TRUE(own.GetOnService());
    EXPECT_EQ(own.GetOnlineState(), ONLINE_SENT);
    EXPECT_EQ(own.GetPayrollEverSent(), 1);

    ASSERT_EQ(trans.GetNumTargets(), 3); // the line without a payroll item comes first
    const CCPayItem deposit = CCPayItem().FindSpecialPayItem(DirectDeposit);
    // The response has the deposits first, but the stored order is 12.50, 1500.00, 300.00. An item
    // of 0 means that the line has no payroll item.
    const struct {
        std::int64_t cents;
        std::int32_t item;
        CAccnt account;
    } lines[] = {{12'50, 0, CAccnt::FindSpecial(PayrollExpenses)},
                 {1500'00, deposit.GetRecNum(), deposit.GetLiabilityAccount()},
                 {300'00, tax.GetRecNum(), tax.GetLiabilityAccount()}};
    // Target 0 is the bank account's own line, so expected line i is target i + 1.
    for (std::int32_t i = 0; i < 3; ++i) {
        const TargType& line = *trans.GetTarget(i + 1);
        EXPECT_EQ(line.GetAmount(), BalFromCents(lines[i].cents)) << i;
        EXPECT_EQ(line.GetPayItem().GetRecNum(), lines[i].item) << i;
        EXPECT_EQ(line.GetAccount().GetRecNum(), lines[i].account.GetRecNum()) << i;
        EXPECT_EQ(line.GetHasPayItem(), lines[i].item != 0) << i;
        // Only lines with a payroll item repeat the payee of the payment. The fee line has none.
        EXPECT_EQ(line.GetName().GetRecNum(), lines[i].item != 0 ? vendor.GetRecNum() : 0) << i;
    }
    EXPECT_EQ(prefs.GetLocalNextPayrollTxID(), 701u);
}

TEST_F(Withdrawal, IsBookedOnceHoweverOftenItComes) {
    desk.OnForm(form::ChooseName::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    const std::size_t before = Transactions("1").size();
    ASSERT_TRUE(Apply(*Response()));
    // The same ID with other deposits is a correction: 1600.00 + 312.50 gives 1912.50 in the
    // transaction that is already there.
    ASSERT_TRUE(Apply(*Response(1600'00)));
    EXPECT_EQ(Transactions("1").size(), before + 1);
    EXPECT_EQ(Stored().GetTarget(0)->GetAmount(), BalFromCents(-1912'50));

    // A payment of the company's own that happens to have the same ID is a different transaction.
    TransTag own = Stored();
    // ID, type and date stay equal, so this mark is all that tells the two payments apart.
    own.GetTarget(0)->SetOnService(false);
    ASSERT_NE(StoreTrans(own), 0u);
    // Whatever the first pass books, the second must find again. The total may end only one above
    // the earlier count, and the company's own payment must keep 1912.50 although the response
    // says 1812.50.
    for (int time = 0; time < 2; ++time) ASSERT_TRUE(Apply(*Response()));
    EXPECT_EQ(Transactions("1").size(), before + 2);
    EXPECT_EQ(Stored().GetTarget(0)->GetAmount(), BalFromCents(-1912'50));
}

TEST_F(Withdrawal, IsBookedWholeOrNotAtAll) {
    desk.OnForm(form::ChooseName::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    const std::size_t before = Transactions("1").size();
    auto nowhere = Response();
    // The added line names neither an account nor a payroll item. The other three lines are valid,
    // yet the whole withdrawal must be refused.
    nowhere->GetPayrollTx(0)->AppendTxLine(new OETxLine);
    EXPECT_FALSE(Apply(*nowhere));
    EXPECT_TRUE(log.Has("AccountName tag is not valid"));
    // A low value makes any advance visible. The failed bookings below must leave it at 1.
    prefs.SetLocalNextPayrollTxID(1);
    // The transaction's lines cannot be written, so nothing of the transaction may stay behind.
    Refuse(StoreOperation::Write, {.table = "line"});
    EXPECT_FALSE(Apply(*Response()));
    // This is the largest unsigned 32-bit number, and adding one would wrap the counter to 0.
    EXPECT_FALSE(ApplyChanged([](OEPayrollTx& tx) { tx.SetPayrollTxID("4294967295"); })); // no ID follows it
    EXPECT_EQ(prefs.GetLocalNextPayrollTxID(), 1u);
    // Without the counter a payment of the company's own would get the same ID.
    Refuse(StoreOperation::Write, {.table = "LocalNextPayrollTxID"});
    EXPECT_FALSE(Apply(*Response()));
    EXPECT_EQ(Transactions("1").size(), before);
}

// A restored backup may lack the ID of the direct-deposit item.
TEST_F(Withdrawal, WithoutTheTaxServiceHasOnlyDeposits) {
    // Puts an ID that no payroll item has on the tax line, which is not marked as a direct
    // deposit.
    const auto nameUnknownItem = [](OEPayrollTx& tx) { tx.GetTxLine(2)->SetPayrollItemID("900"); };
    // With the tax service on, the unknown item might be a tax, so it must not be taken for a
    // deposit.
    SetFeatureStatus(FeatureTFP);
    EXPECT_FALSE(ApplyChanged(nameUnknownItem));
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    // Two different unknown IDs cannot both belong to the one direct-deposit item, so this is
    // refused even without the tax service.
    EXPECT_FALSE(ApplyChanged([&](OEPayrollTx& tx) { // has taxes, from before the tax service ended
        nameUnknownItem(tx);
        tx.GetTxLine(0)->SetPayrollItemID("901");
    }));
    ASSERT_TRUE(ApplyChanged(nameUnknownItem));
    const TransTag trans = Stored();
    // The fee is stored first and the deposits second, so the line with the unknown ID is target
    // 3.
    const TargType& line = *trans.GetTarget(3);
    EXPECT_EQ(line.GetPayItem().GetSpecial(), DirectDeposit);
    EXPECT_EQ(line.GetAccount().GetRecNum(), line.GetPayItem().GetLiabilityAccount().GetRecNum());
}

TEST_F(Withdrawal, FromAnAccountThatTheFileLacksIsBookedOnTheServiceAccount) {
    desk.OnForm(form::ChooseAccount::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    // The account name counts only when the transaction is not marked as on the service, so both
    // have to change.
    const auto nameOtherBank = [](OEPayrollTx& tx) { tx.SetAccountName("Old Bank"), tx.SetOnService(false); };
    ASSERT_TRUE(ApplyChanged(nameOtherBank));
    EXPECT_EQ(Stored().GetTarget(0)->GetAccount().GetName().str(), "Checking");

    // Takes the account away from the bank line, which has position 0. The modification below
    // names no account, so the service account must be filled in again.
    RunSql("UPDATE line SET account = 0 WHERE position = 0 AND trans = ?", Stored().GetMaster()->GetRecNum());
    ASSERT_TRUE(Modify([](OEPayrollTx& tx) { tx.SetPayrollTxType(OELiabilityCheckTx), tx.SetMemo("again"); }));
    EXPECT_EQ(Stored().GetTarget(0)->GetAccount().GetName().str(), "Checking");

    // Another account than a bank's is not used in its place.
    prefs.SetServiceLiabAccnt(CAccnt::FindSpecial(PayrollLiabilities), nullptr);
    // Under a new ID this has to be booked afresh. With 700 it would only update the transaction
    // that exists.
    const auto another = [&](OEPayrollTx& tx) { nameOtherBank(tx), tx.SetPayrollTxID("701"); };
    desk.AnswerText("Old Bank");
    EXPECT_FALSE(ApplyChanged(another));
    EXPECT_TRUE(Transactions("payrollServiceID = 701").empty());
}

TEST_F(Withdrawal, ALineOnAnAccountThatTheFileLacksIsAnExpense) {
    desk.OnForm(form::ChooseAccount::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    const auto nameOtherAccount = [](OEPayrollTx& tx) { tx.GetTxLine(1)->SetAccountName("Bank Charges"); };
    ASSERT_TRUE(ApplyChanged(nameOtherAccount));
    EXPECT_EQ(Stored().GetTarget(1)->GetAccount().GetRecNum(), CAccnt::FindSpecial(PayrollExpenses).GetRecNum());

    // Without its special mark the expense account can no longer be found as the replacement, so
    // the next withdrawal must be refused.
    RunSql("UPDATE account SET special = 0 WHERE rec = ?", CAccnt::FindSpecial(PayrollExpenses).GetRecNum());
    EXPECT_FALSE(ApplyChanged([&](OEPayrollTx& tx) { nameOtherAccount(tx), tx.SetPayrollTxID("701"); }));
    EXPECT_TRUE(Transactions("payrollServiceID = 701").empty());
}

TEST_F(Withdrawal, MustAddUp) {
    const auto oneCentMore = [](OEPayrollTx& tx) { tx.SetAmount(Dollars(-1812'51)); };
    EXPECT_FALSE(ApplyChanged(oneCentMore));
    EXPECT_EQ(Booked(), 0u);
    ASSERT_TRUE(ApplyChanged(Unchanged));
    // The modification brings only a new amount. It is checked against the stored lines, which
    // still add up to 1812.50.
    EXPECT_FALSE(Modify(oneCentMore));
    EXPECT_EQ(Stored().GetTarget(0)->GetAmount(), BalFromCents(-1812'50));
}

TEST_F(Withdrawal, AnotherTypeOrDateIsAnotherTransaction) {
    ASSERT_TRUE(ApplyChanged(Unchanged));
    // The first pass adds three variants to the original, which makes four. The second must find
    // each of them by ID, type and date, so the count stays at four.
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(ApplyChanged([](OEPayrollTx& tx) { tx.SetDateTx(VXDateToOfxPayrollDateTime({6, 19, 2026})); }));
        ASSERT_TRUE(ApplyChanged([](OEPayrollTx& tx) { tx.SetPayrollTxType(OERefundTx); }));
        ASSERT_TRUE(ApplyChanged([](OEPayrollTx& tx) { tx.SetPayrollTxType(OEDirectDepositTx); }));
        EXPECT_EQ(Booked(), 4u);
    }
    // With the type given, the change goes to the deposit. The check that was booked first must
    // keep its view and date.
    ASSERT_TRUE(Modify([](OEPayrollTx& tx) { tx.SetPayrollTxType(OEDirectDepositTx), tx.SetMemo("the deposit"); }));
    EXPECT_EQ(Stored().GetTarget(0)->GetView(), TVIEW_LIABCHECK);
    EXPECT_EQ(Stored().GetTarget(0)->GetDate(), DateType32(6, 5, 2026));
}

TEST_F(Withdrawal, IsFoundByAModificationOfAnyType) {
    ASSERT_TRUE(ApplyChanged(Unchanged));
    const std::uint32_t record = Stored().GetMaster()->GetRecNum();
    // No transaction 700 has this type, so the existing one is found by its ID and converted. It
    // keeps its record number and is not booked anew.
    ASSERT_TRUE(Modify([](OEPayrollTx& tx) { tx.SetPayrollTxType(OETransferTx); }));
    EXPECT_EQ(Booked(), 1u);
    EXPECT_EQ(Transactions("view = 26 AND payrollServiceID = 700"), std::vector{record});
}

TEST_F(Withdrawal, AModificationWithAnAmountEndsAVoid) {
    ASSERT_TRUE(ApplyChanged(Unchanged));
    TransTag voided = Stored();
    const BalType amount = voided.GetTarget(0)->GetAmount();
    RunSql("UPDATE trans SET isVoid = 1 WHERE rec = ?", voided.GetMaster()->GetRecNum());
    // The amount equals the stored one, so its presence alone ends the void, not a change of
    // value.
    ASSERT_TRUE(Modify([&](OEPayrollTx& tx) { tx.SetAmount(VXBalTypeToOfxPayrollAmount(amount)); }));
    EXPECT_FALSE(SourceTargIsVoid(*Stored().GetTarget(0)));
}

TEST_F(Withdrawal, ACheckThatWasPrintedElsewhereIsNotPrintedAgain) {
    ASSERT_TRUE(ApplyChanged(Unchanged));
    // The response asks for printing. Without this check the test could pass on a payment that
    // never had the mark.
    ASSERT_TRUE(Stored().GetTarget(0)->GetToBePrinted());
    ASSERT_TRUE(Modify([](OEPayrollTx& tx) { tx.SetRefrenceNumber("1016"); }));
    EXPECT_FALSE(Stored().GetTarget(0)->GetToBePrinted());
    EXPECT_EQ(Stored().GetTarget(0)->GetDocument().str(), "1016");
}

TEST_F(Withdrawal, OnlyAMarkerClearsThePayee) {
    CName vendor(CName::newRecord);
    ASSERT_TRUE(vendor.SaveQualifiedName("Town Treasurer", VendorName));
    // Both texts are read as empty, which is how a name is removed; leaving the name out keeps it.
    // The second pass starts by giving transaction 700 its payee back.
    for (const char* marker : {"^@~*", "__OFX_EMPTY_STRING__"}) {
        ASSERT_TRUE(ApplyChanged([](OEPayrollTx& tx) { tx.SetName("Town Treasurer"); }));
        ASSERT_TRUE(Modify([](OEPayrollTx& tx) { tx.SetEmployeeID("32000"); })); // no employee has this ID
        EXPECT_EQ(Stored().GetTarget(0)->GetName().GetRecNum(), vendor.GetRecNum());
        ASSERT_TRUE(Modify([&](OEPayrollTx& tx) { tx.SetPayrollTxType(OELiabilityCheckTx), tx.SetName(marker); }));
        const TransTag trans = Stored();
        // Runs up to and including the number of targets, because target 0, the bank line, is not
        // part of that number.
        for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i)
            EXPECT_FALSE(trans.GetTarget(i)->GetName().IsValid()) << i;
    }
}

// A look-up that failed would book the transaction a second time, or without one of its payroll items or accounts.
TEST_F(Withdrawal, AFailedReadChangesNothing) {
    // The second type books a second transaction under the same ID, so the count is 1 in the first
    // pass and 2 in the second.
    for (const OEPayrollTxType type : {OELiabilityCheckTx, OEDirectDepositTx}) {
        const auto apply = [&] {
            return ApplyChanged([&](OEPayrollTx& tx) { tx.SetPayrollTxType(type), tx.SetName("^@~*"); });
        };
        // Books the transaction before anything fails. From then on each call is an update, and a
        // look-up wrongly taken for "not found" would raise the count.
        ASSERT_TRUE(apply());
        const std::size_t booked = Booked();
        for (const char* table : {"trans", "line", "pay_item", "account"}) ExpectEachFailedReadToFail(table, apply);

        // Measures how many queries one successful update runs.
        const std::uint32_t before = QueriesRun();
        ASSERT_TRUE(apply());
        // Lets `skip` queries through and fails the next one. With three queries, the passes fail
        // the first, the second and the third.
        for (std::uint32_t skip = 0, queries = QueriesRun() - before; skip < queries; ++skip) {
            FailQuery(QueryFailure::Fails, skip);
            EXPECT_FALSE(apply()) << "query " << skip;
        }
        EXPECT_EQ(Booked(), booked);
    }
    // The failed look-up must not be read as "no such transaction", or the modification would
    // create an adjustment.
    FailQuery(QueryFailure::Fails);
    EXPECT_FALSE(Modify([](OEPayrollTx& tx) {
        tx.SetPayrollTxType(OELiabilityAdjustmentTx);
        tx.SetDateTx(VXDateToOfxPayrollDateTime({6, 5, 2026}));
    }));
    EXPECT_FALSE(created);
    EXPECT_EQ(Booked(), 2u);
}

// A deposit that the employee's bank has returned.
TEST_F(BakeryDownload, AReturnedDepositGoesBackToTheServiceAccount) {
    OEPayrollRs response;
    // Amount and line cancel out: 90.00 on the bank account stands against -90.00 on the deposit
    // item.
    const auto add = [&response](std::int64_t cents) {
        auto* const deposit = new OEPayrollTxMod;
        deposit->SetPayrollTxID("55");
        deposit->SetPayrollTxType(OEDirectDepositTx);
        deposit->SetDateTx(VXDateToOfxPayrollDateTime({6, 9, 2026}));
        deposit->SetEmployeeName("Pat Lee");
        deposit->SetMemo("not shown");
        deposit->SetAmount(Dollars(cents));
        auto* const line = new OETxLine;
        line->SetIsDirectDeposit(true);
        line->SetAmount(Dollars(-cents));
        deposit->AppendTxLine(line);
        response.AppendPayrollTxMod(deposit);
    };
    add(90'00);
    // Both modifications are in one response, so the second must find what the first has just
    // booked and change it to 80.00.
    add(80'00); // the same one, corrected
    ASSERT_TRUE(Apply(response));
    EXPECT_FALSE(created); // the service created it
    const std::vector<std::uint32_t> deposits = Transactions("view = 2 AND payrollServiceID = 55");
    ASSERT_EQ(deposits.size(), 1u);
    TransTag trans;
    ASSERT_TRUE(TransTag::ReadTrans(deposits[0], &trans));
    EXPECT_EQ(trans.GetTarget(0)->GetAccount().GetName().str(), "Checking");
    // The memo is made from the employee's name, and the memo that the service sent is dropped.
    EXPECT_EQ(trans.GetTarget(0)->GetStrMemo().str(), "Direct deposit returned: Pat Lee");
    EXPECT_EQ(trans.GetTarget(0)->GetAmount(), BalFromCents(80'00));
    EXPECT_EQ(trans.GetTarget(1)->GetPayItem().GetSpecial(), DirectDeposit);
}

} // namespace
