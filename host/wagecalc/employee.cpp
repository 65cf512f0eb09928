#include "host/wagecalc/employee.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/text.h"
#include "host/hostbase/addresses.h"
#include "host/hostbase/select.h"
#include "host/hostbase/states.h"
#include "host/hostbase/texts.h"
#include "host/journalengine/records.h"
#include "host/storehost/rows.h"
#include "host/wagecalc/taxtable.h"
#include "host/wagecalc/testing.h"

#include <algorithm>
#include <array>
#include <cstdlib>

template <std::size_t N>
struct StoredAs<char[N]> {
    static constexpr FieldKind kind = FieldKind::Bytes;
};

namespace {
std::vector<Field> EmployeeFields() {
    using T = EmployeeRecord;
    return {
#define VALUE(Type, Name) FieldOf(#Name, &T::Name),
#define QUERIED(Type, Name, Column) FieldOf(#Name, &T::Name, Column),
#define OPTIONAL(Type, Name, Column) FieldOf(#Name, &T::Name, Column).NullWhenZero(),
#define TEXT(Name, Width) FieldOf(#Name, &T::Name),
#define LINK(Class, Name) FieldOf(#Name, &T::Name),
#include "host/wagecalc/employeefields.inc"
#undef VALUE
#undef QUERIED
#undef OPTIONAL
#undef TEXT
#undef LINK
        FieldOf("SUIState", &T::suiState),
        FieldOf("SDIState", &T::sdiState),
        ListFieldOf("Earnings", &T::earnings,
                    {FieldOf("payItem", &T::Earning::payItem), FieldOf("amount", &T::Earning::amount)}),
        ListFieldOf("CustomItems", &T::customItems,
                    {FieldOf("payItem", &T::CustomItem::payItem), FieldOf("amount", &T::CustomItem::amount),
                     FieldOf("limit", &T::CustomItem::limit)}),
        ListFieldOf("LocalItems", &T::localItems,
                    {FieldOf("payItem", &T::LocalItem::payItem), FieldOf("locality", &T::LocalItem::locality),
                     FieldOf("w2LocalName", &T::LocalItem::w2LocalName),
                     FieldOf("taxVersion", &T::LocalItem::taxVersion), FieldOf("misc1", &T::LocalItem::misc1),
                     FieldOf("misc2", &T::LocalItem::misc2), FieldOf("misc3", &T::LocalItem::misc3)}),
        ListFieldOf("DirDepAccts", &T::dirDepAccts,
                    {FieldOf("name", &DirDepAcctTag::name), FieldOf("routingNumber", &DirDepAcctTag::routingNumber),
                     FieldOf("accountNumber", &DirDepAcctTag::accountNumber), FieldOf("kind", &DirDepAcctTag::kind),
                     FieldOf("amount", &DirDepAcctTag::amount)})};
}

const bool known = [] {
    RowSource employees{.from = "name n LEFT JOIN employee e ON e.rec = n.rec", .record = "n.rec"};
    const std::string condition = "n.type = " + std::to_string(EmployeeName) + " AND n.deleted = 0";
    employees.kinds = {{RowKind::Employees, condition},
                       {RowKind::EmployeeDetails, condition},
                       {RowKind::EmployeePayrollInfo, condition}};
    employees.Add(Col::Employee, {"n.rec", FieldKind::UInt32});
    employees.Add(Col::UnusedListFlag, {"0", FieldKind::Int32});
    employees.Add(NameRecord::Table().Core(), "n");
    employees.Add(EmployeeRecord::Table().Core(), "e");
    RegisterRows(std::move(employees));
    return true;
}();

template <class Item>
bool Has(const std::vector<Item>& list, std::int16_t i) {
    return i >= 0 && static_cast<std::size_t>(i) < list.size();
}

template <class Item, class Member>
Member Get(const std::vector<Item>& list, std::int16_t i, Member Item::*member) {
    return Has(list, i) ? list[static_cast<std::size_t>(i)].*member : Member();
}

template <class Item, class Member, class Value>
void Set(Stored<EmployeeRecord>& employee, std::vector<Item> EmployeeRecord::*list, std::int16_t i,
         Member Item::*member, const Value& value) {
    if (Has((*employee).*list, i)) (employee.Edit().*list)[static_cast<std::size_t>(i)].*member = value;
}

template <class Item>
void InsertAt(Stored<EmployeeRecord>& employee, std::vector<Item> EmployeeRecord::*list, std::int16_t i) {
    std::vector<Item>& items = employee.Edit().*list;
    items.insert(items.begin() + std::clamp<std::ptrdiff_t>(i, 0, std::ssize(items)), Item());
}

template <class Item>
void RemoveAt(Stored<EmployeeRecord>& employee, std::vector<Item> EmployeeRecord::*list, std::int16_t i) {
    if (Has((*employee).*list, i)) (employee.Edit().*list).erase((employee.Edit().*list).begin() + i);
}

CCPayItem Item(std::uint32_t record) { return CCPayItem(static_cast<std::int32_t>(record)); }

std::uint32_t NumberOf(const CCPayItem& item) {
    return item.IsNotNew() ? static_cast<std::uint32_t>(item.GetRecNum()) : 0;
}
} // namespace

