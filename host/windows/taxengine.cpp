#include "host/windows/taxengine.h"

namespace {
constinit TaxEngine* current = nullptr;
}

HRESULT CreateTaxEngine(TaxEngine*& out) {
    out = current;
    return current ? S_OK : E_FAIL;
}

void SetTaxEngine(TaxEngine* engine) { current = engine; }
