#include "host/filingbridge/compliance.h"

#include "host/small/statereset.h"

#include <utility>

namespace {

ComplianceRules& Rules() {
    static ComplianceRules rules;
    return rules;
}

} // namespace

Util::Status ComplianceDataHelper::GetDomainsForExport(std::vector<Util::TString>& domains) {
    domains.assign(Rules().domains.begin(), Rules().domains.end());
    return Rules().listing;
}

Util::Status ComplianceDataHelper::Validate(const ComplianceRules::Groups& groups, bool& valid,
                                            const CPayrollEmployee& employee, bool toSend) {
    valid = true;
    return Rules().validate ? Rules().validate(groups, valid, employee, toSend) : Util::Status::GetSucceeded();
}

void ComplianceDataHelper::SetRules(ComplianceRules rules) { Rules() = std::move(rules); }

const StateReset stateReset([] { Rules() = {}; });
