#include "features/das/screens/das/annual_prints.h"

#include "core/forms/named_values.h"
#include "core/report-objects/report.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "features/das/rules/das_file.h"
#include "features/das/rules/das_texts.h"
#include "features/das/screens/das/das_screens.h"

#include <numeric>

namespace ravo {
namespace {

using namespace das_texts;

// One row for each record that `lecture` gives.
void print(const char* mask, const NamedValues& values, LectureFiche lecture)
{
    IMPRESS_LanceEdition(mask, std::cref(values),
                         {.levels = {{0, {std::move(lecture), [] { return Blocs{1}; }}}}});
}

QStringList comptes(const FichierDAS& fichier)
{
    return {QString::number(fichier.volumes), QString::number(fichier.etablissements),
            QString::number(fichier.salaries)};
}

// `libelles` names the figures, in their order.
void printBordereau(QString title, int libelles, const QStringList& figures)
{
    QString libelle;
    QString valeur;
    NamedValues values;
    values.bind("declaration", title);
    values.bind("libelle", libelle);
    values.bind("valeur", valeur);
    std::vector<int> rangs(figures.size());
    std::iota(rangs.begin(), rangs.end(), 0);
    print("DASBORDEREAU", values, lectureDuTableau(rangs, [&](int rang) {
              libelle = LibelleCodeTable(libelles, rang + 1);
              valeur = figures[rang];
          }));
}

} // namespace

void BORDAS_E_Imprime(const FichierDAS& fichier)
{
    constexpr int libellesDAS = 6640;
    const TotauxDAS& totaux = fichier.totaux;
    printBordereau(LibelleCodeC(Texte::TitreDAS), libellesDAS,
                   comptes(fichier)
                       << QString::number(fichier.salariesNegatifs)
                       << QString::number(fichier.beneficiaires) << formatAmount(totaux.baseBrute)
                       << formatAmount(totaux.baseCsg) << formatAmount(totaux.nonDeduites)
                       << formatAmount(totaux.nonDeduitesNegatives));
}

void printBordereauDeCaisse(const QString& caisse, const FichierDAS& fichier)
{
    constexpr int libellesCaisse = 6641;
    QStringList figures = comptes(fichier);
    for (const double total : fichier.totauxDeLaCaisse)
        figures << formatAmount(total);
    printBordereau(caisse, libellesCaisse, figures);
}

void printCompteRenduDAS(const QString& conclusion, const std::vector<LigneCompteRenduDAS>& lignes)
{
    const std::vector<LigneCompteRenduDAS> nothing = {{{}, LibelleCodeC(Texte::RienASignaler), {}}};
    QString title = conclusion;
    LigneCompteRenduDAS shown;
    NamedValues values;
    values.bind("conclusion", title);
    values.bind("qui", shown.qui);
    values.bind("texte", shown.texte);
    values.bind("gravite", shown.gravite);
    print("DASCOMPTERENDU", values,
          lectureDuTableau(lignes.empty() ? nothing : lignes,
                           [&shown](const LigneCompteRenduDAS& ligne) { shown = ligne; }));
}

} // namespace ravo
