// The editor of a document that stands on its own: a text with its format and its pictures, in a
// file that it opens and saves over.
#pragma once

#include <QTextDocument>

#include <memory>

namespace ravo {

// `fichier` is in the product folder. It may be an unformatted text; a missing one gives an empty
// document.
std::unique_ptr<QTextDocument> readOneDocument(const QString& fichier);
// `ecran` holds a word processor. An emptied document leaves no file.
void editDocument(int ecran, const QString& fichier);

} // namespace ravo
