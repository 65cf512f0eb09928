#include "host/wagecalc/paystub.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "host/wagecalc/payrolltransaction.h"
#include "tests/wagecalc/company.h"

#include <map>
#include <memory>
#include <string>

using namespace EmployeeManagement;

namespace {
class PaystubTest : public WageTest {
public:
    PaystubTest() {
        EXPECT_EQ(CPaycheck::Create(0, std::make_unique<TXNConfirm>(), paycheck), 0);
        paycheck->SetPayee(CName(ann));
        paycheck->SetDate(CreateDate(3, 15, 2024));
    }

    CCalcPayItem& AddLine(std::int32_t kind, const CCPayItem& item, std::int64_t cents) {
        CCalcPayItem& line = *paycheck->NewPayLine(kind);
        line.SetPayItem(item);
        line.amount = BalFromCents(cents);
        return line;
    }

    // Saves another paycheck of the same employee.
    std::unique_ptr<CPaycheck> Earlier(DateType32 date, const std::vector<std::pair<CCPayItem, std::int64_t>>& lines) {
        std::unique_ptr<CPaycheck> other;
        EXPECT_EQ(CPaycheck::Create(0, std::make_unique<TXNConfirm>(), other), 0);
        other->SetPayee(CName(ann));
        other->SetDate(date);
        paycheck.swap(other);
        const std::map<std::int16_t, std::int32_t> kinds{
            {SalaryItem, CPaycheck::salaryLines},
            {HourlyItem, CPaycheck::hourlyLines},
            {DeductionItem, CPaycheck::otherLines},
            {FederalTaxItem, CPaycheck::taxLines}};
        for (const auto& [item, cents] : lines) AddLine(kinds.at(item.GetPayItemType()), item, cents);
        EXPECT_EQ(paycheck->Save(), 0);
        paycheck.swap(other);
        return other;
    }

    static std::string Names(const std::vector<PaystubLineItem>& items) {
        std::string names;
        for (const PaystubLineItem& item : items) names += item.name.str() + ';';
        return names;
    }

    std::unique_ptr<CPaycheck> paycheck;
};
} // namespace

