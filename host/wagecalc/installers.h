#pragma once
// The installers of what the update channels have delivered. Only the tax table needs a step of its own: forms and
// setup components are files that their packages put in place.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

Util::TString GetDownloadStagingDir(); // without a separator at the end

// --- the tax table

class VXPTaxComplianceInstaller {
public:
    enum Status : std::int32_t { Installed = 0, NothingWrong = 1, Failed = 2 };

    // Whether the table's version differs from the one that the payroll status file announces, or its file from
    // the signed package's.
    bool NewTaxComplianceFilesAvailable() const;
    // Replaces the installed table with the staged one and loads it. A staged table that differs from the signed
    // package's, is unsound or lacks the announced version is refused, and the next update fetches it again. Returns
    // Installed also if there is nothing to do. The arguments have no effect.
    std::int32_t Install(bool, bool);
};

// Returns the version of the tax table in a payroll package; nullopt without a valid signature or a sound table.
std::optional<std::uint32_t> TaxTableVersionOf(const std::string& package);

class VXPTaxCalculatorAdapter;
class VXPTaxCorrectionController;

struct VXPTaxComplianceFactory {
    // These two return null if the payroll tax engine (payrolltaxengine.h) is missing.
    static std::unique_ptr<VXPTaxCalculatorAdapter> GetTaxCalculator();
    static std::unique_ptr<VXPTaxCorrectionController> GetTaxCorrectionController();
    static VXPTaxComplianceInstaller* GetComplianceInstaller(); // the caller deletes it
};

// --- forms

enum FormsLocation : std::int16_t { FormsOfProgram = 0, FormsOfDownload = 2 };
enum FormsInstallResult : std::int32_t {
    FormsInstalled = 0,
    FormsUnchanged = 1,
    FormsInUse = 4,
    FormsViewerLoaded = 5, // nothing was installed
};

bool HasNewVXFormsUpdate(bool stateForms, std::int16_t location);
std::int32_t DoVXFormsInstall(std::int16_t location, bool stateForms, bool); // any other result is a failure
// Sets the flag of each forms channel that does not match the payroll channel.
bool CheckPayrollChannelDownloadMismatch(bool& federal, bool& viewer, bool& state, bool stateWanted);

// --- setup components

enum PayComponentStartType : std::int32_t {
    ApplicationStart = 0,
    FirstComponentStart = 1,
    ComponentStart = 2,
    BeforeFirstComponentStart = 3,
    BeforeComponentStart = 4,
};

// Installs the file groups of a component: the sections of its data file. The derived class names the files and
// decides which groups may be installed now.
class PayComponentUpdater {
public:
    enum Status : std::int32_t { NothingToInstall = 0, Updated = 1, Failed = 2 };

    virtual void SetInstallMode(PayComponentStartType start) = 0;
    virtual bool InstallModeIsAllowed(const char* section) = 0;

    void CreateFileGroups();
    void Update();
    std::int32_t GetStatus() const { return m_status; }

protected:
    PayComponentUpdater() = default;
    PayComponentUpdater(const PayComponentUpdater&) = default;
    PayComponentUpdater& operator=(const PayComponentUpdater&) = default;
    ~PayComponentUpdater() = default;

    Util::TString m_allowedStages; // separated by commas
    Util::TString m_dataFile;
    Util::TString m_settingsFile;
    Util::TString m_manifestFile;

private:
    std::vector<std::string> m_groups;
    std::int32_t m_status = NothingToInstall;
};

// For tests.
struct InstallerScript {
    std::optional<std::int32_t> taxTableStatus; // Install returns it and does nothing
    bool hasNewForms = false;
    std::int32_t formsResult = FormsInstalled;
    bool federalMismatch = false;
    bool viewerMismatch = false;
    bool stateMismatch = false;
    std::vector<std::string> installed; // "tax table", "forms 2" and the names of file groups, in order
};
InstallerScript& GetInstallerScript();

#pragma GCC visibility pop
