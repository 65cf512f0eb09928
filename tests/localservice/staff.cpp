// What the provider's staff change in an account, and how updates report it.
#include "tests/localservice/company.h"

#include <gmock/gmock.h>
#include <functional>

namespace {

using testing::HasSubstr;
using testing::ThrowsMessage;

// The company has sent two people and a paycheck for each; the service has made one withdrawal.
class StaffTest : public testing::Test {
protected:
    StaffTest() {
        m_company.Update();
        EXPECT_EQ(m_company.SendData(Payroll(2)).Data().GetCode(), 0);
    }

    const OEPayrollUpdateData& Update() {
        m_reply = m_company.Update();
        const OEPayrollUpdateData* const data = m_reply.Update().GetPayrollUpdateData();
        if (!data) throw std::runtime_error("The update has no data.");
        return *data;
    }
    const OEPayrollUpdateData& Everything() {
        m_company.token = "0";
        return Update();
    }
    std::int32_t Send(OEPayCheckMod* paycheck) {
        auto* const data = new OEPayrollRq;
        data->AppendPayrollRun(new OEPayrollRun);
        data->GetPayrollRun(0)->SetDatePayChecks(sample::Day(30));
        data->GetPayrollRun(0)->AppendPayCheckMod(paycheck);
        return m_company.SendData(data).Data().GetCode();
    }
    // A modification as the library sends it: without amounts and lines.
    static OEPayCheckMod* Header(const char* id, const char* memo) {
        auto* const header = new OEPayCheckMod;
        header->SetPayCheckID(id);
        header->SetVXUniqueID("of-another-file");
        header->SetMemo(memo);
        header->SetVoid(false);
        return header;
    }

