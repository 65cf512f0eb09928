// Converts payroll items for the upload.
#include "mapping/pscpitem.h"

#include "foundation/checkedreads.h"
#include "foundation/taxratechange.h"
#include "host/corekit/log.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/taxability.h"
#include "mapping/fieldwriter.h"

#include <cstdint>
#include <type_traits>

namespace {

using Parent = FieldWriter<OEPayrollItem>;

// --- codes

OEPayrollItemSpecialType VXSpecialPayItemTypeToOfxPayrollItemSpecialType(VxEnumerations::SpecialPayItemType special) {
    constexpr OEPayrollItemSpecialType unknown = 14;
    return VXCodeToOfx(
        ofxSpecialPayItemTypes, special, unknown, "PS_ERROR: Cannot convert VX special pay item type to OFX\n");
}

// Withholding has one code whoever pays it, while unemployment and disability split by the
// employee flag. For example, a StateDisabilityItem with GetIsEmployeeRec() true gives
// OEDisabilityEmployee, 4, and the download table maps index 4 back to an employee-paid disability
// item.
OEStateTax VXPayItemToOfxStateTax(const CPayItem& item) {
    switch (item.GetPayItemType()) {
    case StateWithholdingItem: return OEStateWithholding;
    case StateUnemploymentItem: return item.GetIsEmployeeRec() ? OEUnemploymentEmployee : OEUnemploymentCompany;
    case StateDisabilityItem: return item.GetIsEmployeeRec() ? OEDisabilityEmployee : OEDisabilityCompany;
    }
    // Reached for a type that is not a state tax. The caller still gets a valid code, withholding,
    // so the log entry is the only sign of the mismatch.
    Log::Error("PS_ERROR: VX could not recognize the OFX state tax code.\n");
    return OEStateWithholding;
}

// These values are written as they stand by SetPayType, so renumbering them changes what is
// uploaded.
enum PayType : std::uint16_t { OrdinaryPay = 0, SickPay = 1, VacationPay = 2 };

// Salary and hourly items have their own sick and vacation codes, so the caller passes the pair
// that belongs to its kind. A special value outside that pair counts as ordinary pay, 0.
PayType PayTypeOf(const CPayItem& item, SpecialPayItem sick, SpecialPayItem vacation) {
    return item.GetSpecial() == sick ? SickPay : item.GetSpecial() == vacation ? VacationPay : OrdinaryPay;
}

// --- kinds of items

// Returns false if the list could not be read. An empty list would tell the service that the item affects no tax.
template <class Kind>
bool WriteAffectedTaxes(const FieldWriter<Kind>& write, const CPayItem& item) {
    // An unneeded list counts as success and is not read, so it cannot make the item fail.
    if (!write.template Needs<&Kind::AppendTaxAffectedPayrollItemID>()) return true;
    PayItemTaxListHdrType taxes{CCPayItem(item)};
    if (!taxes.Read()) return false;
    // Taxes are named by their service IDs, which the download uses to look them up again. A list
    // that was read and is empty appends nothing and still succeeds.
    for (std::int32_t i = 0; i < taxes.GetCount(); ++i)
        write.template Text<&Kind::AppendTaxAffectedPayrollItemID>(taxes.GetItem(i).GetPayrollServiceID());
    return true;
}

template <class Kind>
void WriteTracking(const FieldWriter<Kind>& write, const CPayItem& item) {
    // Both values come from the same W2 tracking type and belong together: when the line is 0, the
    // download falls back on the track code for types that have no tax form line.
    write.template Number<&Kind::SetTaxFormLine>([&] { return VXW2TrackingToOfxTaxFormLine(item.GetW2Tracking()); });
    write.template Number<&Kind::SetW2TaxTrackCode>(VXW2TrackingToOfxW2TaxTrackCode(item.GetW2Tracking()));
}

// Writes the common elements that this kind has.
template <class Kind>
void WriteKind(const FieldWriter<Kind>& write, const CPayItem& item) {
    // Used below to keep the job costing flag out of taxes, even if their class has a setter for
    // it.
    constexpr bool isTax = std::is_same_v<Kind, OETaxItem>;
    // The requires tests are decided at compile time for each kind, which lets one template serve
    // classes that lack some of the setters. The price is that renaming a setter in the model
    // drops its element without a compile error.
    if constexpr (requires { &Kind::SetExpenseAccount; })
        write.template Name<&Kind::SetExpenseAccount>([&] { return item.GetExpenseAccount(); });
    // The account setter stands for the whole liability group: a kind that has it must also have
    // the agency and company ID setters, or this does not compile.
    if constexpr (requires { &Kind::SetLiabilityAccount; }) {
        write.template Name<&Kind::SetLiabilityAccount>([&] { return item.GetLiabilityAccount(); });
        write.template Name<&Kind::SetLiabilityAgency>([&] { return item.GetTaxAuthority(); });
        // A federal tax goes out without a company ID. On download, a federal tax lacking that
        // element takes the employer ID from the company preferences.
        if (item.GetPayItemType() != FederalTaxItem) write.template Text<&Kind::SetCompanyID>(item.GetStateID());
    }
    if constexpr (requires { &Kind::SetOnService; })
        write.template Flag<&Kind::SetOnService>(item.GetOnPayrollService());
    // The two flags are written as a pair because the download of additions, deductions and
    // contributions normally rejects an item that lacks either one.
    if constexpr (requires { &Kind::SetAdjustGross; }) {
        write.template Flag<&Kind::SetAdjustGross>(item.GetAdjustGross());
        write.template Flag<&Kind::SetBasedOnQuantity>(item.GetBasedOnQuantity());
    }
    // The rate is the one in force on the system date, so the same item can upload differently on
    // another day.
    if constexpr (requires { &Kind::SetDefaultRate; })
        write.template Amount<&Kind::SetDefaultRate>(item.GetDefaultAmount(GetSystemDate()));
    if constexpr (requires { &Kind::SetDefaultLimit; }) write.template Amount<&Kind::SetDefaultLimit>(item.GetLimit());
    if constexpr (requires { &Kind::SetExpensesByJob; } && !isTax)
        write.template Flag<&Kind::SetExpensesByJob>(item.GetAllocateCost());
}

// Takes ownership of a newly created kind, fills it and hands it to the parent through Setter.
// Callers pass the result of NEW_OFX directly, so the null check for all of them is here. The kind
// is attached last: if its tax list cannot be read, it is destroyed and the parent stays without
// it.
template <auto Setter, class Kind>
bool AddKind(std::unique_ptr<Kind> kind, const CPayItem& item, const Parent& parent) {
    if (!kind) return false;
    const FieldWriter<Kind> write(*kind);
    WriteKind(write, item);
    // Having a tax list also decides whether W2 tracking is written here. Kinds without one get
    // only the common elements.
    if constexpr (requires { &Kind::AppendTaxAffectedPayrollItemID; }) {
        WriteTracking(write, item);
        if (!WriteAffectedTaxes(write, item)) return false;
    }
    return parent.Child<Setter>(std::move(kind));
}

bool VXPayrollItemAddOfxSalaryItem(const CPayItem& item, const Parent& parent) {
    auto salary = NEW_OFX(SalaryItem);
    if (!salary) return false;
    const FieldWriter write(*salary);
    // The pay type is specific to wages, which is why salary and hourly items are built by hand
    // instead of through AddKind.
    write.Number<&OESalaryItem::SetPayType>(PayTypeOf(item, SalarySick, SalaryVacation));
    WriteKind(write, item);
    return parent.Child<&OEPayrollItem::SetSalaryItem>(std::move(salary));
}

bool VXPayrollItemAddOfxHourlyItem(const CPayItem& item, const Parent& parent) {
    auto hourly = NEW_OFX(HourlyItem);
    if (!hourly) return false;
    const FieldWriter write(*hourly);
    write.Number<&OEHourlyItem::SetPayType>(PayTypeOf(item, HourlySick, HourlyVacation));
    // A zero multiplier is left out rather than sent as 0. The download sets the multiplier only
    // when the element is present.
    if (item.GetOTMultiplier().IsNonZero()) write.Amount<&OEHourlyItem::SetOTMultiplier>(item.GetOTMultiplier());
    WriteKind(write, item);
    return parent.Child<&OEPayrollItem::SetHourlyItem>(std::move(hourly));
}

bool VXPayrollItemAddOfxCommissionItem(const CPayItem& item, const Parent& parent) {
    auto commission = NEW_OFX(CommissionItem);
    if (!commission) return false;
    const FieldWriter write(*commission);
    // Must not be 0: the download takes a commission with earnings table 0 for the old form and
    // stores it as an addition.
    write.Number<&OECommissionItem::SetEarningsTable>(1);
    WriteKind(write, item);
    return parent.Child<&OEPayrollItem::SetCommissionItem>(std::move(commission));
}

bool VXPayrollItemAddOfxAdditionItem(const CPayItem& item, const Parent& parent) {
    return AddKind<&OEPayrollItem::SetAdditionItem>(NEW_OFX(AdditionItem), item, parent);
}

bool VXPayrollItemAddOfxDeductionItem(const CPayItem& item, const Parent& parent) {
    return AddKind<&OEPayrollItem::SetDeductionItem>(NEW_OFX(DeductionItem), item, parent);
}

bool VXPayrollItemAddOfxCompanyItem(const CPayItem& item, const Parent& parent) {
    return AddKind<&OEPayrollItem::SetContributionItem>(NEW_OFX(ContributionItem), item, parent);
}

bool VXPayrollItemAddOfxDirectDepositItem(const CPayItem& item, const Parent& parent) {
    return AddKind<&OEPayrollItem::SetDirectDepositItem>(NEW_OFX(DirectDepositItem), item, parent);
}

bool VXPayrollItemAddOfxBonusItem(const CPayItem& item, const Parent& parent) {
    return AddKind<&OEPayrollItem::SetBonusItem>(NEW_OFX(BonusItem), item, parent);
}

// --- taxes

bool WriteTaxKind(const FieldWriter<OETaxItem>& write, const CPayItem& item) {
    // Writes one of three alternatives: a federal code, an other-tax code or a state description.
    // The download tests for them in the order federal, state, other and uses the first it finds.
    switch (item.GetPayItemType()) {
    case FederalTaxItem:
        write.Number<&OETaxItem::SetFederalTax>(VXSpecialPayItemToOfxFederalTax(item.GetSpecial()));
        return true;
    case OtherTaxItem:
        write.Number<&OETaxItem::SetOtherTax>(item.GetLocality());
        // Only this locality carries W2 tracking, and FillOtherTax reads it back under the same
        // condition.
        if (item.GetLocality() == otherLocalTax) WriteTracking(write, item);
        return true;
    // AddByType sends only tax types here, so what remains are the three state taxes.
    default: return write.Child<&OETaxItem::SetStateTaxDesc>([&] { return VXPayItemToOfxStateTaxDesc(item); });
    }
}

// Converts one former rate. The sunset date is the last day on which that rate applied, and the
// download keys former rates by it.
std::unique_ptr<OERateChange> RateChangeToOfx(const RateChangeTag& change) {
    auto result = NEW_OFX(RateChange);
    if (!result) return nullptr;
    const FieldWriter write(*result);
    write.Amount<&OERateChange::SetRate>(change.rate);
    write.Date<&OERateChange::SetSunsetDate>(change.date);
    return result;
}

bool VXPayrollItemAddOfxTaxItem(const CPayItem& item, const Parent& parent) {
    auto tax = NEW_OFX(TaxItem);
    if (!tax) return false;
    const FieldWriter write(*tax);
    if (!WriteTaxKind(write, item)) return false;
    write.Number<&OETaxItem::SetTaxLawID>(item.GetDetailType());
    write.Amount<&OETaxItem::SetRate>(item.GetDefaultAmount(GetSystemDate()));
    // Former rates fill the slots from 0 up, and the first zero date ends them. With dates in
    // slots 0 and 1 and none in slot 2, two changes are written. The bound is tested first, so no
    // slot at or beyond mostFormerRates is read.
    for (std::int16_t i = 0; i < mostFormerRates && !item.GetHistoricalRate(i).date.IsZero(); ++i) {
        // One rate that cannot be added abandons the whole tax, so that no incomplete rate history
        // is sent.
        if (!write.Child<&OETaxItem::AppendRateChange>([&] { return RateChangeToOfx(item.GetHistoricalRate(i)); }))
            return false;
    }
    WriteKind(write, item);
    return parent.Child<&OEPayrollItem::SetTaxItem>(std::move(tax));
}

// --- the payroll item

bool AddByType(const CPayItem& item, const Parent& parent) {
    switch (item.GetPayItemType()) {
    case SalaryItem: return VXPayrollItemAddOfxSalaryItem(item, parent);
    case HourlyItem: return VXPayrollItemAddOfxHourlyItem(item, parent);
    case CommissionItem: return VXPayrollItemAddOfxCommissionItem(item, parent);
    case AdditionItem: return VXPayrollItemAddOfxAdditionItem(item, parent);
    case DeductionItem: return VXPayrollItemAddOfxDeductionItem(item, parent);
    case ContributionItem: return VXPayrollItemAddOfxCompanyItem(item, parent);
    case FederalTaxItem:
    case StateWithholdingItem:
    case StateDisabilityItem:
    case StateUnemploymentItem:
    case OtherTaxItem: return VXPayrollItemAddOfxTaxItem(item, parent);
    case DirectDepositItem: return VXPayrollItemAddOfxDirectDepositItem(item, parent);
    case BonusItem: return VXPayrollItemAddOfxBonusItem(item, parent);
    // Other types succeed without a kind, so such an item is uploaded with its common elements
    // only.
    default: return true;
    }
}

// Fills new items and modifications alike, since both can be passed as an OEPayrollItem. The
// common elements come first, and the result is that of the kind added at the end.
bool VXPayrollItemAddOfx(const CPayItem& item, OEPayrollItem& into) {
    const Parent write(into);
    write.Text<&OEPayrollItem::SetPayrollItemID>(item.GetPayrollServiceID());
    write.Text<&OEPayrollItem::SetVXUniqueID>(item.GetExportableListID());
    write.Text<&OEPayrollItem::SetCreateTimeStamp>(static_cast<std::uint32_t>(item.GetTimeStamp()));
    write.Text<&OEPayrollItem::SetModTimeStamp>(static_cast<std::uint32_t>(item.GetModTimeStamp()));
    write.Name<&OEPayrollItem::SetPayrollItemName>(item);
    write.Flag<&OEPayrollItem::SetInactive>(item.GetIsHidden());
    write.Flag<&OEPayrollItem::SetIsEmployeePayrollItem>(item.GetIsEmployeeRec());
    const Util::TString frequency = item.GetDepositFrequency();
    // An empty frequency is omitted, not sent as empty text. On download, a missing element leaves
    // the stored frequency unchanged.
    if (!frequency.IsEmpty()) write.Text<&OEPayrollItem::SetPmtFrequency>(frequency);
    // 0 means that the item has no special type, so it is not put through the code conversion.
    if (item.GetSpecial() != 0)
        write.Number<&OEPayrollItem::SetPayrollItemSpecialType>([&] {
            return VXSpecialPayItemTypeToOfxPayrollItemSpecialType(item.GetSpecial());
        });
    // A tax sends its detail type as the tax law ID inside its tax element instead.
    if (!item.IsTax()) write.Number<&OEPayrollItem::SetDetailType>(item.GetDetailType());
    return AddByType(item, write);
}

} // namespace

