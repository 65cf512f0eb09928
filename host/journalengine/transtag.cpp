#include "host/journalengine/transtag.h"

#include "host/hostbase/locks.h"
#include "host/journalengine/faults.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/lists.h"
#include "host/storehost/failedreads.h"

#include <algorithm>
#include <set>

namespace {
constexpr std::int32_t maxReadAttempts = 10;
}

TransTag& TransTag::operator=(const TransTag& other) {
    if (this == &other) return *this;
    m_onRollback.Clear();
    m_master = other.m_master;
    m_lastKey = other.m_lastKey;
    m_lines.clear();
    m_lines.reserve(other.m_lines.size());
    for (const auto& line : other.m_lines) {
        m_lines.emplace_back(new TargType(&m_master, line->m_key));
        *m_lines.back() = *line;
        m_lines.back()->m_line.position = line->m_line.position;
        m_lines.back()->m_readUnderLock = line->m_readUnderLock;
    }
    return *this;
}

void TransTag::Clear() {
    m_onRollback.Clear();
    m_master = MasterType();
    m_lines.clear();
}

void TransTag::MarkStored(std::uint32_t trans, const TransRecord& head, std::span<const std::uint32_t> lines) {
    if (RollbackActions::AreNeeded()) RestoreOnRollback();
    m_master.m_recNum = trans;
    m_master.m_stored = true;
    m_master.m_fields = head;
    m_master.m_assigned.Clear();
    for (std::size_t i = 0; i < lines.size(); ++i) {
        m_lines[i]->m_recNum = lines[i];
        m_lines[i]->m_assigned.Clear();
    }
}

// Reverses MarkStored. The values stay, as they do after a failed write.
void TransTag::RestoreOnRollback() {
    struct LineState {
        std::uint32_t key, number;
        AssignedFields assigned;
    };
    std::vector<LineState> states;
    for (const auto& line : m_lines) states.push_back({line->m_key, line->m_recNum, line->m_assigned});
    m_onRollback.Add([this, before = m_master, states = std::move(states)] {
        m_master.m_recNum = before.m_recNum;
        m_master.m_stored = before.m_stored;
        m_master.m_fields.timeStamp = before.m_fields.timeStamp;
        m_master.m_fields.modTime = before.m_fields.modTime;
        m_master.m_assigned.Add(before.m_assigned);
        for (const auto& line : m_lines) {
            const auto state = std::ranges::find(states, line->m_key, &LineState::key);
            if (state == states.end()) continue;
            line->m_recNum = state->number;
            line->m_assigned.Add(state->assigned);
        }
    });
}

bool TransTag::ReadTrans(std::uint32_t trans, TransTag* buffer, TransLock*, std::int32_t, TViewType, std::int32_t) {
    return buffer && buffer->Read(trans, "trans = ? ORDER BY position");
}

bool TransTag::ReadWithoutMinorLines(std::uint32_t trans, TransTag* buffer) {
    return buffer && buffer->Read(trans, "trans = ? AND (NOT minor OR position = 0) ORDER BY position");
}

bool TransTag::Read(std::uint32_t trans, const char* whichLines) {
    // The header and the lines are read separately, and another process may write the transaction in between. Every
    // write changes the modification time, which detects that.
    std::int32_t attempts = maxReadAttempts;
    for (; attempts > 0; --attempts) try {
            Clear();
            if (!TransTable().Load(trans, m_master.m_fields)) break;
            ReadLines(trans, whichLines);
            std::uint32_t modTime = 0;
            if (!TransTable().LoadMember(trans, &TransRecord::modTime, modTime)) break;
            if (modTime != m_master.m_fields.modTime) continue;
            m_master.m_recNum = trans;
            m_master.m_stored = true;
            return true;
        } catch (const StoreError& error) {
            ReportFailedRead(error);
            break;
        }
    if (attempts == 0) ReportFailedRead(); // the transaction exists, but it kept changing
    Clear();
    return false;
}

void TransTag::ReadLines(std::uint32_t trans, const char* which) {
    LineTable().LoadEach(which, trans, [this](std::uint32_t number) -> LineRecord& {
        TargType& line = AddTarget();
        line.m_recNum = number;
        return line.m_line;
    });
    Renumber(0);
}

TargType* TransTag::GetTarget(std::int32_t index) {
    return index >= 0 && index <= GetNumTargets() ? m_lines[static_cast<std::size_t>(index)].get() : nullptr;
}

const TargType* TransTag::GetTarget(std::int32_t index) const { return const_cast<TransTag*>(this)->GetTarget(index); }

TargType& TransTag::AddTarget() {
    m_lines.emplace_back(new TargType(&m_master, ++m_lastKey));
    m_lines.back()->m_line.position = GetNumTargets();
    return *m_lines.back();
}

TargType& TransTag::InsertTarget(std::int32_t index) {
    const auto place = m_lines.emplace(m_lines.begin() + index, new TargType(&m_master, ++m_lastKey));
    Renumber(index);
    return **place;
}

void TransTag::Renumber(std::int32_t from) {
    for (std::int32_t i = from; i <= GetNumTargets(); ++i) GetTarget(i)->m_line.position = i;
}

bool TransTag::SetTotTargets(std::int32_t last) {
    if (last < -1) return false;
    while (GetNumTargets() < last) AddTarget();
    DeleteTargs(last + 1);
    return true;
}

void TransTag::DeleteTargs(std::int32_t from) {
    if (from >= 0 && from <= GetNumTargets()) m_lines.resize(static_cast<std::size_t>(from));
}

void TransTag::DeleteOne(std::int32_t index) {
    if (!GetTarget(index)) return;
    m_lines.erase(m_lines.begin() + index);
    Renumber(index);
}

bool TransTag::AcquireInternalLocksToList(EdListInternalLockList* list, LockReturnInfoType* info) const {
    std::set<std::pair<std::int32_t, std::uint32_t>> named;
    for (const auto& line : m_lines) {
        named.insert({accountList, line->m_line.account});
        named.insert({nameList, line->m_line.name});
        named.insert({payItemList, line->m_line.payItem});
    }
    return std::all_of(named.begin(), named.end(), [&](const auto& element) {
        return element.second == 0 || list->Add(info, EdListTypeToList(element.first), element.second);
    });
}

bool TransTag::AcquireTransLock(LockReturnInfoType* info, std::int32_t) {
    if (!m_master.m_stored) return true;
    m_lock = TakeTransLock(m_master.m_recNum, info);
    return static_cast<bool>(m_lock);
}

TransTag* NewTrans(std::int32_t) {
    if (TakeRefusal("NewTrans") != 0) return nullptr;
    CountBuffer(1);
    return new TransTag;
}

void FreeTrans(TransTag* trans) {
    if (!trans) return;
    CountBuffer(-1);
    delete trans;
}

bool HasDirectDepositTarget(const TransTag& trans) {
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) {
        if (trans.GetTarget(i)->Fields().payItem != 0 && trans.GetTarget(i)->GetPayItem().IsDirDep()) return true;
    }
    return false;
}
