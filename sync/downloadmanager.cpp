#include "sync/downloadmanager.h"

#include "exchange/payrollupdateresponsesummary.h"
#include "exchange/pspalvosession.h"
#include "exchange/psqueue.h"
#include "foundation/checkedreads.h"
#include "foundation/deletedlogs.h"
#include "foundation/ofxtext.h"
#include "foundation/recordchange.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/check.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/waiting.h"
#include "host/hostbase/files.h"
#include "host/hostbase/select.h"
#include "host/hostshell/application.h"
#include "host/journalengine/store.h"
#include "host/journalengine/targtype.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "mapping/namedictionaries.h"
#include "mapping/predownload.h"
#include "mapping/predownloadupdate.h"
#include "mapping/pscpchk.h"
#include "mapping/pscpempdownload.h"
#include "mapping/pscpitem.h"
#include "mapping/pscprefs.h"
#include "mapping/pscptxdownload.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "mapping/recordorigin.h"
#include "mapping/recorduse.h"
#include "resources/texts/diskspace.h"
#include "service/psidqueries.h"
#include "service/putils.h"
#include "sync/psmanage.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>
#include <string>
#include <utility>

namespace {

// Switches off the warning about duplicate check numbers for a scope.
class NoDuplicateCheckWarning {
public:
    NoDuplicateCheckWarning() { PrefGetPrefHandle()->SetWarnDupCheck(0); }
    ~NoDuplicateCheckWarning() { PrefGetPrefHandle()->SetWarnDupCheck(m_before); }
    NoDuplicateCheckWarning(const NoDuplicateCheckWarning&) = delete;
    NoDuplicateCheckWarning& operator=(const NoDuplicateCheckWarning&) = delete;

private:
    std::uint8_t m_before = PrefGetPrefHandle()->GetWarnDupCheck();
};

std::uint64_t BytesNeededFor(const OEPayrollUpdateData& data) {
    constexpr std::uint64_t recordSize = 200, recordsOfEmployee = 5, lineSize = 1024, largeReserve = 104500;
    constexpr std::uint32_t manyPayrollTxs = 50, fewPaychecks = 5;
    std::uint64_t paycheckLines = 0, txLines = 0;
    for (std::uint32_t i = 0; i < data.GetNumPayCheckMod(); ++i) {
        const OEPayCheckMod& paycheck = *data.GetPayCheckMod(i);
        paycheckLines +=
            std::uint64_t{paycheck.GetNumDirectDepositLine()} + paycheck.GetNumTaxLine() +
            paycheck.GetNumAdjustmentLine() + paycheck.GetNumHourlyWageLine() + paycheck.GetNumSalaryLine();
    }
    for (std::uint32_t i = 0; i < data.GetNumPayrollTxMod(); ++i) txLines += data.GetPayrollTxMod(i)->GetNumTxLine();
    const bool isLarge = data.GetNumPayrollTxMod() >= manyPayrollTxs || data.GetNumPayCheckMod() > fewPaychecks;
    return (recordsOfEmployee * data.GetNumEmployeeMod() + data.GetNumPayrollItemMod()) * recordSize +
           (paycheckLines + txLines) * lineSize +
           (isLarge ? largeReserve : std::max(paycheckLines, txLines) * lineSize);
}

// Cents by the service ID of the payroll item.
using PayByItem = std::map<std::int32_t, std::int64_t>;

PayByItem WithoutZeros(PayByItem pay) {
    std::erase_if(pay, [](const auto& item) { return item.second == 0; });
    return pay;
}

PayByItem PayOf(const OEPayCheckMod& paycheck) {
    PayByItem pay;
    const auto add = [&](std::uint32_t count, auto lineAt) {
        for (std::uint32_t i = 0; i < count; ++i) {
            const auto& line = *lineAt(i);
            pay[OfxStringToLong(line.GetPayrollItemID())] += OfxPayrollAmountToVXBalType(line.GetAmount()).value;
        }
    };
    add(paycheck.GetNumSalaryLine(), [&](auto i) { return paycheck.GetSalaryLine(i); });
    add(paycheck.GetNumHourlyWageLine(), [&](auto i) { return paycheck.GetHourlyWageLine(i); });
    add(paycheck.GetNumAdjustmentLine(), [&](auto i) { return paycheck.GetAdjustmentLine(i); });
    add(paycheck.GetNumTaxLine(), [&](auto i) { return paycheck.GetTaxLine(i); });
    add(paycheck.GetNumDirectDepositLine(), [&](auto i) { return paycheck.GetDirectDepositLine(i); });
    return WithoutZeros(std::move(pay));
}

PayByItem PayOf(const OEPayrollTxMod& payment) {
    PayByItem pay;
    for (std::uint32_t i = 0; i < payment.GetNumTxLine(); ++i) {
        const OETxLine& line = *payment.GetTxLine(i);
        pay[OfxStringToLong(line.GetPayrollItemID())] += OfxPayrollAmountToVXBalType(line.GetAmount()).value;
    }
    return WithoutZeros(std::move(pay));
}

PayByItem PayOf(const TransTag& transaction) {
    PayByItem pay;
    for (std::int32_t i = 1; i <= transaction.GetNumTargets(); ++i) {
        const TargType& line = *transaction.GetTarget(i);
        if (!line.Fields().minor && line.GetHasPayItem())
            pay[line.GetPayItem().GetPayrollServiceID()] += line.GetAmount().value;
    }
    return WithoutZeros(std::move(pay));
}

bool PaysTheSame(const TargType& own, const OEPayCheckMod& change) { // on the same day
    TransTag paycheck;
    return TransTag::ReadTrans(own.GetMasterRecNum(), &paycheck, nullptr, 0, own.GetView()) &&
           PayOf(paycheck) == PayOf(change) && OfxPayrollDateTimeToVXDate(change.GetDateTx()) == own.GetDate();
}

template <class Mod>
bool HasSameListID(const TargType& own, const Mod& change) {
    const Util::TString listId = AssembleUniqueID(own.GetMasterRecNum(), own.Head().timeStamp);
    return ReadOfxText(change.GetVXUniqueID()).View() == listId.str();
}

// Reads the transaction that the service has under an ID of which this file knows nothing. Only another copy of this
// file has sent it, as happens with a restored backup.
template <class Mod>
bool ReadByListID(const Mod& change, TargType& own) {
    return ReadTransWithListID(ReadOfxText(change.GetVXUniqueID()), own);
}

// A paycheck that is removed to be replaced could not be created again.
bool TakesNoNewPaychecks() { return UploadLevel().Lists(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCNONEWPAYCHKS); }

bool HasDeposits(const TargType& own) {
    TransTag paycheck;
    return TransTag::ReadTrans(own.GetMasterRecNum(), &paycheck, nullptr, 0, own.GetView()) &&
           HasDirectDepositTarget(paycheck);
}

// Whether only another copy of this file has sent the paycheck that waits here, and in another state, as happens with a
// restored backup. A mere change would leave the pay and date as they are here.
bool IsOlderThanSent(const TargType& own, const OEPayCheckMod& change) {
    const bool waitsAsNew = own.GetPayrollEverSent() == NeverSent && own.GetOnlineState() == ONLINE_TO_SEND;
    if (!waitsAsNew || !HasSameListID(own, change) || SourceTargIsVoid(own) || change.GetVoid() ||
        PayOf(change).empty()) {
        return false;
    }
    // The company has paid it by itself, as when it had left the service for a time.
    if (own.GetOnService() && change.ValidateTag(OE_ID_HALVPS_ONSERVICE) && !change.GetOnService()) return true;
    return !PaysTheSame(own, change);
}

// Whether another copy of this file has replaced the deposits by a check, because the service had not paid them.
bool HasBecomeCheck(const TargType& own, const OEPayCheckMod& change) {
    return own.GetPayrollEverSent() != NeverSent && !SourceTargIsVoid(own) && change.GetNumDirectDepositLine() == 0 &&
           std::abs(OfxPayrollAmountToVXBalType(change.GetAmount()).value) > std::abs(own.GetAmount().value) &&
           HasDeposits(own);
}

// Applying such a change would mark the paycheck as sent, and its edit or void would never reach the service.
bool WaitingEditWins(const TargType& own, const OEPayCheckMod& change) {
    return own.GetOnlineState() == ONLINE_TO_SEND && (!change.GetVoid() || SourceTargIsVoid(own));
}

enum class PaycheckStep : std::uint8_t {
    Apply,    // changes the paycheck that has this service ID, or adds it
    Skip,     // an edit or void of it waits to be sent
    TakeID,   // it is here under another ID, or none
    KeepVoid, // the same, and only here it is void
    Replace,  // only another copy of this file has sent it, in another state
};

// What follows when the service reports a paycheck that is here under the same ID.
PaycheckStep StepForKnownID(const TargType& own, const OEPayCheckMod& change) {
    const bool replaces = !CPayrollUpdateResponseSummary::HasDepositsOnly(change) &&
                          (IsOlderThanSent(own, change) || HasBecomeCheck(own, change)) && !TakesNoNewPaychecks();
    if (replaces) return PaycheckStep::Replace;
    return WaitingEditWins(own, change) ? PaycheckStep::Skip : PaycheckStep::Apply;
}

// The same for a paycheck that is found only by its list ID. It may be a draft, which has no other way to be found.
PaycheckStep StepForKnownListID(const TargType& own, const OEPayCheckMod& change) {
    if (!own.Head().isDraft) {
        if (SourceTargIsVoid(own) && !change.GetVoid()) return PaycheckStep::KeepVoid;
        if (PaysTheSame(own, change)) return PaycheckStep::TakeID;
    }
    return TakesNoNewPaychecks() ? PaycheckStep::Apply : PaycheckStep::Replace;
}

// Gives a paycheck that has another ID here, or none, the one that it has at the service. The void of one that is not
// void there is sent: it counts as received, and the taxes of its void are logged, when the token is stored.
bool TakeServiceID(const TargType& own, const OEPayCheckMod& change, bool sendsVoid) {
    return ChangeLine(own.GetRecNum(), own.GetView(), [&](TargType& line) {
        line.SetPayrollServiceID(OfxTransactionID(change.GetPayCheckID()));
        line.SetOnService(change.GetOnService());
        line.SetOnlineState(sendsVoid ? ONLINE_TO_SEND : ONLINE_SENT);
        line.SetPayrollEverSent(sendsVoid ? NeverSent : EverSent);
        return true;
    });
}

// A change would put the amounts back into the void transaction and mark it as sent.
bool VoidWaits(std::uint32_t trans) {
    TargType own;
    return own.ReadFromMaster(trans) && own.Head().isVoid && own.GetOnlineState() == ONLINE_TO_SEND;
}

// The void of a payment that only another copy of this file has sent must reach the service under the payment's ID.
bool MarkAsReceived(std::uint32_t trans, const OEPayrollTxMod& change) {
    TargType own;
    if (!own.ReadFromMaster(trans)) return false;
    if (own.GetPayrollEverSent() != NeverSent || !HasSameListID(own, change)) return true;
    return ChangeLine(own.GetRecNum(), own.GetView(), [](TargType& line) {
        line.SetPayrollEverSent(EverSent);
        return true;
    });
}

// Whether both are the same tax payment. One that the agency has rejected is void here, and keeps only its total.
bool IsSamePayment(const TransTag& own, const OEPayrollTxMod& change) {
    const TransRecord& head = own.GetMaster()->Fields();
    return PayOf(own) == PayOf(change) ||
           (head.isVoid && head.ePayAmount.value == -OfxPayrollAmountToVXBalType(change.GetAmount()).value);
}

// Reads the electronic tax payment that the change is about if the filing service has returned it to a restored backup
// first, so that it has no ID of the payroll service yet. A failed read fails the download.
bool ReadElectronicPayment(const OEPayrollTxMod& change, TargType& own) {
    DQEWrapper query = DQE::Select({RowKind::LiabilityPayments}, {Col::Transaction});
    query.SetStatement(Col::EfpServerId, SelectOp::NotEqual, 0);
    query.SetStatement(Col::EverSent, SelectOp::Equal, NeverSent);
    query.SetStatement(Col::Date, SelectOp::Equal, OfxPayrollDateTimeToVXDate(change.GetDateTx()));
    query.SetStatement(Col::EffectiveDate, SelectOp::Equal, OfxPayrollDateTimeToVXDate(change.GetDatePayPeriodEnd()));
    query.SetSorting(Col::IsVoid, DQE::Ascending); // it may have been paid again after a rejection
    const bool ran = query.DoQuery().Succeeded();
    for (bool row = ran && query.First(); row; row = query.Next()) {
        TransTag payment;
        if (TransTag::ReadTrans(query.GetTransPtrType(0), &payment) && IsSamePayment(payment, change))
            return own.ReadFromMaster(query.GetTransPtrType(0));
    }
    return false;
}

// The change then applies to the transaction, which keeps what the service does not have: the e-file data of a tax
// payment. A void one stays as it is and is sent, since the change would put its amounts back into it.
bool TakeServiceID(const TargType& own, const OEPayrollTxMod& change) {
    return ChangeLine(own.GetRecNum(), own.GetView(), [&](TargType& line) {
        line.SetPayrollServiceID(OfxTransactionID(change.GetPayrollTxID()));
        line.SetPayrollEverSent(EverSent);
        if (own.Head().isVoid) line.SetOnlineState(change.GetVoid() ? ONLINE_SENT : ONLINE_TO_SEND);
        return true;
    });
}

// A record in use goes back to the service with the next upload; without it, its paychecks could never be sent again.
template <class Record>
bool DeleteUnlessUsed(Record& record, bool used) {
    if (!Log::Check(!MultiUserMode(), "!MultiUserMode()")) return false;
    if (!used) return record.DeleteElement();
    Log::Trace(
        "PS_INFO: The record with id = %d is in use. It is kept and marked to send.\n", record.GetPayrollServiceID());
    const auto mark = [&] {
        record.SetToSend(1);
        return true;
    };
    return ChangeRecord(record, mark) == RecordChange::Done;
}

bool DeleteVXPayrollTx(std::uint32_t id) {
    const auto stored = FindPayrollTxs(id, true);
    if (!stored) return false;
    for (const std::uint32_t trans : *stored) {
        TargType own;
        if (!own.ReadFromMaster(trans)) return false;
        // The service cannot mean a transaction that it has never received, even if that has the same ID.
        if (own.GetOnlineState() == ONLINE_TO_SEND && own.GetPayrollEverSent() == NeverSent) continue;
        Log::Trace("PS_INFO: Removing VX payroll txn with id = %d\n", id);
        return Log::Check(RemoveTrans(NON_EXCLUSIVE, trans), "RemoveTrans(NON_EXCLUSIVE,transNum)");
    }
    Log::Trace("PS_INFO: Could not find payroll tx with id = %d to delete.\n", id);
    return true;
}

void UpdateSickAccruedYTD(std::int32_t record) {
    CPayrollEmployee employee(record);
    if (!employee.IsValid()) {
        Log::Trace("UpdateSickAccruedYTDForModifiedEmployees: Employee with recNum: %d is invalid", record);
        return;
    }
    Log::Trace("UpdateSickAccruedYTDForModifiedEmployees: Calculating YTD Value for employee id: %d", record);
    const auto update = [&] {
        const TimeType accrued = employee.CalculateSickAccruedYtd(true);
        if (accrued == employee.GetSickAccruedYTD()) return true;
        employee.SetSickAccruedYTD(accrued);
        Log::Trace("UpdateSickAccruedYTDForModifiedEmployees: Updated YTD Value for employee id: %d", record);
        return true;
    };
    const RecordChange result = ChangeRecord(employee, [&] { return UnlessReadFails(update); });
    if (result != RecordChange::Done && result != RecordChange::InUse)
        Log::Trace("UpdateSickAccruedYTDForModifiedEmployees: FAILED to update YTD Value for employee id: %d", record);
}

// Runs one step of a download in one host transaction. The records that it stored before a failure are kept.
template <class Step>
bool AsBatch(Step step) {
    CommitOnExit transaction;
    if (!transaction) return false;
    const bool applied = step();
    return transaction.Commit() && applied;
}

// Within a download, a name can pass from one record to another. So each record whose name changes first gets a
// temporary one, which must not outlast the step.
template <class Record>
bool GiveUpName(Record& record) {
    const auto rename = [&] {
        record.SetName(std::to_string(record.GetRecNum()) + ' ' + record.GetName().str());
        return true;
    };
    return ChangeRecord(record, rename) == RecordChange::Done;
}

bool GiveUpNameIfChanged(const OEEmployeeMod& change, const OEPayrollUpdateData& data) {
    if (data.EmployeeWasDeleted(change.GetEmployeeID())) return true;
    CPayrollEmployee employee;
    if (!VXWendraEmpIDToEmp(employee, change.GetEmployeeID())) return false;
    if (!employee.IsValid()) return true;
    const Util::TString name = OfxEmployeeModToVXFullName(change, employee);
    const bool stays = name.IsEmpty() || name == employee.GetName() ||
                       ReadOfxText(change.GetEmployeeName()).View() == employee.GetName().str();
    return stays || GiveUpName(employee);
}

bool GiveUpNameIfChanged(const OEPayrollItemMod& change, const OEPayrollUpdateData& data) {
    if (data.PayrollItemWasDeleted(change.GetPayrollItemID())) return true;
    const OEString name = ReadOfxText(change.GetPayrollItemName());
    CCPayItem item;
    if (!VXWendraPayItemIDToPayItem(item, change.GetPayrollItemID())) return false;
    return !item.IsValid() || name.IsEmpty() || name.View() == item.GetName().str() || GiveUpName(item);
}

} // namespace