template class Stored<EmployeeRecord>;

const RecordTable<EmployeeRecord>& EmployeeRecord::Table() {
    static const RecordTable<EmployeeRecord> table("employee", EmployeeFields(), {"PayrollServiceID"});
    return table;
}

CPayrollEmployee::CPayrollEmployee(std::int32_t record, std::int32_t) : CName(NotStarted{}) {
    CPayrollEmployee::SetRecNum(record);
}

CPayrollEmployee::CPayrollEmployee(const CName& name) : CPayrollEmployee(name.GetRecNum()) {}

CPayrollEmployee* CPayrollEmployee::DownCast(CAbstractEdListElement* element) {
    return dynamic_cast<CPayrollEmployee*>(element);
}

void CPayrollEmployee::SetRecNum(std::int32_t record) {
    Start(record);
    if (record == newRecord) SetType(EmployeeName);
}

void CPayrollEmployee::SetPayrollServiceID() {
    CPayrollDynPrefs* preferences = GetPPayrollDynPrefs();
    SetPayrollServiceID(preferences ? preferences->IncLocalNextEmployeeID() : std::int16_t{0});
}

// ---- lists

using R = EmployeeRecord;

void CPayrollEmployee::EarningsInsert(std::int16_t i) { InsertAt(m_employee, &R::earnings, i); }
void CPayrollEmployee::EarningsRemove(std::int16_t i) { RemoveAt(m_employee, &R::earnings, i); }
CCPayItem CPayrollEmployee::GetEarningsPayItem(std::int16_t i) const {
    return Item(Get(m_employee->earnings, i, &R::Earning::payItem));
}
void CPayrollEmployee::SetEarningsPayItem(std::int16_t i, const CCPayItem& item) {
    Set(m_employee, &R::earnings, i, &R::Earning::payItem, NumberOf(item));
}
BalType CPayrollEmployee::GetEarningsAmount(std::int16_t i) const {
    return Get(m_employee->earnings, i, &R::Earning::amount);
}
void CPayrollEmployee::SetEarningsAmount(std::int16_t i, BalType amount) {
    Set(m_employee, &R::earnings, i, &R::Earning::amount, amount);
}

void CPayrollEmployee::CustomItemsInsert(std::int16_t i) { InsertAt(m_employee, &R::customItems, i); }
void CPayrollEmployee::CustomItemsRemove(std::int16_t i) { RemoveAt(m_employee, &R::customItems, i); }
CCPayItem CPayrollEmployee::GetCustomItemsPayItem(std::int16_t i) const {
    return Item(Get(m_employee->customItems, i, &R::CustomItem::payItem));
}
void CPayrollEmployee::SetCustomItemsPayItem(std::int16_t i, const CCPayItem& item) {
    Set(m_employee, &R::customItems, i, &R::CustomItem::payItem, NumberOf(item));
}
BalType CPayrollEmployee::GetCustomItemsAmount(std::int16_t i) const {
    return Get(m_employee->customItems, i, &R::CustomItem::amount);
}
void CPayrollEmployee::SetCustomItemsAmount(std::int16_t i, BalType amount) {
    Set(m_employee, &R::customItems, i, &R::CustomItem::amount, amount);
}
BalType CPayrollEmployee::GetCustomItemsLimit(std::int16_t i) const {
    return Get(m_employee->customItems, i, &R::CustomItem::limit);
}
void CPayrollEmployee::SetCustomItemsLimit(std::int16_t i, BalType limit) {
    Set(m_employee, &R::customItems, i, &R::CustomItem::limit, limit);
}

