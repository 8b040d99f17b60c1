#include "core/maintenance/old-version/old_layouts.h"

#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGRI.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/runtime/calendar.h"

namespace ravo {
namespace {

using namespace upgrade;

void place(F_SAL& salarie)
{
    constexpr std::size_t ancien = 12;
    salarie.SA_Nom = lisA<ShortString<30>>(salarie, ancien);
    clearAt(salarie, ancien, 31);
}

// Their keys would be empty.
void place(F_CPA& compte)
{
    if (compte.CA_Compte.isEmpty())
        compte.CA_Compte = compte.ZR_CA_Zonereservee;
}

void place(F_GHRTAB& code)
{
    if (code.GT_Code.isEmpty())
        code.GT_Code = code.ZR_GT_AncCode;
}

// Codes of two characters had no length.
void place(F_TAB& table)
{
    constexpr std::size_t anciens = 74;
    const F_TAB avant = table;
    clearAt(table, anciens, 12);
    int rang = 0;
    for (ShortString<2>* champ : {&table.TA_CodeBilanSocial, &table.TA_CodeDasCRC,
                                  &table.TA_CodeASS, &table.TA_CodeMouvement}) {
        auto code = lisA<std::array<char, 2>>(avant, anciens + 2 * rang);
        if (rang++ == 0)
            std::swap(code[0], code[1]);
        champ->assignBytes(std::string_view(code.data(), code[1] ? 2 : code[0] ? 1 : 0));
    }
}

// The lines of a grid stood where its columns may now go on.
void place(F_PARFOR_GHR_PGRI& grille)
{
    constexpr std::size_t anciennes = 95, nouvelles = 599;
    if (grille.GG_.Gril_.InfosEntete == 0) {
        const auto nombre = lisA<std::uint16_t>(grille, anciennes);
        const auto lignes = lisA<std::array<Byte, 263>>(grille, anciennes + 2);
        clearAt(grille, anciennes, 502);
        putAt(grille, nouvelles, nombre);
        putAt(grille, nouvelles + 2, lignes);
    } else if (grille.GG_.Gril_.InfosEntete == 1) {
        clearAt(grille, 597, 267);
    }
}

template <DictionaryRecord R>
void placeAvant(const RecordFile& file, int version, int nouvelle)
{
    if (version < nouvelle && file.table().structure == R::table().structure)
        place(*file.as<R>());
}

} // namespace

void placeChampsAnciens(const RecordFile& file, int version)
{
    placeAvant<F_SAL>(file, version, 197);
    placeAvant<F_CPA>(file, version, 178);
    placeAvant<F_GHRTAB>(file, version, 208);
    placeAvant<F_TAB>(file, version, 96);
    placeAvant<F_PARFOR_GHR_PGRI>(file, version, 166);
}

std::vector<F_BILCUM> moisDuCumulSocial(Donnees ancien)
{
    constexpr std::size_t code = 2, indicateur = 7, valeur = 8, autresIndicateurs = 15,
                          autresValeurs = 17;
    const F_PAI p = premier<F_PAI>();
    const DayNumber debut = JourDepuisDate(1, p.PP_MoisEnCours, p.PP_AnneeEnCours);
    F_BILCUM nouveau;
    nouveau.SA_No_Salarie = int(valeurA<UInt16>(ancien, 0));
    nouveau.IB_Code = valeurA<ShortString<4>>(ancien, code);
    const auto fiches = openFile<F_RENSSAL>();
    PrepareCleFichePersonnel(fiches, nouveau.SA_No_Salarie);
    if (found(SCHERCHER(fiches, 1))) {
        nouveau.ET_Etablissement = fiches->FP_Etab_.Code;
        nouveau.OR_Departement = fiches->FP_Affectation_.Departement;
        nouveau.OR_Service = fiches->FP_Affectation_.Service;
        nouveau.OR_Unite = fiches->FP_Affectation_.Unite;
        nouveau.OR_Categorie = fiches->FP_Affectation_.Categorie;
    }
    std::vector<F_BILCUM> tous;
    for (int mois = 9; mois >= 0; --mois) {
        const bool enCours = mois == 0;
        nouveau.BC_CalculIndicateur =
            valeurA<Byte>(ancien, enCours ? indicateur : autresIndicateurs + mois);
        nouveau.BC_CalculValeur =
            valeurA<double>(ancien, enCours ? valeur : autresValeurs + 8 * mois);
        nouveau.BC_DateDebut = AjouteMois(debut, -mois);
        if (enCours || nouveau.BC_CalculIndicateur != 0)
            tous.push_back(nouveau);
    }
    return tous;
}

} // namespace ravo
