#pragma once
// Form definitions from the resources: their objects and, for wizards, their panes and the links between them.
#include "host/desk/drivers.h"
#include "host/desk/types.h"

#include <cstdint>
#include <span>
#include <string_view>

#pragma GCC visibility push(default)

struct ObjectDef {
    std::int16_t number = 0;
    ObjectKind kind = ObjectKind::Label;
    std::string_view text;      // for an input, its caption
    std::int32_t value = 0;     // the value that a radio button gives its field
    std::int32_t maxLength = 0; // the maximum text length of a field; 0 = unlimited
    bool closes = false;        // a button that closes the form
    bool needsChoice = false;   // it closes only when every choice of the form is made
    bool hidden = false;        // until the form's procedure shows it
    bool disabled = false;
    std::span<const std::string_view> headings = {}; // of a table
};

struct PaneDef {
    std::int16_t number = 0;
    std::int16_t prev = 0; // 0 = none: Back is disabled
    std::int16_t next = 0; // 0 = none: Finish takes the place of Next
    std::string_view title;
    std::span<const ObjectDef> objects;
};

struct FormDef {
    Module module = Module::None;
    std::int16_t number = 0;
    std::string_view title;
    std::span<const ObjectDef> objects; // of a plain form
    std::span<const PaneDef> panes;     // of a wizard; the first one is shown first
    bool closeBox = true;

    explicit operator bool() const { return module != Module::None; }
    const PaneDef* Pane(std::int16_t wanted) const;
};

#pragma GCC visibility pop
