/*
 * Hands out one borrowed engine pointer, so whoever sets an engine must keep it alive until it is
 * replaced or reset.
 */
#include "host/windows/taxengine.h"

#include "host/small/statereset.h"

namespace {
constinit TaxEngine* current = nullptr;
}

HRESULT CreateTaxEngine(TaxEngine*& out) {
    out = current;
    return current ? S_OK : E_FAIL;
}

void SetTaxEngine(TaxEngine* engine) { current = engine; }

const StateReset stateReset([] { current = nullptr; });
