/*
 * Tests how changes downloaded from the service are applied to the payroll items of the company
 * file. Most tests upload a stored item to get a realistic change, alter a few elements, apply it
 * and read the item back from the file. The fixture first gives each item a service ID equal to
 * its record number and sets the next ID to 100, so the tests can use IDs from 200 on as unknown
 * ones. Account and agency names have to be in the name dictionaries before a change is applied.
 * Tests of refused changes compare snapshots of the items and the next ID.
 */
#include "app/host/host.h"
#include "exchange/newofx.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/taxability.h"
#include "host/recordstore/lists.h"
#include "host/storehost/companyfile.h"
#include "host/wagecalc/taxtable.h"
#include "host/wagecalc/taxtablefile.h"
#include "mapping/namedictionaries.h"
#include "mapping/pscpitem.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/failedreads.h"
#include "tests/mapping/sent.h"

namespace {

using Change = std::unique_ptr<OEPayrollItemMod>;
using testing::ContainerEq;
using testing::ElementsAre;

// The last argument of QntyCreate makes the value a percentage, so Percent(3) reads back as "3%"
// and not as an amount of money.
OEPayrollAmount Percent(std::int64_t whole, std::uint32_t fraction = 0) {
    return VXBalTypeToOfxPayrollAmount(QntyCreate(true, whole, fraction, true));
}

// Inactive items are included, since a hidden item is downloaded like the others. The list is
// collected first, so callers can save items without disturbing a running iteration.
std::vector<CCPayItem> AllItems() {
    std::vector<CCPayItem> all;
    CCPayItem item;
    EdListViewIter items(GetPayItemListPtr(), AllRecordsView, ShowInactive);
    for (items.First(item); item.IsValid(); items.Next(item)) all.emplace_back(item.GetRecNum());
    return all;
}

// A name that isn't found fails the test but doesn't stop it; the caller goes on with the item as
// the lookup left it.
CCPayItem Named(const char* name) {
    CCPayItem item;
    EXPECT_TRUE(item.StringToItem(name)) << name;
    return item;
}

Change Upload(const char* name) { return VXPayrollItemToOfxPayrollItemMod(Named(name)); }

// The stored items and the next ID, to see that a failed download changed nothing.
std::vector<sent::Elements> Snapshot() {
    // The counter comes first in the snapshot, so an ID that was used up by a failed download
    // shows even when no item differs.
    std::vector<sent::Elements> all{{{"next", std::to_string(GetPPayrollDynPrefs()->GetLocalNextPayrollItemID())}}};
    for (const CCPayItem& item : AllItems()) all.push_back(sent::Of(VXPayrollItemToOfxPayrollItemMod(item)));
    return all;
}

// Makes the dictionary resolve the name, creating the record if it is missing.
template <class Record>
void Resolve(CDictOfxNameToVX& dictionary, const std::string& name) {
    // The marker says that there is no account or agency, so no record may be created under that
    // text.
    if (name == ofx::NoValue) return;
    Record record;
    if (!record.StringToItem(name)) {
        record.SetRecNum(Record::newRecord);
        ASSERT_TRUE(record.SaveQualifiedName(name, 1));
    }
    // The converter finds records through this dictionary. A name without an entry leaves the
    // stored value as it was, which would hide a difference in the tests.
    dictionary.Add(name, record.GetRecNum());
}

// The kind of record follows from the end of the element name: ACCT elements name accounts, AGENCY
// elements name vendors or other names.
void ResolveNames(const Change& change) {
    for (const auto& [element, text] : sent::Of(change)) {
        if (element.ends_with("ACCT")) Resolve<CAccnt>(GetOfxNameDictionaries().accounts, text);
        if (element.ends_with("AGENCY")) Resolve<CName>(GetOfxNameDictionaries().names, text);
    }
}

// A null name leaves the element out, which makes a partial change for an existing item or an
// invalid one for a new item.
Change NewChange(const char* id, const char* name = "New Item") {
    Change change = NEW_OFX(PayrollItemMod);
    change->SetPayrollItemID(id);
    if (name) change->SetPayrollItemName(name);
    return change;
}

// The change takes over the tax item, so the returned reference is good only as long as the change
// lives.
OETaxItem& AddTax(const Change& change) {
    change->SetTaxItem(NEW_OFX(TaxItem).release());
    return *change->GetTaxItem();
}

class ItemDownload : public BakeryTest {
protected:
    ItemDownload() {
        for (CCPayItem& item : AllItems()) {
            item.SetPayrollServiceID(static_cast<std::int16_t>(item.GetRecNum()));
            // Items start out marked for sending, so a test can see whether the download clears
            // the mark.
            item.SetToSend(1);
            item.Save();
        }
        GetPPayrollDynPrefs()->SetLocalNextPayrollItemID(100);
    }

