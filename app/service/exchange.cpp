#include "app/service/exchange.h"

#include "app/service/account.h"
#include "app/service/disburseadvice.h"
#include "app/service/judge.h"
#include "app/service/webserver.h"
#include "app/service/withdrawals.h"
#include "host/ofxmodel/builder.h"
#include "host/ofxmodel/dictionary.h"
#include "host/ofxmodel/file.h"
#include "host/ofxmodel/parser.h"
#include "host/ofxmodel/utility.h"
#include "host/small/squeeze.h"

#include <openssl/crypto.h>
#include <algorithm>
#include <array>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <fstream>

namespace {

constexpr const char* gatewayStatus = "Halvern-VOZ-Status";
// Values of that header: the gateway blames itself from 900000 on, and the client from 400000 on.
constexpr const char* gatewayFailed = "900001";
constexpr const char* clientRefused = "400001";
constexpr const char* requestUnreadable = "400000";
constexpr std::uint32_t bufferStep = 1u << 20;
constexpr const char* checkSignOn = "Check the user ID and the PIN, and try again.";

std::unique_ptr<OEBuffer> Unpacked(std::string_view packed) {
    struct Streams {
        std::string_view in;
        std::unique_ptr<OEBuffer> out;
    } streams{packed, std::make_unique<OEBuffer>(bufferStep, bufferStep)};
    const VXReadFn read = [](void* context, char* buffer, std::uint32_t size) {
        std::string_view& in = static_cast<Streams*>(context)->in;
        const auto count = static_cast<std::uint32_t>(std::min<std::size_t>(size, in.size()));
        std::memcpy(buffer, in.data(), count);
        in.remove_prefix(count);
        return count;
    };
    const VXWriteFn write = [](void* context, const char* data, std::uint32_t size) {
        OEBuffer& out = *static_cast<Streams*>(context)->out;
        if (size > maxRequestBytes - out.GetLength()) return false;
        out.Append(data, size);
        return true;
    };
    constexpr std::uint32_t block = 65536;
    VXCompressor* const compressor = VXCompressionFactory::GetCompressor(VXCompressionFactory::ZlibKind);
    const bool good = compressor && compressor->Decompress(read, write, &streams, nullptr, block, 1) == 0;
    VXCompressionFactory::DeleteCompressor(compressor);
    return good ? std::move(streams.out) : nullptr;
}

std::unique_ptr<OEBuffer> TextOf(const WebRequest& request) {
    if (request.compressed) return Unpacked(request.body);
    auto text = std::make_unique<OEBuffer>();
    text->Append(request.body.data(), static_cast<std::uint32_t>(request.body.size()));
    return text;
}

OEStatus* StatusOf(Code code, const std::string& message = {}) {
    auto* const status = new OEStatus;
    status->SetCode(static_cast<std::int32_t>(code));
    status->SetSeverity(code == Code::Good ? OESeverityInfo : OESeverityError);
    if (!message.empty()) status->SetMessage(message);
    return status;
}

bool IsMarker(const OEString& text) {
    return text.IsEmpty() || text.View() == ofx::NoValue || text.View() == ofx::EmptyText;
}

std::string_view EmployerIdOf(const OETransRq& enrolment) {
    const OEDataObj* const wish = enrolment.GetActualTransaction();
    const OEDataObj* const info = wish ? ChildOf(*wish, OE_ID_HALVPS_COINFO) : nullptr;
    return info ? ValueOf(*info, OE_ID_HALVPS_FEIN) : "";
}

// An enrolment is repeated when its response was lost, and then gets the same account. So does one of a company that no
// longer knows its user ID, as after an emergency cancellation.
std::string UserIdToEnrol(const std::string& folder, std::string_view employerId, std::string_view pin) {
    const std::string digits = WithoutHyphen(std::string(employerId));
    for (const std::string& userId : digits.empty() ? std::vector<std::string>() : Account::All(folder)) {
        Account account(folder, userId);
        const bool isIts =
            account.Detail(enrolledEmployerId) == employerId || account.Detail(employerIdDetail) == digits;
        if (isIts && account.IsPin(pin)) return userId;
    }
    return Account::NewUserId(folder);
}

// A repeated enrolment leaves an active service active.
void ApplyFor(Account& account, std::string_view service) {
    if (account.GetMode(service).mode != OEModeActive) account.SetMode(service, OEModeApplied);
}

WebReply Refused(std::int32_t status, const char* reason) {
    WebReply reply{.status = status};
    if (reason) reply.headers.emplace_back(gatewayStatus, reason);
    return reply;
}

} // namespace

