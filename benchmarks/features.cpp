// Nearly every payroll decision checks a feature, so a cached result must cost almost nothing.
#include "benchmarks/companies.h"
#include "benchmarks/limits.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "service/fsfeatures.h"

#include <benchmark/benchmark.h>

#include <filesystem>

#include <unistd.h>

namespace {

class Garage {
public:
    Garage() : m_folder(CompaniesFolder() / ("features.run" + std::to_string(getpid()))) {
        host::Start({.folder = m_folder});
        example::MakeGarage(":memory:");
        host::CompanyIsOpen();
        example::GiveServices();
    }
    ~Garage() {
        host::Stop();
        std::filesystem::remove_all(m_folder);
    }

private:
    std::filesystem::path m_folder;
};

void KnownFeature(benchmark::State& state) {
    const Garage company;
    for (auto _ : state) benchmark::DoNotOptimize(IsFeatureActivated(FeatureCLOUD2));
}
BENCHMARK(KnownFeature)->Repetitions(3);

void NewFeature(benchmark::State& state) {
    const Garage company;
    for (auto _ : state) {
        EmptyFeatureCaches();
        benchmark::DoNotOptimize(IsFeatureActivated(FeatureCLOUD2));
    }
}
BENCHMARK(NewFeature)->Repetitions(3);

const bool limit =
    AddLimit({"a cached feature check, against one that reads the files", "KnownFeature", "NewFeature", 0.02});

} // namespace
