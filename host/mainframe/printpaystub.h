#pragma once
// The base of printed paystubs: the print object of one paycheck and the four tables of its items.
#include "host/commandhub/print.h"
#include "host/corekit/tstring.h"

#include <cstdint>

class CPayPrintHelper;

#pragma GCC visibility push(default)

// One table of a paystub.
class CTablePrintInfo {
public:
    void Init(std::int16_t tableType) { m_tableType = tableType; } // 5, 6, 7 or 8
    std::int16_t GetTableType() const { return m_tableType; }

private:
    std::int16_t m_tableType = 0;
};

class PrintPayStub : public PrintGeneric {
public:
    PrintPayStub() = default;
    ~PrintPayStub() override;
    void BuildFieldDataToPrint(std::int16_t, void*) override {}
    void BuildTableDataToPrint(std::int16_t, void*) override {}
    bool IsToPrint() const override { return false; }
    void RegisterForm() override {}
    void InitializeDescriptor() override {}
    void BuildTableRegInfo() override {}
    void ProcessForm() override {}

protected:
    CPayPrintHelper* m_printHelper = nullptr; // created and deleted by the derived class
    CTablePrintInfo m_tables[4];
    std::int32_t m_rowLimit = 0; // of one table; 0 = none
};

// The company's message on paystubs; "" until one is set.
Util::TString GetPaystubMessageString();
void SetPaystubMessageString(const Util::TString& message);

#pragma GCC visibility pop
