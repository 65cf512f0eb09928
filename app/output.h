#pragma once
// The program prints texts of servers and company files, and a terminal would obey the escape codes in them. So they
// are filtered in one place, below every way of printing.
#include "host/corekit/log.h"

#include <string>
#include <string_view>

// Makes a stream of bytes harmless. Line feeds and tabs stay and carriage returns are dropped; every other control
// character (C0, DEL, C1) and every byte that is not UTF-8 becomes U+FFFD.
class TextFilter {
public:
    std::string Pass(std::string_view bytes);

private:
    std::string m_unfinished; // the start of a character whose other bytes come with the next call
};

// From now on stdout, stderr, std::cout and std::cerr go through a TextFilter.
void FilterOutput();

// Throws std::runtime_error if a text for stdout could not be written.
void RequireWrittenOutput();

// Erases the terminal's current line on stderr: the only escape code that gets past the filter.
void ClearLine();

// Logs a text that the user was shown, without its control characters.
void LogShownText(Util::LogLevel level, const std::string& text, Log::Place place = {});
