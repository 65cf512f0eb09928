#include "host/filingbridge/subscriptionstatus.h"

#include <utility>

CSubscriptionStatus* CSubscriptionStatus::GetInstance() {
    static CSubscriptionStatus status;
    return &status;
}

void CSubscriptionStatus::Set(std::string type, std::string id) {
    type_ = std::move(type);
    id_ = std::move(id);
}
