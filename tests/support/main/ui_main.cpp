// main() of the test programs that open windows.
#include "support/core/sandbox.h"
#include "toolkit/screens/toolkit.h"
#include "toolkit/windows/application.h"

int main(int argc, char** argv)
{
    ravo::test::prepareTestProgram(argc, argv);
    const ravo::TQNApplication application(argc, argv);
    ravo::initialiseToolkit();
    return RUN_ALL_TESTS();
}
