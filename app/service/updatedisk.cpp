#include "app/service/updatedisk.h"

#include "host/corekit/text.h"
#include "updates/updatedigest.h"

#include <fstream>
#include <stdexcept>
#include <utility>

namespace fs = std::filesystem;

namespace {

std::string Element(const std::string& name, const std::string& value) {
    return '<' + name + '>' + Util::XMLEncode(value).str() + "</" + name + ">\n";
}

std::string Description(const std::string& file, const std::string& version, const std::string& date) {
    const std::pair<const char*, std::string> channel[] = {
        {"Name", "Tax table " + version}, {"Alias", "_PAYROLL"}, {"File", file}, {"Version", version}};
    std::string fields;
    std::uint32_t checksum = 0;
    for (const auto& [name, value] : channel) {
        fields += Element(name, value);
        checksum += ComputeUpdateTextDigest(value);
    }
    return "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<LundaDiskUpdate>\n" + Element("Format", "1.0") +
           Element("Hash", std::to_string(static_cast<std::int32_t>(checksum))) + "<ChannelUpdates>\n" +
           Element("Date", date) + "<Product>\n" + Element("Release", "VX34") + Element("Path", "Payroll\\") +
           "<Channel>\n" + fields + "</Channel>\n</Product>\n</ChannelUpdates>\n</LundaDiskUpdate>\n";
}

void Write(const fs::path& path, const std::string& content) {
    if (!(std::ofstream(path, std::ios::binary) << content).flush())
        throw std::runtime_error(path.string() + " could not be written. Check that the disk is not full.");
}

} // namespace

void WriteUpdateDisk(const fs::path& folder, const std::string& package, const std::string& version,
                     const std::string& date) {
    const std::string file = "PAYRL[" + version + "].vxc";
    fs::create_directories(folder / "Payroll");
    Write(folder / "Payroll" / file, package);
    Write(folder / "update3.dat", Description(file, version, date));
}
