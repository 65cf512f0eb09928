#include "app/service/disburseadvice.h"

#include "app/service/account.h"
#include "app/service/judge.h"
#include "host/hostbase/dates.h"

#include <map>
#include <set>
#include <vector>

namespace {

// Cents by payroll item. Taxes owed are negative, company-paid ones too.
using Taxes = std::map<std::int64_t, std::int64_t>;
using TaxesByDay = std::map<std::string, Taxes>;

void Add(Taxes& sum, const Taxes& more, std::int64_t sign = 1) {
    for (const auto& [item, cents] : more) sum[item] += sign * cents;
}

std::int64_t ItemOf(const OEDataObj& line) { return NumberOf(line, OE_ID_HALVPS_PITEMID).value_or(0); }
bool IsVoid(const OEDataObj& paycheck) { return ValueOf(paycheck, OE_ID_HALVPS_VOID) == "Y"; }
std::string DayOfRun(const OEPayrollRun& run) { return DayOf(run, OE_ID_HALVPS_DTPAYCHKS); }

// The end of a transaction's period, if it has one, decides the day for which it counts.
std::string EffectiveDay(const OEDataObj& transaction) {
    const std::string end = DayOf(transaction, OE_ID_HALVPS_DTPAYPDEND);
    return end.empty() ? DayOf(transaction, OE_ID_HALVPS_DTTX) : end;
}

// Returns the first day of the quarter that ends on `day`, or "" if none does.
std::string QuarterEndingOn(const std::string& day) {
    constexpr std::pair<const char*, const char*> quarters[] = {
        {"01-01", "03-31"}, {"04-01", "06-30"}, {"07-01", "09-30"}, {"10-01", "12-31"}};
    for (const auto& [first, last] : quarters) {
        if (day.ends_with(last)) return day.substr(0, day.find('-') + 1) + first;
    }
    return {};
}

template <class Test>
bool AllLiabilities(const OEDataObj& advice, Test test) {
    bool all = true;
    EachChild(advice, OE_ID_HALVPS_TAXLIABILITY, [&](const OEDataObj& liability) { all = all && test(liability); });
    return all;
}

// The advice of a payment has no amounts for the quarter, except zeros for the taxes on tips.
bool IsOfPayment(const OEDataObj& advice) {
    return !AllLiabilities(advice, [](const OEDataObj& it) { return CentsOf(it, OE_ID_HALVPS_QTRAMT).has_value(); });
}

// The advice of a whole quarter repeats the quarter's amounts as the current ones.
bool IsOfQuarter(const OEPayrollRun& run) {
    return run.GetNumPayCheck() == 0 && !QuarterEndingOn(DayOfRun(run)).empty() &&
           AllLiabilities(*run.GetDisburseAdvice(), [](const OEDataObj& it) {
               return CentsOf(it, OE_ID_HALVPS_CURAMT) == CentsOf(it, OE_ID_HALVPS_QTRAMT);
           });
}

// Wages and tips are separate liabilities of one item, and are compared together.
void Compare(const OEPayrollRun& run, Taxes difference) {
    const OEDataObj& advised = *run.GetDisburseAdvice();
    const std::string subject = "The disburse advice for " + DayOfRun(run);
    std::int64_t total = 0;
    EachChild(advised, OE_ID_HALVPS_TAXLIABILITY, [&](const OEDataObj& liability) {
        const std::int64_t cents = CentsOf(liability, OE_ID_HALVPS_CURAMT).value_or(0);
        difference[ItemOf(liability)] -= cents;
        total += cents;
    });
    if (CentsOf(advised, OE_ID_HALVPS_TAXLIABILITYAMT).value_or(0) != total)
        throw Refusal(Code::General, subject + " has taxes that don't add up to its total.", advice::programFault);
    for (const auto& [item, cents] : difference) {
        if (cents == 0) continue;
        throw Refusal(Code::General,
                      subject + " differs from the payroll in the tax of payroll item " + std::to_string(item) + ".",
                      advice::programFault);
    }
}

class Checker {
public:
    Checker(const OEPayrollRq& upload, Account& account, Judge& judge)
        : m_upload(upload), m_account(account), m_judge(judge) {
        account.Each(Kind::Item, [this](const KeptRecord& kept) {
            if (!kept.deleted && ChildOf(*ReadKept(kept), OE_ID_HALVPS_TAXITEM)) m_taxItems.insert(kept.id);
        });
    }

