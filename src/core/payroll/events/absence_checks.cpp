#include "core/payroll/events/absence_checks.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/links/stoppages.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/journal.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_while_away.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <QScopedValueRollback>
#include <cmath>
#include <set>

namespace ravo {

namespace {

// Typed twice: it may fit into its day all the same.
bool isSameAgain(const Absence& a, const Absence& b)
{
    const auto said = [](const Absence& absence) {
        const F_GHRSAL& e = absence.evenement();
        return std::tuple(e.NE_CodeNature, e.EV_PeriodeDebut.get(), e.EV_PeriodeFin.get(),
                          e.EV_HeureDebut.get(), e.EV_HeureFin.get(), e.EV_ApresMidi, e.EV_Matin);
    };
    return said(a) == said(b) && std::abs(a.nombre() - b.nombre()) < NegligibleAbsence;
}

// Whether others gave back these days before, or the same number.
bool isGivenBackAgain(const Absence& rendue, std::span<const Absence> absences)
{
    const F_GHRSAL& e = rendue.evenement();
    const bool again = std::ranges::any_of(absences, [&](const Absence& autre) {
        return &autre != &rendue && isSameAgain(rendue, autre);
    });
    for (int rank = e.EV_PeriodeDebut; !again && rank <= e.EV_PeriodeFin; ++rank) {
        const auto jour = DayNumber(rank);
        const JourRetenu compte = jourRetenu(absences, e.NE_CodeNature, jour);
        const double avant = compte.rendu + rendue.nombreDuJour(jour);
        if (compte.retenu > 0 && avant > NegligibleAbsence &&
            compte.rendu > compte.retenu + NegligibleAbsence)
            return true;
    }
    return again;
}

} // namespace

Periode joursComptesDeuxFois(const Absence& a, const Absence& b, std::span<const Absence> absences)
{
    if (!ontDesHeuresCommunes(a.evenement(), b.evenement()))
        return {};
    const DayNumber debut = std::max(a.evenement().EV_PeriodeDebut, b.evenement().EV_PeriodeDebut);
    const DayNumber fin = std::min(a.evenement().EV_PeriodeFin, b.evenement().EV_PeriodeFin);
    const bool again = isSameAgain(a, b);
    Periode jours;
    for (int rank = debut; rank <= fin; ++rank) {
        const auto jour = DayNumber(rank);
        const double premiere = a.partDuJour(jour), seconde = b.partDuJour(jour);
        // Beside half a day of leave, the other half may have 4 of 7 hours.
        const bool isHalf = a.isLeave() != b.isLeave() && (a.isLeave() ? premiere : seconde) == 0.5;
        const double wholeDay = isHalf ? 1.1 : 1 + NegligibleAbsence;
        if (premiere == 0 || seconde == 0)
            continue;
        const JourRetenu deA = jourRetenu(absences, a.evenement().NE_CodeNature, jour);
        const JourRetenu deB = jourRetenu(absences, b.evenement().NE_CodeNature, jour);
        const bool areHalves = premiere == 0.5 && seconde == 0.5; // a morning and an afternoon
        const bool counted = again && !areHalves && deA.rendu == 0;
        if (!counted && premiere * deA.partRestante() + seconde * deB.partRestante() <= wholeDay)
            continue;
        jours = {jours.debut != 0 ? jours.debut : jour, jour};
    }
    // Leave also takes days off, such as a Saturday: they are to be given back with the others.
    const Absence& conge = a.isLeave() ? a : b;
    bool someGivenBack = false;
    for (int rank = debut; rank <= fin; ++rank)
        someGivenBack |=
            jourRetenu(absences, conge.evenement().NE_CodeNature, DayNumber(rank)).rendu != 0;
    const bool isWhole = jours.debut != 0 && a.isLeave() != b.isLeave() && !someGivenBack;
    return isWhole ? Periode{debut, fin} : jours;
}

namespace {

QString number(double valeur)
{
    return CALCCST_FormateReel(0, 2, valeur).trimmed();
}

bool estPayee(ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
    return nature && estPayeeCommeTravail(*contexte.donnees, *nature);
}

// What a closed payslip has counted stays, and another line gives its days back: a leave first, of
// two that were. Another stoppage corrects the record of the one that was paid.
const Absence* aRendre(ContexteEvaluation& contexte, const Absence& a, const Absence& b)
{
    const auto isAStoppage = [&](const Absence& absence) {
        return contexte.donnees->nature(absence.evenement().NE_CodeNature)->NE_ArretsDeTravail != 0;
    };
    const bool anyStoppage = isAStoppage(a) != isAStoppage(b);
    const auto isSettled = [&](const Absence& absence) {
        const F_GHRSAL& e = absence.evenement();
        return e.IdGHrSal != 0 && (anyStoppage || !vientDUnArret(*contexte.donnees, e)) &&
               !estPayee(contexte, e) && estPaye(contexte, e);
    };
    if (a.evenement().NE_CodeNature == b.evenement().NE_CodeNature)
        return nullptr;
    const auto& [first, second] = a.isLeave() ? std::tie(a, b) : std::tie(b, a);
    return isSettled(first) ? &first : isSettled(second) ? &second : nullptr;
}

QString texteDesJoursCommuns(ContexteEvaluation& contexte, const Absence& a, const Absence& b,
                             const Periode& jours)
{
    const QString debut = FormateDate(jours.debut), fin = FormateDate(jours.fin);
    const Absence* payee = aRendre(contexte, a, b);
    if (!payee)
        return programText(u"CAL16").arg(debut, fin);
    const bool isOfAStoppage = vientDUnArret(*contexte.donnees, payee->evenement());
    return programText(isOfAStoppage ? u"CAL21A" : u"CAL21")
        .arg(debut, fin, payee->titre(), number(-payee->nombreEntre(jours)));
}

struct Examen {
    ContexteEvaluation& contexte;
    std::span<const F_GHRSAL> remplacees = {};
    std::vector<Absence> absences = {}; // those examined, then all others of their days
    std::size_t examinees = 0;
    DayNumber premierJourRegle = 0; // earlier days were paid elsewhere
    std::vector<DouteAbsence> doutes = {};

