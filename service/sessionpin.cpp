#include "service/sessionpin.h"

#include "host/small/statereset.h"

#include <utility>

namespace {

Util::TString& Pin() {
    static Util::TString pin;
    return pin;
}

} // namespace

void SetSessionPin(Util::TString pin) {
    std::swap(Pin(), pin);
    pin.Wipe();
}

Util::TString GetSessionPin() { return Pin(); }

const StateReset stateReset([] { SetSessionPin(""); });
