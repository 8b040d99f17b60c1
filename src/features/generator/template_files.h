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

struct LettreGA {
    std::unique_ptr<QTextDocument> texte;
    ChampsModele champs;
    int source = SourceGA::Salaries;
};
// Nothing for files that are missing or damaged, which are then left alone.
std::optional<LettreGA> chargeLettreGA(const QString& nom);
[[nodiscard]] bool enregistreLettreGA(const QString& nom, const QTextDocument& texte,
                                      const ChampsModele& champs, int source);

struct FormulaireGA {
    Form dessin;
    ChampsModele champs;
    int source = SourceGA::Salaries;
};
std::optional<FormulaireGA> chargeFormulaireGA(const QString& nom);
[[nodiscard]] bool enregistreFormulaireGA(const QString& nom, const Form& dessin,
                                          const ChampsModele& champs, int source);

// What a template prints: its fields as the columns of a list, then the statements of the mask that
// print them as "c1", "c2"... (see list_report.h).
struct ImpressionModele {
    ListeGA champs;
    QString masque;
    bool paysage = false;
};
std::optional<ImpressionModele> impressionDeLettre(const QString& nom);
std::optional<ImpressionModele> impressionDeFormulaire(const QString& nom);
// Either, without its page breaks, to print around a list. Its fields join `champs`, and print as
// "h1", "h2"... Empty when there is no such template.
QString masqueAutourDUneListe(const QString& nom, std::vector<ColonneGA>& champs);

} // namespace ravo
