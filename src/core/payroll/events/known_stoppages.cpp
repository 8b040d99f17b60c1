#include "core/payroll/events/known_stoppages.h"

#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/clocked_weeks.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/unclocked_days.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"

namespace ravo {
namespace {

ShortString<10> motifDe(DonneesDePaie& donnees, const ShortString<4>& code)
{
    const F_GHR* nature = donnees.nature(code);
    return nature ? nature->TA_MotifArret : ShortString<10>();
}

void addArrets(ContexteEvaluation& contexte, const F_ArretDeTravail* sauf,
               std::vector<ArretConnu>& arrets)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const auto file = donnees.file<F_ArretDeTravail>();
    SVIDER(file);
    file->SA_NumeroSal = contexte.salarie->SA_No_Salarie;
    for (const F_ArretDeTravail& arret : recordsOf(file, 1, &F_ArretDeTravail::SA_NumeroSal)) {
        if ((arret.ARR_Statut & StatutArret::Annule) || arret.ARR_DateDeDebut == 0 ||
            (sauf && arret.IdArretDeTravail == sauf->IdArretDeTravail))
            continue;
        const DayNumber initial = arret.ARR_DateDeDebutArretInitial;
        const bool prolonge = arret.ARR_TypeDeFiche == Prolongation && initial != 0;
        arrets.push_back({{prolonge ? std::min(initial, arret.ARR_DateDeDebut.get())
                                    : arret.ARR_DateDeDebut.get(),
                           arret.ARR_DateDeFin},
                          motifDe(donnees, arret.NE_CodeNature)});
    }
}

// A doctor may let him work some hours of each day, and an unpaid leave may be of half a day.
bool estPartielle(ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    constexpr double wholeDays = 0.9;
    const Periode jours{absence.EV_PeriodeDebut, absence.EV_PeriodeFin};
    // What a closing leaves of it has no value until its payslip is calculated.
    const double heures = isValued(absence) || !absence.CT_Nombre.isCode()
                              ? valeurEvenement(absence)
                              : valeurPour(contexte, absence, absence.CT_Nombre);
    const double prevues =
        HeuresPrevues(contexte, jours).somme(jours, HeuresPrevues::CommeLesAutresJours);
    return heures < wholeDays * prevues &&
           heures < wholeDays * (prevues - Absence(contexte, absence).heuresDesJoursFaits());
}

enum class Absences { Arrets, EtCongesSansSolde };

// The absences that no stoppage made. One that was given back never was.
void addAbsences(ContexteEvaluation& contexte, Absences genre, std::vector<ArretConnu>& arrets)
{
    constexpr int nonPayee = 1; // of the sub-types of absences
    DonneesDePaie& donnees = *contexte.donnees;
    std::vector<F_GHRSAL> absences = evenementsDeLaPeriode(
        donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, {PremierJour, DernierJour});
    std::erase_if(absences, [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        const bool unpaidLeave = genre == Absences::EtCongesSansSolde && nature &&
                                 nature->NE_TypeNombre == TypeNature::Absences &&
                                 nature->NE_SousType == nonPayee && !estPartielle(contexte, e);
        return !unpaidLeave && (!nature || nature->NE_ArretsDeTravail == 0);
    });
    for (const F_GHRSAL& e : absences) {
        if (e.EV_TypeDeLaFicheDOrigine == 0 && valeurEvenement(e) >= 0 &&
            !estRendu(contexte, absences, e.NE_CodeNature, e.EV_PeriodeDebut))
            arrets.push_back({{e.EV_PeriodeDebut, e.EV_PeriodeFin}, motifDeLArret(donnees, e)});
    }
}

bool prolonge(ContexteEvaluation& contexte, const ArretConnu& premier, DayNumber debut)
{
    const DayNumber fin = premier.jours.fin;
    return fin != 0 &&
           (debut <= addDays(fin, 1) || prochainJourTravaille(contexte, addDays(fin, 1)) >= debut);
}

// Who went home ill, or worked half of each day, was at work: a stoppage starts after that.
bool estUneSuite(ContexteEvaluation& contexte, const ArretConnu& premier, DayNumber debut)
{
    return prolonge(contexte, premier, debut) &&
           (!travailleEnPartie(contexte, premier.jours.debut) ||
            travailleEnPartie(contexte, debut));
}

std::vector<ArretConnu> absencesConnues(FileOwner& salarie, Absences genre,
                                        const F_ArretDeTravail* sauf = nullptr)
{
    ContexteEvaluation contexte(salarie);
    std::vector<ArretConnu> arrets;
    for (const TPeriodeArret& arret : contexte.fiche->FP_Arret) {
        if (arret.Debut != 0)
            arrets.push_back({{arret.Debut, arret.Fin}, arret.Type});
    }
    addArrets(contexte, sauf, arrets);
    addAbsences(contexte, genre, arrets);
    std::ranges::stable_sort(arrets, {}, [](const ArretConnu& a) { return a.jours.debut; });

    std::vector<ArretConnu> suivis;
    for (const ArretConnu& arret : arrets) {
        if (suivis.empty() || !estUneSuite(contexte, suivis.back(), arret.jours.debut)) {
            suivis.push_back(arret);
            continue;
        }
        DonneesDePaie& donnees = *contexte.donnees;
        if (causeDeLArret(donnees, suivis.back().motif) == CauseDArret::Naissance &&
            causeDeLArret(donnees, arret.motif) != CauseDArret::Naissance) {
            suivis.back().apresNaissance = arret.jours.debut;
            suivis.back().motifNaissance = suivis.back().motif;
        }
        Periode& jours = suivis.back().jours;
        jours.fin = arret.jours.fin != 0 ? std::max(jours.fin, arret.jours.fin) : DayNumber(0);
        suivis.back().motif = arret.motif;
    }
    return suivis;
}

constexpr auto maladieProfessionnelle = "06";

QString codeDeclare(DonneesDePaie& donnees, const ShortString<10>& motif)
{
    const F_TAB* entree = donnees.entreeDeTable(TypeTable::MotifAbsence, motif);
    return entree ? entree->TA_CodeDADSU.text().trimmed() : QString();
}

} // namespace

