#include "host/dialogkit/txlist.h"

#include <utility>

FOTxlTag::FOTxlTag(std::vector<Row> rows) : m_rows(std::move(rows)) {
    m_handle.count = static_cast<std::int32_t>(m_rows.size());
}

const FOTxlTag::Row* FOTxlTag::At(std::int32_t row) const {
    return row >= 0 && row < m_handle.count ? &m_rows[static_cast<std::size_t>(row)] : nullptr;
}

TxList* FOTxlGetTxListHandle(FOTxlTag* list) { return list ? &list->m_handle : nullptr; }

bool FOTxlGetCheck(FOTxlTag* list, std::int32_t row) {
    const FOTxlTag::Row* found = list ? list->At(row) : nullptr;
    return found && found->checked;
}

std::int32_t FOTxlGetRecNum(FOTxlTag* list, std::int32_t row) {
    const FOTxlTag::Row* found = list ? list->At(row) : nullptr;
    return found ? found->record : 0;
}
