#include "wizards/taxformreconciler.h"

#include "host/commandhub/runner.h"
#include "host/corekit/log.h"
#include "host/hostbase/errors.h"
#include "host/ledgerentries/payitem.h"
#include "updates/payrollsetuplauncher.h"
#include "wizards/balancingdata.h"

namespace VXCPS {
namespace {

constexpr std::int32_t noTax = BalancingData::federal - 1;

std::int32_t TaxOf(FederalOtherType kind, std::int32_t tax) {
    if (kind == FederalTaxes) return BalancingData::federal;
    return kind == StateOrLocalTax && tax >= 0 ? tax : noTax;
}

bool IsLine(std::int32_t line) { return line >= 0 && line < BalancingData::lineCount; }

bool IsValidLineForTax(std::int32_t record, std::int32_t line) {
    const CCPayItem item(record);
    if (item.IsSelfAdjustingTax()) return line == TaxLine::WageBase;
    return line == (item.GetIsEmployeeRec() ? TaxLine::EmployeePaid : TaxLine::CompanyPaid);
}

bool CheckKind(FederalOtherType kind, Log::Place place = {}) {
    constexpr std::int32_t error = 2146, detail = 10000;
    if (kind == FederalTaxes || kind == StateOrLocalTax) return true;
    ErrorHandler(error, place, detail, 0, /*abortKind=*/1, LogAndShowError);
    return false;
}

BalType GetToPay(const BalancingData::Due& due, std::uint8_t* overpaid) {
    if (overpaid && due.overpaid) *overpaid = 1;
    return due.amount;
}

void ComputeQuarters(BalancingData& data, std::int32_t tax) {
    for (std::int32_t quarter = 0; quarter < BalancingData::yearToDate; ++quarter)
        data.ComputeExpectedTotal(quarter, tax);
}

} // namespace

TaxFormReconciler::TaxFormReconciler(DeferVXTxInitialization when)
    : m_data(std::make_unique<BalancingData>(GetSystemDate(), when == GatherNow, IsValidLineForTax)) {}

TaxFormReconciler::~TaxFormReconciler() = default;

std::int32_t TaxFormReconciler::GetNumPrevQuarters() const { return m_data->GetNumPrevQuarters(); }

std::int32_t TaxFormReconciler::GetNumOtherTaxes() const { return m_data->GetTaxes().GetCount(); }

std::int16_t TaxFormReconciler::GetStatesToReconcile(VxEnumerations::StateType* states) const {
    return m_data->GetTaxes().GetStatesToReconcile(states, GetNumOtherTaxes());
}

void TaxFormReconciler::GetTaxIndicesByState(VxEnumerations::StateType state, std::int16_t* selfAdjusting,
                                             std::int16_t* others, std::int16_t& selfAdjustingCount,
                                             std::int16_t& otherCount) const {
    selfAdjustingCount = otherCount = 0;
    const OtherTaxesList& taxes = m_data->GetTaxes();
    for (std::int16_t tax = 0; tax < taxes.GetCount(); ++tax) {
        if (taxes[tax].state != state) continue;
        if (CCPayItem(taxes[tax].item).IsSelfAdjustingTax()) selfAdjusting[selfAdjustingCount++] = tax;
        else others[otherCount++] = tax;
    }
}

Util::TString TaxFormReconciler::GetTaxName(std::int32_t tax) const {
    const OtherTaxesList& taxes = m_data->GetTaxes();
    return taxes.Has(tax) ? Util::TString(CCPayItem(taxes[tax].item).GetName()) : Util::TString();
}

std::uint8_t TaxFormReconciler::isEmployeePaid(std::int32_t tax) const {
    return m_data->GetTaxes().Has(tax) && m_data->GetTaxes()[tax].employeePaid;
}

BalType TaxFormReconciler::GetAmount(std::int32_t quarter, FederalOtherType kind, std::int32_t tax, VXTxOrUserType side,
                                     std::int32_t line) const {
    const BalancingData::Amounts* const amounts = m_data->Find(quarter, TaxOf(kind, tax));
    if (!amounts || !IsLine(line)) return {};
    return (side == CompanyFileAmount ? amounts->computed : amounts->entered)[static_cast<std::size_t>(line)];
}

void TaxFormReconciler::StoreUserAmount(std::int32_t quarter, FederalOtherType kind, std::int32_t tax,
                                        std::int32_t line, BalType amount) {
    BalancingData::Amounts* const amounts = m_data->Find(quarter, TaxOf(kind, tax));
    if (amounts && IsLine(line) && (kind == FederalTaxes || IsValidLineForTax(m_data->GetTaxes()[tax].item, line)))
        amounts->entered[static_cast<std::size_t>(line)] = amount;
    else Log::Error("Invalid form line set during reconciliation.");
}

void TaxFormReconciler::CalculateFederal() { ComputeQuarters(*m_data, BalancingData::federal); }

void TaxFormReconciler::CalculateState() {
    for (std::int32_t tax = 0; tax < GetNumOtherTaxes(); ++tax) ComputeQuarters(*m_data, tax);
}

std::uint8_t TaxFormReconciler::IsBalanced(FederalOtherType kind, std::int32_t tax) const {
    return !CheckKind(kind) || (!m_data->GatheringFailed() && m_data->IsBalanced(TaxOf(kind, tax)));
}

std::uint8_t TaxFormReconciler::ArePaymentsCorrect(PreviousOrCurrentType period, FederalOtherType kind,
                                                   std::int32_t tax) const {
    std::int16_t line = FederalLine::Payments;
    if (kind != FederalTaxes) line = CheckKind(kind) ? TaxLine::Payments : TaxLine::WageBase;
    const FederalOtherType of = kind == FederalTaxes ? FederalTaxes : StateOrLocalTax;
    if (m_data->GatheringFailed()) return false;
    if (period == PreviousQuarters) return !m_data->Compare(TaxOf(of, tax), line).Differs();
    const std::int32_t quarter = GetNumPrevQuarters();
    const BalancingData::Comparison current{
        GetAmount(quarter, of, tax, UserAmount, line), GetAmount(quarter, of, tax, CompanyFileAmount, line)};
    return !current.Differs();
}

BalType TaxFormReconciler::Get941ToPay(std::uint8_t* overpaid) const {
    return GetToPay(m_data->GetFederalDue(), overpaid);
}

BalType TaxFormReconciler::GetFutaToPay(std::uint8_t* overpaid) const {
    return GetToPay(m_data->GetFutaDue(), overpaid);
}

BalType TaxFormReconciler::GetOtherToPay(std::uint8_t* overpaid, std::int32_t tax) const {
    return GetToPay(m_data->GetTaxDue(tax), overpaid);
}

bool TaxFormReconciler::SaveState() { return m_data->Store(); }

InitialPSDataResultType TaxFormReconciler::SendInitialData(std::uint8_t earlySignup, std::uint8_t fileThisQtr,
                                                           DateType32 initialDate) {
    CArguments arguments;
    arguments.PutBool("earlySignup", earlySignup == 1);
    arguments.PutBool("fileThisQtr", fileThisQtr == 1);
    arguments.PutDate("initialDate", initialDate);
    if (ExecuteCommandDelayed({"vxw:send_payroll_balance_file", arguments}) < 0) return InitialDataNotSent;
    ClosePayrollSetup();
    return InitialDataSent;
}

} // namespace VXCPS
