// Reader of data/rights/, the text form of the function list.
#pragma once

#include "core/runtime/texts.h"

namespace ravo {

// The records of the function list. Throws SourceError on a malformed line or a repeated number.
KeyedTexts readFunctionSource(const QString& folder);

} // namespace ravo
