#include "app/host/vendorpayments.h"

#include "app/host/failures.h"
#include "app/host/unfinishedstep.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/text.h"
#include "host/hostbase/query.h"
#include "host/hostbase/writelockguard.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/postings/transaction.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "service/fsfeatures.h"

#include <algorithm>

namespace host {
namespace {

[[noreturn]] void FailRead() { throw ReadFailure("The payments to vendors"); }

DQEWrapper VendorDeposits() {
    DQEWrapper query;
    query.SetTrans(RowKind::Checks);
    query.SetTrans(RowKind::BillPaymentChecks);
    query.SetStatement(Col::IsVendorDeposit, SelectOp::Equal, true);
    return query;
}

std::vector<VendorCheck> ChecksWith(std::initializer_list<VendorDepositStatus> statuses) {
    DQEWrapper query = VendorDeposits();
    query.SetSelect(Col::Transaction);
    query.SetSelect(Col::VendorDepositStatus);
    if (!query.DoQuery().Succeeded()) FailRead();
    std::vector<VendorCheck> checks;
    for (bool row = query.First(); row; row = query.Next()) {
        if (std::ranges::count(statuses, query.GetInt(1)) == 0) continue;
        if (const auto check = FindVendorCheck(query.GetTransPtrType(0))) checks.push_back(*check);
    }
    return checks;
}

} // namespace

std::uint32_t WriteVendorPayment(const NewVendorPayment& payment) {
    const CName vendor(payment.vendor);
    const CAccnt charged(payment.account);
    CAccnt bank;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(bank);
    const VendorDirectDepositAccount* const to = vendor.GetDirectDepositAccount();
    if (!to || !bank.IsValid() || !charged.IsValid() || payment.cents <= 0) return 0;

    TransTag check;
    const auto addLine = [&](const CAccnt& account, std::int64_t cents) {
        TargType& line = check.AddTarget();
        line.SetName(vendor);
        line.SetAccount(account);
        line.SetAllAmounts(BalFromCents(cents));
        line.SetStrMemo(payment.memo.c_str());
    };
    addLine(bank, -payment.cents);
    addLine(charged, payment.cents);
    TransRecord& head = check.GetMaster()->Fields();
    head.recordKind = payment.paysBill ? RECKIND_BILLPMTCHECK : RECKIND_CHECK;
    head.date = payment.date;
    head.vendorDirectDeposit = true;
    head.directDepositStatus = VendorDepositToSend;
    head.directDepositGuid = Util::Guid().str();
    head.bankAccountId = to->bankAccountId;
    return StoreTrans(check);
}

bool WriteVendorPayments(const std::vector<NewVendorPayment>& payments) {
    const std::uint32_t before = NewestVendorPayment();
    RollbackOnExit transaction;
    return transaction && std::ranges::all_of(payments, WriteVendorPayment) &&
           NoteUnfinishedStep(unfinishedVendorPayments, before) && transaction.Commit();
}

VendorVoid VoidVendorPayment(std::uint32_t record) {
    const ReadWatch reads;
    std::unique_ptr<CTransaction> payment;
    if (record == 0 || CTransaction::Create(record, nullptr, payment) < 0)
        return reads.Failed() ? VendorVoid::Failed : VendorVoid::NoPayment;
    if (!payment->GetVendorDirectDeposit() || payment->GetDirectDepositStatus() == VendorDepositFeeCheck)
        return VendorVoid::NoPayment;
    const WriteLockGuard lock(*payment);
    if (!lock) return reads.Failed() ? VendorVoid::Failed : VendorVoid::InUse;
    if (payment->IsVoid()) return VendorVoid::AlreadyVoid;
    return payment->Void() >= 0 && payment->Save() >= 0 ? VendorVoid::Done : VendorVoid::Failed;
}

std::optional<VendorCheck> FindVendorCheck(std::uint32_t record) {
    const ReadWatch reads;
    TransTag trans;
    std::optional<VendorCheck> check;
    if (TransTag::ReadTrans(record, &trans) && trans.GetTarget(0) && trans.GetMaster()->Fields().vendorDirectDeposit) {
        const TransRecord& head = trans.GetMaster()->Fields();
        const TargType& own = *trans.GetTarget(0);
        check = VendorCheck{
            .record = record,
            .date = head.date,
            .payee = own.GetName().GetName().str(),
            .cents = BalToCents(BalAbs(own.GetAmount())),
            .guid = head.directDepositGuid,
            .memo = own.Fields().memo,
            .status = head.directDepositStatus,
            .atService = head.directDepositStatus == VendorDepositSent || head.payrollEverSent == SentUnanswered,
            .isVoid = head.isVoid,
            .paysBill = head.recordKind == RECKIND_BILLPMTCHECK};
    }
    if (reads.Failed()) FailRead();
    return check;
}

std::vector<VendorCheck> VendorChecks() {
    return ChecksWith({VendorDepositToSend, VendorDepositSent, VendorDepositVoidToSend, VendorDepositFeeCheck});
}

std::uint32_t NewestVendorPayment() {
    DQEWrapper query = VendorDeposits();
    query.SetSelect(Col::Transaction, DQE::Largest);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    query.SetStatement(Col::VendorDepositStatus, SelectOp::NotEqual, VendorDepositFeeCheck);
    if (!query.DoQuery().Succeeded()) FailRead();
    return query.First() ? query.GetTransPtrType(0) : 0;
}

std::vector<VendorCheck> WaitingVendorPayments() { return ChecksWith({VendorDepositToSend, VendorDepositVoidToSend}); }

bool HasVendorDeposits() {
    const ReadWatch reads;
    const bool active = IsFeatureAvailable(FeatureDD4V) && IsFeatureAvailable(FeatureDD);
    if (reads.Failed()) throw ReadFailure("The company's payroll service");
    return active;
}

bool VendorPaymentsWait() { return HasVendorDeposits() && !WaitingVendorPayments().empty(); }

} // namespace host
