/*
 * Loads, names, locks and stores list records that consist of parts: part 0 holds the common
 * fields, and further parts keep rows under the same record number. An element is placed on a
 * record by number, by name or by iteration, is changed in memory, and is then inserted or updated
 * as a whole. The record number, the stored flag and the lock flag form its state and must change
 * together. Attempt turns store errors into false, and the rollback actions bring memory back in
 * line when a surrounding transaction is undone.
 */
#include "host/recordstore/element.h"

#include "host/corekit/format.h"
#include "host/corekit/status.h"
#include "host/hostbase/locks.h"
#include "host/hostbase/payloads.h"
#include "host/recordstore/lists.h"
#include "host/recordstore/testing.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "host/windows/characters.h"
#include "host/windows/clock.h"

#include <algorithm>

namespace {
constexpr std::int32_t maxParentDepth = 50; // a longer chain of parents is treated as a cycle

std::string Quoted(const TableCore& table) { return '"' + std::string(table.Name()) + '"'; }

LockHold TakeElementLock(const CAbstractEdListElement& element, std::int32_t record, LockReturnInfoType* info) {
    return ::TakeElementLock(element.GetListType(), static_cast<std::uint32_t>(record), info);
}

// The stamp grows with every change, even within one second or after the clock was set back: with
// 1000 stored, a clock of 1000 gives 1001 and a clock of 1005 gives 1005.
void AdvanceModTime(ListRecord& record) { record.modified = std::max(Clock::Seconds(), record.modified + 1); }

// Runs `work` on the company file. A store error is reported and makes the result false.
template <class Work>
bool Attempt(Work work) {
    try {
        return work();
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        return false;
    }
}
} // namespace

// The lock and the rollback actions stay with the source, because the actions capture that
// object's own pointer.
CAbstractEdListElement::CAbstractEdListElement(const CAbstractEdListElement& other)
    : m_record(other.m_record), m_stored(other.m_stored) {}

CAbstractEdListElement& CAbstractEdListElement::operator=(const CAbstractEdListElement& other) {
    // Without this test, assigning an element to itself would drop its lock and its rollback
    // actions.
    if (this == &other) return *this;
    CAbstractEdListElement::ReleaseWriteLock();
    m_onRollback.Clear();
    m_record = other.m_record;
    m_stored = other.m_stored;
    return *this;
}

const ListRecord& CAbstractEdListElement::Common() const {
    return *const_cast<CAbstractEdListElement*>(this)->Part(0)->Common();
}

ListRecord& CAbstractEdListElement::EditCommon() { return *Part(0)->EditCommon(); }

// ---- loading a record

void CAbstractEdListElement::Start(std::int32_t record) {
    // Reading the same record again keeps the lock; moving to another one gives it up, since the
    // lock belongs to the old number.
    if (record != m_record) CAbstractEdListElement::ReleaseWriteLock();
    m_onRollback.Clear();
    m_record = record;
    m_stored = record > 0 && record != newRecord && Attempt([&] { return ReadParts(record); });
    if (m_stored) return;
    // Record 0, a new record and a failed read all end here, so that no field of the previous
    // record remains. m_record keeps the requested number even so, which is why callers test
    // IsValid.
    for (std::int32_t i = 0; RecordPart* part = Part(i); ++i) part->Clear();
}

bool CAbstractEdListElement::ReadParts(std::int32_t record) {
    for (std::int32_t i = 0; RecordPart* part = Part(i); ++i) {
        // The additional parts have no row yet if the record was created as a simpler kind.
        if (!part->Read(static_cast<std::uint32_t>(record)) && i == 0) return false;
    }
    return MatchesCondition();
}

std::int32_t CAbstractEdListElement::ReadNext(std::int32_t after, const char* where) {
    CAbstractEdListElement::ReleaseWriteLock();
    m_onRollback.Clear();
    m_stored = false;
    do {
        m_record = static_cast<std::int32_t>(Part(0)->ReadNext(static_cast<std::uint32_t>(after), where));
        // A row that fails the condition is skipped by continuing from its number. At the end
        // m_record is 0, and Start(0) then empties the parts.
        m_stored = m_record != 0 && ReadAdditionalParts(after);
        after = m_record;
    } while (m_record != 0 && !m_stored);
    if (!m_stored) Start(0);
    return m_record;
}

