#include "app/connection.h"

#include "app/commands.h"
#include "app/example/services.h"
#include "app/host/catalogue.h"
#include "app/host/channels.h"
#include "app/host/signin.h"
#include "app/output.h"
#include "app/service/random.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/corekit/inifile.h"
#include "host/corekit/settingstext.h"
#include "host/hostbase/product.h"
#include "host/windows/http.h"
#include "host/windows/paths.h"
#include "host/windows/webaddress.h"
#include "service/fsfeatures.h"
#include "service/putils.h"

#include <sys/stat.h>

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <stdexcept>

namespace {

const Connection* current = nullptr;

// "localhost:8443" of "https://localhost:8443/payroll".
std::string HostOf(const std::string& address) {
    const std::size_t scheme = address.find("://");
    const std::size_t start = scheme == address.npos ? 0 : scheme + 3;
    return address.substr(start, address.find('/', start) - start);
}

bool Knows(const host::LocalService& service, const std::string& userId) {
    const std::vector<std::string> known = service.Companies();
    return std::ranges::find(known, userId) != known.end();
}

// Returns "" when the file is missing or empty.
std::string StoredSecret(const std::string& path) {
    std::string secret;
    std::getline(std::ifstream(path) >> std::ws, secret);
    return secret;
}

// Returns the secret in that file. The first call makes it of random digits, in a file that only its owner can read.
std::string Secret(const char* what, const std::string& path, const char* prefix, std::uint32_t digits) {
    std::string secret = StoredSecret(path);
    if (!secret.empty()) return secret;
    secret = prefix + RandomDigits(digits);
    const mode_t former = umask(077);
    const bool written = (std::ofstream(path) << secret << "\n").flush().good();
    umask(former);
    if (!written) throw std::runtime_error(what + (" cannot be saved in " + path) + ". Check the free disk space.");
    return secret;
}

// Creates the accounts of all example companies at once: while the service runs, anybody can sign on to an unknown
// account and choose its PIN. Each status is set only once; afterwards the service's own counts. A lost PIN is
// replaced.
void CreateExampleAccounts(host::LocalService& service) {
    using Status = host::LocalService::Status;
    const bool pinIsNew = StoredSecret(Connection::PinPath()).empty();
    for (const example::Subscription& company : example::subscriptions) {
        if (pinIsNew) service.SetPin(company.userId, Connection::Pin());
        service.Subscribe({.userId = company.userId,
                           .employerId = company.employerId,
                           .pin = Connection::Pin(),
                           .services = company.fullService ? Status::Active : Status::No,
                           .paysVendors = company.fullService,
                           .eFileKey = company.eFile ? company.key : ""});
        if (*company.realm != '\0') service.SetRealm(company.userId, company.realm);
    }
}

// Throws with the reason when the service cannot open the account. An exchange would only report a failed connection.
void CheckAccount(host::LocalService& service) {
    if (const std::string id = GetPsid(); Knows(service, id)) service.SetServices(id, std::nullopt, std::nullopt);
}

void OfferUpdates(host::LocalService& service) {
    host::Channels channels(service);
    channels.Trust(state::AppFolder());
    channels.PublishNewestTaxTable();
}

// A local service that was started by hand in the state folder keeps its authority there while it runs.
void TrustServicesIn(const std::string& folder) {
    std::error_code missing;
    for (const auto& entry : std::filesystem::directory_iterator(folder, missing)) {
        if (entry.path().extension() == ".pem") HttpClient::TrustAuthority(entry.path().string());
    }
}

void SetAddressSetting(const std::string& key, const std::string& value) {
    if (!_UtilWritePrivateProfileString(
            "Addresses", key.c_str(), value.c_str(), GetVXDataIniFileName().c_str(), __FILE__, __LINE__)) {
        throw std::runtime_error("The settings could not be written.");
    }
}

// A setting of the section "Addresses" is a host or a whole address.
void RedirectAddressSettings(const std::string& server) {
    const SettingsText settings(ReadWholeFile(GetVXDataIniFileName().c_str()).value_or(""));
    for (const std::string_view key : settings.Keys("Addresses")) {
        std::string value(*settings.Find("Addresses", key));
        const std::string host = HostOf(value);
        if (!host.empty()) SetAddressSetting(std::string(key), value.replace(value.find(host), host.size(), server));
    }
}

// The shipped addresses name a fixed port, but the local service takes any free one.
void SetServiceAddress(const std::string& address) {
    host::RedirectCatalogue(state::AppFolder(), HostOf(address));
    host::SetCatalogueValue(state::AppFolder(), "DirectDeposit", "DDEmpPayUrl", address);
    host::SetCatalogueValue(state::AppFolder(), "DDPayrollService", "DDEmpPayUrl", address); // for signed-in users
    RedirectAddressSettings(HostOf(address));
    SetAddressSetting("EFileHost", HostOf(address));
    SetAddressSetting("UpdateHost", HostOf(address));
    SetAddressSetting("AccountServiceHost", HostOf(address));
}

void TellThatNothingIsShown(const std::exception& error) {
    LogShownText(Util::LogError, error.what());
    std::cout << "\nWhat the payroll service holds cannot be shown. The reason is in " << state::Folder()
              << "/payroll.log.\n";
}

} // namespace

