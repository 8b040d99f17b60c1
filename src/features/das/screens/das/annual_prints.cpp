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

} // namespace

void BORDAS_E_Imprime(const QString& declaration, const FichierDAS& fichier, bool caisse)
{
    constexpr int libellesDAS = 6640;
    constexpr int libellesCaisse = 6641;
    QStringList figures{QString::number(fichier.volumes), QString::number(fichier.etablissements),
                        QString::number(fichier.salaries)};
    const auto& totaux = fichier.totaux;
    if (caisse)
        std::ranges::transform(totaux, std::back_inserter(figures),
                               [](double total) { return formatAmount(total); });
    else
        figures << QString::number(fichier.salariesNegatifs)
                << QString::number(fichier.beneficiaires) << formatAmount(totaux[1])
                << formatAmount(totaux[3]) << formatAmount(totaux[0]) << formatAmount(totaux[4]);

    QString title = declaration;
    QString libelle;
    QString valeur;
    NamedValues values;
    values.bind("declaration", title);
    values.bind("libelle", libelle);
    values.bind("valeur", valeur);
    std::vector<int> rangs(figures.size());
    std::iota(rangs.begin(), rangs.end(), 0);
    print("DASBORDEREAU", values, lectureDuTableau(rangs, [&](int rang) {
              libelle = LibelleCodeTable(caisse ? libellesCaisse : libellesDAS, rang + 1);
              valeur = figures[rang];
          }));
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
