#include "core/payroll/events/absence_prices.h"

#include "core/datamodel/helpers/date_texts.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/bad_weather.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/hourly_stays.h"
#include "core/payroll/events/leave_without_work.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/planned_overtime.h"
#include "core/payroll/events/uneven_year.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_while_away.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <functional>
#include <map>

namespace ravo {
namespace {

constexpr double negligible = 0.005;

// On that day, whatever he is paid by now.
bool estALHeure(const ContratDuJour& contrat)
{
    return contrat.salaire == 0;
}

// A part of a month is paid by its planned hours, and so is what an absence takes of it.
bool estEntame(const ContexteEvaluation& contexte, Periode mois)
{
    const auto& presence = contexte.fiche->FP_Societe_;
    const Periode payes = joursDuBulletin(contexte);
    if (payes.debut != 0 && contient(mois, payes.debut))
        return payes.fin >= payes.debut && AjouteMois(payes.debut, 1) > addDays(payes.fin, 1);
    return presence.DateDEmbauche > mois.debut ||
           (presence.DateDepart != 0 && presence.DateDepart < mois.fin);
}

// Who is away all the time loses his salary, though a week may have days of two months.
double heuresSupDuMois(ContexteEvaluation& contexte, Periode mois)
{
    const double prevues = HeuresSupPrevues(contexte, mois, HeuresSupPrevues::Entieres).somme(mois);
    return prevues > 0 && aDesHeuresRetenues(contexte) && estAbsentChaqueJour(contexte, mois)
               ? heuresSupManquees(contexte, mois)
               : prevues;
}

} // namespace

double salaireDuMois(const ContratDuJour& contrat)
{
    return estALHeure(contrat) ? contrat.tauxHoraire * contrat.heures : contrat.salaire;
}

double heuresDuSalaire(ContexteEvaluation& contexte, DayNumber jour, ContratsDesJours contrats)
{
    const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
    const double prevues = heuresDuMois(contexte, jour, contrats) - heuresSupDuMois(contexte, mois);
    const bool entame = estEntame(contexte, mois);
    if ((!entame && !aDesHeuresRetenues(contexte)) || !aUneAnneeDecoupee(contexte, jour))
        return prevues;
    // It is that of any other month, whose part is that of its weekdays: a week's hours may be all
    // that this one has.
    if (entame)
        return 0;
    const double contrat = contrats(contexte, jour).heures;
    // Its few hours are not all of it, unless he was away on the other days too.
    const bool absent = prevues > 0 && heuresRetenues(contexte, mois) > prevues - negligible &&
                        estAbsentChaqueJour(contexte, mois);
    return absent || contrat <= 0 ? prevues : std::max(contrat, prevues);
}

double partDuSalaire(ContexteEvaluation& contexte, Periode jours)
{
    if (aUneAnneeDecoupee(contexte, jours.debut))
        return partDesJoursDeSemaine(jours);
    const double duMois = heuresDuSalaire(contexte, jours.debut);
    const double prevues =
        HeuresPrevues(contexte, jours).somme(jours, HeuresPrevues::CommeLesAutresJours) -
        HeuresSupPrevues(contexte, jours).somme(jours);
    return duMois == 0 ? 1 : std::min(1.0, prevues / duMois);
}

PrixDUneHeure prixDesJours(ContexteEvaluation& contexte, DayNumber jour)
{
    const ContratDuJour contrat = contratConvenu(contexte, jour);
    const Periode siens{std::max(contrat.jours.debut, DonneDebutDeMois(jour)),
                        std::min(contrat.jours.fin, DonneFinDeMois(jour))};
    if (estALHeure(contrat))
        return {siens, contrat.tauxHoraire};
    const double prevues = heuresDuSalaire(contexte, jour);
    const double heures = prevues == 0 ? contrat.heures : prevues;
    return {siens, heures == 0 ? 0 : contrat.salaire / heures};
}

double prixDeLHeure(ContexteEvaluation& contexte, DayNumber jour)
{
    return prixDesJours(contexte, jour).prix;
}

double prixMoyenDuBulletin(ContexteEvaluation& contexte)
{
    // What it gives back of closed ones is valued by their planning, at its own price.
    const QScopedValueRollback now(contexte.commeConnuAlors, false);
    const QScopedValueRollback known(contexte.evaluees, {});
    const auto& paie = contexte.fiche->FP_Salaire_;
    // Arrears try a closed payslip again, whose month is over.
    const Periode jours = paie.FinPeriodePaie < contexte.debutPeriode
                              ? Periode{paie.DebutPeriodePaie, paie.FinPeriodePaie}
                              : joursDuBulletin(contexte);
    if (!changeDeContrat(contexte, jours))
        return prixDeLHeure(contexte, paie.DebutPeriodePaie);
    const HeuresPrevues prevues(contexte, jours);
    PrixDUneHeure sien;
    double heures = 0, total = 0;
    for (const DayNumber jour : joursDe(jours)) {
        if (!contient(sien.jours, jour))
            sien = prixDesJours(contexte, jour);
        const double duJour = heuresDuPrix(prevues(jour, HeuresPrevues::CommeLesAutresJours));
        heures += duJour;
        total += duJour * sien.prix;
    }
    return heures > 0 ? total / heures : sien.prix;
}

double heuresSansPlanning(ContexteEvaluation& contexte, Periode jours)
{
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.debut)};
    if (heuresDuMois(contexte, jours.debut) != 0 || !aUneAnneeDecoupee(contexte, jours.debut))
        return 0;
    // One stoppage may go on with another.
    std::vector<F_GHRSAL> absences = evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                           contexte.fiche->SA_No_Salarie, mois);
    if (contexte.evenements.evenement)
        absences.push_back(*contexte.evenements.evenement);
    std::erase_if(absences, [&](const F_GHRSAL& e) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        return !nature || !estUneAbsence(*contexte.donnees, e) ||
               !compteEnHeures(*contexte.donnees, *nature);
    });
    double siens = 0, all = 0;
    const bool absent = chaqueJourDeSemaine(mois, [&](DayNumber jour) {
        ++all;
        siens += contient(jours, jour);
        return std::ranges::any_of(absences, [=](const F_GHRSAL& e) {
            return contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour);
        });
    });
    return absent ? contratDuJour(contexte, jours.debut).heures * siens / all : 0;
}

