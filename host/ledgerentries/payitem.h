#pragma once
// Payroll items: everything that a paycheck can list, from the salary to the local tax.
#include "host/corekit/baltype.h"
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/recordstore/element.h"

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

enum PayItemKind : std::int16_t {
    SalaryItem = 0,
    HourlyItem = 1,
    CommissionItem = 2,
    AdditionItem = 3,
    DeductionItem = 4,
    ContributionItem = 5, // of the company
    FederalTaxItem = 6,
    StateWithholdingItem = 7,
    StateDisabilityItem = 8,
    StateUnemploymentItem = 9,
    OtherTaxItem = 10, // local
    DirectDepositItem = 11,
    BonusItem = 12,
};

enum SpecialPayItem : std::int16_t {
    MedicareCompany = 1,
    SocialSecurityCompany = 2,
    MedicareEmployee = 3,
    SocialSecurityEmployee = 4,
    FederalWithholding = 5,
    FederalUnemployment = 6,
    SpecialSalary = 7,
    SalarySick = 8,
    SalaryVacation = 9,
    HourlySick = 10,
    HourlyVacation = 11,
    AdvanceEarnedIncomeCredit = 12,
    DirectDeposit = 13,
    WorkersComp = 14,
};

// What the quantity of a payroll item counts. Any other value means all hours.
enum PayItemQuantityKind : std::int16_t { QuantityNotHours = 0, QuantityRegularAndOvertimeHours = 1 };

// The tax laws of the special federal items.
enum FederalLaw : std::int16_t {
    SocialSecurityEmployeeLaw = 61,
    SocialSecurityCompanyLaw = 62,
    MedicareEmployeeLaw = 63,
    MedicareCompanyLaw = 64,
    FutaWithCreditLaw = 65,
    FutaWithoutCreditLaw = 66,
};

inline constexpr std::int16_t otherLocalTax = 177; // a locality that several items may have

// A rate that was in force until its sunset date; a zero date ends the list.
struct RateChangeTag {
    BalType rate;
    DateType32 date;
};

struct QuarterlyRates {
    std::int32_t year = 0;
    BalType first, second, third, fourth;
};

struct AffectedTax {
    std::uint32_t item = 0;
};

struct PayItemRecord : ListRecord {
    static constexpr std::int32_t nameWidth = 31;
    static constexpr std::int32_t stateIdWidth = 20;

    std::int16_t type = SalaryItem;
    std::int16_t special = 0;
    std::int32_t detailType = 0;
    std::int16_t taxLaw = 0; // 0 = derived from the other fields
    VxEnumerations::StateType state = 0;
    std::int16_t locality = 0;
    std::uint8_t employeePaid = 0;
    std::int16_t serviceId = 0;
    std::uint8_t toSend = 0;
    std::int8_t onService = -1; // -1 = derived from the type
    std::string depositFrequency;
    BalType defaultAmount;
    std::vector<RateChangeTag> formerRates;
    std::vector<QuarterlyRates> quarterlyRates;
    BalType limit;
    std::uint8_t adjustGross = 0;
    std::uint8_t basedOnQuantity = 0;
    std::int16_t quantityKind = QuantityNotHours; // a PayItemQuantityKind
    std::uint8_t allocateCost = 0;
    std::uint32_t expenseAccount = 0;
    std::uint32_t liabilityAccount = 0;
    std::uint32_t taxAuthority = 0;
    std::string stateId; // the company's account number at the agency
    std::int16_t w2Tracking = 0;
    BalType overtimeMultiplier;
    std::uint8_t futaCredit = 0;
    DateType32 policyExpiry;
    std::string ruleFrequency; // of the payment template
    std::uint8_t nonAnnual = 0;
    std::uint8_t hasPaySchedule = 0;
    std::int16_t payScheduleNumber = 0;
    DateType32 payScheduleDate;
    std::vector<AffectedTax> affectedTaxes;

    static const RecordTable<PayItemRecord>& Table();
};
extern template class Stored<PayItemRecord>;

class CPaymentTemplate {
public:
    explicit CPaymentTemplate(std::string frequency) : m_frequency(std::move(frequency)) {}
    Util::TString GetRulesFrequencyID() const { return m_frequency; }

private:
    std::string m_frequency;
};

class CPayItem : public CAbstractEdListElement {
public:
    CPayItem() : CPayItem(0) {}
    explicit CPayItem(std::int32_t record, std::int32_t feature = 1);

    std::int32_t GetListType() const override;

