#include "host/small/squeeze.h"

#include <gtest/gtest.h>
#include <zlib.h>
#include <algorithm>
#include <cstring>
#include <string>

namespace {

struct Pipe {
    std::string in;
    std::string out;
    std::size_t limit = SIZE_MAX; // Write fails beyond this many bytes
};

std::uint32_t Read(void* context, char* buffer, std::uint32_t size) {
    auto& pipe = *static_cast<Pipe*>(context);
    const auto count = std::min<std::size_t>(size, pipe.in.size());
    std::memcpy(buffer, pipe.in.data(), count);
    pipe.in.erase(0, count);
    return static_cast<std::uint32_t>(count);
}

bool Write(void* context, const char* data, std::uint32_t size) {
    auto& pipe = *static_cast<Pipe*>(context);
    pipe.out.append(data, size);
    return pipe.out.size() <= pipe.limit;
}

using Operation = std::int32_t (VXCompressor::*)(VXReadFn, VXWriteFn, void*, void*, std::uint32_t, std::int32_t);

std::int32_t Process(Operation operation, Pipe& pipe) {
    VXCompressor* compressor = VXCompressionFactory::GetCompressor(VXCompressionFactory::ZlibKind);
    const std::int32_t result = (compressor->*operation)(Read, Write, &pipe, nullptr, 4096, 1);
    VXCompressionFactory::DeleteCompressor(compressor);
    return result;
}

TEST(Squeeze, WritesOneZlibStreamAndReadsItBack) {
    std::string mixed;
    for (std::uint32_t at = 0, seed = 1; at < 100000; ++at) mixed += static_cast<char>((seed = seed * 69069 + 1) >> 24);
    for (const std::string& text : {std::string(), std::string("<OFX>"), std::string(4096, 'x'), mixed}) {
        Pipe packed{text};
        ASSERT_EQ(Process(&VXCompressor::Compress, packed), 0);
        std::string plain(text.size() + 1, '\0');
        uLongf size = plain.size();
        ASSERT_EQ(uncompress(reinterpret_cast<Bytef*>(plain.data()), &size,
                             reinterpret_cast<const Bytef*>(packed.out.data()), packed.out.size()),
                  Z_OK);
        EXPECT_EQ(plain.substr(0, size), text);
        Pipe unpacked{packed.out};
        EXPECT_EQ(Process(&VXCompressor::Decompress, unpacked), 0);
        EXPECT_EQ(unpacked.out, text);
    }
}

TEST(Squeeze, FailsForTruncatedOrInvalidInputAndARefusedWrite) {
    Pipe packed{std::string(50000, 'x')};
    ASSERT_EQ(Process(&VXCompressor::Compress, packed), 0);
    Pipe cut{packed.out.substr(0, packed.out.size() - 3)}, foreign{"no stream"}, bounded{packed.out, "", 8192};
    EXPECT_NE(Process(&VXCompressor::Decompress, cut), 0);
    EXPECT_NE(Process(&VXCompressor::Decompress, foreign), 0);
    EXPECT_NE(Process(&VXCompressor::Decompress, bounded), 0);
    EXPECT_LE(bounded.out.size(), 8192u + 4096u);
}

TEST(Squeeze, FailsOnDemand) {
    EXPECT_EQ(VXCompressionFactory::GetCompressor(2), nullptr);
    SetCompressionFault(CompressionFault::NoCompressor);
    EXPECT_EQ(VXCompressionFactory::GetCompressor(VXCompressionFactory::ZlibKind), nullptr);
    VXCompressionFactory::DeleteCompressor(nullptr);
    SetCompressionFault(CompressionFault::Fails);
    Pipe pipe{"text"};
    EXPECT_NE(Process(&VXCompressor::Compress, pipe), 0);
    SetCompressionFault(CompressionFault::None);
}

} // namespace
