#include "host/confirmkit/confirm.h"

#include "host/small/statereset.h"

namespace {
TXNConfirmUI::Asker theAsker = nullptr;
}

std::int32_t TXNConfirm::ConfirmPayChkDateChange(_BOTXNConfirmPayChkDateChangeType) { return 0; }

std::int32_t TXNConfirmUI::ConfirmPayChkDateChange(_BOTXNConfirmPayChkDateChangeType kind) {
    return theAsker && theAsker(kind) == 0 ? 1 : 0;
}

void TXNConfirmUI::SetAsker(Asker asker) { theAsker = asker; }

const StateReset stateReset([] { theAsker = nullptr; });