double horaireDuMoisDAvant(ContexteEvaluation& contexte)
{
    const DayNumber mois = DonneDebutDeMois(contexte.debutPeriode), veille = addDays(mois, -1);
    constexpr int heuresDejaPayees = 138; // of absences that this payslip learns
    const double heures = contratConvenu(contexte, veille).heures;
    if (heures == contratConvenu(contexte, DonneDebutDeMois(veille)).heures &&
        CALCCST_LitValeurCumul(contexte, heuresDejaPayees) == 0)
        return heures;
    const std::vector<F_GHRSAL> absences = absencesPassees(contexte, mois, compteEnHeures);
    const DayNumber jour =
        absences.empty() ? veille : std::min(veille, absences.front().EV_PeriodeFin.get());
    return contratConvenu(contexte, jour).heures;
}

namespace {

HeuresPrevues::Fetes fetesDe(const ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    return laisseLesFetes(*contexte.donnees, absence) ? HeuresPrevues::MemeFermee
                                                      : HeuresPrevues::CommeLesAutresJours;
}

// What the current event takes on these days, by the weight of the first one of each month and of
// each contract.
double heuresPesees(ContexteEvaluation& contexte, Periode comptes,
                    const std::function<double(DayNumber)>& weightOn)
{
    const F_GHRSAL evenement = *contexte.evenements.evenement;
    const Periode jours = joursComptes(evenement);
    const HeuresPrevues prevues(contexte, jours);
    const HeuresPrevues::Fetes fetes = fetesDe(contexte, evenement);
    const bool isOfAStoppage = arretRegularise(evenement) != 0;
    double counted = 0, all = 0, weight = 1;
    Periode contrat{DateSansFin, 0};
    for (const DayNumber jour : joursDe(jours)) {
        const bool begins = jour == jours.debut || jour == DonneDebutDeMois(jour);
        // What is given back may be of the days after his departure.
        double hours =
            evenement.EV_Valeur < 0 ? prevues(jour, fetes) : prevues.employe(jour, fetes);
        if (isOfAStoppage && hours > 0) // which had left those that he was known to have worked
            hours -=
                std::min(hours, heuresFaitesDansLaJournee(contexte, jour, DonneFinDeMois(jour)));
        if (begins)
            hours +=
                heuresSansPlanning(contexte, {jour, std::min(jours.fin, DonneFinDeMois(jour))});
        all += hours;
        if (!contient(comptes, jour))
            continue;
        if (begins || !contient(contrat, jour)) {
            contrat = contratConvenu(contexte, jour).jours;
            weight = weightOn(jour);
        }
        counted += hours * weight;
    }
    return all == 0 ? 0 : evenement.EV_Valeur * counted / all;
}

// A month that he begins or ends earns leave for its calendar days. An absence takes its part of
// the hours that he was to work on these, whatever a whole month has.
double heuresPourUnMois(ContexteEvaluation& contexte, DayNumber jour)
{
    const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
    const auto& presence = contexte.fiche->FP_Societe_;
    const DayNumber depart = presence.DateDepart;
    const Periode siens{std::max(mois.debut, presence.DateDEmbauche.get()),
                        depart == 0 ? mois.fin : std::min(mois.fin, depart)};
    double heures = 0;
    if (siens == mois)
        heures = heuresDuSalaire(contexte, jour);
    else if (siens.debut <= siens.fin)
        heures = HeuresPrevues(contexte, siens).somme(siens, HeuresPrevues::CommeLesAutresJours) *
                 (daysBetween(mois.debut, mois.fin) + 1) /
                 (daysBetween(siens.debut, siens.fin) + 1);
    return heures > 0 ? heures : contratConvenu(contexte, jour).heures;
}

} // namespace

