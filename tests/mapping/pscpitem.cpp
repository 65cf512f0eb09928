/*
 * Tests the conversion of stored payroll items into the messages that are sent to the service.
 * Records are read straight from the item table, changed where a test needs unusual values, and
 * converted both as a new item and as a modification. The result is flattened to its elements and
 * compared with elements built independently from the same record number. Further tests check that
 * a refused object or a failed read gives a null result instead of a message with parts left out.
 */
#include "mapping/pscpitem.h"

#include "exchange/payrolllevelhandler.h"
#include "host/ledgerentries/payitem.h"
#include "host/ofxmodel/testhooks.h"
#include "mapping/fieldwriter.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/failedreads.h"
#include "tests/mapping/infile.h"
#include "tests/mapping/sent.h"

#include <set>

namespace {

using sent::Elements;
using sent::NameOf;
using testing::ContainerEq;

CCPayItem Item(std::uint32_t record) { return CCPayItem(static_cast<std::int32_t>(record)); }

// Checks every payroll item and returns the types that were compared.
std::set<std::int32_t> ExpectItemsSent() {
    std::set<std::int32_t> types;
    PayItemRecord item;
    // LoadNext takes the last record number and returns the next one, or 0 at the end, so an empty
    // table gives an empty set. Callers check the set because the loop alone would pass without
    // comparing anything.
    for (std::uint32_t at = 0; (at = PayItemRecord::Table().LoadNext(at, item)) != 0;) {
        const Elements expected = infile::PayItem(at);
        EXPECT_THAT(sent::Of(VXPayrollItemToOfxPayrollItem(Item(at))), ContainerEq(expected)) << item.name;
        EXPECT_THAT(sent::Of(VXPayrollItemToOfxPayrollItemMod(Item(at))), ContainerEq(expected)) << item.name;
        types.insert(item.type);
    }
    return types;
}

class BakeryItems : public BakeryTest {
protected:
    // Returns the number of the first record of that type. A result of 0 means there is none, and
    // Change then fails at its Load.
    static std::uint32_t First(std::int16_t type) {
        PayItemRecord item;
        const std::string where = "type = " + std::to_string(type);
        return PayItemRecord::Table().LoadNext(0, item, where.c_str());
    }
    // Update needs the row as it was read as well as the new one, so the callback works on a copy.
    // A failed assertion leaves only this function, and the calling test goes on.
    static void Change(std::uint32_t record, const std::function<void(PayItemRecord&)>& change) {
        PayItemRecord before;
        ASSERT_TRUE(PayItemRecord::Table().Load(record, before));
        PayItemRecord now = before;
        change(now);
        ASSERT_TRUE(PayItemRecord::Table().Update(record, before, now));
    }
};
class GarageItems : public GarageTest {};

// This counts distinct types, not items, so a kind that disappears from the sample company is
// noticed.
TEST_F(BakeryItems, AreSentAsStored) { EXPECT_EQ(ExpectItemsSent().size(), 13u); }
TEST_F(GarageItems, AreSentAsStored) { EXPECT_FALSE(ExpectItemsSent().empty()); }

// Every field of every kind has a distinct value.
TEST_F(BakeryItems, EveryFieldIsMappedToItsElement) {
    PayItemRecord row;
    for (std::uint32_t at = 0; (at = PayItemRecord::Table().LoadNext(at, row)) != 0;) {
        Change(at, [&](PayItemRecord& item) {
            // The flags are derived from the record number so that they vary between items. Record
            // 7 gets hidden 1, employeePaid 1 and basedOnQuantity; record 8 gets hidden 0,
            // employeePaid 0 and allocateCost.
            item.hidden = at % 2;
            item.employeePaid = at / 2 % 2;
            item.depositFrequency = "MONTHLY";
            item.detailType = 70;
            item.taxLaw = 71;
            item.defaultAmount = QntyCreate(true, 4, 25000, true);
            item.limit = BalFromCents(7000'00);
            // The remainder by 3 sets just one of these three flags in each record, so two swapped
            // elements can't look alike.
            item.adjustGross = at % 3 == 0;
            item.basedOnQuantity = at % 3 == 1;
            item.allocateCost = at % 3 == 2;
            item.onService = at % 2;
            item.stateId = "NY-" + std::to_string(at);
            item.overtimeMultiplier = QntyCreate(true, 1, 50000, false);
            item.taxAuthority = 1;
            for (std::int32_t i = 0; i < 5; ++i)
                item.formerRates.push_back({BalFromCents(i), DateType32(1, 1, 2020 + i)});
            // Every record whose number is divisible by 5 also has a former rate without a date.
            if (at % 5 == 0) item.formerRates[1].date.SetZero();
            item.affectedTaxes = {{First(OtherTaxItem)}, {First(FederalTaxItem)}, {First(StateWithholdingItem)}};
        });
    }
    ExpectItemsSent();
}

TEST_F(BakeryItems, UnusualItems) {
    const std::uint32_t record = First(SalaryItem);
    // With these values a message still comes back, but its content has no children and an error
    // is logged. The stored 15 is sent as 14.
    Change(record, [](PayItemRecord& item) { item.special = 15, item.type = 13; });
    const auto group = VXPayrollItemToOfxPayrollItem(Item(record));
    ASSERT_TRUE(group);
    EXPECT_EQ(group->GetPayrollItemSpecialType(), 14);
    EXPECT_TRUE(group->GetContent().children.empty());
    EXPECT_TRUE(log.Has("PS_ERROR: Cannot convert VX special pay item type to OFX\n"));

    const std::uint32_t hourly = First(HourlyItem);
    // An unset amount, the empty dollar amount and zero cents all count as no multiplier, and the
    // element is left out for each.
    for (const BalType none : {BalType(), refBalEmptyDollar, BalFromCents(0)}) {
        Change(hourly, [&](PayItemRecord& item) { item.overtimeMultiplier = none; });
        EXPECT_FALSE(
            VXPayrollItemToOfxPayrollItem(Item(hourly))->GetHourlyItem()->ValidateTag(OE_ID_HALVPS_OTMULTIPLIER));
    }
    // A deposit frequency that isn't there is left out even where it is required.
    OETestHooks::Get().required[{OE_ID_HALVPS_PITEM, OE_ID_HALVPS_PMTFREQ}] = true;
    EXPECT_FALSE(VXPayrollItemToOfxPayrollItem(Item(hourly))->ValidateTag(OE_ID_HALVPS_PMTFREQ));
}

TEST_F(BakeryItems, AreSentWholeOrNotAtAll) {
    const std::pair<std::int16_t, const char*> cases[] = {
        {SalaryItem, "NewSalaryItem"},
        {HourlyItem, "NewHourlyItem"},
        {CommissionItem, "NewCommissionItem"},
        {AdditionItem, "NewAdditionItem"},
        {DeductionItem, "NewDeductionItem"},
        {FederalTaxItem, "NewTaxItem"},
        {BonusItem, "NewBonusItem"},
        {OtherTaxItem, "NewRateChange"},
        {StateWithholdingItem, "NewStateTaxDesc"},
        {ContributionItem, "NewPayrollItem"}};
    // A rate change object is created only for an item with a former rate, so the NewRateChange
    // case needs one.
    Change(First(OtherTaxItem), [](PayItemRecord& item) { item.formerRates.push_back({{}, DateType32(1, 1, 2020)}); });
    // The count is taken after the setup. A conversion that gives up must release what it has
    // built so far and return to this number.
    const std::int32_t objects = OETestHooks::LiveObjects();
    for (const auto& [type, creator] : cases) {
        OETestHooks::Get().refused = {{creator, 1}};
        // The log is emptied for each case so that the single check expected below belongs to this
        // refusal.
        log.checks.clear();
        EXPECT_EQ(VXPayrollItemToOfxPayrollItem(Item(First(type))), nullptr) << creator;
        EXPECT_EQ(log.checks.size(), 1u);
        EXPECT_EQ(OETestHooks::LiveObjects(), objects);
        OETestHooks::Reset();
    }
}

// With fewer taxes in its list, the service would tax the item differently.
TEST_F(BakeryItems, AreNotSentAfterAFailedRead) {
    const std::uint32_t record = First(DeductionItem);
    Change(record, [](PayItemRecord& item) { item.affectedTaxes = {{First(FederalTaxItem)}, {First(OtherTaxItem)}}; });
    // The item is built outside the lambda, so the failing reads fall within the conversion
    // itself.
    const CCPayItem item = Item(record);
    for (const char* table : {"pay_item", "account"})
        ExpectEachFailedReadToFail(table, [&] { return VXPayrollItemToOfxPayrollItem(item) != nullptr; });
    // A record that is gone must give null too, not a message with empty elements.
    ASSERT_TRUE(PayItemRecord::Table().Delete(record));
    EXPECT_EQ(VXPayrollItemToOfxPayrollItemMod(item), nullptr);
}

} // namespace
