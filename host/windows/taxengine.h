#pragma once
// An external tax engine that the paycheck calculation can be compared with. There is none unless one was set.
#include "host/windows/results.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

enum class TaxParameter : std::int32_t {
    FilingStatus = 2,
    Allowances = 3,
    ExtraTax = 4, // this and the following are in whole dollars
    WageBase = 5,
    YearToDateWageBase = 6,
    YearToDateTax = 7,
};

struct TaxResult {
    bool found = false;
    std::int32_t jurisdiction = 0;
    std::int32_t tax = 0;
    double amount = 0;
};

class TaxEngine {
public:
    virtual ~TaxEngine() = default;

    virtual HRESULT Open(const std::string& database, const std::string&, const std::string&, const std::string&) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT SetPeriodsElapsed(double periods) = 0;
    virtual HRESULT SetPeriodsAYear(double periods) = 0;
    virtual HRESULT SetStateLived(std::int32_t code) = 0;
    virtual HRESULT SetStateWorked(std::int32_t code) = 0;
    virtual HRESULT SetFutaRate(double rate) = 0;
    virtual HRESULT SetCompanyRate(std::int32_t itemType, double rate) = 0; // of payroll item type 8 or 9
    virtual HRESULT SetCheckDate(std::int32_t month, std::int32_t day, std::int32_t year) = 0;

    virtual HRESULT Start(std::int32_t jurisdiction, std::int32_t tax) = 0;
    virtual HRESULT Set(TaxParameter parameter, std::int32_t value) = 0;
    virtual HRESULT End() = 0;
    virtual HRESULT Calculate() = 0;
    virtual HRESULT NextResult(bool first, TaxResult& out) = 0;
    virtual HRESULT GetJurisdictionName(std::int32_t code, std::string& out) = 0;
    virtual HRESULT GetTaxName(std::int32_t code, std::string& out) = 0;
};

HRESULT CreateTaxEngine(TaxEngine*& out); // fails when there is none
void SetTaxEngine(TaxEngine* engine);     // does not take ownership

#pragma GCC visibility pop
