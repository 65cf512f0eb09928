#pragma once
// An exchange as the library sends it: sign-on, and one payroll run with employees and a paycheck for each.
#include "host/ofxmodel/ofxmodel.h"

#include <memory>
#include <string>

namespace sample {

inline OEPayrollAmount Dollars(std::int64_t cents) {
    OEPayrollAmount amount(cents / 100, OEPrecisionInteger(cents % 100, 2));
    return amount;
}

inline OEPayrollAmount Hours(std::int64_t hours) {
    OEPayrollAmount amount(hours, OEPrecisionInteger(50000, 5));
    amount.SetDollar(false);
    return amount;
}

inline OEPayrollDateTime Day(std::int32_t day) {
    OEPayrollDateTime date;
    date.SetDate(2024, 1 + day % 12, 1 + day % 28);
    date.SetTimeZone("PST", 0, 0);
    return date;
}

inline OEEmployee* Employee(std::int32_t number) {
    const std::string id = std::to_string(number);
    auto* const employee = new OEEmployee;
    employee->SetEmployeeID(id);
    employee->SetEmployeeName("Person & Partner " + id);
    employee->SetSsn("900-00-" + std::to_string(1000 + number % 9000));
    employee->SetDateHire(Day(number));
    employee->SetBirthDate(Day(number + 100));
    employee->SetInactive(false);
    employee->SetEmployeeType(1);
    employee->SetVXUniqueID("4c5d1f0e-0000-4000-8000-" + std::to_string(100000000000 + number));
    employee->SetCreateTimeStamp("1700000000");
    employee->SetModTimeStamp("1700000001");
    auto* const address = new OEAddrInfo;
    address->SetFirst("Person");
    address->SetMi("Q");
    address->SetLast("Partner " + id);
    address->SetAddr1(id + " Long Street of the Town");
    address->SetAddr2("^@~*");
    address->SetCity("Springdale");
    address->SetState("CA");
    address->SetPostalCode("90001");
    address->SetPhone("555-0100");
    employee->SetAddrInfo(address);
    auto* const payroll = new OEPayroll;
    payroll->SetPayPeriod(2);
    payroll->SetClass("^@~*");
    payroll->SetUseTime(true);
    auto* const wage = new OEWage;
    wage->SetPayrollItemID("1");
    wage->SetPayrollItemName("Hourly");
    wage->SetRate(Dollars(2500 + number % 100));
    payroll->AppendWage(wage);
    employee->SetPayroll(payroll);
    auto* const tax = new OEEmployeeTaxInfo;
    tax->SetDeceased(false);
    tax->SetQualifiesForAeic(false);
    tax->SetSubjectToFit(true);
    tax->SetSubjectToFuta(true);
    tax->SetSubjectToMedicare(true);
    tax->SetSubjectToSocialSecurity(true);
    auto* const federal = new OEEmployeeFit;
    federal->SetFederalFilingStatus(1);
    federal->SetAllowances(2);
    federal->SetExtraWithhold(Dollars(0));
    federal->SetTaxLawVersion(3);
    tax->SetEmployeeFit(federal);
    auto* const state = new OEEmployeeSit;
    state->SetState("CA");
    state->SetStateFilingStatus(1);
    state->SetAllowances(2);
    tax->SetEmployeeSit(state);
    employee->SetEmployeeTaxInfo(tax);
    auto* const sick = new OEHours(OE_ID_HALVPS_SICK);
    sick->SetHoursCurrentBalance(Hours(12));
    sick->SetAccrualPeriod(1);
    employee->SetSick(sick);
    return employee;
}

template <class Line>
Line* PayLine(const char* item, std::int64_t cents) {
    auto* const line = new Line;
    line->SetPayrollItemID(item);
    line->SetPayrollItemName(std::string("Item ") + item);
    line->SetAmount(Dollars(cents));
    return line;
}

inline OEPayCheck* PayCheck(std::int32_t number) {
    const std::string id = std::to_string(number);
    auto* const check = new OEPayCheck;
    check->SetPayCheckID(id);
    check->SetEmployeeID(id);
    check->SetEmployeeName("Person & Partner " + id);
    check->SetDateTx(Day(30));
    check->SetDatePayPeriodBegin(Day(10));
    check->SetDatePayPeriodEnd(Day(23));
    check->SetPayCheckType(0);
    check->SetAccountName("Checking");
    check->SetAmount(Dollars(150000 + number));
    check->SetMemo("^@~*");
    check->SetVoid(false);
    check->SetOnService(true);
    check->SetCleared(0);
    check->SetVXUniqueID("4c5d1f0e-0000-4000-9000-" + std::to_string(100000000000 + number));
    check->SetCreateTimeStamp("1700000000");
    check->SetModTimeStamp("1700000001");
    auto* const info = new OEPayCheckInfo;
    info->SetCheckNumber(id);
    info->SetSickHoursAccrued(Hours(3));
    check->SetPayCheckInfo(info);
    for (std::int32_t i = 0; i < 2; ++i) {
        auto* const line = PayLine<OEHourlyWageLine>("1", 100000);
        line->SetHours(Hours(40));
        line->SetRate(Dollars(2500));
        line->SetYtdAmount(Dollars(2600000));
        check->AppendHourlyWageLine(line);
    }
    auto* const adjustment = PayLine<OEAdjustmentLine>("7", -5000);
    adjustment->SetYtdAmount(Dollars(-130000));
    check->AppendAdjustmentLine(adjustment);
    for (const char* const item : {"11", "12", "13", "14", "15", "16"}) {
        auto* const line = PayLine<OETaxLine>(item, -7650);
        line->SetYtdAmount(Dollars(-200000));
        line->SetWageBase(Dollars(100000));
        line->SetTaxableWages(Dollars(100000));
        check->AppendTaxLine(line);
    }
    return check;
}

inline PayrollSignOnRq* SignOn() {
    auto* const signOn = new PayrollSignOnRq;
    OEPayrollDateTime now;
    now.Set(1706700000);
    signOn->SetDtClient(now);
    signOn->SetUserId("12345678");
    signOn->SetUserPass("pin<&>4711");
    signOn->SetLanguage("ENG");
    signOn->SetAppIdString("VXW");
    signOn->SetAppVerString("1.0");
    return signOn;
}

// Builds one request with a sign-on and this payroll data, and takes ownership of the data.
inline std::unique_ptr<OEFileRq> File(OEPayrollRq* data) {
    auto file = std::make_unique<OEFileRq>();
    file->SetHeader("OFXHEADER", "100");
    file->SetHeader("DATA", OEFile::DefaultData);
    file->SetHeader("VERSION", "102");
    auto* const request = new OERequest;
    auto* const signOnSet = new OEMessageSetRq(OE_ID_SIGNONMSGSRQV1);
    signOnSet->SetSignOnRq(SignOn());
    request->AppendMessageSet(signOnSet);
    auto* const payrollSet = new OEMessageSetRq(OE_ID_HALVPS_PAYROLLMSGSRQV1);
    auto* const sync = new OESyncRq;
    sync->SetType(OE_ID_HALVPS_PAYROLLUPDATERQ);
    sync->SetToken("42");
    sync->SetRejectIfMissing(true);
    auto* const transaction = new OETransRq;
    transaction->SetType(OE_ID_HALVPS_PAYROLLTRNRQ);
    transaction->SetTransUserID("0d3c7f2a-1111-4222-8333-444455556666");
    transaction->SetActualTransaction(data);
    transaction->SetTag(OE_ID_HALVPS_PAYROLLRQ);
    sync->AppendTrans(transaction);
    payrollSet->AppendSync(sync);
    request->AppendMessageSet(payrollSet);
    file->AppendRequest(request);
    return file;
}

inline std::unique_ptr<OEFileRq> Exchange(std::int32_t employees) {
    auto* const data = new OEPayrollRq;
    auto* const run = new OEPayrollRun;
    run->SetDatePayChecks(Day(30));
    for (std::int32_t number = 1; number <= employees; ++number) {
        data->AppendEmployee(Employee(number));
        run->AppendPayCheck(PayCheck(number));
    }
    data->AppendPayrollRun(run);
    return File(data);
}

} // namespace sample
