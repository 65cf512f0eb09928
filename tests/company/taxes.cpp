// The taxes of the example companies, and of the paychecks that are copied from theirs.
#include "app/example/example.h"
#include "app/host/edits.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/paycheck.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtablefile.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/taxsums.h"

#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <numeric>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

std::vector<std::string> Rows(const std::string& sql) {
    std::vector<std::string> rows;
    for (Statement all(sql); all.Step();) rows.emplace_back(all.Text(0));
    return rows;
}

std::int32_t Number(const std::string& sql) { return std::stoi(Rows(sql).at(0)); }

std::string Item(const std::string& name) { return "(SELECT rec FROM pay_item WHERE name = '" + name + "')"; }

const std::string paychecks = " FROM trans WHERE NOT isVoid AND view = " + std::to_string(TVIEW_PAYCHECK);

class ExampleTaxes : public PayrollTest {
public:
    ExampleTaxes() { EXPECT_TRUE(LoadTaxTable()); }

    // The owner and the baker, both paid by direct deposit. The owner is 2,200.00 below the Social Security limit.
    void MakeBakeryInAugust() {
        StopClockAt({8, 1, 2025});
        example::MakeBakery(":memory:", {.employees = 2, .payDates = 26, .newest = {8, 8, 2025}});
    }

    static std::uint32_t OwnersLast() {
        return static_cast<std::uint32_t>(
            Number("SELECT max(rec)" + paychecks + " AND payee = (SELECT min(rec) FROM employee)"));
    }

    static host::EditResult PayAgain(std::uint32_t paycheck, DateType32 day) {
        return host::SaveWithNewTaxes(*host::CopyPaycheck(paycheck), host::CheckedPayDate(day));
    }

    static std::int32_t OnOwnersLast(const std::string& item, const std::string& column = "amount") {
        return Number("SELECT sum(" + column + ") FROM line WHERE NOT minor AND payItem = " + Item(item) +
                      " AND trans = " + std::to_string(OwnersLast()));
    }
};

TEST_F(ExampleTaxes, AreRightInEveryExampleOnAnyDay) {
    for (const DateType32 day : {DateType32(1, 2, 2025), {2, 29, 2028}, {4, 10, 2025}, {9, 28, 2026}, {12, 27, 2027}}) {
        StopClockAt(day);
        for (const auto make : {+[] { example::MakeBakery(":memory:"); }, +[] { example::MakeGarage(":memory:"); },
                                +[] {
                                    example::MakeBookshop(":memory:", {3, 53, {}});
                                },
                                +[] { example::MakeFlorist(":memory:"); }, +[] { example::MakeCafe(":memory:"); }}) {
            make();
            EXPECT_THAT(Rows(wrongTaxes), IsEmpty()) << DateToString(day, FourDigitYear).str();
            CompanyFile::Close();
        }
    }
}

TEST_F(ExampleTaxes, TheCafeHasPaidByCheckFromOctoberUntilToday) {
    const auto day = [](const std::string& sql) {
        return Rows("SELECT printf('%d-%02d-%02d', d / 65536, d / 256 % 256, d % 256) FROM (SELECT (" + sql + ") AS d)")
            .at(0);
    };
    const std::string payments = " FROM trans WHERE view = " + std::to_string(TVIEW_LIABCHECK);
    const struct {
        DateType32 today;
        const char *firstPay, *lastPay, *lastPayment;
    } cases[] = {
        {{1, 2, 2026}, "2025-10-03", "2025-12-26", "2025-12-15"},
        {{1, 23, 2026}, "2025-10-03", "2026-01-09", "2026-01-15"},  // a pay day
        {{12, 28, 2026}, "2025-10-03", "2026-12-24", "2026-12-15"}, // the Friday is a holiday
    };
    for (const auto& [today, firstPay, lastPay, lastPayment] : cases) {
        StopClockAt(today);
        example::MakeCafe(":memory:");
        EXPECT_EQ(day("SELECT min(date)" + paychecks), firstPay);
        EXPECT_EQ(day("SELECT max(date)" + paychecks), lastPay);
        EXPECT_EQ(day("SELECT max(date)" + payments), lastPayment);
        EXPECT_EQ(day("SELECT max(date) FROM trans"), std::max<std::string>(lastPay, lastPayment));
        EXPECT_EQ(Number("SELECT count(DISTINCT payPeriodEnd) - count(DISTINCT date)" + paychecks), 0);
        EXPECT_EQ(Number("SELECT count(*) FROM trans WHERE view = " + std::to_string(TVIEW_LIABADJUST) +
                         " AND date NOT IN (SELECT date" + paychecks + ")"),
                  1);
        EXPECT_EQ(Number("SELECT count(*) FROM line WHERE payItem = " + Item("Direct Deposit")), 0);
        CompanyFile::Close();
    }
}