// One request, from sign-on to reply.
class Exchange::RequestHandler {
public:
    RequestHandler(Exchange& service, Fault fault, const WebRequest& web)
        : m_service(service), m_fault(fault), m_web(web) {}

    void Respond(const OEFileRq& request, OEFileRs& reply) {
        auto* const response = new OEResponse;
        reply.AppendResponse(response);
        auto* const signOnSet = new OEMessageSetRs(OE_ID_SIGNONMSGSRSV1);
        response->AppendMessageSet(signOnSet);
        signOnSet->SetSignOnRs(SignOn(request).release());
        if (!m_account) return;
        auto* const payroll = new OEMessageSetRs(OE_ID_PAYROLLMSGSRSV1);
        response->AppendMessageSet(payroll);
        const OEMessageSetRq* const asked = request.GetRequest(0)->FindMessageSet(OE_ID_HALVPS_PAYROLLMSGSRQV1);
        for (std::uint32_t i = 0; asked && i < asked->GetNumTrans(); ++i)
            payroll->AppendTrans(Enrol(*static_cast<OETransRq*>(asked->GetTrans(i))).release());
        for (std::uint32_t i = 0; asked && i < asked->GetNumSync(); ++i)
            payroll->AppendSync(Synchronise(*static_cast<OESyncRq*>(asked->GetSync(i))).release());
    }

    // For the log: the user ID and the outcome.
    const std::string& Who() const { return m_userId; }
    const std::string& Outcome() const { return m_outcome; }

private:
    std::unique_ptr<OESignOnRs> SignOn(const OEFileRq& request) {
        auto result = std::make_unique<OESignOnRs>();
        OEDateTime now;
        constexpr std::int64_t wrongBy = 7200;
        now.Set(std::time(nullptr) + m_service.clockAhead + (m_fault == Fault::Clock ? wrongBy : 0));
        result->SetDtServer(now);
        result->SetLanguage("ENG");
        try {
            Identify(request);
            result->SetStatus(StatusOf(Code::Good));
        } catch (const Refusal& refusal) {
            m_account.reset();
            m_outcome = refusal.what();
            // The client has its own text for a refused sign-on.
            const bool badSignOn = refusal.code == Code::BadSignOn;
            result->SetStatus(StatusOf(refusal.code, badSignOn ? "" : refusal.what()));
        }
        return result;
    }

    void Identify(const OEFileRq& request) {
        if (!OEUtility::AllRequiredPresent(&request))
            throw Refusal(Code::General, "The request lacks a required value.", advice::programFault);
        const OEMessageSetRq* const set = request.GetRequest(0)->FindMessageSet(OE_ID_SIGNONMSGSRQV1);
        const auto* const signOn = set ? static_cast<const OESignOnRq*>(set->GetSignOnRq()) : nullptr;
        if (!signOn) throw Refusal(Code::BadSignOn, "The request has no sign-on.", advice::programFault);
        if (signOn->GetDtClient().IsEmpty())
            throw Refusal(Code::BadDate, "The request has no date.", "Check the computer's clock and try again.");
        const OEMessageSetRq* const payroll = request.GetRequest(0)->FindMessageSet(OE_ID_HALVPS_PAYROLLMSGSRQV1);
        const bool enrols = payroll && payroll->GetNumTrans() > 0;
        const OEString pin = signOn->GetUserPass();
        m_signedOn = !IsMarker(pin);
        m_withoutDeposits = !IsMarker(signOn->GetOAuth2());
        m_userId = IsMarker(signOn->GetUserId()) ? "" : signOn->GetUserId().GetText();
        if (m_userId.empty() && enrols && m_signedOn) {
            const auto& enrolment = *static_cast<const OETransRq*>(payroll->GetTrans(0));
            m_userId = UserIdToEnrol(m_service.m_folder, EmployerIdOf(enrolment), pin.View());
        }
        if (!Account::IsUserId(m_userId)) {
            m_userId.clear();
            throw Refusal(Code::BadSignOn, "The user ID is missing or not valid.", checkSignOn);
        }
        if (m_fault == Fault::WrongPin) throw Refusal(Code::BadSignOn, "A wrong PIN is simulated.", "Try again.");
        if (!m_signedOn) return AdmitWithoutPin(*signOn);
        m_account = std::make_unique<Account>(m_service.m_folder, m_userId);
        if (!m_account->HasPin()) m_account->SetPin(pin.View());
        else if (!m_account->IsPin(pin.View())) throw Refusal(Code::BadSignOn, "The PIN is wrong.", checkSignOn);
    }

