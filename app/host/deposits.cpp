#include "app/host/deposits.h"

#include "app/host/paycheckquery.h"
#include "app/host/waitingpayroll.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/entryeditor/paylines.h"
#include "host/hostbase/money.h"
#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"
#include "service/psdates.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"
#include "service/waitingpaychecks.h"
#include "sync/payrollservicehelper.h"

#include <algorithm>
#include <map>
#include <memory>

namespace host {
namespace {

// For each date on which the service withdrew money: whether any of it was for deposits.
std::map<DateType32, bool> Withdrawals(std::int32_t depositItem) {
    DQEWrapper query = DQE::Select({RowKind::LiabilityPaymentLines}, {Col::Date, Col::PayItem});
    query.SetStatement(Col::OnService, SelectOp::Equal, true);
    std::map<DateType32, bool> days;
    for (bool row = rows::Run(query); row; row = query.Next()) {
        const std::int32_t item = query.GetInt(1);
        days[query.GetDateType(0)] |= item == depositItem || item == 0; // deposits may be booked without an item
    }
    return days;
}

// Adds the pay dates without any withdrawal. They occur when the service pays neither deposits nor taxes.
void AddPayDates(std::map<DateType32, bool>& days) {
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Date});
    query.SetStatement(Col::OnService, SelectOp::Equal, true);
    for (bool row = rows::Run(query); row; row = query.Next()) days.try_emplace(query.GetDateType(0), false);
}

std::int32_t DepositItem() { return CCPayItem().FindSpecialPayItem(DirectDeposit).GetRecNum(); }

DQEWrapper PaycheckLines(bool ofVoids) {
    DQEWrapper query =
        DQE::Select({RowKind::PaycheckLines}, {Col::Transaction, Col::Employee, Col::Amount, Col::Date, Col::EverSent});
    query.SetStatement(Col::IsVoid, SelectOp::Equal, ofVoids);
    query.SetSorting(Col::Transaction, DQE::Ascending);
    return query;
}

DQEWrapper DepositLines(bool ofVoids = false) {
    DQEWrapper query = PaycheckLines(ofVoids);
    query.SetStatement(Col::PayItem, SelectOp::Equal, DepositItem());
    return query;
}

// Selects the voids that wait of paychecks that the service may have.
void SelectUntold(DQEWrapper& voids) {
    voids.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    voids.SetStatement(Col::EverSent, SelectOp::NotEqual, NeverSent);
}

// Runs a query made by one of these functions and adds one deposit for each paycheck.
void AddDeposits(DQEWrapper& query, std::vector<UnpaidDeposit>& deposits) {
    for (bool row = rows::Run(query); row; row = query.Next()) {
        const std::uint32_t paycheck = query.GetTransPtrType(0);
        if (deposits.empty() || deposits.back().paycheck != paycheck) {
            deposits.push_back({paycheck, CName(query.GetInt(1)).GetName().str(), query.GetDateType(3), BalFromCents(0),
                                query.GetInt(4) == SentUnanswered});
        }
        deposits.back().amount = BalAdd(deposits.back().amount, BalAbs(query.GetBalType(2, DQE::NoStateColumn)));
    }
}

} // namespace

std::vector<UnpaidDeposit> UnpaidDeposits() {
    std::map<DateType32, bool> days = Withdrawals(DepositItem());
    if (!DirectDepositIsInUse()) AddPayDates(days);
    std::vector<UnpaidDeposit> deposits;
    for (const auto& [day, forDeposits] : days) {
        if (forDeposits) continue;
        DQEWrapper query = DepositLines();
        query.SetStatement(Col::Date, SelectOp::Equal, day);
        query.SetStatement(Col::EverSent, SelectOp::Equal, EverSent);
        query.SetStatement(Col::OnService, SelectOp::Equal, true); // a first upload also sends those paid before it
        AddDeposits(query, deposits);
    }
    return deposits;
}

WaitingDeposits ReadWaitingDeposits() {
    WaitingDeposits waiting;
    DQEWrapper payments = PaycheckLines(/*ofVoids=*/false);
    SelectDepositsToPay(payments);
    AddDeposits(payments, waiting.toPay);
    DQEWrapper voids = DepositLines(/*ofVoids=*/true);
    SelectUntold(voids);
    AddDeposits(voids, waiting.toStop);
    if (!TaxServiceIsActive()) return waiting;
    DQEWrapper taxes = PaycheckLines(/*ofVoids=*/true);
    SelectUntold(taxes);
    AddDeposits(taxes, waiting.taxesToReturn);
    std::erase_if(waiting.taxesToReturn, [&](const UnpaidDeposit& one) {
        return std::ranges::find(waiting.toStop, one.paycheck, &UnpaidDeposit::paycheck) != waiting.toStop.end();
    });
    return waiting;
}

