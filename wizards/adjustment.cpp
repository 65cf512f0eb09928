#include "wizards/adjustment.h"

#include "host/entryeditor/tedit.h"
#include "host/hostbase/money.h"
#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "wizards/verifstate.h"

#include <algorithm>

namespace {

bool Fill(TEditTag* edit, const CVfyAdjustment& adjustment, const CName& employee) {
    edit->SetType(TEditTag::newTrans);
    edit->SetView(TVIEW_LIABADJUST);
    if (!LockTEditForEditing(edit) || !FillTEditBuffer(0, edit, TEditTag::newTrans, 0, nullptr, TVIEW_LIABADJUST))
        return false;
    const bool wageBases = adjustment.kind == CVfyAdjustment::Kind::WageBases;
    for (const auto& [item, change] : adjustment.lines) {
        CCalcPayItem line(item->GetRecNum());
        if (wageBases) {
            line.wageBase = change.wageBase;
            line.taxableWages = change.income;
        }
        if (!AddTargetForLiabAdjust(
                edit, line, change.tax, adjustment.date, adjustment.memo.c_str(), wageBases, LIABADJUST_ADJUST))
            return false;
    }
    const CAccnt account = wageBases ? CAccnt() : CAccnt::FindSpecial(PayrollExpenses); // wage bases move no money
    return FinishTransForLiabAdjust(edit, account, LIABADJUST_ADJUST, adjustment.date, adjustment.date, employee);
}

Util::TString LogText(BalType amount) { return amount.IsNonZero() ? Money2Str(amount) : Util::TString("--  "); }

} // namespace

DateType32 CVfyAdjustment::DateFor(DateType32 first, DateType32 last) {
    return std::max(first, std::min(last, VerifState::s_today));
}

bool CVfyAdjustment::Record(const CVfyEmpAmts& year) const try {
    const ReadWatch reads;
    const TEditHolder edit(AllocTEdit()); // freeing it releases its locks
    CPayrollEmployee payee(year.GetEmployee().GetRecNum());
    if (!edit || !payee.IsValid() || !Fill(edit.get(), *this, payee)) return false;
    const WriteLockGuard lock(payee);
    TEditObjIDsTag context;
    if (!lock || PreValidateTrans(edit.get(), context) < 0 || !TEditGetInternalLocks(edit.get()) ||
        PostValidateTrans(edit.get(), context) < 0)
        return false;
    RollbackOnExit booking; // the employee's lock does not keep others from voiding a paycheck
    return booking && year.IsYearAsLoaded() && !reads.Failed() && edit->GetTrans()->Record(edit.get()) &&
           booking.Commit();
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return false;
}

void CVfyAdjustment::WriteToLog(const CPayrollEmployee& employee) const {
    constexpr char notAdjusted[] = "--";
    CWageAndTaxAdjsLog& log = VerifState::s_wageAndTaxAdjsHtmlLog;
    for (const auto& [item, change] : lines) {
        if (kind == Kind::Taxes) {
            log.AddAdjustmentLine(date, employee, *item, notAdjusted, notAdjusted, LogText(change.tax));
        } else {
            log.AddAdjustmentLine(date, employee, *item, LogText(change.wageBase), LogText(change.income), notAdjusted);
        }
    }
}
