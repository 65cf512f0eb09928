#include "sync/verifystuckpaychecks.h"

#include "foundation/payrolltracking.h"
#include "host/cannedqueries/cannedqueries.h"
#include "host/corekit/log.h"
#include "host/hostbase/select.h"
#include "host/journalengine/checkpoint.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/filemgr.h"
#include "host/wagecalc/payrolltransaction.h"
#include "service/psdates.h"
#include "sync/paycheckchange.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

namespace {

using RecordNumbers = std::vector<std::uint32_t>;

class StuckOnlinePaychecks {
public:
    StuckOnlinePaychecks() { InitDDList(); }

    bool Verify();
    bool VerifyAndFix();

private:
    void InitDDList();
    // These return true if they found any.
    bool PrepareList_InvalidWendraID();
    bool PrepareList_ValidBackDated();
    // These return true if the repair failed.
    bool Fix_InvalidWendraID();
    bool Fix_ValidBackDated();

    DQEWrapper BackDatedQuery() const;
    bool ResetBackDated() const;
    Util::TString LastValidDateText() const { return DMDateType(m_lastValidServiceDate).GetString(); }

    DateType32 m_lastValidServiceDate = PSGetLastValidServiceDate();
    CCPayItem m_ddPayItem;
    RecordNumbers m_ddPaycheckIDs;
    std::optional<std::string> m_ddPaycheckINList; // none if the direct deposits could not be read
    RecordNumbers m_invalidWendraIDs;
    RecordNumbers m_validBackDatedIDs;
};

DQEWrapper WaitingPaychecksQuery() {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Transaction}, true);
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    return query;
}

// Runs the query and appends its first column. Returns false if the query fails.
bool AppendQueryIDs(DQEWrapper& query, RecordNumbers& records) {
    if (!query.DoQuery().Succeeded()) return false;
    for (bool row = query.First(); row; row = query.Next()) records.push_back(query.GetUnsignedLong(0));
    return true;
}

// "(5,9,12)", or "" for no numbers.
std::string BuildINList(const RecordNumbers& records) {
    std::string list;
    for (const std::uint32_t record : records) list += (list.empty() ? "(" : ",") + std::to_string(record);
    return list.empty() ? list : list + ")";
}

void ReportPaycheckNotFixed(std::uint32_t record) {
    ProblemCheckpoint(HERE).ProblemNotFixed(
        "Problem loading Paycheck having masterRecNum ID %lu, re-run rebuild after "
        "restarting vexley or contact CARE",
        record);
}

// Returns false if the paycheck could not be changed.
bool TakeOutOfSend(std::uint32_t record) {
    std::string saved;
    const PaycheckChange result = ChangePaycheck(record, [&](CPaycheck& paycheck) {
        // Another user may have numbered the paycheck since the query.
        if (paycheck.GetPayrollServiceID() != 0) return false;
        EmployeeManagement::PayrollTransactionProxy(paycheck).SetOnlineState(ONLINE_NOT_TO_SEND);
        saved = Util::FormatText(
            "Saved Paychecked has TransactionID=%lu, onlinestate=%d, PayrollDate=%s DocNum=%s", record,
            paycheck.GetOnlineState(), DMDateType(paycheck.GetDate()).GetString(), paycheck.GetDocument());
        return paycheck.GetOnlineState() == ONLINE_NOT_TO_SEND;
    });
    if (result == PaycheckChange::Done) ProblemCheckpoint(HERE).ProblemFixed("%s", saved);
    else ReportPaycheckNotFixed(record);
    return result == PaycheckChange::Done;
}

// A paycheck whose reply was lost and that is never sent again counts as one that the service has.
bool CountAsSent(std::uint32_t record) {
    const PaycheckChange result = ChangePaycheck(record, [](CPaycheck& paycheck) {
        return paycheck.GetPayrollEverSent() != SentUnanswered || paycheck.SetPayrollEverSent(EverSent) >= 0;
    });
    if (result != PaycheckChange::Done) ReportPaycheckNotFixed(record);
    return result == PaycheckChange::Done;
}

void TrackRepair(const char* type, bool failed) {
    TrackPayrollEvent(
        payrollCategory,
        Util::FormatText("Event=Payroll_OTS_Fix, EventType=%s, Status=%s", type, failed ? "Failed" : "Cleared"));
}

bool StuckOnlinePaychecks::Verify() {
    const bool withoutID = PrepareList_InvalidWendraID();
    return PrepareList_ValidBackDated() || withoutID;
}

bool StuckOnlinePaychecks::VerifyAndFix() {
    bool withoutIDFailed = false, backDatedFailed = false;
    if (PrepareList_InvalidWendraID()) {
        withoutIDFailed = Fix_InvalidWendraID();
        TrackRepair("OTS_NonDD_Paychecks_Fix", withoutIDFailed);
    }
    if (PrepareList_ValidBackDated()) {
        backDatedFailed = Fix_ValidBackDated();
        TrackRepair("OTS_DD_Paychecks_Fix", backDatedFailed);
    }
    return withoutIDFailed && backDatedFailed;
}

