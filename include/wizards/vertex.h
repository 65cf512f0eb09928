#pragma once
// Compares the host's taxes of a paycheck with those of an external tax engine, and logs both side by side.
//
// The host calls InitPaycheckInfo; then for each tax StartParams, the setters, EndParams and SetVXTaxCalcResult; and
// last DisplayCalcResults and Clear. Without an engine, the operations that need one return E_FAIL. A failure of the
// engine is raised with RaiseComError.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"
#include "host/windows/results.h"

#include <cstdint>

class CPaycheck;

using VtxTaxCalcType = std::int32_t; // 1 to 13: the host's number of a federal or state tax

class PAYROLL_API CVtxTaxCalc {
public:
    static HRESULT EnableCalc(std::uint8_t) { return S_OK; }
    static std::uint8_t IsEnabled() { return 0; } // the comparison runs only for a host that skips this check

    // Creates the engine if needed. The pay periods are counted up to `periodDate`.
    static HRESULT InitPaycheckInfo(DateType32 checkDate, DateType32 periodDate, const CPaycheck& paycheck);

    static HRESULT StartParams(VtxTaxCalcType kind);
    static HRESULT StartVXOtherTaxParams(std::int16_t law);
    static HRESULT SetParamFilingStatus(std::uint32_t status);
    static HRESULT SetParamAllowances(std::int16_t allowances);
    // The engine takes whole dollars.
    static HRESULT SetParamExtraTaxAmt(BalType amount);
    static HRESULT SetParamWageBase(BalType amount);
    static HRESULT SetParamYTDWageBase(BalType amount);
    static HRESULT SetParamYTDTaxAmt(BalType amount);
    static HRESULT EndParams();

    // These return S_FALSE if the table of results is full.
    static HRESULT SetVXTaxCalcResult(VtxTaxCalcType kind, std::int32_t payItem, double tax);
    static HRESULT SetVXOtherTaxCalcResult(std::int16_t law, std::int32_t payItem, double tax);

    static HRESULT DisplayCalcResults();
    static HRESULT Clear(std::uint8_t release); // empties the results, and with `release` gives up the engine
};
