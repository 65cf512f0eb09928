// Paychecks that the user checks in a list, to have them sent or not.
#include "sync/userdirectedmarking.h"

#include "app/example/services.h"
#include "app/host/edits.h"
#include "app/host/localservice.h"
#include "app/host/sendcenter.h"
#include "foundation/supportreset.h"
#include "host/dialogkit/txlist.h"
#include "host/hostbase/working.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/paycheck.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/windows/machine.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using namespace EmployeeManagement;
using testing::ElementsAre;
using testing::IsEmpty;
using Util::Status;

// Offers the paychecks of the books as rows of a list. The tests speak of row numbers: `records`
// and `rows` are filled together, so the same index gives a paycheck's transaction in one and its
// main line in the other.
class CheckedPaychecks : public GarageTest {
public:
    CheckedPaychecks() {
        example::GiveServices();
        // The list identifies a paycheck by its line at position 0, while the queries need the
        // transaction, so both numbers are read. The order by record keeps row numbers the same in
        // each test.
        Statement all("SELECT t.rec, l.rec FROM trans t JOIN line l ON l.trans = t.rec AND position = 0 "
                      "WHERE view = 20 AND NOT isVoid ORDER BY t.rec");
        while (all.Step()) {
            records.push_back(static_cast<std::uint32_t>(all.Int(0)));
            rows.push_back({static_cast<std::int32_t>(all.Int(1)), false});
        }
    }

    FOTxlTag* Checked(std::initializer_list<std::size_t> checked) {
        m_list = FOTxlTag([&] {
            // The checks go into a copy, so those of one call do not carry over to the next. A row
            // number beyond the list throws.
            std::vector<FOTxlTag::Row> copy = rows;
            for (const std::size_t row : checked) copy.at(row).checked = true;
            return copy;
        }());
        // The pointer leads to the member, whose contents the next call replaces.
        return &m_list;
    }
    Status Mark(std::initializer_list<std::size_t> checked) {
        return UserDirectedPaycheckMarking::ProcessCheckedPaychecksForCloudUpload(Checked(checked));
    }
    Status Unmark(std::initializer_list<std::size_t> checked) {
        return UserDirectedPaycheckMarking::ProcessCheckedPaychecksForUnMarking(Checked(checked));
    }

    // Turns the line at position 1 of each given paycheck into a direct deposit, directly in the
    // store. A test can therefore do this before or after marking.
    void PayByDeposit(std::initializer_list<std::size_t> deposits) {
        for (const std::size_t row : deposits) {
            RunSql(
                "UPDATE line SET payItem = (SELECT rec FROM pay_item WHERE type = ?) WHERE trans = ? AND position = 1",
                DirectDepositItem, records[row]);
        }
    }

    // Translates a condition on trans into ascending row numbers. The condition is appended after
    // AND, so one with OR needs its own brackets. It goes by `records`, so it still works when a
    // test has changed or emptied `rows`.
    std::vector<std::size_t> RowsWhere(const std::string& condition) const {
        std::vector<std::size_t> found;
        for (std::size_t row = 0; row < records.size(); ++row) {
            if (Statement("SELECT 1 FROM trans WHERE rec = " + std::to_string(records[row]) + " AND " + condition)
                    .Step())
                found.push_back(row);
        }
        return found;
    }
    // State 1 is a paycheck waiting to be sent; after a successful send the tests expect state 2.
    std::vector<std::size_t> Marked() const { return RowsWhere("onlineState = 1"); }

    std::vector<std::uint32_t> records;
    std::vector<FOTxlTag::Row> rows;

private:
    FOTxlTag m_list;
};

