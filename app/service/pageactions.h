#pragma once
// What the service's pages say about a company's account, and what their confirming links change. `folder` holds the
// accounts. Both functions throw std::runtime_error if one cannot be read or written.
#include <string>
#include <vector>

// What the request for a page asks for.
struct PageWish {
    std::string action; // such as "ACTDD"
    std::string userId; // "" for a company that is not enrolled
    bool hasServiceKey = false;
    std::string subtype;    // the company's plan; "" or "0" without one
    std::string employerId; // without its hyphen
    std::string legalName;
    std::string payDate; // "03/07/2025", or "" for all
};

struct PageText {
    std::string heading;
    std::vector<std::string> paragraphs;
    std::string link = {}; // the confirming link; "" if there is nothing to confirm
};

PageText Describe(const std::string& folder, const PageWish& wish); // changes nothing

// Returns the pairs that the company must store. A company that has missed the response can simply ask again: a second
// call returns the same, or goes on to the next step.
std::string CarryOut(const std::string& folder, const PageWish& wish);
