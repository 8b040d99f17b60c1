// Reader of data/rights/functions.txt, the text form of the function list.
#pragma once

#include "runtime/texts.h"

namespace ravo {

// The records of the function list. Throws SourceError on a malformed line or a repeated number.
KeyedTexts readFunctionSource(const QString& path);

} // namespace ravo
