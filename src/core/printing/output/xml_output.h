// The XML document that a job writes beside its output when its mask has a definition,
// "etats/NAME.RXM" (data/masks/README.md).
#pragma once

#include "core/printing/print_hooks.h"

namespace ravo {

class TravailEdition;

namespace destination_code {
inline const QString Xml = "XM"; // that document and nothing else; no dialog offers it
}

// `output` gets the extension ".XML". Throws Error when the definition cannot be used.
std::unique_ptr<XmlOutput> makeXmlOutput(const QString& definition, const QString& output);

// These act on the running job, or on the one that `travail` holds.

// Ends the document under way, if anything was printed in it; what follows goes to this file.
void IMPRESS_NommeFichierXML(const QString& nom, TravailEdition* travail = nullptr);
// The same under the same name, which is then to be changed.
void IMPRESS_RelanceXML(TravailEdition* travail = nullptr);
// With no job, the file of the last one. Empty when it has none.
QString IMPRESS_DonneFichierXML(const TravailEdition* travail = nullptr);
// Puts the text of the last document there once the job is done.
void IMPRESS_FixeResultatXML(QString& resultat, TravailEdition* travail = nullptr);

QByteArray EchappeXML(const QString& texte);

// Copies the definitions and models of data/masks/ to the product folder. False when one could not
// be written.
[[nodiscard]] bool installXmlModels();

} // namespace ravo