CauseDArret causeDeLArret(DonneesDePaie& donnees, const ShortString<10>& motif)
{
    const QString code = codeDeclare(donnees, motif);
    return code == "02" || code == "03"                     ? CauseDArret::Naissance
           : code == "04" || code == maladieProfessionnelle ? CauseDArret::AccidentDuTravail
                                                            : CauseDArret::Maladie;
}

bool estUneMaladieProfessionnelle(DonneesDePaie& donnees, const ShortString<10>& motif)
{
    return codeDeclare(donnees, motif) == maladieProfessionnelle;
}

ShortString<10> motifDeLArret(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    return evenement.TA_Motif.isBlank() ? donnees.nature(evenement.NE_CodeNature)->TA_MotifArret
                                        : evenement.TA_Motif;
}

std::vector<ArretConnu> arretsConnus(FileOwner& salarie, const F_ArretDeTravail* sauf)
{
    return absencesConnues(salarie, Absences::Arrets, sauf);
}

std::vector<ArretConnu> arretsDAlors(ContexteEvaluation& contexte,
                                     const std::vector<F_GHRSAL>& evenements)
{
    std::vector<ArretConnu> arrets = arretsConnus(contexte.fichiers);
    const auto fiche = contexte.donnees->file<F_ArretDeTravail>();
    for (const F_GHRSAL& e : evenements) {
        const bool isKnown = std::ranges::any_of(arrets, [&](const ArretConnu& arret) {
            const auto [debut, fin] = arret.jours;
            return contient({debut, fin == 0 ? DateSansFin : fin}, e.EV_PeriodeDebut);
        });
        if (valeurEvenement(e) < 0 || isKnown)
            continue;
        PrepareCleArretDeTravailId(*fiche, e.EV_NumeroDeLaFicheDOrigine);
        const bool isHis =
            e.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret && found(SCHERCHER(fiche, 2));
        arrets.push_back({isHis ? Periode{fiche->ARR_DateDeDebut, fiche->ARR_DateDeFin}
                                : Periode{e.EV_PeriodeDebut, e.EV_PeriodeFin},
                          motifDeLArret(*contexte.donnees, e)});
    }
    return arrets;
}

std::vector<ArretConnu> arretsEtCongesSansSolde(FileOwner& salarie)
{
    return absencesConnues(salarie, Absences::EtCongesSansSolde);
}

double partDesDeuxPremiersMois(FileOwner& salarie, const Periode& periode)
{
    constexpr int taxedMonths = 2;
    const std::vector<ArretConnu> arrets = arretsConnus(salarie);
    const Periode before{AjouteMois(periode.debut, -1), addDays(periode.debut, -1)};
    for (const Periode& month : {periode, before}) {
        int days = 0, taxed = 0;
        for (const ArretConnu& arret : arrets) {
            const DayNumber debut = std::max(arret.jours.debut, month.debut);
            const DayNumber fin =
                arret.jours.fin == 0 ? month.fin : std::min(arret.jours.fin, month.fin);
            const int its = std::max(daysBetween(debut, fin) + 1, 0);
            days += its;
            taxed +=
                std::clamp(daysBetween(debut, AjouteMois(arret.jours.debut, taxedMonths)), 0, its);
        }
        if (days != 0)
            return double(taxed) / days;
    }
    return 1;
}

