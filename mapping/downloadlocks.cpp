#include "mapping/downloadlocks.h"

#include "foundation/lockmessages.h"
#include "foundation/ofxtext.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/delayed.h"
#include "host/dialogkit/waiting.h"
#include "host/hostbase/locks.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "host/recordstore/lists.h"
#include "host/storehost/failedreads.h"
#include "host/windows/clock.h"
#include "mapping/namedictionaries.h"
#include "mapping/payitemofline.h"
#include "mapping/pscptxdownload.h"
#include "mapping/recordids.h"
#include "service/psidqueries.h"

#include <algorithm>

namespace {

// The message is shown after the current operation has ended.
bool ReportInUse(const LockReturnInfoType& refused) {
    new DelayedMultiUserMsg(new MU_WendraOnlineInternalInUseMsg(refused)); // the message queue owns it
    return false;
}

bool LockIfValid(const CAccnt& account, EdListInternalLockList* records) {
    return !account.IsValid() || LockAccountWithRetry(account, records);
}

bool LockNamedAccount(const OEString& name, EdListInternalLockList* records) {
    const ReadWatch reads;
    CAccnt account;
    OfxNameToVXAccnt(account, name);
    return !reads.Failed() && LockIfValid(account, records);
}

} // namespace

bool LockAccountWithRetry(const CAccnt& account, EdListInternalLockList* records) {
    const WaitCursor cursor;
    const EdListTag* const accounts = EdListTypeToList(accountList);
    for (std::int32_t left = CInternalLock::GetInternalLockRetryCount();;) {
        LockReturnInfoType refused;
        if (records->Add(&refused, accounts, static_cast<std::uint32_t>(account.GetRecNum()))) return true;
        if (refused.lockStatus != RECORD_IN_USE || --left <= 0) return ReportInUse(refused);
        Sleep(static_cast<std::uint32_t>(CInternalLock::GetInternalLockDelayMs()));
    }
}

bool LockPayItemAccounts(const CCPayItem& item, EdListInternalLockList* records) {
    const ReadWatch reads;
    return LockIfValid(item.GetExpenseAccount(), records) && LockIfValid(item.GetLiabilityAccount(), records) &&
           !reads.Failed();
}

bool LockPayItemAccountsByOfxID(const OEString& id, EdListInternalLockList* records) {
    CCPayItem item;
    return VXWendraPayItemIDToPayItem(item, id) && LockPayItemAccounts(item, records);
}

bool LockOfxPayrollTxRecords(const OEPayrollTx* transaction, EdListInternalLockList* records) {
    if (!LockNamedAccount(transaction->GetAccountName(), records)) return false;
    const ReadWatch reads;
    for (std::uint32_t i = 0; i < transaction->GetNumTxLine(); ++i) {
        const OETxLine* const line = transaction->GetTxLine(i);
        CCPayItem item;
        const bool locked = GetPayItemFromOfxTxLine(*transaction, line, item)
                                ? LockPayItemAccounts(item, records)
                                : LockNamedAccount(line->GetAccountName(), records);
        if (!locked || reads.Failed()) return false;
    }
    return true;
}

bool LockOfxPayCheckRecords(const OEPayCheck* paycheck, EdListInternalLockList* records) {
    if (!LockNamedAccount(paycheck->GetAccountName(), records)) return false;
    const auto lockAll = [&](std::uint32_t count, auto lineAt) {
        for (std::uint32_t i = 0; i < count; ++i)
            if (!LockPayItemAccountsByOfxID(lineAt(i)->GetPayrollItemID(), records)) return false;
        return true;
    };
    return lockAll(paycheck->GetNumSalaryLine(), [&](auto i) { return paycheck->GetSalaryLine(i); }) &&
           lockAll(paycheck->GetNumHourlyWageLine(), [&](auto i) { return paycheck->GetHourlyWageLine(i); }) &&
           lockAll(paycheck->GetNumTaxLine(), [&](auto i) { return paycheck->GetTaxLine(i); }) &&
           lockAll(paycheck->GetNumAdjustmentLine(), [&](auto i) { return paycheck->GetAdjustmentLine(i); }) &&
           lockAll(paycheck->GetNumDirectDepositLine(), [&](auto i) { return paycheck->GetDirectDepositLine(i); });
}

bool LockServiceLiabilityAccount(EdListInternalLockList* records) {
    const ReadWatch reads;
    CAccnt account;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(account);
    if (!LockIfValid(account, records)) return false;
    return LockIfValid(CCPayItem().FindSpecialPayItem(DirectDeposit).GetLiabilityAccount(), records) && !reads.Failed();
}

bool ReadAndLockTransaction(std::uint32_t trans, EdListInternalLockList* records, TransLockList* transactions,
                            std::int32_t mode) {
    const TransHolder buffer(NewTrans());
    if (!buffer) return false;
    LockReturnInfoType refused;
    TransLock* const lock = transactions->Add(&refused, trans, mode);
    if (!lock) {
        Log::Error("Failed to acquire lock on transaction, target=%ld", trans);
        MU_WendraOnlineLockFailMsg().ShowMessage();
        return false;
    }
    if (!TransTag::ReadTrans(trans, buffer.get(), lock)) return false;
    LockReturnInfoType refusedRecord;
    return buffer->AcquireInternalLocksToList(records, &refusedRecord) || ReportInUse(refusedRecord);
}

bool LockStoredPaycheck(const OEPayCheck& change, EdListInternalLockList* records, TransLockList* transactions) {
    const ReadWatch reads;
    const std::uint32_t line = PayCheckTargFromID(OfxTransactionID(change.GetPayCheckID()));
    return line == 0 ? !reads.Failed() : ReadAndLockTransaction(TargNumToMasterNum(line), records, transactions);
}

bool LockStoredPayrollTxs(const OEPayrollTx& change, EdListInternalLockList* records, TransLockList* transactions) {
    const auto stored = FindPayrollTxs(change);
    const auto lock = [&](std::uint32_t trans) { return ReadAndLockTransaction(trans, records, transactions); };
    return stored && std::ranges::all_of(*stored, lock);
}