    // Background sends have no PIN, so anybody can make such a request. It never pays, and never makes an account.
    void AdmitWithoutPin(const OESignOnRq& signOn) {
        if (!Account::Exists(m_service.m_folder, m_userId))
            throw Refusal(Code::BadSignOn, "No account has this user ID.", "Send once with the PIN first.");
        const bool cloudCopies = signOn.GetOAuth2() == "Payroll";
        m_account = std::make_unique<Account>(m_service.m_folder, m_userId);
        if (cloudCopies && !(m_service.IsSignedIn(m_web) && m_account->IsRealm(m_web.realm))) {
            throw Refusal(
                Code::BadSignOn, "The authorization or the realm ID is missing or wrong.", "Sign in and try again.");
        }
        m_usageData = !cloudCopies;
        m_restricted = m_account->IsRestricted();
    }

    std::unique_ptr<OETransRs> Enrol(const OETransRq& asked) {
        auto result = std::make_unique<OETransRs>(OE_ID_HALVPS_PAYROLLENROLLTRNRS);
        result->SetTransUserID(asked.GetTransUserID());
        const auto* const wish = static_cast<OEPayrollEnrollRq*>(asked.GetActualTransaction());
        if (!wish || !m_signedOn) {
            m_outcome = "The enrolment lacks the PIN or the services applied for. Enrol again and enter both.";
            result->SetStatus(StatusOf(Code::General, m_outcome));
            return result;
        }
        Account::RollbackOnExit change(*m_account);
        m_account->SetDetail(enrolledEmployerId, std::string(EmployerIdOf(asked)));
        if (OECompanyInfo* const info = wish->GetCompanyInfo())
            m_account->Hold({.kind = Kind::Company, .text = WriteRecord(*info, Kind::Company)});
        if (wish->GetTaxService()) ApplyFor(*m_account, taxServiceMode);
        if (wish->GetDirectDeposit()) ApplyFor(*m_account, directDepositMode);
        change.Commit();
        auto* const enrolled = new OEPayrollEnrollRs;
        enrolled->SetUserID(m_userId);
        result->SetActualResponse(enrolled);
        result->SetStatus(StatusOf(Code::Good));
        return result;
    }

    std::unique_ptr<OEPayrollUpdateRs> Synchronise(const OESyncRq& asked) {
        auto result = std::make_unique<OEPayrollUpdateRs>();
        const std::int64_t token = NumberOf(asked, OE_ID_TOKEN).value_or(0);
        if (m_signedOn) m_account->HearToken(token);
        // A newer token would make the next signed-on request skip what a restricted one is not shown.
        const bool withholds = m_restricted && ChangesWait(token);
        for (std::uint32_t i = 0; i < asked.GetNumTrans(); ++i)
            result->AppendTrans(TakeData(*asked.GetTrans(i), token, asked.GetRejectIfMissing()).release());
        AddStatuses(token, *result);
        if (token <= 0 && !result->GetTaxServiceStatus()) ReportTaxServiceAnew(*result);
        if (withholds) result->SetPayrollUpdateData(new OEPayrollUpdateData);
        else if (asked.GetNumTrans() == 0 && !m_restricted && (token <= 0 || token < m_account->Token()))
            AddChanges(token, *result);
        if (m_fault != Fault::NoToken)
            result->SetToken(withholds ? asked.GetToken() : OEString(std::to_string(m_account->Token())));
        if (m_fault == Fault::Missing) return result;
        result->SetEmployeeNextID(std::to_string(m_account->NextId(Kind::Person)));
        result->SetPayrollItemNextID(std::to_string(m_account->NextId(Kind::Item)));
        result->SetPayCheckNextID(std::to_string(m_account->NextId(Kind::Paycheck)));
        result->SetPayrollTxNextID(std::to_string(m_account->NextId(Kind::Transaction)));
        return result;
    }

    bool ChangesWait(std::int64_t token) {
        return m_account->AnySince(token) || m_account->GetMode(taxServiceMode).changed > token ||
               m_account->GetMode(directDepositMode).changed > token;
    }

    void AddStatuses(std::int64_t token, OEPayrollUpdateRs& result) {
        if (const auto tax = m_account->GetMode(taxServiceMode); tax.changed > token) AddTaxService(tax.mode, result);
        if (const auto deposit = m_account->GetMode(directDepositMode); deposit.changed > token) {
            auto* const status = new OEDirectDepositStatus;
            status->SetDirectDepositMode(deposit.mode);
            result.SetDirectDepositStatus(status);
        }
    }

