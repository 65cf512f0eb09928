#pragma once
// Lets a host's tax form screens reconcile what the user has filed and paid in this year with the payroll records, and
// start the first upload. It shares the stored amounts with the sign-up wizard.
//
// An amount is addressed by quarter (0 to 3, or 4 for the year to date), tax and line:
//     federal   0 income tax, 1 Social Security wages, 2 its tips, 3 Medicare wages, 4 advance credit, 5 payments
//     other     0 wage base of a self-adjusting tax, else 1 employee-paid or 2 company-paid tax; 3 payments
// Out of range, a getter returns an empty value and nothing is stored.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"
#include "wizards/initialsend.h"

#include <cstdint>
#include <memory>

class BalancingData;

namespace VXCPS {

enum DeferVXTxInitialization : std::int32_t { DeferGathering = 0, GatherNow = 1 };
enum FederalOtherType : std::int32_t { FederalTaxes = 0, StateOrLocalTax = 1 }; // only the second has a tax index
enum VXTxOrUserType : std::int32_t { CompanyFileAmount = 0, UserAmount = 1 };
enum PreviousOrCurrentType : std::int32_t { PreviousQuarters = 0, CurrentQuarter = 1 };

class PAYROLL_API TaxFormReconciler {
public:
    explicit TaxFormReconciler(DeferVXTxInitialization when);
    ~TaxFormReconciler();
    TaxFormReconciler(const TaxFormReconciler&) = delete;
    TaxFormReconciler& operator=(const TaxFormReconciler&) = delete;

    std::int32_t GetNumPrevQuarters() const;
    std::int32_t GetNumOtherTaxes() const;
    // The arrays of these two need room for GetNumOtherTaxes() elements.
    std::int16_t GetStatesToReconcile(VxEnumerations::StateType* states) const;
    void GetTaxIndicesByState(VxEnumerations::StateType state, std::int16_t* selfAdjusting, std::int16_t* others,
                              std::int16_t& selfAdjustingCount, std::int16_t& otherCount) const;
    Util::TString GetTaxName(std::int32_t tax) const;
    std::uint8_t isEmployeePaid(std::int32_t tax) const;

    BalType GetAmount(std::int32_t quarter, FederalOtherType kind, std::int32_t tax, VXTxOrUserType side,
                      std::int32_t line) const;
    void StoreUserAmount(std::int32_t quarter, FederalOtherType kind, std::int32_t tax, std::int32_t line,
                         BalType amount);
    // These put what should have been paid into the user's line of the payments.
    void CalculateFederal();
    void CalculateState();

    // Both allow a difference of one dollar, and return false if the payroll records could not be gathered.
    std::uint8_t IsBalanced(FederalOtherType kind, std::int32_t tax) const;
    std::uint8_t ArePaymentsCorrect(PreviousOrCurrentType period, FederalOtherType kind, std::int32_t tax) const;

    // What is still owed for this quarter; zero without gathering. An overpaid tax counts as zero, and sets the flag,
    // which may be null, if it is overpaid by more than a dollar.
    BalType Get941ToPay(std::uint8_t* overpaid) const;
    BalType GetFutaToPay(std::uint8_t* overpaid) const;
    BalType GetOtherToPay(std::uint8_t* overpaid, std::int32_t tax) const;

    bool SaveState(); // returns false if the amounts were not stored
    // Posts the command that sends the data. InitialDataSent only means that it was posted.
    InitialPSDataResultType SendInitialData(std::uint8_t earlySignup, std::uint8_t fileThisQtr, DateType32 initialDate);

private:
    std::unique_ptr<BalancingData> m_data;
};

} // namespace VXCPS
