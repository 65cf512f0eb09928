#include "exchange/summarydata.h"

#include "efile/vendordatarequestsummary.h"
#include "service/behaviours.h"

#include <algorithm>
#include <utility>

CWendraSummaryData::CWendraSummaryData(SummaryKind kind)
    : m_kind(kind), m_vendorSummary(std::make_unique<VendorDataRequestSummary>()) {
    COnlineFeatureSendStatus::Init();
}

CWendraSummaryData::~CWendraSummaryData() = default;

void CWendraSummaryData::Reset() {
    m_counts = {};
    m_companyInfoModified = false;
    m_newEmployees.clear();
    m_modifiedEmployees.clear();
    m_newPayrollItems.clear();
    m_modifiedPayrollItems.clear();
    m_runs.clear();
    m_vendorSummary = std::make_unique<VendorDataRequestSummary>();
}

bool CWendraSummaryData::HasOtherChanges() const {
    const Counts& c = m_counts;
    return c.addedLiabilityTxs || c.modifiedLiabilityTxs || c.deletedLiabilityTxs || c.newEmployees ||
           c.modifiedEmployees || c.deletedEmployees || c.newPayrollItems || c.modifiedPayrollItems ||
           c.deletedPayrollItems || m_companyInfoModified;
}

void CWendraSummaryData::AddPaycheckToRun(DateType32 date, Paycheck paycheck) {
    auto run = std::ranges::lower_bound(m_runs, date, {}, &PayrollRun::date);
    if (run == m_runs.end() || run->date != date) run = m_runs.insert(run, {date, {}, {}, {}, {}});
    run->gross = BalAdd(run->gross, paycheck.gross);
    run->net = BalAdd(run->net, paycheck.net);
    run->directDeposit = BalAdd(run->directDeposit, paycheck.directDeposit);
    run->paychecks.push_back(std::move(paycheck));
}

void CWendraSummaryData::GetUnsentVendorPayments(std::vector<std::uint32_t>& payments) const {
    m_vendorSummary->GetUnsentDD4VPayments(payments);
}

void CWendraSummaryData::GetVoidedVendorPayments(std::vector<std::uint32_t>& payments) const {
    payments = m_vendorSummary->GetVoidsToReport();
}
