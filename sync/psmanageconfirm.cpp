// Handles the service's reply to an upload. Accepted records lose their to-send marks; refused records stay marked
// and are sent as new again.
#include "exchange/psqueue.h"
#include "foundation/checkedreads.h"
#include "foundation/deletedlogs.h"
#include "foundation/ofxtext.h"
#include "foundation/recordchange.h"
#include "foundation/supportreset.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/check.h"
#include "host/corekit/log.h"
#include "host/journalengine/marks.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "mapping/pscpitem.h"
#include "mapping/recordids.h"
#include "resources/texts/status.h"
#include "service/firstuploadmarks.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"
#include "sync/markingrules.h"
#include "sync/payrolltargunits.h"
#include "sync/psmanage.h"
#include "sync/sentversions.h"

#include <algorithm>
#include <utility>

namespace {

template <class Element>
void ReportMissingLock(const EdListWriteLockList& locks, const Element& record, Log::Format error) {
    if (!locks.GetLockForItem(record)) Log::Error(error, record.GetRecNum());
}

template <class Element>
RecordChange ClearToSend(Element& record) {
    return ChangeRecord(record, [&] {
        record.SetToSend(false);
        return true;
    });
}

// Also returns true if the service record cannot be read: a needless mark is harmless, a lost one is not.
bool AlsoSendsPayroll() {
    const ReadWatch reads;
    return AnyServiceIsInUse() || reads.Failed();
}

} // namespace

PSStatErrCode CPayrollServiceManager::ConfirmUploadData(OEPayrollRq* sent, OEPayrollUpdateRs* response,
                                                        OEPayrollRs* payroll, bool accepted, bool serverError) {
    CountRecords(sent, payroll);
    if (!accepted) {
        if (serverError) HandleRefusal(sent, response); // otherwise the service may have the payroll
        return PSStatNotProcessed;
    }
    OEString message;
    // The start or end of the tax service is stored after the confirmation: the start settles what still waits, and the
    // end clears the IDs by which the records are found.
    const bool beginsTaxService = BeginsTaxService(*response), endsTaxService = EndsTaxService(*response);
    if (!beginsTaxService && !endsTaxService) {
        const PSStatErrCode statuses = UpdateServiceStatuses(*response, message);
        if (!PSStatusLog::IsStatusOK(statuses)) return statuses;
    }
    const PSStatErrCode applied = payroll ? ApplyPayrollRs(*payroll) : PSStatSuccess;
    RecordStatus(PSKindServiceData, applied);
    if (!PSStatusLog::IsStatusOK(applied)) return applied;
    if (!sent || !ConfirmAllSent(*sent)) {
        Finish(message, false);
        RecordStatus(PSKindPayrollData, PSStatSuccessWithText, text::AcceptedDataNotSaved);
        return PSStatSuccessWithText;
    }
    RecordStatus(PSKindPayrollData, PSStatSuccess);
    // A status that cannot be stored leaves the old token, so that the next exchange brings it again.
    bool succeeded = true;
    if (beginsTaxService) succeeded = BeginTaxService(*response, /*accepted=*/true, message);
    if (endsTaxService) succeeded = PSStatusLog::IsStatusOK(UpdateServiceStatuses(*response, message));
    const bool hasLeft = endsTaxService && succeeded && NoServiceIsInUse();
    if (succeeded && !hasLeft) succeeded = UpdateTokenAndIds(response, true);
    succeeded = CWendraDeletedItemsLog().ClearUpTo(m_lastDeleted) && succeeded; // the service has these in any case
    succeeded = Finish(message, succeeded) && succeeded;
    const PSStatErrCode result = succeeded ? PSStatSuccess : PSStatNotProcessed;
    RecordStatus(PSKindServiceIDs, result);
    return result;
}

