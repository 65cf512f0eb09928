#pragma once
// A payroll item as the totals see it: the host's record, with the properties that are needed for every line.
#include "api.h"
#include "host/ledgerentries/payitem.h"

#include <cstdint>
#include <map>

class CPayrollEmployee;

class PAYROLL_API PayrollItemInfo : public CCPayItem {
public:
    explicit PayrollItemInfo(std::int32_t record);

    bool IsWageItem() const { return m_wageItem; }
    bool IsStateOrLocalTaxItem() const { return m_stateOrLocalTax; }
    bool IsEmployeePaidTax() const { return m_employeePaidTax; }
    bool IsQSATax() const { return IsQuarterlySelfAdjustingTax(); }
    // The item's tax law. Items without a law of their own get a number from 887 up, by their W-2 tracking and type.
    std::int32_t GetTaxTableLawID() const { return m_lawId; }
    VxEnumerations::StateType GetState() const { return m_state; } // 0 unless it is a state or local tax
    VxEnumerations::SpecialPayItemType GetSpecialPayItemType() const { return GetSpecial(); }

    Util::TString GetPaymentFrequency() const { return GetPaymentTemplate().GetRulesFrequencyID(); }
    Util::TString GetPrintOnW2As(const CPayrollEmployee& employee) const;
    BalType GetTaxRateAsOfDate(DateType32 date) const;
    bool Match(const PayrollItemInfo& other) const { return *this == other; }

private:
    bool m_wageItem;
    bool m_stateOrLocalTax;
    bool m_employeePaidTax;
    std::int32_t m_lawId;
    VxEnumerations::StateType m_state = 0;
    mutable std::map<std::uint32_t, BalType> m_rates; // by tax date
};

// The host's callback for PayrollTotalsAccumulator::ProcessPayItemInfoCache.
class PAYROLL_API PayrollItemInfoProcessor {
public:
    virtual void Process(PayrollItemInfo* item) = 0;

protected:
    ~PayrollItemInfoProcessor() = default;
};
