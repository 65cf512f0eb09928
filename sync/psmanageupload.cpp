// Building the upload: everything that the company file has marked for the payroll service, in the order in which the
// service reads it.
#include "exchange/performancemonitor.h"
#include "foundation/deletedlogs.h"
#include "foundation/ofxtext.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/check.h"
#include "host/corekit/log.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "host/windows/results.h"
#include "mapping/fieldwriter.h"
#include "mapping/pscpemp.h"
#include "mapping/pscpitem.h"
#include "mapping/pscprefs.h"
#include "mapping/pscptx.h"
#include "service/behaviours.h"
#include "service/payrollstatus.h"
#include "service/psdates.h"
#include "service/psidqueries.h"
#include "sync/nonddhelper.h"
#include "sync/payrollruns.h"
#include "sync/psmanage.h"
#include "webservices/riskengineservice.h"

#include <algorithm>

namespace {

// An incomplete object is left out. Returns false if the object could not be created.
template <class Object>
bool Append(OEPayrollRq& request, void (OEPayrollRq::*append)(Object*), std::unique_ptr<Object> object,
            const char* check, Log::Place place = {}) {
    if (!Log::Check(object != nullptr, check, place)) return false;
    if (object->AllRequiredPresent()) (request.*append)(object.release());
    return true;
}

bool AddEmployee(OEPayrollRq& request, CPayrollEmployee& employee, bool whole, bool withAddress) {
    if (whole && WendraEmployeeIsNew(employee))
        return Append(request, &OEPayrollRq::AppendEmployee, VXEmployeeToOfxEmployee(employee), "pOfxEmployee");
    return Append(request, &OEPayrollRq::AppendEmployeeMod,
                  VXEmployeeToOfxEmployeeMod(employee, !whole, whole || withAddress), "pOfxEmployeeMod");
}

bool AddItem(OEPayrollRq& request, CCPayItem item) {
    if (WendraPayrollItemIsNew(item))
        return Append(request, &OEPayrollRq::AppendPayrollItem, VXPayrollItemToOfxPayrollItem(item), "pOfxPayrollItem");
    return Append(
        request, &OEPayrollRq::AppendPayrollItemMod, VXPayrollItemToOfxPayrollItemMod(item), "pOfxPayrollItemMod");
}

bool AddTransaction(OEPayrollRq& request, TransTag& trans) {
    if (WendraTargEverAcked(trans.GetTargetByIndex(0)))
        return Append(request, &OEPayrollRq::AppendPayrollTxMod, VXTransToOfxPayrollTxMod(&trans), "pOfxPayrollTxMod");
    return Append(request, &OEPayrollRq::AppendPayrollTx, VXTransToOfxPayrollTx(&trans), "pOfxPayrollTx");
}

bool HasContent(const OECompanyInfoMod& company) { return company.AllRequiredPresent() && company.AnyValidPresent(); }

void Count(const char* name, std::size_t count) { PerformanceDataMonitor::AddData(name, static_cast<double>(count)); }

// --- deletions

using DeletedItems = CWendraDeletedItemsLog;

template <auto Setter, class Id>
void AddDeleted(OEPayrollRq& request, const char* step, const char* counted, Id (DeletedItems::*first)(),
                Id (DeletedItems::*next)()) {
    const StepTiming timing(step);
    const FieldWriter write(request);
    DeletedItems log;
    std::size_t count = 0;
    for (Id id = (log.*first)(); id != 0; id = (log.*next)()) {
        write.template Text<Setter>(id);
        ++count;
    }
    Count(counted, count);
}

void AddOfxDeletedEmployees(OEPayrollRq& request) {
    AddDeleted<&OEPayrollRq::AppendEmployeeDelID>(request, "AddingOfDeletedEmployees_Ofx", "noOfDeletedEmployees_Ofx",
                                                  &DeletedItems::FirstEmp, &DeletedItems::NextEmp);
}

void AddOfxDeletedPayrollItems(OEPayrollRq& request) {
    AddDeleted<&OEPayrollRq::AppendPayrollItemDelID>(
        request, "AddingOfDeletedPayrollItems_Ofx", "noOfDeletedPayrollItems_Ofx", &DeletedItems::FirstPayItem,
        &DeletedItems::NextPayItem);
}

void AddOfxDeletedPayrollTxs(OEPayrollRq& request) {
    AddDeleted<&OEPayrollRq::AppendPayrollTxDelID>(
        request, "AddingOfDeletedPayrollTransactions_Ofx", "noOfDeletedPayrollTransactions_Ofx",
        &DeletedItems::FirstPayrollTx, &DeletedItems::NextPayrollTx);
}

void AddOfxDeletedPayChecks(OEPayrollRq& request) {
    AddDeleted<&OEPayrollRq::AppendPaycheckDelID>(request, "AddingOfDeletedPaychecks_Ofx", "noOfDeletedPayChecks_Ofx",
                                                  &DeletedItems::FirstPaycheck, &DeletedItems::NextPaycheck);
}

// This element is sent at every level.
void AddOfxRiskEngineSessionId(OEPayrollRq& request) {
    Util::TString id;
    RiskEngineService().GetKountSessionId(id);
    request.SetSessionId(TextOrNoValue(id));
}

// A company that signs up early starts on the suggested date, if that is still in the future.
DateType32 FileQuarterStart(DateType32 wanted) {
    return TaxServiceIsWantedNextYear() ? GetPreferences()->GetDtSuggstActDate() : wanted;
}

} // namespace

