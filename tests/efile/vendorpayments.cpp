// Direct deposit to vendors: the handler with a scripted service, then whole sends to the local service.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/example/vendors.h"
#include "app/host/localservice.h"
#include "app/host/sendcenter.h"
#include "efile/vendorpaymenthandler.h"
#include "exchange/olsuimessagehandler.h"
#include "exchange/onlinesendmanager.h"
#include "exchange/psstat.h"
#include "host/bankdetails/vendoraccount.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/query.h"
#include "host/journalengine/faults.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/postings/transaction.h"
#include "host/small/eventbeacon.h"
#include "host/small/remotesession.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wageassets/resources.h"
#include "host/windows/clock.h"
#include "host/windows/http.h"
#include "host/windows/machine.h"
#include "resources/forms.h"
#include "resources/texts/status.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <fstream>
#include <functional>
#include <iterator>

namespace {

using testing::HasSubstr;
using Request = IVendorTransactionProcessorAdapter::Request;

constexpr std::int64_t flourCents = 84'250, insuranceCents = 31'000;

std::unique_ptr<CTransaction> Open(std::uint32_t record) {
    std::unique_ptr<CTransaction> check;
    EXPECT_GE(CTransaction::Create(record, nullptr, check), 0);
    return check;
}

void Change(std::uint32_t record, const std::function<void(CTransaction&)>& change) {
    const auto check = Open(record);
    change(*check);
    EXPECT_EQ(check->Save(), 0);
}

std::int32_t StatusOf(std::uint32_t record) { return Open(record)->GetDirectDepositStatus(); }
std::int32_t MarkOf(std::uint32_t record) { return Open(record)->GetPayrollEverSent(); }

std::vector<host::VendorCheck> FeeChecks() {
    std::vector<host::VendorCheck> checks = host::VendorChecks();
    std::erase_if(checks, [](const auto& check) { return check.status != VendorDepositFeeCheck; });
    return checks;
}

template <class T>
T ItemOf(const FileAndPayList<T>& list, std::int32_t index) {
    T item{};
    EXPECT_EQ(list.Item(index, item), S_OK);
    return item;
}

class VendorTest : public BakeryTest {
public:
    VendorTest() {
        example::GiveServices();
        example::GiveVendorDeposits();
        Write();
    }
    void Write(std::int32_t daysAhead = 14) {
        const auto payments = example::VendorPayments(DateAdd(GetSystemDate(), daysAhead));
        check = host::WriteVendorPayment(payments.at(0));
        bill = host::WriteVendorPayment(payments.at(1));
    }

    std::uint32_t check = 0, bill = 0;
};

class VendorHandler : public VendorTest {
public:
    VendorHandler() {
        response.received = true;
        response.success = 1;
        IVendorTransactionProcessorAdapter::SetScript([this](const Request& request, BillPaymentResponse& out) {
            requests.push_back(request);
            if (meanwhile) meanwhile();
            out = response;
            return S_OK;
        });
    }
    void ReportFee(std::int32_t deposits, std::int64_t taxCents = 0, const char* reference = "F1") {
        response.fees = {};
        response.fees.Add({.amount = BalFromCents(150 * deposits),
                           .type = FileAndPayFeeTypes::PerDeposit,
                           .depositCount = deposits,
                           .date = GetSystemDate(),
                           .reference = reference,
                           .salesTax = BalFromCents(taxCents)});
    }
    HRESULT Send() { return VendorPaymentHandler().SendVendorPaymentsToPSP({}, {check, bill}, fees, tax); }
    HRESULT SendVoids(const VendorPaymentHandler::Records& records) {
        return VendorPaymentHandler().VoidVendorPayments({}, records);
    }
    void ExpectNothingBooked() {
        EXPECT_EQ(host::WaitingVendorPayments().size(), 2u);
        EXPECT_TRUE(FeeChecks().empty());
        EXPECT_TRUE(HeldLocks().empty());
    }

