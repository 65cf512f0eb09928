// Requests without a PIN: background sends need them, and any user of the machine can make them.
#include "tests/localservice/company.h"

#include <vector>

namespace {

using Status = LocalService::Status;

constexpr const char* noValue = "^@~*";

// The payroll of so many people, without the advice to pay it.
OEPayrollRq* Copies(std::int32_t people) {
    OEPayrollRq* const data = Payroll(people);
    data->GetPayrollRun(0)->SetDirectDepositAdvice(nullptr);
    return data;
}

// An employee and a paycheck as usage data has them: as modifications, without amounts and lines.
OEPayrollRq* UsageData(const std::string& id) {
    auto* const data = new OEPayrollRq;
    auto* const person = new OEEmployeeMod;
    person->SetEmployeeID(id);
    person->SetInactive(false);
    auto* const address = new OEAddrInfo;
    address->SetFirst("Usage");
    person->SetAddrInfo(address);
    data->AppendEmployeeMod(person);
    auto* const run = new OEPayrollRun;
    run->SetDatePayChecks(sample::Day(30));
    auto* const paycheck = new OEPayCheckMod;
    paycheck->SetPayCheckID(id);
    paycheck->SetEmployeeID(id);
    run->AppendPayCheckMod(paycheck);
    data->AppendPayrollRun(run);
    return data;
}

OEPayrollRq* Deletion(const char* paycheck) {
    auto* const data = new OEPayrollRq;
    data->AppendPaycheckDelID(paycheck);
    return data;
}

class WithoutPin : public testing::Test {
protected:
    WithoutPin() { m_stranger.pin = noValue; }

    // The owner has sent two paychecks.
    void Subscribe(Status directDeposit, Status taxService) {
        m_service.SetServices(m_owner.userId, directDeposit, taxService);
        m_owner.Update();
        ASSERT_EQ(m_owner.SendData(Payroll(2)).Data().GetCode(), 0);
        m_stranger.token = m_owner.token;
    }
    void Send(OEPayrollRq* data) {
        m_stranger.token = std::to_string(Holdings().token); // easy to guess
        const Reply reply = m_stranger.SendData(data);
        EXPECT_EQ(reply.Data().GetCode(), 0) << reply.Data().GetMessage().GetText();
    }
    // All that the service holds, as an update for the owner.
    Reply Everything() {
        Company reader(m_service);
        return reader.Update();
    }
    std::string EverythingAsText() {
        const std::string text = Everything().web.body;
        return text.substr(text.find("<PAYROLLUPDATERS>"));
    }
    ServiceHoldings Holdings() { return m_service.Holdings(m_owner.userId); }

