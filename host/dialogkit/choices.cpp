// The records that a choice field or a table's cell offers and takes.
#include "host/dialogkit/openform.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/recordstore/lists.h"

#include <algorithm>

namespace {

bool PassesListFilter(const CAbstractEdListElement& record, std::int64_t filter) {
    if (const auto* account = dynamic_cast<const CAccnt*>(&record))
        return filter != ListFilter::BankAccounts || account->GetType() == BankAccount;
    const auto* name = dynamic_cast<const CName*>(&record);
    if (name && filter == ListFilter::Jobs) return name->GetType() == CustomerName;
    if (name && filter == ListFilter::Payees) return name->GetType() != CustomerName && name->GetType() != EmployeeName;
    return true;
}

bool IsOffered(const FormObjTag& object, const CAbstractEdListElement& record) {
    return !record.GetIsHidden() && PassesListFilter(record, object.listFilter);
}

} // namespace

std::vector<std::string> OfferedRecords(const FormObjTag& object, const FieldValue& value) {
    std::vector<std::string> names;
    const std::shared_ptr<CAbstractEdListElement> record = value.PreparedRecord();
    if (!record) return names;
    EdListViewIter list(EdListTypeToList(record->GetListType()), AllRecordsView, HideInactive);
    for (list.First(*record); record->IsValid(); list.Next(*record))
        if (IsOffered(object, *record) && (!object.addedFilter || object.addedFilter(*record)))
            names.push_back(record->GetQualifiedName().str());
    std::ranges::sort(names);
    return names;
}

bool IsPreparedRecordOffered(const FormObjTag& object, const FieldValue& value) {
    const std::shared_ptr<CAbstractEdListElement> record = value.PreparedRecord();
    return !record || !record->IsValid() || IsOffered(object, *record);
}

bool PassesAddedFilter(const FormObjTag& object) {
    if (!object.addedFilter || !object.value) return true;
    const std::shared_ptr<CAbstractEdListElement> record = object.value->PreparedRecord();
    return !record || !record->IsValid() || object.addedFilter(*record);
}
