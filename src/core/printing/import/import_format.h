// The format of a file to import, "imports/NAME.dti": the fields of its records, in the lines of a
// print mask. A record starts on the first layout; a selector whose key it does not bear sends it
// to the one whose key it does.
//
//     FormatImport().selecteur("S").champ({.LG = 10, .CodeFile = 5, .CodeChamp = 1}).finDeFiche()
#pragma once

#include "core/forms/field_descriptor.h"
#include "core/forms/line_reader.h"

#include <vector>

namespace ravo {

class FormatImport {
public:
    // Between the title of a field and the name of its value, which it may have in place of
    // numbers.
    static constexpr char16_t separateur = u'\t';

    struct Element {
        enum Genre { Texte, Champ, Selecteur, FinDeFiche };

        Genre genre = Texte;
        DescripteurChamp champ{}; // LG is the width of any element
        QString cle{};            // of a selector; the title of a field, if it has one
        QString titre{};          // of the records that a selector introduces
    };

    // That of "imports". Nothing when there is none.
    static std::optional<FormatImport> load(const QString& nom);
    // Nothing when the file is cut or describes no field.
    static std::optional<FormatImport> read(LecteurLignes lignes);

    // A format that the program makes itself. Characters to pass over:
    FormatImport& texte(int largeur);
    FormatImport& champ(DescripteurChamp champ);
    FormatImport& selecteur(const QString& cle);
    FormatImport& finDeFiche();

    const std::vector<Element>& elements() const { return elements_; }
    // Of the longest layout.
    int longueurFiche() const;
    // Otherwise the records are blocks of that length, one after the other.
    bool parLignes() const;

private:
    bool add(const QByteArray& line);

    std::vector<Element> elements_;
};

} // namespace ravo
