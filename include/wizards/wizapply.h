#pragma once
// The sign-up wizard. It has five steps, and returns to their list after each: the application, the agreement, the
// checkup, the balancing of the earlier quarters, and the first upload. A later run skips the first two if they are
// done, and repeats the others.
#include "api.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/dialogkit/waiting.h"
#include "host/ledgerentries/account.h"
#include "host/wageassets/picklist.h"
#include "wizards/applywizarddata.h"
#include "wizards/balancingdata.h"
#include "wizards/balancingslides.h"
#include "wizards/paydiag.h"
#include "wizards/psapply.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

enum FederalStateOtherType : std::int32_t { FederalSection = 0, StateSection = 1 };

// These warn of what is wrong. With `save`, the account becomes the service liability account.
PAYROLL_API bool CheckPayrollAccount(const CAccnt& account, bool save);
PAYROLL_API bool CheckPayrollBankInfo(const CoPayAcct& bank, FormMgrTag* form, std::int16_t nameField,
                                      std::int16_t routingField, std::int16_t accountField);

class PAYROLL_API CWizPSAbout : public CWizardIF {};

class PAYROLL_API CWizApply : public CWizPayDiag {
public:
    // --- life cycle and the frame (psapply.cpp)
    CWizApply(PSApplyType type, FSService service);
    bool ApplyInit();
    void Run(bool standalone);
    void CarryOutNextAction(PSApplyNextAction* callersAction);
    void VerifyDestroy() override; // stores the answers; the owner calls it

    std::int16_t GetFirstPane(std::int16_t pane) override;
    bool OnFinish(std::int16_t pane) override;
    bool OnCancel(std::int16_t pane) override;
    bool ShouldEnableFinishBtn(std::int16_t) override { return false; }
    bool ShouldEnableLeaveBtn(std::int16_t) override { return false; }
    bool GetHasCustomFinishBtnTitle(std::int16_t pane, std::string& title, std::int16_t& width) override;
    std::int64_t UserFormProc(FormWinTag* window, FormEventType event, FormObjTag* object, std::int16_t number,
                              std::int64_t a, std::int64_t b) override;

    // --- showing a pane (signupsetup.cpp)
    void OnPaneCreated(FormMgrTag* form, std::int16_t pane) override;
    std::int64_t UserSubFormProc(FormMgrTag* form, FormEventType event, FormObjTag* object, std::int16_t number,
                                 std::int64_t a, std::int64_t b) override;

    // --- the order of the panes (signuppanes.cpp)
    bool OnNext(std::int16_t pane, std::int16_t& next) override;
    void OnPrev(std::int16_t pane, std::int16_t& prev) override;
    void SetPrevNextAndHapID(std::int16_t pane, std::int16_t& prev, std::int16_t& next, std::string& help) override;

    // --- checks (signupcompany.cpp)
    bool OnValidatePane(std::int16_t pane) override;
    bool OnValidateField(std::int16_t pane, std::int16_t field, FormObjTag*, char* text, bool, bool) override;
    bool OnBeforeKey(FormMgrTag* form, std::int16_t pane, std::int16_t field, KeyEvent& key) override;

    // --- buttons and support keys (signupbuttons.cpp)
    void OnButtonClick(FormMgrTag* form, std::int16_t pane, std::int16_t button) override;
    bool OnBeforeWizardKey(FormMgrTag* form, std::int16_t pane, std::int16_t code, KeyEvent& key) override;

protected:
    bool ShouldVerifyCurrentOtherTax() override;
    bool IncludeOtherTax(const CCPayItem& item) override;

private:
    struct PensionRow {
        bool hasPlan = false;
        std::int32_t recNum = 0;
        char name[CEmpInfo::nameSize] = {};
    };

    class RedText {
    public:
        explicit RedText(std::int32_t red) : m_number(CreateKolvaColor(red, 0, 0, /*mode=*/1)) {}
        ~RedText() { DestroyKolvaColor(m_number); }
        RedText(const RedText&) = delete;
        RedText& operator=(const RedText&) = delete;
        std::int16_t Number() const { return m_number; }

    private:
        std::int16_t m_number;
    };

    // psapply.cpp
    bool IsOfKind(CWendraAppNum::ServiceType type) const;
    bool IsDepositOnly() const;
    bool OffersUpdate() const;
    const PickListTag* StateList() const { return m_states.get(); }
    void UseMailAddressAsStreet();
    std::int16_t FormNumber() const;
    void LoadCompanyData();
    WizardFields SignUpFields();
    void AddCompanyFields(WizardFields& fields);
    void AddChoices(WizardFields& fields);
    bool StoreAnswers();

    // signupsetup.cpp
    void PrepareStepsPane(FormMgrTag* form);
    void PrepareBankPane(FormMgrTag* form);
    void PrepareReviewPane(FormMgrTag* form);
    void PrepareRecoveredPane(FormMgrTag* form) const;
    void PrepareReadyPane(FormMgrTag* form);
    void PrepareTextPane(FormMgrTag* form, std::int16_t pane) const;
    void FieldChanged(FormMgrTag* form, std::int16_t field);

