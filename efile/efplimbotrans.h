#pragma once
// The window that lists the payments and filings which the e-file engine never got, before they are deleted.
#include "efile/efpcommunicationmanager.h"

#include <cstdint>
#include <utility>

namespace EFP {

class LimboTransactionUI {
public:
    explicit LimboTransactionUI(PendingTransactions entries) : m_entries(std::move(entries)) {}

    // Shows the unmatched entries, if there are any, in a modal form. Returns how many the user has seen.
    std::int32_t DisplayUI();

private:
    PendingTransactions m_entries;
};

} // namespace EFP