    template <typename... Values>
    void say(DouteAbsence::Genre genre, QStringView cle, const Absence& absence,
             const Values&... values)
    {
        const Periode jours = absence.jours();
        doutes.push_back({genre, jours,
                          programText(cle).arg(absence.titre(), FormateDate(jours.debut),
                                               FormateDate(jours.fin), values...)});
    }
};

bool isSound(ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    // What a departure has cut off counts nowhere.
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    const bool cutOff =
        e.EV_FlagsControl.test(EtatEvenement::Suite) && depart != 0 && e.EV_PeriodeDebut > depart;
    return !isCancelled(e) && !cutOff && e.EV_PeriodeDebut != 0 &&
           e.EV_PeriodeFin >= e.EV_PeriodeDebut;
}

// Adds the stored absences that share a day with those examined, but for those that are given: they
// are examined themselves, or about to go.
void addOthers(Examen& examen, std::initializer_list<std::span<const F_GHRSAL>> given)
{
    ContexteEvaluation& contexte = examen.contexte;
    Periode jours{DateSansFin, 0};
    for (const Absence& absence : examen.absences) {
        jours.debut = std::min(jours.debut, absence.jours().debut);
        jours.fin = std::max(jours.fin, absence.jours().fin);
    }
    const std::vector<F_GHRSAL> stored = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, jours);
    const bool someCut = std::ranges::any_of(
        stored, [](const F_GHRSAL& e) { return e.EV_FlagsControl.test(EtatEvenement::Suite); });
    std::set<int> known;
    for (const F_GHRSAL& e : given | std::views::join) {
        known.insert(e.IdGHrSal);
        if (!someCut || e.IdGHrSal == 0)
            continue;
        for (const F_GHRSAL& partie : partiesOuvertes(contexte, e)) // it may stand for all of them
            known.insert(partie.IdGHrSal);
    }
    for (const F_GHRSAL& autre : stored) {
        const auto isNear = [&](const Absence& a) { return sharesADay(a.evenement(), autre); };
        if (!known.contains(autre.IdGHrSal) && isSound(contexte, autre) &&
            estUneAbsence(*contexte.donnees, autre) &&
            std::ranges::any_of(examen.absences | std::views::take(examen.examinees), isNear))
            examen.absences.emplace_back(contexte, autre);
    }
}

void doubtWhatIsGivenBack(Examen& examen, const Absence& absence)
{
    const F_GHRSAL& e = absence.evenement();
    double pris = 0, rendu = 0;
    bool comparable = true;
    for (const Absence& autre : examen.absences) {
        const double nombre = autre.nombre();
        if (autre.evenement().NE_CodeNature == e.NE_CodeNature)
            (nombre > 0 ? pris : rendu) += std::abs(nombre);
        else if (nombre > 0 && sharesADay(e, autre.evenement()))
            comparable = false; // it may count days where this one counts hours
    }
    const bool tooMuch = comparable && rendu > pris + NegligibleAbsence;
    if (tooMuch && pris == 0 && absence.isLeave() && suitUnConge(examen.contexte, e))
        return;
    if (tooMuch && pris == 0)
        examen.say(DouteAbsence::RienARendre, u"TPSANE", absence);
    else if (tooMuch)
        examen.say(DouteAbsence::RienARendre, u"TPSATR", absence, number(rendu), number(pris));
    else if (isGivenBackAgain(absence, examen.absences))
        examen.say(DouteAbsence::RienARendre, u"TPSADR", absence);
}

// These two answer whether nothing is withheld at all: nothing else is then doubtful.
bool doubtHiring(Examen& examen, const Absence& absence)
{
    const F_RENSSAL& fiche = *examen.contexte.fiche;
    if (!precedeLEmbauche(*examen.contexte.donnees, fiche, absence.evenement()))
        return false;
    examen.say(DouteAbsence::AvantLEmbauche, u"TPSAEM", absence,
               FormateDate(fiche.FP_Societe_.DateDEmbauche));
    return true;
}

// A later date of validity has it withheld all the same.
bool doubtPaidElsewhere(Examen& examen, const Absence& absence)
{
    const F_GHRSAL& e = absence.evenement();
    if (std::max(e.EV_PeriodeFin, e.EV_DateValidite) >= examen.premierJourRegle)
        return false;
    examen.say(DouteAbsence::RegleeAilleurs, u"TPSARE", absence);
    return true;
}

// Whoever has left has no payslip to come: it only counts if one that is closed has taken it.
bool doubtDeparture(Examen& examen, const Absence& absence)
{
    const F_RENSSAL& fiche = *examen.contexte.fiche;
    const F_GHRSAL& e = absence.evenement();
    const auto isTaken = [&](const F_GHRSAL& stored) {
        return stored.IdGHrSal != 0 && stored.EV_DateValidite <= fiche.FP_Salaire_.DateDeCloture &&
               stored.EV_PeriodeDebut <= e.EV_PeriodeDebut &&
               stored.EV_PeriodeFin >= e.EV_PeriodeFin;
    };
    if (!departDejaPaye(fiche) || e.EV_PeriodeDebut > fiche.FP_Societe_.DateDepart || isTaken(e) ||
        std::ranges::any_of(examen.remplacees, isTaken))
        return false;
    examen.say(DouteAbsence::SansBulletin, u"TPSADP", absence);
    return true;
}

void doubtYear(Examen& examen, const Absence& absence)
{
    constexpr int monthsPerYear = 12;
    const DayNumber avant = AjouteMois(absence.evenement().EV_PeriodeDebut, -monthsPerYear);
    if (contient(SocieteCourante->DonnePAI().DonneMoisDePaie(), avant))
        examen.say(DouteAbsence::DansUnAn, u"TPSANN", absence, FormateDate(avant));
}

void doubtNumber(Examen& examen, const Absence& absence)
{
    if (absence.isTooLarge())
        examen.say(DouteAbsence::NombreTropGrand, absence.isLeave() ? u"TPSAJR" : u"TPSAHR",
                   absence, number(absence.nombre()), number(absence.place()));
}

// Who is told to have been paid as at work lost none of his pay then. But an absence that is learnt
// later corrects that, and a training may be longer than the days of it that he missed.
bool seContredisent(ContexteEvaluation& contexte, const Absence& a, const Absence& b)
{
    const auto isLeftOut = [&](const Absence& absence, const Absence& autre) {
        const F_GHRSAL &e = absence.evenement(), &other = autre.evenement();
        const bool isOlder =
            e.IdGHrSal != 0 && (other.IdGHrSal == 0 || other.IdGHrSal > e.IdGHrSal);
        const bool isLonger =
            e.EV_PeriodeDebut < other.EV_PeriodeDebut || e.EV_PeriodeFin > other.EV_PeriodeFin;
        return estPayee(contexte, e) &&
               (isOlder || estPayee(contexte, other) ||
                (isLonger && contexte.donnees->nature(e.NE_CodeNature)
                                 ->NE_BaseDeCalcul.test(OptionNature::AbsenceDeFormation)));
    };
    return !isLeftOut(a, b) && !isLeftOut(b, a);
}

// Of two that are examined, the second names the days of both.
void doubtSharedDays(Examen& examen, std::size_t rang)
{
    const Absence& absence = examen.absences[rang];
    for (std::size_t other = 0; other < examen.absences.size(); ++other) {
        const Absence& autre = examen.absences[other];
        const bool isCompared = other < rang || other >= examen.examinees;
        if (!isCompared || autre.nombre() <= 0 ||
            !sharesADay(absence.evenement(), autre.evenement()) ||
            !seContredisent(examen.contexte, absence, autre))
            continue;
        const Periode jours = joursComptesDeuxFois(absence, autre, examen.absences);
        if (jours.debut != 0)
            examen.doutes.push_back({DouteAbsence::CompteeDeuxFois, jours,
                                     texteDesJoursCommuns(examen.contexte, absence, autre, jours)});
    }
}

// A leave that was told after the hours of its days replaces them.
bool peutContredire(const F_GHRSAL& heures, const Absence& absence)
{
    if (heures.EV_FlagsControl.test(EtatEvenement::Importe))
        return true;
    const int connue = absence.evenement().IdGHrSal;
    const bool isLater = absence.isLeave() && connue != 0 && heures.IdGHrSal > connue;
    return !estCommePrevu(heures) && (absence.laisseLesHeuresFaites() || isLater);
}

// By his clock, as a doctor may let him: some hours of other days than the one on which he fell
// ill.
bool travailleUnPeu(ContexteEvaluation& contexte, const Absence& absence)
{
    constexpr double wholeDay = 0.9;
    return std::ranges::any_of(absence.heuresFaites(), [&](const auto& faites) {
        const auto& [jour, heures] = faites;
        return jour > absence.jours().debut && heures < wholeDay * heuresDAbsence(contexte, jour);
    });
}

// Whether work outside the times of that day contradicts the absence. Nobody works during a
// stoppage, but on its first day he may have until he saw the doctor. Who is away without pay may
// be called, and a day off that he works parts his absence, while it can still be parted.
bool exclutLeTravail(ContexteEvaluation& contexte, const Absence& absence, DayNumber jour)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const F_GHRSAL& e = absence.evenement();
    if (donnees.nature(e.NE_CodeNature)->NE_ArretsDeTravail != 0)
        return !travailleUnPeu(contexte, absence) &&
               std::ranges::any_of(arretsConnus(contexte.fichiers), [=](const ArretConnu& arret) {
                   const auto [debut, fin] = arret.jours;
                   return debut < jour && (fin == 0 || jour <= fin);
               });
    const bool hasBegun = jour > e.EV_PeriodeDebut || e.EV_FlagsControl.test(EtatEvenement::Suite);
    return hasBegun && !estChomee(donnees, e) && !isPaidEvent(contexte, e) &&
           heuresDAbsence(contexte, jour) <= NegligibleAbsence;
}

