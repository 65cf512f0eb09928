#pragma once
// The validator: a payroll service object that is created for one task and deleted afterwards.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "service/servicelevel.h"

#include <cstdint>

// What the user is about to do with a bank account for direct deposit.
enum DDBankChangeType : std::int32_t { DDBankUnknown = 0, DDBankAdd = 1, DDBankChange = 2, DDBankRemove = 3 };

enum ServicePageKind : std::int32_t { ResetPinPage = 10, PayrollPage = 11, DdStatusPage = 12 };

// The outcomes of the steps of an update.
enum ChannelStatus : std::int32_t {
    CHANSTAT_NONE,
    CHANSTAT_UPTODATE,
    CHANSTAT_OLDEDITION, // older than the one that the company has been used with
    CHANSTAT_TTAVAIL,    // a tax table waits to be installed
    CHANSTAT_UPDATED,
    CHANSTAT_ERROR,
    CHANSTAT_CANCELLED,
};
enum TTValidationStatus : std::int32_t {
    TTSTAT_NONE,
    TTSTAT_UPTODATE,
    TTSTAT_UPDATED,
    TTSTAT_ERROR,
    TTSTAT_DATE,
    TTSTAT_DATE_EXPIRED,
    TTSTAT_TABLE_OLDPAYCHK,
    TTSTAT_TABLE_ONGRACE,
    TTSTAT_TABLE_OUTOFDATE,
    TTSTAT_TABLE_OK,
};
enum VXFormsValidationStatus : std::int32_t { VXFSTAT_NONE, VXFSTAT_UPTODATE, VXFSTAT_UPDATED, VXFSTAT_ERROR };
enum CPSPTEValidationStatus : std::int32_t {
    CPSPTE_STAT_NONE,
    CPSPTE_STAT_UPTODATE,
    CPSPTE_STAT_UPDATED,
    CPSPTE_STAT_ERROR,
};

enum NextAction : std::int32_t {
    NoNextAction = 0,
    NextShowTaxTable = 9,
    NextResetAndUpdate = 20,
    NextUpdateSettings = 35,
};

class VXPTaxComplianceInstaller;
enum PayComponentStartType : std::int32_t;
enum PayrollClearLevel : std::int32_t;

// The members for updates are defined in updates/.
class PAYROLL_API PayrollValidator {
public:
    PayrollValidator(const PayrollValidator&) = default;
    PayrollValidator& operator=(const PayrollValidator&) = default;
    virtual ~PayrollValidator() = default;
    static PayrollValidator* GetPayrollValidator(); // the caller deletes it

    virtual bool IsFileSample() const; // of the open company file
    // Gets the company's subscription number ("" if there is none) and, unless `type` is null, its service type.
    virtual void GetCompanySubscriptionID(char (&id)[100], CWendraAppNum::ServiceType* type,
                                          FSService service) const = 0;

    // Asks for the PIN and has the service check it. Returns true if the bank account may be changed.
    virtual bool AuthenticateIfValidPayrollUser(DDBankChangeType change);

    // Ends both services in this file, and forgets the user ID, the service IDs and the send marks. Returns false and
    // changes nothing on failure.
    bool ClearPayrollServiceInfo(PayrollClearLevel level);

    // --- pages of the service. These return whether the page was completed.
    virtual bool OpenServicePage(ServicePageKind kind, bool modal);
    virtual bool LaunchResetPinWorkFlow() { return OpenServicePage(ResetPinPage, true); }
    virtual bool ViewPayroll() { return OpenServicePage(PayrollPage, true); }
    virtual bool ViewDdStatus() { return OpenServicePage(DdStatusPage, true); }
    virtual DateType32 GetDdStatusPaycheckDate() const { return m_ddStatusPaycheckDate; }
    virtual void SetDdStatusPaycheckDate(DateType32 date) { m_ddStatusPaycheckDate = date; }
    static Util::TString GetSurchargeMonth() { return m_surchargeMonth; }

    // --- the action that follows a page or an update
    void SetNextAction(std::int32_t action) { m_NextAction = action; }
    virtual bool DoNextAction(); // returns whether an action ran

    // --- the update channels
    // Installs waiting packages if `install` is set, else downloads the channels that are out of date; with `force`
    // all are. Returns false if the download failed.
    virtual bool UpdatePayrollChannel(bool install, bool force, ServiceList* services);
    // Whether the channel was updated less than `days` ago and no payroll package waits to be installed.
    virtual bool CheckChannelUpToDate(const Util::TString& channel, std::int32_t days);
    virtual bool ServiceChannelNeedsUpdate(FSService service);
    virtual bool IsPayrollChannelDownloadMismatch(bool& federal, bool& viewer, bool& state, bool stateWanted);
    virtual bool SetPayrollBackground(bool on);
    virtual bool SetEFileBackground(bool on);
    virtual bool GetPayrollEdition(Util::TString& edition); // the installed one
    virtual bool UpdatePayrollEdition();                    // records it in the company file
    virtual bool ValidateChannelEdition();                  // false if it is older than the recorded one
    virtual bool UpdatePayrollInfoLundaDisk() { return true; }

