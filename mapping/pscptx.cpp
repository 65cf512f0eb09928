// Converts payroll transactions for the upload.
#include "mapping/pscptx.h"

#include "host/corekit/log.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/wagecalc/employee.h"
#include "mapping/fieldwriter.h"
#include "service/psidqueries.h"
#include "service/putils.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

// --- kinds of transactions

namespace {

constexpr char unknownTypeError[] = "PS_ERROR: VX could not recognize the OFX payroll txn type.\n";

OEPayrollTxType TypeOfAdjustment(LiabAdjustTypeType type) {
    switch (type) {
    case LIABADJUST_PRIORPMT: return OEPriorPaymentTx;
    case LIABADJUST_REFUND: return OERefundTx;
    case LIABADJUST_ADJUST: return OELiabilityAdjustmentTx;
    case LIABADJUST_CARRYOVER: return OECarryOverTx;
    default: return OELiabilityCheckTx;
    }
}

void SetBeginningBalance(TargType& line, LiabAdjustTypeType type) {
    line.SetIsBeginBal(1);
    line.SetCleared(LINE_CLEARED);
    line.SetLiabAdjustType(type);
    line.SetHasPayItem(1);
}

} // namespace

OEPayrollTxType VXTargBitsToOfxPayrollTxType(const TargType& line) {
    switch (line.GetView()) {
    case TVIEW_LIABCHECK:
    case TVIEW_EFPLIABCHECK: return OELiabilityCheckTx;
    case TVIEW_LIABADJUST: return TypeOfAdjustment(line.GetLiabAdjustType());
    case TVIEW_CARRYOVER: return OECarryOverTx;
    case TVIEW_PRIORPMT: return OEPriorPaymentTx;
    case TVIEW_REFUNDCHECK: return OERefundTx;
    }
    Log::Error("PS_ERROR: Cannot convert VX payroll txn type to OFX\n");
    return OELiabilityCheckTx;
}

TViewType OfxPayrollTxTypeToVXTView(OEPayrollTxType type) {
    constexpr TViewType views[] = {TVIEW_CARRYOVER,   TVIEW_PRIORPMT, TVIEW_LIABADJUST, TVIEW_LIABCHECK,
                                   TVIEW_REFUNDCHECK, TVIEW_DEPOSIT,  TVIEW_DEPOSIT,    TVIEW_TRANSFER};
    if (type < std::size(views)) return views[type];
    Log::Error(unknownTypeError);
    return 0;
}

void OfxPayrollTxSetVXTargBits(OEPayrollTxType type, TargType& line) {
    switch (type) {
    case OECarryOverTx: return SetBeginningBalance(line, LIABADJUST_CARRYOVER);
    case OEPriorPaymentTx: return SetBeginningBalance(line, LIABADJUST_PRIORPMT);
    case OELiabilityAdjustmentTx: return SetBeginningBalance(line, LIABADJUST_ADJUST);
    case OELiabilityCheckTx: line.SetHasPayItem(line.GetPayItem().IsValid()); return;
    case OERefundTx:
        line.SetLiabAdjustType(LIABADJUST_REFUND);
        line.SetHasPayItem(1);
        return;
    case OEDirectDepositTx:
    case OEOtherDirectDepositTx: return;
    case OETransferTx:
        line.SetHasPayItem(0);
        line.SetCleared(LINE_NOT_CLEARED);
        return;
    }
    Log::Error(unknownTypeError);
}

// --- upload

