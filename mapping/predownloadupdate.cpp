// Walks over the changes that an update brings.
#include "mapping/predownloadupdate.h"

#include "exchange/pspalvosession.h"
#include "foundation/deletedlogs.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/texts.h"
#include "host/hostshell/application.h"
#include "host/ofxmodel/objects.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "mapping/predownload.h"
#include "mapping/pscpempdownload.h"
#include "mapping/pscprefs.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "mapping/recorduse.h"
#include "resources/texts/restrictions.h"
#include "sync/psmanage.h"

#include <set>
#include <string>

namespace {

template <class Object>
bool NamesClass(const Object* object) {
    return object && object->ValidateTag(OE_ID_HALVPS_CLASS) && !IsOfxMarker(object->GetClass());
}

bool LinesNameClass(const OEPayCheck& paycheck) {
    for (std::uint32_t i = 0; i < paycheck.GetNumSalaryLine(); ++i)
        if (NamesClass(paycheck.GetSalaryLine(i))) return true;
    for (std::uint32_t i = 0; i < paycheck.GetNumHourlyWageLine(); ++i)
        if (NamesClass(paycheck.GetHourlyWageLine(i))) return true;
    return false;
}

bool LinesNameClass(const OEPayrollTx& transaction) {
    for (std::uint32_t i = 0; i < transaction.GetNumTxLine(); ++i)
        if (NamesClass(transaction.GetTxLine(i))) return true;
    return false;
}

bool ProcessItemOfAnyKind(CPreDownloadDataManager& names, const OEPayrollItemMod& item) {
    if (const auto* const kind = item.GetSalaryItem()) return names.ProcessOfxSalaryItem(kind);
    if (const auto* const kind = item.GetHourlyItem()) return names.ProcessOfxSalaryItem(kind);
    if (const auto* const kind = item.GetBonusItem()) return names.ProcessOfxBonusItem(kind);
    if (const auto* const kind = item.GetAdditionItem()) return names.ProcessOfxAdditionItem(kind);
    if (const auto* const kind = item.GetDeductionItem()) return names.ProcessOfxDeductionItem(kind);
    if (const auto* const kind = item.GetContributionItem()) return names.ProcessOfxContributionItem(kind);
    if (const auto* const kind = item.GetCommissionItem()) return names.ProcessOfxCommissionItem(kind);
    if (const auto* const kind = item.GetTaxItem()) return names.ProcessOfxTaxItem(kind);
    if (const auto* const kind = item.GetDirectDepositItem()) return names.ProcessOfxDirectDepositItem(kind);
    return true;
}

void ReportNameIsTaken(const std::string& name, std::int16_t byType) {
    constexpr TextId holders[] = {text::TakenByCustomer, text::TakenByVendor, text::TakenByEmployee}; // by name type
    const TextId holder = byType >= CustomerName && byType <= EmployeeName ? holders[byType] : text::TakenByOtherName;
    VXWarnMsgO({HERE}, ParamString(ResourceText(text::EmployeeNameTaken), name, ResourceText(holder)).str());
}

bool IsRenamed(const CPayrollEmployee& employee, const OEPayrollUpdateData& data) {
    const std::int16_t id = employee.GetPayrollServiceID();
    for (std::uint32_t i = 0; id != 0 && i < data.GetNumEmployeeMod(); ++i) {
        const OEEmployeeMod& change = *data.GetEmployeeMod(i);
        if (OfxStringToLong(change.GetEmployeeID()) != id) continue;
        const Util::TString name = OfxEmployeeModToVXFullName(change, employee);
        return !name.IsEmpty() && name != employee.GetName();
    }
    return false;
}

// Whether the download itself frees the name that `holder` has.
bool GivesUpName(const CName& holder, const OEPayrollUpdateData& data) {
    if (holder.GetType() != EmployeeName) return false;
    const CPayrollEmployee employee(holder.GetRecNum());
    // A download doesn't delete an employee who is in use, so the name stays taken.
    if (data.EmployeeWasDeleted(std::to_string(employee.GetPayrollServiceID()))) return !IsUsedByTransaction(employee);
    return IsRenamed(employee, data);
}

// After a lost response the service also reports the company's own deletions, which change nothing here.
bool DeletesListRecords(const OEPayrollUpdateData& data) {
    CWendraDeletedItemsLog log;
    std::set<std::int32_t> ownItems, ownEmployees;
    for (auto id = log.FirstPayItem(); id != 0; id = log.NextPayItem()) ownItems.insert(id);
    for (auto id = log.FirstEmp(); id != 0; id = log.NextEmp()) ownEmployees.insert(id);
    for (std::uint32_t i = 0; i < data.GetNumPayrollItemDelID(); ++i)
        if (!ownItems.contains(OfxStringToLong(data.GetPayrollItemDelID(i)))) return true;
    for (std::uint32_t i = 0; i < data.GetNumEmployeeDelID(); ++i)
        if (!ownEmployees.contains(OfxStringToLong(data.GetEmployeeDelID(i)))) return true;
    return false;
}

// Company-wide changes require single-user mode.
bool NeedsFileForItself(const OEPayrollUpdateData& data, const CPayrollServiceManager& manager) {
    const OECompanyInfoMod* const company = data.GetCompanyInfoMod();
    if (company && !manager.m_bSkipCompanyInfo && DifferentOfxCompanyInfoModToVXPrefs(company)) return true;
    if (!manager.m_bSkipPayrollItems && DeletesListRecords(data)) return true;
    for (std::uint32_t i = 0; !manager.m_bSkipEmployees && i < data.GetNumEmployeeMod(); ++i)
        if (data.GetEmployeeMod(i)->GetNumCustomField() > 0) return true;
    return OfxUpdateDataUsesClasses(&data, manager) && !PrefGetPrefHandle()->GetUseClasses();
}

void Redraw() {
    if (PSPalvoSession::_pPaySession) PSPalvoSession::_pPaySession->ForceRedraw();
}

bool Refuse(PSStatErrCode code, bool alreadyTold) {
    if (PSPalvoSession* const session = PSPalvoSession::_pPaySession) {
        session->SetStatus(PSStepProcessResponses, PSKindResponses, code);
        if (alreadyTold) session->DisableMsgDisplay();
    }
    return false;
}

} // namespace

