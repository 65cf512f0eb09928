// The program's host duties outside its steps, and the filter on its output.
#include "app/host/host.h"
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/paydates.h"
#include "app/host/statuswatch.h"
#include "app/output.h"
#include "app/today.h"
#include "foundation/deletedlogs.h"
#include "foundation/supportmodes.h"
#include "host/commandhub/desktop.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/payloads.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/taxtable.h"
#include "host/windows/clock.h"
#include "host/windows/messagequeue.h"
#include "host/windows/paths.h"
#include "service/featurestatuschange.h"
#include "service/fsfeatures.h"
#include "service/psdates.h"
#include "service/serviceutils.h"
#include "tests/fixture/fixture.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

class OldFile : public PayrollTest, public Approve<ApproveFileOpenBeforeUpdate> {
public:
    // With one voided paycheck line in the old layout: item 7, three amounts of 1.00 in six bytes each, no date.
    void Make(std::int32_t dataVersion, const Bytes& balancing = {}) {
        CompanyFile::Create(path).SetProperty("majorVersion", "21");
        constexpr char line[26] = {7, 0, 0, 0, 0, 100, 0, 0, 0, 0, 0, 100, 0, 0, 0, 0, 0, 100};
        ASSERT_TRUE(DBRecord(1, 326, 1).Write(line, sizeof line));
        const auto size = static_cast<std::uint32_t>(balancing.size());
        ASSERT_TRUE(size == 0 || DBRecord(6, 74).Write(balancing.data(), size));
        RunSql("PRAGMA user_version = " + std::to_string(dataVersion));
        CompanyFile::Close();
    }
    void OnApprove(Util::Status&, const ApproveFileOpenBeforeUpdate& file) override {
        approved.push_back(file.GetMajorVersion());
    }

    const std::string path = Folder() / "old.company";
    std::vector<std::int32_t> approved;
};

TEST_F(OldFile, IsConvertedOnceAndNotStampedWhenThatFails) {
    Make(699);
    Refuse(StoreOperation::Write, {.table = "raw"});
    EXPECT_THROW(host::OpenCompany(path, "Rosa"), StoreError);
    for (const std::int32_t found : {699, CompanyFile::dataVersion}) {
        const host::OpenedCompany company(path, "Rosa");
        EXPECT_EQ(CompanyFile::Active()->StoredVersion(), found);
        CWendraVoidPaycheckLog voided;
        const WendraPaycheckTaxLineTag* const line = voided.First();
        ASSERT_TRUE(line);
        EXPECT_EQ(line->payItem, 7);
        EXPECT_EQ(line->wageBase.value, 100);
        EXPECT_EQ(GetPPayrollDynPrefs()->GetPAYSUP(), 1);
    }
    EXPECT_EQ(approved, (std::vector{21, 21}));
}

TEST_F(OldFile, HasItsBalancingAmountsConvertedOnce) {
    // One entry of 2024: quarter 1, payroll item 9, line 2, 2.58.
    Make(549, {1, 0, 0xE8, 7, 1, 0, 9, 0, 0, 0, 2, 0, 0, 2, 1, 0, 0, 0, 0, 0, 0, 0});
    const Bytes converted = {1, 0, 0xE8, 7, 1, 0, 0, 0, 9, 0, 0, 0, 2, 0, 0, 2, 1, 0, 0, 0, 0, 0, 0, 0};
    for (std::int32_t opened = 0; opened < 2; ++opened) {
        const host::OpenedCompany company(path, "Rosa");
        Bytes stored(DBRecord(6, 74).GetSize());
        DBRecord(6, 74).Read(stored.data(), static_cast<std::uint32_t>(stored.size()));
        EXPECT_EQ(stored, converted);
    }
}

using ServiceStatus = BakeryTest;

