#include "core/payroll/events/leave_prices.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/leave_without_work.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <map>

namespace ravo {
namespace {

constexpr double negligible = 0.005;

// How many of its days are over by then: those off before the next one that he would have worked
// are.
double joursJusquAu(ContexteEvaluation& contexte, const F_GHRSAL& conge, DayNumber fin)
{
    const double nombre = std::abs(valeurEvenement(conge));
    if (fin < conge.EV_PeriodeDebut || fin >= conge.EV_PeriodeFin)
        return fin < conge.EV_PeriodeDebut ? 0 : nombre;
    F_GHRSAL passe = conge;
    passe.EV_PeriodeFin = fin;
    const int apres =
        joursOuvrablesDuConge(contexte, conge) - joursOuvrablesDuConge(contexte, passe);
    return std::max(0.0, nombre - apres);
}

// At the salary of their time.
double ecartDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge, DayNumber limite,
                    double salaire)
{
    const Periode jours{conge.EV_PeriodeDebut, conge.EV_PeriodeFin};
    double ecart = 0, avant = 0;
    for (DayNumber debut = jours.debut; debut <= jours.fin && debut < limite;) {
        const ContratDuJour alors = contratConvenu(contexte, debut);
        const DayNumber fin =
            std::min(jours.fin, std::clamp(alors.jours.fin, debut, DonneFinDeMois(debut)));
        const double jusquAlors = joursJusquAu(contexte, conge, fin);
        ecart += (jusquAlors - avant) * (salaireDuMois(alors) - salaire);
        avant = jusquAlors;
        debut = addDays(fin, 1);
    }
    return valeurEvenement(conge) < 0 ? -ecart : ecart;
}

std::vector<F_GHRSAL> congesDuBulletin(ContexteEvaluation& contexte)
{
    return absencesPassees(contexte, addDays(contexte.finPeriode, 1), estUnConge);
}

double ecartDesConges(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& conges)
{
    if (conges.empty())
        return 0;
    const bool change = changeDeContrat(contexte, joursDuBulletin(contexte));
    const DayNumber limite = change ? addDays(contexte.finPeriode, 1)
                                    : premierJourDeCePrix(contexte, contexte.debutPeriode);
    const auto cumul = [&](int numero) { return CALCCST_LitValeurCumul(contexte, numero); };
    const double salaire = salaireDuMois(change ? ContratDuJour{{},
                                                                cumul(Cumul::HoraireContrat),
                                                                cumul(Cumul::SalaireMensuel),
                                                                cumul(Cumul::SalaireHoraire)}
                                                : contratDuJour(contexte, contexte.finPeriode));
    double ecart = 0;
    for (const F_GHRSAL& conge : conges)
        ecart += ecartDuConge(contexte, conge, limite, salaire);
    return ecart;
}

// What a day costs on a payslip that takes so many, whose salary differs by that in all.
double prixDesConges(ContexteEvaluation& contexte, double ecart, double jours)
{
    const F_CST* duSalaire = contexte.donnees->BSEL_D_LitConstante("CP_RET_ECA");
    const double tous = CALCCST_LitValeurCumul(contexte, Cumul::CongesPris);
    const auto selonLesContrats = contexte.selonLesContrats;
    const QScopedValueRollback known(contexte.evaluees, {});
    const QScopedValueRollback<decltype(contexte.selonLesContrats)> alone(
        contexte.selonLesContrats, [&](const F_CST& constante) {
            return &constante == duSalaire ? std::optional(ecart)
                   : selonLesContrats      ? selonLesContrats(constante)
                                           : std::nullopt;
        });
    CALCCST_EcritValeurCumul(contexte, Cumul::CongesPris, jours);
    const double prix =
        CALCCST_CalculUneConstante(contexte, operandeDeRubrique(*contexte.rubrique, Element::Base));
    CALCCST_EcritValeurCumul(contexte, Cumul::CongesPris, tous);
    return prix;
}

// The days of one month that a payslip takes, and the part of them in its leave.
struct CongesDuMois {
    double jours = 0;
    std::vector<F_GHRSAL> conges;
};

std::map<DayNumber, CongesDuMois> parMois(ContexteEvaluation& contexte,
                                          const std::vector<F_GHRSAL>& conges)
{
    const DayNumber ouvert = DonneDebutDeMois(joursDuBulletin(contexte).debut);
    std::map<DayNumber, CongesDuMois> mois;
    for (const F_GHRSAL& conge : conges) {
        double avant = 0;
        for (DayNumber debut = conge.EV_PeriodeDebut; debut <= conge.EV_PeriodeFin;) {
            const DayNumber premier = std::min(DonneDebutDeMois(debut), ouvert);
            F_GHRSAL sien = conge;
            sien.EV_PeriodeDebut = debut;
            if (premier < ouvert)
                sien.EV_PeriodeFin = std::min(conge.EV_PeriodeFin.get(), DonneFinDeMois(debut));
            const double jusquAlors = joursJusquAu(contexte, conge, sien.EV_PeriodeFin);
            sien.EV_Valeur = jusquAlors - avant;
            avant = jusquAlors;
            debut = addDays(sien.EV_PeriodeFin, 1);
            if (std::abs(sien.EV_Valeur) < negligible)
                continue;
            mois[premier].jours += sien.EV_Valeur;
            mois[premier].conges.push_back(sien);
        }
    }
    return mois;
}

// What so many days cost, the first ones that the payslip takes, if all of them were of the month
// that is being priced.
double indemnite(ContexteEvaluation& contexte, double jours, double ecartParJour)
{
    return jours < negligible ? 0 : jours * prixDesConges(contexte, jours * ecartParJour, jours);
}

} // namespace