TEST_F(ExampleTaxes, TheBookshopPassesEachLimitInTheMiddleOfAQuarter) {
    StopClockAt({3, 4, 2026});
    example::MakeBookshop(":memory:");
    EXPECT_THAT(Rows("SELECT DISTINCT p.name FROM line l JOIN trans t ON t.rec = l.trans JOIN pay_item p ON "
                     "p.rec = l.payItem WHERE l.wageBase BETWEEN 1 AND l.incomeSubjectToTax - 1 AND "
                     "t.date / 256 % 256 % 3 = 2 ORDER BY 1"),
                ElementsAre("Federal Unemployment", "NY - Unemployment Company", "Social Security Company",
                            "Social Security Employee"));
}

TEST_F(ExampleTaxes, TheRatesOfWithheldTaxesAreNegative) {
    MakeBakeryInAugust();
    for (const std::string& record : Rows("SELECT rec FROM pay_item")) {
        const CCPayItem item(std::stoi(record));
        if (!item.IsSelfAdjustingTax()) continue;
        EXPECT_EQ(item.GetDefaultAmount().value < 0, item.GetIsEmployeeRec() != 0) << item.GetName().str();
    }
}

TEST_F(ExampleTaxes, ACopyStopsAtTheLimitAndStartsAgainInTheNewYear) {
    MakeBakeryInAugust();
    const std::int32_t deposited = OnOwnersLast("Direct Deposit");
    const std::pair<DateType32, std::int32_t> cases[] = {
        {{8, 22, 2025}, 136'40}, {{9, 5, 2025}, 0}, {{10, 3, 2025}, 0}, {{1, 9, 2026}, 644'80}};
    for (const auto& [day, socialSecurity] : cases) {
        ASSERT_TRUE(PayAgain(OwnersLast(), day));
        EXPECT_EQ(OnOwnersLast("Social Security Employee"), -socialSecurity);
        EXPECT_EQ(OnOwnersLast("Direct Deposit"), deposited - (644'80 - socialSecurity));
        EXPECT_THAT(
            Rows("SELECT amount FROM line WHERE (position = 0 OR ddAccountName = 'Harbor Savings') AND trans = " +
                 std::to_string(OwnersLast()) + " ORDER BY position"),
            ElementsAre("0", "-50000"));
        EXPECT_THAT(Rows(wrongTaxes), IsEmpty());
    }
    EXPECT_EQ(OnOwnersLast("Federal Unemployment"), 42'00);
    EXPECT_THAT(Rows("SELECT trans FROM line GROUP BY trans HAVING sum(amount) <> 0"), IsEmpty());
}

TEST_F(ExampleTaxes, ACopyHasNoTaxFromWhichTheEmployeeIsExempt) {
    MakeBakeryInAugust();
    const CPayrollEmployee before(Number("SELECT min(rec) FROM employee"));
    std::map<std::string, std::int32_t> taxes{
        {"Social Security Employee", -644'80}, // of the year's first paycheck
        {"Social Security Company", 644'80},   {"Medicare Employee", -150'80},        {"Medicare Company", 150'80},
        {"Federal Unemployment", 42'00},       {"NY - Unemployment Company", 426'40}, {"NY - Disability", -52'00}};
    for (const char* const copied : {"Federal Withholding", "NY - Withholding", "NY - City Resident"})
        taxes[copied] = OnOwnersLast(copied);
    const auto payAgain = [&](bool subject, DateType32 day) {
        CPayrollEmployee owner(before.GetRecNum());
        owner.SetSubjectToSSEC(subject);
        owner.SetSubjectToMCARE(subject);
        owner.SetSubjectToFUTA(subject);
        owner.SetSubjectToSUI(subject);
        owner.SetSubjectToSDI(subject);
        owner.SetSubjectToSWH(subject);
        owner.SetFedFilingStatus(subject ? before.GetFedFilingStatus() : noFederalWithholding);
        if (subject) {
            owner.LocalItemsInsert(0);
            owner.SetLocalItemsPayItem(0, before.GetLocalItemsPayItem(0));
        } else {
            owner.LocalItemsRemove(0);
        }
        ASSERT_TRUE(owner.WriteToDisk(WriteChanged));
        ASSERT_TRUE(PayAgain(OwnersLast(), day));
        for (const auto& [tax, amount] : taxes) {
            const bool isIncomeTax = tax.ends_with("Withholding"); // its wages count all the same
            EXPECT_EQ(OnOwnersLast(tax), subject ? amount : 0) << tax;
            EXPECT_EQ(OnOwnersLast(tax, "wageBase") != 0, subject || isIncomeTax) << tax;
        }
        EXPECT_EQ(Number("SELECT sum(amount) FROM line WHERE trans = " + std::to_string(OwnersLast())), 0);
    };
    payAgain(false, {1, 9, 2026});
    payAgain(true, {1, 23, 2026}); // for the pay of that day alone
}

TEST_F(ExampleTaxes, ACopyPaysTheEmployeesPresentAccounts) {
    MakeBakeryInAugust();
    const std::uint32_t last = OwnersLast();
    const auto share = [](std::int64_t percent) { return QntyCreate(true, percent, 0, true); };
    const BalType rest = refBalEmptyDollar;
    const struct {
        std::vector<BalType> accounts;                                // the amount of each
        std::function<std::vector<std::int64_t>(std::int64_t)> parts; // of the pay, the check first
    } cases[] = {
        {{rest},
         [](std::int64_t pay) {
             return std::vector<std::int64_t>{0, pay};
         }},
        {{BalFromCents(100), share(50), rest},
         [](std::int64_t pay) {
             return std::vector<std::int64_t>{0, 100, (pay + 1) / 2, pay - 100 - (pay + 1) / 2};
         }},
        {{share(50), share(50)},
         [](std::int64_t pay) {
             return std::vector<std::int64_t>{0, (pay + 1) / 2, pay / 2};
         }},
        {{BalFromCents(700)},
         [](std::int64_t pay) {
             return std::vector<std::int64_t>{pay - 700, 700};
         }},
        {{BalFromCents(99'999'99), rest},
         [](std::int64_t pay) {
             return std::vector<std::int64_t>{0, pay};
         }},
        {{}, [](std::int64_t pay) { return std::vector<std::int64_t>{pay}; }},
    };
    for (const auto& [accounts, parts] : cases) {
        SCOPED_TRACE(accounts.size());
        const RollbackOnExit undone;
        CPayrollEmployee owner(Number("SELECT min(rec) FROM employee"));
        owner.SetUseDirDep(0); // as after a recovery
        owner.SetNumDirDep(0);
        for (std::int16_t i = 0; const BalType amount : accounts) {
            DirDepAcctTag account{.routingNumber = "02100002", .kind = DepositToSavings, .amount = amount};
            account.accountNumber[0] = static_cast<char>('1' + i);
            owner.SetDirDepAcct(i++, account);
        }
        ASSERT_TRUE(owner.WriteToDisk(WriteChanged));
        ASSERT_TRUE(PayAgain(last, {8, 22, 2025}));
        const std::string lines = " FROM line WHERE trans = " + std::to_string(OwnersLast());
        const std::string isPay = " AND (position = 0 OR ddAccountNumber <> '')";
        std::vector<std::int64_t> paid;
        for (const std::string& cents : Rows("SELECT -amount" + lines + isPay + " ORDER BY position"))
            paid.push_back(std::stoll(cents));
        EXPECT_EQ(paid, parts(std::accumulate(paid.begin(), paid.end(), std::int64_t{0})));
        EXPECT_EQ(Number("SELECT count(*)" + lines + " AND payItem = " + Item("Direct Deposit")), std::ssize(paid) - 1);
        EXPECT_EQ(Number("SELECT toBePrinted FROM trans WHERE rec = " + std::to_string(OwnersLast())), paid[0] != 0);
    }
}

TEST_F(ExampleTaxes, TheNextPaycheckMakesUpForAVoidBelowTheLimit) {
    MakeBakeryInAugust();
    std::unique_ptr<CPaycheck> earlier;
    ASSERT_EQ(CPaycheck::Create(OwnersLast(), nullptr, earlier), 0);
    ASSERT_TRUE(PayAgain(OwnersLast(), {8, 22, 2025}));
    ASSERT_TRUE(host::VoidTransaction(*earlier));
    ASSERT_EQ(Rows(wrongTaxes).size(), 2u); // both halves of Social Security
    ASSERT_TRUE(PayAgain(OwnersLast(), {9, 5, 2025}));
    EXPECT_THAT(Rows(wrongTaxes), IsEmpty());
}

TEST_F(ExampleTaxes, NoCopyIsSavedWhenItsTaxesCannotBeCalculated) {
    MakeBakeryInAugust();
    const std::uint32_t last = OwnersLast();
    const auto reason = [&] { return PayAgain(last, {8, 22, 2025}).reason; };
    Refuse(StoreOperation::Read, {.table = "pay_year"});
    EXPECT_THAT(reason(), HasSubstr("could not be read"));
    RunSql("UPDATE pay_year SET amount = 5000000 WHERE payItem = " + Item("Medicare Employee"));
    EXPECT_THAT(reason(), HasSubstr("exceed the pay"));
    CCPayItem unemployment(Number("SELECT " + Item("NY - Unemployment Company")));
    unemployment.SetDefaultAmount(BalType());
    ASSERT_TRUE(unemployment.WriteToDisk(WriteChanged));
    EXPECT_THAT(reason(), HasSubstr("no rate"));
    CTaxTable::Remove();
    EXPECT_THAT(reason(), HasSubstr("tax table"));
    EXPECT_EQ(OwnersLast(), last);
}

} // namespace
