#pragma once
// Summarizes the vendor direct deposits that are waiting to be sent. A payment dated more than a week ago is too old to
// be sent, unless the service may have it. While a payment is too old, none is sent.
#include "api.h"
#include "exchange/summaryline.h"
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <string>
#include <vector>

class DQEWrapper;
class TransTag;

class PAYROLL_API VendorDataRequestSummary {
public:
    struct Payment {
        std::string payee;
        BalType amount;
    };
    struct Run { // the payments of one day
        DateType32 date;
        BalType total;
        std::vector<Payment> payments;
    };

    void CalculateVendorRequestTotals(); // call once per summary

    // These return transaction record numbers. While a payment is too old, they leave `payments` unchanged; the first
    // also does so if the payments are held back.
    void GetUnsentDD4VPayments(std::vector<std::uint32_t>& payments) const;
    void GetVoidedDD4VPayments(std::vector<std::uint32_t>& payments) const;
    // What the Send Center reports: a void does not wait for payments that are too old.
    const std::vector<std::uint32_t>& GetVoidsToReport() const { return m_voided; }
    void GetExpiredDD4VPayments(std::vector<SummaryLine>& lines) const { lines = m_tooOld; }

    std::uint32_t GetUnsentCount() const { return static_cast<std::uint32_t>(m_unsent.size()); }
    std::uint32_t GetVoidedCount() const { return static_cast<std::uint32_t>(m_voided.size()); } // voids to report
    std::uint32_t GetSecondPendingCount() const { return m_secondPending; } // counted, but never sent
    bool HasTooOldPayments() const { return !m_tooOld.empty(); }
    // Keeps the payments out of this send. The Send Center goes on to show vendor payments only if a void waits.
    void HoldBackPayments();
    bool AreHeldBack() const { return m_heldBack || HasTooOldPayments(); }
    bool HasLatePayments() const { return m_late; } // dated before the funds can arrive
    BalType GetTotal() const { return m_total; }
    const std::vector<Run>& GetRuns() const { return m_runs; } // by date

private:
    void AddPayments(DQEWrapper& query);
    void AddUnsent(std::uint32_t record, const TransTag& payment);
    void AddToRun(DateType32 date, Payment payment);

    std::vector<std::uint32_t> m_unsent;
    std::vector<std::uint32_t> m_voided;
    std::uint32_t m_secondPending = 0;
    bool m_late = false;
    bool m_heldBack = false;
    BalType m_total = refBalEmptyDollar;
    std::vector<Run> m_runs;
    std::vector<SummaryLine> m_tooOld;
};
