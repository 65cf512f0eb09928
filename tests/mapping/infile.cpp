/*
 * Works out from the stored rows which elements an upload of an employee, payroll item,
 * transaction or paycheck should contain, as pairs of a path and its text. Employee starts from
 * rows loaded beforehand, while the other three load their record by number; helpers then add
 * their part to one shared collection. In a path, a dot leads into a nested element, and "#" with
 * an index from zero tells repeated aggregates apart; an aggregate itself is entered with an empty
 * text. The text "^@~*" marks an element that is sent without a value. A row that has to exist is
 * checked with EXPECT, which reports the failure but lets the work go on.
 */
#include "tests/mapping/infile.h"

#include "host/hostbase/query.h"
#include "host/hostbase/states.h"
#include "host/journalengine/records.h"
#include "host/ledgerentries/ledgerentries.h"
#include "host/storehost/statement.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <set>
#include <vector>

namespace infile {

using sent::NameOf;

// --- employees

Rows::Rows(std::uint32_t record) : record(record) {
    EXPECT_TRUE(NameRecord::Table().Load(record, name));
    EXPECT_TRUE(EmployeeRecord::Table().Load(record, pay));
    // An employee may lack this row, so the result of loading it is not checked, unlike the two
    // above.
    HrData::Table().Load(record, hr);
}

namespace {

// Uploads refer to payroll items by service ID, while the rows hold record numbers, so each
// reference has to be looked up.
std::string ItemID(std::uint32_t record) {
    PayItemRecord item;
    EXPECT_TRUE(PayItemRecord::Table().Load(record, item));
    return std::to_string(item.serviceId);
}

std::string State(VxEnumerations::StateType state) { return sent::Text(GetStateStringInfo(state).c_str()); }

void AddPay(const EmployeeRecord& pay, Elements& to) {
    // Maps the number of pay periods in a year to the code that is sent: 26 becomes "2". A number
    // that is not in the table makes `at` throw, so it cannot pass as some default code.
    const std::map<std::int32_t, const char*> periods{
        {365, "0"}, {52, "1"}, {26, "2"}, {24, "3"}, {12, "4"}, {4, "5"}, {1, "6"}};
    // Stays as it is for an employee whose Class is 0.
    std::string payClass = "^@~*";
    if (NameRecord name; pay.Class) payClass = CClass(static_cast<std::int32_t>(pay.Class)).GetName().c_str();
    to.insert({{"PAYROLL", ""},
               {"PAYROLL.PAYPERIOD", periods.at(pay.PayPeriod)},
               {"PAYROLL.USETIME", sent::Flag(pay.TimeCardEmployee)},
               {"PAYROLL.PENSIONPLANOVERRIDE", sent::Flag(pay.HasPensionPlan)},
               {"PAYROLL.CLASS", payClass}});
    for (std::size_t i = 0; i < pay.earnings.size(); ++i) {
        const std::string wage = "PAYROLL.WAGE#" + std::to_string(i);
        to.insert({{wage, ""},
                   {wage + ".PITEMID", ItemID(pay.earnings[i].payItem)},
                   {wage + ".RATE", sent::Amount(pay.earnings[i].amount)}});
    }
    // These have a limit besides the amount, which the wages above do not.
    for (std::size_t i = 0; i < pay.customItems.size(); ++i) {
        const std::string item = "PAYROLL.PAYROLLADJ#" + std::to_string(i);
        to.insert({{item, ""},
                   {item + ".PITEMID", ItemID(pay.customItems[i].payItem)},
                   {item + ".AMT", sent::Amount(pay.customItems[i].amount)},
                   {item + ".LIMIT", sent::Amount(pay.customItems[i].limit)}});
    }
}

void AddTaxes(const EmployeeRecord& pay, Elements& to) {
    const std::string tax = "EMPTAXINFO.";
    to.insert({{"EMPTAXINFO", ""},
               {tax + "SUBJTOFIT", sent::Flag(pay.FedFilingStatus != 11)},
               {tax + "SUBJTOSOCSEC", sent::Flag(pay.SubjectToSSEC)},
               {tax + "SUBJTOFUTA", sent::Flag(pay.SubjectToFUTA)},
               {tax + "SUBJTOMEDICARE", sent::Flag(pay.SubjectToMCARE)},
               {tax + "QUALIFIESFORAEIC", sent::Flag(pay.SubjectToAEIC)},
               {tax + "ENFORCESUBJTO", sent::Flag(pay.EnforceStandardTaxation)},
               {tax + "DECEASED", sent::Flag(pay.IsDeceased)}});
    // Status 11 turns SUBJTOFIT off and leaves out the whole aggregate. The test also keeps 11
    // away from `statuses`, where `at` would throw.
    if (pay.FedFilingStatus != 11) {
        const std::string fit = tax + "EMPFIT";
        const std::map<std::int32_t, const char*> statuses{{0, "0"}, {1, "1"}, {3, "2"}, {5, "3"}};
        // TAXTABLEMISCDATA is entered three times under one path, so the collection has to keep
        // entries with equal paths. For the filing year, a stored 2 gives "2" and other values
        // give "1".
        to.insert({{fit, ""},
                   {fit + ".FEDFILINGSTATUS", statuses.at(pay.FedFilingStatus)},
                   {fit + ".ALLOWANCES", std::to_string(pay.FedAllowances)},
                   {fit + ".DEPENDENTCLAIMAMT", sent::Amount(pay.FedDependentAmount)},
                   {fit + ".OTHERINCOME", sent::Amount(pay.FedOtherIncomeAmount)},
                   {fit + ".DEDUCTIONAMT", sent::Amount(pay.FedDeductionAmount)},
                   {fit + ".MULTIPLEJOBS", sent::Flag(pay.FedMultipleJobs)},
                   {fit + ".FEDW4FILINGYEAR", pay.FedW4Year == 2 ? "2" : "1"},
                   {fit + ".EXTRAWITHHOLD", sent::Amount(pay.FedExtra)},
                   {fit + ".TAXTABLEMISCDATA", sent::Text(pay.FederalMisc1)},
                   {fit + ".TAXTABLEMISCDATA", sent::Text(pay.FederalMisc2)},
                   {fit + ".TAXTABLEMISCDATA", sent::Text(pay.FederalMisc3)}});
    }
    // Both the flag and a state are needed: an employee who is subject to the tax but has state 0
    // gets no aggregate. The two state taxes below follow the same rule with their own flag and
    // state.
    if (pay.SubjectToSWH && pay.StateLived) {
        const std::string sit = tax + "EMPSIT";
        to.insert({{sit, ""},
                   {sit + ".STATEFILINGSTATUS", std::to_string(pay.StateFilingStatus)},
                   {sit + ".ALLOWANCES", std::to_string(pay.StateAllowances)},
                   {sit + ".EXTRAWITHHOLD", sent::Amount(pay.StateExtra)},
                   {sit + ".STATE", State(pay.StateLived)},
                   {sit + ".TAXLAWVERSION", std::to_string(pay.StateTaxVersion)},
                   {sit + ".TAXTABLEMISCDATA", sent::Text(pay.StateMisc1)},
                   {sit + ".TAXTABLEMISCDATA", sent::Text(pay.StateMisc2)},
                   {sit + ".TAXTABLEMISCDATA", sent::Text(pay.StateMisc3)}});
    }
    if (pay.SubjectToSUI && pay.suiState)
        to.insert({{tax + "EMPSUI", ""}, {tax + "EMPSUI.STATE", State(pay.suiState)}});
    if (pay.SubjectToSDI && pay.sdiState)
        to.insert({{tax + "EMPSDI", ""}, {tax + "EMPSDI.STATE", State(pay.sdiState)}});
    // Local taxes are numbered in stored order and refer to their payroll item by service ID.
    for (std::size_t i = 0; i < pay.localItems.size(); ++i) {
        const EmployeeRecord::LocalItem& item = pay.localItems[i];
        const std::string other = tax + "EMPOTHERTAX#" + std::to_string(i);
        to.insert({{other, ""},
                   {other + ".PITEMID", ItemID(item.payItem)},
                   {other + ".W2NAME", sent::Text(item.w2LocalName)},
                   {other + ".TAXLAWVERSION", std::to_string(item.taxVersion)},
                   {other + ".TAXTABLEMISCDATA", sent::Text(item.misc1)},
                   {other + ".TAXTABLEMISCDATA", sent::Text(item.misc2)},
                   {other + ".TAXTABLEMISCDATA", sent::Text(item.misc3)}});
    }
}

// Serves sick and vacation time alike, with `name` as the path. The accrual period is sent one
// lower than it is stored, and 0 stays 0, so stored values of 0 and 1 both give "0" while 3 gives
// "2".
void AddHours(const std::string& name, TimeType balance, std::int16_t accrual, TimeType rate, TimeType limit,
              std::uint8_t clear, Elements& to) {
    to.insert({{name, ""},
               {name + ".HOURS", sent::Hours(balance)},
               {name + ".ACCRUALPERIOD", std::to_string(accrual ? accrual - 1 : 0)},
               {name + ".HOURSPERPERIOD", sent::Hours(rate)},
               {name + ".MAXHOURS", sent::Hours(limit)},
               {name + ".NEWYEARRESET", sent::Flag(clear)}});
}

void AddDeposit(const EmployeeRecord& pay, Elements& to) {
    // The flag is not stored: it is "yes" as soon as the employee has one account. The aggregate
    // is entered even when there is none.
    to.insert({{"EMPDIRDEPINFO", ""}, {"EMPDIRDEPINFO.USEDIRDEP", sent::Flag(!pay.dirDepAccts.empty())}});
    for (std::size_t i = 0; i < pay.dirDepAccts.size(); ++i) {
        const DirDepAcctTag& account = pay.dirDepAccts[i];
        const std::string name = "EMPDIRDEPINFO.DIRDEPACCT#" + std::to_string(i);
        // The length is capped at 10, so a routing number of ten characters needs no terminating
        // zero.
        const std::string routing(account.routingNumber, strnlen(account.routingNumber, 10));
        to.insert({{name, ""},
                   {name + ".ACCTNAME", sent::Text(account.name)},
                   {name + ".AMT", sent::Amount(account.amount)},
                   {name + ".BANKACCTTO", ""},
                   {name + ".BANKACCTTO.BANKID", sent::Text(routing)},
                   {name + ".BANKACCTTO.ACCTID", sent::Text(account.accountNumber)},
                   {name + ".BANKACCTTO.ACCTTYPE", std::to_string(account.kind)}});
    }
}

} // namespace

// Draws on two rows: the state of the address comes from the name, but the states lived and worked
// in come from the employee's pay data.
void AddAddress(const Rows& rows, Elements& to) {
    const NameRecord& name = rows.name;
    to.insert(
        {{"ADDRINFO", ""},
         {"ADDRINFO.TITLE", sent::Text(name.salutation)},
         {"ADDRINFO.FIRST", sent::Text(name.first)},
         {"ADDRINFO.MI", sent::Text(name.middle)},
         {"ADDRINFO.LAST", sent::Text(name.last)},
         {"ADDRINFO.INITIALS", sent::Text(name.initials)},
         {"ADDRINFO.PRINTASNAME", sent::Text(name.printAs)},
         {"ADDRINFO.EMAIL", sent::Text(name.email)},
         {"ADDRINFO.ADDR1", sent::Text(name.street1)},
         {"ADDRINFO.ADDR2", sent::Text(name.street2)},
         {"ADDRINFO.CITY", sent::Text(name.city)},
         {"ADDRINFO.STATE", State(name.state)},
         {"ADDRINFO.POSTALCODE", sent::Text(name.zip)},
         {"ADDRINFO.STATELIVED", State(rows.pay.StateLived)},
         {"ADDRINFO.STATEWORKED", State(rows.pay.StateWorked)},
         {"ADDRINFO.PHONE", sent::Text(name.phone1)},
         {"ADDRINFO.ALTPHONE", sent::Text(name.phone2)}});
}

void AddIdentity(const Rows& rows, Elements& to) {
    // Keeps the low 32 bits as an unsigned number, so -1 would give 4294967295.
    const auto stamp = [](std::int64_t seconds) { return std::to_string(seconds & 0xFFFFFFFF); };
    char unique[40];
    // The record number is in hexadecimal and the creation time is a signed 32-bit number: record
    // 26 created at 1000 gives "1A-1000". A time of 2147483648 would therefore be negative here
    // but positive in CREATETIMESTAMP.
    std::snprintf(unique, sizeof unique, "%X-%d", rows.record, static_cast<std::int32_t>(rows.name.created));
    to.insert({{"EMPID", std::to_string(rows.pay.PayrollServiceID)},
               {"VXUNIQUEID", unique},
               {"CREATETIMESTAMP", stamp(rows.name.created)},
               {"MODTIMESTAMP", stamp(rows.name.modified)}});
}

Elements Employee(const Rows& rows) {
    const EmployeeRecord& pay = rows.pay;
    // These elements, the identity and the address are expected for employees of each type. The
    // job title has no field of its own and is read from byte 228 of the HR row.
    Elements to{
        {"SSN", sent::Text(rows.name.taxId)},
        {"EMPTYPE", std::to_string(pay.EmployeeType)},
        {"EMPSEASONALTYPE", std::to_string(pay.HrIsSeasonal)},
        {"EMPGENDER", std::to_string(pay.EmployeeGender)},
        {"HASCUSTOMFIELD", "N"},
        {"DTHIRE", sent::Day(pay.HireDate)},
        {"DTRELEASE", sent::Day(pay.ReleaseDate)},
        {"DTBIRTH", sent::Day(pay.BirthDate)},
        {"JOBTITLE", sent::Text(rows.hr.bytes.data() + 228)},
        {"INACTIVE", sent::Flag(rows.name.hidden)},
        {"EMPNAME", sent::Text(rows.name.name)},
        {"BILLPAYACCT", sent::Text(rows.name.billPayAccount)},
        {"EMPCOMPLIANCE", ""}};
    AddIdentity(rows, to);
    AddAddress(rows, to);
    // For type 3 the upload ends here, with no pay, taxes, accrued hours or direct deposit.
    if (pay.EmployeeType == 3) return to;
    AddPay(pay, to);
    AddTaxes(pay, to);
    AddHours("SICK", pay.SickAccrued, pay.SickAccrualType, pay.SickHrsRate, pay.SickLimit, pay.ClearSick, to);
    AddHours("VACATION", pay.VacationAccrued, pay.VacAccrualType, pay.VacationHrsRate, pay.VacationLimit,
             pay.ClearVacation, to);
    AddDeposit(pay, to);
    return to;
}

// --- payroll items

namespace {

// A value without an entry in the table gives "0" instead of failing, unlike the tables above that
// are read with `at`.
std::string Code(const std::map<std::int32_t, std::int32_t>& codes, std::int32_t value) {
    const auto found = codes.find(value);
    return std::to_string(found == codes.end() ? 0 : found->second);
}

void AddTracking(const std::string& kind, const PayItemRecord& item, Elements& to) {
    const std::int32_t type = item.w2Tracking;
    // From 45 on, the line is the type less 27, so 45 gives "18" and 50 gives "23". Below that
    // three types have a line, such as 11 with "10", and the rest give "0". The type itself is
    // sent unchanged as the tracking code.
    const std::string line = type >= 45 ? std::to_string(type - 27) : Code({{1, 1}, {11, 10}, {17, 15}}, type);
    to.insert({{kind + "TAXFORMLINE", line}, {kind + "W2TAXTRACKCODE", std::to_string(type)}});
}

// Kinds of items, and the elements that each has.
const std::map<std::int32_t, std::pair<const char*, std::set<std::string>>> kinds{
    {SalaryItem, {"SALARYITEM", {"EXPENSEACCT"}}},
    {HourlyItem, {"HOURLYITEM", {"EXPENSEACCT"}}},
    {CommissionItem, {"COMMISSIONITEM", {"EXPENSEACCT", "DEFAULTRATE", "ADJUSTGROSS", "BASEDONQTY", "EXPENSESBYJOB"}}},
    {AdditionItem,
     {"ADDITIONITEM", {"EXPENSEACCT", "DEFAULTRATE", "ADJUSTGROSS", "BASEDONQTY", "EXPENSESBYJOB", "DEFAULTLIMIT"}}},
    {DeductionItem,
     {"DEDUCTIONITEM",
      {"ADJUSTGROSS", "BASEDONQTY", "LIABILITYACCT", "LIABILITYAGENCY", "ONSERVICE", "COMPANYID", "DEFAULTRATE",
       "DEFAULTLIMIT"}}},
    {ContributionItem,
     {"CONTRIBUTIONITEM",
      {"EXPENSEACCT", "ADJUSTGROSS", "BASEDONQTY", "LIABILITYACCT", "LIABILITYAGENCY", "ONSERVICE", "COMPANYID",
       "DEFAULTRATE", "DEFAULTLIMIT", "EXPENSESBYJOB"}}},
    {DirectDepositItem, {"DIRDEPITEM", {"LIABILITYACCT", "LIABILITYAGENCY", "COMPANYID"}}},
    {BonusItem, {"BONUSITEM", {"EXPENSEACCT"}}},
};
// One set for all taxes. COMPANYID and the rate are missing on purpose: AddTax adds the first for
// taxes other than federal ones, and sends the rate as RATE instead of DEFAULTRATE.
const std::set<std::string> ofTaxes{
    "EXPENSEACCT", "LIABILITYACCT", "LIABILITYAGENCY", "ONSERVICE", "ADJUSTGROSS", "BASEDONQTY", "DEFAULTLIMIT"};

// Works out the text of all ten elements and then adds those that `names` lists. A new element
// thus needs an entry in `all` as well as its name in the sets of the kinds that have it; a name
// without an entry is dropped without notice.
void AddElements(const std::string& kind, const std::set<std::string>& names, const PayItemRecord& item, Elements& to) {
    // Relies on the tax types lying next to each other in the enumeration. It decides ONSERVICE
    // when the stored value is negative: a tax then counts as on service, another item does not. A
    // stored 0 or more is used as it is.
    const bool isTax = item.type >= FederalTaxItem && item.type <= OtherTaxItem;
    const Elements all{
        {"EXPENSEACCT", NameOf<AccountRecord>(item.expenseAccount)},
        {"LIABILITYACCT", NameOf<AccountRecord>(item.liabilityAccount)},
        {"LIABILITYAGENCY", NameOf<NameRecord>(item.taxAuthority)},
        {"COMPANYID", sent::Text(item.stateId)},
        {"ONSERVICE", sent::Flag(item.onService < 0 ? isTax : item.onService)},
        {"ADJUSTGROSS", sent::Flag(item.adjustGross)},
        {"BASEDONQTY", sent::Flag(item.basedOnQuantity)},
        {"EXPENSESBYJOB", sent::Flag(item.allocateCost)},
        {"DEFAULTRATE", sent::Amount(item.defaultAmount)},
        {"DEFAULTLIMIT", sent::Amount(item.limit)}};
    to.emplace(kind, "");
    for (const auto& [name, text] : all) {
        if (names.contains(name)) to.emplace(kind + "." + name, text);
    }
}

void AddTax(std::uint32_t record, const PayItemRecord& item, Elements& to) {
    AddElements("TAXITEM", ofTaxes, item, to);
    const std::string tax = "TAXITEM.";
    // A federal tax is told by the code derived from `special`, for example 3 gives "4". The other
    // taxes have a company ID instead.
    if (item.type == FederalTaxItem) {
        to.emplace(tax + "FEDTAX", Code({{1, 3}, {2, 1}, {3, 4}, {4, 2}, {6, 5}, {12, 6}}, item.special));
    } else {
        to.emplace(tax + "COMPANYID", sent::Text(item.stateId));
    }
    if (item.type == OtherTaxItem) {
        to.emplace(tax + "OTHERTAX", std::to_string(item.locality));
        // Among these taxes, just the one with locality 177 has tracking elements, which otherwise
        // belong to additions, deductions and contributions.
        if (item.locality == 177) AddTracking(tax, item, to);
    } else if (item.type != FederalTaxItem) {
        // Withholding is 0 whoever pays it. Type 8 starts at 3 and the remaining state taxes at 1,
        // and a tax paid by the employee is one higher, so type 8 gives 4 for the employee and 3
        // for the company.
        const std::int32_t code =
            item.type == StateWithholdingItem ? 0 : (item.type == 8 ? 3 : 1) + (item.employeePaid ? 1 : 0);
        to.insert({{tax + "STATETAXDESC", ""},
                   {tax + "STATETAXDESC.STATE", GetStateStringInfo(item.state).c_str()},
                   {tax + "STATETAXDESC.STATETAX", std::to_string(code)}});
    }
    // The tax law is not taken from the row but asked of CCPayItem, which is why the record number
    // is passed in.
    to.insert({{tax + "TAXLAWID", std::to_string(CCPayItem(static_cast<std::int32_t>(record)).GetTaxLaw())},
               {tax + "RATE", sent::Amount(item.defaultAmount)}});
    // At most four former rates are sent, and the first one without a date ends the list. With
    // dates in entries 0, 1 and 3 but none in entry 2, there are two changes.
    for (std::size_t i = 0; i < item.formerRates.size() && i < 4 && !item.formerRates[i].date.IsZero(); ++i) {
        const std::string change = tax + "RATECHANGE#" + std::to_string(i);
        to.insert({{change, ""},
                   {change + ".RATE", sent::Amount(item.formerRates[i].rate)},
                   {change + ".DTSUNSET", sent::Day(item.formerRates[i].date)}});
    }
}

} // namespace

Elements PayItem(std::uint32_t record) {
    PayItemRecord item;
    EXPECT_TRUE(PayItemRecord::Table().Load(record, item));
    char unique[40];
    std::snprintf(unique, sizeof unique, "%X-%d", record, static_cast<std::int32_t>(item.created));
    // The times are cut to 32 bits and the unique ID is built in the same way as for an employee.
    Elements to{{"PITEMID", std::to_string(item.serviceId)},
                {"VXUNIQUEID", unique},
                {"CREATETIMESTAMP", std::to_string(item.created & 0xFFFFFFFF)},
                {"MODTIMESTAMP", std::to_string(item.modified & 0xFFFFFFFF)},
                {"PITEMNAME", sent::Text(item.name)},
                {"INACTIVE", sent::Flag(item.hidden)},
                {"ISEMPPITEM", sent::Flag(item.employeePaid)}};
    if (!item.depositFrequency.empty()) to.emplace("PMTFREQ", item.depositFrequency);
    // The stored value is one higher than the one sent: 1 gives "0". A stored 0 means that the
    // element is absent.
    if (item.special) to.emplace("PITEMSPECIALTYPE", std::to_string(item.special - 1));
    // Taxes leave here, so they have no DETAILTYPE and need no entry in `kinds`.
    if (item.type >= FederalTaxItem && item.type <= OtherTaxItem) {
        AddTax(record, item, to);
        return to;
    }
    to.emplace("DETAILTYPE", std::to_string(item.detailType));
    const auto kind = kinds.find(item.type);
    // An item of a type without an entry has just the common elements and DETAILTYPE.
    if (kind == kinds.end()) return to;
    const auto& [name, elements] = kind->second;
    AddElements(name, elements, item, to);
    const std::string prefix = std::string(name) + ".";
    // The codes depend on the type: a salary item knows 8 and 9, an hourly item 10 and 11. Other
    // values of `special` give "0".
    if (item.type == SalaryItem) to.emplace(prefix + "PAYTYPE", Code({{8, 1}, {9, 2}}, item.special));
    if (item.type == HourlyItem) {
        to.emplace(prefix + "PAYTYPE", Code({{10, 1}, {11, 2}}, item.special));
        // A multiplier of zero is left out, not sent as an amount of zero.
        if (item.overtimeMultiplier.value) to.emplace(prefix + "OTMULTIPLIER", sent::Amount(item.overtimeMultiplier));
    }
    if (item.type == CommissionItem) to.emplace(prefix + "EARNINGSTABLE", "1");
    if (item.type == AdditionItem || item.type == DeductionItem || item.type == ContributionItem) {
        AddTracking(prefix, item, to);
        // The path is the same for each affected tax, so there are as many equal paths as taxes.
        // Stored record numbers are turned into service IDs here too.
        for (const AffectedTax& affected : item.affectedTaxes) {
            PayItemRecord tax;
            EXPECT_TRUE(PayItemRecord::Table().Load(affected.item, tax));
            to.emplace(prefix + "TAXAFFECTEDPITEMID", std::to_string(tax.serviceId));
        }
    }
    return to;
}

// --- transactions

namespace {

std::vector<LineRecord> LinesOf(std::uint32_t trans) {
    std::vector<LineRecord> lines;
    LineRecord line;
    const std::string where = "trans = " + std::to_string(trans);
    for (std::uint32_t at = 0; (at = LineTable().LoadNext(at, line, where.c_str())) != 0;) lines.push_back(line);
    // The rows arrive in the order of the table, but callers need them by position: they take the
    // first as the transaction's own line and number the others in this order.
    std::ranges::sort(lines, {}, &LineRecord::position);
    return lines;
}

void AddLine(const LineRecord& line, const std::string& prefix, Elements& to) {
    PayItemRecord item;
    // A line is identified by its payroll item if it has one, and otherwise by its account.
    if (line.payItem) {
        EXPECT_TRUE(PayItemRecord::Table().Load(line.payItem, item));
        to.emplace(prefix + "PITEMID", std::to_string(item.serviceId));
    } else {
        to.emplace(prefix + "ACCTNAME", NameOf<AccountRecord>(line.account));
    }
    const std::string payClass = CClass(static_cast<std::int32_t>(line.payClass)).GetName().c_str();
    // `payItem` has to be tested first, because `item` is loaded only when it is not 0.
    to.insert({{prefix + "ISDIRDEP", sent::Flag(line.payItem && item.type == DirectDepositItem)},
               {prefix + "AMT", sent::Amount(line.amount)},
               {prefix + "MEMO", sent::Text(line.memo)},
               {prefix + "WAGEBASE", sent::Amount(line.wageBase)},
               {prefix + "TAXABLEWAGES", sent::Amount(line.incomeSubjectToTax)},
               {prefix + "CLASS", sent::Text(payClass)}});
}

// An amount with one of the flag bits in 0x34 counts as zero whatever its value is.
bool IsZero(BalType amount) { return (amount.flags & 0x34) != 0 || amount.value == 0; }

void AddPayee(const LineRecord& own, Elements& to) {
    NameRecord payee;
    EmployeeRecord employee;
    // Without a name, with a name that cannot be loaded, or with one that is not an employee's,
    // NAME is sent. An employee is sent as EMPID and EMPNAME instead. The order matters, as
    // `payee.type` means something only after a successful load.
    if (own.name == 0 || !NameRecord::Table().Load(own.name, payee) || payee.type != EmployeeName) {
        to.emplace("NAME", NameOf<NameRecord>(own.name));
        return;
    }
    EXPECT_TRUE(EmployeeRecord::Table().Load(own.name, employee));
    to.insert({{"EMPID", std::to_string(employee.PayrollServiceID)}, {"EMPNAME", payee.name}});
}

} // namespace

Elements Transaction(std::uint32_t record) {
    TransRecord trans;
    EXPECT_TRUE(TransTable().Load(record, trans));
    const std::vector<LineRecord> lines = LinesOf(record);
    // `at` throws for a transaction without lines, so there must be at least one.
    const LineRecord& own = lines.at(0);
    // Together with the liability adjustments, these are the views this function can handle; `at`
    // throws for another one. Two views share the code "3".
    const std::map<TViewType, const char*> types{
        {TVIEW_LIABCHECK, "3"},
        {TVIEW_EFPLIABCHECK, "3"},
        {TVIEW_CARRYOVER, "0"},
        {TVIEW_PRIORPMT, "1"},
        {TVIEW_REFUNDCHECK, "4"}};
    const std::map<std::int32_t, const char*> adjustments{{0, "1"}, {1, "4"}, {2, "2"}, {3, "0"}};
    // True when the first line carries a payroll item, so that the transaction has no account line
    // of its own. The opening balances account then stands in with an amount of 0.00 and no memo,
    // and the first line is sent among the others below.
    const bool ownIsItem = own.payItem != 0;
    // Being void is worked out from the amounts: all four must be zero on every line, minor ones
    // included. A paycheck uses its stored flag instead.
    const bool isVoid = std::ranges::all_of(lines, [](const LineRecord& line) {
        return IsZero(line.amount) && IsZero(line.wageBase) && IsZero(line.incomeSubjectToTax) &&
               IsZero(line.tipsWageBase);
    });
    // The adjustment type is looked up just for the view that has one. The unique ID has the
    // record number in decimal, unlike that of employees and items: record 26 with time stamp 1000
    // gives "26-1000".
    Elements to{
        {"PAYROLLTXTYPE", trans.view == TVIEW_LIABADJUST ? adjustments.at(own.liabAdjustType) : types.at(trans.view)},
        {"PAYROLLTXID", std::to_string(trans.payrollServiceID)},
        {"VXUNIQUEID", std::to_string(record) + "-" + std::to_string(trans.timeStamp)},
        {"CREATETIMESTAMP", std::to_string(trans.timeStamp)},
        {"MODTIMESTAMP", std::to_string(trans.modTime)},
        {"DTTX", sent::Day(trans.date)},
        {"REFNUM", trans.toBePrinted ? "TOPRINT" : sent::Text(trans.document)},
        {"ACCTNAME",
         ownIsItem ? NameOf<AccountRecord>(static_cast<std::uint32_t>(CAccnt::FindSpecial(OpeningBalances).GetRecNum()))
                   : NameOf<AccountRecord>(own.account)},
        {"AMT", ownIsItem ? "0.00" : sent::Amount(own.amount)},
        {"MEMO", ownIsItem ? "^@~*" : sent::Text(own.memo)},
        {"CLEARED", std::to_string(own.cleared)},
        {"DTPAYPDEND", sent::Day(trans.thruDate)},
        {"VOID", sent::Flag(isVoid)},
        {"ONSERVICE", sent::Flag(trans.onService)}};
    AddPayee(own, to);
    std::int32_t count = 0;
    for (const LineRecord& line : lines) {
        // The index grows only for lines that are sent, so skipped lines leave no gap. With an
        // account line at position 0 and a minor line at 2, the lines at 1 and 3 become #0 and #1.
        if (line.minor || (line.position == 0 && !ownIsItem)) continue;
        const std::string name = "TXLINE#" + std::to_string(count++);
        to.emplace(name, "");
        AddLine(line, name + ".", to);
    }
    return to;
}

// --- paychecks

namespace {

std::string ClassOf(std::uint32_t record) {
    return sent::Text(CClass(static_cast<std::int32_t>(record)).GetName().c_str());
}

void AddWork(const LineRecord& line, const std::string& prefix, Elements& to) {
    // The service item and the workers' compensation code are expected without a value on each
    // line, whatever the row holds.
    to.insert({{prefix + "HOURS", sent::Hours(line.hours)},
               {prefix + "CLASS", ClassOf(line.payClass)},
               {prefix + "JOBNAME", NameOf<NameRecord>(line.customerJob)},
               {prefix + "SERVICEITEM", "^@~*"},
               {prefix + "WCCODENAME", "^@~*"}});
}

void AddDepositAccount(const LineRecord& line, const std::string& prefix, Elements& to) {
    const std::string account = prefix + "DIRDEPACCT";
    // The amount of the account comes from the line's `rate`, whereas AddPayLine takes the AMT of
    // the line itself from `amount`.
    to.insert({{account, ""},
               {account + ".ACCTNAME", sent::Text(line.ddAccountName)},
               {account + ".AMT", sent::Amount(line.rate)},
               {account + ".BANKACCTTO", ""},
               {account + ".BANKACCTTO.BANKID", line.ddRoutingNumber},
               {account + ".BANKACCTTO.ACCTID", line.ddAccountNumber},
               {account + ".BANKACCTTO.ACCTTYPE", std::to_string(line.ddAccountKind)}});
}

// Commissions and bonuses share a kind with hourly wages. What is neither pay, direct deposit nor
// tax falls through to an adjustment, so a new item type ends up there unless it is added here.
const char* KindOfLine(std::int16_t item) {
    if (item == SalaryItem) return "SALARYLINE";
    if (item == HourlyItem || item == CommissionItem || item == BonusItem) return "HOURLYWAGELINE";
    if (item == DirectDepositItem) return "DIRDEPLINE";
    return item >= FederalTaxItem && item <= OtherTaxItem ? "TAXLINE" : "ADJUSTMENTLINE";
}

void AddPayLine(const LineRecord& line, const PayItemRecord& item, const std::string& name, Elements& to) {
    const std::string prefix = name + ".", kind = KindOfLine(item.type);
    to.insert({{name, ""},
               {prefix + "PITEMID", std::to_string(item.serviceId)},
               {prefix + "AMT", sent::Amount(line.amount)}});
    // A direct deposit ends here, so it has no YTDAMT.
    if (kind == "DIRDEPLINE") return AddDepositAccount(line, prefix, to);
    // The year to date includes this line: an amount of 100.00 after 25000 cents on earlier
    // transactions gives 350.00.
    to.emplace(
        prefix + "YTDAMT", sent::Amount(BalAdd(line.amount, BalFromCents(CentsBefore(line.trans, line.payItem)))));
    if (kind == "SALARYLINE" || kind == "HOURLYWAGELINE") AddWork(line, prefix, to);
    // A salary line has hours but no rate, an adjustment has a rate but no hours, and an hourly
    // wage has both.
    if (kind == "HOURLYWAGELINE" || kind == "ADJUSTMENTLINE") to.emplace(prefix + "RATE", sent::Amount(line.rate));
    if (kind == "ADJUSTMENTLINE") {
        to.insert({{prefix + "QUANTITY", sent::Amount(line.quantity)},
                   {prefix + "EXPENSESBYJOB", sent::Flag(line.expensesByJob)}});
    }
    if (kind == "TAXLINE") {
        to.insert({{prefix + "WAGEBASE", sent::Amount(line.wageBase)},
                   {prefix + "TIPSWAGEBASE", sent::Amount(line.tipsWageBase)},
                   {prefix + "TAXABLEWAGES", sent::Amount(line.incomeSubjectToTax)}});
    }
}

// Lines keep their order within a kind. Local taxes follow other taxes; commissions and bonuses follow hourly wages.
void AddPayLines(const std::vector<LineRecord>& lines, Elements& to) {
    // Counts the lines of each kind across both passes, so numbering goes on in the second: after
    // two hourly wages, a bonus becomes HOURLYWAGELINE#2 even if it is stored before them.
    std::map<std::string, std::int32_t> counts;
    for (const bool late : {false, true}) {
        for (const LineRecord& line : lines) {
            PayItemRecord item;
            // Skips the paycheck's own line, minor lines and lines whose payroll item cannot be
            // loaded.
            if (line.position == 0 || line.minor || !PayItemRecord::Table().Load(line.payItem, item)) continue;
            // The first pass takes the lines for which this test is false, the second pass the
            // rest, so each line is added once.
            if (late != (item.type == OtherTaxItem || item.type == CommissionItem || item.type == BonusItem)) continue;
            const std::string kind = KindOfLine(item.type);
            AddPayLine(line, item, kind + "#" + std::to_string(counts[kind]++), to);
        }
    }
}

} // namespace

// Sums, in cents, what the payee had on this payroll item before this paycheck. A transaction
// counts if its payroll date has the same bits above the lowest 16 and if it comes earlier by date
// or, on the same date, by record number. Two paychecks of one day are thus put in order, and the
// paycheck never counts itself. Minor lines and views other than the four listed are left out.
std::int64_t CentsBefore(std::uint32_t paycheck, std::uint32_t payItem) {
    Statement sum("SELECT sum(l.amount) FROM trans own JOIN trans t ON t.payrollDate >> 16 = own.payrollDate >> 16 AND "
                  "(t.payrollDate, t.rec) < (own.payrollDate, own.rec) JOIN line l ON l.trans = t.rec "
                  "WHERE own.rec = ? AND l.payItem = ? AND l.employee = own.payee AND l.minor = 0 AND t.view IN " +
                  InList({TVIEW_PAYCHECK, TVIEW_BEGINBALCHECK, TVIEW_LIABADJUST, TVIEW_CARRYOVER}));
    sum.Bind(1, paycheck).Bind(2, payItem).Step();
    return sum.Int(0);
}

Elements Paycheck(std::uint32_t record) {
    TransRecord trans;
    EXPECT_TRUE(TransTable().Load(record, trans));
    const std::vector<LineRecord> lines = LinesOf(record);
    const LineRecord& own = lines.at(0);
    const bool isPaycheck = trans.view == TVIEW_PAYCHECK;
    // The paycheck has a class of its own only if all lines, minor ones included, agree with the
    // first. Otherwise the element is sent without a value.
    const bool oneClass =
        std::ranges::all_of(lines, [&](const LineRecord& line) { return line.payClass == own.payClass; });
    // The own line of a paycheck has the opposite sign of what is sent, so -850.00 becomes 850.00;
    // for other views the sign is kept. Those views are all sent as type "1".
    Elements to{
        {"PAYCHKTYPE", isPaycheck ? "0" : "1"},
        {"PAYCHKID", std::to_string(trans.payrollServiceID)},
        {"VXUNIQUEID", std::to_string(record) + "-" + std::to_string(trans.timeStamp)},
        {"CREATETIMESTAMP", std::to_string(trans.timeStamp)},
        {"MODTIMESTAMP", std::to_string(trans.modTime)},
        {"VOID", sent::Flag(trans.isVoid)},
        {"DTTX", sent::Day(trans.date)},
        {"DTPAYPDBEGIN", sent::Day(trans.payPeriodBegin)},
        {"DTPAYPDEND", sent::Day(trans.payPeriodEnd)},
        {"ONSERVICE", sent::Flag(trans.onService)},
        {"AMT", sent::Amount(isPaycheck ? -own.amount : own.amount)},
        {"ACCTNAME", NameOf<AccountRecord>(own.account)},
        {"CLASS", oneClass ? ClassOf(own.payClass) : "^@~*"},
        {"CLEARED", std::to_string(own.cleared)},
        {"MEMO", sent::Text(own.memo)}};
    AddPayee(own, to);
    AddPayLines(lines, to);
    // Other views have no such aggregate. A check still to be printed shows "TOPRINT" in place of
    // its number.
    if (isPaycheck) {
        to.insert({{"PAYCHKINFO", ""},
                   {"PAYCHKINFO.CHKNUM", trans.toBePrinted ? "TOPRINT" : sent::Text(trans.document)},
                   {"PAYCHKINFO.SICKHOURSACCRUED", sent::Hours(trans.sickAccrued)},
                   {"PAYCHKINFO.VACATIONHOURSACCRUED", sent::Hours(trans.vacationAccrued)},
                   {"PAYCHKINFO.PRORATE", "N"}});
    }
    return to;
}

} // namespace infile
