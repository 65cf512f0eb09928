// Updates from the local service, over HTTPS.
#include "app/host/channels.h"
#include "app/host/edits.h"
#include "app/host/localservice.h"
#include "app/host/wholefile.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/query.h"
#include "host/hostshell/delivery.h"
#include "host/postings/paycheck.h"
#include "host/wagecalc/installers.h"
#include "resources/messages.h"
#include "resources/texts/updateresults.h"
#include "service/fileopen.h"
#include "tests/fixture/service.h"
#include "tests/hostshell/packages.h"
#include "tests/updates/updatetest.h"
#include "updates/updatechannels.h"
#include "updates/updatepayrollinfo.h"

#include <sys/syscall.h>
#include <sys/wait.h>
#include <csignal>
#include <functional>
#include <map>

namespace {
std::int32_t flushesUntilKill = 0; // 0 = never
}

// Every step of an install ends with a flush, so replacing this function stops the process between any two steps.
extern "C" __attribute__((visibility("default"))) int fsync(int file) {
    if (flushesUntilKill > 0 && --flushesUntilKill == 0) raise(SIGKILL);
    return static_cast<int>(syscall(SYS_fsync, file));
}

namespace {

namespace fs = std::filesystem;

class Updates : public UpdateTest {
public:
    Updates() {
        channels.Trust(Folder());
        SetDataSetting("Addresses", "UpdateHost", ("localhost:" + std::to_string(service.Port())).c_str());
        desk.OnPage([](PageDriver& page) { page.Close(); });
    }

    static bool GetUpdates() {
        const bool result = UpdatePayrollInfo(false, true, false, nullptr, false) != 0;
        host::RunMessages();
        return result;
    }

    std::map<fs::path, std::string> Components() const {
        std::map<fs::path, std::string> files;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(Folder() / "Components")) {
            if (entry.is_regular_file()) files[entry.path()] = host::ReadFile(entry.path());
        }
        return files;
    }

    static std::uint32_t LastPaycheck() {
        DQEWrapper query;
        query.SetTrans(RowKind::Paychecks);
        query.SetSelect(Col::Transaction, DQE::Largest);
        return query.DoQuery().Succeeded() && query.First() ? query.GetUnsignedLong(0) : 0;
    }

    host::LocalService service{Folder() / "service"};
    host::Channels channels{service};
};

struct Listener : CNotify<CUpdatePayrollCalled> {
    void OnNotify(const CUpdatePayrollCalled*) override { ++calls; }
    std::int32_t calls = 0;
};

TEST_F(Updates, InstallsTheNewerTableAndShowsItsPage) {
    channels.PublishNewestTaxTable();
    DeliveryService::SetValue("Payroll", "LastUpdate", "2025_03_01");
    const CTaxTable* const held = CTaxTable::GetTaxTable();
    const std::string before = host::ReadFile(Folder() / "Components/Payroll/TaxTable.ini");
    Listener listener;
    desk.Answer(text::PayrollWasUpdated);
    EXPECT_TRUE(UpdatePayrollInfo(false, false, false, nullptr, false));
    host::RunMessages();

    EXPECT_EQ(held->GetVersion(), newer);
    EXPECT_EQ(listener.calls, 1);
    EXPECT_EQ(GetPPayrollDynPrefs()->GetPayrollChannelEdition(), "22451");
    EXPECT_EQ(desk.pages, std::vector<std::string>{"Components/Payroll/TaxTable22451.htm?Service=LUNDA"});
    ASSERT_FALSE(desk.steps.empty());
    EXPECT_EQ(desk.steps.front().caption, "Getting your payroll update...");
    const std::string after = host::ReadFile(Folder() / "Components/Payroll/TaxTable.ini");
    EXPECT_EQ(after.substr(after.find("[Law")), before.substr(before.find("[Law"))); // the same rates

    desk.Answer(text::PayrollIsUpToDate);
    EXPECT_TRUE(GetUpdates());
    EXPECT_EQ(desk.pages.size(), 1u);
}

TEST_F(Updates, NothingOfABadDownloadIsInstalled) {
    const std::string good = channels.PayrollPackage(newer);
    std::string changed = good;
    changed[changed.find("6.2%")] = '5';
    const std::string status = "Components\\Payroll\\PAYSTAT.DAT";
    const struct {
        const char* name;
        std::string bytes;
        const char* message;
        host::Channels::Delivery delivery = host::Channels::Delivery::Whole;
    } cases[] = {
        {"cut", good, "(error 12030)", host::Channels::Delivery::Cut},
        {"changed byte", changed, "(error 15299)"},
        {"foreign signature", Publisher().Package("Payroll", "22451", {{status, "x"}}), "(error 15299)"},
        {"older edition", channels.PayrollPackage(shipped - 1), "(error 15299)"},
        {"path outside", channels.Sign({"Payroll", "22451", {{status, "x"}, {"Components\\..\\out", "x"}}}),
         "(error 15299)"},
    };
    const auto before = Components();
    for (const auto& bad : cases) {
        SCOPED_TRACE(bad.name);
        channels.Publish("Payroll", "22451", bad.bytes, bad.delivery);
        desk.AnswerText(bad.message);
        EXPECT_FALSE(GetUpdates());
        EXPECT_TRUE(Components() == before);
        EXPECT_EQ(TableVersion(), shipped);
    }
    EXPECT_FALSE(fs::exists(Folder() / "out"));

    channels.PublishNewestTaxTable();
    desk.CancelWorkAt(0);
    desk.AnswerMessage(message::UpdateStopped, "Close");
    EXPECT_FALSE(GetUpdates());
    EXPECT_TRUE(Components() == before);

    desk.CancelWorkAt(-1);
    desk.Answer(text::PayrollWasUpdated);
    EXPECT_TRUE(GetUpdates());
    EXPECT_EQ(TableVersion(), newer);
}

