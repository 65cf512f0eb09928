#pragma once
// The compressor for OFX requests. Its output is one zlib stream.
#include <cstdint>

#pragma GCC visibility push(default)

using VXReadFn = std::uint32_t (*)(void* context, char* buffer, std::uint32_t size); // bytes read, 0 at the end
using VXWriteFn = bool (*)(void* context, const char* data, std::uint32_t size);     // false stops

class VXCompressor {
public:
    // Both return 0 on success; otherwise the output must be discarded. `blockSize` is the size of one read; `workArea`
    // and `option` are unused.
    std::int32_t Compress(VXReadFn read, VXWriteFn write, void* context, void* workArea, std::uint32_t blockSize,
                          std::int32_t option);
    std::int32_t Decompress(VXReadFn read, VXWriteFn write, void* context, void* workArea, std::uint32_t blockSize,
                            std::int32_t option);
};

class VXCompressionFactory {
public:
    static constexpr std::int32_t ZlibKind = 1;

    static VXCompressor* GetCompressor(std::int32_t kind); // null for any kind but ZlibKind
    static void DeleteCompressor(VXCompressor* compressor);
};

// For tests.
enum class CompressionFault : std::uint8_t { None, NoCompressor, Fails };
void SetCompressionFault(CompressionFault fault);

#pragma GCC visibility pop
