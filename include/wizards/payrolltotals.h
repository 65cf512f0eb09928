#pragma once
// The records from which tax forms are filled, each with the sums of one period, and the sorted list that holds them.
// Amounts are dollars, exact to the cent, with the sign of the books: taxes are negative, payments positive.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"
#include "host/hostbase/lists.h"

#include <array>
#include <cstdint>
#include <map>

class PayrollItemInfo;

// Hours by kind. A value below 0 means that the hours were not gathered.
struct HoursTotal {
    double total = -1;
    double regular = -1;
    double overtime = -1;
    double sick = -1;
    double vacation = -1;
};

class PAYROLL_API PayrollTotalsBase {
public:
    PayrollTotalsBase(DateType32 begin, DateType32 end) : m_begin(begin), m_end(end) {}
    virtual ~PayrollTotalsBase() = default;

    // Merges a matching record into this one.
    virtual void Add(const PayrollTotalsBase* another) = 0;
    // Returns -1, 0 or 1 for the order in a list; 1 for null.
    virtual std::int32_t CompareTo(const PayrollTotalsBase* another) const;
    // Whether the other record is to be merged into this one.
    virtual bool Match(const PayrollTotalsBase* another) const;

    bool MatchDate(DateType32 date) const { return m_begin <= date && date <= m_end; }
    const DateType32& GetPeriodBeginDate() const { return m_begin; }
    const DateType32& GetPeriodEndDate() const { return m_end; }

protected:
    PayrollTotalsBase(const PayrollTotalsBase&) = default;
    PayrollTotalsBase& operator=(const PayrollTotalsBase&) = default;

    static std::int32_t Order(std::int64_t a, std::int64_t b) { return a < b ? -1 : a > b ? 1 : 0; }

private:
    DateType32 m_begin;
    DateType32 m_end;
};

// The totals of one payroll item. The item belongs to the accumulator and must outlive the record.
class PAYROLL_API PayItemTotalsBase : public PayrollTotalsBase {
public:
    PayItemTotalsBase(PayrollItemInfo& item, DateType32 begin, DateType32 end)
        : PayrollTotalsBase(begin, end), m_item(&item) {}

    bool Match(const PayrollTotalsBase* another) const override;
    PayrollItemInfo& GetPayItemInfo() const { return *m_item; }

private:
    PayrollItemInfo* m_item;
};

// Pay and federal taxes. A liability holds the employee's and the company's share.
class PAYROLL_API GeneralTotals : public PayrollTotalsBase {
public:
    GeneralTotals(DateType32 begin, DateType32 end) : PayrollTotalsBase(begin, end) {}
    // The totals of one line.
    GeneralTotals(DateType32 begin, DateType32 end, PayItemTypeType type, W2TrackingTypeType tracking, bool adjustGross,
                  bool employeePaid, double amount, double taxableWagesAndTips, double tips, double totalWagesAndTips,
                  DateType32 payPeriodBegin, DateType32 payPeriodEnd);

    void Add(const PayrollTotalsBase* another) override;

    double GetGrossPay() const { return m_amounts[GrossPay]; }
    double GetNetPay() const { return m_amounts[NetPay]; }
    double GetSocSecWages() const { return m_amounts[SocSecWages]; }
    double GetSocSecWagesCompany() const { return m_amounts[SocSecWagesCompany]; }
    double GetSocSecLiab() const { return m_amounts[SocSecLiab]; }
    double GetMedicareWages() const { return m_amounts[MedicareWages]; }
    double GetMedicareLiab() const { return m_amounts[MedicareLiab]; }
    double GetFedWages() const { return m_amounts[FedWages]; }
    double GetFedTaxLiab() const { return m_amounts[FedTaxLiab]; }
    double GetFedTaxWithheld() const { return m_amounts[FedTaxLiab]; }
    double GetTaxableFUTAWages() const { return m_amounts[TaxableFUTAWages]; }
    double GetFUTALiab() const { return m_amounts[FUTALiab]; }
    double GetEIC() const { return m_amounts[EIC]; }
    double GetSocSecTips() const { return m_amounts[SocSecTips]; }
    double GetTotalFUTAWages() const { return m_amounts[TotalFUTAWages]; }
    double GetSocSecWithheld() const { return m_amounts[SocSecWithheld]; }
    double GetMedicareWithheld() const { return m_amounts[MedicareWithheld]; }
    DateType32 GetPayPeriodBeginDate() const { return m_payPeriodBegin; }
    DateType32 GetPayPeriodEndDate() const { return m_payPeriodEnd; }
    double GetW2TrackingTotal(W2TrackingTypeType tracking) const;

private:
    enum Amount : std::uint8_t {
        GrossPay,
        NetPay,
        SocSecWages,
        SocSecWagesCompany,
        SocSecLiab,
        MedicareWages,
        MedicareLiab,
        FedWages,
        FedTaxLiab,
        TaxableFUTAWages,
        FUTALiab,
        EIC,
        SocSecTips,
        TotalFUTAWages,
        SocSecWithheld,
        MedicareWithheld,
        AmountCount,
    };

