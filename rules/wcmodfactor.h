#pragma once
// The experience modification factor: the percentage by which the insurer scales the company's workers compensation
// premium. The company file holds its dated history, which begins with 100% at LowDate and has at most one future rate.
// Other users can change it, so the getters read it again; if that fails they return the last known value.
#include "host/corekit/functor.h"
#include "host/dialogkit/form.h"
#include "host/filingbridge/payrolllock.h"
#include "host/ledgerentries/ratehistory.h"

#include <cstdint>

BalType NeutralModFactor(); // 100%

class WCModFactor {
public:
    WCModFactor(); // a company file must be open
    ~WCModFactor();
    WCModFactor(const WCModFactor&) = delete;
    WCModFactor& operator=(const WCModFactor&) = delete;

    // A rate from today or earlier is added, or replaces the one of that date. A future rate replaces the planned one,
    // and a blank rate cancels it. Returns false if the history could not be read or written.
    bool SetRate(EffectiveRate entry);
    bool Refresh();

    BalType& GetCurrentRate();
    DateType32& GetCurrentRateDate();
    BalType& GetNextRate();
    BalType GetRate(DateType32 date);
    std::int16_t GetRateHistory(DateType32*& starts, DateType32*& ends, BalType*& rates) const; // as last read
    std::int16_t CopyRateHistory(RateHistory* into);
    void DumpRateHistory() const;

    // Listeners are called after every stored change.
    void AddListener(CBFunctor0 listener) { m_listeners.Advise(listener); }
    void RemoveListener(CBFunctor0 listener) { m_listeners.Unadvise(listener); }

    // The windows are not modal and hold the payroll feature lock. Only one is open at a time.
    void ShowCreateWindow();
    void ShowEditWindow();

private:
    static std::int64_t RateWindowProc(FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t, std::int64_t,
                                       std::int64_t b);
    static std::int32_t CheckRateChangeEffects(BalType rate, DateType32 date);

    void LoadCurrentAndNext();
    EffectiveRate& Entered();
    template <class T>
    FOBinder<T> BindEntered(T EffectiveRate::*member);
    template <class T>
    FOBinder<T> BindCurrent(T EffectiveRate::*member);
    bool LockForWindow(std::int32_t listAction);
    void OpenWindow(std::int16_t formId, const FormBinds& binds);
    bool MayAccept();

    RateHistory m_history{RateHistory::companyFactor};
    EffectiveRate m_current{blankRate, NullDate};
    EffectiveRate m_next{blankRate, GetSystemDate()};
    CSimpleAdvisorSite m_listeners;

    // The open window. What the user has entered is kept apart from m_next, which every read overwrites.
    FormWinTag* m_window = nullptr;
    VXPLock m_featureLock;
    EffectiveRate m_entered{blankRate, NullDate};
    bool m_modified = false;
    FOBinder<BalType> m_nextRateField, m_currentRateField;
    FOBinder<DateType32> m_nextDateField, m_currentDateField;
};
