// What the local service withdraws for a payroll, and how it reports that to the company.
#include "tests/localservice/company.h"

#include "app/host/staff.h"
#include "host/windows/clock.h"
#include "host/windows/http.h"

#include <sqlite3.h>
#include <vector>

namespace {

// The sample's paychecks are dated Wednesday, July 3, 2024. Their cut-off is on July 1 at 5 pm Pacific time.
constexpr SystemTime beforeCutoff{2024, 7, 1, 23, 0}, afterCutoff{2024, 7, 2, 0, 1}, onPayDate{2024, 7, 3, 12}; // UTC

OEPayrollRq* VoidOf(std::int64_t id) {
    auto* const data = new OEPayrollRq;
    auto* const run = new OEPayrollRun;
    run->SetDatePayChecks(sample::Day(30));
    auto* const check = new OEPayCheckMod;
    check->SetPayCheckID(std::to_string(id));
    check->SetVoid(true);
    run->AppendPayCheckMod(check);
    data->AppendPayrollRun(run);
    return data;
}

class Withdrawals : public testing::Test {
public:
    // Sends the data and returns the transactions in the response.
    std::vector<const OEPayrollTx*> Send(OEPayrollRq* data = new OEPayrollRq) {
        m_company.Update();
        m_reply = m_company.SendData(data);
        std::vector<const OEPayrollTx*> reported;
        if (m_reply.parsed != OEParseGood) return reported;
        EXPECT_EQ(m_reply.Data().GetSeverity(), OESeverityInfo) << m_reply.Data().GetMessage().GetText();
        const auto& payroll = static_cast<const OEPayrollRs&>(*m_reply.Update().GetTrans(0)->GetActualResponse());
        for (std::uint32_t i = 0; i < payroll.GetNumPayrollTx(); ++i) reported.push_back(payroll.GetPayrollTx(i));
        return reported;
    }
    static OEPayrollAmount Deposits(const OEPayrollTx& withdrawal) {
        for (std::uint32_t i = 0; i < withdrawal.GetNumTxLine(); ++i)
            if (withdrawal.GetTxLine(i)->GetIsDirectDeposit()) return withdrawal.GetTxLine(i)->GetAmount();
        return OEPayrollAmount();
    }
    static OEPayrollAmount Sum(const OEPayrollTx& withdrawal) {
        OEPayrollAmount sum = withdrawal.GetAmount();
        for (std::uint32_t i = 0; i < withdrawal.GetNumTxLine(); ++i) sum.Add(withdrawal.GetTxLine(i)->GetAmount());
        return sum;
    }
    void SetClock(const SystemTime& utc) { m_service.SetClock(FromSystemTime(utc)); }

protected:
    ServiceFolder m_folder;
    LocalService m_service{m_folder.path};
    Company m_company{m_service};
    Reply m_reply;
};

TEST_F(Withdrawals, OneForEachPayDate) {
    OEPayrollRq* const data = Payroll(3);
    data->GetPayrollRun(0)->GetPayCheck(2)->SetDateTx(sample::Day(31)); // a later one
    const auto reported = Send(data);
    ASSERT_EQ(reported.size(), 2u);
    EXPECT_EQ(reported[0]->GetPayrollTxID(), "1");
    EXPECT_EQ(reported[0]->GetPayrollTxType(), OELiabilityCheckTx);
    EXPECT_TRUE(reported[0]->GetOnService());
    EXPECT_EQ(reported[0]->GetName(), "Halvern Payroll Service");
    EXPECT_EQ(Deposits(*reported[0]), sample::Dollars(2 * deposited));
    EXPECT_EQ(Deposits(*reported[1]), sample::Dollars(deposited));
    EXPECT_GT(reported[0]->GetNumTxLine(), 1u); // taxes too
    EXPECT_TRUE(Sum(*reported[0]).IsZero());
    EXPECT_EQ(m_reply.Update().GetPayrollTxNextID(), "3");
    EXPECT_TRUE(Send().empty());
}

TEST_F(Withdrawals, AreNotRepeatedForAPaycheckWhoseStoredRecordIsDamaged) {
    ASSERT_EQ(Send(Payroll(1)).size(), 1u);
    sqlite3* file = nullptr;
    sqlite3_open((m_folder.path + "/" + m_company.userId + ".account").c_str(), &file);
    const char* const damage = "UPDATE record SET text = substr(text, 1, 60) WHERE text LIKE '<PAYCHKMOD>%'";
    EXPECT_EQ(sqlite3_exec(file, damage, nullptr, nullptr, nullptr), SQLITE_OK);
    EXPECT_EQ(sqlite3_changes(file), 1);
    sqlite3_close(file);

    EXPECT_EQ(m_company.SendData(Payroll(1)).web.status, 500);
    EXPECT_EQ(m_company.Update().Update().GetPayrollTxNextID(), "2");
}

TEST_F(Withdrawals, AnAmountThatCouldOverflowASumIsRefused) {
    OEPayrollRq* const data = Payroll(1);
    OEPayCheck& check = *data->GetPayrollRun(0)->GetPayCheck(0);
    check.SetAmount(OEPayrollAmount::Read("92233720368547758.07").value());
    const Reply reply = m_company.SendData(data);
    ASSERT_EQ(reply.parsed, OEParseGood) << reply.web.status;
    EXPECT_EQ(
        reply.Data().GetMessage(), "The payroll data has an amount that is too large. Correct it and send again.");
    EXPECT_TRUE(m_service.Holdings(m_company.userId).transactions.empty());
}

TEST_F(Withdrawals, ComeWithTheUpdateWhenTheResponseWasLost) {
    m_service.Misbehave("cut", 1, LocalService::Pass::Data);
    EXPECT_TRUE(Send(Payroll(2)).empty());
    const Reply update = m_company.Update();
    ASSERT_EQ(update.Update().GetPayrollUpdateData()->GetNumPayrollTxMod(), 1u);
    EXPECT_EQ(Deposits(*update.Update().GetPayrollUpdateData()->GetPayrollTxMod(0)), sample::Dollars(2 * deposited));
    EXPECT_TRUE(Send(Payroll(2)).empty());
    EXPECT_EQ(m_service.Holdings(m_company.userId).transactions.size(), 1u);
}

TEST_F(Withdrawals, AreResentToACompanyThatAppliesNoUpdates) {
    m_service.Misbehave("cut", 2, LocalService::Pass::Data);
    EXPECT_TRUE(Send(Payroll(2)).empty());
    m_service.SetServices(m_company.userId, LocalService::Status::Terminated, LocalService::Status::No);
    EXPECT_TRUE(Send().empty());
    const auto reported = Send();
    ASSERT_EQ(reported.size(), 1u);
    EXPECT_EQ(Deposits(*reported[0]), sample::Dollars(2 * deposited));
    EXPECT_TRUE(Send().empty());
}

TEST_F(Withdrawals, CoverOnlyTheIncreaseOfAChangedPaycheck) {
    m_service.SetPin(m_company.userId, m_company.pin);
    m_company.Update();
    m_service.SetServices(m_company.userId, LocalService::Status::Active, LocalService::Status::Terminated);
    ASSERT_EQ(Send(Payroll(2)).size(), 1u);
    const auto change = [](std::int64_t more) {
        auto* const data = new OEPayrollRq;
        auto* const run = new OEPayrollRun;
        run->SetDatePayChecks(sample::Day(30));
        auto* const check = Paycheck<OEPayCheckMod>(1, 1);
        check->AppendDirectDepositLine(sample::PayLine<OEDirectDepositLine>("20", -more));
        check->SetAmount(sample::Dollars(netPay - more));
        run->AppendPayCheckMod(check);
        data->AppendPayrollRun(run);
        return data;
    };
    const auto reported = Send(change(100'00));
    ASSERT_EQ(reported.size(), 1u);
    EXPECT_EQ(reported[0]->GetAmount(), sample::Dollars(-100'00));
    EXPECT_EQ(reported[0]->GetNumTxLine(), 1u); // it no longer pays the taxes
    EXPECT_TRUE(Send(change(50'00)).empty());
}

TEST_F(Withdrawals, AVoidIsCreditedOnceWithTheTaxesThatWereWithdrawnAlsoAfterTheEndOfTheTaxService) {
    SetClock(onPayDate);
    ASSERT_EQ(Send(Payroll(1)).size(), 1u);
    const std::int64_t taxes = -m_service.Holdings(m_company.userId).transactions.at(0).cents - deposited;
    const std::int64_t withoutWithdrawal = host::Staff(m_service, m_company.userId).AddPaycheck("2024-07-03", 1);
    EXPECT_TRUE(Send(VoidOf(withoutWithdrawal)).empty());

    m_service.SetServices(m_company.userId, std::nullopt, LocalService::Status::Terminated);
    const auto reported = Send(VoidOf(1));
    ASSERT_EQ(reported.size(), 1u);
    EXPECT_EQ(reported[0]->GetAmount(), sample::Dollars(taxes));
    EXPECT_TRUE(Sum(*reported[0]).IsZero());
    EXPECT_TRUE(Send(VoidOf(1)).empty());
}

TEST_F(Withdrawals, AVoidBeforeTheCutoffIsCreditedOnceWithTheDepositThatWasWithdrawn) {
    const auto creditFor = [&](std::int64_t id) {
        const auto reported = Send(VoidOf(id));
        return !reported.empty() && Deposits(*reported[0]) == sample::Dollars(-deposited);
    };
    const auto paid = [&] { return m_service.Holdings(m_company.userId).Deposited(); };
    SetClock(beforeCutoff);
    ASSERT_EQ(Send(Payroll(3)).size(), 1u);
    host::Staff staff(m_service, m_company.userId);
    staff.ReturnDeposit(2, "2024-07-01", "Account closed");
    const std::int64_t withoutWithdrawal = staff.AddPaycheck("2024-07-03", 1);
    EXPECT_EQ(paid(), 2 * deposited);
    EXPECT_FALSE(creditFor(withoutWithdrawal));
    EXPECT_FALSE(creditFor(2));
    EXPECT_TRUE(creditFor(1));
    EXPECT_TRUE(Send(VoidOf(1)).empty());
    SetClock(afterCutoff);
    EXPECT_FALSE(creditFor(3));
    EXPECT_EQ(paid(), deposited) << "the employee keeps the money";
}

TEST_F(Withdrawals, AnEqualPaycheckInPlaceOfAVoidedOneWithdrawsNothing) {
    SetClock(beforeCutoff);
    ASSERT_EQ(Send(Payroll(1)).size(), 1u);
    OEPayrollRq* const data = VoidOf(1);
    data->GetPayrollRun(0)->AppendPayCheck(Paycheck<OEPayCheck>(2, 1));
    EXPECT_TRUE(Send(data).empty());
}

} // namespace
