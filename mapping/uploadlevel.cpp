#include "mapping/uploadlevel.h"

#include "exchange/payrolllevelhandler.h"
#include "exchange/psqueue.h"

#include <map>
#include <unordered_map>

struct UploadLevel::Cache {
    explicit Cache(const CPayrollLevelHandler& level) : handler(level) {}

    CPayrollLevelHandler handler;
    std::unordered_map<std::uint32_t, bool> listed; // by aggregate and element
    std::map<std::type_index, std::any> shared;
};

UploadLevel::UploadLevel() {
    m_cache = InForce().lock();
    if (m_cache) return;
    *this = UploadLevel(
        CPayrollLevelHandler(COfxPayrollQueue::GetCurrentActiveQueueType(), COfxPayrollQueue::GetTransferType()));
}

UploadLevel::UploadLevel(const CPayrollLevelHandler& level) : m_cache(std::make_shared<Cache>(level)) {
    InForce() = m_cache;
}

std::weak_ptr<UploadLevel::Cache>& UploadLevel::InForce() {
    static std::weak_ptr<Cache> inForce;
    return inForce;
}

bool UploadLevel::Lists(OETagID aggregate, OETagID element) const {
    const std::uint32_t field = aggregate << 16 | element;
    if (const auto known = m_cache->listed.find(field); known != m_cache->listed.end()) return known->second;
    return m_cache->listed[field] = m_cache->handler.FindPayrollField(aggregate, element, true) != nullptr;
}

std::any& UploadLevel::PlaceOf(std::type_index settings) const { return m_cache->shared[settings]; }
