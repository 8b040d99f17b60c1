#include "core/payroll/periods/employee_closing.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/calculation/former_stay.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/payroll/periods/leave_rights.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

namespace ravo {

namespace {

// Days of leave keep all their decimals, since a part of a day is one in the end: what is left of
// none by the computation is none.
double exactDays(double days)
{
    constexpr int noiseDecimals = 6;
    return ArrondiDecimales(noiseDecimals, days) == 0 ? 0 : days;
}

void addDaysOfLeave(Real& balance, double change)
{
    balance = exactDays(balance + change);
}

void addRounded(Real& balance, double change)
{
    balance = ArrondiDecimales(parametresPaie().PP_NbDecimales_Constante, balance + change);
}

PositionPeriode positionInPayrollYear(DayNumber date)
{
    return DonnePositionPeriodeCourante(date, parametresPaie().PP_DebutAnnee);
}

void BCLO_G_ReporteCumuls(SalarieEnPaie& salarie, DayNumber date)
{
    const int leaveMonth = salarie.donnees.moisClotureConges(salarie.fiche);
    std::map<int, TotauxDuJour> counts; // by mode
    const auto countsIn = [&](int mode) {
        const auto [count, isNew] = counts.try_emplace(mode);
        if (isNew)
            count->second = totauxDuJour(date, mode, leaveMonth, EtatPaie::ACloturer);
        return count->second;
    };
    salarie.pourChaqueTotal([&](const Totaux& totaux, int mode) {
        countsIn(mode).add(totaux.periode, totaux.mois, totaux.trimestre, totaux.annee);
    });
    for (F_COTSAL* ligne : salarie.bulletin.lignes<F_COTSAL>()) {
        const F_RUB* rubrique = salarie.donnees.rubrique(ligne->CB_Numero);
        if (rubrique && countsIn(rubrique->RU_Cloture))
            ligne->CB_Rub_.Assiette += ligne->CB_Rub_.ValeurBase;
    }
}

void carryRoundingOver(F_RENSSAL& fiche)
{
    fiche.FP_RompuBilletage_.Precedent = std::exchange(fiche.FP_RompuBilletage_.Courant, 0.0);
}

void markClosed(F_RENSSAL& fiche, PositionPeriode position)
{
    using namespace IndicateurCloture;
    auto& salaire = fiche.FP_Salaire_;
    int flags = salaire.Clot | DejaCloture;
    if (position != PositionPeriode::HorsAnnee)
        flags |= DansLAnnee;
    if (position == PositionPeriode::Mois || position == PositionPeriode::Trimestre)
        flags |= DansLeTrimestre;
    if (position == PositionPeriode::Mois) {
        flags |= MensuelleDue;
        salaire.Nb_inter_mois += 1;
        salaire.Nb_inter_mens += 1;
    }
    salaire.Clot = Byte(flags & ~Provisoire);
    salaire.CompteurCloture += 1;
    fiche.FP_GHR_DernierContingentHS = fiche.FP_GHR_CumulAnnuelHS;
}

// The counters take what `periode` says of their cumuls: the month, or one payslip.
bool BCLO_G_CompteursLibres(SalarieEnPaie& salarie, Real TValeursPeriodes::*periode)
{
    for (int i = 0; i < CompteurLibre::Nombre; ++i) {
        const double acquired = salarie.cumul(CompteurLibre::PremierAcquis + i).*periode;
        const double taken = salarie.cumul(CompteurLibre::PremierPris + i).*periode;
        const int numero = NumeroCumul::PremierCompteur + i;
        // A counter that nothing feeds is not worth a record for each employee.
        if (acquired == 0 && taken == 0 && !salarie.cumuls.contains(numero))
            continue;
        auto* ligne = CSAL_X_Free_Cum2_Sal<F_CUMCOMPTEURSAL>(salarie.cumuls, numero);
        if (!ligne)
            return false;
        auto& compteur = ligne->VL_Cumul_;
        compteur.AcquisAnneeEnCours += acquired;
        if (parametresPaie().PP_GHR_ModeCalcul_Compteurs[i] & CompteurLibre::SoldeCourant)
            compteur.AcquisAnneeEnCours = compteur.ResteAPrendre =
                compteur.AcquisAnneeEnCours - taken;
        else
            compteur.ResteAPrendre -= taken;
        CSAL_X_Ecr_Cum2_Sal(salarie.cumuls, *ligne);
    }
    return true;
}

// A month that he was thought to be away for, and that nobody paid, now counts. That of somebody
// entered late was counted from his dates.
void countEarlierMonth(SalarieEnPaie& salarie, DayNumber date)
{
    const Periode mois{DonneDebutDeMois(date), DonneFinDeMois(date)};
    const JoursPayes payes(salarie.donnees.file<F_HAFF>(), salarie.salarie->SA_No_Salarie,
                           mois.debut);
    if (payes.manquants(mois) != std::vector{mois})
        return;
    F_RENSSAL& fiche = salarie.fiche;
    for (Day* entree : {&fiche.FP_Societe_.DateAnciennete, &fiche.FP_Etab_.DateDEntree,
                        &fiche.FP_Affectation_.DateEntree, &fiche.FP_InfosDADSU_.DateEntreeProf}) {
        const RegleDate regle = regleDeDate(fiche, *entree);
        if (regle.anciennete && *regle.anciennete < ancienneteEnMois(*entree))
            *regle.anciennete += 1;
    }
}

// That year was due in whole days, and still is. What made them whole belongs to the year, and not
// to each of its payslips: the earlier ones tell what it had earned, unless another program paid
// some of it.
double dueOfFormerYear(SalarieEnPaie& salarie, DayNumber date, double acquis)
{
    const double due = salarie.fiche.FP_Conges_.AcquisPrecedent;
    const DayNumber debut =
        debutAnneeConges(salarie.donnees.moisClotureConges(salarie.fiche), date);
    const double earned = UTILGA_CumulCumulPeriode(
        salarie.donnees.owner(), *salarie.salarie, Cumul::CongesAcquis,
        {.periode = {debut, addDays(AjouteMois(debut, 12), -1)}, .sansBulletinEnCours = true});
    const bool isKnown = due >= earned && due < earned + 1;
    return joursEntiers((isKnown ? earned : due) + acquis);
}

// The rights of a payslip that pays an earlier month, which the closing of this one doesn't see.
// Its leave belongs to the reference year in which it was earned, unless a departure has just paid
// it: nothing is left to make whole.
bool settleEarlierMonth(SalarieEnPaie& salarie, DayNumber date, bool isLeavePaid)
{
    countEarlierMonth(salarie, date);
    const auto payslip = [&](int numero) -> double { return salarie.cumul(numero).Intermediaire; };
    auto& conges = salarie.fiche.FP_Conges_;
    const double acquis = payslip(Cumul::CongesAcquis);
    const int leaveMonth = salarie.donnees.moisClotureConges(salarie.fiche);
    if (isLeavePaid ||
        totauxDuJour(date, ModeTotaux::AnneeDeConges, leaveMonth, EtatPaie::ACloturer).annee) {
        addDaysOfLeave(conges.AcquisEnCours, acquis);
    } else {
        const double due = dueOfFormerYear(salarie, date, acquis);
        addDaysOfLeave(conges.ResteAPrendre, due - conges.AcquisPrecedent);
        conges.AcquisPrecedent = due;
        conges.CumulsBrutPrecedent += payslip(Cumul::BrutConges);
    }
    addDaysOfLeave(conges.ResteAPrendre,
                   payslip(Cumul::CongesSupplementaires) - payslip(Cumul::CongesPris));
    addRounded(salarie.fiche.FP_DIF_.DIFResteAPrendre,
               payslip(Cumul::FormationAcquise) - payslip(Cumul::FormationPrise));
    return BCLO_G_CompteursLibres(salarie, &TValeursPeriodes::Intermediaire);
}

void BCLO_G_DecaleConges(F_RENSSAL& fiche, DayNumber date)
{
    auto& conges = fiche.FP_Conges_;
    while (conges.DateFinConges1 != 0 && date >= conges.DateFinConges1) {
        conges.DateDebutConges1 = conges.DateDebutConges2;
        conges.DateFinConges1 = conges.DateFinConges2;
        conges.DateDebutConges2 = conges.DateDebutConges3;
        conges.DateFinConges2 = conges.DateFinConges3;
        conges.DateDebutConges3 = conges.DateFinConges3 = Day();
    }
    if (conges.DateDebutConges1 != 0 && conges.DateDebutConges1 <= date)
        conges.DateDebutConges1 = addDays(date, 1);
}

// Hours of a day that an earlier closing left behind are those of the next month until a payslip
// pays that day: the next one would pay them again.
bool settleHours(SalarieEnPaie& salarie, Periode jours)
{
    const auto evenements = salarie.donnees.file<F_GHRSAL>();
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(evenements, salarie.salarie->SA_No_Salarie, jours)) {
        const F_GHR* nature = salarie.donnees.nature(e.NE_CodeNature);
        if (!nature || !nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup) ||
            nature->NE_TypeNombre == TypeNature::Absences || !contient(jours, e.EV_PeriodeFin) ||
            e.EV_DateValidite <= jours.fin)
            continue;
        *evenements = e;
        evenements->EV_DateValidite = e.EV_PeriodeFin;
        if (!written(SMODIFIER(evenements)))
            return false;
    }
    return true;
}

