#include "wizards/pdfforms.h"

#include "host/commandhub/runner.h"
#include "host/corekit/format.h"
#include "host/corekit/inifile.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/files.h"
#include "host/wageassets/resources.h"
#include "host/windows/machine.h"
#include "resources/texts/employeerecords.h"
#include "resources/texts/service.h"
#include "service/payrollstatus.h"

#include <cstdlib>

namespace {

constexpr std::int32_t oldestReader = 5; // its major version
constexpr char landingPage[] = "components/PdfDownload/pdf_landpg.html";

bool CheckPrinter() {
    char names[512];
    for (const char* const section : {"devices", "PrinterPorts"}) {
        if (_UtilGetProfileString(section, nullptr, "", names, sizeof names) != 0) return true;
    }
    WarnMsgO({HERE}, text::NoPrinter);
    return false;
}

bool ShowPage(const std::string& page) {
    CArguments arguments;
    arguments.PutString("URL", page);
    arguments.PutString("HideURL", "y");
    arguments.PutString("showToolbar", "no");
    arguments.PutString("modal", "Y");
    arguments.PutString("relativeURL", "y");
    arguments.PutString("center", "y");
    return ExecuteCommand({"vxw:vxbrowser", arguments}) > 0;
}

bool StartReader(const std::string& reader, std::int32_t document) {
    constexpr std::uint32_t showNormally = 5, firstSuccess = 32;
    const Util::TString name = ResourceText(textlist::Service.module, textlist::Service.number, document);
    const std::string command = '"' + reader + "\" \"" + GetPayrollChannelPath().str() + name.str() + '"';
    return WinExec(command.c_str(), showNormally) >= firstSuccess;
}

// Returns "" if the user has no suitable version.
std::string InstalledReader() {
    const std::string versions = "HKEY_CURRENT_USER\\Software\\Adobe\\Acrobat Reader";
    for (const std::string& version : RegistrySubkeys(versions.c_str())) {
        if (std::strtoll(version.c_str(), nullptr, 10) < oldestReader) continue;
        const std::string folder = RegistryValue((versions + '\\' + version + "\\InstallPath").c_str()).value_or("");
        if (!folder.empty() && folder != " ") return folder + "\\acroRd32.exe";
    }
    return {};
}

// Encodes only what would end the value or change its meaning; the pages take the rest as it is.
std::string AsQueryValue(const Util::TString& value) {
    std::string encoded;
    for (const char character : value.str()) {
        if (character == '%' || character == '&' || character == '#') encoded += Util::FormatText("%%%02X", +character);
        else encoded += character;
    }
    return encoded;
}

bool ShowInPage(const CArguments& arguments, const char* page, const char* defaultTitle) {
    if (GetFileMajorVersion(GetPdfReaderPath()) < oldestReader) return ShowPage(landingPage);
    Util::TString source, title = defaultTitle;
    if (!arguments.GetString("FrameSrc", &source)) return false;
    arguments.GetString("ScreenTitle", &title);
    return ShowPage(ResourceText(text::FormsPagesAddress).str() + page + "&FrameSrc=" + AsQueryValue(source) +
                    "&ScreenTitle=" + AsQueryValue(title));
}

} // namespace

std::string GetPdfReaderPath() {
    constexpr char delimiters[] = "\"%";
    const std::string command =
        RegistryValue("HKEY_CLASSES_ROOT\\AcroExch.Document\\shell\\open\\command").value_or("");
    const std::size_t begin = command.find_first_not_of(delimiters);
    if (begin == command.npos) return {};
    return command.substr(begin, command.find_first_of(delimiters, begin) - begin);
}

std::int32_t GetFileMajorVersion(const std::string& path) {
    return path.empty() ? -1 : ProductMajorVersion(path.c_str());
}

std::uint8_t StartPDF(std::int32_t document) {
    if (!CheckPrinter()) return false;
    const std::string reader = GetPdfReaderPath();
    const std::int32_t version = GetFileMajorVersion(reader);
    const bool isTooOld = version >= 0 && version < oldestReader;
    if (!reader.empty() && GFileExists(reader.c_str()) && !isTooOld) return StartReader(reader, document);
    ShowPage(landingPage);
    return false;
}

std::uint8_t StartWelcomePacketForms() { return StartPDF(text::WelcomePacketFile.entry); }

std::uint8_t StartWelcomePacketDDForms() { return StartPDF(text::DepositWelcomePacketFile.entry); }

std::uint8_t StartSignUpPDF(bool directDepositOnly) {
    if (!CheckPrinter()) return false;
    const std::string reader = InstalledReader();
    if (reader.empty()) ShowPage(landingPage);
    else StartReader(reader, (directDepositOnly ? text::DepositWelcomePacketFile : text::WelcomePacketFile).entry);
    return !reader.empty();
}

std::uint8_t StartEmploymentGuidePDF(const CArguments& arguments) {
    return ShowInPage(arguments, "EmploymentGuide/showPdf.html?", "Employment Guide");
}

std::uint8_t StartHrOrganizerPDF(const CArguments& arguments) {
    return ShowInPage(arguments, "showPdf.html?", "Useful Forms");
}
