#include "mapping/cvxtoofx.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/ofxmodel/objects.h"
#include "host/postings/paycheck.h"
#include "host/wagecalc/paystub.h"
#include "host/wagecalc/yeartodate.h"
#include "host/windows/results.h"
#include "mapping/fieldwriter.h"
#include "mapping/paidemployee.h"
#include "mapping/paystubinfo.h"
#include "mapping/pscpchk.h"
#include "service/servicestates.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

using Trans = CCalcPayrollTransaction;

std::vector<CCalcPayItem*> LinesOf(Trans& trans, std::int32_t kind) {
    std::vector<CCalcPayItem*> lines(static_cast<std::size_t>(trans.GetNumPayLines(kind)));
    std::int32_t n = 0;
    for (CCalcPayItem*& line : lines) line = trans.GetPayLine(kind, n++);
    return lines;
}

template <class Line>
void WriteItemAndAmount(const FieldWriter<Line>& write, const CCalcPayItem& line) {
    write.template Amount<&Line::SetAmount>(line.amount);
    write.template Text<&Line::SetPayrollItemID>(line.GetPayrollServiceID());
}

// A download subtracts the line's amount again, so other lines of the same item don't count.
template <class Line>
void WriteYearToDate(const FieldWriter<Line>& write, const CCalcPayItem& line, Trans& trans) {
    write.template Amount<&Line::SetYtdAmount>([&] { return BalAdd(line.amount, YearToDateBefore(trans, line)); });
}

template <class Line>
void WriteWork(const FieldWriter<Line>& write, const CCalcPayItem& line) {
    write.template Hours<&Line::SetHours>(line.hours);
    write.template Name<&Line::SetClass>(line.payClass);
    write.template Name<&Line::SetJobName>(line.customerJob);
    write.template Name<&Line::SetServiceItem>(line.serviceItem);
    write.template Name<&Line::SetWCCodeName>(line.workersCompCode);
}

} // namespace

CVXTransToOfxPayCheck::CVXTransToOfxPayCheck(OEPayCheck& payCheck, CCalcPayrollTransaction& trans,
                                             PayrollServiceTransferType transferType, std::int32_t* status)
    : m_pStatus(status), m_transferType(transferType), m_pOfxPayCheck(&payCheck), m_pTrans(&trans) {}

CVXTransToOfxPayCheck::~CVXTransToOfxPayCheck() = default;

std::int32_t CVXTransToOfxPayCheck::Convert(bool isModification) {
    AddHeader();
    // The service keeps the parts of a paycheck that it has, unless the upload is to bring the whole paycheck again.
    if (isModification && !GetPPayrollDynPrefs()->GetWendraSendFullPaycheckMods()) return 0;
    const FieldWriter write(*m_pOfxPayCheck);
    write.Date<&OEPayCheck::SetDateTx>(m_pTrans->GetDate());
    write.Amount<&OEPayCheck::SetAmount>(GetPayCheckAmount());
    write.Flag<&OEPayCheck::SetOnService>(m_pTrans->GetOnService());
    return std::min(AddLines(), S_OK);
}

void CVXTransToOfxPayCheck::AddHeader() {
    Trans& trans = *m_pTrans;
    const FieldWriter write(*m_pOfxPayCheck);
    write.Text<&OEPayCheck::SetPayCheckID>(trans.GetPayrollServiceID());
    write.Text<&OEPayCheck::SetVXUniqueID>(trans.GetListID());
    write.Text<&OEPayCheck::SetCreateTimeStamp>(trans.GetTimeStamp());
    write.Text<&OEPayCheck::SetModTimeStamp>(trans.GetModTime());
    write.Flag<&OEPayCheck::SetVoid>(trans.IsVoid());
    write.Date<&OEPayCheck::SetDatePayPeriodBegin>(trans.GetPayPeriodBegin());
    write.Date<&OEPayCheck::SetDatePayPeriodEnd>(trans.GetPayPeriodEnd());
    write.Name<&OEPayCheck::SetClass>([&] { return CommonClass(trans); });
    write.Name<&OEPayCheck::SetAccountName>([&] { return trans.GetAccount(); });
    const PaidEmployee employee = PaidEmployeeOf(trans);
    write.Text<&OEPayCheck::SetEmployeeID>(employee.serviceId);
    write.Text<&OEPayCheck::SetEmployeeName>(employee.name);
    write.Number<&OEPayCheck::SetCleared>(trans.GetAccountLine().GetCleared());
    write.Text<&OEPayCheck::SetMemo>(trans.GetMemo());
}

