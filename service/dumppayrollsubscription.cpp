#include "service/dumppayrollsubscription.h"

#include "foundation/deletedlogs.h"
#include "foundation/prtracedebuglog.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/text.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/money.h"
#include "host/hostbase/select.h"
#include "host/journalengine/views.h"
#include "host/recordstore/records.h"
#include "host/wagecalc/employee.h"
#include "service/derozurirav.h"
#include "service/psdates.h"
#include "updates/paystubstore.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

namespace {

template <class... Arguments>
void Line(Log::Format format, const Arguments&... arguments) {
    const Log::Place& at = format.place;
    PrTraceDebugLog(true, at.file, at.line, at.function, at.signature, format.text, arguments...);
}

// The title between two rules, which are at least as wide as the title.
void Title(const char* title, std::size_t width = 0, Log::Place place = {}) {
    const std::string rule(std::max(width, std::strlen(title)), '=');
    for (const char* text : {rule.c_str(), title, rule.c_str()}) Line({"%s", place}, text);
}

void Heading(const char* title, std::size_t width = 0, Log::Place place = {}) {
    Line({"\n\n", place});
    Title(title, width, place);
}

std::string Masked(Util::TextView secret) { return std::string(std::string_view(secret).size(), '*'); }

Util::TString DateText(DateType32 date) { return DateToString(date, FourDigitYear); }

// --- the online data

void DumpServiceIDs() {
    const CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    Title("PAYROLL SERVICE  IDs", 21);
    Line("Token                   -> %s", Masked(prefs.GetWendraToken()));
    Line("LOCAL NextPayrollItemID  -> %5.5d", prefs.GetLocalNextPayrollItemID());
    Line("LOCAL NextEmployeeID     -> %5.5d", prefs.GetLocalNextEmployeeID());
    Line("LOCAL NextPayrollTxID    -> %5.5ld", prefs.GetLocalNextPayrollTxID());
    Line("LOCAL NextPayCheckID     -> %5.5ld", prefs.GetLocalNextPayCheckID());
    Line("SERVER NextPayrollItemID -> %5.5d", prefs.GetServerNextPayrollItemID());
    Line("SERVER NextEmployeeID    -> %5.5d", prefs.GetServerNextEmployeeID());
    Line("SERVER NextPayrollTxID   -> %5.5ld", prefs.GetServerNextPayrollTxID());
    Line("SERVER NextPayCheckID    -> %5.5ld", prefs.GetServerNextPayCheckID());
}

void DumpEmployeeIDs() {
    Line("");
    Title("EMPLOYEES LIST", 15);
    Line("Employee Name\t\t\t\t WendraID\t toSend\t recNum\t\t List-ID");
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive)) {
        Line("%-30.30s %5.5d      %1.1d       %5.5d    %s   ", employee.GetName(), employee.GetPayrollServiceID(),
             employee.GetToSend(), employee.GetRecNum(), employee.GetListID());
    }
}

void DumpPaychecks() {
    Line("");
    Title("PAYCHECK LIST", 15);
    Line("PayCheckID\t\tOnlineState\t\tEverSent\t\tTrans-Date");
    enum : std::int32_t { Id, OnlineState, EverSent, Date };
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::ServiceId, Col::OnlineState, Col::EverSent, Col::Date});
    query.SetStatement(Col::View, SelectOp::Equal, TVIEW_PAYCHECK);
    query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, PSGetLastValidServiceDate());
    query.SetStatement(Col::ServiceId, SelectOp::NotEqual, 0);
    query.SetSorting(Col::ServiceId, DQE::Ascending);
    if (!query.DoQuery().Succeeded()) return;
    for (bool row = query.First(); row; row = query.Next()) {
        const DateType32 date = query.GetDateType(Date);
        Line("%d\t\t\t\t\t%d\t\t\t%d\t\t\t\t%d/%d/%d", query.GetInt(Id), query.GetInt(OnlineState),
             query.GetInt(EverSent), date.GetDay(), date.GetMonth(), date.GetYear());
    }
}

// --- the subscription

void DumpCounters(const CPayrollDynPrefs& prefs) {
    Heading("P A Y R O L L   S E R V I C E   I N F O");
    const DateType32 active = GetOnTaxServiceDate();
    Line("DtActive                -> %d/%d/%d", active.GetMonth(), active.GetDay(), active.GetYear());
    Line("SendCompanyInfo         -> %1.1d", prefs.GetWendraSendCompanyInfo());
    Line("Token                   -> %s", Masked(prefs.GetWendraToken()));
    Line("LocalNextPayrollItemID  -> %5.5d", prefs.GetLocalNextPayrollItemID());
    Line("LocalNextEmployeeID     -> %5.5d", prefs.GetLocalNextEmployeeID());
    Line("LocalNextPayrollTxID    -> %5.5ld", prefs.GetLocalNextPayrollTxID());
    Line("LocalNextPayCheckID     -> %5.5ld", prefs.GetLocalNextPayCheckID());
    Line("ServerNextPayrollItemID -> %5.5d", prefs.GetServerNextPayrollItemID());
    Line("ServerNextEmployeeID    -> %5.5d", prefs.GetServerNextEmployeeID());
    Line("ServerNextPayrollTxID   -> %5.5ld", prefs.GetServerNextPayrollTxID());
    Line("ServerNextPayCheckID    -> %5.5ld", prefs.GetServerNextPayCheckID());
}

