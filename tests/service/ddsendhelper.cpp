/*
 * Checks the sending of payroll data for companies that use direct deposit alone: when it is
 * available, how the times of the first and the last send are kept, and which records are marked
 * for the next send. Marking compares changes with the stored time of the last send, so the tests
 * stop the clock at chosen days between a send, an edit and the next marking. Refused reads and
 * writes show what happens when the stored times or the service record cannot be used.
 */
#include "service/ddsendhelper.h"

#include "host/hostbase/switches.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/lists.h"
#include "host/small/eventbeacon.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/refuse.h"
#include "host/wagecalc/employee.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

namespace {

// The bakery pays by direct deposit and has no other service.
class DirectDepositSend : public BakeryTest {
protected:
    // The switch takes the decision away from the experiment, so availability depends on the
    // services alone. The tracking lines are cleared last, after all the setup.
    DirectDepositSend() {
        SetFeatureStatus(FeatureDD);
        Switches("TVQDisabled=1");
        TrackingLines::Clear();
    }
    // Each call writes the file anew, so switches that are still wanted must be repeated.
    void Switches(const std::string& keys) { WriteFile("VXData.ini", "[DDSend]\n" + keys + "\n"); }

    static std::string Stored(const char* preference) {
        std::string text;
        DBPreferences::GetCompanyDBPreference(preference, text);
        return text;
    }
    // Adds up the marks, which equals the number of marked employees as long as a mark is 0 or 1.
    static std::int32_t Marked() {
        std::int32_t marked = 0;
        CPayrollEmployee employee;
        EdListViewIter all(GetNameListPtr(), EmployeeView, ShowInactive);
        for (all.First(employee); employee.IsValid(); all.Next(employee)) marked += employee.GetToSend();
        return marked;
    }
    // Plays the part of the service's reply, after which nothing waits to be sent.
    static void ClearSendMarks() {
        CPayrollEmployee employee;
        EdListViewIter all(GetNameListPtr(), EmployeeView, ShowInactive);
        for (all.First(employee); employee.IsValid(); all.Next(employee)) {
            employee.SetToSend(0);
            ASSERT_TRUE(employee.WriteToDisk(WriteChanged));
        }
    }
};

TEST_F(DirectDepositSend, IsForDirectDepositAlone) {
    EXPECT_TRUE(DDSendHelper::IsDDSendAvailable());
    SetFeatureStatus(FeatureTFP);
    EXPECT_FALSE(DDSendHelper::IsDDSendAvailable());
    // Only an active tax service rules this kind of sending out; an application for it does not.
    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    EXPECT_TRUE(DDSendHelper::IsDDSendAvailable());
    // The second switch turns sending off even though the first one still keeps the experiment
    // out.
    Switches("TVQDisabled=1\nDDSendDisabled=1");
    EXPECT_FALSE(DDSendHelper::IsDDSendAvailable());

    Switches(""); // then the experiment decides
    EXPECT_FALSE(DDSendHelper::IsDDSendAvailable());
    TVQExperimentHelper::getInstance().Set("63775", 0);
    EXPECT_TRUE(DDSendHelper::IsDDSendAvailable());
    // The experiment helper is one shared object, so a value left in it would reach later tests.
    TVQExperimentHelper::getInstance().Clear();
}

TEST_F(DirectDepositSend, OnlyTheFirstSendIsTracked) {
    DDSendHelper::UpdateTimestampOnPayrollSend();
    const std::string first = Stored("DDSEND_START_TIMESTAMP");
    EXPECT_EQ(Stored("DDSEND_LAST_SENT_TIMESTAMP"), first);
    ASSERT_EQ(TrackingLines::All().size(), 1u);
    EXPECT_EQ(TrackingLines::All()[0].text.find(
                  "Event=PAYROLL_DDSEND,UserAction=SEND_TO_HALVERN,AccessPoint=SEND_PAYCHECKS,PARAMS=NoRealm; PSID=; "
                  "DDSEND_TOTAL_ACTIVE_EMPLOYEES=7;DDSEND_TOTAL_INACTIVE_EMPLOYEES=1;; ,SessionID="),
              0u)
        << TrackingLines::All()[0].text;

    // On a later day only the time of the last send moves. The stored start shows that this send
    // is not the first, so no second event follows.
    StopClockAt(DateAdd(GetSystemDate(), 2));
    DDSendHelper::UpdateTimestampOnPayrollSend();
    EXPECT_EQ(Stored("DDSEND_START_TIMESTAMP"), first);
    // The stamps are compared as text, which gives their order in time only while both have the
    // same number of digits.
    EXPECT_GT(Stored("DDSEND_LAST_SENT_TIMESTAMP"), first);
    EXPECT_EQ(TrackingLines::All().size(), 1u);
}

TEST_F(DirectDepositSend, ASendWhoseTimeIsNotStoredIsNotTheFirst) {
    // The event depends on the start time having been stored. Otherwise each later send would
    // again look like the first and be tracked again.
    Refuse(StoreOperation::Write, {.table = "preference"});
    DDSendHelper::UpdateTimestampOnPayrollSend();
    EXPECT_EQ(Stored("DDSEND_START_TIMESTAMP"), "");
    EXPECT_TRUE(TrackingLines::All().empty());
}

TEST_F(DirectDepositSend, LaterOnlyWhatChangedIsMarked) {
    const DateType32 today = GetSystemDate();
    // There has been no send yet, so everyone who can be sent is marked.
    DDSendHelper::ForceMarkPayrollEntities();
    EXPECT_EQ(Marked(), 6); // all but the inactive and the released one
    ClearSendMarks();
    // Moves the send two days past the writes above, so that none of them counts as a later
    // change.
    StopClockAt(DateAdd(today, 2));
    DDSendHelper::UpdateTimestampOnPayrollSend();
    TrackingLines::Clear();
    DDSendHelper::ForceMarkPayrollEntities();
    EXPECT_EQ(Marked(), 0);
    EXPECT_TRUE(TrackingLines::All().empty());

    StopClockAt(DateAdd(today, 3));
    CPayrollEmployee employee;
    // The temporary iterator only serves to load the first employee of the list.
    EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).First(employee);
    employee.SetTel1("(212) 555-0199");
    ASSERT_TRUE(employee.WriteToDisk(WriteChanged));
    DDSendHelper::ForceMarkPayrollEntities();
    EXPECT_EQ(Marked(), 1);
    // The marking above that found nothing sent no event. This one found a single changed employee
    // and reports it.
    ASSERT_EQ(TrackingLines::All().size(), 1u);
    EXPECT_NE(TrackingLines::All()[0].text.find("AccessPoint=FORCE_MARKING_MODIFIED,PARAMS=NoRealm; PSID=; "
                                                "EMPLOYEES_MARKED=1;"),
              std::string::npos);

