#pragma once
// The base of the payroll checkup and the sign-up wizard. It owns what both verify: the employees with their amounts,
// and the data of the panes for other (local) taxes, merges, rates and tax tracking.
#include "api.h"
#include "host/corekit/format.h"
#include "host/dialogkit/objects.h"
#include "host/dialogkit/wizard.h"
#include "host/ledgerentries/payitem.h"
#include "host/wagecalc/editors.h"
#include "wizards/adjustmentslog.h"
#include "wizards/empinfo.h"
#include "wizards/taxtracking.h"

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

class CTaxTable;
class CVfyEmpAmts;

// An employee on the pane of one other tax.
struct CVfyOtherTaxEmp {
    char name[CEmpInfo::nameSize] = {};
    bool included = false; // the employee pays the tax
    std::int32_t recNum = 0;
    bool missingData = false; // included, and a field that the tax needs is empty
};

// A payroll item that may be merged into an other tax.
struct CVfyMergeItem {
    CCPayItem item;
    char name[42] = {};
    bool selected = false;
};

// A tax on the rate pane or on the quarterly rate pane. Rates are shown without their sign.
struct CVfyRateItem {
    CCPayItem item;
    BalType rate;
    bool readOnly = false;
    BalType quarterlyRates[4];
};

class PAYROLL_API CVfyWizBase : public CWizardIF {
public:
    using RecordSet = std::set<std::int32_t>;

    CVfyWizBase(); // resets the shared tax table pointer
    ~CVfyWizBase() override;
    CVfyWizBase(const CVfyWizBase& other);
    CVfyWizBase& operator=(const CVfyWizBase& other);

    void OnButtonClick(FormMgrTag* form, std::int16_t pane, std::int16_t button) override;
    void OnPaneCreated(FormMgrTag* form, std::int16_t pane) override;
    bool OnNext(std::int16_t pane, std::int16_t& next) override;
    void OnPrev(std::int16_t pane, std::int16_t& prev) override;
    bool OnFinish(std::int16_t pane) override;
    bool OnCancel(std::int16_t pane) override;
    void OnDataChanged(FormMgrTag* form, std::int16_t field) override;
    void SetPrevNextAndHapID(std::int16_t pane, std::int16_t& prev, std::int16_t& next, std::string& help) override;
    std::int64_t UserFormProc(FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t number, std::int64_t,
                              std::int64_t) override;
    std::int64_t UserSubFormProc(FormMgrTag* form, FormEventType, FormObjTag*, std::int16_t, std::int64_t,
                                 std::int64_t) override;

    virtual std::int16_t OtherTaxInit(); // collects the other taxes and returns their number
    virtual void VerifyDestroy();        // frees the employees, their amounts, the rates and the tax tracking items

    // Collects the employees who are to be verified. In correction mode a verification books the tax differences that
    // it finds. A null set means all; the sets are copied. `perQuarter` keeps the results by quarter instead of as
    // "prior" and "current". On failure the previous employees stay.
    bool EmployeeInit(bool correct, const RecordSet* employees, const RecordSet* payItems, bool perQuarter);
    CVfyEmpAmts* GetEmployeeAmountsByID(std::int32_t employee); // null if the employee is not verified
    bool Finished() const { return m_finished; }

    // Uses the object's text as a format for the values.
    template <class... Values>
    static void InsertStrings(FormMgrTag* form, std::int16_t object, const Values&... values) {
        ObjSetText({form, object}, Util::FormatText(ObjText({form, object}).c_str(), values...));
    }

    // Shared by all wizards of the process.
    static DateType32& GetToday();
    static void SetToday(DateType32 today);
    static CTaxTable* GetTaxTablePtr(); // null from the construction of a wizard until it is initialized
    static CWageAndTaxAdjsLog& GetWageAndTaxAdjsHtmlLog();

