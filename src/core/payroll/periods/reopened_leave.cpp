#include "core/payroll/periods/reopened_leave.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_CONGESSOLDES.h"
#include "core/payroll/calculation/earned_leave.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/runtime/calendar.h"

namespace ravo {

namespace {

constexpr int mois = 12;
constexpr double partDuBrut = 10; // a tenth of it is for the days of the year

} // namespace

CongesRouverts::CongesRouverts(SalarieEnPaie& salarie)
    : salarie_(salarie), cloture_(salarie.donnees.moisClotureConges(salarie.fiche)),
      annee_(debutAnneeConges(cloture_, SocieteCourante->DonnePAI().DonneMoisDePaie().debut))
{
}

void CongesRouverts::rouvre(const F_HAFF& bulletin)
{
    auto& conges = salarie_.fiche.FP_Conges_;
    F_CUMSAL* brut = CSAL_X_Lire_Cum_sal(salarie_.cumuls, Cumul::BrutConges);
    const auto duBulletin = [&](int cumul) {
        return cumulDuBulletin(salarie_.donnees, bulletin, cumul);
    };
    const DayNumber annee = debutAnneeConges(cloture_, bulletin.HA_Date);
    const bool isFormer = annee < annee_;
    if (isFormer) {
        conges.ResteAPrendre -= conges.AcquisPrecedent;
        conges.AcquisEnCours = std::exchange(conges.AcquisPrecedent, 0.0);
        if (brut)
            brut->VB_.ValeurCum_.Annee = conges.CumulsBrutPrecedent;
        conges.CumulsBrutPrecedent = 0;
        annee_ = annee;
        sansAnneeDAvant_ = true;
    }
    // Its year is over for the totals that follow the history.
    const DayNumber ouverte =
        debutAnneeConges(cloture_, SocieteCourante->DonnePAI().DonneMoisDePaie().debut);
    if (brut && annee < ouverte)
        brut->VB_.ValeurCum_.Annee -= duBulletin(Cumul::BrutConges);
    if (brut)
        CSAL_X_Ecr_Cum_Sal(salarie_.cumuls, *brut);
    const double ajoutes = duBulletin(Cumul::CongesSupplementaires);
    const DayNumber depart = salarie_.fiche.FP_Societe_.DateDepart;
    const bool estSolde = ajoutes < 0 && depart != 0 && depart <= bulletin.HA_FinPaiement;
    solde_ |= estSolde && !rendLesDroitsSoldes(bulletin);
    conges.ResteAPrendre += duBulletin(Cumul::CongesPris) - ajoutes;
    conges.AcquisEnCours -= duBulletin(Cumul::CongesAcquis);
}

// As they were when that payslip was closed. Answers whether they are known.
bool CongesRouverts::rendLesDroitsSoldes(const F_HAFF& bulletin)
{
    F_RENSSAL& fiche = salarie_.fiche;
    const auto soldes = salarie_.donnees.file<F_CONGESSOLDES>();
    PrepareCleCongesSoldes(*soldes, fiche.SA_No_Salarie);
    if (!(fiche.FP_Salaire_.Clot & IndicateurCloture::CongesSoldes) ||
        !found(SCHERCHER(soldes, 1)) || soldes->SO_Depart != fiche.FP_Societe_.DateDepart ||
        debutAnneeConges(cloture_, soldes->SO_Mois) != debutAnneeConges(cloture_, bulletin.HA_Date))
        return false;
    auto& conges = fiche.FP_Conges_;
    conges.AcquisEnCours += soldes->SO_AcquisEnCours;
    conges.ResteAPrendre -= soldes->SO_AcquisEnCours;
    conges.AcquisPrecedent += soldes->SO_AcquisPrecedent;
    conges.CumulsBrutPrecedent += soldes->SO_BrutPrecedent;
    fiche.FP_Salaire_.Clot &= Byte(~IndicateurCloture::CongesSoldes);
    sansAnneeDAvant_ = false;
    return true;
}

void CongesRouverts::partageLesAnnees(const F_HAFF& premier)
{
    if (!solde_)
        return;
    auto& conges = salarie_.fiche.FP_Conges_;
    const DayNumber debut = std::max(annee_, salarie_.fiche.FP_Societe_.DateDEmbauche.get());
    const double acquis = congesGagnes(salarie_.donnees, *salarie_.salarie,
                                       {debut, addDays(premier.HA_DebutPaiement, -1)});
    conges.ResteAPrendre += conges.AcquisEnCours - acquis;
    conges.AcquisEnCours = acquis;
    sansAnneeDAvant_ = true;
}

void CongesRouverts::donneLeDixieme(double dixieme)
{
    auto& conges = salarie_.fiche.FP_Conges_;
    conges.AcquisPrecedent = congesParMois(salarie_.donnees) * mois;
    conges.CumulsBrutPrecedent = dixieme * partDuBrut * conges.AcquisPrecedent;
}

void CongesRouverts::augmenteLesBruts(const BrutsParJour& enPlus)
{
    F_CUMSAL* brut = CSAL_X_Lire_Cum_sal(salarie_.cumuls, Cumul::BrutConges);
    if (!brut)
        return;
    for (const auto& [jour, montant] : enPlus)
        (jour >= annee_ ? brut->VB_.ValeurCum_.Annee
                        : salarie_.fiche.FP_Conges_.CumulsBrutPrecedent) += montant;
    CSAL_X_Ecr_Cum_Sal(salarie_.cumuls, *brut);
}

std::optional<double> dixiemeRetrouve(ContexteEvaluation& essai, std::optional<double> connu,
                                      const CongesPayes& payes)
{
    const auto ligne = [&](int code, Element element) -> double {
        const F_RUB* rubrique = essai.donnees->rubrique(code);
        if (!rubrique)
            return 0;
        const LigneBulletin ligne(*essai.bulletin, *rubrique);
        return ligne ? ligne.valeur(element).get() : 0;
    };
    const double pris = std::max(0.0, ligne(Rubrique::CongesPris, Element::Nombre));
    const double restants = std::max(0.0, valueOrZero(essai, "CP_DEP_N1"));
    const double desPris = payes.pris - ligne(Rubrique::CongesPris, Element::MontantSalarial);
    const double desRestants =
        payes.auDepart - ligne(Rubrique::CongesAuDepart, Element::MontantSalarial);
    if (connu && pris + restants > 0)
        return *connu + (desPris + desRestants) / (pris + restants);
    if (pris > 0 && desPris > 0)
        return payes.pris / pris;
    // Without it they have the price of his salary.
    return restants > 0 && desRestants > 0
               ? std::optional(valueOrZero(essai, "CP_JOUR") + desRestants / restants)
               : std::nullopt;
}

} // namespace ravo
