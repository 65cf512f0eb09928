#include "app/host/host.h"

#include "app/host/catalogue.h"
#include "app/host/wholefile.h"
#include "foundation/deletedlogs.h"
#include "foundation/moduleinit.h"
#include "host/commandhub/command.h"
#include "host/commandhub/page.h"
#include "host/commandhub/runner.h"
#include "host/confirmkit/confirm.h"
#include "host/corekit/factories.h"
#include "host/corekit/filemonitor.h"
#include "host/corekit/log.h"
#include "host/corekit/status.h"
#include "host/desk/desk.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/payloads.h"
#include "host/hostshell/application.h"
#include "host/hostshell/messages.h"
#include "host/small/eventbeacon.h"
#include "host/small/outputkit.h"
#include "host/small/remotesession.h"
#include "host/small/tenancy.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/versions.h"
#include "host/wagecalc/taxtablefile.h"
#include "host/windows/messagequeue.h"
#include "host/windows/paths.h"
#include "host/windows/results.h"
#include "rules/elemphrcomponent.h"
#include "rules/employeemandatoryfieldhelper.h"
#include "rules/paycheckrules.h"
#include "rules/restrictiongate.h"
#include "rules/workerscompmanager.h"
#include "service/constrictor.h"
#include "service/enrolment.h"
#include "service/fileopen.h"
#include "service/flexsubs.h"
#include "service/servicesguidefile.h"
#include "updates/appmessages.h"
#include "webservices/psppostprocesscontroller.h"
#include "webservices/wendravxcommandfactory.h"
#include "wizards/balancingexports.h"
#include "wizards/pdfforms.h"

#include <filesystem>
#include <mutex>

namespace host {
namespace {

namespace fs = std::filesystem;

const fs::path shipped = fs::path(SHIPPED_FILES);

// Copies the shipped files into the application folder. Existing files are kept unless `fresh` is set.
void PlaceFiles(const Settings& settings) {
    fs::create_directories(settings.folder);
    fs::permissions(settings.folder, fs::perms::owner_all);
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(shipped)) {
        const fs::path place = settings.folder / entry.path().lexically_relative(shipped);
        if (entry.is_directory()) fs::create_directories(place);
        else if (settings.fresh || !fs::exists(place)) ReplaceFile(place, ReadFile(entry.path()));
    }
    PlaceCatalogue(settings.folder, settings.fresh);
}

// Runs inside the transaction that updates an older file, so the file stays as it was when this throws.
void ConvertOldFile(std::int32_t dataVersion) {
    const auto refuse = [](const std::string& why) {
        throw StoreError(StoreError::Kind::Refused, "The company file is of an older version and could not be "
                                                    "updated; it was left as it is. " +
                                                        why);
    };
    Util::Status approval = Util::Status::GetSucceeded();
    Approve<ApproveFileOpenBeforeUpdate>::ApproveAll(approval, ApproveFileOpenBeforeUpdate(StoredMajorVersion()));
    if (!approval.Succeeded()) refuse("The update was not approved. Open the file with the version that made it.");
    if (!CWendraVoidPaycheckLog().UpdateData(static_cast<std::uint32_t>(dataVersion))) {
        refuse("Its log of voided paychecks could not be converted. Try again, or restore a backup copy.");
    }
    if (!WendraUpdateData(static_cast<std::uint32_t>(dataVersion)))
        refuse("The amounts of its sign-up could not be converted. Try again, or restore a backup copy.");
}

// Another process can install a new tax table. If its file cannot be read, the loaded table stays, since a wizard may
// be using it.
class TaxTableListener final : public FileSystem::FileMonitorListener {
    void FileChanged(const char*) override { ReplaceTaxTable(); }
};
TaxTableListener taxTableListener;

std::int32_t ShowWorkersCompReport(const CArguments&, const VXCommandMap*) {
    VXInfoMsgO({HERE}, "This program has no workers compensation summary report.");
    return S_OK;
}

template <auto show>
std::int32_t ShowDocument(const CArguments& arguments, const VXCommandMap*) {
    return show(arguments) ? S_OK : E_FAIL;
}

std::int32_t TakeSendResult(const CArguments& arguments, const VXCommandMap* map) {
    return PspPostprocessController::Instance()->SetDataSendResult(arguments, map) ? S_OK : S_FALSE;
}

// For the library's functions that take a command's arguments and have no result of their own.
template <auto function>
std::int32_t PassArguments(const CArguments& arguments, const VXCommandMap*) {
    function(arguments);
    return S_OK;
}

// The page of an update disk is not covered by its packages' signatures.
void ShowUnsignedPage(const std::string& page) {
    ShowCommandPage({page, "", /*modal=*/true, {}, /*runsCommands=*/false});
}

void ConnectCommands() {
    SetCommandFactory([](const Util::TString& name) { return GetVXCommandFactory()->CreateCommand(name); });
    SetHostCommand("vxw:payroll_post_send_result", TakeSendResult);
    SetHostCommand("vxw:workers_comp_summary_report", ShowWorkersCompReport);
    SetHostCommand("vxw:PayrollOnlineOfflineLanding", PassArguments<PayrollOnlineOfflineGenericLanding>);
    SetHostCommand("vxw:payroll_w2_print_options", PassArguments<DoOpenW2PrintOptionPage>);
    SetHostCommand("vxw:employment_guide", ShowDocument<StartEmploymentGuidePDF>);
    SetHostCommand("vxw:hr_forms", ShowDocument<StartHrOrganizerPDF>);
    OnLaunchBrowser(ShowUnsignedPage);
    OnOpenSendCenter([] { ExecuteCommand(CCommandAndArgs("vxw:update_service")); });
}

// Returns false when nothing is left. Work that fails is not repeated, and must not keep the company open.
bool EndNextWork() try {
    MessageQueue::RunWaiting(); // a window that has just been opened is shown from here
    GetDesk().CloseWindows({});
    return MessageQueue::RunWaiting() && (RunNextSequenced() || RunNextDelayed());
} catch (const std::exception& error) {
    Log::Error("Work that waited for the end of the company failed: %s", error.what());
    return true;
}

// Windows are closed before each deferred message: they may hold locks on the file, and closing one may post work that
// must not meet the next company.
void EndPendingWork() {
    while (EndNextWork()) {
    }
}

} // namespace

