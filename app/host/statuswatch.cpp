#include "app/host/statuswatch.h"

#include "host/hostbase/payloads.h"
#include "service/fsfeatures.h"

#include <utility>

namespace host {
namespace {

std::vector<std::int32_t> Statuses() {
    std::vector<std::int32_t> statuses;
    for (std::int32_t feature = FeatureEFP; feature <= FeatureGUIDELINE; ++feature) {
        statuses.push_back(GetFeatureActivationStatus(static_cast<FSFeature>(feature)));
    }
    return statuses;
}

} // namespace

StatusWatch::StatusWatch() : m_seen(Statuses()) {}

void StatusWatch::AnnounceChanges() {
    const std::vector<std::int32_t> before = std::exchange(m_seen, Statuses());
    if (before != m_seen) CNotifyFlexSubsSvcStatusChange().NotifyAll();
}

} // namespace host
