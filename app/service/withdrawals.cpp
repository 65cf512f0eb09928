#include "app/service/withdrawals.h"

#include "app/service/account.h"
#include "app/service/judge.h"

namespace {

// Names that the company knows.
constexpr const char* payee = "Halvern Payroll Service";

OEPayrollAmount Dollars(std::int64_t cents) { return OEPayrollAmount(0, OEPrecisionInteger(cents, 2)); }

} // namespace

Withdrawals::Dues Withdrawals::DuesOf(const OEDataObj& paycheck, Judge& judge) const {
    Dues dues;
    const bool isPaid =
        ValueOf(paycheck, OE_ID_HALVPS_ONSERVICE) == "Y" && ValueOf(paycheck, OE_ID_HALVPS_VOID) != "Y" &&
        NumberOf(paycheck, OE_ID_HALVPS_PAYCHKTYPE) != OEOpeningBalancePayCheck;
    if (!isPaid) return dues; // by the company alone, or not at all
    const auto add = [&dues](const OEDataObj& line, std::int64_t sign) {
        dues[NumberOf(line, OE_ID_HALVPS_PITEMID).value_or(0)] += sign * CentsOf(line, OE_ID_HALVPS_AMT).value_or(0);
    };
    // Deposits and employee taxes are negative on the paycheck.
    if (m_withDeposits) EachChild(paycheck, OE_ID_HALVPS_DIRDEPLINE, [&](const OEDataObj& line) { add(line, -1); });
    if (!m_withTaxes) return dues;
    EachChild(paycheck, OE_ID_HALVPS_TAXLINE,
              [&](const OEDataObj& line) { add(line, judge.PayerOf(line) == Judge::Payer::Company ? 1 : -1); });
    return dues;
}

void Withdrawals::Add(const OEDataObj& paycheck, Judge& judge, const Dues& before) {
    for (const auto& [item, cents] : DuesOf(paycheck, judge)) {
        const auto known = before.find(item);
        const std::int64_t more = cents - (known == before.end() ? 0 : known->second);
        if (more <= 0) continue;
        const auto& from = static_cast<const OEPayCheck&>(paycheck);
        Day& day = m_days[DayOf(paycheck, OE_ID_HALVPS_DTTX)];
        day.date = from.GetDateTx();
        day.bankAccount = from.GetAccountName();
        day.dues[item] += more;
    }
}

void Withdrawals::Book(Account& account) const {
    for (const auto& [name, day] : m_days) {
        OEPayrollTxMod transaction;
        std::int64_t sum = 0;
        for (const auto& [item, cents] : day.dues) {
            auto* const line = new OETxLine;
            transaction.AppendTxLine(line);
            if (item != 0) line->SetPayrollItemID(std::to_string(item));
            else line->SetIsDirectDeposit(true);
            line->SetAmount(Dollars(cents));
            sum += cents;
        }
        const std::int64_t id = account.NextId(Kind::Transaction);
        transaction.SetPayrollTxID(std::to_string(id));
        transaction.SetPayrollTxType(OELiabilityCheckTx);
        transaction.SetOnService(true);
        transaction.SetDateTx(day.date);
        transaction.SetName(payee);
        transaction.SetAccountName(day.bankAccount);
        transaction.SetAmount(Dollars(-sum));
        account.Withdraw({.kind = Kind::Transaction, .id = id, .text = WriteRecord(transaction, Kind::Transaction)});
    }
}
