// Applies downloaded payroll items to the company file.
#include "exchange/newofx.h"
#include "foundation/checkedreads.h"
#include "foundation/taxratechange.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/check.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/hostbase/locks.h"
#include "host/hostbase/product.h"
#include "host/hostbase/states.h"
#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/taxability.h"
#include "host/wagecalc/taxtable.h"
#include "mapping/namedictionaries.h"
#include "mapping/pscpitem.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "mapping/recordorigin.h"
#include "service/psidqueries.h"

#include <limits>
#include <map>
#include <optional>
#include <string>

namespace {

constexpr std::int32_t highestShort = std::numeric_limits<std::int16_t>::max();

bool IsComplete(const OEDataObj& kind, const std::string& name) {
    return Log::Check(kind.AllRequiredPresent(), ("((OEDataObj*) pOfx" + name + ")->AllRequiredPresent()").c_str());
}

// --- elements that several kinds have. Each is applied only if it is present.

CAccnt AccountNamed(const OEString& name) {
    CAccnt account;
    OfxNameToVXAccnt(account, name);
    return account;
}

template <class Kind>
void FillExpenseAccount(const Kind& from, CCPayItem& item) {
    if (from.ValidateTag(OE_ID_HALVPS_EXPENSEACCT)) item.SetExpenseAccount(AccountNamed(from.GetExpenseAccount()));
}

template <class Kind>
void FillLiability(const Kind& from, CCPayItem& item) {
    if (from.ValidateTag(OE_ID_HALVPS_LIABILITYACCT))
        item.SetLiabilityAccount(AccountNamed(from.GetLiabilityAccount()));
    if (from.ValidateTag(OE_ID_HALVPS_LIABILITYAGENCY)) {
        CName agency;
        OfxNameToVXName(agency, from.GetLiabilityAgency());
        if (ReplacesRecord(agency, from.GetLiabilityAgency())) item.SetTaxAuthority(agency);
    }
    if (from.ValidateTag(OE_ID_HALVPS_COMPANYID)) item.SetStateID(ReadOfxText(from.GetCompanyID()).View());
}

// Sets the elements that say how the item's amount is calculated.
template <class Kind>
void FillCalculation(const Kind& from, CCPayItem& item) {
    if constexpr (requires { from.GetDefaultRate(); }) {
        if (from.ValidateTag(OE_ID_HALVPS_DEFAULTRATE))
            item.SetDefaultAmount(OfxPayrollAmountToVXBalType(from.GetDefaultRate()));
    }
    if constexpr (requires { from.GetDefaultLimit(); }) {
        if (from.ValidateTag(OE_ID_HALVPS_DEFAULTLIMIT))
            item.SetLimit(OfxPayrollAmountToVXBalType(from.GetDefaultLimit()));
    }
    if (from.ValidateTag(OE_ID_HALVPS_ADJUSTGROSS)) item.SetAdjustGross(from.GetAdjustGross());
    if (from.ValidateTag(OE_ID_HALVPS_BASEDONQTY)) item.SetBasedOnQuantity(from.GetBasedOnQuantity());
}

template <class Kind>
void FillTracking(const Kind& from, CCPayItem& item) {
    if (!from.ValidateTag(OE_ID_HALVPS_TAXFORMLINE)) return;
    // A tracking type without a tax form line is sent as line 0, so only its code identifies it.
    const W2TrackingTypeType code = from.GetW2TaxTrackCode();
    const bool byCode = from.GetTaxFormLine() == 0 && code > 0 && code <= highestShort && !HasTaxFormLine(code);
    item.SetW2Tracking(static_cast<std::int16_t>(byCode ? code : OfxTaxFormLineToVXW2Tracking(from.GetTaxFormLine())));
}

bool PassesGrossQuantityTest(const OEDataObj& kind) {
    if (kind.ValidateTag(OE_ID_HALVPS_ADJUSTGROSS) && kind.ValidateTag(OE_ID_HALVPS_BASEDONQTY)) return true;
    const std::string skip =
        ReadSetting(GetVXDataIniFileName().str(), "PayrollService", "DebugSkipGrossQtyTest").value_or("N");
    return skip.starts_with('Y') || skip.starts_with('y');
}

// --- wages and adjustments

template <class Kind>
bool FillWage(const Kind& from, const char* name, PayItemKind type, CCPayItem& item) {
    if (!IsComplete(from, name)) return false;
    item.SetPayItemType(type);
    item.SetW2Tracking(wagesTracking);
    FillExpenseAccount(from, item);
    return true;
}

// Fills an addition, a deduction or a company contribution.
template <class Kind>
bool FillAdjustment(const Kind& from, const char* name, PayItemKind type, CCPayItem& item) {
    if (!IsComplete(from, name)) return false;
    item.SetPayItemType(type);
    if constexpr (requires { from.GetExpenseAccount(); }) {
        FillExpenseAccount(from, item);
        item.SetAllocateCost(from.GetExpensesByJob());
    }
    if constexpr (requires { from.GetLiabilityAccount(); }) FillLiability(from, item);
    FillCalculation(from, item);
    FillTracking(from, item);
    return PassesGrossQuantityTest(from);
}

bool OfxSalaryItemFillVXPayrollItem(const OESalaryItem& from, CCPayItem& item) {
    return FillWage(from, "SalaryItem", SalaryItem, item);
}

bool OfxHourlyItemFillVXPayrollItem(const OEHourlyItem& from, CCPayItem& item) {
    if (from.ValidateTag(OE_ID_HALVPS_OTMULTIPLIER))
        item.SetOTMultiplier(OfxPayrollAmountToVXBalType(from.GetOTMultiplier()));
    return FillWage(from, "HourlyItem", HourlyItem, item);
}

bool OfxBonusItemFillVXPayrollItem(const OEBonusItem& from, CCPayItem& item) {
    return FillWage(from, "BonusItem", BonusItem, item);
}

bool OfxAdditionItemFillVXPayrollItem(const OEAdditionItem& from, CCPayItem& item) {
    return FillAdjustment(from, "AdditionItem", AdditionItem, item);
}

bool OfxDeductionItemFillVXPayrollItem(const OEDeductionItem& from, CCPayItem& item) {
    return FillAdjustment(from, "DeductionItem", DeductionItem, item);
}

bool OfxContributionItemFillVXPayrollItem(const OEContributionItem& from, CCPayItem& item) {
    return FillAdjustment(from, "ContributionItem", ContributionItem, item);
}

// A commission without an earnings table is stored as an addition that counts as wages.
bool OfxOldCommissionItemFillVXPayrollItem(const OECommissionItem& from, CCPayItem& item) {
    const auto addition = NEW_OFX(AdditionItem);
    if (!addition) return false;
    if (from.ValidateTag(OE_ID_HALVPS_EXPENSEACCT)) addition->SetExpenseAccount(from.GetExpenseAccount());
    addition->SetDefaultRate(from.GetDefaultRate()); // empty if it is absent
    addition->SetDefaultLimit(VXBalTypeToOfxPayrollAmount(refBalEmptyDollar));
    addition->SetExpensesByJob(from.GetExpensesByJob());
    addition->SetTaxFormLine(VXW2TrackingToOfxTaxFormLine(wagesTracking));
    addition->SetW2TaxTrackCode(VXW2TrackingToOfxW2TaxTrackCode(wagesTracking));
    if (from.ValidateTag(OE_ID_HALVPS_ADJUSTGROSS)) addition->SetAdjustGross(from.GetAdjustGross());
    if (from.ValidateTag(OE_ID_HALVPS_BASEDONQTY)) addition->SetBasedOnQuantity(from.GetBasedOnQuantity());
    return OfxAdditionItemFillVXPayrollItem(*addition, item);
}

bool OfxCommissionItemFillVXPayrollItem(const OECommissionItem& from, CCPayItem& item) {
    if (!FillWage(from, "CommissionItem", CommissionItem, item)) return false;
    if (from.GetEarningsTable() == 0) return OfxOldCommissionItemFillVXPayrollItem(from, item);
    if (from.ValidateTag(OE_ID_HALVPS_EXPENSESBYJOB)) item.SetAllocateCost(from.GetExpensesByJob());
    FillCalculation(from, item);
    return true;
}

bool OfxDirectDepositItemFillVXPayrollItem(const OEDirectDepositItem& from, CCPayItem& item) {
    if (!IsComplete(from, "DirectDepositItem")) return false;
    item.SetPayItemType(DirectDepositItem);
    FillLiability(from, item);
    return true;
}

// --- taxes

// The service has a 0 for a rate that was never entered, and the tax would be 0. Unemployment insurance can really have
// that rate, and payroll is refused without one, so a new item takes it.
bool HasRate(const OETaxItem& from, const CCPayItem& item) {
    if (!from.ValidateTag(OE_ID_HALVPS_RATE)) return false;
    return OfxPayrollAmountToVXBalType(from.GetRate()).IsNonZero() || from.GetTaxRateChanged() ||
           item.GetDefaultAmount().HasValue() || (!item.IsNotNew() && item.GetPayItemType() == StateUnemploymentItem);
}

void FillFederalTax(const OETaxItem& from, CCPayItem& item) {
    item.SetPayItemType(FederalTaxItem);
    if (!from.ValidateTag(OE_ID_HALVPS_COMPANYID)) item.SetStateID(PrefGetPrefHandle()->GetEmpID());
    if (from.GetFederalTax() != OEFederalUnemployment || !from.ValidateTag(OE_ID_HALVPS_RATE)) return;
    if (item.IsNotNew() && !HasRate(from, item)) return;
    BalType rateWithCredit = refBalEmptyDollar;
    GetPayItemRateFromTable(FederalTaxItem, 0, 0, 0, FederalUnemployment, 1, rateWithCredit, GetSystemDate());
    if (rateWithCredit.HasValue()) item.SetFUTA_Credit(OfxPayrollAmountToVXBalType(from.GetRate()) <= rateWithCredit);
}

// Returns false for an unknown tax. A payer that does not fit the tax is only reported.
bool OfxStateTaxDescFillVXPayItem(const OEStateTaxDesc& from, CCPayItem& item) {
    struct StateTax {
        PayItemKind type;
        CCPayItem::Payer payer;
    };
    constexpr StateTax taxes[] = {
        {StateWithholdingItem, CCPayItem::EitherPayer},   {StateUnemploymentItem, CCPayItem::CompanyPaid},
        {StateUnemploymentItem, CCPayItem::EmployeePaid}, {StateDisabilityItem, CCPayItem::CompanyPaid},
        {StateDisabilityItem, CCPayItem::EmployeePaid},
    }; // by OEStateTax

    if (from.ValidateTag(OE_ID_HALVPS_STATE))
        item.SetState(GetStateTypeFromString(ReadOfxText(from.GetState()).View()));
    if (!from.ValidateTag(OE_ID_HALVPS_STATETAX)) return true;
    if (from.GetStateTax() >= std::size(taxes)) {
        Log::Error("PS_ERROR: VX could not recognize the OFX state tax code.\n");
        return false;
    }
    const StateTax& tax = taxes[from.GetStateTax()];
    item.SetPayItemType(tax.type);
    if (tax.payer == CCPayItem::CompanyPaid) Log::Check(!item.GetIsEmployeeRec(), "!ccPayItem.GetIsEmployeeRec()");
    if (tax.payer == CCPayItem::EmployeePaid) Log::Check(item.GetIsEmployeeRec(), "ccPayItem.GetIsEmployeeRec()");
    return true;
}

// Returns nothing for a code that does not fit the field: truncated, it would be another tax.
std::optional<std::int16_t> LocalityOf(const OETaxItem& tax) {
    const std::int32_t locality = ConvertLocality(tax.GetOtherTax());
    if (locality > highestShort) return std::nullopt;
    return static_cast<std::int16_t>(locality);
}

bool FillOtherTax(const OETaxItem& from, CCPayItem& item) {
    const std::optional<std::int16_t> locality = LocalityOf(from);
    if (!locality) {
        Log::Error("PS_ERROR: The other tax code %d is out of range.\n", from.GetOtherTax());
        return false;
    }
    item.SetPayItemType(OtherTaxItem);
    item.SetLocality(*locality);
    if (*locality == otherLocalTax) FillTracking(from, item);
    return true;
}

// Returns them by the last day of each. Of several with one date, the first counts.
std::map<DateType32, BalType> FormerRatesIn(const OETaxItem& tax) {
    std::map<DateType32, BalType> rates;
    for (std::uint32_t i = 0; i < tax.GetNumRateChange(); ++i) {
        const OERateChange& change = *tax.GetRateChange(i);
        const DateType32 sunset = OfxPayrollDateTimeToVXDate(change.GetSunsetDate());
        if (!sunset.IsZero()) rates.emplace(sunset, OfxPayrollAmountToVXBalType(change.GetRate()));
    }
    return rates;
}

// Removes the rates that were entered for the quarters in which that day lies or that follow it.
void RemoveQuarterlyRates(CCPayItem& item, DateType32 start) {
    for (QuarterlyRates& rates : item.EditFields().quarterlyRates) {
        std::int32_t quarter = DateToQuarter({1, 1, rates.year});
        for (BalType* const rate : {&rates.first, &rates.second, &rates.third, &rates.fourth}) {
            if (QuarterToDate(quarter++, LastDayOfPeriod) >= start) *rate = {};
        }
    }
}

// A new rate of the service starts after the last former one. If the change lists none, it starts with this quarter.
// The service never learns of the former rate that this leaves here, so its later changes must not remove it.
void FillRates(const OETaxItem& from, CCPayItem& item) {
    const std::map<DateType32, BalType> former = FormerRatesIn(from);
    const bool hasRate = HasRate(from, item), isNewRate = hasRate && from.GetTaxRateChanged();
    const BalType rate = OfxPayrollAmountToVXBalType(from.GetRate());
    DateType32 start = QuarterToDate(DateToQuarter(GetSystemDate()), FirstDayOfPeriod);
    if (!former.empty()) {
        item.ClearHistoricalRates();
        for (const auto& [lastDay, formerRate] : former) item.AddHistoricalRate(formerRate, lastDay);
        start = StartOfCurrentRate(item);
    } else if (isNewRate) {
        ChangeTaxRate(item, rate, start);
    }
    if (hasRate) item.SetDefaultAmount(rate);
    if (isNewRate) RemoveQuarterlyRates(item, start);
}

bool OfxTaxItemFillVXPayrollItem(const OETaxItem& from, CCPayItem& item) {
    if (!IsComplete(from, "TaxItem")) return false;
    FillLiability(from, item);
    if (from.ValidateTag(OE_ID_HALVPS_FEDTAX)) {
        FillFederalTax(from, item);
    } else if (const OEStateTaxDesc* const description = from.GetStateTaxDesc()) {
        if (!OfxStateTaxDescFillVXPayItem(*description, item)) return false;
    } else if (from.ValidateTag(OE_ID_HALVPS_OTHERTAX) && !FillOtherTax(from, item)) {
        return false;
    }
    FillExpenseAccount(from, item);
    FillRates(from, item);
    FillCalculation(from, item);
    return true;
}

// The first kind that is present counts.
bool FillKind(const OEPayrollItemMod& change, CCPayItem& item) {
#define FILL_IF_PRESENT(Kind)                                    \
    if (const auto* const kind = change.Get##Kind())             \
    return Log::Check(Ofx##Kind##FillVXPayrollItem(*kind, item), \
                      "Ofx" #Kind "FillVXPayrollItem(pOfxPayrollItemMod->Get" #Kind "(),ccPayItem)")
    FILL_IF_PRESENT(SalaryItem);
    FILL_IF_PRESENT(HourlyItem);
    FILL_IF_PRESENT(BonusItem);
    FILL_IF_PRESENT(AdditionItem);
    FILL_IF_PRESENT(DeductionItem);
    FILL_IF_PRESENT(ContributionItem);
    FILL_IF_PRESENT(CommissionItem);
    FILL_IF_PRESENT(TaxItem);
    FILL_IF_PRESENT(DirectDepositItem);
#undef FILL_IF_PRESENT
    Log::Error("PS_ERROR: Unknown payroll item subtype\n");
    return true;
}

// --- finding the item

// Returns 0 for a marker, and nothing for an ID that is missing, out of range, or leaves no next ID.
std::optional<std::int16_t> ServiceIdOf(const OEPayrollItemMod& change) {
    if (!Log::Check(change.ValidateTag(OE_ID_HALVPS_PITEMID), "pOfxPayrollItemMod->ValidateTag(OE_ID_HALVPS_PITEMID)"))
        return std::nullopt;
    if (IsOfxMarker(change.GetPayrollItemID())) return 0;
    const std::int32_t id = OfxStringToLong(change.GetPayrollItemID());
    if (id >= 1 && id < highestShort) return static_cast<std::int16_t>(id);
    Log::Error("PS_ERROR: The payroll item ID %d is out of range.\n", id);
    return std::nullopt;
}

// Returns the record number of the item to change, or that of a new record.
std::int32_t FindRecord(const OEPayrollItemMod& change) {
    CCPayItem found;
    VXWendraPayItemIDToPayItem(found, change.GetPayrollItemID());
    if (!found.IsValid() && change.ValidateTag(OE_ID_HALVPS_PITEMSPECIALTYPE)) {
        const auto special = OfxPayrollItemSpecialTypeToVXSpecialPayItemType(change.GetPayrollItemSpecialType());
        found.FindSpecialPayItem(special);
        // A recovery begins with the host's standard items, which have no ID. Each would otherwise exist twice.
        if (!IsUniqueSpecialItem(special) && found.GetPayrollServiceID() != 0) found.SetRecNum(0);
    }
    const std::int16_t locality = change.GetTaxItem() ? LocalityOf(*change.GetTaxItem()).value_or(0) : 0;
    if (!found.IsValid() && locality != 0 && locality != otherLocalTax) {
        found.SetLocality(locality);
        found.FindLocalityPayItem();
        // A company can have two of one locality. If the service knows this one by another ID, the change is not for
        // it. That ID is not acknowledged yet if this download has added the item.
        const std::int16_t id = found.GetPayrollServiceID();
        const bool isOwn =
            found.GetToSend() && WendraPayrollItemIsNew(found) && !WasStoredByDownload<OEPayrollItemMod>(found, id);
        if (id != 0 && !isOwn && !IsOfxMarker(change.GetPayrollItemID())) found.SetRecNum(0);
    }
    return found.IsValid() ? found.GetRecNum() : CCPayItem::newRecord;
}

// --- storing the item

// If another item has the name, this one gets a number. The service must learn that name, or another copy of the
// company file, which has received the two in the other order, would keep the names the other way round.
bool MakeNameUnique(CCPayItem& item) {
    bool isRenamed = false;
    if (item.TrimSpacesAndResolveNameConflicts(true, isRenamed)) return false;
    if (isRenamed) item.SetToSend(1);
    return true;
}

bool SaveItem(CCPayItem& item) {
    item.FixDiskRecord(0, 0, 0);
    return Log::Check(MakeNameUnique(item), "!pRetPayItem->TrimSpacesAndResolveNameConflicts(TRUE ,&needsWrite)") &&
           Log::Check(item.SetupPaymentTemplate() >= 0, "ret && SUCCEEDED(pRetPayItem->SetupPaymentTemplate())") &&
           Log::Check(item.Validate() >= 0, "ret && SUCCEEDED(pRetPayItem->Validate(NULL,NULL))") &&
           Log::Check(item.Save(), "ret && pRetPayItem->Save()");
}

// Taxes that the company does not have are left out.
template <class Kind>
bool OfxTaxAffectedItemsFillVXPayItemTaxList(const CCPayItem& item, const Kind& from) {
    PayItemTaxListHdrType taxes(item); // starts empty
    for (std::uint32_t i = 0; i < from.GetNumTaxAffectedPayrollItemID(); ++i) {
        CCPayItem tax;
        if (!VXWendraPayItemIDToPayItem(tax, from.GetTaxAffectedPayrollItemID(i))) return false;
        if (tax.IsValid()) taxes.AddToList(tax);
    }
    return taxes.Write();
}

// The service has no tax list for wages. Those that it brings to this file get the default one; others keep theirs.
bool StoreAffectedTaxes(const OEPayrollItemMod& change, CCPayItem& item, bool hadServiceId) {
    if (const auto* const kind = change.GetAdditionItem()) return OfxTaxAffectedItemsFillVXPayItemTaxList(item, *kind);
    if (const auto* const kind = change.GetDeductionItem()) return OfxTaxAffectedItemsFillVXPayItemTaxList(item, *kind);
    if (const auto* const kind = change.GetContributionItem())
        return OfxTaxAffectedItemsFillVXPayItemTaxList(item, *kind);
    const OECommissionItem* const commission = change.GetCommissionItem();
    const bool isOldCommission = commission && commission->GetEarningsTable() == 0;
    const bool isWage = commission || change.GetSalaryItem() || change.GetHourlyItem() || change.GetBonusItem();
    const bool getsDefault = isOldCommission || (isWage && !hadServiceId);
    return !getsDefault || item.SetDefaultTaxability() >= 0;
}

// Keeps the next ID above this one, so that no later item gets it.
bool RaiseNextItemID(std::int16_t id) {
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    if (counters.GetLocalNextPayrollItemID() > id || id == highestShort) return true;
    return counters.SetLocalNextPayrollItemID(static_cast<std::int16_t>(id + 1));
}

// The item, its taxes and the next ID are stored together or not at all.
bool Store(const OEPayrollItemMod& change, CCPayItem& item) {
    const WriteLockGuard lock(item);
    if (!lock) return false;
    const bool hadServiceId = item.GetPayrollServiceID() != 0;
    return AllOrNothing([&] {
        return OfxPayrollItemModSetVXPayrollItem(&change, item) && SaveItem(item) &&
               StoreAffectedTaxes(change, item, hadServiceId) && RaiseNextItemID(item.GetPayrollServiceID());
    });
}

} // namespace

std::unique_ptr<CCPayItem> OfxPayrollItemModToVXPayrollItem(const OEPayrollItemMod* change, EdListWriteLockList* locks,
                                                            EdListLock*, bool& created) {
    created = false;
    if (!change || !PrefGetPrefHandle() || !ServiceIdOf(*change)) return nullptr;
    Log::Error("PS_INFO: Updating payroll item with id = %s\n", ReadOfxText(change->GetPayrollItemID()).GetText());
    auto item = UnlessReadFails([&] { return std::make_unique<CCPayItem>(FindRecord(*change)); });
    if (!item) return nullptr;
    const bool isNew = !item->IsNotNew();
    LockReturnInfoType refusal;
    if (!isNew && locks && !locks->Add(&refusal, GetPayItemListPtr(), static_cast<std::uint32_t>(item->GetRecNum())))
        return nullptr;
    if (!Store(*change, *item)) return nullptr;
    created = isNew;
    return item;
}

bool OfxPayrollItemModSetVXPayrollItem(const OEPayrollItemMod* change, CCPayItem& item) {
    const std::optional<std::int16_t> id = ServiceIdOf(*change);
    if (!id) return false;
    if (*id != 0) item.SetPayrollServiceID(*id);
    if (change->ValidateTag(OE_ID_HALVPS_PITEMNAME)) item.SetName(ReadOfxText(change->GetPayrollItemName()).View());
    if (change->ValidateTag(OE_ID_HALVPS_PMTFREQ))
        item.SetDepositFrequency(ReadOfxText(change->GetPmtFrequency()).View());
    if (change->ValidateTag(OE_ID_HALVPS_INACTIVE)) item.SetIsHidden(change->GetInactive());
    if (change->ValidateTag(OE_ID_HALVPS_ISEMPPITEM)) item.SetIsEmployeeRec(change->GetIsEmployeePayrollItem());
    if (change->ValidateTag(OE_ID_HALVPS_PITEMSPECIALTYPE))
        item.SetSpecial(OfxPayrollItemSpecialTypeToVXSpecialPayItemType(change->GetPayrollItemSpecialType()));
    if (change->ValidateTag(OE_ID_HALVPS_DETAILTYPE)) item.EditFields().detailType = change->GetDetailType();
    if (!FillKind(*change, item)) return false;
    if (!OfxTaxItemLacksLiabilityAccount(change)) item.SetToSend(0); // otherwise the service still needs the account
    return true;
}

VxEnumerations::SpecialPayItemType OfxPayrollItemSpecialTypeToVXSpecialPayItemType(OEPayrollItemSpecialType type) {
    return OfxCodeToVX(ofxSpecialPayItemTypes, type, 0, "PS_ERROR: Cannot convert OFX special pay item type\n");
}

bool IsUniqueSpecialItem(VxEnumerations::SpecialPayItemType special) {
    return (special >= MedicareCompany && special <= FederalUnemployment) || special == AdvanceEarnedIncomeCredit ||
           special == DirectDeposit;
}

bool OfxTaxItemLacksLiabilityAccount(const OEPayrollItem* item) {
    const OETaxItem* const tax = item->GetTaxItem();
    return tax && !tax->ValidateTag(OE_ID_HALVPS_LIABILITYACCT);
}
