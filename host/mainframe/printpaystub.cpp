#include "host/mainframe/printpaystub.h"

namespace {

Util::TString& Message() {
    static Util::TString message;
    return message;
}

} // namespace

PrintPayStub::~PrintPayStub() = default;

Util::TString GetPaystubMessageString() { return Message(); }

void SetPaystubMessageString(const Util::TString& message) { Message() = message; }
