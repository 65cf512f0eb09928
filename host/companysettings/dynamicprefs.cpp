#include "host/companysettings/dynamicprefs.h"

#include "host/companysettings/prefs.h"
#include "host/companysettings/records.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/hooks.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/recordstore/listactions.h"
#include "host/storehost/refuse.h"

#include <limits>

namespace {
constexpr std::int32_t nameOnServerWidth = 31;

std::int32_t (*countLines)() = nullptr;
std::int32_t (*countTransactions)() = nullptr;

// Writes one field of either preferences record. Tests can make the write fail by the field's name.
template <class Record, class Member, class Value>
bool WriteField(const SingleRecord<Record>& record, const char* name, Member Record::*member, const Value& value) {
    if (IsRefused(StoreOperation::Write, {.table = name})) return false;
    return record.Write([&](Record& r) { r.*member = value; });
}

// Returns the counter's value and increments it. The maximum is never issued, because it cannot be incremented.
template <class Number>
Number TakeNumber(const char* name, Number PayrollRecord::*counter) {
    Number taken = 0;
    const bool written = PayrollPrefs().Write([&](PayrollRecord& record) {
        Number& next = record.*counter;
        if (next == std::numeric_limits<Number>::max() || IsRefused(StoreOperation::Write, {.table = name})) return;
        taken = next == 0 ? 1 : next;
        next = static_cast<Number>(taken + 1);
    });
    return written ? taken : 0;
}

const bool known = [] {
    GetLedgerHooks().newPayItemId = [] { return CPayrollDynPrefs().IncLocalNextPayrollItemID(); };
    return true;
}();
} // namespace

std::int32_t CDynamicPrefs::GetTotTargets() const { return countLines ? countLines() : 0; }

std::int32_t CDynamicPrefs::GetTotTrans() const { return countTransactions ? countTransactions() : 0; }

void SetTransactionCounts(std::int32_t (*lines)(), std::int32_t (*transactions)()) {
    countLines = lines;
    countTransactions = transactions;
}

#define COMPANY_TEXT(Name, Member)                                                                       \
    Util::TString CDynamicPrefs::Get##Name() const { return CompanyPrefs().Read(&PrefsRecord::Member); } \
    bool CDynamicPrefs::Set##Name(Util::TextView text) {                                                 \
        return WriteField(CompanyPrefs(), #Member, &PrefsRecord::Member, text);                          \
    }
COMPANY_TEXT(EmailAddress, EmailAddress)
COMPANY_TEXT(PhoneNumber, PhoneNum)
COMPANY_TEXT(PsTaxFormContact, PsTaxFormContact)
COMPANY_TEXT(PsTaxFormPhone, PsTaxFormPhone)
#undef COMPANY_TEXT

#define VALUE(Type, Name)                                                                          \
    Type CPayrollDynPrefs::Get##Name() const { return PayrollPrefs().Read(&PayrollRecord::Name); } \
    bool CPayrollDynPrefs::Set##Name(const Type& value) {                                          \
        return WriteField(PayrollPrefs(), #Name, &PayrollRecord::Name, value);                     \
    }
#define COUNTER(Type, Name) \
    VALUE(Type, Name)       \
    Type CPayrollDynPrefs::Inc##Name() { return TakeNumber(#Name, &PayrollRecord::Name); }
#define TEXT(Name, Width)                                                                                   \
    Util::TString CPayrollDynPrefs::Get##Name() const { return PayrollPrefs().Read(&PayrollRecord::Name); } \
    bool CPayrollDynPrefs::Set##Name(Util::TextView text) {                                                 \
        return WriteField(PayrollPrefs(), #Name, &PayrollRecord::Name, CutToWidth(text, Width));            \
    }
#define LINK(Class, Name)                                                                   \
    Class CPayrollDynPrefs::Get##Name() const {                                             \
        return Class(static_cast<std::int32_t>(PayrollPrefs().Read(&PayrollRecord::Name))); \
    }                                                                                       \
    bool CPayrollDynPrefs::Set##Name(const Class& value) {                                  \
        return WriteField(PayrollPrefs(), #Name, &PayrollRecord::Name, ReferenceTo(value)); \
    }
#include "host/companysettings/payrollfields.inc"
#undef VALUE
#undef COUNTER
#undef TEXT
#undef LINK

void CPayrollDynPrefs::GetServiceLiabAccnt(CAccnt& into) const {
    into.SetRecNum(static_cast<std::int32_t>(PayrollPrefs().Read(&PayrollRecord::ServiceLiabAccnt)));
}

bool CPayrollDynPrefs::SetServiceLiabAccnt(const CAccnt& account, const char* nameOnServer) {
    if (IsRefused(StoreOperation::Write, {.table = "ServiceLiabAccnt"})) return false;
    return PayrollPrefs().Write([&](PayrollRecord& record) {
        record.ServiceLiabAccnt = ReferenceTo(account);
        record.ServiceLiabAccntNameOnServer = CutToWidth(Util::TextView(nameOnServer), nameOnServerWidth);
    });
}

Util::TString CPayrollDynPrefs::GetServiceLiabAccntNameOnServer() const {
    return PayrollPrefs().Read(&PayrollRecord::ServiceLiabAccntNameOnServer);
}

std::uint32_t CPayrollDynPrefs::GetWcSetupStatus() const { return PayrollPrefs().Read(&PayrollRecord::WcSetupStatus); }

bool CPayrollDynPrefs::SetWcSetupStatus(std::uint32_t flags, bool) {
    if (IsRefused(StoreOperation::Write, {.table = "WcSetupStatus"})) return false;
    return PayrollPrefs().Write([&](PayrollRecord& record) { record.WcSetupStatus |= flags; });
}

CDynamicPrefs* GetPDynPrefs() {
    static CDynamicPrefs preferences;
    return PreferencesAreHidden() ? nullptr : &preferences;
}

CPayrollDynPrefs* GetPPayrollDynPrefs() {
    static CPayrollDynPrefs preferences;
    return PreferencesAreHidden() ? nullptr : &preferences;
}