// All that he was clocked for on a day, if some of it is outside its times: the absence takes none
// of that.
double heuresHorsDeLAbsence(ContexteEvaluation& contexte, const Absence& absence, DayNumber jour)
{
    if (!absence.laisseLesHeuresFaites() || !contient(absence.jours(), jour))
        return 0;
    double heures = 0;
    bool someOutside = false;
    for (const F_GHRSAL& e :
         evenementsDuJour(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                          parametresTemps().NatureHTrav, jour)) {
        if (isCancelled(e) || estCommePrevu(e))
            continue;
        heures += valeurEvenement(e);
        someOutside |= estHorsDesHeuresRetenues(contexte, e);
    }
    return heures > NegligibleAbsence && someOutside && exclutLeTravail(contexte, absence, jour)
               ? heures
               : 0;
}

// Only one of both is true. Who works a part of a day is absent for the others.
void doubtClockedDays(Examen& examen, const Absence& absence)
{
    ContexteEvaluation& contexte = examen.contexte;
    std::set<DayNumber> pointes;
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                               absence.jours())) {
        if (e.NE_CodeNature == parametresTemps().NatureHTrav && peutContredire(e, absence))
            pointes.insert(e.EV_PeriodeDebut);
    }
    const ShortString<4>& nature = absence.evenement().NE_CodeNature;
    QStringList dates;
    double ensemble = 0;
    Periode jours;
    for (const DayNumber jour : pointes) {
        const double enPlus = heuresHorsDeLAbsence(contexte, absence, jour);
        const double heures = std::max(enPlus, heuresNoteesDansLaJournee(contexte, jour));
        const double restante = jourRetenu(examen.absences, nature, jour).partRestante();
        const double part =
            contient(absence.jours(), jour) ? absence.partDuJour(jour) * restante : 0;
        const bool isWhole = absence.laisseLesHeuresFaites()
                                 ? heures > heuresDAbsence(contexte, jour) - NegligibleAbsence
                                 : part > 1 - NegligibleAbsence;
        if (heures <= NegligibleAbsence || restante <= NegligibleAbsence ||
            !(isWhole || enPlus > 0))
            continue;
        dates << FormateDate(jour);
        ensemble += heures;
        jours = {jours.debut != 0 ? jours.debut : jour, jour};
    }
    // Its end is a fact of its own, and nothing was withheld that hours below 0 could give back.
    const bool isAStoppage =
        absence.laisseLesHeuresFaites() &&
        absence.evenement().EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret;
    if (!dates.isEmpty())
        examen.doutes.push_back({DouteAbsence::Pointee, jours,
                                 programText(isAStoppage ? u"CALPEB" : u"CALPEA")
                                     .arg(dates.join(", "), number(ensemble), absence.titre())});
}

