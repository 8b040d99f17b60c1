#include "core/payroll/calculation/usual_overtime.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/payroll/calculation/month_away.h"
#include "core/payroll/calculation/overtime_taken_over.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <map>

namespace ravo {
namespace {

constexpr double negligible = 0.005;

struct Mois {
    double entier = 0; // the salary, before absences
    double travaille = 0;
    double heuresEnPlus = 0;
};

constexpr std::initializer_list<int> heuresEnPlus = {Rubrique::HeuresSup10, Rubrique::HeuresSup25,
                                                     Rubrique::HeuresSup50, Rubrique::HeuresCompl10,
                                                     Rubrique::HeuresCompl25};

double montant(const BulletinPaye& bulletin, std::initializer_list<int> rubriques)
{
    double somme = 0;
    for (const int rubrique : rubriques) {
        const LignePayee* ligne = bulletin.ligne(rubrique);
        somme += ligne ? ligne->colonne(int(Element::MontantSalarial)) : 0;
    }
    return somme;
}

std::map<DayNumber, Mois> moisPayes(ContexteEvaluation& contexte, Periode jours)
{
    using namespace Rubrique;
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, jours);
    std::map<DayNumber, Mois> mois;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        Mois& sien = mois[DonneDebutDeMois(bulletin.affectation.HA_FinPaiement)];
        const double duContrat = heuresSupDuContratReprises(contexte, bulletin);
        const double entier = montant(bulletin, {SalaireDeBase}) + duContrat;
        sien.entier += entier;
        sien.travaille += entier + montant(bulletin, {AjustementDesAbsences}) -
                          montant(bulletin, {AbsenceNonPayee, AbsencePourArret, AbsenceConges});
        sien.heuresEnPlus += montant(bulletin, heuresEnPlus) - duContrat;
    }
    return mois;
}

// The payslip comes to them before it comes to leave.
double heuresEnPlusDuBulletin(const ContexteEvaluation& contexte)
{
    double somme = 0;
    for (const int code : heuresEnPlus) {
        const F_RUB* rubrique = contexte.donnees->rubrique(code);
        const LigneBulletin ligne(*contexte.bulletin, rubrique ? *rubrique : F_RUB());
        if (ligne.estActive())
            somme += ligne.valeur(Element::MontantSalarial);
    }
    return somme;
}

// Of the overtime that a month has paid, what he worked in earlier ones, by these.
using Tardives = std::vector<std::pair<DayNumber, double>>;
Tardives heuresTardives(ContexteEvaluation& contexte, DayNumber premier, double paye)
{
    Tardives tardives;
    if (std::abs(paye) <= negligible)
        return tardives;
    double ensemble = 0;
    for (const F_GHRSAL& e :
         evenementsValides(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                           premier, DonneFinDeMois(premier))) {
        if (isCancelled(e) || !e.EV_FlagsControl.test(EtatEvenement::Impose))
            continue;
        ensemble += e.EV_Valeur;
        if (e.EV_PeriodeFin < premier)
            tardives.emplace_back(DonneDebutDeMois(e.EV_PeriodeFin), e.EV_Valeur);
    }
    if (std::abs(ensemble) <= negligible)
        return {};
    for (auto& [travaille, heures] : tardives)
        heures *= paye / ensemble;
    return tardives;
}

// Overtime that was learnt late is that of the month in which he worked it, whichever paid it.
void rendsLesHeuresTardives(ContexteEvaluation& contexte, std::map<DayNumber, Mois>& mois)
{
    Tardives deplacees;
    for (const auto& [premier, sien] : mois) {
        for (const auto& [travaille, paye] : heuresTardives(contexte, premier, sien.heuresEnPlus))
            deplacees.insert(deplacees.end(), {{travaille, paye}, {premier, -paye}});
    }
    for (const auto& [premier, paye] : deplacees) {
        if (const auto sien = mois.find(premier); sien != mois.end())
            sien->second.heuresEnPlus += paye;
    }
}

