#include "core/datamodel/lines/model_lines.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/record_marks.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/runtime/interaction.h"

namespace ravo {
namespace {

constexpr int grossLinesRequest = 100;
constexpr int contributionLinesRequest = 101;

template <typename Line>
bool storeLine(Class_BulletinModele& modele, const Line& ligne, bool active)
{
    if (!modele.MarqueModifiee(ligne))
        return false;
    if (!active)
        modele.remove<Line>(lineCode(&ligne));
    return true;
}

template <typename Change>
bool changeGroupsOf(const File<F_GROUPEBMOD>& groupes, int modele, Change change)
{
    PrepareCleGroupeBulletinModele(groupes, modele, "");
    const auto ofModel = [&](const F_GROUPEBMOD& lien) { return lien.BM_BulletinModele == modele; };
    return changeTogether(groupes, 1, ofModel, change);
}

} // namespace

Class_BulletinModele::Class_BulletinModele(const TDescripteurBase* bases)
    : Class_BulletinRubrique(
          {{&F_BNSMOD::table(), grossLinesRequest}, {&F_COTMOD::table(), contributionLinesRequest}},
          bases)
{
}

Class_BulletinRubrique::Capacities Class_BulletinModele::capacities() const
{
    return {parametres().PP_MaxiBNSMod, parametres().PP_MaxiCOTMod};
}

Class_BulletinModele& Get_PBulletinModele(TBaseF& set)
{
    return attachedLineTable<Class_BulletinModele>(set);
}

Class_BulletinModele& Get_PBulletinModele(FileOwner& owner)
{
    return attachedLineTable<Class_BulletinModele>(owner);
}

int BMOD_DonneCompteurNumero(const F_BMOD& modele)
{
    const int compteur = std::uint16_t(modele.BM_CompteurNumero);
    if (compteur == 0)
        interaction().showError("Bulletins modèles", "Attention compteur à 0");
    return compteur;
}

bool Lire_Mod_0(TBaseF& set, int compteur)
{
    return Get_PBulletinModele(set).LireFichier(compteur);
}

bool Ecrire_Mod_0(TBaseF& set, int compteur)
{
    auto* modele = set.DonneObjet<Class_BulletinModele>(Class_BulletinModele::objectNumber);
    if (!modele)
        MessageAvecTrace("Erreur dasn Ecrire_Mod_0 Pas de bulletin modele!!!");
    return modele && modele->EcrireFichier(compteur);
}

bool Detruire_Mod_0(TBaseF& set, int compteur)
{
    Class_BulletinModele& modele = Get_PBulletinModele(set);
    if (!modele.LireFichier(compteur))
        return false;
    modele.Raz();
    return modele.EcrireFichier(compteur);
}

bool BMOD_X_Ecr_rub_Mod(Class_BulletinModele& modele, const F_BNSMOD& ligne)
{
    return storeLine(modele, ligne, ligne.RM_Rubrique_.ModeActive);
}

bool BMOD_X_Ecr_rub_Mod(Class_BulletinModele& modele, const F_COTMOD& ligne)
{
    return storeLine(modele, ligne, ligne.CM_Rubrique_.ModeActive);
}

bool DetruitGroupesBulletinModele(const File<F_GROUPEBMOD>& groupes, int modele)
{
    return changeGroupsOf(groupes, modele,
                          [&](F_GROUPEBMOD&) { return written(SDETRUIRE(groupes)); });
}

bool DetruitGroupesMarquesBulletinModele(const File<F_GROUPEBMOD>& groupes, int modele, int bit)
{
    return changeGroupsOf(groupes, modele, [&](F_GROUPEBMOD& lien) {
        return deleteIfMarked(groupes, lien.ZR_GBM_FlagInfosGenerales, bit);
    });
}

bool EffaceMarqueGroupesBulletinModele(const File<F_GROUPEBMOD>& groupes, int modele, int bit)
{
    return changeGroupsOf(groupes, modele, [&](F_GROUPEBMOD& lien) {
        return unmark(groupes, lien.ZR_GBM_FlagInfosGenerales, bit);
    });
}

} // namespace ravo
