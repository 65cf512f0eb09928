#include "app/deposits.h"

#include "app/paycheckquery.h"
#include "foundation/psidqueries.h"
#include "host/entryeditor/paylines.h"
#include "host/hostbase/money.h"
#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/paycheck.h"

#include <cstdio>
#include <map>
#include <memory>

namespace {

// For each date on which the service withdrew money: whether any of it was for deposits.
std::map<DateType32, bool> Withdrawals(std::int32_t depositItem) {
    DQEWrapper query = rows::Select(RowKind::LiabilityPaymentLines, {Col::Date, Col::PayItem});
    query.SetStatement(Col::OnService, SelectOp::Equal, true);
    std::map<DateType32, bool> days;
    for (bool row = rows::Run(query); row; row = query.Next()) {
        const std::int32_t item = query.GetInt(1);
        days[query.GetDateType(0)] |= item == depositItem || item == 0; // deposits may be booked without an item
    }
    return days;
}

void AddDepositsOf(DateType32 day, std::int32_t depositItem, std::vector<UnpaidDeposit>& deposits) {
    DQEWrapper query = rows::Select(RowKind::PaycheckLines, {Col::Transaction, Col::Employee, Col::Amount});
    query.SetStatement(Col::Date, SelectOp::Equal, day);
    query.SetStatement(Col::PayItem, SelectOp::Equal, depositItem);
    query.SetStatement(Col::EverSent, SelectOp::Equal, EverSent);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    query.SetSorting(Col::Transaction, DQE::Ascending);
    for (bool row = rows::Run(query); row; row = query.Next()) {
        const std::uint32_t paycheck = query.GetTransPtrType(0);
        if (deposits.empty() || deposits.back().paycheck != paycheck) {
            deposits.push_back({paycheck, CName(query.GetInt(1)).GetName().str(), day, BalFromCents(0)});
        }
        deposits.back().amount = BalAdd(deposits.back().amount, BalAbs(query.GetBalType(2, DQE::NoStateColumn)));
    }
}

} // namespace

std::vector<UnpaidDeposit> UnpaidDeposits() {
    const std::int32_t depositItem = CCPayItem().FindSpecialPayItem(DirectDeposit).GetRecNum();
    std::vector<UnpaidDeposit> deposits;
    for (const auto& [day, forDeposits] : Withdrawals(depositItem)) {
        if (!forDeposits) AddDepositsOf(day, depositItem, deposits);
    }
    return deposits;
}

void ShowDeposits(const std::vector<UnpaidDeposit>& deposits) {
    for (const UnpaidDeposit& deposit : deposits) {
        std::printf("  %-24s %12s  %s\n", deposit.employee.c_str(), Money2Str(deposit.amount).c_str(),
                    DateToString(deposit.date, FourDigitYear).c_str());
    }
}

host::EditResult PayByCheck(std::uint32_t record) {
    std::unique_ptr<CPaycheck> paycheck;
    if (CPaycheck::Create(record, nullptr, paycheck) < 0) {
        return {host::EditOutcome::Failed, 0, "A paycheck could not be read."};
    }
    const WriteLockGuard lock(*paycheck);
    if (!lock) return {host::EditOutcome::InUse, 0, "Another user is changing a paycheck."};
    TransTag& trans = *paycheck->GetTEditHandle()->GetTrans();
    for (std::int32_t i = trans.GetNumTargets(); i > 0; --i) {
        if (trans.GetTarget(i)->GetPayItem().IsDirDep()) trans.DeleteOne(i);
    }
    paycheck->GetAccountLine().SetAllAmounts(BalancingAmount(trans));
    paycheck->GetAccountLine().SetCleared(LINE_NOT_CLEARED);
    paycheck->SetToBePrinted(true);
    return host::SaveTransaction(*paycheck);
}
