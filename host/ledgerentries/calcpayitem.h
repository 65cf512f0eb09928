#pragma once
// One payroll item line of a transaction: the item itself plus the line's own values as data members. Transaction
// objects own their lines; callers read and write the members directly.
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

    // Amounts are as booked; for a company-paid pair they are those of the major line.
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
    std::string ddAccountName;   // up to 31 characters
    std::string ddRoutingNumber; // up to 9 characters
    std::string ddAccountNumber; // up to 26 characters
    std::int16_t ddAccountKind = 0;

    // Not stored.
    BalType limit;
    std::uint8_t mark = 0;

    void SetPayItem(const CCPayItem& item);
    void SetCurItem(const CCPayItem& item) { SetPayItem(item); }
    void SetRate(BalType newRate, ChangeCallback* = nullptr); // on a salary line also sets the amount
    void SetDiskIndex(std::int16_t) {}                        // only the application's paycheck editor needs the index
    void SetMemos();                                          // sets the standard memo on a direct-deposit line

    bool AddToGross(const CCPayItem& tax) const { return AffectsTax(tax.GetRecNum()); }
    bool AffectsOnServiceTax() const;
    bool IsReportedTipsForTax(const CCPayItem& tax) const;
    // Sets `tax` to the wages times the line's rate and returns 0. The caller has already capped the wages at the
    // limit.
    std::int32_t CalculateSelfAdjustingTaxWithoutTaxTable(DateType32 quarterEnd, BalType wages, BalType yearToDateWages,
                                                          std::int32_t, BalType& tax) const;

private:
};

#pragma GCC visibility pop