CDownloadManager::CDownloadManager(CPayrollServiceManager* manager, OEPayrollUpdateData* data)
    : m_pManager(manager), m_pUpdateData(data) {}

bool CDownloadManager::Update(bool& transRecreated, bool& companyInfoChanged) {
    bool applied = false;
    try {
        VXPayOFXMapReset();
        applied = RemoveWhatUndoesEdits() && CPreDownloadDataManager().ProcessOfxPayrollUpdateData(m_pUpdateData) &&
                  LockAndApply();
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        Report(PSKindServiceData, PSStatNotProcessed);
    }
    transRecreated = m_bTransRecreated;
    companyInfoChanged = m_bCompanyInfoChanged;
    return applied;
}

bool CDownloadManager::RemoveWhatUndoesEdits() {
    const OECompanyInfoMod* const company = m_pUpdateData->GetCompanyInfoMod();
    if (company) m_receivedCompanyInfo = VersionsOf(*company);
    return RemoveOwnVersions(*m_pUpdateData, m_pManager->m_bDisasterRecovery != 0) ||
           Report(PSKindServiceData, PSStatNotProcessed);
}

bool CDownloadManager::LockAndApply() {
    const ReadWatch reads;
    const bool locked = AcquireLocks();
    m_foundRecordsLocked = !locked;
    if (reads.Failed()) return Report(PSKindResponses, PSStatNotProcessed);
    return locked ? Report(PSKindServiceData, ApplyUpdate()) : Report(PSKindResponses, PSStatRecordsLocked);
}

