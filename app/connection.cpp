#include "app/connection.h"

#include "app/host/catalogue.h"
#include "app/state.h"
#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/windows/clock.h"
#include "host/windows/crypto.h"
#include "host/windows/http.h"
#include "service/derozurirav.h"
#include "service/fsfeatures.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <stdexcept>

namespace {

// "localhost:8443" of "https://localhost:8443/payroll".
std::string HostOf(const std::string& address) {
    const std::size_t scheme = address.find("://");
    const std::size_t start = scheme == address.npos ? 0 : scheme + 3;
    return address.substr(start, address.find('/', start) - start);
}

// "" when the company has no payroll service.
std::string UserId() {
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    return record ? record->GetEsWendraUserID() : "";
}

bool Knows(const host::LocalService& service, const std::string& userId) {
    const std::vector<std::string> known = service.Companies();
    return std::ranges::find(known, userId) != known.end();
}

// Registers the subscription, as a sign-up would. Done only once: afterwards the service's own statuses count.
void RegisterSubscription(host::LocalService& service) {
    const auto status = [](FSFeature feature) {
        return static_cast<host::LocalService::Status>(GetFeatureActivationStatus(feature));
    };
    const std::string id = UserId();
    if (id.empty()) return;
    service.SetPin(id, Connection::Pin()); // first: an account without a PIN would take that of its first sign-on
    service.SetServices(id, status(FeatureDD), status(FeatureTFP));
}

// A local service that was started by hand in the state folder keeps its authority there while it runs.
void TrustServicesIn(const std::string& folder) {
    std::error_code missing;
    for (const auto& entry : std::filesystem::directory_iterator(folder, missing)) {
        if (entry.path().extension() == ".pem") HttpClient::TrustAuthority(entry.path().string());
    }
}

// The exchange finds its address in the catalogue, the updates theirs in the data settings.
void SetServiceAddress(const std::string& address) {
    host::SetCatalogueValue(state::AppFolder(), "DirectDeposit", "DDEmpPayUrl", address);
    if (!_UtilWritePrivateProfileString(
            "Addresses", "UpdateHost", HostOf(address).c_str(), GetVXDataIniFileName().c_str(), __FILE__, __LINE__)) {
        throw std::runtime_error("The settings could not be written.");
    }
}

} // namespace

Connection::Turn::Turn()
    : m_file(open((state::Folder() + "/service.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
    if (flock(m_file, LOCK_EX | LOCK_NB) == 0) return;
    std::cerr << "Another step is talking to the payroll service. This one waits for its end.\n";
    if (flock(m_file, LOCK_EX) == 0) return;
    close(m_file);
    throw std::runtime_error("Cancelled while waiting for the other step. Nothing was sent; run this step again when "
                             "the other one has ended.");
}

Connection::Turn::~Turn() { close(m_file); }

Connection::Connection() {
    const char* const other = std::getenv("PAYROLL_SERVICE");
    if (!other || *other == '\0') {
        m_local.emplace(state::Folder() + "/service");
        m_local->SetClock(Clock::Seconds());
        if (!Knows(*m_local, UserId())) RegisterSubscription(*m_local);
    } else {
        TrustServicesIn(state::Folder() + "/service");
    }
    SetServiceAddress(m_local ? m_local->Address() : other);
}

std::optional<host::ServiceHoldings> Connection::Holdings() const {
    if (!m_local) return {};
    const std::string userId = UserId();
    if (!Knows(*m_local, userId)) return {};
    return m_local->Holdings(userId);
}

bool Connection::SetStatus(FSFeature feature, std::int32_t status) {
    if (!m_local) return false;
    const auto of = [&](FSFeature one) {
        return one == feature ? std::optional(static_cast<host::LocalService::Status>(status)) : std::nullopt;
    };
    if (const std::string id = UserId(); !id.empty()) m_local->SetServices(id, of(FeatureDD), of(FeatureTFP));
    return true;
}

std::string Connection::PinPath() { return state::Folder() + "/pin"; }

std::string Connection::Pin() {
    std::string pin;
    if (std::getline(std::ifstream(PinPath()) >> std::ws, pin)) return pin;
    const std::string random = RandomBytes(8);
    for (const char byte : random) pin += static_cast<char>('0' + static_cast<unsigned char>(byte) % 10);
    const mode_t former = umask(077);
    const bool written = (std::ofstream(PinPath()) << pin << "\n").flush().good();
    umask(former);
    if (!written) throw std::runtime_error("The PIN cannot be saved in " + PinPath() + ". Check the free disk space.");
    return pin;
}