    // signuppanes.cpp. Like all functions named Leave..., these return false if the user must stay on the pane.
    void AdjustNext(std::int16_t pane, std::int16_t& next);
    void AdjustPrev(std::int16_t pane, std::int16_t& prev);
    void GoBackFrom(std::int16_t pane, std::int16_t& prev);
    bool LeaveApplicationPane(std::int16_t pane, std::int16_t& next);
    bool LeaveActivationPane(std::int16_t pane, std::int16_t& next);
    bool LeaveCheckupPane(std::int16_t pane, std::int16_t& next);
    bool LeaveAgreementPane();
    bool LeaveCheckPane(std::int16_t& next);
    bool LeaveStartPane(std::int16_t& next);
    bool RecordServiceKind();

    // signupcompany.cpp
    bool ValidateEmployerID();
    bool ValidateMerges();
    bool LeaveWelcomePane();
    bool LeaveLegalAddressPane();
    bool LeaveMailAddressPane();
    bool LeaveStreetAddressPane();
    bool LeavePrincipalPane();
    bool LeaveBankPane();
    bool LeaveFrequencyPane();
    bool LeaveFilingPane();
    bool LeaveContactPane();

    // signupemployees.cpp. The walks start beside `from`, and return whether they have found an employee.
    bool ValidateEmployeeNames();
    bool WalkToReview(std::int32_t from, std::int32_t step);
    bool WalkToAddress(std::int32_t from, std::int32_t step);
    bool LeaveReviewPane(std::int16_t& next);
    bool LeaveAddressPane(std::int16_t& next);
    void ReviewTaxes(EmpTaxTabIDType tab);
    bool SaveEmpPensionPlan();
    static std::int64_t PensionTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);

    // signupbuttons.cpp
    void ShowWrongTaxes() const;
    bool SetServiceType(bool depositIsActive);
    void SendEnrollment();
    void SendPayrollData();
    bool DownloadEverything();
    void Recover();
    void WithdrawApplication(FormMgrTag* form);
    void ResetSignUp();
    void StartOver();
    void OfferRecovery();
    void CloseWith(PSApplyNextAction action);
    std::uint8_t StartPDF() const;

    // signupbalancing.cpp
    void AddBalancingFields(WizardFields& fields);
    void PrepareBalancingPane(FormMgrTag* form, std::int16_t pane);
    void PrepareLastYearPane(FormMgrTag* form);
    void PrepareEntryPane(FormMgrTag* form);
    void PrepareResultPane(FormMgrTag* form, std::int16_t pane);
    bool LeaveBalancingPane(std::int16_t pane, std::int16_t& next);
    void StartBalancing();
    bool LeaveLastYearPane();
    bool LeaveComparePane();
    bool LeaveDuePane();
    bool GoToNextResult(std::int16_t pane, std::int16_t& next);
    void TakeEntries();
    std::int16_t EntryPane() const;
    void GoBackInBalancing(std::int16_t pane, std::int16_t& prev);
    std::int16_t NextEntryPane();
    std::int16_t PreviousEntryPane();
    std::int32_t PriorQuarters() const { return m_balancing ? m_balancing->GetNumPrevQuarters() : 0; }

    // balancinglog.cpp
    void GenerateBalancingLog(FormMgrTag* form, FederalStateOtherType kind);
    bool WriteBalancingLog();
    void OpenBalancingLog();
    void PrintBalancingLog();

    const PSApplyType m_type;
    const FSService m_service;
    PSApplyNextAction m_nextAction = NextNothing;
    bool m_initialized = false;
    bool m_exchanging = false;
    bool m_closing = false;              // so the user need not be asked
    bool m_inBaseStep = false;           // the base's OnNext and OnPrev call themselves again
    std::int16_t m_firstWorkingPane = 0; // of the step that is next
    std::int32_t m_reachedStep = 0;
    std::int16_t m_paneOfError = 0;
    std::int16_t m_lastKey = 0;
    std::set<std::int16_t> m_visitedPanes;
    std::vector<std::string> m_stepTexts;
    std::shared_ptr<PickListTag> m_states;
    const RedText m_red{0xFFFF}, m_darkRed{0x8000};

    CAccnt m_liabilityAccount;
    CoPayAcct m_bank;
    bool m_bankChanged = false;
    bool m_bankConfirmed = false;
    bool m_enrolled = false; // in this run
    bool m_agreementOpened = false;
    char m_recoveryID[32] = {};

    CEmpInfo m_address; // of the current employee
    std::vector<PensionRow> m_pensionRows;

    // The values of radio buttons and check boxes.
    std::int16_t m_byAgreement = 1;
    std::int16_t m_fileThisQuarter = 1;
    std::int16_t m_earlierPayrollChoice = 0;
    std::int16_t m_dueChoice = 0;
    std::int16_t m_payrollEntered = -1;
    std::int16_t m_readyToSend = 1;
    std::int16_t m_payrollChoice = 0;
    bool m_getUpdate = true;
    bool m_logConfirmed = false;

    std::unique_ptr<BalancingData> m_balancing;    // from the first pane of the balancing on
    std::optional<BalancingSlides> m_slides;       // set together with m_balancing
    BalancingData::Lines m_entry;                  // of m_quarter and m_tax
    BalType m_thirdQuarterTax, m_fourthQuarterTax; // of last year
    std::int32_t m_quarter = 0;
    std::int32_t m_tax = BalancingData::federal; // whose amounts are being entered
    bool m_choseToPay = false;
    std::map<std::int32_t, std::string> m_log; // by payroll item; the federal section comes first
    bool m_logViewed = false;
};
