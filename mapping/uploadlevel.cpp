#include "mapping/uploadlevel.h"

#include "exchange/payrolllevelhandler.h"
#include "exchange/psqueue.h"

#include <array>
#include <map>

// The cached results. Each has one slot, which a later result may overwrite.
struct UploadLevel::Cache {
    explicit Cache(const CPayrollLevelHandler& level) : handler(level) {}

    struct Entry {
        std::uint32_t field = 0;
        bool listed = false;
    };
    CPayrollLevelHandler handler;
    std::array<Entry, 1024> known;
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
    Cache::Entry& entry = m_cache->known[(aggregate * 41 + element) % m_cache->known.size()];
    if (entry.field != field) entry = {field, m_cache->handler.FindPayrollField(aggregate, element, true) != nullptr};
    return entry.listed;
}

std::any& UploadLevel::PlaceOf(std::type_index settings) const { return m_cache->shared[settings]; }
