#pragma once
// The tax table: one row for each tax law, and the calculation that uses them. There is no table until the program
// loads it (taxtablefile.h) or a test fills it.
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

enum TaxCategory : std::int32_t {
    FederalWithholdingTax = 0,
    DisabilityTax = 1,       // payroll items of type StateDisabilityItem
    UnemploymentTax = 2,     // StateUnemploymentItem
    StateWithholdingTax = 3, // StateWithholdingItem
    OtherFederalTax = 8,     // the laws of FederalLaw
    OtherTax = 9,            // OtherTaxItem
};

struct TaxLaw {
    enum Flag : std::uint32_t { Required = 2, FollowsStateWorked = 128 };
    enum : std::int32_t { EmployeePays = 2 };
    // For both kinds, the rate that is stored on paycheck lines may be used.
    enum Kind : std::int32_t { TaxedByRate = 1, TaxedByAmount = 2 };

    std::int32_t law = 0;
    std::string name;
    bool present = true;
    std::int32_t category = 0;
    std::int32_t jurisdiction = 0; // the number of its state; 0 = federal
    std::int16_t locality = 0;
    std::int32_t payer = 0;
    std::uint32_t flags = 0;
    std::int32_t kind = 0;        // a Kind; with any other value the rate stored on lines is not used
    std::int32_t computation = 1; // 0 = not known to the wage-base checks
    bool selfAdjusting = false;
    bool quarterlySelfAdjusting = false;
    std::optional<BalType> rate;
    std::optional<BalType> limit; // may be empty, or a percentage
    bool showsRate = false;       // belongs on the rates pane
    bool needsMisc[3] = {};
    bool rateFromItem = false;
    bool appliesToWork = true;
    bool appliesToResident = false;
    DateType32 effectiveBegin;
    DateType32 effectiveEnd;
    std::int32_t statusVersion = 0; // of the list of filing statuses that employees choose from

    std::optional<std::int64_t> LimitInCents() const; // nullopt if there is none; a percentage is no limit
};

std::int32_t TaxCategoryOf(std::int16_t payItemType); // returns a TaxCategory

enum TaxLawProperty : std::int32_t { NeedsMisc1 = 42, NeedsMisc2 = 43, NeedsMisc3 = 44, RateFromItem = 256 };

// Rules by which a state restricts an employee's other tax states.
enum StateRuleKind : std::int32_t { DisabilityIsWithholdingState = 1, UnemploymentIsWithholdingState = 2 };

// How a W-2 tracking type treats the taxes; the caller frees it.
struct CTaxTrackInfo {
    Util::TString description;
    std::map<std::int32_t, std::int32_t> effects; // by law

    std::int32_t AffectsLaw(std::int32_t law) const; // 16 and 17 are harmless for a new item
};

struct MiscInfoOfLaw {
    bool inForce = false;
    DateType32 effectiveBegin;
    DateType32 effectiveEnd;
};

// The calculation. Amounts are in cents; inputs stay until they are set again.
class TaxBaseProxy {
public:
    // The numbers of the inputs that the calculation reads, and of the date.
    enum Input : std::int32_t { Law = 1, TaxDate = 3, Gross = 4, ItemRate = 42, GrossBefore = 45 };

    virtual ~TaxBaseProxy() = default;

    void cc_setgiven(std::int32_t number, std::int64_t value) { m_given[number] = value; }
    void cc_setgiven_lwhratebox(Util::TextView rate) { m_rateBox = rate; } // per cent
    void cc_setecho(std::int32_t) {}
    void cc_calcfica() { Calculate(); }
    void cc_calcmedi() { Calculate(); }
    void cc_calcfuta() { Calculate(); }
    void cc_calcytdtax() { Calculate(); }
    void cc_calcsdi();
    std::int64_t cc_calcwhtax();
    bool cc_haserror() const { return m_error; }
    std::int64_t cc_getwages() const { return m_wages; }
    std::int64_t cc_gettax() const { return m_tax; }

    std::unique_ptr<CTaxTrackInfo> GetTaxTrackInfo(std::int32_t entry, std::uint32_t taxDate) const;
    std::unique_ptr<CTaxTrackInfo> cc_GetTaxTrackInfo(std::int32_t entry, std::uint32_t taxDate) const {
        return GetTaxTrackInfo(entry, taxDate);
    }
    bool cc_GetMiscInfoOfLaw(std::int32_t kind, std::int32_t law, std::uint32_t taxDate, MiscInfoOfLaw& out) const;

