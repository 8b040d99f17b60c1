// The default parameter sheets and analytic axes.
#include "core/datamodel/sheets/default_sheets.h"

#include "core/database/company/bases.h"
#include "core/database/sql/sql_verbs.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/helpers/record_creation.h"
#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/records/F_PARFOR_GHR_CCTRL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_PARFOR_GHR_TST.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/forms/input_masks.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int libelleAxePrincipal = 24;
constexpr int libelleTypeAbsences = 73;
constexpr int libelleHeuresSupplementaires = 640;
constexpr int libellePlanAnalytique = 852;

template <typename R>
bool createIfMissing(const R& record)
{
    return createIfMissing(openFile<R>(), record);
}

F_PARFOR_GHR_PGEN generalSheet()
{
    constexpr int skyBlue = 0xFFC080; // colours are stored as blue, green, red
    constexpr int paleGreen = 0xC0FF80;
    constexpr int red = 0x0000FF;

    F_PARFOR_GHR_PGEN fiche;
    PARFOR_PrepareCleGHRPGEN(fiche, 0);
    auto& general = fiche.PG_.GHR_ParametresGeneraux;
    general.VeilleFete = 5;
    general.LendemainFete = 2;
    general.DateFinEnregistrement = 2;
    general.Affectations.fill(plainCodeMask(10));
    general.Ferie_ = {skyBlue, ' '};
    general.Ferme_ = {paleGreen, ' '};
    general.Erreur_ = {red, 'E'};
    general.ImpactDirectSurBulletin = 1;
    return fiche;
}

F_PARFOR_GHR_PSEM weeklyModel()
{
    constexpr int hour = 60;

    F_PARFOR_GHR_PSEM fiche;
    PARFOR_PrepareCleGHRPSEM(fiche, 0);
    auto& semaine = fiche.GS_.P_;
    semaine.JoursH_.fill({6 * hour, 9 * hour, 13 * hour, 14 * hour, 18 * hour, 20 * hour});
    semaine.Jours_.fill({.Amplitude = 9, .Pause = 1, .HTrav = 8});
    semaine.JoursH_[Vendredi].FinTrav = 17 * hour;
    semaine.Jours_[Vendredi] = {.Amplitude = 8, .Pause = 1, .HTrav = 7};
    return fiche;
}

bool createControlSheets()
{
    const auto file = openFile<F_PARFOR_GHR_CCTRL>();
    for (int indice = 1; indice <= 4; ++indice) {
        F_PARFOR_GHR_CCTRL fiche;
        PARFOR_PrepareCleGHRCCTRL(fiche, indice);
        if (!createIfMissing(file, fiche))
            return false;
    }
    return true;
}

bool createFirstYearlyPlanning()
{
    const auto tables = openFile<F_GHRTAB>();
    if (!tables)
        return false;
    PrepareCleTableEvenement(tables, TableTemps::Plannings, {});
    if (hasRecord(SCHERCHER(tables, 1)) && tables->GT_TypeAffectation == TableTemps::Plannings)
        return true;
    DefinitMasqueCodeNature();
    PrepareCleTableEvenement(tables, TableTemps::Plannings,
                             MASQUE_Applique(masqueDesCodes, false, "0"));
    return written(SCREER(tables));
}

constexpr int premierePeriode = 1;

bool hasFiche(const File<F_PARFOR_PER>& periodes)
{
    PARFOR_PrepareClePeriode(periodes, 0);
    return hasRecord(SCHERCHER(periodes, 1)) && periodes->FT_TypeFiche == TypeFiche::Periode;
}

void takeAnnee(F_PARFOR_PER& periode, int annee)
{
    auto& p = periode.FT_.FORM_;
    p.IntitulePeriode = programText(u"FOR001").arg(annee);
    p.DateDebutPeriode = JourDepuisDate(1, 1, annee);
    p.DateFinPeriode = JourDepuisDate(31, 12, annee);
}

} // namespace

F_PARFOR_GHR_PHS heuresSupParDefaut()
{
    F_PARFOR_GHR_PHS fiche;
    PARFOR_PrepareCleGHRPHS(fiche, 0);
    auto& heures = fiche.GH_.GHR_ParametresHS_;
    heures.PeriodiciteDeCalcul = 1;
    heures.DateFinCalcul = 2;
    heures.NbSemaines = 1;
    heures.IntituleHS = LibelleCodeC(libelleHeuresSupplementaires);
    return fiche;
}

