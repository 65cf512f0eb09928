#include "host/small/outputkit.h"

#include "host/corekit/factories.h"

namespace {

constexpr std::int32_t defaultImage = 2130;

class Functions final : public Outkit_FunctionsInterface {
public:
    Picture GetCustomOrDefaultImage(Module module, std::int32_t) override { return LoadImageA(module, defaultImage); }
};

class Factory final : public Util::IFactory {
public:
    void* Create(Util::ArgumentPacket*) override { return static_cast<Outkit_FunctionsInterface*>(new Functions); }
};

} // namespace

void OutputKit::Register(bool on) {
    static Factory& factory = *new Factory;
    Util::FactoryRegistrar::Register(Util::outkitFactory, Util::outkitLibrary, on ? &factory : nullptr);
}
