// Working time: its parameter sheets, natures, events, calendars and values.
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PARFOR_GHR_CCTRL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGEN.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_VALEURSGHRSAL.h"
#include "core/datamodel/sheets/default_sheets.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/maintenance/upgrade/steps.h"
#include "core/runtime/dates.h"

namespace ravo::upgrade {
namespace {

F_PARFOR_GHR_PGEN parametresGeneraux()
{
    const auto fiches = openFile<F_PARFOR_GHR_PGEN>();
    SPREMIERE(fiches, 1);
    return *fiches;
}

// What a nature adds to, which was two sets and one item, becomes records.
bool VER_X_NaturesACumuler(const File<F_ACUMULERGHR>& cibles, F_GHR& nature)
{
    constexpr int cumul = 0;
    constexpr int rubrique = 1;
    constexpr int utilisee = 2;
    for (int constante = 0; constante < nature.NE_CstesAnalytiquesBis.capacity; ++constante) {
        const bool aussiUtilisee = nature.NE_CstesAnalytiquesUtilis.test(constante);
        if (!nature.NE_CstesAnalytiquesBis.test(constante) && !aussiUtilisee)
            continue;
        F_ACUMULERGHR cible;
        cible.ACG_Nature = nature.NE_Code;
        cible.ACG_Type = cumul;
        cible.ACG_AncConstante = Byte(constante);
        cible.ACG_Constante = constante;
        cible.ACG_Operation = aussiUtilisee ? utilisee : 0;
        if (!create(cibles, cible))
            return false;
    }
    if (nature.RU_Rubrique != 0) {
        F_ACUMULERGHR cible;
        cible.ACG_Nature = nature.NE_Code;
        cible.ACG_Type = rubrique;
        cible.ACG_Rubrique = nature.RU_Rubrique;
        cible.ACG_Element = nature.NE_ElementRubrique;
        cible.ACG_Operation = nature.NE_EnPlusRubrique;
        if (!create(cibles, cible))
            return false;
    }
    nature.NE_CstesAnalytiquesBis = nature.NE_CstesAnalytiquesUtilis = {};
    nature.RU_Rubrique = 0;
    nature.NE_ElementRubrique = nature.NE_EnPlusRubrique = 0;
    return true;
}

// The values that one event gives: its own, then one for each target of its nature.
bool createValeurs(const File<F_VALEURSGHRSAL>& valeurs, const F_GHRSAL& evenement,
                   const std::vector<F_ACUMULERGHR>& cibles)
{
    F_VALEURSGHRSAL valeur;
    valeur.VG_DateCreation = evenement.EV_DateCreation;
    valeur.VG_HeureCreation = evenement.EV_HeureCreation;
    valeur.VG_Utilisateur = evenement.EV_Utilisateur;
    valeur.VG_Nature = evenement.NE_CodeNature;
    valeur.VG_DateValidite = evenement.EV_DateValidite;
    valeur.VG_DateValeur = evenement.EV_PeriodeFin;
    valeur.SA_No_Salarie = evenement.SA_No_Salarie;
    valeur.VG_Valeur = evenement.EV_Valeur;
    if (!create(valeurs, valeur))
        return false;
    for (const F_ACUMULERGHR& cible : cibles) {
        if (!(cible.ACG_Nature == evenement.NE_CodeNature))
            continue;
        valeur.VG_Type = cible.ACG_Type;
        valeur.VG_Constante = cible.ACG_Constante;
        valeur.VG_AncConstante = cible.ACG_AncConstante;
        valeur.VG_Rubrique = cible.ACG_Rubrique;
        valeur.VG_Element = cible.ACG_Element;
        if (!create(valeurs, valeur))
            return false;
    }
    return true;
}

} // namespace

bool VER_X_ParametresGHRParDefaut(bool reprise)
{
    if (reprise && (!each<F_PARFOR_GHR_PGEN>([](F_PARFOR_GHR_PGEN& fiche) {
            fiche.PG_.GHR_ParametresGeneraux.NatureHTrav = "0300";
        }) || !each<F_GHRTAB>([](F_GHRTAB& code) {
            if (code.GT_TypeAffectation == TableTemps::Plannings)
                code.GT_Intitule.clear();
        })))
        return false;
    return PARFOR_CreeTypesGHRDefaut(false) && PARFOR_CreeParametresGHRDefaut() &&
           PARFOR_InitialiseParametresFormation() && PARFOR_CreeEtapesDefaut();
}

bool VER_X_DeplaceCumulControle31()
{
    constexpr int dernier = 30;
    constexpr int ancienne = 2;
    constexpr int nouvelle = 4;
    if (depart().version <= 168)
        return true;
    std::optional<F_PARFOR_GHR_CCTRL> deplacee;
    return each<F_PARFOR_GHR_CCTRL>(
        [&](F_PARFOR_GHR_CCTRL& fiche) {
            auto& cumul = fiche.GC_.CumulControle_.Cumul[dernier];
            if (fiche.GC_IndiceFiche == ancienne)
                deplacee = fiche, cumul = {};
            else if (fiche.GC_IndiceFiche == nouvelle && deplacee)
                cumul = deplacee->GC_.CumulControle_.Cumul[dernier];
        },
        1);
}

bool VER_X_ArrondisEtBasesNatures()
{
    const auto general = parametresGeneraux().PG_.GHR_ParametresGeneraux;
    return each<F_GHR>([&](F_GHR& nature) {
        auto& base = nature.NE_BaseDeCalcul;
        nature.NE_TypeArrondiHeureArrivee = nature.NE_TypeArrondiHeureDepart = 0;
        nature.NE_ValeurArrondiHeureArrivee = nature.NE_ValeurArrondiHeureDepart = {};
        nature.NE_Axes = {};
        nature.NE_Axes.set(0, base.test(4) || base.test(5));
        if (!base.test(6)) {
            base.set(8, false);
            base.set(9, false);
        }
        if (nature.NE_Code == general.NatureHTrav || nature.NE_Code == general.NaturePause) {
            base.set(9, false);
            base.set(8);
        }
    });
}

bool natures185()
{
    constexpr int exprimeEnHeures = 8;
    const auto cibles = openFile<F_ACUMULERGHR>();
    return each<F_GHR>([&](F_GHR& nature) {
        nature.NE_NombreDefaut.flags ^= exprimeEnHeures;
        nature.NE_ImprimableBulletin = 0;
        nature.NE_ImpactDirect = 0;
        nature.NE_TypeNombre = std::max<Byte>(nature.NE_TypeNombre, 1);
        nature.NE_SousType = std::max<Byte>(nature.NE_SousType, 1);
        return VER_X_NaturesACumuler(cibles, nature);
    });
}

bool VER_X_ValeursEvenements()
{
    const auto fiches = openFile<F_RENSSAL>();
    const auto valeurs = openFile<F_VALEURSGHRSAL>();
    std::vector<F_ACUMULERGHR> cibles;
    for (const F_ACUMULERGHR& cible : records(openFile<F_ACUMULERGHR>(), 1))
        cibles.push_back(cible);
    Horodatage dernier;
    return each<F_GHRSAL>([&](F_GHRSAL& evenement) {
        if (!evenement.EV_FlagsControl.test(0) || evenement.EV_Valeur == 0)
            return true;
        PrepareCleFichePersonnel(fiches, evenement.SA_No_Salarie);
        if (!found(SCHERCHER(fiches, 1)) ||
            !isBefore(fiches->FP_GHR_DateDerEnreg, evenement.EV_DateValidite))
            return true;
        if (evenement.EV_DateCreation == 0)
            HorodateEvenement(evenement, dernier);
        return createValeurs(valeurs, evenement, cibles);
    });
}

bool VER_X_IdentifiantsValeursEvenements()
{
    const auto evenements = openFile<F_GHRSAL>();
    return each<F_VALEURSGHRSAL>([&](F_VALEURSGHRSAL& valeur) {
        PrepareCleEvenementCreation(evenements, valeur.VG_DateCreation, valeur.VG_HeureCreation,
                                    valeur.VG_Utilisateur);
        if (found(SCHERCHER(evenements, 4)))
            valeur.EV_IdGHrSal = evenements->IdGHrSal;
    });
}

} // namespace ravo::upgrade
