#include "host/storehost/storefailures.h"

namespace {
std::uint64_t failures = 0;
}

std::uint64_t StoreFailures() { return failures; }

void CountStoreFailure() { ++failures; }
