#include "core/payroll/events/weekly_extra_hours.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/dated_extra_hours.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/late_hours.h"
#include "core/payroll/events/overtime_rules.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/settled_overtime.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/payroll/events/work_left_out.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>

namespace ravo {
namespace {

struct Semaine {
    Periode jours = {};
    double contrat = 0;
    double dixieme = 0;
    double faites = 0;      // typed or clocked, beyond the contract
    double avant = 0;       // of these, what closed payslips paid
    double avantAuDela = 0; // beyond the tenths of shorter weeks, by which they counted them

    // Entered as such. Who enters hours of a day that the clock has too means the same ones.
    struct Datees {
        double pointees = 0;
        double autres = 0;
    };
    Datees ici = {};                // on this payslip
    HeuresParJour jourParJour = {}; // the same
    Datees dejaPayees = {};

    double pointeesPayees() const { return std::max(avant, dejaPayees.pointees); }
    double payees() const { return pointeesPayees() + dejaPayees.autres; }
    double sansDates() const
    {
        if (faites > avant)
            return std::max(0.0, faites - pointeesPayees() - std::max(0.0, ici.pointees));
        return std::min(0.0, faites - avant - std::min(0.0, ici.pointees));
    }
    double dues() const { return sansDates() + ici.pointees + ici.autres; }
    // Those of an amendment that has a part of the week are beyond it (article L3123-22).
    double desAvenants = 0, desAvenantsPayes = 0;

    double auDelaDuDixieme() const
    {
        const auto auDela = [this](double heures, double desAvenants) {
            const double siennes = std::clamp(desAvenants, 0.0, std::max(0.0, heures));
            return siennes + std::max(0.0, heures - siennes - dixieme);
        };
        return auDela(payees() + dues(), desAvenants) -
               std::max(auDela(payees(), desAvenantsPayes), avantAuDela);
    }
};

Periode semaineDu(DayNumber jour)
{
    return {DonneLundiDeLaSemaine(jour), DonneDimancheDeLaSemaine(jour)};
}

class Semaines {
public:
    explicit Semaines(ContexteEvaluation& contexte)
        : contexte_(contexte), jours_(joursDuBulletin(contexte)),
          complementaires_(cumulNomme(contexte, "H_COMPL"))
    {
        const auto evenements = contexte.donnees->file<F_GHRSAL>();
        if (jours_.debut == 0 || !complementaires_ ||
            !aDesEvenements(evenements, contexte.salarie->SA_No_Salarie, PremierJour))
            return;
        groupe_ = parametresHeuresSup(*contexte.donnees, *contexte.fiche);
        const DescripteurPeriodicite periodicite = periodiciteDe(groupe_.heuresSup);
        enSemaines_ = periodicite.periodicite == Periodicite::Semaine;
        parSemaine_ = enSemaines_ && periodicite.nbSemaines <= 1;
        const QScopedValueRollback known(contexte.evaluees, {});
        readWork();
        readDated();
        readTotals();
    }

    // Of a total that was typed, those of the week that the end of the month cuts.
    void takeLastWeek(double total)
    {
        const Periode semaine = semaineDu(jours_.fin);
        const double autres = total - somme(&Semaine::dues);
        if (!parSemaine_ || jours_.fin < jours_.debut || semaine.fin == jours_.fin ||
            autres <= NegligibleHours)
            return;
        const QScopedValueRollback known(contexte_.evaluees, {});
        const double faites = worked(semaine, PostesConnus::Aujourdhui).heures;
        if (faites <= 0)
            return;
        Semaine& derniere = weekOf(semaine);
        derniere.faites = std::min(faites, derniere.ici.pointees + autres);
    }

    double somme(double (Semaine::*valeur)() const, DayNumber depuis = PremierJour) const
    {
        double total = 0;
        for (const auto& [debut, semaine] : semaines_) {
            if (semaine.jours.fin >= depuis)
                total += (semaine.*valeur)();
        }
        return total;
    }

