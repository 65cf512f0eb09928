#pragma once
// The states' compliance rules, which validate payroll data before it is sent. The program supplies the rules; without
// them there are no domains and every employee is valid.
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
    // Sets `valid` for an employee's settings. If the call fails, `valid` has no meaning.
    std::function<Util::Status(const Groups&, bool& valid, const CPayrollEmployee&, bool toSend)> validate;
    Util::Status listing; // what GetDomainsForExport returns
};

class ComplianceDataHelper {
public:
    // Lists the domains that CPayrollEmployee::GetDomainComplianceSettingData accepts.
    static Util::Status GetDomainsForExport(std::vector<Util::TString>& domains);
    static Util::Status Validate(const ComplianceRules::Groups& groups, bool& valid, const CPayrollEmployee& employee,
                                 bool toSend);

    static void SetRules(ComplianceRules rules = {}); // for the program and tests
};

#pragma GCC visibility pop
