#pragma once
// The base of everything that the application prints by resource forms. Printing itself is the platform's; a derived
// class overrides the steps that it needs.
#include "host/corekit/tstring.h"

#include <cstdint>

#pragma GCC visibility push(default)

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
    virtual void BuildTableDataToPrint(std::int16_t, void*) {}
    virtual bool IsToPrint() const { return false; }
    virtual Util::TString GetLabelString(std::int16_t) const { return {}; }
    virtual void ReadPrintResource() {}
    virtual void RegisterForm() {}
    virtual void InitializeDescriptor() {}
    virtual void AddPrinterField(std::int16_t) {}
    virtual void CustomizeFieldFormat(std::int16_t) {}
    virtual void BuildTableRegInfo() {}
    virtual void ProcessForm() {}
};

#pragma GCC visibility pop
