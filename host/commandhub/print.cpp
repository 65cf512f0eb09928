#include "host/commandhub/print.h"

#include "host/hostbase/money.h"

Util::TString KolvaBalToPrintBal(const BalType& amount) { return Money2Str(amount); }

PrintGeneric::~PrintGeneric() = default;

void PrintGeneric::AddDataToPrint(PrintState& state, PrintRecord record) { state.data.push_back(std::move(record)); }
