#pragma once
// The workers compensation setup wizard. An employee's code is stored as soon as it is chosen; everything else when the
// wizard closes, also when the user leaves it early.
#include "host/dialogkit/wizard.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/wagecalc/employee.h"
#include "rules/workerscompitems.h"

#include <cstdint>
#include <string>
#include <vector>

struct WCCodeTableRow {
    CPayrollEmployee employee; // with the stored code
    CWorkersCompCode code;     // as shown
};
using WCCodeTableData = std::vector<WCCodeTableRow>;

class WorkersCompWizard : public CWizardIF {
public:
    // Runs the wizard, after offering to turn tracking on. Shows nothing while another user runs it.
    static void Launch();

    void OnButtonClick(FormMgrTag* form, std::int16_t pane, std::int16_t button) override;
    void OnPaneCreated(FormMgrTag* form, std::int16_t pane) override;
    bool OnValidateField(std::int16_t pane, std::int16_t field, FormObjTag*, char* typed, bool, bool warn) override;
    bool OnValidatePane(std::int16_t pane) override;
    bool OnNext(std::int16_t pane, std::int16_t& next) override;
    void OnPrev(std::int16_t pane, std::int16_t& prev) override;
    bool OnFinish(std::int16_t pane) override;
    bool OnCancel(std::int16_t pane) override; // also for Esc
    void SetPrevNextAndHapID(std::int16_t pane, std::int16_t& prev, std::int16_t& next, std::string& help) override;
    std::int64_t UserSubFormProc(FormMgrTag* form, FormEventType event, FormObjTag*, std::int16_t object, std::int64_t,
                                 std::int64_t) override;
    bool ShouldEnableLeaveBtn(std::int16_t pane) override;
    bool ShouldHideLeaveOrCancelBtn(std::int16_t pane) override;

private:
    WorkersCompWizard();

    // These two are defined in workerscompcodetable.cpp.
    static WCCodeTableData BuildCodeTable(); // a row for each active employee
    static std::int64_t CodeTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* manager);

    WizardFields Fields();
    void PrepareFactorPane(FormMgrTag* form) const;
    std::string BuildSummary() const;
    void SaveWizardData();
    bool SaveFactor() const;
    bool CreateOvertimeItems() const;
    bool WantsTimeAndAHalf() const { return m_paysOvertime && m_timeAndAHalf; }
    bool WantsDoubleTime() const { return m_paysOvertime && m_doubleTime; }

    CCPayItem m_item; // invalid if it could not be created
    WorkersCompPolicy m_policy;
    WCCodeTableData m_codeTable;
    bool m_hadFactor = false; // an entered factor is in force; only the rate windows change it
    bool m_useFactor = true;
    BalType m_factorRate;
    DateType32 m_factorDate;
    bool m_paysOvertime = true;
    bool m_includeOvertimePremium = true;
    bool m_timeAndAHalf = false;
    bool m_doubleTime = false;
    std::string m_summary;
    bool m_showHelp = true;

    FormWinTag* m_window = nullptr;
    std::int16_t m_pane = 0;
};
