#include "host/recordstore/listactions.h"

#include "host/desk/desk.h"
#include "host/hostbase/texts.h"
#include "host/hostshell/messages.h"
#include "host/recordstore/lists.h"
#include "host/recordstore/testing.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "host/wageassets/resources.h"
#include "resources/texts/multiuser.h"

#include <algorithm>
#include <vector>

namespace {
std::vector<MoveReferences>& MergeHandlers() {
    static auto& movers = *new std::vector<MoveReferences>;
    return movers;
}

bool IsListLocked(std::int32_t type) {
    const LockKey list{LockKind::List, static_cast<std::uint16_t>(type), 0};
    const std::vector<LockKey> held = HeldLocks();
    return std::ranges::find(held, list) != held.end();
}

class ListMessage : public SequencedAppMsg {
public:
    ListMessage(TextId source, Util::TString text) : m_source(source), m_text(std::move(text)) {}
    std::int32_t ProcessMsg() override {
        GetDesk().Message(
            {.kind = BoxKind::Warning,
             .icon = IconOtherUser,
             .module = m_source.module,
             .list = m_source.list,
             .entry = m_source.entry,
             .caption = ResourceText(text::InUseCaption),
             .text = m_text});
        return 0;
    }

private:
    TextId m_source;
    Util::TString m_text;
};
} // namespace

void EdListDoEdit(const EdListTag* list, std::int32_t) {
    if (!list) return;
    Values values{{"list", std::to_string(list->type)}};
    GetDesk().Dialog("list editor", values);
}

void OnMerge(MoveReferences move) { MergeHandlers().push_back(std::move(move)); }

std::int32_t EdListDoMerge(const CAbstractEdListElement& from, const CAbstractEdListElement& into) {
    const std::int32_t type = from.GetListType();
    if (!from.IsValid() || !into.IsValid() || from == into) return -1;
    if (into.GetListType() != type || !IsListLocked(type)) return -1;
    const EdListTag* list = EdListTypeToList(type);
    const std::unique_ptr<CAbstractEdListElement> merged = MakeListElement(list, from.GetRecNum());
    const auto old = static_cast<std::uint32_t>(from.GetRecNum());
    const auto kept = static_cast<std::uint32_t>(into.GetRecNum());
    try {
        RollbackOnExit transaction;
        if (!transaction || !merged || !ListTable(list)) return -1;
        RunSql("UPDATE \"" + std::string(ListTable(list)->Name()) + "\" SET parent = ? WHERE parent = ?", kept, old);
        const bool moved =
            std::ranges::all_of(MergeHandlers(), [&](const auto& move) { return move(type, old, kept); });
        return moved && merged->DeleteElement() && transaction.Commit() ? 0 : -1;
    } catch (const StoreError& error) {
        CompanyFile::Report(error);
        return -1;
    }
}

bool ListPermissionAvailable(std::int32_t listType, std::int32_t, std::int32_t action, const CCPayItem&, std::int32_t,
                             std::int32_t) {
    return ListTests::IsPermitted(listType, action);
}

void DelayedEdListInUseMsg(Util::TextView holder, const EdListTag* list) {
    new ListMessage(text::ListInUse, ParamString(ResourceText(text::ListInUse), holder, EdListGetListName(list)));
}

void DelayedEdListErrorMsg(const EdListTag*) { new ListMessage(text::LockNotTaken, ResourceText(text::LockNotTaken)); }
