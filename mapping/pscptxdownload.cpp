// Applies downloaded payroll transactions to the company file.
#include "mapping/pscptxdownload.h"

#include "exchange/payrolllevelhandler.h"
#include "exchange/psqueue.h"
#include "foundation/checkedreads.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/entryeditor/paylines.h"
#include "host/entryeditor/tedit.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/locks.h"
#include "host/hostbase/select.h"
#include "host/hostbase/texts.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/ofxmodel/objects.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "mapping/namedictionaries.h"
#include "mapping/payitemofline.h"
#include "mapping/pscptx.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "resources/texts/service.h"
#include "service/psdebug.h"
#include "service/psidqueries.h"
#include "service/psverify.h"
#include "sync/psmanage.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

namespace {

bool IsDeposit(const OEPayrollTx& from) {
    const OEPayrollTxType type = from.GetPayrollTxType();
    return from.ValidateTag(OE_ID_HALVPS_PAYROLLTXTYPE) &&
           (type == OEDirectDepositTx || type == OEOtherDirectDepositTx);
}

// Sets the line's name to the employee with that service ID. Returns false if there is none.
bool SetEmployee(TargType& line, const OEString& id) {
    CPayrollEmployee employee;
    if (!id.IsEmpty()) VXWendraEmpIDToEmp(employee, id);
    if (employee.IsValid()) line.SetName(employee);
    return employee.IsValid();
}

// A marker gives the empty name, which clears the payee. Returns no value if the company has no such name.
std::optional<CName> FindPayee(const OEPayrollTx& from) {
    CName payee;
    OfxNameToVXName(payee, from.GetName());
    if (!payee.IsValid() && !IsOfxMarker(from.GetName())) return std::nullopt;
    return payee;
}

void FillIdentity(const OEPayrollTx& from, TEditTag& edit, TargType& own) {
    if (from.ValidateTag(OE_ID_HALVPS_PAYROLLTXTYPE)) {
        edit.SetView(OfxPayrollTxTypeToVXTView(from.GetPayrollTxType()));
        OfxPayrollTxSetVXTargBits(from.GetPayrollTxType(), own);
    }
    if (from.ValidateTag(OE_ID_HALVPS_PAYROLLTXID)) own.SetPayrollServiceID(OfxTransactionID(from.GetPayrollTxID()));
    if (from.ValidateTag(OE_ID_HALVPS_DTTX)) own.SetDate(OfxPayrollDateTimeToVXDate(from.GetDateTx()));
    if (from.ValidateTag(OE_ID_HALVPS_REFNUM)) {
        const bool toPrint = from.GetRefrenceNumber() == ofxToBePrinted;
        own.SetToBePrinted(toPrint);
        own.SetDocument(toPrint ? "" : ReadOfxText(from.GetRefrenceNumber()).GetText());
    }
}

void FillMemo(const OEPayrollTx& from, TargType& own) {
    if (IsDeposit(from)) {
        const Util::TString memo = ResourceText(text::ReturnedDepositMemo);
        own.SetStrMemo(ParamString(memo, ReadOfxText(from.GetEmployeeName()).GetText()).c_str());
    } else if (from.ValidateTag(OE_ID_HALVPS_MEMO)) {
        own.SetStrMemo(ReadOfxText(from.GetMemo()).GetText());
    }
}

// Sets the account of the transaction itself. Returns false if it has none.
bool FillAccount(const OEPayrollTx& from, TargType& own) {
    CAccnt account;
    OfxNameToVXAccnt(account, from.GetAccountName());
    if (!account.IsValid() && IsDeposit(from)) GetPPayrollDynPrefs()->GetServiceLiabAccnt(account);
    if (!account.IsValid() && !own.GetAccount().IsValid() && from.GetPayrollTxType() == OELiabilityCheckTx)
        account = WithdrawalAccount();
    if (account.IsValid()) own.SetAccount(account);
    return own.GetAccount().IsValid();
}

// --- lines

enum class Part : std::uint8_t { Whole, Major, Minor }; // a company-paid accrual has a major and a minor line

// Without the tax service the file takes no payroll items, and may lack those of an earlier withdrawal of taxes.
bool MayLackPayItems() {
    const CPayrollServiceManager* const manager = GetActivePayrollServiceManager();
    return manager && manager->m_bSkipPayrollItems;
}

bool FillLineAccount(const OETxLine& from, Part part, bool useItemAccounts, TargType& line) {
    const CCPayItem item = line.GetPayItem();
    if (item.IsValid()) {
        const CAccnt liability = item.GetLiabilityAccount(); // wages and additions have none
        if (useItemAccounts)
            line.SetAccount(part == Part::Major || !liability.IsValid() ? item.GetExpenseAccount() : liability);
        return true;
    }
    if (!from.ValidateTag(OE_ID_HALVPS_ACCTNAME)) {
        const CAccnt liabilities = CAccnt::FindSpecial(PayrollLiabilities);
        if (from.ValidateTag(OE_ID_HALVPS_PITEMID) && MayLackPayItems() && liabilities.IsValid()) {
            line.SetAccount(liabilities);
            return true;
        }
        Log::Error("AccountName tag is not valid");
        return false;
    }
    CAccnt account;
    OfxNameToVXAccnt(account, from.GetAccountName());
    const CAccnt fees = GetPPayrollDynPrefs()->GetServiceFeesAccnt();
    const bool isFee = !from.ValidateTag(OE_ID_HALVPS_ISDIRDEP) && fees.IsValid() && !fees.GetName().IsEmpty();
    if (isFee) account = fees;
    if (!account.IsValid()) account = CAccnt::FindSpecial(PayrollExpenses); // the user chose none
    line.SetAccount(account);
    if (!account.IsValid()) Log::Error("PS_ERROR: There is no account for a line of the payroll txn.\n");
    return account.IsValid();
}

void FillLineClass(const OETxLine& from, TargType& line) {
    if (from.ValidateTag(OE_ID_HALVPS_CLASS)) {
        CClass payClass;
        OfxNameToVXClass(payClass, from.GetClass());
        line.SetClass(payClass);
    }
    if (!from.ValidateTag(OE_ID_HALVPS_ACCTNAME) || from.ValidateTag(OE_ID_HALVPS_ISDIRDEP)) return;
    const CClass fees = GetPPayrollDynPrefs()->GetClassForPSFees();
    if (fees.IsValid()) line.SetClass(fees);
}

bool OfxPayrollTxFillVXTxLine(const OEPayrollTx& transaction, const OETxLine& from, Part part, bool useItemAccounts,
                              TargType& line) {
    CCPayItem item;
    GetPayItemFromOfxTxLine(transaction, &from, item);
    line.SetPayItem(item);
    if (part == Part::Major) line.SetMajorPayItem(1);
    if (part == Part::Minor) line.SetMinorPayItem(1);
    if (from.ValidateTag(OE_ID_HALVPS_AMT)) {
        const BalType amount = OfxPayrollAmountToVXBalType(from.GetAmount());
        line.SetAllAmounts(part == Part::Minor ? -amount : amount);
    }
    if (!FillLineAccount(from, part, useItemAccounts, line)) return false;
    if (from.ValidateTag(OE_ID_HALVPS_MEMO)) line.SetStrMemo(ReadOfxText(from.GetMemo()).GetText());
    if (from.ValidateTag(OE_ID_HALVPS_WAGEBASE)) line.SetWageBase(OfxPayrollAmountToVXBalType(from.GetWageBase()));
    if (from.ValidateTag(OE_ID_HALVPS_TAXABLEWAGES))
        line.SetIncomeSubjectToTax(OfxPayrollAmountToVXBalType(from.GetTaxableWages()));
    FillLineClass(from, line);
    SetEmployee(line, from.GetEmployeeID());
    if (transaction.ValidateTag(OE_ID_HALVPS_PAYROLLTXTYPE))
        OfxPayrollTxSetVXTargBits(transaction.GetPayrollTxType(), line);
    return true;
}

bool IsAccrual(const OEPayrollTx& from) {
    if (!from.ValidateTag(OE_ID_HALVPS_PAYROLLTXTYPE)) return false;
    switch (from.GetPayrollTxType()) {
    case OECarryOverTx: return TypeIsAccrual(LIABADJUST_CARRYOVER);
    case OEPriorPaymentTx: return TypeIsAccrual(LIABADJUST_PRIORPMT);
    case OELiabilityAdjustmentTx: return TypeIsAccrual(LIABADJUST_ADJUST);
    case OERefundTx: return TypeIsAccrual(LIABADJUST_REFUND);
    default: return false;
    }
}

// Adds the line of a payroll item. In an accrual, an item that the company pays has two: one on its expense account and
// one on its liability account.
bool OfxPayrollTxAddVXPayItemTargets(const OEPayrollTx& from, const OETxLine& line, const CCPayItem& item,
                                     bool useItemAccounts, TransTag& trans) {
    const auto add = [&](Part part) {
        return OfxPayrollTxFillVXTxLine(from, line, part, useItemAccounts, trans.AddTarget());
    };
    const bool isPair = IsAccrual(from) && IsCompanyPaid(item) && item.GetExpenseAccount().IsValid();
    return isPair ? add(Part::Major) && add(Part::Minor) : add(Part::Whole);
}

// Replaces the transaction's lines: first those on accounts, then those of payroll items.
bool FillLines(const OEPayrollTx& from, bool useItemAccounts, TransTag& trans) {
    if (from.GetNumTxLine() == 0) return true;
    trans.DeleteTargs(1);
    trans.GetTarget(0)->SetMajorPayItem(0);
    trans.GetTarget(0)->SetPayItem(CCPayItem());
    for (const bool ofItems : {false, true}) {
        for (std::uint32_t i = 0; i < from.GetNumTxLine(); ++i) {
            const OETxLine& line = *from.GetTxLine(i);
            CCPayItem item;
            if (GetPayItemFromOfxTxLine(from, &line, item) != ofItems) continue;
            const bool added = ofItems ? OfxPayrollTxAddVXPayItemTargets(from, line, item, useItemAccounts, trans)
                                       : OfxPayrollTxFillVXTxLine(from, line, Part::Whole, false, trans.AddTarget());
            if (!added) return false;
        }
    }
    return true;
}

// The payee is also the name on the lines of the payroll items.
void NamePayee(const CName& payee, TransTag& trans) {
    for (std::int32_t i = 1; i <= trans.GetNumTargets(); ++i)
        if (trans.GetTarget(i)->GetPayItem().IsValid()) trans.GetTarget(i)->SetName(payee);
}

} // namespace

