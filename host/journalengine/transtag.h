#pragma once
// One transaction in memory: its header and its lines. StoreTrans is the one function that writes a transaction.
#include "host/journalengine/targtype.h"
#include "host/storehost/locks.h"
#include "host/storehost/rollback.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#pragma GCC visibility push(default)

class EdListInternalLockList;
struct TransLock;
struct LockReturnInfoType;
struct TEditTag;

class TransTag {
public:
    TransTag() = default;
    TransTag(const TransTag& other) { *this = other; }
    TransTag& operator=(const TransTag& other); // the record only; a lock stays where it is

    // Without a held lock it reads without one. False for a missing record; the buffer is then empty.
    static bool ReadTrans(std::uint32_t trans, TransTag* buffer, TransLock* held = nullptr, std::int32_t option = 0,
                          TViewType view = TVIEW_NONE, std::int32_t failSafe = 0);

    // Index of the LAST line, so loops run from 0 to it inclusive; -1 = empty.
    std::int32_t GetNumTargets() const { return static_cast<std::int32_t>(m_lines.size()) - 1; }
    // Null outside. A line stays where it is while others are added or removed behind it.
    TargType* GetTarget(std::int32_t index);
    const TargType* GetTarget(std::int32_t index) const;
    TargType* GetTargetByIndex(std::int32_t index) { return GetTarget(index); }
    const TargType* GetTargetByIndex(std::int32_t index) const { return GetTarget(index); }
    MasterType* GetMaster() { return &m_master; }
    const MasterType* GetMaster() const { return &m_master; }

    // Sets what GetNumTargets answers; new lines are empty.
    bool SetTotTargets(std::int32_t last);
    // Removes that line and all after it.
    void DeleteTargs(std::int32_t from);
    void DeleteOne(std::int32_t index);
    TargType& AddTarget(); // a new line at the end
    TargType& InsertTarget(std::int32_t index);

    // Internal locks on every account, name and payroll item of the lines. Refused: false, `info` filled.
    bool AcquireInternalLocksToList(EdListInternalLockList* list, LockReturnInfoType* info) const;
    // The transaction's lock, held as long as this buffer; a new transaction always gets it.
    bool AcquireTransLock(LockReturnInfoType* info, std::int32_t option = 0);
    // Stores the edit buffer, new or over the old one.
    bool Record(TEditTag* edit, std::int32_t option = 0, const void* action = nullptr);

    // Chooses the number under which a new transaction will be stored.
    void SetRecNum(std::uint32_t trans) { m_master.m_recNum = trans; }
    // Stands for a transaction of the company file.
    bool IsStored() const { return m_master.m_stored; }
    // After writing: the numbers that were given, and the header with all that followed from it. A rollback
    // removes these numbers again.
    void TakeStored(std::uint32_t trans, const TransRecord& head, std::span<const std::uint32_t> lines);
    void Clear();

private:
    bool ReadLines(std::uint32_t trans);
    void Renumber(std::int32_t from);
    void RestoreOnRollback();

    MasterType m_master;
    std::vector<std::unique_ptr<TargType>> m_lines;
    std::uint32_t m_lastKey = 0;
    LockHold m_lock;
    RollbackActions m_onRollback;
};

TransTag* NewTrans(std::int32_t feature = 1); // null = no buffer
void FreeTrans(TransTag* trans);
struct FreeTransCall {
    void operator()(TransTag* trans) const { FreeTrans(trans); }
};
using TransHolder = std::unique_ptr<TransTag, FreeTransCall>;

bool HasDirectDepositTarget(const TransTag& trans);

#pragma GCC visibility pop