void CPayrollServiceManager::HandleRefusal(const OEPayrollRq* sent, const OEPayrollUpdateRs* response) {
    OEString message;
    if (sent) RollBackEverSent(*sent);
    // The updates of a company without direct deposit store no statuses, and without this one no send succeeds.
    if (response && BeginsTaxService(*response)) BeginTaxService(*response, /*accepted=*/false, message);
    Finish(message, true);
}

// Usage data has only an excerpt of each employee and no company information. If the company also sends payroll, their
// changes and the end of a support reset wait for that send.
bool CPayrollServiceManager::ConfirmUsageUploadData(OEPayrollRq* sent, OEPayrollUpdateRs* response, bool accepted,
                                                    bool serverError) {
    if (!sent) return false;
    CountRecords(sent, nullptr);
    bool succeeded = false;
    if (!accepted || serverError) {
        if (!serverError) m_surelyNew.clear(); // an unclear reply does not count as a refusal
        succeeded = RollBackEverSent(*sent);
    } else if (AlsoSendsPayroll() ? ConfirmTransactionsOnly(*sent, /*accepted=*/true) : ConfirmAllSent(*sent)) {
        RecordStatus(PSKindConfirmation, PSStatSuccess);
        succeeded = UpdateTokenAndIds(response, true) && CWendraDeletedItemsLog().ClearUpTo(m_lastDeleted);
    }
    return Finish({}, false) && succeeded;
}

// --- progress

void CPayrollServiceManager::CountRecords(const OEPayrollRq* sent, const OEPayrollRs* payroll) {
    std::uint32_t total = 1;
    if (payroll) total += payroll->GetNumPayCheckMod() + payroll->GetNumPayrollTxMod() + payroll->GetNumPayrollTx();
    if (sent) {
        total += sent->GetNumPayrollTxMod() + sent->GetNumPayrollTx() + sent->GetNumPayrollItemMod() +
                 sent->GetNumPayrollItem() + sent->GetNumEmployeeMod() + sent->GetNumEmployee();
        for (std::uint32_t run = 0; run < sent->GetNumPayrollRun(); ++run)
            total += sent->GetPayrollRun(run)->GetNumPayCheckMod() + sent->GetPayrollRun(run)->GetNumPayCheck();
    }
    m_nDone = 0;
    m_nTotal = static_cast<std::int32_t>(total);
}

void CPayrollServiceManager::StepDone(std::int32_t phase, std::int32_t done, std::int32_t total) {
    const auto percent = [&] { return static_cast<std::int32_t>(std::int64_t{m_nDone} * 100 / m_nTotal); };
    const std::int32_t shown = percent();
    ++m_nDone;
    if (total != 0 || percent() != shown) m_pQueue->SetProcessingPercent(phase, percent(), done, total);
}

// --- all that was sent

bool CPayrollServiceManager::ConfirmAllSent(const OEPayrollRq& sent) {
    CommitOnExit transaction;
    if (!transaction) return false;
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    const bool companyConfirmed = ConfirmCompanyInfoSent();
    const auto confirmAll = [&](std::uint32_t count, auto confirmOne) {
        for (std::uint32_t i = 0; i < count; ++i) {
            if (!confirmOne(i)) return false;
            StepDone(ProgressPhase::ApplyingReply);
        }
        return true;
    };
    const bool records =
        confirmAll(sent.GetNumEmployee(), [&](auto i) { return ConfirmOneEmpSent(*sent.GetEmployee(i)); }) &&
        confirmAll(sent.GetNumEmployeeMod(), [&](auto i) { return ConfirmOneEmpSent(*sent.GetEmployeeMod(i)); }) &&
        confirmAll(sent.GetNumPayrollItem(), [&](auto i) { return ConfirmOnePayItemSent(*sent.GetPayrollItem(i)); }) &&
        confirmAll(
            sent.GetNumPayrollItemMod(), [&](auto i) { return ConfirmOnePayItemSent(*sent.GetPayrollItemMod(i)); });
    if (!records || !ConfirmAllPayrollTxSent(sent, /*accepted=*/true)) return false;
    // The log comes first: lines that outlive their void's mark would be subtracted from a later run's advice again.
    if (!CWendraVoidPaycheckLog().ClearUpTo(m_lastVoided) || !ConfirmPayChecksSent(sent, /*accepted=*/true))
        return false;
    const bool cleared = prefs.SetWendraSendFullPaycheckMods(false) && ConfirmFirstUpload() &&
                         DBPreferences::SetCompanyDBPreference("OnlinePayrollServiceInfoReset", "false").Succeeded() &&
                         StoreCurrentVersions(VersionsOf(sent));
    if (!transaction.Commit() || !cleared) return false; // the commit comes first, to keep the confirmed records
    SetOnlinePayrollServiceInfoReset(false);
    return companyConfirmed;
}

