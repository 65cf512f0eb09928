#include "app/service/judge.h"

#include "host/ofxmodel/utility.h"

#include <array>

namespace {

constexpr std::array payLines{
    OE_ID_HALVPS_SALARYLINE, OE_ID_HALVPS_HOURLYWAGELINE, OE_ID_HALVPS_ADJUSTMENTLINE, OE_ID_HALVPS_TAXLINE};

Refusal NeverReceived(Kind kind, std::optional<std::int64_t> id) {
    return {Code::UnknownRecord,
            std::string(Of(kind).label) + " " + std::to_string(id.value_or(0)) +
                " is used in this payroll, but the payroll service has no such record.",
            "Edit and save that record so that it is sent too, then send again."};
}

std::string FirstLacking(const OEDataObj& object) {
    constexpr OETagID aboveAllTags = 2100;
    for (OETagID element = 1; element < aboveAllTags; ++element)
        if (object.IsTagRequired(element) && !object.ValidateTag(element)) return OETagDictionary::GetName(element);
    return "element";
}

std::int64_t SumOf(const OEDataObj& parent, OETagID lines) {
    std::int64_t sum = 0;
    EachChild(parent, lines, [&](const OEDataObj& line) { sum += CentsOf(line, OE_ID_HALVPS_AMT).value_or(0); });
    return sum;
}

void DemandBankAccount(const OEDataObj& deposit) {
    const OEDataObj* const to = ChildOf(deposit, OE_ID_BANKACCTTO);
    if (!to || ValueOf(*to, OE_ID_BANKID).empty() || ValueOf(*to, OE_ID_ACCTID).empty())
        throw Refusal(Code::BadAccount, Named(Kind::Person, deposit) + " has no bank account for direct deposit.",
                      "Enter the routing and account numbers, or pay by check, and send again.");
}

} // namespace

void DemandRequired(const OEDataObj& object) {
    if (!object.AllRequiredPresent()) {
        throw Refusal(Code::General,
                      "The payroll data lacks a required value: " + FirstLacking(object) + " in " +
                          OETagDictionary::GetName(object.GetType()) + ".",
                      "Complete that employee, payroll item or paycheck and send again.");
    }
    for (const OEContent::Child& child : object.GetContent().children) DemandRequired(*child.object);
}

void DemandAmountsInRange(const OEDataObj& object) {
    for (const OETagID element :
         {OE_ID_HALVPS_AMT, OE_ID_HALVPS_DIRDEPAMT, OE_ID_HALVPS_CURAMT, OE_ID_HALVPS_TAXLIABILITYAMT}) {
        if (!ValueOf(object, element).empty() && !CentsOf(object, element))
            throw Refusal(Code::General, "The payroll data has an amount that is too large.", advice::correctRecord);
    }
    for (const OEContent::Child& child : object.GetContent().children) DemandAmountsInRange(*child.object);
}

void Judge::Look(Kind kind, const OEDataObj& record, bool depositsMayLack) {
    if (kind == Kind::Paycheck) LookAtPaycheck(record, m_depositsMayLack || depositsMayLack);
    if (kind == Kind::Transaction) LookAtTransaction(record);
}

void Judge::DemandPerson(const OEDataObj& record) {
    const auto id = NumberOf(record, OE_ID_HALVPS_EMPID);
    const auto person = id ? m_account.Find(Kind::Person, *id) : std::nullopt;
    if (!person || person->deleted) throw NeverReceived(Kind::Person, id);
}

Judge::Payer Judge::PayerOf(const OEDataObj& line) {
    if (m_items.empty()) {
        m_account.Each(Kind::Item, [&](const KeptRecord& kept) {
            if (kept.deleted) return;
            const std::unique_ptr<OEDataObj> item = ReadKept(kept);
            Payer payer = Payer::Employee;
            if (ChildOf(*item, OE_ID_HALVPS_CONTRIBUTIONITEM)) payer = Payer::Company;
            else if (ChildOf(*item, OE_ID_HALVPS_TAXITEM) && ValueOf(*item, OE_ID_HALVPS_ISEMPPITEM) == "N")
                payer = Payer::Company;
            else if (item->GetContent().children.empty()) payer = Payer::Unknown;
            m_items[kept.id] = payer;
        });
    }
    const auto id = NumberOf(line, OE_ID_HALVPS_PITEMID);
    const auto found = m_items.find(id.value_or(0));
    if (found == m_items.end()) throw NeverReceived(Kind::Item, id);
    return found->second;
}

