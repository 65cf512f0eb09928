// Which disburse advices the local service refuses.
#include "tests/localservice/company.h"

#include <gmock/gmock.h>

#include <map>

namespace {

using Taxes = std::multimap<std::string, std::int64_t>; // cents by payroll item

// Each tax line of a sample paycheck has this amount. Item 16 is paid by the company.
constexpr std::int64_t tax = -76'50;

Taxes TaxesOf(std::int64_t paychecks) {
    Taxes taxes{{"16", -tax * paychecks}};
    for (const char* const item : {"11", "12", "13", "14", "15"}) taxes.emplace(item, tax * paychecks);
    return taxes;
}

OEPayrollRq* Advised(OEPayrollRq* data, const Taxes& taxes, std::int64_t total = 0) {
    auto* const advice = new OEDisburseAdvice;
    for (const auto& [item, cents] : taxes) {
        auto* const liability = new OETaxLiability;
        liability->SetPayrollItemID(item);
        liability->SetCurAmount(sample::Dollars(cents));
        advice->AppendTaxLiability(liability);
        total += cents;
    }
    advice->SetTaxLiabilityAmount(sample::Dollars(total));
    data->GetPayrollRun(0)->SetDisburseAdvice(advice);
    return data;
}

OEPayrollRq* VoidOfFirstPaycheck() {
    auto* const data = new OEPayrollRq;
    auto* const run = new OEPayrollRun;
    run->SetDatePayChecks(sample::Day(30));
    auto* const check = Paycheck<OEPayCheckMod>(1, 1);
    check->SetVoid(true);
    run->AppendPayCheckMod(check);
    data->AppendPayrollRun(run);
    return data;
}

class DisburseAdvices : public testing::Test {
public:
    // Returns the reason for the refusal, or "" if the data was accepted.
    std::string Send(OEPayrollRq* data) {
        m_company.Update();
        const Reply reply = m_company.SendData(data);
        return reply.Data().GetSeverity() == OESeverityInfo ? "" : reply.Data().GetMessage().GetText();
    }

protected:
    ServiceFolder m_folder;
    LocalService m_service{m_folder.path};
    Company m_company{m_service};
};

using testing::HasSubstr;

TEST_F(DisburseAdvices, MustMatchThePaychecksItemByItem) {
    EXPECT_THAT(Send(Advised(Payroll(2), TaxesOf(2), 1)), HasSubstr("don't add up to its total"));
    Taxes shifted = TaxesOf(2), lacking = TaxesOf(2), withTips = TaxesOf(1);
    shifted.insert({{"12", 1}, {"13", -1}});
    EXPECT_THAT(Send(Advised(Payroll(2), shifted)), HasSubstr("payroll item 12"));
    lacking.erase("16");
    EXPECT_THAT(Send(Advised(Payroll(2), lacking)), HasSubstr("payroll item 16"));
    EXPECT_TRUE(m_service.Holdings(m_company.userId).paychecks.empty());

    withTips.merge(TaxesOf(1));
    EXPECT_EQ(Send(Advised(Payroll(2), withTips)), "");
    EXPECT_EQ(Send(Advised(Payroll(2), TaxesOf(2))), "") << "a repeat after a lost reply";
}

TEST_F(DisburseAdvices, AVoidIsSubtractedOnce) {
    ASSERT_EQ(Send(Payroll(2)), "");
    EXPECT_THAT(Send(Advised(VoidOfFirstPaycheck(), TaxesOf(0))), HasSubstr("disburse advice"));
    EXPECT_EQ(Send(Advised(VoidOfFirstPaycheck(), TaxesOf(-1))), "");
    for (const std::int64_t paychecks : {-1, 0})
        EXPECT_EQ(Send(Advised(VoidOfFirstPaycheck(), TaxesOf(paychecks))), "") << "a repeat is not checked";
}

TEST_F(DisburseAdvices, AreNotCheckedWithoutTheTaxService) {
    m_service.SetPin(m_company.userId, m_company.pin);
    m_service.SetServices(m_company.userId, LocalService::Status::Active, LocalService::Status::Terminated);
    EXPECT_EQ(Send(Advised(Payroll(2), TaxesOf(0))), "");
}

} // namespace
