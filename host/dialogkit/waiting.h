#pragma once
// Small things of the screen: the wait cursor, windows that are open, colours and fonts. Colours and fonts are plain
// numbers that their taker gives back.
#include "host/desk/types.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

// The cursor shows that the user has to wait, as long as one of these lives.
class WaitCursor {
public:
    WaitCursor() { ++m_open; }
    ~WaitCursor() { --m_open; }
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
    static std::int32_t Open() { return m_open; }

private:
    static std::int32_t m_open;
};

Window WMFrontWindow(); // of the forms that are open and visible; 0 = none
Window WMFrontWindow(Rect& where);
void WaitForWindowsToClose(); // until every form that was told to close has gone

Size GetFontMetricsPlain(); // of one text unit
std::int32_t FormPosition2PixelH(std::int32_t position, std::int32_t unit);

using Font = std::int32_t;
std::int16_t CreateKolvaColor(std::int32_t red, std::int32_t green, std::int32_t blue, std::int16_t mode);
void DestroyKolvaColor(std::int16_t color);
Font GDrawCreateFont(std::int32_t height, std::int32_t weight, const std::string& face);
std::string GetDefFontName();
Font GetKolvaFontBold();
std::int32_t OpenColors(); // for tests: created and not given back

#pragma GCC visibility pop
