#include "include/mapping/predownload.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/ledgerentries/ledgerentries.h"
#include "host/ofxmodel/objects.h"
#include "include/mapping/namedictionaries.h"
#include "tests/fixture/fixture.h"

#include <vector>

namespace {

class PreDownload : public BakeryTest {
public:
    PreDownload() { VXPayOFXMapReset(); }
    static std::string Special(std::int16_t kind) { return CAccnt::FindSpecial(kind).GetQualifiedName().str(); }
};

// Two names of accounts belong to the service. Where it means the company's own ones, those take their place.
TEST_F(PreDownload, ReservedNamesOfAccounts) {
    for (const std::int16_t kind : {PayrollExpenses, ServiceCustomerAsset}) { // the user has named them otherwise
        CAccnt account = CAccnt::FindSpecial(kind);
        ASSERT_TRUE(account.IsValid());
        account.SetName("Our " + account.GetName().str());
        ASSERT_TRUE(account.WriteToDisk(2));
    }
    const std::string expenses = "Payroll Expenses", asset = "Payroll Service Customer Asset";
    const struct {
        OETagID element;
        std::int32_t type;
        bool onService;
        std::string own, first, second; // what the names have become
    } cases[] = {
        {OE_ID_HALVPS_PAYROLLTX, 3, true, "Checking", Special(PayrollExpenses), Special(ServiceCustomerAsset)},
        {OE_ID_HALVPS_PAYROLLTXMOD, 3, true, asset, expenses, Special(ServiceCustomerAsset)},
        {OE_ID_HALVPS_PAYROLLTX, 3, false, asset, expenses, asset},
        {OE_ID_HALVPS_PAYROLLTX, 7, false, Special(ServiceCustomerAsset), expenses, asset},
    };
    desk.OnForm(32100, [](FormDriver& form) { form.Press(52); }); // nobody knows those that stay
    for (const auto& one : cases) {
        SCOPED_TRACE(std::to_string(one.element) + ", type " + std::to_string(one.type));
        OEPayrollTx transaction;
        transaction.SetType(one.element);
        transaction.SetPayrollTxType(static_cast<OEPayrollTxType>(one.type));
        transaction.SetOnService(one.onService);
        transaction.SetAccountName(asset);
        CPreDownloadDataManager names;
        EXPECT_TRUE(names.ProcessOfxPayrollTx(&transaction));
        EXPECT_EQ(transaction.GetAccountName(), one.own.c_str());
        for (const auto& [name, becomes] : {std::pair(expenses, one.first), std::pair(asset, one.second)}) {
            OETxLine line;
            line.SetAccountName(name);
            EXPECT_TRUE(names.ProcessOfxTxLine(&line, &transaction));
            EXPECT_EQ(line.GetAccountName(), becomes.c_str());
        }
    }
}

// Everything that a changed paycheck names is found before it is applied.
TEST_F(PreDownload, NamesOfAPaycheck) {
    CItem item(CAbstractEdListElement::newRecord);
    ASSERT_TRUE(item.SaveQualifiedName("Baking", 0));
    CWorkersCompCode code(CAbstractEdListElement::newRecord);
    ASSERT_TRUE(code.SaveQualifiedName("8810", 0));
    CName job(CAbstractEdListElement::newRecord);
    ASSERT_TRUE(job.SaveQualifiedName("Town Hall:Wedding", CustomerName));
    auto* const paycheck = new OEPayCheckMod;
    paycheck->SetAccountName("Checking");
    paycheck->SetClass("Shop");
    auto* const line = new OEHourlyWageLine;
    line->SetJobName("Town Hall:Wedding");
    line->SetServiceItem("Baking");
    line->SetWCCodeName("8810");
    paycheck->AppendHourlyWageLine(line);
    OEPayrollRs answer;
    answer.AppendPayCheckMod(paycheck);
    EXPECT_TRUE(CPreDownloadDataManager().ProcessOfxPayrollRs(&answer));
    const OfxNameDictionaries& found = GetOfxNameDictionaries();
    EXPECT_NE(found.accounts.LookUp("Checking"), 0);
    EXPECT_NE(found.classes.LookUp("Shop"), 0);
    EXPECT_EQ(found.names.LookUp("Town Hall:Wedding"), job.GetRecNum());
    EXPECT_EQ(found.items.LookUp("Baking"), item.GetRecNum());
    EXPECT_EQ(found.workersCompCodes.LookUp("8810"), code.GetRecNum());
}

} // namespace
