#pragma once
// The compressor of the exchange's requests. What it writes is one zlib stream.
#include <cstdint>

#pragma GCC visibility push(default)

using VXReadFn = std::uint32_t (*)(void* context, char* buffer, std::uint32_t size); // bytes given, 0 at the end
using VXWriteFn = bool (*)(void* context, const char* data, std::uint32_t size);     // false stops

class VXCompressor {
public:
    // 0 = good; otherwise what was written is worthless. A block is what one read asks for; the work area and the
    // option are not needed.
    std::int32_t Compress(VXReadFn read, VXWriteFn write, void* context, void* workArea, std::uint32_t blockSize,
                          std::int32_t option);
    std::int32_t Decompress(VXReadFn read, VXWriteFn write, void* context, void* workArea, std::uint32_t blockSize,
                            std::int32_t option);
};

class VXCompressionFactory {
public:
    static VXCompressor* GetCompressor(std::int32_t kind); // kind 1; null for any other
    static void DeleteCompressor(VXCompressor* compressor);
};

// For tests.
enum class CompressionFault : std::uint8_t { None, NoCompressor, Fails };
void SetCompressionFault(CompressionFault fault);

#pragma GCC visibility pop