    // The hours beyond a week's contract are the last ones that he worked in it. The total of the
    // period may hold those that nobody entered as such; it can't give back what closed payslips
    // had paid beside theirs.
    HeuresParJour parSemaine(Jours jours, bool dansUnTotal = false) const
    {
        HeuresParJour heures;
        std::map<DayNumber, double> payees; // beside a total, by the month that paid them
        double tapees = dansUnTotal ? typedWithoutDates() : 0;
        for (const Semaine& semaine : std::views::values(semaines_)) {
            double siennes = dansUnTotal ? -rendues(semaine, payees) : semaine.sansDates();
            if (tapees > 0) {
                const double enPlus = std::clamp(apprisesTard(semaine), 0.0, tapees);
                tapees -= enPlus;
                siennes += enPlus;
            }
            if (siennes != 0)
                heures[dernierJourTravaille(contexte_, semaine.jours)] += siennes;
            for (const auto& [jour, siennes] : semaine.jourParJour)
                heures[jour] += siennes;
        }
        if (jours == Jours::DejaPayes)
            heures.erase(heures.lower_bound(jours_.debut), heures.end());
        return heures;
    }

    double rendues() const
    {
        double heures = 0;
        std::map<DayNumber, double> payees;
        for (const Semaine& semaine : std::views::values(semaines_))
            heures += rendues(semaine, payees);
        return heures;
    }

    Periode jours() const
    {
        Periode jours;
        for (const auto& [debut, semaine] : semaines_) {
            if (semaine.dues() > NegligibleHours)
                jours = {jours.debut != 0 ? jours.debut : debut, semaine.jours.fin};
        }
        return jours;
    }

    HeuresEnPlus::Semaine auDelaDuTiers() const
    {
        constexpr double negligible = 0.01;
        for (const Semaine& semaine : std::views::values(semaines_)) {
            const double heures = semaine.payees() + semaine.dues();
            if (semaine.dues() > NegligibleHours && heures > semaine.contrat / 3 + negligible)
                return {semaine.jours, heures, semaine.contrat};
        }
        return {};
    }

private:
    // Of those that were typed as such, the ones that no event has. The weeks of this payslip have
    // what earlier ones leave: their remark names what is missing.
    double typedWithoutDates() const
    {
        if (!complementaires_)
            return 0;
        double typed = complementaires_->VB_.ValeurCum_.Intermediaire;
        for (const Semaine& semaine : std::views::values(semaines_))
            typed -= semaine.ici.pointees + semaine.ici.autres;
        return typed;
    }

    // Of the hours that nobody entered as such, those of days that are paid: what was learnt of
    // these since. The month may have ended within a week whose other days he had off.
    double apprisesTard(const Semaine& semaine) const
    {
        if (semaine.jours.fin < jours_.debut)
            return semaine.sansDates();
        if (semaine.jours.debut >= jours_.debut || semaine.sansDates() <= NegligibleHours ||
            dernierJourTravaille(contexte_, semaine.jours) >= jours_.debut)
            return 0;
        return semaine.sansDates() - worked(semaine.jours, PostesConnus::QuandPayes).heures;
    }

    double rendues(const Semaine& semaine, std::map<DayNumber, double>& payees) const
    {
        const double enMoins = -semaine.sansDates();
        if (enMoins <= NegligibleHours || semaine.jours.fin >= jours_.debut)
            return 0;
        const DayNumber mois = DonneDebutDeMois(semaine.jours.fin);
        if (!payees.contains(mois)) {
            HistoriqueDePaie paie;
            const Periode jours{mois, DonneFinDeMois(mois)};
            paie.readEarlier(*contexte_.salarie, jours);
            payees[mois] = std::max(0.0, paie.cumul(complementaires_->VB_Numero, jours));
        }
        const double siennes = std::min(enMoins, payees[mois]);
        payees[mois] -= siennes;
        return siennes;
    }

    HeuresAuDela worked(Periode semaines, PostesConnus connus) const
    {
        return heuresNonPayees(contexte_, groupe_, semaines, connus).auDelaDuContrat;
    }