DayNumber premierJourDeCePrix(ContexteEvaluation& contexte, DayNumber periode)
{
    const DayNumber mois = DonneDebutDeMois(periode);
    if (periode == mois || contexte.fiche->FP_Salaire_.DateDeCloture < mois)
        return mois;
    const ContratDuJour avant = contratDuJour(contexte, mois);
    const ContratDuJour ici = contratDuJour(contexte, periode);
    return avant.salaire == ici.salaire && avant.heures == ici.heures ? mois : periode;
}

double heuresDesMoisPasses(ContexteEvaluation& contexte, HeuresPassees mesure)
{
    const DayNumber periode = contexte.fiche->FP_Salaire_.DebutPeriodePaie;
    if (!contexte.evenements.evenement || periode == 0)
        return 0;
    const DayNumber limite = mesure == HeuresPassees::DeLAnneeDeCongesPassee
                                 ? debutAnneeConges(contexte, periode)
                                 : premierJourDeCePrix(contexte, periode);
    const Periode jours = joursComptes(F_GHRSAL(*contexte.evenements.evenement));
    if (jours.debut >= limite)
        return 0;
    const double prixDuMois =
        mesure == HeuresPassees::AuPrixDuMois ? prixMoyenDuBulletin(contexte) : 0;
    const auto poids = [&](DayNumber jour) {
        if (mesure == HeuresPassees::DuContrat) {
            // Who is paid by the hour loses these hours of his contract, and no part of a month.
            const ContratDuJour contrat = contratConvenu(contexte, jour);
            const double heures = estALHeure(contrat) ? 0 : heuresDuSalaire(contexte, jour);
            return heures == 0 ? 1.0 : contrat.heures / heures;
        }
        const double prix = prixDuMois != 0 ? prixDeLHeure(contexte, jour) : 0;
        return prix != 0 ? prix / prixDuMois : 1.0;
    };
    const Periode passes{jours.debut, addDays(limite, -1)};
    double heures = heuresPesees(contexte, passes, poids);
    // Overtime of his planning is taken back as such.
    if (mesure == HeuresPassees::AuPrixDuMois || mesure == HeuresPassees::DuContrat) {
        for (const auto& [jour, manquees] :
             heuresSupManquees(contexte, F_GHRSAL(*contexte.evenements.evenement), passes))
            heures -= manquees * poids(jour);
    }
    return heures;
}