// The company information has no lock, so another user may have marked it again since this manager's upload read it.
bool CPayrollServiceManager::ConfirmCompanyInfoSent() const {
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    return UnlessReadFails([&] {
        const bool markedAgain = m_bUploadBuilt && prefs.GetWendraSendCompanyInfo() != companyInfoInUpload;
        return markedAgain || prefs.SetWendraSendCompanyInfo(0);
    });
}

bool CPayrollServiceManager::ConfirmOneEmpSent(const OEEmployee& sent) {
    if (!Log::Check(sent.ValidateTag(OE_ID_HALVPS_EMPID), "pOfxEmployee->ValidateTag (OE_ID_HALVPS_EMPID)"))
        return false;
    CPayrollEmployee employee;
    VXWendraEmpIDToEmp(employee, sent.GetEmployeeID());
    if (!Log::Check(employee.IsValid(), "cEmp.IsValid()")) return false;
    ReportMissingLock(
        *m_uploadDataInfo.m_pToSendEdListItemLocks, employee, "Failed to get lock on Employee, recnum=%d");
    return ClearToSend(employee) == RecordChange::Done;
}

// A failure to clear the item's mark is harmless: the item is just sent again.
bool CPayrollServiceManager::ConfirmOnePayItemSent(const OEPayrollItem& sent) {
    if (!Log::Check(sent.ValidateTag(OE_ID_HALVPS_PITEMID), "pOfxPayrollItem->ValidateTag(OE_ID_HALVPS_PITEMID)"))
        return false;
    CCPayItem item;
    if (!VXWendraPayItemIDToPayItem(item, sent.GetPayrollItemID())) return false;
    if (!item.IsValid()) {
        if (!sent.ValidateTag(OE_ID_HALVPS_PITEMSPECIALTYPE)) return false;
        const auto special = OfxPayrollItemSpecialTypeToVXSpecialPayItemType(sent.GetPayrollItemSpecialType());
        if (!IsUniqueSpecialItem(special)) {
            Log::Error("PS_ERROR: the payroll item of special type %d that was sent is not there", special);
            return true;
        }
        item.FindSpecialPayItem(special);
        if (!Log::Check(item.IsValid(), "cPayItem.IsValid()")) return false;
    }
    ReportMissingLock(
        *m_uploadDataInfo.m_pToSendEdListItemLocks, item, "Failed to get lock on Payroll Item, recnum=%d");
    ClearToSend(item);
    return true;
}

// --- transactions

bool CPayrollServiceManager::RollBackEverSent(const OEPayrollRq& sent) {
    return ConfirmTransactionsOnly(sent, /*accepted=*/false);
}

bool CPayrollServiceManager::ConfirmTransactionsOnly(const OEPayrollRq& sent, bool accepted) {
    CommitOnExit transaction;
    return transaction && ConfirmAllPayrollTxSent(sent, accepted) && ConfirmPayChecksSent(sent, accepted) &&
           transaction.Commit();
}

