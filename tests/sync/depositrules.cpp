// The same edits in companies with, without and after each service: what is allowed depends on who pays.
#include "host/filingbridge/eferecords.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/liability.h"
#include "host/wageassets/resources.h"
#include "resources/texts/confirmations.h"
#include "service/servicerecordchange.h"
#include "service/servicestates.h"
#include "sync/payrollservicehelper.h"
#include "tests/sync/withlocalservice.h"

#include <gmock/gmock.h>

namespace {

using namespace withservice;
using Status = host::LocalService::Status;

struct Company {
    const char* name;
    Plan plan; // at first, when its payroll is sent
    bool uploadsChecks;
    std::optional<Status> deposits, taxes; // from then on; without them the company has never had a service
    bool paysDeposits;
    TextId voidQuestion; // for a deposit whose date is not over
    bool hasAccount = true;
};

class WhoPays : public WithLocalService, public testing::WithParamInterface<Company> {
public:
    WhoPays() : WithLocalService(GetParam().plan) {
        if (GetParam().uploadsChecks) SetFeatureStatus(FeatureCLOUD2);
        deposit = Paycheck(Deposit());
        check = static_cast<std::uint32_t>(Number(
            "SELECT max(rec) FROM trans WHERE view = 20 AND rec NOT IN (SELECT trans FROM line WHERE "
            "ddAccountNumber <> '')"));
        if (GetParam().deposits) {
            EXPECT_TRUE(Send().sent);
            service.SetServices(userId, GetParam().deposits, GetParam().taxes);
            EXPECT_TRUE(Update().updated);
        } else {
            ForgetServices();
        }
        EXPECT_EQ(DirectDepositIsActive(), GetParam().paysDeposits);
    }