namespace {

std::unique_ptr<OETxLine> VXTargToOfxTxLine(const TargType& line) {
    auto result = NEW_OFX(TxLine);
    if (!result) return nullptr;
    const FieldWriter write(*result);
    const CCPayItem item = line.GetPayItem();
    if (item.IsValid()) write.Text<&OETxLine::SetPayrollItemID>(item.GetPayrollServiceID());
    else write.Name<&OETxLine::SetAccountName>([&] { return line.GetAccount(); });
    write.Flag<&OETxLine::SetIsDirectDeposit>(item.IsValid() && item.IsDirDep());
    write.Amount<&OETxLine::SetAmount>(line.GetAmount());
    write.Text<&OETxLine::SetMemo>(line.GetStrMemo());
    write.Amount<&OETxLine::SetWageBase>(line.GetWageBase());
    write.Amount<&OETxLine::SetTaxableWages>(line.GetIncomeSubjectToTax());
    write.Name<&OETxLine::SetClass>([&] { return line.GetClass(); });
    return result;
}

using Writer = FieldWriter<OEPayrollTx>;

void WriteIdentity(const TransTag& trans, const Writer& write) {
    const MasterType& master = *trans.GetMaster();
    write.Text<&OEPayrollTx::SetPayrollTxID>(trans.GetTarget(0)->GetPayrollServiceID());
    write.Text<&OEPayrollTx::SetVXUniqueID>(AssembleUniqueID(master.GetRecNum(), master.GetTimeStamp()));
    write.Text<&OEPayrollTx::SetCreateTimeStamp>(master.GetTimeStamp());
    write.Text<&OEPayrollTx::SetModTimeStamp>(master.GetModTime());
}

void WritePayee(const CName& payee, const Writer& write) {
    if (payee.GetType() != EmployeeName) {
        write.Name<&OEPayrollTx::SetName>(payee);
        return;
    }
    write.Text<&OEPayrollTx::SetEmployeeID>([&] { return CPayrollEmployee(payee).GetPayrollServiceID(); });
    write.Name<&OEPayrollTx::SetEmployeeName>(payee);
}

// If the transaction's own line has a payroll item, it is sent as the first line. The header then has the amount 0 and
// no memo, and names the account for opening balances.
void WriteOwnLine(const TargType& own, bool isPayItem, const Writer& write) {
    if (isPayItem) {
        write.Name<&OEPayrollTx::SetAccountName>([&] {
            return own.GetAccount().IsValid() ? CAccnt::FindSpecial(OpeningBalances) : CAccnt();
        });
        write.Amount<&OEPayrollTx::SetAmount>(BalType());
        write.Text<&OEPayrollTx::SetMemo>("");
        return;
    }
    write.Name<&OEPayrollTx::SetAccountName>([&] { return own.GetAccount(); });
    write.Amount<&OEPayrollTx::SetAmount>(own.GetAmount());
    write.Text<&OEPayrollTx::SetMemo>(own.GetStrMemo());
}

bool VXPayrollTxAddOfx(const TransTag& trans, OEPayrollTx& into) {
    const TargType* const own = trans.GetTarget(0);
    if (!own) return false;
    const Writer write(into);
    write.Number<&OEPayrollTx::SetPayrollTxType>(VXTargBitsToOfxPayrollTxType(*own));
    WriteIdentity(trans, write);
    WritePayee(own->GetName(), write);
    write.Date<&OEPayrollTx::SetDateTx>(trans.GetMaster()->GetDate());
    write.Text<&OEPayrollTx::SetRefrenceNumber>(own->GetToBePrinted() ? ofxToBePrinted : own->GetDocument());

    const bool ownIsPayItem = own->GetPayItem().IsValid();
    for (std::int32_t i = ownIsPayItem ? 0 : 1; i <= trans.GetNumTargets(); ++i) {
        const TargType& line = *trans.GetTarget(i);
        if (line.GetMinorPayItem()) continue;
        if (!write.Child<&OEPayrollTx::AppendTxLine>([&] { return VXTargToOfxTxLine(line); })) return false;
    }
    WriteOwnLine(*own, ownIsPayItem, write);
    write.Number<&OEPayrollTx::SetCleared>(own->GetCleared());
    write.Date<&OEPayrollTx::SetDatePayPeriodEnd>(own->GetThruDate());
    write.Flag<&OEPayrollTx::SetVoid>([&] { return WendraIsVoid(&trans, VoidEverything); });
    write.Flag<&OEPayrollTx::SetOnService>(own->GetOnService());
    return true;
}

} // namespace

std::unique_ptr<OEPayrollTx> VXTransToOfxPayrollTx(const TransTag* trans) {
    auto result = NEW_OFX(PayrollTx);
    return result && trans && VXPayrollTxAddOfx(*trans, *result) ? std::move(result) : nullptr;
}

std::unique_ptr<OEPayrollTxMod> VXTransToOfxPayrollTxMod(const TransTag* trans) {
    auto result = NEW_OFX(PayrollTxMod);
    return result && trans && VXPayrollTxAddOfx(*trans, *result) ? std::move(result) : nullptr;
}
