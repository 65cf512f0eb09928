#pragma once
// Pages that commands show: the address with the command's own arguments. A modal page is shown at once and has closed
// when the command returns; any other is shown from the message queue and lives until it closes.
#include "host/commandhub/arguments.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

struct CommandPageSetup {
    std::string address;
    std::string title;
    bool modal = false;
    CArguments arguments;
    bool runsCommands = true; // false for a page that anybody could have written
};

void ShowCommandPage(const CommandPageSetup& setup);
void CloseCommandPages(const std::string& addressStart); // those that are open

#pragma GCC visibility pop
