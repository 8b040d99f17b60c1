// Plannings whose weeks take turns, and that somebody typed up to some day.
#include "core/payroll/remarks/company_remarks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"

#include <QStringList>

#include <functional>
#include <map>
#include <optional>

namespace ravo {
namespace {

constexpr int monthsOfAYear = 12;

// In the place of the model of a week that was kept as his contract had it.
constexpr int selonLeContrat = -1;

// The Mondays of the weeks that somebody chose since the last payroll year, and of those that were
// kept when the default changed, by planning.
struct SemaineChoisie {
    int modele = 0;
    bool gardee = false; // of an earlier planning
};
using SemainesDunPlanning = std::map<DayNumber, SemaineChoisie>;
using SemainesChoisies = std::map<std::pair<int, int>, SemainesDunPlanning>;

SemainesChoisies semainesChoisies(DayNumber debut)
{
    SemainesChoisies choisies;
    for (const F_GHRCAL& semaine : records(openFile<F_GHRCAL>(), 1)) {
        const int type = semaine.CL_TypeCalendrier;
        if ((type == TypeCalendrier::PlanningModele || type == TypeCalendrier::PlanningSalarie) &&
            semaine.CL_SaisieUtilisateur != SemaineParDefaut && semaine.CL_PeriodeFin >= debut)
            choisies[{type, semaine.SA_No_Salarie}].emplace(
                DonneLundiDeLaSemaine(semaine.CL_PeriodeDebut),
                SemaineChoisie{semaine.CL_SaisieUtilisateur == SemaineSelonLeContrat
                                   ? selonLeContrat
                                   : int(semaine.CL_Critere_.ModJournalier),
                               groupeGarde(semaine).has_value()});
    }
    return choisies;
}

// The first week of a year that has no day of the last one
DayNumber premierLundiEntier(DayNumber annee)
{
    return DonneLundiDeLaSemaine(addDays(annee, DaysInAWeek - 1));
}

// Whether the last year had weeks that come back, from `debut` on, and this one has none. One or
// two are exceptions. Those that are all alike from the start to some day were the default, before
// it changed; whoever changed teams, or came back, has some that were kept of each former one.
bool manquentCetteAnnee(const SemainesDunPlanning& semaines, int defaut, DayNumber debut,
                        DayNumber annee)
{
    constexpr int exceptions = 2;
    const DayNumber premiere = premierLundiEntier(annee);
    DayNumber suivante = DonneLundiDeLaSemaine(debut);
    int nombre = 0;
    const int premier = semaines.empty() ? defaut : semaines.begin()->second.modele;
    for (const auto& [lundi, semaine] : semaines) {
        const int modele = semaine.modele;
        if (lundi >= premiere && modele != selonLeContrat)
            return false;
        if (semaine.gardee || (lundi <= suivante && modele == premier))
            suivante = addDays(lundi, DaysInAWeek);
        else if (modele != defaut && modele != selonLeContrat)
            ++nombre;
    }
    return nombre > exceptions;
}

} // namespace

DayNumber debutDesSemainesInconnues(const F_RENSSAL& fiche, DayNumber jusquAu)
{
    const DayNumber debut = DonneDatesPeriodeCourante(0).debut;
    const DayNumber annee = AjouteMois(debut, monthsOfAYear);
    const DayNumber premiere = premierLundiEntier(annee);
    if (jusquAu < premiere)
        return 0;
    const SemainesChoisies choisies = semainesChoisies(debut);
    const QString code = fiche.FP_GHR_CodePAM.text().trimmed();
    const std::optional<int> defaut = modeleDuPlanning(openFile<F_GHRTAB>(), code);
    const auto manquent = [&](int type, int numero, DayNumber depuis) {
        const auto semaines = choisies.find({type, numero});
        return semaines != choisies.end() &&
               manquentCetteAnnee(semaines->second, defaut.value_or(0), depuis, annee);
    };
    const bool unknown =
        (defaut && manquent(TypeCalendrier::PlanningModele, code.toInt(), debut)) ||
        manquent(TypeCalendrier::PlanningSalarie, fiche.SA_No_Salarie,
                 std::max(debut, fiche.FP_Societe_.DateDEmbauche.get()));
    return unknown ? premiere : DayNumber(0);
}

namespace {

// Of those that somebody follows from that day on, and of the weeks that are somebody's own, the
// names of the ones of which `quand` tells something, with it.
using Manque =
    std::function<std::optional<QString>(const SemainesDunPlanning&, int defaut, DayNumber depuis)>;
QStringList planningsSuivis(const SemainesChoisies& choisies, Periode jours, const Manque& quand)
{
    const auto plannings = openFile<F_GHRTAB>();
    std::map<QString, int> modeles; // the default week of those that somebody follows
    QStringList noms;
    const auto add = [&](int type, int numero, int defaut, DayNumber depuis, const auto& nom) {
        const auto semaines = choisies.find({type, numero});
        if (semaines == choisies.end())
            return;
        if (const std::optional<QString> dit = quand(semaines->second, defaut, depuis))
            noms << nom() + *dit;
    };
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        const auto& presence = fiche.FP_Societe_;
        if (choisies.empty() || fiche.FP_Etab_.MiseEnSommeil ||
            (presence.DateDepart != 0 && presence.DateDepart < jours.fin))
            continue;
        const QString code = fiche.FP_GHR_CodePAM.text().trimmed();
        const auto [suivi, premier] = modeles.try_emplace(code, 0);
        if (premier) {
            const std::optional<int> defaut = modeleDuPlanning(plannings, code);
            suivi->second = defaut.value_or(0);
            if (defaut)
                add(TypeCalendrier::PlanningModele, code.toInt(), *defaut, jours.debut,
                    [&] { return plannings->GT_Intitule.text(); });
        }
        add(TypeCalendrier::PlanningSalarie, fiche.SA_No_Salarie, suivi->second,
            std::max(jours.debut, presence.DateDEmbauche.get()), [&] { return nomComplet(fiche); });
    }
    return noms;
}

bool isNewYear()
{
    return !isPremierMois() && SocieteCourante->DonnePAI().DonneMoisDePaie().debut ==
                                   DonneDatesPeriodeCourante(0).debut;
}

// The first Monday that would have another week than the default one, had the weeks gone on taking
// turns after the last one that somebody gave; 0 if they take none.
DayNumber suiteDuRoulement(const SemainesDunPlanning& semaines, int defaut)
{
    constexpr int longest = 10, times = 3;
    const auto& [derniere, choisie] = *semaines.rbegin();
    if (choisie.gardee || choisie.modele == selonLeContrat)
        return 0;
    const auto modele = [&, derniere = derniere](int avant) {
        const auto semaine = semaines.find(addDays(derniere, -avant * DaysInAWeek));
        return semaine == semaines.end() ? defaut : semaine->second.modele;
    };
    const auto revient = [&](int tour) {
        for (int avant = 0; avant < (times - 1) * tour; ++avant) {
            if (modele(avant) != modele(avant + tour))
                return false;
        }
        return true;
    };
    int tour = 1;
    while (tour <= longest && !revient(tour))
        ++tour;
    if (tour == 1 || tour > longest) // always the same, or exceptions
        return 0;
    int apres = 1;
    while (modele(tour - apres) == defaut)
        ++apres;
    return addDays(derniere, apres * DaysInAWeek);
}

} // namespace