    void AddFederalTax(W2TrackingTypeType tracking, double amount, double taxable, double tips, double total);
    void AddPay(PayItemTypeType type, bool adjustGross, bool employeePaid, double amount);

    std::array<double, AmountCount> m_amounts{};
    DateType32 m_payPeriodBegin;
    DateType32 m_payPeriodEnd;
    std::map<W2TrackingTypeType, double> m_trackingTotals;
};

// A state or local tax, or an item with the W-2 tracking type "Other".
class PAYROLL_API TaxItemTotals : public PayItemTotalsBase {
public:
    TaxItemTotals(PayrollItemInfo& item, DateType32 begin, DateType32 end) : PayItemTotalsBase(item, begin, end) {}
    // The totals of one line.
    TaxItemTotals(PayrollItemInfo& item, DateType32 begin, DateType32 end, double amount, double taxableWagesAndTips,
                  double totalWagesAndTips, double tips, BalType rate, double hours, DateType32 rateDate,
                  DateType32 payPeriodBegin, DateType32 payPeriodEnd);

    void Add(const PayrollTotalsBase* another) override;
    std::int32_t CompareTo(const PayrollTotalsBase* another) const override;

    double GetTotalWagesAndTips() const { return m_totalWagesAndTips; }
    double GetTaxableWagesAndTips() const { return m_taxableWagesAndTips; }
    double GetTips() const { return m_tips; }
    double GetAmount() const { return m_amount; }
    double GetHours() const { return m_hours; }
    const HoursTotal& GetHoursTotals() const { return m_hoursTotals; }
    void SetHoursTotals(const HoursTotal& hours) { m_hoursTotals = hours; }
    DateType32 GetPayPeriodBeginDate() const { return m_payPeriodBegin; }
    DateType32 GetPayPeriodEndDate() const { return m_payPeriodEnd; }
    // Returns the latest rate of the lines if the tax law allows that, else the item's rate at the end of the period.
    BalType GetRate() const;

private:
    void UpdateTaxRate(BalType rate, DateType32 date);

    double m_totalWagesAndTips = 0;
    double m_taxableWagesAndTips = 0;
    double m_tips = 0;
    double m_amount = 0;
    double m_hours = 0;
    HoursTotal m_hoursTotals;
    DateType32 m_payPeriodBegin;
    DateType32 m_payPeriodEnd;
    DateType32 m_rateDate;
    BalType m_rate;
};

// What was paid of one tax, for one period, on one day.
class PAYROLL_API TaxPaymentTotals : public PayItemTotalsBase {
public:
    TaxPaymentTotals(PayrollItemInfo& item, DateType32 txDate, DateType32 begin, DateType32 end)
        : TaxPaymentTotals(item, 0, txDate, begin, end) {}
    TaxPaymentTotals(PayrollItemInfo& item, double amount, DateType32 txDate, DateType32 begin, DateType32 end)
        : PayItemTotalsBase(item, begin, end), m_txDate(txDate), m_amount(amount) {}

    void Add(const PayrollTotalsBase* another) override;
    std::int32_t CompareTo(const PayrollTotalsBase* another) const override;
    bool Match(const PayrollTotalsBase* another) const override;

    bool MatchTxDate(DateType32 date) const { return m_txDate == date; }
    DateType32 GetTxDate() const { return m_txDate; }
    double GetPaymentAmount() const { return m_amount; }

private:
    DateType32 m_txDate;
    double m_amount;
};

// Records of one class, in the order of their CompareTo. The list owns them.
class PAYROLL_API PayrollTotalsList {
public:
    using Iterator = USortListIterator<PayrollTotalsBase*>;

    PayrollTotalsList();
    ~PayrollTotalsList();
    PayrollTotalsList(const PayrollTotalsList&) = delete;
    PayrollTotalsList& operator=(const PayrollTotalsList&) = delete;

    // Takes ownership of the record: it is merged into the first one that matches, or else inserted.
    void Add(PayrollTotalsBase* record);
    void Clear();

    Iterator* MakeIterator(); // the caller deletes it; null without memory
    auto begin() const { return m_records.begin(); }
    auto end() const { return m_records.end(); }
    std::uint32_t GetTotalsCount() const { return static_cast<std::uint32_t>(m_records.GetCount()); }
    bool IsEmpty() const { return m_records.GetCount() == 0; }

private:
    USortListType<PayrollTotalsBase*> m_records;
};