// Records the status, and returns whether it is a success.
bool CDownloadManager::Report(PSStatErrKind kind, PSStatErrCode code) {
    CPayrollServiceManager::RecordStatus(kind, code);
    const bool userKnows = code == PSStatRecordsLocked || code == PSStatCancelled;
    if (userKnows && PSPalvoSession::_pPaySession) PSPalvoSession::_pPaySession->DisableMsgDisplay();
    return code == PSStatSuccess;
}

PSStatErrCode CDownloadManager::ApplyUpdate() {
    const WaitCursor cursor;
    if (!EnufDiskSpace()) return PSStatCancelled;
    if (!ReadDeletedIDs()) return PSStatNotProcessed;
    const OEPayrollUpdateData& data = *m_pUpdateData;
    m_nDone = 0;
    m_nTotal = static_cast<std::int32_t>(std::max(
        1u, data.GetNumPayCheckMod() + 2 * data.GetNumEmployeeMod() + data.GetNumEmployeeDelID() +
                data.GetNumPayrollTxMod() + data.GetNumPayrollTxDelID() + data.GetNumPayrollItemMod() +
                data.GetNumPayrollItemDelID()));
    const CPayrollServiceManager& manager = *m_pManager;
    if (!manager.m_bSkipCompanyInfo && !UpdateCompanyInfo()) return PSStatCompanyInfoNotApplied;
    if (!manager.m_bSkipPayrollItems && !UpdatePayrollItems()) return PSStatPayrollItemsNotApplied;
    if (!manager.m_bSkipEmployees && !UpdateEmployees()) return PSStatEmployeesNotApplied;
    if (!manager.m_bSkipPaycheckMods && !UpdatePaychecks()) return PSStatPaychecksNotApplied;
    if (!manager.m_bSkipEmployees && !UpdateEmployeeSickAndVacationTime()) return PSStatTimeOffNotApplied;
    if (!manager.m_bSkipPayrollTxs && !UpdatePayrollTxs()) return PSStatPayrollTxsNotApplied;
    if (!manager.m_bSkipEmployees && !manager.m_bSkipPaycheckMods) UpdateSickAccruedYTDForModifiedEmployees();
    return PSStatSuccess;
}

