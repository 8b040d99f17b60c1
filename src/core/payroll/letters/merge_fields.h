// The fields of a word-processor letter that depend on the merge: MERGEFIELD with its pictures, and
// the conditions on its values. What is not understood makes the whole template refused: it would
// show the value that it had when it was written.
#pragma once

#include <QStringList>

#include <functional>

namespace ravo {

// Stand around the instruction of a field in the text of a part; no document holds them. A
// condition has those of its values inside its own.
constexpr QChar fieldStart(0xE000);
constexpr QChar fieldEnd(0xE001);

enum class MergeKind {
    None,    // such as a page number: the word processor knows it
    Value,   // of the merge, or a text that depends on one
    Unknown, // depends on the merge, in a way that is not known here
};
MergeKind kindOfField(const QString& instruction);

// The names of the merge fields in an instruction.
QStringList namesInField(const QString& instruction);
QString evaluateField(const QString& instruction,
                      const std::function<QString(const QString& name)>& value);

// Where the mark that starts there ends.
qsizetype endOfMark(const QString& text, qsizetype start);

} // namespace ravo
