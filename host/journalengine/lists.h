#pragma once
// Lists of the transaction lines that match criteria, iterated through a callback.
#include "host/journalengine/transtag.h"

#include <cstdint>
#include <memory>
#include <set>
#include <vector>

#pragma GCC visibility push(default)

struct TCritType {
    enum : std::int32_t { allKinds = 0, anyPayrollView = 6, givenViews = 13 };
    enum : std::uint32_t { ownLinesOnly = 0x8 };
    enum : std::int32_t { byRecord = 0, byPayrollServiceID = 9 };

    DateType32 dateFrom, dateTo; // zero = no limit
    std::int32_t kind = allKinds;
    std::set<TViewType> views;
    std::uint32_t flags = 0;
    std::int32_t sortCode = byRecord;
};

TCritType* GetTCrit(); // may return null
void DefaultTCrit(TCritType* criteria);
void FreeTCrit(TCritType* criteria);
struct FreeTCritCall {
    void operator()(TCritType* criteria) const { FreeTCrit(criteria); }
};
using TCritHolder = std::unique_ptr<TCritType, FreeTCritCall>;

TCritType TCritEditNew();

// Gets the date of the latest transaction; returns false if there is none.
bool GetLatestTransDate(DateType32& date);

using TxListProc = void (*)(TxList* list, std::int32_t message);

struct TxList {
    enum : std::int32_t { readLater = 8, readOnCreation = 9 };
    enum : std::int32_t { lineMessage = 260, otherLineMessage = 261 }; // the host layer sends only the first
    enum : std::uint32_t { stop = 0x1000 };

    std::int32_t count = 0; // of lines
    void* refValue = nullptr;
    std::uint32_t flags = 0; // the callback sets `stop` to end the iteration

    // Internal state
    TxListProc proc = nullptr;
    std::vector<std::uint32_t> lines;
    std::size_t current = 0;
    std::unique_ptr<TargType> line; // read on demand
};

// Without a callback the lines are only counted. Returns null on failure.
TxList* CreateTxList(std::int32_t listKind, const TCritType& criteria, TxListProc proc, void* ref);
bool TxListRead(TxList* list);          // calls the callback for every line
bool TxListTargReadNeeds(TxList* list); // reads the current line
void CloseTxList(TxList* list);
struct CloseTxListCall {
    void operator()(TxList* list) const { CloseTxList(list); }
};
using TxListHolder = std::unique_ptr<TxList, CloseTxListCall>;

#pragma GCC visibility pop
