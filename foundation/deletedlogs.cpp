#include "foundation/deletedlogs.h"

#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"

#include <limits>
#include <optional>

namespace {

constexpr std::uint32_t allEntries = std::numeric_limits<std::uint32_t>::max();

// --- storage format

struct DeletedItem {
    std::int32_t kind = 0;
    std::int32_t id = 0;
};
constexpr VXDataDict deletedItemFields[] = {{dictEnumeration, 0, 0}, {dictLong, 0, 4}, {dictEnd, 0, 0}};
constexpr DataDictInfo deletedItemLayout(deletedItemFields, 0);

struct VoidedLine {
    std::int32_t payItem = 0;
    std::uint8_t amount[balStoredSize] = {};
    std::uint8_t wageBase[balStoredSize] = {};
    std::uint8_t tipsWageBase[balStoredSize] = {};
    std::uint8_t reserved = 0;
    std::uint32_t date = 0;
};
static_assert(sizeof(VoidedLine) == 36);
constexpr VXDataDict voidedLineFields[] = {{dictInteger, 4, 0}, {dictAmount, 0, 4}, {dictAmount, 0, 13},
                                           {dictAmount, 0, 22}, {dictDate, 0, 32},  {dictEnd, 0, 0}};
constexpr DataDictInfo voidedLineLayout(voidedLineFields, 0);
// Before data version 700 amounts had 6 bytes.
constexpr VXDataDict oldVoidedLineFields[] = {{dictInteger, 4, 0},    {dictOldAmount, 6, 4}, {dictOldAmount, 6, 10},
                                              {dictOldAmount, 6, 16}, {dictDate, 0, 22},     {dictEnd, 0, 0}};
constexpr DataDictInfo oldVoidedLineLayout(oldVoidedLineFields, 0);
constexpr std::uint32_t firstVersionWithLongAmounts = 700;

// The new record number is the last one plus 1, so the transaction keeps other users from adding one in between.
bool AppendRecord(std::int32_t table, const DataDictRecordBuffer& record) {
    RollbackOnExit transaction;
    if (!transaction) return false;
    const std::optional<std::uint32_t> last = DBKey(table).GetLastRecNum();
    return last && DBRecord(companyDataFile, table, *last + 1).Write(record) && transaction.Commit();
}

bool DeleteRecords(std::int32_t table, std::uint32_t last) {
    RollbackOnExit transaction;
    if (!transaction) return false;
    DBKey key(table);
    std::int32_t state = key.First();
    for (; state == dbFound && key.GetRecNum() <= last; state = key.Next()) {
        if (!DBRecord(companyDataFile, table, key.GetRecNum()).Delete()) return false;
    }
    return state != dbUnreadable && transaction.Commit();
}

// If another user has just cleared the entry, the result has kind 0, which matches nothing.
std::optional<DeletedItem> ReadDeletedItem(const DBKey& key) {
    DeletedItem item;
    const DBRecord record(companyDataFile, deletedItemsTable, key.GetRecNum());
    if (record.Read(DataDictRecordBuffer(&item, deletedItemLayout)) == dbUnreadable) return std::nullopt;
    return item;
}

// Returns the number of the entry, or 0.
std::uint32_t FindEntry(std::int32_t id, DeletedItemTypeType kind) {
    DBKey key(deletedItemsTable);
    for (std::int32_t state = key.First(); state == dbFound; state = key.Next()) {
        const std::optional<DeletedItem> item = ReadDeletedItem(key);
        if (item && item->kind == kind && item->id == id) return key.GetRecNum();
    }
    return 0;
}

} // namespace

// --- deleted records

bool CWendraDeletedItemsLog::Remove(std::int32_t id, DeletedItemTypeType kind) {
    const ReadWatch reads;
    const std::uint32_t entry = FindEntry(id, kind);
    return entry == 0 ? !reads.Failed() : DBRecord(companyDataFile, deletedItemsTable, entry).Delete();
}

bool CWendraDeletedItemsLog::ElementExists(std::int32_t id, DeletedItemTypeType kind) {
    return FindEntry(id, kind) != 0;
}

bool CWendraDeletedItemsLog::Append(std::int32_t id, DeletedItemTypeType kind) {
    const ReadWatch reads;
    if (id == 0 || ElementExists(id, kind)) return true;
    if (reads.Failed()) return false;
    DeletedItem item{kind, id};
    return AppendRecord(deletedItemsTable, {&item, deletedItemLayout});
}

std::int32_t CWendraDeletedItemsLog::Find(std::int32_t state, DeletedItemTypeType kind) {
    for (; state == dbFound; state = m_key.Next()) {
        const std::optional<DeletedItem> item = ReadDeletedItem(m_key);
        if (!item) return 0;
        if (item->kind == kind) return item->id;
    }
    return 0;
}

