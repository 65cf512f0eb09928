#pragma once
// Information about the installation and the company file, backups of that file, and the reminders that are suspended
// while a wizard runs.
#include "host/corekit/tstring.h"
#include "host/windows/paths.h"

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

class LicenseUtility {
public:
    static Util::TString GetInstallNo(); // identifies the installation towards the services
    static Util::TString GetLicenseNumber();
    static Util::TString GetFlavor();
};
struct License {
    std::string installNumber = "1000000001";
    std::string licenseNumber = "1000-0000-0000-001";
    std::string flavor = "pro";
};
void SetLicense(License license); // {} restores the default

// These do nothing: the host layer shows no reminders of its own.
void DisableReminders();
void EnableReminders(std::int32_t);

// A backup takes two steps: BackupCompanyFile selects the file, and DoBackup writes the copy beside it.
class AuditTrailSave {
public:
    static void BackupCompanyFile(GlueFSSpecTag* file);
};
bool DoBackup(std::int32_t kind);
std::vector<std::string> CreatedBackups();

// Statistics of the company file for the performance log. Those that the store cannot easily supply stay empty.
struct F2Data {
    Util::TString totalAccounts, totalNames, totalEmployees, totalCustomers, totalVendors, totalOtherNames;
    Util::TString lastCondenseRun, lastCondenseAsOfDate, lastCondensePayrollDeleted, lastIntegratedAppsAccessed;
    Util::TString schemaVersion, companyFileLocation, dateFirstUsedCompanyFile;

    Util::TString totalItems, totalClasses, totalTerms, totalShippingMethods, totalCustomerTypes, totalVendorTypes;
    Util::TString totalCustomerMessages, totalPaymentMethods, totalMemorizedTransactions, totalMemorizedReports;
    Util::TString totalTemplates, totalPayrollItems, totalToDoNotes, totalJobTypes, totalSalesReps, totalPriceLevels;
    Util::TString totalSalesTaxCodes, totalAttributeDefinitions, totalVehicles, totalWorkersCompCodes;
    Util::TString totalBillingRateLevels, totalPaymentTemplates, totalUMSets, totalPayrollSchedules, totalCurrencies;
    Util::TString totalExchangeRateHistories, totalListReviews, totalInventorySites, totalItemSites, totalPriceRules;

    std::int32_t totalIntegratedApps = 0;
    std::int32_t totalTargets = 0;
    std::int32_t totalTransactions = 0;
    std::int32_t totalLinks = 0;
    std::int32_t totalDictionaryEntries = 0;
    std::int32_t totalDBFileFragments = 0;
    std::int32_t totalNumberOfLoggedUsers = 0;
    std::int32_t numberOfUses = 0;
    std::int16_t versionHistoryCount = 0;
    char versionHistoryOfFile[3000] = {}; // zero-terminated texts, followed by an empty one
};
void GetF2Data(F2Data& out);

#pragma GCC visibility pop
