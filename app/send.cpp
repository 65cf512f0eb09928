// The main job: the newest payroll goes to the payroll service, which stands on this computer.
#include "app/commands.h"
#include "app/example/example.h"
#include "app/host/catalogue.h"
#include "app/host/localservice.h"
#include "app/host/sendcenter.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/windows/crypto.h"
#include "include/foundation/psmark.h"
#include "include/service/derozurirav.h"

#include <sys/stat.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>

namespace {

// The examples' own PIN: made with them and kept where only their owner can read it.
std::string ExamplePin() {
    const std::string path = state::Folder() + "/pin";
    std::string pin;
    if (std::getline(std::ifstream(path) >> std::ws, pin)) return pin;
    const std::string random = RandomBytes(8);
    for (const char byte : random) pin += static_cast<char>('0' + static_cast<unsigned char>(byte) % 10);
    const mode_t former = umask(077);
    std::ofstream(path) << pin << "\n";
    umask(former);
    return pin;
}

// The service on this computer, and the catalogue that leads to it.
class Service {
public:
    Service() : service_(state::Folder() + "/service") {
        host::SetCatalogueValue(state::AppFolder(), "DirectDeposit", "DDEmpPayUrl", service_.Address());
    }
    host::LocalService& operator*() { return service_; }

    void ShowHoldings() const;

private:
    host::LocalService service_;
};

std::string Dollars(std::int64_t cents) {
    const std::string part = std::to_string(std::abs(cents) % 100);
    return (cents < 0 ? "-" : "") + std::to_string(std::abs(cents) / 100) + (part.size() < 2 ? ".0" : ".") + part;
}

void Service::ShowHoldings() const {
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    if (!record) return;
    const host::ServiceHoldings held = service_.Holdings(record->GetEsWendraUserID());
    std::printf("\nThe payroll service now holds\n");
    std::printf("  %-24s %10zu\n", "people", held.people.size());
    std::printf("  %-24s %10zu\n", "payroll items", held.items.size());
    std::printf("  %-24s %10zu\n", "paychecks", held.paychecks.size());
    std::printf("  %-24s %10s\n", "net pay", Dollars(held.NetPay()).c_str());
    std::printf("  %-24s %10s\n", "of it to bank accounts", Dollars(held.Deposited()).c_str());
}

void Show(const host::SendReport::Text& text) {
    if (!text.summary.empty()) std::cout << text.summary << "\n";
    if (!text.detail.empty()) std::cout << text.detail << "\n";
}

// What the Send Center tells, then the one line that counts.
int Report(const host::SendReport& report) {
    for (const auto& text : report.requests) Show(text);
    for (const auto& text : report.responses) Show(text);
    const bool all = report.sent && !ExistPaychecksToSend();
    if (!all) std::cout << (report.message.empty() ? "Nothing was sent." : report.message) << "\n";
    return all ? 0 : 1;
}

int SendWaiting(Service& service) {
    if (!host::PayrollWaits()) {
        std::cout << "There is nothing to send.\n";
        service.ShowHoldings();
        return 0;
    }
    const int result = Report(host::SendPayroll());
    if (result == 0) {
        service.ShowHoldings();
        std::cout << "\nAll is sent.\n";
    }
    return result;
}

}

int SendNewest(const Words& arguments) {
    if (arguments.size() > 1) throw UsageError("send takes one company at most.");
    const state::Session session(arguments.empty() ? "bakery" : arguments.front());
    Service service;
    Terminal().AnswerAlone(ExamplePin());
    return SendWaiting(service);
}

int UpdateFromService(const Words& arguments) {
    if (arguments.size() > 1) throw UsageError("update takes one company at most.");
    const state::Session session(arguments.empty() ? "bakery" : arguments.front());
    Service service;
    ExamplePin();
    Terminal().HintPin("it stands in " + state::Folder() + "/pin");
    return PSSendUpdateRequestOnly(false, false, false) ? 0 : 1;
}
