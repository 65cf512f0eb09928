/*
 * Chooses the marking handlers once, in the constructor, and then runs a saved or deleted paycheck
 * through them in that order, collecting one status from each. Usage reporting and cloud upload
 * can both be active; the handler for companies without direct deposit is added only if neither
 * is. That handler lets through just the paychecks that the sync would not find by itself.
 */
#include "sync/paycheckmarkingprocessor.h"

#include "service/behaviours.h"
#include "sync/cloudmarkinghandler.h"
#include "sync/nonddhelper.h"
#include "sync/nonddstatehelper.h"
#include "sync/usagereportingpaycheckmarkinghandler.h"

#include <algorithm>

namespace EmployeeManagement {

namespace {

// Callers always get a result, even if the service requires no marking.
class NullPaycheckMarkingHandler : public IPaycheckMarkingHandler {
public:
    Util::Status ProcessSavedPaycheck(IPayrollTransaction&) override { return Util::Status::GetSucceeded(); }
    Util::Status ProcessDeletedPaycheck(IPayrollTransaction&) override { return Util::Status::GetSucceeded(); }
};

// Whether the markers may have passed a stored paycheck, because it was a draft or too old at its turn.
bool MayHaveBeenPassed(const IPayrollTransaction& paycheck) {
    // A record number of 0 means that the paycheck is not stored yet, so the markers cannot have
    // passed it. Before ALL_EMPLOYEES_MARKED they may still reach it in their turn.
    return paycheck.GetRecNum() != 0 && NonDDStateHelper::GetInstance().GetNonDDState() >= ALL_EMPLOYEES_MARKED &&
           !IsUnacknowledgedDeposit(paycheck);
}

// The sync without direct deposit finds new paychecks itself, but returns to none for an edit.
class StoredPaycheckMarkingHandler : public IPaycheckMarkingHandler {
public:
    Util::Status ProcessSavedPaycheck(IPayrollTransaction& paycheck) override {
        // Any other paycheck is reported as a success without a mark, because the sync will come
        // to it.
        return IsKnownToService(paycheck) || MayHaveBeenPassed(paycheck)
                   ? m_upload->ProcessSavedPaycheck(paycheck)
                   : Util::Status::GetSucceeded();
    }
    Util::Status ProcessDeletedPaycheck(IPayrollTransaction& paycheck) override {
        return m_upload->ProcessDeletedPaycheck(paycheck);
    }

private:
    const std::unique_ptr<CloudMarkingHandler> m_upload = CreateCloudMarkingHandler(/*markAlways=*/true);
};

} // namespace

PaycheckMarkingProcessor::PaycheckMarkingProcessor() {
    const SubscriptionDrivenBehaviors service;
    if (service.MustTrackPaychecksForUsageReporting()) {
        m_handlers.push_back(CreateUsageReportingPaycheckMarkingHandler());
    }
    if (service.MustTrackPaychecksForCloudUpload()) m_handlers.push_back(CreateCloudMarkingHandler(false));
    // The eligibility is asked for only if no handler was added above, so a paycheck never goes to
    // the upload through two handlers.
    if (m_handlers.empty() && NonDDHelper::GetInstance().GetNonDDEligibilityStatus())
        m_handlers.push_back(std::make_unique<StoredPaycheckMarkingHandler>());
    // It comes last and changes nothing, but it ensures that the results hold at least one status.
    m_handlers.push_back(std::make_unique<NullPaycheckMarkingHandler>());
}

void PaycheckMarkingProcessor::ProcessSavedPaycheck(IPayrollTransaction& paycheck, std::vector<Util::Status>& results) {
    results.clear();
    // A failing handler does not stop the later ones; the caller learns of it through
    // AllStatusesSucceeded.
    for (const auto& handler : m_handlers) results.push_back(handler->ProcessSavedPaycheck(paycheck));
}

void PaycheckMarkingProcessor::ProcessDeletedPaycheck(IPayrollTransaction& paycheck,
                                                      std::vector<Util::Status>& results) {
    results.clear();
    for (const auto& handler : m_handlers) results.push_back(handler->ProcessDeletedPaycheck(paycheck));
}

bool PaycheckMarkingProcessor::AllStatusesSucceeded(const std::vector<Util::Status>& results) const {
    return std::ranges::all_of(results, [](const Util::Status& status) { return status.Succeeded(); });
}

} // namespace EmployeeManagement