    // After a new enrolment the company knows only what the page has told it, and a backup from before the first
    // exchange not even that.
    void ReportTaxServiceAnew(OEPayrollUpdateRs& result) {
        const auto tax = m_account->GetMode(taxServiceMode);
        if (tax.changed != 0)
            AddTaxService(m_account->Lacks(taxServiceMode) ? std::uint16_t{OEModeNone} : tax.mode, result);
    }

    void AddTaxService(std::uint16_t mode, OEPayrollUpdateRs& result) {
        auto* const status = new OETaxServiceStatus;
        result.SetTaxServiceStatus(status);
        status->SetTaxServiceMode(mode);
        const OEPayrollDateTime start = m_account->TaxServiceStart();
        if (mode == OEModeActive && !start.IsEmpty()) status->SetDateActive(start);
    }

    // The company's own changes are included: they tell it what has arrived when a response was lost. Even empty data
    // makes it renumber what waits under IDs that have been used since.
    void AddChanges(std::int64_t token, OEPayrollUpdateRs& result) {
        std::string texts;
        std::string deletions;
        m_account->EachSince(token, [&](const KeptRecord& record) {
            texts += record.text;
            if (!record.deleted || record.kind == Kind::Paycheck) return; // an update has no deleted paychecks
            const char* const element = OETagDictionary::GetName(Of(record.kind).deletedId);
            deletions += std::string("<") + element + ">" + std::to_string(record.id);
        });
        if (m_signedOn) m_account->AppendRequired(texts, token);
        std::unique_ptr<OEPayrollUpdateData> data = ReadRecords(deletions + texts);
        if (!data) throw DamagedAccount();
        // Anybody can pose as a send of usage data, which only needs to know which records have arrived.
        if (m_usageData) {
            for (const OEContent::Child& child : data->GetContent().children) KeepIdentityOnly(*child.object);
        }
        result.SetPayrollUpdateData(data.release());
        // A company whose services have ended applies no update, so it gets its withdrawals with the next response.
        if (m_signedOn && m_account->IsRestricted()) m_account->NoteWithdrawalsInUpdate(token);
    }

    std::unique_ptr<OETransRs> TakeData(const OETransRq& asked, std::int64_t token, bool rejectIfMissing) {
        auto result = std::make_unique<OETransRs>(OE_ID_HALVPS_PAYROLLTRNRS);
        result->SetTransUserID(asked.GetTransUserID());
        try {
            DemandToken(token, rejectIfMissing);
            OEDataObj* const data = asked.GetActualTransaction();
            if (!data) throw Refusal(Code::General, "The request has no payroll data.", advice::programFault);
            DemandAmountsInRange(*data);
            if (IsJudged()) DemandRequired(*data);
            Account::RollbackOnExit change(*m_account);
            SetIdLimits();
            m_withdrawals.reset(); // a request can carry several uploads
            Take(*data);
            auto payroll = std::make_unique<OEPayrollRs>();
            if (m_signedOn) AddWithdrawals(*payroll);
            if (m_signedOn) AddWarning(*result);
            change.Commit();
            result->SetStatus(StatusOf(Code::Good));
            result->SetActualResponse(payroll.release());
        } catch (const Refusal& refusal) {
            m_outcome = refusal.what();
            result->SetStatus(StatusOf(refusal.code, refusal.what()));
        }
        return result;
    }

    void AddWithdrawals(OEPayrollRs& payroll) {
        for (const KeptRecord& withdrawal : m_account->TakeWithdrawals()) {
            auto* const transaction = static_cast<OEPayrollTx*>(ReadKept(withdrawal).release());
            transaction->SetType(OE_ID_HALVPS_PAYROLLTX); // a new one for the company
            payroll.AppendPayrollTx(transaction);
        }
    }

    void AddWarning(OETransRs& result) {
        const auto waiting = m_account->TakeWarning();
        if (!waiting) return;
        result.SetWarning(new OEWarning);
        result.GetWarning()->SetMsgTitle(waiting->title);
        result.GetWarning()->SetMsgBody(waiting->body);
    }

