/*
 * Stores names of all types in one table and implements CName, the object through which a name is
 * read and edited. CName works on the record held in m_name: getters read it and setters change it
 * in memory, while the duplicate checks query the table directly and therefore see only what has
 * been saved. Those queries need an active company file and are skipped without one. The functions
 * at the end join and split full names and use no stored data.
 */
#include "host/ledgerentries/name.h"

#include "host/hostbase/codes.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/states.h"
#include "host/recordstore/lists.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/statement.h"

#include <algorithm>
#include <iterator>

namespace {
// Registers the list during static initialization, so that code that knows only the list type can
// reach its table and create an element from a record number. The factory makes a CName for every
// type of name, employees included.
[[maybe_unused]] const bool known = [] {
    RegisterList({nameList, "employee list", [] { return &NameRecord::Table().Core(); },
                  [](std::int32_t record) -> std::unique_ptr<CAbstractEdListElement> {
                      return std::make_unique<CName>(record);
                  }});
    return true;
}();

std::string Trimmed(std::string_view text) {
    // Only spaces and tabs count as blank. Text without other characters returns early, because
    // substr would throw for a start of npos. For two spaces, "Ann" and one space, the first hit
    // is 2 and the last 4, which gives a length of 3.
    const std::size_t from = text.find_first_not_of(" \t");
    if (from == std::string_view::npos) return {};
    return std::string(text.substr(from, text.find_last_not_of(" \t") - from + 1));
}

// SQLite uses an index on an expression only for a query with the very same expression.
constexpr const char* taxIdDigits = "replace(replace(tax_id, '-', ''), ' ', '')";

// Returns the name of another employee whose tax ID has the same digits, ignoring hyphens and spaces.
std::string EmployeeWithTaxId(std::string_view digits, std::int32_t except) {
    // The caller must pass digits only, since hyphens and spaces are removed from the stored side
    // alone. Deleted names and the record `except` don't count, and of several matches the one
    // with the lowest record number is returned.
    Statement find("SELECT name FROM name WHERE type = " + std::to_string(EmployeeName) +
                   " AND deleted = 0 AND rec <> ? AND " + std::string(taxIdDigits) + " = ? ORDER BY rec LIMIT 1");
    return find.Bind(1, except).Bind(2, digits).Step() ? std::string(find.Text(0)) : std::string();
}
} // namespace

template class Stored<NameRecord>;

// Built on the first call, so static initializers can use it in whatever order they run. The
// excused flags are inherited from EmpType, so their member pointers need a cast to fit
// NameRecord. The last argument uses the same taxIdDigits constant as the query in
// EmployeeWithTaxId, which keeps both expressions identical. Queries here also spell out column
// names such as tax_id and type, so a renamed column must be changed there too.
const RecordTable<NameRecord>& NameRecord::Table() {
    using Account = VendorDirectDepositAccount;
    static const RecordTable<NameRecord> table(
        "name",
        ListFields({
            FieldOf("type", &NameRecord::type),
            FieldOf("salutation", &NameRecord::salutation),
            FieldOf("first", &NameRecord::first),
            FieldOf("middle", &NameRecord::middle),
            FieldOf("last", &NameRecord::last),
            FieldOf("initials", &NameRecord::initials),
            FieldOf("print_as", &NameRecord::printAs),
            FieldOf("tax_id", &NameRecord::taxId),
            FieldOf("email", &NameRecord::email),
            FieldOf("phone1", &NameRecord::phone1),
            FieldOf("phone2", &NameRecord::phone2),
            FieldOf("mobile", &NameRecord::mobile),
            FieldOf("fax", &NameRecord::fax),
            FieldOf("pager", &NameRecord::pager),
            FieldOf("bill_pay_account", &NameRecord::billPayAccount),
            FieldOf("note_or_account", &NameRecord::noteOrAccount),
            FieldOf("street1", &NameRecord::street1),
            FieldOf("street2", &NameRecord::street2),
            FieldOf("city", &NameRecord::city),
            FieldOf("zip", &NameRecord::zip),
            FieldOf("state", &NameRecord::state),
            FieldOf("country", &NameRecord::country),
            FieldOf("address1", &NameRecord::address1),
            FieldOf("address2", &NameRecord::address2),
            FieldOf("address3", &NameRecord::address3),
            FieldOf("address4", &NameRecord::address4),
            FieldOf("is_1099_vendor", &NameRecord::is1099Vendor),
            FieldOf("phone_excused", static_cast<std::uint8_t NameRecord::*>(&NameRecord::phoneExcused)),
            FieldOf("email_excused", static_cast<std::uint8_t NameRecord::*>(&NameRecord::emailExcused)),
            ListFieldOf("custom_values", &NameRecord::customValues,
                        {
                            FieldOf("index", &CustomValue::index),
                            FieldOf("text", &CustomValue::text),
                        }),
            ListFieldOf("direct_deposit", &NameRecord::directDeposit,
                        {
                            FieldOf("payee_reference", &Account::payeeReference),
                            FieldOf("send_email", &Account::sendEmail),
                            FieldOf("bank_account_id", &Account::bankAccountId),
                            FieldOf("bank_account_guid", &Account::bankAccountGuid),
                            FieldOf("reference_name", &Account::referenceName),
                            FieldOf("routing_number", &Account::routingNumber),
                            FieldOf("account_number", &Account::accountNumber),
                            FieldOf("account_type", &Account::accountType),
                        }),
        }),
        {"name", taxIdDigits});
    return table;
}

