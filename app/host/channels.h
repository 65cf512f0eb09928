#pragma once
// The provider as the publisher of updates, at the local service. The service offers only what it has been told to
// since it started:
//
//     host::Channels channels(service);
//     channels.Trust(appFolder);
//     channels.PublishNewestTaxTable();
#include "host/hostshell/package.h"

#include <cstdint>
#include <string>

namespace host {

class LocalService;

class Channels {
public:
    enum class Delivery : std::uint8_t { Whole, Cut };

    explicit Channels(LocalService& service) : m_service(service) {}

    // Puts the publisher's public key into the application's folder, a real path.
    void Trust(const std::string& appFolder);

    std::uint32_t NewestTaxTable(); // the version after the shipped one
    // These return a signed package. The payroll package holds the status file, the tax table and its page; its edition
    // is the table's version.
    std::string PayrollPackage(std::uint32_t taxTableVersion);
    std::string Sign(const ChannelPackage& package);

    // The bytes are sent to everybody whose edition of that channel sorts lower.
    void Publish(const std::string& channel, const std::string& edition, const std::string& bytes,
                 Delivery delivery = Delivery::Whole);
    void PublishNewestTaxTable();
    // Writes that payroll package as an update disk with today's date. The folder is a real path and is created.
    void WriteDisk(const std::string& folder, std::uint32_t taxTableVersion);

private:
    std::string Value(const std::string& command);

    LocalService& m_service;
};

} // namespace host
