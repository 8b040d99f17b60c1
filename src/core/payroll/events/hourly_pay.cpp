#include "core/payroll/events/hourly_pay.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/entered_extra_hours.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_stays.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/late_hours.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/typed_total.h"
#include "core/payroll/events/unclocked_days.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>

#include <set>

namespace ravo {
namespace {

double heuresDe(ContexteEvaluation& contexte, Periode jours,
                PostesConnus connus = PostesConnus::Aujourdhui)
{
    return somme(heuresFaites(contexte, jours, connus));
}

// Whoever came and left within one payslip has no month that would have the mean of his contract.
bool estPayeSansMoyenne(ContexteEvaluation& contexte, Periode jours)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    return estPayeDeSesSeulesHeures(*contexte.donnees, fiche) ||
           (fiche.FP_Salaire_.Type == TypeSalaire::Horaire && fiche.FP_Societe_.DateDepart != 0 &&
            sejourEntier(fiche, {contexte.debutPeriode, contexte.finPeriode})) ||
           vientPourQuelquesJours(contexte, jours.fin);
}

// Of those that are paid already, the ones that this contract has to settle.
Periode joursPayesALHeure(ContexteEvaluation& contexte)
{
    const Periode passes = joursDejaPayes(contexte);
    return passes.debut == 0 ? passes : Periode{premierJourALHeure(contexte, passes), passes.fin};
}

} // namespace

bool estPayeAuPointage(ContexteEvaluation& contexte)
{
    const F_CST* constante = contexte.donnees->constanteDuCumul(Cumul::HeuresPeriode);
    if (!constante || !proposeSelonLaPeriode(*constante) ||
        contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire)
        return false;
    const auto compute = [&] {
        Periode jours = joursDuBulletin(contexte);
        if (jours.fin < jours.debut) // it follows his departure, and settles what is learnt late
            jours = joursPayesALHeure(contexte);
        return std::optional<double>(estPayeSansMoyenne(contexte, jours) &&
                                     sontPointes(contexte, jours, PostesConnus::Aujourdhui));
    };
    return (contexte.garderResultats() ? contexte.donnees->cache.value("clocked weeks", compute)
                                       : *compute()) != 0;
}

bool prendSesPointages(ContexteEvaluation& contexte)
{
    const F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    return heures && !heures->VB_.ElementCum.isTyped() && estPayeAuPointage(contexte);
}

bool aDesHeuresASoi(ContexteEvaluation& contexte)
{
    return heuresTapees(contexte) ||
           (estPayeDeSesSeulesHeures(*contexte.donnees, *contexte.fiche) &&
            CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode) == 0);
}

namespace {

void ajoute(HeuresParJour& heures, const HeuresParJour& autres, double part = 1)
{
    for (const auto& [jour, siennes] : autres)
        heures[jour] += part * siennes;
}

struct HeuresPayees {
    double heures = 0;
    double montant = 0;
};

// What the payslips of that month paid, whoever told their hours. What absences and leave withheld
// counts at the price of an hour.
HeuresPayees heuresPayees(ContexteEvaluation& contexte, Periode jours)
{
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.fin)};
    HistoriqueDePaie paie;
    lisLaPaieALHeure(contexte, paie, jours);
    const double periode = paie.cumul(Cumul::HeuresPeriode, mois);
    const double salaire =
        paie.rubrique(Rubrique::SalaireDeBase, int(Element::MontantSalarial), mois);
    const double heures = paie.cumul(Cumul::HeuresNormales, mois) +
                          paie.cumul(Cumul::HeuresSupplementaires, mois) -
                          heuresDesRetenues(paie, mois);
    const double prix =
        periode == 0 ? contratDuJour(contexte, jours.fin).tauxHoraire : salaire / periode;
    // A day of leave was worth what it took of the month. By his clock he loses all its hours.
    const double conges = paie.rubrique(Rubrique::CongesPris, int(Element::MontantSalarial), mois);
    const double perdues =
        conges > 0 && prix > 0 ? std::max(0.0, heuresDesConges(contexte, mois) - conges / prix) : 0;
    return {heures - perdues, (heures - perdues) * prix};
}