bool CDownloadManager::EnufDiskSpace() const {
    const std::uint64_t needed = BytesNeededFor(*m_pUpdateData);
    const std::uint64_t free = GlueDiskFreeSpaceEx(*GetVXCurDataFSSpec());
    if (free >= needed) return true;
    const Util::TString question = Util::FormatText(ResourceText(text::DiskSpaceQuestion).c_str(), needed, free);
    return ConfirmMsgO({HERE}, text::DiskSpaceCaption, question.str());
}

bool CDownloadManager::ReadDeletedIDs() {
    const ReadWatch reads;
    CWendraDeletedItemsLog log;
    for (auto id = log.FirstPaycheck(); id != 0; id = log.NextPaycheck()) m_deletedHere.paychecks.insert(id);
    for (auto id = log.FirstPayrollTx(); id != 0; id = log.NextPayrollTx()) m_deletedHere.payrollTxs.insert(id);
    for (auto id = log.FirstEmp(); id != 0; id = log.NextEmp()) m_deletedHere.employees.insert(id);
    for (auto id = log.FirstPayItem(); id != 0; id = log.NextPayItem()) m_deletedHere.payItems.insert(id);
    return !reads.Failed();
}

// --- progress

void CDownloadManager::Announce(std::int32_t phase, std::uint32_t records) {
    m_step = {phase, 0, static_cast<std::int32_t>(records)};
    ShowProgress();
}

