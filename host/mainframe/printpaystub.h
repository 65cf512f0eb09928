#pragma once
// The base of printed paystubs: the print object of one paycheck and the four tables of its items.
#include "host/commandhub/print.h"
#include "host/corekit/tstring.h"

#include <array>
#include <cstdint>
#include <memory>

class CPayPrintHelper;

#pragma GCC visibility push(default)

// One table of a paystub.
class CTablePrintInfo {
public:
    static constexpr std::int32_t capacity = 20; // rows

    void Init(std::int16_t tableType) { m_tableType = tableType, m_rows = 0; } // a PayStubTable
    std::int16_t GetTableType() const { return m_tableType; }
    bool IsFull() const { return m_rows >= capacity; }
    void CountRow() { ++m_rows; }

private:
    std::int16_t m_tableType = 0;
    std::int32_t m_rows = 0;
};

class PrintPayStub : public PrintGeneric {
public:
    PrintPayStub();
    ~PrintPayStub() override;
    void BuildFieldDataToPrint(std::int16_t, void*) override {}
    bool BuildTableDataToPrint(std::int16_t, PrintState&) override { return true; }
    bool IsToPrint() const override { return false; }
    void RegisterForm() override {}
    void InitializeDescriptor() override {}
    void BuildTableRegInfo() override {}
    void ProcessForm() override {}

protected:
    struct RowLimit {
        std::int16_t table = 0; // 0 = no table is limited
        std::int32_t rows = 0;
    };

    std::unique_ptr<CPayPrintHelper> m_printHelper; // created by the derived class
    std::array<CTablePrintInfo, 4> m_tables;        // the last one takes the rows for which the others have no room
    RowLimit m_rowLimit;
};

// The company's message on paystubs; "" until one is set.
Util::TString GetPaystubMessageString();
void SetPaystubMessageString(const Util::TString& message);

#pragma GCC visibility pop
