// Finds and reads the XML files of screens. The format is in data/screens/README.md.
#pragma once

#include "core/forms/screen_description.h"
#include "core/runtime/exceptions.h"

#include <QMultiMap>

namespace ravo {

// A screen file that is missing or wrong; what() says where and why, in French.
class ScreenFileError : public Error {
public:
    using Error::Error;
};

// Throws ScreenFileError.
ScreenDescription readScreen(int numero);

// Every screen file by number. A number that appears twice is an authoring mistake.
const QMultiMap<int, QString>& screenFiles();

// The folders are listed again at the next use.
void forgetScreenFiles();

// A folder whose screens come before those of data/screens/; empty for none.
void setScreenOverrideFolder(const QString& folder);

} // namespace ravo