void CDownloadManager::ShowProgress() const {
    const auto percent = static_cast<std::int32_t>(std::int64_t{m_nDone} * 100 / m_nTotal);
    m_pManager->m_pQueue->SetProcessingPercent(m_step.phase, percent, m_step.done, m_step.records);
}

// Applies one record whole or not at all, and never after a failed read.
template <class Apply>
bool CDownloadManager::ApplyRecord(Apply apply) {
    if (!AllOrNothing(apply)) return false;
    ++m_nDone;
    ++m_step.done;
    ShowProgress();
    return true;
}

template <class Apply>
bool CDownloadManager::ApplyEach(std::uint32_t count, Apply apply) {
    for (std::uint32_t i = 0; i < count; ++i)
        if (!ApplyRecord([&] { return apply(i); })) return false;
    return true;
}

// --- company information

bool CDownloadManager::UpdateCompanyInfo() {
    const OECompanyInfoMod* const change = m_pUpdateData->GetCompanyInfoMod();
    if (!change) return true;
    const ReadWatch reads;
    if (!TakesCompanyInfo(*m_pManager)) {
        Log::Trace("PS_INFO: Skipping COINFOMOD changes from server because client token is empty (assuming client "
                   "version is more up to date).\n");
        return !reads.Failed();
    }
    const bool differs = DifferentOfxCompanyInfoModToVXPrefs(change);
    const bool stored = !reads.Failed() && AllOrNothing([&] {
        return StoreCurrentVersions(m_receivedCompanyInfo) && (!differs || OfxCompanyInfoModToVXPrefs(change));
    });
    m_bCompanyInfoChanged = stored && differs;
    return stored;
}