F_PARFOR_GHR_PRC reposParDefaut()
{
    F_PARFOR_GHR_PRC fiche;
    PARFOR_PrepareCleGHRPRC(fiche, 0);
    auto& repos = fiche.GR_.RC_;
    repos.Journee.setValue(8);
    repos.Contingent_AnnuelHS.setValue(130);
    repos.TauxHS_DansContingent.setValue(0.5);
    repos.TauxHS_HorsContingent.setValue(1);
    repos.SeuilHS_DansContingent.setValue(41);
    repos.SeuilHS_HorsContingent.setValue(39);
    repos.DelaiPriseJours.setValue(2);
    repos.DelaiAvertissementSal.setValue(20);
    repos.PeriodiciteCalcul = 1;
    repos.DateFinCalcul = 2;
    repos.NbSemaines = 1;
    repos.RAZ_CumulAnnuelHS = 1;
    return fiche;
}

void PARFOR_InitialiseEtape(F_PARFOR_ETA& fiche, int indice)
{
    constexpr int tableEtapes = 262;
    // The events of the management that each of the four standard steps stands for, from 1.
    static const std::vector<int> evenements[] = {{}, {3}, {1, 4}, {1}};

    auto& etape = fiche.FE_.FORM_;
    etape = {};
    if (indice >= std::ssize(evenements))
        return;
    if (const QString key = "ON825" + QString(QChar('B' + indice)); hasProgramText(key)) {
        etape.CodeEtape = programText(key).section(';', 0, 0);
        etape.IntituleEtape = LibelleCodeTable(tableEtapes, indice + 1);
        etape.Actif = 1;
    }
    for (const int evenement : evenements[indice])
        ValueRef(etape.EvenementDirection).bytes()[evenement - 1] = 1;
}

bool PARFOR_CreeEtapesDefaut()
{
    constexpr int stepCount = 7;

    const auto file = openFile<F_PARFOR_ETA>();
    for (int indice = 0; indice < stepCount; ++indice) {
        PARFOR_PrepareCleEtape(file, indice);
        if (found(SCHERCHER(file, 1)))
            continue;
        PARFOR_PrepareCleEtape(file, indice);
        PARFOR_InitialiseEtape(*file, indice);
        if (!written(SCREER(file)))
            return false;
    }
    return true;
}

bool createDefaultSheets()
{
    Transaction transaction;
    return PARFOR_InitialiseParametresFormation() && PARFOR_CreePeriodeDefaut() &&
           PARFOR_CreeTypesGHRDefaut(true) && PARFOR_CreeParametresGHRDefaut() &&
           PARFOR_CreeParametresGCCDefaut() && PARFOR_CreeEtapesDefaut() && CreeAxesParDefaut() &&
           transaction.commit();
}

bool PARFOR_InitialiseParametresFormation()
{
    const int annee = parametresPaie().PP_AnneeEnCours;
    return SocieteCourante->DonneParforPG().CreeEnregistrementDefaut(annee);
}

bool PARFOR_CreePeriodeDefaut()
{
    const auto periodes = openFile<F_PARFOR_PER>();
    if (!periodes)
        return false;
    if (hasFiche(periodes))
        return true;

    Class_PARFOR_PG& formation = SocieteCourante->DonneParforPG();
    formation.Charge();
    F_PARFOR_PER periode;
    PARFOR_PrepareClePeriode(periode, premierePeriode);
    takeAnnee(periode, formation.DonneEnCours());
    // A day is deductible up to five times the allowance of 2026.
    periode.FT_.FORM_.MinimumGaranti = 4.25;
    periode.FT_.FORM_.NbFoisMiniGaranti = 5;
    if (!createIfMissing(periodes, periode))
        return false;
    if (formation.DonnePeriodeRef() != 0)
        return true;
    formation.FixePeriodeRef(premierePeriode);
    return formation.Sauve();
}