bool TakesCompanyInfo(const CPayrollServiceManager& manager) {
    return !manager.m_bSkipCompanyInfo &&
           (manager.m_bDisasterRecovery || !GetPPayrollDynPrefs()->GetWendraToken().IsEmpty());
}

bool OfxUpdateDataUsesClasses(const OEPayrollUpdateData* data, const CPayrollServiceManager& manager) {
    for (std::uint32_t i = 0; !manager.m_bSkipEmployees && i < data->GetNumEmployeeMod(); ++i)
        if (NamesClass(data->GetEmployeeMod(i)->GetPayroll())) return true;
    for (std::uint32_t i = 0; !manager.m_bSkipPaycheckMods && i < data->GetNumPayCheckMod(); ++i)
        if (NamesClass(data->GetPayCheckMod(i)) || LinesNameClass(*data->GetPayCheckMod(i))) return true;
    for (std::uint32_t i = 0; !manager.m_bSkipPayrollTxs && i < data->GetNumPayrollTxMod(); ++i)
        if (LinesNameClass(*data->GetPayrollTxMod(i))) return true;
    return false;
}

bool CPreDownloadDataManager::ProcessOfxEmployeeMod(OEEmployeeMod* employee, OEPayrollUpdateData* data) {
    if (!employee->ValidateTag(OE_ID_HALVPS_EMPID)) {
        Log::CheckFailed("pOfxEmployeeMod->ValidateTag (OE_ID_HALVPS_EMPID)");
        return false;
    }
    CPayrollEmployee known;
    if (!VXWendraEmpIDToEmp(known, employee->GetEmployeeID())) return false;
    const std::string name = OfxEmployeeModToVXFullName(*employee, known).str();
    if (name.empty()) {
        if (known.IsValid()) return true;
        Log::Error("PS_ERROR: Cannot recover employee without name\n");
        return false;
    }
    const ReadWatch reads;
    CName named(known.IsValid() ? known.GetRecNum() : CAbstractEdListElement::newRecord);
    named.SetName(name);
    const CName other = FindDuplicateName(named);
    if (reads.Failed()) return false;
    if (!other.IsValid()) return true;
    bool isFree = GivesUpName(other, *data);
    if (!isFree && IsListedUnderOtherName(*employee)) {
        named.SetName(ReadOfxText(employee->GetEmployeeName()).View());
        isFree = !FindDuplicateName(named).IsValid();
    }
    if (reads.Failed()) return false;
    if (isFree) return true;
    ReportNameIsTaken(name, other.GetType());
    return false;
}

