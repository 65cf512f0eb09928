#include "rules/paycheckrules.h"

#include "foundation/modalform.h"
#include "host/companysettings/prefs.h"
#include "host/dialogkit/delayed.h"
#include "host/dialogkit/messages.h"
#include "host/entryeditor/tedit.h"
#include "host/filingbridge/eferecords.h"
#include "host/journalengine/lists.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/windows/results.h"
#include "resources/forms.h"
#include "resources/messages.h"
#include "resources/texts/confirmations.h"
#include "resources/texts/restrictions.h"
#include "rules/conditions.h"
#include "rules/latepayments.h"
#include "rules/restrictiongate.h"
#include "service/behaviours.h"
#include "service/psdates.h"
#include "service/servicestates.h"
#include "service/serviceutils.h"
#include "service/validate.h"

#include <memory>

namespace {

bool IsConfirmed(std::int16_t form, TextId text, DateType32 date) {
    return ShowRestrictionConfirmForm(form, text.list, text.entry, date) != 0;
}

// --- dates

bool MayBeOverridden(std::int32_t result) {
    return result == DATE_FIRST_OF_QUARTER || result == DATE_LATE || result == DATE_CONDENSED_WITHOUT_SERVICE;
}

// Shows the reason for a refusal, or asks the user to override it. Returns S_OK if it was overridden.
std::int32_t ShowRefusal(std::int32_t result) {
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
    if (date >= limit) return S_OK;
    return IsBeforeTaxService(date) ? DATE_LATE_BEFORE_SERVICE : DATE_LATE;
}

// Checks a new paycheck's quarter against the paychecks that were already marked or sent.
std::int32_t CheckQuarter(DateType32 date) {
    switch (PSGetQuarterEditStatus(date)) {
    case LaterQuarterSent: return DATE_LATER_QUARTER_SENT;
    case LaterQuarterUnsent: return DATE_LATER_QUARTER_UNSENT;
    case PreviousQuarterUnacknowledged: return DATE_QUARTER_UNACKNOWLEDGED;
    case NoDecidingPaycheck: return DATE_FIRST_OF_QUARTER;
    default: break;
    }
    if (!YearIsCondensed(date)) return S_OK;
    return GetOnTaxServiceDate().GetYear() <= date.GetYear() ? DATE_CONDENSED : DATE_CONDENSED_WITHOUT_SERVICE;
}

std::int32_t CheckMove(DateType32 from, DateType32 to) {
    const std::int32_t start = GetOnTaxServiceDate().GetYear();
    if (from.GetYear() < start && to.GetYear() >= start) return DATE_MOVES_INTO_SERVICE;
    return DateToQuarter(from) != DateToQuarter(to) ? DATE_MOVES_QUARTER : S_OK;
}

// --- voids

// Returns the stored version of the transaction, or the edited one if it was never stored.
TransTag* StoredOrNewTransaction(TEditTag* edit) {
    TransTag* stored = edit->GetStoredTrans();
    return stored ? stored : edit->GetTrans();
}

// Returns the last day on which a void is in time. A date that a damaged file holds is returned unchanged, since no
// business day precedes it.
DateType32 VoidCutoff(DateType32 date) {
    for (std::int32_t days = 0; date.IsValid() && days < voidLeadDays;) {
        date = DateSub(date, 1);
        if (DateIsBusinessDay(date)) ++days;
    }
    return date;
}

bool IsInTime(DateType32 cutoff) {
    const DateType32 today = GetSystemDateInPST();
    return today < cutoff || (today == cutoff && !IsItBeyond5pmPST());
}

// Returns the warning to confirm before a void, if any, and sets the date that it mentions.
TextId VoidWarning(TEditTag* edit, DateType32* date) {
    const TransTag& transaction = *StoredOrNewTransaction(edit);
    const TargType& first = *transaction.GetTarget(0);
    if (SourceTargIsVoid(first)) return text::AlreadyVoid;
    const ReadWatch serviceReads; // a failed read must not leave out the warning
    const bool tax = TaxServiceIsActive() || serviceReads.Failed();
    const ReadWatch itemReads;
    const bool deposit = HasDirectDepositTarget(transaction) || itemReads.Failed();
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

// Whether the tax agency may get this payment, or has it. The status stays the same if an accepted payment is returned
// later, so only the user can tell.
bool MayReachAgency(const TransRecord& payment) {
    return !payment.ePayStatus.empty() && payment.ePayStatus != EFPStatusText(LiabilityPayment::EFPRejected).str();
}

// Whether the service may have a deposit whose date is not over. A company that has left its service has cleared the
// mark that would show it.
bool MayStillBePaid(const TransTag& paycheck) {
    const TargType& own = *paycheck.GetTarget(0);
    if (own.Head().isDraft || SourceTargIsVoid(own) || own.GetDate() < GetSystemDate() ||
        !HasDirectDepositTarget(paycheck))
        return false;
    const bool hasLeft = HasPSUserID() && !EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadPayrollData();
    return hasLeft || own.GetPayrollEverSent() != NeverSent;
}

bool UserRefusesVoid(TEditTag* edit) {
    DateType32 date;
    TextId warning;
    if (DoRestrictionsApply(RestrictIfEitherActive, /*orDirectDeposit=*/false)) warning = VoidWarning(edit, &date);
    else if (CanRestrict() && MayStillBePaid(*StoredOrNewTransaction(edit))) warning = text::VoidWithoutDirectDeposit;
    return warning && !IsConfirmed(form::ConfirmVoid::Id, warning, date);
}

} // namespace

std::int32_t PSRestrictPaycheckDate(const DateType32& oldDate, const DateType32& newDate, std::uint8_t* overridable,
                                    std::uint8_t show, std::uint8_t isNew, std::uint8_t limitIsToday,
                                    std::uint8_t orDirectDeposit) {
    const ReadWatch reads;
    if (overridable) *overridable = false;
    std::int32_t result = S_OK;
    // A rule that may ask for a confirmation sets the flag, and it stays set when that rule has no objection.
    bool needsConfirmation = DoRestrictionsApply(RestrictIfNoService, orDirectDeposit) ||
                             DoRestrictionsApply(RestrictIfDirectDepositOnly, orDirectDeposit);
    if (needsConfirmation && YearIsCondensed(newDate)) result = DATE_CONDENSED_WITHOUT_SERVICE;
    if (isNew && DoRestrictionsApply(RestrictIfActive, orDirectDeposit)) {
        result = CheckCutoff(newDate, limitIsToday != 0);
        if (reads.Failed()) return E_FAIL;
        if (result < 0) needsConfirmation = MayBeOverridden(result);
        if (result < 0 && show) result = ShowRefusal(result);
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
    return result < 0 && show ? ShowRefusal(result) : result;
}

std::uint8_t HandlePayrollServiceErrors(std::int32_t result) {
    switch (result) {
    case DATE_MOVES_INTO_SERVICE: WarnMsgO({HERE}, text::DateMovesIntoServiceYear); return true;
    case DATE_MOVES_QUARTER: WarnMsgO({HERE}, text::PaycheckDateMovesQuarter); return true;
    case DATE_LATER_QUARTER_SENT: WarnMsgO({HERE}, text::LaterQuarterAlreadySent); return true;
    case DATE_LATER_QUARTER_UNSENT: WarnMsgO({HERE}, text::LaterQuarterHasPaychecks); return true;
    case DATE_QUARTER_UNACKNOWLEDGED: VXActionMessageO({HERE}, message::LastQuarterNotConfirmed); return true;
    case DATE_LATE_BEFORE_SERVICE: WarnMsgO({HERE}, text::DateLateAndBeforeService); return true;
    case DATE_CONDENSED: WarnMsgO({HERE}, text::YearCondensed); return true;
    default: return false;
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
    return overridden ? S_OK : result;
}

std::int32_t PayrollServiceCheckForUserOverrideConfirm(_BOTXNConfirmPayChkDateChangeType kind) {
    switch (kind) {
    case TXNCONFIRM_DATE_LATE: return PayrollServiceCheckForUserOverride(DATE_LATE);
    case TXNCONFIRM_DATE_FIRST_OF_QUARTER: return PayrollServiceCheckForUserOverride(DATE_FIRST_OF_QUARTER);
    case TXNCONFIRM_DATE_CONDENSED: return PayrollServiceCheckForUserOverride(DATE_CONDENSED_WITHOUT_SERVICE);
    default: return S_FALSE;
    }
}

std::uint8_t PSRestrictPaycheckDateCantChange(const DateType32& oldDate, const DateType32& newDate) {
    if (oldDate.GetYear() == newDate.GetYear()) return false;
    VXWarnMsgWithHelpO({HERE}, ResourceText(text::PaycheckDateMovesYear), "HAP_PAY_VOID_PAYCHKS_VXPAY_NOPAY");
    return true;
}

std::uint8_t PSRestrictPaycheckDateOnOK(const DateType32& date, std::int32_t) {
    if (!TaxServiceRestricts()) return false;
    TCritType criteria = TCritEditNew();
    criteria.kind = TCritType::givenViews;
    criteria.views = {TVIEW_PAYCHECK};
    criteria.flags |= TCritType::ownLinesOnly;
    criteria.dateFrom = criteria.dateTo = date;
    const std::unique_ptr<TxList, void (*)(TxList*)> paychecks(
        CreateTxList(TxList::readOnCreation, criteria, nullptr, nullptr), CloseTxList);
    return paychecks && paychecks->count > 1;
}

DateType32 PSRestrictCondenseDate(DateType32 date) {
    const ReadWatch reads;
    if (!TaxServiceRestricts()) return date;
    // Go back to the latest year whose first quarter is settled with the service. Only earlier years may be condensed.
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
    if (!first || !CanRestrict() || !(AnyServiceIsActive() || reads.Failed()) || !first->GetOnService()) return false;
    switch (first->GetView()) {
    case TVIEW_LIABCHECK:
        if (show) WarnMsgO({HERE}, text::LiabilityCheckOnService);
        return false;
    case TVIEW_LIABADJUST:
    case TVIEW_CARRYOVER:
    case TVIEW_PRIORPMT:
    case TVIEW_REFUNDCHECK:
        if (show) new DelayedWarnMsg(text::CannotChangeOnService); // the queue owns it
        return true;
    default: return false;
    }
}

std::int32_t GetVoidRestrictionWarningString(TEditTag* edit, DateType32* date) { return VoidWarning(edit, date).entry; }

std::uint8_t PSRestrictVoidTx(TEditTag* edit) {
    const TViewType view = edit->GetView();
    TransTag* transaction = StoredOrNewTransaction(edit);
    if (view == TVIEW_LIABCHECK &&
        WarnIf({HERE}, transaction->GetTarget(0)->GetOnService(), text::CannotVoidLiabilityCheck))
        return true;
    if (MayReachAgency(transaction->GetMaster()->Fields()))
        return !IsConfirmed(form::ConfirmVoid::Id, text::VoidOfTaxPayment, NullDate);
    if (view == TVIEW_LIABCHECK) return false;
    if (view != TVIEW_PAYCHECK && CanTransactionBeChangedWithoutRestrictions(edit)) return false;
    if (PSRestrictOnServicePayrollTx(transaction, /*show=*/true)) return true;
    if (view == TVIEW_PAYCHECK) return UserRefusesVoid(edit);
    const bool dependsOnItems =
        view == TVIEW_BEGINBALCHECK || view == TVIEW_CARRYOVER || view == TVIEW_PRIORPMT || view == TVIEW_REFUNDCHECK ||
        (view == TVIEW_LIABADJUST && !PSRestrictionsPasswordManager::IsSuspendedLimitedRestrictions());
    const ReadWatch reads; // an item that cannot be read may be on the service
    const bool restricted = dependsOnItems && (HasItemOnService(*transaction) || reads.Failed());
    return WarnIf({HERE}, restricted, text::CannotVoidOnService);
}

void ShowSendToHalvernDialog(TEditTag* edit) {
    if (!CanRestrict()) return;
    if (!TaxServiceIsActive() && !(DirectDepositIsActive() && HasDirectDepositTarget(*StoredOrNewTransaction(edit))))
        return;
    ShowModalForm(form::SendAfterVoid::Id, FormProc(), {});
}