// Iterates over the additional parts too, because iteration reads many rows at once. If a part's next row belongs to
// another record, the right row is looked up by number.
bool CAbstractEdListElement::ReadAdditionalParts(std::int32_t after) {
    const auto record = static_cast<std::uint32_t>(m_record);
    for (std::int32_t i = 1; RecordPart* part = Part(i); ++i) {
        // If the element is at record 7 and the part's next row belongs to 9, row 7 is looked up.
        // Its absence is accepted, as in ReadParts.
        if (part->ReadNext(static_cast<std::uint32_t>(after), nullptr) != record) part->Read(record);
    }
    return MatchesCondition();
}

void CAbstractEdListElement::SetRecNum(std::int32_t record) { Start(record); }

// A deleted record can still be loaded, and a new one has no stored row; neither is valid.
bool CAbstractEdListElement::IsValid() const { return m_stored && !Common().deleted; }

std::uint8_t CAbstractEdListElement::IsNotNew() const { return m_record > 0 && m_record != newRecord; }

// ---- common fields

std::int64_t CAbstractEdListElement::GetTimeStamp() const { return Common().created; }

std::int64_t CAbstractEdListElement::GetModTimeStamp() const { return Common().modified; }

Util::TString CAbstractEdListElement::GetName() const { return Common().name; }

void CAbstractEdListElement::SetName(Util::TextView name, ChangeCallback*) {
    Part(0)->SetCommon(&ListRecord::name, CutToWidth(name, NameWidth()));
}

void CAbstractEdListElement::SetIsHidden(bool hidden, ChangeCallback*) {
    Part(0)->SetCommon(&ListRecord::hidden, hidden);
}

bool CAbstractEdListElement::GetIsHidden() const { return Common().hidden != 0; }

Util::Status CAbstractEdListElement::GetExportableID(std::int32_t& id) const {
    if (!IsNotNew()) return Util::Status::GetFailed();
    id = m_record;
    return Util::Status::GetSucceeded();
}

bool CAbstractEdListElement::ExportableIDToRecNum(const EdListTag* list, std::int32_t id, std::int32_t& record) {
    const std::unique_ptr<CAbstractEdListElement> element = MakeListElement(list, id);
    // `record` is written only on success, so the caller's value survives an unknown or deleted
    // id.
    if (!element || !element->IsValid()) return false;
    record = id;
    return true;
}

Util::TString CAbstractEdListElement::GetListID() const {
    if (!IsNotNew()) return {};
    // The record number is hexadecimal and the creation stamp decimal: record 255 created at 1000
    // gives "FF-1000".
    return Util::FormatText("%lX-%ld", m_record, static_cast<std::int32_t>(Common().created));
}

// ---- names

Util::TString CAbstractEdListElement::GetQualifiedName() const {
    std::string name = Common().name;
    std::uint32_t parent = Common().parent;
    if (!parent) return name;
    // Each step puts one ancestor in front: "C" becomes "B:C" and then "A:B:C". The result of
    // Attempt is ignored, so after a store error the caller gets the part of the name built so
    // far.
    Attempt([&] {
        const TableCore& table = const_cast<CAbstractEdListElement*>(this)->Part(0)->Table();
        Statement above("SELECT name, parent FROM " + Quoted(table) + " WHERE rec = ?");
        for (std::int32_t depth = 0; parent && depth < maxParentDepth; ++depth) {
            if (!above.Bind(1, parent).Step()) break;
            name = std::string(above.Text(0)) + ':' + name;
            parent = static_cast<std::uint32_t>(above.Int(1));
        }
        return true;
    });
    return name;
}

// Returns the lowest matching record number directly under `parent`, or 0. With `anyKind` the
// list's condition is dropped and the element's own record is left out, as a check for duplicates
// needs; otherwise 0 is bound, which excludes no record. Store errors pass through to the caller's
// Attempt.
std::int32_t CAbstractEdListElement::FindName(std::string_view name, std::uint32_t parent, bool anyKind) const {
    const TableCore& table = const_cast<CAbstractEdListElement*>(this)->Part(0)->Table();
    std::string sql = "SELECT rec FROM " + Quoted(table);
    sql += " WHERE name = ? AND parent = ? AND deleted = 0 AND rec <> ?";
    if (const char* condition = anyKind ? nullptr : Condition()) sql += std::string(" AND ") + condition;
    Statement find(sql + " ORDER BY rec LIMIT 1");
    find.Bind(1, name).Bind(2, parent).Bind(3, anyKind ? m_record : 0);
    return find.Step() ? static_cast<std::int32_t>(find.Int(0)) : 0;
}

