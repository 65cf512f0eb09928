#include "host/corekit/factories.h"

#include "host/small/statereset.h"

#include <map>

namespace Util {

namespace {

using Name = std::pair<std::string, std::string>;
std::map<Name, IFactory*>& Factories() {
    static auto& factories = *new std::map<Name, IFactory*>;
    return factories;
}
std::int64_t changes = 0;

Name NameOf(const char* factory, const char* library) { return {factory ? factory : "", library ? library : ""}; }

} // namespace

IFactory* FactoryRegistrar::GetFactory(const char* factory, const char* library) {
    const auto known = Factories().find(NameOf(factory, library));
    return known == Factories().end() ? nullptr : known->second;
}

void FactoryRegistrar::Register(const char* factory, const char* library, IFactory* instance) {
    ++changes;
    if (instance) Factories()[NameOf(factory, library)] = instance;
    else Factories().erase(NameOf(factory, library));
}

std::int64_t FactoryRegistrar::Changes() { return changes; }

} // namespace Util

const StateReset factoriesReset = StateReset::ToLoadTimeValue(Util::Factories());
const StateReset proxiesReset([] { ++Util::changes; });
