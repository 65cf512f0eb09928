#pragma once
// Collects the federal and state unemployment figures of each transaction, and turns them into totals by state.
#include "host/hostbase/enums.h"
#include "wizards/statetotals.h"

#include <cstdint>
#include <map>

class FutaForStateAccumulator {
public:
    using StateType = VxEnumerations::StateType;

    void SetEmployeeState(std::int32_t employee, StateType lived) { m_employeeStates[employee] = lived; }
    void SetFuta(std::uint32_t transaction, std::int32_t employee, double tax, double wages);
    // Adds up the company's lines of a transaction. Employees' lines count only where the company pays no such tax,
    // because the totals serve its federal credit.
    void AddStateUnemployment(std::uint32_t transaction, std::int32_t employee, StateType state, bool companyPaid,
                              double tax, double wages, double totalWages);
    void Clear(); // keeps the employees' states

    // Returns false, with empty totals, if the tax table or its FUTA wage limit is missing.
    bool FinalizeTotals();
    const std::map<StateType, FUTASUITotals>& GetTotals() const { return m_totals; }

private:
    struct Transaction {
        std::int32_t employee = 0;
        StateType state = 0; // of its state unemployment item
        bool companyPaysSui = false;
        double futaTax = 0;
        double futaWages = 0;
        double totalWages = 0;
        double suiTax = 0;
        double suiWages = 0;
    };

    StateType StateOf(const Transaction& transaction) const;

    std::map<std::int32_t, StateType> m_employeeStates;
    std::map<std::uint32_t, Transaction> m_transactions;
    std::map<StateType, FUTASUITotals> m_totals;
};
