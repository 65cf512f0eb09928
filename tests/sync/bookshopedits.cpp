// What happens to paychecks at the service after the company without direct deposit has voided, changed, moved or
// deleted them.
#include "app/host/edits.h"
#include "host/companysettings/prefs.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "service/psdates.h"
#include "tests/fixture/service.h"
#include "tests/sync/bookshop.h"

#include <algorithm>
#include <set>

namespace {

using testing::IsEmpty;

enum class UploadsFor : std::uint8_t { UsageReporting, LegacyCompanies }; // what makes the company take part

class SentPaychecks : public BookshopTest, public testing::WithParamInterface<UploadsFor> {
public:
    void SetUp() override {
        Make({.employees = 6, .payDates = 53, .newest = {}});
        if (GetParam() == UploadsFor::LegacyCompanies) {
            FileSystem::SetRemoteValue({"NonDD", "LegacyEnabled"}, "1");
            SetFeatureStatus(FeatureUSAGERPT, ESG_FS_INACTIVE);
        }
        desk.AllowBoxes();
        RunUntil(HISTORICAL_PAYCHECKS_MARKED);
        ASSERT_TRUE(RunCommand());
        ASSERT_EQ(Differences(), "");
    }

    // One paycheck of this month, one from before the reporting and one of January of last year. Each call returns
    // others.
    std::vector<std::unique_ptr<CPaycheck>> OneOfEachAge() {
        std::vector<std::unique_ptr<CPaycheck>> found;
        for (const auto& [from, to] : {std::pair(DateType32(3, 1, 2025), DateType32(3, 31, 2025)),
                                       {DateType32(10, 1, 2024), DateType32(11, 30, 2024)},
                                       {DateType32(1, 1, 2024), DateType32(1, 31, 2024)}}) {
            const Numbers all = Paychecks("payrollEverSent = 1 AND isVoid = 0 AND date BETWEEN " +
                                          std::to_string(from.Raw()) + " AND " + std::to_string(to.Raw()));
            const auto record = std::ranges::find_if(all, [&](std::int64_t one) { return m_used.insert(one).second; });
            if (record == all.end()) {
                ADD_FAILURE() << "No paycheck is left";
                continue;
            }
            CPaycheck::Create(
                static_cast<std::uint32_t>(*record), std::make_unique<TXNConfirmUI>(), found.emplace_back());
        }
        return found;
    }

    // Lists the paychecks that the two sides do not have alike.
    std::string Differences() const {
        const std::int64_t oldest = PSGetLastValidServiceDate().Raw();
        std::set<std::string> file, held, differ;
        for (Statement row("SELECT printf('%d, %d-%02d-%02d, ', payrollServiceID, date >> 16, date >> 8 & 255, "
                           "date & 255) || CASE WHEN isVoid THEN 'void' ELSE -amount END FROM trans "
                           "JOIN line ON trans = trans.rec AND position = 0 WHERE view = 20 AND date >= " +
                           std::to_string(oldest));
             row.Step();) {
            file.emplace(row.Text(0));
        }
        for (const auto& one : service.Holdings(userId).paychecks) {
            held.insert(std::to_string(one.id) + ", " + one.date + ", " +
                        (one.voided ? "void" : std::to_string(one.cents * (BalFromCents(1).value))));
        }
        std::ranges::set_symmetric_difference(file, held, std::inserter(differ, differ.end()));
        std::string text;
        for (const std::string& one : differ)
            text += one + (file.contains(one) ? " in the file\n" : " at the service\n");
        return text;
    }

    void ExpectToAgreeAfterTheNextSend() {
        ASSERT_TRUE(RunCommand());
        EXPECT_EQ(Differences(), "");
        EXPECT_THAT(WaitingPaychecks(), IsEmpty());
    }

private:
    std::set<std::int64_t> m_used;
};

INSTANTIATE_TEST_SUITE_P(Reasons, SentPaychecks,
                         testing::Values(UploadsFor::UsageReporting, UploadsFor::LegacyCompanies));

} // namespace