    std::vector<Request> requests;
    BillPaymentResponse response;
    std::function<void()> meanwhile; // runs while the service has the request
    BalType fees = refBalEmptyDollar, tax = refBalEmptyDollar;
};

TEST_F(VendorHandler, SendsEachPaymentToTheAccountThatItWasWrittenFor) {
    const std::int32_t other = StoreVendorAccount({"g2", "Savings", "021000021", "99887766", 2});
    Change(bill, [&](CTransaction& payment) { payment.SetBankAccountId(other); });
    CName insurer = Open(bill)->GetPayee();
    insurer.EditFields().zip = "";
    insurer.EditFields().email = "office@example.com";
    ASSERT_TRUE(insurer.WriteToDisk(WriteChanged));
    ASSERT_EQ(Send(), S_OK);

    const IPaymentInfoAdapter first = ItemOf(requests.at(0).payments, 0), second = ItemOf(requests.at(0).payments, 1);
    EXPECT_EQ(first.transactionGuid, Open(check)->GetDirectDepositGuid().str());
    EXPECT_EQ(first.payee.name + "|" + first.payee.address.city + "|" + first.memo, "Flour & Grain Supply|Troy|");
    EXPECT_EQ(second.payee.email + "|" + second.payee.address.city + "|" + second.memo, "||Policy 4471");
    EXPECT_EQ(std::pair(first.billPayment, second.billPayment), std::pair(0, 1));
    const IBillPaymentSplitAdapter usual = ItemOf(first.splits, 0), savings = ItemOf(second.splits, 0);
    EXPECT_EQ(usual.amount, BalFromCents(flourCents));
    EXPECT_EQ(usual.accountNumber + "|" + savings.accountNumber, "7700112233|99887766");
    EXPECT_EQ(std::pair(usual.checking, savings.checking), std::pair(1, 0));
    EXPECT_TRUE(host::WaitingVendorPayments().empty());
}

TEST_F(VendorHandler, OneIncompletePaymentStopsTheSend) {
    const std::int32_t usual = Open(bill)->GetBankAccountId();
    for (const std::int32_t account : {0, 999}) {
        Change(bill, [&](CTransaction& payment) { payment.SetBankAccountId(account); });
        EXPECT_EQ(Send(), E_FAIL) << account;
    }
    Change(bill, [&](CTransaction& payment) { payment.SetBankAccountId(usual), payment.SetDirectDepositGuid(""); });
    EXPECT_EQ(Send(), E_FAIL);
    EXPECT_TRUE(requests.empty());
    ExpectNothingBooked();
}

TEST_F(VendorHandler, WhatIsNotAcceptedIsNotBooked) {
    const std::pair<std::vector<std::int32_t>, std::uint32_t> cases[] = {
        {{}, 0x80041166}, {{100}, 0x80041166}, {{100, 293, 292}, 0x80041169}, {{292}, 0x80041168}};
    ReportFee(2);
    response.success = 0;
    for (const auto& [codes, result] : cases) {
        response.errors = {};
        for (const std::int32_t code : codes) response.errors.Add({code});
        EXPECT_EQ(static_cast<std::uint32_t>(Send()), result);
    }
    response.received = false;
    EXPECT_EQ(Send(), VendorNoResponse);
    response.received = true;
    host::VoidVendorPayment(check);
    EXPECT_EQ(SendVoids({check}), VendorNotAccepted);
    ExpectNothingBooked();
}

TEST_F(VendorHandler, CallsOnlyHttpsAddresses) {
    SetCatalogue("DirectDeposit", "DDVendorPayUrl", "http://localhost/BillPaymentWebServices");
    EXPECT_EQ(Send(), VendorNoResponse);
    EXPECT_TRUE(requests.empty());
}

TEST_F(VendorHandler, BooksAFeeOnceAndLowersItForVoids) {
    ReportFee(3, 36);
    ASSERT_EQ(Send(), S_OK);
    EXPECT_EQ(std::pair(fees, tax), std::pair(BalFromCents(450), BalFromCents(36)));
    const std::string today = DateToString(GetSystemDate(), FourDigitYear);
    const host::VendorCheck fee = FeeChecks().at(0);
    EXPECT_EQ(fee.payee + "|" + fee.memo, "Halvern Payroll Service|Created by Direct Deposit Service on " + today);
    EXPECT_EQ(Open(fee.record)->GetAmount(), BalFromCents(-486));
    EXPECT_EQ(Open(fee.record)->GetAccount().GetName(), "Checking");
    EXPECT_EQ(Open(fee.record)->GetLine(1)->Fields().memo, "Fee for 3 direct deposit(s) at $1.50 each");
    EXPECT_EQ(Open(fee.record)->GetLine(2)->Fields().memo, "Sales Tax");

    for (const std::uint32_t record : {check, bill}) ASSERT_EQ(host::VoidVendorPayment(record), host::VendorVoid::Done);
    ReportFee(0);
    IFeeTransactionAdapter lost{.fundsNotRecovered = true};
    lost.guids.Add(Open(bill)->GetDirectDepositGuid().str());
    response.fees.Add(lost);
    ASSERT_EQ(SendVoids({check, bill}), S_OK);
    ASSERT_EQ(FeeChecks().size(), 1u);
    EXPECT_EQ(FeeChecks()[0].cents, 0);
    EXPECT_EQ(FeeChecks()[0].memo, "Adjusted for voids, " + fee.memo);
    EXPECT_EQ(Open(fee.record)->GetLine(1)->Fields().memo, "Adjusted for void(s)");
    EXPECT_STREQ(Open(check)->GetMemo(), "Weekly delivery");
    EXPECT_STREQ(Open(bill)->GetMemo(), "VOID: Direct Deposit funds not recovered");
    EXPECT_TRUE(host::WaitingVendorPayments().empty());

    Write();
    ReportFee(2, 0, "F2");
    ASSERT_EQ(Send(), S_OK);
    EXPECT_EQ(FeeChecks().size(), 2u); // the fee of another send
}

TEST_F(VendorHandler, AFailedBookingKeepsNothingOfTheResponse) {
    const std::function<void()> faults[] = {
        [] { Refuse(StoreOperation::Begin); },
        [] { FailQuery(QueryFailure::Fails); },
        [] { RefuseNext("AddLine"); },
        [] { RefuseNext("SetPayee"); },
        [this] { Refuse(StoreOperation::Write, {.table = "trans", .record = bill}); },
        [this] { response.fees.AddUnreadable(), response.fees.Add(ItemOf(response.fees, 0)); },
    };
    for (const auto& fault : faults) {
        SCOPED_TRACE(&fault - faults);
        ReportFee(2);
        meanwhile = fault;
        EXPECT_EQ(Send(), VendorBookingFailed);
        ExpectNothingBooked();
    }
}

TEST_F(VendorHandler, AFeeIsNotLostWhenItsPayeeCannotBeAdded) {
    RunSql("UPDATE name SET name = 'Renamed' WHERE name = 'Halvern Payroll Service'");
    ReportFee(2);
    meanwhile = [] { Refuse(StoreOperation::Write, {.table = "name"}); };
    EXPECT_EQ(Send(), VendorBookingFailed);
    ExpectNothingBooked();
    meanwhile = nullptr;
    EXPECT_EQ(Send(), S_OK);
    EXPECT_EQ(FeeChecks().size(), 1u);
}

TEST_F(VendorHandler, TheUserIsAskedForAMissingAccountWhileOthersCanWrite) {
    GetPPayrollDynPrefs()->SetServiceLiabAccnt(CAccnt(), nullptr);
    desk.OnForm(form::LiabilityAccount::Id, [](FormDriver& form) {
        EXPECT_EQ(CompanyFile::Active()->Depth(), 0);
        EXPECT_TRUE(form.PickRecord(form::LiabilityAccount::Choice, "Checking"));
        form.Press(FormButton::Ok);
    });
    ReportFee(2);
    response.fees.Add(ItemOf(response.fees, 0));
    EXPECT_EQ(Send(), S_OK);
    ASSERT_EQ(FeeChecks().size(), 1u);
    EXPECT_EQ(Open(FeeChecks()[0].record)->GetAccount().GetName(), "Checking");
    EXPECT_TRUE(GetPPayrollDynPrefs()->GetWendraSendCompanyInfo()) << "or the service brings the former one back";
}

TEST_F(VendorHandler, TheUserIsToldOfAFeeThatHasNoAccount) {
    GetPPayrollDynPrefs()->SetServiceLiabAccnt(CAccnt(), nullptr);
    desk.OnForm(form::LiabilityAccount::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    desk.AllowBoxes();
    ReportFee(2, 24);
    EXPECT_EQ(Send(), S_OK);
    EXPECT_THAT(desk.Texts(), testing::ElementsAre(HasSubstr("3.24")));
    EXPECT_TRUE(FeeChecks().empty());
    EXPECT_TRUE(host::WaitingVendorPayments().empty());
}

TEST_F(VendorHandler, AFeeCheckThatCannotBeRewrittenIsNotBookedAgain) {
    ReportFee(2);
    ASSERT_EQ(Send(), S_OK);
    const std::uint32_t fee = FeeChecks().at(0).record;
    host::VoidVendorPayment(check);
    ReportFee(1);
    for (const StoreOperation operation : {StoreOperation::Read, StoreOperation::Write}) {
        Refuse(operation, {.table = "trans", .record = fee});
        EXPECT_EQ(SendVoids({check}), VendorBookingFailed);
        ASSERT_EQ(FeeChecks().size(), 1u);
        EXPECT_EQ(FeeChecks()[0].cents, 300);
        EXPECT_EQ(StatusOf(check), VendorDepositVoidToSend);
    }
}

TEST_F(VendorHandler, AFeeCheckThatTheUserVoidedDoesNotHoldUpVoids) {
    ReportFee(2);
    ASSERT_EQ(Send(), S_OK);
    const std::uint32_t fee = FeeChecks().at(0).record;
    Change(fee, [](CTransaction& feeCheck) { feeCheck.Void(); });
    host::VoidVendorPayment(check);
    ReportFee(1);
    EXPECT_EQ(SendVoids({check}), S_OK);
    EXPECT_EQ(StatusOf(check), VendorDepositSent);
    ASSERT_EQ(FeeChecks().size(), 1u);
    EXPECT_EQ(FeeChecks()[0].cents, 0);
}

TEST_F(VendorHandler, VoidsOfAnotherUserAreNeitherPaidNorLost) {
    host::VoidVendorPayment(check); // after the lists were made
    meanwhile = [this] { host::VoidVendorPayment(bill); };
    ASSERT_EQ(Send(), S_OK);
    EXPECT_EQ(requests.at(0).payments.GetCount(), 1);
    EXPECT_EQ(StatusOf(check), VendorDepositVoidToSend);
    EXPECT_EQ(StatusOf(bill), VendorDepositVoidToSend);

    for (std::int32_t round = 0; round < 2; ++round) EXPECT_EQ(SendVoids({check, bill}), S_OK);
    EXPECT_EQ(requests.size(), 2u); // in the second round the list was outdated
}

TEST_F(VendorHandler, APaymentThatBecameAPaperCheckIsNotAlsoDeposited) {
    Change(check, [](CTransaction& payment) { payment.SetVendorDirectDeposit(false); }); // after the lists were made
    ASSERT_EQ(Send(), S_OK);
    ASSERT_EQ(requests.at(0).payments.GetCount(), 1);
    EXPECT_EQ(ItemOf(requests[0].payments, 0).transactionGuid, Open(bill)->GetDirectDepositGuid().str());
}

TEST_F(VendorHandler, OnlyTheRefusalOfItsFirstPostShowsThatAPaymentNeverArrived) {
    const auto marks = [this] { return std::pair(MarkOf(check), MarkOf(bill)); };
    meanwhile = [&] { EXPECT_EQ(MarkOf(check), SentUnanswered); };
    response.success = 0;
    EXPECT_EQ(Send(), VendorNotAccepted);
    EXPECT_EQ(marks(), std::pair(0, 0));
    response.received = false;
    EXPECT_EQ(VendorPaymentHandler().SendVendorPaymentsToPSP({}, {check}, fees, tax), VendorNoResponse);
    EXPECT_EQ(marks(), std::pair(2, 0));
    response.received = true;
    EXPECT_EQ(Send(), VendorNotAccepted);
    EXPECT_EQ(marks(), std::pair(2, 0));
}

TEST_F(VendorHandler, APaymentThatCannotBeMarkedIsNotPosted) {
    Refuse(StoreOperation::Write, {.table = "trans", .record = bill});
    EXPECT_EQ(Send(), E_FAIL);
    EXPECT_TRUE(requests.empty());
    EXPECT_EQ(MarkOf(check), NeverSent);

    Refuse(StoreOperation::Lock, {.record = check}); // another user has it open
    EXPECT_EQ(VendorPaymentHandler().SendVendorPaymentsToPSP({}, {check}, fees, tax), E_FAIL);
    Refuse(StoreOperation::Lock, {.record = check});
    EXPECT_EQ(Send(), S_OK);
    ASSERT_EQ(requests.size(), 1u);
    EXPECT_EQ(requests[0].payments.GetCount(), 1);
    EXPECT_EQ(StatusOf(check), VendorDepositToSend);
    EXPECT_EQ(StatusOf(bill), VendorDepositSent);
    EXPECT_TRUE(HeldLocks().empty());
}

TEST_F(VendorHandler, ALockedPaymentKeepsWaiting) {
    meanwhile = [this] { Refuse(StoreOperation::Lock, {.record = check}); };
    EXPECT_EQ(Send(), S_OK);
    EXPECT_EQ(StatusOf(check), VendorDepositToSend);
    EXPECT_EQ(StatusOf(bill), VendorDepositSent);
}

// --- with the local service

using Pass = host::LocalService::Pass;
using Status = host::LocalService::Status;

constexpr std::int64_t feePerDeposit = 189; // with sales tax

class VendorSend : public VendorTest {
public:
    const std::string paymentsSent = ResourceText(text::VendorPaymentsSent);

    VendorSend() {
        service.SetPin(userId, pin);
        service.SetServices(userId, Status::Active, Status::Active);
        service.SetVendorDeposits(userId, Status::Active);
        SetCatalogue("DirectDeposit", "DDEmpPayUrl", service.Address());
        SetCatalogue("DirectDeposit", "DDVendorPayUrl", service.Address("/vxdtws/services/BillPaymentWebServices"));
        SetConnected(true);
        SetDownloadResult(0);
        desk.AllowBoxes();
        desk.OnDialog("pin", [this](Values& values) {
            values["pin"] = pin;
            return true;
        });
    }
    // Returns the vendor confirmation report, "" if there is none.
    std::string Send() {
        const auto texts = host::SendPayroll().responses;
        using Text = host::SendReport::Text;
        const auto found = std::ranges::find(texts, Text::VendorConfirmation, &Text::kind);
        return found == texts.end() ? "" : found->detail;
    }
    void ExpectPaid(std::int64_t cents, std::int64_t deposits) {
        const host::VendorHoldings held = service.VendorPayments(userId);
        std::int64_t booked = 0;
        for (const host::VendorCheck& fee : FeeChecks()) booked += fee.cents;
        EXPECT_EQ(held.Paid(), cents);
        EXPECT_EQ(held.Fees(), deposits * feePerDeposit);
        EXPECT_EQ(booked, held.Fees());
        EXPECT_EQ(FeeChecks().size(), held.fees.size());
        EXPECT_TRUE(host::WaitingVendorPayments().empty());
    }

    const std::string userId = example::bakerySubscription.userId;
    std::string pin = "zebra4711";
    host::LocalService service{(Folder() / "service").string()};
};

TEST_F(VendorSend, ReportsThePaymentsAndShowsNoSecret) {
    WriteFile("Components/Payroll/PAYSTAT.DAT", "[PayrollPerformance]\nEnablePerformanceMonitor=1\n");
    service.Misbehave("cut", 1, Pass::Vendors);
    HttpClient::Record(true);
    EXPECT_EQ(Send(), "");
    std::string seen = Send();
    EXPECT_THAT(seen, testing::StartsWith("Actual funds to be withdrawn:\n"
                                          "Direct Deposit service fee              3.78\n"
                                          "Direct Deposit                       1152.50\n"
                                          "                                 -----------\n"
                                          "Total payment                        1156.28\n\n"
                                          "to be withdrawn from Checking.\n\n\n---"));
    EXPECT_THAT(seen, HasSubstr("Old Oak Insurance"));

    std::string posted;
    for (const HttpRequest& request : HttpClient::Sent()) posted += request.body;
    for (const Util::LogLine& line : log.lines) seen += line.text + line.check;
    for (const Box& box : desk.boxes) seen += box.text;
    for (const TrackingLine& line : TrackingLines::All()) seen += line.text;
    for (const std::string& name : {std::string("service.log"), userId + ".vendors"}) {
        std::ifstream file(Folder() / "service" / name, std::ios::binary);
        seen.append(std::istreambuf_iterator<char>(file), {});
    }
    for (const char* const shown : {"noOfUnsentDD4V_Ofx=2", "AddingVendorPaymentsToPSP_Ofx", "vendor payments: good"})
        EXPECT_NE(seen.find(shown), seen.npos) << shown;
    for (const char* const secret : {pin.c_str(), "011000015", "7700112233", "026009593", "5500667788"}) {
        EXPECT_NE(posted.find(secret), posted.npos);
        EXPECT_EQ(seen.find(secret), seen.npos);
    }
}

TEST_F(VendorSend, PaysOnceWhateverHappensToTheResponses) {
    for (const char* const fault : {"wrong-pin", "gateway", "cut", "missing", "no-token", "several", "endless"}) {
        service.Misbehave(fault, 1, Pass::Vendors);
        EXPECT_EQ(Send(), "") << fault;
        EXPECT_EQ(host::WaitingVendorPayments().size(), 2u) << fault;
    }
    EXPECT_THAT(desk.Texts(), testing::Not(testing::Contains(paymentsSent)));
    EXPECT_NE(Send(), "");
    ExpectPaid(flourCents + insuranceCents, 2);
}

TEST_F(VendorSend, APaymentWhoseResponseWasLostIsConfirmedWeeksLater) {
    service.Misbehave("cut", 1, Pass::Vendors);
    Send();
    StopClockAt(DateAdd(GetSystemDate(), 42));
    service.SetClock(Clock::Seconds());
    EXPECT_NE(Send(), "");
    ExpectPaid(flourCents + insuranceCents, 2);
}

// Whoever believes that the payroll still waits pays it in another way as well.
TEST_F(VendorSend, ThePayrollIsSentThoughAVendorPaymentCannotBeBooked) {
    Refuse(StoreOperation::Write, {.table = "trans", .record = bill}, 1, lockHeldElsewhere, /*skip=*/1);
    const host::SendReport report = host::SendPayroll();
    EXPECT_TRUE(report.mustClose);
    EXPECT_EQ(host::WaitingVendorPayments().size(), 2u);
    EXPECT_TRUE(report.sent);
    EXPECT_FALSE(service.Holdings(userId).paychecks.empty());
}

TEST_F(VendorSend, AVoidIsReportedWhateverHoldsBackPayments) {
    const std::function<void(CTransaction&)> obstacles[] = {
        [](CTransaction& payment) { payment.SetBankAccountId(0); },
        [](CTransaction& payment) { payment.SetDate(DateAdd(GetSystemDate(), -30)); },
        [](CTransaction& payment) { payment.SetDate(GetSystemDate()); }, // late, and the user declines
    };
    desk.OnForm(form::PaymentsTooOld::Id, [](FormDriver& form) { form.Press(FormButton::Ok); });
    desk.OnForm(form::LateVendorPayment::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    for (const auto& obstacle : obstacles) {
        SCOPED_TRACE(&obstacle - obstacles);
        EXPECT_NE(Send(), "");
        const std::uint32_t voided = check;
        host::VoidVendorPayment(voided);
        Write();
        Change(bill, obstacle);
        Send();
        const bool paymentFails = &obstacle == obstacles; // the others are not part of the send
        EXPECT_EQ(desk.boxes.back().text == paymentsSent, !paymentFails);
        EXPECT_EQ(StatusOf(voided), VendorDepositSent);
        for (const std::uint32_t waiting : {check, bill}) {
            EXPECT_EQ(StatusOf(waiting), VendorDepositToSend);
            host::VoidVendorPayment(waiting);
        }
        Write();
    }
}

TEST_F(VendorSend, AVoidIsReportedWithoutALatePayrollThatTheUserDeclines) {
    StopClockAt(example::PayDates({}).back());
    service.SetClock(Clock::Seconds());
    for (const std::int32_t question : {form::LatePayroll::Id, form::LateVendorPayment::Id})
        desk.OnForm(question, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    Change(bill, [](CTransaction& payment) { payment.SetDate(GetSystemDate()); });
    for (const std::uint32_t voided : {check, bill}) { // the first time, the other payment is late too
        host::VoidVendorPayment(voided);
        Send();
        EXPECT_EQ(StatusOf(voided), VendorDepositSent);
    }
    EXPECT_TRUE(service.Holdings(userId).paychecks.empty());
    EXPECT_EQ(service.VendorPayments(userId).Paid(), 0);
}

TEST_F(VendorSend, OneQuestionDecidesAboutALatePayrollAndLatePayments) {
    StopClockAt(example::PayDates({}).back());
    service.SetClock(Clock::Seconds());
    for (const std::uint32_t record : {check, bill})
        Change(record, [](CTransaction& payment) { payment.SetDate(GetSystemDate()); });
    std::string answer = "no";
    desk.OnForm(form::LateVendorPayment::Id, [&](FormDriver& form) {
        form.Type(form::LateVendorPayment::Answer, answer);
        form.Press(FormButton::Ok);
    });
    EXPECT_EQ(host::SendPayroll().heldBack, host::HeldBack::TooLate);
    EXPECT_TRUE(service.Holdings(userId).paychecks.empty());
    EXPECT_EQ(service.VendorPayments(userId).Paid(), 0);
    answer = "yes";
    EXPECT_TRUE(host::SendPayroll().sent);
    EXPECT_THAT(desk.forms, testing::ElementsAre(form::LateVendorPayment::Id, form::LateVendorPayment::Id));
    EXPECT_FALSE(service.Holdings(userId).paychecks.empty());
    ExpectPaid(flourCents + insuranceCents, 2);
}

TEST_F(VendorSend, AVoidCancelsAPaymentWhoseResponseWasLost) {
    service.Misbehave("cut", 1, Pass::Vendors);
    Send();
    host::VoidVendorPayment(check);
    Send();
    ExpectPaid(insuranceCents, 1);

    // A restored backup sends the cancelled payment again.
    Change(check, [](CTransaction& payment) { payment.SetDirectDepositStatus(VendorDepositToSend); });
    EXPECT_EQ(Send(), "");
    EXPECT_EQ(service.VendorPayments(userId).Paid(), insuranceCents);
}

TEST_F(VendorSend, AVoidAfterThePayDateRecoversNothing) {
    Send();
    constexpr std::int64_t threeWeeks = 21 * 24 * 3600;
    service.SetClock(Clock::Seconds() + threeWeeks);
    host::VoidVendorPayment(check);
    Send();
    EXPECT_STREQ(Open(check)->GetMemo(), "VOID: Direct Deposit funds not recovered");
    ExpectPaid(flourCents + insuranceCents, 2);
}

TEST_F(VendorSend, NothingIsPaidAfterARefusedSignOnOrWithoutTheService) {
    service.Misbehave("wrong-pin", 1, Pass::Update);
    EXPECT_EQ(Send(), "");
    service.SetVendorDeposits(userId, Status::Terminated);
    EXPECT_EQ(Send(), "");
    EXPECT_THAT(desk.Texts(), testing::Contains(HasSubstr("(292)")));
    EXPECT_TRUE(service.VendorPayments(userId).payments.empty());
}

TEST_F(VendorSend, ASendWithoutWarningsPaysVendorsButAnUpdatePaysNobody) {
    EXPECT_TRUE(host::GetUpdate().updated);
    EXPECT_TRUE(service.VendorPayments(userId).payments.empty());

    COLSUIMessageHandler handler;
    COnlineSendManager manager(&handler, DefaultTransfer);
    manager.AddItemType(COnlineSendManager::PayrollData);
    ASSERT_TRUE(manager.Init(false, false));
    PSStatusLog status;
    manager.GoOnline(status);
    EXPECT_EQ(status.GetVendorErrorCode(), PSStatVendorPaymentsSent);
    ExpectPaid(flourCents + insuranceCents, 2);
}

TEST_F(VendorSend, GoesWithoutALatePayrollThatTheUserDeclines) {
    StopClockAt(example::PayDates({}).back());
    service.SetClock(Clock::Seconds());
    desk.OnForm(form::LatePayroll::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    for (const std::uint32_t record : {check, bill})
        Change(record, [](CTransaction& payment) { payment.SetDate(DateAdd(GetSystemDate(), 14)); });
    const host::SendReport report = host::SendPayroll();
    EXPECT_FALSE(report.sent);
    EXPECT_EQ(report.heldBack, host::HeldBack::TooLate);
    EXPECT_TRUE(service.Holdings(userId).paychecks.empty());
    ExpectPaid(flourCents + insuranceCents, 2);
}

TEST_F(VendorSend, NothingIsPaidAfterACancel) {
    desk.OnChanged([](FormDriver& form) {
        if (HttpClient::Sent().size() == 1 && form.Text(form::ExchangeProgress::Description).starts_with("Applying"))
            form.Press(FormButton::Cancel);
    });
    HttpClient::Record(true);
    EXPECT_EQ(Send(), "");
    EXPECT_TRUE(service.VendorPayments(userId).payments.empty());
}

} // namespace
