#include "exchange/formatterfactory.h"

#include "exchange/payrolldatarequestformatter.h"
#include "exchange/payrolldataresponseformatter.h"
#include "exchange/payrolldatawarningformatter.h"
#include "exchange/payrollupdateresponseformatter.h"
#include "exchange/summarydata.h"
#include "host/small/statereset.h"

#include <array>

namespace {

std::array<std::unique_ptr<CWendraDataFormatter>, WarningSummary + 1> formatters; // by kind of summary

std::unique_ptr<CWendraDataFormatter> NewFormatter(SummaryKind kind) {
    if (kind == DataRequestSummary) return std::make_unique<CPayrollDataRequestFormatter>();
    if (kind == DataResponseSummary)
        return std::make_unique<CPayrollDataResponseFormatter>(formatters[DataRequestSummary].get());
    if (kind == UpdateResponseSummary) return std::make_unique<CPayrollUpdateResponseFormatter>();
    if (kind == WarningSummary) return std::make_unique<PayrollDataWarningResponseFormatter>();
    return std::make_unique<CWendraDataFormatter>();
}

} // namespace

CWendraDataFormatter* GetFormatterFor(const std::shared_ptr<CWendraSummaryData>& summary) {
    if (!summary) return nullptr;
    const SummaryKind kind = summary->GetKind();
    if (kind < PlainSummary || kind > WarningSummary) return nullptr;
    std::unique_ptr<CWendraDataFormatter>& formatter = formatters[static_cast<std::size_t>(kind)];
    if (!formatter) formatter = NewFormatter(kind);
    formatter->SetSummary(summary);
    return formatter.get();
}

void DeleteFormatters() { formatters = {}; }

const StateReset stateReset(DeleteFormatters, StateReset::DestroyObjects);
