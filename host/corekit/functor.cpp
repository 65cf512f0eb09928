#include "host/corekit/functor.h"

#include <algorithm>

void CSimpleAdvisorSite::Advise(const CBFunctor0& listener) {
    if (listener) listeners_.push_back(listener);
}

void CSimpleAdvisorSite::Unadvise(const CBFunctor0& listener) {
    const auto known = std::find(listeners_.begin(), listeners_.end(), listener);
    if (known != listeners_.end()) listeners_.erase(known);
}

void CSimpleAdvisorSite::AdviseAllExcept(const CBFunctor0& listener) const {
    const auto all = listeners_; // a listener may end others
    for (const CBFunctor0& each : all)
        if (each != listener && std::find(listeners_.begin(), listeners_.end(), each) != listeners_.end()) each();
}