// Nothing was typed but its dates, and his clock leaves it no hour: a foreman may fill his sheets
// as planned, and not hear of a certificate.
bool estEntierementPointee(Examen& examen, const Absence& absence)
{
    return absence.nombre() == 0 && absence.evenement().CT_Nombre.isCode() &&
           std::ranges::any_of(joursDe(absence.jours()), [&](DayNumber jour) {
               return heuresNoteesDansLaJournee(examen.contexte, jour) > 0;
           });
}

// Nothing was typed but its dates, and nothing is planned then. A stoppage may be prolonged over a
// weekend, and the end of a month may cut one off.
bool isEmptyByMistake(Examen& examen, const Absence& absence)
{
    const F_GHRSAL& e = absence.evenement();
    const F_GHR* nature = examen.contexte.donnees->nature(e.NE_CodeNature);
    return absence.nombre() == 0 && e.CT_Nombre.isCode() && nature->NE_ArretsDeTravail == 0 &&
           !e.EV_FlagsControl.test(EtatEvenement::Suite) &&
           (e.IdGHrSal == 0 || partiesOuvertes(examen.contexte, e).size() == 1);
}

// A public holiday alone, which is paid to whoever has been there for three months (article
// L3133-3). Inside a longer absence it is none.
bool isAPaidHoliday(Examen& examen, const Absence& absence)
{
    ContexteEvaluation& contexte = examen.contexte;
    const F_GHRSAL& e = absence.evenement();
    const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
    const DayNumber jour = e.EV_PeriodeDebut;
    constexpr int troisMois = 3;
    if (absence.isLeave() || nature->NE_ArretsDeTravail != 0 || e.EV_PeriodeFin != jour ||
        !compteEnHeures(*contexte.donnees, *nature) ||
        !HeuresPrevues(contexte, {jour, jour}).estFerieChome(jour))
        return false;
    if (estChomee(*contexte.donnees, e))
        return true;
    if (AjouteMois(contexte.fiche->FP_Societe_.DateDEmbauche, troisMois) > jour)
        return false;
    const Periode autour{precedentJourTravaille(contexte, addDays(jour, -1)),
                         prochainJourTravaille(contexte, addDays(jour, 1))};
    const std::vector<F_GHRSAL> voisines = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, autour);
    return std::ranges::none_of(voisines, [&](const F_GHRSAL& autre) {
        return autre.IdGHrSal != e.IdGHrSal && isSound(contexte, autre) &&
               estUneAbsence(*contexte.donnees, autre) &&
               !contient({autre.EV_PeriodeDebut, autre.EV_PeriodeFin}, jour);
    });
}

