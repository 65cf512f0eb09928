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
// Like ResourceText, but returns nullopt for a missing entry.
std::optional<std::string> FindResourceText(Module module, std::int32_t list, std::int32_t entry);

// A numbered message. Each answer is a number and a button label; there are none if only OK is offered.
struct ResourceMessage {
    std::string text;
    std::vector<std::pair<std::int32_t, std::string>> answers;
};
std::optional<ResourceMessage> FindResourceMessage(Module module, std::int32_t number);

// For tests: overrides an entry (nullopt makes it missing), and removes all overrides.
void SetResourceText(const TextId& key, std::optional<std::string> text);
void ResetResourceTexts();
// For tests: appends every entry that is looked up from now on to `requested`; null stops that.
void WatchResourceTexts(std::vector<TextId>* requested);

// For an unknown form, returns an empty definition, which converts to false.
const FormDef& ResourceForm(Module module, std::int16_t form);
// Returns the entries of a pick list in the resources; none for an unknown list.
PickListEntries ResourcePickList(Module module, std::int32_t list);

#pragma GCC visibility pop