bool CPayrollServiceManager::ConfirmAllPayrollTxSent(const OEPayrollRq& sent, bool accepted) {
    std::vector<std::uint32_t> ids;
    for (std::uint32_t i = 0; i < sent.GetNumPayrollTx(); ++i)
        ids.push_back(OfxTransactionID(sent.GetPayrollTx(i)->GetPayrollTxID()));
    for (std::uint32_t i = 0; i < sent.GetNumPayrollTxMod(); ++i)
        ids.push_back(OfxTransactionID(sent.GetPayrollTxMod(i)->GetPayrollTxID()));
    return ConfirmTransactions(/*paychecks=*/false, ids, accepted);
}

bool CPayrollServiceManager::ConfirmPayChecksSent(const OEPayrollRq& sent, bool accepted) {
    std::vector<std::uint32_t> ids;
    for (std::uint32_t i = 0; i < sent.GetNumPayrollRun(); ++i) {
        const OEPayrollRun& run = *sent.GetPayrollRun(i);
        for (std::uint32_t n = 0; n < run.GetNumPayCheck(); ++n)
            ids.push_back(OfxTransactionID(run.GetPayCheck(n)->GetPayCheckID()));
        for (std::uint32_t n = 0; n < run.GetNumPayCheckMod(); ++n)
            ids.push_back(OfxTransactionID(run.GetPayCheckMod(n)->GetPayCheckID()));
    }
    return accepted ? ConfirmAcceptedPaychecks(ids) : ConfirmTransactions(/*paychecks=*/true, ids, accepted);
}

// Has the effect of ConfirmTransactions, but writes the marks together, as an upload may have thousands of paychecks.
bool CPayrollServiceManager::ConfirmAcceptedPaychecks(const std::vector<std::uint32_t>& ids) {
    auto locked = ReadTransMarks(TransactionsOf(m_uploadDataInfo.m_pToSendPaychecks));
    if (!locked) return false;
    std::ranges::stable_sort(*locked, {}, &TransMarks::payrollServiceID);
    std::vector<std::uint32_t> transactions;
    for (const std::uint32_t id : ids) {
        const auto sent = std::ranges::lower_bound(*locked, id, {}, &TransMarks::payrollServiceID);
        if (id == 0 || sent == locked->end() || sent->payrollServiceID != id) break;
        transactions.push_back(sent->trans);
    }
    if (StoreTransMarks(transactions, EverSent, ONLINE_SENT) != transactions.size()) return false;
    for (std::size_t i = 0; i < transactions.size(); ++i) StepDone(ProgressPhase::ApplyingReply);
    // An ID that no locked paycheck has is left to the general search, which logs the reason.
    return ConfirmTransactions(
        /*paychecks=*/true, {ids.begin() + std::ssize(transactions), ids.end()}, /*accepted=*/true);
}

// Stops at the first transaction that cannot be confirmed.
bool CPayrollServiceManager::ConfirmTransactions(bool paychecks, const std::vector<std::uint32_t>& ids, bool accepted) {
    const std::vector<LineOfID> lines = TargsFromIDs(paychecks, ids);
    for (const std::uint32_t id : ids) {
        if (!ConfirmPayrollTx(id, lines, accepted)) return false;
        StepDone(ProgressPhase::ApplyingReply);
    }
    return true;
}

// `lines` is sorted by ID. If two transactions have the ID, the upload has locked the one that it sent.
bool CPayrollServiceManager::ConfirmPayrollTx(std::uint32_t id, const std::vector<LineOfID>& lines, bool accepted) {
    const auto ofId = std::ranges::equal_range(lines, id, {}, &LineOfID::id);
    if (!Log::Check(!ofId.empty(), "numTargets > 0")) return false;
    const auto isLocked = [this](const LineOfID& found) {
        return m_uploadDataInfo.m_pToSendTargLocks->GetLockForTarg(found.line) != nullptr;
    };
    const auto sent = std::ranges::find_if(ofId, isLocked);
    return Log::Check(sent != ofId.end(), "pTargLock") &&
           ChangeLocked(
               sent->line, std::make_unique<MarkPayrollTargAsSentUnit>(accepted, m_surelyNew.contains(sent->line)));
}