// The next payslip would pay his share of the profits once more.
bool settleProfitShare(SalarieEnPaie& salarie)
{
    const std::optional<Participation> part = SAL_L_LitCumul271(salarie.set);
    if (!part || part->ValeurRepartition == 0)
        return true;
    const bool isPaid = std::ranges::any_of(salarie.rubriques(), [&](const F_RUB* rubrique) {
        const LigneBulletin ligne(salarie.bulletin, *rubrique);
        return paieLaRepartition(*rubrique) && ligne.valeur(Element::MontantSalarial) != 0;
    });
    return !isPaid || clearRepartition(salarie.set);
}

} // namespace

bool BCLO_G_ClotureBulletin(SalarieEnPaie& salarie, HistoriqueDeCloture& historique, DayNumber date)
{
    F_RENSSAL& fiche = salarie.fiche;
    const PositionPeriode position = positionInPayrollYear(date);
    std::optional<SejourDuBulletin> sejour(
        std::in_place, fiche, salarie.cumuls,
        Periode{fiche.FP_Salaire_.DebutPeriodePaie, fiche.FP_Salaire_.FinPeriodePaie});
    const std::optional<bool> isLeavePaid = settlePaidLeave(salarie);
    if (!isLeavePaid || !rendLesDroitsSoldes(salarie))
        return false;
    oublieLesJoursNonMaintenus(salarie.donnees, salarie.bulletin, salarie.cumuls);
    if (!historique.BCLO_G_HistoriseLignes() || !historique.BCLO_G_HistoriseCumuls() ||
        !historique.BCLO_G_DateHistoriques() || !historique.BCLO_G_DateCommentaires() ||
        !historique.BCLO_G_HistoriseVentilations() || !historique.BCLO_G_SupprimeVentilations() ||
        !historique.BCLO_G_SoldeEcheances(true) || !settleProfitShare(salarie))
        return false;

    if (position != PositionPeriode::Mois &&
        (!settleEarlierMonth(salarie, date, *isLeavePaid) ||
         !settleHours(salarie, {fiche.FP_Salaire_.DebutPeriodePaie, date})))
        return false;
    BCLO_G_ReporteCumuls(salarie, date);
    addRounded(fiche.FP_Conges_.CumulsRC, salarie.cumul(Cumul::ReposAcquis).Intermediaire -
                                              salarie.cumul(Cumul::ReposPris).Intermediaire);
    carryRoundingOver(fiche);
    // What was typed for days of an earlier month is paid too.
    if (!salarie.emptyPeriode(true) || !salarie.BCLO_G_InitialiseCumuls())
        return false;

    markClosed(fiche, position);
    fiche.FP_Salaire_.EtaPaie = EtatPaie::ACalculer;
    if (!historique.BCLO_G_HistoriseAffectation())
        return false;
    sejour.reset();
    auto& salaire = fiche.FP_Salaire_;
    salaire.DateDeCloture = date;
    fiche.FP_SalaireRevuDepuis = fiche.FP_SituationRevueDepuis = 0;
    fiche.FP_SalaireAvantAugmentation = 0;
    // He may have come back later in the month. After days of an earlier one, his month follows.
    const DayNumber suite = std::max({addDays(date, 1), fiche.FP_Societe_.DateDEmbauche.get(),
                                      SocieteCourante->DonnePAI().DonneMoisDePaie().debut});
    setPeriodeDuMois(fiche, {suite, DonneFinDeMois(suite)});
    return true;
}

