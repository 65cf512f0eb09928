#include "app/host/taxrules.h"

#include "app/host/paycheckquery.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/filingbridge/eferecords.h"
#include "host/hostbase/select.h"
#include "host/hostbase/states.h"
#include "host/journalengine/views.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/epayrules.h"
#include "host/postings/liability.h"
#include "host/storehost/error.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/taxforms.h"
#include "rules/editchecks.h"
#include "service/psdates.h"

#include <algorithm>
#include <set>

namespace host {
namespace {

bool IsFederalUnemployment(const CCPayItem& item) { return item.GetSpecial() == FederalUnemployment; }
bool IsFederal(const CCPayItem& item) {
    return item.GetPayItemType() == FederalTaxItem && !IsFederalUnemployment(item);
}
bool IsNewYork(const CCPayItem& item) { return item.IsTax() && item.GetState() == GetStateTypeFromString("NY"); }

constexpr TaxKind taxKinds[] = {
    {"federal", "Federal 941 taxes", "US", "US-941-PAYMENT", IsFederal},
    {"unemployment", "Federal unemployment tax", "US", "US-940-PAYMENT", IsFederalUnemployment},
    {"state", "New York taxes", "NY", "NY-PAYMENT", IsNewYork},
};

constexpr TaxFormKind formKinds[] = {
    {"941", "Federal quarterly return", "US", "US-941", 3, "Quarterly", "federal"},
    {"940", "Federal unemployment return", "US", "US-940", 12, "Annual", "unemployment"},
    {"NY-1", "New York monthly return", "NY", "NY-1", 1, "Monthly", "state"},
    {"W-2", "W-2 forms", "US", "", 12, "Annual", ""},
};

constexpr std::pair<const char*, const char*> agencies[] = {{"US", "Federal Treasury"}, {"NY", "State Tax Office"}};

[[noreturn]] void FailRead() { throw ReadFailure("The company's taxes"); }

struct Balance {
    std::int64_t owed = 0, wageBase = 0; // in cents
};
using Balances = std::map<std::int32_t, std::map<std::int32_t, Balance>>; // by month and payroll item

// A liability is booked as a negative amount and its payment as a positive one.
Balances BalancesBefore(DateType32 date) {
    enum Selected { DateColumn, ItemColumn, AmountColumn, WageBaseColumn, HalfColumn };
    DQEWrapper query =
        DQE::Select({RowKind::PaycheckLines, RowKind::AdjustmentLines, RowKind::LiabilityPaymentLines},
                    {Col::EffectiveDate, Col::PayItem, Col::Amount, Col::WageBase, Col::CompanyPaidHalf});
    query.SetStatement(Col::EffectiveDate, SelectOp::Less, date);
    if (!query.DoQuery().Succeeded()) FailRead();
    Balances balances;
    for (bool row = query.First(); row; row = query.Next()) {
        if (query.GetInt(ItemColumn) == 0 || query.GetInt(HalfColumn) == MajorHalf) continue;
        Balance& balance = balances[DateToMonth(query.GetDateType(DateColumn))][query.GetInt(ItemColumn)];
        balance.owed -= BalToCents(query.GetBalType(AmountColumn, DQE::NoStateColumn));
        balance.wageBase += BalToCents(query.GetBalType(WageBaseColumn, DQE::NoStateColumn));
    }
    return balances;
}

// Returns the months with paychecks that wait to be sent, or that a failed update has brought without the service's
// withdrawals.
std::set<std::int32_t> MonthsWithUnsettledPaychecks() {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::EffectiveDate});
    query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, PSGetLastValidServiceDate()); // others are never sent
    const auto waits = query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    const std::uint32_t nextId = GetPPayrollDynPrefs()->GetServerNextPayCheckID();
    query.SetStatement(waits, SelectOp::Or, query.SetStatement(Col::ServiceId, SelectOp::AtLeast, nextId));
    std::set<std::int32_t> months;
    for (bool row = rows::Run(query); row; row = query.Next()) months.insert(DateToMonth(query.GetDateType(0)));
    return months;
}

// For dates that the tax service handles: its first upload brings payroll of the quarter in which it starts, and what
// is dated ahead.
bool CanBeInFirstUpload(DateType32 date) {
    const std::int32_t quarters = DateToQuarter(date) - DateToQuarter(GetOnTaxServiceDate());
    return quarters == 0 || quarters == 1;
}

// The tax service withdraws the taxes of a paycheck when it gets it, but not those of its first upload. So what is
// still open in these quarters once all paychecks are settled is the company's to pay.
bool IsPaidByTaxService(const CCPayItem& item, DateType32 periodEnd, bool isSettled) {
    return PSRestrictPayLiabPayItem(item, periodEnd) && !(isSettled && CanBeInFirstUpload(periodEnd));
}

