#include "wizards/paneedits.h"

#include "foundation/recordchange.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/recordstore/lists.h"
#include "resources/texts/service.h"
#include "service/markandnumber.h"
#include "wizards/empamounts.h"

namespace {

PaneEdit Failure() {
    WarnOfFailedEdit();
    return PaneEdit::Failed;
}

// `change` runs while the record is locked.
template <class Record, class Change>
PaneEdit Locked(Record& record, Change change) {
    const ReadWatch reads;
    const WriteLockGuard lock(record);
    if (lock) return change();
    return record.IsValid() && !reads.Failed() ? PaneEdit::InUse : Failure();
}

template <class Record>
PaneEdit Write(Record& record, const std::function<bool()>& edit) {
    const RecordChange result = ChangeRecord(record, [&] { return edit() && MarkAndNumber(record); });
    return result == RecordChange::Done ? PaneEdit::Saved : Failure();
}

} // namespace

PaneEdit ChangeEmployee(CPayrollEmployee& employee, bool& listError, const std::function<bool()>& edit) {
    return Locked(employee, [&] {
        if (const ListLockHolder list{EdListLockList(GetNameListPtr())}) return Write(employee, edit);
        Log::CheckFailed("FALSE");
        listError = true;
        WarnMsgO({HERE}, text::EmployeeListInUse);
        return PaneEdit::Failed;
    });
}

PaneEdit ChangePayItem(CCPayItem& item, const std::function<bool()>& edit) {
    return Locked(item, [&] { return Write(item, edit); });
}

void WarnOfFailedEdit() { WarnMsgO({HERE}, text::ChangeNotSaved); }

bool CheckEdited(PaneEdit result) {
    if (result == PaneEdit::InUse) WarnOfFailedEdit();
    return result == PaneEdit::Saved;
}

std::vector<CCPayItem> AllPayItems() {
    std::vector<CCPayItem> items;
    for (const auto& item : CVfyEmpAmts::ReadPayItems().value_or(CVfyEmpAmts::PayItems())) items.push_back(*item);
    return items;
}

bool CheckReads(const ReadWatch& reads) {
    if (reads.Failed()) WarnMsgO({HERE}, text::PayrollDataNotRead);
    return !reads.Failed();
}