void CPayrollEmployee::LocalItemsInsert(std::int16_t i) { InsertAt(m_employee, &R::localItems, i); }
void CPayrollEmployee::LocalItemsRemove(std::int16_t i) { RemoveAt(m_employee, &R::localItems, i); }
CCPayItem CPayrollEmployee::GetLocalItemsPayItem(std::int16_t i) const {
    return Item(Get(m_employee->localItems, i, &R::LocalItem::payItem));
}
void CPayrollEmployee::SetLocalItemsPayItem(std::int16_t i, const CCPayItem& item) {
    Set(m_employee, &R::localItems, i, &R::LocalItem::payItem, NumberOf(item));
}
std::int16_t CPayrollEmployee::GetLocalItemsLocality(std::int16_t i) const {
    return Get(m_employee->localItems, i, &R::LocalItem::locality);
}
void CPayrollEmployee::SetLocalItemsLocality(std::int16_t i, std::int16_t locality) {
    Set(m_employee, &R::localItems, i, &R::LocalItem::locality, locality);
}
std::int32_t CPayrollEmployee::GetLocalItemsTaxVersion(std::int16_t i) const {
    return Get(m_employee->localItems, i, &R::LocalItem::taxVersion);
}
void CPayrollEmployee::SetLocalItemsTaxVersion(std::int16_t i, std::int32_t version) {
    Set(m_employee, &R::localItems, i, &R::LocalItem::taxVersion, version);
}

#define LOCAL_TEXT(Name, member, Width)                                                     \
    Util::TString CPayrollEmployee::GetLocalItems##Name(std::int16_t i) const {             \
        return Get(m_employee->localItems, i, &R::LocalItem::member);                       \
    }                                                                                       \
    void CPayrollEmployee::SetLocalItems##Name(std::int16_t i, Util::TextView text) {       \
        Set(m_employee, &R::localItems, i, &R::LocalItem::member, CutToWidth(text, Width)); \
    }
LOCAL_TEXT(W2LocalName, w2LocalName, 0)
LOCAL_TEXT(LocalMisc1, misc1, 40)
LOCAL_TEXT(LocalMisc2, misc2, 40)
LOCAL_TEXT(LocalMisc3, misc3, 40)
#undef LOCAL_TEXT

std::int16_t CPayrollEmployee::GetDiskItemCount(const CCPayItem& item) const {
    const std::uint32_t wanted = NumberOf(item);
    if (wanted == 0) return 0;
    const auto matches = [wanted](const auto& entry) { return entry.payItem == wanted; };
    return static_cast<std::int16_t>(
        std::ranges::count_if(m_employee->earnings, matches) + std::ranges::count_if(m_employee->customItems, matches) +
        std::ranges::count_if(m_employee->localItems, matches));
}

void CPayrollEmployee::GetLocalityName(const CCPayItem& item, char (&out)[132]) const {
    const auto entry = std::ranges::find(m_employee->localItems, NumberOf(item), &R::LocalItem::payItem);
    const bool found = NumberOf(item) != 0 && entry != m_employee->localItems.end();
    CopyText(out, sizeof out, found ? Util::TString(entry->w2LocalName) : Util::TString());
}

std::int32_t CPayrollEmployee::GetTaxTableUFN(std::int32_t law, std::int16_t text, DateType32) const {
    if (text < 0 || text > 2) return 0;
    const EmployeeRecord& own = *m_employee;
    const CTaxTable* table = CTaxTable::GetTaxTable();
    const TaxLaw* described = table ? table->DescribeLaw(law) : nullptr;
    std::array<std::string, 3> texts{own.FederalMisc1, own.FederalMisc2, own.FederalMisc3};
    if (described && described->jurisdiction != 0) texts = {own.StateMisc1, own.StateMisc2, own.StateMisc3};
    for (const R::LocalItem& local : own.localItems) {
        if (Item(local.payItem).GetTaxLaw() == law) texts = {local.misc1, local.misc2, local.misc3};
    }
    return static_cast<std::int32_t>(std::strtol(texts[static_cast<std::size_t>(text)].c_str(), nullptr, 10));
}

// ---- direct deposit

void CPayrollEmployee::SetNumDirDep(std::int16_t count) {
    m_employee.Edit().dirDepAccts.resize(static_cast<std::size_t>(std::clamp<std::int16_t>(count, 0, maxDirDep)));
}

DirDepAcctTag CPayrollEmployee::GetDirDepAcct(std::int16_t i) const {
    return Has(m_employee->dirDepAccts, i) ? m_employee->dirDepAccts[static_cast<std::size_t>(i)] : DirDepAcctTag();
}

void CPayrollEmployee::SetDirDepAcct(std::int16_t i, const DirDepAcctTag& account) {
    if (i < 0 || i >= maxDirDep) return;
    if (i >= GetNumDirDep()) SetNumDirDep(static_cast<std::int16_t>(i + 1));
    m_employee.Edit().dirDepAccts[static_cast<std::size_t>(i)] = account;
}