    std::int16_t GetPayItemType() const { return m_item->type; }
    void SetPayItemType(std::int16_t type) { m_item.Set(&PayItemRecord::type, type); }
    std::int16_t GetSpecial() const { return m_item->special; }
    void SetSpecial(std::int16_t special) { m_item.Set(&PayItemRecord::special, special); }
    std::int32_t GetDetailType() const; // for a tax item, its tax law
    std::int16_t GetTaxLaw() const;     // 0 none, may be negative
    VxEnumerations::StateType GetState() const { return m_item->state; }
    void SetState(VxEnumerations::StateType state) { m_item.Set(&PayItemRecord::state, state); }
    std::int16_t GetLocality() const { return m_item->locality; }
    void SetLocality(std::int16_t locality) { m_item.Set(&PayItemRecord::locality, locality); }
    std::uint8_t GetIsEmployeeRec() const { return m_item->employeePaid; }
    void SetIsEmployeeRec(std::uint8_t flag) { m_item.Set(&PayItemRecord::employeePaid, flag); }

    std::int16_t GetPayrollServiceID() const { return m_item->serviceId; }
    void SetPayrollServiceID(std::int16_t id) { m_item.Set(&PayItemRecord::serviceId, id); }
    void SetPayrollServiceID(); // always assigns a new ID
    std::uint8_t GetToSend() const { return m_item->toSend; }
    void SetToSend(std::uint8_t flag) { m_item.Set(&PayItemRecord::toSend, flag); }
    std::uint8_t GetOnPayrollService() const;
    void SetOnPayrollService(std::uint8_t flag) { m_item.Set(&PayItemRecord::onService, flag ? 1 : 0); }
    Util::TString GetDepositFrequency() const { return m_item->depositFrequency; }
    void SetDepositFrequency(Util::TextView text);

    BalType GetDefaultAmount(DateType32 = {}) const { return m_item->defaultAmount; }
    void SetDefaultAmount(BalType amount) { m_item.Set(&PayItemRecord::defaultAmount, amount); }
    BalType GetTaxRate(DateType32 date) const;
    RateChangeTag GetHistoricalRate(std::int16_t index) const;
    void ClearHistoricalRates() { m_item.Edit().formerRates.clear(); }
    void AddHistoricalRate(BalType rate, DateType32 sunset) { m_item.Edit().formerRates.push_back({rate, sunset}); }
    void GetQuarterlyTaxRates(std::int32_t year, BalType (&rates)[4]) const; // January to March first
    void GetQuarterlyTaxRates(DateType32 date, BalType (&rates)[4]) const {
        GetQuarterlyTaxRates(date.GetYear(), rates);
    }
    void SetQuarterlyTaxRates(std::int32_t year, const BalType (&rates)[4]);
    BalType GetLimit(DateType32 = {}) const { return m_item->limit; }
    void SetLimit(BalType limit) { m_item.Set(&PayItemRecord::limit, limit); }
    std::uint8_t GetAdjustGross() const { return m_item->adjustGross; }
    void SetAdjustGross(std::uint8_t flag) { m_item.Set(&PayItemRecord::adjustGross, flag); }
    std::uint8_t GetBasedOnQuantity() const { return m_item->basedOnQuantity; }
    void SetBasedOnQuantity(std::uint8_t flag) { m_item.Set(&PayItemRecord::basedOnQuantity, flag); }
    std::int16_t GetQuantityKind() const { return m_item->quantityKind; }
    std::uint8_t GetAllocateCost() const { return m_item->allocateCost; }
    void SetAllocateCost(std::uint8_t flag) { m_item.Set(&PayItemRecord::allocateCost, flag); }
    BalType GetOTMultiplier() const { return m_item->overtimeMultiplier; }
    void SetOTMultiplier(BalType multiplier) { m_item.Set(&PayItemRecord::overtimeMultiplier, multiplier); }

    // These getters return an invalid object if the reference is not set.
    CAccnt GetExpenseAccount() const { return CAccnt(static_cast<std::int32_t>(m_item->expenseAccount)); }
    void SetExpenseAccount(const CAccnt& account);
    CAccnt GetLiabilityAccount() const { return CAccnt(static_cast<std::int32_t>(m_item->liabilityAccount)); }
    void SetLiabilityAccount(const CAccnt& account);
    CName GetTaxAuthority() const { return CName(static_cast<std::int32_t>(m_item->taxAuthority)); }
    void SetTaxAuthority(const CName& agency);
    Util::TString GetStateID() const { return m_item->stateId; }
    void SetStateID(Util::TextView text);

