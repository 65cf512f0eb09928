#pragma once
// The objects of a form or pane as lines of text. Rows, columns, positions and pages count from 1 here.
#include "host/desk/drivers.h"

#include <cstdint>
#include <string>
#include <vector>

namespace terminal {

using Lines = std::vector<std::string>;

struct ObjectView {
    std::int16_t object = 0;
    Lines lines;
    std::size_t headLines = 1; // the lines that are printed along with any other that has changed
};
using View = std::vector<ObjectView>; // of the objects that show something

// A long table, text or list of choices appears with one of its pages.
View ViewOf(const FormDriver& form);
// One object with that page of its rows, text or choices; 0 = the page of the current row. Empty if there is none.
Lines PageOf(const FormDriver& form, std::int16_t object, std::int32_t page);

void Print(const Lines& lines);
void Print(const View& view);
// Returns false if the two views are the same.
bool PrintChanges(const View& before, const View& after);

// Such as `51 "OK"`, for messages.
std::string NameOf(const FormDriver& form, std::int16_t object);
// The first few names, separated by commas.
std::string Summary(const std::vector<std::string>& names);

} // namespace terminal
