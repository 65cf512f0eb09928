#include "host/corekit/resources.h"
#include "host/corekit/memory.h"
#include "host/wageassets/resources.h"
#include "resources/forms.h"
#include "resources/messages.h"
#include "resources/picklists.h"
#include "resources/texts/multiuser.h"
#include "resources/texts/service.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace {

TEST(Resources, TextsByModuleListAndEntry) {
    EXPECT_EQ(ResourceText(GetVXPInstance(), 10193, 20), " (%d of %d)"); // blanks at the ends count
    EXPECT_EQ(ResourceText(GetVXPInstance(), 10175, 343), "There is no filing status.\n");
    EXPECT_EQ(ResourceText(GetVXWinInstance(), 2100, 123), "In Use");
    EXPECT_EQ(ResourceText(GetVXPInstance(), 2100, 123), ""); // another library's list
    EXPECT_FALSE(FindResourceText(GetVXPInstance(), 10193, 21));
    EXPECT_FALSE(FindResourceText(Module::None, 10193, 1));
}

TEST(Resources, GeneratedNamesHaveTheNumbersOfTheirRows) {
    EXPECT_EQ(text::InUseCaption, (TextId{Module::Main, 2100, 123}));
    EXPECT_EQ(textlist::MultiUser.Entry(123), text::InUseCaption);
    EXPECT_EQ(ResourceText(text::InUseCaption), "In Use");
    EXPECT_EQ(message::UpdateStopped.number, 455);
    EXPECT_EQ(answer::UpdateStopped::UpdateSettings, 59);
    EXPECT_EQ(pick::MaritalStatus::Divorced, 3);
    EXPECT_EQ(form::AgentData::Id, 32655);
    EXPECT_EQ(form::AgentData::Case, 32657); // the second number of its row
}

TEST(Resources, LoadStringReadsTheTextTable) {
    Util::TString text("kept");
    text.LoadStringA(GetVXPInstance(), 10175, 128);
    EXPECT_EQ(text, "LastSyncToken");
    Util::Status status;
    text = "kept";
    Util::GetResourceManager()->LoadString(status, GetVXPInstance(), 10175, 1, text);
    EXPECT_EQ(text, "kept");
}

TEST(Resources, ReplacedAndWatchedByTests) {
    std::vector<TextId> requested;
    const TextId section = text::NextIDsSection;
    SetResourceText(section, std::nullopt);
    WatchResourceTexts(&requested);
    EXPECT_FALSE(FindResourceText(section.module, section.list, section.entry));
    WatchResourceTexts(nullptr);
    ResetResourceTexts();
    EXPECT_EQ(FindResourceText(section.module, section.list, section.entry), "NextIDs");
    EXPECT_EQ(requested, std::vector{section});
}

TEST(Resources, MessagesWithTheirAnswers) {
    const auto message = FindResourceMessage(GetVXPInstance(), 455);
    ASSERT_TRUE(message);
    ASSERT_EQ(message->answers.size(), 3u);
    EXPECT_EQ(message->answers[0], std::pair(std::int32_t{58}, std::string("Start Again")));
    EXPECT_TRUE(FindResourceMessage(GetVXWinInstance(), 345)->answers.empty());
    EXPECT_FALSE(FindResourceMessage(GetVXWinInstance(), 455));
}

TEST(Resources, PickListIsOneBlockThatTheMemoryManagerFrees) {
    const std::int64_t before = Util::OpenBlocks();
    PickListTag* list = NewPickList(ResourcePickList(Module::Lists, pick::MaritalStatus::Id));
    ASSERT_TRUE(list);
    ASSERT_EQ(list->Items().size(), 4u);
    EXPECT_EQ(list->Items()[2].id, 3);
    EXPECT_STREQ(list->Items()[2].text, "Divorced");
    Util::GetMemoryManager()->Free(list);
    EXPECT_EQ(Util::OpenBlocks(), before);
    Util::RefuseAllocate(1);
    EXPECT_FALSE(NewPickList({{1, "One"}}));
}

TEST(Forms, ButtonsCloseOnlyWhereTheTableSaysSo) {
    const FormDef& reset = ResourceForm(GetVXPInstance(), form::TokenReset::Id);
    ASSERT_TRUE(reset);
    for (const ObjectDef& object : reset.objects)
        EXPECT_EQ(object.closes, object.number == FormButton::Ok) << object.number;
    EXPECT_FALSE(ResourceForm(GetVXWinInstance(), form::TokenReset::Id));
}

// Every neighbour is a pane of the same form, and no object appears on a pane twice.
TEST(Forms, PaneLinksAreValidAndObjectsAreUnique) {
    for (std::int16_t number : {9000, 19901, 19902, 19903, 20020, 20090, 20091}) {
        const FormDef& form = ResourceForm(GetVXPInstance(), number);
        ASSERT_FALSE(form.panes.empty()) << number;
        for (const PaneDef& pane : form.panes) {
            EXPECT_TRUE(!pane.prev || form.Pane(pane.prev)) << number << "/" << pane.number;
            EXPECT_TRUE(!pane.next || form.Pane(pane.next)) << number << "/" << pane.number;
            std::set<std::int16_t> seen;
            for (const ObjectDef& object : pane.objects)
                EXPECT_TRUE(seen.insert(object.number).second) << number << "/" << pane.number << "/" << object.number;
        }
    }
}

TEST(Forms, EveryInputHasItsOwnCaptionAndEveryTableItsHeadings) {
    std::int32_t inputs = 0;
    const auto check = [&inputs](std::span<const ObjectDef> objects) {
        using enum ObjectKind;
        std::set<std::string_view> captions;
        for (const ObjectDef& object : objects) {
            if (std::set{Label, Progress, Picture, Area}.contains(object.kind)) continue;
            ++inputs;
            EXPECT_FALSE(object.text.empty()) << object.number;
            const bool mayRepeat = object.kind == Value || object.text == "%s";
            EXPECT_TRUE(mayRepeat || captions.insert(object.text).second) << object.number;
            EXPECT_EQ(object.kind == Table, !object.headings.empty()) << object.number;
            EXPECT_EQ(std::ranges::count(object.headings, std::string_view()), 0) << object.number;
        }
    };
    for (std::int32_t number = 0; number <= INT16_MAX; ++number) {
        const FormDef& form = ResourceForm(GetVXPInstance(), static_cast<std::int16_t>(number));
        if (!form) continue;
        SCOPED_TRACE(number);
        check(form.objects);
        for (const PaneDef& pane : form.panes) {
            EXPECT_FALSE(pane.title.empty()) << pane.number;
            check(pane.objects);
        }
    }
    EXPECT_GT(inputs, 300);
}

TEST(Forms, SignUpSharesPanesWithTheCheckup) {
    const PaneDef* mine = ResourceForm(GetVXPInstance(), 20020).Pane(19971);
    ASSERT_TRUE(mine);
    EXPECT_EQ(mine->title, "Merge Items into %s");
    EXPECT_EQ(mine->prev, 20012);
    EXPECT_TRUE(std::ranges::find(mine->objects, 18347, &ObjectDef::number) != mine->objects.end());
    EXPECT_EQ(ResourceForm(GetVXPInstance(), 19901).panes.data(), ResourceForm(GetVXPInstance(), 20020).panes.data());
}

} // namespace
