/*
 * Looks for company data that breaks the payroll service's rules: service IDs that fail their
 * check or occur twice, and a service bank account number that is too long.
 * VerifyPayrollServiceData runs the checks, and true means "problem found" all the way up from the
 * helpers. The two transaction checks share an iterator base that walks the transactions in ID
 * order and compares neighbours. TestRetrievalOfPaychecks stands apart: it queries paychecks kind
 * by kind, traces what it finds and stops at the first failure.
 */
#include "service/psverify.h"

#include "exchange/psqueuedebug.h"
#include "foundation/targiterator.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/hostbase/lists.h"
#include "host/hostbase/money.h"
#include "host/journalengine/checkpoint.h"
#include "host/ledgerentries/name.h"
#include "host/postings/paycheck.h"
#include "host/recordstore/lists.h"
#include "service/behaviours.h"
#include "service/psidverify.h"
#include "sync/paycheckonlinedata.h"

#include <set>
#include <string>
#include <utility>
#include <vector>

namespace {

using EmployeeManagement::PaycheckOnlineData;

// --- transactions that share a service ID

// Duplicates are only reported: the company file cannot tell which of the two the service knows by that ID.
class CPSVerifyTxIDIteratorBase : public CFilteredTargIteratorBase {
public:
    // Returns true if it found a duplicate or could not check every transaction.
    bool FindsProblem() {
        // Action ends the walk by returning false, so a completed walk means that no duplicate
        // turned up. An incomplete walk counts as a problem whether a duplicate or a failed read
        // ended it.
        if (Iterate()) return false;
        if (!ReadEveryLine()) ProblemCheckpoint(HERE).LogProblem("Not all %s wendra IDs could be read", m_kind);
        return true;
    }

protected:
    explicit CPSVerifyTxIDIteratorBase(const char* kind) : m_kind(kind) {}

    // The sort by ID makes duplicates neighbours. Action compares only with the previous ID and
    // would miss duplicates in any other order.
    static void SelectInIDOrder(TCritType& criteria, std::set<TViewType> views) {
        criteria.kind = TCritType::givenViews;
        criteria.views = std::move(views);
        criteria.flags |= TCritType::ownLinesOnly;
        criteria.sortCode = TCritType::byPayrollServiceID;
    }

private:
    bool Action(TargType* line) override {
        const std::uint32_t id = line->GetPayrollServiceID();
        // Transactions with ID 0 are passed over, so several of them are not duplicates, and the
        // initial m_lastID of 0 can't match a real ID.
        if (id == 0) return true;
        ProblemCheckpoint checkpoint(HERE);
        checkpoint.LogInformation("Verifying src target with wendra id: %d\n", id);
        // exchange stores the new ID and returns the old one. For the IDs 5, 7, 7 it returns 0, 5
        // and 7, so the third transaction is reported. The walk ends there, and later duplicates
        // are not logged.
        if (std::exchange(m_lastID, id) != id) return true;
        checkpoint.LogProblem("%s", DescribeDuplicate(*line));
        checkpoint.ProblemNotFixable();
        return false;
    }

    std::string DescribeDuplicate(const TargType& line) const {
        return Util::FormatText(
            "Duplicate %s wendra IDs detected: \n [Record Number: %d], [Date: %s], [Paid Through Date: %s], "
            "[Reconciled Date: %s], [Amount: %s], [Memo Line: %s]\n ",
            m_kind, line.GetRecNum(), DateToString(line.GetDate(), FourDigitYear),
            DateToString(line.GetThruDate(), FourDigitYear), DateToString(line.GetReconcileDate(), FourDigitYear),
            Money2Str(BalAbs(line.GetAmount())), line.GetStrMemo());
    }

