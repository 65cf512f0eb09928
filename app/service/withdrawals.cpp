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
    const auto add = [](Amounts& to, const OEDataObj& line, std::int64_t sign) {
        to[NumberOf(line, OE_ID_HALVPS_PITEMID).value_or(0)] += sign * CentsOf(line, OE_ID_HALVPS_AMT).value_or(0);
    };
    // Deposits and employee taxes are negative on the paycheck.
    if (m_withDeposits)
        EachChild(paycheck, OE_ID_HALVPS_DIRDEPLINE, [&](const OEDataObj& line) { add(dues.deposits, line, -1); });
    if (!m_withTaxes) return dues;
    EachChild(paycheck, OE_ID_HALVPS_TAXLINE, [&](const OEDataObj& line) {
        add(dues.taxes, line, judge.PayerOf(line) == Judge::Payer::Company ? 1 : -1);
    });
    return dues;
}

void Withdrawals::Add(const OEDataObj& paycheck, const std::string& uniqueId, Judge& judge,
                      const std::optional<Dues>& before) {
    Dues change = DuesOf(paycheck, judge);
    const bool owesTaxes = !change.taxes.empty();
    if (before) {
        for (const auto& [item, cents] : before->deposits) change.deposits[item] -= cents;
        for (const auto& [item, cents] : before->taxes) change.taxes[item] -= cents;
    } else if (owesTaxes && !uniqueId.empty()) {
        m_account.NoteTaxesWithdrawn(uniqueId);
    }
    const auto add = [&](const Amounts& amounts, bool withDecreases) {
        for (const auto& [item, cents] : amounts) {
            if (cents == 0 || (cents < 0 && !withDecreases)) continue;
            const auto& from = static_cast<const OEPayCheck&>(paycheck);
            Day& day = m_days[DayOf(paycheck, OE_ID_HALVPS_DTTX)];
            day.date = from.GetDateTx();
            day.bankAccount = from.GetAccountName();
            day.amounts[item] += cents;
        }
    };
    add(change.deposits, /*withDecreases=*/false);
    // The service withdrew nothing for some paychecks, such as those that its staff added.
    if (!before || m_account.WereTaxesWithdrawn(uniqueId)) add(change.taxes, /*withDecreases=*/true);
    else if (owesTaxes) add(change.taxes, /*withDecreases=*/false);
}

void Withdrawals::Book() const {
    for (const auto& [name, day] : m_days) {
        OEPayrollTxMod transaction;
        std::int64_t sum = 0;
        for (const auto& [item, cents] : day.amounts) {
            auto* const line = new OETxLine;
            transaction.AppendTxLine(line);
            if (item != 0) line->SetPayrollItemID(std::to_string(item));
            else line->SetIsDirectDeposit(true);
            line->SetAmount(Dollars(cents));
            sum += cents;
        }
        const std::int64_t id = m_account.NextId(Kind::Transaction);
        transaction.SetPayrollTxID(std::to_string(id));
        transaction.SetPayrollTxType(OELiabilityCheckTx);
        transaction.SetOnService(true);
        transaction.SetDateTx(day.date);
        transaction.SetName(payee);
        transaction.SetAccountName(day.bankAccount);
        transaction.SetAmount(Dollars(-sum));
        m_account.Withdraw({.kind = Kind::Transaction, .id = id, .text = WriteRecord(transaction, Kind::Transaction)});
    }
}