void examine(Examen& examen, std::size_t rang)
{
    const Absence& absence = examen.absences[rang];
    if (estPayee(examen.contexte, absence.evenement()))
        return absence.nombre() > 0 ? doubtSharedDays(examen, rang) : void();
    if (absence.nombre() < 0)
        return doubtWhatIsGivenBack(examen, absence);
    const bool isClocked = estEntierementPointee(examen, absence);
    const bool isEmpty = isClocked || isEmptyByMistake(examen, absence);
    if (doubtHiring(examen, absence))
        return;
    if (absence.nombre() == 0 && !isEmpty) // on days off alone
        return doubtClockedDays(examen, absence);
    if (doubtPaidElsewhere(examen, absence) || doubtDeparture(examen, absence))
        return;
    if (isAPaidHoliday(examen, absence))
        return examen.say(DouteAbsence::RienDePrevu, u"TPSAFE", absence);
    if (isEmpty) {
        return examen.say(DouteAbsence::RienDePrevu,
                          absence.isLeave() ? u"TPSASH"
                          : isClocked       ? u"TPSAPO"
                                            : u"TPSASN",
                          absence);
    }
    doubtYear(examen, absence);
    doubtNumber(examen, absence);
    doubtSharedDays(examen, rang);
    doubtClockedDays(examen, absence);
}

} // namespace

