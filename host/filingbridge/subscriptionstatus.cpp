/*
 * Holds the process's one subscription status, with a reset callback that clears type, ID and
 * rebuild count together.
 */
#include "host/filingbridge/subscriptionstatus.h"

#include "host/small/statereset.h"

#include <utility>

CSubscriptionStatus* CSubscriptionStatus::GetInstance() {
    static CSubscriptionStatus status;
    return &status;
}

void CSubscriptionStatus::Set(std::string type, std::string id) {
    m_type = std::move(type);
    m_id = std::move(id);
}

const StateReset stateReset([] { *CSubscriptionStatus::GetInstance() = {}; });
