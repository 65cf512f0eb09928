#pragma once
// What the user does to a whole list: edit it, merge two of its records, and hear that somebody else has it.
#include "host/corekit/tstring.h"
#include "host/hostbase/locks.h"
#include "host/recordstore/element.h"

#include <cstdint>
#include <functional>

class CCPayItem;

#pragma GCC visibility push(default)

// Opens the list editor. It may have changed any record: callers read theirs again.
void EdListDoEdit(const EdListTag* list, std::int32_t mode);

// Whatever names `from` names `into` afterwards, and `from` is deleted; all of it or nothing. Negative: this process
// has not locked the list, the records are of different lists, or something could not be written.
std::int32_t EdListDoMerge(const CAbstractEdListElement& from, const CAbstractEdListElement& into);

// Folders that store references to list records tell here, while they load, how theirs are moved. False = failed.
using MoveReferences = std::function<bool(std::int32_t listType, std::uint32_t from, std::uint32_t into)>;
void OnMerge(MoveReferences move);

enum ListAction : std::int32_t { ListActionNew = 4, ListActionEdit = 5 };

// Whether the user may create or edit payroll items; `action` is a ListAction.
bool ListPermissionAvailable(std::int32_t listType, std::int32_t, std::int32_t action, const CCPayItem& item,
                             std::int32_t, std::int32_t);

// Tell, when the current work is done, that a list could not be locked: who has it, or only that it failed.
void DelayedEdListInUseMsg(Util::TextView holder, const EdListTag* list);
void DelayedEdListErrorMsg(const EdListTag* list);

#pragma GCC visibility pop