    void DemandToken(std::int64_t token, bool rejectIfMissing) {
        if (token > m_account->Token()) {
            throw Refusal(Code::OutOfDate, "The company file knows of later sends than the payroll service does.",
                          "Check that this is the service that the company last sent to, or contact payroll support.");
        }
        if (rejectIfMissing && m_account->AnySince(token)) {
            throw Refusal(Code::OutOfDate, "The payroll service has changes that the company file doesn't have yet.",
                          "Get the update from the service, then send again.");
        }
    }

    // Usage data is incomplete by design, and a restricted request may refer to records that were passed over.
    bool IsJudged() const { return !m_usageData && !m_restricted; }

    // People and items first: paychecks name them.
    void Take(OEDataObj& data) {
        const bool paysDeposits = !m_withoutDeposits && !m_account->Lacks(directDepositMode);
        const std::optional<OEPayrollDateTime> taxStart = TakeTaxStart(static_cast<OEPayrollRq&>(data));
        m_isFirstUpload = taxStart.has_value();
        // The payroll of a first upload has been paid already.
        if (m_signedOn && !m_withoutDeposits && !taxStart)
            m_withdrawals.emplace(*m_account, paysDeposits, PaysTaxes(), std::time(nullptr) + m_service.clockAhead);
        Judge judge(*m_account, !paysDeposits || taxStart);
        constexpr struct {
            OETagID element;
            Kind kind;
            bool known;
        } order[] = {
            {OE_ID_HALVPS_EMP, Kind::Person, false},
            {OE_ID_HALVPS_EMPMOD, Kind::Person, true},
            {OE_ID_HALVPS_PITEM, Kind::Item, false},
            {OE_ID_HALVPS_PITEMMOD, Kind::Item, true},
            {OE_ID_HALVPS_PAYROLLTX, Kind::Transaction, false},
            {OE_ID_HALVPS_PAYROLLTXMOD, Kind::Transaction, true},
            {OE_ID_HALVPS_COINFOMOD, Kind::Company, false},
        };
        for (const auto& [element, kind, known] : order) TakeAll(data, element, kind, known, judge);
        if (m_withdrawals && PaysTaxes()) CheckDisburseAdvices(static_cast<OEPayrollRq&>(data), *m_account, judge);
        for (const OEContent::Child& child : data.GetContent().children) {
            if (child.object->GetType() != OE_ID_HALVPS_PAYROLLRUN) continue;
            judge.LookAtDeposits(*child.object, m_signedOn);
            TakeAll(*child.object, OE_ID_HALVPS_PAYCHK, Kind::Paycheck, false, judge);
            GiveDates(static_cast<OEPayrollRun&>(*child.object));
            TakeAll(*child.object, OE_ID_HALVPS_PAYCHKMOD, Kind::Paycheck, true, judge);
        }
        for (const Kind kind : {Kind::Person, Kind::Item, Kind::Transaction, Kind::Paycheck}) TakeDeletions(data, kind);
        if (m_withdrawals) m_withdrawals->Book();
        if (!taxStart) return;
        CheckFirstUploadAdvices(static_cast<OEPayrollRq&>(data), *m_account, judge);
        // A repetition does not move the start.
        if (m_account->GetMode(taxServiceMode).mode != OEModeActive || m_account->TaxServiceStart().IsEmpty())
            m_account->StartTaxService(*taxStart);
        m_account->SetMode(directDepositMode, OEModeActive);
    }

    // Returns the day on which the tax service starts if this is a company's first upload. What marks it as one is
    // removed: stored with the company, it would become part of every later change of the company's data.
    std::optional<OEPayrollDateTime> TakeTaxStart(OEPayrollRq& upload) {
        OECompanyInfoMod* const company = upload.GetCompanyInfoMod();
        if (!company || ValueOf(*company, OE_ID_HALVPS_TAXREADY) != "Y") return std::nullopt;
        if (!m_signedOn) throw Refusal(Code::BadSignOn, "A first upload needs the PIN.", "Send again and enter it.");
        if (m_account->Lacks(taxServiceMode))
            throw Refusal(Code::General, "The company has not applied for the tax service.", "Sign up for it first.");
        if (DayOf(*company, OE_ID_HALVPS_DTFILEQTRSTART).empty())
            throw Refusal(Code::BadDate, "The first upload has no start date.", advice::programFault);
        const OEPayrollDateTime start = company->GetFileQuarterStartDate();
        DropValues(*company, {OE_ID_HALVPS_TAXREADY, OE_ID_HALVPS_DTFILEQTRSTART});
        return start;
    }

    // True unless the status says otherwise. Companies with direct deposit only send no taxes.
    bool PaysTaxes() {
        const auto [mode, changed] = m_account->GetMode(taxServiceMode);
        return changed == 0 || mode == OEModeActive;
    }