    std::int16_t GetW2Tracking() const { return m_item->w2Tracking; }
    void SetW2Tracking(std::int16_t tracking) { m_item.Set(&PayItemRecord::w2Tracking, tracking); }
    std::uint8_t GetFUTA_Credit() const { return m_item->futaCredit; }
    void SetFUTA_Credit(std::uint8_t flag) { m_item.Set(&PayItemRecord::futaCredit, flag); }
    DateType32 GetPolicyExpiryDate() const { return m_item->policyExpiry; }
    void SetPolicyExpiryDate(DateType32 date) { m_item.Set(&PayItemRecord::policyExpiry, date); }
    CPaymentTemplate GetPaymentTemplate() const { return CPaymentTemplate(m_item->ruleFrequency); }
    std::uint8_t GetIsNonAnnual() const { return m_item->nonAnnual; }
    std::uint8_t GetHasPaySchedule() const { return m_item->hasPaySchedule; }
    std::int16_t GetPayScheduleNumber() const { return m_item->payScheduleNumber; }
    DateType32 GetPayScheduleDate() const { return m_item->payScheduleDate; }

    bool IsTax() const { return m_item->type >= FederalTaxItem && m_item->type <= OtherTaxItem; }
    bool IsLocalTax() const { return m_item->type == OtherTaxItem; }
    bool IsCompanyPaidTax() const { return IsTax() && !m_item->employeePaid; }
    bool IsDirDep() const { return m_item->type == DirectDepositItem; }
    // The list is also written separately from the item's other fields (see taxability.h), so each call reads it from
    // the file, unless it was changed on this object.
    std::vector<AffectedTax> GetAffectedTaxes() const;
    bool AffectsTaxes() const { return !GetAffectedTaxes().empty(); }
    bool AffectsTax(std::int32_t taxItem) const;
    bool IsSelfAdjustingTax() const;
    bool IsQuarterlySelfAdjustingTax() const;
    static VxEnumerations::StateType GetLocalityState(std::int16_t locality);

    const PayItemRecord& Fields() const { return *m_item; }
    PayItemRecord& EditFields() { return m_item.Edit(); }

protected:
    RecordPart* Part(std::int32_t index) override { return index == 0 ? &m_item : nullptr; }
    std::int32_t NameWidth() const override { return PayItemRecord::nameWidth; }
    bool HasParents() const override { return false; }
    void SetItemType(std::int16_t type) override { SetPayItemType(type); }

    Stored<PayItemRecord> m_item;
};

class CCPayItem : public CPayItem {
public:
    CCPayItem() : CCPayItem(0) {}
    explicit CCPayItem(std::int32_t record, std::int32_t feature = 1) : CPayItem(record, feature) {}
    CCPayItem(const CPayItem& item) : CPayItem(item) {}

    enum Payer : std::int16_t { CompanyPaid = 1, EmployeePaid = 2, EitherPayer = 3 };

    // The Find functions load the item that they find into this object, or make it invalid, and return the object. They
    // discard unsaved changes, so never call them on an object that is being filled in.
    CCPayItem& FindSpecialPayItem(std::int16_t special);
    // `member` is a Payer.
    CCPayItem& FindStatePayItem(std::int16_t type, VxEnumerations::StateType state, std::int16_t member);
    CCPayItem& FindLocalityPayItem(); // by the locality that was set on the object

    static bool AnyOvertimeItemsExist();

    static constexpr auto nameTaken = static_cast<std::int32_t>(0x80040805);
    // Sets the name, appending a number if it is taken. Returns false if a read fails.
    bool SetUniqueName(Util::TextView text);
    Util::Status ValidateName(Util::TextView text) const; // fails with nameTaken, or another code if it is empty
    // Fills in the fields that a stored item must have.
    void FixDiskRecord(std::int32_t isNew, std::int32_t = 0, std::int32_t = 0);
    bool TrimSpacesAndResolveNameConflicts(bool resolve, bool& needsWrite); // returns true on failure
    std::int32_t SetupPaymentTemplate();
    std::int32_t SetDefaultTaxability(); // the item must be stored; returns a negative value on failure
    // Adds this stored tax item to all items that affect every tax. On failure it returns false and changes none of
    // them.
    bool TaxSetDefaultItems();

    std::int32_t CanMerge(const CCPayItem& into) const; // returns 0 if the merge is allowed
};

EdListTag* GetPayItemListPtr();

bool PayItemIsSick(const CCPayItem& item);
bool PayItemIsVacation(const CCPayItem& item);
bool PayItemIsOvertime(const CCPayItem& item);
bool PayItemIsRegular(const CCPayItem& item);

#pragma GCC visibility pop
