#pragma once
// Paychecks and opening balances: transactions whose lines come from payroll items. Their lines are read and changed
// as pay-item lines; a pair of expense and liability line shows as one.
#include "host/postings/transaction.h"

#include <cstdint>
#include <memory>
#include <vector>

#pragma GCC visibility push(default)

// An iterator over some of a transaction's pay-item lines.
class CCalcList {
public:
    CCalcPayItem* First();
    CCalcPayItem* Next(); // null at the end

private:
    friend class CCalcPayrollTransaction;
    std::vector<CCalcPayItem*> m_lines;
    std::size_t m_next = 0;
};

class CCalcPayrollTransaction : public CPayrollTransaction {
public:
    // Kinds of pay-item lines; a line's kind follows its payroll item's type.
    enum : std::int32_t {
        salaryLines = 0,
        hourlyLines = 1,
        taxLines = 6,
        depositLines = 11,
        otherLines = 13,      // additions, deductions, contributions, local taxes
        newHourlyLine = 14,   // only for NewPayLine
        commissionLines = 20, // commissions and bonuses
    };

    ~CCalcPayrollTransaction() override;

    std::int32_t GetNumPayLines(std::int32_t kind);
    CCalcPayItem* GetPayLine(std::int32_t kind, std::int32_t n); // from 0; null past the end
    // Returns null on failure. The new line starts with the transaction's class, and the transaction owns it.
    CCalcPayItem* NewPayLine(std::int32_t kind);
    void RemovePayLines(std::int32_t kind); // pointers to them stay valid
    std::int32_t NumWorkersCompItem();
    CCalcPayItem* GetNthWorkersCompItem(std::int32_t n);
    static constexpr std::int32_t companyTaxList = 9; // the company-paid taxes
    CCalcList& GetCalcList(std::int32_t kind);        // empty for any kind but companyTaxList

    // Returns the part of the pay that is subject to that tax.
    BalType GetIncomeSubjectToTax(const CCalcPayItem& tax, std::int32_t mode = 2);
    virtual BalType GetNetAmount() = 0; // the amount with the sign that the payroll service uses

    DateType32 GetPayPeriodBegin() const { return Head().payPeriodBegin; }
    std::int32_t SetPayPeriodBegin(DateType32 date);
    DateType32 GetPayPeriodEnd() const { return Head().payPeriodEnd; }
    std::int32_t SetPayPeriodEnd(DateType32 date);
    std::int32_t SetPayee(const CName& payee) override; // sets it on every line

    BalType salaryTotal;

protected:
    CCalcPayrollTransaction(std::unique_ptr<TXNConfirm> confirm, TViewType view);
    void Loaded(bool asStored) override;
    void ApplyChanges() override;
    bool Prepare() override;

private:
    struct PayLine;
    // Returns the lines, reading them on first use. Lines that others deleted move to m_removed, so pointers stay
    // valid.
    std::vector<std::unique_ptr<PayLine>>& Lines();
    template <class Test>
    std::vector<CCalcPayItem*> Select(Test test);
    void ReadLines();
    PayLine* OwnerOf(std::uint32_t key) const;
    PayLine* FirstHalfOf(const TargType& minor) const;
    void Book(PayLine& line);
    void FillYearToDate();

    std::vector<std::unique_ptr<PayLine>> m_lines, m_removed;
    bool m_read = false;
    CCalcList m_list;
};

class CPaycheck : public CCalcPayrollTransaction {
public:
    static std::int32_t Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                               std::unique_ptr<CPaycheck>& out, std::int32_t feature = 1);
    static void GetClassNameA(char (&name)[112]);
    std::int32_t IsClass(const char* name) const override;
    BalType GetNetAmount() override { return -GetAmount(); }

    TimeType GetSickHoursAccrued() const { return Head().sickAccrued; }
    std::int32_t SetSickHoursAccrued(TimeType hours);
    TimeType GetVacationHoursAccrued() const { return Head().vacationAccrued; }
    std::int32_t SetVacationHoursAccrued(TimeType hours);
    std::int32_t SetFromCancelledRun(bool cancelled);

protected:
    bool Accepts(const TransRecord& head) const override;

private:
    friend class CTransaction;
    explicit CPaycheck(std::unique_ptr<TXNConfirm> confirm);
};

class CBeginBal : public CCalcPayrollTransaction {
public:
    static std::int32_t Create(std::uint32_t trans, std::unique_ptr<TXNConfirm> confirm,
                               std::unique_ptr<CBeginBal>& out, std::int32_t feature = 1);
    static void GetClassNameA(char (&name)[112]);
    std::int32_t IsClass(const char* name) const override;
    BalType GetNetAmount() override { return GetAmount(); }

    bool IsMarkingExempt() const { return Head().markingExempt; }
    std::int32_t SetAccountNotFound(bool missing);

protected:
    bool Accepts(const TransRecord& head) const override;

private:
    friend class CTransaction;
    explicit CBeginBal(std::unique_ptr<TXNConfirm> confirm);
};

#pragma GCC visibility pop