bool OfxPayrollTxFillVXTEdit(const OEPayrollTx* transaction, TEditTag* edit) {
    const OEPayrollTx& from = *transaction;
    const ReadWatch reads;
    TransTag& trans = *edit->GetTrans();
    TargType& own = *trans.GetTarget(0);
    FillIdentity(from, *edit, own);
    const std::optional<CName> payee = FindPayee(from);
    if (!SetEmployee(own, from.GetEmployeeID()) && payee) own.SetName(*payee);
    FillMemo(from, own);
    if (from.ValidateTag(OE_ID_HALVPS_AMT)) own.SetAllAmounts(OfxPayrollAmountToVXBalType(from.GetAmount()));
    const bool hasAccount = FillAccount(from, own);
    if (!FillLines(from, hasAccount, trans)) return false;
    bool& isVoid = trans.GetMaster()->Fields().isVoid;
    if (own.GetAmount().IsNonZero()) isVoid = false; // this replaces a void that waited
    else if (from.GetVoid() && WendraIsVoid(&trans, VoidEverything)) isVoid = true;
    if (from.ValidateTag(OE_ID_HALVPS_DTPAYPDEND))
        own.SetThruDate(OfxPayrollDateTimeToVXDate(from.GetDatePayPeriodEnd()));
    if (from.GetPayrollTxType() == OELiabilityCheckTx && payee) NamePayee(*payee, trans);
    own.SetOnlineState(ONLINE_SENT);
    own.SetPayrollEverSent(EverSent);
    if (from.ValidateTag(OE_ID_HALVPS_ONSERVICE)) own.SetOnService(from.GetOnService());
    return !reads.Failed();
}

