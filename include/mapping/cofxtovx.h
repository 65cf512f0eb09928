#pragma once
// Converts downloaded paychecks and opening balances. A converter writes one paycheck of the service into one
// transaction. A new transaction gets everything; a stored one keeps its payee, dates and lines, and takes only class,
// account, memo, check number and void flag.
#include "api.h"

#include <cstdint>
#include <memory>

class CCalcPayItem;
class CCalcPayrollTransaction;
class OEAdjustmentLine;
class OEDirectDepositLine;
class OEHourlyWageLine;
class OEPayCheck;
class OESalaryLine;
class OETaxLine;

// A converter doesn't own the paycheck; copies share the transaction. Its operations return a negative code on failure.
// Names are looked up in the dictionaries of namedictionaries.h.
class PAYROLL_API COFXPayCheckToVXTrans {
public:
    COFXPayCheckToVXTrans(const COFXPayCheckToVXTrans&) = default;
    COFXPayCheckToVXTrans& operator=(const COFXPayCheckToVXTrans&) = default;
    virtual ~COFXPayCheckToVXTrans();

    // Stores the transaction and raises the next paycheck ID, or stores nothing. Call it once.
    virtual std::int32_t Convert();

protected:
    explicit COFXPayCheckToVXTrans(const OEPayCheck* payCheck) : m_pOfxPayCheck(payCheck) {}

    virtual std::int32_t FillVXTrans();
    virtual std::int32_t LoadVXTrans(); // the parts that only a new transaction gets
    virtual std::int32_t OfxPayCheckInfoFillVXTrans();
    virtual std::int32_t FillInOfxPayItem();
    virtual std::int32_t SetupOfxSalary();
    virtual std::int32_t SetupOfxHourly();
    virtual std::int32_t SetupOfxCustom();
    virtual std::int32_t SetupOfxTax();
    virtual std::int32_t VerifyOFXAmount();
    virtual void SetupOfxIncomeSubjectToTax();
    virtual std::int32_t OfxSalaryLineToVXCalcPayItem(const OESalaryLine* from, CCalcPayItem* line);
    virtual std::int32_t OfxHourlyLineToVXCalcPayItem(const OEHourlyWageLine* from, CCalcPayItem* line);
    virtual std::int32_t OfxAdjustmentLineToCalcPayItem(const OEAdjustmentLine* from, CCalcPayItem* line);
    virtual std::int32_t OfxTaxLineToCalcPayItem(const OETaxLine* from, CCalcPayItem* line);
    virtual std::int32_t OfxLocalTaxLineToCalcPayItem(const OETaxLine* from, CCalcPayItem* line); // for derived classes

    const OEPayCheck* m_pOfxPayCheck;
    std::shared_ptr<CCalcPayrollTransaction> m_pTrans; // null if it could not be loaded
};

// For both classes, record 0 starts a new transaction.
class PAYROLL_API COFXPayCheckToCPaycheck : public COFXPayCheckToVXTrans {
public:
    COFXPayCheckToCPaycheck(const OEPayCheck* payCheck, std::uint32_t record);
    // Succeeds without storing a new paycheck if the payroll level of the exchange takes none.
    std::int32_t Convert() override;

protected:
    std::int32_t LoadVXTrans() override;
    std::int32_t FillInOfxPayItem() override; // direct deposit first
    virtual std::int32_t SetupOfxDirectDeposit();
    std::int32_t AddOmittedDeposit();
    virtual std::int32_t OfxDirectDepositLineToCalcPayItem(const OEDirectDepositLine* from, CCalcPayItem* line);
};

class PAYROLL_API COFXPayCheckToCBeginBal : public COFXPayCheckToVXTrans {
public:
    COFXPayCheckToCBeginBal(const OEPayCheck* payCheck, std::uint32_t record);

protected:
    std::int32_t LoadVXTrans() override;
};
