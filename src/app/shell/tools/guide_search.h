// Finding a place of the user guide by a word or by a link.
#pragma once

#include <QString>

namespace ravo {

// As the guide's links write it: "À régler une fois" is "à-régler-une-fois".
QString placeName(const QString& text);

// Each link also carries its own words: it leads to the paragraph that begins with them.
QString withNamedLinks(QString markdown);

// The paragraphs that have these words, or as many of them as any has. Those that begin with them,
// or that the guide's list of words gives for them, come first.
QString paragraphsAbout(const QString& words, const QString& contentsFile);

} // namespace ravo
