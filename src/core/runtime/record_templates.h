// The fixed-length records of the declarations' transfer files start from templates, which hold all
// that never changes in them. They are texts of data/messages/: the key is the record's code, and
// the next letters go on where a text stops, at its "§" or after 50 characters.
//
//     TP000A = 1TP      §
//     TP000B = ...
#pragma once

#include <QString>

namespace ravo {

// Exactly `size` characters, the template padded with blanks. A missing template leaves them blank
// and beeps; so does a piece that would not fit, which is left out.
QString recordTemplate(QStringView code, int size);

// Replaces `width` characters from `offset`, counted from 0: the text cut or padded with blanks.
void placeText(QString& record, int offset, int width, const QString& text);

} // namespace ravo
