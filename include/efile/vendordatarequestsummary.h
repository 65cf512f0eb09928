#pragma once
// The direct-deposit payments to vendors that wait in the company file. One that is dated more than a week back is too
// old to be sent; as long as there is such a payment, none is sent and no void is reported.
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

    void CalculateVendorRequestTotals(); // once for each summary

    // Record numbers of transactions; the list stays as it is while a payment is too old.
    void GetUnsentDD4VPayments(std::vector<std::uint32_t>& payments) const;
    void GetVoidedDD4VPayments(std::vector<std::uint32_t>& payments) const;
    void GetExpiredDD4VPayments(std::vector<SummaryLine>& lines) const { lines = m_tooOld; }

    std::uint32_t GetUnsentCount() const { return static_cast<std::uint32_t>(m_unsent.size()); }
    std::uint32_t GetVoidedCount() const { return static_cast<std::uint32_t>(m_voided.size()); } // voids to report
    std::uint32_t GetSecondPendingCount() const { return m_secondPending; } // wait for something else
    bool HasTooOldPayments() const { return !m_tooOld.empty(); }
    bool HasLatePayments() const { return m_late; } // dated before the funds can be there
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
    BalType m_total = refBalEmptyDollar;
    std::vector<Run> m_runs;
    std::vector<SummaryLine> m_tooOld;
};