// --- payroll items and employees
// A record that was deleted here is created again and leaves the deletion log: downloaded paychecks may name it.

bool CDownloadManager::UpdatePayrollItems() {
    const OEPayrollUpdateData& data = *m_pUpdateData;
    const std::uint32_t changes = data.GetNumPayrollItemMod(), deletions = data.GetNumPayrollItemDelID();
    if (changes + deletions == 0) return true;
    Announce(ProgressPhase::UpdatingPayrollItems, changes + deletions);
    return AllOrNothing([&] {
        const auto remove = [&](auto i) { return DeleteVXPayrollItem(OfxStringToLong(data.GetPayrollItemDelID(i))); };
        if (!ApplyEach(deletions, remove)) return false;
        for (std::uint32_t i = 0; i < changes; ++i)
            if (!GiveUpNameIfChanged(*data.GetPayrollItemMod(i), data)) return false;
        for (const bool taxes : {true, false}) { // other items refer to the taxes that they affect
            for (std::uint32_t i = 0; i < changes; ++i) {
                const OEPayrollItemMod& change = *data.GetPayrollItemMod(i);
                if ((change.GetTaxItem() != nullptr) != taxes) continue;
                if (data.PayrollItemWasDeleted(change.GetPayrollItemID())) continue;
                if (!ApplyRecord([&] { return UpdatePayrollItem(change); })) return false;
            }
        }
        return true;
    });
}

bool CDownloadManager::UpdatePayrollItem(const OEPayrollItemMod& change) {
    bool created = false;
    const std::unique_ptr<CCPayItem> item(
        OfxPayrollItemModToVXPayrollItem(&change, m_pWriteLocks.get(), m_pPayItemListLock.get(), created));
    if (!Log::Check(item != nullptr, "pPayItem") || (created && !Log::Check(AcquireLockWithAccounts(*item), "ok")))
        return false;
    if (WendraPayrollItemIsNew(*item) && !StoreOrigin(*item, change)) return false;
    const std::int32_t id = item->GetPayrollServiceID();
    return !m_deletedHere.payItems.contains(id) || CWendraDeletedItemsLog().Remove(id, DELETED_PAYITEM);
}

bool CDownloadManager::UpdateEmployees() {
    const OEPayrollUpdateData& data = *m_pUpdateData;
    const std::uint32_t changes = data.GetNumEmployeeMod(), deletions = data.GetNumEmployeeDelID();
    if (changes + deletions == 0) return true;
    Announce(ProgressPhase::UpdatingEmployees, changes + deletions);
    return AllOrNothing([&] {
        const auto remove = [&](auto i) { return DeleteVXEmployee(OfxStringToLong(data.GetEmployeeDelID(i))); };
        if (!ApplyEach(deletions, remove)) return false;
        for (std::uint32_t i = 0; i < changes; ++i)
            if (!GiveUpNameIfChanged(*data.GetEmployeeMod(i), data)) return false;
        for (const bool namesakes : {false, true}) { // of two with the same name, one is listed under another
            for (std::uint32_t i = 0; i < changes; ++i) {
                const OEEmployeeMod& change = *data.GetEmployeeMod(i);
                if (IsListedUnderOtherName(change) != namesakes) continue;
                if (!ApplyRecord([&] { return UpdateEmployee(change, false); })) return false;
            }
        }
        return true;
    });
}