// Of closed months, by the days that they are due for, with what was paid in their place.
struct HeuresARegler {
    HeuresParJour dues;
    HeuresPayees payees;

    double total() const { return somme(dues) - payees.heures; }
};

// What closed payslips paid after a departure is taken back with its days (days_taken_back.h).
bool estPartiAvant(const F_RENSSAL& fiche, DayNumber jour)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    return depart != 0 && depart < jour;
}

// Of closed months, as they were known when the last of them was paid.
class MoisPayes {
public:
    explicit MoisPayes(ContexteEvaluation& contexte)
        : contexte_(contexte), alors_(*contexte.fiche),
          dernier_(moisDe(dernierJourPayeAvant(joursDuBulletin(contexte).debut)))
    {
    }

    HeuresARegler heuresARegler()
    {
        // Their payslips had the hours of his contract, or typed ones: his clock came later.
        HeuresARegler heures;
        const DayNumber premier =
            joursDejaPayes(contexte_).debut != 0 ? 0 : alors_.FP_Societe_.DateDEmbauche.get();
        for (; dernier_.fin >= premier && !estPartiAvant(*contexte_.fiche, dernier_.fin);
             revientAvant(dernier_.debut)) {
            if (etaitSansTravail())
                continue;
            if (!sontPointes(contexte_, dernier_, PostesConnus::Aujourdhui) || etaientPointes())
                break;
            regleTout(heures, dernier_);
        }
        corrige(heures);
        return heures;
    }

private:
    void regleTout(HeuresARegler& heures, Periode mois)
    {
        ajoute(heures.dues, toutesSesHeures(contexte_, mois, PostesConnus::Aujourdhui));
        const HeuresPayees payees = heuresPayees(contexte_, mois);
        heures.payees.heures += payees.heures;
        heures.payees.montant += payees.montant;
    }

    // He may have come back later.
    DayNumber dernierJourPayeAvant(DayNumber jour) const
    {
        const DayNumber veille = addDays(jour, -1), paye = dernierJourPaye(*contexte_.fiche);
        return paye == 0 ? veille : std::min(veille, paye);
    }

    Periode moisDe(DayNumber fin) const
    {
        const Periode jours{std::max(DonneDebutDeMois(fin), premierJourRegleIci(*contexte_.fiche)),
                            fin};
        return {premierJourALHeure(contexte_, jours), fin}; // no day of another contract
    }

    template <typename Reponse>
    auto alors(const Reponse& reponse)
    {
        const QScopedValueRollback known(contexte_.fiche, &alors_);
        const QScopedValueRollback learnt(contexte_.donnees->cache.joursApprisTard, {});
        return reponse();
    }

    bool etaientPointes()
    {
        return alors([&] { return sontPointes(contexte_, dernier_, PostesConnus::QuandPayes); }) &&
               !aDesJoursPrevusPointesDepuis() && !aEuLaMoyenne(contexte_, dernier_);
    }

    // An intermittent contract has such months, whose payslip settled nothing. One whose hours are
    // typed, if only as 0, has settled on a line of its own what was known of the months before.
    bool etaitSansTravail()
    {
        return estIntermittent(alors_) && dernier_.debut > alors_.FP_Societe_.DateDEmbauche &&
               dernier_.debut > premierJourRegleIci(alors_) &&
               !sontPointes(contexte_, dernier_, PostesConnus::Aujourdhui) &&
               heuresPayees(contexte_, dernier_).heures == 0 && !aAjusteLesAbsences();
    }

    bool aAjusteLesAbsences()
    {
        HistoriqueDePaie paie;
        lisLaPaieALHeure(contexte_, paie, dernier_);
        return paie.rubrique(Rubrique::AjustementDesAbsences, int(Element::MontantSalarial),
                             {DonneDebutDeMois(dernier_.debut), DonneFinDeMois(dernier_.fin)}) != 0;
    }

