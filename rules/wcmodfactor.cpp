#include "rules/wcmodfactor.h"

#include "host/commandhub/onetime.h"
#include "host/commandhub/runner.h"
#include "host/corekit/log.h"
#include "host/dialogkit/objects.h"
#include "host/hostbase/money.h"
#include "host/hostbase/select.h"
#include "host/hostshell/permissions.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wageassets/resources.h"
#include "host/windows/results.h"
#include "resources/forms.h"
#include "resources/messages.h"
#include "resources/texts/warnings.h"

#include <memory>
#include <optional>

namespace {

// Both windows have the fields of the next rate under the same numbers.
namespace field = form::ChangeRate;
static_assert(field::NextFactor == form::NewRate::NextFactor && field::NextDate == form::NewRate::NextDate);

constexpr std::int32_t companyRecord = 0;

// Returns the stored history, the initial one if the company has none yet, or nothing if it cannot be read.
std::optional<RateHistory> ReadHistory() {
    RateHistory history(RateHistory::companyFactor);
    const ReadWatch reads;
    if (history.ReadFromDisk(companyRecord)) return history;
    if (reads.Failed()) return std::nullopt;
    history.Set(LowDate, NeutralModFactor());
    return history;
}

// Removes the rates that start after today, and returns whether there were any.
bool RemovePlannedRates(RateHistory& history) {
    bool removed = false;
    for (EffectiveRate next; history.GetNextRate(next.rate, next.start) == 0; removed = true)
        history.Remove(next.start);
    return removed;
}

bool HasPremiumsFrom(DateType32 date) {
    DQEWrapper query = DQE::Select({RowKind::PaychecksAndLines}, {Col::Line}, true);
    query.SetStatement(Col::WorkersCompCode, SelectOp::NotEqual, 0);
    query.SetStatement(Col::Date, SelectOp::AtLeast, date);
    query.SetExistsOnly();
    return query.DoQuery().Succeeded() && query.ResultExists();
}

} // namespace

BalType NeutralModFactor() { return QntyCreate(true, 100, 0, true); }

// --- fields of the windows

// Returns the next rate as the window shows it: the stored one until the user changes a field.
EffectiveRate& WCModFactor::Entered() {
    if (!m_modified) {
        Refresh();
        m_entered = m_next;
    }
    return m_entered;
}

template <class T>
FOBinder<T> WCModFactor::BindEntered(T EffectiveRate::*member) {
    const auto set = [this, member](const T& value, CBFunctor0) {
        m_entered.*member = value;
        m_modified = true;
        return S_OK;
    };
    return {set, [this, member]() -> T& { return Entered().*member; }};
}

// The current rate is only shown: it changes through SetRate, which notifies its fields.
template <class T>
FOBinder<T> WCModFactor::BindCurrent(T EffectiveRate::*member) {
    const auto get = [this, member]() -> T& {
        Refresh();
        return m_current.*member;
    };
    return {[](const T&, CBFunctor0) { return E_FAIL; }, get, nullptr,
            [this](CBFunctor0 listener) { AddListener(listener); },
            [this](CBFunctor0 listener) { RemoveListener(listener); }};
}

// --- the history

WCModFactor::WCModFactor()
    : m_nextRateField(BindEntered(&EffectiveRate::rate)),
      m_currentRateField(BindCurrent(&EffectiveRate::rate)),
      m_nextDateField(BindEntered(&EffectiveRate::start)),
      m_currentDateField(BindCurrent(&EffectiveRate::start)) {
    const ReadWatch reads;
    if (!m_history.ItemHasRateHistoryData(companyRecord) && !reads.Failed()) SetRate({NeutralModFactor(), LowDate});
    Refresh();
}

WCModFactor::~WCModFactor() {
    if (m_window) FormWinClose(m_window, FormButton::Cancel); // its fields point into this object
}

bool WCModFactor::SetRate(EffectiveRate entry) {
    const bool isBlank = entry.rate.IsEmpty();
    if (!isBlank && (entry.rate.IsNegative() || !entry.start.IsValid())) return false;
    // The history is read inside the transaction, because the wizard and the windows do not exclude each other.
    RollbackOnExit transaction;
    std::optional<RateHistory> history = transaction ? ReadHistory() : std::nullopt;
    if (!history) return false;
    const bool removed = (isBlank || entry.start > GetSystemDate()) && RemovePlannedRates(*history);
    if (isBlank && !removed) return true;
    if (!isBlank) history->Set(entry.start, entry.rate);
    if (!history->WriteToDisk(companyRecord) || !transaction.Commit()) return false;
    m_history = std::move(*history);
    LoadCurrentAndNext();
    m_listeners.AdviseAll();
    return true;
}

bool WCModFactor::Refresh() {
    std::optional<RateHistory> history = ReadHistory();
    if (!history) return false;
    m_history = std::move(*history);
    LoadCurrentAndNext();
    return true;
}

void WCModFactor::LoadCurrentAndNext() {
    m_history.GetCurrentRate(m_current.rate, m_current.start);
    m_history.GetNextRate(m_next.rate, m_next.start);
}

BalType& WCModFactor::GetCurrentRate() {
    Refresh();
    return m_current.rate;
}

DateType32& WCModFactor::GetCurrentRateDate() {
    Refresh();
    return m_current.start;
}

BalType& WCModFactor::GetNextRate() {
    Refresh();
    return m_next.rate;
}

BalType WCModFactor::GetRate(DateType32 date) {
    Refresh();
    return m_history.GetRate(date);
}

