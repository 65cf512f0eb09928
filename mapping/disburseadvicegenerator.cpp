#include "mapping/disburseadvicegenerator.h"

#include "host/ledgerentries/payitem.h"
#include "host/recordstore/records.h"
#include "host/storehost/failedreads.h"
#include "mapping/fieldwriter.h"
#include "mapping/pscpitem.h"

namespace {

using Periods = CDisburseAdviceGenerator::Periods;

// Social Security and Medicare, of the company and the employee, each have a second code for the tax on tips.
constexpr OEFederalTax firstTaxWithTips = 1, lastTaxWithTips = 4, firstTaxOnTips = 7;
constexpr OEFederalTax noFederalTax = 0;

OEFederalTax TaxOnTips(OEFederalTax tax) {
    if (tax < firstTaxWithTips || tax > lastTaxWithTips) return noFederalTax;
    return static_cast<OEFederalTax>(tax - firstTaxWithTips + firstTaxOnTips);
}

// Removes the share of the tips from `wages` and returns it. The two amounts add up to the original one.
TaxAmounts SplitOffTips(TaxAmounts& wages) {
    TaxAmounts tips;
    tips.wageBase = wages.tipsWageBase;
    if (wages.wageBase.IsNonZero())
        tips.amount = BalMultiply(wages.amount, BalDivide(wages.tipsWageBase, wages.wageBase));
    BalSubtractPtr(&wages.amount, &tips.amount);
    BalSubtractPtr(&wages.wageBase, &tips.wageBase);
    return tips;
}

void WriteAmounts(const FieldWriter<OETaxLiability>& write, const Periods& periods) {
    write.Amount<&OETaxLiability::SetCurAmount>(periods.current.amount);
    write.Amount<&OETaxLiability::SetCurWageBase>(periods.current.wageBase);
    write.Amount<&OETaxLiability::SetQtrAmount>(periods.quarter.amount);
    write.Amount<&OETaxLiability::SetQtrWageBase>(periods.quarter.wageBase);
    write.Amount<&OETaxLiability::SetYtdAmount>(periods.year.amount);
    write.Amount<&OETaxLiability::SetYtdWageBase>(periods.year.wageBase);
}

// Writes which tax the liability is for. Returns false if an object could not be created.
bool WriteTax(const FieldWriter<OETaxLiability>& write, const CCPayItem& item, OEFederalTax federalTax) {
    switch (item.GetPayItemType()) {
    case FederalTaxItem: write.Number<&OETaxLiability::SetFederalTax>(federalTax); return true;
    case OtherTaxItem: write.Number<&OETaxLiability::SetOtherTax>(item.GetLocality()); return true;
    default: return write.Child<&OETaxLiability::SetStateTaxDesc>([&] { return VXPayItemToOfxStateTaxDesc(item); });
    }
}

} // namespace

bool CDisburseAdviceGenerator::BuildOfxDisburseAdvice(OEPayrollRun& run) const {
    if (OEDisburseAdvice* const existing = run.GetDisburseAdvice()) return Fill(*existing);
    std::unique_ptr<OEDisburseAdvice> advice = BuildOfxDisburseAdvice();
    if (!advice) return false;
    run.SetDisburseAdvice(advice.release());
    return true;
}

std::unique_ptr<OEDisburseAdvice> CDisburseAdviceGenerator::BuildOfxDisburseAdvice() const {
    auto advice = NEW_OFX(DisburseAdvice);
    return advice && Fill(*advice) ? std::move(advice) : nullptr;
}

bool CDisburseAdviceGenerator::Fill(OEDisburseAdvice& advice) const {
    const ReadWatch reads; // the list also ends at an item that cannot be read
    const FieldWriter write(advice);
    write.Number<&OEDisburseAdvice::SetTaxQtr>(GetTaxQuarter());
    BalType total;
    for (const CCPayItem& item : Records<CCPayItem>(AllRecordsView, ShowInactive)) {
        if (!item.GetOnPayrollService()) continue;
        Periods periods = GetAmounts(item);
        if (periods.current.amount.IsEmpty()) periods.current.amount = BalType();
        BalAddPtr(&total, &periods.current.amount);
        if (!MakeOfxTaxLiability(item, periods, advice)) return false;
    }
    write.Amount<&OEDisburseAdvice::SetTaxLiabilityAmount>(total);
    return !reads.Failed();
}

bool CDisburseAdviceGenerator::MakeOfxTaxLiability(const CCPayItem& item, Periods wages,
                                                   OEDisburseAdvice& advice) const {
    if (!item.IsTax()) return true;
    const auto append = [&](std::unique_ptr<OETaxLiability> liability, const Periods& periods, OEFederalTax tax) {
        if (!liability) return false;
        const FieldWriter write(*liability);
        write.Text<&OETaxLiability::SetPayrollItemID>(item.GetPayrollServiceID());
        write.Number<&OETaxLiability::SetTaxPaymentType>(GetTaxPaymentType());
        WriteAmounts(write, periods);
        return WriteTax(write, item, tax) &&
               FieldWriter(advice).Child<&OEDisburseAdvice::AppendTaxLiability>(std::move(liability));
    };
    const OEFederalTax tax =
        item.GetPayItemType() == FederalTaxItem ? VXSpecialPayItemToOfxFederalTax(item.GetSpecial()) : noFederalTax;
    if (TaxOnTips(tax) == noFederalTax) return append(NEW_OFX(TaxLiability), wages, tax);
    const Periods tips{SplitOffTips(wages.current), SplitOffTips(wages.quarter), SplitOffTips(wages.year)};
    return append(NEW_OFX(TaxLiability), wages, tax) &&
           append(NEW_OFX_NAMED(TaxLiability, TaxLiabTips), tips, TaxOnTips(tax));
}
