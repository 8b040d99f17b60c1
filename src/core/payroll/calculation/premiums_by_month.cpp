#include "core/payroll/calculation/premiums_by_month.h"

#include "core/payroll/calculation/month_away.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/calculation/worked_sundays.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/hourly_stays.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>

namespace ravo {
namespace {

// What these days had, as far as it was known then.
using Compte = std::function<double(ContexteEvaluation&, Periode, PostesConnus)>;

double majorations(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    const double heures = heuresDesDimanchesEtNuits(contexte, jours, connus);
    return heures == 0 ? 0 : heures * tauxHoraireDu(contexte, jours.debut);
}

// Absences take hours of it, and leave takes days.
double salairePris(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    double heures = 0, conges = 0;
    for (const AbsenceDuJour& absence : std::views::values(
             absencesParJour(contexte, evenementsConnus(contexte, jours, connus), jours, connus)))
        heures += absence.heures;
    for (const F_GHRSAL& conge : congesDuMois(contexte, jours, connus))
        conges += valeurEvenement(conge);
    if (conges != 0)
        conges *= salaireDuMois(contratConvenu(contexte, jours.debut)) /
                  valueOrZero(contexte, "JOURSMOIS");
    return -conges - (heures == 0 ? 0 : heures * prixDeLHeure(contexte, jours.debut));
}

double parMois(ContexteEvaluation& contexte, Periode jours, PostesConnus connus,
               const Compte& compte)
{
    double total = 0;
    for (DayNumber debut = jours.debut; debut <= jours.fin;) {
        const Periode siens{debut, std::min(jours.fin, DonneFinDeMois(debut))};
        total += compte(contexte, siens, connus);
        debut = addDays(siens.fin, 1);
    }
    return total;
}

// As the payslips up to that day have settled it.
double regleAu(ContexteEvaluation& contexte, DayNumber dernier, Periode jours, const Compte& compte)
{
    F_RENSSAL alors = *contexte.fiche;
    reviensAvant(alors, addDays(dernier, 1));
    const QScopedValueRollback known(contexte.fiche, &alors);
    const QScopedValueRollback learnt(contexte.donnees->cache.joursApprisTard, {});
    return parMois(contexte, jours, PostesConnus::QuandPayes, compte);
}

// One that he works, on average; 0 without any.
double heuresDUnDimanche(ContexteEvaluation& contexte, Periode jours)
{
    double heures = 0;
    int nombre = 0;
    for (DayNumber jour = DonneDimancheDeLaSemaine(jours.debut); jour <= jours.fin;
         jour = addDays(jour, DaysInAWeek)) {
        const double siennes =
            heuresDesDimanchesEtNuits(contexte, {jour, jour}, PostesConnus::CommePrevu);
        heures += siennes;
        nombre += siennes > 0;
    }
    return nombre == 0 ? 0 : heures / nombre;
}

// Teams that take turns have as many Sundays and nights in four weeks, though one of four Sundays
// may be a public holiday. But longer ones, or shorter ones, are others.
bool changeDeMajorations(ContexteEvaluation& contexte, DayNumber planning)
{
    constexpr int days = 4 * DaysInAWeek;
    constexpr double aSunday = 0.3;
    const Periode avant{addDays(planning, -days), addDays(planning, -1)};
    const Periode depuis{planning, addDays(planning, days - 1)};
    const auto differ = [](double a, double b) {
        return std::abs(a - b) > aSunday * std::max(a, b);
    };
    const auto heures = [&](Periode jours) {
        return heuresDesDimanchesEtNuits(contexte, jours, PostesConnus::CommePrevu);
    };
    constexpr double aMinute = 0.001; // of a day's
    const double dimanche = heuresDUnDimanche(contexte, avant);
    return differ(heures(avant), heures(depuis)) ||
           std::abs(dimanche - heuresDUnDimanche(contexte, depuis)) > aMinute * dimanche ||
           differ(plannedSundayPay(contexte, avant), plannedSundayPay(contexte, depuis));
}

// The first day of his leave, or of what he leaves untaken.
DayNumber jourDesConges(ContexteEvaluation& contexte)
{
    const std::vector<F_GHRSAL> conges = congesAPayer(contexte);
    if (!conges.empty())
        return std::ranges::min(conges, {}, &F_GHRSAL::EV_PeriodeDebut).EV_PeriodeDebut;
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    return depart != 0 ? std::min(depart, contexte.finPeriode) : contexte.finPeriode;
}

// As the plan counts them: that of an older company has all three.
Periode moisDAvantSesConges(ContexteEvaluation& contexte)
{
    const auto debut = ConvertitNombreEnDate(valueOrZero(contexte, "CP_MAJ_DEB"));
    return {debut.value_or(0), addDays(moisApresSonTravail(contexte), -1)};
}

Periode joursEntre(ContexteEvaluation& contexte, const char* debut, const char* fin)
{
    const auto jourDe = [&](const char* date) {
        return ConvertitNombreEnDate(valueOrZero(contexte, date)).value_or(0);
    };
    return {jourDe(debut), jourDe(fin)};
}

// The year whose commissions tell those of a day of leave.
Periode anneeDesVentes(ContexteEvaluation& contexte)
{
    return joursEntre(contexte, "CP_VEN_DEB", "CP_VEN_FIN");
}

// The first days that were learnt late: those before some months that their payslips settled, and
// those of these months that later ones do.
struct ApprisTard {
    DayNumber avant, dedans;
    bool redit = false; // the former had another planning for a while, which was settled there too
};

// Another planning was told after the payslips of its first days.
void ajouteLesReplanifies(ContexteEvaluation& contexte, Periode mois, ApprisTard& appris)
{
    for (const F_GHRCAL& semaine :
         semainesSaisies(contexte, TypeCalendrier::PlanningSalarie, contexte.salarie->SA_No_Salarie,
                         {PremierJour, mois.fin})) {
        const auto& critere = semaine.CL_Critere_;
        const DayNumber convenu = critere.ConvenuDepuis;
        const DayNumber clos = critere.FinDuPlanning; // when it was told
        if (convenu == 0)
            continue;
        if (semaine.CL_PeriodeFin >= mois.debut) {
            if (clos >= mois.fin)
                appris.dedans = std::min(appris.dedans, std::max(convenu, mois.debut));
            continue;
        }
        const int apres = critere.RegleAutrement;
        const bool redit =
            apres != 0 &&
            contient(mois, AjouteMois(DonneDebutDeMois(semaine.CL_PeriodeFin), apres));
        if (redit || contient(mois, addDays(clos, 1)))
            appris.avant = std::min(appris.avant, convenu);
        appris.redit |= redit;
    }
}

double ecartDesMois(ContexteEvaluation& contexte, Periode mois, const Compte& compte)
{
    const DayNumber apres = addDays(mois.fin, 1);
    ApprisTard appris{mois.debut, apres};
    ajouteLesReplanifies(contexte, mois, appris);
    auto& [avant, dedans, redit] = appris;
    for (const F_GHRSAL& e :
         evenementsValides(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                           mois.debut, contexte.finPeriode)) {
        const Periode siens = joursComptes(e);
        if (siens.debut == 0 || isCancelled(e))
            continue;
        if (e.EV_DateValidite < apres)
            avant = std::min(avant, siens.debut);
        else if (siens.fin >= mois.debut)
            dedans = std::min(dedans, std::max(siens.debut, mois.debut));
    }
    avant = std::max(avant, premierJourRegleIci(*contexte.fiche));
    double ecart = 0;
    if (dedans < apres) {
        const Periode jours{dedans, mois.fin};
        ecart += parMois(contexte, jours, PostesConnus::Aujourdhui, compte) -
                 regleAu(contexte, mois.fin, jours, compte);
    }
    if (avant < mois.debut) {
        const Periode jours{avant, addDays(mois.debut, -1)};
        // Whoever is told his planning again had it on the first payslips.
        ecart -= regleAu(contexte, mois.fin, jours, compte) -
                 (redit ? parMois(contexte, jours, PostesConnus::Aujourdhui, compte)
                        : regleAu(contexte, jours.fin, jours, compte));
    }
    return ecart;
}

double garde(ContexteEvaluation& contexte, const char* name, Periode mois, const Compte& compte)
{
    const auto compute = [&] { return std::optional(ecartDesMois(contexte, mois, compte)); };
    return contexte.garderResultats() ? contexte.donnees->cache.value(name, compute) : *compute();
}

} // namespace

// Months of another planning had other Sundays and nights than he would have had (article
// L3141-24).
DayNumber debutDesMajorations(ContexteEvaluation& contexte)
{
    constexpr int monthsBefore = 3;
    const DayNumber apres = moisApresSonTravail(contexte);
    const DayNumber premier =
        std::max(AjouteMois(apres, -monthsBefore), debutDuContrat(*contexte.fiche));
    const DayNumber planning = debutDuPlanning(contexte, premier, jourDesConges(contexte));
    return planning <= premier || !changeDeMajorations(contexte, planning)
               ? premier
               : std::min(apres, addDays(DonneFinDeMois(addDays(planning, -1)), 1));
}

double majorationsDAutresMois(ContexteEvaluation& contexte)
{
    return garde(contexte, "premiums of other months", moisDAvantSesConges(contexte), majorations);
}

double salaireDAutresMois(ContexteEvaluation& contexte)
{
    return garde(contexte, "absences of other months", moisDAvantSesConges(contexte), salairePris);
}

double salaireDesVentesDAutresMois(ContexteEvaluation& contexte)
{
    const Periode annee = anneeDesVentes(contexte);
    // Who is paid by the hour has no hours on them.
    return annee.fin < annee.debut || contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire
               ? 0
               : garde(contexte, "absences of a year's sales", annee, salairePris);
}

double horaireDeCesMois(ContexteEvaluation& contexte)
{
    if (valueOrZero(contexte, "CP_MAJ_DIM") == 0 && valueOrZero(contexte, "CP_MAJ_FOR") == 0)
        return 0;
    const Periode jours = moisDAvantSesConges(contexte);
    double heures = 0;
    int mois = 0;
    for (DayNumber fin = DonneFinDeMois(jours.debut); fin <= jours.fin;
         fin = DonneFinDeMois(addDays(fin, 1)), ++mois)
        heures += contratDuJour(contexte, fin).heures;
    return mois == 0 ? 0 : heures / mois;
}

double salaireDesVentes(ContexteEvaluation& contexte, Ventes lesquelles)
{
    const bool auDepart = lesquelles == Ventes::AvantSonDepart;
    if (valueOrZero(contexte, auDepart ? "CP_VEN_DPA" : "CP_VEN_PAY") == 0)
        return 0;
    const Periode jours =
        auDepart ? joursEntre(contexte, "CP_VEN_DDE", "CP_VEILLE") : anneeDesVentes(contexte);
    double salaires = valueOrZero(contexte, auDepart ? "CP_VEN_DME" : "CP_VEN_MEN");
    double mois = valueOrZero(contexte, auDepart ? "CP_VEN_DNB" : "CP_VEN_NB");
    if (moisRepris(*contexte.fiche, jours) > 0) {
        HistoriqueDePaie paie;
        paie.readEarlier(*contexte.salarie, jours);
        for (const BulletinPaye& bulletin : paie.bulletins()) {
            const F_HAFF& siens = bulletin.affectation;
            const LignePayee* base = bulletin.ligne(Rubrique::SalaireDeBase);
            // He came in the middle of his first month.
            if (!isRepris(siens) || !base ||
                contexte.fiche->FP_Societe_.DateDEmbauche > DonneDebutDeMois(siens.HA_Date))
                continue;
            salaires += base->colonne(int(Element::MontantSalarial));
            mois += moisRepris(*contexte.fiche, {siens.HA_DebutPaiement, siens.HA_Date});
        }
    }
    return mois == 0 ? 0 : salaires / mois;
}

} // namespace ravo