std::int16_t WCModFactor::GetRateHistory(DateType32*& starts, DateType32*& ends, BalType*& rates) const {
    return m_history.GetRateHistory(starts, ends, rates);
}

std::int16_t WCModFactor::CopyRateHistory(RateHistory* into) {
    if (!into) return 0;
    Refresh();
    EffectiveRate* entries = nullptr;
    const std::int16_t count = m_history.DupRateHistory(entries);
    const std::unique_ptr<EffectiveRate[]> owned(entries);
    into->CopyRateHistory(count, entries);
    return count;
}

void WCModFactor::DumpRateHistory() const {
    DateType32* starts = nullptr;
    DateType32* ends = nullptr;
    BalType* rates = nullptr;
    const std::int16_t count = GetRateHistory(starts, ends, rates);
    const std::unique_ptr<DateType32[]> ownedStarts(starts), ownedEnds(ends);
    const std::unique_ptr<BalType[]> ownedRates(rates);
    Log::Trace("Workers Comp Experience Mod Factor\t\tRate\t\tStart Date\tEnd Date");
    for (std::int16_t i = 0; i < count; ++i) {
        Log::Trace("\t\t\t\t\t%13.13s\t\t%s\t%s", Money2Str(rates[i]), DateToString(starts[i], FourDigitYear),
                   DateToString(ends[i], FourDigitYear));
    }
    Log::Trace("\n");
}

// --- the windows

void WCModFactor::ShowCreateWindow() {
    if (!LockForWindow(ListActionNew)) return;
    OpenWindow(form::NewRate::Id, {{field::NextFactor, &m_nextRateField}, {field::NextDate, &m_nextDateField}});
}

void WCModFactor::ShowEditWindow() {
    if (!LockForWindow(ListActionEdit)) return;
    OpenWindow(form::ChangeRate::Id, {{field::NextFactor, &m_nextRateField},
                                      {field::NextDate, &m_nextDateField},
                                      {field::CurrentFactor, &m_currentRateField},
                                      {field::CurrentDate, &m_currentDateField}});
}

bool WCModFactor::LockForWindow(std::int32_t listAction) {
    if (m_window) return false; // the lock keeps out only other processes
    if (!ListPermissionAvailable(payItemList, 0, listAction, CCPayItem(), 1, 0)) return false;
    m_modified = false;
    return m_featureLock.LockFeature(nullptr, true);
}

void WCModFactor::OpenWindow(std::int16_t formId, const FormBinds& binds) {
    m_window = FormWinCreate(GetVXPInstance(), formId, RateWindowProc, this, 0, this, false, nullptr, binds);
    if (!m_window) return m_featureLock.UnlockFeature();
    FormWinAddObjFormat(m_window, field::NextFactor, PercentageFormat);
}

std::int64_t WCModFactor::RateWindowProc(FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t,
                                         std::int64_t, std::int64_t b) {
    constexpr std::int64_t accept = 1;
    auto* factor = static_cast<WCModFactor*>(FormWinGetRefCon(window));
    if (!factor) return 0;
    switch (event) {
    case FormEvent::Build:
        if (!ObjExists({window, field::CurrentFactor})) return 0;
        ObjDisable({window, field::CurrentFactor});
        ObjDisable({window, field::CurrentDate});
        FormWinSetObjFormat(window, field::NextDate, DefaultDateFormat, false);
        return 0;
    case FormEvent::CloseBox: return factor->m_modified;
    case FormEvent::Accepting:
        if (b != 0) return 0;
        if (factor->MayAccept()) return accept;
        return FormReply::DoNotAccept;
    case FormEvent::Accepted:
        if (!factor->SetRate(factor->Entered())) FormWinWarnMsg(window, field::NextFactor, text::RateNotSaved);
        return 0;
    case FormEvent::Closing:
        factor->m_window = nullptr;
        factor->m_featureLock.UnlockFeature();
        return 0;
    default: return 0;
    }
}

bool WCModFactor::MayAccept() {
    if (!ApproveLaunchFeature(ProgramFeature::Payroll, 0, true).ApproveAll().Succeeded()) return false;
    const EffectiveRate next = Entered();
    if (next.rate.IsNegative()) {
        FormWinWarnMsg(m_window, field::NextFactor, text::FactorIsNegative);
        return false;
    }
    if (next.start.IsZero() && !next.rate.IsEmpty()) {
        FormWinWarnMsg(m_window, field::NextDate, text::FactorDateMissing);
        return false;
    }
    return (next.start.IsZero() || next.start.IsValid()) && CheckRateChangeEffects(next.rate, next.start) >= 0;
}

// Tells the user once that existing paychecks keep their factor. Returns E_FAIL if the user wants help first.
std::int32_t WCModFactor::CheckRateChangeEffects(BalType rate, DateType32 date) {
    constexpr std::int32_t notice = message::RateChangeAfterPaychecks.number;
    if (rate.IsEmpty() || date.IsZero() || OneTimeMessageAsked(notice) || !HasPremiumsFrom(date)) return S_OK;
    if (OneTimeMessage(nullptr, notice) != answer::RateChangeAfterPaychecks::GetHelp) return S_OK;
    ExecuteCommand(CCommandAndArgs(
        "vxw:vxhelp?action=show&hapid=HAP_PAYROLL_WORKERS_COMP_RATE_CHANGE_EFFECTS&scope=topic&mode=default"));
    return E_FAIL;
}
