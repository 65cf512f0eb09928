#include "app/getupdates.h"

#include "app/connection.h"
#include "app/host/host.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/windows/paths.h"
#include "resources/messages.h"
#include "resources/texts/updateresults.h"
#include "service/validate.h"
#include "updates/diskupdate.h"
#include "updates/updatechannels.h"
#include "updates/updatepayrollinfo.h"

#include <filesystem>
#include <iostream>

namespace {

// The library's result does not say whether the tax table was installed, so `done` comes from its message.
int ReportTaxTable(bool done) {
    host::RunMessages(); // shows the page about the table
    Terminal().EndLine();
    const std::uint32_t version = VexleyValidator().GetCurrentTaxTableVersion(nullptr);
    if (version == 0) std::cout << "No tax table is installed.\n";
    else std::cout << "Tax table " << version << (done ? " is installed.\n" : " stays in use.\n");
    return done && VexleyValidator().ValidateTaxTableVersion() ? 0 : 1;
}

int Download(const std::string& company) {
    const state::Session session(company);
    if (WhatClassicService() < 0)
        throw std::runtime_error("The company has no payroll service, so it gets no updates. Sign up first.");
    Connection connection;
    connection.WriteUpdateDisk();
    Terminal().SupplyPin(Connection::Pin()); // the update reports the company's usage
    UpdatePayrollInfo(/*install=*/false, /*force=*/true, false, nullptr, /*fromInstaller=*/false);
    // The service would not send the same edition again, although its files here are damaged.
    if (Terminal().HasShown(text::TaxTableNotInstalled) && ResetPayrollChannel() >= 0)
        std::cout << "Run this step again: it will download the whole update.\n";
    return ReportTaxTable(Terminal().HasShown(text::PayrollWasUpdated) || Terminal().HasShown(text::PayrollIsUpToDate));
}

int InstallFromDisk(const std::string& folder, const std::string& company) {
    const state::Session session(company);
    Connection connection; // the local service provides the publisher's key
    connection.WriteUpdateDisk();
    if (!std::filesystem::is_directory(folder))
        throw UsageError("\"" + folder + "\" is neither an example company nor a folder.");
    // The library looks for the disk on the CD-ROM drives.
    SetDrives({{"C:\\", NativePath("C:\\")}, {"D:\\", std::filesystem::absolute(folder), DriveCdRom}});
    const bool noFailure = DoLundaDiskUpdateFromDisk(nullptr, false);
    const TerminalDesk& desk = Terminal();
    const bool reported = desk.HasShown(message::UpdatedFromDisk) || desk.HasShown(message::NothingNewOnDisk);
    const bool formsFailed = desk.HasShown(text::DiskFormsNotInstalled) || desk.HasShown(text::DiskFormsInUse);
    if (noFailure && !reported) std::cout << "Nothing was installed.\n";
    return ReportTaxTable(noFailure && reported) == 0 && !formsFailed ? 0 : 1;
}

} // namespace

int GetUpdates(const Arguments& arguments) {
    const bool fromDisk = !arguments.empty() && !state::IsCompany(arguments.front());
    const std::size_t companyAt = fromDisk ? 1 : 0;
    if (arguments.size() > companyAt + 1)
        throw UsageError("get-updates takes a folder, a company, or both in this order.");
    const std::string company = arguments.size() > companyAt ? arguments[companyAt] : "bakery";
    return fromDisk ? InstallFromDisk(arguments.front(), company) : Download(company);
}
