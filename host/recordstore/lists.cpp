#include "host/recordstore/lists.h"

#include "host/hostbase/locks.h"
#include "host/small/statereset.h"
#include "host/storehost/companyfile.h"

#include <map>

namespace {
struct KnownList {
    ListKind kind;
    EdListTag handle;
};

std::map<std::int32_t, KnownList>& KnownLists() {
    static auto& lists = *new std::map<std::int32_t, KnownList>{
        {unusedList, {{unusedList, "list"}, {unusedList}}},
        {reportsList, {{reportsList, "report list"}, {reportsList}}},
    };
    return lists;
}

std::int32_t reportsCount = 0;

const ListKind* KindOf(const EdListTag* list) {
    if (!list) return nullptr;
    const auto found = KnownLists().find(list->type);
    return found == KnownLists().end() ? nullptr : &found->second.kind;
}

const char* ViewCondition(std::int32_t type, std::int16_t view, std::int32_t hide) {
    if (type == nameList && view == EmployeeView) {
        static const std::string all = "deleted = 0 AND type = " + std::to_string(EmployeeName);
        static const std::string active = all + " AND hidden = 0";
        return (hide ? active : all).c_str();
    }
    return hide ? "deleted = 0 AND hidden = 0" : "deleted = 0";
}
} // namespace

void RegisterList(const ListKind& kind) {
    if (kind.table) kind.table(); // registers the table, so that every company file has it
    KnownLists()[kind.type] = {kind, {kind.type}};
}

EdListTag* EdListTypeToList(std::int32_t type) {
    const auto found = KnownLists().find(type);
    return found == KnownLists().end() ? nullptr : &found->second.handle;
}

const TableCore* ListTable(const EdListTag* list) {
    const ListKind* kind = KindOf(list);
    return kind && kind->table && CompanyFile::Active() ? kind->table() : nullptr;
}

// ---- iteration

EdListViewIter::EdListViewIter(const EdListTag* list, std::int16_t view, std::int32_t hide)
    : m_list(list), m_where(list ? ViewCondition(list->type, view, hide) : "") {}

std::int32_t EdListViewIter::GetTotal() const {
    if (m_list && m_list->type == reportsList) return reportsCount;
    const TableCore* table = ListTable(m_list);
    return table ? static_cast<std::int32_t>(table->Count(m_where)) : 0;
}

void EdListViewIter::First(CAbstractEdListElement& element) {
    m_at = 0;
    Next(element);
}

void EdListViewIter::Next(CAbstractEdListElement& element) {
    if (!ListTable(m_list) || element.GetListType() != m_list->type) return element.SetRecNum(0);
    m_at = element.ReadNext(m_at, m_where);
}

// ---- list properties

std::int32_t EdListGetTot(const EdListTag* list, std::int16_t view) {
    return EdListViewIter(list, view, HideInactive).GetTotal();
}

std::int32_t EdListGetFileCount(const EdListTag* list) {
    const TableCore* table = ListTable(list);
    return table ? static_cast<std::int32_t>(table->Last()) : 0;
}

std::int32_t EdListGetIndexPosition(const CAbstractEdListElement& element) { return element.GetRecNum(); }

void EdListRefreshList(const EdListTag*, std::int32_t) {}

Util::TString EdListGetListName(const EdListTag* list, std::int32_t) {
    const ListKind* kind = KindOf(list);
    return kind ? kind->name : "";
}

Util::TString EdListGetUnqualifiedName(Util::TextView fullName) {
    const std::size_t colon = fullName.rfind(':');
    return colon == std::string_view::npos ? fullName : fullName.substr(colon + 1);
}

std::unique_ptr<CAbstractEdListElement> MakeListElement(const EdListTag* list, std::int32_t record) {
    const ListKind* kind = KindOf(list);
    return kind && kind->make ? kind->make(record) : nullptr;
}

void SetReportsListCount(std::int32_t count) { reportsCount = count; }

// ---- locking a list

struct EdListLock {
    LockHold hold;
};

EdListLock* EdListLockList(const EdListTag* list, LockReturnInfoType* info) {
    if (!list) return nullptr;
    LockHold hold = TakeLock({LockKind::List, static_cast<std::uint16_t>(list->type), 0}, info);
    return hold ? new EdListLock{std::move(hold)} : nullptr;
}

void EdListReleaseLockList(EdListLock* lock) { delete lock; }

const StateReset stateReset([] { reportsCount = 0; });