    // A modified paycheck without a date gets the date of its run.
    static void GiveDates(OEPayrollRun& run) {
        for (std::uint32_t i = 0; i < run.GetNumPayCheckMod(); ++i) {
            OEPayCheckMod& changed = *run.GetPayCheckMod(i);
            if (!changed.ValidateTag(OE_ID_HALVPS_DTTX)) changed.SetDateTx(run.GetDatePayChecks());
        }
    }

    void TakeAll(OEDataObj& parent, OETagID element, Kind kind, bool known, Judge& judge) {
        for (const OEContent::Child& child : parent.GetContent().children)
            if (child.object->GetType() == element) TakeRecord(*child.object, kind, known, judge);
    }

    void TakeRecord(OEDataObj& record, Kind kind, bool known, Judge& judge) {
        // A company with direct deposit only sends its other transactions as empty records.
        if (!record.AnyValidPresent()) return;
        KeptRecord kept{
            .kind = kind, .id = IdOf(record, kind), .uniqueId = std::string(ValueOf(record, OE_ID_HALVPS_VXUNIQUEID))};
        if (IsProtected(kept)) return;
        auto before = known ? BeforeModification(kept, record) : Before(kept, record);
        // Unauthenticated data must not become part of a signed-on record, nor count as withdrawn.
        if (m_signedOn && before && before->withoutPin && (kind == Kind::Company || IsWhole(kind, record)))
            before.reset();
        kept.withoutPin = before ? before->withoutPin : !m_signedOn;
        if (known && !before && !IsWhole(kind, record) && IsJudged()) {
            throw Refusal(Code::UnknownRecord,
                          Named(kind, record) + " was sent as a change, but the payroll service has no such record.",
                          "Edit and save that record so that it is sent whole, then send again.");
        }
        const bool counts = kind == Kind::Paycheck && m_withdrawals;
        bool depositsMayLack = before && !IsWhole(kind, record);
        std::optional<Withdrawals::Dues> withdrawn;
        if (before) {
            const std::unique_ptr<OEDataObj> held = ReadKept(*before);
            // A void gives back the taxes that were withdrawn, also after the end of the tax service.
            const bool creditsTaxes =
                ValueOf(record, OE_ID_HALVPS_VOID) == "Y" && m_account->WereTaxesWithdrawn(before->uniqueId);
            if (counts) withdrawn = m_withdrawals->DuesOf(*held, judge, creditsTaxes);
            if (!before->uniqueId.empty()) { // the first one stays
                kept.uniqueId = before->uniqueId;
                DropValues(record, {OE_ID_HALVPS_VXUNIQUEID});
            }
            if (m_isFirstUpload && kind == Kind::Paycheck) DemandSameVoid(record, *held);
            if (kind == Kind::Paycheck && IsJudged()) {
                if (judge.IsWholeWithoutDeposits(record)) DropLists(*held);
                // The stored one may have arrived while the company had no direct deposit.
                depositsMayLack |= judge.LacksDeposits(record) && judge.LacksDeposits(*held);
            }
            KeepRest(kind, record, *held, m_usageData);
        }
        if (IsJudged()) judge.Look(kind, record, depositsMayLack);
        if (counts) m_withdrawals->Add(record, kept.uniqueId, judge, withdrawn);
        kept.text = WriteRecord(record, kind);
        m_account->Hold(kept);
        if (m_signedOn) m_account->OwnItemsOf(kept);
    }

    // Another copy of the company file has made the void, which has perhaps stopped a deposit. The taxes of the first
    // upload would include the paycheck.
    static void DemandSameVoid(const OEDataObj& paycheck, const OEDataObj& held) {
        if (ValueOf(held, OE_ID_HALVPS_VOID) != "Y" || ValueOf(paycheck, OE_ID_HALVPS_VOID) == "Y") return;
        const std::string name = Named(Kind::Paycheck, paycheck) + " of " + DayOf(paycheck, OE_ID_HALVPS_DTTX);
        throw Refusal(Code::General, name + " is void at the payroll service, but not in your company file.",
                      "Void it there too, then send again.");
    }

    // The company assumes that the service has every ID below the next one, so a new record can arrive as a
    // modification.
    static bool IsWhole(Kind kind, const OEDataObj& record) {
        constexpr std::array always{OE_ID_HALVPS_INACTIVE, OE_ID_HALVPS_PITEMNAME, OE_ID_HALVPS_AMT, OE_ID_HALVPS_AMT};
        return kind != Kind::Company && record.ValidateTag(always[static_cast<std::size_t>(kind)]);
    }

