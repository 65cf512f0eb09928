#include "host/dialogkit/multiuser.h"

#include "host/desk/desk.h"
#include "host/dialogkit/messages.h"
#include "host/wageassets/resources.h"
#include "resources/texts/multiuser.h"

MU_Message::MU_Message()
    : module(textlist::MultiUser.module),
      buttons(ButtonSet::OkOnly),
      resourceGroup(textlist::MultiUser.number),
      icon(IconOtherUser),
      title(text::InUseCaption.entry),
      message(text::LockNotTaken.entry) {}

void MU_Message::CreateMessageStr(std::string& out) {
    out = FindResourceText(module, resourceGroup, message).value_or("");
}

void MU_Message::ShowMessage() {
    Box box;
    box.kind = BoxKind::Warning;
    box.icon = icon;
    box.module = module;
    box.list = resourceGroup;
    box.entry = message;
    box.caption = FindResourceText(module, resourceGroup, title).value_or("");
    CreateMessageStr(box.text);
    GetDesk().Message(box);
}