    // They were counted by the rule of the planning that was known then, maybe with other weeks.
    // The arrears of another contract settle what theirs would have changed.
    struct DejaPayees {
        double heures = 0;
        double auDela = 0; // of each week's tenth
    };
    DejaPayees payeesAvant(Periode semaines)
    {
        const DejaPayees convenues = payeesSelonLeContrat(semaines);
        const auto isLate = [&](const F_GHRSAL& e) { return !isPaidEvent(contexte_, e); };
        if (!attendSonRappel(*contexte_.fiche, semaines.fin) ||
            std::ranges::none_of(evenementsFinissant(contexte_.donnees->file<F_GHRSAL>(),
                                                     contexte_.salarie->SA_No_Salarie, semaines),
                                 isLate))
            return convenues;
        // These arrears wait: no payslip has paid more than it had by its own contract.
        const QScopedValueRollback planning(contexte_.planningPaye, true);
        const QScopedValueRollback contrat(contexte_.contratPaye, true);
        const DejaPayees alors = payeesSelonLeContrat(semaines);
        return alors.heures < convenues.heures ? alors : convenues;
    }
    DejaPayees payeesSelonLeContrat(Periode semaines)
    {
        const double seules = worked(semaines, PostesConnus::QuandPayes).heures;
        if (!aUnPlanningConvenu(contexte_, semaines) ||
            estRegleSelonLeConvenu(contexte_, semaines) || aUnAutreContrat(contexte_, semaines.fin))
            return {seules};
        const auto [alors, regles] = reglesAlors(contexte_);
        const Periode ensemble{periodeReglee(alors, regles, semaines.debut).jours.debut,
                               periodeReglee(alors, regles, semaines.fin).jours.fin};
        const HeuresAuDela alorsPayees =
            heuresNonPayees(contexte_, regles, ensemble, PostesConnus::QuandPayes).auDelaDuContrat;
        if (ensemble != semaines)
            return {std::min(seules, alorsPayees.heures)};
        DejaPayees payees{alorsPayees.heures};
        for (const auto& [jours, heures] : alorsPayees.semaines)
            payees.auDela += std::max(
                0.0, heures - dixiemeDe(jours, *periodeReglee(alors, regles, jours.fin).heuresSup));
        return payees;
    }

    double dixiemeDe(Periode jours, const F_PARFOR_GHR_PHS& heuresSup)
    {
        const auto heures = [&](Periode siens) {
            return heuresDuContrat(contexte_, heuresSup, siens);
        };
        return ArrondiDecimales(2, sansAvenant(contexte_, jours, heures) *
                                       partDeLaPeriode(contexte_, heuresSup, jours) / 10);
    }

    Semaine& weekOf(Periode jours)
    {
        Semaine& semaine = semaines_[jours.debut];
        if (semaine.jours.debut == 0) {
            // By the rule that it had: he may follow another planning since.
            const F_PARFOR_GHR_PHS& heuresSup =
                *periodeReglee(*contexte_.fiche, groupe_, jours.fin).heuresSup;
            semaine.jours = jours;
            semaine.contrat = heuresDuContrat(contexte_, heuresSup, jours) *
                              partDeLaPeriode(contexte_, heuresSup, jours);
            semaine.dixieme = dixiemeDe(jours, heuresSup);
            if (semaine.dixieme > 0 && semaine.dixieme < semaine.contrat / 10 - NegligibleHours) {
                semaine.desAvenants =
                    heuresEnPlusDesAvenants(contexte_, jours, PostesConnus::Aujourdhui);
                semaine.desAvenantsPayes =
                    heuresEnPlusDesAvenants(contexte_, jours, PostesConnus::QuandPayes);
            }
        }
        return semaine;
    }

    // A departure that is learnt late ends weeks that no payslip has counted.
    bool etaitFinie(Periode semaines) const
    {
        const F_RENSSAL& fiche = *contexte_.fiche;
        const std::optional<Periode> connu = sejourConnu(fiche);
        return std::min(semaines.fin, connu ? connu->fin : semaines.fin) <= dernierJourPaye(fiche);
    }

