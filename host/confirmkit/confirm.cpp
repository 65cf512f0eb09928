#include "host/confirmkit/confirm.h"

#include "host/small/statereset.h"

namespace {
TXNConfirmUI::Asker currentAsker = nullptr;
}

std::int32_t TXNConfirm::ConfirmPayChkDateChange(_BOTXNConfirmPayChkDateChangeType) { return 0; }

std::int32_t TXNConfirmUI::ConfirmPayChkDateChange(_BOTXNConfirmPayChkDateChangeType kind) {
    return currentAsker && currentAsker(kind) == 0 ? 1 : 0;
}

void TXNConfirmUI::SetAsker(Asker asker) { currentAsker = asker; }

const StateReset stateReset([] { currentAsker = nullptr; });
