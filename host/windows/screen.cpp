/*
 * Stands in for the platform's window and picture calls. Window calls are passed on to the desk,
 * while pictures are mere numbers kept in a set, so that OpenPictures can tell which were not
 * released. The desktop size and the pictures share one state, which is created on first use and
 * cleared by the state reset.
 */
#include "host/windows/screen.h"

#include "host/desk/desk.h"
#include "host/small/statereset.h"

#include <strings.h>
#include <optional>
#include <set>
#include <string>

namespace {

struct State {
    std::optional<Size> desktop;
    std::set<Picture> pictures;
    Picture last = 0;
};
State& Screen() {
    static State state;
    return state;
}

constexpr std::uint32_t windowColor = 0xF0F0F0;
constexpr Size defaultDesktop{1280, 1024};

} // namespace

std::int32_t MessageBoxA(const char* message, const char* caption, std::uint32_t flags) {
    Box box;
    // The flags are compared as a whole, so Information combined with another bit shows no icon.
    box.icon = flags == MessageBoxFlag::Information ? IconInformation : IconNone;
    box.caption = caption ? caption : "";
    box.text = message ? message : "";
    GetDesk().Message(box);
    return 1;
}

bool CloseOwnedWindow(const char* title) {
    const std::string wanted = title ? title : "";
    for (const WindowInfo& window : GetDesk().OpenWindows()) {
        if (strcasecmp(window.title.c_str(), wanted.c_str()) != 0) continue;
        // The desk is asked by kind, not by title, and later windows with the same title are not
        // tried.
        return GetDesk().CloseWindows({window.kind});
    }
    return false;
}

void ShowWindow(Window window, std::int32_t show) { GetDesk().Place(window, show, {}); }

void UpdateWindow(Window window) {
    GetDesk().Place(window, 0, {}); // only redraws: a hidden window stays hidden
}

void SetWindowPos(Window window, Rect where, std::uint32_t flags) {
    // Without showWindowFlag the desk gets 0, as from UpdateWindow, so moving a window does not
    // show it.
    GetDesk().Place(window, flags & showWindowFlag ? showNormal : 0, where);
}

std::uint32_t GetSysColor(std::int32_t) { return windowColor; }

Size DesktopSize() { return Screen().desktop.value_or(defaultDesktop); }

void SetDesktopSize(Size size) { Screen().desktop = size == Size{} ? std::nullopt : std::optional(size); }

Picture LoadImageA(Module, std::int32_t) {
    // Counting up before use keeps 0 free to mean "none".
    Screen().pictures.insert(++Screen().last);
    return Screen().last;
}

// Releasing 0 or a picture that is already released changes nothing.
void DestroyIcon(Picture picture) { Screen().pictures.erase(picture); }

void DeleteObject(Picture picture) { Screen().pictures.erase(picture); }

std::int32_t OpenPictures() { return static_cast<std::int32_t>(Screen().pictures.size()); }

// The last number survives the reset, so a picture kept from before it cannot match a new one.
const StateReset stateReset([] { Screen() = {.last = Screen().last}; });
