#pragma once
// Screen helpers: the wait cursor, open windows, colours and fonts. Colours and fonts are plain numbers; the caller
// releases the colours.
#include "host/desk/types.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

// Marks a scope in which the application shows the wait cursor. The desk has no cursor, so it does nothing.
class WaitCursor {
public:
    WaitCursor() {}
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
};

Window WMFrontWindow(); // the frontmost visible form, or 0 if there is none
Window WMFrontWindow(Rect& where);
void WaitForWindowsToClose(); // finishes every form that is closing

Size GetFontMetricsPlain(); // of one text unit
std::int32_t FormPosition2PixelH(std::int32_t position, std::int32_t unit);

using Font = std::int32_t;
std::int16_t CreateKolvaColor(std::int32_t red, std::int32_t green, std::int32_t blue, std::int16_t mode);
void DestroyKolvaColor(std::int16_t color);
Font GDrawCreateFont(std::int32_t height, std::int32_t weight, const std::string& face);
std::string GetDefFontName();
Font GetKolvaFontBold();
std::int32_t OpenColors(); // for tests: colours created and not yet destroyed

#pragma GCC visibility pop