bool CPreDownloadDataManager::ProcessPeopleAndItems(OEPayrollUpdateData& data) {
    const CPayrollServiceManager& manager = *GetActivePayrollServiceManager();
    for (std::uint32_t i = 0; !manager.m_bSkipPayrollItems && i < data.GetNumPayrollItemMod(); ++i) {
        const OEPayrollItemMod& item = *data.GetPayrollItemMod(i);
        if (!data.PayrollItemWasDeleted(item.GetPayrollItemID()) && !ProcessItemOfAnyKind(*this, item)) return false;
    }
    for (std::uint32_t i = 0; !manager.m_bSkipEmployees && i < data.GetNumEmployeeMod(); ++i) {
        OEEmployeeMod& employee = *data.GetEmployeeMod(i);
        if (data.EmployeeWasDeleted(employee.GetEmployeeID())) continue;
        if (!ProcessOfxEmployeeMod(&employee, &data)) return false;
        const OEPayroll* const payroll = employee.GetPayroll();
        if (payroll && !UpdateDictOfxClassNameToVXClass(payroll->GetClass().GetText())) return false;
    }
    return true;
}

bool CPreDownloadDataManager::ProcessChanges(const OEPayrollUpdateData& data) {
    const CPayrollServiceManager& manager = *GetActivePayrollServiceManager();
    for (std::uint32_t i = 0; !manager.m_bSkipPaycheckMods && i < data.GetNumPayCheckMod(); ++i)
        if (!ProcessWithLines(*data.GetPayCheckMod(i))) return false;
    for (std::uint32_t i = 0; !manager.m_bSkipPayrollTxs && i < data.GetNumPayrollTxMod(); ++i)
        if (!ProcessWithLines(*data.GetPayrollTxMod(i))) return false;
    return true;
}

bool CPreDownloadDataManager::ProcessOfxPayrollUpdateData(OEPayrollUpdateData* data) {
    if (!data) {
        Redraw();
        return true;
    }
    const CPayrollServiceManager* const manager = GetActivePayrollServiceManager();
    if (!manager) return false; // only an exchange brings changes
    const ReadWatch reads;
    if (MultiUserMode()) {
        if (NeedsFileForItself(*data, *manager)) return Refuse(PSStatNeedsSingleUser, false);
    } else if (OfxUpdateDataUsesClasses(data, *manager) && !PrefGetPrefHandle()->GetUseClasses()) {
        PrefGetPrefHandle()->SetUseClasses(1);
        if (!PrefsWriteAll(PrefGroupCompany)) return Refuse(PSStatNotProcessed, false);
    }
    const OECompanyInfoMod* const company = TakesCompanyInfo(*manager) ? data->GetCompanyInfoMod() : nullptr;
    const bool good =
        (!company ||
         UpdateDictOfxAccountNameToVXAccnt(company->GetPayrollAccountName().GetText(), PayrollBankAccount)) &&
        ProcessPeopleAndItems(*data) && ProcessChanges(*data);
    if (reads.Failed()) return Refuse(PSStatNotProcessed, false);
    if (!good) return Refuse(PSStatNamesNotResolved, true);
    Redraw();
    return true;
}
