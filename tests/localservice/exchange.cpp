// The exchange with the local service: accepted sends, refused sends, and changes made at the service.
#include "tests/localservice/company.h"
#include "tests/ofxmodel/sgml.h"

#include <algorithm>
#include <functional>
#include <vector>

namespace {

class LocalServiceTest : public testing::Test {
protected:
    ServiceFolder m_folder;
    LocalService m_service{m_folder.path};
    Company m_company{m_service};
};

TEST_F(LocalServiceTest, TakesAPayrollAndShowsItToTheCent) {
    const Reply first = m_company.Update();
    ASSERT_EQ(first.SignOn().GetSeverity(), OESeverityInfo);
    EXPECT_EQ(first.Update().GetPayCheckNextID(), "1");
    EXPECT_FALSE(first.Update().GetPayrollUpdateData()->AnyValidPresent());
    EXPECT_TRUE(m_company.packs);

    const std::string before = m_company.token;
    const Reply taken = m_company.SendData(Payroll(3));
    ASSERT_EQ(taken.Data().GetSeverity(), OESeverityInfo) << taken.Data().GetMessage().GetText();
    EXPECT_GT(std::stoi(m_company.token), std::stoi(before));
    EXPECT_EQ(taken.Update().GetPayCheckNextID(), "4");
    EXPECT_EQ(taken.Update().GetPayrollItemNextID(), "17");

    const ServiceHoldings holdings = m_service.Holdings(m_company.userId);
    EXPECT_EQ(std::to_string(holdings.token), m_company.token);
    ASSERT_EQ(holdings.people.size(), 3u);
    EXPECT_EQ(holdings.people[2].name, "Person & Partner 3");
    ASSERT_EQ(holdings.items.size(), 8u);
    EXPECT_EQ(holdings.items[1].kind, "DEDUCTIONITEM");
    ASSERT_EQ(holdings.paychecks.size(), 3u);
    const ServiceHoldings::Entry& paycheck = *holdings.Paycheck(2);
    EXPECT_EQ(paycheck.person, 2);
    EXPECT_EQ(paycheck.date, "2024-07-03");
    EXPECT_EQ(paycheck.cents, netPay);
    EXPECT_EQ(paycheck.lines.size(), 10u);
    EXPECT_EQ(holdings.NetPay(), 3 * netPay);
    EXPECT_EQ(holdings.Deposited(), 3 * deposited);
}

TEST_F(LocalServiceTest, RejectsUnreadableRequests) {
    const std::string packed = "Halvern-VOZ-Compression: 2\r\n";
    for (const std::string& headers : {std::string(), packed}) {
        const HttpReply reply = HttpClient::Send(
            {.method = "POST", .url = m_service.Address(), .headers = headers, .body = "<OFX><SIGNONMSGSRQV1>"});
        EXPECT_EQ(reply.status, 400);
        EXPECT_EQ(reply.Header("Halvern-VOZ-Status"), "400000");
    }
}

TEST_F(LocalServiceTest, RecognizesRecordsThatAreSentTwice) {
    m_company.Update();
    const std::string before = m_company.token;
    m_service.Misbehave("cut", 1, LocalService::Pass::Data);
    EXPECT_NE(m_company.SendData(Payroll(2)).web.failure, HttpReplied); // accepted, but the response is lost
    EXPECT_EQ(m_company.token, before);
    const Reply update = m_company.Update();
    EXPECT_EQ(update.Update().GetPayCheckNextID(), "3");

    // The second paycheck has got another number in the meantime.
    OEPayrollRq* const again = Payroll(2);
    again->GetPayrollRun(0)->GetPayCheck(1)->SetPayCheckID("3");
    const Reply taken = m_company.SendData(again);
    ASSERT_EQ(taken.Data().GetSeverity(), OESeverityInfo) << taken.Data().GetMessage().GetText();
    const ServiceHoldings holdings = m_service.Holdings(m_company.userId);
    EXPECT_EQ(holdings.paychecks.size(), 2u);
    EXPECT_FALSE(holdings.Paycheck(2));
    EXPECT_EQ(holdings.NetPay(), 2 * netPay);
    EXPECT_EQ(holdings.next.paycheck, 4);
}

TEST_F(LocalServiceTest, UpdatesIncludeTheCompanysOwnRecords) {
    m_company.Update();
    const std::string before = m_company.token;
    m_company.SendData(Payroll(2));
    m_company.token = before; // as if the confirmation had been lost
    EXPECT_EQ(m_company.SendData(Payroll(2)).Data().GetSeverity(), OESeverityError); // an update is required
    const Reply update = m_company.Update();
    const OEPayrollUpdateData* const data = update.Update().GetPayrollUpdateData();
    ASSERT_TRUE(data);
    EXPECT_EQ(data->GetNumEmployeeMod(), 2u);
    EXPECT_EQ(data->GetNumPayrollItemMod(), 8u);
    ASSERT_EQ(data->GetNumPayCheckMod(), 2u);
    EXPECT_EQ(data->GetPayCheckMod(1)->GetPayCheckID(), "2");
    EXPECT_EQ(data->GetPayCheckMod(1)->GetVXUniqueID(), "4c5d1f0e-0000-4000-9000-100000000002");
    EXPECT_FALSE(m_company.Update().Update().GetPayrollUpdateData());
}

TEST_F(LocalServiceTest, ChangesAtTheServiceReachTheCompany) {
    m_company.Update();
    m_company.SendData(Payroll(2));
    OEEmployeeMod change;
    change.SetEmployeeID("2");
    change.SetInactive(true);
    host::Staff(m_service, m_company.userId).Change(change);
    EXPECT_EQ(
        m_company.SendData(new OEPayrollRq).Data().GetSeverity(), OESeverityError); // the change waits for the company

    const Reply update = m_company.Update();
    const OEPayrollUpdateData* const data = update.Update().GetPayrollUpdateData();
    ASSERT_TRUE(data);
    ASSERT_EQ(data->GetNumEmployeeMod(), 1u);
    EXPECT_TRUE(data->GetEmployeeMod(0)->GetInactive());
    EXPECT_EQ(data->GetEmployeeMod(0)->GetVXUniqueID(), "4c5d1f0e-0000-4000-8000-100000000002");
    EXPECT_EQ(data->GetEmployeeMod(0)->GetAddrInfo()->GetCity(), "Springdale"); // the rest is as it was
    EXPECT_EQ(data->GetNumPayCheckMod(), 0u);
    EXPECT_EQ(m_company.SendData(new OEPayrollRq).Data().GetSeverity(), OESeverityInfo);

    m_service.SetServices(m_company.userId, LocalService::Status::Active, LocalService::Status::Terminated);
    const Reply status = m_company.Update();
    EXPECT_EQ(status.Update().GetDirectDepositStatus()->GetDirectDepositMode(), OEModeActive);
    EXPECT_EQ(status.Update().GetTaxServiceStatus()->GetTaxServiceMode(), OEModeTerminated);
    EXPECT_FALSE(m_company.Update().Update().GetDirectDepositStatus()); // only when it has changed
}

TEST_F(LocalServiceTest, ModificationsDeletionsAndVoids) {
    m_company.Update();
    m_company.SendData(Payroll(3));
    auto* const data = new OEPayrollRq;
    auto* const balances = new OEEmployeeMod; // of a person whom a paycheck names
    balances->SetEmployeeID("1");
    auto* const sick = new OEHours(OE_ID_HALVPS_SICK);
    sick->SetHoursCurrentBalance(sample::Hours(99));
    balances->SetSick(sick);
    data->AppendEmployeeMod(balances);
    auto* const late = new OEEmployeeMod; // a complete record of a new employee
    const std::unique_ptr<OEEmployee> whole(Person(4));
    std::swap(late->GetContent(), whole->GetContent());
    data->AppendEmployeeMod(late);
    auto* const run = new OEPayrollRun;
    run->SetDatePayChecks(sample::Day(30));
    auto* const voided = new OEPayCheckMod;
    voided->SetPayCheckID("1");
    voided->SetVoid(true);
    run->AppendPayCheckMod(voided);
    data->AppendPayrollRun(run);
    data->AppendPaycheckDelID("2");
    data->AppendPaycheckDelID("^@~*");
    const Reply taken = m_company.SendData(data);
    ASSERT_EQ(taken.Data().GetSeverity(), OESeverityInfo) << taken.Data().GetMessage().GetText();

    const ServiceHoldings holdings = m_service.Holdings(m_company.userId);
    EXPECT_EQ(holdings.deleted.paychecks, std::vector<std::int64_t>{2});
    ASSERT_EQ(holdings.paychecks.size(), 2u);
    EXPECT_TRUE(holdings.Paycheck(1)->voided);
    EXPECT_EQ(holdings.Paycheck(1)->date, "2024-07-03"); // it has moved to another run
    EXPECT_NE(std::ranges::find(holdings.people, 4, &ServiceHoldings::Person::id), holdings.people.end());
    EXPECT_EQ(holdings.NetPay(), netPay);
    EXPECT_EQ(holdings.next.paycheck, 4);

    m_company.token = "1";
    const Reply all = m_company.Update();
    const OEEmployeeMod& person = *all.Update().GetPayrollUpdateData()->GetEmployeeMod(0);
    EXPECT_EQ(person.GetSick()->GetHoursCurrentBalance(), sample::Hours(99));
    EXPECT_EQ(person.GetSick()->GetAccrualPeriod(), 1);
    EXPECT_TRUE(person.GetPayroll());
}

// Each case breaks an otherwise valid send, of which nothing may be stored.
TEST_F(LocalServiceTest, RefusesInconsistentData) {
    struct Case {
        const char* name;
        std::int32_t code;
        std::function<void(OEPayrollRq&, OEPayrollRun&)> spoil;
    };
    const std::vector<Case> cases{
        {"sum", OEStatusGeneralError,
         [](auto&, auto& run) { run.GetPayCheck(0)->SetAmount(sample::Dollars(netPay + 1)); }},
        {"person", OEStatusUnknownRecord, [](auto&, auto& run) { run.GetPayCheck(0)->SetEmployeeID("77"); }},
        {"item", OEStatusUnknownRecord,
         [](auto&, auto& run) { run.GetPayCheck(0)->GetTaxLine(0)->SetPayrollItemID("77"); }},
        {"unknown change", OEStatusUnknownRecord,
         [](auto& data, auto&) {
             auto* const change = new OEEmployeeMod;
             change->SetEmployeeID("9");
             data.AppendEmployeeMod(change);
         }},
        {"paycheck without ID", OEStatusGeneralError,
         [](auto&, auto& run) { run.GetPayCheck(0)->SetPayCheckID("^@~*"); }},
        {"date", OEStatusInvalidDate, [](auto&, auto& run) { run.GetPayCheck(0)->SetDateTx(OEPayrollDateTime()); }},
        {"two with one ID", OEStatusGeneralError, [](auto&, auto& run) { run.GetPayCheck(1)->SetPayCheckID("1"); }},
        {"ID too high", OEStatusGeneralError, [](auto& data, auto&) { data.GetEmployee(0)->SetEmployeeID("40000"); }},
        {"ID far ahead", OEStatusGeneralError,
         [](auto&, auto& run) { run.GetPayCheck(0)->SetPayCheckID("4294967295"); }},
        {"IDs that climb", OEStatusGeneralError,
         [](auto& data, auto&) {
             for (const std::int32_t id : {8000, 16000}) data.AppendEmployee(Person(id));
         }},
        {"required element", OEStatusGeneralError,
         [](auto& data, auto&) { data.GetPayrollItem(0)->SetHourlyItem(new OEHourlyItem); }},
        {"total of deposits", OEStatusGeneralError,
         [](auto&, auto& run) { run.GetDirectDepositAdvice()->SetDirectDepositAmount(sample::Dollars(-1)); }},
        {"deposits of other paychecks", OEStatusGeneralError,
         [](auto&, auto& run) { run.SetDirectDepositAdvice(Advice(3)); }},
        {"bank account", OEStatusInvalidAccount,
         [](auto&, auto& run) {
             run.GetDirectDepositAdvice()->GetDirectDeposit(0)->GetBankAccountTo()->SetAccountID("^@~*");
         }},
    };
    m_company.Update();
    for (const Case& one : cases) {
        SCOPED_TRACE(one.name);
        OEPayrollRq* const data = Payroll(2);
        one.spoil(*data, *data->GetPayrollRun(0));
        const Reply reply = m_company.SendData(data);
        EXPECT_EQ(reply.Data().GetSeverity(), OESeverityError);
        EXPECT_EQ(reply.Data().GetCode(), one.code) << reply.Data().GetMessage().GetText();
        EXPECT_EQ(reply.Update().GetPayCheckNextID(), "1");
    }
    EXPECT_TRUE(m_service.Holdings(m_company.userId).people.empty());

    m_company.token = "9999";
    EXPECT_EQ(m_company.SendData(Payroll(1)).Data().GetSeverity(), OESeverityError); // a token that it never gave
}

// A company without direct deposit does not send the deposits of its earlier paychecks.
TEST_F(LocalServiceTest, DepositLinesAreOptionalWithoutDirectDeposit) {
    const auto withoutDeposits = [] {
        OEPayrollRq* const data = Payroll(1);
        data->GetPayrollRun(0)->SetDirectDepositAdvice(nullptr);
        std::erase_if(data->GetPayrollRun(0)->GetPayCheck(0)->GetContent().children, [](const auto& child) {
            const bool deposit = child.object->GetType() == OE_ID_HALVPS_DIRDEPLINE;
            if (deposit) delete child.object;
            return deposit;
        });
        return data;
    };
    m_company.Update();
    EXPECT_EQ(m_company.SendData(withoutDeposits()).Data().GetCode(), OEStatusGeneralError);
    m_company.signsOnline = true;
    EXPECT_EQ(m_company.SendData(withoutDeposits()).Data().GetCode(), 0);
}

TEST_F(LocalServiceTest, TheFirstSignOnSetsThePin) {
    m_company.Update();
    m_company.pin = "other123";
    const Reply refused = m_company.Update();
    EXPECT_EQ(refused.SignOn().GetCode(), OEStatusInvalidSignOn);
    EXPECT_EQ(refused.SignOn().GetSeverity(), OESeverityError);
    EXPECT_FALSE(refused.Payroll());
    m_service.SetPin(m_company.userId, "other123");
    EXPECT_EQ(m_company.Update().SignOn().GetSeverity(), OESeverityInfo);

    Company stranger(m_service, "../300400500");
    EXPECT_EQ(stranger.Update().SignOn().GetCode(), OEStatusInvalidSignOn);
    EXPECT_EQ(m_service.Companies(), std::vector<std::string>{m_company.userId});
}

TEST_F(LocalServiceTest, ItsSignOnResponseFitsThePublicDtd) {
    const Reply accepted = m_company.Update();
    m_company.pin = "other123";
    const Reply refused = m_company.Update();
    const auto undated = m_company.File(nullptr);
    static_cast<OESignOnRq*>(undated->GetRequest(0)->GetMessageSet(0)->GetSignOnRq())->SetDtClient(OEPayrollDateTime());
    const Reply withMessage = m_company.Send(*undated);
    ASSERT_TRUE(withMessage.SignOn().ValidateTag(OE_ID_MESSAGE));
    for (const Reply* const reply : {&accepted, &refused, &withMessage}) {
        const std::string& text = reply->web.body;
        const std::string signOn = text.substr(0, text.find("</SIGNONMSGSRSV1>")) + "</SIGNONMSGSRSV1></OFX>";
        EXPECT_EQ(sgml::ErrorsAgainstStandard(signOn), "");
    }
    EXPECT_NE(sgml::ErrorsAgainstStandard(accepted.web.body), ""); // the payroll message set is not in the standard
}

TEST_F(LocalServiceTest, ARefusalNamesTheRecordAndSaysWhatToDo) {
    m_company.Update();
    m_company.SendData(Payroll(1));
    OEPayrollRq* const data = Payroll(1);
    data->GetEmployee(0)->SetVXUniqueID("somebody-else");
    const std::string message = m_company.SendData(data).Data().GetMessage().GetText();
    EXPECT_TRUE(message.starts_with("Employee 1 (Person & Partner 1) has the ID of a different record")) << message;
    EXPECT_NE(message.find("restored backup. Send from"), message.npos) << message;
}

TEST_F(LocalServiceTest, ARepeatedEnrolmentGetsTheSameAccount) {
    const std::string userId = Enrol(m_service, "13-4561237");
    EXPECT_NE(Enrol(m_service, "13-4561237", "another1"), userId);
    EXPECT_NE(Enrol(m_service, "13-7654302"), userId);
    EXPECT_NE(Enrol(m_service, nullptr), Enrol(m_service, nullptr));
    m_service.SetServices(userId, LocalService::Status::Active, std::nullopt);
    EXPECT_EQ(Enrol(m_service, "13-4561237"), userId);
    EXPECT_EQ(
        Company(m_service, userId).Update().Update().GetDirectDepositStatus()->GetDirectDepositMode(), OEModeActive);

    m_service.Subscribe({.userId = "100200307", .employerId = "13-4561230", .pin = "pin4711x"});
    EXPECT_EQ(Enrol(m_service, "13-4561230"), "100200307");
    EXPECT_NE(Enrol(m_service, "13-4561230", "another1"), "100200307");
}

TEST_F(LocalServiceTest, EnrolsACompany) {
    Company fresh(m_service, Enrol(m_service, "13-4561237"));
    EXPECT_EQ(m_service.Holdings(fresh.userId).legalName, "Bakery & Sons");
    const Reply update = fresh.Update();
    EXPECT_EQ(update.Update().GetDirectDepositStatus()->GetDirectDepositMode(), OEModeApplied);
    EXPECT_FALSE(update.Update().GetTaxServiceStatus());
}

} // namespace