TEST_P(SentPaychecks, AreAtTheServiceAsInTheFileAfterEveryKindOfEdit) {
    using Edit = std::function<host::EditResult(CPaycheck&)>;
    const std::pair<const char*, Edit> edits[] = {
        {"deleted", [](CPaycheck& paycheck) { return host::DeleteTransaction(paycheck); }},
        {"voided", [](CPaycheck& paycheck) { return host::VoidTransaction(paycheck); }},
        {"changed",
         [](CPaycheck& paycheck) {
             CCalcPayItem* pay = paycheck.GetPayLine(CPaycheck::hourlyLines, 0);
             if (!pay) pay = paycheck.GetPayLine(CPaycheck::salaryLines, 0);
             pay->amount = BalFromCents(1234'56);
             return host::SaveTransaction(paycheck);
         }},
        {"moved",
         [](CPaycheck& paycheck) {
             paycheck.SetDate(DateAdd(paycheck.GetDate(), 1));
             return host::SaveTransaction(paycheck);
         }},
    };
    for (const auto& [name, edit] : edits) {
        SCOPED_TRACE(name);
        for (const auto& paycheck : OneOfEachAge()) EXPECT_TRUE(edit(*paycheck));
        ExpectToAgreeAfterTheNextSend();
    }
}

TEST_P(SentPaychecks, ThoseWrittenBeforeARestartOfTheSyncArriveAfterIt) {
    const auto payOnceMore = [] {
        const auto paycheck = host::CopyPaycheck(static_cast<std::uint32_t>(Paychecks().back()));
        paycheck->SetDate(DateAdd(GetSystemDate(), 14));
        ASSERT_TRUE(host::SaveTransaction(*paycheck));
    };
    payOnceMore();
    PrefsTag& company = *GetPreferences();
    const std::string zip = company.GetLegalZip().str();
    company.SetLegalZip("");
    RunCommand(); // the company takes no part without its legal address
    EXPECT_EQ(State(), NOT_STARTED);
    company.SetLegalZip(zip);
    StopClockAt({3, 10, 2025});
    service.SetClock(Clock::Seconds());
    payOnceMore();
    RunUntil(HISTORICAL_PAYCHECKS_MARKED);
    ExpectToAgreeAfterTheNextSend();
}

TEST_P(SentPaychecks, OneThatWasNotReadyAtItsTurnArrivesOnceItIsSaved) {
    const Numbers tooOld = Paychecks("payrollEverSent = 0");
    ASSERT_GE(tooOld.size(), 2u);
    const auto last = static_cast<std::uint32_t>(Paychecks().back());
    const auto payOnceMore = [last](DateType32 date, bool isDraft) {
        auto paycheck = host::CopyPaycheck(last);
        paycheck->SetDate(date);
        paycheck->SetDraft(isDraft);
        EXPECT_TRUE(host::SaveTransaction(*paycheck));
        return paycheck;
    };
    const auto draft = payOnceMore({3, 25, 2025}, true);
    payOnceMore({4, 8, 2025}, false);
    ASSERT_TRUE(RunCommand()); // passes the draft

    draft->SetDraft(false);
    ASSERT_TRUE(host::SaveTransaction(*draft));
    PayByDeposit({tooOld[1]});
    for (const std::int64_t record : {tooOld[0], tooOld[1]}) {
        std::unique_ptr<CPaycheck> paycheck;
        ASSERT_EQ(CPaycheck::Create(static_cast<std::uint32_t>(record), nullptr, paycheck), 0);
        paycheck->SetDate({3, 10, 2025});
        ASSERT_TRUE(host::SaveTransaction(*paycheck));
    }
    ASSERT_TRUE(RunCommand());
    const Numbers sent = Paychecks("onlineState = 2");
    const auto isSent = [&](std::int64_t record) { return std::ranges::binary_search(sent, record); };
    EXPECT_TRUE(isSent(draft->GetRecNum()));
    EXPECT_TRUE(isSent(tooOld[0]));
    EXPECT_FALSE(isSent(tooOld[1]));
    if (GetParam() == UploadsFor::LegacyCompanies) { // usage reporting marks deposits too, but no upload takes them
        EXPECT_THAT(WaitingPaychecks(), IsEmpty());
    }
}
