#pragma once
// Converts paychecks and opening balances for the upload. A converter fills one paycheck of the request from one
// transaction, with the elements that the payroll level of the exchange sends.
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

// A converter owns neither the paycheck nor the transaction. Its operations return a negative code on failure; a
// paycheck that could not be converted completely must not be sent.
class PAYROLL_API CVXTransToOfxPayCheck {
public:
    // `status` gets a negative code when a salary line's payroll item has no service ID. It is never null.
    CVXTransToOfxPayCheck(OEPayCheck& payCheck, CCalcPayrollTransaction& trans, PayrollServiceTransferType transferType,
                          std::int32_t* status);
    virtual ~CVXTransToOfxPayCheck();
    CVXTransToOfxPayCheck(const CVXTransToOfxPayCheck&) = delete;
    CVXTransToOfxPayCheck& operator=(const CVXTransToOfxPayCheck&) = delete;

    // Converts the whole paycheck; call it once. `isModification` is set for a paycheck that was sent before.
    virtual std::int32_t Convert(bool isModification);

protected:
    virtual std::int32_t AddLines();
    virtual std::int32_t AddSalaryLines();
    virtual std::int32_t AddHourlyCommissionOrBonusLines();
    virtual std::int32_t AddHourlyCommissionOrBonusLineDetails(CCalcPayItem* line);
    virtual std::int32_t AddAdjustmentLines();
    virtual std::int32_t AddTaxLines();
    virtual std::int32_t AddWorkersCompLines();
    virtual std::unique_ptr<OETaxLine> CalcPayItemToOfxTaxLine(CCalcPayItem* line); // null if it could not be created
    virtual BalType GetPayCheckAmount() = 0;

    std::int32_t* m_pStatus;
    PayrollServiceTransferType m_transferType; // unused: the elements follow the level of the current exchange
    OEPayCheck* m_pOfxPayCheck;
    CCalcPayrollTransaction* m_pTrans;

private:
    void AddHeader();
    bool AddAdjustmentLine(CCalcPayItem* line);
    bool AddTaxLine(CCalcPayItem* line);

    UploadLevel m_level; // read once for the whole paycheck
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

// Creates the converter for the transaction's kind. For anything but a paycheck or an opening balance it returns a
// negative code and leaves `converter` unchanged.
PAYROLL_API std::int32_t CreateVXTransToOfxPayCheckConverter(
    OEPayCheck* ofxPayCheck, CCalcPayrollTransaction* trans, std::unique_ptr<CVXTransToOfxPayCheck>& converter,
    PayrollServiceTransferType transferType, bool skipDirectDeposit, std::int32_t* status);
