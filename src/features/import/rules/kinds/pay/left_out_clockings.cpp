// What a time clock's file leaves out: days, people, and hours that an earlier one gave.
#include "features/import/rules/kinds/pay/clockings.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/unclocked_days.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"
#include "core/session/rights.h"

namespace ravo {

Periode PointagesLus::joursDuFichier() const
{
    Periode jours{DateSansFin, 0};
    for (const auto& [journee, pointages] : journees_) {
        // The first morning may end a night of the month before.
        const DayNumber jour = std::get<2>(journee);
        if (!std::ranges::all_of(pointages, estFinDeNuit, &Pointage::heures))
            jours = {std::min(jours.debut, jour), std::max(jours.fin, jour)};
    }
    return jours;
}

// The file has everybody from its first day to its last. The list of who was called out has only
// these hours, and so has that of work on days off.
std::set<QString> PointagesLus::nommeLesOublies(const JoursParSalarie& parSalarie)
{
    const Periode duFichier = joursDuFichier();
    std::map<QString, Jours> presents;
    for (const auto& [cle, jours] : parSalarie) {
        Jours& siens = presents[cle.first];
        siens.ligne = std::max(siens.ligne, jours.ligne);
        siens.donnes.insert(jours.donnes.begin(), jours.donnes.end());
        siens.interventions.insert(jours.interventions.begin(), jours.interventions.end());
    }
    std::set<QString> reguliers;
    for (const auto& [matricule, siens] : presents) {
        if (!siens.interventions.empty() || !found(ChercheSalarie(lu_.salarie, matricule)) ||
            !LIRE_SAL(lu_.owner.files(), lu_.salarie->SA_No_Salarie, LireSal::Tout))
            continue;
        ContexteEvaluation contexte(lu_.owner);
        if (std::ranges::none_of(siens.donnes,
                                 [&](DayNumber jour) { return heuresPrevues(contexte, jour) > 0; }))
            continue;
        reguliers.insert(matricule);
        std::set<DayNumber> oublies = joursPayesSansPointage(contexte, duFichier);
        // One that was paid as this file has it is stored no more.
        std::erase_if(oublies, [&](DayNumber jour) { return siens.donnes.contains(jour); });
        if (!oublies.empty())
            avertit(ErreurImportation::JourSansPointage, matricule, siens.ligne, oublies);
    }
    constexpr int aWeek = DaysInAWeek - 2;
    if (daysBetween(duFichier.debut, duFichier.fin) + 1 >= aWeek)
        nommeLesAbsents(reguliers, presents, duFichier);
    return reguliers;
}

// Whose last days came in one file with those of people whom this one has, and who isn't in it. He
// may have been away for months in between.
void PointagesLus::nommeLesAbsents(const std::set<QString>& reguliers,
                                   const std::map<QString, Jours>& presents, Periode duFichier)
{
    const auto evenements = openFile<F_GHRSAL>();
    std::vector<int> siens;                         // numbers of those whom the file has
    std::map<DayNumber, std::vector<F_SAL>> autres; // by their last day
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        const QString matricule = salarie.SA_Matricule;
        if (reguliers.contains(matricule))
            siens.push_back(salarie.SA_No_Salarie);
        if (presents.contains(matricule) || !hasOpenBulletin(salarie) ||
            !UFILED_FonctionAutorisee(importerSalarie, salarie.SA_Confidentialite))
            continue;
        const DayNumber dernier =
            dernierJourPointe(evenements, salarie.SA_No_Salarie, duFichier.debut);
        if (dernier != 0)
            autres[dernier].push_back(salarie);
    }
    QStringList absents;
    for (const auto& [dernier, salaries] : autres) {
        const Periode semaine{addDays(dernier, 1 - DaysInAWeek), dernier};
        const auto pointages = [&](int salarie) {
            auto lesSiens = evenementsDeLaPeriode(evenements, salarie, semaine);
            std::erase_if(lesSiens, [](const F_GHRSAL& e) { return !estUnJourPointe(e); });
            return lesSiens;
        };
        ImportRepete ensemble;
        for (const int salarie : siens) {
            for (const F_GHRSAL& e : pointages(salarie))
                ensemble.note(e);
        }
        for (const F_SAL& salarie : salaries) {
            if (std::ranges::none_of(pointages(salarie.SA_No_Salarie),
                                     [&](const F_GHRSAL& e) { return ensemble.avaitDonne(e); }) ||
                !found(ChercheSalarie(lu_.salarie, salarie.SA_Matricule)) ||
                !LIRE_SAL(lu_.owner.files(), salarie.SA_No_Salarie, LireSal::Tout))
                continue;
            ContexteEvaluation contexte(lu_.owner);
            if (!joursPayesSansPointage(contexte, duFichier).empty())
                absents << salarie.SA_Matricule.text().trimmed();
        }
    }
    absents.sort();
    if (!absents.empty() && std::size_t(absents.size()) <= reguliers.size())
        lu_.journal.noteEnsemble(programText(u"IMDGAP"), presents.rbegin()->second.ligne, absents,
                                 LigneImportation::Autres);
}

