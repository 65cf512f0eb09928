#include "host/small/squeeze.h"

#include "host/small/statereset.h"

#include <zlib.h>
#include <algorithm>
#include <vector>

namespace {

constinit CompressionFault fault = CompressionFault::None;

constexpr std::int32_t good = 0;
constexpr std::int32_t failed = -1;
constexpr std::uint32_t largestBlock = 1u << 20;

// Passes all input from `read` through `step` (deflate or inflate). `finish` is the flush mode at the end of the input.
template <typename Step>
std::int32_t Run(z_stream& stream, Step step, VXReadFn read, VXWriteFn write, void* context, std::uint32_t blockSize,
                 int finish) {
    std::vector<char> in(std::clamp(blockSize, 1u, largestBlock));
    std::vector<char> out(in.size());
    int result = Z_OK;
    for (bool ended = false; result != Z_STREAM_END;) {
        if (stream.avail_in == 0 && !ended) {
            stream.next_in = reinterpret_cast<Bytef*>(in.data());
            stream.avail_in = std::min(
                read(context, in.data(), static_cast<std::uint32_t>(in.size())), static_cast<std::uint32_t>(in.size()));
            ended = stream.avail_in == 0;
        }
        stream.next_out = reinterpret_cast<Bytef*>(out.data());
        stream.avail_out = static_cast<uInt>(out.size());
        result = step(&stream, ended ? finish : Z_NO_FLUSH);
        const auto produced = static_cast<std::uint32_t>(out.size() - stream.avail_out);
        if (produced > 0 && !write(context, out.data(), produced)) return failed;
        // Z_BUF_ERROR is a failure only after the input has ended, where it means a truncated stream.
        if (result != Z_OK && result != Z_STREAM_END && (result != Z_BUF_ERROR || ended)) return failed;
    }
    return good;
}

} // namespace

std::int32_t VXCompressor::Compress(VXReadFn read, VXWriteFn write, void* context, void*, std::uint32_t blockSize,
                                    std::int32_t) {
    z_stream stream{};
    if (fault == CompressionFault::Fails || deflateInit(&stream, Z_DEFAULT_COMPRESSION) != Z_OK) return failed;
    const std::int32_t result = Run(stream, deflate, read, write, context, blockSize, Z_FINISH);
    deflateEnd(&stream);
    return result;
}

std::int32_t VXCompressor::Decompress(VXReadFn read, VXWriteFn write, void* context, void*, std::uint32_t blockSize,
                                      std::int32_t) {
    z_stream stream{};
    if (inflateInit(&stream) != Z_OK) return failed;
    const std::int32_t result = Run(stream, inflate, read, write, context, blockSize, Z_NO_FLUSH);
    inflateEnd(&stream);
    return result;
}

VXCompressor* VXCompressionFactory::GetCompressor(std::int32_t kind) {
    return kind == ZlibKind && fault != CompressionFault::NoCompressor ? new VXCompressor : nullptr;
}

void VXCompressionFactory::DeleteCompressor(VXCompressor* compressor) { delete compressor; }

void SetCompressionFault(CompressionFault wanted) { fault = wanted; }

const StateReset stateReset([] { fault = CompressionFault::None; });