// --- storing

namespace {

// A missing lock is only logged: the host takes its own locks before it records the transaction.
void CheckAccountLock(const TargType& own, const EdListInternalLockList& records) {
    const CAccnt account = own.GetAccount();
    if (account.IsValid() && !records.GetLockForItem(account)) Log::Error("Failed to get lock on Account");
}

// Raises the next ID, so that no later transaction gets this one. Returns false if it could not be stored.
bool RaiseNextID(std::uint32_t id) {
    if (id == std::numeric_limits<std::uint32_t>::max()) {
        Log::Error("PS_ERROR: The ID of the payroll txn leaves no next ID.\n");
        return false;
    }
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    return counters.GetLocalNextPayrollTxID() > id || counters.SetLocalNextPayrollTxID(id + 1);
}

// A transaction's amount must equal the sum of its lines, except for an adjustment without an account. Any transaction
// but a withdrawal by the service may have no lines.
bool LinesAddUp(const TransTag& trans) {
    const TargType& own = *trans.GetTarget(0);
    const bool isCheck = own.GetView() == TVIEW_LIABCHECK;
    if (trans.GetNumTargets() == 0 ? !isCheck || !own.GetOnService() : !isCheck && !own.GetAccount().IsValid())
        return true;
    if (!BalSubtract(own.GetAmount(), BalancingAmount(trans)).IsNonZero()) return true;
    Log::Error("PS_ERROR: The lines of the payroll txn don't add up to its amount.\n");
    return false;
}

bool Record(TEditTag& edit, const EdListInternalLockList& records) {
    TransTag& trans = *edit.GetTrans();
    CheckAccountLock(*trans.GetTarget(0), records);
    TEditObjIDsTag context{.showErrors = PSDebugFlag("DebugDisplayDownloadError", false)};
    return LinesAddUp(trans) && PreValidateTrans(&edit, context) >= 0 && TEditGetInternalLocks(&edit) &&
           PostValidateTrans(&edit, context) >= 0 && trans.Record(&edit) &&
           RaiseNextID(trans.GetTarget(0)->GetPayrollServiceID());
}

// The fields that distinguish transactions with the same ID.
struct Identity {
    TViewType view = TVIEW_NONE;
    DateType32 date;
    bool onService = false;
};

Identity IdentityOf(const OEPayrollTx& from) {
    const bool hasType = from.ValidateTag(OE_ID_HALVPS_PAYROLLTXTYPE);
    return {hasType ? OfxPayrollTxTypeToVXTView(from.GetPayrollTxType()) : TViewType{0},
            OfxPayrollDateTimeToVXDate(from.GetDateTx()), from.GetOnService() != 0};
}

// The ID alone proves nothing: the company may have given it to a payment that the service doesn't know yet.
bool Repeats(const Identity& later, const Identity& earlier) {
    const bool fromService = earlier.onService || !ViewIsPayroll(earlier.view);
    return fromService && later.view == earlier.view && later.date == earlier.date;
}

struct StoredTx {
    std::uint32_t record = 0;
    Identity identity;
};

// Deposits and transfers are not among the payroll transactions. Returns false if a read failed.
bool AddDeposits(std::uint32_t id, std::vector<std::uint32_t>& found) {
    DQEWrapper query = DQE::Select({RowKind::NonPayrollLines}, {Col::Transaction});
    query.SetStatement(Col::View, SelectOp::In, InList({TVIEW_DEPOSIT, TVIEW_TRANSFER}));
    query.SetStatement(Col::ServiceId, SelectOp::Equal, id);
    if (!query.DoQuery().Succeeded()) return false;
    for (bool row = query.First(); row; row = query.Next()) found.push_back(query.GetTransPtrType(0));
    return true;
}

// Returns the transactions with the downloaded one's ID, payroll transactions first, or no value if a read failed.
std::optional<std::vector<StoredTx>> FindStored(const OEPayrollTx& from) {
    std::vector<StoredTx> stored;
    const auto records = FindPayrollTxs(from);
    if (!records) return std::nullopt;
    for (const std::uint32_t record : *records) {
        TargType own;
        if (!own.ReadFromMaster(record)) return std::nullopt;
        stored.push_back({record, {own.GetView(), own.GetDate(), own.GetOnService()}});
    }
    return stored;
}

// If several transactions have its ID, a modification refers to the one of its own kind.
std::uint32_t ChooseModified(const std::vector<StoredTx>& stored, const Identity& change) {
    const auto likeness = [&](const StoredTx& one) {
        return std::tuple(one.identity.view == change.view, one.identity.onService == change.onService,
                          one.identity.date == change.date);
    };
    return std::ranges::max(stored, {}, likeness).record;
}

bool Create(const OEPayrollTx& from, const EdListInternalLockList& records) {
    const TEditHolder edit(AllocTEdit());
    if (!edit) return false;
    edit->SetType(TEditTag::newTrans);
    LockReturnInfoType refused;
    return edit->GetTrans()->AcquireTransLock(&refused) && OfxPayrollTxFillVXTEdit(&from, edit.get()) &&
           Record(*edit, records);
}

bool Change(const OEPayrollTx& from, std::uint32_t stored, const EdListInternalLockList& records) {
    const TEditHolder edit(AllocTEdit());
    if (!edit || !FillTEditBuffer(stored, edit.get(), TEditTag::existingTrans)) return false;
    if (!LockTEditForEditing(edit.get())) {
        Log::Error("PS_ERROR: Failed to lock transaction for editing.\n");
        return false;
    }
    if (OfxPayrollTxFillVXTEdit(&from, edit.get()) && Record(*edit, records)) return true;
    Log::Error("PS_ERROR: Failed to record transaction.\n");
    return false;
}

} // namespace

