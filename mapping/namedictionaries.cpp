#include "mapping/namedictionaries.h"

#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/dialogkit/form.h"
#include "host/hostbase/locks.h"
#include "host/hostbase/product.h"
#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/recordstore/lists.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "mapping/predownload.h"
#include "mapping/pscutil.h"
#include "resources/forms.h"
#include "resources/texts/service.h"
#include "resources/texts/warnings.h"
#include "service/hcmhelper.h"
#include "service/psidqueries.h"
#include "service/psrecords.h"

#include <functional>
#include <string>
#include <string_view>

std::int32_t CDictOfxNameToVX::LookUp(const OEString& name) const {
    const auto found = m_pDictEntryList.find(name.View());
    return found == m_pDictEntryList.end() ? 0 : found->second;
}

bool CDictOfxNameToVX::Contains(const OEString& name) const { return m_pDictEntryList.contains(name.View()); }

void CDictOfxNameToVX::Add(const OEString& name, std::int32_t record) {
    std::int32_t& known = m_pDictEntryList[std::string(name.View())];
    if (known == 0) known = record;
}

OfxNameDictionaries& GetOfxNameDictionaries() {
    static OfxNameDictionaries dictionaries;
    return dictionaries;
}

void VXPayOFXMapReset() { GetOfxNameDictionaries() = {}; }

namespace {

void PositionOn(CAbstractEdListElement& element, const OEString& name, const CDictOfxNameToVX& dictionary) {
    element.SetRecNum(name.IsEmpty() || IsOfxMarker(name) ? 0 : dictionary.LookUp(UnwrapOfxString(name)));
}

} // namespace

void OfxNameToVXAccnt(CAccnt& account, const OEString& name) {
    PositionOn(account, name, GetOfxNameDictionaries().accounts);
}
void OfxNameToVXClass(CClass& payClass, const OEString& name) {
    PositionOn(payClass, name, GetOfxNameDictionaries().classes);
}
void OfxNameToVXItem(CItem& item, const OEString& name) { PositionOn(item, name, GetOfxNameDictionaries().items); }
void OfxNameToVXName(CName& record, const OEString& name) { PositionOn(record, name, GetOfxNameDictionaries().names); }
void OfxNameToVXWCCode(CWorkersCompCode& code, const OEString& name) {
    PositionOn(code, name, GetOfxNameDictionaries().workersCompCodes);
}

// --- finding the record of a name

namespace {

// Service representatives restore whole companies; they are not asked to pick each record.
bool IsFSSRepMode() {
    return ReadSetting(GetVXDataIniFileName().str(), "PayrollService", "FSSRepMode").value_or("N").starts_with('Y');
}

template <class Record>
bool CreateVXListElementByName(const std::string& fullName, Record& record, std::int16_t type) {
    record.SetName(EdListGetUnqualifiedName(fullName));
    const WriteLockGuard lock(record);
    if (!lock) return false;
    record.SaveQualifiedName(fullName, type);
    return record.IsValid();
}

// Escapes the name for a form, where a single "&" would underline the next character.
std::string Shown(std::string_view name, std::int32_t lineLength) {
    std::string shown;
    while (!name.empty()) {
        const std::string line = CutToWidth(name, lineLength);
        name.remove_prefix(line.size());
        for (const char letter : line) shown.append(letter == '&' ? 2 : 1, letter);
        if (!name.empty()) shown += '\n';
    }
    return shown;
}

// A form that shows a name and asks for its record.
struct ChoiceForm {
    std::int16_t id;
    std::int16_t label;
    std::int16_t choice;
};
constexpr std::int32_t accountLineLength = 60;
constexpr ChoiceForm accountForm{form::ChooseAccount::Id, form::ChooseAccount::Label, form::ChooseAccount::Choice};
constexpr ChoiceForm nameForm{form::ChooseName::Id, form::ChooseName::Label, form::ChooseName::Choice};
constexpr ChoiceForm classForm{form::ChooseClass::Id, form::ChooseClass::Label, form::ChooseClass::Choice};
constexpr ChoiceForm itemForm{form::ChooseItem::Id, form::ChooseItem::Label, form::ChooseItem::Choice};
constexpr ChoiceForm codeForm{form::ChooseCode::Id, form::ChooseCode::Label, form::ChooseCode::Choice};

// Describes how names of one kind are resolved to records.
template <class Record>
struct Resolution {
    CDictOfxNameToVX& dictionary;
    const char* trace;
    ChoiceForm form;
    std::int16_t newType = 0;
    std::int64_t filter = ListFilter::All;
    std::int32_t lineLength = 0;
    std::function<bool(const Record&)> fits = [](const Record&) { return true; };
    std::function<bool(const std::string& name)> mayCreate = [](const std::string&) { return IsFSSRepMode(); };
    bool isRecovered = false; // in a recovery the record is created if the user picks none
    // Finds the record that the form preselects. Returns true if the user need not be asked.
    std::function<bool(const std::string& name, Record&)> suggest = [](const std::string&, Record&) { return false; };
};

// The form cannot be confirmed without a record.
template <class Record>
void PickRecord(const Resolution<Record>& how, const std::string& name, Record& record) {
    const auto procedure = [&](FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t, std::int64_t,
                               std::int64_t) -> std::int64_t {
        if (event == FormEvent::Build) FormWinSetObjTitle(form, how.form.label, Shown(name, how.lineLength));
        if (event == FormEvent::Ok && !record.IsValid()) return FormReply::StayOpen;
        if (event == FormEvent::Accepting && !record.IsValid()) return FormReply::DoNotAccept;
        return 0;
    };
    FormWinCreate(GetVXPInstance(), how.form.id, procedure, &record, 0, nullptr, true, nullptr,
                  {{how.form.choice, &record, how.filter}});
}

template <class Record>
bool Resolve(const char* ofxName, const Resolution<Record>& how) {
    const OEString wrapped(ofxName);
    if (wrapped.IsEmpty() || IsOfxMarker(wrapped)) return true;
    const OEString unwrapped = UnwrapOfxString(wrapped);
    if (how.dictionary.Contains(unwrapped)) return true;

    const std::string name(unwrapped.View());
    const ReadWatch reads;
    Record record;
    if (record.StringToItem(name) && !how.fits(record)) record.SetRecNum(0);
    if (reads.Failed()) return false; // the record may exist: it is neither created nor replaced by another
    const auto create = [&] {
        record = Record(CAbstractEdListElement::newRecord);
        if (!CreateVXListElementByName(name, record, how.newType)) record = Record();
    };
    if (!record.IsValid() && how.mayCreate(name)) create();
    const bool settled = record.IsValid() || how.suggest(name, record);
    if (reads.Failed()) return false;
    if (!settled) PickRecord(how, name, record);
    if (!record.IsValid() && how.isRecovered && PayrollServiceInDisasterRecovery()) create();
    Log::Trace(how.trace, name, record.GetQualifiedName());
    how.dictionary.Add(unwrapped, record.IsValid() ? record.GetRecNum() : 0);
    return true;
}

// The company's 401(k) provider is restored without asking.
bool IsProviderToRestore(const std::string& name) {
    if (!HcmHelper::IsHcmAvailable() || ResourceText(text::RetirementProviderVendorName).str() != name) return false;
    HcmHelper::TrackingForGuideline("GUIDELINE", "GUIDELINE_VENDOR_CREATED_FOR_DR", "SEND_PAYROLL_DATA_DR");
    return true;
}

// The payroll service had another name in older company files. A backup from before the start of a service has neither.
bool FindServiceVendor(const std::string& name, CName& record) {
    if (ResourceText(text::ServiceVendorName).str() != name) return false;
    const ReadWatch reads;
    if (record.StringToItem("Vexley Online Payroll Service")) return true;
    return !reads.Failed() && CreatePayrollServiceVendor() && record.StringToItem(name);
}

} // namespace

