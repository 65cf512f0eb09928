/*
 * Keeps three separate expense records in memory, each with a flag, an amount and a description.
 * The setters store what they are given and check nothing, and no field affects another. A caller
 * therefore sets the flag as well as the amount, and a reader looks at the flag to tell whether
 * the expense was recorded.
 */
#pragma once
// The penalties, interest and other expenses that a host records with a tax payment or filing.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"

#include <utility>

class PAYROLL_API EFPTogetherExpensesData {
public:
    // Assigning a new object restores the defaults of all three records, so a field added later is
    // cleared too if it has an initializer.
    void ClearData() { *this = {}; }

    bool GetPenaltiesExists() const { return m_penalties.exists; }
    void SetPenaltiesExists(bool exists) { m_penalties.exists = exists; }
    BalType GetPenaltiesValue() const { return m_penalties.value; }
    void SetPenaltiesValue(BalType value) { m_penalties.value = value; }
    Util::TString GetPenaltiesDesc() const { return m_penalties.description; }
    // The text is taken by value and moved in, so the caller's own copy is independent.
    void SetPenaltiesDesc(Util::TString description) { m_penalties.description = std::move(description); }

    bool GetInterestExists() const { return m_interest.exists; }
    void SetInterestExists(bool exists) { m_interest.exists = exists; }
    BalType GetInterestValue() const { return m_interest.value; }
    void SetInterestValue(BalType value) { m_interest.value = value; }
    Util::TString GetInterestDesc() const { return m_interest.description; }
    void SetInterestDesc(Util::TString description) { m_interest.description = std::move(description); }

    bool GetOtherExists() const { return m_other.exists; }
    void SetOtherExists(bool exists) { m_other.exists = exists; }
    BalType GetOtherValue() const { return m_other.value; }
    void SetOtherValue(BalType value) { m_other.value = value; }
    Util::TString GetOtherDesc() const { return m_other.description; }
    void SetOtherDesc(Util::TString description) { m_other.description = std::move(description); }

private:
    struct Expense {
        bool exists = false;
        // An unset amount is refBalEmptyDollar, also after ClearData.
        BalType value = refBalEmptyDollar;
        Util::TString description;
    };

    Expense m_penalties;
    Expense m_interest;
    Expense m_other;
};