std::vector<DouteAbsence> doutesSurLesAbsences(ContexteEvaluation& contexte,
                                               std::span<const F_GHRSAL> absences,
                                               std::span<const F_GHRSAL> supprimees)
{
    Examen examen{.contexte = contexte, .remplacees = supprimees};
    for (const F_GHRSAL& absence : absences) {
        if (isSound(contexte, absence) &&
            (estUneAbsence(*contexte.donnees, absence) || estPayee(contexte, absence)))
            examen.absences.emplace_back(contexte, absence);
    }
    examen.examinees = examen.absences.size();
    if (examen.examinees == 0)
        return {};
    addOthers(examen, {absences, supprimees});
    addRegularisations(contexte, examen.absences);
    examen.premierJourRegle = premierJourRegleIci(*contexte.fiche);

    for (std::size_t rang = 0; rang < examen.examinees; ++rang)
        examine(examen, rang);
    return std::move(examen.doutes);
}

QStringList textesDesDoutes(const std::vector<DouteAbsence>& doutes)
{
    QStringList textes;
    for (const DouteAbsence& doute : doutes)
        textes << doute.texte;
    textes.removeDuplicates();
    return textes;
}

std::vector<F_GHRSAL> absencesDesJoursTravailles(ContexteEvaluation& contexte,
                                                 std::span<const F_GHRSAL> travail)
{
    std::map<int, F_GHRSAL> absences;
    for (const F_GHRSAL& heures : travail) {
        for (const F_GHRSAL& e : evenementsDeLaPeriode(
                 contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                 {heures.EV_PeriodeDebut, heures.EV_PeriodeDebut})) {
            if (estUneAbsence(*contexte.donnees, e) && valeurEvenement(e) > 0)
                absences[e.IdGHrSal] = e;
        }
    }
    const auto found = std::views::values(absences);
    return {found.begin(), found.end()};
}

void nommeLesDoutes(ContexteEvaluation& contexte, std::span<const F_GHRSAL> absences)
{
    for (const QString& texte : textesDesDoutes(doutesSurLesAbsences(contexte, absences)))
        contexte.report(texte);
}

bool confirmeLesAbsences(ContexteEvaluation& contexte, std::span<const F_GHRSAL> absences,
                         std::span<const F_GHRSAL> supprimees)
{
    const QStringList textes =
        textesDesDoutes(doutesSurLesAbsences(contexte, absences, supprimees));
    return textes.isEmpty() || MAIN_AfficheBoite(Boite::Question, textes.join(u'\n'),
                                                 programText(u"TPSAQU")) == Reponse::Oui;
}

} // namespace ravo
