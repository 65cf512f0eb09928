#include "app/service/withdrawals.h"

#include "app/service/account.h"
#include "app/service/judge.h"
#include "host/windows/clock.h"

namespace {

// Names that the company knows.
constexpr const char* payee = "Halvern Payroll Service";

constexpr std::int64_t depositsWithoutItem = 0;

OEPayrollAmount Dollars(std::int64_t cents) { return OEPayrollAmount(0, OEPrecisionInteger(cents, 2)); }

DateType32 ServiceDay(std::int64_t now) {
    constexpr std::int32_t minutesBehindUtc = 480, daylightMinutes = -60, closingHour = 17;
    constexpr ZoneChange firstSundayOfNovember{11, 1, 0, 2}, secondSundayOfMarch{3, 2, 0, 2};
    constexpr TimeZone pacific{minutesBehindUtc, firstSundayOfNovember, 0, secondSundayOfMarch, daylightMinutes};
    SystemTime time = ToSystemTime(now);
    if (SystemTime local; SystemTimeToTzSpecificLocalTime(pacific, time, local)) time = local;
    const DateType32 day(time.month, time.day, time.year);
    return time.hour < closingHour ? day : IncDate(day);
}

} // namespace

Withdrawals::Withdrawals(Account& account, bool withDeposits, bool withTaxes, std::int64_t now)
    : m_account(account), m_withDeposits(withDeposits), m_withTaxes(withTaxes), m_today(ServiceDay(now)) {
    if (const OEPayrollDateTime start = account.TaxServiceStart(); !start.IsEmpty())
        m_taxStart = DateType32(start.GetMonth(), start.GetDay(), start.GetFullYear());
}

bool Withdrawals::CanStopDeposit(DateType32 payDate) const {
    constexpr std::int32_t leadDays = 2;
    std::int32_t days = 0;
    for (DateType32 day = m_today; day < payDate && days < leadDays; day = IncDate(day))
        days += DateIsBusinessDay(day) ? 1 : 0;
    return days == leadDays;
}

Withdrawals::Dues Withdrawals::DuesOf(const OEDataObj& paycheck, Judge& judge, bool withEndedTaxes) const {
    Dues dues;
    dues.isVoid = ValueOf(paycheck, OE_ID_HALVPS_VOID) == "Y";
    dues.payDate = StringToDate(DayOf(paycheck, OE_ID_HALVPS_DTTX));
    const bool isPaid = ValueOf(paycheck, OE_ID_HALVPS_ONSERVICE) == "Y" && !dues.isVoid &&
                        NumberOf(paycheck, OE_ID_HALVPS_PAYCHKTYPE) != OEOpeningBalancePayCheck;
    if (!isPaid) return dues; // by the company alone, or not at all
    const auto centsOf = [](const OEDataObj& line) { return CentsOf(line, OE_ID_HALVPS_AMT).value_or(0); };
    // Deposits and employee taxes are negative on the paycheck.
    if (m_withDeposits)
        EachChild(paycheck, OE_ID_HALVPS_DIRDEPLINE, [&](const OEDataObj& line) { dues.deposits -= centsOf(line); });
    if (!withEndedTaxes && (!m_withTaxes || dues.payDate < m_taxStart)) return dues;
    EachChild(paycheck, OE_ID_HALVPS_TAXLINE, [&](const OEDataObj& line) {
        const std::int64_t sign = judge.PayerOf(line) == Judge::Payer::Company ? 1 : -1;
        dues.taxes[NumberOf(line, OE_ID_HALVPS_PITEMID).value_or(0)] += sign * centsOf(line);
    });
    return dues;
}

void Withdrawals::Add(const OEDataObj& paycheck, std::int64_t item, std::int64_t cents) {
    if (cents == 0) return;
    const auto& from = static_cast<const OEPayCheck&>(paycheck);
    Day& day = m_days[DayOf(paycheck, OE_ID_HALVPS_DTTX)];
    day.date = from.GetDateTx();
    day.bankAccount = from.GetAccountName();
    day.amounts[item] += cents;
}

// Deposits are counted without their payroll item, whose ID a company may get later, and lose again.
void Withdrawals::Add(const OEDataObj& paycheck, const std::string& uniqueId, Judge& judge,
                      const std::optional<Dues>& before) {
    Dues change = DuesOf(paycheck, judge);
    const bool owesTaxes = !change.taxes.empty();
    // A deposit from before the tax service can be sent again with its taxes.
    if (owesTaxes && (!before || before->taxes.empty()) && !uniqueId.empty()) m_account.NoteTaxesWithdrawn(uniqueId);
    if (before) {
        change.deposits -= before->deposits;
        for (const auto& [item, cents] : before->taxes) change.taxes[item] -= cents;
    }
    if (change.deposits > 0) {
        Add(paycheck, depositsWithoutItem, change.deposits);
        if (!uniqueId.empty()) m_account.NoteDepositWithdrawn(uniqueId, change.deposits);
    }
    if (before && !before->isVoid && change.isVoid && CanStopDeposit(before->payDate))
        Add(paycheck, depositsWithoutItem, -m_account.ReleaseDeposit(uniqueId));
    // The service withdrew nothing for some paychecks, such as those that its staff added.
    const bool withDecreases = !before || m_account.WereTaxesWithdrawn(uniqueId);
    for (const auto& [item, cents] : change.taxes) {
        if (withDecreases || (owesTaxes && cents > 0)) Add(paycheck, item, cents);
    }
}

void Withdrawals::Book() {
    for (auto& [name, day] : m_days) {
        // A void can cancel out a new paycheck.
        std::erase_if(day.amounts, [](const auto& amount) { return amount.second == 0; });
        if (day.amounts.empty()) continue;
        OEPayrollTxMod transaction;
        std::int64_t sum = 0;
        for (const auto& [item, cents] : day.amounts) {
            auto* const line = new OETxLine;
            transaction.AppendTxLine(line);
            if (item != depositsWithoutItem) line->SetPayrollItemID(std::to_string(item));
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
