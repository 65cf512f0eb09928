#include "sync/uploaddatainfo.h"

#include "foundation/deletedlogs.h"
#include "foundation/lockmessages.h"
#include "host/corekit/log.h"
#include "host/hostbase/query.h"
#include "host/hostbase/transactions.h"
#include "host/journalengine/marks.h"
#include "host/recordstore/records.h"
#include "host/wagecalc/employee.h"
#include "mapping/fieldwriter.h"
#include "service/psidqueries.h"
#include "service/uploadwindow.h"
#include "sync/paycheckonlinedata.h"

#include <algorithm>

namespace {

// Logs the refused lock and shows it to the user. Always returns false.
template <class Record>
bool Refused(Log::Format error, Record record) {
    Log::Error(error, record);
    MU_WendraOnlineLockFailMsg().ShowMessage();
    return false;
}

bool IsPaycheck(TViewType view) { return PSGetTxKind(view) == PSTXN_PAYCHECK; }

} // namespace

std::vector<std::uint32_t> TransactionsOf(std::span<const PendingTxEntry> entries) {
    std::vector<std::uint32_t> transactions(entries.size());
    std::ranges::transform(entries, transactions.begin(), &PendingTxEntry::transRecNum);
    return transactions;
}

bool CUploadDataInfo::Collect(const UploadLevel& level) {
    const auto sends = [&](OETagID records) { return level.Lists(OE_ID_HALVPS_SYNCSWITCHES, records); };
    const bool firstUpload = sends(OE_ID_HALVPS_SYNCPRESERVICEADVICE);
    *this = {}; // the old locks are released before new ones are taken
    const WithoutLockAssertions quiet;
    // Employees come last, because paychecks may name employees who are not marked.
    return (!sends(OE_ID_HALVPS_SYNCPITEMS) || AcquireToSendPayrollItemLocks()) &&
           (!sends(OE_ID_HALVPS_SYNCPAYROLLTXS) ||
            AcquireToSendPayrollTransactionLocks(sends(OE_ID_HALVPS_SYNCALLTXTABLES), firstUpload)) &&
           (!sends(OE_ID_HALVPS_SYNCPAYCHKS) || AcquireToSendPaycheckLocks()) &&
           (!sends(OE_ID_HALVPS_SYNCEMPS) || AcquireToSendEmployeeLocks());
}

bool CUploadDataInfo::AcquireToSendPayrollItemLocks() {
    const EdListTag* const items = GetPayItemListPtr();
    for (const CCPayItem& item : Records<CCPayItem>(AllRecordsView, ShowInactive)) {
        if (!item.GetToSend()) continue;
        const std::int32_t record = item.GetRecNum();
        m_pToSendPayItems.push_back(record);
        LockReturnInfoType info;
        if (!m_pToSendEdListItemLocks->Add(&info, items, static_cast<std::uint32_t>(record)))
            return Refused("Failed to acquire on Payroll Item, recnum=%d", record);
    }
    return true;
}

bool CUploadDataInfo::AcquireToSendPayrollTransactionLocks(bool otherThanPaychecks, bool firstUpload) {
    DQEWrapper query(true);
    query.SetTrans(RowKind::Paychecks);
    if (otherThanPaychecks) {
        query.SetTrans(RowKind::Adjustments);
        query.SetTrans(RowKind::LiabilityPayments);
    }
    for (const ColumnId column : {Col::Line, Col::View, Col::Transaction, Col::EffectiveDate}) query.SetSelect(column);
    SelectForUpload(query, firstUpload);
    query.SetSorting(Col::ServiceId, DQE::Ascending);
    if (!query.DoQuery().Succeeded()) {
        Log::Error("PS_ERROR: the query for the payroll transactions to send failed\n");
        return false;
    }
    std::vector<PendingTxEntry> entries;
    for (bool row = query.First(); row; row = query.Next())
        entries.push_back({query.GetUnsignedLong(0), query.GetInt(1), query.GetTransPtrType(2), query.GetDateType(3)});
    return AcquireAll(entries);
}

