/*
 * Supplies the product's name, version, settings file names, tracking code and start-up
 * parameters. The version, code and parameters are process-wide state behind accessor functions,
 * which the public functions read and replace. A single reset function returns all three to their
 * starting values.
 */
#include "host/hostbase/product.h"

#include "host/corekit/format.h"
#include "host/corekit/inifile.h"
#include "host/small/statereset.h"
#include "host/wageassets/resources.h"
#include "host/windows/paths.h"
#include "resources/texts/productnames.h"

#include <memory>

namespace {

CVXSysVersion& Version() {
    // A local static is constructed at the first call, so code that runs during static
    // initialization can use it too. The two accessors below work the same way.
    static CVXSysVersion version;
    return version;
}

Util::TString& TrackCode() {
    static Util::TString code;
    return code;
}

std::unique_ptr<CAppParameters>& Parameters() {
    static std::unique_ptr<CAppParameters> parameters;
    return parameters;
}

bool IsCodeCharacter(char character) {
    return (character >= '0' && character <= '9') || (character >= 'A' && character <= 'Z') ||
           (character >= 'a' && character <= 'z') || character == '_';
}

} // namespace

Util::TString GetVXDataIniFileName() { return AppFolder() + "VXData.ini"; }

Util::TString GetVXDebugIniFileName() { return AppFolder() + "VXDebug.ini"; }

Util::TString ReadIniString(std::int32_t list, std::int32_t entry, Util::TextView fallback) {
    // For other numbers the fallback is returned without reading the file.
    if (list != IniPayrollList || entry != IniCheckForPatches) return std::string_view(fallback);
    return ReadSetting(GetVXDataIniFileName(), "PayrollService", "CheckForPatches").value_or(std::string(fallback));
}

void UtilGetProdName(Util::TString& out, bool, bool, bool) { out = ResourceText(text::ProductName); }

Util::TString CVXSysVersion::GetText() const { return Util::FormatText("%d.%d", major, minor); }

CVXSysVersion GetCurrentSystemVersion() { return Version(); }

void SetCurrentSystemVersion(const CVXSysVersion& version) { Version() = version; }

void CTrackCode::SetTrackCode(const Util::TString& a, const Util::TString& b, const Util::TString& c) {
    TrackCode() = CreateTrackCode(a, b, c);
}

Util::TString CTrackCode::GetTrackCode() { return TrackCode(); }

Util::TString CTrackCode::CreateTrackCode(const Util::TString& a, const Util::TString& b, const Util::TString& c) {
    std::string code;
    // Each part is filtered before the test for emptiness, so a part such as "--" adds no
    // separator. The parts "a-b", "--" and "c d" give "ab_cd".
    for (const Util::TString* part : {&a, &b, &c}) {
        std::string characters = *part;
        std::erase_if(characters, [](char character) { return !IsCodeCharacter(character); });
        if (!characters.empty()) code += (code.empty() ? "" : "_") + characters;
    }
    return code;
}

CAppParameters* CAppParameters::Instance() { return Parameters().get(); }

void CAppParameters::Set(const char* stratum) {
    // Both this reset and the assignment below destroy the previous object, so a pointer from an
    // earlier Instance call must not be kept across Set.
    if (!stratum) return Parameters().reset();
    Parameters() = std::make_unique<CAppParameters>();
    Parameters()->m_stratum = stratum;
}

// Restores the defaults of CVXSysVersion, which are release kind 4 and version 34.0, an empty
// tracking code and no parameters, so that Instance returns null again.
const StateReset stateReset([] {
    Version() = {};
    TrackCode() = Util::TString();
    Parameters().reset();
});