bool AnyDepositIsAhead() {
    DQEWrapper query = DepositLines();
    query.SetStatement(Col::Date, SelectOp::AtLeast, GetSystemDate());
    return rows::Exist(query);
}

void WaitingDeposits::LeaveOutKnown(const PaychecksAtService& reported) {
    if (reported.empty()) return;
    const auto isReported = [&](const UnpaidDeposit& deposit, bool asVoid) {
        // The end of the tax service has cleared the service IDs.
        const ReadWatch reads;
        const std::unique_ptr<CTransaction> paycheck = CTransaction::CreateToRead(deposit.paycheck);
        if (reads.Failed()) throw ReadFailure("The paychecks");
        if (!paycheck) return true; // the update has replaced it by the service's version
        const auto found = reported.find(paycheck->GetListID().str());
        return found != reported.end() && found->second == asVoid;
    };
    std::erase_if(toPay, [&](const UnpaidDeposit& deposit) { return isReported(deposit, /*asVoid=*/false); });
    for (std::vector<UnpaidDeposit>* const voids : {&toStop, &taxesToReturn})
        std::erase_if(*voids, [&](const UnpaidDeposit& deposit) { return isReported(deposit, /*asVoid=*/true); });
}

std::vector<UnpaidDeposit> DepositsVoidedTooLate() {
    std::vector<UnpaidDeposit> deposits;
    if (!DirectDepositIsInUse()) return deposits;
    DQEWrapper query = DepositLines(/*ofVoids=*/true);
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(Col::EverSent, SelectOp::Equal, EverSent);
    query.SetStatement(Col::Date, SelectOp::Less, PSNextBusinessDay(voidLeadDays));
    AddDeposits(query, deposits);
    return deposits;
}

DateType32 NewestVoidThatMayBeTooLate() {
    DQEWrapper query = DQE::Select({RowKind::PaycheckLines}, {});
    query.SetSelect(Col::Date, DQE::Largest);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, true);
    query.SetStatement(Col::PayItem, SelectOp::Equal, DepositItem());
    query.SetStatement(Col::EverSent, SelectOp::NotEqual, NeverSent);
    query.SetStatement(Col::Date, SelectOp::Less, PSNextBusinessDay(voidLeadDays));
    return rows::Run(query) ? query.GetDateType(0) : DateType32();
}

EditResult PayByCheck(std::uint32_t record) {
    const EditResult notRead{EditOutcome::Failed, 0, "A paycheck could not be read."};
    const ReadWatch reads; // a deposit whose payroll item cannot be read would stay
    std::unique_ptr<CPaycheck> paycheck;
    if (CPaycheck::Create(record, nullptr, paycheck) < 0) return notRead;
    const WriteLockGuard lock(*paycheck);
    if (!lock) return {EditOutcome::InUse, 0, "Another user is changing a paycheck."};
    TransTag& trans = *paycheck->GetTEditHandle()->GetTrans();
    for (std::int32_t i = trans.GetNumTargets(); i > 0; --i) {
        if (trans.GetTarget(i)->GetPayItem().IsDirDep()) trans.DeleteOne(i);
    }
    const bool wasNeverSent = paycheck->GetPayrollEverSent() == NeverSent;
    // Once direct deposit is active again, the next send would take the check for a late payroll and recreate it.
    if (wasNeverSent && !SendsDeposits()) CPaycheckPayrollServiceHelper(paycheck.get()).FillInTxn(nullptr);
    if (reads.Failed()) return notRead;
    paycheck->GetAccountLine().SetAllAmounts(BalancingAmount(trans));
    paycheck->GetAccountLine().SetCleared(LINE_NOT_CLEARED);
    paycheck->SetToBePrinted(true);
    // The service has it with a net pay of 0, and an ordinary modification carries no amounts.
    if (!wasNeverSent && TaxServiceIsActive() && !GetPPayrollDynPrefs()->SetWendraSendFullPaycheckMods(1))
        return {EditOutcome::Failed, 0, "The company file could not be written."};
    return SaveTransaction(*paycheck);
}

} // namespace host
