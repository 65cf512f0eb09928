#include "host/wageassets/resourceloader.h"

bool ExternalResourceLoader::Load() {
    ++m_loads;
    return true;
}

void ExternalResourceLoader::Release() {
    if (m_loads > 0) --m_loads;
}
