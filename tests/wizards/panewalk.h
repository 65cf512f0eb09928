/*
 * Sets up the example garage in memory on May 20, 2025 and plays the user of its checkup wizard. A
 * test puts actions for single panes into the map, creates a Checkup and shows it; the handler
 * registered in the constructor then runs the action for the pane and moves on. When the test
 * ends, the destructor compares locks, working dialogs and the depth of the company file with the
 * state before the walk.
 */
#pragma once
// The garage in the middle of its second quarter, and a user who walks through its checkup.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "host/hostbase/states.h"
#include "host/hostbase/working.h"
#include "host/journalengine/records.h"
#include "host/recordstore/lists.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtablefile.h"
#include "host/windows/paths.h"
#include "resources/forms.h"
#include "tests/fixture/fixture.h"
#include "wizards/paydiag.h"

#include <functional>
#include <map>

class PaneWalk : public PayrollTest {
public:
    using User = std::function<void(WizardDriver&)>;

    // Opens up two members of the wizard's class to the tests. The constructor does the
    // preparation without a window, so a test can look at the data before Show or without it.
    struct Checkup : CWizPayDiag {
        using CWizPayDiag::m_currentEmployee;
        using CWizPayDiag::m_error;

        Checkup() {
            EXPECT_TRUE(PayDiagInit() && BuildTrackingPickList() && EmployeeInit(false, nullptr, nullptr, false));
        }
        void Show() { Wizard(GetVXPInstance(), form::Checkup::Id, 0, this, Fields()); }
    };

    PaneWalk() {
        StopClockAt(DateType32(5, 20, 2025));
        EXPECT_TRUE(LoadTaxTable());
        example::MakeGarage(":memory:", {5, 8, DateType32(5, 16, 2025)});
        example::GiveServices();
        host::CompanyIsOpen();
        // Taken after the company is open, so that the locks which the open company holds do not
        // count as left over.
        heldBefore = HeldLocks();
        desk.OnWizard(form::Checkup::Id, [this](WizardDriver& wizard) { Walk(wizard); });
        // A default that a test can replace by assigning another action to this pane.
        at[form::Checkup::FutaPane] = [](WizardDriver& wizard) { wizard.Tick(form::Checkup::FutaWithCredit, true); };
    }
    ~PaneWalk() override { ExpectNothingLeftOpen(); }

    // Can also be called in the middle of a test, for instance between two walks.
    void ExpectNothingLeftOpen() const {
        EXPECT_EQ(HeldLocks(), heldBefore);
        EXPECT_EQ(OpenWorkingDialogs(), 0);
        EXPECT_EQ(CompanyFile::Active()->Depth(), 0);
    }

    template <class Record>
    static Record Named(const char* name) {
        Record record;
        EXPECT_TRUE(record.StringToItem(name)) << name;
        return record;
    }
    static CCPayItem Item(const char* name) { return Named<CCPayItem>(name); }
    static CPayrollEmployee Employee(const char* name) { return Named<CPayrollEmployee>(name); }
    static BalType Rate(std::int64_t whole, std::uint32_t fraction = 0) {
        return QntyCreate(true, whole, fraction, true);
    }

    static std::int32_t RowOf(const WizardDriver& wizard, std::int16_t table, std::int32_t column, const char* text) {
        for (std::int32_t row = 0; row < wizard.Rows(table); ++row) {
            if (wizard.Cell(table, row, column) == text) return row;
        }
        // The failure does not stop the test, so the caller goes on with -1.
        ADD_FAILURE() << "no row " << text;
        return -1;
    }

    // Edits the shipped tax table.
    static void ChangeLaws(const std::function<void(std::vector<TaxLaw>&)>& change) {
        // Parses the shipped file anew, so a second call starts without the changes of the first.
        TaxTableData table = *ParseTaxTable(*ReadWholeFile((AppFolder() + installedTaxTable).c_str()));
        change(table.laws);
        CTaxTable::Fill(std::move(table));
    }
    static TaxLaw& Law(std::vector<TaxLaw>& laws, const char* name) {
        return *std::ranges::find(laws, name, &TaxLaw::name);
    }

    // What the user does on a pane before pressing Next, or Finish on the last. If that is refused the user cancels.
    std::map<std::int16_t, User> at;
    std::vector<LockKey> heldBefore;

private:
    void Walk(WizardDriver& wizard) {
        const std::int32_t shown = wizard.PanesShown();
        if (const auto user = at.find(wizard.Pane()); user != at.end()) user->second(wizard);
        // An action may close the wizard or change the pane itself. Pressing Next after that would
        // act on a pane whose own action has not run.
        if (!wizard.IsOpen() || wizard.PanesShown() != shown) return;
        if (!(wizard.CanNext() ? wizard.Next() : wizard.Finish())) wizard.Cancel();
    }
};
