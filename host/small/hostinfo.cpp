/*
 * Supplies licence texts, writes backups of the open company file and counts its records for
 * statistics. BackupCompanyFile must come before DoBackup, which takes the name from the path
 * stored there. The licence, that path and the list of finished backups share one State, while the
 * statistics are read from the database on each call.
 */
#include "host/small/hostinfo.h"

#include "host/recordstore/lists.h"
#include "host/small/statereset.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/statement.h"
#include "host/storehost/users.h"
#include "host/windows/clock.h"
#include "host/windows/machine.h"
#include "host/windows/paths.h"

#include <sys/stat.h>
#include <cstdio>
#include <filesystem>

namespace {

struct State {
    License license;
    std::string toBackUp;
    std::vector<std::string> backups;
};
State& Info() {
    static State state;
    return state;
}

// A count that cannot be read is 0; the error is reported, but the caller does not fail.
std::int64_t Count(const std::string& tableAndCondition) {
    try {
        Statement count("SELECT count(*) FROM " + tableAndCondition);
        return count.Step() ? count.Int(0) : 0;
    } catch (const StoreError& error) {
        CompanyFile::Report(error);
        return 0;
    }
}

Util::TString CountText(const std::string& tableAndCondition) {
    return Util::TString(std::to_string(Count(tableAndCondition)));
}

bool CopyCompanyInto(const std::filesystem::path& copy) try {
    // SQLite writes a consistent copy of the open database, which copying the file's bytes could
    // not ensure while it is in use. The statement fails inside an open transaction.
    RunSql("VACUUM INTO ?", copy.string());
    return true;
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    return false;
}

std::string BackupName(const std::string& file) {
    const SystemTime now = GetSystemTime();
    char mark[40];
    // Fixed widths with leading zeros make the names sort by time: 14:05:09.042 gives 140509042.
    // The milliseconds keep backups made within the same second apart.
    std::snprintf(mark, sizeof mark, " %04d%02d%02d-%02d%02d%02d%03d", now.year, now.month, now.day, now.hour,
                  now.minute, now.second, now.millisecond);
    return file + mark + ".backup";
}

} // namespace

Util::TString LicenseUtility::GetInstallNo() { return Util::TString(Info().license.installNumber); }

Util::TString LicenseUtility::GetLicenseNumber() { return Util::TString(Info().license.licenseNumber); }

Util::TString LicenseUtility::GetFlavor() { return Util::TString(Info().license.flavor); }

void SetLicense(License license) { Info().license = std::move(license); }

void DisableReminders() {}

void EnableReminders(std::int32_t) {}

// Null clears the selection, and DoBackup then returns false.
void AuditTrailSave::BackupCompanyFile(GlueFSSpecTag* file) { Info().toBackUp = file ? file->GetPath() : ""; }

bool DoBackup(std::int32_t) {
    // The selected path only supplies the folder and name; the content comes from the active
    // company file. The selection stays set, so further backups need no new one.
    if (Info().toBackUp.empty() || !CompanyFile::Active()) return false;
    const std::string backup = BackupName(Info().toBackUp);
    // The copy gets its name last, so that a process that is killed leaves nothing that looks like a backup.
    const std::string unfinished = backup + ".unfinished";
    const std::filesystem::path real = NativePath(unfinished.c_str());
    // VACUUM INTO accepts an existing empty file, so the file is created first, with owner-only access.
    if (IsFile(backup.c_str()) || !CreateNewFile(unfinished.c_str())) return false;
    // The order matters: access is restricted before any data is written, and the rename follows
    // only a complete copy. If one step fails, the later ones are skipped and the unfinished file
    // is removed.
    if (chmod(real.c_str(), S_IRUSR | S_IWUSR) != 0 || !CopyCompanyInto(real) ||
        std::rename(real.c_str(), NativePath(backup.c_str()).c_str()) != 0) {
        std::error_code ignored;
        // The overload with an error code doesn't throw, so a failed removal still ends in a plain
        // false.
        std::filesystem::remove(real, ignored);
        return false;
    }
    Info().backups.push_back(backup);
    return true;
}

std::vector<std::string> CreatedBackups() { return Info().backups; }

void GetF2Data(F2Data& out) {
    // Clears old values first, so that without an active file the caller gets empty texts and
    // zeros. With a file, a count that fails shows as "0" instead.
    out = {};
    const CompanyFile* file = CompanyFile::Active();
    if (!file) return;
    out.totalAccounts = CountText("account WHERE deleted = 0");
    out.totalNames = CountText("name WHERE deleted = 0");
    out.totalCustomers = CountText("name WHERE deleted = 0 AND type = " + std::to_string(CustomerName));
    out.totalVendors = CountText("name WHERE deleted = 0 AND type = " + std::to_string(VendorName));
    out.totalEmployees = CountText("name WHERE deleted = 0 AND type = " + std::to_string(EmployeeName));
    // Takes all types numbered above EmployeeName together, so a new type with a higher number is
    // counted here too.
    out.totalOtherNames = CountText("name WHERE deleted = 0 AND type > " + std::to_string(EmployeeName));
    out.totalItems = CountText("item WHERE deleted = 0");
    out.totalClasses = CountText("class WHERE deleted = 0");
    out.totalSalesReps = CountText("sales_rep WHERE deleted = 0");
    out.totalPayrollItems = CountText("pay_item WHERE deleted = 0");
    out.totalWorkersCompCodes = CountText("workers_comp_code WHERE deleted = 0");
    // Lines and transactions are counted without a condition, unlike the lists above.
    out.totalTargets = static_cast<std::int32_t>(Count("line"));
    out.totalTransactions = static_cast<std::int32_t>(Count("trans"));
    out.schemaVersion = Util::TString(std::to_string(file->StoredVersion()));
    out.totalNumberOfLoggedUsers = CountUsers();
}

const StateReset stateReset([] { Info() = {}; });
