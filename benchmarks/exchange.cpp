// Writes and parses 10,000 employees with their paychecks as OFX, compared with the same content as XML.
#include "benchmarks/limits.h"

#include "host/ofxmodel/ofxmodel.h"
#include "tests/ofxmodel/sample.h"

#include <benchmark/benchmark.h>
#include <pugixml.hpp>

#include <string>

namespace {

const auto& Sample() {
    static const auto file = sample::Exchange(10000);
    return file;
}

void ExchangeAsOfx(benchmark::State& state) {
    OEFile& file = *Sample();
    for (auto _ : state) {
        OEBuffer text(0x10000, 0x80000);
        OEFileRq parsed;
        if (OEPayrollBuilder().Build(&file, &text) != OEBuildGood ||
            OESimpleParser().Parse(&text, &parsed) != OEParseGood)
            state.SkipWithError("the OFX round trip failed");
    }
}
BENCHMARK(ExchangeAsOfx)->Unit(benchmark::kMillisecond)->Repetitions(5);

void Copy(const OEDataObj& object, pugi::xml_node to) {
    const OEContent& content = object.GetContent();
    for (const OEValue value : content.values) {
        const std::string text(value.text);
        to.append_child(OETagDictionary::GetName(value.tag)).text().set(text.c_str());
    }
    for (const OEContent::Child& child : content.children)
        Copy(*child.object, to.append_child(OETagDictionary::GetName(child.object->GetType())));
}

struct TextWriter : pugi::xml_writer {
    std::string text;
    void write(const void* data, std::size_t size) override { text.append(static_cast<const char*>(data), size); }
};

void ExchangeAsXml(benchmark::State& state) {
    pugi::xml_document document;
    Copy(*Sample(), document);
    for (auto _ : state) {
        TextWriter writer;
        document.save(writer, "", pugi::format_raw);
        pugi::xml_document parsed;
        if (!parsed.load_buffer(writer.text.data(), writer.text.size()))
            state.SkipWithError("the XML round trip failed");
    }
}
BENCHMARK(ExchangeAsXml)->Unit(benchmark::kMillisecond)->Repetitions(5);

const bool limits = AddLimit(
    {"an exchange of 10,000 employees and paychecks against the same as XML", "ExchangeAsOfx", "ExchangeAsXml", 2});

} // namespace