CName::CName(std::int32_t record, std::int32_t) { Start(record); }

std::int32_t CName::GetListType() const { return nameList; }

// ---- texts

void CName::SetSalutation(Util::TextView text, ChangeCallback*) { m_name.Set(&NameRecord::salutation, text); }
// The setters for first, middle and last name, initials and tax ID shorten a text that is too long
// instead of rejecting it; the other text setters pass it on whole. None of the setters calls its
// ChangeCallback.
void CName::SetFirst(Util::TextView text, ChangeCallback*) {
    m_name.Set(&NameRecord::first, CutToWidth(text, NameRecord::firstWidth));
}
void CName::SetMi(Util::TextView text, ChangeCallback*) {
    m_name.Set(&NameRecord::middle, CutToWidth(text, NameRecord::middleWidth));
}
void CName::SetLast(Util::TextView text, ChangeCallback*) {
    m_name.Set(&NameRecord::last, CutToWidth(text, NameRecord::lastWidth));
}
void CName::SetInitials(Util::TextView text, ChangeCallback*) {
    m_name.Set(&NameRecord::initials, CutToWidth(text, NameRecord::initialsWidth));
}
void CName::SetPrintAs(Util::TextView text, std::int16_t, ChangeCallback*) { m_name.Set(&NameRecord::printAs, text); }
void CName::SetTaxID(Util::TextView text, ChangeCallback*) {
    m_name.Set(&NameRecord::taxId, CutToWidth(text, NameRecord::taxIdWidth));
}
void CName::SetEmail(Util::TextView text, ChangeCallback*) { m_name.Set(&NameRecord::email, text); }
void CName::SetTel1(Util::TextView text, ChangeCallback*) { m_name.Set(&NameRecord::phone1, text); }
void CName::SetTel2(Util::TextView text, ChangeCallback*) { m_name.Set(&NameRecord::phone2, text); }
void CName::SetBillPayAccount(Util::TextView text, ChangeCallback*) { m_name.Set(&NameRecord::billPayAccount, text); }

// Replaces any initials entered before. An empty part adds nothing, so "Ann", no middle name and
// "Lee" give "AL".
void CName::SplitNameFillInitials() {
    const NameRecord& name = *m_name;
    SetInitials(CutToWidth(name.first, 1) + CutToWidth(name.middle, 1) + CutToWidth(name.last, 1));
}

Util::TString CName::GetState() const { return StateNameFromStateType(m_name->state); }

Util::TString CName::GetAddr(std::int16_t line) const {
    const std::string* const lines[] = {&m_name->address1, &m_name->address2, &m_name->address3, &m_name->address4};
    // Lines count from 1; any other number gives an empty text instead of reading outside the
    // array.
    return line >= 1 && line <= 4 ? *lines[line - 1] : std::string();
}

void CName::GetFormalCityStateAddr(Util::TString& street1, Util::TString& street2, Util::TString& city,
                                   VxEnumerations::StateType& state, Util::TString& zip) const {
    street1 = m_name->street1;
    street2 = m_name->street2;
    city = m_name->city;
    state = m_name->state;
    zip = m_name->zip;
}

// The pointer refers to the record inside this object, so the caller must not free it or keep it
// longer than the object.
const EmpType* CName::GetEmpDataPtr() const { return m_name->type == EmployeeName ? &*m_name : nullptr; }

const VendorDirectDepositAccount* CName::GetDirectDepositAccount() const {
    // Points into the record's own vector, so a change to that vector can invalidate it.
    return m_name->directDeposit.empty() ? nullptr : &m_name->directDeposit.front();
}

Util::TString CName::GetCustomFieldValue(std::int32_t index) const {
    const auto& values = m_name->customValues;
    // Only fields with a value have an entry, so a missing index simply means an empty text.
    const auto found = std::ranges::find(values, index, &CustomValue::index);
    return found == values.end() ? std::string() : found->text;
}

void CName::SetCustomFieldValue(std::int32_t index, Util::TextView text, ChangeCallback*) {
    auto& values = m_name.Edit().customValues;
    // Removing the old entry first leaves at most one per index, and an empty text then just
    // deletes the value. The insertion keeps the list sorted: with 2, 5 and 9 stored, setting 5
    // leaves 2 and 9, finds 9 as the first larger index and inserts before it. The index itself is
    // not checked against the number of definitions.
    std::erase_if(values, [&](const CustomValue& value) { return value.index == index; });
    if (text.empty()) return;
    const auto after = std::ranges::find_if(values, [&](const CustomValue& value) { return value.index > index; });
    values.insert(after, {index, std::string(text)});
}