    // The weeks that end on the days of the payslip, and earlier ones of which more is known since.
    void readWork()
    {
        const std::vector<Periode> corrigees = periodesCorrigees(contexte_, groupe_);
        const bool isFurther = jours_.fin < jours_.debut;
        Periode siennes = periodeDesHeuresSup(*contexte_.fiche, groupe_,
                                              isFurther ? contexte_.finPeriode : jours_.fin);
        // Overtime may have been settled up to a later day, or wait since an earlier one.
        if (parSemaine_ && !isFurther)
            siennes.debut = premierLundiARegler(contexte_);
        if (aDesEvenements(contexte_.donnees->file<F_GHRSAL>(), contexte_.salarie->SA_No_Salarie,
                           siennes.debut)) {
            for (const auto& [jours, heures] : worked(siennes, PostesConnus::Aujourdhui).semaines)
                weekOf(jours).faites = heures;
            if (isFurther) { // another payslip has paid its days
                for (const auto& [jours, heures] :
                     worked(siennes, PostesConnus::QuandPayes).semaines)
                    weekOf(jours).avant = etaitFinie(jours) ? heures : 0;
            }
        }
        for (const Periode& corrigee : corrigees) {
            if (corrigee.fin >= siennes.debut)
                continue;
            const double faites = worked(corrigee, PostesConnus::Aujourdhui).heures;
            const DejaPayees avant = payeesAvant(corrigee);
            if (faites == 0 && avant.heures == 0)
                continue;
            Semaine& semaine = weekOf(corrigee);
            semaine.faites = faites;
            semaine.avant = avant.heures;
            semaine.avantAuDela = avant.auDela;
        }
    }

    // The weeks that have their tenth together.
    Periode semainesDu(DayNumber jour) const
    {
        return periodeReglee(*contexte_.fiche, groupe_, jour).jours;
    }

    // Those whose dates hold more than that are a total.
    std::vector<F_GHRSAL> dated(std::vector<F_GHRSAL> evenements) const
    {
        std::erase_if(evenements, [&](const F_GHRSAL& e) {
            return isCancelled(e) || e.EV_PeriodeDebut == 0 ||
                   !alimente(*contexte_.donnees, e, complementaires_->VB_Numero) ||
                   semainesDu(e.EV_PeriodeDebut) != semainesDu(e.EV_PeriodeFin);
        });
        return evenements;
    }

    void add(Semaine::Datees& datees, const F_GHRSAL& e, PostesConnus connus)
    {
        const std::vector<F_GHRSAL> alors =
            evenementsConnus(contexte_, {e.EV_PeriodeDebut, e.EV_PeriodeFin}, connus);
        (estDansLeTravailNote(*contexte_.donnees, alors, e) ? datees.pointees : datees.autres) +=
            valeurEvenement(e);
    }

    void readDated()
    {
        if (!enSemaines_)
            return;
        const auto fichier = contexte_.donnees->file<F_GHRSAL>();
        const int salarie = contexte_.salarie->SA_No_Salarie;
        const EvenementsPris pris(*contexte_.donnees, *contexte_.fiche, contexte_.finPeriode);
        for (const F_GHRSAL& e :
             dated(evenementsValides(fichier, salarie, premierJourAPayer(*contexte_.fiche)))) {
            if (!pris.estIci(e))
                continue;
            const Periode jours = semainesDu(e.EV_PeriodeDebut);
            const bool isKnown = semaines_.contains(jours.debut);
            Semaine& semaine = weekOf(jours);
            if (!isKnown && jours.fin < jours_.debut)
                semaine.faites = semaine.avant = payeesAvant(jours).heures;
            add(semaine.ici, e, PostesConnus::Aujourdhui);
            semaine.jourParJour[e.EV_PeriodeDebut] += valeurEvenement(e);
        }
        if (semaines_.empty())
            return;
        const Periode toutes{semaines_.begin()->first, semaines_.rbegin()->second.jours.fin};
        for (const F_GHRSAL& e : dated(evenementsDeLaPeriode(fichier, salarie, toutes))) {
            const auto semaine = semaines_.find(semainesDu(e.EV_PeriodeDebut).debut);
            if (semaine != semaines_.end() && pris.prise(e) == Prise::DejaPayee)
                add(semaine->second.dejaPayees, e, PostesConnus::Aujourdhui);
        }
    }

    // Totals that closed payslips paid may be the hours of these weeks.
    void readTotals()
    {
        const DayNumber dernierPaye =
            jours_.fin < jours_.debut ? contexte_.finPeriode : addDays(jours_.debut, -1);
        std::map<DayNumber, double> restes; // by the month that paid them
        for (auto& [debut, semaine] : semaines_) {
            const double manquent = semaine.sansDates();
            const DayNumber paye = std::min(semaine.jours.fin, dernierPaye);
            if (manquent <= NegligibleHours || debut > paye)
                continue;
            const DayNumber mois = DonneDebutDeMois(paye);
            if (!restes.contains(mois))
                restes[mois] = paidAsATotal({mois, std::min(DonneFinDeMois(mois), dernierPaye)});
            const double siennes = std::min(restes[mois], manquent);
            restes[mois] -= siennes;
            semaine.avant = semaine.pointeesPayees() + siennes;
        }
    }