// A name may itself contain a ":", so the longest candidate is tried first.
std::int32_t CAbstractEdListElement::FindQualified(std::string_view name, std::uint32_t parent) const {
    if (const std::int32_t record = FindName(name, parent, false)) return record;
    if (!HasParents()) return 0;
    constexpr std::size_t none = std::string_view::npos;
    // For "A:B:C" this tries "A:B" as the parent of "C", then "A" as the parent of "B:C", which is
    // split again in the recursion. A parent that leads nowhere does not end the search. A colon
    // at position 0 does, which also keeps end - 1 from wrapping around.
    for (std::size_t end = name.rfind(':'); end != none && end > 0; end = name.rfind(':', end - 1)) {
        const std::int32_t above = FindName(name.substr(0, end), parent, false);
        if (!above) continue;
        if (const std::int32_t record = FindQualified(name.substr(end + 1), static_cast<std::uint32_t>(above))) {
            return record;
        }
    }
    return 0;
}

bool CAbstractEdListElement::StringToItem(Util::TextView qualifiedName, std::int32_t) {
    std::int32_t record = 0;
    if (!qualifiedName.empty() && CompanyFile::Active()) {
        Attempt([&] { return (record = FindQualified(qualifiedName, 0)) != 0; });
    }
    // The element moves even when nothing was found: it then goes to record 0 and loses its
    // previous contents and lock.
    SetRecNum(record);
    return IsValid();
}

std::int32_t CAbstractEdListElement::Validate(void*, void*) {
    if (const std::int32_t fault = ListTests::Fault(*this)) return fault;
    if (Common().name.empty()) return -1;
    // Uniqueness is checked among records with the same parent, so the parent must be set before
    // this call.
    return NameIsUnique() && IsNameTaken(Common().name) ? -1 : 0;
}

bool CAbstractEdListElement::IsNameTaken(std::string_view name) const {
    // A store error also counts as taken: Validate then refuses the name instead of risking a
    // duplicate.
    return !Attempt([&] { return FindName(name, Common().parent, true) == 0; });
}

// ---- locks

bool CAbstractEdListElement::AcquireWriteLock(LockReturnInfoType* info) {
    if (m_locked) return true;
    // A new record has no number to lock yet. Only the flag is set, and StoreNew takes the real
    // lock.
    if (m_record == newRecord) return m_locked = true;
    if (!IsValid()) return false;
    LockHold hold = TakeElementLock(*this, m_record, info);
    if (!hold) return false;
    const bool read = Attempt([&] {
        for (std::int32_t i = 0; RecordPart* part = Part(i); ++i) {
            // Another user may have stored changes before the lock was granted, so the parts are
            // refreshed under it. The lock moves to m_lock only if the record still exists.
            if (!part->Refresh(static_cast<std::uint32_t>(m_record)) && i == 0) return false;
        }
        return true;
    });
    if (!read || !IsValid()) return false; // deleted meanwhile
    m_lock = std::move(hold);
    return m_locked = true;
}

void CAbstractEdListElement::ReleaseWriteLock() {
    m_locked = false;
    m_lock.Release();
}

// ---- writing

bool CAbstractEdListElement::WriteToDisk(std::int32_t) {
    return Attempt([&] { return m_record == newRecord ? StoreNew() : StoreChanges(); });
}

bool CAbstractEdListElement::Save(void*, std::int32_t, void*) {
    return WriteToDisk(m_record == newRecord ? WriteNew : WriteChanged);
}

bool CAbstractEdListElement::StoreNew() {
    RollbackOnExit transaction;
    if (!transaction) return false;
    ListRecord& common = EditCommon();
    common.created = common.modified = Clock::Seconds();
    // Part 0 is inserted first because its insert yields the record number under which the other
    // parts are stored.
    const std::uint32_t record = Part(0)->Insert(0);
    if (!record) return false;
    for (std::int32_t i = 1; RecordPart* part = Part(i); ++i) {
        if (!part->Insert(record)) return false;
    }
    // An object that was locked while new takes the real lock now, before other users can see the record.
    LockHold hold;
    if (m_locked) hold = TakeElementLock(*this, static_cast<std::int32_t>(record), nullptr);
    if (!transaction.Commit()) return false;
    // The object's state changes only after the commit, so a failed insert leaves it a new record
    // that can be saved again.
    m_lock = std::move(hold);
    m_record = static_cast<std::int32_t>(record);
    m_stored = true;
    // This commit may lie inside a larger transaction, as in SaveQualifiedName. If that one is
    // undone, the number no longer exists and the element must become new again. m_locked is left
    // alone, so a locked element counts as locked while new.
    m_onRollback.Add([this] {
        m_lock.Release();
        m_record = newRecord;
        m_stored = false;
    });
    MarkStored();
    return true;
}