Util::TString CPayrollEmployee::GetDirDepBankName(std::int16_t i) const {
    return Util::FieldText(GetDirDepAcct(i).name);
}
Util::TString CPayrollEmployee::GetDirDepRoutingNum(std::int16_t i) const {
    return Util::FieldText(GetDirDepAcct(i).routingNumber);
}
Util::TString CPayrollEmployee::GetDirDepAccntNum(std::int16_t i) const {
    return Util::FieldText(GetDirDepAcct(i).accountNumber);
}
std::int16_t CPayrollEmployee::GetDirDepAccntType(std::int16_t i) const { return GetDirDepAcct(i).kind; }

// ---- HR data

namespace {
constexpr HrText emergencyName1{36, 42}, emergencyName2{78, 42};
constexpr HrText emergencyPhone1{120, 22}, emergencyPhone2{142, 22};
constexpr HrText jobTitle{228, 42};
constexpr std::uint16_t emergencyRelation1 = 588, emergencyRelation2 = 592;
} // namespace

Util::TString CPayrollEmployee::GetHrJobTitle() const { return m_hr.Text(jobTitle); }
void CPayrollEmployee::SetHrJobTitle(Util::TextView text) { m_hr.SetText(jobTitle, text); }
Util::TString CPayrollEmployee::GetHrEmergencyName1() const { return m_hr.Text(emergencyName1); }
Util::TString CPayrollEmployee::GetHrEmergencyName2() const { return m_hr.Text(emergencyName2); }
Util::TString CPayrollEmployee::GetHrEmergencyPhoneNumber1() const { return m_hr.Text(emergencyPhone1); }
Util::TString CPayrollEmployee::GetHrEmergencyPhoneNumber2() const { return m_hr.Text(emergencyPhone2); }
std::int32_t CPayrollEmployee::GetHrEmergencyRelation1() const { return m_hr.Number(emergencyRelation1); }
std::int32_t CPayrollEmployee::GetHrEmergencyRelation2() const { return m_hr.Number(emergencyRelation2); }

// ---- paychecks

namespace {

DQEWrapper PaychecksOf(const CPayrollEmployee& employee, DateType32 from, DateType32 to) {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Transaction});
    query.SetStatement(Col::Employee, SelectOp::Equal, employee.GetRecNum());
    query.SetStatement(Col::Date, SelectOp::AtLeast, from);
    query.SetStatement(Col::Date, SelectOp::AtMost, to);
    return query;
}

DateType32 LastDay() {
    DateType32 last;
    last.SetHigh();
    return last;
}
} // namespace

bool CPayrollEmployee::HasPayChecks() const { return HasPayChecksInAPeriod(LowDate, LastDay()); }

bool CPayrollEmployee::HasPayChecksThisYear() const {
    return HasPayChecksInAPeriod(BeginningOfYear(GetSystemDate()), EndOfYear(GetSystemDate()));
}

bool CPayrollEmployee::HasPayChecksInAPeriod(DateType32 from, DateType32 to) const {
    if (!IsNotNew()) return false;
    DQEWrapper query = PaychecksOf(*this, from, to);
    query.SetExistsOnly();
    return query.DoQuery().Succeeded() && query.ResultExists();
}

TimeType CPayrollEmployee::CalculateSickAccruedYtd(bool) const {
    TimeType total;
    if (!IsNotNew()) return total;
    DQEWrapper query = PaychecksOf(*this, BeginningOfYear(GetSystemDate()), EndOfYear(GetSystemDate()));
    query.SetStatement(Col::IsVoid, SelectOp::Equal, 0);
    if (!query.DoQuery().Succeeded()) return total;
    for (bool row = query.First(); row; row = query.Next()) {
        TimeType accrued;
        if (!TransTable().LoadMember(query.GetTransPtrType(0), &TransRecord::sickAccrued, accrued)) continue;
        if (accrued.HasValue()) total = {total.seconds + accrued.seconds, 0};
    }
    return total;
}

// ---- operations

bool CPayrollEmployee::LockEmployee(void*) { return AcquireWriteLock(); }

