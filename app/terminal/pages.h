#pragma once
// Web pages at the terminal: a page is fetched, its text and its numbered links are printed, and a typed line follows a
// link or closes the page. Addresses, headers and bodies can hold secrets, so only the host is ever printed.
#include "app/terminal/answers.h"
#include "host/desk/drivers.h"

#include <cstdint>
#include <string>

namespace terminal {

// The signed-in user's authorization header, which is sent to this one server only.
struct PageSignIn {
    std::string server; // as HttpsServerOf names it
    std::string header;
};

enum class PageEnd : std::uint8_t {
    NotOpened,
    Failed,       // it, or a page that it led to, could not be shown
    ClosedByUser, // also when nobody is there, or when it has no links
    ClosedByOwner,
};

// Returns when the page has closed.
PageEnd ShowPage(PageDriver& page, Answers& answers, const PageSignIn& signIn);

} // namespace terminal
