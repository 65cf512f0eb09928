// The tax table's dates, the setup components and the copying of files.
#include "updates/taxtableinstall.h"

#include "app/host/wholefile.h"
#include "host/hostbase/files.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/lists.h"
#include "resources/texts/updateresults.h"
#include "service/validate.h"
#include "tests/fixture/service.h"
#include "tests/updates/updatetest.h"
#include "updates/copyfile.h"
#include "updates/payrollsetupinstaller.h"

#include <set>

namespace {

using Install = UpdateTest;
using Texts = std::vector<std::string>;

TEST_F(Install, TheShippedTableHasALawForEachTaxOfTheExamples) {
    EXPECT_TRUE(VexleyValidator().ValidateTaxTableVersion());
    const CTaxTable& table = *CTaxTable::GetTaxTable();
    std::set<std::int32_t> laws;
    EdListViewIter items(GetPayItemListPtr(), AllRecordsView, ShowInactive);
    CCPayItem item;
    for (items.First(item); item.IsValid(); items.Next(item)) {
        if (!item.IsTax() || item.GetTaxLaw() == otherLocalTax) continue;
        const TaxLaw* const law = table.DescribeLaw(item.GetTaxLaw());
        ASSERT_TRUE(law) << item.GetName().str();
        laws.insert(law->law);
        if (law->selfAdjusting) {
            EXPECT_TRUE(law->rate == BalAbs(item.GetDefaultAmount(GetSystemDate()))) << law->name;
        }
    }
    EXPECT_EQ(laws.size(), 10u);
}

TEST_F(Install, APaycheckDateIsCheckedAgainstTheTable) {
    TaxTableData table;
    table.validFrom = {1, 1, 2025};
    table.validUntil = {6, 30, 2025};
    table.graceUntil = {7, 31, 2025};
    CTaxTable::Fill(table);
    const struct {
        DateType32 date;
        bool taxService, strict, usable;
        TextId warning;
    } cases[] = {
        {{6, 30, 2025}, true, true, true, {}},
        {{7, 31, 2025}, true, true, true, text::TaxTableExpiresSoon},
        {{7, 31, 2025}, true, true, true, {}}, // the same date again
        {{8, 1, 2025}, true, false, false, text::TaxTableOutOfDate},
        {{8, 2, 2025}, false, true, true, text::TaxTableOutOfDate},
        {{12, 31, 2024}, false, false, true, text::PaycheckBeforeTaxTable},
        {{12, 31, 2024}, false, true, false, text::PaycheckBeforeTaxTable},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(&one - cases);
        SetFeatureStatus(FeatureTFP, one.taxService ? ESG_FS_ACTIVE : ESG_FS_INACTIVE);
        const std::size_t boxes = desk.boxes.size();
        if (one.warning) desk.Answer(one.warning);
        bool usable = !one.usable;
        MessageReturnTag answer = 0;
        EXPECT_TRUE(ValidatePaycheckDate(usable, false, one.date, answer, one.strict)); // does not use up the warning
        EXPECT_TRUE(ValidatePaycheckDate(usable, true, one.date, answer, one.strict));
        EXPECT_EQ(usable, one.usable);
        EXPECT_EQ(desk.boxes.size() - boxes, one.warning ? 1u : 0u);
    }
}

TEST_F(Install, FileGroupsAreInstalledAtTheirStage) {
    WriteFile("Components/Payroll/Staging/CPS.DAT", "[plain]\n[early]\nInstallMode=PreCPSStartup\n[first]\n"
                                                    "InstallMode=VXStartup\n[misspelt]\nInstallMode=cpsstartup\n");
    const auto installed = [](std::int32_t start) {
        GetInstallerScript() = {};
        EXPECT_TRUE(VexleyValidator().InstallCpsTaxFiles(static_cast<PayComponentStartType>(start)));
        return GetInstallerScript().installed;
    };
    EXPECT_EQ(installed(ApplicationStart), (Texts{"plain", "early", "first"}));
    EXPECT_EQ(installed(BeforeFirstComponentStart), (Texts{"plain", "early"}));
    EXPECT_EQ(installed(7), Texts());
    EXPECT_FALSE(VXCPSInstaller::hasCPSBeenStarted());
    EXPECT_EQ(installed(ComponentStart), Texts{"plain"});
    EXPECT_TRUE(VXCPSInstaller::hasCPSBeenStarted());
}

TEST_F(Install, AnUpdatedComponentDoesNotHideAFailedOne) {
    WriteFile("Components/Payroll/Staging/UPS.DAT", "[setup]\n");
    std::filesystem::create_directories(Folder() / "Components/Payroll/PATCHSTAGING/CPS.DAT"); // cannot be read
    VexleyValidator validator;
    EXPECT_TRUE(validator.InstallCpsTaxFiles(ComponentStart));
    std::filesystem::create_directories(Folder() / "Components/Payroll/Staging/CPS.DAT");
    EXPECT_FALSE(validator.InstallCpsTaxFiles(ComponentStart));
    EXPECT_EQ(validator.m_CPSValidationStatus, CPSPTE_STAT_ERROR);
}

TEST_F(Install, AScrambledCopyCanBeRestored) {
    const GlueFSSpecTag plain("C:\\plain"), scrambled("C:\\new\\folder\\scrambled"), restored("C:\\restored");
    for (const std::size_t size : {0u, 32768u, 70000u}) {
        const std::string content(size, 'x');
        WriteFile("plain", content);
        ASSERT_TRUE(DoCopyFileEx(&plain, &scrambled, CopyScrambled));
        ASSERT_TRUE(DoCopyFileEx(&scrambled, &restored, CopyScrambled));
        EXPECT_TRUE(ReadWholeFile("C:\\restored") == content) << size;
        std::filesystem::permissions(Folder() / "restored", std::filesystem::perms::owner_read);
    }
    const std::string bytes = host::ReadFile(Folder() / "new/folder/scrambled");
    EXPECT_NE(bytes.substr(0, 6), "xxxxxx");
    EXPECT_EQ(bytes.substr(32768, 6), bytes.substr(0, 6)); // the mask starts again with each block

    SetDataSetting("CopyFile", "ScrambleText", "five5");
    EXPECT_FALSE(DoCopyFileEx(&plain, &restored, CopyScrambled));
    EXPECT_EQ(std::filesystem::file_size(Folder() / "restored"), 70000u);
    constexpr std::int32_t callsBeforeTheSecondBlock = 7;
    FailFileCalls(ErrorDiskFull, 1, callsBeforeTheSecondBlock);
    EXPECT_FALSE(DoCopyFileEx(&plain, &scrambled, CopyPlain));
}

} // namespace
