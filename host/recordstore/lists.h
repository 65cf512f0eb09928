#pragma once
// The company's lists. A handle stays valid for the whole process; its list is empty while no company file is open.
// The folders that own the kinds of records register their lists while the layer loads.
#include "host/corekit/tstring.h"
#include "host/recordstore/element.h"

#include <cstdint>
#include <memory>

#pragma GCC visibility push(default)

// List types. Those that callers know come first.
enum EdListKind : std::int32_t {
    accountList = 1,
    nameList = 2,   // includes the employees
    unusedList = 4, // fetched at start-up, always empty
    payItemList = 18,
    reportsList = 27, // its entry count decides a reports menu
    classList = 101,
    itemList = 102,
    workersCompList = 103,
    salesRepList = 104,
};

enum EdListView : std::int16_t {
    AllRecordsView = 0,
    EmployeeView = 3, // of the name list
};

enum EdListHideType : std::int32_t { ShowInactive = 0, HideInactive = 1 };

struct ListKind {
    std::int32_t type = 0;
    const char* name = "";                 // "payroll item list"
    const TableCore* (*table)() = nullptr; // of the first part
    std::unique_ptr<CAbstractEdListElement> (*make)(std::int32_t record) = nullptr;
};
void RegisterList(const ListKind& kind);

EdListTag* EdListTypeToList(std::int32_t type);    // null for an unknown type
const TableCore* ListTable(const EdListTag* list); // of the first part; null without an open file

// Walks a list in ascending record number. `view` is an EdListView, `hide` an EdListHideType.
// Records may be written, locked or deleted during the walk.
class EdListViewIter {
public:
    EdListViewIter(const EdListTag* list, std::int16_t view, std::int32_t hide);

    std::int32_t GetTotal() const;
    // Fill the caller's object; at the end it stands on no record.
    void First(CAbstractEdListElement& element);
    void Next(CAbstractEdListElement& element);

private:
    const EdListTag* m_list;
    const char* m_where;
    std::int32_t m_at = 0;
};

std::int32_t EdListGetTot(const EdListTag* list, std::int16_t view);        // entries that are not inactive
std::int32_t EdListGetFileCount(const EdListTag* list);                     // highest record number
std::int32_t EdListGetIndexPosition(const CAbstractEdListElement& element); // the record number: it may have gaps
void EdListRefreshList(const EdListTag* list, std::int32_t kind);           // lists are always current
Util::TString EdListGetListName(const EdListTag* list, std::int32_t = 0);
Util::TString EdListGetUnqualifiedName(Util::TextView fullName); // the part after the last ":"
// The list's own record class, or null.
std::unique_ptr<CAbstractEdListElement> MakeListElement(const EdListTag* list, std::int32_t record);
CAbstractEdListElement* EdListInstantiateClass(const EdListTag* list, std::int32_t record,
                                               std::int32_t feature); // the caller deletes it

void SetReportsListCount(std::int32_t count); // entries of the list that has no records here

// The lock on a whole list, taken after the record's own; null = refused.
struct EdListLock;
EdListLock* EdListLockList(const EdListTag* list, LockReturnInfoType* info = nullptr);
void EdListReleaseLockList(EdListLock* lock);

struct ListLockRelease {
    void operator()(EdListLock* lock) const { EdListReleaseLockList(lock); }
};
using ListLockHolder = std::unique_ptr<EdListLock, ListLockRelease>;

#pragma GCC visibility pop
