#pragma once
// What the compliance rules of the states want to have judged before payroll data leaves. The program hands the rules
// over; without them nothing is asked and everything is valid.
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"
#include "host/wagecalc/compliance.h"

#include <functional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

class CPayrollEmployee;

struct ComplianceRules {
    using Groups = std::vector<VXComplianceItemSettingGroup>;
    std::vector<std::string> domains;
    // Sets whether an employee's settings are good; a failure says nothing about them.
    std::function<Util::Status(const Groups&, bool& valid, const CPayrollEmployee&, bool toSend)> validate;
    Util::Status listing; // of the domains
};

class ComplianceDataHelper {
public:
    // Those that CPayrollEmployee::GetDomainComplianceSettingData takes.
    static Util::Status GetDomainsForExport(std::vector<Util::TString>& domains);
    static Util::Status Validate(const ComplianceRules::Groups& groups, bool& valid, const CPayrollEmployee& employee,
                                 bool toSend);

    static void SetRules(ComplianceRules rules = {}); // for the program and tests
};

#pragma GCC visibility pop
