#include "service/servicesguidefile.h"

#include "host/corekit/folders.h"
#include "host/corekit/inifile.h"
#include "host/corekit/text.h"
#include "host/hostbase/files.h"
#include "host/small/statereset.h"
#include "host/windows/paths.h"
#include "service/servicesguide.h"
#include "service/signedfile.h"

#include <cstdint>
#include <optional>
#include <string>

namespace {

enum class Choice : std::uint8_t { Undecided, Regular, Alternative };
Choice choice = Choice::Undecided; // decided by the first read, for the life of the process

constexpr std::uint32_t valueBufferSize = 1000;
constexpr std::uint32_t checksumBufferSize = 100;

Util::TString Redirected(const Util::TString& path) {
    return Util::ReDirectFile::GetReDirectFileInstance().GetRedirectedFileWithSourceInfo(path, __FILE__, __LINE__);
}

bool FileExists(const Util::TString& path) {
    GlueFSSpecTag spec;
    return GlueMakeStartupFSSpec(path.c_str(), spec) == 0 && GlueExists(spec);
}

std::optional<std::string> ReadSignedFileBody(const Util::TString& path) {
    const std::optional<std::string> file = ReadWholeFile(path.c_str());
    const std::optional<std::string_view> body = file ? signedfile::Body(*file) : std::nullopt;
    return body ? std::optional(std::string(*body)) : std::nullopt;
}

std::optional<std::int32_t> ComputeSignedFileChecksum(const Util::TString& path) {
    const std::optional<std::string> body = ReadSignedFileBody(path);
    return body ? std::optional(signedfile::Checksum(*body)) : std::nullopt;
}

} // namespace

ServicesGuideFileMonitor* ServicesGuideFileMonitor::m_instance = nullptr;

ServicesGuideFileMonitor& ServicesGuideFileMonitor::Instance() {
    if (!m_instance) m_instance = new ServicesGuideFileMonitor;
    return *m_instance;
}

void ServicesGuideFileMonitor::ReleaseMonitor() {
    delete m_instance;
    m_instance = nullptr;
}

ServicesGuideFileMonitor::ServicesGuideFileMonitor()
    : m_path(EmployeeManagement::ServicesGuide::GetServicesGuideFilePath(false)) {
    FileSystem::FileMonitor::BeginMonitoringFile(m_path, this, true);
}

ServicesGuideFileMonitor::~ServicesGuideFileMonitor() { FileSystem::FileMonitor::EndMonitoring(this); }

bool ServicesGuideFileMonitor::IsFileSigned() {
    if (!m_changed) return m_signed;
    m_signed = IsFileSignedInternal(m_path);
    m_changed = !m_signed; // an invalid file is checked again on every query
    return m_signed;
}

void ServicesGuideFileMonitor::FileChanged(const char*) {
    m_changed = true;
    EmptyFeatureCaches();
}

bool IsFileSignedInternal(Util::TString path) {
    const Util::TString file = Redirected(path);
    char expected[checksumBufferSize];
    if (_UtilGetPrivateProfileString(
            "Control", "Value", "", expected, sizeof expected, file.c_str(), __FILE__, __LINE__) == 0) {
        return false;
    }
    const std::optional<std::int32_t> computed = ComputeSignedFileChecksum(file);
    return computed && Util::CompareStrings(expected, std::to_string(*computed)) == 0;
}

void ResetCatalogueChoice() { choice = Choice::Undecided; }

namespace EmployeeManagement {

Util::TString ServicesGuide::GetServicesGuideFolder() {
    return Util::ReDirectFile::GetReDirectFileInstance().GetDirectoryFromId(Util::ReDirectFile::Catalogue) +
           "Components\\Payroll\\";
}

Util::TString ServicesGuide::GetServicesGuideFilePath(bool regularOnly) {
    const Util::TString regular = Redirected(GetServicesGuideFolder() + "DEROzurirav.dat");
    if (regularOnly) return regular;
    const Util::TString alternative = Redirected(GetServicesGuideFolder() + "TSServices.dat");
    if (choice == Choice::Undecided) {
        const bool isValid = FileExists(alternative) && IsFileSignedInternal(alternative);
        choice = isValid ? Choice::Alternative : Choice::Regular;
    }
    return choice == Choice::Alternative ? alternative : regular;
}

bool ServicesGuide::ReadServicesGuideValue(const Util::TString& section, const Util::TString& key,
                                           Util::TString& value) {
    char found[valueBufferSize];
    const Util::TString path = GetServicesGuideFilePath(false);
    const std::uint32_t length =
        GetPrivateProfileStringA(section.c_str(), key.c_str(), "", found, sizeof found, path.c_str());
    if (length == 0) return false;
    value = found;
    return true;
}

Util::TString ServicesGuide::GetServiceSectionSuffix(const ServiceLevel& level) {
    const CWendraAppNum::ServiceType type = level.GetType();
    const bool isKnown = SupportedServiceLevels().contains(type);
    std::string suffix = std::to_string(isKnown ? type : CWendraAppNum::SERVICE_NONE);
    if (level.GetSubType() != 0) suffix += "_" + std::to_string(level.GetSubType());
    return suffix;
}

Util::TString ServicesGuide::GetFeatureSectionName(const Util::TString& code) { return "Feature_" + code; }

Util::TString ServicesGuide::GetFeatureSectionName(FSFeature feature) {
    return GetFeatureSectionName(GetCodeFromFeature(feature));
}

} // namespace EmployeeManagement

const StateReset monitorReset(ServicesGuideFileMonitor::ReleaseMonitor, StateReset::DestroyObjects);
const StateReset choiceReset(ResetCatalogueChoice);