std::int32_t CVXTransToOfxPayCheck::AddLines() {
    if (!m_level.Lists(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCPAYCHKLINES)) return 0;
    std::int32_t result = AddSalaryLines();
    if (result >= 0) result = AddHourlyCommissionOrBonusLines();
    if (result >= 0) result = AddAdjustmentLines();
    if (result >= 0) result = AddTaxLines();
    if (result >= 0) result = AddWorkersCompLines();
    return result;
}

std::int32_t CVXTransToOfxPayCheck::AddSalaryLines() {
    for (CCalcPayItem* const line : LinesOf(*m_pTrans, Trans::salaryLines)) {
        line->mark = 1;
        auto salaryLine = NEW_OFX(SalaryLine);
        if (!salaryLine) return E_FAIL;
        const FieldWriter write(*salaryLine);
        WriteItemAndAmount(write, *line);
        if (salaryLine->GetPayrollItemID() == "0") {
            Log::Error("PS_ERROR: Invalid Salary item on Paycheck with Payroll Service ID %u\n",
                       m_pTrans->GetPayrollServiceID());
            return *m_pStatus = E_FAIL;
        }
        WriteYearToDate(write, *line, *m_pTrans);
        WriteWork(write, *line);
        FieldWriter(*m_pOfxPayCheck).Child<&OEPayCheck::AppendSalaryLine>(std::move(salaryLine));
    }
    return 0;
}

std::int32_t CVXTransToOfxPayCheck::AddHourlyCommissionOrBonusLines() {
    for (const std::int32_t kind : {Trans::hourlyLines, Trans::commissionLines}) {
        for (CCalcPayItem* const line : LinesOf(*m_pTrans, kind)) {
            if (AddHourlyCommissionOrBonusLineDetails(line) < 0) return E_FAIL;
        }
    }
    return 0;
}

std::int32_t CVXTransToOfxPayCheck::AddHourlyCommissionOrBonusLineDetails(CCalcPayItem* line) {
    line->mark = 1;
    auto hourlyWageLine = NEW_OFX(HourlyWageLine);
    if (!hourlyWageLine) return E_FAIL;
    const FieldWriter write(*hourlyWageLine);
    WriteItemAndAmount(write, *line);
    WriteYearToDate(write, *line, *m_pTrans);
    write.Amount<&OEHourlyWageLine::SetRate>(line->rate);
    WriteWork(write, *line);
    FieldWriter(*m_pOfxPayCheck).Child<&OEPayCheck::AppendHourlyWageLine>(std::move(hourlyWageLine));
    return 0;
}

std::int32_t CVXTransToOfxPayCheck::AddAdjustmentLines() {
    for (CCalcPayItem* const line : LinesOf(*m_pTrans, Trans::otherLines)) {
        if (!line->IsLocalTax() && !AddAdjustmentLine(line)) return E_FAIL;
    }
    return S_FALSE;
}

std::int32_t CVXTransToOfxPayCheck::AddTaxLines() {
    for (CCalcPayItem* const line : LinesOf(*m_pTrans, Trans::taxLines)) {
        if (!AddTaxLine(line)) return E_FAIL;
    }
    for (CCalcPayItem* const line : LinesOf(*m_pTrans, Trans::otherLines)) {
        if (line->IsLocalTax() && !AddTaxLine(line)) return E_FAIL;
    }
    return S_FALSE;
}

std::int32_t CVXTransToOfxPayCheck::AddWorkersCompLines() {
    for (std::int32_t n = 0, count = m_pTrans->NumWorkersCompItem(); n < count; ++n) {
        CCalcPayItem* const line = m_pTrans->GetNthWorkersCompItem(n);
        if (!line->IsLocalTax() && !AddAdjustmentLine(line)) return E_FAIL;
    }
    return S_FALSE;
}

