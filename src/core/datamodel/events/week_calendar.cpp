// Builds and stores the weeks of a yearly planning.
#include "core/datamodel/events/week_calendar.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/time_units.h"

#include <QDate>

#include <algorithm>
#include <map>
#include <optional>

namespace ravo {
namespace {

// "0000" is a planning too.
std::optional<int> planningNumber(const QString& code)
{
    bool valid = false;
    const int number = code.toUShort(&valid);
    if (!valid && !code.trimmed().isEmpty())
        bip_erreur();
    return valid ? std::optional(number) : std::nullopt;
}

DayNumber firstMonday(DayNumber jour)
{
    const auto mondayOfYear = [](int decalage) {
        return DonneLundiDeLaSemaine(DonneDatesPeriodeCourante(decalage).debut);
    };
    int decalage = 0;
    while (jour != 0 && isBefore(jour, mondayOfYear(decalage)) &&
           DonneDatesPeriodeCourante(decalage - 1).debut != 0)
        --decalage;
    return mondayOfYear(decalage);
}

void overlayStoredWeeks(const File<F_GHRCAL>& calendriers, int type, int key,
                        const SemaineCalendrier& defaut, CalendrierAnnuel& semaines)
{
    PrepareCleCalendrier(calendriers, type, key, 0, 0);
    for (const F_GHRCAL& stored :
         recordsOf(calendriers, 1, &F_GHRCAL::CL_TypeCalendrier, &F_GHRCAL::SA_No_Salarie)) {
        const auto semaine =
            std::ranges::find(semaines, stored.CL_PeriodeFin.get(), &SemaineCalendrier::fin);
        if (semaine == semaines.end())
            continue;
        *semaine = {stored.CL_TypeJour,
                    stored.CL_PeriodeDebut,
                    stored.CL_PeriodeFin,
                    stored.CL_Critere_.ModJournalier,
                    stored.CL_SaisieUtilisateur != SemaineParDefaut,
                    stored.CL_SaisieUtilisateur == SemaineSelonLeContrat,
                    stored.CL_NbHeures};
        if (semaine->modele == defaut.modele) {
            semaine->saisie = semaine->saisie && semaine->heures != defaut.heures;
            semaine->heures = defaut.heures;
        }
    }
}

bool findWeek(const File<F_GHRCAL>& calendriers, int type, int key, DayNumber fin)
{
    PrepareCleCalendrier(calendriers, type, key, fin, 0);
    return found(SCHERCHER(calendriers, 1));
}

void giveValues(F_GHRCAL& record, const SemaineCalendrier& semaine)
{
    record.CL_Critere_.ModJournalier = semaine.modele;
    record.CL_SaisieUtilisateur = !semaine.saisie          ? SemaineParDefaut
                                  : semaine.selonLeContrat ? SemaineSelonLeContrat
                                                           : SemaineSaisie;
    record.CL_NbHeures = semaine.heures;
    record.CL_TypeParametre = DonneLeModele;
}

// A week that is kept of a planning that he followed until that day.
struct PlanningQuitte {
    int numero = SansPlanning;
    int groupe = 0; // its parameters of overtime
    DayNumber fin = 0;
    // When it ended earlier than payslips knew: the next one, and its first day.
    int suivant = 0;
    DayNumber depuis = 0;
};

// Only days have a state.
void garde(F_GHRCAL& semaine, const PlanningQuitte& planning)
{
    semaine.CL_Critere_.EtatJour = Byte(planning.groupe + 1);
    semaine.CL_Critere_.FinDuPlanning = planning.fin;
    suitLePlanning(semaine, planning.numero);
}

void convient(F_GHRCAL& semaine, const PlanningQuitte& planning)
{
    auto& critere = semaine.CL_Critere_;
    if (planning.depuis != 0 && planning.depuis <= semaine.CL_PeriodeFin) {
        critere.PlanningConvenu = planning.suivant;
        critere.ConvenuDepuis = std::max(planning.depuis, semaine.CL_PeriodeDebut.get());
        critere.FinDuPlanning = planning.fin; // it was told now
    }
}

bool createWeek(const File<F_GHRCAL>& calendriers, int type, int key,
                const SemaineCalendrier& semaine,
                const std::optional<PlanningQuitte>& planning = {})
{
    PrepareCleCalendrier(calendriers, type, key, semaine.fin, 0);
    calendriers->CL_PeriodeDebut = semaine.debut;
    calendriers->CL_TypeJour = semaine.numero;
    giveValues(calendriers, semaine);
    if (planning) {
        garde(calendriers, *planning);
        convient(calendriers, *planning);
    }
    return written(SCREER(calendriers));
}

// Its days before that one get a record of their own. The other days are left to be modified.
bool coupeLaSemaine(const File<F_GHRCAL>& calendriers, const F_GHRCAL& semaine, DayNumber jour)
{
    if (jour > semaine.CL_PeriodeDebut) {
        *calendriers = semaine;
        calendriers->CL_PeriodeFin = addDays(jour, -1);
        if (semaine.CL_Critere_.ConvenuDepuis >= jour)
            calendriers->CL_Critere_.ConvenuDepuis = 0;
        if (!written(SCREER(calendriers)))
            return false;
    }
    if (!found(readRecord(calendriers, semaine.NoEnreg)))
        return false;
    calendriers->CL_PeriodeDebut = std::max(jour, semaine.CL_PeriodeDebut.get());
    return true;
}

// A payslip has settled these days by the planning that was agreed late, before another one is:
// they count as paid by that.
bool estPayeeSelonLeConvenu(const File<F_GHRCAL>& calendriers, const PlanningQuitte& planning,
                            DayNumber cloture)
{
    const F_GHRCAL payee = calendriers;
    const auto& critere = payee.CL_Critere_;
    const DayNumber depuis = critere.ConvenuDepuis;
    if (depuis == 0 || critere.FinDuPlanning >= cloture || planning.depuis == 0 ||
        planning.depuis > payee.CL_PeriodeFin)
        return true;
    const int suivant = critere.PlanningConvenu;
    std::optional<int> modele;
    if (suivant != SansPlanning) {
        modele = modeleDuPlanning(openFile<F_GHRTAB>(), codeDuPlanning(suivant));
        if (findWeek(calendriers, TypeCalendrier::PlanningModele, suivant,
                     DonneDimancheDeLaSemaine(payee.CL_PeriodeFin)) &&
            calendriers->CL_SaisieUtilisateur != SemaineParDefaut)
            modele = calendriers->CL_Critere_.ModJournalier;
    }
    if (!coupeLaSemaine(calendriers, payee, depuis))
        return false;
    calendriers->CL_SaisieUtilisateur = modele ? SemaineSaisie : SemaineSelonLeContrat;
    calendriers->CL_Critere_.ModJournalier = modele.value_or(0);
    calendriers->CL_Critere_.ConvenuDepuis = 0;
    // Than its hours were stored, so many months later.
    calendriers->CL_Critere_.RegleAutrement = Byte(
        std::clamp(MoisEcart(payee.CL_PeriodeFin, addDays(critere.FinDuPlanning, 1)) - 1, 1, 255));
    garde(calendriers,
          {suivant, groupeDuPlanning(openFile<F_GHRTAB>(), codeConvenu(suivant)), planning.fin});
    return written(SMODIFIER(calendriers));
}

// One that was his own already may have been kept of an earlier planning.
bool keepsItsPlanning(const File<F_GHRCAL>& calendriers, const PlanningQuitte& planning,
                      DayNumber cloture)
{
    if (!estPayeeSelonLeConvenu(calendriers, planning, cloture))
        return false;
    const F_GHRCAL avant = calendriers;
    const DayNumber convenu = avant.CL_Critere_.ConvenuDepuis;
    const bool hasBoth =
        convenu != 0 && convenu < planning.depuis && planning.depuis <= avant.CL_PeriodeFin;
    if (hasBoth && !coupeLaSemaine(calendriers, avant, planning.depuis))
        return false;
    if (!groupeGarde(calendriers))
        garde(calendriers, planning);
    convient(calendriers, planning);
    return avant == *calendriers || written(SMODIFIER(calendriers));
}

// Earlier changes that came within the week kept its first days: what is kept now goes on from
// there.
bool keepsItsStart(const File<F_GHRCAL>& calendriers, int salarie, SemaineCalendrier& semaine,
                   const PlanningQuitte& planning, DayNumber cloture)
{
    constexpr int type = TypeCalendrier::PlanningSalarie;
    for (DayNumber jour = DonneLundiDeLaSemaine(semaine.debut);; jour = semaine.debut) {
        PrepareCleCalendrier(calendriers, type, salarie, jour, 0);
        if (!hasRecord(SCHERCHER(calendriers, 1)) || calendriers->CL_TypeCalendrier != type ||
            calendriers->SA_No_Salarie != salarie || calendriers->CL_NoCritere != 0 ||
            calendriers->CL_PeriodeFin >= std::min(semaine.fin, planning.fin))
            return true;
        const DayNumber fin = calendriers->CL_PeriodeFin;
        if (!keepsItsPlanning(calendriers, planning, cloture))
            return false;
        semaine.debut = addDays(fin, 1);
    }
}

// What was kept of its first days, when a change of planning came within the week.
bool deleteStartOfWeek(const File<F_GHRCAL>& calendriers, int type, int key,
                       const SemaineCalendrier& semaine)
{
    PrepareCleCalendrier(calendriers, type, key, semaine.debut, 0);
    const bool kept = hasRecord(SCHERCHER(calendriers, 1)) &&
                      calendriers->CL_TypeCalendrier == type && calendriers->SA_No_Salarie == key &&
                      calendriers->CL_NoCritere == 0 && calendriers->CL_PeriodeFin < semaine.fin;
    return !kept || written(SDETRUIRE(calendriers));
}

bool storeWeek(const File<F_GHRCAL>& calendriers, int type, int key,
               const SemaineCalendrier& semaine)
{
    if (!deleteStartOfWeek(calendriers, type, key, semaine))
        return false;
    if (!findWeek(calendriers, type, key, semaine.fin))
        return !semaine.saisie || createWeek(calendriers, type, key, semaine);
    if (!semaine.saisie)
        return written(SDETRUIRE(calendriers));
    giveValues(calendriers, semaine);
    return written(SMODIFIER(calendriers));
}

} // namespace

QString codeDuPlanning(int modele)
{
    return QString::number(modele).rightJustified(4, u'0');
}

double heuresDuModele(int modele)
{
    F_PARFOR_GHR_PSEM fiche;
    Get_PARFOR(modele, fiche);
    double heures = 0;
    for (const THeuresJour& jour : fiche.GS_.P_.Jours_)
        heures += jour.HTrav;
    return heures;
}

int semaineAffichee(DayNumber jour)
{
    return toQDate(jour).weekNumber();
}

CalendrierAnnuel GHR_ConstruitCalendrierAnnuel(const File<F_GHRCAL>& calendriers,
                                               const PlanningAnnuel& planning, DayNumber jour)
{
    const SemaineCalendrier defaut{.modele = planning.modeleHebdomadaire,
                                   .heures = heuresDuModele(planning.modeleHebdomadaire)};
    CalendrierAnnuel semaines;
    DayNumber lundi = firstMonday(jour);
    for (SemaineCalendrier& semaine : semaines) {
        semaine = defaut;
        semaine.numero = DonneNumeroSemaine(lundi);
        semaine.debut = lundi;
        semaine.fin = addDays(lundi, DaysInAWeek - 1);
        lundi = addDays(lundi, DaysInAWeek);
    }

    if (const auto numero = planningNumber(planning.code))
        overlayStoredWeeks(calendriers, TypeCalendrier::PlanningModele, *numero, defaut, semaines);
    if (planning.type == TypeCalendrier::PlanningSalarie)
        overlayStoredWeeks(calendriers, planning.type, planning.salarie, defaut, semaines);
    return semaines;
}

bool GHR_EnregistreCalendrier(const File<F_GHRCAL>& calendriers, const PlanningAnnuel& planning,
                              std::span<const SemaineCalendrier> semaines)
{
    const std::optional<int> key = planning.type == TypeCalendrier::PlanningModele
                                       ? planningNumber(planning.code)
                                       : planning.salarie;
    if (!key)
        return false;
    Transaction transaction(calendriers);
    for (const SemaineCalendrier& semaine : semaines) {
        if (!storeWeek(calendriers, planning.type, *key, semaine))
            return false;
    }
    return transaction.commit();
}

namespace {

// Who followed another planning then has kept its weeks as his own.
bool estPayeSelon(const File<F_GHRCAL>& calendriers, const QString& planning,
                  const F_RENSSAL& fiche, DayNumber jour)
{
    return fiche.FP_Salaire_.DateDeCloture >= jour && fiche.FP_Societe_.DateDEmbauche <= jour &&
           fiche.FP_GHR_CodePAM.text().trimmed() == planning.trimmed() &&
           !findWeek(calendriers, TypeCalendrier::PlanningSalarie, fiche.SA_No_Salarie, jour);
}

bool ontLesMemesJours(int modele, int autre, Periode jours)
{
    F_PARFOR_GHR_PSEM a, b;
    Get_PARFOR(modele, a);
    Get_PARFOR(autre, b);
    for (const DayNumber jour : joursDe(jours)) {
        const int day = JourDeLaSemaine(jour);
        if (a.GS_.P_.Jours_[day] != b.GS_.P_.Jours_[day] ||
            a.GS_.P_.JoursH_[day] != b.GS_.P_.JoursH_[day])
            return false;
    }
    return true;
}

// The week as it was, up to the end of the last month that had some of its days; 0 when none had,
// or when these stay the same. Nothing when a write failed.
std::optional<DayNumber> gardeSonDebut(const File<F_GHRCAL>& calendriers, const QString& planning,
                                       SemaineCalendrier avant, int modele)
{
    constexpr int type = TypeCalendrier::PlanningSalarie;
    std::map<int, DayNumber> payes;
    const bool failed = anyRecord<F_RENSSAL>([&](const F_RENSSAL& fiche) {
        const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
        if (avant.debut <= cloture && cloture < avant.fin &&
            estPayeSelon(calendriers, planning, fiche, cloture) &&
            !findWeek(calendriers, type, fiche.SA_No_Salarie, avant.fin) &&
            !ontLesMemesJours(avant.modele, modele, {avant.debut, cloture}))
            payes.emplace(fiche.SA_No_Salarie, cloture);
        return false;
    });
    if (failed)
        return std::nullopt;
    avant.saisie = true;
    DayNumber dernier = 0;
    for (const auto& [salarie, cloture] : payes) {
        avant.fin = cloture;
        if (!createWeek(calendriers, type, salarie, avant))
            return std::nullopt;
        dernier = std::max(dernier, cloture);
    }
    return dernier;
}

} // namespace

std::optional<std::vector<SemaineCalendrier>>
retireSemainesPayees(const File<F_GHRCAL>& calendriers, const PlanningAnnuel& planning,
                     std::vector<SemaineCalendrier>& semaines)
{
    std::vector<SemaineCalendrier> payees;
    if (semaines.empty())
        return payees;
    const CalendrierAnnuel connues =
        GHR_ConstruitCalendrierAnnuel(calendriers, planning, semaines.front().debut);
    std::vector<SemaineCalendrier> ouvertes;
    for (const SemaineCalendrier& semaine : semaines) {
        const auto connue = std::ranges::find(connues, semaine.fin, &SemaineCalendrier::fin);
        const bool changes = connue != connues.end() && connue->modele != semaine.modele;
        if (changes && anyRecord<F_RENSSAL>([&](const F_RENSSAL& fiche) {
                return estPayeSelon(calendriers, planning.code, fiche, semaine.fin);
            })) {
            payees.push_back(semaine);
            continue;
        }
        ouvertes.push_back(semaine);
        if (!changes)
            continue;
        const auto dernier = gardeSonDebut(calendriers, planning.code, *connue, semaine.modele);
        if (!dernier)
            return std::nullopt;
        if (*dernier != 0) {
            payees.push_back(semaine);
            payees.back().fin = *dernier;
        }
    }
    semaines = std::move(ouvertes);
    return payees;
}

std::optional<int> modeleDuPlanning(const File<F_GHRTAB>& plannings, const QString& code)
{
    PrepareCleTableEvenement(*plannings, TableTemps::Plannings, code);
    return !code.trimmed().isEmpty() && found(SCHERCHER(plannings, 1))
               ? std::optional<int>(plannings->GT_ModeleHebdoDefaut)
               : std::nullopt;
}

int groupeDuPlanning(const File<F_GHRTAB>& plannings, const QString& code)
{
    PrepareCleTableEvenement(*plannings, TableTemps::Plannings, code);
    return !code.trimmed().isEmpty() && found(SCHERCHER(plannings, 1)) ? plannings->GT_ParametreHS
                                                                       : 0;
}

std::optional<int> groupeGarde(const F_GHRCAL& semaine)
{
    const int garde = semaine.CL_Critere_.EtatJour;
    return garde != 0 ? std::optional(garde - 1) : std::nullopt;
}

void suitLePlanning(F_GHRCAL& semaine, int numero)
{
    semaine.CL_Critere_.PlanningSuivi = numero + 1;
}

std::optional<int> planningSuivi(const F_GHRCAL& semaine)
{
    const int suivi = semaine.CL_Critere_.PlanningSuivi;
    return suivi != 0 ? std::optional(suivi - 1) : std::nullopt;
}

bool GHR_CreeCalendrierSalarie(const F_RENSSAL& ancienne)
{
    return gardeSesSemainesAvant(ancienne, 0, {});
}

QString codeConvenu(int numero)
{
    return numero == SansPlanning ? QString() : codeDuPlanning(numero);
}

int numeroConvenu(const QString& code)
{
    return code.trimmed().isEmpty() ? SansPlanning : code.toInt();
}

bool gardeSesSemainesAvant(const F_RENSSAL& ancienne, DayNumber depuis, const QString& suivant)
{
    const DayNumber ouvert = premierJourAPlanifier(ancienne);
    if (ancienne.FP_Salaire_.DateDeCloture == 0 &&
        depuis <= std::max(ouvert, ancienne.FP_Societe_.DateDEmbauche.get()))
        return true; // what he is given counts from his hire
    constexpr int type = TypeCalendrier::PlanningSalarie;
    const int salarie = ancienne.SA_No_Salarie;
    const QString code = ancienne.FP_GHR_CodePAM;
    const DayNumber change = std::max(ouvert, depuis);
    const auto calendriers = openFile<F_GHRCAL>();
    const auto plannings = openFile<F_GHRTAB>();
    const std::optional<int> modele = modeleDuPlanning(plannings, code);
    PlanningQuitte planning{numeroConvenu(code), groupeDuPlanning(plannings, code),
                            addDays(change, -1)};
    if (depuis != 0 && depuis < change && suivant.trimmed() != code.trimmed()) {
        planning.depuis = depuis;
        planning.suivant = numeroConvenu(suivant);
    }
    // An absence of those months may still be learnt, also in another year. Its price takes the
    // hours of the whole month, whichever day he was hired on.
    constexpr int monthsKept = 12;
    const DayNumber first = std::max(AjouteMois(DonneDebutDeMois(change), -monthsKept),
                                     DonneDebutDeMois(ancienne.FP_Societe_.DateDEmbauche));
    const CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(
        calendriers, {type, modele.value_or(0), code, salarie}, first);

    Transaction transaction(calendriers);
    for (SemaineCalendrier semaine : semaines) {
        if (!isBefore(semaine.debut, change))
            break;
        if (isBefore(semaine.fin, first))
            continue;
        // The new one may start within a week.
        const DayNumber fin = std::min(semaine.fin, addDays(change, -1));
        const DayNumber cloture = ancienne.FP_Salaire_.DateDeCloture;
        if (!keepsItsStart(calendriers, salarie, semaine, planning, cloture))
            return false;
        if (findWeek(calendriers, type, salarie, semaine.fin) ||
            findWeek(calendriers, type, salarie, fin)) {
            if (!keepsItsPlanning(calendriers, planning, cloture))
                return false;
            continue;
        }
        semaine.fin = fin;
        semaine.selonLeContrat = !modele && !semaine.saisie;
        semaine.saisie = true; // the hours of a day look at no other
        if (!createWeek(calendriers, type, salarie, semaine, planning))
            return false;
    }
    return transaction.commit();
}

int GHR_NombreDeSemaines(int decalage)
{
    const Periode annee = DonneDatesPeriodeCourante(decalage);
    return daysBetween(DonneLundiDeLaSemaine(annee.debut), annee.fin) / DaysInAWeek + 1;
}

} // namespace ravo