bool travailleEnPartie(ContexteEvaluation& contexte, DayNumber jour)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const std::vector<F_GHRSAL> events = evenementsDeLaPeriode(
        donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, {jour, jour});
    // One that was counted by another planning had fewer hours, and went back.
    const auto isToldAgain = [&](const F_GHRSAL& e) {
        return std::ranges::any_of(events, [&](const F_GHRSAL& autre) {
            return estUneCorrection(autre) && autre.EV_NumeroDeLaFicheDOrigine == e.IdGHrSal &&
                   valeurEvenement(autre) == -valeurEvenement(e);
        });
    };
    return std::ranges::any_of(events, [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        return nature && nature->NE_ArretsDeTravail != 0 && valeurEvenement(e) > 0 &&
               estPartielle(contexte, e) && !estDUnArretAnnule(donnees, e) && !isToldAgain(e);
    });
}

DayNumber precedentJourTravaille(ContexteEvaluation& contexte, DayNumber jour)
{
    constexpr int longestRest = 31;
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    const DayNumber first = addDays(jour, -longestRest);
    const HeuresPrevues prevues(contexte, {first, jour});
    for (DayNumber each = jour; each >= first; each = addDays(each, -1)) {
        if (each < embauche && embauche <= jour)
            break;
        if (prevues(each, HeuresPrevues::MemeFermee) > 0)
            return each;
    }
    return jour;
}

namespace {

// That he wasn't at work on these days, which no planning has: his clock knows all others of his,
// and nothing took him away.
bool neVenaitPas(ContexteEvaluation& contexte, Periode jours)
{
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire ||
        !HeuresPrevues(contexte, jours).selonLeContrat(jours.fin) ||
        finDuPointage(contexte, jours.fin, PostesConnus::Aujourdhui) < jours.fin)
        return false;
    DonneesDePaie& donnees = *contexte.donnees;
    return std::ranges::none_of(
        evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.fiche->SA_No_Salarie, jours),
        [&](const F_GHRSAL& e) {
            return valeurEvenement(e) > 0 &&
                   (estUneAbsence(donnees, e) || estPayeeCommeTravail(donnees, e));
        });
}

} // namespace

DayNumber dernierJourAuTravail(ContexteEvaluation& contexte, DayNumber avant)
{
    const DayNumber prevu = precedentJourTravaille(contexte, addDays(avant, -1));
    const DayNumber pointe =
        dernierJourPointe(contexte.donnees->file<F_GHRSAL>(), contexte.fiche->SA_No_Salarie, avant);
    const DayNumber embauche = sejourDu(*contexte.fiche, prevu).FP_Societe_.DateDEmbauche;
    const bool isNear = pointe >= embauche &&
                        pointe >= std::min(DonneDebutDeMois(prevu), addDays(prevu, -DaysInAWeek));
    return pointe >= prevu || (isNear && neVenaitPas(contexte, {addDays(pointe, 1), prevu}))
               ? pointe
               : prevu;
}

DayNumber premierJourAuTravail(ContexteEvaluation& contexte, DayNumber apres)
{
    const DayNumber prevu = prochainJourTravaille(contexte, addDays(apres, 1));
    DayNumber pointe = DateSansFin;
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.fiche->SA_No_Salarie,
                               {addDays(apres, 1), DonneFinDeMois(prevu)})) {
        if (estUnJourPointe(e) && e.EV_PeriodeDebut > apres)
            pointe = std::min(pointe, e.EV_PeriodeDebut.get());
    }
    return pointe <= prevu ||
                   (pointe != DateSansFin && neVenaitPas(contexte, {prevu, addDays(pointe, -1)}))
               ? pointe
               : prevu;
}

DayNumber dernierJourTravaille(FileOwner& salarie, DayNumber depart)
{
    const std::vector<ArretConnu> arrets =
        depart != 0 ? arretsEtCongesSansSolde(salarie) : std::vector<ArretConnu>();
    ContexteEvaluation contexte(salarie);
    const DayNumber embauche = sejourDu(*contexte.fiche, depart).FP_Societe_.DateDEmbauche;
    for (const ArretConnu& arret : arrets) {
        const auto& [debut, fin] = arret.jours;
        const bool untilHeLeft =
            fin == 0 || fin >= depart || prolonge(contexte, arret, addDays(depart, 1));
        if (debut <= depart && debut > embauche && untilHeLeft &&
            !travailleEnPartie(contexte, fin == 0 ? depart : std::min(fin, depart)))
            return dernierJourAuTravail(contexte, debut);
    }
    return depart;
}

DayNumber debutDeLArretInitial(FileOwner& salarie, const F_ArretDeTravail& arret)
{
    const DayNumber debut = arret.ARR_DateDeDebut;
    const std::vector<ArretConnu> arrets = arretsConnus(salarie, &arret);
    ContexteEvaluation contexte(salarie);
    for (const ArretConnu& autre : arrets) {
        if (autre.jours.debut < debut && estUneSuite(contexte, autre, debut))
            return autre.jours.debut;
    }
    return debut;
}

} // namespace ravo
