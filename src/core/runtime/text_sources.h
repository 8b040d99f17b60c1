// Reader of the text form of messages, described in data/messages/README.md.
#pragma once

#include "core/runtime/texts.h"

namespace ravo {

// Every *.txt under `folder`. Throws SourceError on a malformed line, a key given twice, or a text
// that the message file could not hold.
KeyedTexts readTextSources(const QString& folder);

// All that goes into the message file: data/messages/ and data/menus/.
KeyedTexts readProgramTextSources();

} // namespace ravo