TEST_F(CheckedPaychecks, AreSentAndUnmarkedOnesAreNot) {
    host::LocalService service((Folder() / "service").string());
    SetCatalogue("DirectDeposit", "DDEmpPayUrl", service.Address());
    SetConnected(true);
    desk.AllowBoxes();
    desk.OnDialog("pin", [](Values& values) {
        values["pin"] = "4711";
        return true;
    });
    EXPECT_EQ(Mark({0, 2, 4, 5}).GetCode(), Status::Done);
    // Row 1 was not marked, and unmarking it is still no error. Row 4 loses its mark, which leaves
    // 0, 2 and 5 to be sent.
    EXPECT_EQ(Unmark({1, 4}).GetCode(), Status::Done);
    ASSERT_TRUE(host::SendPayroll().sent);

    EXPECT_THAT(RowsWhere("onlineState = 2"), ElementsAre(0, 2, 5));
    // The leading 0 keeps the IN list valid when the service holds nothing.
    std::string ids = "0";
    for (const auto& held : service.Holdings(example::garageSubscription.userId).paychecks)
        ids += "," + std::to_string(held.id);
    // Compares what the service itself holds with the states in the file, so a state set without a
    // real delivery would be noticed.
    EXPECT_THAT(RowsWhere("payrollServiceID IN (" + ids + ")"), ElementsAre(0, 2, 5));

    // Once sent, a paycheck keeps its state through both marking and unmarking.
    Mark({0});
    Unmark({0});
    EXPECT_THAT(RowsWhere("onlineState = 2"), ElementsAre(0, 2, 5));
}

TEST_F(CheckedPaychecks, EveryRowAdvancesTheDialog) {
    std::vector<WorkingShown> dialogs;
    WatchWorkingDialogs(&dialogs);
    Mark({1});
    const auto count = std::ssize(rows);
    // An empty list succeeds without opening a dialog, which is why only the one from the first
    // call is expected below.
    rows.clear();
    EXPECT_EQ(Mark({}).GetCode(), Status::Done);
    // Ends the watch while the local vector still exists.
    WatchWorkingDialogs(nullptr);
    ASSERT_EQ(dialogs.size(), 1u);
    EXPECT_EQ(dialogs[0].total, count);
    // One row was checked, yet the steps equal the number of all rows, so unchecked ones advance
    // the dialog too.
    EXPECT_EQ(dialogs[0].steps, count);
}

TEST_F(CheckedPaychecks, AFailureIsReportedAndOnlyAFailedLoadEndsThePass) {
    Refuse(StoreOperation::Lock, {.table = "", .record = records[0], .lock = LockKind::Transaction});
    EXPECT_EQ(Mark({0, 1}).GetStatusMessage().str(),
              "Could not save paycheck for masterRecNum=" + std::to_string(records[0]));
    // Row 0 could not be locked, but the pass went on and marked row 1.
    EXPECT_THAT(Marked(), ElementsAre(1));

    RunSql("UPDATE trans SET isVoid = 1 WHERE rec = ?", records[2]);
    EXPECT_FALSE(Mark({2, 3}).Succeeded()); // a void cannot be marked afterwards
    EXPECT_THAT(Marked(), ElementsAre(1, 3));

    // Only the list entry is changed, so `records` still finds the real paycheck of row 5.
    rows[5].record = 999'999;
    EXPECT_THAT(Mark({4, 5, 6}).GetStatusMessage().str(), testing::StartsWith("Could not load paycheck"));
    // Row 4 was saved before the failed load and stays marked. Row 6 comes after it and is not
    // reached.
    EXPECT_THAT(Marked(), ElementsAre(1, 3, 4));
    // Ending early must still release the locks and close the dialog.
    EXPECT_THAT(HeldLocks(), IsEmpty());
    EXPECT_EQ(OpenWorkingDialogs(), 0);
}

TEST_F(CheckedPaychecks, OneThatWasSentWithoutAResponseStaysMarked) {
    Mark({0, 1});
    RunSql("UPDATE trans SET payrollEverSent = 2 WHERE rec = ?", records[0]);
    // Keeping row 0 marked counts as a success: it is passed over, while row 1 is unmarked as
    // usual.
    EXPECT_TRUE(Unmark({0, 1}).Succeeded());
    EXPECT_THAT(Marked(), ElementsAre(0));
}