TEST_F(ServiceStatus, AChangeIsAnnouncedOnce) {
    example::GiveServices();
    ResetDesktopCalls();
    host::StatusWatch watch;
    watch.AnnounceChanges();
    EXPECT_TRUE(GetDesktopCalls().messagesReset.empty());
    PSOnStatusChange(FeatureDD, ESG_FS_TERMINATED, 0);
    watch.AnnounceChanges();
    watch.AnnounceChanges();
    EXPECT_EQ(GetDesktopCalls().messagesReset, std::vector<std::string>{"XSell"});
}

using Closing = BakeryTest;

TEST_F(Closing, WindowsAreClosedBeforeAndAfterTheWorkThatWaits) {
    std::int32_t runs = 0;
    SetHostCommand("vxw:waiting", [&](const CArguments&, const VXCommandMap*) {
        runs += CompanyFile::Active() && desk.windows.empty() ? 1 : 0;
        desk.windows.emplace_back();
        return 0;
    });
    desk.windows.emplace_back();
    for (std::int32_t i = 0; i < 2; ++i) ExecuteCommandDelayed(CCommandAndArgs("vxw:waiting"));
    host::CloseCompany();
    EXPECT_EQ(runs, 2);
    EXPECT_TRUE(desk.windows.empty());
}

TEST_F(Closing, WorkThatFailsKeepsNeitherTheRestNorTheFileOpen) {
    std::int32_t runs = 0;
    SetHostCommand("vxw:failing", [&](const CArguments&, const VXCommandMap*) -> std::int32_t {
        ++runs;
        throw std::runtime_error("It fails.");
    });
    for (std::int32_t i = 0; i < 2; ++i) ExecuteCommandDelayed(CCommandAndArgs("vxw:failing"));
    EXPECT_NO_THROW(host::CloseCompany());
    EXPECT_EQ(runs, 2);
    EXPECT_FALSE(CompanyFile::Active());
}

TEST_F(Closing, RestrictionsThatWereLiftedApplyAgainInTheNextCompany) {
    GetSupportModes().restrictionsSuspended = GetSupportModes().limitedRestrictionsSuspended = true;
    host::CloseCompany();
    EXPECT_FALSE(GetSupportModes().restrictionsSuspended);
    EXPECT_FALSE(GetSupportModes().limitedRestrictionsSuspended);
}

TEST_F(Closing, NoCommandOfTheLibraryOutlivesIt) {
    for (const bool running : {true, false}) {
        for (const char* name : {"vxw:workers_comp_setup", "vxw:process_payroll_usage_data"})
            EXPECT_EQ(IsKnownCommand(name), running) << name;
        host::Stop();
    }
}

using TaxTable = PayrollTest;

TEST_F(TaxTable, OfAnotherProcessIsTakenOverUnlessItIsDamaged) {
    const std::string name = "Components/Payroll/TaxTable.ini", version = "22450";
    std::string text = ReadWholeFile((Folder() / name).c_str()).value_or("");
    text.replace(text.find(version), version.size(), "224601");
    for (const std::string& written : {text, text.substr(0, text.size() / 2)}) {
        WriteFile(name, written);
        MessageQueue::Post([] {});
        host::RunMessages();
        ASSERT_TRUE(CTaxTable::GetTaxTable());
        EXPECT_EQ(CTaxTable::GetTaxTable()->GetVersion(), 224601u);
    }
}

using PayDates = BakeryTest;

TEST_F(PayDates, ANewOneIsInTimeWhenAWeekIsTooShortForTheFunding) {
    Clock::Stop(DateToDateAndTime({7, 2, 2030}, 12, 0, 0)); // July 4 is a holiday
    EXPECT_EQ(host::SoonestPayDate(), DateType32(7, 9, 2030));
    FileSystem::SetRemoteValue({"Payroll", "EnableNextDayPayroll"}, "1");
    ASSERT_TRUE(ProcessFundingModel("5D"));
    EXPECT_EQ(host::SoonestPayDate(), DateType32(7, 10, 2030));
    EXPECT_EQ(host::NextPayDate(), DateType32(7, 10, 2030));
}

