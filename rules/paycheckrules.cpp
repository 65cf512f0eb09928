#include "rules/paycheckrules.h"

#include "foundation/psdates.h"
#include "host/companysettings/prefs.h"
#include "host/dialogkit/delayed.h"
#include "host/dialogkit/form.h"
#include "host/dialogkit/messages.h"
#include "host/entryeditor/tedit.h"
#include "host/journalengine/lists.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/windows/results.h"
#include "resources/forms.h"
#include "resources/messages.h"
#include "resources/texts/confirmations.h"
#include "resources/texts/restrictions.h"
#include "rules/restrictionconfirm.h"
#include "rules/restrictiongate.h"
#include "service/servicestates.h"
#include "service/serviceutils.h"

#include <memory>

namespace {

void Warn(TextId text) { WarnMsgO({HERE}, text); }

bool IsConfirmed(std::int16_t form, TextId text, DateType32 date) {
    return ShowRestrictionConfirmForm(form, text.list, text.entry, date) != 0;
}

// A service record that cannot be read lifts no restriction.
bool TaxServiceRestricts() {
    const ReadWatch reads;
    return CanRestrict() && (TaxServiceIsActive() || reads.Failed());
}

// --- dates

bool MayBeOverridden(std::int32_t result) {
    return result == DATE_FIRST_OF_QUARTER || result == DATE_LATE || result == DATE_CONDENSED_WITHOUT_SERVICE;
}

// A message, or the question whether it is meant so.
std::int32_t Tell(std::int32_t result) {
    if (MayBeOverridden(result)) return PayrollServiceCheckForUserOverride(result);
    HandlePayrollServiceErrors(result);
    return result;
}

bool YearIsCondensed(DateType32 date) {
    const PrefsTag* company = PrefGetPrefHandle();
    return company && FirstDateOfCalYear(company->GetLatestPayCondenseDate()) == FirstDateOfCalYear(date);
}

bool IsBeforeTaxService(DateType32 date) {
    const DateType32 start = GetOnTaxServiceDate();
    return date.GetYear() < start.GetYear() || DateToQuarter(date) < DateToQuarter(start);
}

std::int32_t CheckCutoff(DateType32 date, bool limitIsToday) {
    const DateType32 limit =
        limitIsToday ? GetSystemDate() : PSNextBusinessDay(static_cast<std::int16_t>(GetFundingModelFromDB()));
    if (date >= limit) return 0;
    return IsBeforeTaxService(date) ? DATE_LATE_BEFORE_SERVICE : DATE_LATE;
}

// A new paycheck among those that the service has.
std::int32_t CheckQuarter(DateType32 date) {
    switch (PSGetQuarterEditStatus(date)) {
    case LaterQuarterSent: return DATE_LATER_QUARTER_SENT;
    case LaterQuarterUnsent: return DATE_LATER_QUARTER_UNSENT;
    case PreviousQuarterUnacknowledged: return DATE_QUARTER_UNACKNOWLEDGED;
    case NothingDecides: return DATE_FIRST_OF_QUARTER;
    default: break;
    }
    if (!YearIsCondensed(date)) return 0;
    return GetOnTaxServiceDate().GetYear() <= date.GetYear() ? DATE_CONDENSED : DATE_CONDENSED_WITHOUT_SERVICE;
}

std::int32_t CheckMove(DateType32 from, DateType32 to) {
    const std::int32_t start = GetOnTaxServiceDate().GetYear();
    if (from.GetYear() < start && to.GetYear() >= start) return DATE_MOVES_INTO_SERVICE;
    return DateToQuarter(from) != DateToQuarter(to) ? DATE_MOVES_QUARTER : 0;
}

// --- voids

// What the company file holds; a transaction that was never stored, as it stands.
TransTag* RecordOf(TEditTag* edit) {
    TransTag* stored = edit->GetStoredTrans();
    return stored ? stored : edit->GetTrans();
}

// Up to five in the afternoon, Pacific time, of the second business day before it.
DateType32 VoidCutoff(DateType32 date) {
    for (std::int32_t days = 0; days < 2;) {
        date = DateSub(date, 1);
        if (DateIsBusinessDay(date)) ++days;
    }
    return date;
}

bool IsInTime(DateType32 cutoff) {
    const DateType32 today = GetSystemDateInPST();
    return today < cutoff || (today == cutoff && !IsItBeyond5pmPST());
}

bool HasItemOnService(const TransTag& transaction) {
    for (std::int32_t i = 1; i <= transaction.GetNumTargets(); ++i) {
        const CCPayItem item = transaction.GetTarget(i)->GetPayItem();
        if (item.IsValid() && item.GetOnPayrollService()) return true;
    }
    return false;
}

// Returns the warning to confirm before a void, if any, and sets the date that it mentions.
TextId VoidWarning(TEditTag* edit, DateType32* date) {
    const TransTag& transaction = *RecordOf(edit);
    const TargType& first = *transaction.GetTarget(0);
    if (SourceTargIsVoid(first)) return text::AlreadyVoid;
    const bool deposit = HasDirectDepositTarget(transaction);
    const bool tax = TaxServiceIsActive();
    const bool laterQuarter = DateToQuarter(GetSystemDate()) > DateToQuarter(first.GetDate());
    if (CanTransactionBeChangedWithoutRestrictions(edit)) {
        if (laterQuarter) return text::VoidInEndedQuarter;
        if (deposit || tax) return {};
        *date = first.GetDate();
        return text::VoidWithoutService;
    }
    *date = VoidCutoff(first.GetDate());
    if (!deposit && !tax) return {};
    if (IsInTime(*date)) {
        if (deposit && tax) return text::VoidInTimeForBoth;
        return deposit ? text::VoidInTimeForDeposit : text::VoidInTimeForTaxes;
    }
    if (laterQuarter) return tax ? text::VoidTaxesOfEndedQuarter : text::VoidDepositOfEndedQuarter;
    if (deposit && tax) return text::VoidTooLateForBoth;
    return deposit ? text::VoidTooLateForDeposit : text::VoidTooLateForTaxes;
}

bool UserRefusesVoid(TEditTag* edit) {
    if (!DoRestrictionsApply(RestrictIfEitherActive, false)) return false;
    DateType32 date;
    const TextId warning = VoidWarning(edit, &date);
    return warning && !IsConfirmed(form::ConfirmVoid::Id, warning, date);
}

} // namespace

