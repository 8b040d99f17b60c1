// The kinds of document of the report generator's catalogue. The files of each are "GA/<name>.*".
#pragma once

#include "core/database/record_file.h"
#include "core/session/records/FETATS.h"

#include <functional>
#include <optional>

namespace ravo {

namespace GenreDocumentGA {
enum : int {
    Liste = 0,
    Lettre = 1,
    Ecran = 2, // the columns of a list screen
    Masque = 3,
    Fenetre = 4,
    Import = 5, // of a text file: its columns are those of a record
    Formulaire = 6,
    Fusion = 7,         // the values of a mail merge
    EtatDesMenus = 106, // a form that a command of the menus runs
    Bulletin = 200,
};
} // namespace GenreDocumentGA

struct DocumentGA {
    int genre = 0;
    QString prefixe = {}; // of its names: "LST00001"
    // Edits the document that the catalogue is on, or makes one when it has no name. True when it
    // was saved; the catalogue is then on it.
    std::function<bool(const File<FETATS>&, bool consultation)> edite = {};
    int edition = 0; // the report that prints it; its sub-kind is the catalogue's record
};

// Whoever builds the editor of a kind gives it, and the report if there is one.
void saveDocumentGA(int genre, decltype(DocumentGA::edite) edite, int edition = 0);
// Null for an unknown kind.
const DocumentGA* documentGA(int genre);
// 255 less its type for a list; 0 for a document that nothing prints.
int editionDuDocument(const FETATS& etat);

// Closed when it cannot be opened.
File<FETATS> openCatalogueGA();
std::optional<FETATS> etatDuCatalogue(int numero);
std::optional<FETATS> etatNomme(const QString& nom);
// The first free "LST00001"; empty when there is none.
QString GA_NouveauNom(int genre);
// With a "*" at its end, if there is room.
QString titreDeCopie(const QString& titre);
// A blank record of that kind, which the next write adds to the catalogue.
void prepareNouveauDocument(const File<FETATS>& catalogue, int genre);

// The files of a document: all are copied, or none.
[[nodiscard]] bool copyFichiersGA(const QString& source, const QString& nom);
void detruitFichiersGA(const QString& nom);

} // namespace ravo
