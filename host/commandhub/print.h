#pragma once
// The base of everything that the application prints by resource forms. Printing itself is the platform's; a derived
// class overrides the steps that it needs.
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <map>
#include <vector>

#pragma GCC visibility push(default)

using PrintRecord = std::map<std::int16_t, Util::TString>; // the texts of one table row, by field number

// A form that is being printed.
struct PrintState {
    std::int16_t table = 0;                                // the table of the next row
    std::vector<PrintRecord> data;                         // waits for the print library
    std::map<std::int16_t, std::vector<PrintRecord>> rows; // what the print library has placed, by table
};

Util::TString KolvaBalToPrintBal(const BalType& amount);

class PrintGeneric {
public:
    PrintGeneric() = default;
    virtual ~PrintGeneric();
    PrintGeneric(const PrintGeneric&) = delete;
    PrintGeneric& operator=(const PrintGeneric&) = delete;

    virtual bool GetShadingPossible() const { return false; }
    virtual bool GetShadingDesired() const { return false; }
    virtual void SetShadingDesired(bool) {}
    virtual void GetReportTypeAndNumber(std::int32_t&, std::int32_t&) const {}
    virtual void ResizeForm() {}
    virtual void BuildFieldDataToPrint(std::int16_t, void*) {}
    virtual void BuildFieldDataToPrintEFE(std::int16_t, void*) {}
    virtual void BuildFieldDataToExportToEFE(std::int16_t, void*) {}
    virtual bool BuildTableDataToPrint(std::int16_t /*form*/, PrintState&) { return true; }
    virtual bool IsToPrint() const { return false; }
    virtual Util::TString GetLabelString(std::int16_t) const { return {}; }
    virtual void ReadPrintResource() {}
    virtual void RegisterForm() {}
    virtual void InitializeDescriptor() {}
    virtual void AddPrinterField(std::int16_t) {}
    virtual void CustomizeFieldFormat(std::int16_t) {}
    virtual void BuildTableRegInfo() {}
    virtual void ProcessForm() {}

protected:
    static void AddDataToPrint(PrintState& state, PrintRecord record);
};

#pragma GCC visibility pop
