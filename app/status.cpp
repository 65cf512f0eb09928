// What the company has subscribed to, what follows from it, and what waits to be sent.
#include "app/commands.h"

#include "app/connection.h"
#include "app/enrol.h"
#include "app/host/deposits.h"
#include "app/host/efiling.h"
#include "app/host/host.h"
#include "app/host/vendorpayments.h"
#include "app/host/waitingpayroll.h"
#include "app/sendreport.h"
#include "app/signup.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/text.h"
#include "host/hostbase/query.h"
#include "host/journalengine/views.h"
#include "host/storehost/companyfile.h"
#include "resources/messages.h"
#include "service/behaviours.h"
#include "service/derozurirav.h"
#include "service/featurestatuschange.h"
#include "service/fsfeatures.h"
#include "service/psdates.h"
#include "service/servicelevel.h"
#include "service/servicesguide.h"
#include "service/servicestates.h"

#include <cstdio>
#include <iostream>

namespace {

bool HasService() {
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    return record && record->GetServiceLevel().IsValid();
}

void ShowService() {
    std::cout << "\nPayroll service\n";
    if (!HasService()) {
        std::cout << "  none\n";
        return;
    }
    const EmployeeManagement::ServiceLevel level = CachedClassicServiceRecord()->GetServiceLevel();
    char name[1000] = "";
    EmployeeManagement::ServicesGuide::GetESGServiceName(level, name);
    const DateType32 asked = GetPPayrollDynPrefs()->GetPayrollAccessDate();
    std::printf("  %-24s %s\n", "service", name);
    std::printf("  %-24s %d, subtype %d\n", "level", level.GetType(), level.GetSubType());
    std::printf("  %-24s %s\n", "last attempt to connect",
                asked.IsZero() ? "none yet" : DateToString(asked, FourDigitYear).c_str());
}

void ShowFeatures() {
    std::cout << "\nFeatures\n";
    bool any = false;
    for (std::int32_t number = FeatureEFP; number <= FeatureGUIDELINE; ++number) {
        const auto feature = static_cast<FSFeature>(number);
        const std::int32_t status = GetFeatureActivationStatus(feature);
        const bool included = IsFeatureIncluded(feature);
        if (status == ESG_FS_INACTIVE && !included) continue;
        any = true;
        const Util::TString description = EmployeeManagement::ServicesGuide::GetESGFeatureDescription(feature);
        std::printf("  %-12s %-11s %s%s\n", GetCodeFromFeature(feature).c_str(), GetFeatureStatusText(status).c_str(),
                    description.c_str(), included || status == ESG_FS_ACTIVE ? "" : " (not in this service level)");
    }
    if (!any) std::cout << "  none\n";
}

// Prints nothing if the service has paid them since before last year, whose forms are due in this one, or if the
// company has never had the tax service and is not applying for it.
void ShowWhoPaysTaxes() {
    if (GetOnTaxServiceDate().GetFullYear() >= GetSystemDate().GetFullYear() - 1) {
        std::cout << "\n";
        PrintWhoPaysTaxes();
    } else if (TaxServiceIsOff() && GetPPayrollDynPrefs()->GetWendraDtActive() != 0) {
        std::cout << "\nThe company itself must pay and file the payroll taxes that the service has not withdrawn.\n";
    }
    ReportPendingTaxService(state::OpenCompanyName());
}

void ShowUploads() {
    const EmployeeManagement::SubscriptionDrivenBehaviors may;
    const auto line = [](const char* what, bool yes) { std::printf("  %-24s %s\n", what, yes ? "yes" : "no"); };
    std::cout << "\nMay be uploaded\n";
    line("payroll", may.CanUploadPayrollData());
    line("usage data", may.CanUploadUsageData());
    line("cloud data", may.CanUploadCloudData());
}

void ShowIdentifiers() {
    const CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    const auto line = [](const char* what, std::uint32_t here, std::uint32_t there) {
        std::printf("  %-24s %6u %18u\n", what, here, there);
    };
    std::cout << "\nNext identifiers               here    at the service\n";
    line("employee", static_cast<std::uint32_t>(prefs.GetLocalNextEmployeeID()),
         static_cast<std::uint32_t>(prefs.GetServerNextEmployeeID()));
    line("payroll item", static_cast<std::uint32_t>(prefs.GetLocalNextPayrollItemID()),
         static_cast<std::uint32_t>(prefs.GetServerNextPayrollItemID()));
    line("paycheck", prefs.GetLocalNextPayCheckID(), prefs.GetServerNextPayCheckID());
    line("payroll transaction", prefs.GetLocalNextPayrollTxID(), prefs.GetServerNextPayrollTxID());
}

// How many rows of a kind carry that value.
std::int32_t Count(std::int32_t kind, ColumnId column, std::int32_t value) {
    DQEWrapper query;
    query.SetTrans(kind);
    query.SetSelect(column, DQE::Count);
    query.SetStatement(column, SelectOp::Equal, value);
    if (!query.DoQuery().Succeeded()) throw ReadFailure("What waits to be sent");
    return query.First() ? query.GetInt(0) : 0;
}

void ShowMarks() {
    std::cout << "\nMarked to send\n";
    std::printf("  %-24s %6d\n", "employees", Count(RowKind::Employees, Col::ToSend, true));
    std::printf("  %-24s %6d\n", "payroll items", Count(RowKind::PayItems, Col::ToSend, true));
    std::printf("  %-24s %6d\n", "paychecks", Count(RowKind::Paychecks, Col::OnlineState, ONLINE_TO_SEND));
    std::printf("  %-24s %6d\n", "other transactions",
                Count(RowKind::Adjustments, Col::OnlineState, ONLINE_TO_SEND) +
                    Count(RowKind::LiabilityPayments, Col::OnlineState, ONLINE_TO_SEND));
    const std::size_t vendorPayments = host::WaitingVendorPayments().size();
    if (vendorPayments != 0) std::printf("  %-24s %6zu\n", "vendor payments", vendorPayments);
}

FSFeature FeatureNamed(const std::string& code, const std::string& company) {
    const FSFeature feature = GetFeatureFromCode(code);
    if (feature == FeatureNone)
        throw UsageError("There is no feature \"" + code + "\". ./run status " + company + " lists them.");
    return feature;
}

std::int32_t StatusNamed(const std::string& text) {
    const std::int32_t status = GetFeatureStatusFromText(text);
    if (status >= 0) return status;
    std::string known;
    for (std::int32_t i = ESG_FS_INACTIVE; i <= ESG_FS_VERIFIED; ++i) known += " " + GetFeatureStatusText(i).str();
    throw UsageError("There is no status \"" + text + "\". There are:" + known);
}

bool HasNoOwnStatus(const std::string& code) {
    char type[1000] = "";
    EmployeeManagement::ServicesGuide::GetESGFeatureType(code, type);
    return Util::CompareStrings(type, "Offline", Util::CaseIgnored) == 0;
}

// Returns why the feature cannot get that status, or an empty text.
std::string WhyNotChanged(FSFeature feature, std::int32_t status, const std::string& company) {
    if (GetFeatureActivationStatus(feature) == status) return "";
    if (HasNoOwnStatus(GetCodeFromFeature(feature).str()))
        return "it is ACTIVE when the company's service level includes it, and NO otherwise.";
    const bool switchesOff = status == ESG_FS_INACTIVE || status == ESG_FS_TERMINATED;
    if (IsFeatureIncluded(feature) || (switchesOff && HasService())) return "";
    if (!HasService()) return "the company has no payroll service. Enrol it first: " + EnrolCommand(company);
    const std::string reason = "the company's service level does not include it.";
    return feature == FeatureTFP ? reason + " Apply for it: " + EnrolCommand(company, "tax-service") : reason;
}

// The service is updated first: a company that leaves it loses its service level, so the step could not be repeated.
void UpdateServiceStatus(FSFeature feature, std::int32_t status) {
    // The service keeps no other status.
    if (feature != FeatureDD && feature != FeatureDD4V && feature != FeatureTFP) return;
    if (!Connection().SetStatus(feature, status)) {
        std::cout << "The service in PAYROLL_SERVICE cannot be changed from here; only the company is.\n";
    }
}

// The tax service's own report of its start brings the day. Without that day, only deposits would be sent. Returns
// false if it could not be stored.
bool StoreTaxServiceStart() {
    if (!TaxServiceIsActive() || !GetOnTaxServiceDate().IsZero()) return true;
    Connection().SetTaxServiceStart(GetSystemDate()); // first, so that the step can be repeated
    return GetPPayrollDynPrefs()->SetWendraDtActive(TimeOfServiceStart(GetSystemDate()));
}

} // namespace

