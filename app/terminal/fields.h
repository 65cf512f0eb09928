#pragma once
// A dialog that is a numbered list of text fields. Its lines are "type NUMBER TEXT", "ok", "cancel" and "show".
#include "app/terminal/answers.h"

#include <functional>
#include <string>
#include <vector>

namespace terminal {

struct Field {
    std::string label;
    std::string text;
};
using Fields = std::vector<Field>;

// Is called on "ok". Returns why the dialog stays open, or "" to close it.
using Accept = std::function<std::string()>;

// A script names the window "dialog NAME". Returns false if it was cancelled.
bool EditFields(Answers& answers, const std::string& name, const std::string& title, Fields& fields,
                const Accept& accept);

} // namespace terminal