    static std::unique_ptr<CPaycheck> NextPaycheck(std::uint32_t paycheck) {
        std::unique_ptr<CPaycheck> copy = host::CopyPaycheck(paycheck);
        copy->SetDate({3, 25, 2025});
        return copy;
    }
    static std::int32_t Save(CPayrollTransaction& transaction) { return host::SaveTransaction(transaction).code; }
    static std::int32_t SaveWithHalfThePay(CPaycheck& paycheck) {
        paycheck.GetPayLine(CPaycheck::salaryLines, 0)->amount.value /= 2;
        return Save(paycheck);
    }
    std::int32_t SaveAsDeposit(CPaycheck& paycheck) const {
        const BalType pay = paycheck.GetNetAmount();
        CCalcPayItem& line = *paycheck.NewPayLine(CPaycheck::depositLines);
        line = *Read(deposit)->GetPayLine(CPaycheck::depositLines, 0);
        line.amount = -pay;
        return Save(paycheck);
    }
    // The agency has the amounts that the engine took. One of the two windows was opened before.
    static std::pair<std::int32_t, std::int32_t> SaveHigherTaxPayments(LiabilityPayment::EFPStatus status) {
        const auto record = static_cast<std::uint32_t>(
            Number("SELECT min(rec) FROM trans WHERE view = " + std::to_string(TVIEW_LIABCHECK)));
        const auto open = [record] {
            std::unique_ptr<CLiabilityCheck> payment;
            EXPECT_EQ(CLiabilityCheck::Create(record, nullptr, payment), 0);
            return payment;
        };
        const auto raise = [](CLiabilityCheck& payment) {
            payment.GetTEditHandle()->GetTrans()->GetTarget(1)->Fields().amount.value += 200'00;
            payment.SetAmount(BalAdd(payment.GetAmount(), BalFromCents(-200'00)));
            return Save(payment);
        };
        RunSql("UPDATE trans SET ePayStatus = '' WHERE rec = ?", record);
        const std::unique_ptr<CLiabilityCheck> openedBefore = open();
        RunSql("UPDATE trans SET ePayStatus = ? WHERE rec = ?", LiabilityPayment::EFPStatusText(status), record);
        const std::int32_t first = raise(*openedBefore);
        const std::unique_ptr<CLiabilityCheck> openedAfter = open();
        openedAfter->SetMemo("Paid");
        EXPECT_EQ(Save(*openedAfter), 0);
        return {first, raise(*openedAfter)};
    }
    // Returns the text of the question, or "" if there was none.
    std::string QuestionOfVoid() {
        std::string question;
        desk.OnForm(form::ConfirmVoid::Id, [&](FormDriver& form) {
            question = form.Text(form::ConfirmVoid::Message);
            form.Press(FormButton::Cancel);
        });
        host::VoidTransaction(*Read(deposit));
        return question;
    }

    std::uint32_t deposit = 0, check = 0;

private:
    static void ForgetServices() {
        RunSql("UPDATE trans SET payrollServiceID = 0, onlineState = 0, onService = 0");
        for (const FSFeature feature : {FeatureDD, FeatureTFP}) SetFeatureStatus(feature, ESG_FS_INACTIVE);
        if (GetParam().hasAccount) return;
        ASSERT_TRUE(ChangeServiceRecord([](ClassicPayrollService& record) { return record.SetEsWendraUserID({}); }));
    }
};

TEST_P(WhoPays, DecidesWhatCanBeSaved) {
    const Company& company = GetParam();
    const std::string expected = ResourceText(company.voidQuestion).str();
    EXPECT_EQ(QuestionOfVoid().substr(0, 30), expected.substr(0, 30)); // a date follows

    for (const LiabilityPayment::EFPStatus status : {LiabilityPayment::EFPSent, LiabilityPayment::EFPSubmitted})
        EXPECT_EQ(SaveHigherTaxPayments(status), std::pair(RESULT_WAS_SENT, RESULT_PAYMENT_SUBMITTED));
    const std::unique_ptr<CPaycheck> earlier = Read(deposit);
    earlier->SetMemo("Checked");
    earlier->SetDate({3, 12, 2025});
    EXPECT_EQ(Save(*earlier), 0);

    const std::unique_ptr<CPaycheck> sent = Read(deposit);
    EXPECT_EQ(CPaycheckPayrollServiceHelper(sent.get()).PreLockValidateForDelete(),
              company.voidQuestion ? RESULT_ITEM_ON_SERVICE : 0);

    const std::int32_t refusal = company.hasAccount && !company.paysDeposits ? RESULT_DEPOSIT_NOT_ACTIVE : 0;
    const std::unique_ptr<CPaycheck> paid = NextPaycheck(deposit), changed = NextPaycheck(check);
    EXPECT_EQ(Save(*paid), refusal);
    ASSERT_EQ(Save(*changed), 0);
    const std::int64_t pay = BalToCents(changed->GetNetAmount());
    EXPECT_EQ(SaveAsDeposit(*changed), refusal);
    if (!company.paysDeposits) return;

    EXPECT_EQ(SaveWithHalfThePay(*Read(paid->GetRecNum())), RESULT_DEPOSITS_EXCEED_PAY);
    ASSERT_TRUE(host::DeleteTransaction(*paid));
    const std::int64_t before = Withdrawn();
    EXPECT_TRUE(Send().sent);
    EXPECT_GE(Withdrawn() - before, pay);
}

INSTANTIATE_TEST_SUITE_P(
    Companies, WhoPays,
    testing::Values(
        Company{
            "DirectDeposit", Plan::DirectDeposit, false, Status::Active, Status::No, true, text::VoidInTimeForDeposit},
        Company{"DirectDepositAndUploads", Plan::DirectDeposit, true, Status::Active, Status::No, true,
                text::VoidInTimeForDeposit},
        Company{"DirectDepositHasEnded", Plan::DirectDeposit, false, Status::Terminated, Status::No, false,
                text::VoidWithoutDirectDeposit},
        Company{"OnlyUploadsGoOn", Plan::DirectDeposit, true, Status::Terminated, Status::No, false,
                text::VoidWithoutDirectDeposit},
        Company{"BothServices", Plan::TaxService, false, Status::Active, Status::Active, true, text::VoidInTimeForBoth},
        Company{"TheTaxServiceHasEnded", Plan::TaxService, false, Status::Active, Status::Terminated, false,
                text::VoidWithoutDirectDeposit},
        Company{"OnlyTheTaxServiceGoesOn", Plan::TaxService, false, Status::Terminated, Status::Active, false,
                text::VoidInTimeForBoth},
        Company{"BothServicesHaveEnded", Plan::TaxService, false, Status::Terminated, Status::Terminated, false,
                text::VoidWithoutDirectDeposit},
        Company{"OnlyUploads", Plan::DirectDeposit, true, {}, {}, false, {}},
        Company{"NoService", Plan::DirectDeposit, false, {}, {}, false, {}, /*hasAccount=*/false}),
    [](const auto& info) { return info.param.name; });

} // namespace
