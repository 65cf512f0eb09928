#pragma once
// The list of what libpayroll exports.
#include <string>
#include <vector>

struct Export {
    enum Kind {
        Symbol,      // one function, one overload of it, or one object
        Class,       // with all its members
        InlineClass, // none of its members needs a symbol
    };

    std::string name;
    Kind kind;
};

extern const std::vector<Export> exports;
