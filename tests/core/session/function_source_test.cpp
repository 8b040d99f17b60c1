// The text form of the function list.
#include "core/runtime/exceptions.h"
#include "core/session/function_source.h"
#include "support/core/sandbox.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

TEST(FunctionSource, AMistakeIsRefusedWithItsLine)
{
    for (const char* source :
         {"100 Un\n100 Deux\n", "100 Un\nDeux\n", "100 Un\n        200 Deux\n", "100 Un\n200\n"}) {
        writeFile("functions.txt", source);
        EXPECT_THAT([] { readFunctionSource("."); },
                    ::testing::ThrowsMessage<SourceError>(::testing::HasSubstr("functions.txt:2")))
            << source;
    }
}

TEST(FunctionSource, AFeatureGoesOnUnderAHeadingAndAnEmptyHeadingIsLeftOut)
{
    writeFile("functions.txt", "65001 Paie\n    100 Un\n65002 Temps\n300 Trois\n");
    writeFile("feature.txt", "65001\n    200 Deux\n");
    QStringList records;
    for (const auto& [key, text] : readFunctionSource("."))
        records << text;
    EXPECT_THAT(records, ::testing::ElementsAre("Paie;M65001;", "Un;M100;LF00001;",
                                                "Deux;M200;LF00001;", "Trois;M300;"));
}

} // namespace
} // namespace ravo::test
