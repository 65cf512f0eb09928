#include "updates/companymessages.h"

#include "foundation/companyfileid.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/inifile.h"
#include "host/corekit/text.h"
#include "host/dialogkit/fields.h"
#include "host/hostbase/product.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/account.h"
#include "host/small/editioninfo.h"
#include "host/small/hostinfo.h"
#include "service/derozurirav.h"
#include "service/psdates.h"
#include "service/servicesguide.h"
#include "service/sessionpin.h"
#include "updates/workflowxml.h"

namespace {

using namespace workflow;
using EmployeeManagement::ServiceLevel;
using EmployeeManagement::ServicesGuide;

// --- the company

void WriteLegalIdentity(XmlWriter& xml, const PrefsTag& company) {
    xml.Open("LegalCompanyInfo");
    xml.Element("Name", company.GetLegalName());
    xml.Element("Addr1", company.GetLegalAddr1());
    xml.Element("Addr2", company.GetLegalAddr2());
    xml.Element("City", company.GetLegalCity());
    xml.Element("State", StateNameFromStateType(company.GetLegalState()));
    xml.Element("Zip", company.GetLegalZip());
    xml.Element("Country", CountryNameFromCountryType(company.GetLegalCountry()));
    xml.Close();
}

void WritePreferences(XmlWriter& xml, const PrefsTag& company) {
    xml.Element("Name", company.GetCompanyName());
    const PrefsTag::AddressLines lines = company.GetAddressLines();
    xml.Address(companyAddressLines, [&](std::int16_t line) { return lines.at(line - 1u); });
    xml.Element("Country", CountryNameFromCountryType(company.GetCountry()));
    WriteLegalIdentity(xml, company);
    xml.Element("EIN", company.GetEmpID());
    xml.Element("CompanyFileID", CompanyFileId());
    xml.Flag("PrintSick", company.GetPrintSick());
    xml.Element("SickPrintAs", company.GetSickPrintAs());
    xml.Flag("PrintVac", company.GetPrintVac());
    xml.Element("VacationPrintAs", company.GetVacPrintAs());
    xml.Element("TimeFormat", company.GetTimeFormatA() ? "Decimal" : "Minutes");
}

void WriteBankAccount(XmlWriter& xml) {
    CAccnt account;
    if (CPayrollDynPrefs* const prefs = GetPPayrollDynPrefs()) prefs->GetServiceLiabAccnt(account);
    if (!account.IsValid()) return;
    xml.Fragment(ElementXml("BankAccountListID", ListId(account.GetRecNum(), account.GetTimeStamp())));
    const Util::TString name = account.GetQualifiedNameNoANum();
    if (!name.IsEmpty()) xml.Element("BankAccountName", name);
}

// --- the payroll service

void WriteFeatures(XmlWriter& xml, const ServiceLevel& stored) {
    constexpr FSService noService = -1;
    const ServiceLevel level(stored.IsValid() ? GetServiceFromServiceLevel(stored) : noService);
    xml.Open("FeatureList");
    for (const auto& entry : ServicesGuide::GetESGRequestParams(level, RequestFeatureList)) {
        const FSFeature feature = GetFeatureFromCode(entry.name);
        xml.Open("Feature");
        xml.Element("FeatureName", entry.name);
        xml.Element(
            "FeatureStatus",
            feature == FeatureNone ? Util::TString() : GetFeatureStatusText(GetFeatureActivationStatus(feature)));
        xml.Close();
    }
    xml.Close();
}

// --- launcher options

struct LauncherSwitch {
    const char* key;
    const char* item;
};
constexpr LauncherSwitch launcherSwitches[] = {
    {"ShowMessageExchangeRawRequest", "ShowRawRequest"},
    {"ShowMessageExchangeRawReponse", "ShowRawResponse"}, // settings files spell the key without the s
    {"UseMessageExchangeMockAdapter", "UseMessageExchangeMockAdapter"},
};
constexpr const char* launcherAddresses[] = {"PspEndpointOverrideUrl", "PspNotificationPageOverrideUrl"};

std::string LauncherSetting(const char* key, const char* absent) {
    constexpr std::size_t maxLength = 259;
    return TruncateToBytes(ReadSetting(GetVXDataIniFileName(), "MessageExchange", key).value_or(absent), maxLength);
}

std::string ConfigurationItem(const std::string& name, Util::TextView value) {
    return "<ConfigurationItem name='" + name + "'>" + Util::XMLEncode(value).str() + "</ConfigurationItem>";
}

} // namespace

Util::TString SvcMsgGetCoInfoXML() {
    XmlWriter xml("Company", LineFeeds::Everywhere);
    if (const PrefsTag* const company = PrefGetPrefHandle()) WritePreferences(xml, *company);
    WriteBankAccount(xml);
    xml.Fragment(SvcMsgGetProductInfoXML());
    xml.Fragment(SvcMsgGetPayrollServiceInfoXML());
    return xml.Finish();
}

Util::TString SvcMsgGetPayrollServiceInfoXML() {
    constexpr std::size_t maxNameLength = 200;
    const ClassicPayrollService blank;
    const ClassicPayrollService* const cached = CachedClassicServiceRecord();
    const ClassicPayrollService& record = cached ? *cached : blank;
    const std::string name = ServicesGuide::GetESGServiceName(ServiceLevel(record.GetServiceType()));

    XmlWriter xml("PayrollServiceInfo", LineFeeds::AfterContainers);
    xml.Element("ServiceName", TruncateToBytes(name, maxNameLength));
    xml.Element("PayrollServiceID", Util::FieldText(record.GetEsWendraUserID()));
    xml.Element("PIN", GetSessionPin());
    xml.Number("Subtype", record.GetEsAgreementSubType());
    WriteFeatures(xml, record.GetServiceLevel());
    return xml.Finish();
}

Util::TString SvcMsgGetProductInfoXML() {
    Util::TString version, name;
    PSGetAppVerString(version, true);
    UtilGetProdName(name, true, true, true);

    XmlWriter xml("ProductInfo", LineFeeds::AfterContainers);
    xml.Element("ProductVersion", version);
    xml.Element("ProductName", name);
    xml.Element("Stratum", CActiveSKU().GetStratumName());
    xml.Element("Flavor", LicenseUtility::GetFlavor());
    return xml.Finish();
}

Util::TString SvcMsgGetLauncherOptionsXML() {
    XmlWriter xml("ConfigurationDetails", LineFeeds::None);
    for (const auto& [key, item] : launcherSwitches) {
        const std::string value = LauncherSetting(key, "N");
        if (value.starts_with('Y') || value.starts_with('y')) xml.Fragment(ConfigurationItem(item, "true"));
    }
    for (const char* key : launcherAddresses) {
        const std::string value = LauncherSetting(key, "-");
        if (!value.starts_with('-')) xml.Fragment(ConfigurationItem(key, value));
    }
    return xml.Finish();
}