double joursDuMois(ContexteEvaluation& contexte, const F_GHRSAL& conge, Periode mois)
{
    const double jours = joursJusquAu(contexte, conge, mois.fin) -
                         joursJusquAu(contexte, conge, addDays(mois.debut, -1));
    return std::copysign(jours, valeurEvenement(conge));
}

PrixParMois prixDesCongesParMois(ContexteEvaluation& contexte, double jours)
{
    if (jours < negligible)
        return {};
    const std::vector<F_GHRSAL> conges = congesDuBulletin(contexte);
    if (std::ranges::any_of(conges, [](const F_GHRSAL& e) { return valeurEvenement(e) < 0; }))
        return {};
    const std::map<DayNumber, CongesDuMois> mois = parMois(contexte, conges);
    double dates = 0;
    for (const auto& each : mois)
        dates += each.second.jours;
    const bool isLate =
        !mois.empty() && mois.begin()->first < DonneDebutDeMois(joursDuBulletin(contexte).debut);
    if (!isLate || (mois.size() == 1 && !soldeSonDepart(contexte)) ||
        std::abs(dates - jours) > negligible) // somebody typed some
        return {};
    const DayNumber annee = debutAnneeConges(contexte, contexte.finPeriode);
    const DayNumber ouvert = DonneDebutDeMois(joursDuBulletin(contexte).debut);
    const double retires = valueOrZero(contexte, "CP_RETIRE") / jours;
    PrixParMois prix;
    double avant = 0; // the first ones are those that were left of the years before
    double brut = 0;
    for (const auto& [premier, siens] : mois) {
        const double ecart = ecartDesConges(contexte, siens.conges) / siens.jours;
        const QScopedValueRollback month(contexte.moisDesConges,
                                         std::optional(ContexteEvaluation::MoisDesConges{
                                             premier < ouvert ? premier : DayNumber(0), brut}));
        const double due =
            indemnite(contexte, avant + siens.jours, ecart) - indemnite(contexte, avant, ecart);
        prix[premier] = {siens.jours, due / siens.jours};
        avant += siens.jours;
        if (premier >= annee)
            brut += due - retires * siens.jours * valueOrZero(contexte, "CP_RET_JR");
    }
    return prix;
}

std::optional<double> prixPaye(ContexteEvaluation& contexte, Periode mois)
{
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, mois);
    const auto sum = [&](Element element) {
        return paie.rubrique(contexte.rubrique->RU_Rubrique, int(element), mois);
    };
    const double jours = sum(Element::Nombre);
    return jours > 0 ? std::optional(sum(Element::MontantSalarial) / jours) : std::nullopt;
}

