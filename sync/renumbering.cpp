#include "sync/renumbering.h"

#include "foundation/deletedlogs.h"
#include "foundation/recordchange.h"
#include "host/corekit/log.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/records.h"
#include "host/wagecalc/employee.h"
#include "mapping/pscpempdownload.h"
#include "mapping/recordorigin.h"
#include "service/psidqueries.h"
#include "service/putils.h"
#include "sync/downloadindex.h"
#include "sync/payrolltargunits.h"
#include "sync/unansweredpaychecks.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <memory>
#include <new>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

namespace {

constexpr std::int16_t nextFreeID = 0;

// A record of a list and a service ID. The lists are read whole before any record is written, because iterating over a
// list that is being changed is slow.
struct RecordAndID {
    std::int32_t record = 0;
    std::int16_t id = 0;
};

// Returns the ID under which the service has the record, or no value if the download does not carry it.
template <class Mod>
std::optional<std::int16_t> ServerIDOf(const DownloadIndex<Mod>& download, const CAbstractEdListElement& record,
                                       Log::Format found) {
    const Util::TString listId = record.GetExportableListID();
    const Mod* const same = download.WithListID(listId.str());
    if (!same) return std::nullopt;
    Log::Trace(found, record.GetName(), listId);
    return static_cast<std::int16_t>(ServiceIDOf(*same));
}

// An employee whom a failed download has added has a list ID that the service does not know, and looks like a new one
// once edited. So does a person whom two copies have entered under the same ID. With another ID, the employee would
// exist twice, or keep the download from using the name.
bool CameWithDownload(const DownloadIndex<OEEmployeeMod>& download, const CPayrollEmployee& employee) {
    const OEEmployeeMod* const other =
        download.WithServiceID(static_cast<std::uint32_t>(employee.GetPayrollServiceID()));
    if (!other) return false;
    if (CameFrom(employee, *other)) return true;
    if (OfxEmployeeModToVXFullName(*other, CName()) != employee.GetName()) return false;
    const OEString ssn = ReadOfxText(other->GetSsn());
    return ssn.IsEmpty() || ssn.View() == employee.GetSSNStr().str();
}

bool CameWithDownload(const DownloadIndex<OEPayrollItemMod>& download, const CCPayItem& item) {
    const OEPayrollItemMod* const other =
        download.WithServiceID(static_cast<std::uint32_t>(item.GetPayrollServiceID()));
    return other && CameFrom(item, *other);
}

// Whether an employee whom the service has never had must give up their ID. Those who don't wait to be sent, such as
// employees without direct deposit, keep it unless the service has used it for somebody else, deleted or not.
bool GivesUpID(const OEPayrollUpdateData& data, const DownloadIndex<OEEmployeeMod>& download,
               CPayrollEmployee& employee) {
    if (!WendraEmployeeIsNew(employee) || CameWithDownload(download, employee)) return false;
    const std::int16_t id = employee.GetPayrollServiceID();
    return employee.GetToSend() || download.WithServiceID(static_cast<std::uint32_t>(id)) ||
           (data.EmployeeWasDeleted(std::to_string(id)) && !WasStoredByDownload<OEEmployeeMod>(employee, id));
}

// Finds the employee IDs that occur more than once.
class PsidDuplicateHelper {
public:
    explicit PsidDuplicateHelper(std::size_t size)
        : m_counters(new(std::nothrow) std::uint32_t[size]()), m_size(size) {}
    explicit operator bool() const { return m_counters != nullptr; }

    void AddID(std::int16_t id, std::int32_t record) {
        if (id < 0 || static_cast<std::size_t>(id) >= m_size)
            Log::Trace("Got an employee ID higher than expected, empId=%d", id);
        else if (id != 0 && ++m_counters[static_cast<std::size_t>(id)] > 1) m_repeated.push_back({record, id});
    }
    const std::vector<RecordAndID>& Repeated() const { return m_repeated; }

private:
    std::unique_ptr<std::uint32_t[]> m_counters;
    std::size_t m_size;
    std::vector<RecordAndID> m_repeated;
};

// The void of a paycheck that was never sent does not wait, but another copy of this file may have sent the paycheck.
bool SendVoidOfWithheld(const TargType& own, const OEPayCheckMod& atService) {
    if (own.GetOnlineState() == ONLINE_TO_SEND || !own.Head().isVoid || atService.GetVoid()) return true;
    return ChangeLine(own.GetRecNum(), own.GetView(), [](TargType& stored) {
        stored.SetOnlineState(ONLINE_TO_SEND);
        return true;
    });
}

} // namespace

