// The rule that the fixtures hold every test to.
#pragma once

#include <QString>

namespace ravo::test {

// Fails the test if the open company is in a transaction: other workstations would wait for the
// user's answer.
void expectNoTransaction(const QString& dialog);

} // namespace ravo::test
