#include "app/commands.h"

#include "app/connection.h"
#include "app/enrol.h"
#include "app/host/host.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/hostshell/delivery.h"
#include "host/wagecalc/taxtablefile.h"
#include "host/windows/paths.h"
#include "resources/messages.h"
#include "resources/texts/updateresults.h"
#include "resources/texts/usagedata.h"
#include "service/validate.h"
#include "updates/diskupdate.h"
#include "updates/updatepayrollinfo.h"

#include <filesystem>
#include <iostream>

namespace {

namespace fs = std::filesystem;

std::uint32_t TableVersion() { return VexleyValidator().GetCurrentTaxTableVersion(nullptr); }

// The step may have waited for another one, which has installed a table meanwhile. Returns 0 if that is damaged.
std::uint32_t ReloadTable() { return LoadTaxTable() ? TableVersion() : 0; }

// The library's result does not say whether the tax table was installed, so `done` comes from its message.
int ReportTaxTable(bool done, std::uint32_t before) {
    host::UpdatesWereFetched();
    host::RunMessages(); // shows the page about the table
    Terminal().EndLine();
    const std::uint32_t version = TableVersion();
    if (version == 0) {
        std::cout << "No tax table is installed.\n";
        return 1;
    }
    std::cout << "Tax table " << version << (done || version != before ? " is installed.\n" : " stays in use.\n");
    if (version < before)
        std::cout << "It is older than table " << before << ", which it replaced. "
                  << (WhatClassicService() >= 0
                          ? "./run get-updates " + state::OpenCompanyName() + " installs the newest.\n"
                          : "Install a newer disk.\n");
    return done && VexleyValidator().ValidateTaxTableVersion() ? 0 : 1;
}

int Download(const std::string& company) {
    const state::Session session(company);
    RequireReadableService();
    if (WhatClassicService() < 0) {
        throw std::runtime_error(
            "The company has no payroll service, so it gets no updates. Enrol it first: " + EnrolCommand(company));
    }
    Connection connection;
    connection.WriteUpdateDisk();
    const std::uint32_t before = ReloadTable();
    Terminal().SupplyPin(Connection::Pin()); // the update reports the company's usage
    UpdatePayrollInfo(/*install=*/false, /*force=*/true, false, nullptr, /*fromInstaller=*/false);
    const TerminalDesk& desk = Terminal();
    const int result =
        ReportTaxTable(desk.HasShown(text::PayrollWasUpdated) || desk.HasShown(text::PayrollIsUpToDate), before);
    if (!desk.HasShown(text::UsageDataNotSent)) return result;
    std::cout << "To send the payroll data: ./run update " << company << ", then ./run send " << company << "\n";
    return 1;
}

// The library looks for the disk on the CD-ROM drives.
void InsertDisk(const std::string& folder) {
    if (!fs::is_directory(folder)) throw UsageError("\"" + folder + "\" is neither an example company nor a folder.");
    SetDrives({{"C:\\", NativePath("C:\\")}, {"D:\\", fs::absolute(folder), DriveCdRom}});
    if (!IsFile("D:\\update3.dat")) throw UsageError("\"" + folder + "\" is no update disk: it has no update3.dat.");
    std::cout << "The folder " << folder << " is shown as drive D:.\n";
}

// The library's message gives no reason.
void ExplainImportErrors() {
    for (const auto& [channel, error] : DeliveryService::GetWork().importErrors) {
        if (error == 0) continue;
        std::cout << "The disk's package for the channel " << channel
                  << (error == ErrorDiskFull ? " could not be installed. Free some disk space and try again.\n"
                                             : " is damaged, is not signed by the service, or could not be written.\n");
    }
}

int InstallFromDisk(const std::string& folder, const std::string& company) {
    const state::Session session(company);
    Connection connection; // the local service provides the publisher's key
    connection.WriteUpdateDisk();
    const std::uint32_t before = ReloadTable();
    InsertDisk(folder);
    const bool noFailure = DoLundaDiskUpdateFromDisk(nullptr, false);
    TerminalDesk& desk = Terminal();
    const bool reported = desk.HasShown(message::UpdatedFromDisk) || desk.HasShown(message::NothingNewOnDisk);
    const bool formsFailed = desk.HasShown(text::DiskFormsNotInstalled) || desk.HasShown(text::DiskFormsInUse);
    desk.EndLine();
    ExplainImportErrors();
    if (noFailure && !reported) std::cout << "Nothing was installed.\n";
    return ReportTaxTable(noFailure && reported, before) == 0 && !formsFailed ? 0 : 1;
}

} // namespace

int GetUpdates(const Arguments& arguments, const std::string& company) {
    if (arguments.size() > 1) throw UsageError("get-updates takes a folder, a company, or both in this order.");
    return arguments.empty() ? Download(company) : InstallFromDisk(arguments.front(), company);
}