    // What the payslips of these days paid beyond the weeks that were known then.
    double paidAsATotal(Periode mois)
    {
        HistoriqueDePaie paie;
        const Periode entier{mois.debut, DonneFinDeMois(mois.debut)};
        // It has paid what an amendment, learnt since, has in its salary: that was no total.
        if (contratDuJour(contexte_, mois.fin).heures != contratConvenu(contexte_, mois.fin).heures)
            return 0;
        paie.readEarlier(*contexte_.salarie, entier);
        const F_CUMSAL* passees = cumulNomme(contexte_, "HC_PASSEES");
        double reste = paie.cumul(complementaires_->VB_Numero, entier) -
                       (passees ? paie.cumul(passees->VB_Numero, entier) : 0);
        reste = avecLesHeuresReprises(reste, paie, entier,
                                      {Rubrique::HeuresCompl10, Rubrique::HeuresCompl25});
        if (reste <= 0)
            return 0;
        const DayNumber lundi = DonneLundiDeLaSemaine(mois.debut);
        const std::vector<F_GHRSAL> alors =
            evenementsValides(contexte_.donnees->file<F_GHRSAL>(), contexte_.salarie->SA_No_Salarie,
                              mois.debut, entier.fin);
        // It may then have paid hours that were learnt late, and no total.
        if (std::ranges::any_of(alors, [&](const F_GHRSAL& e) {
                return !isCancelled(e) && e.EV_PeriodeFin < lundi &&
                       (countsAsWork(contexte_, e) || estUneAbsence(*contexte_.donnees, e));
            }))
            return 0;
        const bool isReplanned = aUnPlanningConvenu(contexte_, entier);
        const QScopedValueRollback regles(groupe_,
                                          isReplanned ? reglesAlors(contexte_).groupe : groupe_);
        Day& payee = contexte_.fiche->FP_Salaire_.DateDeCloture;
        const QScopedValueRollback cloture(payee, isReplanned ? Day(entier.fin) : payee);
        std::map<DayNumber, Semaine> connues;
        const Periode derniere = semainesDu(mois.fin);
        const DayNumber fin = derniere.fin == mois.fin ? mois.fin : addDays(derniere.debut, -1);
        for (const auto& [jours, heures] :
             heuresNonPayeesAu(contexte_, groupe_, {semainesDu(mois.debut).debut, fin}, entier.fin)
                 .auDelaDuContrat.semaines)
            connues[jours.debut].avant = heures;
        for (const F_GHRSAL& e : dated(alors)) {
            if (e.EV_PeriodeDebut >= mois.debut)
                add(connues[semainesDu(e.EV_PeriodeDebut).debut].dejaPayees, e,
                    PostesConnus::QuandPayes);
        }
        for (const auto& [debut, semaine] : connues)
            reste -= semaine.payees();
        return std::max(0.0, reste);
    }

