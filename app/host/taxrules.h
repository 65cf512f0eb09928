#pragma once
// The taxes that can be paid electronically and the forms that can be filed, and what the open company owes and has
// submitted of them. The queries throw std::runtime_error if the company file cannot be read.
#include "host/filingbridge/upcomingpayments.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

class CCPayItem;

namespace host {

// A group of taxes that is paid to one agency each month.
struct TaxKind {
    const char* name;
    const char* description;
    const char* agency;
    const char* rulesId;
    bool (*includes)(const CCPayItem& item);
};

struct TaxFormKind {
    const char* name;
    const char* description;
    const char* agency;
    const char* rulesId; // "" for W-2 forms, which are only handed over
    std::int32_t months; // of its period
    const char* frequency;
    const char* tax; // the name of the kind that can be paid with it, or ""

    bool IsW2() const { return *rulesId == '\0'; }
};

const TaxKind* FindTaxKind(const std::string& name); // null for an unknown one
const TaxFormKind* FindTaxFormKind(const std::string& name);
const TaxKind* TaxKindWithRules(const std::string& rulesId);
const TaxFormKind* TaxFormKindWithRules(const std::string& rulesId);

std::uint32_t RulesOf(const TaxKind& kind); // the record of its e-pay rules, or 0 if the company lacks them

inline constexpr char depositReasonCode[] = "D";

FilingRules ShippedFilingRules();
// Stores the e-pay rules and form templates in a company that has none. Throws StoreError.
void StoreFilingRules();

// What is owed of one kind for one month.
struct Liability {
    const TaxKind* kind = nullptr;
    std::uint32_t rules = 0;                      // the record of its e-pay rules
    std::map<std::int32_t, std::int64_t> amounts; // cents, by payroll item
    UpcomingPayment payment;

    std::int64_t Cents() const;
};

// The liabilities of the months that are over, oldest first, without what checks cover and what the tax service pays.
// They also become the list of FilingsAndPaymentsModel.
std::vector<Liability> DueLiabilities();
// Those of which more was paid than is owed, after a void for instance. Their amounts are negative.
std::vector<Liability> OverpaidLiabilities();
// Whether both leave out months after the start of the tax service until their paychecks are sent.
bool AnyLiabilityWaitsForSend();

// A liability check or tax form that was submitted electronically.
struct TaxSubmission {
    bool isPayment = false;
    std::uint32_t record = 0;
    std::uint32_t filingId = 0; // a check and a form that were submitted together share it
    std::string name;
    std::string rulesId;
    DateType32 periodEnd;
    std::int64_t cents = 0; // of a payment, also after its void
    std::string status;
    bool isVoid = false;

    bool Has(std::int32_t efpStatus) const; // a LiabilityPayment::EFPStatus
};

std::vector<TaxSubmission> TaxSubmissions(); // the checks, then the forms

struct TaxPeriod {
    DateType32 start, end;
};

// The oldest period since the first submission of this form that is not filed, or else the last period that is over.
TaxPeriod PeriodToFile(const TaxFormKind& form);
bool IsFiled(const TaxFormKind& form, const TaxPeriod& period); // it has a record that is not rejected

} // namespace host
