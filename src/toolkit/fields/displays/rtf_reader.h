// A small reader of rich text: paragraphs, alignment, emphasis, sizes and colours. Pictures, tables
// and styles are passed over.
#pragma once

#include <QByteArray>

class QTextDocument;

namespace ravo {

bool isRtf(const QByteArray& bytes);

// Appends the text to `document`. A damaged file gives what can be read of it.
void readRtf(const QByteArray& bytes, QTextDocument& document);

} // namespace ravo
