#pragma once
// Paychecks and opening balances as the payroll service takes them. A converter fills one paycheck of the request from
// one transaction, with the elements that the payroll level of the exchange sends.
#include "api.h"
#include "foundation/transfertype.h"
#include "host/corekit/baltype.h"
#include "mapping/uploadlevel.h"

#include <cstdint>
#include <memory>

class CBeginBal;
class CCalcPayItem;
class CCalcPayrollTransaction;
class CPaycheck;
class OEPayCheck;
class OETaxLine;

// Owns neither the paycheck nor the transaction. Its operations answer 0 or a negative code; a paycheck that could not
// be converted as a whole must not be sent.
class PAYROLL_API CVXTransToOfxPayCheck {
public:
    // `status` gets a negative code when a salary line's payroll item has no number at the service; never null.
    CVXTransToOfxPayCheck(OEPayCheck& payCheck, CCalcPayrollTransaction& trans, PayrollServiceTransferType transferType,
                          std::int32_t* status);
    virtual ~CVXTransToOfxPayCheck();
    CVXTransToOfxPayCheck(const CVXTransToOfxPayCheck&) = delete;
    CVXTransToOfxPayCheck& operator=(const CVXTransToOfxPayCheck&) = delete;

    // Everything; called once. A modification represents a paycheck that was sent before.
    virtual std::int32_t Convert(bool isModification);

protected:
    virtual std::int32_t AddLines();
    virtual std::int32_t AddSalaryLines();
    virtual std::int32_t AddHourlyCommissionOrBonusLines();
    virtual std::int32_t AddHourlyCommissionOrBonusLineDetails(CCalcPayItem* line);
    virtual std::int32_t AddAdjustmentLines();
    virtual std::int32_t AddTaxLines();
    virtual std::int32_t AddWorkersCompLines();
    virtual std::unique_ptr<OETaxLine> CalcPayItemToOfxTaxLine(CCalcPayItem* line); // null = it could not be made
    virtual BalType GetPayCheckAmount() = 0;

    std::int32_t* m_pStatus;
    PayrollServiceTransferType m_transferType; // the level follows the exchange under way, not this
    OEPayCheck* m_pOfxPayCheck;
    CCalcPayrollTransaction* m_pTrans;

private:
    void AddHeader();
    bool AddAdjustmentLine(CCalcPayItem* line);
    bool AddTaxLine(CCalcPayItem* line);

    UploadLevel m_level; // asked once for the whole paycheck
};

class PAYROLL_API CPaycheckToOfxPayCheck : public CVXTransToOfxPayCheck {
public:
    CPaycheckToOfxPayCheck(OEPayCheck& payCheck, CPaycheck& paycheck, PayrollServiceTransferType transferType,
                           bool skipDirectDeposit, std::int32_t* status);
    std::int32_t Convert(bool isModification) override;

protected:
    std::int32_t AddLines() override; // direct deposit first
    BalType GetPayCheckAmount() override;
    virtual std::int32_t AddPayCheckInfo();
    virtual std::int32_t AddDirectDepositLines();
    virtual std::int32_t AddPayStubInfo();

    CPaycheck* m_pPaycheck;
    bool m_bSkipDirectDeposit;
};

class PAYROLL_API CBeginBalToOfxPayCheck : public CVXTransToOfxPayCheck {
public:
    CBeginBalToOfxPayCheck(OEPayCheck& payCheck, CBeginBal& beginBal, PayrollServiceTransferType transferType,
                           std::int32_t* status);
    std::int32_t Convert(bool isModification) override;

protected:
    BalType GetPayCheckAmount() override;

    CBeginBal* m_pBeginBal;
};

// The transaction's kind decides; for one that is neither a paycheck nor an opening balance the answer is negative and
// `converter` stays as it is.
PAYROLL_API std::int32_t CreateVXTransToOfxPayCheckConverter(
    OEPayCheck* ofxPayCheck, CCalcPayrollTransaction* trans, std::unique_ptr<CVXTransToOfxPayCheck>& converter,
    PayrollServiceTransferType transferType, bool skipDirectDeposit, std::int32_t* status);