// Those that the earlier file gave him, and that still count: not typed away, nor in an absence.
std::set<DayNumber> PointagesLus::joursDisparus(int salarie, const std::set<QString>& natures,
                                                const Periode& periode,
                                                const std::set<DayNumber>& donnes) const
{
    std::map<DayNumber, double> heures;
    std::set<DayNumber> importes, absents;
    const DonneesPartagees donnees = donneesDePaie(lu_.owner);
    for (const F_GHRSAL& e : evenementsDeLaPeriode(openFile<F_GHRSAL>(), salarie, periode)) {
        const DayNumber jour = e.EV_PeriodeDebut;
        if (!isCancelled(e) && !e.CT_Nombre.isEntered() && e.EV_HeureDebut == e.EV_HeureFin &&
            estUneAbsence(*donnees, e))
            std::ranges::copy(joursDe({jour, e.EV_PeriodeFin}),
                              std::inserter(absents, absents.end()));
        if (isCancelled(e) || !natures.contains(e.NE_CodeNature.text()) || donnes.contains(jour) ||
            !contient(periode, jour))
            continue;
        heures[jour] += e.EV_Valeur;
        if (e.EV_FlagsControl.test(EtatEvenement::Importe) && precedent_.avaitDonne(e))
            importes.insert(jour);
    }
    constexpr double rounding = 0.01;
    std::erase_if(importes, [&](int j) { return heures[j] < rounding || absents.contains(j); });
    return importes;
}

// Those of days before he came, or after he left, count no more.
void PointagesLus::gardeSesSejours(const F_SAL& salarie, std::set<DayNumber>& jours)
{
    if (jours.empty() || !found(ChercheSalarie(lu_.salarie, salarie.SA_Matricule)) ||
        !LIRE_SAL(lu_.owner.files(), salarie.SA_No_Salarie, LireSal::Tout))
        return;
    const F_RENSSAL fiche = *ContexteEvaluation(lu_.owner).fiche;
    std::erase_if(jours, [&](DayNumber jour) { return presencesDe(fiche, {jour, jour}).empty(); });
}

// Call-outs, and work on days off.
bool PointagesLus::sontHorsDeSonPlanning(const F_SAL& salarie, const std::set<DayNumber>& jours)
{
    if (!found(ChercheSalarie(lu_.salarie, salarie.SA_Matricule)) ||
        !LIRE_SAL(lu_.owner.files(), salarie.SA_No_Salarie, LireSal::Tout))
        return false;
    ContexteEvaluation contexte(lu_.owner);
    return std::ranges::all_of(jours, [&](DayNumber jour) {
        const auto siens = evenementsDuJour(openFile<F_GHRSAL>(), salarie.SA_No_Salarie,
                                            parametresTemps().NatureHTrav, jour);
        return heuresPrevues(contexte, jour) <= 0 || std::ranges::any_of(siens, estUneIntervention);
    });
}

// A file that repeats days of an earlier one corrects it. With those of several people, and more of
// them than it leaves out, it takes its place, for everybody and from its first day to its last.
// Otherwise it has the days of some people, or a few corrections: then none comes as it was.
// That of a time clock never gave the call-outs of somebody whom it doesn't have.
void PointagesLus::nommeLesDisparus(const JoursParSalarie& parSalarie,
                                    const std::set<QString>& reguliers)
{
    struct Siens {
        Periode periode;
        std::set<DayNumber> donnes;
        std::size_t repetes = 0;
        bool redits = false; // some of them as they were
        int ligne = 0;
    };
    std::map<QString, Siens> presents;
    std::set<QString> natures;
    Siens tous{.periode = {DateSansFin, 0}};
    for (const auto& [cle, jours] : parSalarie) {
        Siens& siens =
            presents.try_emplace(cle.first, Siens{.periode = jours.periode}).first->second;
        for (Siens* each : {&siens, &tous}) {
            each->periode = {std::min(each->periode.debut, jours.periode.debut),
                             std::max(each->periode.fin, jours.periode.fin)};
            each->repetes += jours.repetes.size();
            each->redits |= !jours.memes.empty();
            each->ligne = std::max(each->ligne, jours.ligne);
        }
        siens.donnes.insert(jours.donnes.begin(), jours.donnes.end());
        if (!jours.repetes.empty())
            natures.insert(cle.second);
    }
    if (!tous.redits)
        return;
    std::map<QString, std::set<DayNumber>> disparus;
    std::size_t nombre = 0;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (!UFILED_FonctionAutorisee(importerSalarie, salarie.SA_Confidentialite))
            continue;
        const QString matricule = salarie.SA_Matricule;
        auto jours =
            joursDisparus(salarie.SA_No_Salarie, natures, tous.periode, presents[matricule].donnes);
        gardeSesSejours(salarie, jours);
        if (jours.empty() || (!reguliers.empty() && presents[matricule].donnes.empty() &&
                              sontHorsDeSonPlanning(salarie, jours)))
            continue;
        nombre += jours.size();
        disparus[matricule] = std::move(jours);
    }
    const auto people = std::ranges::count_if(
        presents, [](const auto& present) { return present.second.repetes > 0; });
    const bool isWholeFile = people > 1 && nombre <= tous.repetes;
    for (auto& [matricule, jours] : disparus) {
        const Siens& siens = presents[matricule];
        if (!isWholeFile)
            std::erase_if(jours, [&](DayNumber jour) { return !contient(siens.periode, jour); });
        if (!jours.empty() && (isWholeFile || (siens.redits && jours.size() <= siens.repetes)))
            avertit(ErreurImportation::PointageDisparu, matricule,
                    siens.ligne != 0 ? siens.ligne : tous.ligne, jours);
    }
}

} // namespace ravo
