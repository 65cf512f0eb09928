// Send marks of employees, payroll items and payroll transactions.
#include "service/psmark.h"

#include "foundation/deletedlogs.h"
#include "foundation/recordchange.h"
#include "foundation/supportmodes.h"
#include "foundation/supportreset.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/desk/desk.h"
#include "host/hostbase/select.h"
#include "host/hostbase/working.h"
#include "host/journalengine/targtype.h"
#include "host/recordstore/records.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/rollback.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/payrolltransaction.h"
#include "resources/texts/working.h"
#include "service/accountreturn.h"
#include "service/behaviours.h"
#include "service/ddsendhelper.h"
#include "service/psidqueries.h"
#include "service/psids.h"
#include "service/servicestates.h"
#include "sync/nonddhelper.h"

#include <limits>
#include <optional>
#include <vector>

namespace {

// A line to change. Lines are collected first, so that no query runs over data that is being changed.
struct FoundLine {
    std::uint32_t record;
    TViewType view;
};

// The query must select record number and view first. Returns false if it fails.
bool Collect(DQEWrapper& query, std::vector<FoundLine>& lines) {
    if (!query.DoQuery().Succeeded()) return false;
    for (bool row = query.First(); row; row = query.Next())
        lines.push_back({query.GetUnsignedLong(0), query.GetInt(1)});
    return true;
}

// Builds a query for one detail line with the item from each sent transaction. Liability checks that are already on the
// service are excluded, because they are not sent again.
DQEWrapper SentLinesWith(const CCPayItem& item, bool allDates) {
    DQEWrapper query;
    for (const std::int32_t kind : {RowKind::AdjustmentLines, RowKind::LiabilityPaymentLines, RowKind::PaycheckLines})
        query.SetTrans(kind);
    query.SetSelect(Col::Line, DQE::Smallest);
    query.SetSelect(Col::View);
    query.SetSelect(Col::Transaction);
    query.SetStatement(Col::PayItem, SelectOp::Equal, item.GetRecNum());
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_SENT);
    query.SetStatement(Col::ServiceId, SelectOp::NotEqual, 0);
    query.SetStatement(query.SetStatement(Col::View, SelectOp::NotEqual, TVIEW_LIABCHECK), SelectOp::Or,
                       query.SetStatement(Col::OnService, SelectOp::Equal, 0));
    if (!allDates) {
        query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, FirstDateOfCalYear(GetSystemDate()));
    }
    query.SetSorting(Col::ServiceId, DQE::Ascending);
    return query;
}

bool MarkSentTransactionsWith(const CCPayItem& item, bool allDates) {
    std::vector<FoundLine> lines;
    DQEWrapper query = SentLinesWith(item, allDates);
    if (!Collect(query, lines)) return false;
    for (const FoundLine& line : lines) {
        if (MarkPayrollServiceTx(line.record, line.view, false)) continue;
        Log::CheckFailed("MarkTargetToSend(pTargInfo->recnum, pTargInfo->view, FALSE)");
        return false;
    }
    return true;
}

// Returns false if an employee is locked or could not be written. The others are still marked.
bool MarkEmployeesWith(const CCPayItem& item) {
    std::vector<std::int32_t> employees;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive)) {
        if (employee.PayItemInUse(item) && !employee.GetToSend()) employees.push_back(employee.GetRecNum());
    }
    bool succeeded = true;
    for (const std::int32_t record : employees) {
        CPayrollEmployee employee(record);
        const auto mark = [&] {
            employee.SetToSend(1);
            return true;
        };
        succeeded &= ChangeRecord(employee, mark) == RecordChange::Done;
    }
    return succeeded;
}

// Builds a query for the main lines of payroll transactions, the earliest first.
DQEWrapper PayrollTransactions(const CPayrollEmployee* employee) {
    DQEWrapper query =
        DQE::Select({RowKind::Adjustments, RowKind::LiabilityPayments, RowKind::Paychecks}, {Col::Line, Col::View});
    if (employee) query.SetStatement(Col::Employee, SelectOp::Equal, employee->GetRecNum());
    query.SetSorting(Col::Date, DQE::Ascending);
    return query;
}