Renumbering::Renumbering(const OEPayrollUpdateData* data, const UnansweredPaychecks& unanswered)
    : m_data(data), m_unanswered(unanswered) {}

// --- employees and payroll items

template <class Element>
PSStatErrCode Renumbering::Renumber(Element& record, std::int16_t id, bool mark) {
    LockReturnInfoType info;
    const EdListTag* const list = std::is_same_v<Element, CCPayItem> ? GetPayItemListPtr() : GetNameListPtr();
    if (!m_elementLocks->Add(&info, list, static_cast<std::uint32_t>(record.GetRecNum()))) return PSStatRecordsLocked;
    const RecordChange result = ChangeRecord(record, [&] {
        if (id != nextFreeID) {
            record.SetPayrollServiceID(id);
            return true;
        }
        record.SetPayrollServiceID();
        if (mark) record.SetToSend(true);
        return record.GetPayrollServiceID() != 0;
    });
    if (result != RecordChange::Done) return result == RecordChange::InUse ? PSStatRecordsLocked : PSStatFileNotChanged;
    m_changed = true;
    return PSStatSuccess;
}

PSStatErrCode Renumbering::RenumberNewPendingVXEmployees(std::int16_t& largestId) {
    if (!m_data) return PSStatSuccess;
    const DownloadIndex<OEEmployeeMod> download(*m_data);
    std::vector<RecordAndID> changes;
    largestId = 0;
    for (CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive)) {
        const auto id =
            ServerIDOf(download, employee, "Found duplicate employee by listID on the server [Name: %s, ListID: %s]");
        if (id ? *id != employee.GetPayrollServiceID() : GivesUpID(*m_data, download, employee))
            changes.push_back({employee.GetRecNum(), id.value_or(nextFreeID)});
        else largestId = std::max(largestId, employee.GetPayrollServiceID());
    }
    for (const auto& [record, id] : changes) {
        if (id == nextFreeID) Log::Trace("Renumber after sync, assign new EmpID");
        else Log::Trace("Renumber after sync, update EmpID from server");
        CPayrollEmployee employee(record);
        if (const PSStatErrCode result = Renumber(employee, id); result != PSStatSuccess) return result;
        largestId = std::max(largestId, employee.GetPayrollServiceID());
    }
    return PSStatSuccess;
}

PSStatErrCode Renumbering::RenumberNewPendingVXPayrollItems() {
    if (!m_data) return PSStatSuccess;
    const DownloadIndex<OEPayrollItemMod> download(*m_data);
    std::vector<RecordAndID> changes;
    for (CCPayItem& item : Records<CCPayItem>(AllRecordsView, ShowInactive)) {
        // A backup from before the tax service has no IDs, and one from before a new enrolment has other ones. The
        // download would add its items a second time.
        const auto id =
            ServerIDOf(download, item, "Found duplicate payroll item by listID on the server [Name: %s, ListID: %s]");
        const bool isNumbered = item.GetPayrollServiceID() != 0;
        const bool waits =
            isNumbered && item.GetToSend() && WendraPayrollItemIsNew(item) && !CameWithDownload(download, item);
        if (id ? *id != item.GetPayrollServiceID() : waits)
            changes.push_back({item.GetRecNum(), id.value_or(nextFreeID)});
    }
    std::map<std::int16_t, std::int16_t> newIds;
    for (const auto& [record, id] : changes) {
        CCPayItem item(record);
        const std::int16_t oldId = item.GetPayrollServiceID();
        const PSStatErrCode result = Renumber(item, id);
        if (result == PSStatFileNotChanged) Log::Error("Could not save the payroll item %d", oldId);
        if (result != PSStatSuccess) return result;
        if (oldId != 0) newIds[oldId] = item.GetPayrollServiceID();
    }
    // The taxes of voids that wait were logged under the old IDs.
    return CWendraVoidPaycheckLog().RenumberPayItems(newIds) ? PSStatSuccess : PSStatFileNotChanged;
}

