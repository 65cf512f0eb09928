// The report of a payroll update.
#include "app/example/services.h"
#include "exchange/formatterfactory.h"
#include "exchange/onlinesendmanager.h"
#include "exchange/payrollupdateresponsesummary.h"
#include "exchange/psqueue.h"
#include "exchange/summarytextformatter.h"
#include "host/journalengine/targtype.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/objects.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "service/psidqueries.h"
#include "service/putils.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using enum COnlineSendManager::ItemType;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

OEPayrollAmount Cents(std::int64_t cents) { return VXBalTypeToOfxPayrollAmount(BalFromCents(cents)); }

class UpdateReport : public BakeryTest {
protected:
    UpdateReport() { example::GiveServices(); }
    ~UpdateReport() override { COfxPayrollQueue::DeleteQueue(); }

    CWendraDataFormatter& Formatter() {
        summary->SetResponse(&data, &response);
        return *GetFormatterFor(summary);
    }
    std::string Line(std::int32_t item, std::int32_t index = 0) { return Formatter().GetResponseSummary(item, index); }
    std::string Detail(std::int32_t item, std::int32_t index = 0) { return Formatter().GetResponseDetail(item, index); }

    OEPayrollItemMod& AddItem(std::int32_t id) {
        auto* const item = new OEPayrollItemMod;
        data.AppendPayrollItemMod(item);
        item->SetPayrollItemID(std::to_string(id));
        return *item;
    }
    OEEmployeeMod& AddEmployee(const char* id) {
        auto* const employee = new OEEmployeeMod;
        data.AppendEmployeeMod(employee);
        employee->SetEmployeeID(id);
        return *employee;
    }
    OEPayCheckMod& AddPaycheck(const char* id, const char* name) {
        auto* const paycheck = new OEPayCheckMod;
        data.AppendPayCheckMod(paycheck);
        paycheck->SetPayCheckID(id);
        paycheck->SetDateTx(VXDateToOfxPayrollDateTime({6, 5, 2026}));
        paycheck->SetEmployeeName(name);
        paycheck->SetAmount(Cents(100'25));
        return *paycheck;
    }
    OEPayrollTxMod& AddTransaction(OEPayrollTxType type) {
        auto* const transaction = new OEPayrollTxMod;
        data.AppendPayrollTxMod(transaction);
        transaction->SetPayrollTxType(type);
        transaction->SetDateTx(VXDateToOfxPayrollDateTime({6, 19, 2026}));
        transaction->SetAmount(Cents(70'00));
        return *transaction;
    }

    OEPayrollUpdateData data;
    OEPayrollUpdateRs response;
    std::shared_ptr<CPayrollUpdateResponseSummary> summary = std::make_shared<CPayrollUpdateResponseSummary>();
};

TEST_F(UpdateReport, ListsEveryKindOfChange) {
    EXPECT_EQ(Line(PayrollUpdate), "");
    AddItem(1).SetPayrollItemName("[~ Tips");
    AddItem(2);
    data.AppendPayrollItemDelID("3");
    AddEmployee("900").SetEmployeeName("New Person");
    AddEmployee("1");
    AddEmployee("901"); // neither named nor known
    data.AppendEmployeeDelID("4"), data.AppendEmployeeDelID("5");
    ASSERT_NE(PayCheckTargFromID(1), 0u);
    OEPayCheckMod& paycheck = AddPaycheck("1", "A name that is longer than its column");
    paycheck.SetPayCheckInfo(new OEPayCheckInfo);
    paycheck.GetPayCheckInfo()->SetCheckNumber("1042");
    paycheck.AppendDirectDepositLine(new OEDirectDepositLine);
    paycheck.GetDirectDepositLine(0)->SetAmount(Cents(-900'00));
    AddPaycheck("1", ofx::NoValue);
    OEPayrollTxMod& payment = AddTransaction(OELiabilityCheckTx);
    payment.SetRefrenceNumber("EFT"), payment.SetName("Treasury");
    AddTransaction(OEDirectDepositTx); // has a notice of its own
    data.AppendPayrollTxDelID("6");
    data.SetCompanyInfoMod(new OECompanyInfoMod);

    CPayrollEmployee known;
    VXWendraEmpIDToEmp(known, 1);
    EXPECT_EQ(Line(PayrollUpdate),
              "2 payroll item changes, 1 deleted payroll item, 3 employee changes, 2 deleted employees, "
              "3 new or modified transactions, 1 deleted transaction, Company information changed...");
    EXPECT_EQ(Detail(PayrollUpdate),
              "Recovered payroll items:\n Tips\n\n1 deleted payroll item\n\n"
              "Recovered employee entries:\nNew Person\n" +
                  known.GetName().str() +
                  "\n\n2 deleted employees\n\n"
                  "Recovered paychecks and their modifications:\n"
                  "   06/05/2026  1042      A name that is longer t. 1000.25\n"
                  "   06/05/2026  YTD                              . 100.25\n\n"
                  "New or recovered liability payments and adjustments:\n"
                  "   06/19/2026  EFT       Treasury               . 70.00\n\n"
                  "1 deleted transaction\n\nCompany information changed");
    EXPECT_EQ(Line(PayrollUpdate, 1), "") << "the caller asks until there is no text";

    CWendraDataFormatter& formatter = Formatter();
    summary->ForgetResponse();
    EXPECT_EQ(formatter.GetResponseSummary(PayrollUpdate, 0) + formatter.GetResponseDetail(PayrollUpdate, 0), "");
}

TEST_F(UpdateReport, ADirectDepositCompanyIsToldOfPaychecksThatItLacks) {
    COfxPayrollQueue::CreateQueue(DirectDepositTransfer);
    AddPaycheck("1", "Known");
    AddPaycheck("4294967297", "Unknown"); // not paycheck 1
    EXPECT_EQ(Line(PayrollUpdate), "1 new or modified transaction, 1 unrecoverable transaction...");
    EXPECT_THAT(Detail(PayrollUpdate),
                StartsWith("Recovered paychecks and their modifications:\n"
                           "   06/05/2026  YTD       Known                  . 100.25\n\n"
                           "Unrecorded paychecks and/or paycheck modifications:\n"
                           "   06/05/2026  YTD       Unknown                  100.25\n\n"
                           "These paycheck transactions have been processed by the payroll\n"));
}

TEST_F(UpdateReport, OnlyPaychecksThatTheCompanyUploadsMustBeDeletedAtTheServiceFirst) {
    COfxPayrollQueue::CreateQueue(DirectDepositTransfer);
    AddPaycheck("900", "Unknown");
    const struct {
        std::int32_t taxService, cloud;
        bool toDelete, toRecreate;
    } cases[] = {{ESG_FS_ACTIVE, ESG_FS_INACTIVE, false, true},
                 {ESG_FS_ACTIVE, ESG_FS_ACTIVE, true, true},
                 {ESG_FS_INACTIVE, ESG_FS_ACTIVE, true, false},
                 {ESG_FS_INACTIVE, ESG_FS_INACTIVE, false, true}};
    SetFeatureStatus(FeatureDD, ESG_FS_INACTIVE);
    for (const auto& one : cases) {
        SCOPED_TRACE(std::to_string(one.taxService) + ", cloud " + std::to_string(one.cloud));
        SetFeatureStatus(FeatureTFP, one.taxService);
        SetFeatureStatus(FeatureCLOUD2, one.cloud);
        const auto advises = [advice = Detail(PayrollUpdate)](const char* text) {
            return advice.find(text) != std::string::npos;
        };
        EXPECT_EQ(advises("have these paychecks deleted there"), one.toDelete);
        EXPECT_EQ(advises("DO NOT mark them for Direct Deposit"), one.toRecreate);
    }
}

// The company has enrolled again since that backup, so the service has the paycheck under another ID.
TEST_F(UpdateReport, ABackupIsToldOfAVoidThatTheServiceHasUnderANewID) {
    COfxPayrollQueue::CreateQueue(DirectDepositTransfer);
    RunSql("UPDATE trans SET payrollEverSent = ?", EverSent);
    TargType sent;
    ASSERT_TRUE(sent.Read(PayCheckTargFromID(1)));
    OEPayCheckMod& paycheck = AddPaycheck("900", "Known");
    paycheck.SetVXUniqueID(AssembleUniqueID(sent.GetMasterRecNum(), sent.Head().timeStamp).str());
    EXPECT_THAT(Detail(PayrollUpdate), StartsWith("Recovered paychecks and their modifications:\n"));
    paycheck.SetVoid(true);
    EXPECT_THAT(Detail(PayrollUpdate), StartsWith("Unrecorded voids:\n"));
}

TEST_F(UpdateReport, HistoryThatOnlyAnotherCopyHasUploadedIsNotMissing) {
    COfxPayrollQueue::CreateQueue(DirectDepositTransfer);
    TargType own;
    ASSERT_TRUE(own.Read(PayCheckTargFromID(1)));
    AddPaycheck("900", "Known").SetVXUniqueID(AssembleUniqueID(own.GetMasterRecNum(), own.Head().timeStamp).str());
    RunSql("UPDATE trans SET payrollEverSent = ?, onlineState = ?", NeverSent, ONLINE_NOT_TO_SEND);
    EXPECT_THAT(Detail(PayrollUpdate), StartsWith("Recovered paychecks and their modifications:\n"));
    RunSql("UPDATE trans SET onlineState = ?", ONLINE_TO_SEND);
    EXPECT_THAT(Detail(PayrollUpdate), StartsWith("Unrecorded paychecks and/or paycheck modifications:\n"));
}

TEST_F(UpdateReport, EachReturnedDepositHasANotice) {
    OEPayrollTxMod& returned = AddTransaction(OEDirectDepositTx);
    returned.SetEmployeeName("Ann %1 %s");
    returned.SetDatePayPeriodEnd(VXDateToOfxPayrollDateTime({6, 12, 2026}));
    returned.SetMemo(std::string(30, 'a') + " " + std::string(45, 'b') + " c");
    AddTransaction(OELiabilityCheckTx);
    OEPayrollTxMod& credit = AddTransaction(OEOtherDirectDepositTx);
    credit.AppendTxLine(new OETxLine);
    credit.GetTxLine(0)->SetMemo(std::string(100'000, 'm'));

    EXPECT_EQ(Line(DirectDepositTxs, 0), "A direct deposit was returned...");
    EXPECT_THAT(Detail(DirectDepositTxs, 0),
                HasSubstr("\n\nEmployee: Ann %1 %s\nAmount: 70.00\nPay period end: 06/12/2026\nDate: 06/19/2026\n"
                          "Reason: " +
                          std::string(30, 'a') + "\n   " + std::string(45, 'b') + " c\n\nWhat to do"));
    EXPECT_THAT(Detail(DirectDepositTxs, 0), EndsWith("The deposit was entered in your register.\n"));
    EXPECT_EQ(Line(DirectDepositTxs, 1), "A payroll credit was received...");
    EXPECT_THAT(Detail(DirectDepositTxs, 1),
                HasSubstr("Pay period end: Not available\nDate: 06/19/2026\nNote: " + std::string(1000, 'm') + "\n"));
    for (const std::int32_t index : {-1, 2})
        EXPECT_EQ(Line(DirectDepositTxs, index) + Detail(DirectDepositTxs, index), "");
}

TEST_F(UpdateReport, ChangedTaxRatesAreListedByName) {
    StopClockAt({6, 5, 2026});
    TaxTableData table;
    TaxLaw& law = table.laws.emplace_back();
    law.law = MedicareCompanyLaw;
    law.quarterlySelfAdjusting = true;
    CTaxTable::Fill(table);
    CCPayItem quarterly = CCPayItem().FindSpecialPayItem(MedicareCompany);
    const auto percent = [](std::int64_t whole) { return QntyCreate(true, whole, 50000, true); };
    quarterly.SetQuarterlyTaxRates(2026, {percent(1), percent(2), percent(3), BalType()}); // the last is the default
    ASSERT_TRUE(quarterly.Save());
    CCPayItem withheld = CCPayItem().FindSpecialPayItem(SocialSecurityEmployee);
    withheld.SetDefaultAmount(-percent(6));
    withheld.AddHistoricalRate(-percent(5), {6, 30, 2026});
    ASSERT_TRUE(withheld.Save());

    const auto addTax = [&](std::int32_t id, bool changed) {
        auto* const tax = new OETaxItem;
        AddItem(id).SetTaxItem(tax);
        if (changed) tax->SetTaxRateChanged(true);
    };
    const auto idOf = [](SpecialPayItem tax) { return CCPayItem().FindSpecialPayItem(tax).GetPayrollServiceID(); };
    addTax(idOf(SocialSecurityCompany), false);
    addTax(900, true); // the company does not have it
    addTax(idOf(MedicareEmployee), true);
    data.AppendPayrollItemDelID(std::to_string(idOf(MedicareEmployee)));
    EXPECT_EQ(Detail(TaxRateUpdates), "");

    addTax(idOf(MedicareCompany), true);
    addTax(idOf(FederalUnemployment), true);
    addTax(idOf(SocialSecurityEmployee), true);
    EXPECT_EQ(Detail(TaxRateUpdates),
              "Payroll tax rate changes received from the Payroll Service\n\nCurrent rate:\n\n"
              "Payroll Tax                     Q1      Q2      Q3      Q4\n"
              "-----------                     --      --      --      --\n"
              "Federal Unemployment           0.60%   0.60%   0.60%   0.60%\n"
              "Medicare Company               1.50%   2.50%   3.50%   1.45%\n"
              "Social Security Employee       5.50%   5.50%   6.50%   6.50%\n");
}

} // namespace