std::unique_ptr<OEPayrollItem> VXPayrollItemToOfxPayrollItem(const CPayItem& item) {
    auto result = NEW_OFX(PayrollItem);
    // Dereferences result only when called, which the && below allows only after the null check.
    // On failure the partly filled object is destroyed with result.
    const auto fill = [&] { return VXPayrollItemAddOfx(item, *result); };
    return result && UnlessReadFails(fill) ? std::move(result) : nullptr;
}

std::unique_ptr<OEPayrollItemMod> VXPayrollItemToOfxPayrollItemMod(const CPayItem& item) {
    auto result = NEW_OFX(PayrollItemMod);
    const auto fill = [&] { return VXPayrollItemAddOfx(item, *result); };
    return result && UnlessReadFails(fill) ? std::move(result) : nullptr;
}

// Null means that the object could not be created. An item that is not a state tax still gets a
// description, with the withholding code and a logged error.
std::unique_ptr<OEStateTaxDesc> VXPayItemToOfxStateTaxDesc(const CPayItem& item) {
    auto description = NEW_OFX(StateTaxDesc);
    if (!description) return nullptr;
    const FieldWriter write(*description);
    write.Text<&OEStateTaxDesc::SetState>(GetStateStringInfo(item.GetState()));
    write.Number<&OEStateTaxDesc::SetStateTax>([&] { return VXPayItemToOfxStateTax(item); });
    return description;
}

OEFederalTax VXSpecialPayItemToOfxFederalTax(VxEnumerations::SpecialPayItemType special) {
    switch (special) {
    case SocialSecurityCompany: return OESocialSecurityCompany;
    case SocialSecurityEmployee: return OESocialSecurityEmployee;
    case MedicareCompany: return OEMedicareCompany;
    case MedicareEmployee: return OEMedicareEmployee;
    case FederalUnemployment: return OEFederalUnemployment;
    case AdvanceEarnedIncomeCredit: return OEEarnedIncomeCredit;
    // Federal withholding has no case of its own: every special type not listed above, including
    // 0, ends here without a log entry.
    default: return OEFederalWithholding;
    }
}
