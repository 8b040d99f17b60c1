// main() of the test programs that open windows.
#include "support/core/sandbox.h"

#include <QApplication>

int main(int argc, char** argv)
{
    ravo::test::prepareTestProgram(argc, argv);
    const QApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