std::int32_t PSRestrictPaycheckDate(const DateType32& oldDate, const DateType32& newDate, std::uint8_t* overridable,
                                    std::uint8_t show, std::uint8_t isNew, std::uint8_t limitIsToday,
                                    std::uint8_t orDirectDeposit) {
    const ReadWatch reads;
    if (overridable) *overridable = 0;
    std::int32_t result = 0;
    // A rule that may ask for a confirmation sets the flag, and it stays set when that rule has no objection.
    bool needsConfirmation = DoRestrictionsApply(RestrictIfNoService, orDirectDeposit) ||
                             DoRestrictionsApply(RestrictIfDirectDepositOnly, orDirectDeposit);
    if (needsConfirmation && YearIsCondensed(newDate)) result = DATE_CONDENSED_WITHOUT_SERVICE;
    if (isNew && DoRestrictionsApply(RestrictIfActive, orDirectDeposit)) {
        result = CheckCutoff(newDate, limitIsToday != 0);
        if (reads.Failed()) return E_FAIL;
        if (result < 0) needsConfirmation = MayBeOverridden(result);
        if (result < 0 && show) result = Tell(result);
        if (result < 0) {
            if (overridable) *overridable = needsConfirmation;
            return result;
        }
    }
    if (TaxServiceRestricts()) {
        result = isNew ? CheckQuarter(newDate) : CheckMove(oldDate, newDate);
        needsConfirmation |= MayBeOverridden(result);
    }
    if (reads.Failed()) return E_FAIL;
    if (overridable) *overridable = needsConfirmation;
    return result < 0 && show ? Tell(result) : result;
}

std::uint8_t HandlePayrollServiceErrors(std::int32_t result) {
    switch (result) {
    case DATE_MOVES_INTO_SERVICE: Warn(text::DateMovesIntoServiceYear); return 1;
    case DATE_MOVES_QUARTER: Warn(text::PaycheckDateMovesQuarter); return 1;
    case DATE_LATER_QUARTER_SENT: Warn(text::LaterQuarterAlreadySent); return 1;
    case DATE_LATER_QUARTER_UNSENT: Warn(text::LaterQuarterHasPaychecks); return 1;
    case DATE_QUARTER_UNACKNOWLEDGED: VXActionMessageO({HERE}, message::LastQuarterNotConfirmed); return 1;
    case DATE_LATE_BEFORE_SERVICE: Warn(text::DateLateAndBeforeService); return 1;
    case DATE_CONDENSED: Warn(text::YearCondensed); return 1;
    default: return 0;
    }
}

std::int32_t PayrollServiceCheckForUserOverride(std::int32_t result, DateType32*, std::uint8_t) {
    // This form is never shown: it confirms at once.
    const auto approved = [](TextId text) { return IsConfirmed(form::LatePaycheck::Id, text, NullDate); };
    bool overridden = false;
    switch (result) {
    case DATE_FIRST_OF_QUARTER: overridden = ConfirmMsgO({HERE}, "", text::FirstPaycheckOfQuarter); break;
    case DATE_LATE:
        overridden =
            BothServicesAreActive() ? approved(text::PaycheckTooLate) : DirectDepositIsActive() && TaxServiceIsOff();
        break;
    case DATE_CONDENSED_WITHOUT_SERVICE: overridden = approved(text::YearCondensedWithoutService); break;
    default: break;
    }
    return overridden ? 0 : result;
}