void Judge::LookAtPaycheck(const OEDataObj& paycheck, bool depositsMayLack) {
    DemandPerson(paycheck);
    if (DayOf(paycheck, OE_ID_HALVPS_DTTX).empty())
        throw Refusal(Code::BadDate, Named(Kind::Paycheck, paycheck) + " has no date.", advice::correctRecord);
    const auto type = NumberOf(paycheck, OE_ID_HALVPS_PAYCHKTYPE);
    if (!type || *type > OEOpeningBalancePayCheck)
        throw Refusal(Code::General, Named(Kind::Paycheck, paycheck) + " has an unknown type.", advice::programFault);
    // A void pays nobody, so its lines need not add up.
    const bool isVoid = ValueOf(paycheck, OE_ID_HALVPS_VOID) == "Y";
    if (*type != OEOpeningBalancePayCheck && !isVoid) LookAtSum(paycheck, depositsMayLack);
}

std::optional<std::int64_t> Judge::PayBeforeDeposits(const OEDataObj& paycheck) {
    std::int64_t sum = 0;
    bool anyLine = false;
    bool certain = true;
    for (const OETagID lines : payLines) {
        EachChild(paycheck, lines, [&](const OEDataObj& line) {
            anyLine = true;
            const Payer payer = PayerOf(line);
            certain = certain && payer != Payer::Unknown;
            if (payer == Payer::Employee) sum += CentsOf(line, OE_ID_HALVPS_AMT).value_or(0);
        });
    }
    return anyLine && certain ? std::optional(sum) : std::nullopt;
}

bool Judge::IsWholeWithoutDeposits(const OEDataObj& paycheck) {
    const auto net = CentsOf(paycheck, OE_ID_HALVPS_AMT);
    return net && ValueOf(paycheck, OE_ID_HALVPS_VOID) != "Y" && PayBeforeDeposits(paycheck) == net;
}

bool Judge::LacksDeposits(const OEDataObj& paycheck) {
    const auto pay = PayBeforeDeposits(paycheck), net = CentsOf(paycheck, OE_ID_HALVPS_AMT);
    return pay && net && *net < *pay && !ChildOf(paycheck, OE_ID_HALVPS_DIRDEPLINE);
}

// Wages, deductions, employee-paid taxes and deposits make the net pay.
void Judge::LookAtSum(const OEDataObj& paycheck, bool depositsMayLack) {
    const auto pay = PayBeforeDeposits(paycheck), net = CentsOf(paycheck, OE_ID_HALVPS_AMT);
    if (!pay || !net || *net == *pay + SumOf(paycheck, OE_ID_HALVPS_DIRDEPLINE)) return;
    if (depositsMayLack && LacksDeposits(paycheck)) return;
    throw Refusal(Code::General, Named(Kind::Paycheck, paycheck) + " has lines that don't add up to its net amount.",
                  advice::correctRecord);
}

void Judge::LookAtTransaction(const OEDataObj& transaction) {
    if (const auto type = NumberOf(transaction, OE_ID_HALVPS_PAYROLLTXTYPE); type && *type > OETransferTx)
        throw Refusal(
            Code::General, Named(Kind::Transaction, transaction) + " has an unknown type.", advice::programFault);
    if (!ValueOf(transaction, OE_ID_HALVPS_EMPID).empty()) DemandPerson(transaction);
    EachChild(transaction, OE_ID_HALVPS_TXLINE, [&](const OEDataObj& line) {
        if (!ValueOf(line, OE_ID_HALVPS_PITEMID).empty()) PayerOf(line);
    });
}

void Judge::LookAtDeposits(const OEDataObj& run, bool mayPay) {
    const OEDataObj* const deposits = ChildOf(run, OE_ID_HALVPS_DIRDEPADVICE);
    if (!deposits) return;
    if (!mayPay) throw Refusal(Code::BadSignOn, "Direct deposits need the PIN.", "Send again and enter the PIN.");
    EachChild(*deposits, OE_ID_HALVPS_DIRDEP, DemandBankAccount);
    const std::int64_t advised = SumOf(*deposits, OE_ID_HALVPS_DIRDEP);
    if (CentsOf(*deposits, OE_ID_HALVPS_DIRDEPAMT).value_or(0) != advised)
        throw Refusal(
            Code::General, "The direct deposits of a payroll run don't add up to their total.", advice::programFault);
    std::int64_t deposited = 0;
    EachChild(run, OE_ID_HALVPS_PAYCHK,
              [&](const OEDataObj& paycheck) { deposited += SumOf(paycheck, OE_ID_HALVPS_DIRDEPLINE); });
    if (deposited != 0 && deposited != advised)
        throw Refusal(Code::General, "The direct deposits of a payroll run differ from those of its paychecks.",
                      advice::programFault);
}