    // SetCalculation replaces the built-in calculation, for tests and for withholding, which has none. Amounts are in
    // cents.
    struct Result {
        std::int64_t wages = 0;
        std::int64_t tax = 0;
        bool error = false;
    };
    using Inputs = std::map<std::int32_t, std::int64_t>;
    void SetCalculation(std::function<Result(const Inputs&)> calculate) { m_calculate = std::move(calculate); }
    const Inputs& GetInputs() const { return m_given; }

protected:
    virtual const TaxLaw* FindLaw(std::int32_t law) const = 0;
    virtual const CTaxTrackInfo* FindTrackInfo(std::int32_t entry) const = 0;

private:
    void Calculate(bool byRateBox = false);
    void SetResult(const Result& result);
    std::optional<BalType> RateOf(const TaxLaw& law, bool byRateBox) const;
    std::int64_t Given(std::int32_t number) const;

    Inputs m_given;
    std::string m_rateBox;
    std::function<Result(const Inputs&)> m_calculate;
    std::int64_t m_wages = 0;
    std::int64_t m_tax = 0;
    bool m_error = false;
};

// The contents of the table.
struct TaxTableData {
    std::uint32_t version = 0;
    std::vector<TaxLaw> laws;
    std::map<std::int32_t, CTaxTrackInfo> tracking;               // by W-2 tracking type
    std::map<std::int32_t, std::vector<std::int32_t>> stateRules; // rule -> jurisdictions that have it
    DateType32 validFrom;                                         // the table does not cover earlier paychecks
    DateType32 validUntil;                                        // zero = no end
    DateType32 graceUntil;                                        // after it the table is out of date
};

class CTaxTable final : public TaxBaseProxy {
public:
    using StateType = VxEnumerations::StateType;
    enum TaxTableStatus : std::int32_t { InGracePeriod = 1, Usable = 2, Current = 4, TooOld = 8 };

    static CTaxTable* GetTaxTable(bool show = false); // null = there is none
    static CTaxTable& Fill(TaxTableData data);        // keeps the address: callers hold the table across an update
    static void Remove();

    std::uint32_t GetVersion() const { return m_data.version; } // below 1000 is shown as "none"
    void SetVersion(std::uint32_t version) { m_data.version = version; }
    std::int32_t GetTaxTableStatus(DateType32 date) const;

    // The laws of a category in a jurisdiction.
    std::int32_t CountLaws(std::int32_t category, std::int32_t jurisdiction) const;
    const TaxLaw* GetLaw(std::int32_t category, std::int32_t jurisdiction, std::int32_t index) const;
    const TaxLaw* DescribeLaw(std::int32_t law) const { return FindLaw(law); }
    bool AcceptsLaw(std::int32_t law) const;
    bool AppliesTo(std::int32_t law, std::int32_t jurisdiction, bool work) const;
    bool Ask(std::int32_t law, std::int32_t property) const; // whether the law has that TaxLawProperty
    bool ShowsRate(std::int32_t law) const;
    bool GetRate(std::int32_t law, BalType& rate) const; // returns false if the law has no rate
    bool GetLimit(std::int32_t law, BalType& limit) const;
    bool StateRule(std::int32_t rule, std::int32_t jurisdiction) const;

    static std::int32_t JurisdictionOfState(StateType state) { return state; }
    static StateType StateOfJurisdiction(std::int32_t jurisdiction) { return jurisdiction; }
    const TaxLaw* FindLocality(std::int16_t locality) const;

    std::optional<std::int32_t> GetTrackingEntry(std::int32_t w2Tracking) const;

private:
    const TaxLaw* FindLaw(std::int32_t law) const override;
    const CTaxTrackInfo* FindTrackInfo(std::int32_t entry) const override;

    TaxTableData m_data;
};

// --- free functions

// Gets the lower federal unemployment rate, the one with credit. Without a table `rate` is left unchanged.
void GetPayItemRateFromTable(std::int16_t type, VxEnumerations::StateType state, std::int16_t locality, std::int32_t,
                             std::int16_t special, std::int32_t, BalType& rate, DateType32 date);
// Whether the state has a tax of that payroll item type.
bool VXPStateFieldNeeds(std::int16_t type, VxEnumerations::StateType state);
// Converts MajorHalf or MinorHalf to the two flags of a line.
void MapCompanyPaidToMajorMinor(std::int32_t kind, std::uint8_t& major, std::uint8_t& minor);
// The states in which employees live or work.
void FindAllStatesLivedOrWorked(VxEnumerations::StateType (&states)[53], std::int16_t& count);

class CTaxTableSubscriber {
public:
    static Util::TString GetSubscriberID() { return {}; } // the tax table names no subscriber
};

void CheckForNewTaxes();

#pragma GCC visibility pop