void Renumbering::RenumberDuplicateVXEmployees(std::int16_t largestId) {
    constexpr std::size_t margin = 100;
    const std::size_t size = static_cast<std::size_t>(largestId) + margin;
    PsidDuplicateHelper ids(size);
    if (!ids) return Log::Trace("Failed to allocate memory of size = %d", size);
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive))
        ids.AddID(employee.GetPayrollServiceID(), employee.GetRecNum());
    if (ids.Repeated().empty()) return Log::Trace("No duplicate Emp IDs found ...");

    Log::Trace("Renumbering duplicates, assign new EmpIDs ...");
    for (const auto& [record, id] : ids.Repeated()) {
        CPayrollEmployee employee(record);
        if (!employee.IsValid()) {
            Log::Trace("Renumbering duplicates, failed to load the employee, empID=%d", id);
            continue;
        }
        const PSStatErrCode result = Renumber(employee, nextFreeID, /*mark=*/true); // the service may have had them
        if (result == PSStatRecordsLocked) Log::Trace("Renumbering duplicates, failed to get lock, empID=%d", id);
        if (result == PSStatFileNotChanged) Log::Error("PS_ERROR: the duplicate employee ID %d was not replaced\n", id);
    }
}

// --- paychecks and other payroll transactions

PSStatErrCode Renumbering::RenumberNewPendingVXPayrollTxs(bool paychecks, bool nextIdRose) {
    if (!m_data) return PSStatSuccess;
    return paychecks ? RenumberTransactions<OEPayCheckMod>(nextIdRose)
                     : RenumberTransactions<OEPayrollTxMod>(nextIdRose);
}

template <class Mod>
PSStatErrCode Renumbering::RenumberTransactions(bool nextIdRose) {
    constexpr bool paychecks = std::is_same_v<Mod, OEPayCheckMod>;
    const DownloadIndex<Mod> download(*m_data);
    if (!nextIdRose && download.IsEmpty()) return PSStatSuccess;
    std::vector<std::uint32_t> lines = WaitingLines(paychecks);
    if (paychecks && !download.IsEmpty()) std::ranges::copy(WithheldPaycheckLines(), std::back_inserter(lines));
    for (const std::uint32_t line : lines) {
        TargType own;
        if (!own.Read(line)) return PSStatFileNotChanged;
        // Only paychecks have a mark of their own for a post without a reply.
        if (paychecks ? own.GetPayrollEverSent() == EverSent : WendraTargEverAcked(&own)) continue;
        const auto [same, idIsTaken] = FindInDownload(download, own);
        if (same) {
            Log::Trace("Found duplicate transaction by listID on the server [Date: %s, ListID: %s]",
                       DateToString(own.GetDate(), FourDigitYear), same->GetVXUniqueID().GetText());
        }
        if constexpr (paychecks) {
            if (same && !SendVoidOfWithheld(own, *same)) return PSStatFileNotChanged;
        }
        const bool isOvertaken = nextIdRose && own.GetOnlineState() == ONLINE_TO_SEND && !WendraTargEverSent(&own);
        const bool keepsID = same ? ServiceIDOf(*same) == own.GetPayrollServiceID() : !idIsTaken && !isOvertaken;
        if (keepsID) continue;
        const PSStatErrCode result = RenumberTransaction(own, same ? ServiceIDOf(*same) : nextFreeID);
        if (result != PSStatSuccess) return result;
    }
    return PSStatSuccess;
}

// A transaction that needs a free ID has never reached the service, so it also loses its ever-sent mark.
PSStatErrCode Renumbering::RenumberTransaction(const TargType& own, std::uint32_t id) {
    const bool unanswered = own.GetPayrollEverSent() == SentUnanswered;
    if (unanswered && !m_unanswered.IsLocked(own.GetRecNum())) return PSStatRecordsLocked;
    TargLock* const lock = LockLine(*m_transactionLocks, own.GetRecNum(), own.GetView(), own.GetMasterRecNum());
    if (!lock) return PSStatRecordsLocked;
    const bool isPaycheck = PSGetTxKind(own.GetView()) == PSTXN_PAYCHECK;
    if (CTargChange::ExecuteChangeUnit(lock, std::make_unique<SetPayrollTargServiceIDUnit>(isPaycheck, id)) != 0)
        return PSStatFileNotChanged;
    m_changed = true;
    if (id != nextFreeID || own.GetPayrollEverSent() == NeverSent) return PSStatSuccess;
    if (CTargChange::ExecuteChangeUnit(lock, std::make_unique<MarkPayrollTargEverSentUnit>(false)) != 0)
        return PSStatFileNotChanged;
    if (unanswered && IsTooOldDeposit(own)) m_tooOldDeposit = true;
    return PSStatSuccess;
}
