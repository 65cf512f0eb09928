#pragma once
// One payroll item line of a transaction: the item itself and, in its data members, what the line says about it.
// Transaction objects own their lines; callers read and write the members directly.
#include "host/corekit/timetype.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/smallrecords.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

class CCalcPayItem : public CCPayItem {
public:
    CCalcPayItem() : CCalcPayItem(0) {}
    explicit CCalcPayItem(std::int32_t record, std::int32_t feature = 1) : CCPayItem(record, feature) {}

    // Amounts are as booked; a company-paid pair shows the major line's.
    BalType amount;
    BalType wageBase;
    BalType taxableWages;
    BalType tipsWageBase;
    BalType quantity;
    TimeType hours;
    BalType rate; // on a direct-deposit line the account's amount
    CClass payClass;
    std::string memo;
    CName customerJob;
    CItem serviceItem;
    CWorkersCompCode workersCompCode;
    std::uint8_t expensesByJob = 0;
    BalType ytdBefore;           // year to date before this paycheck
    std::string ddAccountName;   // 31
    std::string ddRoutingNumber; // 9
    std::string ddAccountNumber; // 26
    std::int16_t ddAccountKind = 0;

    // Not stored.
    BalType limit;
    std::uint8_t mark = 0;

    void SetPayItem(const CCPayItem& item);
    void SetCurItem(const CCPayItem& item) { SetPayItem(item); }
    const CCPayItem& GetPayItem() const { return *this; }
    void SetRate(BalType newRate, ChangeCallback* = nullptr);      // on a salary line the amount becomes the rate
    void SetDiskIndex(std::int16_t index) { m_diskIndex = index; } // 3: the employee's stored set-up has the item
    std::int16_t GetDiskIndex() const { return m_diskIndex; }
    void SetMemos(); // the company's memo for direct-deposit lines

    bool AddToGross(const CCPayItem& tax) const { return AffectsTax(tax.GetRecNum()); }
    bool AffectsOnServiceTax() const;
    bool IsReportedTipsForTax(const CCPayItem& tax) const;
    // The wages, which the caller has cut at the limit, times the line's rate; 0 = done.
    std::int32_t CalculateSelfAdjustingTaxWithoutTaxTable(DateType32 quarterEnd, BalType wages, BalType yearToDateWages,
                                                          std::int32_t, BalType& tax) const;

private:
    std::int16_t m_diskIndex = 0;
};

#pragma GCC visibility pop
