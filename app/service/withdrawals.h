#pragma once
// What the service takes from the company's bank account for the payroll that it has accepted: the direct deposits, and
// the taxes of a company whose taxes it pays. The company gets a payroll transaction for each pay date.
#include "host/ofxmodel/datetime.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>

class Account;
class Judge;
class OEDataObj;

class Withdrawals {
public:
    using Amounts = std::map<std::int64_t, std::int64_t>; // cents by payroll item; 0 = the deposits, without one
    struct Dues {
        Amounts deposits, taxes;
    };

    Withdrawals(Account& account, bool withDeposits, bool withTaxes)
        : m_account(account), m_withDeposits(withDeposits), m_withTaxes(withTaxes) {}

    Dues DuesOf(const OEDataObj& paycheck, Judge& judge) const;
    // For a paycheck that was stored before, adds the difference. Taxes that were withdrawn and are no longer owed, as
    // after a void, are credited: a replacement would pay them again. A deposit is not recovered from the employee.
    void Add(const OEDataObj& paycheck, const std::string& uniqueId, Judge& judge, const std::optional<Dues>& before);
    void Book() const;

private:
    struct Day {
        OEPayrollDateTime date;
        OEString bankAccount; // as the company calls it
        Amounts amounts;
    };
    Account& m_account;
    bool m_withDeposits;
    bool m_withTaxes;
    std::map<std::string, Day> m_days;
};