TEST_F(PayDates, APayrollThatIsPaidLateMovesNoLaterOne) {
    const DateType32 next = host::NextPayDate();
    EXPECT_EQ(next, DateType32(3, 25, 2025));
    RunSql("UPDATE trans SET date = date + 3 WHERE date = (SELECT max(date) FROM trans WHERE view = 20)");
    EXPECT_EQ(host::NextPayDate(), next);
}

TEST_F(PayDates, OnlyTheNextPayrollNeedsTheDatesOfADamagedFile) {
    const DateType32 newest = host::NewestPayDate();
    for (const std::string column : {"payPeriodEnd", "date"}) {
        const auto change = [&](const char* by) {
            RunSql("UPDATE trans SET " + column + " = " + column + by +
                   " WHERE date = (SELECT max(date) FROM trans WHERE view = 20)");
        };
        change(" + (16 << 8)");                                          // its month is above 12
        EXPECT_THROW(host::NextPayDate(), std::runtime_error) << column; // an endless search before
        EXPECT_FALSE(host::IsPaidAgain(newest)) << column;               // a void asks this once it is saved
        change(" - (16 << 8)");
    }
}

// Of such a payroll the tax service would refuse the paychecks, also if those of the later quarter are void.
TEST_F(PayDates, NoPayrollIsDatedBeforeAQuarterThatIsAlreadyPaid) {
    example::GiveServices();
    RunSql("UPDATE trans SET isVoid = 1, onlineState = 2, date = (2025 << 16) | (7 << 8) | 15 "
           "WHERE date = (SELECT max(date) FROM trans WHERE view = 20)");
    EXPECT_EQ(host::SoonestPayDate(), DateType32(7, 1, 2025));
    EXPECT_EQ(host::NextPayDate(), DateType32(7, 1, 2025));
}

// It takes those of the quarters before its first year in any order.
TEST_F(PayDates, APayrollKeepsItsDateBeforeATaxServiceThatStartsNextYear) {
    const DateType32 next = host::NextPayDate();
    example::GiveServices();
    ASSERT_TRUE(GetPPayrollDynPrefs()->SetWendraDtActive(TimeOfServiceStart({1, 1, 2026})));
    RunSql("UPDATE trans SET isVoid = 1, onlineState = 2, date = (2026 << 16) | (1 << 8) | 15 "
           "WHERE date = (SELECT min(date) FROM trans WHERE view = 20)");
    EXPECT_EQ(host::NextPayDate(), next);
}

// Unique IDs contain the second in which a record was created, so two copies of a company file need different ones.
TEST_F(PayDates, StepsOfOneSetDayBeginInDifferentSeconds) {
    setenv("PAYROLL_TODAY", "2025-03-04", 1);
    std::set<std::int64_t> starts;
    constexpr std::int32_t steps = 3;
    for (std::int32_t second = 0; second < steps; ++second) {
        Clock::Stop(DateToDateAndTime({7, 2, 2030}, 23, 59, 58) + second);
        SetTodayFromEnvironment();
        EXPECT_EQ(GetSystemDate(), DateType32(3, 4, 2025));
        starts.insert(Clock::Seconds());
    }
    unsetenv("PAYROLL_TODAY");
    EXPECT_EQ(starts.size(), steps);
}

TEST(TextFilter, LetsNoControlCharacterThroughHoweverTheTextIsSplit) {
    const std::pair<std::string, std::string> cases[] = {
        {"Zoë\t5 € 🥐\r\n", "Zoë\t5 € 🥐\n"},
        {"\x1B[2J\a\b\x7F.", "�[2J���."},
        {"\xC2\x9B[\xC2\x9D.", "�[�."}, // C1 in UTF-8
        {"\x9B[\xC0\x9B.", "�[��."},    // C1 as one byte, and an overlong escape
        {"\xE2\x1B.", "��."},
    };
    for (const auto& [text, shown] : cases) {
        for (std::size_t split = 0; split <= text.size(); ++split) {
            TextFilter filter;
            const std::string first = filter.Pass(text.substr(0, split));
            EXPECT_EQ(first + filter.Pass(text.substr(split)), shown) << split;
        }
    }
}

} // namespace
