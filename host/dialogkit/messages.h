#pragma once
// Message boxes. Each function takes the caller's source location and a text: a resource entry, or a literal text,
// which is never used as a format string. Functions whose names end in HTML treat caption and text as HTML, so their
// callers must encode untrusted text; all others show them unchanged.
//
// Prefer the overloads that take a TextId or MessageId, which knows its module and list:
//
//     WarnMsgO({HERE}, text::PaycheckDateMovesQuarter);
#include "host/corekit/sourcecontext.h"
#include "host/corekit/tstring.h"
#include "host/desk/resourceids.h"
#include "host/desk/types.h"

#include <concepts>
#include <cstdint>
#include <string>
#include <type_traits>
#include <vector>

#pragma GCC visibility push(default)

// A named text, an entry number of the list that is passed beside it, or a literal text.
class MsgText {
public:
    MsgText() = default;
    MsgText(TextId id) : entry(id.entry), named(id) {}
    template <class Number>
        requires(std::integral<Number> || std::is_enum_v<Number>)
    MsgText(Number entry) : entry(static_cast<std::int32_t>(entry)) {}
    template <class Text>
        requires(std::convertible_to<const Text&, Util::TextView> && !std::integral<Text>)
    MsgText(const Text& text) : text(Util::TextView(text)) {}

    std::int32_t entry = 0; // 0 for a literal text
    std::string text;
    TextId named; // when set, its own module and list are used
};

void WarnMsgO(const Util::SourceContext& ctx, Module module, std::int16_t list, const MsgText& text);
void WarnMsgO(const Util::SourceContext& ctx, TextId text);
void WarnMsgO(const Util::SourceContext& ctx, TextList list, const std::string& text);
void WarnMsgWithHelpO(const Util::SourceContext& ctx, TextId text, const std::string& helpTopic);
void WarnMsgWithHelpO(const Util::SourceContext& ctx, Module module, std::int16_t list, const MsgText& text,
                      const std::string& helpTopic);

// The text is a literal or a message number of the main application.
void VXWarnMsgO(const Util::SourceContext& ctx, const MsgText& text);
void VXWarnMsgO(const Util::SourceContext& ctx, MessageId message);
void VXInfoMsgO(const Util::SourceContext& ctx, const MsgText& text);
void VXWarnMsgWithHelpO(const Util::SourceContext& ctx, const std::string& text, const std::string& helpTopic);

// Returns the number of the answer that the user chose. A non-empty `text` replaces the message's own. `type` and
// `flag` have no effect.
std::int32_t VXActionMessageO(const Util::SourceContext& ctx, std::int32_t type, Module module, std::int32_t message,
                              const std::string& text = "", bool flag = true);
std::int32_t VXActionMessageO(const Util::SourceContext& ctx, MessageId message, const std::string& text = "");
std::int32_t VXActionMessageWithHelpO(const Util::SourceContext& ctx, MessageId message, const std::string& helpTopic);
std::int32_t VXActionMessageWithHelpO(const Util::SourceContext& ctx, Module module, std::int32_t message,
                                      const std::string& helpTopic);

// Asks a yes/no question and returns true for yes.
bool ConfirmMsgO(const Util::SourceContext& ctx, Module module, std::int16_t list, const MsgText& caption,
                 const MsgText& text);
bool ConfirmMsgO(const Util::SourceContext& ctx, const MsgText& caption, TextId text);
bool ConfirmMsgO(const Util::SourceContext& ctx, TextId caption, const std::string& text);

// The zero-based position of the button that the user chose.
using MessageReturnTag = std::int32_t;

namespace ButtonSet {
enum : std::int32_t {
    Labelled = 0, // the labels that the caller gives
    OkOnly = 3,
    LabelledQuestion = 12, // the same as Labelled
};
}

// A box with buttons of its own. Module and list are needed only for texts that are given as entry numbers.
struct Choice {
    Module module = Module::None;
    Window owner = 0;
    std::int32_t icon = IconWarning;
    std::int32_t buttonSet = ButtonSet::OkOnly;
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
    void InfoMsgO(TextId text) const;
    void InfoMsgO(TextList list, const std::string& text) const;
    void InfoMsgOHTML(const MsgText& caption, TextId text) const;
    void InfoMsgOHTML(Module module, std::int16_t list, const MsgText& caption, const MsgText& text) const;
    // Returns 1 for yes and 0 for no.
    std::int32_t YesNoMsgO(Module module, std::int16_t list, const MsgText& caption, const MsgText& text,
                           bool defaultYes = false) const;
    std::int32_t YesNoMsgO(const MsgText& caption, TextId text, bool defaultYes = false) const;
    void StopMsgNativeO(TextId text, Window owner) const;
    void StopMsgNativeO(Module module, std::int16_t list, std::int32_t entry, Window owner) const;
    // Returns the zero-based position of the chosen button.
    std::int32_t VXMSG_MessageO(const Choice& choice) const;
    std::int32_t VXMSG_MessageOHTML(const Choice& choice) const;

private:
    Util::SourceContext m_ctx;
};

#pragma GCC visibility pop