    // --- other taxes and merges (othertaxes.cpp)
    // These move to the next other tax that is to be verified, and return whether there is one.
    bool NextEmpOtherTax();
    bool PrevEmpOtherTax();
    bool AdvanceOtherTaxPos(bool forward);
    std::int32_t InitEmpOtherTax(); // builds the rows of the current other tax and returns their number
    bool SaveEmpOtherTax();         // skips employees that are in use; returns false if one could not be saved
    VXPEditEmpTaxResult EditLocalTaxes(std::int32_t employeeIndex);
    bool MergeInit(); // collects the merge candidates and returns whether there are any
    bool MergeOtherTax(const CCPayItem& otherTax);
    static std::int64_t OtherTaxEmpTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);
    static std::int64_t MergeTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);

    // --- rates (taxrates.cpp)
    void InitTaxRates();
    bool ValidTaxRate(std::int32_t row, BalType rate) const; // warns if it is not
    static std::int64_t TaxRateTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);
    static std::int64_t QuarterlyRateTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row);

    // --- tax tracking (taxtracking.cpp)
    void SetTaxTrackDescription(FormMgrTag* form) const;

protected:
    virtual bool ShouldVerifyCurrentOtherTax() { return true; }
    virtual bool IncludeOtherTax(const CCPayItem& item);
    virtual bool ShowInRatesSlide(const CCPayItem&, bool& /*readOnly*/) { return true; }

    // Steps of Next that all wizards share.
    bool EnterOtherTaxes();  // builds the rows of the first other tax to verify; returns false if there is none
    bool ShowNextOtherTax(); // the same for the one after the current
    // These two are defined in othertaxes.cpp. They return false if the user must stay on the pane.
    bool LeaveOtherTaxPane(); // saves the rows, and warns of those that miss data
    bool LeaveMergePane();    // has the user confirm the selected merges, and carries them out

    // Runs `edit`, which saves the employee or leaves it, under the locks; then refreshes `info`. See othertaxes.cpp.
    using TaxEditor = std::function<VXPEditEmpTaxResult(CPayrollEmployee&)>;
    static VXPEditEmpTaxResult EditTaxes(CEmpInfo& info, const TaxEditor& edit);

    bool HasCurrentOtherTax() const { return m_otherTaxPos >= 0 && m_otherTaxPos < std::ssize(m_otherTaxes); }
    const CCPayItem& CurrentOtherTax() const { return m_otherTaxes[static_cast<std::size_t>(m_otherTaxPos)]; }
    bool HasMergeTarget() const { return m_mergePos >= 0 && m_mergePos < std::ssize(m_otherTaxes); }

    bool m_error = false; // an employee could not be saved because the employee list was not locked

    std::vector<CCPayItem> m_otherTaxes;
    std::int16_t m_otherTaxPos = -1;
    std::vector<CVfyOtherTaxEmp> m_otherTaxEmps; // of the current other tax
    std::array<bool, 3> m_needsMisc = {};        // the employee's local fields that the current other tax needs
    std::int16_t m_mergePos = 0;                 // in m_otherTaxes
    std::vector<CVfyMergeItem> m_mergeItems;

    std::vector<CVfyTaxTrack> m_taxTrackItems;
    std::int16_t m_taxTrackPos = -1;
    CVfyTaxTrack m_taxTrack; // the item that the panes show
    std::shared_ptr<PickListTag> m_trackingPickList;

    std::vector<CVfyRateItem> m_rates;
    std::vector<CVfyRateItem> m_quarterlyRates;
    bool m_ratesConfirmed = true; // also set when the pane has no rates to confirm

    std::vector<CEmpInfo> m_employees;
    std::vector<CVfyEmpAmts> m_amounts;                  // in the order of m_employees
    std::map<std::int32_t, std::size_t> m_employeeIndex; // by record number
    bool m_correctionMode = false;
    bool m_perQuarterMode = false;

    FormWinTag* m_window = nullptr;
    FormMgrTag* m_form = nullptr; // of the pane

private:
    void PrepareOtherTaxPane(FormMgrTag* form) const;
    void PrepareTaxabilityPane(FormMgrTag* form);
    bool ShowPreviousOtherTax();
    std::int16_t LastRatePane() const;

    bool m_finished = false;
};
