#include "host/journalengine/transtag.h"

#include "host/hostbase/locks.h"
#include "host/journalengine/faults.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/lists.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"

#include <algorithm>
#include <set>

TransTag& TransTag::operator=(const TransTag& other) {
    if (this == &other) return *this;
    onRollback_.Clear();
    master_ = other.master_;
    lastKey_ = other.lastKey_;
    lines_.clear();
    lines_.reserve(other.lines_.size());
    for (const auto& line : other.lines_) {
        lines_.emplace_back(new TargType(&master_, line->key_));
        *lines_.back() = *line;
        lines_.back()->line_.position = line->line_.position;
        lines_.back()->readUnderLock_ = line->readUnderLock_;
    }
    return *this;
}

void TransTag::Clear() {
    onRollback_.Clear();
    master_ = MasterType();
    lines_.clear();
}

void TransTag::TakeStored(std::uint32_t trans, const TransRecord& head, std::span<const std::uint32_t> lines) {
    if (RollbackActions::AreNeeded()) RestoreOnRollback();
    master_.recNum_ = trans;
    master_.stored_ = true;
    master_.fields_ = head;
    master_.assigned_.Clear();
    for (std::size_t i = 0; i < lines.size(); ++i) {
        lines_[i]->recNum_ = lines[i];
        lines_[i]->assigned_.Clear();
    }
}

// Reverses TakeStored. The values stay, as they do after a failed write.
void TransTag::RestoreOnRollback() {
    struct LineState {
        std::uint32_t key, number;
        AssignedFields assigned;
    };
    std::vector<LineState> states;
    for (const auto& line : lines_) states.push_back({line->key_, line->recNum_, line->assigned_});
    onRollback_.Add([this, before = master_, states = std::move(states)] {
        master_.recNum_ = before.recNum_;
        master_.stored_ = before.stored_;
        master_.fields_.timeStamp = before.fields_.timeStamp;
        master_.fields_.modTime = before.fields_.modTime;
        master_.assigned_.Add(before.assigned_);
        for (const auto& line : lines_) {
            const auto state = std::ranges::find(states, line->key_, &LineState::key);
            if (state == states.end()) continue;
            line->recNum_ = state->number;
            line->assigned_.Add(state->assigned);
        }
    });
}

bool TransTag::ReadTrans(std::uint32_t trans, TransTag* buffer, TransLock*, std::int32_t, TViewType, std::int32_t) {
    if (!buffer) return false;
    // Header and lines are read one by one. Another process may have written the transaction in between; every write
    // moves its time.
    for (std::int32_t attempts = 10; attempts > 0; --attempts) try {
        buffer->Clear();
        if (!TransTable().Load(trans, buffer->master_.fields_)) break;
        const bool whole = buffer->ReadLines(trans);
        std::uint32_t modTime = 0;
        if (!TransTable().LoadMember(trans, &TransRecord::modTime, modTime)) break;
        if (modTime != buffer->master_.fields_.modTime) continue;
        if (!whole) break;
        buffer->master_.recNum_ = trans;
        buffer->master_.stored_ = true;
        return true;
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        break;
    }
    buffer->Clear();
    return false;
}

bool TransTag::ReadLines(std::uint32_t trans) {
    std::vector<std::uint32_t> numbers;
    Statement statement("SELECT rec FROM line WHERE trans = ? ORDER BY position");
    for (statement.Bind(1, trans); statement.Step();) numbers.push_back(static_cast<std::uint32_t>(statement.Int(0)));
    for (const std::uint32_t number : numbers) {
        TargType& line = AddTarget();
        const std::int32_t position = line.line_.position;
        if (!LineTable().Load(number, line.line_)) return false;
        line.line_.position = position;
        line.recNum_ = number;
    }
    return true;
}

TargType* TransTag::GetTarget(std::int32_t index) {
    return index >= 0 && index <= GetNumTargets() ? lines_[static_cast<std::size_t>(index)].get() : nullptr;
}

const TargType* TransTag::GetTarget(std::int32_t index) const {
    return const_cast<TransTag*>(this)->GetTarget(index);
}

TargType& TransTag::AddTarget() {
    lines_.emplace_back(new TargType(&master_, ++lastKey_));
    lines_.back()->line_.position = GetNumTargets();
    return *lines_.back();
}

TargType& TransTag::InsertTarget(std::int32_t index) {
    const auto place = lines_.emplace(lines_.begin() + index, new TargType(&master_, ++lastKey_));
    Renumber(index);
    return **place;
}

void TransTag::Renumber(std::int32_t from) {
    for (std::int32_t i = from; i <= GetNumTargets(); ++i) GetTarget(i)->line_.position = i;
}

bool TransTag::SetTotTargets(std::int32_t last) {
    if (last < -1) return false;
    while (GetNumTargets() < last) AddTarget();
    DeleteTargs(last + 1);
    return true;
}

void TransTag::DeleteTargs(std::int32_t from) {
    if (from >= 0 && from <= GetNumTargets()) lines_.resize(static_cast<std::size_t>(from));
}

void TransTag::DeleteOne(std::int32_t index) {
    if (!GetTarget(index)) return;
    lines_.erase(lines_.begin() + index);
    Renumber(index);
}

bool TransTag::AcquireInternalLocksToList(EdListInternalLockList* list, LockReturnInfoType* info) const {
    std::set<std::pair<std::int32_t, std::uint32_t>> named;
    for (const auto& line : lines_) {
        named.insert({accountList, line->line_.account});
        named.insert({nameList, line->line_.name});
        named.insert({payItemList, line->line_.payItem});
    }
    return std::all_of(named.begin(), named.end(), [&](const auto& element) {
        return element.second == 0 || list->Add(info, EdListTypeToList(element.first), element.second);
    });
}

bool TransTag::AcquireTransLock(LockReturnInfoType* info, std::int32_t) {
    if (!master_.stored_) return true;
    lock_ = TakeTransLock(master_.recNum_, info);
    return static_cast<bool>(lock_);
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