bool CAbstractEdListElement::StoreChanges() {
    if (!IsValid()) return false;
    AdvanceModTime(EditCommon());
    const auto record = static_cast<std::uint32_t>(m_record);
    // A single update needs no transaction of its own. Several parts are written in one, so that
    // either all rows change or none.
    if (!Part(1)) {
        if (!Part(0)->Update(record)) return false;
    } else {
        RollbackOnExit transaction;
        for (std::int32_t i = 0; RecordPart* part = Part(i); ++i) {
            if (!transaction || !part->Update(record)) return false;
        }
        if (!transaction.Commit()) return false;
    }
    MarkStored();
    return true;
}

void CAbstractEdListElement::MarkStored() {
    // The parts are marked before the listeners are told, so a listener that looks at this element
    // finds no unsaved changes. Each part gets the rollback list to be able to take the marking
    // back.
    for (std::int32_t i = 0; RecordPart* part = Part(i); ++i) part->MarkStored(m_onRollback);
    ListTests::Written(*this);
    const CNotifyDataEdListElement written{GetListType()};
    CNotify<CNotifyDataEdListElement>::NotifyAll(&written);
}

bool CAbstractEdListElement::SaveQualifiedName(Util::TextView fullName, std::int16_t type) {
    const std::string whole(fullName);
    // "A:B:C" is saved as "C" under "A:B". A list without parents keeps the whole text as the
    // name, colons included.
    const std::size_t colon = HasParents() ? whole.rfind(':') : std::string::npos;
    return Attempt([&] {
        // The outer transaction covers the parents too: if the last name is refused or cannot be
        // stored, the parents created for it disappear again.
        RollbackOnExit transaction;
        if (!transaction) return false;
        std::uint32_t parent = 0;
        // A result of 0 from MakeParent means failure and must not be mistaken for the top level,
        // where parent is also 0.
        if (colon != std::string::npos && !(parent = MakeParent(whole.substr(0, colon), type))) return false;
        SetItemType(type);
        SetName(colon == std::string::npos ? whole : whole.substr(colon + 1));
        EditCommon().parent = parent;
        return Validate() >= 0 && Save() && transaction.Commit();
    });
}

std::uint32_t CAbstractEdListElement::MakeParent(const std::string& fullName, std::int16_t type) const {
    const std::unique_ptr<CAbstractEdListElement> parent = MakeListElement(EdListTypeToList(GetListType()), 0);
    if (!parent) return 0;
    const ReadWatch reads;
    // A missing name and a failed read both give false here. Only a missing name may lead to a new
    // parent, as the other case could create a second one with the same name. Saving the parent
    // creates its own missing parents in the same way.
    if (!parent->StringToItem(fullName)) {
        if (reads.Failed()) return 0;
        parent->SetRecNum(newRecord);
        if (!parent->SaveQualifiedName(fullName, type)) return 0;
    }
    return static_cast<std::uint32_t>(parent->GetRecNum());
}

void CAbstractEdListElement::ClearNeedsToBeWritten() {
    for (std::int32_t i = 0; RecordPart* part = Part(i); ++i) part->Undo();
}

bool CAbstractEdListElement::NeedsToBeWritten() const {
    auto* self = const_cast<CAbstractEdListElement*>(this);
    for (std::int32_t i = 0; RecordPart* part = self->Part(i); ++i) {
        if (part->IsChanged()) return true;
    }
    return false;
}

bool CAbstractEdListElement::DeleteElement(std::int32_t, std::int32_t, std::int32_t) {
    if (!IsValid() || !IsNotNew()) return false;
    const LockHold hold = TakeElementLock(*this, m_record, nullptr);
    if (!hold) return false;
    // Unsaved edits are dropped first, so that the deletion is written without them.
    ClearNeedsToBeWritten();
    EditCommon().deleted = 1;
    AdvanceModTime(EditCommon());
    // Deleting only sets a flag in the common fields, so part 0 alone is written and the rows of
    // the other parts stay.
    const bool done = Attempt([&] { return Part(0)->Update(static_cast<std::uint32_t>(m_record)); });
    if (!done) {
        // The flag must not stay in memory after a failure, or a later Save could still write it.
        ClearNeedsToBeWritten();
        return false;
    }
    m_onRollback.Add([this] { ClearNeedsToBeWritten(); }); // a later Save must not delete the record
    MarkStored();
    return true;
}

// A width of 0 or less means no limit, and the text is copied whole.
std::string CutToWidth(std::string_view text, std::int32_t characters) {
    return std::string(characters > 0 ? FirstCharacters(text, static_cast<std::size_t>(characters)) : text);
}