// A TVIEW_EFPLIABCHECK gets no new ID, even if it has none.
bool AssignNewID(TargType& line) {
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    if (line.GetView() == TVIEW_EFPLIABCHECK) return true;
    const std::uint32_t id = PSGetTxKind(line.GetView()) == PSTXN_PAYCHECK ? counters.IncLocalNextPayCheckID()
                                                                           : counters.IncLocalNextPayrollTxID();
    if (id == 0) {
        Log::Error("PS_ERROR: no payroll-service ID for line %lu", line.GetRecNum());
        return false;
    }
    line.SetPayrollServiceID(id);
    return true;
}

void ClearServiceState(TargType& line, PayrollClearLevel level) {
    line.SetPayrollServiceID(0);
    line.SetOnService(false);
    line.SetOnlineState(ONLINE_NOT_TO_SEND);
    // Without its ID an unanswered paycheck can never be sent again, so it counts as received from now on.
    const bool keepsMark = level != ClearEverSent && line.GetPayrollEverSent() != NeverSent;
    line.SetPayrollEverSent(keepsMark ? EverSent : NeverSent);
}

bool RenamesServiceAccount(CAccnt& edited) {
    CAccnt liability;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(liability);
    return liability.IsValid() && liability == edited &&
           edited.GetQualifiedNameNoANum() != edited.GetStoredVersion().GetQualifiedNameNoANum();
}

// The transaction for marking many records. Half a numbering cannot be completed later, because the counters have left
// their initial values and a retry keeps the old IDs of the remaining records. It is therefore stored whole or not at
// all. Inside another transaction the rollback is left to that one's owner: a nested one would be slow.
class MarkingTransaction {
public:
    explicit MarkingTransaction(bool numbers) {
        if (numbers && !RollbackActions::AreNeeded()) m_whole.emplace();
        else m_batch.emplace();
    }
    explicit operator bool() const { return m_whole ? static_cast<bool>(*m_whole) : static_cast<bool>(*m_batch); }
    [[nodiscard]] bool Commit() { return m_whole ? m_whole->Commit() : m_batch->Commit(); }

private:
    std::optional<RollbackOnExit> m_whole;
    std::optional<CommitOnExit> m_batch;
};

} // namespace

bool PSShouldMarkToSend(PSServiceType services) {
    return !PayrollServiceDownloadingData() &&
           (PSTestServiceStatus(services, PSServiceActive) || DDSendHelper::IsDDSendAvailable() ||
            NonDDHelper::GetInstance().GetNonDDEligibilityStatus() || AppliesAgain());
}

void PSMarkToSend(CAbstractEdListElement* element) {
    if (!element) return;
    const ReadWatch reads; // a needless mark is harmless, but a change without one never reaches the service
    if (!PSShouldMarkToSend(PSEitherService) &&
        !EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData() && !reads.Failed()) {
        return;
    }
    if (CPayrollEmployee* employee = CPayrollEmployee::DownCast(element)) employee->SetToSend(1);
    if (auto* item = dynamic_cast<CPayItem*>(element)) item->SetToSend(1);
}

bool PSMarkEmpAndTxForPayItem(CCPayItem& item, bool allDates) {
    const ReadWatch reads;
    if (!TaxServiceIsActive() || PayrollServiceDownloadingData()) return !reads.Failed();
    CommitOnExit transaction;
    if (!transaction) return false;
    const bool employees = MarkEmployeesWith(item);
    if (!MarkSentTransactionsWith(item, allDates)) return false;
    if (!GetPPayrollDynPrefs()->SetWendraSendFullPaycheckMods(1)) return false;
    return transaction.Commit() && employees && !reads.Failed();
}

bool MarkPayrollServiceItems(DateType32 from, bool clearAllItems, bool isEarlySignup, PayrollClearLevel level) {
    Log::Trace("ClearAllItems=%d, IsEarlySignup=%d, PayrollClearLevel=%d", clearAllItems, isEarlySignup, level);
    MarkingTransaction transaction(/*numbers=*/!clearAllItems);
    if (!transaction) return false;
    const bool items = PayrollItemAssignPSIDs(clearAllItems, false);
    const bool lists = EmployeeAssignPSIDs(clearAllItems, false) && items;
    if (!lists && !clearAllItems) return false; // a company that leaves the service clears all that it can
    if (isEarlySignup) return transaction.Commit() && lists;
    if (!clearAllItems && CreateAdjustingTxns(GetSystemDate()) != 1) return false;
    const CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    const bool renumber =
        counters.GetLocalNextPayrollTxID() <= INITIAL_ID_VALUE && counters.GetLocalNextPayCheckID() <= INITIAL_ID_VALUE;
    // The taxes of voids are logged again when a returning company gets these paychecks back.
    constexpr std::uint32_t allEntries = std::numeric_limits<std::uint32_t>::max();
    return MarkPayrollServiceTxs(from, nullptr, clearAllItems, renumber, level) &&
           (!clearAllItems || CWendraVoidPaycheckLog().ClearUpTo(allEntries)) && transaction.Commit() && lists;
}