// The least that a month had. One in which he worked for a few days tells nothing.
double partHabituelle(ContexteEvaluation& contexte)
{
    constexpr int monthsBefore = 3, fewest = 2;
    constexpr double few = 0.25;
    const DayNumber apres = moisApresSonTravail(contexte);
    const Periode jours{
        std::max(AjouteMois(apres, -monthsBefore), contexte.fiche->FP_Societe_.DateDEmbauche.get()),
        addDays(apres, -1)};
    double least = 0;
    int count = 0;
    std::map<DayNumber, Mois> payes = moisPayes(contexte, jours);
    // This payslip may pay some of last month's.
    const DayNumber ouvert = DonneDebutDeMois(contexte.finPeriode);
    const bool isApart =
        payes.try_emplace(ouvert, Mois{.heuresEnPlus = heuresEnPlusDuBulletin(contexte)}).second;
    rendsLesHeuresTardives(contexte, payes);
    if (isApart)
        payes.erase(ouvert);
    for (const Mois& mois : std::views::values(payes)) {
        if (mois.travaille <= few * mois.entier)
            continue;
        const double part = std::max(0.0, mois.heuresEnPlus) / mois.travaille;
        least = count++ == 0 ? part : std::min(least, part);
    }
    return count < fewest ? 0 : least;
}

// Where he worked on other days of the week, leave counts in its overtime as it was planned
// (article L3121-28).
bool estDansLesHeuresDeSaSemaine(ContexteEvaluation& contexte, DayNumber jour)
{
    const Periode semaine{DonneLundiDeLaSemaine(jour), DonneDimancheDeLaSemaine(jour)};
    const HeuresPrevues prevues(contexte, semaine);
    return prevues.somme(semaine, HeuresPrevues::CommeLesAutresJours) >
               heuresParSemaine(contratDuJour(contexte, jour).heures) + negligible &&
           std::ranges::any_of(evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                     contexte.salarie->SA_No_Salarie, semaine),
                               [](const F_GHRSAL& e) {
                                   return e.NE_CodeNature == parametresTemps().NatureHTrav &&
                                          !estCommePrevu(e) && !estUneIntervention(e) &&
                                          e.EV_Valeur > 0;
                               });
}

// Of the days of leave that the payslip pays.
double partSansCesSemaines(ContexteEvaluation& contexte)
{
    int tous = 0, comptes = 0;
    for (const F_GHRSAL& conge : congesAPayer(contexte)) {
        if (valeurEvenement(conge) <= 0)
            continue;
        for (const DayNumber jour : joursDe({conge.EV_PeriodeDebut, conge.EV_PeriodeFin})) {
            if (JourDeLaSemaine(jour) == Dimanche)
                continue;
            ++tous;
            comptes += estDansLesHeuresDeSaSemaine(contexte, jour);
        }
    }
    return tous == 0 ? 1 : 1 - double(comptes) / tous;
}

} // namespace

double heuresTardivesDAvantLesConges(ContexteEvaluation& contexte)
{
    const DayNumber ouvert = DonneDebutDeMois(contexte.finPeriode);
    const DayNumber appris = moisDesCongesPrisAvant(contexte);
    const Periode siens{debutAnneeConges(contexte, ouvert),
                        addDays(appris == 0 ? ouvert : appris, -1)};
    double somme = contexte.moisDesConges ? contexte.moisDesConges->brutDAvant : 0;
    for (const auto& [travaille, paye] :
         heuresTardives(contexte, ouvert, heuresEnPlusDuBulletin(contexte)))
        somme += contient(siens, travaille) ? paye : 0;
    return somme;
}

double partDesHeuresHabituelles(ContexteEvaluation& contexte, bool nonPris)
{
    // Hours that he is paid one by one are in his salary of a day.
    if (contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire)
        return 0;
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    const bool isAsked = nonPris ? depart != 0 && depart <= contexte.finPeriode
                                 : CALCCST_LitValeurCumul(contexte, Cumul::CongesPris) != 0;
    if (!isAsked)
        return 0;
    const auto compute = [&] {
        const double part = partHabituelle(contexte);
        return std::optional(part == 0 || nonPris ? part : part * partSansCesSemaines(contexte));
    };
    return contexte.garderResultats()
               ? contexte.donnees->cache.value(
                     nonPris ? "usual overtime untaken" : "usual overtime", compute)
               : *compute();
}

} // namespace ravo
