// The disburse advice of whole uploads. Its amounts are compared with sums over the lines of the company file, and the
// local service has to accept it.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/edits.h"
#include "app/host/host.h"
#include "app/host/sendcenter.h"
#include "exchange/payrolllevelhandler.h"
#include "foundation/deletedlogs.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/desk/drivers.h"
#include "host/entryeditor/paylines.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/query.h"
#include "host/journalengine/store.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/liability.h"
#include "host/postings/paycheck.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/windows/machine.h"
#include "mapping/pscutil.h"
#include "resources/forms.h"
#include "service/preservicedata.h"
#include "service/psmark.h"
#include "sync/payrollruns.h"
#include "sync/psmanage.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"
#include "tests/localservice/company.h"

#include <gmock/gmock.h>

#include <cmath>
#include <map>

namespace {

using Levels = CPayrollLevelHandler;

constexpr DateType32 today{8, 16, 2024}, payDay{8, 23, 2024}, secondPayDay{8, 30, 2024};

// The cents of one payroll item, with the sign of the liability.
struct Tax {
    std::int64_t amount = 0, wageBase = 0, tipsWageBase = 0;
    bool operator==(const Tax&) const = default;
};
void PrintTo(const Tax& tax, std::ostream* out) {
    *out << tax.amount << " on " << tax.wageBase << " with tips " << tax.tipsWageBase;
}
using Taxes = std::map<std::int64_t, Tax>; // by service ID

Taxes Less(Taxes taxes, const Taxes& less) {
    for (const auto& [id, tax] : less) {
        taxes[id] = {taxes[id].amount - tax.amount, taxes[id].wageBase - tax.wageBase,
                     taxes[id].tipsWageBase - tax.tipsWageBase};
    }
    return taxes;
}

const std::string accruals = "t.view IN (20, 22, 23, 28)", payments = "t.view IN (21, 30, 31, 32)";

std::string From(DateType32 first, DateType32 last) {
    return " AND t.payrollDate BETWEEN " + std::to_string(first.Raw()) + " AND " + std::to_string(last.Raw());
}
std::string On(DateType32 day) { return From(day, day); }

// Sums the tax lines of the transactions `t` that meet the condition.
Taxes Booked(const std::string& condition) {
    Taxes taxes;
    for (Statement items("SELECT rec FROM pay_item WHERE type BETWEEN 6 AND 10"); items.Step();) {
        Statement sum("SELECT sum(amount), sum(wageBase), sum(tipsWageBase) FROM line l JOIN trans t ON "
                      "t.rec = l.trans WHERE NOT major AND payItem = ? AND " +
                      condition);
        sum.Bind(1, items.Int(0)).Step();
        const CCPayItem item(static_cast<std::int32_t>(items.Int(0)));
        taxes[item.GetPayrollServiceID()] = {sum.Int(0), sum.Int(1), sum.Int(2)};
    }
    return taxes;
}

std::int64_t Cents(const OEPayrollAmount& amount) { return BalToCents(OfxPayrollAmountToVXBalType(amount)); }

using Getter = OEPayrollAmount (OETaxLiability::*)() const;

// Puts wages and tips together again, and checks that the tax on the tips is their share.
Taxes Advised(const OEDisburseAdvice& advice, Getter amount, Getter wageBase) {
    constexpr OEFederalTax firstTaxOnTips = 7;
    Taxes taxes;
    for (std::uint32_t i = 0; i < advice.GetNumTaxLiability(); ++i) {
        const OETaxLiability& liability = *advice.GetTaxLiability(i);
        const Tax part{Cents((liability.*amount)()), Cents((liability.*wageBase)())};
        Tax& tax = taxes[OfxStringToLong(liability.GetPayrollItemID())];
        tax = {tax.amount + part.amount, tax.wageBase + part.wageBase};
        if (liability.GetFederalTax() < firstTaxOnTips) continue;
        tax.tipsWageBase = part.wageBase;
        const double share = tax.wageBase == 0 ? 0 : 1.0 * tax.amount * part.wageBase / tax.wageBase;
        EXPECT_EQ(part.amount, std::llround(share));
    }
    return taxes;
}

void ExpectAdvice(const OEPayrollRun& run, std::int32_t taxQuarter, const Taxes& current, const Taxes& quarter,
                  const Taxes& year) {
    SCOPED_TRACE(DateToString(OfxPayrollDateTimeToVXDate(run.GetDatePayChecks()), FourDigitYear).str());
    const OEDisburseAdvice* const advice = run.GetDisburseAdvice();
    ASSERT_TRUE(advice);
    EXPECT_EQ(static_cast<std::int32_t>(advice->GetTaxQtr()), taxQuarter);
    EXPECT_EQ(Advised(*advice, &OETaxLiability::GetCurAmount, &OETaxLiability::GetCurWageBase), current);
    EXPECT_EQ(Advised(*advice, &OETaxLiability::GetQtrAmount, &OETaxLiability::GetQtrWageBase), quarter);
    EXPECT_EQ(Advised(*advice, &OETaxLiability::GetYtdAmount, &OETaxLiability::GetYtdWageBase), year);
    std::int64_t total = 0;
    for (const auto& [id, tax] : current) total += tax.amount;
    EXPECT_EQ(Cents(advice->GetTaxLiabilityAmount()), total);
}

std::vector<const OEPayrollRun*> RunsOn(const OEPayrollRq& upload, DateType32 day) {
    std::vector<const OEPayrollRun*> runs;
    for (std::uint32_t i = 0; i < upload.GetNumPayrollRun(); ++i) {
        const OEPayrollRun* const run = upload.GetPayrollRun(i);
        if (OfxPayrollDateTimeToVXDate(run->GetDatePayChecks()) == day) runs.push_back(run);
    }
    return runs;
}

std::vector<std::uint32_t> PaychecksOn(DateType32 day) {
    std::vector<std::uint32_t> paychecks;
    for (Statement all("SELECT rec FROM trans t WHERE view = 20" + On(day) + " ORDER BY rec"); all.Step();)
        paychecks.push_back(static_cast<std::uint32_t>(all.Int(0)));
    return paychecks;
}

// The bakery has paid since last December. The example has no taxes on tips, so a fifth of all wages become tips.
class DisburseAdviceTest : public PayrollTest {
public:
    DisburseAdviceTest() {
        StopClockAt(today);
        example::MakeBakery(":memory:", {.employees = 8, .payDates = 19, .newest = payDay});
        for (std::uint32_t record = 1; record <= TransTable().Last(); ++record) GiveTips(record);
        host::CompanyIsOpen();
        example::GiveServices();
    }