// ---- checks

Util::TString CName::GetDigitsOnly(Util::TextView text) {
    std::string digits;
    // Compares with the ASCII digits directly, so the result doesn't depend on the locale.
    // "123-45-6789" becomes "123456789".
    std::ranges::copy_if(text, std::back_inserter(digits), [](char c) { return c >= '0' && c <= '9'; });
    return digits;
}

// The format is checked before the table is searched, so an ID that fails both is reported as not
// valid. On success the result is 0 and `code` and `detail` keep their former contents, so callers
// must look at the result first.
std::int32_t CName::IsTaxIDValidAndUnique(Util::TextView taxId, std::int32_t& code, Util::TString& detail) const {
    if (taxId.empty()) return 0; // a missing tax ID is checked elsewhere
    Util::TString text(taxId);
    if (!SSNType(text).IsValid(1)) {
        code = taxIdNotValid;
        return -1;
    }
    if (!CompanyFile::Active()) return 0;
    // Passing the own record number lets an employee keep the tax ID that is already saved for
    // them.
    const std::string other = EmployeeWithTaxId(GetDigitsOnly(taxId), GetRecNum());
    if (other.empty()) return 0;
    code = taxIdTaken;
    detail = other;
    return -1;
}

std::int32_t CName::ValidateDobAndCheckIfInFuture(DateType32 birthDate, std::int32_t& code) const {
    // A zero date means that none was entered and passes. Today's date passes too; only later or
    // impossible dates fail.
    if (birthDate.IsZero()) return 0;
    if (birthDate.IsValid() && birthDate <= GetSystemDate()) return 0;
    code = birthDateNotValid;
    return -1;
}

EdListTag* GetNameListPtr() { return EdListTypeToList(nameList); }

CName FindDuplicateName(const CName& name) {
    if (!CompanyFile::Active()) return CName();
    // The same name under another parent is not a duplicate, so two customers can each have a job
    // of that name. The type is not compared: a vendor and a customer with equal names and parents
    // do match.
    Statement find("SELECT rec FROM name WHERE name = ? AND parent = ? AND deleted = 0 AND rec <> ? "
                   "ORDER BY rec LIMIT 1");
    const NameRecord& fields = name.Fields();
    find.Bind(1, fields.name).Bind(2, fields.parent).Bind(3, name.GetRecNum());
    return CName(find.Step() ? static_cast<std::int32_t>(find.Int(0)) : 0);
}

// ---- full names

Util::TString NameMerge(Util::TextView first, Util::TextView mi, Util::TextView last, bool byLastName) {
    // The separator appears only between two parts that both have text. "Ann", "B", "Lee" by last
    // name give "Lee, Ann B"; without a last name the result is "Ann B", with no stray comma.
    const auto join = [](std::string_view a, std::string_view between, std::string_view b) {
        return std::string(a).append(a.empty() || b.empty() ? "" : between).append(b);
    };
    const std::string given = join(first, " ", mi);
    return byLastName ? join(last, ", ", given) : join(given, " ", last);
}

// The last given name becomes the middle name if it fits that field.
void NameSplit(Util::TextView name, Util::TString& first, Util::TString& mi, Util::TString& last) {
    const std::string text = Trimmed(name);
    const std::size_t comma = text.find(',');
    const std::size_t space = text.rfind(' ');
    std::string given = text;
    std::string family;
    // A comma takes precedence over spaces, so a family name of several words survives: "Van Dyke,
    // Ann" gives "Van Dyke". Without a comma only the last word is the family name, and a single
    // word counts as a given name.
    if (comma != std::string::npos) {
        family = Trimmed(text.substr(0, comma));
        given = Trimmed(text.substr(comma + 1));
    } else if (space != std::string::npos) {
        family = text.substr(space + 1);
        given = Trimmed(text.substr(0, space));
    }
    const std::size_t middle = given.rfind(' ');
    // The word fits if cutting it to the width of five characters leaves it unchanged. "Mary Ann
    // Lee" gives "Mary", "Ann" and "Lee", but in "Anna Elizabeth Lee" the second word is too long
    // and the first name becomes "Anna Elizabeth".
    const bool hasMiddle = middle != std::string::npos &&
                           CutToWidth(given.substr(middle + 1), NameRecord::middleWidth) == given.substr(middle + 1);
    // The results are written only now, from copies, so the caller may pass the same string as
    // input and output.
    first = hasMiddle ? Trimmed(given.substr(0, middle)) : given;
    mi = hasMiddle ? given.substr(middle + 1) : std::string();
    last = family;
}
