#pragma once
// The payroll checkup: a wizard that reviews the payroll setup and verifies the taxes of the current year. In tax-only
// mode it shows just the verification. A host can also run the verification without showing any pane.
//
// Every verification books the wage bases that are wrong, unless the tax service handles the year. Wrong taxes are
// booked only in correction mode (see EmployeeInit), which first asks whether an employee's present setup holds for the
// whole year if the paychecks show another one.
#include "api.h"
#include "wizards/applywizarddata.h"
#include "wizards/checkupresults.h"
#include "wizards/vfywzbas.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// Shows the checkup in tax-only mode; with `directVerify` only its last pane. Always returns 0.
PAYROLL_API std::uint8_t DoPayrollDiagnostic(std::uint8_t directVerify);
// Starts the payroll setup's own verification. Returns 0 if the user may not run it.
PAYROLL_API std::uint8_t DoOptionalVerif(std::uint8_t);

// The values of applyWizardData::futaCredit.
enum FutaStatus : std::int16_t { FutaNotChosen = 0, FutaFullRate = 1070, FutaWithCredit = 1071, FutaNotPaid = 1072 };

// A state or local tax with the company's account number at its agency.
struct CompanyIDSlot {
    CCPayItem item;
    char stateId[PayItemRecord::stateIdWidth + 1] = {};
};

class PAYROLL_API CWizPayDiag : public CVfyWizBase {
public:
    static constexpr std::int32_t MAX_COID = 200;
    static constexpr std::int32_t allEmployees = 0; // so is -1
    static constexpr std::size_t stateCodes = 53;

    CWizPayDiag(); // sets the shared today to the system date

    bool PayDiagInit(); // returns false if there is no tax table
    void PayDiagDestroy();
    bool BuildTrackingPickList();
    WizardFields Fields(); // the bindings of the checkup's form; call the two initializations first

    std::int32_t SetWizStartMode(CheckupStartMode mode); // returns 0
    void SetVerifyTaxOnly(bool taxOnly) { m_verifyTaxOnly = taxOnly; }
    void SetDirectVerify(bool direct) { m_directVerify = direct; }
    bool DoVerification() const { return m_doVerification; }

    void OnButtonClick(FormMgrTag* form, std::int16_t pane, std::int16_t button) override;
    bool OnFinish(std::int16_t pane) override;
    std::int16_t GetFirstPane(std::int16_t) override;
    bool ShouldEnableFinishBtn(std::int16_t pane) override;
    bool ShouldEnableLeaveBtn(std::int16_t pane) override;
    bool GetHasCustomFinishBtnTitle(std::int16_t pane, std::string& title, std::int16_t& width) override;

    void InitTaxTrack();
    void InitCompanyIDs(bool onServiceOnly = false);

    // --- the verification (verifrun.cpp)
    // Verifies the year of today: first the quarters before that of `asOf`, then the rest. A later `asOf` counts as
    // today. Without `includeCurrent` the rest is verified only until a problem is found. Returns false if the lines
    // could not be read or the user cancelled.
    bool VerifyEmpTrans(DateType32 asOf, bool includeCurrent, std::int32_t employee, bool showProgress);
    std::int32_t GetProblemMask() const { return m_problemMask; } // CheckupResult bits of the last run
    std::int32_t GetWageBaseAdjustmentCount() const { return m_wageBaseAdjustments; }
    // The names of the employees for whom the last run could not do its work, although it completed.
    struct LeftOver {
        std::vector<std::string> notCorrected; // an adjustment could not be recorded
        std::vector<std::string> notChecked;   // a tax could not be computed
        std::vector<std::string> setupUnclear; // an exemption or a local tax contradicts this year's paychecks
        std::vector<std::string> rateUnclear;  // pay was returned after the rate of its tax had changed
    };
    LeftOver GetLeftOver() const;
    // What the recorded wage bases of a tax lack. The last run has not booked these, because the tax service handles
    // the year and never receives adjustments.
    struct WageBaseDifference {
        std::string employee;
        DateType32 date; // in the quarter that it belongs to
        std::string tax;
        BalType wageBase, income;
    };
    std::vector<WageBaseDifference> GetUnbookedWageBases() const;