Connection::Connection()
    : m_turn(state::Folder() + "/service.lock", state::PathLock::Mode::Exclusive,
             "Another step is talking to the payroll service. This one waits for its end.\n"
             "If a window of the other step is open, it waits there for your answer.\n") {
    std::signal(SIGPIPE, SIG_IGN); // otherwise "./run | head" would end the program before the payroll is sent
    const char* const other = std::getenv("PAYROLL_SERVICE");
    if (!other || *other == '\0') {
        m_local.emplace(state::Folder() + "/service");
        m_local->SignIn(Authorization());
        CreateExampleAccounts(*m_local);
        CheckAccount(*m_local);
        OfferUpdates(*m_local);
    } else {
        TrustServicesIn(state::Folder() + "/service");
    }
    const std::string address = m_local ? m_local->Address() : other;
    SetServiceAddress(address);
    host::SignIn(Authorization());
    if (HttpsHostOf(address) == "localhost") Terminal().SignIn({HttpsServerOf(address), Authorization()});
    current = this;
}

Connection::~Connection() { current = nullptr; }

const Connection* Connection::Current() { return current; }

std::optional<host::VendorHoldings> Connection::VendorHoldings() const {
    if (!m_local || !Knows(*m_local, GetPsid())) return {};
    return m_local->VendorPayments(GetPsid());
}

std::optional<host::ServiceHoldings> Connection::HoldingsToShow() const try {
    if (!m_local || !Knows(*m_local, GetPsid())) return {};
    return m_local->Holdings(GetPsid());
} catch (const std::exception& error) {
    TellThatNothingIsShown(error);
    return {};
}

std::optional<host::VendorHoldings> Connection::VendorHoldingsToShow() const try {
    return VendorHoldings();
} catch (const std::exception& error) {
    TellThatNothingIsShown(error);
    return {};
}

bool Connection::SetStatus(FSFeature feature, std::int32_t status) {
    if (!m_local) return false;
    const auto of = [&](FSFeature one) {
        return one == feature ? std::optional(static_cast<host::LocalService::Status>(status)) : std::nullopt;
    };
    const std::string id = GetPsid();
    if (id.empty()) return true;
    m_local->SetServices(id, of(FeatureDD), of(FeatureTFP));
    if (const auto vendors = of(FeatureDD4V)) m_local->SetVendorDeposits(id, *vendors);
    return true;
}

void Connection::SetTaxServiceStart(DateType32 day) {
    if (!m_local || GetPsid().IsEmpty()) return;
    const Util::TString start = Util::FormatText("%d%02d%02d", day.GetFullYear(), day.GetMonth(), day.GetDay());
    m_local->SetServices(GetPsid(), {}, {}, start.str());
}

bool Connection::DecideForAgencies(bool acknowledge) {
    if (m_local) m_local->DecideForAgency(GetPsid(), "", acknowledge);
    return m_local.has_value();
}

void Connection::WriteUpdateDisk() {
    if (!m_local) return;
    host::Channels channels(*m_local);
    channels.WriteDisk(state::UpdateDiskFolder(), channels.NewestTaxTable());
}

std::string Connection::PinPath() { return state::Folder() + "/pin"; }

std::string Connection::Pin() {
    constexpr std::uint32_t digits = 8;
    return Secret("The PIN", PinPath(), "", digits);
}

std::string Connection::Authorization() {
    constexpr std::uint32_t digits = 48;
    constexpr std::string_view name = "Authorization: ";
    const std::string path = state::Folder() + "/authorization";
    const std::string header = Secret("The sign-in", path, "Authorization: Bearer ", digits);
    if (!header.starts_with(name) || header.size() == name.size())
        throw std::runtime_error("The sign-in in " + path + " is damaged. Delete that file, and a new one is made.");
    return header;
}
