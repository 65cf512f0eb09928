#pragma once
// User actions on a whole list: editing it, merging two of its records, and the messages shown when it is locked.
#include "host/corekit/tstring.h"
#include "host/hostbase/locks.h"
#include "host/recordstore/element.h"

#include <cstdint>
#include <functional>

class CCPayItem;

#pragma GCC visibility push(default)

// Opens the list editor. The user may change any record there, so callers must read their records again.
void EdListDoEdit(const EdListTag* list, std::int32_t mode);
inline constexpr std::int32_t listEditorMode = 3; // the only `mode` in use

// Replaces every reference to `from` with `into` and deletes `from`, atomically. Returns a negative value if this
// process has not locked the list, the records belong to different lists, or a write fails.
std::int32_t EdListDoMerge(const CAbstractEdListElement& from, const CAbstractEdListElement& into);

// Returns the number under which other records refer to a list record, or 0 if it is invalid or not stored yet.
inline std::uint32_t ReferenceTo(const CAbstractEdListElement& element) {
    return element.IsValid() ? static_cast<std::uint32_t>(element.GetRecNum()) : 0;
}

// Modules that store references to list records register a function that updates them, during static initialization.
// The function returns false on failure.
using MoveReferences = std::function<bool(std::int32_t listType, std::uint32_t from, std::uint32_t into)>;
void OnMerge(MoveReferences move);

enum ListAction : std::int32_t { ListActionNew = 4, ListActionEdit = 5 };

// Whether the user may create or edit payroll items; `action` is a ListAction.
bool ListPermissionAvailable(std::int32_t listType, std::int32_t, std::int32_t action, const CCPayItem& item,
                             std::int32_t, std::int32_t);

// Queue a message, shown when the current work is done, that a list could not be locked. The first names the lock
// holder; the second only reports the failure.
void DelayedEdListInUseMsg(Util::TextView holder, const EdListTag* list);
void DelayedEdListErrorMsg(const EdListTag* list);

#pragma GCC visibility pop
