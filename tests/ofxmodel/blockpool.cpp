#include "host/ofxmodel/blockpool.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <random>
#include <span>
#include <vector>

namespace {

struct Block {
    std::span<char> bytes;
    char fill;
};

// Each round fills more than one chunk, with blocks on both sides of the largest pooled size, and frees them all.
TEST(OfxBlockPool, BlocksKeepTheirContentsWhileOthersComeAndGo) {
    ofx::BlockPool pool;
    std::mt19937 random(1);
    std::vector<Block> blocks;
    const auto freeOne = [&] {
        std::swap(blocks[random() % blocks.size()], blocks.back());
        const auto [bytes, fill] = blocks.back();
        blocks.pop_back();
        EXPECT_EQ(std::string_view(bytes.data(), bytes.size()), std::string(bytes.size(), fill));
        pool.Free(bytes.data(), bytes.size());
    };
    for (std::int32_t round = 0; round < 2; ++round) {
        for (std::int32_t step = 0; step < 120000 && !HasFailure(); ++step) {
            const std::size_t size = random() % 540;
            const Block block{{static_cast<char*>(pool.Allocate(size)), size}, static_cast<char>(step)};
            ASSERT_EQ(reinterpret_cast<std::uintptr_t>(block.bytes.data()) % ofx::BlockPool::Alignment, 0u);
            std::fill_n(block.bytes.data(), size, block.fill);
            blocks.push_back(block);
            if (step % 4 == 0) freeOne();
        }
        while (!blocks.empty() && !HasFailure()) freeOne();
    }
}

} // namespace