    // Each run advises its new paychecks and the new adjustments of its day, less the paychecks that it voids.
    void CheckPayroll() {
        // An account whose status was never set may belong to a company that pays its own taxes and advises none.
        const bool statusIsKnown = m_account.GetMode(taxServiceMode).changed != 0;
        TaxesByDay adjusted;
        for (std::uint32_t i = 0; i < m_upload.GetNumPayrollTx(); ++i) {
            const OEDataObj& transaction = *m_upload.GetPayrollTx(i);
            if (NumberOf(transaction, OE_ID_HALVPS_PAYROLLTXTYPE) == OELiabilityAdjustmentTx)
                Add(adjusted[EffectiveDay(transaction)], TaxesOf(transaction, OE_ID_HALVPS_TXLINE));
        }
        for (std::uint32_t i = 0; i < m_upload.GetNumPayrollRun(); ++i) {
            const OEPayrollRun& run = *m_upload.GetPayrollRun(i);
            if (!run.GetDisburseAdvice() || !(statusIsKnown || IsPaidByService(run))) continue;
            const std::optional<Taxes> voided = VoidedBy(run);
            if (!voided) continue;
            Taxes expected = AccruedBy(run);
            Add(expected, adjusted[DayOfRun(run)]);
            Add(expected, *voided, -1);
            Compare(run, std::move(expected));
        }
    }

    // A first upload advises the whole year. Each run advises the payments of a day, the accruals of a day, or those of
    // a quarter. They are compared with the account, since a repeated upload need not carry what has already arrived.
    void CheckFirstUpload() {
        TaxesByDay accrued, paid;
        const auto add = [&](const OEDataObj& transaction) {
            const auto type = NumberOf(transaction, OE_ID_HALVPS_PAYROLLTXTYPE);
            const bool isPayment = type != OELiabilityAdjustmentTx && type != OECarryOverTx;
            TaxesByDay& days = isPayment ? paid : accrued;
            Add(days[EffectiveDay(transaction)], TaxesOf(transaction, OE_ID_HALVPS_TXLINE, isPayment));
        };
        EachHeld(Kind::Transaction, add);
        AddHeldPaychecks(accrued);

        for (std::uint32_t i = 0; i < m_upload.GetNumPayrollRun(); ++i) {
            const OEPayrollRun& run = *m_upload.GetPayrollRun(i);
            if (!run.GetDisburseAdvice()) continue;
            const std::string day = DayOfRun(run);
            const bool isPayment = IsOfPayment(*run.GetDisburseAdvice());
            const TaxesByDay& days = isPayment ? paid : accrued;
            const std::string first = !isPayment && IsOfQuarter(run) ? QuarterEndingOn(day) : day;
            Taxes expected;
            for (auto it = days.lower_bound(first); it != days.end() && it->first <= day; ++it)
                Add(expected, it->second);
            Compare(run, std::move(expected));
        }
    }

private:
    // A first upload carries all the year's paychecks, so what another copy of the company file has sent before does
    // not count. It can leave out transactions: the update before it has given the company all that are held here. The
    // records are read first, because `visit` may query the account.
    template <class Visit>
    void EachHeld(Kind kind, Visit visit) {
        const auto [mode, changed] = m_account.GetMode(taxServiceMode); // a repetition finds the service active
        const std::int64_t firstUpload = mode == OEModeActive ? changed : m_account.Token();
        std::vector<KeptRecord> held;
        m_account.Each(kind, [&](const KeptRecord& kept) {
            const bool counts = kind == Kind::Transaction || kept.changed >= firstUpload;
            if (counts && !kept.deleted && !kept.withoutPin) held.push_back(kept);
        });
        for (const KeptRecord& kept : held) visit(*ReadKept(kept));
    }