bool CDownloadManager::UpdateEmployeeSickAndVacationTime() {
    const std::uint32_t changes = m_pUpdateData->GetNumEmployeeMod();
    if (changes == 0) return true;
    Announce(ProgressPhase::UpdatingTimeOff, changes);
    return AsBatch([&] {
        return ApplyEach(changes, [&](auto i) { return UpdateEmployee(*m_pUpdateData->GetEmployeeMod(i), true); });
    });
}

bool CDownloadManager::UpdateEmployee(const OEEmployeeMod& change, bool hoursOnly) {
    if (m_pUpdateData->EmployeeWasDeleted(change.GetEmployeeID())) {
        if (!hoursOnly) {
            Log::Trace("PS_INFO: Skipping over recording EMPMOD with id = %s because of existing EMPDELID.\n",
                       change.GetEmployeeID().GetText());
        }
        return true;
    }
    bool created = false;
    const std::unique_ptr<CPayrollEmployee> employee(
        OfxEmployeeModToVXPayrollEmployee(&change, m_pWriteLocks.get(), m_pEmployeeListLock.get(), created, hoursOnly));
    if (!Log::Check(employee != nullptr, "pEmp") || (created && !Log::Check(AcquireEdListItemLock(*employee), "ok")))
        return false;
    if (hoursOnly) return true;
    if (WendraEmployeeIsNew(*employee) && !StoreOrigin(*employee, change)) return false;
    const std::int32_t id = employee->GetPayrollServiceID();
    return !m_deletedHere.employees.contains(id) || CWendraDeletedItemsLog().Remove(id, DELETED_EMPLOYEE);
}

bool CDownloadManager::DeleteVXEmployee(std::int32_t id) {
    CPayrollEmployee employee;
    if (!VXWendraEmpIDToEmp(employee, id)) return false;
    if (!employee.IsValid()) {
        Log::Trace("PS_INFO: Could not find employee with id = %d to delete.\n", id);
        return true;
    }
    Log::Trace("PS_INFO: Removing VX employee with id = %d\n", id);
    if (!m_pEmployeeListLock || !m_pWriteLocks->GetLockForItem(employee))
        Log::Error("Failed to get lock for Employee, recnum=%d", employee.GetRecNum());
    return DeleteUnlessUsed(employee, IsUsedByTransaction(employee));
}

bool CDownloadManager::DeleteVXPayrollItem(std::int32_t id) {
    CCPayItem item;
    if (!VXWendraPayItemIDToPayItem(item, id)) return false;
    if (!item.IsValid()) {
        Log::Trace("PS_INFO: Could not find payroll item with id = %d to delete.\n", id);
        return true;
    }
    Log::Trace("PS_INFO: Removing VX payroll item with id = %d\n", id);
    if (!m_pPayItemListLock || !m_pWriteLocks->GetLockForItem(item))
        Log::Error("Failed to get lock on Payroll Item, recnum=%d", item.GetRecNum());
    if (!m_itemsOfEmployees) m_itemsOfEmployees = PayItemsOfEmployees();
    return DeleteUnlessUsed(item, m_itemsOfEmployees->contains(item.GetRecNum()) || IsUsedByTransaction(item));
}

// --- paychecks and payroll transactions

bool CDownloadManager::UpdatePaychecks() {
    const std::uint32_t changes = m_pUpdateData->GetNumPayCheckMod();
    if (changes == 0) return true;
    Announce(ProgressPhase::UpdatingPaychecks, changes);
    m_pManager->m_pQueue->MarkItemsOfKind(DataQueueItem);
    const NoDuplicateCheckWarning noWarning;
    const UploadLevel level; // read once for all paychecks
    RollbackOnExit transaction;
    if (!transaction) return false;
    BulkStore totals; // written once for each employee, not with every paycheck
    bool applied = true, recreated = false;
    for (std::uint32_t i = 0; applied && i < changes; ++i) { // if one fails, those before it are kept
        bool missing = false;
        applied = ApplyRecord([&] { return UpdatePaycheck(*m_pUpdateData->GetPayCheckMod(i), missing); });
        recreated |= applied && missing;
    }
    if (!totals.Finish() || !transaction.Commit()) return false;
    m_bTransRecreated |= recreated;
    return applied;
}

