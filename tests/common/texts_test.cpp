/*
 * Checks helpers that turn times and vectors into text and that read values out of stored strings.
 * Most tests are tables of inputs with the exact text expected, so they also fix what happens to
 * odd input: some functions answer with an empty string, others throw. They need neither a scene
 * nor a running frame.
 */
#include "common/texts.h"
#include "devtools/developer_tools.h"
#include "engine/objects/ref.h"

#include <gtest/gtest.h>

namespace {
TEST(TextsTest, TimesHaveMinutesAndSeconds) {
    // Times are cut, not rounded: 59.99 gives 0:59.9 and never 0:60.0. Minutes don't turn into
    // hours, so 3725 is 62 * 60 + 5.
    struct {
        float seconds;
        const char *plain, *withTenths;
    } cases[] = {{5, "0:05", "0:05.0"},
                 {65.75f, "1:05", "1:05.7"},
                 {760, "12:40", "12:40.0"},
                 {3725, "62:05", "62:05.0"},
                 {59.99f, "0:59", "0:59.9"}};
    for (const auto& c : cases) {
        EXPECT_EQ(CommonTools::GetTimeStringFromFloat(c.seconds), c.plain);
        EXPECT_EQ(CommonTools::GetTimeStringFromFloat(c.seconds, true), c.withTenths);
    }
}

TEST(TextsTest, VectorsAreWrittenInOneFormAndReadInTwo) {
    struct {
        Vec3 vector;
        const char* text;
    } written[] = {{{1.5f, -2, 0.25f}, "(1.5, -2, 0.25)"},
                   {{0.1f, -3, 100}, "(0.1, -3, 100)"},
                   {{0.00001f, 12345678, 0.0001f}, "(1E-05, 1.234568E+07, 0.0001)"}};
    for (const auto& c : written) {
        EXPECT_EQ(CommonTools::ToStringCultureInvariant(c.vector), c.text);
        // The wide tolerance is for the third vector: seven digits make 12345680 of 12345678,
        // which is off by 2.
        EXPECT_NEAR((CommonTools::StringToVector3(c.text) - c.vector).Length(), 0, 3);
    }
    // A comma followed by a space parts the numbers; a comma without one is a decimal comma.
    EXPECT_EQ(CommonTools::StringToVector3("(1,25, -3,5, -0,5)"), Vec3(1.25f, -3.5f, -0.5f));
    EXPECT_EQ(CommonTools::ParseVector2("0.5", " -7"), (Vec2{0.5f, -7}));
    for (const char* bad : {"", "(", "()", "(1, 2)", "(1, 2, x)", "(1, 2, 3, 4)", "(1, 2, 3 4)"})
        EXPECT_THROW(CommonTools::StringToVector3(bad), GameError) << bad;
}

TEST(TextsTest, StoredTextsAreTakenApart) {
    const char* item = "ID17/IDGPrice40/GPrice";
    EXPECT_EQ(DeveloperTools::ExtractValueFromTags(item, "ID"), "17");
    // The case of a tag doesn't matter.
    EXPECT_EQ(DeveloperTools::ExtractValueFromTags(item, "gprice"), "40");
    for (const char* missing : {"BPrice", "17/ID"}) EXPECT_EQ(DeveloperTools::ExtractValueFromTags(item, missing), "");
    // A closing tag that stands before the opening one doesn't count.
    EXPECT_EQ(DeveloperTools::ExtractValueFromTags("/ID17ID", "ID"), "");

    EXPECT_EQ(DeveloperTools::JsonGetListValues("a;;b; ;c;"), (std::vector<std::string>{"a", "b", "c"}));
    // A key also matches as a part of a longer one, and the last match wins, so "hp" gives the
    // value of hpMax.
    EXPECT_EQ(DeveloperTools::GetValueString("hp:10;hpMax:30;", "hp"), "30");
    // The value ends at the next colon, so the 7 is left out.
    EXPECT_EQ(DeveloperTools::GetValueString("hp:10;hpMax:30:7;", "hpM"), "30");
    EXPECT_EQ(DeveloperTools::GetValueString("hp:10;", "ink"), "");
    EXPECT_ANY_THROW(DeveloperTools::GetValueString("hp;", "hp"));
}
}