bool CUploadDataInfo::AcquireToSendPaycheckLocks() {
    using EmployeeManagement::PaycheckOnlineData;
    std::vector<EmployeeManagement::PaycheckUsageTransRecNum> paychecks;
    const Util::Status found =
        PaycheckOnlineData().GetPaycheckRecNums(paychecks, PaycheckOnlineData::RegularAndVoided, ONLINE_TO_SEND);
    if (!found.Succeeded()) {
        Log::Error("PS_ERROR: the query for the paychecks to send failed\n");
        return false;
    }
    std::vector<PendingTxEntry> entries;
    for (const auto& paycheck : paychecks)
        entries.push_back({paycheck.targRecNum, TVIEW_PAYCHECK, paycheck.masterRecNum, DateType32()});
    if (!AcquireAll(entries)) return false;
    // Without paychecks there is something to send only when some were deleted.
    return !m_pToSendPaychecks.empty() || CWendraDeletedItemsLog().FirstPaycheck() != 0;
}

bool CUploadDataInfo::AcquireAll(std::span<const PendingTxEntry> entries) {
    const std::size_t known = m_pToSendPaychecks.size();
    auto refused = entries.end();
    {
        std::vector<LockKey> keys;
        for (const PendingTxEntry& entry : entries) keys.push_back({LockKind::Transaction, 0, entry.transRecNum});
        LockBatch batch;
        batch.Reserve(keys);
        refused = std::ranges::find_if_not(
            entries, [this](const PendingTxEntry& entry) { return AcquireOneToSendPayrollTransactionLock(entry); });
    }
    if (refused != entries.end())
        return Refused("Failed to acquire lock on Transaction, recnum=%ld", refused->targRecNum);
    return NotePaychecks(std::span(m_pToSendPaychecks).subspan(known));
}

bool CUploadDataInfo::AcquireOneToSendPayrollTransactionLock(const PendingTxEntry& entry) {
    if (m_pToSendTargLocks->GetLockForTarg(entry.targRecNum)) return true; // both ways of searching find paychecks
    (IsPaycheck(entry.view) ? m_pToSendPaychecks : m_pToSendPayrollTxs).push_back(entry);
    return LockLine(*m_pToSendTargLocks, entry.targRecNum, entry.view, entry.transRecNum) != nullptr;
}

// The headers are read under the locks, since another user may have changed them after the search.
bool CUploadDataInfo::NotePaychecks(std::span<const PendingTxEntry> paychecks) {
    const auto heads = ReadTransMarks(TransactionsOf(paychecks));
    if (!heads) {
        Log::Error("PS_ERROR: the paychecks to send could not be read\n");
        return false;
    }
    for (const TransMarks& head : *heads) NotePaycheck(head);
    return true;
}

void CUploadDataInfo::NotePaycheck(const TransMarks& head) {
    if (head.trans == 0) return; // the upload fails when it converts the missing paycheck
    const auto payee = static_cast<std::int32_t>(head.payee);
    if (!m_pendingEmployees.contains(payee)) SetEmpPending(CName(payee));
    if (WendraEverAcked(head.view, head.payrollServiceID, head.payrollEverSent)) return;
    const DateType32 date = head.payrollDate;
    m_bHasUnackedPaychecks = true;
    if (m_dtFirstUnackedPaycheck.IsZero() || date < m_dtFirstUnackedPaycheck) m_dtFirstUnackedPaycheck = date;
    m_dtLastUnackedPaycheck = std::max(m_dtLastUnackedPaycheck, date);
}

void CUploadDataInfo::SetEmpPending(const CName& employee) {
    if (employee.GetType() != EmployeeName) {
        Log::CheckFailed("emp.GetType() == NTYPE_EMPLOYEE");
        return;
    }
    if (m_pendingEmployees.insert(employee.GetRecNum()).second) m_pToSendEmployees.push_back(employee.GetRecNum());
}

bool CUploadDataInfo::AcquireToSendEmployeeLocks() {
    const EdListTag* const names = EdListTypeToList(nameList);
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive)) {
        if (employee.GetToSend()) SetEmpPending(employee);
        m_nMaxEmployeeID = std::max(m_nMaxEmployeeID, employee.GetPayrollServiceID());
    }
    for (const std::int32_t record : m_pToSendEmployees) {
        LockReturnInfoType info;
        if (!m_pToSendEdListItemLocks->Add(&info, names, static_cast<std::uint32_t>(record)))
            return Refused("Failed to acquire lock on Employee, recnum=%d", record);
    }
    return true;
}
