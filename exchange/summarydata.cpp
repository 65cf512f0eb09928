#include "exchange/summarydata.h"

#include "efile/vendordatarequestsummary.h"
#include "service/behaviours.h"

#include <algorithm>
#include <utility>

CWendraSummaryData::CWendraSummaryData(SummaryKind kind)
    : kind_(kind), vendorSummary_(std::make_unique<VendorDataRequestSummary>()) {
    COnlineFeatureSendStatus::Init();
}

CWendraSummaryData::~CWendraSummaryData() = default;

void CWendraSummaryData::Reset() {
    counts_ = {};
    companyInfoModified_ = false;
    newEmployees_.clear();
    modifiedEmployees_.clear();
    newPayrollItems_.clear();
    modifiedPayrollItems_.clear();
    runs_.clear();
    vendorSummary_ = std::make_unique<VendorDataRequestSummary>();
}

bool CWendraSummaryData::HasOtherChanges() const {
    const Counts& c = counts_;
    return c.addedLiabilityTxs || c.modifiedLiabilityTxs || c.deletedLiabilityTxs || c.newEmployees ||
           c.modifiedEmployees || c.deletedEmployees || c.newPayrollItems || c.modifiedPayrollItems ||
           c.deletedPayrollItems || companyInfoModified_;
}

void CWendraSummaryData::AddPaycheckToRun(DateType32 date, Paycheck paycheck) {
    auto run = std::ranges::lower_bound(runs_, date, {}, &PayrollRun::date);
    if (run == runs_.end() || run->date != date) run = runs_.insert(run, {date, {}, {}, {}, {}});
    run->gross = BalAdd(run->gross, paycheck.gross);
    run->net = BalAdd(run->net, paycheck.net);
    run->directDeposit = BalAdd(run->directDeposit, paycheck.directDeposit);
    run->paychecks.push_back(std::move(paycheck));
}

void CWendraSummaryData::GetUnsentVendorPayments(std::vector<std::uint32_t>& payments) const {
    vendorSummary_->GetUnsentDD4VPayments(payments);
}

void CWendraSummaryData::GetVoidedVendorPayments(std::vector<std::uint32_t>& payments) const {
    vendorSummary_->GetVoidedDD4VPayments(payments);
}