    ServiceFolder m_folder;
    LocalService m_service{m_folder.path};
    Company m_company{m_service};
    host::Staff m_staff{m_service, m_company.userId};
    Reply m_reply;
};

TEST_F(StaffTest, AnUpdateReportsWhatWasAddedChangedAndDeletedSinceItsToken) {
    m_staff.SetLegalName("Bread & Butter");
    EXPECT_EQ(m_staff.AddEmployee("Ann", "Lee"), 3);
    m_staff.RenameEmployee(1, "Bo", "Ray");
    EXPECT_EQ(m_staff.AddItem("Union Dues", 7), 17);
    EXPECT_EQ(m_staff.AddAdjustment("2024-07-05", 11, 12'34), 2);
    const OEPayrollUpdateData& added = Update();
    EXPECT_EQ(added.GetCompanyInfoMod()->GetLegalName(), "Bread & Butter");
    ASSERT_EQ(added.GetNumEmployeeMod(), 2u);
    EXPECT_EQ(added.GetEmployeeMod(0)->GetAddrInfo()->GetLast(), "Ray");
    EXPECT_EQ(added.GetEmployeeMod(0)->GetAddrInfo()->GetCity(), "Springdale");
    EXPECT_EQ(added.GetEmployeeMod(1)->GetEmployeeName(), "Ann Lee");
    ASSERT_EQ(added.GetNumPayrollItemMod(), 1u);
    EXPECT_EQ(added.GetPayrollItemMod(0)->GetDeductionItem()->GetLiabilityAgency(), "Pension Fund");
    EXPECT_FALSE(added.GetPayrollItemMod(0)->ValidateTag(OE_ID_HALVPS_VXUNIQUEID)); // not that of its model
    ASSERT_EQ(added.GetNumPayrollTxMod(), 1u);
    EXPECT_EQ(added.GetPayrollTxMod(0)->GetTxLine(0)->GetAmount(), sample::Dollars(12'34));
    EXPECT_EQ(added.GetNumPayCheckMod(), 0u);
    EXPECT_EQ(m_reply.Update().GetEmployeeNextID(), "4");

    m_staff.DeleteEmployee(3);
    m_staff.DeleteItem(17);
    m_staff.DeleteTransaction(2);
    const OEPayrollUpdateData& deleted = Update();
    EXPECT_TRUE(deleted.EmployeeWasDeleted("3"));
    EXPECT_TRUE(deleted.PayrollItemWasDeleted("17"));
    EXPECT_EQ(deleted.GetPayrollTxDelID(0), "2");
    EXPECT_TRUE(deleted.GetContent().children.empty());
    EXPECT_FALSE(m_company.Update().Update().GetPayrollUpdateData());
    EXPECT_EQ(m_staff.AddEmployee("Ann", "Lee"), 4); // no ID is used twice
}

TEST_F(StaffTest, PaychecksComeBackWholeAfterChangesOfTheirHeaders) {
    ASSERT_EQ(Send(Header("1", "from the company")), 0);
    m_staff.SetCheckNumber(1, "4711");
    m_staff.VoidPaycheck(2);
    EXPECT_EQ(m_staff.AddPaycheck("2024-07-17", 2), 3);
    const OEPayrollUpdateData& data = Update();
    ASSERT_EQ(data.GetNumPayCheckMod(), 3u);
    for (std::uint32_t i = 0; i < 3; ++i) {
        EXPECT_EQ(data.GetPayCheckMod(i)->GetAmount(), sample::Dollars(netPay));
        EXPECT_EQ(data.GetPayCheckMod(i)->GetNumTaxLine(), 6u);
        EXPECT_EQ(data.GetPayCheckMod(i)->GetVoid(), i == 1);
    }
    const OEPayCheckMod& first = *data.GetPayCheckMod(0);
    EXPECT_EQ(first.GetMemo(), "from the company");
    EXPECT_EQ(first.GetVXUniqueID(), "4c5d1f0e-0000-4000-9000-100000000001");
    EXPECT_EQ(first.GetPayCheckInfo()->GetCheckNumber(), "4711");
    EXPECT_EQ(first.GetPayCheckInfo()->GetSickHoursAccrued(), sample::Hours(3));
    EXPECT_EQ(m_service.Holdings(m_company.userId).Paycheck(3)->date, "2024-07-17");
}

TEST_F(StaffTest, AVoidIsFinal) {
    m_staff.VoidPaycheck(1);
    Update();
    ASSERT_EQ(Send(Header("1", "edited")), 0);
    ASSERT_EQ(m_company.SendData(Payroll(2)).Data().GetCode(), 0);
    const ServiceHoldings holdings = m_service.Holdings(m_company.userId);
    EXPECT_TRUE(holdings.Paycheck(1)->voided);
    EXPECT_EQ(holdings.transactions.size(), 1u);
}

TEST_F(StaffTest, ANewRecordOfTheCompanyDoesNotOverwriteOneOfTheStaff) {
    m_staff.AddEmployee("Ann", "Lee");
    Update();
    EXPECT_THAT(m_company.SendData(Payroll(3)).Data().GetMessage().GetText(), HasSubstr("ID of a different record"));
    EXPECT_EQ(m_service.Holdings(m_company.userId).people.at(2).name, "Ann Lee");
}

TEST_F(StaffTest, ADepositIsReturnedOnce) {
    EXPECT_EQ(m_staff.ReturnDeposit(2, "2024-07-08", "Account closed"), 2);
    const OEPayrollTxMod& returned = *Update().GetPayrollTxMod(0);
    EXPECT_EQ(returned.GetPayrollTxType(), OEDirectDepositTx);
    EXPECT_EQ(returned.GetEmployeeName(), "Person & Partner 2");
    EXPECT_EQ(returned.GetMemo(), "Account closed");
    EXPECT_EQ(returned.GetAmount(), sample::Dollars(deposited));
    EXPECT_EQ(returned.GetTxLine(0)->GetAmount(), sample::Dollars(-deposited));
    m_staff.SetTransactionMemo(2, "Wrong number");
    EXPECT_THROW(m_staff.ReturnDeposit(2, "2024-07-09", "Again"), std::runtime_error);
}

TEST_F(StaffTest, ChangesThatTheCompanyCouldNotApplyAreRefused) {
    OEPayCheckMod raise;
    raise.SetPayCheckID("1");
    raise.SetAmount(sample::Dollars(netPay + 1));
    const std::pair<std::function<void()>, const char*> cases[] = {
        {[&] { m_staff.DeleteEmployee(1); }, "Paycheck 1 uses it"},
        {[&] { m_staff.DeleteItem(1); }, "Employee 1 uses it"},
        {[&] { m_staff.DeleteTransaction(9); }, "does not exist"},
        {[&] { m_staff.VoidPaycheck(9); }, "lacks values"},
        {[&] { m_staff.RenameItem(32767, "Last"); }, "needs an ID"},
        {[&] { m_staff.Change(raise); }, "keeps its employee, date and amounts"},
        {[&] { m_staff.AddAdjustment("2024-07-05", 99, 1); }, "no such record"},
    };
    for (const auto& [change, reason] : cases)
        EXPECT_THAT(change, ThrowsMessage<std::runtime_error>(HasSubstr(reason)));
    EXPECT_FALSE(m_company.Update().Update().GetPayrollUpdateData());
}

TEST_F(StaffTest, AWarningComesWithAcceptedDataUntilItsResponseHasArrived) {
    m_staff.Warn("Low funds", "Pay <b>in</b>\ntoday");
    const auto send = [&] { return m_company.Update(), m_company.SendData(new OEPayrollRq); };
    m_service.Misbehave("cut", 1, LocalService::Pass::Data);
    send();
    const Reply warned = send();
    const OEWarning* const warning = warned.Update().GetTrans(0)->GetWarning();
    ASSERT_TRUE(warning);
    EXPECT_EQ(warning->GetMsgTitle(), "Low funds");
    EXPECT_THAT(warning->GetMsgBody().GetText(), testing::StartsWith("Pay <b>in</b>"));
    EXPECT_FALSE(send().Update().GetTrans(0)->GetWarning());
}

TEST_F(StaffTest, ARecoveryGetsEverything) {
    m_staff.StartTaxService("2024-04-01");
    m_staff.AddEmployee("Ann", "Lee");
    Update();
    const OEPayrollUpdateData& all = Everything();
    EXPECT_EQ(all.GetNumEmployeeMod(), 3u);
    EXPECT_EQ(all.GetNumPayrollItemMod(), 8u);
    EXPECT_EQ(all.GetNumPayCheckMod(), 2u);
    EXPECT_EQ(all.GetNumPayrollTxMod(), 1u);
    EXPECT_EQ(m_reply.Update().GetTaxServiceStatus()->GetTaxServiceMode(), OEModeActive);
    EXPECT_EQ(m_reply.Update().GetTaxServiceStatus()->GetDateActive().GetMonth(), 4);
}

} // namespace
