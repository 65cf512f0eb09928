#pragma once
// The fixture of the e-file tests: the garage with e-pay rules and a form, and a scripted engine.
#include "efile/efpaudittrail.h"
#include "efile/efpcommunicationmanager.h"
#include "efile/efppaymentandfiling.h"
#include "efile/efpsynchrequest.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/inifile.h"
#include "host/hostbase/product.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/epayrules.h"
#include "host/postings/liability.h"
#include "host/storehost/refuse.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <string>
#include <vector>

// Takes each submission once and returns all its responses above the request's token. Tokens count from 1.
class ScriptedEngine : public EfeEngine {
public:
    using Response = IEFPTransactionResponseAdapter;
    static constexpr std::int32_t firstFilingId = 98765;

    HRESULT Exchange(const EfeRequest& request, IEFPTransactionResponseListAdapter& out) override {
        ++calls;
        Record(request);
        if (unreachable) return E_FAIL;
        if (request.signIn && onSignIn) onSignIn(*request.signIn);
        if (refuses) return out.SetHResult(E_ABORT), S_OK;
        const std::int32_t own = request.type == EfeSynchronize || ignoresRequest ? 0 : Take(request);
        if (losesReply) return EfeOutcomeUnknown;
        for (const Response& response : responses) {
            if (response.efeToken <= request.token && response.efeToken != own) continue;
            if (response.efeToken == garbledToken) out.AddUnreadable();
            else out.Add(response);
        }
        return S_OK;
    }
    bool UsesStoredSignIns() const override { return onSignIn != nullptr; }

    // Adds a later response to the submission that the response with that token belongs to.
    Response& Follow(std::size_t earlierToken, const char* status) {
        const Response earlier = responses.at(earlierToken - 1);
        Response& response = Add(earlier.type, earlier.clientFilingId, status);
        response.efeFilingId = earlier.efeFilingId;
        return response;
    }
    Response& Add(std::int32_t type, const Util::TString& clientFilingId, const char* status) {
        Response& response = responses.emplace_back();
        response.type = type;
        response.clientFilingId = clientFilingId;
        response.efeToken = static_cast<std::int32_t>(responses.size());
        response.status = status;
        response.serverTime = 1'700'000'000 + static_cast<std::uint32_t>(responses.size());
        return response;
    }

    bool unreachable = false, refuses = false, ignoresRequest = false, losesReply = false;
    std::int32_t garbledToken = 0;
    std::function<void(EfeSignIn&)> onSignIn;

    std::vector<Response> responses;
    std::int32_t calls = 0, taken = 0;
    // The last request.
    IEFPServiceCredentialsAdapter service;
    IEFPPaymentAdapter payment;
    IEFPFilingAdapter filing;
    std::int32_t token = 0;
    bool silent = false;

private:
    void Record(const EfeRequest& request) {
        service = *request.service;
        if (request.payment) payment = *request.payment;
        if (request.filing) filing = *request.filing;
        token = request.token;
        silent = request.silent;
    }
    // Returns the token of the submission's latest response.
    std::int32_t Take(const EfeRequest& request) {
        const Util::TString id = request.payment ? payment.transactionNumber : filing.clientFilingId;
        const auto known = std::find_if(responses.rbegin(), responses.rend(), [&](const Response& response) {
            return response.type == request.type && response.clientFilingId == id;
        });
        if (known != responses.rend()) return known->efeToken;
        Add(request.type, id, "EFESubmit").efeFilingId = firstFilingId + taken++;
        return responses.back().efeToken;
    }
};

class EFileTest : public GarageTest {
public:
    using Texts = std::vector<std::string>;

