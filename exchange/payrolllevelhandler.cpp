#include "exchange/payrolllevelhandler.h"

#include "exchange/psqueue.h"
#include "host/corekit/log.h"
#include "service/behaviours.h"
#include "service/ddsendhelper.h"

#include <algorithm>
#include <optional>

namespace {

using Level = CPayrollLevelHandler::PayrollLevel;
using Field = CPayrollLevelHandler::Field;
using EmployeeManagement::SubscriptionDrivenBehaviors;

#include "exchange/payrolllevels.inc"

constexpr CPayrollLevelHandler::PayrollLevelFieldInfo allowed{true};

bool queueExists = false;
std::optional<bool> choiceOfQueue; // whether a direct deposit transfer sends the whole payroll

bool SendsWholePayroll() {
    if (!queueExists) return DDSendHelper::IsDDSendAvailable();
    if (!choiceOfQueue) choiceOfQueue = DDSendHelper::IsDDSendAvailable();
    return *choiceOfQueue;
}

std::span<const Field> FieldsOf(Level level) {
    switch (level) {
    case CPayrollLevelHandler::DirectDepositLevel:
        if (SendsWholePayroll()) return fieldsOfOstrel;
        return fieldsOfDirectDeposit;
    case CPayrollLevelHandler::OstrelLevel: return fieldsOfOstrel;
    case CPayrollLevelHandler::BalanceFileLevel: return fieldsOfBalanceFile;
    case CPayrollLevelHandler::UsageDataLevel: return fieldsOfUsageData;
    case CPayrollLevelHandler::CloudLevel: return fieldsOfCloud;
    }
    return {};
}

Level LevelOf(PayrollServiceQueueItemType item, PayrollServiceTransferType transfer) {
    if (item == UsageDataQueueItem) return CPayrollLevelHandler::UsageDataLevel;
    if (item != DataQueueItem) return CPayrollLevelHandler::OstrelLevel;
    switch (transfer) {
    case DirectDepositTransfer: return CPayrollLevelHandler::DirectDepositLevel;
    case BalanceFileTransfer: return CPayrollLevelHandler::BalanceFileLevel;
    case CloudTransfer: return CPayrollLevelHandler::CloudLevel;
    default: return CPayrollLevelHandler::OstrelLevel;
    }
}

const char* NameOf(PayrollServiceQueueItemType item) {
    return item == DataQueueItem ? "Data Item" : item == UsageDataQueueItem ? "Usage Data Item" : "Unknown";
}

const char* NameOf(PayrollServiceTransferType transfer) {
    constexpr const char* names[] = {"Default", "Direct Deposit", "Ostrel", "Balance File", "Cloud"};
    return transfer > DefaultTransfer && transfer <= CloudTransfer ? names[transfer] : names[0];
}

const char* NameOf(Level level) {
    constexpr const char* names[] = {"Direct Deposit", "Ostrel", "Balance File", "Usage Data", "Cloud"};
    return level >= 0 && level < std::ssize(names) ? names[level] : "Unknown";
}

void LogLevelUsed(PayrollServiceQueueItemType item, PayrollServiceTransferType transfer, Level level) {
    Log::Detail(
        "PAYROLL_LEVEL: PS Queue Item Type = %s; PS Transfer Type = %s; Level = %s%s", NameOf(item), NameOf(transfer),
        NameOf(level), SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData() ? " + CLOUD" : "");
}

bool Has(std::span<const Field> fields, const Field& field) { return std::ranges::binary_search(fields, field); }

} // namespace

CPayrollLevelHandler::CPayrollLevelHandler(PayrollServiceQueueItemType item, PayrollServiceTransferType transfer)
    : m_fields(FieldsOf(LevelOf(item, transfer))) {
    LogLevelUsed(item, transfer, LevelOf(item, transfer));
}

CPayrollLevelHandler::CPayrollLevelHandler(PayrollLevel level) : m_fields(FieldsOf(level)) {
    LogLevelUsed(EnrollQueueItem, DefaultTransfer, level);
}

const CPayrollLevelHandler::PayrollLevelFieldInfo* CPayrollLevelHandler::FindPayrollField(
    OETagID aggregate, OETagID element, bool fallBack) const {
    if (aggregate > UINT16_MAX || element > UINT16_MAX) return nullptr;
    const Field field{static_cast<std::uint16_t>(aggregate), static_cast<std::uint16_t>(element)};
    if (Has(m_fields, field)) return &allowed;
    if (!fallBack) return nullptr;
    const SubscriptionDrivenBehaviors service;
    if (Has(fieldsOfCloud, field) && service.CanUploadCloudData()) return &allowed;
    if (Has(fieldsOfOstrel, field) && service.CanUploadCloudOrNonDDData()) return &allowed;
    return nullptr;
}

bool IsPayrollFieldSupported(OETagID aggregate, OETagID element, bool fallBack) {
    const CPayrollLevelHandler level(
        COfxPayrollQueue::GetCurrentActiveQueueType(), COfxPayrollQueue::GetTransferType());
    return level.FindPayrollField(aggregate, element, fallBack) != nullptr;
}

PayrollLevelChoice::PayrollLevelChoice() {
    queueExists = true;
    choiceOfQueue.reset();
}

PayrollLevelChoice::~PayrollLevelChoice() {
    queueExists = false;
    choiceOfQueue.reset();
}