    ServiceFolder m_folder;
    LocalService m_service{m_folder.path};
    Company m_owner{m_service};
    Company m_stranger{m_service};
};

TEST_F(WithoutPin, MakesNoAccountAndPaysNothing) {
    EXPECT_EQ(m_stranger.Update().SignOn().GetCode(), OEStatusInvalidSignOn);
    Company applicant(m_service, noValue);
    applicant.pin = noValue;
    const auto enrolment = applicant.File(nullptr);
    auto* const transaction = new OETransRq(OE_ID_HALVPS_PAYROLLENROLLTRNRQ);
    transaction->SetTransUserID("one");
    enrolment->GetRequest(0)->GetMessageSet(1)->AppendTrans(transaction);
    EXPECT_EQ(applicant.Send(*enrolment).SignOn().GetCode(), OEStatusInvalidSignOn);
    EXPECT_TRUE(m_service.Companies().empty());

    m_owner.Update();
    EXPECT_EQ(m_stranger.SendData(Payroll(1)).Data().GetCode(), OEStatusInvalidSignOn);
    Send(Copies(1));
    EXPECT_TRUE(Holdings().transactions.empty());
}

TEST_F(WithoutPin, ChangesNothingThatCameWithThePin) {
    Subscribe(Status::Active, Status::No);
    ASSERT_EQ(m_owner.SendData(Deletion("2")).Data().GetCode(), 0);
    for (const auto& [directDeposit, taxService] :
         {std::pair(Status::Active, Status::No), std::pair(Status::Terminated, Status::Applied)}) {
        m_service.SetServices(m_owner.userId, directDeposit, taxService);
        const std::string expected = EverythingAsText();
        OEPayrollRq* const data = Copies(2); // also the deleted paycheck
        data->GetEmployee(0)->GetAddrInfo()->SetCity("Elsewhere");
        data->GetEmployee(1)->SetEmployeeID("9"); // known by its unique ID, so it would move
        data->GetPayrollRun(0)->GetPayCheck(0)->SetVoid(true);
        auto* const company = new OECompanyInfoMod;
        company->SetBankAccountFrom(new OEBankAccount);
        company->GetBankAccountFrom()->SetAccountID("666");
        data->SetCompanyInfoMod(company);
        data->AppendPaycheckDelID("1");
        data->AppendEmployeeDelID("1");
        data->AppendPayrollItemDelID("1");
        data->AppendPayrollTxDelID("1");
        Send(data);
        EXPECT_EQ(EverythingAsText(), expected);
    }
}

TEST_F(WithoutPin, AddsChangesAndDeletesItsOwnRecords) {
    Subscribe(Status::Active, Status::Active);
    Send(UsageData("3"));
    OEPayrollRq* const voided = UsageData("3");
    voided->GetPayrollRun(0)->GetPayCheckMod(0)->SetVoid(true);
    Send(voided);
    ASSERT_TRUE(Holdings().Paycheck(3));
    EXPECT_TRUE(Holdings().Paycheck(3)->voided);
    Send(Deletion("3"));
    EXPECT_EQ(Holdings().deleted.paychecks, std::vector<std::int64_t>{3});
}

TEST_F(WithoutPin, PlantedRecordsNeitherBlockNorReduceAPayroll) {
    m_owner.Update();
    OEPayrollRq* const planted = Copies(2);
    planted->GetEmployee(0)->SetVXUniqueID("planted");
    Send(planted);
    ASSERT_EQ(m_owner.SendData(Payroll(2)).Data().GetCode(), 0);
    Send(Deletion("1")); // it is the owner's now

    Company other(m_service, "600700800");
    other.Update();
    other.SendData(Payroll(2));
    const ServiceHoldings holdings = Holdings();
    EXPECT_EQ(holdings.paychecks.size(), 2u);
    ASSERT_EQ(holdings.transactions.size(), 1u);
    EXPECT_EQ(holdings.transactions[0].cents, m_service.Holdings(other.userId).transactions.at(0).cents);
}

TEST_F(WithoutPin, GetsNoRecordsAndLeavesThemForTheOwner) {
    Subscribe(Status::Active, Status::No);
    OEEmployeeMod change;
    change.SetEmployeeID("2");
    change.SetInactive(true);
    host::Staff(m_service, m_owner.userId).Change(change);
    const Reply reply = m_stranger.Update();
    EXPECT_EQ(reply.Token(), m_owner.token);
    ASSERT_TRUE(reply.Update().GetPayrollUpdateData());
    EXPECT_FALSE(reply.Update().GetPayrollUpdateData()->AnyValidPresent());

    EXPECT_EQ(m_owner.Update().Update().GetPayrollUpdateData()->GetNumEmployeeMod(), 1u);
    m_stranger.token = m_owner.token;
    EXPECT_FALSE(m_stranger.Update().Update().GetPayrollUpdateData());
}

// A company without services may upload in no other way, and each upload would name the deleted item.
TEST_F(WithoutPin, KeepsTheStaffFromDeletingWhatACompanyWithoutServicesUses) {
    m_owner.Update();
    m_service.SetServices(m_owner.userId, Status::No, Status::No);
    Send(Copies(2));
    host::Staff staff(m_service, m_owner.userId);
    EXPECT_THROW(staff.DeleteItem(1), std::runtime_error);
    EXPECT_THROW(staff.DeleteEmployee(1), std::runtime_error);
}

TEST_F(WithoutPin, PlantedRecordsNeverReachTheOwner) {
    Subscribe(Status::Active, Status::Active);
    Send(Copies(4));
    host::Staff staff(m_service, m_owner.userId);
    EXPECT_THROW(staff.SetPaycheckMemo(3, "checked"), std::runtime_error);
    staff.DeleteEmployee(4); // the owner may have a new employee with this ID
    auto* const balances = new OEPayrollRq;
    balances->AppendEmployeeMod(new OEEmployeeMod);
    balances->GetEmployeeMod(0)->SetEmployeeID("3");
    EXPECT_EQ(m_owner.SendData(balances).Data().GetCode(), 0); // no update is needed first

    const Reply all = Everything();
    const OEPayrollUpdateData& data = *all.Update().GetPayrollUpdateData();
    EXPECT_EQ(data.GetNumEmployeeMod(), 2u);
    EXPECT_EQ(data.GetNumEmployeeDelID(), 0u);
    EXPECT_EQ(data.GetNumPayCheckMod(), 2u);
    EXPECT_EQ(all.Update().GetPayCheckNextID(), "5");
}

// A restored backup gets the paycheck, and could not store it without its items.
TEST_F(WithoutPin, ItemsOfTheOwnersPaychecksBecomeTheOwners) {
    m_owner.Update();
    m_service.SetServices(m_owner.userId, Status::No, Status::No);
    Send(Copies(1));
    m_service.SetServices(m_owner.userId, Status::Active, Status::No);
    m_owner.Update();
    auto* const data = new OEPayrollRq;
    data->AppendEmployee(Person(2));
    auto* const run = new OEPayrollRun;
    run->SetDatePayChecks(sample::Day(30));
    run->AppendPayCheck(Paycheck(2, 2));
    run->SetDirectDepositAdvice(Advice(1));
    data->AppendPayrollRun(run);
    const Reply reply = m_owner.SendData(data);
    ASSERT_EQ(reply.Data().GetCode(), 0) << reply.Data().GetMessage().GetText();
    const Reply all = Everything();
    EXPECT_EQ(all.Update().GetPayrollUpdateData()->GetNumPayrollItemMod(), 8u);
}

TEST_F(WithoutPin, LearnsOnlyWhichRecordsHaveArrived) {
    Subscribe(Status::No, Status::No);
    m_stranger.token = noValue;
    const Reply reply = m_stranger.Update();
    const OEPayCheckMod& paycheck = *reply.Update().GetPayrollUpdateData()->GetPayCheckMod(1);
    EXPECT_EQ(paycheck.GetPayCheckID(), "2");
    EXPECT_EQ(paycheck.GetVXUniqueID(), "4c5d1f0e-0000-4000-9000-100000000002");
    for (const char* const secret : {"900-00-", "Partner", "Springdale", "<AMT>"})
        EXPECT_EQ(reply.web.body.find(secret), std::string::npos) << secret;
}

TEST_F(WithoutPin, DoesNotSkipAStatusChange) {
    Subscribe(Status::Active, Status::No);
    m_service.SetServices(m_owner.userId, {}, Status::Applied);
    EXPECT_EQ(m_stranger.Update().Token(), m_owner.token);
}

TEST_F(WithoutPin, DoesNotConfirmAWithdrawalWhoseResponseWasLost) {
    m_owner.Update();
    m_service.Misbehave("cut", 1, LocalService::Pass::Data);
    m_owner.SendData(Payroll(1));
    m_stranger.token = m_owner.token;
    EXPECT_EQ(m_stranger.Update().Token(), m_owner.token);
    m_stranger.token = std::to_string(Holdings().token);
    m_stranger.Update();

    EXPECT_EQ(m_owner.Update().Update().GetPayrollUpdateData()->GetNumPayrollTxMod(), 1u);
}

TEST_F(WithoutPin, CannotUseTheIdsUp) {
    m_owner.Update();
    for (std::int32_t id = 1000; id < INT16_MAX; id += 1000) m_stranger.SendData(UsageData(std::to_string(id)));
    EXPECT_EQ(Holdings().next.person, 16001);
}

TEST_F(WithoutPin, CloudCopiesNeedTheAuthorizationLineAndTheRealm) {
    Subscribe(Status::No, Status::No);
    m_stranger.signsOnline = true;
    const std::string authorization = "Authorization: Bearer t\r\n";
    const std::string realm = "halvern_realmid: 77\r\n";
    m_stranger.headers = authorization + realm;
    EXPECT_EQ(m_stranger.Update().SignOn().GetCode(), OEStatusInvalidSignOn) << "nobody is signed in";
    m_service.SignIn("Authorization: Bearer t");
    EXPECT_EQ(m_stranger.Update().SignOn().GetCode(), OEStatusInvalidSignOn) << "the account has no realm";
    m_service.SetRealm(Holdings().userId, "77");
    for (const std::string& headers : {std::string(), authorization, realm, "Authorization: Bearer u\r\n" + realm,
                                       authorization + "halvern_realmid: 78\r\n"}) {
        m_stranger.headers = headers;
        EXPECT_EQ(m_stranger.Update().SignOn().GetCode(), OEStatusInvalidSignOn) << headers;
    }
    m_stranger.headers = authorization + realm;
    Send(Deletion("1"));
    EXPECT_FALSE(Holdings().Paycheck(1));
}

TEST_F(WithoutPin, UsageDataTakesNothingAway) {
    Subscribe(Status::No, Status::No);
    Send(UsageData("1"));
    EXPECT_EQ(Holdings().Paycheck(1)->lines.size(), Holdings().Paycheck(2)->lines.size());
    const Reply all = Everything();
    const OEAddrInfo& address = *all.Update().GetPayrollUpdateData()->GetEmployeeMod(0)->GetAddrInfo();
    EXPECT_EQ(address.GetFirst(), "Usage");
    EXPECT_EQ(address.GetCity(), "Springdale");
}

} // namespace