    // Days that his clock lacked then count as planned, but somebody may have typed the others.
    bool aDesJoursPrevusPointesDepuis()
    {
        std::set<DayNumber> prevus, pointes;
        for (const F_GHRSAL& e : evenementsConnus(contexte_, dernier_, PostesConnus::Aujourdhui)) {
            if (estCommePrevu(e))
                prevus.insert(e.EV_PeriodeDebut);
            else if (estUnPointage(e) && e.EV_DateValidite > dernier_.fin)
                pointes.insert(e.EV_PeriodeDebut);
        }
        return std::ranges::any_of(pointes, [&](DayNumber jour) { return prevus.contains(jour); });
    }

    void revientAvant(DayNumber jour)
    {
        dernier_ = moisDe(addDays(jour, -1));
        reviensAvant(alors_, jour);
    }

    // The last payslip that was paid by his clock has settled these with what was known then: those
    // that his clock alone told. The others still have what was paid without it.
    void corrige(HeuresARegler& heures)
    {
        constexpr auto avant = PostesConnus::QuandPayes, depuis = PostesConnus::Aujourdhui;
        const Periode tous = alors([&] { return joursDejaPayes(contexte_); });
        for (Periode mois = dernier_;
             tous.debut != 0 && mois.fin >= tous.debut && mois.debut <= mois.fin;
             mois = moisDe(addDays(mois.debut, -1))) {
            if (alors([&] { return sontPointes(contexte_, mois, avant); })) {
                ajoute(heures.dues, toutesSesHeures(contexte_, mois, depuis));
                ajoute(heures.dues, alors([&] { return toutesSesHeures(contexte_, mois, avant); }),
                       -1);
            } else if (!estPartiAvant(*contexte_.fiche, mois.fin) &&
                       sontPointes(contexte_, mois, depuis)) {
                regleTout(heures, mois);
            }
        }
    }

    ContexteEvaluation& contexte_;
    F_RENSSAL alors_;
    Periode dernier_;
};

// Overtime and extra hours that the open payslip gives, or takes back, with their premium.
HeuresParJour heuresMajorees(ContexteEvaluation& contexte, Periode jours, Jours lesquels)
{
    HeuresParJour heures;
    for (const F_GHRSAL& e :
         evenementsValides(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                           premierJourAPayer(*contexte.fiche))) {
        if (isOfARun(e) && !isCancelled(e) && contient(jours, e.EV_PeriodeFin))
            heures[e.EV_PeriodeFin] += e.EV_Valeur;
    }
    for (const auto& [jour, semaine] : semainesPayeesEnPlus(contexte, lesquels)) {
        if (contient(jours, jour))
            heures[jour] += semaine;
    }
    return heures;
}

} // namespace

double heuresMajoreesReglees(ContexteEvaluation& contexte, Periode mois)
{
    return somme(heuresMajorees(contexte, mois, Jours::DejaPayes));
}

namespace {

// Of the days that are paid already, those before the contract that he is paid by the hour for now.
Periode joursDAnciensContrats(ContexteEvaluation& contexte)
{
    const Periode passes = joursDejaPayes(contexte);
    if (passes.debut == 0)
        return passes;
    const bool isByTheHour = contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
    return {passes.debut,
            isByTheHour ? addDays(premierJourALHeure(contexte, passes), -1) : passes.fin};
}

// Their lines have them; the others of these days are no hours of this contract.
double heuresMajoreesDAnciensContrats(ContexteEvaluation& contexte)
{
    const Periode jours = joursDAnciensContrats(contexte);
    return jours.debut == 0 || jours.fin < jours.debut ? 0 : heuresMajoreesReglees(contexte, jours);
}

// Then all that closed payslips paid of his stay is settled by his clock.
bool continueQuelquesJours(ContexteEvaluation& contexte)
{
    const Periode jours = joursDuBulletin(contexte);
    return contexte.fiche->FP_Societe_.DateDEmbauche < jours.debut &&
           vientPourQuelquesJours(contexte, jours.fin);
}

} // namespace

double heuresPointeesAPayer(ContexteEvaluation& contexte)
{
    const auto compute = [&]() -> std::optional<double> {
        double heures = heuresDuBulletin(contexte);
        if (joursDejaPayes(contexte).debut != 0 || continueQuelquesJours(contexte))
            heures += MoisPayes(contexte).heuresARegler().total() +
                      heuresMajoreesDAnciensContrats(contexte);
        return ArrondiDecimales(2, heures);
    };
    return contexte.garderResultats() ? contexte.donnees->cache.value("clocked hours", compute)
                                      : *compute();
}

