/*
 * Checks which texts count as blank and which state IDs have an acceptable form.
 */
#include "foundation/fieldchecks.h"

#include <gtest/gtest.h>

TEST(FieldChecks, BlankTexts) {
    EXPECT_TRUE(IsStringBlank(nullptr));
    for (const char* text : {"", " \t\n "}) EXPECT_TRUE(IsStringBlank(text)) << text;
    for (const char* text : {" 0 ", "\r"}) EXPECT_FALSE(IsStringBlank(text)) << text;
}

TEST(FieldChecks, StateIDs) {
    EXPECT_TRUE(IsValidStateIDFormat(nullptr));
    for (const char* id : {"12345", "ABC12", "123-456.789 012-345"}) EXPECT_TRUE(IsValidStateIDFormat(id)) << id;
    // Separators do not count: "1-2.3 4" comes to four characters, which is too short.
    for (const char* id : {"", "1-2.3 4", "ABCD1234", "1234567890123456"}) EXPECT_FALSE(IsValidStateIDFormat(id)) << id;
}
