#include "app/host/efiling.h"

#include "app/host/edits.h"
#include "app/host/employeefields.h"
#include "app/host/paycheckquery.h"
#include "app/host/paydates.h"
#include "efile/efpcommunicationmanager.h"
#include "efile/efppaymentandfiling.h"
#include "efile/efppending.h"
#include "efile/efpsynchrequest.h"
#include "efile/filepaytokenreset.h"
#include "efile/w2warehousing.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/hostbase/money.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/epayrules.h"
#include "host/postings/liability.h"
#include "host/small/cloudgate.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "resources/texts/submitmethods.h"
#include "rules/editchecks.h"
#include "service/flexsubs.h"
#include "service/psdates.h"
#include "updates/appmessages.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>
#include <stdexcept>

namespace host {
namespace {

using namespace LiabilityPayment;
using Outcome = EFileResult::Outcome;

constexpr std::int32_t originalReturn = 1; // a form's number; there are no amended ones
constexpr char notApplied[] = "A response of the filing service could not be saved, or concerns a tax or form "
                              "that this program does not know. Synchronise again.";
constexpr char stepCancelled[] = "The step was cancelled.";
constexpr char tokenBeforeReset[] = "EFILE_TOKEN_BEFORE_RESET"; // a company preference; "" when no reset is under way

EFileResult NotSent(std::string reason) { return {Outcome::NotSent, std::move(reason)}; }

void AddReason(EFileResult& result, const std::string& sentence) {
    result.reason += (result.reason.empty() || sentence.empty() ? "" : " ") + sentence;
}

// --- checks

std::unique_ptr<CLiabilityCheck> OpenCheck(std::uint32_t record) {
    std::unique_ptr<CLiabilityCheck> check;
    return CLiabilityCheck::Create(record, nullptr, check) < 0 ? nullptr : std::move(check);
}

void AddLine(CLiabilityCheck& check, const CCPayItem& item, std::int64_t cents) {
    LineRecord& line = check.GetTEditHandle()->GetTrans()->AddTarget().Fields();
    line.payItem = static_cast<std::uint32_t>(item.GetRecNum());
    line.hasPayItem = 1;
    line.account = item.Fields().liabilityAccount;
    line.name = item.Fields().taxAuthority;
    line.amount = BalFromCents(cents);
}

// Sets the e-file data of a check that pays the liability and has had no response yet.
std::int32_t MarkAsSubmitted(CLiabilityCheck& check, const Liability& liability, std::uint32_t filingId) {
    return std::min({check.SetEPayRules(EPayRules(liability.rules)),
                     check.SetEPayAmount(BalFromCents(liability.Cents())), check.SetEPayOtherAmount(BalFromCents(0)),
                     check.SetPaymentReasonCode(depositReasonCode), check.SetEPaySubmit(true),
                     check.SetEfpServerId(filingId), check.SetEPayStatus(EFPStatusText(EFPSent).c_str())});
}

// Returns the record number of the new check, or 0 if none was written.
std::uint32_t WriteCheck(const Liability& liability, std::uint32_t filingId, DateType32 date) {
    const ReadWatch reads;
    const auto check = OpenCheck(0);
    if (!check) return 0;
    CAccnt bank;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(bank);
    for (const auto& [item, cents] : liability.amounts) AddLine(*check, CCPayItem(item), cents);
    const std::int32_t worst =
        std::min({check->SetDate(date), check->SetThruDate(liability.payment.periodEnd), check->SetAccount(bank),
                  check->SetPayee(CCPayItem(liability.amounts.begin()->first).GetTaxAuthority()),
                  check->SetAmount(-BalFromCents(liability.Cents())), check->SetMemo(liability.kind->description),
                  MarkAsSubmitted(*check, liability, filingId)});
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
    const std::optional<std::uint32_t> id = EFP::NewFilingId();
    const std::uint32_t check = id ? WriteCheck(liability, *id, BusinessDayFrom(IncDate(GetSystemDate()))) : 0;
    if (check == 0) reason = "The liability check could not be saved. " + WhyNotWritten();
    return check;
}

// Deletes an unanswered check, also one that the tax service has, which a user may not delete.
bool DeleteCheck(std::uint32_t record) {
    EFP::EFPPendingPayment payment(record, /*filingId=*/0, DateType32());
    return payment.CreateLiabilityCheck() && SUCCEEDED(payment.DeleteTransaction());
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

// A restored backup can enter a payment before it learns that the tax service has begun. Saved again, it is sent there.
bool MarkPaymentsForTaxService() {
    const DateType32 start = GetOnTaxServiceDate();
    if (start.IsZero()) return true;
    bool allSaved = true;
    for (const TaxSubmission& one : TaxSubmissions()) {
        if (!one.isPayment || one.isVoid || !DateSubjectToTaxService(one.periodEnd)) continue;
        const auto check = OpenCheck(one.record);
        if (!check) allSaved = false;
        else if (check->GetPayrollServiceID() == 0 && check->GetDate() >= start && !SaveTransaction(*check))
            allSaved = false;
    }
    return allSaved;
}

bool AnyUnanswered() {
    return std::ranges::any_of(TaxSubmissions(), [](const TaxSubmission& one) { return one.Has(EFPSent); });
}

// --- forms

// The library shows why.
bool IsRestricted(const TaxFormKind& form, const TaxPeriod& period) {
    const auto year = static_cast<std::int16_t>(period.end.GetYear());
    if (form.IsW2()) return PSRestrictFormW2YearPick(year) != 0;
    if (form.months == 1) return PSRestrictFedFormDate(period.end) != 0; // its text names no form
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

// --- records that the company file lacks; they are stored as unanswered, and the library applies their responses

// Returns the check for the liability if the tax service has brought it back, without its e-file data, or else 0.
std::uint32_t FindReturnedCheck(const Liability& liability, DateType32 date) {
    DQEWrapper query = DQE::Select({RowKind::LiabilityPaymentLines}, {Col::Transaction, Col::PayItem, Col::Amount});
    query.SetStatement(Col::EfpServerId, SelectOp::Equal, 0);
    query.SetStatement(Col::View, SelectOp::Equal, TVIEW_LIABCHECK);
    query.SetStatement(Col::Date, SelectOp::Equal, date);
    query.SetStatement(Col::EffectiveDate, SelectOp::Equal, liability.payment.periodEnd);
    std::map<std::uint32_t, std::map<std::int32_t, std::int64_t>> checks;
    for (bool row = rows::Run(query); row; row = query.Next())
        checks[query.GetTransPtrType(0)][query.GetInt(1)] += BalToCents(query.GetBalType(2, DQE::NoStateColumn));
    const auto found =
        std::ranges::find_if(checks, [&](const auto& check) { return check.second == liability.amounts; });
    return found == checks.end() ? 0 : found->first;
}

bool EnterCheck(const TaxKind& kind, const EfeReceipt& receipt) {
    Liability liability;
    liability.kind = &kind;
    liability.rules = RulesOf(kind);
    liability.payment.periodEnd = receipt.periodEnd;
    for (const auto& [name, cents] : receipt.amounts) {
        CCPayItem item;
        if (!item.StringToItem(name.c_str()))
            throw std::runtime_error("The payroll item \"" + name + "\" was not found.");
        liability.amounts[item.GetRecNum()] += cents;
    }
    if (liability.rules == 0) return false;
    const std::uint32_t returned = FindReturnedCheck(liability, receipt.checkDate);
    if (returned == 0) return WriteCheck(liability, receipt.clientId, receipt.checkDate) != 0;
    const auto check = OpenCheck(returned);
    return check && MarkAsSubmitted(*check, liability, receipt.clientId) >= 0 && SaveTransaction(*check);
}

bool EnterForm(const TaxFormKind& kind, const EfeReceipt& receipt) {
    VXPayrollTaxFormTemplate formTemplate;
    if (FAILED(VXPayrollTaxFormTemplateBusinessObject().FindByRulesId(kind.rulesId, formTemplate))) return false;
    VXPayrollTaxForm form;
    form.SetFormTemplateId(formTemplate.GetRecordId());
    form.SetPeriodStart(receipt.periodStart);
    form.SetPeriodEnd(receipt.periodEnd);
    form.SetSubmitMethod(ResourceText(text::SubmitMethodFiling));
    form.SetDescription(kind.description);
    form.SetEfpFilingStatus(EFPStatusText(EFPSent));
    form.SetEfpServerId(static_cast<std::int32_t>(receipt.clientId));
    return SUCCEEDED(VXPayrollTaxFormBusinessObject().Save(form));
}

// Returns false for a tax or form that the program never submits. Throws if the record cannot be stored.
bool Enter(const EfeReceipt& receipt) {
    const TaxKind* const tax = receipt.isPayment ? TaxKindWithRules(receipt.rulesId) : nullptr;
    const TaxFormKind* const form = receipt.isPayment ? nullptr : TaxFormKindWithRules(receipt.rulesId);
    if (!tax && !form) return false;
    if (!(tax ? EnterCheck(*tax, receipt) : EnterForm(*form, receipt)))
        throw std::runtime_error("A payment or form could not be saved. " + WhyNotWritten());
    return true;
}

// IDs come from the clock, so a restored company file can repeat one. The engine has not taken the later submission,
// whose record must not get the responses to the earlier one.
bool HasIdOfAnother(const TaxSubmission& one, const std::vector<EfeReceipt>& receipts) {
    return one.Has(EFPSent) && std::ranges::any_of(receipts, [&](const EfeReceipt& receipt) {
               if (receipt.isPayment != one.isPayment || receipt.clientId != one.filingId) return false;
               std::int64_t cents = 0;
               for (const auto& amount : receipt.amounts) cents += amount.second;
               return receipt.rulesId != one.rulesId || receipt.periodEnd != one.periodEnd || cents != one.cents;
           });
}

bool Delete(const TaxSubmission& one) {
    if (one.isPayment) return DeleteCheck(one.record);
    return SUCCEEDED(VXPayrollTaxFormBusinessObject().Delete(static_cast<std::int32_t>(one.record)));
}

// --- results

// Names the payments and forms whose fate only the agency can tell once the company has no e-file service; "" for none.
std::string UndecidedSubmissions() {
    std::string names;
    for (const TaxSubmission& one : TaxSubmissions()) {
        if (one.isVoid || !(one.Has(EFPSent) || one.Has(EFPSubmitted))) continue;
        names += (names.empty() ? "" : ", ") + one.name + " of " + DateToString(one.periodEnd, FourDigitYear).str();
    }
    return names;
}

// Names the taxes that the company could pay electronically before its e-file service ended; "" for none.
std::string UnpaidTaxes() {
    std::string names;
    for (const Liability& one : DueLiabilities()) {
        if (one.rules == 0) continue;
        names += (names.empty() ? "" : ", ") + std::string(one.kind->description) + " of " +
                 DateToString(one.payment.periodEnd, FourDigitYear).str() + " (" +
                 Money2Str(BalFromCents(one.Cents())).str() + ")";
    }
    return names;
}

std::string WhyNotActive() {
    const std::string undecided = UndecidedSubmissions(), unpaid = UnpaidTaxes();
    if (undecided.empty() && unpaid.empty())
        return "The company does not pay or file electronically. Of the examples, only the bookshop does at first.";
    std::string why = "The company no longer pays or files electronically.";
    if (!undecided.empty()) {
        why += " Ask the agency whether it has accepted these payments and forms, with the end of their period: " +
               undecided + ".";
    }
    if (!unpaid.empty()) {
        why += " These taxes are due, with the end of their period. Pay them to the agency yourself, unless the "
               "payroll service has withdrawn them: " +
               unpaid + ".";
    }
    return why;
}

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

void RemindOfUnansweredFilings() {
    if (AnyUnanswered()) new DelayedLaunchFilePayMissingTxnMsg; // it queues itself
}

EFiling::EFiling(bool (*isCancelled)()) : m_isCancelled(isCancelled) {
    const ReadWatch reads;
    const bool active = IsActiveEFileAndPay();
    if (reads.Failed()) throw ReadFailure("The company's payroll service");
    if (!active) throw std::runtime_error(WhyNotActive());
    if (!m_lock.LockFeature(nullptr, /*warnUser=*/false))
        throw std::runtime_error("Another user is working with the payroll service. Try again in a moment.");
    UndoRaisedToken();
    m_engine->authorization = CloudGate::User().header;
    m_engine->onReceipts = [this](const std::vector<EfeReceipt>& receipts) { return EnterMissing(receipts); };
    SetEfeEngine(m_engine);
    SetFilingRulesSource(ShippedFilingRules);
}

EFiling::~EFiling() { m_engine->onReceipts = nullptr; }

// Runs before the library sees the responses: it raises the token past those that have no record, and their
// liabilities would stay due. Returns the problem, or "".
std::string EFiling::EnterMissing(const std::vector<EfeReceipt>& receipts) try {
    if (receipts.empty()) return "";
    std::set<std::pair<bool, std::uint32_t>> known;
    for (const TaxSubmission& one : TaxSubmissions()) {
        if (!HasIdOfAnother(one, receipts)) known.emplace(one.isPayment, one.filingId);
        else if (!Delete(one)) throw std::runtime_error("A payment or form could not be deleted. Try again.");
    }
    for (const EfeReceipt& receipt : receipts) {
        if (known.emplace(receipt.isPayment, receipt.clientId).second && Enter(receipt)) ++m_entered;
    }
    return "";
} catch (const std::runtime_error& error) {
    return std::string("The responses of the filing service were not applied. ") + error.what();
}

std::uint32_t EFiling::Token() const {
    const ReadWatch reads;
    const std::uint32_t token = GetPPayrollDynPrefs()->GetFPLastToken();
    if (reads.Failed()) throw ReadFailure("The e-file token");
    return token;
}

void EFiling::UndoRaisedToken() {
    const ReadWatch reads;
    std::string text;
    DBPreferences::GetCompanyDBPreference(tokenBeforeReset, text);
    if (!reads.Failed() && text.empty()) return;
    const auto before = static_cast<std::uint32_t>(std::strtoul(text.c_str(), nullptr, /*base=*/10));
    if (reads.Failed() || (Token() > before && !GetPPayrollDynPrefs()->SetFPLastToken(before)) ||
        !DBPreferences::SetCompanyDBPreference(tokenBeforeReset, "").Succeeded()) {
        throw std::runtime_error("The e-file token could not be checked and saved. Try again.");
    }
}

void EFiling::ResetToken() {
    if (!DBPreferences::SetCompanyDBPreference(tokenBeforeReset, std::to_string(Token())).Succeeded())
        throw std::runtime_error("The company file could not be written, so the token stays. Try again.");
    FilePayTokenReset::Create();
    UndoRaisedToken();
}

// Follows every submission, also a failed one.
EFileResult EFiling::Finish(EFileResult result) try {
    EFP::EFPCommunicationManager::GetEFPCommunicationManager()->HandleLimboTransactions();
    if (const std::int32_t entered = std::exchange(m_entered, 0)) {
        AddReason(result, "The company file lacked " + std::to_string(entered) +
                              " of the payments and forms that the filing service has, as happens with a restored "
                              "backup. They were entered, and are in the list.");
    }
    const bool allVoided = VoidRejectedChecks();
    if (!allVoided)
        AddReason(result, "A rejected check could not be voided, so its liability is not shown as due yet.");
    const bool allMarked = MarkPaymentsForTaxService();
    if (!allMarked) AddReason(result, "The tax service is not told of a payment yet. Synchronise again.");
    if (result && !(allVoided && allMarked)) result.outcome = Outcome::Incomplete;
    return result;
} catch (const std::runtime_error&) { // the user must still learn what became of the submission
    if (result) result.outcome = Outcome::Incomplete;
    AddReason(result, "The company file could not be read to look for rejected checks. Synchronise again.");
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
    return {Outcome::Incomplete, "A payment or form that the filing service never got could not be deleted. If payroll "
                                 "data waits to be sent, send it, then synchronise again."};
}

EFileResult EFiling::Settle() {
    const bool waited = AnyUnanswered();
    // Without one, a process may still have ended between a rejection and its void.
    const EFileResult result = waited ? Synchronise() : Finish({});
    if (!result) return NotSent((waited ? "An earlier payment or form had no answer yet. " : "") + result.reason);
    // A synchronisation that is done has a reason only if it has entered records, which the user should see first.
    if (!result.reason.empty()) return NotSent(result.reason);
    return IsCancelled() ? NotSent(stepCancelled) : result;
}

EFileResult EFiling::Submit(EFP::EFPTransaction& transaction, const std::function<bool()>& rollBack) {
    const HRESULT result = transaction.Submit();
    const std::string& problem = m_engine->Problem();
    if (EFP::WasNotTaken(result)) {
        EFileResult refused = NotSent(problem.empty() ? "The request could not be prepared." : problem);
        const bool conflict = m_engine->HadConflict();
        if (!rollBack()) {
            AddReason(refused, "Its record is deleted by the next synchronisation.");
            return Finish(refused);
        }
        refused = Finish(refused);
        if (conflict) AddReason(refused, Synchronise().reason);
        return refused;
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
    if (check == 0) {
        const bool canBePaid = liability.kind != nullptr; // but the check was not saved
        return NotSent(reason + (canBePaid ? "" : " The form can be filed without a payment."));
    }
    EFP::EFPPaymentAndFiling both(
        check, form.agency, form.name, period.start, period.end, form.description, originalReturn, &liability.payment);
    both.SetFilingData(data.data(), SizeOf(data)); // the engine refuses an empty form
    return Submit(both, [&] { return both.DeletePaymentAndFilingTransactions() == S_OK; });
}

DateType32 PeriodStillToFile(const TaxFormKind& form) {
    if (form.IsW2()) return {}; // the company keeps no record of these forms
    const TaxPeriod period = PeriodToFile(form);
    const ReadWatch reads;
    const bool isDone = PSIsInOnServiceQtr(period.end) || IsFiled(form, period);
    if (reads.Failed()) throw ReadFailure("The company's payroll service");
    return isDone ? DateType32() : period.end;
}

EFileResult EFiling::File(const TaxFormKind& form, bool withPayment) {
    if (const EFileResult settled = Settle(); !settled) return NotSent(settled.reason);
    const TaxPeriod period = PeriodToFile(form);
    const ReadWatch reads;
    if (IsRestricted(form, period)) return NotSent("The tax service files this form.");
    if (reads.Failed()) return NotSent("The company file could not be read. Try again.");
    if (IsFiled(form, period)) return NotSent("The form has been filed for its last period already.");
    if (WantsToAddJobTitles(form.name, GetStateTypeFromString(form.agency), period.start, period.end))
        return NotSent("The form needs the employees' job titles.");
    if (IsCancelled()) return NotSent(stepCancelled);
    if (withPayment) return FileAndPay(form, period);

    const ByteArray data = FormData(form, period);
    if (form.IsW2()) {
        EFP::W2Warehousing forms(form.agency, form.name, period.start, period.end, form.description, originalReturn);
        forms.SetFormData(data.data(), SizeOf(data));
        return Submit(forms, [] { return true; });
    }
    EFP::EFPFiling filing(
        form.agency, form.name, period.start, period.end, form.description, originalReturn, data.data(), SizeOf(data));
    return Submit(filing, [&] { return SUCCEEDED(filing.DeleteTaxForm()); });
}

} // namespace host
