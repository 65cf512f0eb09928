#include "host/dialogkit/messages.h"

#include "host/desk/desk.h"
#include "host/dialogkit/fields.h"
#include "host/wageassets/numbered.h"
#include "host/wageassets/resources.h"

#include <algorithm>

namespace {

TextId SourceOf(Module module, std::int32_t list, const MsgText& text) {
    return text.named ? text.named : TextId{module, list, text.entry};
}

std::string TextOf(Module module, std::int32_t list, const MsgText& text) {
    return text.entry && text.text.empty() ? ResourceText(SourceOf(module, list, text)).str() : text.text;
}

std::string PlaceOf(const Util::SourceContext& ctx) {
    return std::string(ctx.file) + ":" + std::to_string(ctx.line) + " " + ctx.function;
}

Box ListBox(const Util::SourceContext& ctx, BoxKind kind, std::int32_t icon, Module module, std::int32_t list,
            const MsgText& text) {
    const TextId source = SourceOf(module, list, text);
    Box box;
    box.kind = kind;
    box.icon = icon;
    box.module = source.module;
    box.list = source.list;
    box.entry = source.entry;
    box.text = TextOf(module, list, text);
    box.place = PlaceOf(ctx);
    return box;
}

// Shows a text, or the numbered message of that module.
void ShowApplicationMessage(const Util::SourceContext& ctx, BoxKind kind, std::int32_t icon, const MsgText& text,
                            Module module = Module::Main) {
    Box box = ListBox(ctx, kind, icon, module, 0, text);
    if (text.entry && !text.named) box.text = FindResourceMessage(module, text.entry).value_or(ResourceMessage()).text;
    GetDesk().Message(box);
}

bool AskYesNo(Box box, const std::string& caption, bool defaultYes) {
    box.caption = caption;
    box.buttons = {"Yes", "No"};
    box.defaultButton = defaultYes ? 0 : 1;
    box.cancelButton = 1;
    return GetDesk().Message(box) == 0;
}

std::int32_t ShowChoice(const Util::SourceContext& ctx, const Choice& choice, bool html) {
    Box box = ListBox(ctx, BoxKind::Choice, choice.icon, choice.module, choice.list, choice.text);
    box.caption = TextOf(choice.module, choice.list, choice.caption);
    box.html = html;
    if (choice.buttonSet != ButtonSet::OkOnly && !choice.buttons.empty()) {
        box.buttons.clear();
        for (const MsgText& label : choice.buttons) box.buttons.push_back(TextOf(choice.module, choice.list, label));
    }
    const auto last = static_cast<std::int32_t>(box.buttons.size()) - 1;
    box.defaultButton = std::clamp(choice.defaultButton, 0, last);
    box.cancelButton = choice.cancelButton < 0 ? last : std::min(choice.cancelButton, last);
    return GetDesk().Message(box);
}

} // namespace

void WarnMsgO(const Util::SourceContext& ctx, Module module, std::int16_t list, const MsgText& text) {
    GetDesk().Message(ListBox(ctx, BoxKind::Warning, IconWarning, module, list, text));
}

void WarnMsgWithHelpO(const Util::SourceContext& ctx, Module module, std::int16_t list, const MsgText& text,
                      const std::string& helpTopic) {
    Box box = ListBox(ctx, BoxKind::Warning, IconWarning, module, list, text);
    box.helpTopic = helpTopic;
    GetDesk().Message(box);
}

void VXWarnMsgO(const Util::SourceContext& ctx, const MsgText& text) {
    ShowApplicationMessage(ctx, BoxKind::Warning, IconWarning, text);
}

void VXInfoMsgO(const Util::SourceContext& ctx, const MsgText& text) {
    ShowApplicationMessage(ctx, BoxKind::Information, IconInformation, text);
}

void VXWarnMsgWithHelpO(const Util::SourceContext& ctx, const std::string& text, const std::string& helpTopic) {
    Box box = ListBox(ctx, BoxKind::Warning, IconWarning, Module::Main, 0, text);
    box.helpTopic = helpTopic;
    GetDesk().Message(box);
}

std::int32_t VXActionMessageO(const Util::SourceContext& ctx, std::int32_t, Module module, std::int32_t message,
                              const std::string& text, bool) {
    constexpr std::size_t maxBytes = 2560;
    return ShowNumberedMessage({module, message, TruncateToBytes(text, maxBytes), "", PlaceOf(ctx)});
}

