#include "app/host/channels.h"

#include "app/host/localservice.h"
#include "app/host/wholefile.h"
#include "app/service/fields.h"
#include "host/hostbase/dates.h"

namespace host {

std::string Channels::Value(const std::string& command) {
    return fields::Split(m_service.RunCommand(command).at(0)).at(1);
}

void Channels::Trust(const std::string& appFolder) {
    const std::filesystem::path place = std::filesystem::path(appFolder) / "Channels.pub";
    const std::string key = Value("public key");
    if (!std::filesystem::exists(place) || ReadFile(place) != key) ReplaceFile(place, key);
}

std::uint32_t Channels::NewestTaxTable() { return static_cast<std::uint32_t>(std::stoul(Value("newest tax table"))); }

std::string Channels::PayrollPackage(std::uint32_t taxTableVersion) {
    return Value(fields::Join({"payroll package", std::to_string(taxTableVersion)}));
}

std::string Channels::Sign(const ChannelPackage& package) {
    std::string command = fields::Join({"sign package", package.channel, package.edition});
    for (const PackageFile& file : package.files) {
        fields::Append(command, file.path);
        fields::Append(command, file.content);
    }
    return Value(command);
}

void Channels::Publish(const std::string& channel, const std::string& edition, const std::string& bytes,
                       Delivery delivery) {
    m_service.RunCommand(
        fields::Join({"publish", channel, edition, bytes, delivery == Delivery::Cut ? "cut" : "whole"}));
}

void Channels::PublishNewestTaxTable() {
    const std::uint32_t version = NewestTaxTable();
    Publish("Payroll", std::to_string(version), PayrollPackage(version));
}

void Channels::WriteDisk(const std::string& folder, std::uint32_t taxTableVersion) {
    const std::string today = DateToString(GetSystemDate(), FourDigitYear);
    m_service.RunCommand(fields::Join({"update disk", folder, std::to_string(taxTableVersion), today}));
}

} // namespace host
