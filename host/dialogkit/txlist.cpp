#include "host/dialogkit/txlist.h"

#include <utility>

FOTxlTag::FOTxlTag(std::vector<Row> rows) : rows_(std::move(rows)) {
    handle_.count = static_cast<std::int32_t>(rows_.size());
}

const FOTxlTag::Row* FOTxlTag::At(std::int32_t row) const {
    return row >= 0 && row < handle_.count ? &rows_[static_cast<std::size_t>(row)] : nullptr;
}

TxList* FOTxlGetTxListHandle(FOTxlTag* list) {
    return list && !list->hidden_ ? &list->handle_ : nullptr;
}

bool FOTxlGetCheck(FOTxlTag* list, std::int32_t row) {
    const FOTxlTag::Row* found = list ? list->At(row) : nullptr;
    return found && found->checked;
}

std::int32_t FOTxlGetRecNum(FOTxlTag* list, std::int32_t row) {
    const FOTxlTag::Row* found = list ? list->At(row) : nullptr;
    return found ? found->record : 0;
}