bool PARFOR_SuitPremiereAnnee(int annee)
{
    Class_PARFOR_PG& formation = SocieteCourante->DonneParforPG();
    formation.Charge();
    const int avant = formation.DonneEnCours();
    if (avant == annee || hasRecord(SPREMIERE(openFile<F_FORMATION>(), 0)))
        return true;
    Transaction transaction;
    formation.FixeEnCours(annee);
    formation.FixeDebutExercice(JourDepuisDate(1, 1, annee));
    formation.FixeFinExercice(JourDepuisDate(31, 12, annee));
    if (!formation.Sauve())
        return false;
    const auto periodes = openFile<F_PARFOR_PER>();
    PARFOR_PrepareClePeriode(periodes, premierePeriode);
    if (found(SCHERCHER(periodes, 1)) &&
        periodes->FT_.FORM_.DateDebutPeriode == JourDepuisDate(1, 1, avant)) {
        takeAnnee(*periodes, annee);
        if (!written(SMODIFIER(periodes)))
            return false;
    }
    return transaction.commit();
}

bool PARFOR_CreeTypesGHRDefaut(bool avecTitre)
{
    constexpr int typeAbsences = 2;

    const auto file = openFile<F_PARFOR_GHR_TST>();
    if (!file)
        return false;
    PARFOR_PrepareCleGHRTST(file, 0);
    if (hasRecord(SCHERCHER(file, 1)) && file->TT_TypeFiche == TypeFiche::TypesEvenement)
        return true;

    Transaction transaction;
    auto& type = file->TT_.SousType;
    for (int indice = 1; indice <= int(type.SousTypes.size()); ++indice) {
        PARFOR_PrepareCleGHRTST(file, indice);
        type.SousTypes[indice - 1].Affiche.Caract = ' ';
        if (avecTitre && indice == typeAbsences)
            type.Libelle = LibelleCodeC(libelleTypeAbsences);
        if (!written(SCREER(file)))
            return false;
    }
    return transaction.commit();
}

bool PARFOR_CreeParametresGHRDefaut()
{
    Transaction transaction;
    const bool created = createIfMissing(generalSheet()) && createIfMissing(heuresSupParDefaut()) &&
                         createIfMissing(reposParDefaut()) && createControlSheets() &&
                         createIfMissing(weeklyModel()) && createFirstYearlyPlanning() &&
                         transaction.commit();
    if (created && SocieteCourante)
        SocieteCourante->DonneParforGHR().Charge();
    return created;
}

bool PARFOR_CreeParametresGCCDefaut()
{
    F_PARFOR_GCC fiche;
    fiche.PGCC_TypeFiche = TypeFiche::GeneralCompetences;
    auto& masques = fiche.PGCC_.GCC_;
    masques.MasquePoste = masques.MasqueComp = masques.MasqueProfil = plainCodeMask(6);

    const bool created = createIfMissing(fiche);
    if (created && SocieteCourante)
        SocieteCourante->DonneParforGCC().Charge();
    return created;
}

bool CreeAxesParDefaut()
{
    constexpr int dernierAxe = 10;
    constexpr int requeteAxes = 1073;

    const auto axes = openFile<F_AXE>();
    if (!axes)
        return false;
    GSOC_ExecuteRequeteStockee(nullptr, axes, requeteAxes);

    Transaction transaction;
    for (int numero = 0; numero <= dernierAxe; ++numero) {
        F_AXE axe;
        axe.AXE_Code = Byte(numero);
        if (numero == 0) {
            axe.AXE_Intitule = LibelleCodeC(libelleAxePrincipal);
            axe.AXE_AxeActif = 1;
            axe.AXE_NombreDePlans = 1;
        }
        if (!createIfMissing(axes, axe))
            return false;
    }
    return transaction.commit();
}

bool CreePlanAnalytiqueParDefaut(bool force)
{
    SocieteCourante->DonnePAI().Charge();
    const TMasqueCode& masque = parametresPaie().PP_.Masque[NumeroMasque::CompteAnalytique - 1];
    // A company without analytic accounts has no form for them.
    if (masque.Longueur == 0)
        return true;

    const auto plans = openFile<F_PLAN>();
    if (!plans)
        return false;
    PrepareClePlan(plans, 0);
    const bool exists = found(SCHERCHER(plans, 1));
    if (exists && !force)
        return true;
    if (!exists)
        PrepareClePlan(plans, 0);
    plans->PLAN_Intitule = LibelleCodeC(libellePlanAnalytique);
    plans->PLAN_Critere = CriterePlan::Libre;
    plans->PLAN_Format_ = masque;
    return written(exists ? SMODIFIER(plans) : SCREER(plans));
}

} // namespace ravo
