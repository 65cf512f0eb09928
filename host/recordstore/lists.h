#pragma once
// The company's lists. A handle stays valid for the life of the process; its list is empty while no company file is
// open. The module that defines a kind of record registers its list during static initialization.
#include "host/corekit/tstring.h"
#include "host/recordstore/element.h"

#include <cstdint>
#include <memory>

#pragma GCC visibility push(default)

// List types. The numbers below 100 are fixed by the library's callers.
enum EdListKind : std::int32_t {
    accountList = 1,
    nameList = 2,   // includes the employees
    unusedList = 4, // fetched at start-up, always empty
    payItemList = 18,
    reportsList = 27, // the reports menu depends on its entry count
    classList = 101,
    itemList = 102,
    workersCompList = 103,
    salesRepList = 104,
};

enum NameType : std::int16_t { CustomerName = 0, VendorName = 1, EmployeeName = 2 }; // any other value: "other name"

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

// Iterates a list by ascending record number. `view` is an EdListView, `hide` an EdListHideType.
// Records may be written, locked or deleted during the iteration.
class EdListViewIter {
public:
    EdListViewIter(const EdListTag* list, std::int16_t view, std::int32_t hide);

    std::int32_t GetTotal() const;
    // Load the first or next record into the caller's object. At the end of the list the object becomes invalid.
    void First(CAbstractEdListElement& element);
    void Next(CAbstractEdListElement& element);

private:
    const EdListTag* m_list;
    const char* m_where;
    std::int32_t m_at = 0;
};

std::int32_t EdListGetTot(const EdListTag* list, std::int16_t view);        // entries that are not inactive
std::int32_t EdListGetFileCount(const EdListTag* list);                     // highest record number
std::int32_t EdListGetIndexPosition(const CAbstractEdListElement& element); // the record number, so there may be gaps
void EdListRefreshList(const EdListTag* list, std::int32_t kind);           // does nothing: lists are always current
Util::TString EdListGetListName(const EdListTag* list, std::int32_t = 0);
Util::TString EdListGetUnqualifiedName(Util::TextView fullName); // the part after the last ":"
// Creates an object of the list's record class; returns null if the list has none.
std::unique_ptr<CAbstractEdListElement> MakeListElement(const EdListTag* list, std::int32_t record);

void SetReportsListCount(std::int32_t count); // sets the entry count of the reports list, which has no records

// The lock on a whole list, to be taken after the record's own lock. EdListLockList returns null if it is refused.
struct EdListLock;
EdListLock* EdListLockList(const EdListTag* list, LockReturnInfoType* info = nullptr);
void EdListReleaseLockList(EdListLock* lock);

struct ListLockRelease {
    void operator()(EdListLock* lock) const { EdListReleaseLockList(lock); }
};
using ListLockHolder = std::unique_ptr<EdListLock, ListLockRelease>;

#pragma GCC visibility pop
