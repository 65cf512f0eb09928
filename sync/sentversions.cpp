#include "sync/sentversions.h"

#include "foundation/checkedreads.h"
#include "foundation/ofxtext.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/journalengine/targtype.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/wagecalc/employee.h"
#include "mapping/recordids.h"
#include "service/psidqueries.h"

#include <algorithm>
#include <cctype>
#include <sstream>
#include <vector>

namespace {

constexpr char preference[] = "SentVersions"; // a line for each version
constexpr char separator = '\t';              // between the record or element and its version

std::string Version(OETagID element, const std::string& id, std::string version) {
    std::ranges::replace_if(
        version, [](unsigned char letter) { return std::iscntrl(letter) != 0; }, ' ');
    return std::to_string(element) + ' ' + id + separator + version;
}

std::string TextOf(const OEValue& value) { return ReadOfxText(OEString(value.text)).GetText(); }
std::string TextOf(const OEDataObj& object, OETagID element) {
    return TextOf(object.GetContent().values.Find(element));
}

// --- employees, payroll items and payments

// Returns the element that holds the service ID of such a record.
OETagID IdElementOf(const OEDataObj& object) {
    switch (object.GetType()) {
    case OE_ID_HALVPS_EMP:
    case OE_ID_HALVPS_EMPMOD: return OE_ID_HALVPS_EMPID;
    case OE_ID_HALVPS_PITEM:
    case OE_ID_HALVPS_PITEMMOD: return OE_ID_HALVPS_PITEMID;
    case OE_ID_HALVPS_PAYROLLTX:
    case OE_ID_HALVPS_PAYROLLTXMOD: return OE_ID_HALVPS_PAYROLLTXID;
    default: return OE_ID_UNKNOWN;
    }
}

// Returns "" for other objects, and for a record without modification time, such as one that the provider has changed.
std::string VersionOf(const OEDataObj& record) {
    const OETagID idElement = IdElementOf(record);
    const std::string modified = TextOf(record, OE_ID_HALVPS_MODTIMESTAMP);
    if (idElement == OE_ID_UNKNOWN || modified.empty()) return {};
    return Version(idElement, TextOf(record, idElement), modified);
}

bool Waits(const OEDataObj& change) {
    const OETagID idElement = IdElementOf(change);
    const OEString id(TextOf(change, idElement));
    if (idElement == OE_ID_HALVPS_EMPID) {
        CPayrollEmployee employee;
        VXWendraEmpIDToEmp(employee, id);
        return employee.IsValid() && employee.GetToSend();
    }
    if (idElement == OE_ID_HALVPS_PITEMID) {
        CCPayItem item;
        VXWendraPayItemIDToPayItem(item, id);
        return item.IsValid() && item.GetToSend();
    }
    std::vector<std::uint32_t> lines;
    PayrollTxTargsFromID(lines, OfxTransactionID(id));
    return std::ranges::any_of(lines, [](std::uint32_t line) {
        TargType own;
        return own.Read(line) && own.GetOnlineState() == ONLINE_TO_SEND;
    });
}

// --- company information

// The bank account is one element, or parts of two accounts could be mixed.
std::string VersionOfAccount(const OECompanyInfo& company) {
    std::string version = TextOf(company, OE_ID_HALVPS_BANKNAME);
    const OEBankAccount* const account = company.GetBankAccountFrom();
    for (const OETagID element : {OE_ID_BANKID, OE_ID_ACCTID, OE_ID_ACCTTYPE})
        version += '|' + (account ? TextOf(*account, element) : std::string());
    return Version(OE_ID_BANKACCTFROM, "", version);
}

std::string VersionOf(const OEValue& element) {
    return Version(static_cast<OETagID>(element.tag), "", TextOf(element));
}

void RemoveOwnElements(OECompanyInfoMod& company, const Versions& own) {
    const bool hasOwnAccount = own.contains(VersionOfAccount(company));
    const auto removeFrom = [&](OEDataObj& part) {
        part.GetContent().values.EraseIf([&](const OEValue& element) {
            return element.tag == OE_ID_HALVPS_BANKNAME ? hasOwnAccount : own.contains(VersionOf(element));
        });
    };
    removeFrom(company);
    if (OEContact* const contact = company.GetContact()) removeFrom(*contact);
    if (hasOwnAccount) company.SetBankAccountFrom(nullptr);
}

// --- storage

Versions ReadVersions() {
    std::string text; // stays empty if none were ever stored
    DBPreferences::GetCompanyDBPreference(preference, text);
    Versions versions;
    std::istringstream lines(std::move(text));
    for (std::string line; std::getline(lines, line);) versions.insert(std::move(line));
    return versions;
}

template <class Change>
bool ChangeVersions(Change change) {
    return AllOrNothing([&] {
        Versions versions = ReadVersions();
        change(versions);
        std::string text;
        for (const std::string& version : versions) text += version + '\n';
        return DBPreferences::SetCompanyDBPreference(preference, text).Succeeded();
    });
}

void RemoveVersionsOfSame(Versions& versions, const std::string& version) {
    const std::string record = version.substr(0, version.find(separator) + 1);
    const auto begin = versions.lower_bound(record);
    const auto isOther = [&](const std::string& next) { return !next.starts_with(record); };
    versions.erase(begin, std::find_if(begin, versions.end(), isOther));
}

} // namespace

Versions VersionsOf(const OEPayrollRq& upload) {
    Versions versions;
    if (const OECompanyInfoMod* const company = upload.GetCompanyInfoMod()) versions = VersionsOf(*company);
    for (const OEContent::Child& child : upload.GetContent().children) versions.insert(VersionOf(*child.object));
    versions.erase("");
    return versions;
}

Versions VersionsOf(const OECompanyInfo& company) {
    Versions versions;
    const auto add = [&](const OEDataObj& part) {
        for (const OEValue element : part.GetContent().values) {
            // Users do not edit the plan, so the service's is always taken.
            if (element.tag != OE_ID_HALVPS_SUBTYPE && element.tag != OE_ID_HALVPS_BANKNAME)
                versions.insert(VersionOf(element));
        }
    };
    add(company);
    if (const OEContact* const contact = company.GetContact()) add(*contact);
    if (company.GetBankAccountFrom()) versions.insert(VersionOfAccount(company));
    return versions;
}

bool StorePostedVersions(const Versions& upload) {
    return ChangeVersions([&](Versions& stored) { stored.insert(upload.begin(), upload.end()); });
}

bool StoreCurrentVersions(const Versions& versions) {
    return ChangeVersions([&](Versions& stored) {
        for (const std::string& version : versions) RemoveVersionsOfSame(stored, version);
        stored.insert(versions.begin(), versions.end());
    });
}

bool RemoveOwnVersions(OEPayrollUpdateData& update, bool recovery) {
    const ReadWatch reads;
    const Versions own = ReadVersions();
    std::erase_if(update.GetContent().children, [&](const OEContent::Child& child) {
        const OEDataObj& change = *child.object;
        const bool undoesEdit = own.contains(VersionOf(change)) && UnlessReadFails([&] { return Waits(change); });
        if (undoesEdit) delete child.object;
        return undoesEdit;
    });
    OECompanyInfoMod* const company = update.GetCompanyInfoMod();
    if (company && !recovery && GetPPayrollDynPrefs()->GetWendraSendCompanyInfo()) RemoveOwnElements(*company, own);
    return !reads.Failed();
}
