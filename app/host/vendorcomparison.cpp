#include "app/host/vendorcomparison.h"

#include "host/storedsettings/dbpreferences.h"

#include <map>
#include <stdexcept>

namespace host {
namespace {

constexpr char warnedOf[] = "MISSING_VENDOR_PAYMENTS_TOLD"; // a company preference: the number of missing payments

} // namespace

VendorDifferences CompareVendorPayments(const VendorHoldings& held) {
    std::map<std::string, VendorCheck> checks;
    for (const VendorCheck& check : VendorChecks()) checks[check.guid] = check;
    VendorDifferences differences;
    for (const VendorHoldings::Payment& payment : held.payments) {
        const bool paid = payment.state != VendorHoldings::State::Cancelled;
        const auto found = checks.find(payment.guid);
        if (found == checks.end() && paid) differences.missing.push_back(payment);
        if (found != checks.end() && !paid && !found->second.isVoid) differences.cancelled.push_back(found->second);
    }
    return differences;
}

bool NeedsWarning(const VendorDifferences& differences) {
    std::string count;
    DBPreferences::GetCompanyDBPreference(warnedOf, count); // if it cannot be read, the user is warned again
    return !differences.missing.empty() && count != std::to_string(differences.missing.size());
}

void NoteWarningGiven(const VendorDifferences& differences) {
    if (!DBPreferences::SetCompanyDBPreference(warnedOf, std::to_string(differences.missing.size())).Succeeded())
        throw std::runtime_error("The company file could not be written. Try again.");
}

} // namespace host