    EFileTest() {
        StopClockAt({7, 10, 2024});
        SetServiceKey("4000123412341234");
        SetEfeEngine(m_engine);
        SetFilingRulesSource(Rules);
        VXPayrollTaxFormTemplate formTemplate;
        formTemplate.SetFormTemplateRulesId("US-941");
        EXPECT_EQ(VXBusinessObjectFactory::GetVXPayrollTaxFormTemplateBusinessObject().Save(formTemplate), S_OK);

        upcoming.jurisdiction = "US";
        upcoming.periodStart = start;
        upcoming.periodEnd = end;
        upcoming.wageBases[Item(FederalWithholding).GetRecNum()] = BalFromCents(9000'00);
        upcoming.submitMethods[EPaySubmitMethod].key = "federal-pay";
        upcoming.submitMethods[EPaySubmitMethod].activeReasons = {{"Penalty", "d"}, {"Deposit", "D"}};
    }

    static FilingRules Rules() {
        FilingRules rules;
        IRulesFormTemplateAdapter& form = rules.forms.emplace().templates["941"];
        form.rulesId = "US-941";
        form.agencyId = "FED";
        form.description = "Quarterly return";
        form.frequencyName = "Quarterly";
        form.submitMethods[EFileSubmitMethod].key = "federal-file";
        rules.agencies.emplace().agencies["FED"].text1 = "Federal agency";
        return rules;
    }
    static CCPayItem Item(std::int16_t special) { return CCPayItem().FindSpecialPayItem(special); }
    static CAccnt Bank() {
        CAccnt bank;
        EXPECT_TRUE(bank.StringToItem("Checking"));
        return bank;
    }

    // Stores a check over 1,250.00 as a host does before it submits one.
    std::uint32_t NewCheck(const std::function<void(CLiabilityCheck&)>& change = {}) {
        const auto check = Check(0);
        check->SetDate({7, 15, 2024});
        check->SetAccount(Bank());
        check->SetAmount(BalFromCents(-1250'00));
        check->SetMemo("Q2 deposit");
        check->SetEPayRules(EPayRules::Add("Federal 941", {"US-941-PAYMENT", "second", ""}));
        check->SetEPayAmount(BalFromCents(1250'00));
        check->SetEPayOtherAmount(BalFromCents(5'00));
        check->SetPaymentReasonCode("D");
        check->SetEfpServerId(EFP::NewFilingId().value());
        check->SetEPayStatus("VXSent");
        AddLine(*check, Item(FederalWithholding), 1000'00);
        AddLine(*check, Item(MedicareEmployee), 250'00);
        if (change) change(*check);
        EXPECT_EQ(check->Save(), 0);
        return check->GetRecNum();
    }
    static std::unique_ptr<CLiabilityCheck> Check(std::uint32_t record) {
        std::unique_ptr<CLiabilityCheck> check;
        CLiabilityCheck::Create(record, nullptr, check);
        return check;
    }
    static std::string StatusOf(std::uint32_t record) {
        const auto check = Check(record);
        return check ? check->GetEPayStatus().str() : "deleted";
    }
    static std::vector<VXPayrollTaxForm> Forms() {
        std::vector<VXPayrollTaxForm> forms;
        EXPECT_EQ(VXBusinessObjectFactory::GetVXPayrollTaxFormBusinessObject().List(forms), S_OK);
        return forms;
    }
    static Texts FormStatuses() {
        Texts statuses;
        for (const VXPayrollTaxForm& form : Forms()) statuses.push_back(form.GetEfpFilingStatus().str());
        return statuses;
    }
    // Each entry as its status, followed by its acknowledgement number or error code.
    static Texts Trail(std::uint32_t record,
                       LiabilityPayment::EFPHistoryType type = LiabilityPayment::EFPHistoryPayment) {
        Texts entries;
        for (const auto& entry : EFP::EFPAuditTrail().GetAuditTrail(type, record))
            entries.push_back((entry.status + entry.agencyAckNumber + entry.errorCode).str());
        return entries;
    }
    static std::uint32_t Token() { return GetPPayrollDynPrefs()->GetFPLastToken(); }
    static void SetDebug(const char* key, const char* value) {
        EXPECT_TRUE(_UtilWritePrivateProfileString("debugging", key, value, GetVXDebugIniFileName().c_str(), "", 0));
    }

    HRESULT Pay(std::uint32_t check) { return EFP::EFPPayment(check, &upcoming, false).Submit(); }
    EFP::EFPFiling Filing(const char* formId = "941") const { return {"first", formId, start, end, "second", 7}; }
    EFP::EFPPaymentAndFiling Combined(std::uint32_t check, const char* formId = "941") const {
        return {check, "first", formId, start, end, "second", 7, &upcoming};
    }
    static HRESULT Sync() { return EFP::EFPSynchRequest().Submit(); }
    static void HandleUnanswered() {
        EFP::EFPCommunicationManager::GetEFPCommunicationManager()->HandleLimboTransactions();
    }

private:
    static void AddLine(CLiabilityCheck& check, const CCPayItem& item, std::int64_t cents) {
        LineRecord& line = check.GetTEditHandle()->GetTrans()->AddTarget().Fields();
        line.payItem = static_cast<std::uint32_t>(item.GetRecNum());
        line.hasPayItem = 1;
        line.account = item.Fields().liabilityAccount;
        line.amount = BalFromCents(cents);
    }

    std::shared_ptr<ScriptedEngine> m_engine = std::make_shared<ScriptedEngine>();

public:
    ScriptedEngine& engine = *m_engine;
    const DateType32 start{4, 1, 2024}, end{6, 30, 2024};
    UpcomingPayment upcoming;
};