    // An opening balance counts for the day of its run, which may not be its own date.
    void AddHeldPaychecks(TaxesByDay& accrued) {
        const auto idOf = [](const OEDataObj& paycheck) { return NumberOf(paycheck, OE_ID_HALVPS_PAYCHKID); };
        std::map<std::optional<std::int64_t>, std::string> days;
        EachChild(m_upload, OE_ID_HALVPS_PAYROLLRUN, [&](const OEDataObj& run) {
            EachChild(run, OE_ID_HALVPS_PAYCHK,
                      [&](const OEDataObj& paycheck) { days[idOf(paycheck)] = DayOf(run, OE_ID_HALVPS_DTPAYCHKS); });
        });
        EachHeld(Kind::Paycheck, [&](const OEDataObj& paycheck) {
            const std::string& day = days.try_emplace(idOf(paycheck), DayOf(paycheck, OE_ID_HALVPS_DTTX)).first->second;
            if (!IsVoid(paycheck)) Add(accrued[day], TaxesOf(paycheck, OE_ID_HALVPS_TAXLINE));
        });
    }

    // Payments show what they settle. Accruals show a company-paid tax as an expense, with the opposite sign.
    Taxes TaxesOf(const OEDataObj& record, OETagID lines, bool isPayment = false) {
        Taxes taxes;
        EachChild(record, lines, [&](const OEDataObj& line) {
            if (!m_taxItems.contains(ItemOf(line))) return;
            const std::int64_t cents = CentsOf(line, OE_ID_HALVPS_AMT).value_or(0);
            taxes[ItemOf(line)] += isPayment || m_judge.PayerOf(line) == Judge::Payer::Company ? -cents : cents;
        });
        return taxes;
    }

    Taxes AccruedBy(const OEPayrollRun& run) {
        Taxes taxes;
        for (std::uint32_t i = 0; i < run.GetNumPayCheck(); ++i)
            Add(taxes, TaxesOf(*run.GetPayCheck(i), OE_ID_HALVPS_TAXLINE));
        return taxes;
    }

    // Returns nothing if the service does not have the paycheck.
    std::optional<KeptRecord> Held(const OEDataObj& paycheck) {
        auto kept = m_account.Find(Kind::Paycheck, NumberOf(paycheck, OE_ID_HALVPS_PAYCHKID).value_or(0));
        if (kept && kept->deleted) kept.reset();
        return kept;
    }

    bool IsPaidByService(const OEPayrollRun& run) {
        for (std::uint32_t i = 0; i < run.GetNumPayCheck(); ++i) {
            if (run.GetPayCheck(i)->GetOnService()) return true;
        }
        for (std::uint32_t i = 0; i < run.GetNumPayCheckMod(); ++i) {
            const auto held = Held(*run.GetPayCheckMod(i));
            if (held && ValueOf(*ReadKept(*held), OE_ID_HALVPS_ONSERVICE) == "Y") return true;
        }
        return false;
    }

    // The company advises no taxes for such a void, even if the paycheck was sent with its taxes.
    bool IsBeforeTaxService(const OEDataObj& paycheck) {
        const OEPayrollDateTime start = m_account.TaxServiceStart();
        return !start.IsEmpty() && StringToDate(DayOf(paycheck, OE_ID_HALVPS_DTTX)).GetFullYear() < start.GetFullYear();
    }

    // Returns nothing if the company may or may not advise the void: the run repeats it, the service has not withdrawn
    // the paycheck's taxes, or the paycheck and perhaps its void are from before the tax service began, or began again.
    std::optional<Taxes> VoidedBy(const OEPayrollRun& run) {
        const std::int64_t start = m_account.GetMode(taxServiceMode).changed;
        Taxes taxes;
        for (std::uint32_t i = 0; i < run.GetNumPayCheckMod(); ++i) {
            const OEDataObj& changed = *run.GetPayCheckMod(i);
            if (!IsVoid(changed)) continue;
            const auto held = Held(changed);
            if (!held || held->changed < start || !m_account.WereTaxesWithdrawn(held->uniqueId)) return std::nullopt;
            const std::unique_ptr<OEDataObj> before = ReadKept(*held);
            if (IsVoid(*before) || IsBeforeTaxService(*before)) return std::nullopt;
            Add(taxes, TaxesOf(*before, OE_ID_HALVPS_TAXLINE));
        }
        return taxes;
    }

    const OEPayrollRq& m_upload;
    Account& m_account;
    Judge& m_judge;
    std::set<std::int64_t> m_taxItems;
};

} // namespace

void CheckDisburseAdvices(const OEPayrollRq& upload, Account& account, Judge& judge) {
    Checker(upload, account, judge).CheckPayroll();
}

void CheckFirstUploadAdvices(const OEPayrollRq& upload, Account& account, Judge& judge) {
    Checker(upload, account, judge).CheckFirstUpload();
}
