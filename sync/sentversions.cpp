#include "sync/sentversions.h"

#include "foundation/checkedreads.h"
#include "foundation/ofxtext.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/journalengine/targtype.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "host/ofxmodel/settertags.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/wagecalc/employee.h"
#include "mapping/recordids.h"
#include "service/psidqueries.h"

#include <algorithm>
#include <cctype>
#include <map>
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

// Returns the first element of the address, person or bank account that an element is part of, or the element itself.
OETagID WholeOf(OETagID element) {
    using Info = OECompanyInfo;
    static const std::vector<std::vector<OETagID>> wholes{
        {OETagOf<&Info::SetAddr1>, OETagOf<&Info::SetAddr2>, OETagOf<&Info::SetCity>, OETagOf<&Info::SetState>,
         OETagOf<&Info::SetPostalCode>},
        {OETagOf<&Info::SetMailAddr1>, OETagOf<&Info::SetMailAddr2>, OETagOf<&Info::SetMailCity>,
         OETagOf<&Info::SetMailState>, OETagOf<&Info::SetMailPostalCode>},
        {OETagOf<&Info::SetStrtAddr1>, OETagOf<&Info::SetStrtAddr2>, OETagOf<&Info::SetStrtCity>,
         OETagOf<&Info::SetStrtState>, OETagOf<&Info::SetStrtPostalCode>},
        {OETagOf<&Info::SetPrincipalFirstName>, OETagOf<&Info::SetPrincipalLastName>,
         OETagOf<&Info::SetPrincipalMidIni>, OETagOf<&Info::SetPrincipalTitle>},
        {OETagOf<&OEContact::SetFirstName>, OETagOf<&OEContact::SetLastName>, OETagOf<&OEContact::SetMidIni>,
         OETagOf<&OEContact::SetTitle>},
        {OE_ID_BANKACCTFROM, OE_ID_HALVPS_BANKNAME}};
    for (const auto& whole : wholes)
        if (std::ranges::find(whole, element) != whole.end()) return whole.front();
    return element;
}

// Returns the versions by element. What belongs together has one version, or parts of two addresses could be mixed.
std::map<OETagID, std::string> VersionsByElement(const OECompanyInfo& company) {
    std::map<OETagID, std::set<std::string>> values;
    const auto add = [&](const OEDataObj* part, auto wholeOf) {
        if (!part) return;
        for (const OEValue element : part->GetContent().values) {
            const auto tag = static_cast<OETagID>(element.tag);
            const std::string value = TextOf(element);
            std::set<std::string>& parts = values[wholeOf(tag)];
            if (!value.empty()) parts.insert(std::to_string(tag) + '=' + value);
        }
    };
    add(&company, WholeOf);
    add(company.GetContact(), WholeOf);
    add(company.GetBankAccountFrom(), [](OETagID) { return OE_ID_BANKACCTFROM; });
    values.erase(OE_ID_HALVPS_SUBTYPE); // users do not edit the plan, so the service's is always taken
    std::map<OETagID, std::string> versions;
    for (const auto& [element, parts] : values) {
        std::string version;
        for (const std::string& part : parts) version += part + '|';
        versions[element] = Version(element, "", version);
    }
    return versions;
}

void RemoveOwnElements(OECompanyInfoMod& company, const Versions& own) {
    const std::map<OETagID, std::string> versions = VersionsByElement(company);
    const auto isOwn = [&](OETagID element) {
        const auto version = versions.find(element);
        return version != versions.end() && own.contains(version->second);
    };
    const auto removeFrom = [&](OEDataObj& part) {
        part.GetContent().values.EraseIf([&](const OEValue& element) {
            return isOwn(WholeOf(static_cast<OETagID>(element.tag)));
        });
    };
    removeFrom(company);
    if (OEContact* const contact = company.GetContact()) removeFrom(*contact);
    if (isOwn(OE_ID_BANKACCTFROM)) company.SetBankAccountFrom(nullptr);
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
    for (const auto& [element, version] : VersionsByElement(company)) versions.insert(version);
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
    update.RemoveChildren([&](const OEContent::Child& child) {
        const OEDataObj& change = *child.object;
        return own.contains(VersionOf(change)) && UnlessReadFails([&] { return Waits(change); });
    });
    OECompanyInfoMod* const company = update.GetCompanyInfoMod();
    if (company && !recovery && GetPPayrollDynPrefs()->GetWendraSendCompanyInfo()) RemoveOwnElements(*company, own);
    return !reads.Failed();
}
