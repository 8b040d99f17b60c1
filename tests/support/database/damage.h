// Damaged copies of a file, for the tests of its reader.
#pragma once

#include "core/database/record_file.h"

#include <QByteArray>

#include <functional>

namespace ravo::test {

// Gives `read` so many copies of `sound`, the same ones at each run: one in ten is cut, and the
// others have a byte changed in or next to what is not zero.
void forEachDamage(const QByteArray& sound, int copies,
                   const std::function<void(const QByteArray&)>& read);

// Walks each index both ways. False when a read failed; a walk of more steps fails the test.
bool walksEndWithin(int steps, const RecordFile& file);

} // namespace ravo::test