void CPayrollEmployee::UpdateAddress(Util::TextView street1, Util::TextView street2, Util::TextView city,
                                     StateType state, Util::TextView zip) {
    NameRecord& name = m_name.Edit();
    name.street1 = CutToWidth(street1, NameRecord::addressLineWidth);
    name.street2 = CutToWidth(street2, NameRecord::addressLineWidth);
    name.city = CutToWidth(city, NameRecord::cityWidth);
    name.state = state;
    name.zip = CutToWidth(zip, NameRecord::zipWidth);
    const auto lines =
        ComposeAddrBlockFromAddrFields({name.street1, name.street2}, name.city, GetStateStringInfo(state), name.zip);
    name.address1 = CutToWidth(lines[0], NameRecord::addressLineWidth);
    name.address2 = CutToWidth(lines[1], NameRecord::addressLineWidth);
    name.address3 = CutToWidth(lines[2], NameRecord::addressLineWidth);
    name.address4 = CutToWidth(lines[3], NameRecord::addressLineWidth);
}

void CPayrollEmployee::FillFromEmpTemplate() {
    const PrefsTag* preferences = PrefGetPrefHandle();
    if (!preferences) return;
    EmpTemplate from;
    preferences->CopyFromEmpTemplate(from);
    EmployeeRecord& to = m_employee.Edit();
    to.PayPeriod = from.payPeriod;
    to.StateLived = from.stateLived;
    to.StateWorked = from.stateWorked;
    to.FedFilingStatus = from.fedFilingStatus;
    to.SubjectToSSEC = from.subjectToSSEC;
    to.SubjectToMCARE = from.subjectToMCARE;
    to.SubjectToFUTA = from.subjectToFUTA;
    to.SubjectToAEIC = from.subjectToAEIC;
    to.TimeCardEmployee = from.usesTimeData;
    to.TimeCardState = from.usesTimeData ? UsesTimeCards : UsesNoTimeCards;
    to.SickAccrualType = from.sickAccrualType;
    to.ClearSick = from.clearSick;
    to.SickHrsRate = from.sickHrsRate;
    to.SickLimit = from.sickLimit;
    to.VacAccrualType = from.vacAccrualType;
    to.ClearVacation = from.clearVacation;
    to.VacationHrsRate = from.vacationHrsRate;
    to.VacationLimit = from.vacationLimit;
}

namespace {
// Returns the day before a period of whole months that ends on `end`. If that month is too short, its last day is used.
DateType32 MonthsBefore(DateType32 end, std::int32_t months) {
    const std::int32_t month = DateToMonth(end) - months;
    const DateType32 last = MonthToDate(month, LastDayOfPeriod);
    if (IncDate(end).GetDay() == 1 || end.GetDay() > last.GetDay()) return last;
    return CreateDate(last.GetMonth(), end.GetDay(), last.GetYear());
}

// Returns the start of a semimonthly period. One period of a month has 15 days, and the other has the rest.
DateType32 HalfMonthBegin(DateType32 end) {
    if (IncDate(end).GetDay() == 1) return CreateDate(end.GetMonth(), 16, end.GetYear());
    if (end.GetDay() >= 15) return DateSub(end, 14);
    return IncDate(DateAdd(MonthsBefore(end, 1), 15));
}

DateType32 PeriodBegin(DateType32 end, std::int16_t periodsAYear) {
    switch (periodsAYear) {
    case PaidWeekly: return DateSub(end, 6);
    case PaidBiweekly: return DateSub(end, 13);
    case PaidSemimonthly: return HalfMonthBegin(end);
    case PaidMonthly:
    case PaidQuarterly:
    case PaidYearly: return IncDate(MonthsBefore(end, 12 / periodsAYear));
    default: return end;
    }
}
} // namespace

void CPayrollEmployee::CalcPayPeriodBegin(DateType32 end, DateType32& begin, DateType32& periodEnd) const {
    periodEnd = end;
    begin = end.IsValid() ? PeriodBegin(end, GetPayPeriod()) : end;
}

bool CPayrollEmployee::CheckForMandatoryFields(const std::int16_t* ids) const {
    if (const auto forced = WageTests::MandatoryFields()) return *forced;
    for (; ids && *ids != 0; ++ids) {
        const bool missing =
            *ids == TaxIdField       ? GetTaxID().IsEmpty()
            : *ids == BirthDateField ? GetBirthDate().IsZero()
            : *ids == HireDateField  ? GetHireDate().IsZero()
            : *ids == StreetField    ? GetStreet1().IsEmpty()
            : *ids == EmailField     ? GetEmail().IsEmpty()
                                     : false;
        if (missing) return false;
    }
    return true;
}

bool VXPEmpHasBeenReleased(const CPayrollEmployee& employee) { return employee.GetReleaseDate().GetYear() != 0; }