    // A restricted request skips company data and every record that a signed-on request or the service has written.
    bool IsProtected(const KeptRecord& record) {
        if (!m_restricted) return false;
        const auto needsPin = [&](std::optional<std::int64_t> id) {
            const auto held = id ? m_account->Find(record.kind, *id) : std::nullopt;
            return held && !held->withoutPin;
        };
        return record.kind == Kind::Company || needsPin(record.id) ||
               needsPin(m_account->FindUnique(record.kind, record.uniqueId));
    }

    // A next ID never decreases, so one record far beyond it would exhaust the IDs.
    void SetIdLimits() {
        for (std::size_t i = 0; i < kinds.size(); ++i)
            m_idLimits[i] = m_account->NextId(static_cast<Kind>(i)) + kinds[i].margin;
    }

    std::int64_t IdOf(const OEDataObj& record, Kind kind) {
        if (kind == Kind::Company) return 0;
        const auto id = NumberOf(record, Of(kind).id);
        if (!id || *id < 1 || *id > Of(kind).highest)
            throw Refusal(Code::General, Named(kind, record) + " has no valid ID.", advice::programFault);
        // Each record raises the limit by one, so an upload can be of any size. Requests without a PIN can never use up
        // the upper half of the IDs.
        const bool tooFar = *id > m_idLimits[static_cast<std::size_t>(kind)]++;
        if (tooFar || (!m_signedOn && *id > Of(kind).highest / 2 && *id >= m_account->NextId(kind))) {
            throw Refusal(Code::General, Named(kind, record) + " has an ID far beyond those of this account.",
                          "Check that this is the right company file, or contact payroll support.");
        }
        return *id;
    }

    // A modification is found by its ID alone: a file that got the record by download has its own unique ID for it.
    std::optional<KeptRecord> BeforeModification(const KeptRecord& record, const OEDataObj& sent) {
        const auto held = m_account->Find(record.kind, record.id);
        return held && !held->deleted && !(m_signedOn && held->withoutPin) ? held : Before(record, sent);
    }

    // Whether a first upload brings the paycheck back that the company has downloaded. Its copy has a unique ID of its
    // own, and is sent like a new paycheck. The company may have changed its date while it had no service.
    bool IsSentBack(const KeptRecord& held, const OEDataObj& sent) const {
        if (!m_isFirstUpload || held.kind != Kind::Paycheck) return false;
        const std::unique_ptr<OEDataObj> paycheck = ReadKept(held);
        const auto isSameDay = [&](OETagID date) {
            return !DayOf(sent, date).empty() && DayOf(*paycheck, date) == DayOf(sent, date);
        };
        return (isSameDay(OE_ID_HALVPS_DTTX) || isSameDay(OE_ID_HALVPS_DTPAYPDEND)) &&
               NumberOf(*paycheck, OE_ID_HALVPS_EMPID) == NumberOf(sent, OE_ID_HALVPS_EMPID);
    }

    // Returns the stored version of the record. If the company has changed its ID, the old ID is removed.
    std::optional<KeptRecord> Before(const KeptRecord& record, const OEDataObj& sent) {
        auto held = m_account->Find(record.kind, record.id);
        if (held && held->deleted) held.reset();
        if (held && !record.uniqueId.empty() && held->uniqueId != record.uniqueId && !IsSentBack(*held, sent)) {
            if (!m_signedOn || !held->withoutPin) {
                throw Refusal(Code::General,
                              Named(record.kind, sent) + " has the ID of a different record at the payroll service.",
                              advice::wrongFile);
            }
            held.reset(); // a request without a PIN cannot take an ID away from the company
        }
        const auto number = m_account->FindUnique(record.kind, record.uniqueId);
        if (!number || *number == record.id) return held;
        held = m_account->Find(record.kind, *number);
        m_account->Renumber(record.kind, *number, record.id);
        return held;
    }

    void TakeDeletions(const OEDataObj& data, Kind kind) {
        for (const OEValue value : data.GetContent().values) {
            if (value.tag != Of(kind).deletedId) continue;
            const std::string text(value.text);
            if (text == ofx::NoValue) continue;
            const std::int64_t id = std::strtoll(text.c_str(), nullptr, 10);
            const auto held = m_account->Find(kind, id);
            if (!held || held->deleted || IsProtected(*held)) continue;
            m_account->Hold({.kind = kind,
                             .id = id,
                             .uniqueId = held->uniqueId,
                             .deleted = true,
                             .withoutPin = !m_signedOn && held->withoutPin});
        }
    }