    // --- installing what the channels have delivered
    virtual bool InstallTaxTable(bool silent, bool fromInstaller, VXPTaxComplianceInstaller& installer);
    virtual bool DoVXFormsUpdate(); // always returns false
    virtual bool InstallCpsTaxFiles(PayComponentStartType start);
    virtual bool IsNewTaxTable();
    virtual void GetTTValidationStatus(bool& newFiles);

    // --- the installed tax table
    std::uint32_t GetCurrentTaxTableVersion(char* text) const; // 0 without a table; `text` is null or has 11 bytes
    virtual bool ValidateTaxTableVersion();                    // whether it is the one that the status file announces
    // Returns whether the table covers the date. See ValidatePaycheckDate for `usable` and `strict`.
    virtual bool ValidateTaxTable(DateType32, bool& /*usable*/, bool /*setStatus*/, bool /*strict*/) { return true; }
    virtual bool DisplayTaxTableFile(); // opens the page about it

    // --- the result of an update
    virtual bool DisplayUpdateResult(bool) { return true; } // returns whether a follow-up action waits
    virtual void TestingPayrollUpdateMessages() {}          // lets a developer edit the statuses
    // A name needs up to 23 bytes, and an unknown status leaves the buffer unchanged. An unknown name gives 0.
    virtual void GetChannelStatusString(char*, ChannelStatus) const {}
    virtual void GetTTValidationStatusString(char*, TTValidationStatus) const {}
    virtual void GetVXFormsValidationStatusString(char*, VXFormsValidationStatus) const {}
    virtual void GetCPSPTEValidationStatusString(char*, CPSPTEValidationStatus) const {}
    virtual ChannelStatus GetChannelStatusEnum(const char*) const { return CHANSTAT_NONE; }
    virtual TTValidationStatus GetTTValidationStatusEnum(const char*) const { return TTSTAT_NONE; }
    virtual VXFormsValidationStatus GetVXFormsValidationStatusEnum(const char*) const { return VXFSTAT_NONE; }
    virtual CPSPTEValidationStatus GetCPSPTEValidationStatusEnum(const char*) const { return CPSPTE_STAT_NONE; }

    // --- the payroll status file
    virtual Util::TString GetTaxTableSectionName() const { return "Tax Table"; }
    virtual Util::TString GetDATVersionSectionName() const { return "DATVersion"; }
    virtual Util::TString GetVersionInfoSectionName() const = 0;
    // Gets the five fields of a product version. Returns false if there is no record with that number.
    virtual bool GetProductVersionInfo(std::int32_t number, Util::TString& first, Util::TString& second,
                                       Util::TString& third, Util::TString& fourth, Util::TString& fifth) const;

    ChannelStatus m_ChannelStatus = CHANSTAT_NONE;
    std::int32_t m_ChannelErrorCode = 0; // the result of a failed download
    TTValidationStatus m_TTValidationStatus = TTSTAT_NONE;
    VXFormsValidationStatus m_VXFormsValidationStatus = VXFSTAT_NONE;
    CPSPTEValidationStatus m_CPSValidationStatus = CPSPTE_STAT_NONE;
    bool m_NewTaxComplianceFiles = false; // at the last install of the tax table
    std::int32_t m_NextAction = NoNextAction;

protected:
    PayrollValidator() = default;

    static Util::TString m_surchargeMonth;

private:
    bool InstallPendingChannels();
    Util::TString OutOfDateChannels(bool force, const ServiceList* services);
    bool DownloadChannels(const Util::TString& channels);

    DateType32 m_ddStatusPaycheckDate;
};

class PAYROLL_API VexleyValidator : public PayrollValidator {
public:
    void GetCompanySubscriptionID(char (&id)[100], CWendraAppNum::ServiceType* type, FSService service) const override;
    Util::TString GetVersionInfoSectionName() const override { return "Vexley Versions"; }

    bool ValidateTaxTable(DateType32 date, bool& usable, bool setStatus, bool strict) override;
    bool DisplayValidationResult(std::int32_t& answer); // warns of what ValidateTaxTable has found; returns true
    bool DisplayUpdateResult(bool) override;
    void DisplayChannelErrorPage(std::int32_t code);
    void TestingPayrollUpdateMessages() override;

    void GetChannelStatusString(char* text, ChannelStatus status) const override;
    void GetTTValidationStatusString(char* text, TTValidationStatus status) const override;
    void GetVXFormsValidationStatusString(char* text, VXFormsValidationStatus status) const override;
    void GetCPSPTEValidationStatusString(char* text, CPSPTEValidationStatus status) const override;
    ChannelStatus GetChannelStatusEnum(const char* name) const override;
    TTValidationStatus GetTTValidationStatusEnum(const char* name) const override;
    VXFormsValidationStatus GetVXFormsValidationStatusEnum(const char* name) const override;
    CPSPTEValidationStatus GetCPSPTEValidationStatusEnum(const char* name) const override;
};

PAYROLL_API bool DoResetPin(); // a user who has a password must enter it first
PAYROLL_API bool DoViewPayroll();
PAYROLL_API bool DoViewDdStatus(DateType32 paycheckDate);

PAYROLL_API bool IsCompanySample(); // may also be called while no file is open
PAYROLL_API bool HasPSUserID();
bool PayrollAllowManualCalc();