std::int32_t VXActionMessageWithHelpO(const Util::SourceContext& ctx, Module module, std::int32_t message,
                                      const std::string& helpTopic) {
    return ShowNumberedMessage({module, message, "", helpTopic, PlaceOf(ctx)});
}

bool ConfirmMsgO(const Util::SourceContext& ctx, Module module, std::int16_t list, const MsgText& caption,
                 const MsgText& text) {
    return AskYesNo(
        ListBox(ctx, BoxKind::Question, IconQuestion, module, list, text), TextOf(module, list, caption), false);
}

void MessageContextContainer::InfoMsgO(Module module, std::int16_t list, const MsgText& text) const {
    GetDesk().Message(ListBox(m_ctx, BoxKind::Information, IconInformation, module, list, text));
}

void MessageContextContainer::InfoMsgOHTML(Module module, std::int16_t list, const MsgText& caption,
                                           const MsgText& text) const {
    Box box = ListBox(m_ctx, BoxKind::Information, IconInformation, module, list, text);
    box.caption = TextOf(module, list, caption);
    box.html = true;
    GetDesk().Message(box);
}

std::int32_t MessageContextContainer::YesNoMsgO(Module module, std::int16_t list, const MsgText& caption,
                                                const MsgText& text, bool defaultYes) const {
    return AskYesNo(
        ListBox(m_ctx, BoxKind::Question, IconQuestion, module, list, text), TextOf(module, list, caption), defaultYes);
}

void MessageContextContainer::StopMsgNativeO(Module module, std::int16_t list, std::int32_t entry, Window) const {
    GetDesk().Message(ListBox(m_ctx, BoxKind::Stop, IconFailure, module, list, entry));
}

std::int32_t MessageContextContainer::VXMSG_MessageO(const Choice& choice) const {
    return ShowChoice(m_ctx, choice, false);
}

std::int32_t MessageContextContainer::VXMSG_MessageOHTML(const Choice& choice) const {
    return ShowChoice(m_ctx, choice, true);
}

// --- overloads for named texts and messages

void WarnMsgO(const Util::SourceContext& ctx, TextId text) { WarnMsgO(ctx, text.module, text.list, text.entry); }

void WarnMsgO(const Util::SourceContext& ctx, TextList list, const std::string& text) {
    WarnMsgO(ctx, list.module, list.number, text);
}

void WarnMsgWithHelpO(const Util::SourceContext& ctx, TextId text, const std::string& helpTopic) {
    WarnMsgWithHelpO(ctx, text.module, text.list, text.entry, helpTopic);
}

void VXWarnMsgO(const Util::SourceContext& ctx, MessageId message) {
    ShowApplicationMessage(ctx, BoxKind::Warning, IconWarning, message.number, message.module);
}

std::int32_t VXActionMessageO(const Util::SourceContext& ctx, MessageId message, const std::string& text) {
    return VXActionMessageO(ctx, 0, message.module, message.number, text);
}

std::int32_t VXActionMessageWithHelpO(const Util::SourceContext& ctx, MessageId message, const std::string& helpTopic) {
    return VXActionMessageWithHelpO(ctx, message.module, message.number, helpTopic);
}

bool ConfirmMsgO(const Util::SourceContext& ctx, const MsgText& caption, TextId text) {
    return ConfirmMsgO(ctx, text.module, text.list, caption, text.entry);
}

bool ConfirmMsgO(const Util::SourceContext& ctx, TextId caption, const std::string& text) {
    return ConfirmMsgO(ctx, caption.module, caption.list, caption.entry, text);
}

void MessageContextContainer::InfoMsgO(TextId text) const { InfoMsgO(text.module, text.list, text.entry); }

void MessageContextContainer::InfoMsgO(TextList list, const std::string& text) const {
    InfoMsgO(list.module, list.number, text);
}

void MessageContextContainer::InfoMsgOHTML(const MsgText& caption, TextId text) const {
    InfoMsgOHTML(text.module, text.list, caption, text.entry);
}

std::int32_t MessageContextContainer::YesNoMsgO(const MsgText& caption, TextId text, bool defaultYes) const {
    return YesNoMsgO(text.module, text.list, caption, text.entry, defaultYes);
}

void MessageContextContainer::StopMsgNativeO(TextId text, Window owner) const {
    StopMsgNativeO(text.module, text.list, text.entry, owner);
}
