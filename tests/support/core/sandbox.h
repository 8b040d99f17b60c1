// Keeps tests apart from each other and from the machine.
#pragma once

#include <QString>
#include <gtest/gtest.h>

#include <ostream>

// Lets GoogleTest show Qt's strings as text.
void PrintTo(const QString& text, std::ostream* out);
void PrintTo(const QByteArray& bytes, std::ostream* out);

namespace ravo::test {

// To call before the application object exists. From then on windows are offscreen and each test
// runs in an empty temporary folder, which is also its product folder, with settings of its own
// and no command-line switch.
void prepareTestProgram(int& argc, char** argv);

// A file of the repository's tests/ folder, such as "core/payroll/reference/payslips.csv".
QString testFile(const QString& name);

// A program of build/bin.
QString builtProgram(const QString& name);

// The whole content of a file; empty when it is missing.
QByteArray contentOf(const QString& path);

// Creates or replaces a file, and the folders that lead to it.
void writeFile(const QString& path, const QByteArray& content);

} // namespace ravo::test
