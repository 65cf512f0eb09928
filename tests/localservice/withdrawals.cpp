// What the local service withdraws for a payroll, and how it reports that to the company.
#include "tests/localservice/company.h"

#include "app/host/staff.h"
#include "host/windows/http.h"

#include <vector>

namespace {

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
            if (withdrawal.GetTxLine(i)->GetPayrollItemID() == "20") return withdrawal.GetTxLine(i)->GetAmount();
        return OEPayrollAmount();
    }
    static OEPayrollAmount Sum(const OEPayrollTx& withdrawal) {
        OEPayrollAmount sum = withdrawal.GetAmount();
        for (std::uint32_t i = 0; i < withdrawal.GetNumTxLine(); ++i) sum.Add(withdrawal.GetTxLine(i)->GetAmount());
        return sum;
    }

protected:
    ServiceFolder m_folder;
    LocalService m_service{m_folder.path};
    Company m_company{m_service};
    Reply m_reply;
};

TEST_F(Withdrawals, OneForEachPayDate) {
    const auto reported = Send(Payroll(2));
    ASSERT_EQ(reported.size(), 1u);
    EXPECT_EQ(reported[0]->GetPayrollTxID(), "1");
    EXPECT_EQ(reported[0]->GetPayrollTxType(), OELiabilityCheckTx);
    EXPECT_TRUE(reported[0]->GetOnService());
    EXPECT_EQ(reported[0]->GetName(), "Halvern Payroll Service");
    EXPECT_EQ(Deposits(*reported[0]), sample::Dollars(2 * deposited));
    EXPECT_GT(reported[0]->GetNumTxLine(), 1u); // taxes too
    EXPECT_TRUE(Sum(*reported[0]).IsZero());
    EXPECT_EQ(m_reply.Update().GetPayrollTxNextID(), "2");
    EXPECT_TRUE(Send().empty());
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

TEST_F(Withdrawals, AVoidIsCreditedOnceWithTheTaxesThatWereWithdrawn) {
    const auto voidOf = [](std::int64_t id) {
        auto* const data = new OEPayrollRq;
        auto* const run = new OEPayrollRun;
        run->SetDatePayChecks(sample::Day(30));
        auto* const check = new OEPayCheckMod;
        check->SetPayCheckID(std::to_string(id));
        check->SetVoid(true);
        run->AppendPayCheckMod(check);
        data->AppendPayrollRun(run);
        return data;
    };
    ASSERT_EQ(Send(Payroll(1)).size(), 1u);
    const std::int64_t taxes = -m_service.Holdings(m_company.userId).transactions.at(0).cents - deposited;
    const std::int64_t withoutWithdrawal = host::Staff(m_service, m_company.userId).AddPaycheck("2024-07-03", 1);
    EXPECT_TRUE(Send(voidOf(withoutWithdrawal)).empty());

    const auto reported = Send(voidOf(1));
    ASSERT_EQ(reported.size(), 1u);
    EXPECT_EQ(reported[0]->GetAmount(), sample::Dollars(taxes));
    EXPECT_TRUE(Sum(*reported[0]).IsZero());
    EXPECT_TRUE(Send(voidOf(1)).empty());
}

} // namespace
