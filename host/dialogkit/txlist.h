#pragma once
// A list of transactions with check boxes on a form of the application. The library reads which rows the user ticked.
#include "host/journalengine/lists.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

class FOTxlTag {
public:
    struct Row {
        std::int32_t record = 0; // target record number
        bool checked = false;
    };

    FOTxlTag() = default;
    explicit FOTxlTag(std::vector<Row> rows);

private:
    friend TxList* FOTxlGetTxListHandle(FOTxlTag* list);
    friend bool FOTxlGetCheck(FOTxlTag* list, std::int32_t row);
    friend std::int32_t FOTxlGetRecNum(FOTxlTag* list, std::int32_t row);
    const Row* At(std::int32_t row) const;

    std::vector<Row> m_rows;
    TxList m_handle;
};

TxList* FOTxlGetTxListHandle(FOTxlTag* list); // with its row count; null if `list` is null
bool FOTxlGetCheck(FOTxlTag* list, std::int32_t row);
std::int32_t FOTxlGetRecNum(FOTxlTag* list, std::int32_t row); // 0 for a row that is not there

#pragma GCC visibility pop
