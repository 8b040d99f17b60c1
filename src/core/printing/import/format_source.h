// The formats of data/imports/, as text: "NAME.txt" gives "imports/NAME.dti". The folder's README
// describes them.
#pragma once

#include "core/database/dictionary.h"
#include "core/forms/field_descriptor.h"

#include <vector>

namespace ravo {

struct ListeImport {
    struct Champ {
        QString titre;
        DescripteurChamp descripteur; // FieldKind::None passes over LG characters
    };

    QString code; // its lines start with the first characters
    QString titre;
    std::vector<Champ> champs;
    std::vector<QStringList> exemples{}; // a text for each field
    // After those that it names, it has the columns of this record that no list names.
    const TableDescription* fiche = nullptr;
    std::size_t nommes = 0;
};

constexpr int longueurCleImport = 3;
constexpr int espaceEntreChamps = 1;

// Throws SourceError.
std::vector<ListeImport> readImportFormat(const QString& fileName);
// What the lists of that record end with, in the standard format. Its exports do too.
std::vector<ListeImport::Champ> autresColonnes(const TableDescription& fiche);
QByteArray compiledImportFormat(const std::vector<ListeImport>& listes);

// The workbook that shows how to fill a list, in the product folder: "imports/Salariés.xlsx".
QString modeleDeClasseur(const QString& titre);
QString nomDeModele(const QString& titre);

// The title that a column had before, which workbooks and the user's own lists may still give it;
// empty for most.
QString ancienTitre(const QString& titre);

// Compiles them all into the product folder. False when one cannot be written.
[[nodiscard]] bool installImportFormats();

} // namespace ravo