double heuresDuBulletin(ContexteEvaluation& contexte)
{
    return somme(toutesSesHeures(contexte, joursDuBulletin(contexte), PostesConnus::Aujourdhui));
}

double ecartDesHeuresTardives(ContexteEvaluation& contexte)
{
    const Periode jours = joursDuBulletin(contexte), passes = joursPayesALHeure(contexte);
    const DayNumber debut = passes.debut != 0 ? passes.debut : DonneLundiDeLaSemaine(jours.debut);
    const double taux = CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire);
    const auto ecartDu = [&](DayNumber jour) { return tauxHoraireDu(contexte, jour) - taux; };
    constexpr double ofAnHour = 0.001;
    if (debut == 0 || debut >= jours.debut ||
        (std::abs(ecartDu(debut)) < ofAnHour &&
         std::abs(ecartDu(addDays(jours.debut, -1))) < ofAnHour))
        return 0;
    HeuresARegler heures;
    if (passes.debut != 0)
        heures = MoisPayes(contexte).heuresARegler();
    ajoute(heures.dues,
           heuresMajorees(contexte, {debut, addDays(jours.debut, -1)}, Jours::DejaPayes), -1);
    double ecart = heures.payees.heures * taux - heures.payees.montant;
    for (const auto& [jour, siennes] : heures.dues)
        ecart += siennes == 0 ? 0 : siennes * ecartDu(jour);
    return ecart;
}

double heuresAuTaux(ContexteEvaluation& contexte, Periode jours)
{
    return somme(toutesSesHeures(contexte, jours, PostesConnus::Aujourdhui)) -
           somme(heuresMajorees(contexte, jours, Jours::Tous));
}

std::optional<double> heuresPayeesEnTrop(ContexteEvaluation& contexte, Periode mois)
{
    if ((!estPayeDeSesSeulesHeures(*contexte.donnees, *contexte.fiche) &&
         !vientPourQuelquesJours(contexte, mois.fin)) ||
        !sontPointes(contexte, mois, PostesConnus::Aujourdhui))
        return std::nullopt;
    HistoriqueDePaie paie;
    lisLaPaieALHeure(contexte, paie, mois);
    return heuresDeLaPaie(contexte, paie, mois) - heuresEnPlusTardives(contexte, paie, mois) -
           heuresDe(contexte, mois) - heuresSupSaisies(contexte, mois);
}

namespace {

// By the payslip of that month itself.
double heuresConnuesAlors(ContexteEvaluation& contexte, Periode mois)
{
    F_RENSSAL fiche = *contexte.fiche;
    reviensAvant(fiche, addDays(mois.fin, 1));
    const QScopedValueRollback known(contexte.fiche, &fiche);
    const QScopedValueRollback learnt(contexte.donnees->cache.joursApprisTard, {});
    return heuresDe(contexte, mois, PostesConnus::QuandPayes);
}

// The mean of a contract stays what it is when his clock is corrected: an absence alone lowers it.
bool aDAutresAbsences(ContexteEvaluation& contexte, Periode mois)
{
    const auto absences = [&](PostesConnus connus) {
        return std::ranges::count_if(
            evenementsConnus(contexte, mois, connus),
            [&](const F_GHRSAL& e) { return estUneAbsence(*contexte.donnees, e); });
    };
    return absences(PostesConnus::Aujourdhui) != absences(PostesConnus::QuandPayes);
}

// Leave that is given back since he had left is no work. It may have gone on until his last day.
bool rendDesCongesDApresSonDepart(ContexteEvaluation& contexte, Periode mois)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    if (depart == 0 || depart <= mois.fin)
        return depart != 0;
    return std::ranges::any_of(
        absencesPassees(contexte, addDays(mois.fin, 1), estUnConge),
        [=](const F_GHRSAL& e) { return valeurEvenement(e) < 0 && e.EV_PeriodeFin >= depart; });
}

