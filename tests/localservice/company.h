#pragma once
// A company as the local service sees it: requests made from the exchange's objects, and the replies to them.
#include "app/host/localservice.h"
#include "app/host/staff.h"
#include "host/ofxmodel/ofxmodel.h"
#include "host/windows/http.h"
#include "tests/ofxmodel/sample.h"

#include <gtest/gtest.h>
#include <unistd.h>
#include <zlib.h>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

using host::LocalService;
using host::ServiceHoldings;

// A temporary folder, removed at the end of the test.
class ServiceFolder {
public:
    ServiceFolder() {
        std::string name = (std::filesystem::temp_directory_path() / "service-XXXXXX").string();
        path = mkdtemp(name.data());
    }
    ~ServiceFolder() { std::filesystem::remove_all(path); }
    std::string path;
};

struct Reply {
    HttpReply web;
    OEParseStatus parsed = OEParseNoOfx;
    std::unique_ptr<OEFileRs> file = std::make_unique<OEFileRs>();

    const OEStatus& SignOn() const { return *file->GetResponse(0)->GetMessageSet(0)->GetSignOnRs()->GetStatus(); }
    const OEMessageSetRs* Payroll() const {
        return file->GetResponse(0)->GetNumMessageSet() > 1 ? file->GetResponse(0)->GetMessageSet(1) : nullptr;
    }
    const OEPayrollUpdateRs& Update() const { return *Payroll()->GetSync(0); }
    const OEStatus& Data() const { return *Update().GetTrans(0)->GetStatus(); }
    std::string Token() const { return Update().GetToken().GetText(); }
};

class Company {
public:
    explicit Company(const LocalService& service, std::string id = "300400500")
        : userId(std::move(id)), m_service(service) {}

    std::string userId;
    std::string pin = "pin4711x";
    std::string token = "^@~*";
    std::string headers; // whole lines
    bool packs = false;
    bool signsOnline = false; // "Payroll" in the sign-on: a company without direct deposit

    Reply Update() {
        Reply reply = Send(*File(nullptr));
        if (reply.parsed == OEParseGood && reply.Payroll()) token = reply.Token();
        return reply;
    }
    // Takes ownership of the data. The new token is kept only if the data was accepted.
    Reply SendData(OEPayrollRq* data) {
        Reply reply = Send(*File(data));
        if (reply.parsed == OEParseGood && reply.Payroll() && reply.Data().GetSeverity() == OESeverityInfo)
            token = reply.Token();
        return reply;
    }

    static constexpr std::uint32_t patience = 120000; // milliseconds; enough on a busy machine

    // Compresses the request if the previous reply asked for that.
    Reply Send(OEFileRq& request, std::uint32_t idleLimit = patience) {
        OEBuffer text;
        OEPayrollBuilder().Build(&request, &text);
        text.RemoveFront(static_cast<std::uint32_t>(text.View().find('<')));
        Reply reply;
        reply.web = HttpClient::Send(
            {.method = "POST",
             .url = m_service.Address(),
             .headers = (packs ? "Halvern-VOZ-Compression: 2\r\n" : "") + headers,
             .body = packs ? Packed(text.View()) : std::string(text.View()),
             .idleLimit = idleLimit,
             .replyLimit = 16u << 20});
        packs = reply.web.Header("Halvern-VOZ-Compression").has_value();
        OEBuffer response;
        response.Append(reply.web.body.data(), static_cast<std::uint32_t>(reply.web.body.size()));
        if (reply.web.failure == HttpReplied && reply.web.status == 200)
            reply.parsed = OESimpleParser().Parse(&response, reply.file.get());
        return reply;
    }

    // Without data it asks for the update.
    std::unique_ptr<OEFileRq> File(OEPayrollRq* data) const {
        std::unique_ptr<OEFileRq> file = sample::File(data ? data : new OEPayrollRq);
        OERequest& request = *file->GetRequest(0);
        auto& signOn = *static_cast<OESignOnRq*>(request.GetMessageSet(0)->GetSignOnRq());
        signOn.SetUserId(userId);
        signOn.SetUserPass(pin);
        if (signsOnline) signOn.SetOAuth2("Payroll");
        auto& sync = *static_cast<OESyncRq*>(request.GetMessageSet(1)->GetSync(0));
        sync.SetToken(token);
        sync.SetRejectIfMissing(data != nullptr);
        if (data) return file;
        auto* const update = new OESyncRq;
        update->SetType(OE_ID_HALVPS_PAYROLLUPDATERQ);
        update->SetToken(token);
        update->SetRejectIfMissing(false);
        delete request.GetMessageSet(1)->DisconnectSync(0);
        request.GetMessageSet(1)->AppendSync(update);
        return file;
    }

private:
    static std::string Packed(std::string_view text) {
        uLongf size = compressBound(text.size());
        std::string packed(size, '\0');
        EXPECT_EQ(compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(text.data()),
                           text.size()),
                  Z_OK);
        packed.resize(size);
        return packed;
    }

    const LocalService& m_service;
};

