#include "wizards/adjustmentslog.h"

#include "host/commandhub/runner.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/text.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "host/windows/paths.h"
#include "resources/texts/service.h"
#include "service/psdates.h"

namespace {

// The values are encoded for HTML.
template <class... Values>
void PrintText(CLogFile& log, TextId format, const Values&... values) {
    log.Print(ResourceText(format).c_str(), Util::XMLEncode(values)...);
}

} // namespace

bool CWageAndTaxAdjsLog::Start() {
    Close(); // a cancelled run leaves the log open
    m_employee = 0;
    m_date = {};
    return AddHeader();
}

bool CWageAndTaxAdjsLog::AddHeader() {
    const Util::TString name = ResourceText(text::AdjustmentsFileName);
    if (!Open(name)) return false;
    Clear();
    PrintText(*this, text::AdjustmentsHead);
    PrintText(*this, text::AdjustmentsTitle, GetPreferences()->GetCompanyName(),
              DateToString(GetSystemDate(), FourDigitYear), NativePath(GetFileName().c_str()).string());
    PrintText(*this, text::AdjustmentsHeadEnd);
    return !LostText();
}

bool CWageAndTaxAdjsLog::AddAdjustmentLine(DateType32 date, const CPayrollEmployee& employee, const CCPayItem& item,
                                           Util::TextView wageBase, Util::TextView income, Util::TextView tax) {
    const bool newBlock = date != m_date;
    if (newBlock && !m_date.IsZero()) AddQuarterBreak();
    m_date = date;
    if (newBlock || employee.GetRecNum() != m_employee) AddEmployeeQuarterHeader(employee);
    PrintText(*this, text::AdjustmentsLine, item.GetName(), tax, wageBase, income);
    return true;
}

void CWageAndTaxAdjsLog::AddEmployeeQuarterHeader(const CPayrollEmployee& employee) {
    char quarter[32];
    PrintText(*this, text::AdjustmentsHeading, PSGetQuarterLabel(quarter, DateToQuarter(m_date)), employee.GetName());
    PrintText(*this, text::AdjustmentsColumns);
    m_employee = employee.GetRecNum();
}

void CWageAndTaxAdjsLog::AddQuarterBreak() { PrintText(*this, text::AdjustmentsBlockEnd); }

bool CWageAndTaxAdjsLog::Finish() {
    if (m_employee == 0) PrintText(*this, text::NoAdjustments);
    m_employee = 0;
    PrintText(*this, text::AdjustmentsEnd);
    Close();
    return true;
}

void CWageAndTaxAdjsLog::ViewHtml() {
    Close();
    CArguments arguments;
    arguments.PutString("url", GetFileName());
    arguments.PutString("HideURL", "y");
    arguments.PutString("showToolbar", "y");
    arguments.PutString("modal", "no");
    arguments.PutString("target", "wageTaxAdjs");
    ExecuteCommandDelayed({"vxw:vxbrowser", arguments});
}