Liability LiabilityOf(const TaxKind& kind, std::int32_t month, const std::map<std::int32_t, Balance>& balances,
                      bool isSettled) {
    constexpr std::int32_t daysToPay = 15;
    Liability liability;
    liability.kind = &kind;
    UpcomingPayment& payment = liability.payment;
    payment.jurisdiction = kind.agency;
    payment.recordName = kind.name;
    payment.text = kind.description;
    payment.periodStart = MonthToDate(month, FirstDayOfPeriod);
    payment.periodEnd = MonthToDate(month, LastDayOfPeriod);
    payment.dueDate1 = DateAdd(payment.periodEnd, daysToPay);
    payment.submitMethods[EPaySubmitMethod].key = kind.agency; // one sign-in for each agency
    payment.submitMethods[EPaySubmitMethod].activeReasons = {{"Deposit", depositReasonCode}};
    for (const auto& [record, balance] : balances) {
        if (balance.owed == 0) continue;
        const CCPayItem item(record);
        if (!item.IsValid() || !kind.includes(item) || IsPaidByTaxService(item, payment.periodEnd, isSettled)) continue;
        liability.amounts[record] = balance.owed;
        payment.wageBases[record] = BalFromCents(balance.wageBase);
    }
    return liability;
}

// Of the months that are over, oldest first.
std::vector<Liability> OpenLiabilities() {
    const std::set<std::int32_t> unsettled = MonthsWithUnsettledPaychecks();
    std::vector<Liability> open;
    for (const auto& [month, balances] : BalancesBefore(MonthToDate(DateToMonth(GetSystemDate()), FirstDayOfPeriod))) {
        for (const TaxKind& kind : taxKinds)
            open.push_back(LiabilityOf(kind, month, balances, !unsettled.contains(month)));
    }
    return open;
}

void AppendChecks(std::vector<TaxSubmission>& submissions) {
    DQEWrapper query = DQE::Select({RowKind::LiabilityPayments}, {Col::Transaction});
    query.SetStatement(Col::EfpServerId, SelectOp::NotEqual, 0);
    if (!query.DoQuery().Succeeded()) FailRead();
    for (bool row = query.First(); row; row = query.Next()) {
        std::unique_ptr<CLiabilityCheck> check;
        if (CLiabilityCheck::Create(query.GetTransPtrType(0), nullptr, check) < 0) FailRead();
        const EPayRules& rules = check->GetEPayRules();
        submissions.push_back(
            {true, check->GetRecNum(), check->GetEfpServerId(), rules.GetName().str(), rules.GetCode(0).str(),
             check->GetThruDate(), BalToCents(check->GetEPayAmount()), check->GetEPayStatus().str(), check->IsVoid()});
    }
}

void AppendForms(std::vector<TaxSubmission>& submissions) {
    std::vector<VXPayrollTaxForm> forms;
    if (FAILED(VXPayrollTaxFormBusinessObject().List(forms))) FailRead();
    for (const VXPayrollTaxForm& form : forms) {
        VXPayrollTaxFormTemplate formTemplate;
        if (FAILED(VXPayrollTaxFormTemplateBusinessObject().Load(form.GetFormTemplateId(), formTemplate))) FailRead();
        submissions.push_back(
            {false, static_cast<std::uint32_t>(form.GetRecordId()), static_cast<std::uint32_t>(form.GetEfpServerId()),
             form.GetDescription().str(), formTemplate.GetFormTemplateRulesId().str(), form.GetPeriodEnd(), 0,
             form.GetEfpFilingStatus().str(), false});
    }
}

TaxPeriod PeriodEndingIn(const TaxFormKind& form, std::int32_t month) {
    return {MonthToDate(month - form.months + 1, FirstDayOfPeriod), MonthToDate(month, LastDayOfPeriod)};
}

bool IsFiledIn(const std::vector<TaxSubmission>& submissions, const TaxFormKind& form, DateType32 end) {
    return std::ranges::any_of(submissions, [&](const TaxSubmission& one) {
        return one.rulesId == form.rulesId && one.periodEnd == end && !one.Has(LiabilityPayment::EFPRejected);
    });
}

template <class Kind, std::size_t count>
const Kind* Find(const Kind (&kinds)[count], const char* Kind::*member, const std::string& text) {
    const Kind* const found = std::ranges::find(kinds, text, member);
    return found == std::end(kinds) ? nullptr : found;
}

} // namespace

const TaxKind* FindTaxKind(const std::string& name) { return Find(taxKinds, &TaxKind::name, name); }
const TaxFormKind* FindTaxFormKind(const std::string& name) { return Find(formKinds, &TaxFormKind::name, name); }
const TaxKind* TaxKindWithRules(const std::string& rulesId) { return Find(taxKinds, &TaxKind::rulesId, rulesId); }