void DumpAccounts(const CPayrollDynPrefs& prefs) {
    const auto dump = [](const char* label, const CAccnt& account) {
        Line("  %-25s : %5.5ld  %-30.30s", label, account.GetRecNum(), account.GetName());
    };
    CAccnt serviceLiability;
    prefs.GetServiceLiabAccnt(serviceLiability);
    Line("");
    Line("Payroll accounts:");
    dump("Service liability account", serviceLiability);
    dump("Payroll account", prefs.GetPayrollAccnt());
    dump("Liability account", prefs.GetLiabAccnt());
    dump("Liability refund account", prefs.GetLiabRefundAccnt());
    dump("Service fees acount", prefs.GetServiceFeesAccnt());
    Line("  Class for service fees    : %-30.30s", prefs.GetClassForPSFees().GetName());
}

void DumpSetup(const CPayrollDynPrefs& prefs) {
    Heading("F U L L   S E T U P   S E R V I C E   I N F O");
    Line("bFullSetup    -> %1.1d", prefs.GetFullSetup());
    Line("bRepSetup    -> %1.1d", prefs.GetRepSetup());
    Line("fSetupStep    -> %1.1d", prefs.GetSetupStep());
}

void DumpEmployees() {
    Heading("E M P L O Y E E   L I S T");
    Line("Employee                      WendraID  toSend  recNum  enforceStdTax SickUsed SickAccr VacUsed VacAccr "
         "LastCheckMaster LastCheckDate");
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive)) {
        Line("%-30.30s %5.5d      %1.1d       %5.5d    %1.1d        %8s %8s %8s %8s  %5.5d        %13.13s",
             employee.GetName(), employee.GetPayrollServiceID(), employee.GetToSend(), employee.GetRecNum(),
             employee.GetEnforceStandardTaxation(), TimeToString(employee.GetSickUsed()),
             TimeToString(employee.GetSickAccrued()), TimeToString(employee.GetVacationUsed()),
             TimeToString(employee.GetVacationAccrued()), employee.GetLastCheckMaster(),
             DateText(employee.GetLastCheckDate()));
    }
}

const char* QuantityText(const CCPayItem& item) {
    if (!item.GetBasedOnQuantity()) return "N";
    if (item.GetQuantityKind() == QuantityNotHours) return "Y (Not Hrs)";
    return item.GetQuantityKind() == QuantityRegularAndOvertimeHours ? "Y (R/OT Hrs)" : "Y (All Hrs)";
}

void DumpPayrollItems() {
    Heading("P A Y R O L L   I T E M   L I S T");
    Line("Payroll Item------------------|WendraID|toSend|onService|recnum|TTType| BasedOnQty  |IsTax|IsTaxable|"
         "Limit--------|IsNonAnnual|PaySched|PaySchedNum|PaySchedDate|OT Multiplier|DetailType|ItemType|"
         " liab. account                  | exp. account                   | Vendor name (=tax authority)   |"
         " State ID (acct ID in PI list)  |");
    for (const CCPayItem& item : Records<CCPayItem>(AllRecordsView, ShowInactive)) {
        Line("%-30.30s| %5.5d   |  %1.1d   |    %1.1d    |%5.5d | %4.4d |%-13.13s|  %1.1d  |    %1.1d    |%13.13s|"
             "     %1.1d     |   %1.1d    |     %1.1d     | %10.10s |   %-6.6s    |%10.10ld|  %5.5d |"
             " %-30.30s | %-30.30s | %-30.30s | %-30.30s |",
             item.GetName(), item.GetPayrollServiceID(), item.GetToSend(), item.GetOnPayrollService(), item.GetRecNum(),
             item.GetW2Tracking(), QuantityText(item), item.IsTax(), item.AffectsTaxes(), Money2Str(item.GetLimit()),
             item.GetIsNonAnnual(), item.GetHasPaySchedule(), item.GetPayScheduleNumber(),
             DateText(item.GetPayScheduleDate()), Money2Str(item.GetOTMultiplier()), item.GetDetailType(),
             item.GetPayItemType(), item.GetLiabilityAccount().GetName(), item.GetExpenseAccount().GetName(),
             item.GetTaxAuthority().GetName(), item.GetStateID());
    }
}

void DumpVoidedPaychecks() {
    Heading("Void paycheck's waiting to be sent");
    Line("Payroll Item (WendraID)   checkDate        taxAmount        wageBase         tipsWageBase");
    CWendraVoidPaycheckLog log;
    for (const WendraPaycheckTaxLineTag* line = log.First(); line; line = log.Next()) {
        Line("%5.5d                      %s   %13.13s   %13.13s   %13.13s", line->payItem, DateText(line->date),
             Money2Str(line->amount), Money2Str(line->wageBase), Money2Str(line->tipsWageBase));
    }
}

