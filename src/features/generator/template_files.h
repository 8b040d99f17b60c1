// The files of a letter and of a form: what it looks like, in "GA/<name>.HED" or ".FOR", where
// marks and variables carry the numbers of its fields; those, in "GA/<name>.TGA"; a summary, in
// ".TXT".
//
// A save adds the fields under new numbers, then replaces the document, then the summary. So at any
// moment the files are the former template or the new one.
#pragma once

#include "core/printing/form/form.h"
#include "features/generator/list_template.h"

#include <QTextDocument>

#include <map>

namespace ravo {

using ChampsModele = std::map<int, ColonneGA>; // by number

// The list that a field of a letter prints; empty for any other field.
QString listeDuChamp(const ColonneGA& champ);

struct LettreGA {
    std::unique_ptr<QTextDocument> texte;
    ChampsModele champs;
    int source = SourceGA::Salaries;
};
// Nothing for files that are missing or damaged, which are then left alone. A letter without its
// document has the text that its summary keeps.
std::optional<LettreGA> loadLettreGA(const QString& nom);
[[nodiscard]] bool saveLettreGA(const QString& nom, const QTextDocument& texte,
                                const ChampsModele& champs, int source);

struct FormulaireGA {
    Form dessin;
    ChampsModele champs;
    int source = SourceGA::Salaries;
};
std::optional<FormulaireGA> loadFormulaireGA(const QString& nom);
[[nodiscard]] bool saveFormulaireGA(const QString& nom, const Form& dessin,
                                    const ChampsModele& champs, int source);

// What a template prints: its fields as the columns of a list, then the statements of the mask that
// print them as "c1", "c2"... (see list_report.h).
struct ImpressionModele {
    ListeGA champs;
    QString masque;
    bool paysage = false;
    double hauteur = 0; // in twips, all pages included
    QString liste{};    // that a letter holds
    QString manque{};   // a list that it holds, and that cannot be printed
    // The letter prints in pieces, as letter_table.h says: around its list, or page by page when
    // other documents go around each page.
    bool enMorceaux = false;
    int avant = 0;             // the pieces that come before the list
    std::vector<bool> sauts{}; // for each piece, whether it starts a page
};
// `autour` is the room that other documents take on each page, in twips.
std::optional<ImpressionModele> impressionDeLettre(const QString& nom, double autour = 0,
                                                   bool avecListe = true);
std::optional<ImpressionModele> impressionDeFormulaire(const QString& nom);
// Who prints what: for the name of each document that another holds, or has around its pages, the
// titles of those others.
std::map<QString, QStringList> utilisateursDesDocuments();
// Either, without its page breaks and its list, to print around a list or a letter. Its fields join
// `champs`, and print as "h1", "h2"... Its height is added. Empty when there is no such template.
QString masqueAutourDUneListe(const QString& nom, std::vector<ColonneGA>& champs, double& hauteur);

} // namespace ravo
