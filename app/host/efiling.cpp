#include "app/host/efiling.h"

#include "app/host/edits.h"
#include "efile/efpcommunicationmanager.h"
#include "efile/efppaymentandfiling.h"
#include "efile/efpsynchrequest.h"
#include "efile/w2warehousing.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/epayrules.h"
#include "host/postings/liability.h"
#include "host/storehost/failedreads.h"
#include "rules/editchecks.h"
#include "service/flexsubs.h"

#include <algorithm>
#include <stdexcept>

namespace host {
namespace {

using namespace LiabilityPayment;
using Outcome = EFileResult::Outcome;

constexpr std::int32_t originalReturn = 1; // a form's number; there are no amended ones
constexpr char notApplied[] = "A response of the filing service could not be saved, or concerns a payment or form "
                              "that the company file lacks, as after restoring a backup.";

EFileResult NotSent(std::string reason) { return {Outcome::NotSent, std::move(reason)}; }

// --- checks

std::unique_ptr<CLiabilityCheck> OpenCheck(std::uint32_t record) {
    std::unique_ptr<CLiabilityCheck> check;
    return CLiabilityCheck::Create(record, nullptr, check) < 0 ? nullptr : std::move(check);
}

DateType32 NextBusinessDay() {
    DateType32 date = IncDate(GetSystemDate());
    while (!DateIsBusinessDay(date)) date = IncDate(date);
    return date;
}

void AddLine(CLiabilityCheck& check, const CCPayItem& item, std::int64_t cents) {
    LineRecord& line = check.GetTEditHandle()->GetTrans()->AddTarget().Fields();
    line.payItem = static_cast<std::uint32_t>(item.GetRecNum());
    line.hasPayItem = 1;
    line.account = item.Fields().liabilityAccount;
    line.name = item.Fields().taxAuthority;
    line.amount = BalFromCents(cents);
}

// Returns the record number of the new check, or 0 if none was written.
std::uint32_t WriteCheck(const Liability& liability) {
    const ReadWatch reads;
    const std::optional<std::uint32_t> id = EFP::NewFilingId();
    const auto check = OpenCheck(0);
    if (!id || !check) return 0;
    CAccnt bank;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(bank);
    for (const auto& [item, cents] : liability.amounts) AddLine(*check, CCPayItem(item), cents);
    const BalType amount = BalFromCents(liability.Cents());
    const std::int32_t worst = std::min(
        {check->SetDate(NextBusinessDay()), check->SetThruDate(liability.payment.periodEnd), check->SetAccount(bank),
         check->SetPayee(CCPayItem(liability.amounts.begin()->first).GetTaxAuthority()), check->SetAmount(-amount),
         check->SetMemo(liability.kind->description), check->SetEPayRules(EPayRules(liability.rules)),
         check->SetEPayAmount(amount), check->SetEPayOtherAmount(BalFromCents(0)),
         check->SetPaymentReasonCode(depositReasonCode), check->SetEPaySubmit(true), check->SetEfpServerId(*id),
         check->SetEPayStatus(EFPStatusText(EFPSent).c_str())});
    return worst >= 0 && !reads.Failed() && SaveTransaction(*check) ? check->GetRecNum() : 0;
}

// Returns the check for the oldest liability that fits, or 0 with the reason.
std::uint32_t WriteCheckFor(const TaxKind* kind, const TaxPeriod& period, Liability& liability, std::string& reason) {
    const std::vector<Liability> due = DueLiabilities();
    const auto found = std::ranges::find_if(due, [&](const Liability& one) {
        return (!kind || one.kind == kind) && DateInRange(one.payment.periodEnd, period.start, period.end);
    });
    if (found == due.end()) reason = "No such liability is due.";
    else if (found->rules == 0) reason = "The company has no e-pay rules for this tax.";
    if (!reason.empty()) return 0;
    liability = *found;
    const std::uint32_t check = WriteCheck(liability);
    if (check == 0) reason = "The liability check could not be saved. Try again.";
    return check;
}

bool DeleteCheck(std::uint32_t record) {
    const auto check = OpenCheck(record);
    return check && DeleteTransaction(*check);
}

// The void makes the check's liability due again.
bool VoidRejectedChecks() {
    bool allVoided = true;
    for (const TaxSubmission& one : TaxSubmissions()) {
        if (!one.isPayment || one.isVoid || !one.Has(EFPRejected)) continue;
        const auto check = OpenCheck(one.record);
        if (!check || !VoidTransaction(*check)) allVoided = false;
    }
    return allVoided;
}

bool AnyUnanswered() {
    return std::ranges::any_of(TaxSubmissions(), [](const TaxSubmission& one) { return one.Has(EFPSent); });
}

// --- forms

// The library shows why.
bool IsRestricted(const TaxFormKind& form, const TaxPeriod& period) {
    const auto year = static_cast<std::int16_t>(period.end.GetYear());
    if (*form.rulesId == '\0') return PSRestrictFormW2YearPick(year) != 0;
    return (form.months > 3 ? PSRestrictForm940Year(year) : PSRestrictForm941Date(period.end)) != 0;
}

// The program prints no forms, so this text is used in place of one.
ByteArray FormData(const TaxFormKind& form, const TaxPeriod& period) {
    const std::string text =
        Util::FormatText("Form %s of employer %s, period ending %s", form.name, GetPreferences()->GetEmpID().c_str(),
                         DateToString(period.end, FourDigitYear).c_str());
    return {text.begin(), text.end()};
}

std::int32_t SizeOf(const ByteArray& data) { return static_cast<std::int32_t>(data.size()); }

// The status of the transaction's own latest response.
EFileResult ResultOfResponses(EFP::EFPTransaction& transaction) {
    const IEFPTransactionResponseListAdapter& responses = transaction.GetTransactionResponseList();
    for (std::int32_t i = responses.GetCount() - 1; i >= 0; --i) {
        IEFPTransactionResponseAdapter response;
        if (FAILED(responses.Item(i, response)) ||
            response.clientFilingId.str() != std::to_string(transaction.GetTransactionID())) {
            continue;
        }
        if (response.status != EFPStatusText(EFPRejected))
            return {
                Outcome::Done, "The filing service has it, under number " + std::to_string(response.efeFilingId) + "."};
        EFileResult rejected{Outcome::Rejected, "It was rejected."};
        IEFPTransactionErrorAdapter error;
        for (std::int32_t e = 0; SUCCEEDED(response.errors.Item(e, error)); ++e)
            rejected.reason += " " + error.message.str();
        return rejected;
    }
    return {Outcome::Unknown, "The reply holds no response to it."};
}

} // namespace

EFiling::EFiling() {
    const ReadWatch reads;
    const bool active = IsActiveEFileAndPay();
    if (reads.Failed()) throw std::runtime_error("The company's payroll service could not be read. Try again.");
    if (!active) throw std::runtime_error("The company does not pay or file electronically. The bookshop does.");
    if (!m_lock.LockFeature(nullptr, /*warnUser=*/false))
        throw std::runtime_error("Another user is working with the payroll service. Try again in a moment.");
    SetEfeEngine(m_engine);
    SetFilingRulesSource(ShippedFilingRules);
}

// Follows every submission, also a failed one.
EFileResult EFiling::Finish(EFileResult result) {
    EFP::EFPCommunicationManager::GetEFPCommunicationManager()->HandleLimboTransactions();
    if (VoidRejectedChecks()) return result;
    if (result) result.outcome = Outcome::Incomplete;
    result.reason += std::string(result.reason.empty() ? "" : " ") +
                     "A rejected check could not be voided, so its liability is not shown as due yet.";
    return result;
}

EFileResult EFiling::Synchronise() {
    const HRESULT result = EFP::EFPSynchRequest().Submit();
    if (FAILED(result)) {
        const std::string& problem = m_engine->Problem();
        return Finish(problem.empty() ? EFileResult{Outcome::Incomplete, notApplied} : NotSent(problem));
    }
    const EFileResult finished = Finish({});
    if (!finished || !AnyUnanswered()) return finished;
    return {Outcome::Incomplete, "A payment or form that the filing service never got could not be deleted."};
}

EFileResult EFiling::Settle() {
    if (!AnyUnanswered()) return Finish({}); // a process may have ended between a rejection and its void
    const EFileResult result = Synchronise();
    return result ? result : NotSent("An earlier payment or form had no answer yet. " + result.reason);
}

EFileResult EFiling::Submit(EFP::EFPTransaction& transaction, const std::function<bool()>& rollBack) {
    const HRESULT result = transaction.Submit();
    const std::string& problem = m_engine->Problem();
    if (result == EFP::NotTaken || result == E_POINTER || result == E_FAIL) {
        const std::string reason = problem.empty() ? "The request could not be prepared." : problem;
        return Finish(NotSent(rollBack() ? reason : reason + " Its record is deleted by the next synchronisation."));
    }
    if (result != S_OK && result != EFP::Unresolved) return Finish({Outcome::Unknown, problem});
    EFileResult own = ResultOfResponses(transaction);
    if (own && result == EFP::Unresolved) own = {Outcome::Incomplete, own.reason + " " + notApplied};
    return Finish(own);
}

EFileResult EFiling::Pay(const TaxKind* kind) {
    if (const EFileResult settled = Settle(); !settled) return NotSent(settled.reason);
    Liability liability;
    std::string reason;
    const std::uint32_t check = WriteCheckFor(kind, {LowDate, GetSystemDate()}, liability, reason);
    if (check == 0) return NotSent(reason);
    EFP::EFPPayment payment(check, &liability.payment, /*combined=*/false);
    return Submit(payment, [check] { return DeleteCheck(check); });
}

EFileResult EFiling::FileAndPay(const TaxFormKind& form, const TaxPeriod& period) {
    const TaxKind* const kind = FindTaxKind(form.tax);
    if (!kind) return NotSent("No payment goes with this form.");
    const ByteArray data = FormData(form, period);
    Liability liability;
    std::string reason;
    const std::uint32_t check = WriteCheckFor(kind, period, liability, reason);
    if (check == 0) return NotSent(reason);
    EFP::EFPPaymentAndFiling both(
        check, form.agency, form.name, period.start, period.end, form.description, originalReturn, &liability.payment);
    both.SetFilingData(data.data(), SizeOf(data)); // the engine refuses an empty form
    return Submit(both, [&] { return both.DeletePaymentAndFilingTransactions() == S_OK; });
}

EFileResult EFiling::File(const TaxFormKind& form, bool withPayment) {
    if (const EFileResult settled = Settle(); !settled) return NotSent(settled.reason);
    const TaxPeriod period = PeriodToFile(form);
    const ReadWatch reads;
    if (IsRestricted(form, period)) return NotSent("The tax service files this form.");
    if (reads.Failed()) return NotSent("The company file could not be read. Try again.");
    if (IsFiled(form, period)) return NotSent("The form has been filed for its last period already.");
    if (withPayment) return FileAndPay(form, period);

    const ByteArray data = FormData(form, period);
    if (*form.rulesId == '\0') {
        EFP::W2Warehousing forms(form.agency, form.name, period.start, period.end, form.description, originalReturn);
        forms.SetFormData(data.data(), SizeOf(data));
        return Submit(forms, [] { return true; });
    }
    EFP::EFPFiling filing(
        form.agency, form.name, period.start, period.end, form.description, originalReturn, data.data(), SizeOf(data));
    return Submit(filing, [&] { return SUCCEEDED(filing.DeleteTaxForm()); });
}

} // namespace host
