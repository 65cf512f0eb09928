#pragma once
// One transaction in memory: its header and its lines. StoreTrans writes it.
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
    TransTag& operator=(const TransTag& other); // copies the record but not the lock

    // Needs no lock. Returns false and leaves the buffer empty if the record is missing.
    static bool ReadTrans(std::uint32_t trans, TransTag* buffer, TransLock* held = nullptr, std::int32_t option = 0,
                          TViewType view = TVIEW_NONE, std::int32_t failSafe = 0);
    // The same without the minor lines, which repeat their major ones. The result must not be stored.
    static bool ReadWithoutMinorLines(std::uint32_t trans, TransTag* buffer);

    // Returns the index of the LAST line, so loops run from 0 to it inclusive; -1 if there are no lines.
    std::int32_t GetNumTargets() const { return static_cast<std::int32_t>(m_lines.size()) - 1; }
    // Returns null if the index is out of range. The pointer stays valid while other lines are added or removed.
    TargType* GetTarget(std::int32_t index);
    const TargType* GetTarget(std::int32_t index) const;
    TargType* GetTargetByIndex(std::int32_t index) { return GetTarget(index); }
    const TargType* GetTargetByIndex(std::int32_t index) const { return GetTarget(index); }
    MasterType* GetMaster() { return &m_master; }
    const MasterType* GetMaster() const { return &m_master; }

    // Resizes the transaction so that GetNumTargets returns `last`; new lines are empty.
    bool SetTotTargets(std::int32_t last);
    // Removes that line and all after it.
    void DeleteTargs(std::int32_t from);
    void DeleteOne(std::int32_t index);
    TargType& AddTarget(); // a new line at the end
    TargType& InsertTarget(std::int32_t index);

    // Takes internal locks on every account, name and payroll item of the lines. If one is refused, it fills `info` and
    // returns false.
    bool AcquireInternalLocksToList(EdListInternalLockList* list, LockReturnInfoType* info) const;
    // Takes the transaction's lock and holds it for the life of this buffer. Always succeeds for a new transaction.
    bool AcquireTransLock(LockReturnInfoType* info, std::int32_t option = 0);
    // Stores the edit buffer, as a new transaction or as an update.
    bool Record(TEditTag* edit, std::int32_t option = 0, const void* action = nullptr);

    // Chooses the number under which a new transaction will be stored.
    void SetRecNum(std::uint32_t trans) { m_master.m_recNum = trans; }
    // Whether the transaction exists in the company file.
    bool IsStored() const { return m_master.m_stored; }
    // Called after a write with the assigned numbers and the completed header. A rollback removes the numbers again.
    void MarkStored(std::uint32_t trans, const TransRecord& head, std::span<const std::uint32_t> lines);
    void Clear();

private:
    bool Read(std::uint32_t trans, const char* whichLines);
    void ReadLines(std::uint32_t trans, const char* which);
    void Renumber(std::int32_t from);
    void RestoreOnRollback();

    MasterType m_master;
    std::vector<std::unique_ptr<TargType>> m_lines;
    std::uint32_t m_lastKey = 0;
    LockHold m_lock;
    RollbackActions m_onRollback;
};

TransTag* NewTrans(std::int32_t feature = 1); // may return null
void FreeTrans(TransTag* trans);
struct FreeTransCall {
    void operator()(TransTag* trans) const { FreeTrans(trans); }
};
using TransHolder = std::unique_ptr<TransTag, FreeTransCall>;

bool HasDirectDepositTarget(const TransTag& trans);

#pragma GCC visibility pop
