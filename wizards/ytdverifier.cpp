#include "wizards/ytdverifier.h"

#include "host/corekit/format.h"
#include "host/corekit/log.h"
#include "host/journalengine/checkpoint.h"
#include "host/ledgerentries/payitem.h"
#include "host/wagecalc/ytdrecords.h"

#include <algorithm>
#include <optional>
#include <string>

namespace {

using StoredRecords = std::map<std::string, VXPayrollYTD>; // by GetKey

std::string GetKey(std::int32_t payItem, YTDPeriodType type, std::int32_t period) {
    return Util::FormatText("%d-%d-%d", payItem, static_cast<std::int32_t>(type), period);
}

std::int32_t PeriodCount(const VXPayrollYTDCalendar& calendar) {
    return std::min(calendar.GetPeriodCount(), PayYTDTag::quarters);
}

std::optional<StoredRecords> Read(std::int32_t employee, std::int32_t year) {
    std::vector<VXPayrollYTD> records;
    if (VXBusinessObjectFactory::GetVXPayrollYTDBusinessObject().Read(year, employee, records) < 0) return {};
    StoredRecords byKey;
    for (const VXPayrollYTD& record : records) {
        byKey.try_emplace(GetKey(record.GetPayItem(), record.GetPeriodType(), record.GetPeriodIndex()), record);
    }
    return byKey;
}

// Returns true if the four amounts are equal.
bool Compare(const VXPayrollYTD& stored, const PayYTDTag& sums, std::int32_t period) {
    const auto i = static_cast<std::size_t>(period);
    return stored.GetAmount() == sums.amount[i] && stored.GetWageBase() == sums.wageBase[i] &&
           stored.GetTipsWageBase() == sums.tipsWageBase[i] &&
           stored.GetIncomeSubjectToTax() == sums.incomeSubjectToTax[i];
}

void ReportDifference(const CName& employee, const CCPayItem& item, std::int32_t period, std::int32_t year) {
    ProblemCheckpoint checkpoint(HERE);
    if (employee.GetRecNum() == 0) {
        checkpoint.LogProblem("company ytd does not match trans for payroll item: %s period: %i year: %i.",
                              item.GetName().c_str(), period, year);
        checkpoint.Record(item);
        return;
    }
    checkpoint.LogProblem("employee ytd does not match trans for employee:%s payroll item: %s period: %i year: %i.",
                          employee.GetName().c_str(), item.GetName().c_str(), period, year);
    checkpoint.Record(employee);
}

bool Verify(const CName& employee, std::int32_t year, const PayYTDMap& items, const StoredRecords& stored) {
    const VXPayrollYTDCalendar calendar(CreateDate(1, 1, year));
    for (const auto& [item, sums] : items) {
        for (std::int32_t period = 0; period < PeriodCount(calendar); ++period) {
            const auto record = stored.find(GetKey(item, YTDQuarter, period));
            if (record != stored.end() && Compare(record->second, sums, period)) continue;
            ReportDifference(employee, CCPayItem(item), period, year);
            return false;
        }
    }
    return true;
}

std::vector<VXPayrollYTD> MakeRecords(std::int32_t employee, std::int32_t year, const PayYTDMap& items) {
    const VXPayrollYTDCalendar calendar(CreateDate(1, 1, year));
    std::vector<VXPayrollYTD> records;
    for (const auto& [item, sums] : items) {
        for (std::int32_t period = 0; period < PeriodCount(calendar); ++period) {
            const auto i = static_cast<std::size_t>(period);
            VXPayrollYTD& record = records.emplace_back();
            record.SetEmployee(employee);
            record.SetPayItem(item);
            record.SetPeriodType(YTDQuarter);
            record.SetPeriodIndex(period);
            record.SetPeriodBegin(calendar.GetPeriodBegin(period));
            record.SetPeriodEnd(calendar.GetPeriodEnd(period));
            record.SetYear(year);
            record.SetAmount(sums.amount[i]);
            record.SetWageBase(sums.wageBase[i]);
            record.SetTipsWageBase(sums.tipsWageBase[i]);
            record.SetIncomeSubjectToTax(sums.incomeSubjectToTax[i]);
        }
    }
    return records;
}

bool Rebuild(const CName& employee, std::int32_t year, const PayYTDMap& items) {
    const std::vector<VXPayrollYTD> records = MakeRecords(employee.GetRecNum(), year, items);
    Log::Information("Writing payroll ytd records...");
    if (VXBusinessObjectFactory::GetVXPayrollYTDBusinessObject().Write(records) < 0) {
        ProblemCheckpoint(HERE).ProblemNotFixed(
            "Error saving ytd records for employee: %s for year: %d.", employee.GetName().c_str(), year);
        return false;
    }
    ProblemCheckpoint(HERE).ProblemFixed(ProblemCheckpoint::RecordsRebuilt);
    return true;
}

} // namespace

Util::Status VXPayrollYTDVerifier::Execute(const VerifyEmpYTDMap& employees) const {
    ProblemCheckpoint(HERE).LogInformation("\n\n==============================* BEGIN PAYROLL YTD DATA "
                                           "VERIFICATION/REBUILD *========================\n\n");
    Util::Status result = Util::Status::GetSucceeded();
    for (const auto& [record, tag] : employees) {
        for (const auto& [year, items] : tag.years) {
            ProblemCheckpoint(HERE).LogInformation(
                " Verification/Rebuild of payroll ytd for %s record of year %d", tag.employee.GetName().c_str(), year);
            const Util::Status status = Process(tag.employee, year, items);
            if (status.Succeeded()) continue;
            if (!m_rebuild) return status;
            if (result.Succeeded()) result = status;
        }
    }
    ProblemCheckpoint(HERE).LogInformation(
        "\n\n==============================* END PAYROLL YTD DATA VERIFICATION/REBUILD *========================\n\n");
    return result;
}

Util::Status VXPayrollYTDVerifier::Process(const CName& employee, std::int32_t year, const PayYTDMap& items) const {
    Log::Information("Reading payroll ytd records...");
    const std::optional<StoredRecords> stored = Read(employee.GetRecNum(), year);
    const bool done = stored && (m_rebuild ? Rebuild(employee, year, items) : Verify(employee, year, items, *stored));
    return done ? Util::Status::GetSucceeded() : Util::Status::GetFailed();
}
