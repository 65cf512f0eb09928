/*
 * Registers a factory for print objects, which load one fixed image for every kind and move
 * waiting records into the rows of the current table.
 */
#include "host/small/outputkit.h"

#include "host/commandhub/print.h"
#include "host/corekit/factories.h"

namespace {

constexpr std::int32_t defaultImage = 2130;

class Functions final : public Outkit_FunctionsInterface {
public:
    Picture GetCustomOrDefaultImage(Module module, std::int32_t) override { return LoadImageA(module, defaultImage); }
    bool PrintTableRow(Module, std::int32_t, PrintState& state) override {
        if (state.data.empty()) return false;
        // The exchange empties the waiting list before its records are moved, so a second call
        // without new data returns false and adds no row twice.
        for (PrintRecord& record : std::exchange(state.data, {})) state.rows[state.table].push_back(std::move(record));
        return true;
    }
};

class Factory final : public Util::IFactory {
public:
    void* Create(Util::ArgumentPacket*) override { return static_cast<Outkit_FunctionsInterface*>(new Functions); }
};

} // namespace

void OutputKit::Register(bool on) {
    // Never destroyed, so the registered pointer stays valid during exit.
    static Factory& factory = *new Factory;
    Util::FactoryRegistrar::Register(Util::outkitFactory, Util::outkitLibrary, on ? &factory : nullptr);
}
