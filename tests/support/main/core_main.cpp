// main() of the test programs that need no display.
#include "support/core/sandbox.h"

#include <QCoreApplication>

int main(int argc, char** argv)
{
    ravo::test::prepareTestProgram(argc, argv);
    const QCoreApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