std::optional<std::vector<std::uint32_t>> FindPayrollTxs(std::uint32_t id, bool withDeposits) {
    std::vector<std::uint32_t> lines, records;
    if (id == 0) return records;
    const ReadWatch reads;
    PayrollTxTargsFromID(lines, id);
    for (const std::uint32_t line : lines) records.push_back(TargNumToMasterNum(line));
    if (reads.Failed() || (withDeposits && !AddDeposits(id, records))) return std::nullopt;
    return records;
}

std::optional<std::vector<std::uint32_t>> FindPayrollTxs(const OEPayrollTx& from) {
    const bool withDeposits = IsDeposit(from) || from.GetPayrollTxType() == OETransferTx;
    return FindPayrollTxs(OfxTransactionID(from.GetPayrollTxID()), withDeposits);
}

bool OfxPayrollTxRepeats(const OEPayrollTx& later, const OEPayrollTx& earlier) {
    const std::uint32_t id = OfxTransactionID(later.GetPayrollTxID());
    return id != 0 && id == OfxTransactionID(earlier.GetPayrollTxID()) &&
           Repeats(IdentityOf(later), IdentityOf(earlier));
}

bool OfxPayrollTxToVXTrans(const OEPayrollTx* transaction, EdListInternalLockList* records) {
    return AllOrNothing([&] {
        const auto stored = FindStored(*transaction);
        if (!stored) return false;
        // A transaction that was applied but could not be confirmed is sent again with the next response.
        for (const StoredTx& one : *stored)
            if (Repeats(IdentityOf(*transaction), one.identity)) return Change(*transaction, one.record, *records);
        return Create(*transaction, *records);
    });
}