QString semainesDeLAnPasse()
{
    if (!isNewYear())
        return {};
    const DayNumber annee = DonneDatesPeriodeCourante(0).debut;
    const DayNumber derniere = DonneDatesPeriodeCourante(-1).debut;
    const QStringList oublies =
        planningsSuivis(semainesChoisies(derniere), {derniere, annee},
                        [&](const SemainesDunPlanning& semaines, int defaut, DayNumber depuis) {
                            return manquentCetteAnnee(semaines, defaut, depuis, annee)
                                       ? std::optional(QString())
                                       : std::nullopt;
                        });
    return oublies.isEmpty() ? QString() : programText(u"CALSEM").arg(oublies.join(", "));
}

QString roulementsQuiFinissent()
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const DayNumber annee = DonneDatesPeriodeCourante(0).debut;
    const DayNumber derniere = DonneDatesPeriodeCourante(-1).debut;
    const bool yearIsNamed = isNewYear();
    const QStringList finis = planningsSuivis(
        semainesChoisies(derniere), {derniere, mois.debut},
        [&](const SemainesDunPlanning& semaines, int defaut,
            DayNumber depuis) -> std::optional<QString> {
            const DayNumber suite = suiteDuRoulement(semaines, defaut);
            if (suite < DonneLundiDeLaSemaine(mois.debut) || suite > mois.fin ||
                (yearIsNamed && manquentCetteAnnee(semaines, defaut, depuis, annee)))
                return std::nullopt;
            return QString(" (%1)").arg(FormateDate(suite));
        });
    return finis.isEmpty() ? QString() : programText(u"CALROT").arg(finis.join(", "));
}

} // namespace ravo
