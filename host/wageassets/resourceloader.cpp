#include "host/wageassets/resourceloader.h"

#include "host/small/statereset.h"

namespace {

constinit bool refused = false;

}

bool ExternalResourceLoader::Load() {
    if (refused) return false;
    ++m_loads;
    return true;
}

void ExternalResourceLoader::Release() {
    if (m_loads > 0) --m_loads;
}

void ExternalResourceLoader::Refuse(bool refuse) { refused = refuse; }

const StateReset stateReset([] { refused = false; });
