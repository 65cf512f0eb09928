#include "app/host/host.h"

#include "app/host/catalogue.h"
#include "host/commandhub/runner.h"
#include "host/confirmkit/confirm.h"
#include "host/corekit/factories.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/payloads.h"
#include "host/hostshell/application.h"
#include "host/hostshell/messages.h"
#include "host/small/eventbeacon.h"
#include "host/small/outputkit.h"
#include "host/small/tenancy.h"
#include "host/storehost/companyfile.h"
#include "host/windows/messagequeue.h"
#include "host/windows/paths.h"
#include "include/foundation/moduleinit.h"
#include "include/rules/paycheckrules.h"
#include "include/service/flexsubs.h"
#include "include/service/servicesguidefile.h"

#include <filesystem>

namespace host {
namespace {

namespace fs = std::filesystem;

const fs::path shipped = fs::path(SHIPPED_FILES);

// The files that ship with the application, put into its own folder; what is there already stays.
void PlaceFiles(const Settings& settings) {
    fs::create_directories(settings.folder);
    fs::permissions(settings.folder, fs::perms::owner_all);
    const auto how = settings.fresh ? fs::copy_options::overwrite_existing : fs::copy_options::skip_existing;
    fs::copy(shipped, settings.folder, how | fs::copy_options::recursive);
    PlaceCatalogue(settings.folder, settings.fresh);
}

}

void Start(const Settings& settings) {
    PlaceFiles(settings);
    SetAppFolder(settings.folder);
    TrackingLines::Register();
    OutputKit::Register();
    RegisterTenancy();
    VXPSInitModule();
    CNotifyFlexSubsSvcStatusChangeHandler::Create();
    TXNConfirmUI::SetAsker(PayrollServiceCheckForUserOverrideConfirm);
}

void OpenCompany(const std::string& path, const std::string& user) {
    CompanyFile::Open(path, user);
    CompanyIsOpen();
}

void CompanyIsOpen() {
    const NotifyFileOpenAfterOpenComplete opened;
    CNotify<NotifyFileOpenAfterOpenComplete>::NotifyAll(&opened);
}

void RunMessages() {
    while (MessageQueue::RunWaiting() && (RunNextSequenced() || RunNextDelayed())) {
    }
}

void CloseCompany() {
    if (!CompanyFile::Active()) return;
    RunMessages();
    const CNotifyDataCloseSystem closing;
    CNotify<CNotifyDataCloseSystem>::NotifyAll(&closing);
    CompanyFile::Close();
    const CNotifyDataSystemClosed closed;
    CNotify<CNotifyDataSystemClosed>::NotifyAll(&closed);
    CleanUpServiceObjects();
}

void Stop() {
    CloseCompany();
    CNotifyFlexSubsSvcStatusChangeHandler::Delete();
    ServicesGuideFileMonitor::ReleaseMonitor();
    SetCommandFactory({});
    UnloadHelper::UnloadAll();
}

}
