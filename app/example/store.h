#pragma once
// Stores the list records of the example companies.
#include "host/recordstore/element.h"
#include "host/storehost/error.h"

namespace example {

// Throws StoreError if the record cannot be stored.
inline void Store(CAbstractEdListElement& record, WriteFlag flag) {
    if (!record.WriteToDisk(flag)) throw StoreError(StoreError::Kind::Failed, "A record could not be stored.");
}

} // namespace example
