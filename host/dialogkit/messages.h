#pragma once
// Message boxes. Each takes the place in the program that it comes from, and a text: an entry of the list named beside
// it, or a ready text, which is never read as a format. Operations whose names end in HTML read caption and text as
// HTML, so their callers encode foreign words; all others show them as they stand.
#include "host/corekit/sourcecontext.h"
#include "host/corekit/tstring.h"
#include "host/desk/types.h"

#include <concepts>
#include <cstdint>
#include <string>
#include <type_traits>
#include <vector>

#pragma GCC visibility push(default)

// An entry number of a list, or a ready text.
class MsgText {
public:
    MsgText() = default;
    template <class Number>
        requires(std::integral<Number> || std::is_enum_v<Number>)
    MsgText(Number entry) : entry(static_cast<std::int32_t>(entry)) {}
    template <class Text>
        requires(std::convertible_to<const Text&, Util::TextView> && !std::integral<Text>)
    MsgText(const Text& text) : text(Util::TextView(text)) {}

    std::int32_t entry = 0; // 0 = a ready text
    std::string text;
};

void WarnMsgO(const Util::SourceContext& ctx, Module module, std::int16_t list, const MsgText& text);
void WarnMsgWithHelpO(const Util::SourceContext& ctx, Module module, std::int16_t list, const MsgText& text,
                      const std::string& helpTopic);

// A ready text or a message number of the main application.
void VXWarnMsgO(const Util::SourceContext& ctx, const MsgText& text);
void VXInfoMsgO(const Util::SourceContext& ctx, const MsgText& text);
void VXWarnMsgWithHelpO(const Util::SourceContext& ctx, const std::string& text, const std::string& helpTopic);

// Answers the number of the chosen answer. A text replaces the message's own. Type and flag have no effect.
std::int32_t VXActionMessageO(const Util::SourceContext& ctx, std::int32_t type, Module module, std::int32_t message,
                              const std::string& text = "", bool flag = true);
std::int32_t VXActionMessageWithHelpO(const Util::SourceContext& ctx, Module module, std::int32_t message,
                                      const std::string& helpTopic);

// Yes or no.
bool ConfirmMsgO(const Util::SourceContext& ctx, Module module, std::int16_t list, const MsgText& caption,
                 const MsgText& text);

enum MessageIconTypeTag : std::int32_t { IconFailure = 2, IconWarning = 3, IconInformation = 4, IconQuestion = 5 };

// The button of a box, as callers keep it; 0 = the first.
using MessageReturnTag = std::int32_t;

// A box with buttons of its own. Set 3 is one OK button; sets 0 and 12 take the labels given.
struct Choice {
    Module module = Module::None;
    Window owner = 0;
    std::int32_t icon = IconWarning;
    std::int32_t buttonSet = 3;
    std::int32_t list = 0;
    MsgText caption;
    std::vector<MsgText> buttons;
    std::int32_t defaultButton = 0;
    std::int32_t cancelButton = -1; // the last one, unless given
    MsgText text;
};

class MessageContextContainer {
public:
    explicit MessageContextContainer(const Util::SourceContext& ctx) : m_ctx(ctx) {}

    void InfoMsgO(Module module, std::int16_t list, const MsgText& text) const;
    void InfoMsgOHTML(Module module, std::int16_t list, const MsgText& caption, const MsgText& text) const;
    // 1 yes, 0 no.
    std::int32_t YesNoMsgO(Module module, std::int16_t list, const MsgText& caption, const MsgText& text,
                           bool defaultYes = false) const;
    void StopMsgNativeO(Module module, std::int16_t list, std::int32_t entry, Window owner) const;
    // The position of the button, 0 = first.
    std::int32_t VXMSG_MessageO(const Choice& choice) const;
    std::int32_t VXMSG_MessageOHTML(const Choice& choice) const;

private:
    Util::SourceContext m_ctx;
};

#pragma GCC visibility pop
