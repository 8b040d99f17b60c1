// The text form of the function list.
#include "runtime/exceptions.h"
#include "session/function_source.h"
#include "support/core/sandbox.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

TEST(FunctionSource, AMistakeIsRefusedWithItsLine)
{
    for (const char* source :
         {"100 Un\n100 Deux\n", "100 Un\nDeux\n", "100 Un\n        200 Deux\n"}) {
        writeFile("functions.txt", source);
        EXPECT_THAT([] { readFunctionSource("functions.txt"); },
                    ::testing::ThrowsMessage<SourceError>(::testing::HasSubstr("functions.txt:2")))
            << source;
    }
}

} // namespace
} // namespace ravo::test