double moisDAbsence(ContexteEvaluation& contexte)
{
    const DayNumber periode = contexte.fiche->FP_Salaire_.DebutPeriodePaie;
    if (!contexte.evenements.evenement || periode == 0)
        return 0;
    // Who had left before this leave year settles that of his departure, once.
    DayNumber annee = debutAnneeConges(contexte, periode);
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    if (depart != 0 && depart < annee && valueOrZero(contexte, "CP_DEJA_DP") == 0)
        annee = debutAnneeConges(contexte, depart);
    return heuresPesees(contexte, {annee, DateSansFin}, [&](DayNumber jour) {
        const double heures = heuresPourUnMois(contexte, jour);
        return heures > 0 ? 1 / heures : 0;
    });
}

namespace {

// Its days up to that one, with their part of its hours.
F_GHRSAL jusquAu(ContexteEvaluation& contexte, DayNumber fin, F_GHRSAL absence)
{
    const Periode jours{absence.EV_PeriodeDebut, absence.EV_PeriodeFin};
    const HeuresPrevues prevues(contexte, jours);
    const HeuresPrevues::Fetes fetes = fetesDe(contexte, absence);
    double all = 0, gardees = 0;
    for (const DayNumber jour : joursDe(jours)) {
        const double heures = prevues(jour, fetes);
        all += heures;
        gardees += jour <= fin ? heures : 0;
    }
    absence.EV_PeriodeFin = std::min(jours.fin, fin);
    absence.EV_Valeur = all == 0 ? 0 : absence.EV_Valeur * gardees / all;
    return absence;
}

// By its closed payslip.
double aDonneAuCumul(DonneesDePaie& donnees, const F_GHRSAL& absence, int cumul)
{
    double valeur = 0;
    for (const F_VALEURSGHRSAL& ligne : valorisationsDe(donnees, absence))
        valeur += ligne.VG_Constante == cumul ? ligne.VG_Valeur.get() : 0;
    return valeur;
}

// As it is known now.
double donneAuCumul(ContexteEvaluation& contexte, const F_GHRSAL& absence, int cumul)
{
    DonneesDePaie& donnees = *contexte.donnees;
    double valeur = 0;
    for (const F_ACUMULERGHR& cible : donnees.accumulations(absence.NE_CodeNature)) {
        if (cible.ACG_Type != VersCumul || cible.ACG_Constante != cumul)
            continue;
        const Operand sien = operandeDeLaCible(donnees, cible);
        const bool isItsNumber = !sien.isCode() && sien.value() == 0;
        valeur += isItsNumber ? absence.EV_Valeur.get() : valeurPour(contexte, absence, sien);
    }
    return valeur;
}

// What the open payslip gives back of these days has no part in them any more, if asked.
double apresLeDepart(ContexteEvaluation& contexte, int cumul, bool sansLesRendus,
                     const std::function<double(DayNumber)>& weightOn)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    const DayNumber ouvert = DonneDebutDeMois(contexte.debutPeriode);
    if (depart == 0 || depart >= ouvert)
        return 0;
    DonneesDePaie& donnees = *contexte.donnees;
    double total = 0;
    for (F_GHRSAL absence :
         evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                               {DonneDebutDeMois(depart), addDays(ouvert, -1)})) {
        const bool isOpen = absence.EV_DateValidite >= ouvert;
        // One that gives days back has the date of its own payslip.
        const Periode jours = joursComptes(absence);
        if (isOpen && !(sansLesRendus && absence.EV_Valeur < 0 && jours.fin > depart))
            continue;
        absence.EV_PeriodeDebut = jours.debut;
        absence.EV_PeriodeFin = jours.fin;
        double enTrop = aDonneAuCumul(donnees, absence, cumul);
        if (!isOpen && absence.EV_PeriodeDebut <= depart)
            enTrop -= donneAuCumul(contexte, jusquAu(contexte, depart, absence), cumul);
        total += enTrop == 0 ? 0 : enTrop * weightOn(absence.EV_PeriodeDebut);
    }
    return total;
}

} // namespace

