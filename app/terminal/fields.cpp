#include "app/terminal/fields.h"

#include "app/terminal/words.h"

#include <iomanip>
#include <iostream>

namespace terminal {
namespace {

constexpr const char* usage = "The lines are: type NUMBER TEXT, ok, cancel, show.";

void Print(const std::string& title, const Fields& fields) {
    std::cout << "\n[" << title << "]\n";
    for (std::int32_t number = 1; const Field& field : fields)
        std::cout << std::setw(4) << number++ << "  " << field.label << ": " << field.text << "\n";
    std::cout << usage << "\n";
}

} // namespace

bool EditFields(Answers& answers, const std::string& name, const std::string& title, Fields& fields,
                const Accept& accept) {
    const std::string window = "dialog " + name;
    Print(title, fields);
    if (!answers.OpenOrCancel(window)) return false;
    while (std::optional<std::string> line = answers.Line(window, window + "> ")) {
        const std::string word = LowerCase(TakeWord(*line));
        if (word == "cancel" || word == "esc") return false;
        if (word == "ok") {
            const std::string objection = accept();
            if (objection.empty()) return true;
            answers.Refuse(objection);
        } else if (word == "type") {
            const std::int32_t number = ToNumber(TakeWord(*line)).value_or(0);
            if (number < 1 || number > std::ssize(fields)) answers.Refuse("There is no field with that number.");
            else fields[static_cast<std::size_t>(number - 1)].text = *line;
        } else if (word == "show" || word == "help") {
            Print(title, fields);
        } else {
            answers.Refuse(usage);
        }
    }
    return false;
}

} // namespace terminal
