#pragma once
// What the service takes from the company's bank account for the payroll that it has accepted: the direct deposits, and
// the taxes of a company whose taxes it pays. The company gets a payroll transaction for each pay date.
#include "host/hostbase/dates.h"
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
        std::int64_t deposits = 0;
        Amounts taxes;
        bool isVoid = false;
        DateType32 payDate;
    };

    // `now` is the service's time, in seconds since 1970.
    Withdrawals(Account& account, bool withDeposits, bool withTaxes, std::int64_t now);

    // `withEndedTaxes`: the taxes count even if the tax service has ended since.
    Dues DuesOf(const OEDataObj& paycheck, Judge& judge, bool withEndedTaxes = false) const;
    // For a paycheck that was stored before, adds the difference. Taxes that were withdrawn and are no longer owed, as
    // after a void, are credited: a replacement would pay them again. A void also stops the deposit and credits it if
    // it arrives by 5 pm Pacific time two business days before the pay date. Later the money has left.
    void Add(const OEDataObj& paycheck, const std::string& uniqueId, Judge& judge, const std::optional<Dues>& before);
    void Book();

private:
    struct Day {
        OEPayrollDateTime date;
        OEString bankAccount; // as the company calls it
        Amounts amounts;
    };

    bool CanStopDeposit(DateType32 payDate) const;
    void Add(const OEDataObj& paycheck, std::int64_t item, std::int64_t cents);

    Account& m_account;
    bool m_withDeposits;
    bool m_withTaxes;
    DateType32 m_taxStart; // the first day of the tax service; not valid if it is not known
    DateType32 m_today;    // the service's day ends at 5 pm Pacific time
    std::map<std::string, Day> m_days;
};
