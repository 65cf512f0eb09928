#include "host/wageassets/resourceloader.h"

namespace {

constinit bool refused = false;

}

bool ExternalResourceLoader::Load() {
    if (refused) return false;
    ++loads_;
    return true;
}

void ExternalResourceLoader::Release() {
    if (loads_ > 0) --loads_;
}

void ExternalResourceLoader::Refuse(bool refuse) {
    refused = refuse;
}
