#include "host/ofxmodel/testhooks.h"

#include "host/ofxmodel/parser.h"
#include "host/small/squeeze.h"
#include "host/small/statereset.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

struct Unpacking {
    std::string_view packed;
    OEBuffer text{0, 1u << 16};
};

std::uint32_t ReadPacked(void* context, char* buffer, std::uint32_t size) {
    std::string_view& packed = static_cast<Unpacking*>(context)->packed;
    const auto given = static_cast<std::uint32_t>(std::min<std::size_t>(size, packed.size()));
    std::memcpy(buffer, packed.data(), given);
    packed.remove_prefix(given);
    return given;
}

bool WriteText(void* context, const char* data, std::uint32_t size) {
    static_cast<Unpacking*>(context)->text.Append(data, size);
    return true;
}

} // namespace

OETestHooks& OETestHooks::Get() {
    static OETestHooks hooks;
    return hooks;
}

void OETestHooks::Reset() {
    Get() = OETestHooks();
    OEParseLogger::SetOn(true);
}

std::unique_ptr<OEFileRq> OETestPost::Request() const {
    Unpacking unpacking{body};
    if (headers.find("Compression: 2") != headers.npos) {
        VXCompressor* const compressor = VXCompressionFactory::GetCompressor(VXCompressionFactory::ZlibKind);
        const bool good =
            compressor && compressor->Decompress(ReadPacked, WriteText, &unpacking, nullptr, 4096, 1) == 0;
        VXCompressionFactory::DeleteCompressor(compressor);
        if (!good) return nullptr;
    } else {
        unpacking.text.Append(body.data(), static_cast<std::uint32_t>(body.size()));
    }
    auto file = std::make_unique<OEFileRq>();
    const std::optional<OEParseStatus> forced = std::exchange(OETestHooks::Get().parse, std::nullopt);
    const OEParseStatus status = OESimpleParser().Parse(&unpacking.text, file.get());
    OETestHooks::Get().parse = forced;
    if (status != OEParseGood && status != OEParseUnknownSkipped) return nullptr;
    return file;
}

const StateReset stateReset(OETestHooks::Reset);
