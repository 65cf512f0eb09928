// Prints the dumps that the library writes to the log for support.
#include "app/commands.h"

#include "app/state.h"
#include "host/corekit/ops.h"
#include "host/storehost/failedreads.h"
#include "service/dumppayrollsubscription.h"

#include <iostream>
#include <string_view>

namespace {

void PrintDumpLine(const Util::LogLine& line) {
    constexpr std::string_view prefix = "MORRO_TRACE: ";
    if (!line.text.starts_with(prefix)) return;
    const std::string text = line.text.substr(prefix.size());
    std::cout << text.substr(0, text.find_last_not_of(" \n") + 1) << "\n";
}

} // namespace

int DumpCompany(const Arguments&, const std::string& company) {
    const state::Session session(company);
    const Util::LogSink printer(PrintDumpLine);
    const ReadWatch reads;
    DumpPayrollSubscription();
    DumpOnlinePayrollData("Online payroll data");
    if (reads.Failed()) throw ReadFailure("Part of this dump");
    return 0;
}
