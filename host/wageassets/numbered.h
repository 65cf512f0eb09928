#pragma once
// Messages with a number of their own, shown through the desk with their answers.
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

// The number of the chosen answer; 1 for a message that offers only OK, -1 for an unknown one without a text.
std::int32_t ShowNumberedMessage(const NumberedMessage& message);

#pragma GCC visibility pop
