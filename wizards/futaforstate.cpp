#include "wizards/futaforstate.h"

#include "host/corekit/log.h"
#include "host/ledgerentries/payitem.h"
#include "host/wagecalc/taxtable.h"
#include "wizards/dollarsum.h"

#include <algorithm>
#include <utility>

namespace {

// An employee's wages so far.
class RunningWages {
public:
    // Adds a transaction and returns its credit wages. Each step is rounded, because a binary error would decide the
    // comparison of two equal amounts.
    double Add(double suiWages, double futaWages, double limit) {
        const double carry = std::max(0.0, RoundToCent(m_futaWages - m_creditWages));
        const double excess = std::max(0.0, RoundToCent(m_creditWages + suiWages - limit));
        double credit = RoundToCent(suiWages - std::min(suiWages, excess));
        if (credit > RoundToCent(futaWages + carry)) AddDollars(credit, carry);
        AddDollars(m_futaWages, futaWages);
        AddDollars(m_creditWages, credit);
        return credit;
    }

private:
    double m_futaWages = 0;
    double m_creditWages = 0;
};

} // namespace

void FutaForStateAccumulator::SetFuta(std::uint32_t transaction, std::int32_t employee, double tax, double wages) {
    Transaction& record = m_transactions[transaction];
    record.employee = employee;
    record.futaTax = tax;
    record.futaWages = wages;
}

void FutaForStateAccumulator::AddStateUnemployment(std::uint32_t transaction, std::int32_t employee, StateType state,
                                                   bool companyPaid, double tax, double wages, double totalWages) {
    Transaction& record = m_transactions[transaction];
    if (record.companyPaysSui && !companyPaid) return;
    if (companyPaid && !std::exchange(record.companyPaysSui, true))
        record.totalWages = record.suiTax = record.suiWages = 0;
    record.employee = employee;
    record.state = state;
    AddDollars(record.suiTax, tax);
    AddDollars(record.suiWages, wages);
    AddDollars(record.totalWages, totalWages);
}

void FutaForStateAccumulator::Clear() {
    m_transactions.clear();
    m_totals.clear();
}

FutaForStateAccumulator::StateType FutaForStateAccumulator::StateOf(const Transaction& transaction) const {
    if (transaction.state != 0) return transaction.state;
    const auto lived = m_employeeStates.find(transaction.employee);
    return lived == m_employeeStates.end() ? 0 : lived->second;
}

bool FutaForStateAccumulator::FinalizeTotals() {
    m_totals.clear();
    if (m_transactions.empty()) {
        Log::Warning("TransID to FUTA map is empty!");
        return true;
    }
    const CTaxTable* table = CTaxTable::GetTaxTable();
    BalType limit;
    if (!table || !table->GetLimit(FutaWithoutCreditLaw, limit)) return false;

    std::map<std::int32_t, RunningWages> employees;
    for (const auto& [number, record] : m_transactions) {
        if (record.suiWages <= 0 || record.employee == 0) continue;
        const double credit = employees[record.employee].Add(record.suiWages, record.futaWages, Bal2Double(limit));
        FUTASUITotals& totals = m_totals[StateOf(record)];
        totals.futaTax = record.futaTax;
        totals.futaWages = record.futaWages;
        AddDollars(totals.totalWages, record.totalWages);
        AddDollars(totals.suiTax, record.suiTax);
        AddDollars(totals.suiCreditWages, credit);
    }
    return true;
}
