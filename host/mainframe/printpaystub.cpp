#include "host/mainframe/printpaystub.h"

#include "host/small/statereset.h"
#include "host/wagecalc/payprinthelper.h"

namespace {

Util::TString& Message() {
    static Util::TString message;
    return message;
}

} // namespace

PrintPayStub::PrintPayStub() = default;
PrintPayStub::~PrintPayStub() = default;

Util::TString GetPaystubMessageString() { return Message(); }

void SetPaystubMessageString(const Util::TString& message) { Message() = message; }

const StateReset stateReset([] { Message() = Util::TString(); });
