// An employee's absences in the declaration, as his payslips and his events tell them.
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "features/dadsu/rules/generation/generator.h"

namespace ravo {
namespace {

constexpr auto codeChomage = "07";
constexpr auto codeSansSolde = "05", codeParental = "08", codeAutre = "99";

int weeksOf(const Periode& days)
{
    constexpr int week = 7;
    return daysBetween(DonneLundiDeLaSemaine(days.debut), days.fin) / week + 1;
}

} // namespace

std::vector<F_GHRSAL> Generateur::eventsOf(const Salarie& employee, const Periode& jours)
{
    std::vector<F_GHRSAL> own;
    const auto events = file<F_GHRSAL>();
    PrepareCleEvenementSalarieValidite(events, employee.salarie.SA_No_Salarie, jours.debut, 0);
    for (const F_GHRSAL& event : recordsOf(events, 3, &F_GHRSAL::SA_No_Salarie)) {
        if (event.EV_DateValidite > jours.fin)
            break;
        own.push_back(event);
    }
    return own;
}

// DADSU_PeriodeDeLEvenement. An absence may run over periods that follow one another, unless he
// enters or leaves the public pension schemes meanwhile.
std::optional<Generateur::PeriodeDAbsence> Generateur::periodOfAbsence(Salarie& employee,
                                                                       const Periode& absence)
{
    if (silent() || genre_ == GenreDADSU::Assurances)
        return PeriodeDAbsence{.avant = silent()};
    const auto isPublic = [](const PeriodeComplete& period) {
        return std::ranges::any_of(period.organismes, [](const F_TDU_ORGANISME& each) {
            return each.Organisme == "I0001" || each.Organisme == "I0002";
        });
    };
    std::optional<PeriodeDAbsence> found;
    std::optional<bool> wasPublic;
    DayNumber end = 0;
    for (const PeriodeComplete& each : employee.periodes) {
        const F_TDU_PERIODE& p = each.periode;
        if (each.apresDepart)
            continue;
        if (end == 0 && absence.debut < p.Debut)
            return PeriodeDAbsence{.avant = true, .contrat = p.ReferenceContrat};
        if (p.Debut > absence.fin)
            break;
        const bool follows = end == 0 || p.Debut == addDays(end, 1) || p.Debut <= absence.debut;
        if (follows && p.Fin >= absence.fin) {
            if (wasPublic.value_or(isPublic(each)) != isPublic(each))
                return std::nullopt;
            found = {.contrat = p.ReferenceContrat};
        }
        if (end == 0)
            wasPublic = isPublic(each);
        if (follows)
            end = p.Fin;
    }
    return found;
}

Generateur::Absences Generateur::absencesOf(Salarie& employee)
{
    constexpr int bitExclu = 1;
    std::vector<Absence> known;
    for (const F_GHRSAL& event : eventsOf(employee, employee.actif)) {
        const F_TAB* motif =
            event.TA_Motif.isBlank() ? nullptr : code(TypeTable::MotifAbsence, event.TA_Motif);
        // An absence may end in a month on days when he wouldn't have worked.
        const bool isCounted = event.EV_Valeur != 0 ||
                               event.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret ||
                               event.EV_FlagsControl.test(EtatEvenement::Suite);
        if (!event.EV_FlagsControl.test(bitExclu) && isCounted && motif &&
            !motif->TA_CodeDADSU.isBlank())
            known.push_back({.evenement = event, .code = motif->TA_CodeDADSU});
    }
    correctStoppages(known);
    takeOutGivenBack(known);
    findShortTime(employee, known);
    std::erase_if(known, [this](const Absence& each) { return isPartOfADay(each); });

    Absences absences;
    for (Absence& absence : known) {
        const F_GHRSAL& event = absence.evenement;
        const Periode jours{event.EV_PeriodeDebut, event.EV_PeriodeFin};
        absence.jours = daysBetween(jours.debut, jours.fin) + 1;
        absences.jours += absence.jours;
        if (absence.code == codeChomage)
            absences.joursDeChomage += absence.jours;
        const auto period = periodOfAbsence(employee, jours);
        if (!period || !isOfDeclaredOrigin(event))
            continue;
        absence.periode = *period;
        if (!continueAbsence(employee, absences.declarees, absence))
            absences.declarees.push_back(absence);
    }
    return absences;
}

// Closed payslips keep the stoppage as it was known. A later one gives back its last hours, or
// takes off more, on a day of its own.
void Generateur::correctStoppages(std::vector<Absence>& absences)
{
    const auto isOf = [](const Absence& each, int stoppage) {
        return each.evenement.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret &&
               each.evenement.EV_NumeroDeLaFicheDOrigine == stoppage;
    };
    for (const Absence& each : absences) {
        double hours = each.evenement.EV_Valeur;
        if (const int stoppage = arretRegularise(each.evenement)) {
            for (Absence& taken : absences | std::views::reverse) {
                if (!isOf(taken, stoppage))
                    continue;
                const double now = std::max(0.0, taken.evenement.EV_Valeur + hours);
                hours -= now - taken.evenement.EV_Valeur;
                taken.evenement.EV_Valeur = now;
            }
        }
    }
    const auto stoppages = file<F_ArretDeTravail>();
    std::erase_if(absences, [&](Absence& each) {
        F_GHRSAL& event = each.evenement;
        PrepareCleArretDeTravailId(stoppages, event.EV_NumeroDeLaFicheDOrigine);
        if (!isOf(each, event.EV_NumeroDeLaFicheDOrigine) || !found(SCHERCHER(stoppages, 2)))
            return event.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Regularisation;
        const DayNumber end = DonneFinDeMois(event.EV_PeriodeFin);
        event.EV_PeriodeFin = std::min(end, stoppages->ARR_DateDeFin.get());
        return event.EV_PeriodeFin < event.EV_PeriodeDebut;
    });
}

// An absence that turns out not to have been one is entered again, below 0, for the days that a
// later payslip gives back.
void Generateur::takeOutGivenBack(std::vector<Absence>& absences)
{
    const auto isAway = [](const Absence& each) { return each.evenement.EV_Valeur >= 0; };
    const auto firstBack = std::stable_partition(absences.begin(), absences.end(), isAway);
    const std::vector<Absence> givenBack(firstBack, absences.end());
    absences.erase(firstBack, absences.end());
    for (const Absence& each : givenBack) {
        const F_GHRSAL& back = each.evenement;
        const auto taken = std::ranges::find_if(absences, [&](const Absence& other) {
            const F_GHRSAL& event = other.evenement;
            return event.NE_CodeNature == back.NE_CodeNature &&
                   event.EV_PeriodeDebut <= back.EV_PeriodeDebut &&
                   event.EV_PeriodeFin >= back.EV_PeriodeFin;
        });
        if (taken == absences.end())
            continue;
        F_GHRSAL& event = taken->evenement;
        event.EV_Valeur += back.EV_Valeur;
        if (event.EV_PeriodeFin == back.EV_PeriodeFin)
            event.EV_PeriodeFin = addDays(back.EV_PeriodeDebut, -1);
        else if (event.EV_PeriodeDebut == back.EV_PeriodeDebut)
            event.EV_PeriodeDebut = addDays(back.EV_PeriodeFin, 1);
        if (event.EV_PeriodeFin < event.EV_PeriodeDebut)
            absences.erase(taken);
    }
}

// Who came late was on no leave, nor who took half a day of one, and the file tells days.
bool Generateur::isPartOfADay(const Absence& absence)
{
    constexpr double precision = 0.005;
    const F_GHRSAL& event = absence.evenement;
    const bool isLeave =
        absence.code == codeSansSolde || absence.code == codeParental || absence.code == codeAutre;
    if (!isLeave)
        return false;
    ContexteEvaluation contexte(owner_);
    const F_GHR* nature = contexte.donnees->nature(event.NE_CodeNature);
    return nature && compteEnHeures(*contexte.donnees, *nature) &&
           event.EV_Valeur < heuresDAbsence(contexte, event.EV_PeriodeDebut) - precision;
}

// Short-time work is entered as unpaid hours, which an item of the same payslip then pays. Of bad
// weather it doesn't pay the first hour of each week.
void Generateur::findShortTime(const Salarie& employee, std::vector<Absence>& absences)
{
    constexpr int heuresDeChomage = 6, intemperies = 20; // of Declaration::Dadsu
    DayNumber last = 0;
    for (const BulletinPaye& bulletin : employee.paie.bulletins()) {
        const DayNumber date = bulletin.affectation.HA_Date;
        const Periode since{addDays(std::exchange(last, date), 1), date};
        double paid = 0;
        bool isBadWeather = false;
        for (const RubriqueDeclaree& item : rubriques_) {
            const int sens = sensDeclare(item.rubrique, Declaration::Dadsu, heuresDeChomage);
            if (sens == 0)
                continue;
            const double hours =
                employee.paie.rubrique(item.rubrique.RU_Rubrique, Colonne::Nombre, {date, date});
            paid += sens * hours;
            isBadWeather |=
                hours != 0 && sensDeclare(item.rubrique, Declaration::Dadsu, intemperies) != 0;
        }
        std::vector<Absence*> unpaid;
        for (Absence& absence : absences) {
            const DayNumber counted = absence.evenement.EV_DateValidite;
            if (paid <= 0 || counted < since.debut || counted > since.fin)
                continue;
            if (absence.code == codeChomage)
                paid -= absence.evenement.EV_Valeur;
            else if (absence.code == codeSansSolde)
                unpaid.push_back(&absence);
        }
        // Those that follow one another and have just these hours: others may be true leave.
        constexpr double precision = 0.005;
        for (auto first = unpaid.begin(); paid > precision && first != unpaid.end(); ++first) {
            double hours = 0;
            const auto end = std::find_if(first, unpaid.end(), [&](const Absence* each) {
                hours += each->evenement.EV_Valeur;
                return hours > paid - precision;
            });
            if (end == unpaid.end())
                continue;
            const int firstHours = isBadWeather ? weeksOf({(*first)->evenement.EV_PeriodeDebut,
                                                           (*end)->evenement.EV_PeriodeFin})
                                                : 0;
            if (hours > paid + firstHours + precision)
                continue;
            std::for_each(first, end + 1, [](Absence* each) { each->code = codeChomage; });
            break;
        }
    }
}

// A leave is entered, or cut, month by month, and declared as one.
bool Generateur::continueAbsence(Salarie& employee, std::vector<Absence>& declared,
                                 const Absence& next)
{
    const F_GHRSAL& event = next.evenement;
    const auto sameKind = [&](const Absence& each) {
        const F_GHRSAL& former = each.evenement;
        return each.code == next.code && former.NE_CodeNature == event.NE_CodeNature &&
               former.TA_Motif == event.TA_Motif &&
               former.EV_UniteCaisseCP == event.EV_UniteCaisseCP &&
               former.EV_TypeDeLaFicheDOrigine == event.EV_TypeDeLaFicheDOrigine &&
               former.EV_NumeroDeLaFicheDOrigine == event.EV_NumeroDeLaFicheDOrigine &&
               addDays(former.EV_PeriodeFin, 1) == event.EV_PeriodeDebut;
    };
    const auto former = std::ranges::find_if(declared, sameKind);
    if (former == declared.end())
        return false;
    const auto period =
        periodOfAbsence(employee, {former->evenement.EV_PeriodeDebut, event.EV_PeriodeFin});
    if (!period)
        return false;
    former->periode = *period;
    former->evenement.EV_PeriodeFin = event.EV_PeriodeFin;
    former->evenement.EV_Valeur += event.EV_Valeur;
    former->jours += next.jours;
    return true;
}

// What came from a stoppage is not declared twice, nor when the stoppage itself is not.
bool Generateur::isOfDeclaredOrigin(const F_GHRSAL& event)
{
    constexpr Byte arretNonDeclare = 0x10;
    if (event.EV_TypeDeLaFicheDOrigine != OrigineEvenement::Arret)
        return event.EV_TypeDeLaFicheDOrigine != OrigineEvenement::Regularisation &&
               event.EV_TypeDeLaFicheDOrigine != OrigineEvenement::ArretIndemnise;
    const auto stoppages = file<F_ArretDeTravail>();
    PrepareCleArretDeTravailId(stoppages, event.EV_NumeroDeLaFicheDOrigine);
    return found(SCHERCHER(stoppages, 2)) && !(stoppages->ARR_Statut & arretNonDeclare);
}

// Without its amounts.
F_TDU_EVENEMENT Generateur::absenceRecord(const Salarie& employee, const Absence& absence)
{
    constexpr const char* unites[] = {"01", "03", "07", "09"};
    const F_GHRSAL& event = absence.evenement;
    F_TDU_EVENEMENT record;
    record.TDU_Declaration = declaration_.IdDeclaration;
    record.NumeroSalarie = int(employee.salarie.SA_No_Salarie);
    record.Code = absence.code.left(2);
    record.Debut = event.EV_PeriodeDebut;
    record.Fin = event.EV_PeriodeFin;
    if (event.EV_UniteCaisseCP < std::size(unites))
        record.Unite = unites[event.EV_UniteCaisseCP];
    record.Valeur = arrondi(event.EV_Valeur * 100);
    record.AvantPeriode = absence.periode.avant ? "01" : "00";
    const auto natures = file<F_GHR>();
    if (readNature(natures, event.NE_CodeNature))
        record.Qualifiant = natures->NE_QualifiantUniteDeTemps ? "02" : "01";
    if (genre_ == GenreDADSU::Mensuelle)
        record.ReferenceContrat = absence.periode.contrat;
    return record;
}

// DADSU_EcritPeriodesEvenements
void Generateur::writeAbsences(Salarie& employee)
{
    const Absences absences = absencesOf(employee);
    // What was paid during the absences, shared out by their days.
    double maintained = 0;
    double other = 0;
    for (const RubriqueDeclaree& item : rubriques_) {
        const int code = item.rubrique.RU_Rubrique;
        if (const int sens = sensDeclare(item.rubrique, Declaration::Dadsu, 15))
            maintained += sens * employee.paie.rubrique(code, Colonne::Base, employee.actif);
        if (const int sens = sensDeclare(item.rubrique, Declaration::Dadsu, 4))
            other += sens * employee.paie.rubrique(code, Colonne::MontantSalarial, employee.actif);
    }
    for (const Absence& absence : absences.declarees) {
        F_TDU_EVENEMENT record = absenceRecord(employee, absence);
        const auto bulletins = employee.paie.bulletins();
        const auto payslip = std::ranges::find_if(bulletins, [&](const BulletinPaye& each) {
            return each.affectation.HA_Date >= record.Debut;
        });
        const DayNumber paidOn =
            payslip == bulletins.end() ? record.Fin.get() : payslip->affectation.HA_Date.get();
        if (parametres_.avecEvenements &&
            paysOrganisationOf(RetraitePublique, employee, {record.Debut, paidOn})) {
            record.AvecMontant = "01";
            record.Montant = std::max(0.0, arrondi(maintained * absence.jours / absences.jours, 2));
        }
        if (genre_ != GenreDADSU::TDS && absence.code == codeChomage &&
            absences.joursDeChomage != 0)
            record.MontantAutre = arrondi(other * absence.jours / absences.joursDeChomage, 2);
        if (record.AvecMontant.isEmpty() && record.Unite.isEmpty())
            continue;
        if (silent())
            reportAbsence(employee, absence);
        else
            create(record);
    }
}

void Generateur::reportAbsence(Salarie& employee, const Absence& absence)
{
    const F_TAB* motif = code(TypeTable::MotifAbsence, absence.evenement.TA_Motif);
    LigneRapportDADSU ligne;
    ligne.debut = absence.evenement.EV_PeriodeDebut;
    ligne.fin = absence.evenement.EV_PeriodeFin;
    ligne.motifDebut = absence.code + ' ' +
                       (motif->TA_CodeDADSU == absence.code ? motif->TA_Intitule.text()
                                                            : QString("Chômage partiel"));
    report(employee, LigneRapportDADSU::Evenement, ligne);
}

} // namespace ravo