bool abandonBulletin(SalarieEnPaie& salarie, HistoriqueDeCloture& historique)
{
    // What the last payslip that was really paid left over is still to be given back.
    salarie.fiche.FP_RompuBilletage_.Courant = 0;
    return salarie.emptyPeriode(true) && historique.BCLO_G_DateHistoriques() &&
           historique.BCLO_G_SupprimeVentilations() && historique.BCLO_G_SoldeEcheances(false);
}

namespace {

// The whole months after it that were closed before anybody knew: their seniority goes back with
// their pay, on the payslip that follows.
int moisApresSonDepart(const F_RENSSAL& fiche)
{
    const DayNumber debut = fiche.FP_Salaire_.DebutPeriodePaie;
    const auto any = [](const Periode&) { return true; };
    return fiche.FP_Societe_.DateDepart == 0
               ? 0
               : int(moisDe(
                     joursARegler(openFile<F_HAFF>(), fiche, debut, any, ReprisCeMois::Comptes)
                         .enTrop));
}

} // namespace

bool BCLO_G_ClotureMois(SalarieEnPaie& salarie, DayNumber date)
{
    salarie.pourChaqueTotal([](const Totaux& totaux, int) {
        totaux.trimestre += totaux.mois;
        totaux.annee += totaux.mois;
    });

    F_RENSSAL& fiche = salarie.fiche;
    fiche.FP_SejourApprisDepuis = 0;
    auto& conges = fiche.FP_Conges_;
    const auto month = [&](int numero) -> double { return salarie.cumul(numero).Mois; };
    const SoldeConges solde = soldeDesConges(salarie.fiche, salarie.cumuls);
    conges.AcquisEnCours = exactDays(solde.enCours);
    conges.ResteAPrendre = exactDays(solde.restants);
    addRounded(fiche.FP_DIF_.DIFResteAPrendre,
               month(Cumul::FormationAcquise) - month(Cumul::FormationPrise));
    BCLO_G_DecaleConges(fiche, date);

    fiche.FP_Salaire_.EtaPaie = EtatPaie::Cloture;
    // Whose departure was taken back works on, though a further payslip had been asked for.
    const bool isFurther = fiche.FP_EtatPaieComplementaire == EtatComplementaire::EnCours &&
                           fiche.FP_Societe_.DateDepart != 0;
    const int months = isFurther ? -moisApresSonDepart(fiche) : 1;
    for (Real4* anciennete : {&conges.AncienneteSociete, &conges.AncienneteEtab,
                              &conges.AnciennetePoste, &fiche.FP_InfosDADSU_.AncienneteProf})
        *anciennete = std::max(0.0f, *anciennete + float(months));
    auto& salaire = fiche.FP_Salaire_;
    salaire.Nb_mens_trim += 1;
    salaire.Nb_mens_annee += 1;
    salaire.Effectifs[rangDansAnneeDePaie(parametresPaie().PP_MoisEnCours) - 1] =
        fiche.FP_DAS_.Taux_AT;
    return BCLO_G_CompteursLibres(salarie, &TValeursPeriodes::Mois);
}

} // namespace ravo
