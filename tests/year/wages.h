#pragma once
// The test's own record of a company's wages, and the taxes that follow from them. It uses no payroll code of the
// library, the host layer or the program, so it shows a fault that the company file and the service have in common.
#include "host/hostbase/dates.h"
#include "tests/fixture/randomyear.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

struct Tax {
    const char* item;
    const char* row; // its name in the output of "totals"
    const char* agency;
    std::int64_t millionths;
    bool withheld;
    bool byQuarter;         // rounded on the quarter's wages so far, not on each paycheck
    std::int64_t limit = 0; // of a year's wages; 0 for none
};

// The shipped tax table.
inline constexpr Tax taxes[] = {
    {"Federal Withholding", "Federal income tax", "US", 112'000, true, false},
    {"Social Security Employee", "Social Security, withheld", "US", 62'000, true, true, 168'600'00},
    {"Social Security Company", "Social Security, company", "US", 62'000, false, true, 168'600'00},
    {"Medicare Employee", "Medicare, withheld", "US", 14'500, true, true},
    {"Medicare Company", "Medicare, company", "US", 14'500, false, true},
    {"Federal Unemployment", "Federal unemployment", "US", 6'000, false, true, 7'000'00},
    {"NY - Withholding", "NY - Withholding", "NY", 48'000, true, false},
    {"NY - Disability", "NY - Disability", "NY", 5'000, true, true},
    {"NY - Unemployment Company", "NY - Unemployment Company", "NY", 41'000, false, true, 12'500'00},
    {"NY - City Resident", "NY - City Resident", "NY", 31'000, true, false},
    {"NY - Commuter District", "NY - Commuter District", "NY", 3'400, false, false},
};

const Tax* FindTax(const std::string& item); // null for another payroll item

using ByName = std::map<std::string, std::int64_t>; // cents

// These add to an employee's figures and to those of all employees.
void AddPay(Figures& figures, const std::string& employee, const std::string& row, std::int64_t cents);
void AddTax(Figures& figures, const std::string& employee, const Tax& tax, std::int64_t cents); // lowers the net pay

class Wages {
public:
    struct Paycheck {
        std::string employee;
        DateType32 date;
        std::int64_t gross = 0;
        std::int64_t deductions = 0;
    };
    struct Adjustment {
        std::string employee;
        DateType32 date;
        std::string item;
        std::int64_t cents = 0;
    };

    void Add(const Paycheck& paycheck) { m_paychecks.push_back(paycheck); } // in the order of their dates
    void Add(const Adjustment& adjustment) { m_adjustments.push_back(adjustment); }
    void PayEverybodyAgain(DateType32 date); // as on their last paycheck
    void Void(const std::string& employee, DateType32 date);
    void ChangeRate(const std::string& item, DateType32 firstDayOfQuarter, std::int64_t millionths);

    DateType32 LastPayDate() const { return m_paychecks.back().date; }
    // Gross pay, net pay and taxes. The dates must be in the year of the first paycheck.
    Figures Between(DateType32 first, DateType32 last) const;
    ByName TaxesBetween(DateType32 first, DateType32 last) const; // by payroll item

private:
    struct RateChange {
        std::string item;
        DateType32 first;
        std::int64_t millionths = 0;
    };
    std::int64_t RateOf(const Tax& tax, DateType32 date) const; // in millionths

    std::vector<RateChange> m_rateChanges;
    std::vector<Paycheck> m_paychecks;
    std::vector<Adjustment> m_adjustments;
};
