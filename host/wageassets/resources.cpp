#include "host/wageassets/resources.h"

#include "host/corekit/resources.h"
#include "host/corekit/tstring.h"
#include "host/small/statereset.h"

#include <algorithm>
#include <array>
#include <map>

namespace {

struct TextRow {
    Module module;
    std::int32_t list;
    std::int32_t entry;
    const char* text;
};

struct AnswerRow {
    std::int32_t number;
    const char* label;
};

struct MessageRow {
    Module module;
    std::int32_t number;
    const char* text;
    std::array<AnswerRow, 3> answers;
    std::int32_t answerCount;
};

struct PickRow {
    Module module;
    std::int32_t list;
    std::int32_t id;
    const char* text;
};

struct PaneRow {
    std::int16_t number;
    std::int16_t prev;
    std::int16_t next;
    const char* title;
    std::uint16_t firstObject;
    std::uint16_t objectCount;
};

struct FormRow {
    Module module;
    std::int16_t number;
    const char* title;
    std::uint16_t firstObject;
    std::uint16_t objectCount;
    std::uint16_t firstPane;
    std::uint16_t paneCount;
    bool closeBox;
};

#include "resources/data.inc"

std::map<TextId, std::optional<std::string>>& Replaced() {
    static std::map<TextId, std::optional<std::string>> texts;
    return texts;
}

std::vector<TextId>* watched = nullptr;

// Makes these texts available to host/corekit, which cannot depend on this folder.
const bool readerInstalled = (Util::SetTextReader(FindResourceText), true);

struct BuiltForms {
    std::vector<PaneDef> panes;
    std::vector<FormDef> forms;

    BuiltForms() {
        const std::span all(::objects);
        for (const PaneRow& row : ::panes)
            panes.push_back({row.number, row.prev, row.next, row.title, all.subspan(row.firstObject, row.objectCount)});
        for (const FormRow& row : ::forms)
            forms.push_back({row.module, row.number, row.title, all.subspan(row.firstObject, row.objectCount),
                             std::span<const PaneDef>(panes).subspan(row.firstPane, row.paneCount), row.closeBox});
    }
};

} // namespace

std::optional<std::string> FindResourceText(Module module, std::int32_t list, std::int32_t entry) {
    const TextId key{module, list, entry};
    if (watched) watched->push_back(key);
    if (const auto other = Replaced().find(key); other != Replaced().end()) return other->second;
    const auto keyOf = [](const TextRow& row) { return TextId{row.module, row.list, row.entry}; };
    const auto* row = std::ranges::lower_bound(texts, key, {}, keyOf);
    if (row == std::end(texts) || keyOf(*row) != key) return std::nullopt;
    return row->text;
}

Util::TString ResourceText(Module module, std::int32_t list, std::int32_t entry) {
    return FindResourceText(module, list, entry).value_or("");
}

std::optional<ResourceMessage> FindResourceMessage(Module module, std::int32_t number) {
    for (const MessageRow& row : messages) {
        if (row.module != module || row.number != number) continue;
        ResourceMessage message{row.text, {}};
        for (std::int32_t i = 0; i < row.answerCount; ++i)
            message.answers.emplace_back(row.answers[i].number, row.answers[i].label);
        return message;
    }
    return std::nullopt;
}

PickListEntries ResourcePickList(Module module, std::int32_t list) {
    PickListEntries entries;
    for (const PickRow& row : picks)
        if (row.module == module && row.list == list) entries.emplace_back(row.id, row.text);
    return entries;
}

const PaneDef* FormDef::Pane(std::int16_t wanted) const {
    const auto found = std::ranges::find(panes, wanted, &PaneDef::number);
    return found == panes.end() ? nullptr : &*found;
}

const FormDef& ResourceForm(Module module, std::int16_t form) {
    static const BuiltForms built;
    static const FormDef none;
    for (const FormDef& known : built.forms)
        if (known.module == module && known.number == form) return known;
    return none;
}

void SetResourceText(const TextId& key, std::optional<std::string> text) { Replaced()[key] = std::move(text); }

void ResetResourceTexts() { Replaced().clear(); }

void WatchResourceTexts(std::vector<TextId>* requested) { watched = requested; }

const StateReset stateReset([] {
    ResetResourceTexts();
    watched = nullptr;
});
