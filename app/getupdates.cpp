#include "app/getupdates.h"

#include "app/connection.h"
#include "app/host/host.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "resources/texts/updateresults.h"
#include "service/validate.h"
#include "updates/updatechannels.h"
#include "updates/updatepayrollinfo.h"

#include <iostream>

namespace {

// The library's result does not say whether the tax table was installed; its message does.
int ReportTaxTable() {
    host::RunMessages(); // shows the page about the table
    Terminal().EndLine();
    const bool done = Terminal().HasShown(text::PayrollWasUpdated) || Terminal().HasShown(text::PayrollIsUpToDate);
    const std::uint32_t version = VexleyValidator().GetCurrentTaxTableVersion(nullptr);
    if (version == 0) std::cout << "No tax table is installed.\n";
    else std::cout << "Tax table " << version << (done ? " is installed.\n" : " stays in use.\n");
    return done && VexleyValidator().ValidateTaxTableVersion() ? 0 : 1;
}

} // namespace

int GetUpdates(const Arguments& arguments) {
    if (arguments.size() > 1) throw UsageError("get-updates takes one company at most.");
    const state::Session session(arguments.empty() ? "bakery" : arguments.front());
    if (WhatClassicService() < 0)
        throw std::runtime_error("The company has no payroll service, so it gets no updates. Sign up first.");
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin()); // the update reports the company's usage
    UpdatePayrollInfo(/*install=*/false, /*force=*/true, false, nullptr, /*fromInstaller=*/false);
    // The service would not send the same edition again, although its files here are damaged.
    if (Terminal().HasShown(text::TaxTableNotInstalled) && ResetPayrollChannel() >= 0)
        std::cout << "Run this step again: it will download the whole update.\n";
    return ReportTaxTable();
}