bool CDownloadManager::UpdatePaycheck(const OEPayCheckMod& change, bool& recreated) {
    const std::uint32_t id = OfxTransactionID(change.GetPayCheckID());
    const std::uint32_t line = id == 0 ? 0 : PayCheckTargFromID(id);
    if (line == 0 && (CPayrollUpdateResponseSummary::HasDepositsOnly(change) || m_deletedHere.paychecks.contains(id))) {
        Log::Trace("PS_INFO: Skipping the paycheck with id = %u, which was deleted here or has only deposits.\n", id);
        return true;
    }
    TargType own;
    PaycheckStep step = PaycheckStep::Apply;
    if (line != 0) {
        if (!own.Read(line)) return false;
        step = StepForKnownID(own, change);
    } else if (id != 0 && ReadByListID(change, own) && PSGetTxKind(own.GetView()) == PSTXN_PAYCHECK) {
        step = StepForKnownListID(own, change);
    }

    switch (step) {
    case PaycheckStep::Apply: break;
    case PaycheckStep::Skip:
        Log::Trace("PS_INFO: Skipping the paycheck with id = %u, whose change waits to be sent.\n", id);
        return true;
    case PaycheckStep::KeepVoid: return TakeServiceID(own, change, /*sendsVoid=*/true);
    case PaycheckStep::TakeID:
        if (!TakeServiceID(own, change, /*sendsVoid=*/false)) return false;
        m_pManager->m_unanswered.Forget(own.GetRecNum());
        break;
    case PaycheckStep::Replace:
        Log::Trace("PS_INFO: Replacing the paycheck with id = %u by the one that was sent.\n", id);
        if (!RemoveTrans(NON_EXCLUSIVE, own.GetMasterRecNum())) return false;
        m_pManager->m_unanswered.Forget(own.GetRecNum());
        break;
    }
    return OfxPayCheckModToVXTrans(&change, m_pTransLocks.get(), m_pInternalLocks.get(), recreated);
}

// This step is stored whole or not at all: a transaction without an ID could not be recognized when it comes again.
bool CDownloadManager::UpdatePayrollTxs() {
    const OEPayrollUpdateData& data = *m_pUpdateData;
    const std::uint32_t changes = data.GetNumPayrollTxMod(), deletions = data.GetNumPayrollTxDelID();
    if (changes + deletions == 0) return true;
    Announce(ProgressPhase::UpdatingPayrollTxs, changes + deletions);
    m_pManager->m_pQueue->MarkItemsOfKind(DataQueueItem);
    const NoDuplicateCheckWarning noWarning;
    bool recreated = false;
    RollbackOnExit transaction;
    const bool stored =
        transaction &&
        ApplyEach(changes, [&](auto i) { return UpdatePayrollTx(*data.GetPayrollTxMod(i), recreated); }) &&
        ApplyEach(deletions, [&](auto i) { return DeleteVXPayrollTx(OfxTransactionID(data.GetPayrollTxDelID(i))); }) &&
        transaction.Commit();
    m_bTransRecreated |= stored && recreated;
    return stored;
}

bool CDownloadManager::UpdatePayrollTx(const OEPayrollTxMod& change, bool& recreated) {
    const std::uint32_t id = OfxTransactionID(change.GetPayrollTxID());
    const auto stored = FindPayrollTxs(change);
    if (!stored) return false;
    if (stored->empty() ? m_deletedHere.payrollTxs.contains(id) : std::ranges::all_of(*stored, VoidWaits)) {
        Log::Trace("PS_INFO: Skipping the payroll txn with id = %u, whose deletion or void waits to be sent.\n", id);
        return std::ranges::all_of(*stored, [&](std::uint32_t trans) { return MarkAsReceived(trans, change); });
    }
    TargType own;
    if (id != 0 && stored->empty() && (ReadByListID(change, own) || ReadElectronicPayment(change, own))) {
        if (!TakeServiceID(own, change)) return false;
        if (own.Head().isVoid) return true;
    }
    return OfxPayrollTxModToVXTrans(&change, m_pTransLocks.get(), m_pInternalLocks.get(), recreated);
}

// An employee whose total cannot be stored is skipped; the total is calculated again after the next change.
void CDownloadManager::UpdateSickAccruedYTDForModifiedEmployees() {
    Log::Trace("UpdateSickAccruedYTDForModifiedEmployees: Started");
    std::unordered_set<std::string> ids;
    std::set<std::int32_t> records;
    for (std::uint32_t i = 0; i < m_pUpdateData->GetNumPayCheckMod(); ++i) {
        const OEString id = m_pUpdateData->GetPayCheckMod(i)->GetEmployeeID();
        if (!ids.emplace(id.View()).second) continue;
        CPayrollEmployee employee;
        VXWendraEmpIDToEmp(employee, id);
        if (employee.IsValid()) records.insert(employee.GetRecNum());
    }
    Log::Trace("UpdateSickAccruedYTDForModifiedEmployees: Found %d employees with paycheck mods", records.size());
    const auto updateAll = [&] {
        std::ranges::for_each(records, UpdateSickAccruedYTD);
        return true;
    };
    if (!records.empty() && !AsBatch(updateAll)) Log::Error("PS_ERROR: The sick hours accrued were not stored.\n");
    Log::Trace("UpdateSickAccruedYTDForModifiedEmployees: Ended");
}
