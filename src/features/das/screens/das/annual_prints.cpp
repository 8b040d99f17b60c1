#include "features/das/screens/das/annual_prints.h"

#include "core/forms/named_values.h"
#include "core/runtime/texts.h"
#include "features/das/rules/das_file.h"
#include "features/das/rules/das_texts.h"
#include "features/das/screens/das/das_screens.h"
#include "toolkit/launcher/print_context.h"

namespace ravo {
namespace {

using namespace das_texts;

// One row for each record that `lecture` gives.
void print(const char* mask, const NamedValues& values, LectureFiche lecture)
{
    IMPRESS_FixeLectureFiche(0, std::move(lecture));
    IMPRESS_FixeChoixBlocs(0, [] { return Blocs{1}; });
    IMPRESS_LanceEdition(mask, std::cref(values));
}

void printOnce(const char* mask, const NamedValues& values)
{
    const std::vector<int> one(1);
    print(mask, values, lectureDuTableau(one, [](int) {}));
}

} // namespace

void BORDAS_E_Imprime(const QString& declaration, const FichierDAS& fichier, bool caisse)
{
    // The totals that each form shows, and their labels.
    constexpr std::array<int, 3> das = {1, 3, 0};
    constexpr std::array<int, 3> crc = {0, 1, 2};
    const auto& shown = caisse ? crc : das;
    QString title = declaration;
    int counts[] = {fichier.etablissements, fichier.salaries, fichier.beneficiaires,
                    fichier.volumes};
    std::array<QString, 3> labels;
    std::array<double, 3> totals{};
    NamedValues values;
    values.bind("declaration", title);
    values.bind("etablissements", counts[0]);
    values.bind("salaries", counts[1]);
    values.bind("beneficiaires", counts[2]);
    values.bind("volumes", counts[3]);
    for (std::size_t rang = 0; rang < shown.size(); ++rang) {
        labels[rang] = LibelleCodeC((caisse ? Texte::TotauxCRC : Texte::TotauxDAS) + int(rang));
        totals[rang] = fichier.totaux[shown[rang]];
        values.bind(QString("libelle%1").arg(rang + 1), labels[rang]);
        values.bind(QString("total%1").arg(rang + 1), totals[rang]);
    }
    printOnce("DASBORDEREAU", values);
}

void imprimeCompteRenduDAS(const QString& conclusion,
                           const std::vector<LigneCompteRenduDAS>& lignes)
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
