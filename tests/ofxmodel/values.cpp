#include "host/ofxmodel/values.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <string>
#include <vector>

namespace {

using Model = std::multimap<std::uint16_t, std::pair<bool, std::string>>; // by tag: plain and text

void ExpectSame(const OEValues& values, const Model& model, std::uint16_t tag) {
    std::vector<Model::value_type> held;
    for (const OEValue value : values) held.push_back({value.tag, {value.plain, std::string(value.text)}});
    ASSERT_EQ(held, std::vector<Model::value_type>(model.begin(), model.end()));
    ASSERT_EQ(values.Has(tag), model.contains(tag));
    ASSERT_EQ(values.CountOf(tag), model.count(tag));
    std::uint32_t index = 0;
    for (auto [at, end] = model.equal_range(tag); at != end; ++at)
        ASSERT_EQ(values.Find(tag, index++).text, at->second.second);
    ASSERT_EQ(values.Find(tag, index).tag, 0);
}

TEST(OfxValues, AgreeWithAMapAfterAnyChanges) {
    std::mt19937 random(1);
    OEValues values;
    Model model;
    for (std::int32_t step = 0; step < 1000 && !HasFailure(); ++step) {
        const auto tag = static_cast<std::uint16_t>(1 + random() % 12);
        const bool plain = random() % 2 != 0;
        const std::string text(random() % 40, static_cast<char>('a' + step % 26));
        const auto action = random() % 10;
        if (action == 0) {
            values.EraseIf([&](const OEValue& value) { return value.tag == tag; });
            model.erase(tag);
        } else if (action < 5) {
            values.Add({tag, plain, text});
            model.insert({tag, {plain, text}});
        } else {
            values.Put({tag, plain, text});
            if (model.contains(tag)) model.lower_bound(tag)->second = {plain, text};
            else model.insert({tag, {plain, text}});
        }
        ExpectSame(values, model, static_cast<std::uint16_t>(random() % 14));
    }
}

} // namespace