void DumpDeletedItems() {
    CWendraDeletedItemsLog log;
    Heading("D E L E T E D   E M P L O Y E E S");
    for (std::int16_t id = log.FirstEmp(); id != 0; id = log.NextEmp()) Line("%5.5d", id);
    Heading("D E L E T E D   P A Y R O L L   I T E M S");
    for (std::int16_t id = log.FirstPayItem(); id != 0; id = log.NextPayItem()) Line("%5.5d", id);
    Heading("D E L E T E D   P A Y R O L L   T R A N S A C T I O N S");
    for (std::uint32_t id = log.FirstPayrollTx(); id != 0; id = log.NextPayrollTx()) Line("%5.5ld", id);
}

void DumpBaseServiceRecord(const ESGService& record) {
    Line("Record #                     : %d", record.GetRecNum());
    Line("Service key                  : %s", Masked(Util::FieldText(record.GetEsServiceKey())));
    Line("Credit Card expire date      : %s", DateText(record.GetEsCCExpireDate()));
    Line("Payroll User ID              : %s", record.GetEsWendraUserID());
    Line("Agreement subtype            : %d", record.GetEsAgreementSubType());
    for (std::int32_t index = 0; index < record.GetNumFeatures(); ++index) {
        ESGServiceFeature feature;
        if (record.GetFeatureByIndex(index, &feature) != 0) continue;
        Line("   feature                   : %s  feature status %d", feature.featureCode, feature.featureStatus);
    }
}

const char* PaymentMethodText(PaymentMethod method) {
    constexpr PaymentMethod undefined = 0, card = 1;
    return method == undefined ? "Undefined" : method == card ? "CC" : "Other";
}

void DumpClassicServiceRecord(const ClassicPayrollService& record) {
    Heading("C L A S S I C   P A Y R O L L   S E R V I C E   R E C O R D");
    DumpBaseServiceRecord(record);
    const auto updated = static_cast<std::uint32_t>(record.GetOTLStatusLastUpdated());
    Line("  Last remind online date    : %s", DateText(record.GetCpLastRemindDate()));
    Line("  Allow manual calc          : %d", record.GetCpAllowManualCalc());
    Line("  PR service delivery key    : %s", Masked(Util::FieldText(record.GetCpWendraDeliverKey())));
    Line("  OTL Info Last Updated      : %s", updated ? DateText(DateAndTimeToDate(updated)).c_str() : "00/00/0000");
    Line("  OTL Response Status        : %d", record.GetOTLResponseStatus());
    Line("  Surcharge Orders           : %d", record.GetNumSurchargeOrders());
    for (std::int32_t index = 0; index < record.GetNumSurchargeOrders(); ++index)
        Line("     Surcharge Order %2d     : %s", index, DateText(record.GetNthSurchargeOrder(index).month));
    Line("  Service end date           : %s", DateText(record.GetCpServiceEndDate()));
    Line("  Service next bill date     : %s", DateText(record.GetCpServiceNextBillDate()));
    Line("  Payment method             : %s", PaymentMethodText(record.GetCpPaymentMethod()));
    Line("  CC Number                  : %s", Masked(record.GetCpCcNumber()));
}

void DumpPayrollServiceInfo() {
    const CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    DumpCounters(prefs);
    DumpAccounts(prefs);
    DumpSetup(prefs);
    DumpEmployees();
    DumpPayrollItems();
    DumpVoidedPaychecks();
    DumpDeletedItems();
    const ClassicPayrollService blank;
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    DumpClassicServiceRecord(record ? *record : blank);
}

// Masks the contents of every element of that name; without an end tag, the rest of the message.
void MaskElements(std::string& xml, const std::string& name) {
    const std::string startTag = "<" + name + ">", endTag = "</" + name + ">";
    for (std::size_t at = 0; (at = xml.find(startTag, at)) != std::string::npos;) {
        at += startTag.size();
        const std::size_t length = std::min(xml.find(endTag, at), xml.size()) - at;
        xml.replace(at, length, length, '*');
    }
}

void DumpSRKMessages() {
    Heading("P A Y R O L L   S R K   M E S S A G E S - Stubrook messages", 65);
    for (const std::int32_t paycheck : WaitingPaystubs()) {
        Util::TString message;
        if (!ReadWaitingPaystub(paycheck, message)) continue;
        StringConvertCRAndLFToSpaces(message);
        std::string text = message;
        for (const char* element : {"SSN", "DDItem", "NameAddrFedId"}) MaskElements(text, element);
        Line("%s", text);
    }
}

} // namespace

void DumpPayrollSubscription() {
    DumpPayrollServiceInfo();
    DumpSRKMessages();
    Line("\n");
}

void DumpOnlinePayrollData(const char* title) {
    Line("%s", title ? title : "");
    DumpServiceIDs();
    DumpEmployeeIDs();
    DumpPaychecks();
}