bool CWendraDeletedItemsLog::AppendPayItem(std::int16_t id) { return Append(id, DELETED_PAYITEM); }
bool CWendraDeletedItemsLog::AppendEmp(std::int16_t id) { return Append(id, DELETED_EMPLOYEE); }
bool CWendraDeletedItemsLog::AppendPayrollTx(std::uint32_t id) {
    return Append(static_cast<std::int32_t>(id), DELETED_PAYROLLTX);
}
bool CWendraDeletedItemsLog::AppendPaycheck(std::uint32_t id) {
    return Append(static_cast<std::int32_t>(id), DELETED_PAYCHECK);
}

std::int16_t CWendraDeletedItemsLog::FirstPayItem() { return static_cast<std::int16_t>(First(DELETED_PAYITEM)); }
std::int16_t CWendraDeletedItemsLog::NextPayItem() { return static_cast<std::int16_t>(Next(DELETED_PAYITEM)); }
std::int16_t CWendraDeletedItemsLog::FirstEmp() { return static_cast<std::int16_t>(First(DELETED_EMPLOYEE)); }
std::int16_t CWendraDeletedItemsLog::NextEmp() { return static_cast<std::int16_t>(Next(DELETED_EMPLOYEE)); }
std::uint32_t CWendraDeletedItemsLog::FirstPayrollTx() { return static_cast<std::uint32_t>(First(DELETED_PAYROLLTX)); }
std::uint32_t CWendraDeletedItemsLog::NextPayrollTx() { return static_cast<std::uint32_t>(Next(DELETED_PAYROLLTX)); }
std::uint32_t CWendraDeletedItemsLog::FirstPaycheck() { return static_cast<std::uint32_t>(First(DELETED_PAYCHECK)); }
std::uint32_t CWendraDeletedItemsLog::NextPaycheck() { return static_cast<std::uint32_t>(Next(DELETED_PAYCHECK)); }

void CWendraDeletedItemsLog::ClearAll() { ClearUpTo(allEntries); }

bool CWendraDeletedItemsLog::ClearUpTo(std::uint32_t entry) { return DeleteRecords(deletedItemsTable, entry); }

// --- voided paychecks

bool CWendraVoidPaycheckLog::Append(WendraPaycheckTaxLineTag* line) {
    VoidedLine stored;
    stored.payItem = line->payItem;
    BalStore(line->amount, stored.amount);
    BalStore(line->wageBase, stored.wageBase);
    BalStore(line->tipsWageBase, stored.tipsWageBase);
    stored.date = line->date.Raw();
    return AppendRecord(voidedPaychecksTable, {&stored, voidedLineLayout});
}

WendraPaycheckTaxLineTag* CWendraVoidPaycheckLog::Read(std::int32_t state) {
    VoidedLine stored;
    const DataDictRecordBuffer buffer(&stored, voidedLineLayout);
    if (state != dbFound || DBRecord(companyDataFile, voidedPaychecksTable, m_key.GetRecNum()).Read(buffer) != dbFound)
        return nullptr;
    m_line = {.payItem = static_cast<std::int16_t>(stored.payItem),
              .amount = BalLoad(stored.amount),
              .wageBase = BalLoad(stored.wageBase),
              .tipsWageBase = BalLoad(stored.tipsWageBase),
              .date = DateType32::FromRaw(stored.date)};
    return &m_line;
}

void CWendraVoidPaycheckLog::ClearAll() { ClearUpTo(allEntries); }

bool CWendraVoidPaycheckLog::ClearUpTo(std::uint32_t entry) { return DeleteRecords(voidedPaychecksTable, entry); }

bool CWendraVoidPaycheckLog::RenumberPayItems(const std::map<std::int16_t, std::int16_t>& ids) {
    if (ids.empty()) return true;
    RollbackOnExit transaction;
    if (!transaction) return false;
    VoidedLine line;
    const DataDictRecordBuffer buffer(&line, voidedLineLayout);
    std::int32_t state = m_key.First();
    for (; state == dbFound; state = m_key.Next()) {
        const DBRecord record(companyDataFile, voidedPaychecksTable, m_key.GetRecNum());
        if (record.Read(buffer) != dbFound) return false;
        const auto changed = ids.find(static_cast<std::int16_t>(line.payItem));
        if (changed == ids.end()) continue;
        line.payItem = changed->second;
        if (!record.Write(buffer)) return false;
    }
    return state == dbNone && transaction.Commit();
}

bool CWendraVoidPaycheckLog::UpdateData(std::uint32_t dataVersion) {
    if (dataVersion >= firstVersionWithLongAmounts) return true;
    RollbackOnExit transaction; // old and new records could not be distinguished after a partial update
    if (!transaction) return false;
    VoidedLine line;
    const DataDictRecordBuffer old(&line, voidedLineLayout, &oldVoidedLineLayout);
    const DataDictRecordBuffer current(&line, voidedLineLayout);
    DBKey key(voidedPaychecksTable);
    std::int32_t state = key.First();
    for (; state == dbFound; state = key.Next()) {
        const DBRecord record(companyDataFile, voidedPaychecksTable, key.GetRecNum());
        if (record.Read(old) != dbFound || !record.Write(current)) return false;
    }
    return state == dbNone && transaction.Commit();
}