    Exchange& m_service;
    Fault m_fault;
    const WebRequest& m_web;
    std::array<std::int64_t, kinds.size()> m_idLimits{}; // the highest ID that the next record of each kind may have
    std::string m_userId;
    std::string m_outcome = "good";
    std::unique_ptr<Account> m_account;
    std::optional<Withdrawals> m_withdrawals; // none when nothing may be paid
    bool m_signedOn = false;                  // with its PIN
    bool m_restricted = false;                // without a PIN, for an account with direct deposit or the tax service
    bool m_usageData = false; // without a PIN, and not the cloud copies of the sync without direct deposit
    bool m_withoutDeposits = false;
    bool m_isFirstUpload = false;
};

namespace {

Pass PassOf(const OEBuffer& text) {
    return text.View().find("<PAYROLLTRNRQ>") == std::string_view::npos ? Pass::Update : Pass::Data;
}

std::string Written(OEFileRs& reply, Fault fault) {
    reply.SetHeader("OFXHEADER", "100");
    reply.SetHeader("DATA", OEFile::DefaultData);
    reply.SetHeader("VERSION", "102");
    constexpr std::uint32_t firstSize = 1u << 16;
    OEBuffer text(firstSize, bufferStep);
    if (OEPayrollBuilder().Build(&reply, &text) != OEBuildGood) throw std::runtime_error("The reply can't be written.");
    std::string written(text.View());
    if (fault == Fault::Several) written += written.substr(written.find('<'));
    return written;
}

WebReply::Delivery DeliveryOf(Fault fault) {
    if (fault == Fault::Cut) return WebReply::Delivery::Cut;
    return fault == Fault::Endless ? WebReply::Delivery::Endless : WebReply::Delivery::Whole;
}

void LogRequest(const Exchange& service, const std::string& who, Pass pass, const std::string& outcome) {
    service.Log(who, pass == Pass::Data ? "payroll data" : "update", outcome);
}

} // namespace

void Exchange::Log(const std::string& userId, std::string_view request, const std::string& outcome) const {
    const std::time_t now = std::time(nullptr) + clockAhead;
    char time[32];
    std::strftime(time, sizeof time, "%F %T", std::localtime(&now));
    std::ofstream(std::filesystem::path(m_folder) / "service.log", std::ios::app)
        << time << ' ' << (userId.empty() ? "-" : userId) << ' ' << request << ": " << outcome << '\n';
}

bool Exchange::IsSignedIn(const WebRequest& request) const {
    return !m_authorization.empty() && request.authorization.size() == m_authorization.size() &&
           CRYPTO_memcmp(request.authorization.data(), m_authorization.data(), m_authorization.size()) == 0;
}

WebReply Exchange::Respond(const WebRequest& web) {
    const std::lock_guard lock(m_mutex);
    const std::unique_ptr<OEBuffer> text = TextOf(web);
    const Pass pass = text ? PassOf(*text) : Pass::Any;
    const Fault fault = text ? faults.Next(pass) : Fault::None;
    if (fault == Fault::Silence) return {.delivery = WebReply::Delivery::Silence};
    if (fault == Fault::Gateway) return Refused(WebUnavailable, gatewayFailed);
    if (fault == Fault::GatewayClient) return Refused(WebForbidden, clientRefused);
    if (fault == Fault::GatewayDown) return Refused(WebBadGateway, nullptr);

    OEFileRq request;
    const OEParseStatus parsed = text ? OESimpleParser().Parse(text.get(), &request) : OEParseNoOfx;
    if ((parsed != OEParseGood && parsed != OEParseUnknownSkipped) || request.GetNumberOfRequest() != 1) {
        LogRequest(*this, "", pass, "not a readable request");
        return Refused(WebBadRequest, requestUnreadable);
    }
    RequestHandler handler(*this, fault, web);
    try {
        OEFileRs reply;
        handler.Respond(request, reply);
        LogRequest(*this, handler.Who(), pass, handler.Outcome());
        return {.headers = {{compressionHeader, "2"}}, .body = Written(reply, fault), .delivery = DeliveryOf(fault)};
    } catch (const std::exception& error) {
        LogRequest(*this, handler.Who(), pass, error.what());
        return Refused(WebServerError, nullptr);
    }
}
