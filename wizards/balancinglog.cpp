// The log of the differences that the balancing has shown. It is built from the texts of the result panes.
#include "host/corekit/files.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/money.h"
#include "host/hostshell/application.h"
#include "host/windows/machine.h"
#include "resources/forms.h"
#include "resources/texts/files.h"
#include "wizards/signuphelpers.h"
#include "wizards/wizapply.h"

#include <cstdio>
#include <span>

using namespace form::SignUp;
using namespace SignUp;

namespace {

constexpr std::int32_t maxLabelLength = 100;
constexpr std::uint32_t showHidden = 0, showMaximized = 3;
constexpr std::uint32_t firstStartResult = 32; // lower results of WinExec are failures

// The labels of the lines that are compared, from line 0 on.
constexpr std::int16_t federalLabels[] = {
    IncomeTaxLabel, SocialSecurityWagesLabel, SocialSecurityTipsLabel, MedicareWagesLabel, AdvanceCreditLabel};
constexpr std::int16_t taxLabels[] = {WageBaseLabel, TaxLabel};

// The log lies beside the company file.
std::string PathOf(TextId name) {
    const std::string company = GetDataFilename().str();
    const std::string folder = company.empty() ? GetStartupDir().str() : company.substr(0, company.rfind('\\') + 1);
    return folder + ResourceText(name).str();
}

std::uint32_t Start(const char* command, const std::string& path, std::uint32_t show) {
    return WinExec(Util::FormatText(command, path).c_str(), show);
}

bool WriteText(const std::string& path, const std::string& text) {
    std::FILE* const file = Util::_VXfopen(path.c_str(), "w");
    if (!file) return false;
    const bool written = std::fputs(text.c_str(), file) >= 0;
    return std::fclose(file) == 0 && written;
}

} // namespace

void CWizApply::GenerateBalancingLog(FormMgrTag* form, FederalStateOtherType kind) {
    constexpr std::int32_t unknownKind = 1798, detail = 10000;
    if (kind != FederalSection && kind != StateSection)
        return ErrorHandler(unknownKind, {HERE}, detail, 0, 0, LogAndShowError);
    const bool isFederal = kind == FederalSection;
    const std::int32_t tax = isFederal ? BalancingData::federal : m_slides->CurrentTax();
    const std::int32_t item = isFederal ? BalancingData::federal : m_balancing->GetTaxes()[tax].item;
    const auto label = [form](std::int16_t object) { return ObjText({form, object}, maxLabelLength); };

    std::string section = isFederal ? ResourceText(text::BalancingLogFederalHeading).str()
                                    : Filled(text::BalancingLogTaxHeading, CCPayItem(item).GetName());
    section += Filled(text::BalancingLogColumns, "", label(FiledHead), label(ComputedHead), label(DifferenceHead));
    std::int16_t line = 0;
    for (const std::int16_t object : isFederal ? std::span<const std::int16_t>(federalLabels) : taxLabels) {
        const BalancingData::Comparison sums = m_balancing->Compare(tax, line++);
        if (!sums.Differs()) continue;
        section += Filled(text::BalancingLogColumns, label(object), Money2Str(sums.entered), Money2Str(sums.computed),
                          Money2Str(BalAbs(sums.Difference())));
    }
    m_log[item] = section;
}

// Comes before the file is opened or printed, since it may hold the differences of an earlier comparison.
bool CWizApply::WriteBalancingLog() {
    m_logViewed = true; // the panes have shown the same, so a file that cannot be written does not hold the user up
    const std::string path = PathOf(text::BalancingLogToWrite);
    std::string log = ResourceText(text::BalancingLogHead).str();
    for (const auto& [item, section] : m_log) log += section;
    const bool isWritten = WriteText(path, log);
    if (!isWritten) WarnMsgO({HERE}, textlist::Service, Filled(text::BalancingLogNotWritten, path));
    return isWritten;
}

void CWizApply::OpenBalancingLog() {
    const std::string path = PathOf(text::BalancingLogToShow);
    if (WriteBalancingLog() && Start("write \"%s\"", path, showMaximized) < firstStartResult)
        VXWarnMsgO({HERE}, Filled(text::FileNotShown, path));
}

void CWizApply::PrintBalancingLog() {
    const std::string path = PathOf(text::BalancingLogToShow);
    if (WriteBalancingLog() && Start("write /p \"%s\"", path, showHidden) < firstStartResult)
        Refuse(text::LogNotPrinted);
}
