// Compiles every print mask, so that a faulty one fails the build rather than a print.
#include "core/printing/compiler/mask_compiler.h"

#include <QCoreApplication>

#include <iostream>

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    try {
        for (const auto& [name, path] : ravo::shippedMaskSources())
            ravo::compileMaskFile(path);
    } catch (const ravo::SourceError& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
    return 0;
}