// What a closed month paid of hours that he turns out not to have worked, less those that he had
// worked without being paid for them.
double heuresAReprendre(ContexteEvaluation& contexte, const HistoriqueDePaie& paie, Periode mois,
                        bool tapees)
{
    const double connues = heuresDe(contexte, mois, PostesConnus::QuandPayes);
    const double dues = heuresDe(contexte, mois);
    // The mean of a contract has absences withheld by themselves, and its payslip gives them back.
    const bool parAbsence = aDAutresAbsences(contexte, mois);
    const double payees = heuresDeLaPaie(contexte, paie, mois);
    // An intermittent contract has no usual month, once a clock told its hours.
    const bool etaientPointees =
        estIntermittent(*contexte.fiche) && sontPointes(contexte, mois, PostesConnus::QuandPayes);
    // Who types the hours of his clock may have typed as many as the contract has.
    constexpr double rounding = 0.01;
    const bool parSesHeures = tapees && !prendSesPointages(contexte) && !parAbsence &&
                              payees != 0 && std::abs(payees - connues) < rounding;
    if (!etaientPointees && !parSesHeures && ontSonHoraire(contexte, paie, mois)) // or no payslip
        return tapees && parAbsence && payees != 0 ? connues - dues : 0;
    if (!tapees && parAbsence)
        return 0;
    // Whoever typed them may have known more than was told by then, or have left an absence out.
    const double alors = heuresConnuesAlors(contexte, mois);
    const double sansPonts = sansJoursFermes(contexte, mois, payees, alors);
    const auto reprises = [=](double siennes) {
        return std::max(0.0, std::min(sansPonts, alors) - siennes) -
               std::max(0.0, siennes - std::max(sansPonts, alors));
    };
    const double majorees =
        estPartiAvant(*contexte.fiche, std::min(mois.fin, dernierJourPaye(*contexte.fiche)))
            ? 0
            : heuresMajoreesReglees(contexte, mois) -
                  heuresComplementairesDatees(contexte, mois, PostesConnus::Aujourdhui) +
                  heuresComplementairesDatees(contexte, mois, PostesConnus::QuandPayes);
    const double heures = reprises(dues) - reprises(connues) + majorees;
    return heures < 0 && parAbsence && rendDesCongesDApresSonDepart(contexte, mois) ? 0 : heures;
}

// What a closed payslip of another contract paid of days on which he turns out to have been away.
double absencesDAnciensContrats(ContexteEvaluation& contexte)
{
    double heures = 0;
    for (AncienneTranche& ancienne : anciennesTranches(contexte, joursDAnciensContrats(contexte))) {
        const SousAncienContrat then(contexte, ancienne);
        if (aDAutresAbsences(contexte, ancienne.jours))
            heures += heuresDe(contexte, ancienne.jours, PostesConnus::QuandPayes) -
                      heuresDe(contexte, ancienne.jours);
    }
    return heures;
}

} // namespace

namespace {

// By the first day that they are of in each month.
HeuresParJour heuresReprises(ContexteEvaluation& contexte)
{
    const Periode passes = joursPayesALHeure(contexte);
    HeuresParJour heures;
    if (passes.debut == 0 || contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire)
        return heures;
    const bool auPointage = prendSesPointages(contexte);
    const auto sontRegles = [&](Periode mois) { // by the hours of his clock
        return auPointage && (sontPointes(contexte, mois, PostesConnus::QuandPayes) ||
                              sontPointes(contexte, mois, PostesConnus::Aujourdhui));
    };
    // The lines of absences have what was withheld of closed months, typed or not.
    const F_CUMSAL* total = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    const bool tapees = valueOrZero(contexte, "H_PASSEES") != 0
                            ? heuresTapees(contexte)
                            : auPointage || (total && total->VB_.ElementCum.isTyped());
    HistoriqueDePaie paie;
    lisLaPaieALHeure(contexte, paie, passes);
    heures[passes.debut] = tapees ? absencesDAnciensContrats(contexte) : 0;
    for (DayNumber debut = passes.debut; debut <= passes.fin;) {
        const Periode mois{debut, std::min(DonneFinDeMois(debut), passes.fin)};
        debut = addDays(mois.fin, 1);
        if (!sontRegles(mois))
            heures[mois.debut] += heuresAReprendre(contexte, paie, mois, tapees);
    }
    const double toutes = ArrondiDecimales(2, somme(heures));
    return toutes == 0 || sontDejaOtees(contexte, toutes) ? HeuresParJour() : heures;
}

} // namespace