bool CVXTransToOfxPayCheck::AddAdjustmentLine(CCalcPayItem* line) {
    line->mark = 1;
    auto adjustmentLine = NEW_OFX(AdjustmentLine);
    if (!adjustmentLine) return false;
    const FieldWriter write(*adjustmentLine);
    WriteItemAndAmount(write, *line);
    WriteYearToDate(write, *line, *m_pTrans);
    write.Amount<&OEAdjustmentLine::SetRate>(line->rate);
    write.Amount<&OEAdjustmentLine::SetQuantity>(line->quantity);
    write.Flag<&OEAdjustmentLine::SetExpensesByJob>(line->expensesByJob);
    FieldWriter(*m_pOfxPayCheck).Child<&OEPayCheck::AppendAdjustmentLine>(std::move(adjustmentLine));
    return true;
}

bool CVXTransToOfxPayCheck::AddTaxLine(CCalcPayItem* line) {
    std::unique_ptr<OETaxLine> pOfxTaxLine = CalcPayItemToOfxTaxLine(line);
    if (!pOfxTaxLine) {
        Log::CheckFailed("pOfxTaxLine");
        return false;
    }
    FieldWriter(*m_pOfxPayCheck).Child<&OEPayCheck::AppendTaxLine>(std::move(pOfxTaxLine));
    return true;
}

std::unique_ptr<OETaxLine> CVXTransToOfxPayCheck::CalcPayItemToOfxTaxLine(CCalcPayItem* line) {
    line->mark = 1;
    auto taxLine = NEW_OFX(TaxLine);
    if (!taxLine) return nullptr;
    const FieldWriter write(*taxLine);
    // In the order of the tags. An upload has so many tax lines that moving values to make room for another costs time.
    WriteItemAndAmount(write, *line);
    write.Amount<&OETaxLine::SetTaxableWages>(line->taxableWages);
    write.Amount<&OETaxLine::SetTipsWageBase>(line->tipsWageBase);
    write.Amount<&OETaxLine::SetWageBase>(line->wageBase);
    WriteYearToDate(write, *line, *m_pTrans);
    return taxLine;
}

// --- paychecks

CPaycheckToOfxPayCheck::CPaycheckToOfxPayCheck(OEPayCheck& payCheck, CPaycheck& paycheck,
                                               PayrollServiceTransferType transferType, bool skipDirectDeposit,
                                               std::int32_t* status)
    : CVXTransToOfxPayCheck(payCheck, paycheck, transferType, status),
      m_pPaycheck(&paycheck),
      m_bSkipDirectDeposit(skipDirectDeposit) {}

std::int32_t CPaycheckToOfxPayCheck::Convert(bool isModification) {
    FieldWriter(*m_pOfxPayCheck).Number<&OEPayCheck::SetPayCheckType>(OERegularPayCheck);
    // The header comes first: once the paycheck has read its lines, it checks them for changes at every access.
    std::int32_t result = CVXTransToOfxPayCheck::Convert(isModification);
    if (result >= 0) result = AddPayCheckInfo();
    if (result >= 0) result = AddPayStubInfo();
    return result;
}

BalType CPaycheckToOfxPayCheck::GetPayCheckAmount() { return -m_pPaycheck->GetAmount(); }

std::int32_t CPaycheckToOfxPayCheck::AddLines() {
    const std::int32_t result = DirectDepositIsInUse() ? AddDirectDepositLines() : 0;
    return result < 0 ? result : CVXTransToOfxPayCheck::AddLines();
}

std::int32_t CPaycheckToOfxPayCheck::AddPayCheckInfo() {
    auto payCheckInfo = NEW_OFX(PayCheckInfo);
    if (!payCheckInfo) return E_FAIL;
    const FieldWriter write(*payCheckInfo);
    write.Hours<&OEPayCheckInfo::SetSickHoursAccrued>(m_pPaycheck->GetSickHoursAccrued());
    write.Hours<&OEPayCheckInfo::SetVacationHoursAccrued>(m_pPaycheck->GetVacationHoursAccrued());
    const bool toPrint = m_pPaycheck->GetToBePrinted();
    write.Text<&OEPayCheckInfo::SetCheckNumber>(toPrint ? ofxToBePrinted : m_pPaycheck->GetDocument());
    write.Flag<&OEPayCheckInfo::SetProrate>([&] {
        CCalcList& taxes = m_pPaycheck->GetCalcList(CPaycheck::companyTaxList);
        const CCalcPayItem* tax = taxes.First();
        while (tax && !tax->expensesByJob) tax = taxes.Next();
        return tax != nullptr;
    });
    FieldWriter(*m_pOfxPayCheck).Child<&OEPayCheck::SetPayCheckInfo>(std::move(payCheckInfo));
    return 0;
}

