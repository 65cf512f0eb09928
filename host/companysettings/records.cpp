#include "host/companysettings/records.h"

namespace {
std::vector<Field> TemplateFields() {
    using T = EmpTemplate;
    return {FieldOf("payPeriod", &T::payPeriod),         FieldOf("stateLived", &T::stateLived),
            FieldOf("stateWorked", &T::stateWorked),     FieldOf("fedFilingStatus", &T::fedFilingStatus),
            FieldOf("subjectToSSEC", &T::subjectToSSEC), FieldOf("subjectToMCARE", &T::subjectToMCARE),
            FieldOf("subjectToFUTA", &T::subjectToFUTA), FieldOf("subjectToAEIC", &T::subjectToAEIC),
            FieldOf("usesTimeData", &T::usesTimeData),   FieldOf("sickAccrualType", &T::sickAccrualType),
            FieldOf("clearSick", &T::clearSick),         FieldOf("sickHrsRate", &T::sickHrsRate),
            FieldOf("sickLimit", &T::sickLimit),         FieldOf("vacAccrualType", &T::vacAccrualType),
            FieldOf("clearVacation", &T::clearVacation), FieldOf("vacationHrsRate", &T::vacationHrsRate),
            FieldOf("vacationLimit", &T::vacationLimit)};
}

std::vector<Field> PrefsFields() {
    using T = PrefsRecord;
    return {
#define VALUE(Type, Name) FieldOf(#Name, &T::Name),
#define TEXT(Name, Width) FieldOf(#Name, &T::Name),
#include "host/companysettings/prefsfields.inc"
#undef VALUE
#undef TEXT
        ListFieldOf("AddressLines", &T::AddressLines, {FieldOf("text", &AddressLine::text)}),
        ListFieldOf("Template", &T::Template, TemplateFields()), FieldOf("EmailAddress", &T::EmailAddress),
        FieldOf("PsTaxFormContact", &T::PsTaxFormContact), FieldOf("PsTaxFormPhone", &T::PsTaxFormPhone)};
}

std::vector<Field> PayrollFields() {
    using T = PayrollRecord;
    return {
#define VALUE(Type, Name) FieldOf(#Name, &T::Name),
#define COUNTER(Type, Name) FieldOf(#Name, &T::Name),
#define TEXT(Name, Width) FieldOf(#Name, &T::Name),
#define LINK(Class, Name) FieldOf(#Name, &T::Name),
#include "host/companysettings/payrollfields.inc"
#undef VALUE
#undef COUNTER
#undef TEXT
#undef LINK
        FieldOf("ServiceLiabAccnt", &T::ServiceLiabAccnt),
        FieldOf("ServiceLiabAccntNameOnServer", &T::ServiceLiabAccntNameOnServer),
        FieldOf("WcSetupStatus", &T::WcSetupStatus)};
}

const bool known = [] {
    CompanyPrefs();
    PayrollPrefs();
    CompanyFile::OnCreate([] {
        CompanyPrefs().Write([](PrefsRecord&) {});
        PayrollPrefs().Write([](PayrollRecord&) {});
    });
    return true;
}();
} // namespace

const SingleRecord<PrefsRecord>& CompanyPrefs() {
    static const RecordTable<PrefsRecord> table("preferences", PrefsFields());
    static const SingleRecord<PrefsRecord> record(table);
    return record;
}

const SingleRecord<PayrollRecord>& PayrollPrefs() {
    static const RecordTable<PayrollRecord> table("payroll_preferences", PayrollFields());
    static const SingleRecord<PayrollRecord> record(table);
    return record;
}