double cumuleApresLeDepart(ContexteEvaluation& contexte, int cumul)
{
    return apresLeDepart(contexte, cumul, false, [](DayNumber) { return 1; });
}

double salairePerduApresLeDepart(ContexteEvaluation& contexte, int cumul)
{
    const bool isHourly = contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
    return apresLeDepart(contexte, cumul, true, [&](DayNumber jour) {
        return isHourly ? 1 : prixDeLHeure(contexte, jour);
    });
}

double congesPerdusAvantSonDepart(ContexteEvaluation& contexte)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    const DayNumber ouvert = DonneDebutDeMois(contexte.debutPeriode);
    // The first payslip that knows of it settles them, unless a leave fund counts his days.
    if (depart == 0 || depart >= ouvert || valueOrZero(contexte, "CP_DEJA_DP") != 0 ||
        contexte.fiche->FP_CodeCaisseDeCongesPayes != 0)
        return 0;
    DonneesDePaie& donnees = *contexte.donnees;
    const int cumul = numeroDuCumul(contexte, "MOIS_SS_CP");
    double mois = 0;
    for (const F_GHRSAL& absence :
         evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                               joursDeConges(contexte, depart))) {
        const bool isPaid =
            absence.EV_DateValidite < ouvert && !valorisationsDe(donnees, absence).empty();
        if (!isPaid || isCancelled(absence) || absence.EV_Valeur == 0)
            continue;
        const F_GHRSAL sienne = jusquAu(contexte, depart, absence);
        mois += donneAuCumul(contexte, sienne, cumul) -
                aDonneAuCumul(donnees, absence, cumul) * sienne.EV_Valeur / absence.EV_Valeur;
    }
    return mois * valueOrZero(contexte, "CONGE1");
}

double congesPerdusLAnPasse(ContexteEvaluation& contexte)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const int cumul = numeroDuCumul(contexte, "MOIS_SS_CP");
    const DayNumber annee = debutAnneeConges(contexte, contexte.debutPeriode);
    F_RENSSAL alors = *contexte.fiche;
    reviensAvant(alors, AjouteMois(annee, -1));
    const QScopedValueRollback then(contexte.fiche, &alors);
    double mois = 0;
    for (F_GHRSAL absence :
         evenementsValides(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                           DonneDebutDeMois(contexte.debutPeriode), contexte.finPeriode)) {
        const Periode jours = joursComptes(absence);
        if (isCancelled(absence) || jours.debut >= annee || jours.fin < AjouteMois(annee, -12))
            continue;
        absence.EV_PeriodeDebut = jours.debut;
        absence.EV_PeriodeFin = jours.fin;
        mois += donneAuCumul(contexte, jusquAu(contexte, addDays(annee, -1), absence), cumul);
    }
    return mois * valueOrZero(contexte, "CONGE1");
}

double partDesMoisPasses(ContexteEvaluation& contexte, F_GHRSAL evenement)
{
    const DayNumber periode = contexte.fiche->FP_Salaire_.DebutPeriodePaie;
    const Periode jours = joursComptes(evenement);
    const DayNumber mois = DonneDebutDeMois(periode);
    if (periode == 0 || jours.debut >= mois)
        return 0;
    evenement.EV_PeriodeDebut = jours.debut;
    evenement.EV_PeriodeFin = jours.fin;
    const double all = joursDeLAbsence(contexte, evenement);
    evenement.EV_PeriodeFin = std::min(jours.fin, addDays(mois, -1));
    return all == 0 ? 0 : joursDeLAbsence(contexte, evenement) / all;
}

} // namespace ravo
