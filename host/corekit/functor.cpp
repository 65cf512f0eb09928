#include "host/corekit/functor.h"

#include <algorithm>

void CSimpleAdvisorSite::Advise(const CBFunctor0& listener) {
    if (listener) m_listeners.push_back(listener);
}

void CSimpleAdvisorSite::Unadvise(const CBFunctor0& listener) {
    const auto known = std::find(m_listeners.begin(), m_listeners.end(), listener);
    if (known != m_listeners.end()) m_listeners.erase(known);
}

void CSimpleAdvisorSite::AdviseAllExcept(const CBFunctor0& listener) const {
    const auto all = m_listeners; // a listener may unregister others
    for (const CBFunctor0& each : all)
        if (each != listener && std::find(m_listeners.begin(), m_listeners.end(), each) != m_listeners.end()) each();
}