bool OfxPayrollTxModToVXTrans(const OEPayrollTxMod* change, TransLockList* transactions,
                              EdListInternalLockList* records, bool& created) {
    const std::uint32_t id = OfxTransactionID(change->GetPayrollTxID());
    Log::Trace("PS_INFO: Updating VX payroll txn with id = %d\n", id);
    return AllOrNothing([&] {
        const auto stored = FindStored(*change);
        if (!stored) return false;
        if (stored->empty()) {
            if (!PSIsTxFromService(change)) created = true;
            return Create(*change, *records);
        }
        const std::uint32_t record = ChooseModified(*stored, IdentityOf(*change));
        if (!transactions->GetLockForTrans(record)) {
            Log::Error("Failed to get lock on transaction, recnum=%ld", record);
        }
        return Change(*change, record, *records);
    });
}

bool PSIsTxFromService(const OEPayrollTxMod* transaction) {
    constexpr std::int32_t hostError = 1816, unknownTypeDetail = 10000;
    if (IsPayrollFieldSupported(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCTXFROMSERVICE, true)) return true;
    switch (transaction->GetPayrollTxType()) {
    case OECarryOverTx:
    case OEPriorPaymentTx:
    case OELiabilityAdjustmentTx: return false;
    case OELiabilityCheckTx:
    case OERefundTx: return transaction->GetOnService();
    case OEDirectDepositTx:
    case OEOtherDirectDepositTx:
    case OETransferTx: return true;
    default: ErrorHandler(hostError, {HERE}, unknownTypeDetail, 0, /*abortKind=*/1, LogAndShowError); return false;
    }
}
