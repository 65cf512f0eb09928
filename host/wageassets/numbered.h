#pragma once
// Numbered messages, shown through the desk with a button for each answer.
#include "host/desk/types.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

struct NumberedMessage {
    Module module = Module::None;
    std::int32_t number = 0;
    std::string text; // replaces the message's own, unless empty
    std::string helpTopic;
    std::string place;
};

inline constexpr std::int32_t okAnswer = 1;
inline constexpr std::int32_t noAnswer = -1;

// Returns the number of the chosen answer; okAnswer for a message that offers only OK, and noAnswer for an unknown
// message without a text.
std::int32_t ShowNumberedMessage(const NumberedMessage& message);

#pragma GCC visibility pop