const TaxFormKind* TaxFormKindWithRules(const std::string& rulesId) {
    return rulesId.empty() ? nullptr : Find(formKinds, &TaxFormKind::rulesId, rulesId);
}

// Rules are never deleted, so their record numbers have no gaps.
std::uint32_t RulesOf(const TaxKind& kind) {
    for (std::uint32_t record = 1;; ++record) {
        const EPayRules rules(record);
        if (!rules.IsValid() || rules.GetCode(0) == kind.rulesId) return rules.GetRecNum();
    }
}

FilingRules ShippedFilingRules() {
    FilingRules rules;
    rules.forms.emplace();
    rules.agencies.emplace();
    for (const auto& [id, name] : agencies) {
        rules.agencies->agencies[id].text1 = id;
        rules.agencies->agencies[id].text2 = name;
    }
    for (const TaxFormKind& kind : formKinds) {
        if (kind.IsW2()) continue;
        IRulesFormTemplateAdapter& form = rules.forms->templates[kind.name];
        form.rulesId = kind.rulesId;
        form.agencyId = kind.agency;
        form.description = kind.description;
        form.frequencyName = kind.frequency;
        form.submitMethods[EFileSubmitMethod].key = kind.agency;
    }
    return rules;
}

void StoreFilingRules() {
    for (const TaxKind& kind : taxKinds) EPayRules::Add(kind.description, {kind.rulesId, "", ""});
    for (const TaxFormKind& kind : formKinds) {
        if (kind.IsW2()) continue;
        VXPayrollTaxFormTemplate formTemplate;
        formTemplate.SetFormTemplateRulesId(kind.rulesId);
        formTemplate.SetSubmitMethodRulesId(EFileSubmitMethod);
        formTemplate.SetFrequencyRulesId(kind.frequency);
        if (FAILED(VXPayrollTaxFormTemplateBusinessObject().Save(formTemplate)))
            throw StoreError(StoreError::Kind::Failed, "A form template could not be stored.");
    }
}

std::int64_t Liability::Cents() const {
    std::int64_t sum = 0;
    for (const auto& [item, cents] : amounts) sum += cents;
    return sum;
}

std::vector<Liability> DueLiabilities() {
    const ReadWatch reads;
    std::vector<Liability> due = OpenLiabilities();
    std::erase_if(due, [](const Liability& liability) { return liability.Cents() <= 0; });
    std::vector<UpcomingPayment> payments;
    for (Liability& liability : due) {
        liability.rules = RulesOf(*liability.kind);
        payments.push_back(liability.payment);
    }
    if (reads.Failed()) FailRead();
    FilingsAndPaymentsModel::SetUpcomingPayments(std::move(payments));
    return due;
}

std::vector<Liability> OverpaidLiabilities() {
    const ReadWatch reads;
    std::vector<Liability> overpaid = OpenLiabilities();
    std::erase_if(overpaid, [](const Liability& liability) { return liability.Cents() >= 0; });
    if (reads.Failed()) FailRead();
    return overpaid;
}

bool AnyLiabilityWaitsForSend() {
    const ReadWatch reads;
    const std::int32_t now = DateToMonth(GetSystemDate());
    const bool waits =
        !GetOnTaxServiceDate().IsZero() && std::ranges::any_of(MonthsWithUnsettledPaychecks(), [&](std::int32_t month) {
            return month < now && CanBeInFirstUpload(MonthToDate(month, LastDayOfPeriod));
        });
    if (reads.Failed()) FailRead();
    return waits;
}

bool TaxSubmission::Has(std::int32_t efpStatus) const {
    return status == EFPStatusText(static_cast<LiabilityPayment::EFPStatus>(efpStatus)).str();
}

std::vector<TaxSubmission> TaxSubmissions() {
    const ReadWatch reads;
    std::vector<TaxSubmission> submissions;
    AppendChecks(submissions);
    AppendForms(submissions);
    if (reads.Failed()) FailRead();
    return submissions;
}

TaxPeriod PeriodToFile(const TaxFormKind& form) {
    const std::int32_t last = DateToMonth(GetSystemDate()) / form.months * form.months - 1;
    const std::vector<TaxSubmission> submissions = TaxSubmissions();
    std::int32_t month = last;
    for (const TaxSubmission& one : submissions) {
        if (!one.isPayment && one.rulesId == form.rulesId) month = std::min(month, DateToMonth(one.periodEnd));
    }
    while (month < last && IsFiledIn(submissions, form, PeriodEndingIn(form, month).end)) month += form.months;
    return PeriodEndingIn(form, month);
}

bool IsFiled(const TaxFormKind& form, const TaxPeriod& period) { return IsFiledIn(TaxSubmissions(), form, period.end); }

} // namespace host
