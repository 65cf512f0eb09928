// Accessors, ownership and required checks.
#include "host/ofxmodel/testhooks.h"
#include "tests/ofxmodel/sample.h"

#include <gtest/gtest.h>

namespace {

class OfxObjects : public testing::Test {
protected:
    void TearDown() override {
        OETestHooks::Reset();
        EXPECT_EQ(OETestHooks::LiveObjects(), 0);
    }
};

TEST_F(OfxObjects, MissingElementsReadAsEmpty) {
    const OEEmployee employee;
    EXPECT_EQ(employee.GetEmployeeID(), "");
    EXPECT_TRUE(employee.GetDateHire().IsEmpty());
    EXPECT_FALSE(employee.GetInactive());
    EXPECT_EQ(employee.GetEmployeeType(), 0);
    EXPECT_EQ(employee.GetAddrInfo(), nullptr);
    EXPECT_EQ(employee.GetNumCustomField(), 0u);
    EXPECT_EQ(employee.GetCustomField(3), nullptr);
    EXPECT_TRUE(OEWage().GetRate().IsEmpty());
    EXPECT_EQ(OEEmployeeFit().GetTaxTableMiscData(1), "");
    EXPECT_FALSE(employee.AnyValidPresent());
}

TEST_F(OfxObjects, AMarkerOrAnEmptyValueCountsAsPresent) {
    OEWage wage;
    wage.SetPayrollItemID("^@~*");
    OEPayrollAmount none;
    none.SetEmpty();
    wage.SetRate(none);
    EXPECT_TRUE(wage.ValidateTag(OE_ID_HALVPS_PITEMID));
    EXPECT_TRUE(wage.ValidateTag(OE_ID_HALVPS_RATE));
    EXPECT_FALSE(wage.ValidateTag(OE_ID_HALVPS_PITEMNAME));
    EXPECT_EQ(wage.GetPayrollItemID(), "^@~*");
    EXPECT_TRUE(wage.GetRate().IsEmpty());
    wage.SetPayrollItemID("a longer text than before");
    wage.SetPayrollItemID("short");
    wage.SetPayrollItemName("name");
    EXPECT_EQ(wage.GetPayrollItemID(), "short");
    EXPECT_EQ(wage.GetPayrollItemName(), "name");
}

TEST_F(OfxObjects, AmountsKeepTheirDollarFlag) {
    OEHourlyWageLine line;
    line.SetHours(sample::Hours(40));
    line.SetRate(sample::Hours(2));
    line.SetAmount(sample::Dollars(1250));
    EXPECT_FALSE(line.GetHours().IsDollar());
    EXPECT_FALSE(line.GetRate().IsDollar());
    EXPECT_TRUE(line.GetAmount().IsDollar());
    EXPECT_EQ(line.GetHours(), sample::Hours(40));
    OECompanyInfo company;
    company.SetQ3tla("12.5");
    company.SetQ4tla("");
    EXPECT_EQ(company.GetQ3tla(), sample::Dollars(1250));
    EXPECT_TRUE(company.ValidateTag(OE_ID_HALVPS_Q4TLA));
    EXPECT_TRUE(company.GetQ4tla().IsEmpty());
}

TEST_F(OfxObjects, SettingAChildDeletesThePreviousOneUnlessItIsTheSame) {
    OEPayrollRun run;
    auto* const advice = new OEDisburseAdvice;
    run.SetDisburseAdvice(advice);
    run.SetDisburseAdvice(advice);
    EXPECT_EQ(run.GetDisburseAdvice(), advice);
    run.SetDisburseAdvice(new OEDisburseAdvice); // deletes the first
    EXPECT_EQ(OETestHooks::LiveObjects(), 3 - 1);

    OETransRq transaction(OE_ID_HALVPS_PAYROLLENROLLTRNRQ);
    auto* const enrolment = new OEPayrollEnrollRq;
    transaction.SetActualTransaction(enrolment);
    transaction.SetTag(OE_ID_HALVPS_PAYROLLENROLLRQ);
    EXPECT_EQ(transaction.GetActualTransaction(), enrolment);
    EXPECT_EQ(transaction.GetType(), OE_ID_HALVPS_PAYROLLENROLLTRNRQ);
    transaction.SetActualTransaction(new OEPayrollRq);
    EXPECT_EQ(transaction.GetActualTransaction()->GetType(), OE_ID_HALVPS_PAYROLLRQ);
    EXPECT_FALSE(transaction.ValidateTag(OE_ID_HALVPS_PAYROLLENROLLRQ));
}

TEST_F(OfxObjects, ADisconnectedChildOutlivesItsParent) {
    OEDataObj* signOn = nullptr;
    OEDataObj* sync = nullptr;
    {
        const auto file = sample::Exchange(1);
        OERequest& request = *file->GetRequest(0);
        ASSERT_EQ(request.GetNumMessageSet(), 2u);
        signOn = request.GetMessageSet(0)->DisconnectSignOnRq();
        EXPECT_EQ(request.GetMessageSet(0)->GetSignOnRq(), nullptr);
        sync = request.GetMessageSet(1)->DisconnectSync(0);
        EXPECT_EQ(request.GetMessageSet(1)->GetNumSync(), 0u);
        EXPECT_EQ(request.GetMessageSet(1)->DisconnectTrans(0), nullptr);
    }
    EXPECT_EQ(static_cast<PayrollSignOnRq*>(signOn)->GetUserId(), "12345678");
    EXPECT_EQ(static_cast<OESyncRq*>(sync)->GetNumTrans(), 1u);
    delete signOn;
    delete sync;
}

TEST_F(OfxObjects, TheSetterOrCreatorDecidesAnObjectsTag) {
    OECompanyInfo company;
    OEFactory& factory = *OEDataObj::GetFactory();
    OEBankAccount* const account = factory.NewBankAccount();
    EXPECT_EQ(account->GetType(), OE_ID_BANKACCTTO);
    company.SetBankAccountFrom(account);
    EXPECT_EQ(account->GetType(), OE_ID_BANKACCTFROM);
    const std::unique_ptr<OEHours> sick(factory.NewSick()), vacation(factory.NewVacation());
    EXPECT_EQ(sick->GetType(), OE_ID_HALVPS_SICK);
    EXPECT_EQ(vacation->GetType(), OE_ID_HALVPS_VACATION);
    const std::unique_ptr<OEPayrollTx> changed(factory.NewPayrollTxMod());
    EXPECT_EQ(changed->GetType(), OE_ID_HALVPS_PAYROLLTXMOD);
}

TEST_F(OfxObjects, RequiredElementsOfObjectAndFile) {
    OEEmployeeComplianceSetting setting;
    EXPECT_TRUE(setting.IsTagRequired(OE_ID_HALVPS_NAME));
    EXPECT_FALSE(setting.IsTagRequired(OE_ID_HALVPS_DESCRIPTION));
    setting.SetDomain("d");
    setting.SetState("CA");
    setting.SetName("n");
    EXPECT_FALSE(setting.AllRequiredPresent());
    setting.SetValue("v");
    EXPECT_TRUE(setting.AllRequiredPresent());
    OETestHooks::Get().required[{OE_ID_HALVPS_EMPCOMPLIANCESETTING, OE_ID_HALVPS_DESCRIPTION}] = true;
    EXPECT_TRUE(setting.IsTagRequired(OE_ID_HALVPS_DESCRIPTION));
    EXPECT_FALSE(setting.AllRequiredPresent());

    // An incomplete record does not invalidate a file, but a missing token does.
    const auto file = sample::Exchange(1);
    auto* const sync = static_cast<OESyncRq*>(file->GetRequest(0)->GetMessageSet(1)->GetSync(0));
    static_cast<OEPayrollRq*>(sync->GetTrans(0)->GetActualTransaction())->AppendPayrollRun(new OEPayrollRun);
    EXPECT_TRUE(OEUtility::AllRequiredPresent(file.get()));
    sync->AppendTrans(new OETransRq);
    EXPECT_FALSE(OEUtility::AllRequiredPresent(file.get()));
}

TEST_F(OfxObjects, DeletedRecordsAreFoundByTheirID) {
    OEPayrollUpdateData data;
    data.AppendEmployeeDelID("17");
    data.AppendPayrollItemDelID("4");
    data.AppendEmployeeDelID("3");
    EXPECT_EQ(data.GetNumEmployeeDelID(), 2u);
    EXPECT_EQ(data.GetEmployeeDelID(1), "3");
    EXPECT_TRUE(data.EmployeeWasDeleted("3"));
    EXPECT_FALSE(data.EmployeeWasDeleted("4"));
    EXPECT_TRUE(data.PayrollItemWasDeleted("4"));
}

TEST_F(OfxObjects, TestsCanRefuseCreators) {
    OETestHooks::Get().refused["NewWage"] = 2;
    const std::unique_ptr<OEWage> first(OEDataObj::GetFactory()->NewWage());
    EXPECT_NE(first, nullptr);
    EXPECT_EQ(OEDataObj::GetFactory()->NewWage(), nullptr);
    OETestHooks::Get().noFactory = true;
    EXPECT_EQ(OEDataObj::GetFactory(), nullptr);
}

} // namespace