int ShowStatus(const Arguments&, const std::string& company) {
    const state::Session session(company);
    RequireReadableService();
    std::cout << PrefGetPrefHandle()->GetCompanyName().str() << "\n";
    ShowService();
    ShowFeatures();
    ShowWhoPaysTaxes();
    ShowUploads();
    ShowIdentifiers();
    ShowMarks();
    host::RemindOfUnansweredFilings();
    host::RunMessages();
    if (Terminal().HasShown(message::FilingsWithoutReply)) // it names a window of the application
        std::cout << "./run efile-sync " << state::OpenCompanyName() << " checks them.\n";
    return 0;
}

int ChangeFeature(const Arguments& arguments, const std::string& company) {
    if (arguments.size() != 2)
        throw UsageError("feature takes a code and a status, such as: ./run feature DD TERMINATED " + company);
    const FSFeature feature = FeatureNamed(arguments[0], company);
    const std::int32_t status = StatusNamed(arguments[1]);
    const state::Session session(company);
    RequireReadableService();
    const std::string code = GetCodeFromFeature(feature).str();
    if (const std::string why = WhyNotChanged(feature, status, company); !why.empty()) {
        std::cout << code << " cannot be changed: " << why << "\n";
        return 1;
    }
    const auto sendsDeposits = [] { return host::SendsDeposits() && !MustSignUpFirst(); };
    const bool hadService = HasService(), sentDeposits = sendsDeposits();
    const host::WaitingDeposits waiting = host::ReadWaitingDeposits();
    UpdateServiceStatus(feature, status);
    PSOnStatusChange(feature, status, 0);
    Terminal().EndLine();
    const std::int32_t now = GetFeatureActivationStatus(feature);
    const bool hasLeft = hadService && !HasService();
    if (now != status && !hasLeft) {
        const std::string& why = CompanyFile::LastError();
        std::cout << code << " is still " << GetFeatureStatusText(now).str() << " in the company file. "
                  << (why.empty() ? "Another user may be changing the company's services; try again." : why) << "\n";
        return 1;
    }
    if (!StoreTaxServiceStart()) {
        std::cout << "The start of the tax service could not be stored. " << CompanyFile::LastError() << "\n";
        return 1;
    }
    std::cout << code << " is now " << GetFeatureStatusText(now).str() << ".\n";
    if (hasLeft) PrintServiceLeft(waiting);
    else if (sentDeposits && !sendsDeposits()) PrintWaitingDeposits(waiting);
    DepositsWaitForSignUp(company);
    return 0;
}
