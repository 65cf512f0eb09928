#include "mapping/cvxtoofx.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "exchange/payrolllevelhandler.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/ofxmodel/testhooks.h"
#include "host/postings/paycheck.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "service/featurestatuschange.h"
#include "service/fsfeatures.h"
#include "service/psids.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"
#include "tests/mapping/infile.h"
#include "tests/ofxmodel/sample.h"
#include "tests/ofxmodel/sgml.h"

#include <gmock/gmock.h>

#include <cstdio>
#include <set>

namespace {

using Levels = CPayrollLevelHandler;
using Lines = std::multiset<std::string>;

std::string Dollars(std::int64_t cents) {
    char text[32];
    std::snprintf(
        text, sizeof text, "%s%lld.%02lld", cents < 0 ? "-" : "", std::abs(cents) / 100LL, std::abs(cents) % 100LL);
    return text;
}

std::string Amount(const OEPayrollAmount& amount) { return amount.GetText().GetText(); }

template <class Line>
std::string LineText(const Line& line) {
    std::string text = line.GetPayrollItemID().GetText() + (" " + Amount(line.GetAmount()));
    if constexpr (requires { line.GetYtdAmount(); }) text += " " + Amount(line.GetYtdAmount());
    return text;
}

Lines LinesOf(const OEPayCheck& check) {
    Lines lines;
    for (std::uint32_t i = 0; i < check.GetNumSalaryLine(); ++i) lines.insert(LineText(*check.GetSalaryLine(i)));
    for (std::uint32_t i = 0; i < check.GetNumHourlyWageLine(); ++i)
        lines.insert(LineText(*check.GetHourlyWageLine(i)));
    for (std::uint32_t i = 0; i < check.GetNumAdjustmentLine(); ++i)
        lines.insert(LineText(*check.GetAdjustmentLine(i)));
    for (std::uint32_t i = 0; i < check.GetNumTaxLine(); ++i) lines.insert(LineText(*check.GetTaxLine(i)));
    for (std::uint32_t i = 0; i < check.GetNumDirectDepositLine(); ++i) {
        lines.insert(LineText(*check.GetDirectDepositLine(i)));
    }
    return lines;
}

std::int32_t Convert(CCalcPayrollTransaction& trans, OEPayCheck& to, bool isModification = false,
                     bool skipDirectDeposit = false) {
    std::int32_t status = 0;
    std::unique_ptr<CVXTransToOfxPayCheck> converter;
    const std::int32_t result =
        CreateVXTransToOfxPayCheckConverter(&to, &trans, converter, DefaultTransfer, skipDirectDeposit, &status);
    return result < 0 ? result : converter->Convert(isModification);
}

std::unique_ptr<CCalcPayrollTransaction> Load(std::uint32_t record, std::int64_t view) {
    std::unique_ptr<CPaycheck> paycheck;
    std::unique_ptr<CBeginBal> balance;
    if (view == TVIEW_PAYCHECK) CPaycheck::Create(record, std::make_unique<TXNConfirm>(), paycheck);
    else CBeginBal::Create(record, std::make_unique<TXNConfirm>(), balance);
    if (paycheck) return paycheck;
    return balance;
}

// Returns the lines as stored in the company file. A pair of lines counts once.
Lines StoredLines(std::uint32_t record, bool withDeposits) {
    Statement lines("SELECT i.service_id, l.amount, l.payItem, i.type FROM line l JOIN pay_item i "
                    "ON i.rec = l.payItem WHERE l.trans = ? AND l.minor = 0");
    lines.Bind(1, record);
    Lines stored;
    while (lines.Step()) {
        const bool deposit = lines.Int(3) == DirectDepositItem;
        if (deposit && !withDeposits) continue;
        const std::int64_t before = infile::CentsBefore(record, static_cast<std::uint32_t>(lines.Int(2)));
        stored.insert(std::to_string(lines.Int(0)) + " " + Dollars(lines.Int(1)) +
                      (deposit ? "" : " " + Dollars(lines.Int(1) + before)));
    }
    return stored;
}

std::string TextOf(std::unique_ptr<OEPayrollRun> run) {
    auto* const data = new OEPayrollRq;
    data->AppendPayrollRun(run.release());
    const std::unique_ptr<OEFileRq> file = sample::File(data);
    OEBuffer text;
    EXPECT_EQ(OEPayrollBuilder().Build(file.get(), &text), OEBuildGood);
    return std::string(text.View());
}

// Converts and checks every paycheck and opening balance of the open company.
void ConvertAll(Levels::PayrollLevel uploadLevel, bool withDeposits, bool withPaystubs) {
    const UploadLevel level{Levels(uploadLevel)};
    Statement all("SELECT t.rec, t.view, l.amount FROM trans t JOIN line l ON l.trans = t.rec AND l.position = 0 "
                  "WHERE t.view IN (20, 22) ORDER BY t.rec");
    auto run = std::make_unique<OEPayrollRun>();
    run->SetDatePayChecks(sample::Day(1));
    std::int32_t count = 0;
    while (all.Step()) {
        const auto record = static_cast<std::uint32_t>(all.Int(0));
        SCOPED_TRACE(record);
        const bool isPaycheck = all.Int(1) == TVIEW_PAYCHECK;
        const auto trans = Load(record, all.Int(1));
        ASSERT_TRUE(trans);
        auto* const check = new OEPayCheck;
        run->AppendPayCheck(check);
        ASSERT_EQ(Convert(*trans, *check), 0);
        EXPECT_EQ(LinesOf(*check), StoredLines(record, withDeposits));
        EXPECT_EQ(Amount(check->GetAmount()), Dollars(isPaycheck ? -all.Int(2) : all.Int(2)));
        EXPECT_EQ(check->GetPayCheckType(), isPaycheck ? 0 : 1);
        EXPECT_EQ(check->ValidateTag(OE_ID_HALVPS_PAYSTUBINFO), isPaycheck && withPaystubs);
        ++count;
    }
    EXPECT_GT(count, 10);
    EXPECT_EQ(sgml::Errors(TextOf(std::move(run))), "");
}

CCPayItem AddItem(const char* name, std::int16_t type, std::int16_t serviceID, std::int16_t special = 0) {
    CCPayItem item(CCPayItem::newRecord);
    item.SetName(name);
    item.SetPayItemType(type);
    item.SetSpecial(special);
    item.SetIsEmployeeRec(type != ContributionItem);
    item.SetPayrollServiceID(serviceID);
    EXPECT_TRUE(item.WriteToDisk(WriteNew));
    return item;
}

template <class Element>
Element Add(const char* name) {
    Element element(Element::newRecord);
    element.SetName(name);
    EXPECT_TRUE(element.WriteToDisk(WriteNew));
    return element;
}

// One paycheck with a line of each kind.
class OnePaycheck : public BakeryTest {
public:
    OnePaycheck() {
        example::GiveServices();
        PSOnStatusChange(FeatureCLOUD2, ESG_FS_ACTIVE, 0);
        GetPPayrollDynPrefs()->SetWendraSendFullPaycheckMods(0);
        CPaycheck::Create(0, std::make_unique<TXNConfirm>(), paycheck);
        CPayrollEmployee employee;
        employee.StringToItem("Rosa Albers");
        paycheck->SetPayee(employee);
        paycheck->SetDate({3, 15, 2024});
        AddLine(Kind::salaryLines, AddItem("Monthly", SalaryItem, 501), 100'000);
        AddLine(Kind::hourlyLines, AddItem("Night", HourlyItem, 502), 20'000);
        AddLine(Kind::commissionLines, AddItem("Share", CommissionItem, 503), 5'000);
        AddLine(Kind::otherLines, AddItem("Parking", DeductionItem, 504), -1'000);
        AddLine(Kind::taxLines, AddItem("Federal", FederalTaxItem, 505), -9'000);
        AddLine(Kind::otherLines, AddItem("City", OtherTaxItem, 506), -800);
        AddLine(Kind::otherLines, AddItem("Injury", AdditionItem, 507, WorkersComp), 0);
        AddLine(Kind::depositLines, AddItem("Deposit", DirectDepositItem, 508), -114'200);
    }

    CCalcPayItem& AddLine(std::int32_t kind, const CCPayItem& item, std::int64_t cents) {
        CCalcPayItem& line = *paycheck->NewPayLine(kind);
        line.SetPayItem(item);
        line.amount = BalFromCents(cents);
        line.ytdBefore = BalFromCents(0);
        return line;
    }
    void Store() { ASSERT_EQ(paycheck->Save(), 0); }
    // Stores another paycheck for the night work.
    void PayEarlier(DateType32 date, std::int64_t cents) {
        std::unique_ptr<CPaycheck> earlier;
        CPaycheck::Create(0, std::make_unique<TXNConfirm>(), earlier);
        earlier->SetPayee(paycheck->GetPayee());
        earlier->SetDate(date);
        const CCPayItem night = *paycheck->GetPayLine(Kind::hourlyLines, 0);
        paycheck.swap(earlier);
        AddLine(Kind::hourlyLines, night, cents);
        Store();
        paycheck.swap(earlier);
    }

    using Kind = CCalcPayrollTransaction;
    std::unique_ptr<CPaycheck> paycheck;
    OEPayCheck check;
    UploadLevel level{Levels(Levels::OstrelLevel)};
};

} // namespace

TEST_F(BakeryTest, AllPaychecksOfTheBakeryConvert) {
    example::GiveServices();
    ConvertAll(Levels::OstrelLevel, true, false);
    PSOnStatusChange(FeatureCLOUD2, ESG_FS_ACTIVE, 0);
    ConvertAll(Levels::OstrelLevel, true, true);
}

TEST_F(GarageTest, AllPaychecksOfTheGarageConvert) {
    example::GiveServices();
    ASSERT_TRUE(PayrollItemAssignPSIDs(false, false));
    ConvertAll(Levels::CloudLevel, false, true);
}

TEST_F(OnePaycheck, EachKindOfLineHasItsForm) {
    PayEarlier({3, 1, 2024}, 300'00);
    CCalcPayItem& salary = *paycheck->GetPayLine(Kind::salaryLines, 0);
    salary.hours = {8 * 3600 + 1800, 0};
    salary.payClass = Add<CClass>("Shop");
    salary.serviceItem = Add<CItem>("Baking");
    salary.workersCompCode = Add<CWorkersCompCode>("8810");
    CCalcPayItem& hourly = *paycheck->GetPayLine(Kind::hourlyLines, 0);
    hourly.rate = BalFromCents(2'000);
    hourly.customerJob = Add<CName>("Fair");
    CCalcPayItem& parking = *paycheck->GetPayLine(Kind::otherLines, 0);
    parking.quantity.SetQty(2, 50'000);
    parking.expensesByJob = 1;
    CCalcPayItem& tax = *paycheck->GetPayLine(Kind::taxLines, 0);
    tax.wageBase = BalFromCents(125'000);
    tax.taxableWages = BalFromCents(126'000);
    tax.tipsWageBase = BalFromCents(0);
    CCalcPayItem& deposit = *paycheck->GetPayLine(Kind::depositLines, 0);
    deposit.rate = refBalEmptyDollar;
    deposit.ddAccountName = "First Mill Bank";
    deposit.ddRoutingNumber = "011401533";
    deposit.ddAccountNumber = "401000";
    deposit.ddAccountKind = 2;
    Store();

    auto run = std::make_unique<OEPayrollRun>();
    auto* const copy = new OEPayCheck;
    run->AppendPayCheck(copy);
    ASSERT_EQ(Convert(*paycheck, *copy), 0);
    const std::string text = TextOf(std::move(run));
    const std::size_t start = text.find("<PAYCHKINFO>");
    EXPECT_EQ(text.substr(start, text.find("</PAYCHK>") - start), R"(<PAYCHKINFO>
<CHKNUM>^@~*
<PRORATE>N
<SICKHOURSACCRUED>^@~*
<VACATIONHOURSACCRUED>^@~*
</PAYCHKINFO>
<ADJUSTMENTLINE>
<AMT>-10.00
<EXPENSESBYJOB>Y
<PITEMID>504
<QUANTITY>2.5
<RATE>0.00
<YTDAMT>-10.00
</ADJUSTMENTLINE>
<ADJUSTMENTLINE>
<AMT>0.00
<EXPENSESBYJOB>N
<PITEMID>507
<QUANTITY>0.00
<RATE>0.00
<YTDAMT>0.00
</ADJUSTMENTLINE>
<DIRDEPLINE>
<AMT>-1142.00
<PITEMID>508
<DIRDEPACCT>
<ACCTNAME>First Mill Bank
<AMT>^@~*
<BANKACCTTO>
<BANKID>011401533
<ACCTID>401000
<ACCTTYPE>SAVINGS
</BANKACCTTO>
</DIRDEPACCT>
</DIRDEPLINE>
<HOURLYWAGELINE>
<AMT>200.00
<CLASS>^@~*
<HOURS>^@~*
<SERVICEITEM>^@~*
<JOBNAME>Fair
<PITEMID>502
<RATE>20.00
<WCCODENAME>^@~*
<YTDAMT>500.00
</HOURLYWAGELINE>
<HOURLYWAGELINE>
<AMT>50.00
<CLASS>^@~*
<HOURS>^@~*
<SERVICEITEM>^@~*
<JOBNAME>^@~*
<PITEMID>503
<RATE>0.00
<WCCODENAME>^@~*
<YTDAMT>50.00
</HOURLYWAGELINE>
<SALARYLINE>
<AMT>1000.00
<CLASS>Shop
<HOURS>8.5
<SERVICEITEM>Baking
<JOBNAME>^@~*
<PITEMID>501
<WCCODENAME>8810
<YTDAMT>1000.00
</SALARYLINE>
<TAXLINE>
<AMT>-90.00
<PITEMID>505
<TAXABLEWAGES>1260.00
<TIPSWAGEBASE>0.00
<WAGEBASE>1250.00
<YTDAMT>-90.00
</TAXLINE>
<TAXLINE>
<AMT>-8.00
<PITEMID>506
<TAXABLEWAGES>0.00
<TIPSWAGEBASE>0.00
<WAGEBASE>0.00
<YTDAMT>-8.00
</TAXLINE>
)");
}

TEST_F(OnePaycheck, TheYearToDateFollowsLateEntriesAndMovesToAnotherYear) {
    AddLine(Kind::hourlyLines, *paycheck->GetPayLine(Kind::hourlyLines, 0), 7'00);
    Store();
    const auto nightWork = [&] {
        OEPayCheck converted;
        EXPECT_EQ(Convert(*paycheck, converted), 0);
        return LineText(*converted.GetHourlyWageLine(0)) + ", " + LineText(*converted.GetHourlyWageLine(1));
    };
    EXPECT_EQ(nightWork(), "502 200.00 200.00, 502 7.00 7.00");
    PayEarlier({3, 1, 2024}, 300'00);
    EXPECT_EQ(nightWork(), "502 200.00 500.00, 502 7.00 307.00") << "a download subtracts the amount of each line";
    paycheck->SetDate({1, 2, 2025});
    Store();
    EXPECT_EQ(nightWork(), "502 200.00 200.00, 502 7.00 7.00");
}

TEST_F(OnePaycheck, TheHeaderHasIDsEmployeeAndAmount) {
    Store();
    paycheck->SetPayrollServiceID(77);
    paycheck->SetMemo("Thank you ");
    ASSERT_EQ(Convert(*paycheck, check), 0);
    CPayrollEmployee employee(paycheck->GetPayee());
    EXPECT_STREQ(check.GetPayCheckID().GetText(), "77");
    EXPECT_STREQ(check.GetEmployeeID().GetText(), std::to_string(employee.GetPayrollServiceID()).c_str());
    EXPECT_STREQ(check.GetEmployeeName().GetText(), "Rosa Albers");
    EXPECT_STREQ(check.GetMemo().GetText(), "Thank you [~");
    EXPECT_STREQ(check.GetClass().GetText(), "^@~*");
    EXPECT_STREQ(check.GetPayCheckInfo()->GetCheckNumber().GetText(), "^@~*");
    EXPECT_EQ(Amount(check.GetAmount()), "0.00") << "all of it was deposited";
    const std::string stub = check.GetPayStubInfo().GetText();
    EXPECT_THAT(stub, testing::StartsWith("\n<I.PAYCHKID>77\n"));
    EXPECT_THAT(stub, testing::EndsWith("</I.PAYSTUBINFO>"));
    EXPECT_THAT(stub, testing::Not(testing::HasSubstr(employee.GetSSNStr().str())));

    paycheck->SetToBePrinted(true);
    OEPayCheck printed;
    ASSERT_EQ(Convert(*paycheck, printed), 0);
    EXPECT_STREQ(printed.GetPayCheckInfo()->GetCheckNumber().GetText(), "TOPRINT");
}

TEST_F(OnePaycheck, AClassIsSentWhenAllLinesHaveIt) {
    const CClass shop = Add<CClass>("Shop"), office = Add<CClass>("Office");
    paycheck->SetClass(shop);
    for (const std::int32_t kind : {0, 1, 20, 13, 6, 11}) {
        for (std::int32_t n = 0; n < paycheck->GetNumPayLines(kind); ++n)
            paycheck->GetPayLine(kind, n)->payClass = shop;
    }
    paycheck->GetNthWorkersCompItem(0)->payClass = shop;
    Store();
    ASSERT_EQ(Convert(*paycheck, check), 0);
    EXPECT_STREQ(check.GetClass().GetText(), "Shop");
    paycheck->GetPayLine(Kind::taxLines, 0)->payClass = office;
    Store();
    OEPayCheck mixed;
    ASSERT_EQ(Convert(*paycheck, mixed), 0);
    EXPECT_STREQ(mixed.GetClass().GetText(), "^@~*");
}

TEST_F(OnePaycheck, AModificationCarriesLinesOnlyWhenTheServiceWantsThem) {
    Store();
    OEPayCheckMod brief, full;
    ASSERT_EQ(Convert(*paycheck, brief, true), 0);
    EXPECT_TRUE(brief.ValidateTag(OE_ID_HALVPS_PAYSTUBINFO));
    EXPECT_TRUE(brief.ValidateTag(OE_ID_HALVPS_MEMO));
    EXPECT_NE(brief.GetPayCheckInfo(), nullptr);
    EXPECT_FALSE(brief.ValidateTag(OE_ID_HALVPS_DTTX));
    EXPECT_FALSE(brief.ValidateTag(OE_ID_HALVPS_AMT));
    EXPECT_TRUE(LinesOf(brief).empty());
    GetPPayrollDynPrefs()->SetWendraSendFullPaycheckMods(1);
    ASSERT_EQ(Convert(*paycheck, full, true), 0);
    EXPECT_EQ(LinesOf(full).size(), 8u);
    EXPECT_TRUE(full.ValidateTag(OE_ID_HALVPS_AMT));
}

TEST_F(OnePaycheck, DirectDepositCanBeLeftOut) {
    Store();
    ASSERT_EQ(Convert(*paycheck, check, false, true), 0);
    EXPECT_EQ(check.GetNumDirectDepositLine(), 0u);
    EXPECT_EQ(LinesOf(check).size(), 7u);
}

// A paycheck is never sent with lines missing.
TEST_F(OnePaycheck, AnObjectThatCannotBeCreatedFailsTheWholePaycheck) {
    Store();
    const std::int32_t objects = OETestHooks::LiveObjects();
    for (const char* const creator : {"NewSalaryLine", "NewHourlyWageLine", "NewAdjustmentLine", "NewTaxLine",
                                      "NewDirectDepositLine", "NewDirectDepositAccount", "NewPayCheckInfo"}) {
        OETestHooks::Get().refused = {{creator, 1}};
        OEPayCheck refused;
        EXPECT_LT(Convert(*paycheck, refused), 0) << creator;
    }
    EXPECT_THAT(
        log.checks, testing::Contains("((pOfxFactory) && ((pOfxSalaryLine=pOfxFactory->NewSalaryLine()) !=0))"));
    // The second line of each of these kinds is added by a different step.
    for (const char* const creator : {"NewAdjustmentLine", "NewTaxLine", "NewHourlyWageLine"}) {
        OETestHooks::Get().refused = {{creator, 2}};
        OETestHooks::Get().calls.clear();
        OEPayCheck refused;
        EXPECT_LT(Convert(*paycheck, refused), 0) << creator;
    }
    OETestHooks::Get().refused.clear();
    OETestHooks::Get().noFactory = true;
    EXPECT_LT(Convert(*paycheck, check), 0);
    EXPECT_EQ(OETestHooks::LiveObjects(), objects);
}

TEST_F(OnePaycheck, ASalaryThatTheServiceDoesNotKnowStopsTheUpload) {
    paycheck->GetPayLine(Kind::salaryLines, 0)->SetPayrollServiceID(0);
    paycheck->SetPayrollServiceID(78);
    std::int32_t status = 0;
    std::unique_ptr<CVXTransToOfxPayCheck> converter;
    ASSERT_EQ(
        CreateVXTransToOfxPayCheckConverter(&check, paycheck.get(), converter, DefaultTransfer, false, &status), 0);
    EXPECT_LT(converter->Convert(false), 0);
    EXPECT_LT(status, 0);
    EXPECT_TRUE(log.Has("PS_ERROR: Invalid Salary item on Paycheck with Payroll Service ID 78"));
}

TEST_F(OnePaycheck, OnlyPaychecksAndOpeningBalancesConvert) {
    struct Other : CCalcPayrollTransaction {
        Other() : CCalcPayrollTransaction(std::make_unique<TXNConfirm>(), TVIEW_PAYCHECK) {}
        BalType GetNetAmount() override { return {}; }
    } other;
    std::int32_t status = 0;
    std::unique_ptr<CVXTransToOfxPayCheck> converter;
    EXPECT_LT(CreateVXTransToOfxPayCheckConverter(&check, &other, converter, DefaultTransfer, false, &status), 0);
    EXPECT_LT(CreateVXTransToOfxPayCheckConverter(&check, nullptr, converter, DefaultTransfer, false, &status), 0);
    EXPECT_EQ(converter, nullptr);
}
