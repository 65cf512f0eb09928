#include "mapping/predownload.h"

#include "exchange/psqueue.h"
#include "foundation/deletedlogs.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/hostbase/query.h"
#include "host/hostshell/application.h"
#include "host/ledgerentries/ledgerentries.h"
#include "host/ofxmodel/objects.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "mapping/namedictionaries.h"
#include "mapping/pscpempdownload.h"
#include "resources/forms.h"
#include "sync/psmanage.h"
#include "tests/fixture/fixture.h"

namespace {

class PreDownload : public BakeryTest {
public:
    PreDownload() { VXPayOFXMapReset(); }
    static std::string Special(std::int16_t kind) { return CAccnt::FindSpecial(kind).GetQualifiedName().str(); }
};

// The service reserves two account names. Where they refer to the company's special accounts, they are replaced.
TEST_F(PreDownload, ReservedAccountNamesAreReplaced) {
    for (const std::int16_t kind : {PayrollExpenses, ServiceCustomerAsset}) { // the user has renamed them
        CAccnt account = CAccnt::FindSpecial(kind);
        ASSERT_TRUE(account.IsValid());
        account.SetName("Our " + account.GetName().str());
        ASSERT_TRUE(account.WriteToDisk(WriteChanged));
    }
    const std::string expenses = "Payroll Expenses", asset = "Payroll Service Customer Asset";
    const struct {
        OETagID element;
        std::int32_t type;
        bool onService;
        std::string own, first, second; // the expected names afterwards
    } cases[] = {
        {OE_ID_HALVPS_PAYROLLTX, OELiabilityCheckTx, true, "Checking", Special(PayrollExpenses),
         Special(ServiceCustomerAsset)},
        {OE_ID_HALVPS_PAYROLLTXMOD, OELiabilityCheckTx, true, asset, expenses, Special(ServiceCustomerAsset)},
        {OE_ID_HALVPS_PAYROLLTX, OELiabilityCheckTx, false, asset, expenses, asset},
        {OE_ID_HALVPS_PAYROLLTX, OETransferTx, false, Special(ServiceCustomerAsset), expenses, asset},
    };
    desk.OnForm(form::ChooseAccount::Id,
                [](FormDriver& form) { form.Press(FormButton::Cancel); }); // unreplaced names match no account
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

// All names in a modified paycheck are resolved before it is applied.
TEST_F(PreDownload, TheNamesInAPaycheckAreResolved) {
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
    OEPayrollRs response;
    response.AppendPayCheckMod(paycheck);
    EXPECT_TRUE(CPreDownloadDataManager().ProcessOfxPayrollRs(&response));
    const OfxNameDictionaries& found = GetOfxNameDictionaries();
    EXPECT_NE(found.accounts.LookUp("Checking"), 0);
    EXPECT_NE(found.classes.LookUp("Shop"), 0);
    EXPECT_EQ(found.names.LookUp("Town Hall:Wedding"), job.GetRecNum());
    EXPECT_EQ(found.items.LookUp("Baking"), item.GetRecNum());
    EXPECT_EQ(found.workersCompCodes.LookUp("8810"), code.GetRecNum());
}

// --- what has changed at the service

class PreUpdate : public PreDownload {
public:
    PreUpdate() { COfxPayrollQueue::CreateQueue(DefaultTransfer); }
    ~PreUpdate() override { COfxPayrollQueue::DeleteQueue(); }

    OEEmployeeMod& AddEmployee(const char* id, const char* name) {
        auto* const employee = new OEEmployeeMod;
        if (id) employee->SetEmployeeID(id);
        employee->SetEmployeeName(name);
        data.AppendEmployeeMod(employee);
        return *employee;
    }
    bool Process() { return CPreDownloadDataManager().ProcessOfxPayrollUpdateData(&data); }

    OEPayrollUpdateData data;
};

TEST_F(PreUpdate, AnEmployeesNameMustBeFree) {
    CPayrollEmployee employee;
    EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).First(employee);
    employee.SetPayrollServiceID(5);
    ASSERT_TRUE(employee.WriteToDisk(WriteChanged));
    const std::string name = employee.GetName().str();
    CName vendor(CAbstractEdListElement::newRecord);
    ASSERT_TRUE(vendor.SaveQualifiedName("Town Mill", VendorName));
    const struct {
        const char *id, *name, *message;
        bool accepted;
    } cases[] = {{"5", name.c_str(), "", true}, // the same employee
                 {"70", name.c_str(), "another employee", false},
                 {"5", "Town Mill", "a vendor", false},
                 {"70", "Somebody New", "", true},
                 {"5", "", "", true}, // the name doesn't change
                 {"70", "", "", false},
                 {nullptr, "Somebody New", "", false}};
    for (const auto& one : cases) {
        SCOPED_TRACE(std::string(one.id ? one.id : "no ID") + " " + one.name);
        OEEmployeeMod& change = AddEmployee(one.id, one.name);
        if (*one.message) desk.AnswerText(one.message);
        EXPECT_EQ(CPreDownloadDataManager().ProcessOfxEmployeeMod(&change, &data), one.accepted);
    }
    FailQuery(QueryFailure::Fails); // the employee would be mistaken for a new one
    EXPECT_FALSE(CPreDownloadDataManager().ProcessOfxEmployeeMod(&AddEmployee("5", "Somebody New"), &data));
    data.AppendEmployeeDelID("5"); // frees the name, unless the employee has transactions and therefore stays
    desk.AnswerText("another employee");
    EXPECT_FALSE(CPreDownloadDataManager().ProcessOfxEmployeeMod(&AddEmployee("70", name.c_str()), &data));
    Statement("DELETE FROM line").Step();
    EXPECT_TRUE(CPreDownloadDataManager().ProcessOfxEmployeeMod(&AddEmployee("70", name.c_str()), &data));
}

// A customer has the employee's first and last name, and the service doesn't know yet under which name it is listed.
TEST_F(PreUpdate, AnEmployeeListedUnderAnotherNameKeepsIt) {
    CPayrollEmployee employee;
    EdListViewIter(GetNameListPtr(), EmployeeView, ShowInactive).First(employee);
    const std::string first = employee.GetFirst(), last = employee.GetLast(), shared = employee.GetName();
    employee.SetPayrollServiceID(5);
    employee.SetName(shared + " (baker)");
    ASSERT_TRUE(employee.WriteToDisk(WriteChanged));
    CName customer(CAbstractEdListElement::newRecord);
    ASSERT_TRUE(customer.SaveQualifiedName(shared, CustomerName));
    const auto apply = [](OEEmployeeMod& change) {
        bool created = false;
        const auto stored = OfxEmployeeModToVXPayrollEmployee(&change, nullptr, nullptr, created, false);
        return stored ? stored->GetName().str() : "";
    };
    OEEmployeeMod& nameOnly = AddEmployee("5", shared.c_str());
    OEEmployeeMod& moved = AddEmployee("5", shared.c_str());
    moved.SetAddrInfo(new OEAddrInfo);
    moved.GetAddrInfo()->SetFirst(first);
    moved.GetAddrInfo()->SetLast(last);
    moved.GetAddrInfo()->SetCity("Springdale");
    for (OEEmployeeMod* const change : {&nameOnly, &moved}) {
        EXPECT_TRUE(CPreDownloadDataManager().ProcessOfxEmployeeMod(change, &data));
        EXPECT_EQ(apply(*change), shared + " (baker)");
    }
    moved.GetAddrInfo()->SetLast("Marsh");
    EXPECT_TRUE(CPreDownloadDataManager().ProcessOfxEmployeeMod(&moved, &data));
    EXPECT_EQ(apply(moved), first + " Marsh");
}

TEST_F(PreUpdate, CompanyWideChangesNeedSingleUserMode) {
    PrefGetPrefHandle()->SetUseClasses(0);
    PrefsWriteAll(PrefGroupCompany);
    auto* const payroll = new OEPayroll;
    payroll->SetClass("Shop");
    AddEmployee("70", "Somebody New").SetPayroll(payroll);
    GetApplicationState().multiUser = true;
    EXPECT_FALSE(Process());
    EXPECT_EQ(GetOfxNameDictionaries().classes.LookUp("Shop"), 0); // nothing was looked up
    std::uint8_t& skipEmployees = GetActivePayrollServiceManager()->m_bSkipEmployees;
    skipEmployees = 1;
    EXPECT_TRUE(Process());
    GetApplicationState().multiUser = false;
    EXPECT_TRUE(Process());
    EXPECT_EQ(PrefGetPrefHandle()->GetUseClasses(), 0); // the company doesn't take the class
    skipEmployees = 0;
    EXPECT_TRUE(Process());
    EXPECT_NE(GetOfxNameDictionaries().classes.LookUp("Shop"), 0);
    EXPECT_EQ(PrefGetPrefHandle()->GetUseClasses(), 1);

    GetApplicationState().multiUser = true;
    EXPECT_TRUE(Process());
}

// The company's own deletions come back after a lost response.
TEST_F(PreUpdate, ADeletionNeedsSingleUserModeUnlessItIsTheCompanysOwn) {
    CWendraDeletedItemsLog log;
    ASSERT_TRUE(log.AppendPayItem(900) && log.AppendEmp(901));
    const auto refuses = [](const char* item, const char* employee) {
        OEPayrollUpdateData deletions;
        if (item) deletions.AppendPayrollItemDelID(item);
        if (employee) deletions.AppendEmployeeDelID(employee);
        return !CPreDownloadDataManager().ProcessOfxPayrollUpdateData(&deletions);
    };
    GetApplicationState().multiUser = true;
    EXPECT_FALSE(refuses("900", "901"));
    EXPECT_TRUE(refuses("901", nullptr)); // the file has no such item
    EXPECT_TRUE(refuses(nullptr, "900"));
    GetApplicationState().multiUser = false;
    EXPECT_FALSE(refuses("901", "900"));
}

TEST_F(PreUpdate, CompanyInformationNeedsSingleUserModeAlsoIfItIsNotApplied) {
    auto* const company = new OECompanyInfoMod;
    company->SetLegalName("Millbrook Bread LLC");
    company->SetPayrollAccountName("An account that nobody has"); // its form would fail the test
    data.SetCompanyInfoMod(company);
    EXPECT_TRUE(Process()); // without a token it is skipped
    GetApplicationState().multiUser = true;
    EXPECT_FALSE(Process());
    GetActivePayrollServiceManager()->m_bSkipCompanyInfo = 1;
    EXPECT_TRUE(Process());
}

TEST_F(PreUpdate, AgenciesAndAccountsOfPayrollItemsAreResolved) {
    CName agency(CAbstractEdListElement::newRecord);
    ASSERT_TRUE(agency.SaveQualifiedName("Pension Fund", VendorName));
    const auto add = [this](const char* id, const std::string& liability) {
        auto* const deduction = new OEDeductionItem;
        deduction->SetLiabilityAgency("Pension Fund");
        deduction->SetLiabilityAccount(liability);
        auto* const item = new OEPayrollItemMod;
        item->SetPayrollItemID(id);
        item->SetDeductionItem(deduction);
        data.AppendPayrollItemMod(item);
    };
    add("7", Special(PayrollLiabilities));
    add("8", "An account that nobody has");
    data.AppendPayrollItemDelID("8"); // a deleted item needs no account
    EXPECT_TRUE(Process());
    EXPECT_EQ(GetOfxNameDictionaries().names.LookUp("Pension Fund"), agency.GetRecNum());
    EXPECT_NE(GetOfxNameDictionaries().accounts.LookUp(Special(PayrollLiabilities)), 0);
}

} // namespace