void StuckOnlinePaychecks::InitDDList() {
    const ReadWatch reads;
    m_ddPayItem.FindSpecialPayItem(SpecialPayItem::DirectDeposit);
    DQEWrapper query = DQE::Select({RowKind::PaycheckLines}, {Col::Transaction}, true);
    query.SetStatement(Col::PayItem, SelectOp::Equal, m_ddPayItem.GetRecNum());
    if (reads.Failed() || (m_ddPayItem.IsValid() && !AppendQueryIDs(query, m_ddPaycheckIDs))) {
        return Log::Error("Query Execution Failed while retrieving older paychecks");
    }
    m_ddPaycheckINList = BuildINList(m_ddPaycheckIDs);
}

bool StuckOnlinePaychecks::PrepareList_InvalidWendraID() {
    m_invalidWendraIDs.clear();
    if (!m_ddPaycheckINList) return false; // a direct deposit that is taken out of the send is never paid
    DQEWrapper query = WaitingPaychecksQuery();
    const DQEWrapper::Statement zero = query.SetStatement(Col::ServiceId, SelectOp::Equal, 0);
    query.SetStatement(zero, SelectOp::Or, query.SetStatement(Col::ServiceId, SelectOp::Is, "NULL"));
    if (!m_ddPaycheckINList->empty()) query.SetStatement(Col::Transaction, SelectOp::NotIn, *m_ddPaycheckINList);
    if (!AppendQueryIDs(query, m_invalidWendraIDs))
        Log::Error("Query Execution Failed while verifying stuck Non-DD Paychecks");
    if (m_invalidWendraIDs.empty()) return false;
    ProblemCheckpoint(HERE).LogProblem(
        "%lu paychecks, edited from Direct Deposit mode to non-DD, which were not sent to Halvern Payroll service.",
        m_invalidWendraIDs.size());
    return true;
}

DQEWrapper StuckOnlinePaychecks::BackDatedQuery() const {
    DQEWrapper query = WaitingPaychecksQuery();
    query.SetStatement(Col::EffectiveDate, SelectOp::Less, m_lastValidServiceDate);
    return query;
}

bool StuckOnlinePaychecks::PrepareList_ValidBackDated() {
    m_validBackDatedIDs.clear();
    DQEWrapper query = BackDatedQuery();
    query.SetStatement(Col::ServiceId, SelectOp::NotEqual, 0);
    if (!AppendQueryIDs(query, m_validBackDatedIDs))
        Log::Error("Query Execution Failed while Verifying stuck backdated Paychecks");
    if (m_validBackDatedIDs.empty()) return false;
    ProblemCheckpoint(HERE).LogProblem(
        "%lu paychecks, dated earlier than %s, which were not sent to Halvern Payroll service.",
        m_validBackDatedIDs.size(), LastValidDateText());
    return true;
}

bool StuckOnlinePaychecks::Fix_InvalidWendraID() {
    bool failed = false;
    for (const std::uint32_t record : m_invalidWendraIDs) failed |= !TakeOutOfSend(record);
    return failed;
}

// The ever-sent marks and the online states change together or not at all.
bool StuckOnlinePaychecks::ResetBackDated() const {
    const std::unique_ptr<DQE::IDBDynamicCannedQuery> reset(
        DQE::DQEFactory::GetDQECannedObject(nullptr, "ResetOnlineState_Paychecks"));
    if (!reset || !reset->SetParameter("paramDateBefore", LastValidDateText()).Succeeded()) return false;
    RollbackOnExit transaction;
    DQEWrapper query = BackDatedQuery();
    query.SetStatement(Col::EverSent, SelectOp::Equal, SentUnanswered);
    RecordNumbers unanswered;
    return transaction && AppendQueryIDs(query, unanswered) && std::ranges::all_of(unanswered, CountAsSent) &&
           reset->Execute().Succeeded() && transaction.Commit();
}

bool StuckOnlinePaychecks::Fix_ValidBackDated() {
    if (!ResetBackDated()) {
        ProblemCheckpoint(HERE).ProblemNotFixed("Query Execution Failed while fixing stuck backdated Paychecks");
        return true;
    }
    ProblemCheckpoint(HERE).ProblemFixed("Paychecks before %s are no longer online", LastValidDateText());
    return false;
}

} // namespace

bool VerifyStuckPaychecks(bool fix) {
    DBMgr::IDBFileMgr* const file = DBMgr::DBManager::GetActiveFileMgr();
    if (file && file->GetKind() == DBMgr::OldIndexFile) {
        Log::Trace("VerifyStuckPaychecks:: Not required to run Verify & Fix for CIndex file\n");
        return false;
    }
    Log::Trace("======= BEGIN VERIFY Stuck Paychecks =======\n");
    StuckOnlinePaychecks paychecks;
    const bool result = fix ? paychecks.VerifyAndFix() : paychecks.Verify();
    Log::Trace("======= END VERIFY Stuck Paychecks =======\n");
    return result;
}