void Start(const Settings& settings) {
    PlaceFiles(settings);
    SetAppFolder(settings.folder);
    FileSystem::FileMonitor::EndMonitoring(&taxTableListener); // of an earlier start
    FileSystem::FileMonitor::BeginMonitoringFile(AppFolder() + installedTaxTable, &taxTableListener);
    if (!LoadTaxTable()) Log::Error("The tax table is missing or damaged; the next payroll update replaces it");
    TrackingLines::Register();
    OutputKit::Register();
    RegisterTenancy();
    static std::once_flag handedOver; // tests start the application many times in one process
    std::call_once(handedOver, CompanyFile::OnOldVersion, ConvertOldFile);
    VXPSInitModule();
    ConnectCommands();
    static std::once_flag registered; // the dictionary keeps a component for the life of the process
    std::call_once(registered, HrRegisterEmployeeComponent);
    CNotifyFlexSubsSvcStatusChangeHandler::Create();
    CDirectDepositConstrictorManager::GetInstance()->SetConstrictors();
    if (!WorkersCompManager::GetInstance()->SetConstrictors()) Log::Error("The workers comp menus could not be bound");
    TXNConfirmUI::SetAsker(PayrollServiceCheckForUserOverrideConfirm);
}

void OpenCompany(const std::string& path, const std::string& user) {
    CompanyFile::Open(path, user);
    CompanyIsOpen();
}

void CompanyIsOpen() {
    const NotifyFileOpenAfterOpenComplete opened;
    CNotify<NotifyFileOpenAfterOpenComplete>::NotifyAll(&opened);
    EmployeeMandatoryFieldHelper::GetInstance()->ResetEmployeeRequiredInfoFields();
    CDirectDepositConstrictorManager::GetInstance()->UpdateConstrictorStatus();
    WorkersCompManager::GetInstance()->UpdateConstrictorStatus();
    PaySvcFileOpenMessage();
    new DelayedLaunchCheckPayrollSubAndDownloadChannels; // a message queues itself, and is deleted when it has run
    new FeaturesSync;
}

void UpdatesWereFetched() { new RefreshFilePayComponents; } // it queues itself

void RunMessages() {
    while (MessageQueue::RunWaiting() && (RunNextSequenced() || RunNextDelayed())) {
    }
}

void CloseCompany() {
    if (!CompanyFile::Active()) return;
    EndPendingWork();
    const CNotifyDataCloseSystem closing;
    CNotify<CNotifyDataCloseSystem>::NotifyAll(&closing);
    WorkersCompManager::Release();
    CompanyFile::Close();
    const CNotifyDataSystemClosed closed;
    CNotify<CNotifyDataSystemClosed>::NotifyAll(&closed);
    CleanUpServiceObjects();
    // Support lifts the restrictions for one company only.
    PSRestrictionsPasswordManager::Unsuspend();
    PSRestrictionsPasswordManager::UnsuspendLimitedRestrictions();
    CDirectDepositConstrictorManager::GetInstance()->UpdateConstrictorStatus();
    WorkersCompManager::GetInstance()->UpdateConstrictorStatus();
}

void Stop() {
    CloseCompany();
    CNotifyFlexSubsSvcStatusChangeHandler::Delete();
    ServicesGuideFileMonitor::ReleaseMonitor();
    FileSystem::FileMonitor::EndMonitoring(&taxTableListener);
    VXCommands()->Clear();
    SetCommandFactory({});
    UnloadHelper::UnloadAll();
}

} // namespace host