    static void GiveTips(std::uint32_t record) {
        TransTag trans;
        ASSERT_TRUE(TransTag::ReadTrans(record, &trans));
        if (trans.GetMaster()->Fields().view != TVIEW_PAYCHECK) return;
        for (std::int32_t i = 1; i <= trans.GetNumTargets(); ++i) {
            TargType& line = *trans.GetTarget(i);
            const std::int16_t special = line.GetPayItem().GetSpecial();
            if (special >= MedicareCompany && special <= SocialSecurityEmployee)
                line.SetTipsWageBase(BalFromCents(BalToCents(line.GetWageBase()) / 5));
        }
        ASSERT_NE(StoreTrans(trans), 0u);
    }

    // Saves an adjustment of a company-paid tax that names no employee.
    static void Adjust(DateType32 effective, std::int64_t cents) {
        std::unique_ptr<CLiabilityAdjust> adjustment;
        ASSERT_EQ(CLiabilityAdjust::Create(0, std::make_unique<TXNConfirm>(), adjustment), 0);
        adjustment->SetDate(today);
        adjustment->SetThruDate(effective);
        CCalcPayItem line;
        line.SetPayItem(CCPayItem().FindSpecialPayItem(FederalUnemployment));
        line.amount = BalFromCents(cents);
        line.wageBase = BalFromCents(cents * 100);
        AddItemTargets(*adjustment->GetTEditHandle()->GetTrans(), line);
        adjustment->GetAccountLine().SetLiabAdjustType(LIABADJUST_ADJUST);
        adjustment->GetAccountLine().SetAccount(line.GetExpenseAccount());
        const host::EditResult saved = host::SaveTransaction(*adjustment);
        ASSERT_TRUE(saved) << saved.reason;
    }

    static void PayAgain(std::uint32_t paycheck, DateType32 day) {
        const std::unique_ptr<CPaycheck> copy = host::CopyPaycheck(paycheck);
        copy->SetDate(day);
        const host::EditResult saved = host::SaveTransaction(*copy);
        ASSERT_TRUE(saved) << saved.reason;
    }

