#pragma once
// Builds the workflow message of one paycheck from what the host's paystub printing prepares.
#include "host/mainframe/printpaystub.h"
#include "host/wagecalc/paycheckevent.h"

struct TEditTag;

class PrintXMLPayStub : public PrintPayStub {
public:
    // With a null transaction it uses the paycheck of the previous call. Returns "" if there is none, or if the
    // paycheck cannot be read.
    Util::TString GetPaystubXML(PAYCHECK_EVENT_TYPE eventType, TEditTag* transaction);

    // Gives the print library one row for each line of the paystub that has room. Returns the library's result for the
    // last row, or true if there was none.
    bool BuildTableDataToPrint(std::int16_t form, PrintState& state) override;

private:
    void Prepare(TEditTag* transaction);
    CTablePrintInfo* TableWithRoom(std::int16_t tableType); // null if the overflow table is full too
};
