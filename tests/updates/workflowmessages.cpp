// The workflow messages about the company, its employees, its payroll items and the code lists.
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/hostbase/states.h"
#include "host/hostbase/working.h"
#include "host/storehost/companyfile.h"
#include "host/wagecalc/employee.h"
#include "service/sessionpin.h"
#include "tests/updates/workflow.h"
#include "updates/codelists.h"
#include "updates/companymessages.h"
#include "updates/employeelist.h"

namespace {

using WorkflowMessages = WorkflowTest;

TEST_F(WorkflowMessages, ACodeListEndsAtTheFirstRowWithoutAName) {
    const IdNameRow rows[] = {{-1, "a<&"}, {7, ""}, {8, nullptr}, {9, "unused"}};
    EXPECT_EQ(SvcMsgBuildIdNameListXML(rows, "L", "I"),
              "<L><I><ID>-1</ID><Name>a&lt;&amp;</Name></I><I><ID>7</ID><Name></Name></I></L>");
    EXPECT_EQ(SvcMsgBuildIdNameListXML(rows + 2, "L", "I"), "<L></L>");
}

TEST_F(WorkflowMessages, CodeListsAreComplete) {
    const struct {
        Util::TString message;
        const char *items, *expected;
    } cases[] = {
        {SvcMsgGetFilingStatusCodeList(), "/FilingStatusCodeList/FilingStatusCode", "14 32767 DUMMY"},
        {SvcMsgGetPITypeList(), "/PayrollItemTypeList/PayrollItemType", "22 21 OVERTIME"},
        {SvcMsgGetSpecialPITypeList(), "/SpecialPayrollItemTypeList/SpecialPayrollItemType", "16 32767 DUMMY"},
        {SvcMsgGetPIDetailTypeList(), "/DetailTypeList/DetailType", "79 88 HSA Emp. (Pretax)"},
        {SvcMsgGetTTTList(), "/TaxTrackingTypeList/TaxTrackingType", "22 65 401(k) company match"},
    };
    for (const auto& [message, items, expected] : cases) {
        const std::string all = items, last = all + "[last()]";
        EXPECT_EQ(At(message, "concat(count(" + all + "), ' ', " + last + "/ID, ' ', " + last + "/Name)"), expected);
    }
}

TEST_F(WorkflowMessages, TheCategoryFollowsTypeAndTaxability) {
    const struct {
        std::int16_t type;
        const char *untaxed, *taxed;
    } cases[] = {{BonusItem, "EarningItem", "EarningItem"},
                 {AdditionItem, "AdjNetPayItem", "EarningItem"},
                 {DeductionItem, "AdjNetPayItem", "PreTaxItem"},
                 {ContributionItem, "NontaxCompanyItem", "TaxCompanyItem"},
                 {OtherTaxItem, "TaxItem", "TaxItem"},
                 {DirectDepositItem, "DDItem", "DDItem"},
                 {13, "", ""}};
    for (const auto& [type, untaxed, taxed] : cases) {
        CCPayItem item(CCPayItem::newRecord);
        item.SetPayItemType(type);
        EXPECT_EQ(SvcMsgGetPayrollItemCategory(item), untaxed);
        item.EditFields().affectedTaxes = {{1}};
        EXPECT_EQ(SvcMsgGetPayrollItemCategory(item), taxed);
    }
}

TEST_F(WorkflowMessages, TheItemListHasEveryItemOnOneLine) {
    CCPayItem item(CCPayItem::newRecord);
    item.SetName("R&D <fund>");
    item.SetPayItemType(DeductionItem);
    item.SetPayrollServiceID(-1);
    item.SetW2Tracking(3);
    item.SetDefaultAmount(BalFromCents(-123'456));
    item.SetLiabilityAccount(CAccnt::FindSpecial(PayrollLiabilities));
    item.SetIsHidden(true);
    ASSERT_TRUE(item.Save());

    const std::string message = SvcMsgGetPayrollItemList();
    EXPECT_EQ(
        At(message, "count(/PayrollItemList/PayrollItem)"), std::to_string(Number("SELECT count(*) FROM pay_item")));
    EXPECT_EQ(message.substr(message.rfind("<PayrollItem>")),
              "<PayrollItem><ListID>" + item.GetListID().str() +
                  "</ListID><Name>R&amp;D &lt;fund&gt;</Name><TaxTrackingTypeID>3</TaxTrackingTypeID>"
                  "<PayrollServiceID>-1</PayrollServiceID><PayrollItemTypeID>4</PayrollItemTypeID>"
                  "<SpecialPayrollItemTypeID>0</SpecialPayrollItemTypeID><DetailTypeID>0</DetailTypeID>"
                  "<Rate>-1234.56</Rate><VendorName></VendorName><AgencyID></AgencyID><LiabilityAccountName>" +
                  item.GetLiabilityAccount().GetName().str() +
                  "</LiabilityAccountName><ExpenseAccountName></ExpenseAccountName>"
                  "<PayrollItemCategory>AdjNetPayItem</PayrollItemCategory></PayrollItem></PayrollItemList>");
}

TEST_F(WorkflowMessages, TheCompanyMessageNestsProductAndService) {
    PrefsTag& company = *PrefGetPrefHandle();
    company.SetEmpID("1&2");
    company.SetAddressLines({"one", "", "", "", "five"});
    company.SetPrintSick(2);
    company.SetTimeFormatA(0);
    const std::string message = SvcMsgGetCoInfoXML();
    const std::string shape = Shape(message);
    EXPECT_EQ(shape.substr(0, shape.find("Feature:")),
              "Company:|Name:|Address:|Line1:|Line2:|Line3:|Line4:|Line5:|/|Country:|LegalCompanyInfo:|Name:|Addr1:|"
              "Addr2:|City:|State:|Zip:|Country:|/|EIN:|CompanyFileID:|PrintSick:|SickPrintAs:|PrintVac:|"
              "VacationPrintAs:|TimeFormat:|BankAccountListID:BankAccountName:|ProductInfo:|ProductVersion:"
              "ProductName:Stratum:Flavor:|PayrollServiceInfo:|ServiceName:PayrollServiceID:PIN:Subtype:FeatureList:|");
    EXPECT_EQ(At(message, "concat(//Line1, //Line5, //EIN, //PrintSick, //TimeFormat)"), "onefive1&2TRUEMinutes");
    EXPECT_EQ(At(message, "//CompanyFileID"), CompanyFile::Active()->Guid());
    CAccnt account;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(account);
    EXPECT_EQ(At(message, "//BankAccountListID"), account.GetListID());

    host::CloseCompany();
    const std::string closed = SvcMsgGetCoInfoXML();
    EXPECT_NE(closed.find("<CompanyFileID></CompanyFileID>"), std::string::npos);
    EXPECT_NE(closed.find("</TimeFormat>\n<ProductInfo>"), std::string::npos);
}

TEST_F(WorkflowMessages, TheCompanyMessageIsBuiltWithoutPreferences) {
    HidePreferences(true);
    EXPECT_EQ(At(SvcMsgGetCoInfoXML(), "name(/Company/*[1])"), "ProductInfo");
}

TEST_F(WorkflowMessages, TheServiceMessageListsTheCataloguesFeatures) {
    const std::string longName(500, 'x');
    SetCatalogue("ServiceType4_3", "ServiceName", longName);
    SetCatalogue("ServiceType4_3", "FeatureList", "dd,DD4V," + longName);
    SetSessionPin("a&b");
    EXPECT_EQ(SvcMsgGetPayrollServiceInfoXML(),
              "<PayrollServiceInfo>\n<ServiceName>" + longName.substr(0, 200) +
                  "</ServiceName><PayrollServiceID>100200301</PayrollServiceID><PIN>a&amp;b</PIN><Subtype>3</Subtype>"
                  "<FeatureList>\n<Feature>\n<FeatureName>dd</FeatureName><FeatureStatus>ACTIVE</FeatureStatus>"
                  "</Feature>\n<Feature>\n<FeatureName>DD4V</FeatureName><FeatureStatus>NO</FeatureStatus></Feature>\n"
                  "<Feature>\n<FeatureName>" +
                  longName +
                  "</FeatureName><FeatureStatus></FeatureStatus></Feature>\n</FeatureList>\n</PayrollServiceInfo>\n");
    SetSessionPin("");

    SetCatalogue("ServiceType4_3", "ServiceName", longName.substr(0, 199) + "é"); // half a letter would not be XML
    EXPECT_NE(SvcMsgGetPayrollServiceInfoXML().str().find("x</ServiceName>"), std::string::npos);
}

TEST_F(WorkflowMessages, LauncherOptionsComeFromTheSettings) {
    EXPECT_EQ(SvcMsgGetLauncherOptionsXML(), "<ConfigurationDetails></ConfigurationDetails>");
    const auto set = [](const char* key, const std::string& value) {
        EXPECT_TRUE(_UtilWritePrivateProfileString(
            "MessageExchange", key, value.c_str(), GetVXDataIniFileName().c_str(), __FILE__, __LINE__));
    };
    set("ShowMessageExchangeRawRequest", "0");
    set("ShowMessageExchangeRawReponse", "yes");
    set("PspEndpointOverrideUrl", "&" + std::string(257, 'x') + "é");
    set("PspNotificationPageOverrideUrl", "-off");
    EXPECT_EQ(SvcMsgGetLauncherOptionsXML(),
              "<ConfigurationDetails><ConfigurationItem name='ShowRawResponse'>true</ConfigurationItem>"
              "<ConfigurationItem name='PspEndpointOverrideUrl'>&amp;" +
                  std::string(257, 'x') + "</ConfigurationItem></ConfigurationDetails>");
}

TEST_F(WorkflowMessages, ADepositAccountIsWrittenInFull) {
    EXPECT_EQ(GetXMLDDInfo("A&B", "12", "345678", DepositToSavings),
              "<DDInfo><DirDepBankName>A&amp;B</DirDepBankName>\n<DirDepRoutingNum>12</DirDepRoutingNum>\n"
              "<DirDepAccntNum>345678</DirDepAccntNum>\n<DirDepAccntType>SAVINGS</DirDepAccntType>\n</DDInfo>");
    EXPECT_EQ(At(GetXMLDDInfo("", "", "", 3), "//DirDepAccntType"), "");
}

TEST_F(WorkflowMessages, TheEmployeeListShowsHiddenEmployeesByTheirIdsOnly) {
    CPayrollEmployee employee(CPayrollEmployee::newRecord);
    employee.SetName("Ida Brandt");
    employee.SetTaxID("000-00-1234");
    employee.SetStateLived(GetStateTypeFromString("OH"));
    employee.SetStateWorked(GetStateTypeFromString("IN"));
    employee.SetFedFilingStatus(3);
    employee.SetStateAllowances(2);
    employee.SetSickUsed({3600, 0});
    employee.SetVacationUsed({7200, 0});
    employee.SetUseDirDep(1);
    employee.SetNumDirDep(2);
    const auto newest = [&] {
        EXPECT_TRUE(employee.Save());
        const std::string message = SvcMsgGetEeListXML();
        const std::size_t begin = message.rfind("<Employee>");
        return message.substr(begin, message.rfind("</EmployeeList>\n") - begin);
    };

    const std::string ids =
        "Employee:|EmployeeID:|CreateTimeStamp:|ModTimeStamp:|ListID:|PayrollServiceID:|ListStatus:|";
    const std::string contact = "EmergName:|EmergPhone:|Relation:|/|";
    const std::string accrual = "HrsRate:|Accrued:|Limit:|Used:|IsClear:|YearBeginsOn:|AccrueAfter:|AccrualType:|/|";
    const std::string account = "DDInfo:DirDepBankName:|DirDepRoutingNum:|DirDepAccntNum:|DirDepAccntType:|/";
    const std::string withholding = "FilingStatus:|FilingStatusCode:|Extra:|Allowances:|/|";
    const std::string visible = newest();
    EXPECT_EQ(
        Shape(visible),
        ids +
            "Salutation:|Name:|FirstName:|MiddleName:|LastName:|DateOfBirth:|Address:|Line1:|Line2:|Line3:|"
            "Line4:|/|AddressStreet1:|AddressStreet2:|AddressCity:|AddressState:|AddressZip:|Email:|Phone1:|"
            "Phone2:|CellNum:|FaxNum:|PagerNum:|EmployeeEmergencyContactList:|"
            "EmployeeEmergencyContact sorting=\"0\":|" +
            contact + "EmployeeEmergencyContact sorting=\"1\":|" + contact +
            "/|SSN:|UnmaskedSSN:|EmploymentInfo:|ReleaseDate:|IsDeceased:|HireDate:|/|Sick:|" + accrual + "Vacation:|" +
            accrual +
            "PaySchedule:|Name:|PayPeriod:|EndDate:|PayPeriodDate:|IsInActive:|/|PayPeriod:|NumDirDepAcc:|"
            "DDInfoList:" +
            account + account + "WithholdingInfoList:|WithholdingInfo state=\"US\":|" + withholding +
            "WithholdingInfo state=\"OH\":|" + withholding + "/|StateWorked:|/|");
    EXPECT_EQ(At(visible, "concat(//SSN, ' ', //UnmaskedSSN, ' ', //Sick/Used, ' ', //Vacation/Used, ' ', "
                          "//*[@state='US']/FilingStatus, //*[@state='OH']/Allowances, //StateWorked)"),
              "XXX-XX-1234 000-00-1234 1:00:00 2:00:00 HEADOFHOUSE2IN");

    employee.SetUseDirDep(0);
    EXPECT_NE(newest().find("<NumDirDepAcc>2</NumDirDepAcc>\n<WithholdingInfoList>"), std::string::npos);

    employee.SetIsHidden(true);
    std::vector<WorkingShown> dialogs;
    WatchWorkingDialogs(&dialogs);
    const std::string hidden = newest();
    WatchWorkingDialogs(nullptr);
    EXPECT_EQ(Shape(hidden), ids + "/|");
    EXPECT_EQ(At(hidden, "//ListStatus"), "Hidden");
    ASSERT_EQ(dialogs.size(), 1u);
    EXPECT_EQ(dialogs[0].steps, Number("SELECT count(*) FROM employee"));
}

} // namespace
