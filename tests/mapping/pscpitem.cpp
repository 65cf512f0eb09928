#include "include/mapping/pscpitem.h"

#include "host/hostbase/states.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/testhooks.h"
#include "include/exchange/payrolllevelhandler.h"
#include "include/mapping/fieldwriter.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/sent.h"

#include <set>

namespace {

using sent::Elements;
using sent::NameOf;
using testing::ContainerEq;

std::string Code(const std::map<std::int32_t, std::int32_t>& codes, std::int32_t value) {
    const auto found = codes.find(value);
    return std::to_string(found == codes.end() ? 0 : found->second);
}

void AddTracking(const std::string& kind, const PayItemRecord& item, Elements& to) {
    const std::int32_t type = item.w2Tracking;
    const std::string line = type >= 45 ? std::to_string(type - 27) : Code({{1, 1}, {11, 10}, {17, 15}}, type);
    to.insert({{kind + "TAXFORMLINE", line}, {kind + "W2TAXTRACKCODE", std::to_string(type)}});
}

// Kinds of items, and the elements that each has.
const std::map<std::int32_t, std::pair<const char*, std::set<std::string>>> kinds{
    {SalaryItem, {"SALARYITEM", {"EXPENSEACCT"}}},
    {HourlyItem, {"HOURLYITEM", {"EXPENSEACCT"}}},
    {CommissionItem,
     {"COMMISSIONITEM", {"EXPENSEACCT", "DEFAULTRATE", "ADJUSTGROSS", "BASEDONQTY", "EXPENSESBYJOB"}}},
    {AdditionItem,
     {"ADDITIONITEM", {"EXPENSEACCT", "DEFAULTRATE", "ADJUSTGROSS", "BASEDONQTY", "EXPENSESBYJOB", "DEFAULTLIMIT"}}},
    {DeductionItem,
     {"DEDUCTIONITEM",
      {"ADJUSTGROSS", "BASEDONQTY", "LIABILITYACCT", "LIABILITYAGENCY", "ONSERVICE", "COMPANYID", "DEFAULTRATE",
       "DEFAULTLIMIT"}}},
    {ContributionItem,
     {"CONTRIBUTIONITEM",
      {"EXPENSEACCT", "ADJUSTGROSS", "BASEDONQTY", "LIABILITYACCT", "LIABILITYAGENCY", "ONSERVICE", "COMPANYID",
       "DEFAULTRATE", "DEFAULTLIMIT", "EXPENSESBYJOB"}}},
    {DirectDepositItem, {"DIRDEPITEM", {"LIABILITYACCT", "LIABILITYAGENCY", "COMPANYID"}}},
    {BonusItem, {"BONUSITEM", {"EXPENSEACCT"}}},
};
const std::set<std::string> ofTaxes{"EXPENSEACCT", "LIABILITYACCT", "LIABILITYAGENCY", "ONSERVICE",
                                    "ADJUSTGROSS", "BASEDONQTY",    "DEFAULTLIMIT"};

void AddElements(const std::string& kind, const std::set<std::string>& names, const PayItemRecord& item, Elements& to) {
    const bool isTax = item.type >= FederalTaxItem && item.type <= OtherTaxItem;
    const Elements all{{"EXPENSEACCT", NameOf<AccountRecord>(item.expenseAccount)},
                       {"LIABILITYACCT", NameOf<AccountRecord>(item.liabilityAccount)},
                       {"LIABILITYAGENCY", NameOf<NameRecord>(item.taxAuthority)},
                       {"COMPANYID", sent::Text(item.stateId)},
                       {"ONSERVICE", sent::Flag(item.onService < 0 ? isTax : item.onService)},
                       {"ADJUSTGROSS", sent::Flag(item.adjustGross)},
                       {"BASEDONQTY", sent::Flag(item.basedOnQuantity)},
                       {"EXPENSESBYJOB", sent::Flag(item.allocateCost)},
                       {"DEFAULTRATE", sent::Amount(item.defaultAmount)},
                       {"DEFAULTLIMIT", sent::Amount(item.limit)}};
    to.emplace(kind, "");
    for (const auto& [name, text] : all) {
        if (names.contains(name)) to.emplace(kind + "." + name, text);
    }
}

void AddTax(std::uint32_t record, const PayItemRecord& item, Elements& to) {
    AddElements("TAXITEM", ofTaxes, item, to);
    const std::string tax = "TAXITEM.";
    if (item.type == FederalTaxItem) {
        to.emplace(tax + "FEDTAX", Code({{1, 3}, {2, 1}, {3, 4}, {4, 2}, {6, 5}, {12, 6}}, item.special));
    } else {
        to.emplace(tax + "COMPANYID", sent::Text(item.stateId));
    }
    if (item.type == OtherTaxItem) {
        to.emplace(tax + "OTHERTAX", std::to_string(item.locality));
        if (item.locality == 177) AddTracking(tax, item, to);
    } else if (item.type != FederalTaxItem) {
        const std::int32_t code = item.type == 7 ? 0 : (item.type == 8 ? 3 : 1) + (item.employeePaid ? 1 : 0);
        to.insert({{tax + "STATETAXDESC", ""},
                   {tax + "STATETAXDESC.STATE", GetStateStringInfo(item.state).c_str()},
                   {tax + "STATETAXDESC.STATETAX", std::to_string(code)}});
    }
    to.insert({{tax + "TAXLAWID", std::to_string(CCPayItem(static_cast<std::int32_t>(record)).GetTaxLaw())},
               {tax + "RATE", sent::Amount(item.defaultAmount)}});
    for (std::size_t i = 0; i < item.formerRates.size() && i < 4 && !item.formerRates[i].date.IsZero(); ++i) {
        const std::string change = tax + "RATECHANGE#" + std::to_string(i);
        to.insert({{change, ""},
                   {change + ".RATE", sent::Amount(item.formerRates[i].rate)},
                   {change + ".DTSUNSET", sent::Day(item.formerRates[i].date)}});
    }
}

Elements Expected(std::uint32_t record) {
    PayItemRecord item;
    EXPECT_TRUE(PayItemRecord::Table().Load(record, item));
    char unique[40];
    std::snprintf(unique, sizeof unique, "%X-%d", record, static_cast<std::int32_t>(item.created));
    Elements to{{"PITEMID", std::to_string(item.serviceId)},
                {"VXUNIQUEID", unique},
                {"CREATETIMESTAMP", std::to_string(item.created & 0xFFFFFFFF)},
                {"MODTIMESTAMP", std::to_string(item.modified & 0xFFFFFFFF)},
                {"PITEMNAME", sent::Text(item.name)},
                {"INACTIVE", sent::Flag(item.hidden)},
                {"ISEMPPITEM", sent::Flag(item.employeePaid)}};
    if (!item.depositFrequency.empty()) to.emplace("PMTFREQ", item.depositFrequency);
    if (item.special) to.emplace("PITEMSPECIALTYPE", std::to_string(item.special - 1));
    if (item.type >= FederalTaxItem && item.type <= OtherTaxItem) {
        AddTax(record, item, to);
        return to;
    }
    to.emplace("DETAILTYPE", std::to_string(item.detailType));
    const auto kind = kinds.find(item.type);
    if (kind == kinds.end()) return to;
    const auto& [name, elements] = kind->second;
    AddElements(name, elements, item, to);
    const std::string before = std::string(name) + ".";
    if (item.type == SalaryItem) to.emplace(before + "PAYTYPE", Code({{8, 1}, {9, 2}}, item.special));
    if (item.type == HourlyItem) {
        to.emplace(before + "PAYTYPE", Code({{10, 1}, {11, 2}}, item.special));
        if (item.overtimeMultiplier.value) to.emplace(before + "OTMULTIPLIER", sent::Amount(item.overtimeMultiplier));
    }
    if (item.type == CommissionItem) to.emplace(before + "EARNINGSTABLE", "1");
    if (item.type == AdditionItem || item.type == DeductionItem || item.type == ContributionItem) {
        AddTracking(before, item, to);
        for (const AffectedTax& affected : item.affectedTaxes) {
            PayItemRecord tax;
            EXPECT_TRUE(PayItemRecord::Table().Load(affected.item, tax));
            to.emplace(before + "TAXAFFECTEDPITEMID", std::to_string(tax.serviceId));
        }
    }
    return to;
}

CCPayItem Item(std::uint32_t record) { return CCPayItem(static_cast<std::int32_t>(record)); }

// The types of the items that were compared.
std::set<std::int32_t> ExpectItemsSent() {
    std::set<std::int32_t> types;
    PayItemRecord item;
    for (std::uint32_t at = 0; (at = PayItemRecord::Table().LoadNext(at, item)) != 0;) {
        const Elements expected = Expected(at);
        EXPECT_THAT(sent::Of(VXPayrollItemToOfxPayrollItem(Item(at))), ContainerEq(expected)) << item.name;
        EXPECT_THAT(sent::Of(VXPayrollItemToOfxPayrollItemMod(Item(at))), ContainerEq(expected)) << item.name;
        types.insert(item.type);
    }
    return types;
}

class BakeryItems : public BakeryTest {
protected:
    static std::uint32_t First(std::int16_t type) {
        PayItemRecord item;
        const std::string where = "type = " + std::to_string(type);
        return PayItemRecord::Table().LoadNext(0, item, where.c_str());
    }
    static void Change(std::uint32_t record, const std::function<void(PayItemRecord&)>& change) {
        PayItemRecord before;
        ASSERT_TRUE(PayItemRecord::Table().Load(record, before));
        PayItemRecord now = before;
        change(now);
        ASSERT_TRUE(PayItemRecord::Table().Update(record, before, now));
    }
};
class GarageItems : public GarageTest {};

TEST_F(BakeryItems, TravelAsTheFileHasThem) { EXPECT_EQ(ExpectItemsSent().size(), 13u); }
TEST_F(GarageItems, TravelAsTheFileHasThem) { EXPECT_FALSE(ExpectItemsSent().empty()); }

// Every field of every kind has a value of its own.
TEST_F(BakeryItems, EveryFieldHasItsPlace) {
    PayItemRecord row;
    for (std::uint32_t at = 0; (at = PayItemRecord::Table().LoadNext(at, row)) != 0;) {
        Change(at, [&](PayItemRecord& item) {
            item.hidden = at % 2;
            item.employeePaid = at / 2 % 2;
            item.depositFrequency = "MONTHLY";
            item.detailType = 70;
            item.taxLaw = 71;
            item.defaultAmount = QntyCreate(true, 4, 25000, true);
            item.limit = BalFromCents(7000'00);
            item.adjustGross = at % 3 == 0;
            item.basedOnQuantity = at % 3 == 1;
            item.allocateCost = at % 3 == 2;
            item.onService = at % 2;
            item.stateId = "NY-" + std::to_string(at);
            item.overtimeMultiplier = QntyCreate(true, 1, 50000, false);
            item.taxAuthority = 1;
            for (std::int32_t i = 0; i < 5; ++i) item.formerRates.push_back({BalFromCents(i), DateType32(1, 1, 2020 + i)});
            if (at % 5 == 0) item.formerRates[1].date.SetZero();
            item.affectedTaxes = {{First(OtherTaxItem)}, {First(FederalTaxItem)}, {First(StateWithholdingItem)}};
        });
    }
    ExpectItemsSent();
}

TEST_F(BakeryItems, UnusualItems) {
    const std::uint32_t record = First(SalaryItem);
    Change(record, [](PayItemRecord& item) { item.special = 15, item.type = 13; });
    const auto group = VXPayrollItemToOfxPayrollItem(Item(record));
    ASSERT_TRUE(group);
    EXPECT_EQ(group->GetPayrollItemSpecialType(), 14);
    EXPECT_TRUE(group->GetContent().children.empty());
    EXPECT_TRUE(log.Has("PS_ERROR: Cannot convert VX special pay item type to OFX\n"));

    const std::uint32_t hourly = First(HourlyItem);
    for (const BalType none : {BalType(), refBalEmptyDollar, BalFromCents(0)}) {
        Change(hourly, [&](PayItemRecord& item) { item.overtimeMultiplier = none; });
        EXPECT_FALSE(VXPayrollItemToOfxPayrollItem(Item(hourly))->GetHourlyItem()->ValidateTag(OE_ID_HALVPS_OTMULTIPLIER));
    }
    // A deposit frequency that isn't there is left out even where it is required.
    OETestHooks::Get().required[{OE_ID_HALVPS_PITEM, OE_ID_HALVPS_PMTFREQ}] = true;
    EXPECT_FALSE(VXPayrollItemToOfxPayrollItem(Item(hourly))->ValidateTag(OE_ID_HALVPS_PMTFREQ));
}

TEST_F(BakeryItems, AreSentWholeOrNotAtAll) {
    const std::pair<std::int16_t, const char*> cases[] = {
        {SalaryItem, "NewSalaryItem"},       {HourlyItem, "NewHourlyItem"},       {CommissionItem, "NewCommissionItem"},
        {AdditionItem, "NewAdditionItem"},   {DeductionItem, "NewDeductionItem"}, {FederalTaxItem, "NewTaxItem"},
        {BonusItem, "NewBonusItem"},         {OtherTaxItem, "NewRateChange"},     {StateWithholdingItem, "NewStateTaxDesc"},
        {ContributionItem, "NewPayrollItem"}};
    Change(First(OtherTaxItem), [](PayItemRecord& item) { item.formerRates.push_back({{}, DateType32(1, 1, 2020)}); });
    const std::int32_t objects = OETestHooks::LiveObjects();
    for (const auto& [type, creator] : cases) {
        OETestHooks::Get().refused = {{creator, 1}};
        log.checks.clear();
        EXPECT_EQ(VXPayrollItemToOfxPayrollItem(Item(First(type))), nullptr) << creator;
        EXPECT_EQ(log.checks.size(), 1u);
        EXPECT_EQ(OETestHooks::LiveObjects(), objects);
        OETestHooks::Reset();
    }
}

} // namespace
