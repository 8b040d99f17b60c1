// Hands documents to the desktop's programs, and fetches files from the publisher's server.
#pragma once

#include <QString>

#include <optional>

namespace ravo {

enum class OuvertureDocument { Ouvert = 0, Introuvable = 2, SansProgramme = 31 };

// No shell is involved, so any name is safe.
OuvertureDocument OuvreDocument(const QString& chemin);

// Lets the user point at a PDF document.
std::optional<QString> LocaliseDocument(const QString& chemin = {});

// The document that a label names. The label "PS######.PDF" means the highest such number of the
// folder.
QString NomDocumentLibelle(int libelle, const QString& dossier);

// False when the folder does not hold it.
bool OuvreDocumentDossier(int libelle, const QString& dossier);
void OuvreDocumentLocalise();

// The server is the setting "Internet/Serveur": a host, or an address with its scheme and port.
// True when the whole file came and was not empty; otherwise the target is left as it was.
bool TelechargeFichier(const QString& objet, const QString& cible);

} // namespace ravo