TEST_F(PaystubTest, EachLineShowsTheWholeYearOfItsItemAndASumCountsItOnce) {
    const CCPayItem hourly = AddItem("Hourly", HourlyItem), dental = AddItem("Dental", DeductionItem);
    Earlier({2, 15, 2024}, {{hourly, 500'000}, {dental, -4'000}});
    AddLine(CPaycheck::hourlyLines, hourly, 30'000);
    AddLine(CPaycheck::hourlyLines, hourly, 20'000);
    AddLine(CPaycheck::otherLines, dental, -1'000);
    AddLine(CPaycheck::otherLines, dental, -500);
    ASSERT_EQ(paycheck->Save(), 0);
    const ExportablePaystubImpl paystub(paycheck.get());
    std::vector<PaystubLineItem> items;
    paystub.GetEarningsLineItems(items);
    ASSERT_EQ(items.size(), 2u);
    for (const PaystubLineItem& item : items) EXPECT_EQ(item.yearToDateAmount, BalFromCents(550'000));
    EXPECT_EQ(paystub.GetYTDGrossPay(), BalFromCents(550'000));
    EXPECT_EQ(paystub.GetYTDNetPay(), BalFromCents(544'500));
}

TEST_F(PaystubTest, AnEarlierPaycheckChangesTheYearToDateOfTheLaterOnes) {
    const CCPayItem hourly = AddItem("Hourly", HourlyItem);
    const auto yearToDate = [&] { return BalToCents(ExportablePaystubImpl(paycheck.get()).GetYTDGrossPay()); };
    const std::unique_ptr<CPaycheck> voided = Earlier({1, 15, 2024}, {{hourly, 1}});
    AddLine(CPaycheck::hourlyLines, hourly, 1'000);
    ASSERT_EQ(paycheck->Save(), 0);
    EXPECT_EQ(yearToDate(), 1'001);
    const std::unique_ptr<CPaycheck> late = Earlier({2, 15, 2024}, {{hourly, 20}});
    EXPECT_EQ(yearToDate(), 1'021);
    ASSERT_EQ(voided->Void(), 0);
    ASSERT_EQ(voided->Save(), 0);
    EXPECT_EQ(yearToDate(), 1'020);
    late->GetPayLine(CPaycheck::hourlyLines, 0)->amount = BalFromCents(300);
    ASSERT_EQ(late->Save(), 0);
    EXPECT_EQ(yearToDate(), 1'300);
    paycheck->SetDate({1, 2, 2025});
    ASSERT_EQ(paycheck->Save(), 0);
    EXPECT_EQ(yearToDate(), 1'000);
}

TEST_F(PaystubTest, YearToDateCountsItemsThatOnlyEarlierPaychecksHad) {
    const CCPayItem salary = AddItem("Salary", SalaryItem), bonus = AddItem("Bonus", BonusItem);
    const CCPayItem deposit = AddItem("Direct Deposit", DirectDepositItem);
    const auto payBonus = [&](std::int32_t employee, DateType32 date, std::int64_t cents, bool draft = false) {
        std::unique_ptr<CPaycheck> other;
        ASSERT_EQ(CPaycheck::Create(0, std::make_unique<TXNConfirm>(), other), 0);
        other->SetPayee(CName(employee));
        other->SetDate(date);
        other->SetDraft(draft);
        paycheck.swap(other);
        AddLine(CPaycheck::commissionLines, bonus, cents);
        AddLine(CPaycheck::depositLines, deposit, -cents);
        EXPECT_EQ(paycheck->Save(), 0);
        paycheck.swap(other);
    };
    payBonus(ann, {1, 15, 2024}, 1);
    payBonus(ann, {3, 15, 2024}, 2);
    payBonus(ann, {12, 31, 2023}, 4);
    payBonus(ann, {3, 16, 2024}, 8);
    payBonus(ann, {2, 15, 2024}, 16, true);
    payBonus(AddEmployee("Bob Other"), {1, 15, 2024}, 32);
    AddLine(CPaycheck::salaryLines, salary, 100'000);
    ASSERT_EQ(paycheck->Save(), 0);
    payBonus(ann, {3, 15, 2024}, 64);

    const ExportablePaystubImpl paystub(paycheck.get());
    EXPECT_EQ(paystub.GetGrossPay(), BalFromCents(100'000));
    EXPECT_EQ(paystub.GetYTDGrossPay(), BalFromCents(100'003));
    EXPECT_EQ(paystub.GetYTDNetPay(), BalFromCents(100'003));
    std::vector<PaystubLineItem> items;
    paystub.GetEarningsLineItems(items);
    ASSERT_EQ(Names(items), "Salary;Bonus;");
    EXPECT_EQ(items[1].currentAmount, BalFromCents(0));
    EXPECT_EQ(items[1].yearToDateAmount, BalFromCents(3));
    std::vector<PaystubDirectDepositLineItem> deposits;
    paystub.GetDirectDepositLineItems(deposits);
    EXPECT_TRUE(deposits.empty());
}

TEST_F(PaystubTest, LinesAreGroupedIntoSectionsAndSummed) {
    const CCPayItem tax = AddItem("Federal Withholding", FederalTaxItem);
    CCPayItem pension = AddItem("Pension", DeductionItem);
    pension.EditFields().affectedTaxes = {{static_cast<std::uint32_t>(tax.GetRecNum())}};
    ASSERT_TRUE(pension.WriteToDisk(WriteChanged));
    const CCPayItem monthly = AddItem("Salary", SalaryItem), paidUp = AddItem("Paid up", FederalTaxItem);
    Earlier({1, 15, 2024}, {{monthly, 200'000}, {pension, -10'000}, {tax, -30'000}, {paidUp, -4'000}});
    CCalcPayItem& salary = AddLine(CPaycheck::salaryLines, monthly, 100'000);
    salary.hours = {40 * 3600, 0};
    AddLine(CPaycheck::otherLines, pension, -5'000);
    AddLine(CPaycheck::otherLines, AddItem("Parking", DeductionItem), -1'000);
    AddLine(CPaycheck::otherLines, AddItem("Insurance of the Company", ContributionItem, 0), 3'000);
    AddLine(CPaycheck::taxLines, tax, -15'000);
    AddLine(CPaycheck::taxLines, AddItem("Medicare Company", FederalTaxItem, 0), 1'450);
    AddLine(CPaycheck::taxLines, paidUp, 0);
    AddLine(CPaycheck::taxLines, AddItem("Never paid", FederalTaxItem), 0);
    CCalcPayItem& deposit = AddLine(CPaycheck::depositLines, AddItem("Direct Deposit", DirectDepositItem), -79'000);
    deposit.ddAccountNumber = "000123456789";
    deposit.ddAccountKind = DepositToSavings;
    paycheck->SetDocument("1017");
    ASSERT_EQ(paycheck->Save(), 0);

    const ExportablePaystubImpl paystub(paycheck.get());
    ASSERT_TRUE(paystub.IsValid());
    EXPECT_EQ(paystub.GetCheckNumber(), "1017");
    std::vector<PaystubLineItem> items;
    paystub.GetEarningsLineItems(items);
    ASSERT_EQ(Names(items), "Salary;");
    EXPECT_EQ(items[0].yearToDateAmount, BalFromCents(300'000));
    EXPECT_EQ(items[0].quantityTime, "40:00:00");
    EXPECT_EQ(items[0].quantityAmount, "");
    items.clear();
    paystub.GetPreTaxDeductionLineItems(items);
    EXPECT_EQ(Names(items), "Pension;");
    items.clear();
    paystub.GetAdjNetPayLineItems(items);
    EXPECT_EQ(Names(items), "Parking;");
    items.clear();
    paystub.GetTaxLineItems(items);
    EXPECT_EQ(Names(items), "Federal Withholding;Medicare Company;Paid up;");
    items.clear();
    paystub.GetNonTaxCompanyContributionLineItems(items);
    EXPECT_EQ(Names(items), "Insurance of the Company;");
    std::vector<PaystubDirectDepositLineItem> deposits;
    paystub.GetDirectDepositLineItems(deposits);
    ASSERT_EQ(deposits.size(), 1u);
    EXPECT_EQ(deposits[0].accountNumber, "XXXXXXXX6789");

    EXPECT_EQ(paystub.GetGrossPay(), BalFromCents(100'000));
    EXPECT_EQ(paystub.GetPreTaxDeductions(), BalFromCents(-5'000));
    EXPECT_EQ(paystub.GetTaxes(), BalFromCents(-15'000));
    EXPECT_EQ(paystub.GetYTDTaxes(), BalFromCents(-49'000));
    EXPECT_EQ(paystub.GetNetPay(), BalFromCents(79'000));
}

TEST_F(PaystubTest, ShowsEmployeeAndCompanyWithAMaskedSsn) {
    PrefsTag& company = *PrefGetPrefHandle();
    company.SetCompanyName("Example Bakery");
    company.SetEmpID("12-3456789");
    company.SetAddressLines({"1 Main Street"});
    company.SetPrintVac(1);
    company.SetVacPrintAs("Holidays");
    CPayrollEmployee employee(ann);
    employee.SetFirst("Ann");
    employee.SetLast("Example");
    employee.SetTaxID("123-45-6789");
    employee.SetFedFilingStatus(3);
    employee.SetVacationAccrued({7200, 0});
    ASSERT_TRUE(employee.WriteToDisk(WriteChanged));
    paycheck->SetMemo("Well done");
    EXPECT_FALSE(ExportablePaystubImpl(paycheck.get()).IsValid()); // never recorded
    EXPECT_FALSE(ExportablePaystubImpl(nullptr).IsValid());
    ASSERT_EQ(paycheck->Save(), 0);

    const ExportablePaystubImpl paystub(paycheck.get());
    PaystubEmployeeInfo info;
    paystub.GetEmployeeInfo(info);
    EXPECT_EQ(info.firstName + " " + info.lastName, "Ann Example");
    EXPECT_EQ(info.ssn, "XXX-XX-6789");
    EXPECT_EQ(info.federalFilingStatus, "HEADOFHOUSE");
    EXPECT_EQ(info.taxFilingState, "");
    PaystubEmployerInfo employer;
    paystub.GetEmployerInfo(employer);
    EXPECT_EQ(employer.nameAddressFederalId, "Example Bakery, 1 Main Street, 12-3456789");
    std::vector<PaystubPaidTimeOffLineItem> timeOff;
    paystub.GetPaidTimeOffLineItems(timeOff);
    ASSERT_EQ(timeOff.size(), 1u);
    EXPECT_EQ(timeOff[0].name, "Holidays");
    EXPECT_EQ(timeOff[0].available, "2:00:00");
    std::vector<Util::TString> messages;
    paystub.GetUserMessages(messages);
    EXPECT_EQ(messages, std::vector<Util::TString>{"Well done"});
}

TEST_F(PaystubTest, ProxyShowsTheCurrentAndTheStoredTransaction) {
    AddLine(CPaycheck::salaryLines, AddItem("Salary", SalaryItem), 100'000);
    ASSERT_EQ(paycheck->Save(), 0);
    PayrollTransactionProxy fresh(*paycheck);
    EXPECT_FALSE(fresh.HasOldTransactionData());
    EXPECT_FALSE(fresh.IsBeingVoided());
    EXPECT_FALSE(fresh.HasDirectDepositTarget());
    fresh.SetOnlineState(ONLINE_SENT);
    fresh.SetSendAsModification(true);
    fresh.SetSendAsModification(false);
    EXPECT_TRUE(fresh.IsEverAccepted());
    ASSERT_EQ(paycheck->Save(), 0);

    AddLine(CPaycheck::depositLines, AddItem("Direct Deposit", DirectDepositItem), -100'000);
    ASSERT_EQ(paycheck->Void(), 0);
    const PayrollTransactionProxy proxy(*paycheck, paycheck->GetTEditHandle()->GetStoredTrans());
    EXPECT_TRUE(proxy.HasOldTransactionData());
    EXPECT_TRUE(proxy.IsBeingVoided());
    EXPECT_EQ(proxy.GetOldOnlineState(), ONLINE_SENT);
    EXPECT_TRUE(proxy.WasOldEverSent());
    EXPECT_TRUE(proxy.HasDirectDepositTarget());
    EXPECT_EQ(proxy.GetPayee().GetName(), "Ann Example");
    ASSERT_EQ(paycheck->Save(), 0);
    EXPECT_FALSE(PayrollTransactionProxy(*paycheck, paycheck->GetTEditHandle()->GetStoredTrans()).IsBeingVoided());
}

TEST_F(PaystubTest, BothPreferenceInterfacesShareThePaycheckCounter) {
    const std::unique_ptr<IPayrollServerPreferences> preferences(PreferencesFactory::GetPayrollServerPreferences());
    EXPECT_EQ(preferences->GetNextPaycheckServiceID(), 0u);
    preferences->SetNextPaycheckServiceID(7);
    EXPECT_EQ(preferences->IncrementNextPaycheckServiceID(), 7u);
    EXPECT_EQ(GetPPayrollDynPrefs()->IncLocalNextPayCheckID(), 8u);
    EXPECT_EQ(CreateAdjustingTxns(GetSystemDate()), 1);
}
