#include "core/payroll/employees/working_time.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/employees/salary_values.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <cmath>

namespace ravo {
namespace {

constexpr double negligible = 0.01;
// Four days of eight hours. Records that have fewer and say full time had their hours changed
// since, unless their establishment has no more.
constexpr double petitTempsPlein = 32 * 52 / 12.0;

enum Exercice : Byte { TempsPlein, TempsPartiel };

double horaireCollectif(ContexteEvaluation& contexte, const F_RENSSAL& fiche)
{
    constexpr double longestWeek = 60; // which somebody may have typed in place of a month
    const F_ETA* site = contexte.donnees->etablissement(fiche.FP_Etab_.Code);
    const double sien = site ? CALCCST_CalculUneConstante(contexte, site->ET_HeureCollectif) : 0;
    const double heures = sien != 0 ? sien : valueOrZero(contexte, "HORAISOC");
    return heures > longestWeek ? std::min(heures, Loi::heuresParMois) : Loi::heuresParMois;
}

// How he works or worked while his contract had these hours.
Byte exerciceAvec(ContexteEvaluation& contexte, double heures)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const auto sontCelles = [&](const Operand& horaire) {
        return std::abs(CALCCST_CalculUneConstante(contexte, horaire) - heures) < negligible;
    };
    const F_CUMSAL* actuel = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HoraireContrat);
    if (!actuel || sontCelles(actuel->VB_.ElementCum))
        return fiche.FP_ModaliteDExerciceDuTravail;
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    for (DayNumber date = DateSansFin - 1; date > embauche; date = addDays(date, -1)) {
        date = HST_ChercheALaDate(contexte.fichiers, TypeHistorique::Salaire, fiche, date);
        if (date <= embauche)
            break;
        const RecordFile historique = HST_OuvreHistoriqueSalarie(
            contexte.fichiers, TypeHistorique::Salaire, fiche.SA_Matricule);
        const F_HST_SALAIRE& avant = historique.as<F_HST_SALAIRE>();
        if (sontCelles(avant.AR_HoraireBase))
            return avant.AR_ModaliteDExerciceDuTravail;
    }
    return fiche.FP_ModaliteDExerciceDuTravail;
}

} // namespace

bool estATempsPartiel(ContexteEvaluation& contexte, const F_RENSSAL& alors, double heures)
{
    if (!estSousLesHeuresLegales(heures))
        return false;
    const Byte exercice = alors.FP_ModaliteDExerciceDuTravail;
    const double collectif = horaireCollectif(contexte, alors);
    const double plein = exercice == TempsPlein ? std::min(collectif, petitTempsPlein) : collectif;
    return exercice == TempsPartiel || heures < plein - negligible;
}

bool estATempsPartiel(ContexteEvaluation& contexte, double heures)
{
    if (!estSousLesHeuresLegales(heures))
        return false;
    const auto compute = [&]() -> std::optional<double> {
        F_RENSSAL alors = *contexte.fiche;
        alors.FP_ModaliteDExerciceDuTravail = exerciceAvec(contexte, heures);
        return estATempsPartiel(contexte, alors, heures);
    };
    return (contexte.garderResultats()
                ? contexte.donnees->cache.value(QString("part time %1").arg(heures), compute)
                : *compute()) != 0;
}

double heuresDuTempsPlein(ContexteEvaluation& contexte, double heures)
{
    const double legales = valueOrZero(contexte, "H_LEGALES");
    if (!estSousLesHeuresLegales(heures))
        return legales;
    if (!estATempsPartiel(contexte, heures))
        return heures;
    const double collectif = horaireCollectif(contexte, *contexte.fiche);
    return estSousLesHeuresLegales(collectif) ? collectif : legales;
}

double moyenneSelonSesHistoriques(
    ContexteEvaluation& contexte, Periode jours, EnsembleHistoriques types,
    const std::function<double(const F_RENSSAL& alors, const ValeursSalaire& valeurs)>& valeur)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const ValeursSalaire actuelles =
        readValeursDuContrat(*contexte.cumuls, fiche.FP_Salaire_.Type).salaire;
    double somme = 0, mois = 0;
    for (DayNumber fin = jours.fin; fin >= jours.debut;) {
        // A record has the last day of the former values, or the first of a month for all its days.
        const DayNumber veille = fin == DonneDebutDeMois(fin) ? fin : addDays(fin, -1);
        F_RENSSAL alors = fiche;
        ValeursSalaire valeurs = actuelles;
        HST_RestaureALaDate(contexte.fichiers, alors, veille, types, &valeurs);
        DayNumber change = 0;
        for (int type = 0; type <= TypeHistorique::BTP; ++type) {
            if (types[type])
                change = std::max(change, HST_ChercheALaDate(contexte.fichiers, type, fiche, veille,
                                                             jours.debut));
        }
        const DayNumber debut = change <= jours.debut                ? jours.debut
                                : change == DonneDebutDeMois(change) ? change
                                                                     : addDays(change, 1);
        const double siens = moisDe({{debut, fin}});
        somme += siens * valeur(alors, valeurs);
        mois += siens;
        fin = addDays(debut, -1);
    }
    return mois > 0 ? somme / mois : valeur(fiche, actuelles);
}

double partDuTempsPlein(ContexteEvaluation& contexte, Periode jours)
{
    double part = 1; // hours that nobody noted are those that follow
    return moyenneSelonSesHistoriques(
        contexte, jours, EnsembleHistoriques().set(TypeHistorique::Salaire),
        [&](const F_RENSSAL& alors, const ValeursSalaire& valeurs) {
            const double heures = CALCCST_CalculUneConstante(contexte, valeurs.HoraireBase);
            if (heures > 0)
                part = estATempsPartiel(contexte, alors, heures)
                           ? heures / horaireCollectif(contexte, alors)
                           : 1;
            return part;
        });
}

void proposeExerciceDuTravail(ContexteEvaluation& contexte, F_RENSSAL& fiche, double heures)
{
    if (heures <= 0 || fiche.FP_ModaliteDExerciceDuTravail > TempsPartiel)
        return;
    const bool isFull = heures >= horaireCollectif(contexte, fiche) - negligible;
    changeExerciceDuTravail(fiche, isFull ? TempsPlein : TempsPartiel);
}

} // namespace ravo
