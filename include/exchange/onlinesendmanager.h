#pragma once
// Owns the payroll queue of one managed send, and passes what the exchange asks on to whoever started it.
#include "host/small/remotesession.h"

#include <cstdint>
#include <cstring>

class COLSMessageHandler;
namespace Util {
class TString;
}

class COnlineSendManager {
public:
    enum ItemType : std::int32_t {};

    COLSMessageHandler* GetMessageHandler() const { return nullptr; }
    // False = the user gave no PIN. Without a handler a dialog asks.
    static bool GetPinFromHandler(COLSMessageHandler*, char* pin, std::uint32_t /*limit*/) {
        return OLPayrollGetPin(pin, 851) && std::strlen(pin) > 0;
    }
    bool OnResponseDataChanged(ItemType, ItemType, std::int16_t) { return false; }
    void RecordVendorResponse(const Util::TString&, const Util::TString&) {}
    void SetForcefullyCloseSendCenter(bool) {}
};
