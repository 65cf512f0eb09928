#include "updates/updatepayrollinfo.h"

#include "host/commandhub/runner.h"
#include "host/corekit/log.h"
#include "host/hostshell/permissions.h"
#include "host/wagecalc/installers.h"
#include "service/derozurirav.h"
#include "service/fileopen.h"
#include "service/fsfeatures.h"
#include "service/putils.h"
#include "service/reminders.h"
#include "service/servicerecordchange.h"
#include "service/serviceutils.h"
#include "service/statusnotification.h"
#include "service/validate.h"
#include "updates/updatesteps.h"

#include <optional>

namespace {

ServiceList CompanyServices() {
    ServiceList services;
    if (const ClassicPayrollService* record = CachedClassicServiceRecord()) services.Add(record->GetServiceLevel());
    return services;
}

bool HasService(const ServiceList& services) {
    for (std::int32_t i = 0; i < services.GetCount(); ++i) {
        if (services.GetAt(i).HasValidServiceType()) return true;
    }
    return false;
}

// Returns false if the e-file component could not be installed. The validator keeps the other outcomes.
bool InstallDownloads(PayrollValidator& validator, bool fromInstaller) {
    InstallDownloadedTable(validator, false, fromInstaller);
    if (IsFeatureAvailable(FeatureBFF) && HasNewVXFormsUpdate(IsStateFormsAvailable(), FormsOfDownload))
        validator.DoVXFormsUpdate();
    const std::int32_t result = InstallNewEFileComponent();
    if (result >= 0) return true;
    validator.m_ChannelErrorCode = result;
    validator.m_ChannelStatus = CHANSTAT_ERROR;
    return false;
}

// A plan with usage reporting needs the day on which it began; without one, every opening of the company runs an
// update. The day is today, so that no paycheck from before the plan is reported.
void StartUsageReportingIfNew() {
    if (!LacksUsageDataDate()) return;
    const bool stored = ChangeServiceRecord([](ClassicPayrollService& record) -> std::int32_t {
        if (LegalDate(record.GetCpUsageDataSubscriptionActivationDate(), 0, 0)) return 0; // set by another user
        return record.SetCpUsageDataSubscriptionActivationDate(GetSystemDate());
    });
    if (!stored) Log::Error("The start of usage reporting could not be stored; the next update tries again");
}

void ReportUsage() {
    CArguments arguments;
    for (const char* name : {"scanAndMarkPaychecks", "sendUsageData", "sendOnlyUsageData", "displaySendFailure"})
        arguments.PutBool(name, true);
    ExecuteCommand(CCommandAndArgs("vxw:process_payroll_usage_data", arguments));
    TriggerNonDDFrequencyBasedWorkflow();
}

} // namespace

std::uint8_t UpdatePayrollInfo(std::uint8_t install, std::uint8_t force, std::uint8_t, ServiceList* services,
                               std::uint8_t fromInstaller) {
    VexleyValidator validator;
    ServiceList own = services ? ServiceList() : CompanyServices();
    ServiceList& list = services ? *services : own;
    std::optional<OnlineConnectionGuard> connection;
    if (!install) connection.emplace();
    if (validator.IsFileSample() || !ApproveLaunchFeature(ProgramFeature::Payroll, 0, false).ApproveAll().Succeeded() ||
        !UserMayUpdate()) {
        return false;
    }
    bool upToDate = false;
    if (HasService(list)) {
        list.SetAction(0);
        upToDate = validator.UpdatePayrollChannel(install, force, &list);
        if (upToDate) {
            upToDate = InstallDownloads(validator, fromInstaller);
            StartUsageReportingIfNew();
        }
        if (AllowPayrollUpdateMessageTweak()) validator.TestingPayrollUpdateMessages();
        ReportUsage();
        ShowUpdateResult(validator, force);
    }
    CUpdatePayrollCalled().NotifyAll();
    return upToDate && !install;
}

std::uint8_t UpdatePayrollInfoEx(FSService service) {
    ServiceList services;
    services.Add(EmployeeManagement::ServiceLevel(service));
    CNotifyPayrollSvcStatusChange().NotifyAll();
    return UpdatePayrollInfo(false, false, false, &services, false);
}

std::uint8_t UpdatePayrollInfoLundaDisk() {
    VexleyValidator().UpdatePayrollInfoLundaDisk();
    CUpdatePayrollCalled().NotifyAll();
    return true;
}

std::uint8_t UpdateTaxTableOnly(std::uint8_t silent) {
    if (!silent && !UserMayUpdate()) return false;
    VexleyValidator validator;
    const bool installed = InstallDownloadedTable(validator, silent, silent);
    if (!silent) ShowUpdateResult(validator, false);
    CUpdatePayrollCalled().NotifyAll();
    return installed;
}

bool SetPayrollUpdateDate(const DateType32&) {
    VexleyValidator().UpdatePayrollEdition();
    return true;
}

bool DisplayTTInfo() { return VexleyValidator().DisplayTaxTableFile(); }
