#pragma once
// Balancing compares what a company has filed and paid for the earlier quarters of this year ("entered") with its
// payroll records ("computed"), before the tax service takes over. The sign-up wizard and the tax form reconciler share
// it. Wages, taxes and payments are all positive here.
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

class CCPayItem;
class CPreServiceDisburseAdviceData;

// On the entered side, the line of the payments holds what the other lines say should have been paid.
namespace FederalLine {
enum : std::int16_t { IncomeTax, SocialSecurityWages, SocialSecurityTips, MedicareWages, AdvanceCredit, Payments };
}
namespace TaxLine {
enum : std::int16_t { WageBase, EmployeePaid, CompanyPaid, Payments }; // only a self-adjusting tax has a wage base
}

// The state and local taxes that the service handles.
class OtherTaxesList {
public:
    struct Tax {
        std::int32_t item = 0;
        VxEnumerations::StateType state = 0;
        bool employeePaid = false;
    };

    OtherTaxesList(); // reads the payroll item list

    std::int32_t GetCount() const { return static_cast<std::int32_t>(m_taxes.size()); }
    bool Has(std::int32_t index) const { return index >= 0 && index < GetCount(); }
    const Tax& operator[](std::int32_t index) const { return m_taxes.at(static_cast<std::size_t>(index)); }
    std::optional<std::int32_t> FindIndex(std::int32_t item) const;
    // Writes the distinct states and returns their number, or 0 if they don't fit.
    std::int16_t GetStatesToReconcile(VxEnumerations::StateType* states, std::int32_t maxStates) const;

private:
    std::vector<Tax> m_taxes;
};

class BalancingData {
public:
    static constexpr std::int16_t lineCount = 10;
    static constexpr std::int32_t yearToDate = 4; // in place of a quarter, 0 to 3
    static constexpr std::int32_t federal = -1;   // in place of an index in the tax list

    using Lines = std::array<BalType, lineCount>;
    struct Amounts {
        Lines entered, computed;
    };

    // One line, summed over the earlier quarters.
    struct Comparison {
        BalType entered = BalFromCents(0), computed = BalFromCents(0);

        BalType Difference() const { return BalSubtract(entered, computed); }
        bool Differs() const { return BalAbs(Difference()) > BalType_ONE_DOLLAR; }
    };

    // What is still owed for the start quarter.
    struct Due {
        BalType amount = BalFromCents(0);
        bool overpaid = false; // a tax was overpaid by more than a dollar; it counts as zero
    };

    // Loads the stored amounts of the start date's year; those of a tax only if `accepts` is null or returns true.
    using LineFilter = bool (*)(std::int32_t item, std::int32_t line);
    BalancingData(DateType32 start, bool gather, LineFilter accepts = nullptr);

    // Computes the quarters up to the start quarter, and the year to date. Returns false if a read fails or the user
    // cancels; the amounts must not be compared then.
    bool GetVXTxData();
    bool GatheringFailed() const { return m_gatheringFailed; }
    // Stores the entered amounts of the earlier quarters. Refused if the stored ones could not be loaded.
    bool Store() const;
    void TakeEntriesOf(const BalancingData& other); // for when `other` could not store them

    std::int32_t GetNumPrevQuarters() const { return m_priorQuarters; }
    const OtherTaxesList& GetTaxes() const { return m_taxes; }
    bool IsAskedFor(std::int32_t tax) const; // the wizard skips a user-defined local tax without a rate

    // These return null for a quarter or tax that does not exist.
    Amounts* Find(std::int32_t quarter, std::int32_t tax);
    const Amounts* Find(std::int32_t quarter, std::int32_t tax) const;
    void Enter(std::int32_t quarter, std::int32_t tax, const Lines& entered); // and computes the expected payments
    void ComputeExpectedTotal(std::int32_t quarter, std::int32_t tax);

    Comparison Compare(std::int32_t tax, std::int16_t line) const;
    bool IsBalanced(std::int32_t tax) const; // in wages and withholding; payments don't count

    // All are zero until the data is gathered.
    Due GetFederalDue() const; // without FUTA
    Due GetFutaDue() const;
    Due GetTaxDue(std::int32_t tax) const;
    Due GetTotalDue() const;

private:
    bool Load(LineFilter accepts);
    DateType32 FirstDayOf(std::int32_t quarter) const;
    bool GatherPeriod(std::int32_t quarter, DateType32 end, bool isPrior);
    bool GatherWagesAndTaxes(std::int32_t quarter, DateType32 end);
    bool GatherPayments(std::int32_t quarter, DateType32 end);
    Due GetDue(const CCPayItem& item) const;

    DateType32 m_start;
    std::int32_t m_priorQuarters;
    OtherTaxesList m_taxes;
    std::array<std::vector<Amounts>, yearToDate + 1> m_periods; // the federal amounts, then those of each tax
    const CPreServiceDisburseAdviceData* m_pPreServiceDisburseAdviceData = nullptr;
    bool m_listIsComplete = false;
    bool m_loaded = false;
    bool m_gatheringFailed = false;
};