    // --- the order of the panes (checkuppanes.cpp)
    bool OnNext(std::int16_t pane, std::int16_t& next) override;
    void OnPrev(std::int16_t pane, std::int16_t& prev) override;
    void SetPrevNextAndHapID(std::int16_t pane, std::int16_t& prev, std::int16_t& next, std::string& help) override;

    // --- the review of employees and taxes (empreview.cpp); `employee` is an index into the wizard's employees
    bool EmpRequiresFederalTaxReview(std::int32_t employee, FormMgrTag* form);
    bool EmpRequiresStateTaxReview(std::int32_t employee, FormMgrTag* form);
    bool EmpRequiresSWHReview(std::int32_t employee);
    VXPEditEmpTaxResult EditFedOrStateTaxes(std::int32_t employee, EmpTaxTabIDType tab);
    // These two skip employees that are in use, and return false if one could not be saved.
    bool SaveEmpLiveWorkState();
    bool ChangeAllEmpSubjectToFUTA(bool subject);
    bool HaveAllStateTaxes(); // creates the missing payroll items of the first state that lacks any

    // --- the tables (checkuptables.cpp)
    static std::int64_t EmpRowTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);
    static std::int64_t EmpListTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);
    static std::int64_t EmpNamesTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);
    static std::int64_t EmpTypeTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);
    static std::int64_t EmpStatesTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);
    static std::int64_t EmpDatesTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);
    static std::int64_t CompanyIDTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);
    static std::int64_t TaxabilityTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);

protected:
    bool ShowInRatesSlide(const CCPayItem& item, bool& readOnly) override;
    bool LeaveCompanyIDsPane();  // returns false if the user must stay on the pane
    void ShowStoredFutaStatus(); // as the choice of its pane

    // Set from PayDiagInit to PayDiagDestroy. The record is packed, but form fields point to its members.
    alignas(std::int64_t) std::optional<applyWizardData> m_applyData;
    bool m_verifyTaxOnly = false;
    bool m_directVerify = false;
    bool m_doVerification = false;
    CheckupStartMode m_startMode = CheckupStartMode::Wizard;

    std::int32_t m_problemMask = 0;
    std::int32_t m_wageBaseAdjustments = 0; // transactions that the last run recorded
    std::int32_t m_adjustmentMemo;          // an entry of the wizards' string list
    bool m_reviewed = false;

    // The user is asked to confirm a pane only while its flag is clear.
    bool m_companyIDsConfirmed = true;
    bool m_employeeTypesConfirmed = true;
    bool m_statesConfirmed = true;
    bool m_noPaychecksAnswered = true;

    bool m_futaChangeUnfinished = false; // only a part of it could be saved

    bool m_hasDisabilityItem = false; // for a state in which an employee works
    bool m_disabilityOnService = false;
    std::array<bool, stateCodes> m_workStates = {};
    std::array<bool, stateCodes> m_homeStates = {};

    std::vector<CompanyIDSlot> m_companyIDs; // fewer than MAX_COID
    char m_federalEmployerID[31] = {};
    std::int32_t m_currentEmployee = -1; // of the review panes

private:
    class StepListStyle;
    std::shared_ptr<const StepListStyle> m_stepListStyle; // shared with copies

    // These return false if the user must stay on the pane.
    bool LeavePane(std::int16_t pane, std::int16_t& next);
    bool LeaveEmployeesPane();
    bool LeaveStatesPane();
    bool LeaveDatesPane();
    bool LeaveFutaPane();
    bool LeaveTrackingPane();
    bool LeaveTaxabilityPane();
    bool VerifyAllAndWarn();

    bool ShowTaxTrackItem(std::int32_t position);
    void CompleteStateTaxes();
    const CEmpInfo* EmployeeUnderReview(std::int32_t employee); // null while the review has no current employee

    bool AddEmpAmounts(DateType32 from, DateType32 to, std::int32_t employee);
    bool VerifyEmpPriorQtrAmounts(std::string& description, DateType32 yearStart, DateType32 quarterStart,
                                  std::int32_t& largest);
    bool VerifyEmpRemainingQtrAmounts(std::string& description, bool includeCurrent, DateType32 quarterStart,
                                      DateType32 yearEnd, std::int32_t& largest);
    void AskAboutUnclearTaxes();
    bool VerifyPeriod(std::string& description, DateType32 first, DateType32 last, std::int32_t& largest);
};