bool CPreDownloadDataManager::UpdateDictOfxAccountNameToVXAccnt(const char* name, PickAccntType kind) {
    Resolution<CAccnt> how{.dictionary = GetOfxNameDictionaries().accounts,
                           .trace = "PS_INFO: Mapped OFX account name \"%s\" to VX account \"%s\"\n",
                           .form = accountForm,
                           .lineLength = accountLineLength};
    const auto startWith = [&how](AccountType type, std::int16_t special) {
        how.newType = type;
        how.suggest = [special](const std::string&, CAccnt& account) {
            account = CAccnt::FindSpecial(special);
            return false;
        };
    };
    switch (kind) {
    case AnyAccount: break;
    case PayrollBankAccount:
        how.filter = ListFilter::BankAccounts;
        how.fits = [](const CAccnt& account) { return account.GetType() == BankAccount; };
        break;
    case ItemExpenseAccount: startWith(ExpenseAccount, PayrollExpenses); break;
    case ItemLiabilityAccount: startWith(OtherLiabilityAccount, PayrollLiabilities); break;
    case DepositLiabilityAccount: startWith(OtherLiabilityAccount, DirectDepositLiabilities); break;
    }
    return Resolve(name, how);
}

bool CPreDownloadDataManager::UpdateDictOfxNameToVXName(const char* name, std::int16_t kind) {
    const bool isPayee = kind == PayeeName;
    Resolution<CName> how{
        .dictionary = GetOfxNameDictionaries().names,
        .trace = "PS_INFO: Mapped OFX name \"%s\" to VX name \"%s\"\n",
        .form = nameForm,
        .newType = isPayee ? VendorName : CustomerName,
        .filter = isPayee           ? ListFilter::Payees
                  : kind == JobName ? ListFilter::Jobs
                                    : ListFilter::All};
    how.mayCreate = [&](const std::string& missing) {
        return (isPayee && IsProviderToRestore(missing)) || ((isPayee || kind == JobName) && IsFSSRepMode());
    };
    if (isPayee) how.suggest = FindServiceVendor;
    how.isRecovered = isPayee;
    return Resolve(name, how);
}

bool CPreDownloadDataManager::UpdateDictOfxClassNameToVXClass(const char* name) {
    return Resolve<CClass>(name, {.dictionary = GetOfxNameDictionaries().classes,
                                  .trace = "PS_INFO: Mapped OFX class name \"%s\" to VX class \"%s\"\n",
                                  .form = classForm,
                                  .isRecovered = true});
}

bool CPreDownloadDataManager::UpdateDictOfxItemNameToVXItem(const char* name) {
    return Resolve<CItem>(name, {.dictionary = GetOfxNameDictionaries().items,
                                 .trace = "PS_INFO: Mapped OFX service item name \"%s\" to VX item \"%s\"\n",
                                 .form = itemForm});
}

bool CPreDownloadDataManager::UpdateDictOfxWCCodeNameToVXWCItem(const char* name) {
    return Resolve<CWorkersCompCode>(
        name, {.dictionary = GetOfxNameDictionaries().workersCompCodes,
               .trace = "PS_INFO: Mapped OFX workers comp code name \"%s\" to VX workers comp code \"%s\"\n",
               .form = codeForm});
}

const StateReset stateReset(VXPayOFXMapReset);
