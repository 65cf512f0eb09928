#pragma once
// Converts tax liabilities to the disburse advice of a payroll run: for each payroll item on the service, what is owed
// for the run, its quarter and its year. Derived classes supply the amounts.
#include "service/preservicedata.h"

#include <cstdint>
#include <memory>

class CCPayItem;
class OEDisburseAdvice;
class OEPayrollRun;

class CDisburseAdviceGenerator {
public:
    // The amounts of one payroll item.
    struct Periods {
        TaxAmounts current, quarter, year;
    };

    // Fills the run's advice, or attaches a new one to it. Returns false if the advice could not be built completely.
    bool BuildOfxDisburseAdvice(OEPayrollRun& run) const;
    // Returns an advice that belongs to no run yet, or null.
    std::unique_ptr<OEDisburseAdvice> BuildOfxDisburseAdvice() const;

protected:
    ~CDisburseAdviceGenerator() = default;

    virtual std::uint16_t GetTaxPaymentType() const { return 0; }
    virtual std::int32_t GetTaxQuarter() const = 0; // 1 to 4
    virtual Periods GetAmounts(const CCPayItem& item) const = 0;

private:
    bool Fill(OEDisburseAdvice& advice) const;
    bool MakeOfxTaxLiability(const CCPayItem& item, Periods wages, OEDisburseAdvice& advice) const;
};
