#include "host/wagecalc/taxtablefile.h"

#include "host/hostbase/states.h"
#include "host/hostshell/delivery.h"
#include "host/wagecalc/installers.h"
#include "tests/hostshell/packages.h"

#include <gtest/gtest.h>

namespace {

std::string Table(const std::string& version, const std::string& law = "Rate=1.45%\n") {
    return "[Table]\nVersion=" + version + "\nValidUntil=2025-12-31\n[Law 303]\n" + law +
           "[Tracking 11]\nDescription=401(k)\n303=2\n[State Rules]\n1=NJ,NY\n[End]\nLaws=1";
}

TEST(TaxTableFile, ReadsLawsTrackingAndStateRules) {
    const auto data = ParseTaxTable(Table("7", "State=NY\nCategory=2\nQuarterlySelfAdjusting=Y\nRate=4.1%\n"
                                               "Limit=12500.5\nNeedsMisc2=Y\n"));
    ASSERT_TRUE(data);
    CTaxTable& table = CTaxTable::Fill(*data);
    const std::int32_t newYork = GetStateTypeFromString("NY");
    const TaxLaw* const law = table.GetLaw(UnemploymentTax, newYork, 0);
    ASSERT_TRUE(law);
    EXPECT_TRUE(law->selfAdjusting);
    EXPECT_TRUE(table.Ask(303, NeedsMisc2));
    EXPECT_TRUE(table.StateRule(DisabilityIsWithholdingState, newYork));
    EXPECT_EQ(table.GetTaxTrackInfo(11, 0)->AffectsLaw(303), 2);
    EXPECT_EQ(table.GetTaxTableStatus({1, 1, 2026}), 0);
    table.cc_setgiven(TaxBaseProxy::Law, 303);
    table.cc_setgiven(TaxBaseProxy::Gross, 20'000'00);
    table.cc_calcfuta();
    EXPECT_EQ(table.cc_getwages(), 12'500'50);
    EXPECT_EQ(table.cc_gettax(), 512'52);
}

TEST(TaxTableFile, RefusesWhatItCannotReadWhole) {
    for (const char* law : {"Rate=1,45%", "Rate=1.000001%", "Rate=-1%", "Limit=7000.001", "Limit=1e3", "Limt=7000",
                            "State=XX", "Present=yes", "Locality=70000", "EffectiveEnd=2025-02-30", "[Law x]"}) {
        EXPECT_FALSE(ParseTaxTable(Table("7", law + std::string("\n")))) << law;
    }
    EXPECT_FALSE(ParseTaxTable(Table("0")));
    const std::string whole = Table("7");
    for (std::size_t size = 0; size < whole.size(); ++size) EXPECT_FALSE(ParseTaxTable(whole.substr(0, size))) << size;
}

TEST(TaxTableFile, OnlyASoundSignedTableOfTheAnnouncedVersionIsInstalled) {
    const Publisher publisher;
    const ApplicationFolder folder{publisher};
    const auto deliver = [&](const std::string& table) {
        const std::string package =
            publisher.Package("Payroll", "1", {{"Components\\Payroll\\Staging\\TaxTable.ini", table}});
        ASSERT_EQ(DeliveryService::InstallPackage(folder.Write("one.package", package), "Payroll"), 0);
    };
    std::filesystem::create_directories(folder.Path() / "Components/Payroll/Staging");
    EXPECT_FALSE(LoadTaxTable());
    folder.Write("Components/Payroll/TaxTable.ini", Table("7"));
    folder.Write("Components/Payroll/PAYSTAT.DAT", "[Tax Table]\nVersion=6\n");
    ASSERT_TRUE(LoadTaxTable());
    const CTaxTable* const held = CTaxTable::GetTaxTable();
    VXPTaxComplianceInstaller installer;
    EXPECT_EQ(installer.Install(false, false), installer.Failed);
    folder.Write("Components/Payroll/Staging/TaxTable.ini", Table("6")); // from no package
    EXPECT_EQ(installer.Install(false, false), installer.Failed);
    for (const std::string& staged : {Table("8"), Table("6").substr(0, 60)}) {
        deliver(staged);
        EXPECT_EQ(installer.Install(false, false), installer.Failed);
        EXPECT_EQ(held->GetVersion(), 7u);
        EXPECT_EQ(ReadWholeFile("C:\\Components\\Payroll\\TaxTable.ini"), Table("7"));
    }
    deliver(Table("6"));
    EXPECT_EQ(installer.Install(false, false), installer.Installed);
    EXPECT_EQ(held->GetVersion(), 6u);
    EXPECT_EQ(ReadWholeFile("C:\\Components\\Payroll\\TaxTable.ini"), Table("6"));
    EXPECT_FALSE(installer.NewTaxComplianceFilesAvailable());
    EXPECT_EQ(installer.Install(false, false), installer.Installed);
}

} // namespace