    // Holds the pointer, not a copy. Both subclasses pass string literals, which outlive the
    // iterator.
    const char* m_kind;
    std::uint32_t m_lastID = 0;
};

class CPSVerifyPayCheckIDIterator final : public CPSVerifyTxIDIteratorBase {
public:
    CPSVerifyPayCheckIDIterator() : CPSVerifyTxIDIteratorBase("paycheck") {}

private:
    void SetCriteria(TCritType& criteria) override { SelectInIDOrder(criteria, {TVIEW_PAYCHECK, TVIEW_BEGINBALCHECK}); }
};

class CPSVerifyPayrollTxIDIterator final : public CPSVerifyTxIDIteratorBase {
public:
    CPSVerifyPayrollTxIDIterator() : CPSVerifyTxIDIteratorBase("payroll tx") {}

private:
    void SetCriteria(TCritType& criteria) override {
        SelectInIDOrder(criteria, {TVIEW_LIABCHECK, TVIEW_EFPLIABCHECK, TVIEW_LIABADJUST, TVIEW_PRIORPMT,
                                   TVIEW_REFUNDCHECK, TVIEW_CARRYOVER});
    }
};

bool VerifyIDs(bool fix) {
    ProblemCheckpoint(HERE).LogInformation("======= BEGIN VERIFY WENDRA IDS =======\n");
    // The results are joined with |= rather than ||, so one problem doesn't keep the remaining
    // checks from running and logging.
    bool found = PSVerifyLocalNextWendraIDs(fix);
    found |= PSVerifyEdListItemWendraIDs(payItemList, fix);
    found |= PSVerifyEdListItemWendraIDs(employeeList, fix);
    found |= CPSVerifyPayCheckIDIterator().FindsProblem();
    found |= CPSVerifyPayrollTxIDIterator().FindsProblem();
    ProblemCheckpoint(HERE).LogInformation("======= END VERIFY WENDRA IDS =======\n");
    return found;
}

bool VerifyBankAccount() {
    constexpr std::size_t maxOfxAccountLength = 22;
    const CoPayAcct bank = GetPPayrollDynPrefs()->GetServiceBankAccount();
    const std::string number(Util::FieldText(bank.accountNumber));
    // 22 characters still pass; 23 are reported. An empty number passes too.
    if (number.size() <= maxOfxAccountLength) return false;
    ProblemCheckpoint checkpoint(HERE);
    checkpoint.LogProblem(ProblemCheckpoint::AccountNumberTooLong, number); // keeps only the last digits
    checkpoint.ProblemNotFixable();
    return true;
}

// --- the self-test

Util::Status TracePaycheck(std::uint32_t record) {
    constexpr std::int32_t noTransactionBuffer = -7, noPaycheckObject = -16;
    constexpr std::uint32_t netPayFormat = 0x2400;
    const TransHolder transaction(NewTrans());
    if (!transaction) return noTransactionBuffer;
    // The record must be readable as a paycheck before the paycheck object is made from it. Each
    // of the three failures returns its own status, which tells the caller how far the trace got.
    if (!TransTag::ReadTrans(record, transaction.get(), nullptr, 0, TVIEW_PAYCHECK)) return Util::Status::Failure;
    std::unique_ptr<CPaycheck> paycheck;
    if (CPaycheck::Create(record, std::make_unique<TXNConfirm>(), paycheck) < 0) {
        Log::Trace("Failed to create paycheck object....Aborting");
        return noPaycheckObject;
    }
    Log::Trace("Found paycheck: (Record Number: %d), (Employee: %s), (Paycheck Date: %s), (Net Pay: %s)", record,
               paycheck->GetPayee().GetName(), DateToString(paycheck->GetDate(), FourDigitYear),
               Money2Str(paycheck->GetNetAmount(), netPayFormat));
    return Util::Status::Done;
}

} // namespace

// onlyReported is written only when it becomes true, so the caller has to set it to false
// beforehand.
bool VerifyPayrollServiceData(bool fix, bool& onlyReported) {
    const EmployeeManagement::SubscriptionDrivenBehaviors service;
    // VerifyIDs comes last because it does the work and may be told to fix: it must not run unless
    // both conditions before it hold.
    bool found = service.CanVerifyPayrollServiceData() && !DebugIgnoreServerIDs() && VerifyIDs(fix);
    if (found && service.ShouldOnlyVerifyPayrollServiceData()) {
        found = false;
        onlyReported = true;
    }
    // The bank account check stands on the left of || so that it runs even when an ID problem was
    // found. Its result also counts when ID problems are only reported.
    return VerifyBankAccount() || found;
}

Util::Status TestRetrievalOfPaychecks() {
    constexpr const char* kinds[] = {
        // indexed by PaycheckOnlineData::Kind
        "Regular",
        "RegularAndVoided",
        "RegularVoids",
        "DirectDeposit",
        "DirectDepositAndVoided",
        "DirectDepositVoids",
        "RegularAndDirectDeposit",
        "AllVoided",
        "All"};
    // The index serves both as the query's kind and as the position of its name, so the order of
    // the names must follow the enum.
    for (std::int32_t kind = 0; kind < std::ssize(kinds); ++kind) {
        std::vector<EmployeeManagement::PaycheckUsageTransRecNum> paychecks;
        const Util::Status found = PaycheckOnlineData().GetPaycheckRecNums(paychecks, kind, ONLINE_TO_SEND);
        if (!found.Succeeded()) return found;
        Log::Trace("Retrieved %d paychecks for query %s", paychecks.size(), kinds[kind]);
        for (const auto& paycheck : paychecks) {
            if (const Util::Status loaded = TracePaycheck(paycheck.masterRecNum); !loaded.Succeeded()) return loaded;
        }
    }
    return Util::Status::Done;
}
