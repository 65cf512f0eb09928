#pragma once
// The direct-deposit payments to vendors that wait in the company file. One that is dated more than a week back is too
// old to be sent; as long as there is such a payment, none is sent and no void is reported.
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"
#include "api.h"
#include "exchange/summaryline.h"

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
    void GetExpiredDD4VPayments(std::vector<SummaryLine>& lines) const { lines = tooOld_; }

    std::uint32_t GetUnsentCount() const { return static_cast<std::uint32_t>(unsent_.size()); }
    std::uint32_t GetVoidedCount() const { return static_cast<std::uint32_t>(voided_.size()); } // voids to report
    std::uint32_t GetSecondPendingCount() const { return secondPending_; } // wait for something else
    bool HasTooOldPayments() const { return !tooOld_.empty(); }
    bool HasLatePayments() const { return late_; } // dated before the funds can be there
    BalType GetTotal() const { return total_; }
    const std::vector<Run>& GetRuns() const { return runs_; } // by date

private:
    void AddPayments(DQEWrapper& query);
    void AddUnsent(std::uint32_t record, const TransTag& payment);
    void AddToRun(DateType32 date, Payment payment);

    std::vector<std::uint32_t> unsent_;
    std::vector<std::uint32_t> voided_;
    std::uint32_t secondPending_ = 0;
    bool late_ = false;
    BalType total_ = refBalEmptyDollar;
    std::vector<Run> runs_;
    std::vector<SummaryLine> tooOld_;
};