TEST_F(CheckedPaychecks, ADepositThatTheServiceNeverHadIsNotMarked) {
    // Row 0 is marked before it becomes a deposit and so gets its service ID. Row 1 becomes a
    // deposit without one, and that is the only difference between them.
    Mark({0});
    PayByDeposit({0, 1});
    EXPECT_EQ(Mark({1, 2}).GetCode(), Status::Done);
    EXPECT_THAT(Marked(), ElementsAre(0, 2));
    // Takes away the mark but not the ID, so row 0 can be marked again while row 1 is still passed
    // over.
    RunSql("UPDATE trans SET onlineState = 0 WHERE rec = ?", records[0]);
    EXPECT_EQ(Mark({0, 1}).GetCode(), Status::Done); // the first one has an ID
    EXPECT_THAT(Marked(), ElementsAre(0, 2));
}

// Nobody would pay the deposit, or the taxes.
TEST_F(CheckedPaychecks, OneThatTheServiceHasStillToPayIsNotUnmarked) {
    // Row 0 is held by its deposit, row 1 by onService together with the active tax feature, and
    // row 2 by nothing, so only row 2 loses its mark.
    Mark({0, 1, 2});
    PayByDeposit({0});
    RunSql("UPDATE trans SET onService = 1 WHERE rec = ?", records[1]);
    SetServiceKey("4MILL-7781-20", 3);
    SetFeatureStatus(FeatureTFP);
    EXPECT_EQ(Unmark({0, 1, 2}).GetCode(), Status::Done);
    EXPECT_THAT(Marked(), ElementsAre(0, 1));
    // With the feature terminated nothing holds row 1 any longer, but the deposit in row 0 does
    // not depend on the feature.
    SetFeatureStatus(FeatureTFP, ESG_FS_TERMINATED);
    Unmark({0, 1});
    EXPECT_THAT(Marked(), ElementsAre(0));
}

// A modification pays nothing, and the service refuses one of a paycheck that it does not have.
TEST_F(CheckedPaychecks, AfterASupportResetOnlyOneThatTheServiceMayHaveIsAModification) {
    desk.AllowBoxes();
    Mark({0});
    SetOnlinePayrollServiceInfoReset(true);
    Mark({0, 1});
    // Row 0 was already marked before the reset and is left as it was. Row 1 is first marked after
    // it and becomes a modification.
    EXPECT_THAT(RowsWhere("payrollEverSent = 1"), ElementsAre(1));

    // The reset is still set here. A new paycheck must go out as never sent, whether it is saved
    // directly or was stored as a draft first.
    for (const bool wasPending : {false, true}) {
        const auto paycheck = host::CopyPaycheck(records.back());
        paycheck->SetDate({3, 25, 2025});
        if (wasPending) {
            paycheck->SetDraft(true);
            ASSERT_TRUE(host::SaveTransaction(*paycheck));
            paycheck->SetDraft(false);
        }
        // The first round saves the paycheck as new and the second saves it again while it waits,
        // which must not make it a modification either.
        for (const char* const state : {"new", "waiting"}) {
            EXPECT_TRUE(host::SaveTransaction(*paycheck));
            EXPECT_EQ(paycheck->GetOnlineState(), ONLINE_TO_SEND) << state;
            EXPECT_EQ(paycheck->GetPayrollEverSent(), NeverSent) << state;
        }
    }
}

TEST_F(PayrollTest, ThePaystubUploadThreshold) {
    EXPECT_FALSE(CreatePaystubUploadThreshold().IsThresholdExceeded(2500));
    EXPECT_TRUE(CreatePaystubUploadThreshold().IsThresholdExceeded(2501));
    // A configured value of 0 falls back to 2500. The limit itself does not exceed: 2500 passes
    // and 2501 does not.
    EXPECT_EQ(PaystubUploadThreshold(true, 0).GetThreshold(), 2500u);
    EXPECT_TRUE(PaystubUploadThreshold(true, 1).IsThresholdExceeded(2));
    // With false as the first argument, even 2 against a limit of 1 is not reported.
    EXPECT_FALSE(PaystubUploadThreshold(false, 1).IsThresholdExceeded(2));
}

} // namespace
