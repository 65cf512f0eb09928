#include "host/recordstore/component.h"
#include "host/recordstore/lists.h"
#include "resources/picklists.h"

#include <gtest/gtest.h>

TEST(Components, DescribeEachFieldOnce) {
    struct Component : CElComponent {
        Component() : CElComponent(5, 5, 3, Module::Lists, EdListTypeToList(unusedList), 1) {}
        bool InitEntries() override {
            return InitEntry(3, ElText, ElFromDataBlock, 0, 8, 42, 2, 0, 0, 0, 14, "Job Title", "") &&
                   InitEntry(1, ElChoice, ElFromDataBlock, 0, 50, 4, 5, 0, pick::YesOrNo::Id, 0, 14, "Rehire", "") &&
                   InitEntry(1, ElChoice, ElFromDataBlock, 0, 50, 4, 5, 0, pick::YesOrNo::Id, 0, 14, "Again", "");
        }
    };
    const std::size_t before = ElDictComponents().size();
    ElDictRegisterComponent(new Component);
    ElDictRegisterComponent(nullptr);
    ASSERT_EQ(ElDictComponents().size(), before + 1);
    CElComponent& component = *ElDictComponents().back();
    ASSERT_EQ(component.Entries().size(), 2u);
    EXPECT_EQ(component.Entries()[1].name, "Rehire");
    EXPECT_EQ(component.Entries()[1].choiceList, pick::YesOrNo::Id);
    EXPECT_FALSE(component.InitEntry(4, ElChoice, ElFromDataBlock, 0, 50, 4, 5, 0, 0, 0, 14, "Outside", ""));
}