bool MarkPayrollServiceTxs(DateType32 from, CPayrollEmployee* employee, bool clearAll, bool renumber,
                           PayrollClearLevel level) {
    MarkingTransaction transaction(/*numbers=*/renumber && !clearAll);
    if (!transaction) return false;
    const WorkingDialog working(text::ScanningTransactions, GetPDynPrefs()->GetTotTargets());
    DQEWrapper query = PayrollTransactions(employee);
    if (!clearAll) query.SetStatement(Col::Date, SelectOp::AtLeast, FirstDateOfCalYear(from));
    // Deposits from before the company had the service were paid in another way, and would be paid again. So would
    // those of an earlier time with a service, which have no ID.
    if (employee && !clearAll) {
        query.SetStatement(Col::EverSent, SelectOp::NotEqual, NeverSent);
        query.SetStatement(Col::ServiceId, SelectOp::NotEqual, 0);
    }
    std::vector<FoundLine> lines;
    if (!Collect(query, lines)) return false;
    for (const FoundLine& line : lines) {
        Percent(1, false);
        if (!(clearAll ? ClearPayrollServiceTx(line.record, line.view, level)
                       : MarkPayrollServiceTx(line.record, line.view, renumber))) {
            return false;
        }
    }
    return transaction.Commit();
}

bool ResetPayrollServiceTxInfo(DateType32 date) {
    CommitOnExit transaction;
    if (!transaction) return false;
    DQEWrapper paychecks = DQE::Select({RowKind::Paychecks}, {Col::Line, Col::View});
    paychecks.SetStatement(Col::Date, SelectOp::AtLeast, FirstDateOfCalYear(date));
    // A paycheck that the service has or may have keeps its ID: the next download would create it a second time.
    paychecks.SetStatement(Col::EverSent, SelectOp::Equal, NeverSent);
    std::vector<FoundLine> lines;
    if (!Collect(paychecks, lines)) return false;
    for (const FoundLine& line : lines) {
        if (!ClearPayrollServiceTx(line.record, line.view, ClearEverSent)) return false;
    }
    return transaction.Commit();
}

bool ClearPayrollServiceTx(std::uint32_t line, TViewType view, PayrollClearLevel level) {
    return ChangeLine(line, view, [&](TargType& stored) {
        ClearServiceState(stored, level);
        return true;
    });
}

bool MarkPayrollServiceTx(std::uint32_t line, TViewType view, bool renumber) {
    return ChangeLine(line, view, [&](TargType& stored) {
        const bool isNew = stored.GetPayrollServiceID() == 0;
        if (isNew) stored.SetOnService(false);
        if ((isNew || renumber) && !AssignNewID(stored)) return false;
        stored.SetOnlineState(ONLINE_TO_SEND);
        // The mark of a transaction without an ID is from an earlier time with a service.
        if (isNew || renumber) stored.SetPayrollEverSent(NeverSent);
        return true;
    });
}

void PSChangeServiceAccount(CAccnt& account) {
    const ReadWatch reads; // when in doubt, the company information is sent
    const bool renamed = PSTestServiceStatus(PSEitherService, PSServiceActive) && RenamesServiceAccount(account);
    if ((renamed || reads.Failed()) && !GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(1))
        Log::CheckFailed("SetWendraSendCompanyInfo(1)");
}

void CheckForMod() {
    if (!GetDesk().SupportKeyHeld() || !GetSupportModes().restrictionsSuspended) return;
    if (!DBPreferences::SetCompanyDBPreference("OnlinePayrollServiceInfoReset", "true").Succeeded()) return;
    SetOnlinePayrollServiceInfoReset(true);
    GetSupportModes().restrictionsSuspended = false;
}