bool CPayrollServiceManager::AddOfxUploadData(OEPayrollRq* request) {
    const ReadWatch reads;   // what could not be read would be left out, and then confirmed as sent
    const UploadLevel level; // read once for all records
    m_bUploadBuilt = true;
    NonDDHelper::GetInstance().GetNonDDEligibilityStatus(); // computes the status on first use
    m_lastDeleted = CWendraDeletedItemsLog().LastEntry();
    m_lastVoided = CWendraVoidPaycheckLog().LastEntry();
    if (!m_uploadDataInfo.Collect(level) || !RenumberOvertakenPayrollTxs()) return false;
    ValidateComplianceSettings();
    if (!AddOfxEmployees(*request, level) || !AddOfxPayrollItems(*request) || !AddOfxPayrollTxs(*request) ||
        !AddOfxCompanyInfo(*request, level) ||
        !CPayrollRunDataManager(*request, m_uploadDataInfo, m_hrStatus).AddOfxPayrollRun()) {
        return false;
    }
    m_sendsPaychecks = request->GetNumPayrollRun() != 0;
    AddOfxDeletedEmployees(*request);
    AddOfxDeletedPayrollItems(*request);
    AddOfxDeletedPayrollTxs(*request);
    AddOfxDeletedPayChecks(*request);
    if (reads.Failed()) {
        m_hrStatus = E_FAIL;
        return false;
    }
    // The advice and the paychecks may disagree about a void that another user has saved in the meantime.
    if (CWendraVoidPaycheckLog().LastEntry() != m_lastVoided) {
        Log::Error("PS_ERROR: a paycheck was voided while the upload was being built\n");
        return false;
    }
    AddOfxRiskEngineSessionId(*request);
    return true;
}

bool CPayrollServiceManager::AddOfxEmployees(OEPayrollRq& request, const UploadLevel& level) {
    const StepTiming timing("AddingEmployeesInfo_Ofx");
    Count("numberOfPendingEmployees_Ofx", m_uploadDataInfo.m_pToSendEmployees.size());
    const bool always = level.Lists(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCFULLEMPS);
    const bool withAddress = EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData();
    return std::ranges::all_of(m_uploadDataInfo.m_pToSendEmployees, [&](std::int32_t record) {
        CPayrollEmployee employee(record);
        // Otherwise the employee is sent only because a paycheck names them.
        const bool whole = always || employee.GetToSend();
        return AddEmployee(request, employee, whole, withAddress);
    });
}

bool CPayrollServiceManager::AddOfxPayrollItems(OEPayrollRq& request) {
    const StepTiming timing("AddingOfPayrollItems_Ofx");
    Count("noOfPendingPayItems_Ofx", m_uploadDataInfo.m_pToSendPayItems.size());
    return std::ranges::all_of(
        m_uploadDataInfo.m_pToSendPayItems, [&](std::int32_t record) { return AddItem(request, CCPayItem(record)); });
}

bool CPayrollServiceManager::AddOfxPayrollTxs(OEPayrollRq& request) {
    const StepTiming timing("AddingOfPayrollTransaction_Ofx");
    Count("noOfPendingPayrollTransactions_Ofx", m_uploadDataInfo.m_pToSendPayrollTxs.size());
    const TransHolder trans(NewTrans(1));
    return trans && std::ranges::all_of(m_uploadDataInfo.m_pToSendPayrollTxs, [&](const PendingTxEntry& entry) {
               return TransTag::ReadTrans(entry.transRecNum, trans.get(), nullptr, 0, entry.view, 0) &&
                      AddTransaction(request, *trans);
           });
}

bool CPayrollServiceManager::AddOfxCompanyInfo(OEPayrollRq& request, const UploadLevel& level) {
    const StepTiming timing("AddingOfCompanyInformation_Ofx");
    std::unique_ptr<OECompanyInfoMod> company;
    if (GetPPayrollDynPrefs()->GetWendraSendCompanyInfo()) {
        if (GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(companyInfoInUpload))
            company = VXPrefsToOfxCompanyInfoMod();
        if (!company) {
            m_hrStatus = E_FAIL;
            return false;
        }
    }
    if (m_bSendTaxReady || !m_dtFileQuarterStart.IsZero()) {
        if (!company) company = NEW_OFX(CompanyInfoMod);
        if (!Log::Check(company != nullptr, "pOfxCompanyInfoMod")) return false;
        const FieldWriter<OECompanyInfo> write(*company);
        if (m_bSendTaxReady) write.Flag<&OECompanyInfo::SetTaxReady>(true);
        const DateType32 start = FileQuarterStart(m_dtFileQuarterStart);
        if (!start.IsZero()) write.Date<&OECompanyInfo::SetFileQuarterStartDate>(start);
    }
    if (!company || !HasContent(*company)) return true;
    // The levels list the realm for COINFO and COINFOMOD alike.
    const Util::TString realm = PayrollStatus::GetRealmID();
    if (!realm.IsEmpty()) {
        if (level.Lists(OE_ID_HALVPS_COINFO, OE_ID_HALVPS_REALMID)) company->SetRealmId(VXStringToOfxString(realm));
        else if (company->IsTagRequired(OE_ID_HALVPS_REALMID)) company->SetRealmId(ofx::NoValue);
    }
    if (HasContent(*company)) request.SetCompanyInfoMod(company.release());
    return true;
}
