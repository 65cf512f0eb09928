#include "host/wageassets/numbered.h"

#include "host/desk/desk.h"
#include "host/wageassets/resources.h"

#include <algorithm>
#include <utility>

std::int32_t ShowNumberedMessage(const NumberedMessage& message) {
    const ResourceMessage known = FindResourceMessage(message.module, message.number).value_or(ResourceMessage());
    Box box;
    box.kind = known.answers.empty() ? BoxKind::Warning : BoxKind::Choice;
    box.icon = known.answers.empty() ? IconWarning : IconQuestion;
    box.module = message.module;
    box.entry = message.number;
    box.text = message.text.empty() ? known.text : message.text;
    box.helpTopic = message.helpTopic;
    box.place = message.place;
    if (box.text.empty()) return noAnswer;
    if (known.answers.empty()) {
        GetDesk().Message(box);
        return okAnswer;
    }
    box.buttons.clear();
    for (const auto& [number, label] : known.answers) box.buttons.push_back(label);
    box.cancelButton = static_cast<std::int32_t>(box.buttons.size()) - 1;
    const std::int32_t last = box.cancelButton;
    return known.answers[static_cast<std::size_t>(std::clamp(GetDesk().Message(box), 0, last))].first;
}
