#pragma once
// Message boxes, windows and pictures of the platform. What a user would see goes to the desk.
#include "host/desk/types.h"

#include <cstdint>

#pragma GCC visibility push(default)

namespace MessageBoxFlag {
enum : std::uint32_t { None = 0, Information = 64 };
}

// The only button is OK, so it always returns 1.
std::int32_t MessageBoxA(const char* message, const char* caption, std::uint32_t flags);

// Asks the first open window with this title (ignoring case) to close. Returns false if there is none or it stays open.
bool CloseOwnedWindow(const char* title);

inline constexpr std::int32_t showNormal = 5;         // for ShowWindow
inline constexpr std::uint32_t showWindowFlag = 0x40; // for SetWindowPos

void ShowWindow(Window window, std::int32_t show);
void UpdateWindow(Window window);
void SetWindowPos(Window window, Rect where, std::uint32_t flags);

std::uint32_t GetSysColor(std::int32_t index);
Size DesktopSize();
void SetDesktopSize(Size size); // for tests; {} restores the default

// A picture from the resources; 0 = none. The caller releases it with DestroyIcon or DeleteObject.
using Picture = std::uint32_t;
Picture LoadImageA(Module module, std::int32_t number);
void DestroyIcon(Picture picture);
void DeleteObject(Picture picture);
std::int32_t OpenPictures(); // loaded and not yet released

#pragma GCC visibility pop