    // Returns null if the change was refused. The converter sets the created member, which tells a
    // new item from a changed one; it describes only the latest call.
    std::unique_ptr<CCPayItem> Apply(const Change& change) {
        ResolveNames(change);
        return OfxPayrollItemModToVXPayrollItem(change.get(), nullptr, nullptr, created);
    }
    // Applies the change and returns the item as the file holds it.
    CCPayItem Stored(const Change& change) {
        const auto item = Apply(change);
        EXPECT_TRUE(item);
        // The item is built anew from its record number, so the tests see what was stored and not
        // what the converter left in memory. After a refused change the number is 0.
        return CCPayItem(item ? item->GetRecNum() : 0);
    }
    static std::string IdOf(const char* name) { return std::to_string(Named(name).GetPayrollServiceID()); }

    bool created = false;
};

TEST_F(ItemDownload, EveryKindComesBackInAnEmptyFile) {
    CCPayItem varied = Named("401(k) Match");
    varied.SetIsHidden(true), varied.SetDepositFrequency("Monthly"), varied.SetAllocateCost(1);
    varied.SetBasedOnQuantity(1), varied.SetLimit(BalFromCents(123'45)), varied.SetStateID("plan 7");
    // This list differs from the default one, which is why the taxability check below makes an
    // exception for this item.
    varied.EditFields().affectedTaxes = {{static_cast<std::uint32_t>(Named("NY - Disability").GetRecNum())}};
    ASSERT_TRUE(varied.Save());
    CCPayItem commission = Named("Cake Commission");
    commission.SetAllocateCost(1);
    ASSERT_TRUE(commission.Save());
    std::vector<Change> changes;
    for (const CCPayItem& item : AllItems()) changes.push_back(VXPayrollItemToOfxPayrollItemMod(item));
    // Taxes go first because other items refer to them by ID, and a tax the file doesn't have yet
    // would be dropped from the list of affected taxes. The order is otherwise kept.
    std::ranges::stable_partition(changes, [](const Change& change) { return change->GetTaxItem() != nullptr; });

    // The changes were made while the sample company was open and hold their own data, so they can
    // be applied to the empty file.
    host::CloseCompany();
    CompanyFile::Create(":memory:");
    host::CompanyIsOpen();
    ASSERT_TRUE(LoadTaxTable()); // has the city's state
    for (const Change& change : changes) ASSERT_TRUE(Apply(change)) << change->GetPayrollItemName().GetText();

    // These four elements may differ after the round trip, so they are left out on both sides of
    // the comparison.
    const auto comesBack = [](const OEDataObj&, OETagID tag) {
        return tag != OE_ID_HALVPS_VXUNIQUEID && tag != OE_ID_HALVPS_CREATETIMESTAMP &&
               tag != OE_ID_HALVPS_MODTIMESTAMP && tag != OE_ID_HALVPS_TAXLAWID;
    };
    // Equal counts show that no two changes ended up in one item.
    EXPECT_EQ(AllItems().size(), changes.size());
    for (const Change& change : changes) {
        CCPayItem item;
        // The item is looked up by its service ID, which also proves that the ID was stored.
        VXWendraPayItemIDToPayItem(item, change->GetPayrollItemID());
        EXPECT_THAT(
            sent::Of(VXPayrollItemToOfxPayrollItemMod(item), comesBack), ContainerEq(sent::Of(change, comesBack)));
        EXPECT_FALSE(item.GetToSend());
        EXPECT_TRUE(IsTaxabilitySetToDefault(&item) || item.GetName() == "401(k) Match") << item.GetName().str();
        // The next local ID has to be above each downloaded one, or a new item could get an ID
        // that is already taken.
        EXPECT_GT(GetPPayrollDynPrefs()->GetLocalNextPayrollItemID(), item.GetPayrollServiceID());
    }
    const CCPayItem cityTax = Named("NY - City Resident"); // the service knows only its locality
    EXPECT_EQ(cityTax.GetState(), GetStateTypeFromString("NY"));
    EXPECT_EQ(cityTax.GetW2Tracking(), localTaxTracking);
}

TEST_F(ItemDownload, APartialChangeLeavesTheRestAlone) {
    const auto notChanged = [](const OEDataObj&, OETagID tag) {
        return tag != OE_ID_HALVPS_MODTIMESTAMP && tag != OE_ID_HALVPS_RATE;
    };
    const sent::Elements before = sent::Of(Upload("NY - Unemployment Company"), notChanged);
    // The change has only an ID and a rate. The missing name and accounts must not be taken as
    // empty.
    const Change change = NewChange(IdOf("NY - Unemployment Company").c_str(), nullptr);
    AddTax(change).SetRate(Percent(3));

    const CCPayItem item = Stored(change);
    EXPECT_FALSE(created);
    EXPECT_EQ(sent::Amount(item.GetDefaultAmount()), "3%");
    EXPECT_THAT(sent::Of(Upload("NY - Unemployment Company"), notChanged), ContainerEq(before));
    EXPECT_TRUE(item.GetToSend()) << "the service has no liability account for it yet";
    // This time the whole item is applied, with its liability account, so nothing is left to tell
    // the service.
    EXPECT_FALSE(Stored(Upload("NY - Unemployment Company")).GetToSend());
}

TEST_F(ItemDownload, AnAgencyThatTheUserDidNotChooseIsKept) {
    const CName agency = Named("Health Insurance").GetTaxAuthority();
    ASSERT_TRUE(agency.IsValid());
    const Change change = Upload("Health Insurance");
    // The converter is called directly because Apply would enter the agency in the dictionary.
    ASSERT_TRUE(OfxPayrollItemModToVXPayrollItem(change.get(), nullptr, nullptr, created)); // no name is resolved
    EXPECT_EQ(Named("Health Insurance").GetTaxAuthority(), agency);
    // The marker for no value, unlike an unresolved name, does clear the agency.
    change->GetDeductionItem()->SetLiabilityAgency(ofx::NoValue);
    EXPECT_FALSE(Stored(change).GetTaxAuthority().IsValid());
}

TEST_F(ItemDownload, AnUnknownIdIsLookedUpBySpecialTypeAndLocality) {
    // In the found cases the existing item is taken over despite the unknown ID. The others create
    // an item. The last two have a marker instead of a number and keep the ID that the item has.
    const struct {
        const char *like, *id;
        bool found;
    } cases[] = {{"Federal Unemployment", "200", true},
                 {"Direct Deposit", "201", true},
                 {"NY - City Resident", "202", true},
                 {"NY - Commuter District", "203", false},
                 {"Salary Sick", "204", false},
                 {"Medicare Company", ofx::NoValue, true},
                 {"NY - City Resident", ofx::EmptyText, true}};
    for (const auto& [like, id, found] : cases) {
        const CCPayItem before = Named(like);
        const Change change = Upload(like);
        change->SetPayrollItemID(id);
        const CCPayItem item = Stored(change);
        EXPECT_EQ(item == before, found) << like;
        EXPECT_EQ(created, !found) << like;
        EXPECT_EQ(item.GetPayrollServiceID(), IsOfxMarker(id) ? before.GetPayrollServiceID() : std::atoi(id)) << like;
        // The name is still in use by the item that wasn't matched, so the new one gets " 2"
        // appended.
        EXPECT_EQ(item.GetName().str(), like + std::string(found ? "" : " 2"));
        EXPECT_EQ(item.GetToSend() != 0, !found) << "the service must learn another name";
    }
    // The highest ID stored was 204, so the counter moves from 100 to 205.
    EXPECT_EQ(GetPPayrollDynPrefs()->GetLocalNextPayrollItemID(), 205);
}

TEST_F(ItemDownload, TaxesOfOneLocalityThatTheServiceKnowsStaySeparate) {
    // The server's counter is what differs from the test above. With it set, the locality no
    // longer leads to the existing item, and both downloads create their own.
    GetPPayrollDynPrefs()->SetServerNextPayrollItemID(100);
    const std::size_t before = AllItems().size();
    const Change change = Upload("NY - City Resident");
    for (const char* id : {"200", "201"}) { // the first one's ID is not acknowledged before the download has ended
        change->SetPayrollItemID(id);
        change->SetPayrollItemName(std::string("Branch ") + id);
        ASSERT_TRUE(Apply(change));
    }
    EXPECT_EQ(AllItems().size(), before + 2);
    EXPECT_EQ(Named("NY - City Resident").GetPayrollServiceID(), Named("NY - City Resident").GetRecNum());
}

TEST_F(ItemDownload, InvalidChangesStoreNothing) {
    std::vector<Change> changes;
    // IDs have to fit 16 bits. Cut to that size, 65537 would become 1 and could hit another item;
    // 32767 is the largest value and leaves no higher one for the next ID.
    for (const char* id : {"0", "-1", "32767", "65537", "99999999999", "x"}) {
        changes.push_back(Upload("Salary"));
        changes.back()->SetPayrollItemID(id);
    }
    changes.push_back(NEW_OFX(PayrollItemMod));   // no ID
    changes.push_back(NewChange("200", nullptr)); // new, but without a name
    changes.push_back(NewChange("1"));
    changes.back()->SetDeductionItem(NEW_OFX(DeductionItem).release()); // lacks its required elements
    changes.push_back(NewChange("200"));
    // Cut to 16 bits, this number would equal the locality of an existing item, so it has to be
    // refused before it is narrowed.
    AddTax(changes.back()).SetOtherTax(65536 + Named("NY - City Resident").GetLocality());
    changes.push_back(Upload("NY - Withholding"));
    // The new name is valid by itself. If it were stored before the state tax is refused, the
    // snapshot would show it.
    changes.back()->SetPayrollItemName("Renamed");
    changes.back()->GetTaxItem()->GetStateTaxDesc()->SetStateTax(5);

    const auto before = Snapshot();
    for (std::size_t i = 0; i < changes.size(); ++i) {
        EXPECT_FALSE(Apply(changes[i])) << i;
        // The comparison follows each change, so the index names the one that left something
        // behind.
        EXPECT_EQ(Snapshot(), before) << i;
    }
}

TEST_F(ItemDownload, OverlongTextsAreCut) {
    const Change change = Upload("Health Insurance");
    change->SetPayrollItemName(std::string(5000, 'n'));
    change->GetDeductionItem()->SetCompanyID(std::string(5000, '7'));
    const CCPayItem item = Stored(change);
    // A text that is too long is no reason to refuse the change: 31 characters of the name and 20
    // of the company ID are kept.
    EXPECT_EQ(item.GetName().str(), std::string(31, 'n'));
    EXPECT_EQ(item.GetStateID().str(), std::string(20, '7'));
}

TEST_F(ItemDownload, ACommissionWithoutEarningsTableBecomesATaxedAddition) {
    const Change change = NewChange("200");
    change->SetCommissionItem(NEW_OFX(CommissionItem).release());
    change->GetCommissionItem()->SetAdjustGross(true);
    // The adjust gross flag was given but the quantity flag was not, and the change is refused for
    // that.
    EXPECT_FALSE(Apply(change)) << "it does not say whether it is based on a quantity";

    // This setting turns off the test for the missing flag, so the same change now goes through
    // and the conversion to an addition can be seen.
    _UtilWritePrivateProfileString(
        "PayrollService", "DebugSkipGrossQtyTest", "yes", GetVXDataIniFileName().c_str(), "", 0);
    const CCPayItem item = Stored(change);
    EXPECT_EQ(item.GetPayItemType(), AdditionItem);
    EXPECT_EQ(item.GetW2Tracking(), wagesTracking);
    EXPECT_TRUE(item.GetAdjustGross() && item.GetLimit().IsEmpty() && item.GetDefaultAmount().IsEmpty());
    EXPECT_TRUE(item.AffectsTax(Named("Federal Withholding").GetRecNum()));
}

TEST_F(ItemDownload, TheAffectedTaxesAreReplacedByThoseThatTheCompanyHas) {
    const Change change = Upload("Mileage");
    // The change is made from one item but applied to another through its ID. The upload of
    // Mileage adds no taxes of its own, as the single result below shows.
    change->SetPayrollItemID(IdOf("Counter Tips"));
    // The company has no item 900, so that entry is dropped without refusing the change. The other
    // one replaces the stored list.
    for (const std::string& id : {std::string("900"), IdOf("NY - Disability")})
        change->GetAdditionItem()->AppendTaxAffectedPayrollItemID(id);
    const std::vector<AffectedTax> taxes = Stored(change).GetAffectedTaxes();
    ASSERT_EQ(taxes.size(), 1u);
    EXPECT_EQ(static_cast<std::int32_t>(taxes[0].item), Named("NY - Disability").GetRecNum());
}

TEST_F(ItemDownload, AWageThatTheServiceKnowsKeepsItsAffectedTaxes) {
    // The stored list is cut down to one tax first. If the download reset it to the default for a
    // wage, the count would change.
    PayItemTaxListHdrType taxes(Named("Holiday Bonus"));
    taxes.AddToList(Named("Federal Withholding"));
    ASSERT_TRUE(taxes.Write());
    EXPECT_EQ(Stored(Upload("Holiday Bonus")).GetAffectedTaxes().size(), 1u);
}

TEST_F(ItemDownload, ATrackingTypeWithoutTaxFormLineSurvivesItsOwnUpload) {
    CCPayItem item = Named("Mileage");
    item.SetW2Tracking(16);
    ASSERT_TRUE(item.Save());
    const Change change = Upload("Mileage");
    EXPECT_EQ(Stored(change).GetW2Tracking(), 16);
    // The unknown ID creates a new item, so the code has to come from the change itself and not
    // from what was stored before.
    change->SetPayrollItemID("200");
    EXPECT_EQ(Stored(change).GetW2Tracking(), 16) << "in a new item";
    // An explicit 0 is a value of its own and does clear the tracking type.
    change->GetAdditionItem()->SetW2TaxTrackCode(0);
    EXPECT_EQ(Stored(change).GetW2Tracking(), 0);
}

TEST_F(ItemDownload, FormerRatesAreSortedAndTheFirstOfADayCounts) {
    const Change change = Upload("NY - Disability");
    std::int64_t percent = 0;
    // The rates are numbered in this order from 1% to 4%. July 1 occurs with 1% and 3%, and the
    // first of them stays; the 4% has no date and is dropped.
    for (const DateType32 sunset : {CreateDate(7, 1, 2021), CreateDate(1, 1, 2021), CreateDate(7, 1, 2021), NullDate}) {
        auto rate = NEW_OFX(RateChange);
        rate->SetRate(Percent(++percent));
        rate->SetSunsetDate(VXDateToOfxPayrollDateTime(sunset));
        change->GetTaxItem()->AppendRateChange(rate.release());
    }
    ASSERT_TRUE(Apply(change));
    // Applying the same change again must not add the rates a second time.
    const CCPayItem item = Stored(change); // a second time
    std::vector<std::string> rates;
    for (const RateChangeTag& rate : item.Fields().formerRates)
        rates.push_back(sent::Day(rate.date).substr(0, 8) + " " + sent::Amount(rate.rate));
    EXPECT_THAT(rates, ElementsAre("20210101 2%", "20210701 1%"));
}

// Today is in the third quarter, and 3% was entered for each quarter by hand.
TEST_F(ItemDownload, ANewRateReplacesTheQuartersFromItsStartOn) {
    StopClockAt({8, 20, 2025});
    // The quarterly handling depends on the law being marked as self-adjusting in the tax table,
    // so a table with just this law is put in place.
    CTaxTable::Fill({.laws = {{.law = 303,
                               .category = UnemploymentTax,
                               .jurisdiction = GetStateTypeFromString("NY"),
                               .payer = 1,
                               .quarterlySelfAdjusting = true}}});
    // Applies a new rate of 5% and returns the rates of the four quarters of 2025, followed by the
    // one in force at the end of 2024. The item starts with 4%, and with 3% in each quarter if
    // entered is set.
    const auto ratesAfter = [this](DateType32 sunset, bool isNew, bool entered) {
        const BalType three = QntyCreate(true, 3, 0, true), four = QntyCreate(true, 4, 0, true);
        CCPayItem item = Named("NY - Unemployment Company");
        // Each call works on the same item, so the history and quarterly rates left by the
        // previous call are cleared.
        item.ClearHistoricalRates();
        item.SetDefaultAmount(four);
        item.EditFields().quarterlyRates.clear();
        if (entered) item.SetQuarterlyTaxRates(2025, {three, three, three, three});
        EXPECT_TRUE(item.Save());

        const Change change = NewChange(IdOf("NY - Unemployment Company").c_str(), nullptr);
        OETaxItem& tax = AddTax(change);
        tax.SetRate(Percent(5));
        tax.SetTaxRateChanged(isNew);
        // A zero date leaves the former rate out of the change, so the converter has to find the
        // start of the new rate by itself.
        if (!sunset.IsZero()) {
            auto former = NEW_OFX(RateChange);
            former->SetRate(Percent(4));
            former->SetSunsetDate(VXDateToOfxPayrollDateTime(sunset));
            tax.AppendRateChange(former.release());
        }
        item = Stored(change);
        BalType rates[4];
        item.GetQuarterlyTaxRates(2025, rates);
        std::string text;
        for (const BalType& rate : rates) text += sent::Amount(rate) + " ";
        return text + sent::Amount(item.GetTaxRate({12, 31, 2024}));
    };
    const DateType32 june(6, 30, 2025), march(3, 31, 2025);
    // The former 4% ends on June 30, so 5% applies from the third quarter on, and the first two
    // quarters and 2024 keep 4%.
    EXPECT_EQ(ratesAfter(june, true, false), "4% 4% 5% 5% 4%");
    EXPECT_EQ(ratesAfter(june, true, true), "3% 3% 5% 5% 4%");
    // With the sunset in March the new rate starts on April 1. It replaces the entered 3% in three
    // quarters, and only the first one keeps it.
    EXPECT_EQ(ratesAfter(march, true, true), "3% 5% 5% 5% 4%");
    // Without a sunset date the new rate starts with the current quarter, which is the third one
    // on August 20.
    EXPECT_EQ(ratesAfter({}, true, false), "4% 4% 5% 5% 4%");
    EXPECT_EQ(ratesAfter({}, true, true), "3% 3% 5% 5% 4%");
    EXPECT_EQ(ratesAfter(june, false, true), "3% 3% 3% 3% 4%") << "only an update of the item";
}

TEST_F(ItemDownload, ALaterChangeKeepsTheFormerRateOfTheEarlierQuarters) {
    StopClockAt({8, 20, 2025});
    const Change change = Upload("NY - Disability");
    change->GetTaxItem()->SetRate(Percent(5));
    // Read before any change is applied, since the download replaces the current rate.
    const BalType before = Named("NY - Disability").GetTaxRate({6, 30, 2025});
    // The same rate comes first as a new one and then as a plain update. The second must not erase
    // the former rate that the first one put into the history.
    for (const bool isNewRate : {true, false}) {
        change->GetTaxItem()->SetTaxRateChanged(isNewRate);
        const CCPayItem item = Stored(change);
        EXPECT_EQ(item.GetTaxRate({6, 30, 2025}), before);
        EXPECT_EQ(sent::Amount(item.GetTaxRate({7, 1, 2025})), "5%");
    }
}

// An upload has 0 for a rate that was never entered. Taken as a rate, the tax would be 0.
TEST_F(ItemDownload, ARateThatWasNeverEnteredComesBackAsNone) {
    // A rate of 0 counts if it is flagged as changed, or for a new company unemployment tax.
    // Otherwise it means that none was entered, and the item's rate stays empty.
    const struct {
        const char *name, *id; // null for the item's own
        bool isNewRate, taken;
    } cases[] = {{"NY - Disability", nullptr, false, false},
                 {"NY - Disability", "200", false, false},
                 {"NY - Disability", nullptr, true, true},
                 {"NY - Unemployment Company", nullptr, false, false},
                 {"NY - Unemployment Company", "201", false, true}}; // its rate can be 0%
    for (const auto& [name, id, isNewRate, taken] : cases) {
        SCOPED_TRACE(std::string(name) + (id ? " is new" : ""));
        CCPayItem item = Named(name);
        item.SetDefaultAmount({});
        ASSERT_TRUE(item.Save());
        const Change change = Upload(name);
        // Makes sure that the upload does carry a rate element, as the test would prove nothing
        // without one.
        ASSERT_FALSE(change->GetTaxItem()->GetRate().IsEmpty());
        change->GetTaxItem()->SetTaxRateChanged(isNewRate);
        if (id) change->SetPayrollItemID(id);
        EXPECT_EQ(Stored(change).GetDefaultAmount().HasValue(), taken);
    }
}

TEST_F(ItemDownload, TheFutaCreditFollowsTheRateIfThereIsATable) {
    TaxTableData table;
    TaxLaw& law = table.laws.emplace_back();
    law.law = FutaWithCreditLaw;
    // The credit is given up to this rate, the bound included. The checks below use the rate
    // itself and the next step above it.
    law.rate = QntyCreate(true, 0, 60000, true);
    CTaxTable::Fill(table);
    const Change change = Upload("Federal Unemployment");
    // Each call stores its result in the same item, so the order of the checks matters.
    const auto creditAt = [&](const OEPayrollAmount& rate) {
        change->GetTaxItem()->SetRate(rate);
        return Stored(change).GetFUTA_Credit();
    };
    EXPECT_FALSE(creditAt(Percent(0, 60001)));
    EXPECT_TRUE(creditAt(Percent(0, 60000)));
    CCPayItem item = Named("Federal Unemployment");
    item.SetDefaultAmount({});
    item.SetFUTA_Credit(0);
    ASSERT_TRUE(item.Save());
    // By number, 0 is below the rate in the table, but for an item without a rate it means none
    // and gives no credit.
    EXPECT_FALSE(creditAt(Percent(0))) << "no rate was entered";
    EXPECT_TRUE(creditAt(Percent(0, 60000)));
    CTaxTable::Remove();
    // With no table there is nothing to compare with, so the credit set by the previous check
    // stays, even at 6%.
    EXPECT_TRUE(creditAt(Percent(6)));
    EXPECT_EQ(Named("Federal Unemployment").GetStateID(), PrefGetPrefHandle()->GetEmpID());
}

TEST_F(ItemDownload, AStateTaxWithTheWrongPayerIsStillApplied) {
    const Change change = Upload("NY - Unemployment Company");
    change->GetTaxItem()->GetStateTaxDesc()->SetStateTax(4); // disability, paid by the employee
    // The type follows the state tax in the change although the stored item was paid by the
    // company. A state tax of 5 on the withholding item, by contrast, is refused in an earlier
    // test.
    EXPECT_EQ(Stored(change).GetPayItemType(), StateDisabilityItem);
}

TEST_F(ItemDownload, ARefusedLockOrWriteStoresNothing) {
    // The first ID creates an item and the second changes an existing one, so both ways of storing
    // have to undo their work.
    for (const char* id : {"200", "201"}) {
        const Change change = Upload("Counter Tips");
        change->SetPayrollItemName("Renamed");
        change->SetPayrollItemID(id);
        change->GetAdditionItem()->AppendTaxAffectedPayrollItemID(IdOf("Direct Deposit"));
        if (id == std::string("201")) { // an existing item, whose ID is above the counter
            CCPayItem item = Named("Mileage");
            item.SetPayrollServiceID(201);
            ASSERT_TRUE(item.Save());
        }
        // The names are resolved up front. Apply then only finds them again, and the refusals meet
        // the writes of the download rather than those of the setup.
        ResolveNames(change);
        const auto before = Snapshot();
        // The skip value lets that many matching operations pass before the refusal. With 1, the
        // item itself is written first, and the snapshot shows that this write was undone.
        const auto expectFailure = [&](StoreOperation operation, const char* table, std::int32_t skip) {
            Refuse(operation, {.table = table}, -1, lockHeldElsewhere, skip);
            EXPECT_FALSE(Apply(change)) << id << ' ' << table << skip;
            ClearRefusals();
            // The flag must not report a new item whose storing was undone.
            EXPECT_FALSE(created);
            EXPECT_EQ(Snapshot(), before) << id << ' ' << table << skip;
        };
        expectFailure(StoreOperation::Lock, "", 0);
        expectFailure(StoreOperation::Begin, "", 0);
        expectFailure(StoreOperation::End, "", 0);
        expectFailure(StoreOperation::Write, "pay_item", 0);
        expectFailure(StoreOperation::Write, "pay_item", 1); // the affected taxes
        expectFailure(StoreOperation::Write, "LocalNextPayrollItemID", 0);
        // Without a refusal the same change is applied, which shows that the failures above came
        // from the refusals.
        EXPECT_TRUE(Apply(change));
    }
}

TEST_F(ItemDownload, AFailedReadNeverCreatesASecondItem) {
    const std::size_t count = AllItems().size();
    std::int32_t id = 200;
    for (const char* name : {"Counter Tips", "Federal Unemployment", "NY - City Resident"}) {
        const Change change = Upload(name);
        // The taxes get an unknown ID and so depend on the search by special type or locality,
        // while the tips item is found by its own ID.
        if (change->GetTaxItem()) change->SetPayrollItemID(std::to_string(++id));
        ResolveNames(change);
        for (const char* table : {"pay_item", "account"}) {
            // The converter is called without Apply so that the failing reads don't hit the
            // resolving of names.
            ExpectEachFailedReadToFail(table, [&] {
                return OfxPayrollItemModToVXPayrollItem(change.get(), nullptr, nullptr, created) != nullptr;
            });
        }
        // A failed read taken for "not found" would have created another item, and the count would
        // be higher.
        EXPECT_EQ(AllItems().size(), count) << name;
    }
}

} // namespace