    ContexteEvaluation& contexte_;
    const Periode jours_;
    const F_CUMSAL* const complementaires_;
    ParametresHeuresSup groupe_;
    bool enSemaines_ = false;
    bool parSemaine_ = false; // each by itself
    std::map<DayNumber, Semaine> semaines_;
};

} // namespace

HeuresEnPlus heuresEnPlus(ContexteEvaluation& contexte)
{
    const Semaines semaines(contexte);
    const double dues = semaines.somme(&Semaine::dues);
    double sansDates = semaines.somme(&Semaine::sansDates);
    // A total that was entered with the dates of its month may be theirs.
    const F_CUMSAL* complementaires = cumulNomme(contexte, "H_COMPL");
    if (sansDates > 0 && complementaires)
        sansDates -=
            std::clamp(complementaires->VB_.ValeurEvt - (dues - sansDates), 0.0, sansDates);
    return {ArrondiDecimales(2, dues),
            ArrondiDecimales(2, semaines.somme(&Semaine::auDelaDuDixieme)),
            ArrondiDecimales(2, sansDates), semaines.jours(), semaines.auDelaDuTiers()};
}

HeuresParJour semainesEnPlus(ContexteEvaluation& contexte, Jours jours)
{
    return Semaines(contexte).parSemaine(jours);
}

namespace {

// The hours of the period then hold those that nobody entered as extra ones.
bool sontDansUnTotal(const ContexteEvaluation& contexte)
{
    const F_CUMSAL* periode = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    return contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire && periode &&
           periode->VB_.ElementCum.isTyped() && !estRepris(periode->VB_.ElementCum);
}

} // namespace

HeuresParJour semainesPayeesEnPlus(ContexteEvaluation& contexte, Jours jours)
{
    return Semaines(contexte).parSemaine(jours, sontDansUnTotal(contexte));
}

namespace {

// On some of the days of his payslip, or he was in the week that it begins with or in others of
// which more is known since.
bool estOuEtaitATempsPartiel(ContexteEvaluation& contexte)
{
    if (estATempsPartiel(contexte, horaireATempsPartiel(contexte)))
        return true;
    const DayNumber debut = joursDuBulletin(contexte).debut;
    if (debut == 0 || !aDesEvenements(contexte.donnees->file<F_GHRSAL>(),
                                      contexte.salarie->SA_No_Salarie, PremierJour))
        return false;
    const auto wasPartTime = [&](const Periode& semaine) {
        return estATempsPartiel(contexte, contratConvenu(contexte, semaine.debut).heures);
    };
    return wasPartTime(semaineDu(debut)) ||
           std::ranges::any_of(
               periodesCorrigees(contexte, parametresHeuresSup(*contexte.donnees, *contexte.fiche)),
               wasPartTime);
}

} // namespace

double heuresAuDelaDuContrat(ContexteEvaluation& contexte)
{
    if (estIntermittent(*contexte.fiche) || !estOuEtaitATempsPartiel(contexte))
        return 0;
    return sontDansUnTotal(contexte) ? ArrondiDecimales(2, -Semaines(contexte).rendues())
                                     : heuresEnPlus(contexte).sansDates;
}

namespace {

double withinTheTenths(ContexteEvaluation& contexte, const F_CUMSAL& complementaires)
{
    const double total = complementaires.VB_.ValeurCum_.Intermediaire;
    Semaines semaines(contexte);
    semaines.takeLastWeek(total);
    const auto auDixieme = [&](DayNumber depuis) {
        return semaines.somme(&Semaine::dues, depuis) -
               semaines.somme(&Semaine::auDelaDuDixieme, depuis);
    };
    const double connues = auDixieme(PremierJour);
    const double autres = total - semaines.somme(&Semaine::dues);
    // Below 0 when weeks have fewer since, of which all may have been beyond their tenth.
    if (std::abs(autres) <= NegligibleHours)
        return ArrondiDecimales(2, connues);
    if (autres < 0)
        return ArrondiDecimales(2, std::min(connues, total));
    const double duMois = horaireSansAvenant(contexte, horaireATempsPartiel(contexte)) / 10 -
                          auDixieme(DonneDebutDeMois(contexte.debutPeriode)) -
                          complementaires.VB_.ValeurCum_.Mois;
    return ArrondiDecimales(2, connues + std::clamp(duMois, 0.0, autres));
}

} // namespace

double heuresAuDixiemeDesSemaines(ContexteEvaluation& contexte)
{
    const F_CUMSAL* complementaires = cumulNomme(contexte, "H_COMPL");
    if (!complementaires)
        return 0;
    const auto compute = [&] { return std::optional(withinTheTenths(contexte, *complementaires)); };
    const double total = complementaires->VB_.ValeurCum_.Intermediaire;
    // Nobody has any, unless earlier weeks give back as many as this payslip pays. A total of the
    // period and an intermittent contract have none to give back.
    if (total == 0 && (complementaires->VB_.ElementCum.isTyped() || sontDansUnTotal(contexte) ||
                       estIntermittent(*contexte.fiche) || !estOuEtaitATempsPartiel(contexte)))
        return 0;
    return contexte.garderResultats() // both lines ask
               ? contexte.donnees->cache.value(QString("extra hours %1").arg(total), compute)
               : *compute();
}

} // namespace ravo