    // A last send later than now says nothing about what has changed since, so all six are marked
    // again.
    StopClockAt(today); // the last send is now in the future
    DDSendHelper::ForceMarkPayrollEntities();
    EXPECT_EQ(Marked(), 6);
}

TEST_F(DirectDepositSend, AQuickSendIsNotRepeated) {
    DDSendHelper::ForceMarkPayrollEntities();
    ClearSendMarks(); // the reply arrives in the same second
    // Clearing the marks has just rewritten the employees. Those writes must not count as changes
    // after the send, or all six would be sent twice.
    DDSendHelper::UpdateTimestampOnPayrollSend();
    DDSendHelper::ForceMarkPayrollEntities();
    EXPECT_EQ(Marked(), 0);
}

TEST_F(DirectDepositSend, WithoutTheTimeOfTheLastSendAllAreMarked) {
    DDSendHelper::UpdateTimestampOnPayrollSend();
    // A time that cannot be read is treated like no earlier send: sending too much is preferred to
    // missing a change.
    Refuse(StoreOperation::Read, {.table = "preference"});
    DDSendHelper::ForceMarkPayrollEntities();
    EXPECT_EQ(Marked(), 6);
}

TEST_F(DirectDepositSend, AnUnknownModeDoesNotEndTheExchange) {
    // The caches must be empty, or the service status would be answered without the refused read.
    // The -1 keeps the refusal in force instead of using it up on one read.
    EmptyFeatureCaches();
    Refuse(StoreOperation::Read, {.table = "preferences"}, -1);
    EXPECT_NO_THROW(DDSendHelper::UpdateTimestampOnPayrollSend());
    EXPECT_TRUE(log.Has("UpdateTimestampOnPayrollSend: Unexpected Error."));
}

TEST_F(DirectDepositSend, MarkingContinuesWithoutTheTrackingLibrary) {
    DDSendHelper::ForceMarkPayrollEntities();
    ClearSendMarks();
    StopClockAt(DateAdd(GetSystemDate(), 2));
    DDSendHelper::UpdateTimestampOnPayrollSend();
    // The system date follows the stopped clock, so this is one day after the send and the edits
    // below count as changes.
    StopClockAt(DateAdd(GetSystemDate(), 1));
    CCPayItem item(1); // items are marked, and tracked, before the employees
    // Removes the item's own mark, so that the one found at the end must come from the marking.
    item.SetToSend(0);
    item.SetName("Renamed");
    ASSERT_TRUE(item.WriteToDisk(WriteChanged));
    CPayrollEmployee employee;
    EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).First(employee);
    employee.SetTel1("(212) 555-0199");
    ASSERT_TRUE(employee.WriteToDisk(WriteChanged));

    // The item's event fails first. If that ended the marking, the employee would be left
    // unmarked.
    TrackingLines::Register(false);
    DDSendHelper::ForceMarkPayrollEntities();
    TrackingLines::Register();
    EXPECT_TRUE(CCPayItem(1).GetToSend());
    EXPECT_EQ(Marked(), 1);
}

} // namespace