std::int32_t CPaycheckToOfxPayCheck::AddDirectDepositLines() {
    if (m_bSkipDirectDeposit) return 0;
    for (CCalcPayItem* const line : LinesOf(*m_pTrans, Trans::depositLines)) {
        line->mark = 1;
        auto directDepositLine = NEW_OFX(DirectDepositLine);
        if (!directDepositLine) return E_FAIL;
        const FieldWriter write(*directDepositLine);
        WriteItemAndAmount(write, *line);
        const auto account = [&] {
            return VXDirectDepositAccountInfoToOfx(
                line->rate, line->ddAccountName, line->ddRoutingNumber, line->ddAccountNumber, line->ddAccountKind);
        };
        // A deposit without its account could not be paid.
        if (!write.Child<&OEDirectDepositLine::SetDirectDepositAccount>(account)) return E_FAIL;
        FieldWriter(*m_pOfxPayCheck).Child<&OEPayCheck::AppendDirectDepositLine>(std::move(directDepositLine));
    }
    return S_FALSE;
}

std::int32_t CPaycheckToOfxPayCheck::AddPayStubInfo() {
    const FieldWriter write(*m_pOfxPayCheck);
    if (!write.Sends<&OEPayCheck::SetPayStubInfo>()) return 0;
    const EmployeeManagement::ExportablePaystubImpl paystub(m_pPaycheck);
    if (!paystub.IsValid()) return 0;
    // The text includes its own end tag.
    const std::string text = "\n" + PaystubInfoBuilder(&paystub).Build(true).str() + "</I.PAYSTUBINFO>";
    write.Text<&OEPayCheck::SetPayStubInfo>(text);
    return 0;
}

// --- opening balances

CBeginBalToOfxPayCheck::CBeginBalToOfxPayCheck(OEPayCheck& payCheck, CBeginBal& beginBal,
                                               PayrollServiceTransferType transferType, std::int32_t* status)
    : CVXTransToOfxPayCheck(payCheck, beginBal, transferType, status), m_pBeginBal(&beginBal) {}

std::int32_t CBeginBalToOfxPayCheck::Convert(bool isModification) {
    FieldWriter(*m_pOfxPayCheck).Number<&OEPayCheck::SetPayCheckType>(OEOpeningBalancePayCheck);
    return CVXTransToOfxPayCheck::Convert(isModification);
}

BalType CBeginBalToOfxPayCheck::GetPayCheckAmount() { return m_pBeginBal->GetAmount(); }

std::int32_t CreateVXTransToOfxPayCheckConverter(
    OEPayCheck* ofxPayCheck, CCalcPayrollTransaction* trans, std::unique_ptr<CVXTransToOfxPayCheck>& converter,
    PayrollServiceTransferType transferType, bool skipDirectDeposit, std::int32_t* status) {
    if (!trans) return E_FAIL;
    char name[112];
    CPaycheck::GetClassNameA(name);
    if (const std::int32_t result = trans->IsClass(name); result >= 0) {
        auto& paycheck = static_cast<CPaycheck&>(*trans);
        converter =
            std::make_unique<CPaycheckToOfxPayCheck>(*ofxPayCheck, paycheck, transferType, skipDirectDeposit, status);
        return result;
    }
    CBeginBal::GetClassNameA(name);
    const std::int32_t result = trans->IsClass(name);
    if (result >= 0) {
        auto& balance = static_cast<CBeginBal&>(*trans);
        converter = std::make_unique<CBeginBalToOfxPayCheck>(*ofxPayCheck, balance, transferType, status);
    }
    return result;
}
