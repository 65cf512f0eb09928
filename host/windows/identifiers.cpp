#include "host/windows/identifiers.h"

#include "host/small/statereset.h"
#include "host/windows/crypto.h"

#include <cstring>

namespace {

constinit bool refused = false;

Guid NewGuid() {
    Guid guid;
    std::memcpy(guid.bytes.data(), RandomBytes(guid.bytes.size()).data(), guid.bytes.size());
    guid.bytes[6] = (guid.bytes[6] & 0x0F) | 0x40; // version 4 (random) and the standard variant
    guid.bytes[8] = (guid.bytes[8] & 0x3F) | 0x80;
    return guid;
}

std::string Write(const Guid& guid, const char* digits) {
    std::string text;
    for (std::size_t at = 0; at < guid.bytes.size(); ++at) {
        if (at == 4 || at == 6 || at == 8 || at == 10) text += '-';
        text += digits[guid.bytes[at] >> 4];
        text += digits[guid.bytes[at] & 15];
    }
    return text;
}

} // namespace

std::string NewUuidText() { return Write(NewGuid(), "0123456789abcdef"); }

HRESULT CoCreateGuid(Guid& out) {
    if (refused) return E_FAIL;
    out = NewGuid();
    return S_OK;
}

std::string StringFromGUID2(const Guid& guid) { return '{' + Write(guid, "0123456789ABCDEF") + '}'; }

void RefuseGuids(bool refuse) { refused = refuse; }

const StateReset stateReset([] { refused = false; });
