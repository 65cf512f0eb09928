#pragma once
// The resources: every text, message, form and pick list that the application shows, by library, list and entry.
#include "host/corekit/tstring.h"
#include "host/desk/resourceids.h"
#include "host/desk/types.h"
#include "host/wageassets/forms.h"
#include "host/wageassets/picklist.h"

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

inline Module GetVXPInstance() { return Module::Payroll; }
inline Module GetVXWinInstance() { return Module::Main; }

// A missing entry gives an empty text.
Util::TString ResourceText(Module module, std::int32_t list, std::int32_t entry);
inline Util::TString ResourceText(TextId id) { return ResourceText(id.module, id.list, id.entry); }
// The same as plain text; nothing when the entry is missing.
std::optional<std::string> FindResourceText(Module module, std::int32_t list, std::int32_t entry);

// A message with a number of its own; its answers are numbers with a label, none when only OK is offered.
struct ResourceMessage {
    std::string text;
    std::vector<std::pair<std::int32_t, std::string>> answers;
};
std::optional<ResourceMessage> FindResourceMessage(Module module, std::int32_t number);

// For tests: other words for an entry, nothing = the entry is missing, and all back to what the table says.
void SetResourceText(const TextId& key, std::optional<std::string> text);
void ResetResourceTexts();
// For tests: every entry that is asked for from now on is added to `asked`; null = no longer.
void WatchResourceTexts(std::vector<TextId>* asked);

// An unknown form answers an empty one, which reads as false.
const FormDef& ResourceForm(Module module, std::int16_t form);
// The entries of a list of the resources; none for an unknown one.
PickListEntries ResourcePickList(Module module, std::int32_t list);

#pragma GCC visibility pop