    // Returns what a send would post, or null if that cannot be built.
    static std::unique_ptr<OEPayrollRq> Upload(Levels::PayrollLevel which = Levels::OstrelLevel) {
        const UploadLevel level{Levels(which)};
        CPayrollServiceManager manager(nullptr);
        manager.m_bSendTaxReady = which == Levels::BalanceFileLevel;
        if (manager.m_bSendTaxReady) manager.m_dtFileQuarterStart = {7, 1, 2024};
        auto upload = std::make_unique<OEPayrollRq>();
        return manager.AddOfxUploadData(upload.get()) ? std::move(upload) : nullptr;
    }

    // Marks the whole year, as the sign-up for the tax service does.
    static void PrepareFirstUpload() {
        ASSERT_TRUE(MarkPayrollServiceItems({1, 1, 2024}, false));
        SetFeatureStatus(FeatureTFP, ESG_FS_VERIFIED);
    }

    const std::string year = accruals + From({1, 1, 2024}, {12, 31, 2024});
    const std::string quarter = accruals + From({7, 1, 2024}, {9, 30, 2024});
};

TEST_F(DisburseAdviceTest, ARunAdvisesWhatIsNewOnItsDateWithItsQuarterAndYear) {
    LocalService service(Folder() / "service");
    SetCatalogue("DirectDeposit", "DDEmpPayUrl", service.Address());
    SetConnected(true);
    desk.AllowBoxes();
    desk.OnDialog("pin", [](Values& values) {
        values["pin"] = "4711";
        return true;
    });
    const host::SendReport first = host::SendPayroll();
    ASSERT_TRUE(first.sent) << first.message;

    const std::vector<std::uint32_t> sent = PaychecksOn(payDay);
    const std::string isNew = " AND t.rec > " + std::to_string(TransTable().Last());
    PayAgain(sent.at(1), payDay);
    PayAgain(sent.at(0), secondPayDay);
    PayAgain(sent.at(2), secondPayDay);
    Adjust(secondPayDay, 3'17);
    Adjust(DateSub(secondPayDay, 2), 40'00); // on a day without a run
    const Taxes voided = Booked("t.rec = " + std::to_string(sent.at(0)));
    desk.OnForm(form::ConfirmVoid::Id, [](FormDriver& form) {
        form.Tick(form::ConfirmVoid::Understood, true);
        form.Press(FormButton::Ok);
    });
    desk.OnForm(form::SendAfterVoid::Id, [](FormDriver& form) { form.Press(FormButton::Ok); });
    std::unique_ptr<CPaycheck> paycheck;
    ASSERT_EQ(CPaycheck::Create(sent.at(0), std::make_unique<TXNConfirm>(), paycheck), 0);
    const host::EditResult wasVoided = host::VoidTransaction(*paycheck);
    ASSERT_TRUE(wasVoided) << wasVoided.reason;

    const std::unique_ptr<OEPayrollRq> upload = Upload();
    ASSERT_TRUE(upload);
    ASSERT_EQ(upload->GetNumPayrollRun(), 2u);
    // The quarter has only what the service knows; the year also has the payroll before it.
    const Taxes known = Booked(quarter + " AND t.payrollServiceID");
    EXPECT_NE(known, Booked(quarter));
    ExpectAdvice(
        *RunsOn(*upload, payDay).at(0), 3, Less(Booked(accruals + On(payDay) + isNew), voided), known, Booked(year));
    ExpectAdvice(*RunsOn(*upload, secondPayDay).at(0), 3, Booked(accruals + On(secondPayDay)), known, Booked(year));

    const host::SendReport second = host::SendPayroll(); // the service checks the taxes
    EXPECT_TRUE(second.sent) << second.message;
}

TEST_F(DisburseAdviceTest, AVoidedPaymentChangesNoAmount) {
    Statement first("SELECT min(rec) FROM trans WHERE view = 21");
    first.Step();
    const auto record = static_cast<std::uint32_t>(first.Int(0));
    first.Reset();
    RunSql("UPDATE trans SET date = ?1, thruDate = ?1, payrollDate = ?1, payrollServiceID = 1, payrollEverSent = 1 "
           "WHERE rec = ?2",
           payDay.Raw(), record);
    GetPPayrollDynPrefs()->SetServerNextPayrollTxID(2);
    ASSERT_NE(Booked(payments + On(payDay)), Booked("0"));
    std::unique_ptr<CLiabilityCheck> payment;
    ASSERT_EQ(CLiabilityCheck::Create(record, std::make_unique<TXNConfirm>(), payment), 0);
    desk.OnForm(form::SendAfterVoid::Id, [](FormDriver& form) { form.Press(FormButton::Ok); });
    ASSERT_TRUE(host::VoidTransaction(*payment));

    const std::unique_ptr<OEPayrollRq> upload = Upload();
    ASSERT_TRUE(upload);
    const Taxes current = Booked(accruals + On(payDay));
    ExpectAdvice(*upload->GetPayrollRun(0), 3, current, current, Booked(year));
}

TEST_F(DisburseAdviceTest, RunsOfThreeYearsHaveTheirOwnQuartersAndYears) {
    GetPPayrollDynPrefs()->SetWendraDtActive(DateToDateAndTime({1, 2, 2023}, 12, 0, 0));
    constexpr DateType32 lastYear{12, 29, 2023}, nextYear{1, 3, 2025};
    TransTag moved;
    ASSERT_TRUE(TransTag::ReadTrans(PaychecksOn(payDay).at(0), &moved));
    moved.GetTarget(0)->SetDate(nextYear);
    ASSERT_NE(StoreTrans(moved), 0u);
    RunSql("UPDATE trans AS t SET payrollServiceID = 1000 + rec, onlineState = 1 WHERE view = 20" + On(lastYear));

    const std::unique_ptr<OEPayrollRq> upload = Upload();
    ASSERT_TRUE(upload);
    const Taxes last = Booked(accruals + On(lastYear)), now = Booked(accruals + On(payDay)),
                next = Booked(accruals + On(nextYear));
    ExpectAdvice(*RunsOn(*upload, lastYear).at(0), 4, last, last, Booked(accruals + From({1, 1, 2023}, lastYear)));
    ExpectAdvice(*RunsOn(*upload, payDay).at(0), 3, now, now, Booked(year));
    ExpectAdvice(*RunsOn(*upload, nextYear).at(0), 1, next, next, next);
}

TEST_F(DisburseAdviceTest, APaycheckSavedAfterTheUploadWasCollectedIsNotAdvisedWithIt) {
    const UploadLevel level{Levels(Levels::OstrelLevel)};
    CUploadDataInfo collected;
    ASSERT_TRUE(collected.Collect(level));
    const Taxes current = Booked(accruals + On(payDay));
    PayAgain(PaychecksOn(payDay).at(0), payDay);
    OEPayrollRq upload;
    std::int32_t status = 0;
    ASSERT_TRUE(CPayrollRunDataManager(upload, collected, status).AddOfxPayrollRun());
    ExpectAdvice(*upload.GetPayrollRun(0), 3, current, Booked(accruals + On(payDay)), Booked(year));
}

// The upload may or may not have that void, so its log lines could be advised twice or too early.
TEST_F(DisburseAdviceTest, AVoidByAnotherUserDuringTheBuildFailsIt) {
    WendraPaycheckTaxLineTag line{
        .payItem = 999, .amount = BalFromCents(-1), .wageBase = {}, .tipsWageBase = {}, .date = payDay};
    ASSERT_TRUE(CWendraVoidPaycheckLog().Append(&line));
    bool voided = false;
    const Util::LogSink otherUser([&](const Util::LogLine& logged) { // the build logs the unknown item
        if (logged.text.find("payroll item 999") != std::string::npos && !std::exchange(voided, true))
            CWendraVoidPaycheckLog().Append(&line);
    });
    EXPECT_FALSE(Upload());
    EXPECT_TRUE(voided);
    EXPECT_TRUE(Upload());
}

TEST_F(DisburseAdviceTest, AFirstUploadAdvisesEachPaymentEarlierQuarterAndAccrualDate) {
    constexpr DateType32 endOfFirst{3, 31, 2024}, endOfSecond{6, 30, 2024}, withoutPaychecks{7, 31, 2024};
    Adjust(withoutPaychecks, 3'17); // July's taxes were paid for that day too
    Adjust({5, 7, 2024}, 40'00);
    Adjust({1, 2, 2025}, 1'00); // belongs to the advices of next year
    PrepareFirstUpload();
    std::unique_ptr<OEPayrollRq> upload = Upload(Levels::BalanceFileLevel);
    ASSERT_TRUE(upload);

    const Taxes none = Booked("0");
    for (const DateType32 day : {endOfFirst, endOfSecond, withoutPaychecks}) {
        const std::vector<const OEPayrollRun*> runs = RunsOn(*upload, day);
        ASSERT_EQ(runs.size(), 2u);
        EXPECT_NE(Booked(payments + On(day)), none);
        ExpectAdvice(*runs[0], DateToQuarterNumber(day), Less(none, Booked(payments + On(day))), none, none);
        EXPECT_TRUE(runs[0]->GetDisburseAdvice()->GetTaxLiability(0)->GetYtdAmount().IsEmpty());
    }
    const Taxes first = Booked(accruals + From({1, 1, 2024}, endOfFirst));
    const Taxes second = Booked(accruals + From({4, 1, 2024}, endOfSecond));
    ExpectAdvice(*RunsOn(*upload, endOfFirst).at(1), 1, first, first, first);
    ExpectAdvice(
        *RunsOn(*upload, endOfSecond).at(1), 2, second, second, Booked(accruals + From({1, 1, 2024}, endOfSecond)));
    for (const DateType32 day : {withoutPaychecks, payDay})
        ExpectAdvice(*RunsOn(*upload, day).back(), 3, Booked(accruals + On(day)), Booked(quarter), Booked(year));
    EXPECT_EQ(RunsOn(*upload, payDay).size(), 1u);
    EXPECT_EQ(RunsOn(*upload, {6, 28, 2024}).at(0)->GetDisburseAdvice(), nullptr); // part of its quarter's advice
    EXPECT_TRUE(RunsOn(*upload, {12, 31, 2023}).empty());                          // January paid last year's taxes

    // The service notices a payment or an adjustment that the advices have and the upload lacks.
    const LocalService service(Folder() / "service");
    Company company(service);
    company.Update();
    for (const TViewType view : {TVIEW_LIABCHECK, TVIEW_LIABADJUST}) {
        RunSql("UPDATE trans SET onlineState = 0 WHERE view = ? AND onlineState", view);
        const Reply refused = company.SendData(Upload(Levels::BalanceFileLevel).release());
        EXPECT_THAT(refused.Data().GetMessage().GetText(), testing::HasSubstr("disburse advice")) << view;
        RunSql("UPDATE trans SET onlineState = 1 WHERE view = ? AND payrollServiceID", view);
    }
    const Reply reply = company.SendData(upload.release());
    EXPECT_EQ(reply.Data().GetSeverity(), OESeverityInfo) << reply.Data().GetMessage().GetText();
}

TEST_F(DisburseAdviceTest, NoFailedQueryOrReadLeavesAnAdviceWithoutItsAmounts) {
    for (const Levels::PayrollLevel level : {Levels::OstrelLevel, Levels::BalanceFileLevel}) {
        const UploadLevel inForce{Levels(level)};
        CUploadDataInfo collected;
        ASSERT_TRUE(collected.Collect(inForce));
        const auto build = [&] {
            OEPayrollRq upload;
            std::int32_t status = 0;
            return CPayrollRunDataManager(upload, collected, status).AddOfxPayrollRun();
        };
        const std::uint32_t before = QueriesRun();
        ASSERT_TRUE(build());
        FailQuery(QueryFailure::Fails, QueriesRun() - before - 1); // the last query reads the tax lines
        EXPECT_FALSE(build());
        Refuse(StoreOperation::Read, {.table = "pay_year"});
        EXPECT_FALSE(build());
        EXPECT_TRUE(build());
    }
}

TEST_F(DisburseAdviceTest, TheRemoteSwitchLeavesBothKindsOut) {
    WriteFile("VXData.ini", "[Payroll]\nDisableDisburseAdvice=1\n");
    for (const Levels::PayrollLevel level : {Levels::OstrelLevel, Levels::BalanceFileLevel}) {
        const std::unique_ptr<OEPayrollRq> upload = Upload(level);
        ASSERT_TRUE(upload);
        ASSERT_EQ(upload->GetNumPayrollRun(), 1u);
        EXPECT_EQ(upload->GetPayrollRun(0)->GetDisburseAdvice(), nullptr);
    }
}

TEST_F(DisburseAdviceTest, ThePreServiceDataKeepsItsAddressAndIsEmptyAfterAFailedLoad) {
    CPreServiceDisburseAdviceData* const data = PSGetPreServiceDisburseAdviceData(false);
    ASSERT_TRUE(data);
    data->DumpData();
    EXPECT_TRUE(log.Has("End of Q2") && log.Has(" 7/31/2024"));

    DBMgr::TheConnection().kind = DBMgr::OldIndexFile;
    EXPECT_EQ(PSGetPreServiceDisburseAdviceData(false), data);
    EXPECT_EQ(PSGetPreServiceDisburseAdviceData(true), nullptr);
    EXPECT_TRUE(data->DatedPayments().empty());
    DBMgr::TheConnection().kind = DBMgr::DatabaseFile;
    EXPECT_EQ(PSGetPreServiceDisburseAdviceData(false), data);
    EXPECT_FALSE(data->DatedPayments().empty());
}

} // namespace
