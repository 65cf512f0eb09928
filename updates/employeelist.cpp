#include "updates/employeelist.h"

#include "host/corekit/memory.h"
#include "host/dialogkit/picklists.h"
#include "host/hostbase/states.h"
#include "host/hostbase/working.h"
#include "host/ledgerentries/resources.h"
#include "host/recordstore/records.h"
#include "host/wagecalc/codes.h"
#include "host/wagecalc/employee.h"
#include "resources/picklists.h"
#include "resources/texts/mainworking.h"
#include "updates/workflowxml.h"

namespace {

using namespace workflow;
using Util::TString;

TString GetEmergencyRelationText(std::int32_t relation) {
    const auto release = [](PickListTag* list) { Util::GetMemoryManager()->Free(list); };
    const std::unique_ptr<PickListTag, decltype(release)> list(
        PickListIDLoadResource(pick::EmergencyRelation::Id, GetVXListsInstance()));
    return PickListText(list.get(), relation);
}

void WriteIds(XmlWriter& xml, const CPayrollEmployee& employee) {
    xml.Element("EmployeeID", RecordId(ExportableId(employee)));
    xml.Number("CreateTimeStamp", employee.GetTimeStamp());
    xml.Number("ModTimeStamp", employee.GetModTimeStamp());
    xml.Element("ListID", employee.GetListID());
    xml.Number("PayrollServiceID", employee.GetPayrollServiceID());
    xml.Element("ListStatus", employee.GetIsHidden() ? "Hidden" : "Visible");
}

void WriteName(XmlWriter& xml, const CPayrollEmployee& employee) {
    xml.Element("Salutation", employee.GetSalutation());
    xml.Element("Name", employee.GetName());
    xml.Element("FirstName", employee.GetFirst());
    xml.Element("MiddleName", employee.GetMi());
    xml.Element("LastName", employee.GetLast());
    xml.Element("DateOfBirth", employee.GetXMLDob());
}

void WriteContactDetails(XmlWriter& xml, const CPayrollEmployee& employee) {
    xml.Address(employeeAddressLines, [&](std::int16_t line) { return employee.GetAddr(line); });
    TString street1, street2, city, zip;
    VxEnumerations::StateType state = 0;
    employee.GetFormalCityStateAddr(street1, street2, city, state, zip);
    xml.Element("AddressStreet1", street1);
    xml.Element("AddressStreet2", street2);
    xml.Element("AddressCity", city);
    xml.Element("AddressState", StateNameFromStateType(state));
    xml.Element("AddressZip", zip);
    xml.Element("Email", employee.GetEmail());
    xml.Element("Phone1", employee.GetTel1());
    xml.Element("Phone2", employee.GetTel2());
    xml.Element("CellNum", employee.GetCellularNum());
    xml.Element("FaxNum", employee.GetFaxNum());
    xml.Element("PagerNum", employee.GetPagerNum());
}

void WriteEmergencyContacts(XmlWriter& xml, const CPayrollEmployee& employee) {
    const auto contact = [&](const char* sorting, const TString& name, const TString& phone, std::int32_t relation) {
        xml.Open("EmployeeEmergencyContact", "sorting", sorting);
        xml.Element("EmergName", name);
        xml.Element("EmergPhone", phone);
        xml.Element("Relation", GetEmergencyRelationText(relation));
        xml.Close();
    };
    xml.Open("EmployeeEmergencyContactList");
    contact(
        "0", employee.GetHrEmergencyName1(), employee.GetHrEmergencyPhoneNumber1(), employee.GetHrEmergencyRelation1());
    contact(
        "1", employee.GetHrEmergencyName2(), employee.GetHrEmergencyPhoneNumber2(), employee.GetHrEmergencyRelation2());
    xml.Close();
}

void WriteEmployment(XmlWriter& xml, const CPayrollEmployee& employee) {
    xml.Element("SSN", employee.GetXMLMaskedEmployeeSSN());
    xml.Element("UnmaskedSSN", employee.GetTaxID());
    xml.Open("EmploymentInfo");
    xml.Element("ReleaseDate", employee.GetXMLReleaseDate());
    xml.Flag("IsDeceased", employee.GetIsDeceased());
    xml.Element("HireDate", employee.GetXMLHireDate());
    xml.Close();
}

void WriteSickTime(XmlWriter& xml, const CPayrollEmployee& employee) {
    xml.Open("Sick");
    xml.Element("HrsRate", employee.GetXMLSickHrsRate());
    xml.Element("Accrued", employee.GetXMLSickAccrued());
    xml.Element("Limit", employee.GetXMLSickLimit());
    xml.Element("Used", employee.GetXMLSickUsed());
    xml.Flag("IsClear", employee.GetClearSick());
    xml.Element("YearBeginsOn", employee.GetXMLSickYearBeginsOn());
    xml.Element("AccrueAfter", employee.GetXMLSickAccrueAfter());
    xml.Element("AccrualType", employee.GetXMLSickAccrualType());
    xml.Close();
}

void WriteVacation(XmlWriter& xml, const CPayrollEmployee& employee) {
    xml.Open("Vacation");
    xml.Element("HrsRate", employee.GetXMLVacationHrsRate());
    xml.Element("Accrued", employee.GetXMLVacationAccrued());
    xml.Element("Limit", employee.GetXMLVacationLimit());
    xml.Element("Used", employee.GetXMLVacationUsed());
    xml.Flag("IsClear", employee.GetClearVacation());
    xml.Element("YearBeginsOn", employee.GetXMLVacationYearBeginsOn());
    xml.Element("AccrueAfter", employee.GetXMLVacationAccrueAfter());
    xml.Element("AccrualType", employee.GetXMLVacAccrualType());
    xml.Close();
}

void WritePaySchedule(XmlWriter& xml, const CPayrollEmployee& employee) {
    xml.Open("PaySchedule");
    xml.Element("Name", employee.GetXMLPayScheduleName());
    xml.Element("PayPeriod", employee.GetXMLPaySchedulePayPeriod());
    xml.Element("EndDate", employee.GetXMLPayScheduleEndDate());
    xml.Element("PayPeriodDate", employee.GetXMLPaySchedulePayPeriodDate());
    xml.Flag("IsInActive", employee.GetPaySchedule().IsInactive());
    xml.Close();
    xml.Element("PayPeriod", employee.GetXMLPayPeriod());
}

void WriteDirectDeposit(XmlWriter& xml, const CPayrollEmployee& employee) {
    xml.Number("NumDirDepAcc", employee.GetNumDirDep());
    if (!employee.GetUseDirDep()) return;
    XmlWriter accounts("DDInfoList", LineFeeds::None);
    for (std::int16_t i = 0; i < employee.GetNumDirDep(); ++i) {
        accounts.Fragment(GetXMLDDInfo(employee.GetDirDepBankName(i), employee.GetDirDepRoutingNum(i),
                                       employee.GetDirDepAccntNum(i), employee.GetDirDepAccntType(i)));
    }
    xml.Fragment(accounts.Finish());
}

void WriteWithholding(XmlWriter& xml, const CPayrollEmployee& employee) {
    const auto withholding = [&](const TString& state, const TString& status, std::int32_t statusCode,
                                 const TString& extra, std::int32_t allowances) {
        xml.Open("WithholdingInfo", "state", state);
        xml.Element("FilingStatus", status);
        xml.Number("FilingStatusCode", statusCode);
        xml.Element("Extra", extra);
        xml.Number("Allowances", allowances);
        xml.Close();
    };
    xml.Open("WithholdingInfoList");
    withholding("US", employee.GetXMLFilingStatus(), employee.GetFedFilingStatus(), employee.GetXMLFederalExtra(),
                employee.GetFedAllowances());
    withholding(StateNameFromStateType(employee.GetStateLived()), employee.GetXMLStateFilingStatus(),
                employee.GetStateFilingStatus(), employee.GetXMLStateExtra(), employee.GetStateAllowances());
    xml.Close();
    xml.Element("StateWorked", StateNameFromStateType(employee.GetStateWorked()));
}

void WriteEmployee(XmlWriter& xml, const CPayrollEmployee& employee) {
    xml.Open("Employee");
    WriteIds(xml, employee);
    if (!employee.GetIsHidden()) {
        WriteName(xml, employee);
        WriteContactDetails(xml, employee);
        WriteEmergencyContacts(xml, employee);
        WriteEmployment(xml, employee);
        WriteSickTime(xml, employee);
        WriteVacation(xml, employee);
        WritePaySchedule(xml, employee);
        WriteDirectDeposit(xml, employee);
        WriteWithholding(xml, employee);
    }
    xml.Close();
}

} // namespace

TString SvcMsgGetEeListXML() {
    XmlWriter xml("EmployeeList", LineFeeds::Everywhere);
    Records<CPayrollEmployee> employees(EmployeeView, ShowInactive);
    const WorkingDialog working(text::WorkingOneByOne, employees.GetTotal());
    for (const CPayrollEmployee& employee : employees) {
        WriteEmployee(xml, employee);
        Percent(1);
    }
    return xml.Finish();
}

TString GetXMLDDInfo(TString bankName, TString routingNum, TString accountNum, std::int16_t accountType) {
    XmlWriter xml("DDInfo", LineFeeds::AfterValues);
    xml.Element("DirDepBankName", bankName);
    xml.Element("DirDepRoutingNum", routingNum);
    xml.Element("DirDepAccntNum", accountNum);
    xml.Element("DirDepAccntType", DepositAccountKindName(accountType));
    return xml.Finish();
}
