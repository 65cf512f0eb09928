#pragma once
// What the service takes from the company's bank account for the payroll that it has accepted: the direct deposits, and
// the taxes of a company whose taxes it pays. The company gets a payroll transaction for each pay date.
#include "host/ofxmodel/datetime.h"

#include <cstdint>
#include <map>
#include <string>

class Account;
class Judge;
class OEDataObj;

class Withdrawals {
public:
    using Dues = std::map<std::int64_t, std::int64_t>; // cents by payroll item; 0 = the deposits, without one

    Withdrawals(bool withDeposits, bool withTaxes) : m_withDeposits(withDeposits), m_withTaxes(withTaxes) {}

    Dues DuesOf(const OEDataObj& paycheck, Judge& judge) const;
    // For a paycheck that was stored before, adds only increases. Decreases are refunded later, by other means.
    void Add(const OEDataObj& paycheck, Judge& judge, const Dues& before);
    void Book(Account& account) const;

private:
    struct Day {
        OEPayrollDateTime date;
        OEString bankAccount; // as the company calls it
        Dues dues;
    };
    bool m_withDeposits;
    bool m_withTaxes;
    std::map<std::string, Day> m_days;
};
