#include "efile/vendordatarequestsummary.h"

#include "app/host/host.h"
#include "host/hostbase/query.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/name.h"
#include "host/storehost/companyfile.h"
#include "tests/fixture/fixture.h"

namespace {

const DateType32 today(6, 12, 2024); // a Wednesday

class VendorRequest : public PayrollTest {
public:
    VendorRequest() {
        StopClockAt(today);
        CompanyFile::Create(":memory:");
        host::CompanyIsOpen();
        m_mill = CName(CName::newRecord);
        m_mill.SetName("Flour Mill");
        EXPECT_TRUE(m_mill.WriteToDisk(WriteNew));
    }
    std::uint32_t Pay(std::int32_t days, std::int64_t cents, std::int32_t status = 0,
                      std::int32_t recordKind = RECKIND_CHECK, std::uint8_t everSent = NeverSent) {
        TransTag trans;
        TargType& line = trans.AddTarget();
        line.Head().recordKind = recordKind;
        line.Head().date = DateAdd(today, days);
        line.Head().vendorDirectDeposit = true;
        line.Head().directDepositStatus = status;
        line.Head().payrollEverSent = everSent;
        line.SetName(m_mill);
        line.SetAllAmounts(BalFromCents(cents));
        return StoreTrans(trans);
    }

    VendorDataRequestSummary summary;

private:
    CName m_mill;
};

using Records = std::vector<std::uint32_t>;

TEST_F(VendorRequest, GroupsWhatIsSentByDay) {
    const std::uint32_t later = Pay(20, -12500), first = Pay(9, 1000), second = Pay(9, -250, 0, RECKIND_BILLPMTCHECK);
    const std::uint32_t voided = Pay(0, 700, 3);
    Pay(0, 800, 2);
    Pay(0, 900, 1); // sent already
    summary.CalculateVendorRequestTotals();

    Records unsent, voids;
    summary.GetUnsentDD4VPayments(unsent);
    summary.GetVoidedDD4VPayments(voids);
    EXPECT_EQ(unsent, (Records{later, first, second}));
    EXPECT_EQ(voids, Records{voided});
    EXPECT_EQ(summary.GetSecondPendingCount(), 1u);
    EXPECT_EQ(summary.GetTotal(), BalFromCents(13750));
    EXPECT_FALSE(summary.HasLatePayments());

    ASSERT_EQ(summary.GetRuns().size(), 2u);
    const VendorDataRequestSummary::Run& run = summary.GetRuns()[0];
    EXPECT_EQ(run.date, DateAdd(today, 9));
    EXPECT_EQ(run.total, BalFromCents(1250));
    ASSERT_EQ(run.payments.size(), 2u);
    EXPECT_EQ(run.payments[1].payee, "Flour Mill");
    EXPECT_EQ(run.payments[1].amount, BalFromCents(250));
    EXPECT_EQ(summary.GetRuns()[1].total, BalFromCents(12500));
}

TEST_F(VendorRequest, OnePaymentThatIsTooOldHoldsBackAllButTheVoidsOfTheSendCenter) {
    Pay(-7, 1000); // late, but not too old to be sent
    Pay(-8, -123456);
    Pay(3, 500);
    const std::uint32_t voided = Pay(0, 700, 3);
    summary.CalculateVendorRequestTotals();
    EXPECT_TRUE(summary.HasTooOldPayments());
    EXPECT_TRUE(summary.HasLatePayments());
    EXPECT_EQ(summary.GetUnsentCount(), 1u);
    EXPECT_EQ(summary.GetVoidedCount(), 1u);
    EXPECT_EQ(summary.GetTotal(), BalFromCents(124956));

    Records untouched{7};
    summary.GetUnsentDD4VPayments(untouched);
    summary.GetVoidedDD4VPayments(untouched);
    EXPECT_EQ(untouched, Records{7});
    EXPECT_EQ(summary.GetVoidsToReport(), Records{voided});
    std::vector<SummaryLine> expired(3);
    summary.GetExpiredDD4VPayments(expired);
    ASSERT_EQ(expired.size(), 1u);
    EXPECT_EQ(expired[0].sortDate, DateAdd(today, -8).AsTaxDate());
    EXPECT_EQ(expired[0].date, "06/04/2024");
    EXPECT_EQ(expired[0].name, "Flour Mill");
    EXPECT_EQ(expired[0].kind, "Vendor");
    EXPECT_EQ(expired[0].amount, "1,234.56");
}

TEST_F(VendorRequest, APaymentThatTheServiceMayHaveIsNeverTooOldOrLate) {
    const std::uint32_t unanswered = Pay(-400, 1000, 0, RECKIND_CHECK, SentUnanswered);
    summary.CalculateVendorRequestTotals();
    Records unsent;
    summary.GetUnsentDD4VPayments(unsent);
    EXPECT_EQ(unsent, Records{unanswered});
    EXPECT_FALSE(summary.HasTooOldPayments());
    EXPECT_FALSE(summary.HasLatePayments());
}

TEST_F(VendorRequest, BillPaymentsCountWhenTheCheckQueryFails) {
    Pay(9, 1000);
    Pay(9, 2000, 0, RECKIND_BILLPMTCHECK);
    FailQuery(QueryFailure::Fails);
    summary.CalculateVendorRequestTotals();
    EXPECT_EQ(summary.GetTotal(), BalFromCents(2000));
    EXPECT_EQ(log.checks, std::vector<std::string>{"(dqeChecks.DoQuery()).Succeeded()"});
}

TEST_F(VendorRequest, IsEmptyWithoutPayments) {
    summary.CalculateVendorRequestTotals();
    EXPECT_TRUE(summary.GetTotal().IsEmpty());
    EXPECT_EQ(summary.GetUnsentCount() + summary.GetVoidedCount() + summary.GetSecondPendingCount(), 0u);
    EXPECT_TRUE(summary.GetRuns().empty());
}

} // namespace