std::int32_t PayrollServiceCheckForUserOverrideConfirm(_BOTXNConfirmPayChkDateChangeType kind) {
    switch (kind) {
    case TXNCONFIRM_DATE_FIRST: return PayrollServiceCheckForUserOverride(DATE_LATE);
    case TXNCONFIRM_DATE_SECOND: return PayrollServiceCheckForUserOverride(DATE_FIRST_OF_QUARTER);
    case TXNCONFIRM_DATE_THIRD: return PayrollServiceCheckForUserOverride(DATE_CONDENSED_WITHOUT_SERVICE);
    default: return 1;
    }
}

std::uint8_t PSRestrictPaycheckDateCantChange(const DateType32& oldDate, const DateType32& newDate) {
    if (oldDate.GetYear() == newDate.GetYear()) return 0;
    VXWarnMsgWithHelpO({HERE}, ResourceText(text::PaycheckDateMovesYear), "HAP_PAY_VOID_PAYCHKS_VXPAY_NOPAY");
    return 1;
}

std::uint8_t PSRestrictPaycheckDateOnOK(const DateType32& date, std::int32_t) {
    if (!TaxServiceRestricts()) return 0;
    TCritType criteria = TCritEditNew();
    criteria.kind = TCritType::givenViews;
    criteria.views = {TVIEW_PAYCHECK};
    criteria.flags |= TCritType::ownLinesOnly;
    criteria.dateFrom = criteria.dateTo = date;
    const std::unique_ptr<TxList, void (*)(TxList*)> paychecks(
        CreateTxList(TxList::readWhileMade, criteria, nullptr, nullptr), CloseTxList);
    return paychecks && paychecks->count > 1;
}

DateType32 PSRestrictCondenseDate(DateType32 date) {
    const ReadWatch reads;
    if (!TaxServiceRestricts()) return date;
    DateType32 january(1, 1, GetSystemDate().GetYear());
    const auto isSettled = [&] {
        const std::int32_t status = PSGetQuarterEditStatus(january);
        return status == LaterQuarterSent || status == BeforeService || status == QuarterAcknowledged ||
               status == PreviousBeforeService;
    };
    while (!isSettled() && !reads.Failed()) {
        if (january.GetYear() <= 1) return date;
        january.Set(1, 1, january.GetYear() - 1);
    }
    if (reads.Failed()) return NullDate; // condensing deletes paychecks, which the service may still need
    return january >= date ? date : DateSub(january, 1);
}

std::uint8_t PSRestrictOnServicePayrollTx(TransTag* transaction, std::uint8_t show) {
    const TargType* first = transaction ? transaction->GetTarget(0) : nullptr;
    const ReadWatch reads;
    if (!first || !CanRestrict() || !(AnyServiceIsActive() || reads.Failed()) || !first->GetOnService()) return 0;
    switch (first->GetView()) {
    case TVIEW_LIABCHECK:
        if (show) Warn(text::LiabilityCheckOnService);
        return 0;
    case TVIEW_LIABADJUST:
    case TVIEW_CARRYOVER:
    case TVIEW_PRIORPMT:
    case TVIEW_REFUNDCHECK:
        if (show) new DelayedWarnMsg(text::CannotChangeOnService); // the queue owns it
        return 1;
    default: return 0;
    }
}

std::int32_t GetVoidRestrictionWarningString(TEditTag* edit, DateType32* date) { return VoidWarning(edit, date).entry; }

std::uint8_t PSRestrictVoidTx(TEditTag* edit) {
    const TViewType view = edit->GetView();
    TransTag* transaction = RecordOf(edit);
    if (view == TVIEW_LIABCHECK) {
        const bool restricted = transaction->GetTarget(0)->GetOnService();
        if (restricted) Warn(text::CannotVoidLiabilityCheck);
        return restricted;
    }
    if (view != TVIEW_PAYCHECK && CanTransactionBeChangedWithoutRestrictions(edit)) return 0;
    if (PSRestrictOnServicePayrollTx(transaction, 1)) return 1;
    if (view == TVIEW_PAYCHECK) return UserRefusesVoid(edit);
    const bool counts =
        view == TVIEW_BEGINBALCHECK || view == TVIEW_CARRYOVER || view == TVIEW_PRIORPMT || view == TVIEW_REFUNDCHECK ||
        (view == TVIEW_LIABADJUST && !PSRestrictionsPasswordManager::IsSuspendedLimitedRestrictions());
    if (!counts || !HasItemOnService(*transaction)) return 0;
    Warn(text::CannotVoidOnService);
    return 1;
}

void ShowSendToHalvernDialog(TEditTag* edit) {
    if (!CanRestrict()) return;
    if (!TaxServiceIsActive() && !(DirectDepositIsActive() && HasDirectDepositTarget(*RecordOf(edit)))) return;
    std::int16_t answer = 0;
    FormWinCreate(GetVXPInstance(), form::SendAfterVoid::Id, FormProc(), nullptr, 0, nullptr, true, &answer);
}