double ecartDesConges(ContexteEvaluation& contexte)
{
    const std::vector<F_GHRSAL> conges = congesDuBulletin(contexte);
    const DayNumber debut = joursDuBulletin(contexte).debut;
    std::vector<F_GHRSAL> siens, passes;
    for (F_GHRSAL conge : conges) {
        if (conge.EV_PeriodeDebut < debut) {
            const DayNumber fin = std::min(conge.EV_PeriodeFin.get(), addDays(debut, -1));
            const double avant = joursJusquAu(contexte, conge, fin);
            F_GHRSAL& passe = passes.emplace_back(conge);
            passe.EV_PeriodeFin = fin;
            passe.EV_Valeur = std::copysign(avant, valeurEvenement(conge));
            conge.EV_Valeur = valeurEvenement(conge) - passe.EV_Valeur;
            conge.EV_PeriodeDebut = debut;
        }
        if (conge.EV_PeriodeFin >= debut)
            siens.push_back(conge);
    }
    const std::optional<double> ecart = ecartSansTravail(contexte, siens);
    return ecart ? *ecart + ecartDesConges(contexte, passes) : ecartDesConges(contexte, conges);
}

double salaireDesCongesDeplaces(ContexteEvaluation& contexte)
{
    const bool isMoved = joursApprisTard(contexte).debut != 0 &&
                         CALCCST_LitValeurCumul(contexte, Cumul::CongesPris) == 0 &&
                         !heuresTapees(contexte);
    const double jours = isMoved ? valueOrZero(contexte, "JOURSMOIS") : 0;
    return jours > 0 ? ecartDesConges(contexte) / jours : 0;
}

double ecartDesCongesRendus(ContexteEvaluation& contexte, double jours, double prix)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    const bool isMoved = jours == 0 && joursApprisTard(contexte).debut != 0;
    if ((jours == 0 && !isMoved) || (depart != 0 && depart <= contexte.finPeriode))
        return 0;
    double pris = 0, rendus = 0, payes = 0;
    const std::vector<F_GHRSAL> tous = congesDuBulletin(contexte);
    // Days may be given back and taken again, when a leave is corrected more than once.
    const auto restent = [&](const F_GHRSAL& conge) {
        double jours = 0;
        for (const F_GHRSAL& e : tous) {
            if (e.EV_PeriodeDebut <= conge.EV_PeriodeFin &&
                e.EV_PeriodeFin >= conge.EV_PeriodeDebut)
                jours += valeurEvenement(e);
        }
        return jours >= 0;
    };
    std::vector<F_GHRSAL> conges = tous;
    const auto siens = std::ranges::stable_partition(conges, restent);
    const std::vector<F_GHRSAL> donnes(siens.begin(), siens.end());
    conges.erase(siens.begin(), siens.end());
    for (const F_GHRSAL& conge : conges)
        pris += valeurEvenement(conge);
    if (pris < negligible || donnes.empty())
        return 0;
    for (const F_GHRSAL& conge : donnes) {
        const double valeur = valeurEvenement(conge);
        const auto paye = prixPaye(contexte, {DonneDebutDeMois(conge.EV_PeriodeDebut),
                                              DonneFinDeMois(conge.EV_PeriodeDebut)});
        if (!paye)
            return 0;
        rendus -= valeur;
        payes -= valeur * *paye;
    }
    if (std::abs(pris - rendus - jours) > negligible) // somebody typed them
        return 0;
    const QScopedValueRollback<decltype(contexte.congesAPart)> alone(contexte.congesAPart, &conges);
    return pris * prixDesConges(contexte, ecartDesConges(contexte, conges), pris) - payes -
           jours * prix;
}

bool soldeSonDepart(ContexteEvaluation& contexte)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    return depart != 0 && depart <= contexte.finPeriode && valueOrZero(contexte, "CP_DEP_VU") == 0;
}

DayNumber moisDesCongesPrisAvant(ContexteEvaluation& contexte)
{
    if (contexte.moisDesConges)
        return contexte.moisDesConges->premier;
    DayNumber dernier = 0;
    for (const F_GHRSAL& conge : congesDuBulletin(contexte)) {
        if (valeurEvenement(conge) > 0)
            dernier = std::max(dernier, conge.EV_PeriodeFin.get());
    }
    const DayNumber mois = dernier == 0 ? DayNumber(0) : DonneDebutDeMois(dernier);
    return mois < DonneDebutDeMois(joursDuBulletin(contexte).debut) ? mois : DayNumber(0);
}

DayNumber moisDesCongesAppris(ContexteEvaluation& contexte)
{
    // What he leaves untaken has its last months.
    return !contexte.moisDesConges && soldeSonDepart(contexte) ? DayNumber(0)
                                                               : moisDesCongesPrisAvant(contexte);
}

} // namespace ravo