// Payroll items as paychecks of the sample name them: an hourly wage, a deduction, taxes, and a tax of the company.
inline OEPayrollItem* Item(const std::string& id) {
    auto* const item = new OEPayrollItem;
    item->SetPayrollItemID(id);
    item->SetPayrollItemName("Item " + id);
    item->SetVXUniqueID("item-" + id);
    item->SetIsEmployeePayrollItem(id != "16");
    if (id == "1") {
        auto* const hourly = new OEHourlyItem;
        hourly->SetExpenseAccount("Wages");
        item->SetHourlyItem(hourly);
    } else if (id == "7") {
        auto* const deduction = new OEDeductionItem;
        deduction->SetDefaultLimit(sample::Dollars(0));
        deduction->SetDefaultRate(sample::Dollars(0));
        deduction->SetLiabilityAccount("Liabilities");
        deduction->SetLiabilityAgency("Pension Fund");
        deduction->SetTaxFormLine(0);
        item->SetDeductionItem(deduction);
    } else {
        item->SetTaxItem(new OETaxItem);
    }
    return item;
}

inline OEEmployee* Person(std::int32_t id) {
    OEEmployee* const person = sample::Employee(id);
    OEEmployeeFit& federal = *person->GetEmployeeTaxInfo()->GetEmployeeFit();
    federal.SetDependentClaimAmount(sample::Dollars(0));
    federal.SetOtherIncome(sample::Dollars(0));
    federal.SetDeductionAmount(sample::Dollars(0));
    federal.SetIsInMultipleJobAtSameTime(false);
    federal.SetFederalW4FilingYear(2);
    person->GetEmployeeTaxInfo()->GetEmployeeSit()->SetExtraWithhold(sample::Dollars(0));
    return person;
}

// Two lines of 1,000.00, a deduction of 50.00, five taxes of 76.50, and 500.00 of it deposited: 1,067.50 by check.
constexpr std::int64_t netPay = 106750;
constexpr std::int64_t deposited = 50000;

template <class Form = OEPayCheck>
Form* Paycheck(std::int32_t id, std::int32_t person) {
    auto* const check = new Form;
    const std::unique_ptr<OEPayCheck> whole(sample::PayCheck(id));
    std::swap(check->GetContent(), whole->GetContent());
    check->SetEmployeeID(std::to_string(person));
    check->SetAmount(sample::Dollars(netPay));
    check->AppendDirectDepositLine(sample::PayLine<OEDirectDepositLine>("20", -deposited));
    return check;
}

inline OEDirectDepositAdvice* Advice(std::int32_t deposits) {
    auto* const advice = new OEDirectDepositAdvice;
    for (std::int32_t i = 0; i < deposits; ++i) {
        auto* const deposit = new OEDirectDeposit;
        deposit->SetEmployeeID("1");
        deposit->SetAmount(sample::Dollars(-deposited));
        auto* const bank = new OEBankAccount(OE_ID_BANKACCTTO);
        bank->SetBankID("011000015");
        bank->SetAccountID("4711");
        deposit->SetBankAccountTo(bank);
        advice->AppendDirectDeposit(deposit);
    }
    advice->SetDirectDepositAmount(sample::Dollars(-deposited * deposits));
    return advice;
}

// A first send: so many people, the items, and one paycheck for each.
inline OEPayrollRq* Payroll(std::int32_t people) {
    auto* const data = new OEPayrollRq;
    for (const char* const id : {"1", "7", "11", "12", "13", "14", "15", "16"}) data->AppendPayrollItem(Item(id));
    auto* const run = new OEPayrollRun;
    run->SetDatePayChecks(sample::Day(30));
    for (std::int32_t id = 1; id <= people; ++id) {
        data->AppendEmployee(Person(id));
        run->AppendPayCheck(Paycheck(id, id));
    }
    run->SetDirectDepositAdvice(Advice(people));
    data->AppendPayrollRun(run);
    return data;
}

// Returns the user ID that the service gives.
inline std::string Enrol(const LocalService& service, const char* employerId, const char* pin = "pin4711x",
                         const std::string& knownUserId = "^@~*") {
    Company fresh(service, knownUserId);
    fresh.pin = pin;
    const std::unique_ptr<OEFileRq> file = fresh.File(nullptr);
    OEMessageSetRq& set = *file->GetRequest(0)->GetMessageSet(1);
    delete set.DisconnectSync(0);
    auto* const enrolment = new OETransRq(OE_ID_HALVPS_PAYROLLENROLLTRNRQ);
    enrolment->SetTransUserID("one");
    auto* const wish = new OEPayrollEnrollRq;
    wish->SetDirectDeposit(true);
    wish->SetTaxService(false);
    auto* const info = new OECompanyInfo;
    info->SetLegalName("Bakery & Sons");
    if (employerId) info->SetFein(employerId);
    wish->SetCompanyInfo(info);
    enrolment->SetActualTransaction(wish);
    set.AppendTrans(enrolment);
    const Reply reply = fresh.Send(*file);
    if (!reply.Payroll()) throw std::runtime_error("The sign-on was refused.");
    const OETransRs& response = *reply.Payroll()->GetTrans(0);
    EXPECT_EQ(response.GetTransUserID(), "one");
    EXPECT_EQ(response.GetStatus()->GetSeverity(), OESeverityInfo);
    return static_cast<OEPayrollEnrollRs*>(response.GetActualResponse())->GetUserID().GetText();
}