TEST_F(Updates, AStagedTableThatWasChangedIsRefusedAndFetchedAgain) {
    channels.PublishNewestTaxTable();
    ASSERT_EQ(DownloadChannelInForeground("Payroll~NewFeatures"), 0);
    const fs::path staged = Folder() / "Components/Payroll/Staging/TaxTable.ini";
    const std::string genuine = host::ReadFile(staged);
    WriteFile(staged, std::string(genuine).replace(genuine.find("6.2%"), 1, "9"));
    desk.Answer(text::TaxTableNotInstalled, "Close");
    EXPECT_FALSE(UpdateTaxTableOnly(false));
    EXPECT_EQ(TableVersion(), shipped);

    desk.Answer(text::PayrollWasUpdated);
    EXPECT_TRUE(UpdatePayrollInfo(false, /*force=*/false, false, nullptr, false));
    host::RunMessages();
    EXPECT_EQ(host::ReadFile(Folder() / "Components/Payroll/TaxTable.ini"), genuine);
}

TEST_F(Updates, TheSignUpForUpdateDisksOnlyTellsTheListeners) {
    channels.PublishNewestTaxTable();
    Listener listener;
    EXPECT_TRUE(UpdatePayrollInfoLundaDisk());
    EXPECT_EQ(listener.calls, 1);
    EXPECT_EQ(TableVersion(), shipped);
}

TEST_F(Updates, AKilledInstallLeavesAWholeTableAndIsFinishedNextTime) {
    channels.PublishNewestTaxTable();
    desk.AllowBoxes();
    const auto components = Components();
    const std::string channelState = host::ReadFile(Folder() / "Channels.ini");
    std::map<std::uint32_t, std::int32_t> found; // how often each version was there after the kill
    for (std::int32_t flush = 1;; ++flush) {
        SCOPED_TRACE(flush);
        fs::remove_all(Folder() / "Components");
        for (const auto& [path, content] : components) WriteFile(path, content);
        WriteFile("Channels.ini", channelState);
        ASSERT_TRUE(LoadTaxTable());
        const pid_t child = fork();
        if (child == 0) {
            flushesUntilKill = flush;
            _exit(GetUpdates() ? 0 : 1);
        }
        int status = 0;
        ASSERT_EQ(waitpid(child, &status, 0), child);
        if (status == 0) break;
        ASSERT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL);

        ASSERT_TRUE(LoadTaxTable());
        ++found[TableVersion()];
        EXPECT_TRUE(GetUpdates());
        EXPECT_EQ(desk.boxes.back().icon, IconInformation) << desk.boxes.back().text;
        ASSERT_TRUE(LoadTaxTable());
        EXPECT_EQ(TableVersion(), newer);
        EXPECT_TRUE(DeliveryService::Pending("").empty());
    }
    EXPECT_EQ(found.size(), 2u);
    EXPECT_GT(found[shipped], 8);
    EXPECT_GT(found[newer], 0);
}

TEST_F(Updates, AnExpiredTableStopsPaychecksOfTheTaxServiceUntilItIsUpdated) {
    const std::uint32_t last = LastPaycheck();
    std::unique_ptr<CPaycheck> stored;
    ASSERT_EQ(CPaycheck::Create(last, nullptr, stored), 0);
    const DateType32 payDate = stored->GetDate();
    const auto save = [&] { return host::SaveNewPaycheck(*host::CopyPaycheck(last), host::CheckedPayDate(payDate)); };
    SetSetting(Folder() / "Components/Payroll/TaxTable.ini", "Table", "ValidUntil", "2025-02-28");
    ASSERT_TRUE(LoadTaxTable());
    desk.Answer(text::TaxTableOutOfDate, "", 3);
    EXPECT_EQ(save().outcome, host::EditOutcome::Refused);
    EXPECT_EQ(save().outcome, host::EditOutcome::Refused);
    EXPECT_EQ(LastPaycheck(), last);
    stored->SetDate(IncDate(payDate));
    EXPECT_EQ(host::SaveTransaction(*stored).outcome, host::EditOutcome::Refused);

    channels.PublishNewestTaxTable();
    desk.Answer(text::PayrollWasUpdated);
    ASSERT_TRUE(GetUpdates());
    EXPECT_TRUE(save());
    EXPECT_GT(LastPaycheck(), last);
}

TEST_F(Updates, InstallsAWaitingEFilePackageAndNewForms) {
    WriteFile("efile.package", channels.Sign({"efile", "1", {{"Components\\EFile\\a.txt", "new"}}}));
    DeliveryService::AddPending("C:\\efile.package", "efile");
    SetCatalogue("ServiceType4_3", "FeatureList", "DD,TFP,BFF");
    SetCatalogue("Feature_BFF", "Type", "Offline");
    GetInstallerScript().hasNewForms = true;
    desk.Answer(text::PayrollWasUpdated);
    EXPECT_TRUE(GetUpdates());
    EXPECT_EQ(ReadWholeFile("C:\\Components\\EFile\\a.txt"), "new");
    EXPECT_EQ(GetInstallerScript().installed, (std::vector<std::string>{"forms 0", "forms 2"}));

    GetInstallerScript().formsResult = FormsInUse;
    desk.Answer(text::TaxFormsNotInstalled, "Close");
    EXPECT_TRUE(GetUpdates());

    WriteFile("efile.package", "x");
    DeliveryService::AddPending("C:\\efile.package", "efile");
    desk.AnswerText("(error 15299)");
    EXPECT_FALSE(GetUpdates());
}

} // namespace