double absencesPayees(ContexteEvaluation& contexte)
{
    return ArrondiDecimales(2, somme(heuresReprises(contexte)));
}

namespace {

// Of what was learnt of that month since: it may have had two.
double prixDesHeuresApprises(ContexteEvaluation& contexte, Periode mois)
{
    const double dernier = tauxHoraireDu(contexte, mois.fin);
    if (tauxHoraireDu(contexte, mois.debut) == dernier)
        return dernier;
    HeuresParJour apprises = heuresFaites(contexte, mois, PostesConnus::Aujourdhui);
    ajoute(apprises, heuresFaites(contexte, mois, PostesConnus::QuandPayes), -1);
    const double toutes = somme(apprises);
    double salaire = 0;
    for (const auto& [jour, heures] : apprises)
        salaire += heures == 0 ? 0 : heures * tauxHoraireDu(contexte, jour);
    return toutes == 0 ? dernier : salaire / toutes;
}

} // namespace

double salaireDesAbsencesPayees(ContexteEvaluation& contexte)
{
    const double taux = CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire);
    double salaire = 0;
    for (const auto& [jour, heures] : heuresReprises(contexte)) {
        const double alors =
            heures == 0 ? 0 : prixDesHeuresApprises(contexte, {jour, DonneFinDeMois(jour)});
        salaire += heures * (alors > 0 ? alors : taux); // he had a monthly wage then
    }
    return salaire;
}

double absencesPayees(ContexteEvaluation& contexte, Periode mois)
{
    double heures = 0;
    for (const auto& [jour, siennes] : heuresReprises(contexte))
        heures += contient(mois, jour) ? siennes : 0;
    return ArrondiDecimales(2, heures);
}

namespace {

// Without those that have a premium, as the payslip of that contract would settle them.
double heuresARegler(ContexteEvaluation& contexte, Periode jours)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.fin)};
    const bool sansMoyenne = estPayeDeSesSeulesHeures(*contexte.donnees, fiche) ||
                             sejourEntier(fiche, mois) ||
                             vientPourQuelquesJours(contexte, mois.fin);
    if (!sansMoyenne || aDAutresAbsences(contexte, jours) ||
        !sontPointes(contexte, jours, PostesConnus::Aujourdhui)) {
        HistoriqueDePaie paie;
        lisLaPaieALHeure(contexte, paie, jours);
        return -heuresAReprendre(contexte, paie, jours, false);
    }
    const double payees = sontPointes(contexte, jours, PostesConnus::QuandPayes)
                              ? somme(toutesSesHeures(contexte, jours, PostesConnus::QuandPayes))
                              : heuresPayees(contexte, jours).heures; // his clock came later
    return somme(toutesSesHeures(contexte, jours, PostesConnus::Aujourdhui)) - payees -
           heuresMajoreesReglees(contexte, jours);
}

} // namespace

HeuresParJour heuresDAnciensContrats(ContexteEvaluation& contexte)
{
    HeuresParJour heures;
    const Periode anciens = joursDAnciensContrats(contexte);
    if (anciens.debut == 0 || anciens.fin < anciens.debut || !aEteALHeure(contexte, anciens))
        return heures;
    for (AncienneTranche& ancienne : anciennesTranches(contexte, anciens)) {
        const F_RENSSAL& fiche = ancienne.fiche;
        if (fiche.FP_Salaire_.Type != TypeSalaire::Horaire)
            continue;
        const SousAncienContrat then(contexte, ancienne);
        const Periode jours = ancienne.jours;
        const double siennes = ArrondiDecimales(2, heuresARegler(contexte, jours));
        const DayNumber depart = fiche.FP_Societe_.DateDepart;
        if (siennes != 0)
            heures[depart == 0 ? jours.fin : std::min(jours.fin, depart)] += siennes;
    }
    return heures;
}

} // namespace ravo
