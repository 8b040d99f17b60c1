#include "core/payroll/events/absence_checks.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/links/stoppages.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/journal.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <QScopedValueRollback>

#include <cmath>
#include <set>

namespace ravo {

namespace {

constexpr double Negligible = 0.005;

// The cumuls of hours of absence.
constexpr bool isOfAbsence(int cumul)
{
    return cumul >= 100 && cumul <= 111;
}

int daysOf(const F_GHRSAL& e)
{
    return daysBetween(e.EV_PeriodeDebut, e.EV_PeriodeFin) + 1;
}

bool sharesADay(const F_GHRSAL& a, const F_GHRSAL& b)
{
    return a.EV_PeriodeDebut <= b.EV_PeriodeFin && b.EV_PeriodeDebut <= a.EV_PeriodeFin;
}

// Leave is counted in days. What feeds hours of absence is in hours, though it may print its dates
// as leave does.
bool estUnConge(DonneesDePaie& donnees, const F_GHR& nature)
{
    return nature.NE_ImprimableBulletin && !compteEnHeures(donnees, nature);
}

// In the overtime of its week, whoever pays it.
bool compteCommeTravail(DonneesDePaie& donnees, const F_GHR& nature)
{
    return estUnConge(donnees, nature) || estPayeParLaCaisse(donnees, nature);
}

// One absence, as it counts on each of its days.
class Absence {
public:
    Absence(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
        : contexte_(contexte), evenement_(evenement),
          nature_(*contexte.donnees->nature(evenement.NE_CodeNature)), nombre_(quantity())
    {
    }

    const F_GHRSAL& evenement() const { return evenement_; }
    Periode jours() const { return {evenement_.EV_PeriodeDebut, evenement_.EV_PeriodeFin}; }
    double nombre() const { return nombre_; }
    bool isLeave() const { return estUnConge(*contexte_.donnees, nature_); }
    bool compteCommeTravail() const
    {
        return ravo::compteCommeTravail(*contexte_.donnees, nature_);
    }
    QString titre() const { return nature_.NE_Intitule; }

    // The most that its dates can hold. On days off alone, the hours of as many days of work.
    double place() const
    {
        const Periode jours = this->jours();
        const auto& presence = contexte_.fiche->FP_Societe_;
        if (!isLeave()) {
            const double heures = heuresDe(jours);
            const int employed = daysBetween(std::max(jours.debut, presence.DateDEmbauche.get()),
                                             presence.DateDepart != 0
                                                 ? std::min(jours.fin, presence.DateDepart.get())
                                                 : jours.fin) +
                                 1;
            return heures != 0 ? std::min(heures, heuresDesSemaines(jours)) - heuresTravaillees()
                               : std::max(employed, 0) * journeeDeTravail(jours.debut);
        }
        const DayNumber veille =
            addDays(prochainJourTravaille(contexte_, addDays(jours.fin, 1)), -1);
        const int workable = daysBetween(jours.debut, veille) + 1 -
                             TFSSDates::NombreJoursDeLaSemaine(Dimanche, jours.debut, veille);
        return std::max(daysOf(evenement_), workable);
    }

    // What follows from the dates fits them.
    bool isTooLarge() const
    {
        return !evenement_.CT_Nombre.isCode() && nombre_ > place() + Negligible;
    }

    // Of that day, 1 being all of it. There is nothing to be absent from on a day off.
    double partDuJour(DayNumber jour) const
    {
        const double heures = heuresDe(jours());
        if (heures != 0 && heuresDuJour(jour) == 0)
            return 0;
        if (!isLeave())
            return std::min(nombre_ / std::max(heures, place()), 1.0);
        if ((jour == evenement_.EV_PeriodeDebut && evenement_.EV_ApresMidi) ||
            (jour == evenement_.EV_PeriodeFin && evenement_.EV_Matin))
            return 0.5;
        // 4.5 days end at noon.
        const double reste = nombre_ - std::floor(nombre_);
        const bool whole = jour != evenement_.EV_PeriodeFin || evenement_.EV_ApresMidi;
        return whole || reste < Negligible ? 1 : reste;
    }

    // What it takes of that day, or gives back when it is negative.
    double nombreDuJour(DayNumber jour) const
    {
        if (!contient(jours(), jour))
            return 0;
        if (isLeave())
            return std::copysign(partDuJour(jour), nombre_);
        const double heures = heuresDe(jours());
        if (heures == 0)
            return nombre_ / daysOf(evenement_);
        // A departure that is learnt later leaves its hours to fewer days, which hold no more.
        const DayNumber depart = contexte_.fiche->FP_Societe_.DateDepart;
        const bool isCut = depart != 0 && depart < jours().fin;
        const double part = nombre_ / heures;
        return heuresDuJour(jour) * (isCut ? std::clamp(part, -1.0, 1.0) : part);
    }

private:
    double quantity() const
    {
        if (isValued(evenement_) || hasFixedValue(evenement_))
            return evenement_.EV_Valeur;
        const bool parJour = nature_.NE_NombreParJour || evenement_.EV_NombreParJour;
        return valeurPour(contexte_, evenement_, evenement_.CT_Nombre) *
               (parJour ? daysOf(evenement_) : 1);
    }

    // On a first day that starts at noon and a last one that ends there. Whoever types the hours of
    // half a day may mean half of its hours.
    double heuresTravaillees() const
    {
        const QScopedValueRollback seen(contexte_.evenements.evenement, &evenement_);
        constexpr int unweighted = 0;
        const double moities =
            (evenement_.EV_ApresMidi ? heuresDuJour(evenement_.EV_PeriodeDebut) / 2 : 0) +
            (evenement_.EV_Matin ? heuresDuJour(evenement_.EV_PeriodeFin) / 2 : 0);
        return moities == 0 ? 0
                            : std::min(moities, heuresDeSesJours(contexte_) -
                                                    CALCCST_HeuresEvenement(contexte_, unweighted));
    }

    const HeuresPrevues& prevues() const
    {
        if (!prevues_)
            prevues_.emplace(contexte_, jours());
        return *prevues_;
    }

    // Of the week that starts then.
    double journeeDeTravail(DayNumber debut) const
    {
        const HeuresPrevues semaine(contexte_, {debut, addDays(debut, 6)});
        double longest = 0;
        for (int rang = 0; rang < 7; ++rang) {
            const auto jour = semaine.jourModele(addDays(debut, rang));
            longest = std::max({longest, jour.heures.HTrav.get(), jour.pleinTemps});
        }
        return longest;
    }

    // Nobody knows on which days he works when only his contract says how long: one of them may
    // have more hours than its share, and all of them no more than the week.
    double heuresDesSemaines(Periode jours) const
    {
        double prevu = 0;
        for (const DayNumber jour : joursDe(jours)) {
            if (!prevues().selonLeContrat(jour) || heuresSaisies(jour) != 0)
                return std::numeric_limits<double>::max();
            prevu += prevues().employe(jour, HeuresPrevues::CommeLesAutresJours);
        }
        const double semaine = heuresParSemaine(contratDuJour(contexte_, jours.debut).heures);
        const int semaines =
            daysBetween(DonneLundiDeLaSemaine(jours.debut), DonneLundiDeLaSemaine(jours.fin)) / 7 +
            1;
        return semaine == 0 ? std::numeric_limits<double>::max()
                            : std::max(prevu, semaines * semaine);
    }

    double heuresSaisies(DayNumber jour) const
    {
        double heures = 0;
        for (const F_GHRSAL& e :
             evenementsDuJour(contexte_.donnees->file<F_GHRSAL>(), contexte_.salarie->SA_No_Salarie,
                              parametresTemps().NatureHTrav, jour)) {
            if (!isCancelled(e) && e.CT_Nombre.isTyped())
                heures += e.CT_Nombre.value();
        }
        return heures;
    }

    // Those that were planned, or what was typed for that day if it is more. Without a planning, a
    // part-timer may have worked a whole day. Leave takes no public holiday.
    double heuresDuJour(DayNumber jour) const
    {
        const auto [known, created] = heures_.try_emplace(jour);
        if (created) {
            const double heures = prevues().employe(
                jour, isLeave() ? HeuresPrevues::MemeFermee : HeuresPrevues::CommeLesAutresJours);
            if (heures > 0)
                known->second =
                    std::max({heures, prevues().jourModele(jour).pleinTemps, heuresSaisies(jour)});
        }
        return known->second;
    }

    double heuresDe(Periode jours) const
    {
        double heures = 0, ofMonth = 0;
        DayNumber first = jours.debut;
        for (const DayNumber jour : joursDe(jours)) {
            ofMonth += heuresDuJour(jour);
            if (jour != jours.fin && jour != DonneFinDeMois(jour))
                continue;
            heures +=
                ofMonth != 0 || isLeave() ? ofMonth : heuresSansPlanning(contexte_, {first, jour});
            first = addDays(jour, 1);
            ofMonth = 0;
        }
        return heures;
    }

    ContexteEvaluation& contexte_;
    const F_GHRSAL evenement_;
    const F_GHR& nature_;
    const double nombre_;
    mutable std::optional<HeuresPrevues> prevues_;
    mutable std::map<DayNumber, double> heures_;
};

// Typed twice: it may fit into its day all the same.
bool isSameAgain(const Absence& a, const Absence& b)
{
    const auto said = [](const Absence& absence) {
        const F_GHRSAL& e = absence.evenement();
        return std::tuple(e.NE_CodeNature, e.EV_PeriodeDebut.get(), e.EV_PeriodeFin.get(),
                          e.EV_HeureDebut.get(), e.EV_HeureFin.get(), e.EV_ApresMidi, e.EV_Matin);
    };
    return said(a) == said(b) && std::abs(a.nombre() - b.nombre()) < Negligible;
}

// What absences of one nature withheld of a day, and what was given back of it.
struct JourRetenu {
    double retenu = 0;
    double rendu = 0;

    bool estRendu() const { return rendu > 0 && rendu >= retenu - Negligible; }
    double partRestante() const { return estRendu() ? 0 : 1 - rendu / std::max(retenu, rendu); }
};

JourRetenu jourRetenu(std::span<const Absence> absences, const ShortString<4>& nature,
                      DayNumber jour)
{
    JourRetenu compte;
    for (const Absence& absence : absences) {
        if (absence.evenement().NE_CodeNature != nature)
            continue;
        const double nombre = absence.nombreDuJour(jour);
        (nombre > 0 ? compte.retenu : compte.rendu) += std::abs(nombre);
    }
    return compte;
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
        if (compte.retenu > 0 && avant > Negligible && compte.rendu > compte.retenu + Negligible)
            return true;
    }
    return again;
}

// Regularisations of stoppages have no days of their own: they take those of an absence each.
void addRegularisations(ContexteEvaluation& contexte, std::vector<Absence>& absences)
{
    std::set<int> arrets;
    for (const Absence& absence : absences) {
        if (absence.evenement().EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret)
            arrets.insert(absence.evenement().EV_NumeroDeLaFicheDOrigine);
    }
    for (const int arret : arrets) {
        if (const std::optional<F_GHRSAL> rendus = joursRegularises(contexte, arret))
            absences.emplace_back(contexte, *rendus);
    }
}

std::vector<Absence> absencesParmi(ContexteEvaluation& contexte,
                                   const std::vector<F_GHRSAL>& evenements)
{
    std::vector<Absence> absences;
    for (const F_GHRSAL& e : evenements) {
        if (!isCancelled(e) && estUneAbsence(*contexte.donnees, e))
            absences.emplace_back(contexte, e);
    }
    addRegularisations(contexte, absences);
    return absences;
}

// The first run of days that two of the absences fill beyond what a day has; none when they fit.
Periode countedTwice(const Absence& a, const Absence& b, std::span<const Absence> absences)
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
        const double wholeDay = isHalf ? 1.1 : 1 + Negligible;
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

// Leave that a payslip has taken stays, and another line gives its days back.
QStringView texteDesJoursCommuns(const ContexteEvaluation& contexte, const Absence& a,
                                 const Absence& b)
{
    const auto isSettledLeave = [&](const Absence& absence) {
        const F_GHRSAL& e = absence.evenement();
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        return absence.isLeave() && e.EV_DateValidite < premierJourOuvert(nature, *contexte.fiche);
    };
    return a.isLeave() != b.isLeave() && (isSettledLeave(a) || isSettledLeave(b)) ? u"CAL21"
                                                                                  : u"CAL16";
}

// --- What is doubtful of one absence

struct Examen {
    ContexteEvaluation& contexte;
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

QString number(double valeur)
{
    return CALCCST_FormateReel(0, 2, valeur).trimmed();
}

bool isSound(ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    // What a departure has cut off counts nowhere.
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    const bool cutOff =
        e.EV_FlagsControl.test(EtatEvenement::Suite) && depart != 0 && e.EV_PeriodeDebut > depart;
    return !isCancelled(e) && !cutOff && e.EV_PeriodeDebut != 0 &&
           e.EV_PeriodeFin >= e.EV_PeriodeDebut && estUneAbsence(*contexte.donnees, e);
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
    const bool tooMuch = comparable && rendu > pris + Negligible;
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

// Of two that are examined, the second names the days of both.
void doubtSharedDays(Examen& examen, std::size_t rang)
{
    const Absence& absence = examen.absences[rang];
    for (std::size_t other = 0; other < examen.absences.size(); ++other) {
        const Absence& autre = examen.absences[other];
        const bool isCompared = other < rang || other >= examen.examinees;
        if (!isCompared || autre.nombre() <= 0 ||
            !sharesADay(absence.evenement(), autre.evenement()))
            continue;
        const Periode jours = countedTwice(absence, autre, examen.absences);
        if (jours.debut != 0)
            examen.doutes.push_back(
                {DouteAbsence::CompteeDeuxFois, jours,
                 programText(texteDesJoursCommuns(examen.contexte, absence, autre))
                     .arg(FormateDate(jours.debut), FormateDate(jours.fin))});
    }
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

void examine(Examen& examen, std::size_t rang)
{
    const Absence& absence = examen.absences[rang];
    if (absence.nombre() < 0)
        return doubtWhatIsGivenBack(examen, absence);
    const bool isEmpty = isEmptyByMistake(examen, absence);
    if (doubtHiring(examen, absence) || (absence.nombre() == 0 && !isEmpty) ||
        doubtPaidElsewhere(examen, absence))
        return;
    if (isEmpty)
        return examen.say(DouteAbsence::RienDePrevu, absence.isLeave() ? u"TPSASH" : u"TPSASN",
                          absence);
    doubtYear(examen, absence);
    doubtNumber(examen, absence);
    doubtSharedDays(examen, rang);
}

} // namespace

bool compteEnHeures(DonneesDePaie& donnees, const F_GHR& nature)
{
    return nature.NE_TypeNombre == TypeNature::Absences &&
           std::ranges::any_of(donnees.accumulations(nature.NE_Code), [](const auto& cible) {
               return cible.ACG_Type == VersCumul && isOfAbsence(cible.ACG_Constante);
           });
}

bool prendLesHeuresPrevues(DonneesDePaie& donnees, const F_GHR& nature)
{
    const bool paidAsWork = nature.NE_TypeNombre == TypeNature::Absences &&
                            !nature.NE_ImprimableBulletin &&
                            donnees.accumulations(nature.NE_Code).empty();
    return paidAsWork || compteEnHeures(donnees, nature);
}

bool aDesHeuresRetenues(const ContexteEvaluation& contexte)
{
    return contexte.evenements.evenement ||
           std::ranges::any_of(contexte.cumuls->lignes<F_CUMSAL>(), [](const F_CUMSAL* cumul) {
               const Operand& typed = cumul->VB_.ElementCum;
               return isOfAbsence(cumul->VB_Numero) &&
                      (cumul->VB_.ValeurEvt != 0 || (!typed.isCode() && typed.value() != 0));
           });
}

double heuresRetenues(ContexteEvaluation& contexte, Periode jours)
{
    double heures = 0;
    for (const Absence& absence :
         absencesParmi(contexte, evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                       contexte.salarie->SA_No_Salarie, jours))) {
        for (int rank = jours.debut; !absence.isLeave() && rank <= jours.fin; ++rank)
            heures += absence.nombreDuJour(DayNumber(rank));
    }
    if (contient(jours, contexte.fiche->FP_Salaire_.DebutPeriodePaie)) {
        for (const F_CUMSAL* cumul : contexte.cumuls->lignes<F_CUMSAL>()) {
            const Operand& typed = cumul->VB_.ElementCum;
            heures += isOfAbsence(cumul->VB_Numero) && !typed.isCode() ? typed.value() : 0;
        }
    }
    return heures;
}

double semainesRetenues(ContexteEvaluation& contexte, Periode jours, int cumul)
{
    std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, jours);
    std::erase_if(evenements, [&](const F_GHRSAL& e) {
        return std::ranges::none_of(
            contexte.donnees->accumulations(e.NE_CodeNature), [=](const auto& cible) {
                return cible.ACG_Type == VersCumul && cible.ACG_Constante == cumul;
            });
    });
    if (evenements.empty())
        return 0;
    const DayNumber lundi = DonneLundiDeLaSemaine(jours.debut);
    const HeuresPrevues prevues(contexte, {lundi, addDays(DonneLundiDeLaSemaine(jours.fin), 6)});
    const DayNumber contrat = debutDuContrat(*contexte.fiche);
    double semaines = 0;
    for (const Absence& absence : absencesParmi(contexte, evenements)) {
        for (int rank = std::max(jours.debut, absence.jours().debut);
             rank <= std::min(jours.fin, absence.jours().fin); ++rank) {
            const auto jour = DayNumber(rank);
            const double heures = heuresDeLaSemaine(prevues, contrat, jour);
            if (heures != 0)
                semaines += absence.nombreDuJour(jour) / heures;
        }
    }
    return semaines;
}

bool estAbsentChaqueJour(ContexteEvaluation& contexte, Periode mois)
{
    const std::vector<Absence> absences =
        absencesParmi(contexte, evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                      contexte.salarie->SA_No_Salarie, mois));
    return chaqueJourDeSemaine(mois, [&](DayNumber jour) {
        return std::ranges::any_of(absences, [=](const Absence& absence) {
            return !absence.isLeave() && contient(absence.jours(), jour);
        });
    });
}

bool estUneAbsence(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    const F_GHR* nature = donnees.nature(evenement.NE_CodeNature);
    const auto origine = evenement.EV_TypeDeLaFicheDOrigine;
    return nature && origine != OrigineEvenement::Regularisation &&
           origine != OrigineEvenement::ArretIndemnise &&
           (!nature->TA_MotifArret.isBlank() || nature->NE_ImprimableBulletin ||
            (nature->NE_TypeNombre == TypeNature::Absences &&
             !donnees.accumulations(nature->NE_Code).empty()));
}

bool precedeLEmbauche(DonneesDePaie& donnees, const F_RENSSAL& fiche, const F_GHRSAL& evenement)
{
    const F_GHR* nature = donnees.nature(evenement.NE_CodeNature);
    return nature && nature->NE_TypeNombre == TypeNature::Absences &&
           evenement.EV_PeriodeFin != 0 &&
           evenement.EV_PeriodeFin < fiche.FP_Societe_.DateDEmbauche;
}

bool estRendu(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements,
              const ShortString<4>& nature, DayNumber jour)
{
    return jourRetenu(absencesParmi(contexte, evenements), nature, jour).estRendu();
}

std::vector<DouteAbsence> doutesSurLesAbsences(ContexteEvaluation& contexte,
                                               std::span<const F_GHRSAL> absences,
                                               std::span<const F_GHRSAL> supprimees)
{
    Examen examen{contexte};
    for (const F_GHRSAL& absence : absences) {
        if (isSound(contexte, absence))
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

namespace {

double heuresRetenuesLe(std::span<const Absence> absences, DayNumber jour)
{
    double heures = 0;
    for (const Absence& absence : absences)
        heures += absence.compteCommeTravail() ? 0 : absence.nombreDuJour(jour);
    return heures > Negligible ? heures : 0;
}

std::map<DayNumber, const F_GHR*> joursEntiers(ContexteEvaluation& contexte,
                                               std::span<const Absence> absences, Periode periode)
{
    std::map<DayNumber, const F_GHR*> days;
    for (const Absence& absence : absences) {
        const F_GHRSAL& e = absence.evenement();
        if (e.EV_Valeur <= 0)
            continue;
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        for (int rank = std::max(e.EV_PeriodeDebut.get(), periode.debut);
             rank <= std::min(e.EV_PeriodeFin.get(), periode.fin); ++rank) {
            const auto jour = DayNumber(rank);
            const bool half = (jour == e.EV_PeriodeDebut && e.EV_ApresMidi) ||
                              (jour == e.EV_PeriodeFin && e.EV_Matin);
            const bool whole = e.EV_PeriodeDebut != e.EV_PeriodeFin ||
                               estUnConge(*contexte.donnees, *nature) ||
                               e.EV_Valeur > heuresPrevues(contexte, jour) - Negligible;
            if (whole && !half && !jourRetenu(absences, e.NE_CodeNature, jour).estRendu())
                days.emplace(jour, nature);
        }
    }
    return days;
}

} // namespace

std::map<DayNumber, const F_GHR*> joursDAbsence(ContexteEvaluation& contexte,
                                                const std::vector<F_GHRSAL>& evenements,
                                                Periode periode)
{
    return joursEntiers(contexte, absencesParmi(contexte, evenements), periode);
}

std::map<DayNumber, AbsenceDuJour> absencesParJour(ContexteEvaluation& contexte,
                                                   const std::vector<F_GHRSAL>& evenements,
                                                   Periode periode)
{
    std::map<DayNumber, AbsenceDuJour> days;
    for (const Absence& absence : absencesParmi(contexte, evenements)) {
        for (int rank = std::max(absence.jours().debut, periode.debut);
             rank <= std::min(absence.jours().fin, periode.fin); ++rank) {
            const auto jour = DayNumber(rank);
            AbsenceDuJour& day = days[jour];
            (absence.isLeave() ? day.conge : day.heures) += absence.nombreDuJour(jour);
        }
    }
    return days;
}

std::set<DayNumber> joursRetenus(ContexteEvaluation& contexte,
                                 const std::vector<F_GHRSAL>& evenements, Periode periode)
{
    const std::vector<Absence> absences = absencesParmi(contexte, evenements);
    std::set<DayNumber> days;
    for (int rank = periode.debut; !absences.empty() && rank <= periode.fin; ++rank) {
        if (heuresRetenuesLe(absences, DayNumber(rank)) > 0)
            days.insert(DayNumber(rank));
    }
    return days;
}

QString heuresSansNombre(ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour)
{
    if (!prendLesHeuresPrevues(*contexte.donnees, nature) || jour == 0)
        return {};
    const DayNumber lundi = DonneLundiDeLaSemaine(jour);
    const HeuresPrevues prevues(contexte, {lundi, addDays(lundi, 6)});
    return prevues.selonLeContrat(jour)
               ? programText(u"TPSSNC").arg(
                     CALCCST_FormateReel(0, 2, prevues.jourModele(lundi).heures.HTrav).trimmed())
               : programText(u"TPSSNP");
}

double ecartDesAbsences(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail,
                        Periode periode)
{
    const std::vector<Absence> absences =
        absencesParmi(contexte, evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                      contexte.salarie->SA_No_Salarie, periode));
    if (absences.empty())
        return 0;
    const auto away = joursEntiers(contexte, absences, periode);
    const HeuresPrevues prevues(contexte, periode);
    double ecart = 0;
    for (const DayNumber jour : joursDe(periode)) {
        double faites = 0;
        bool asPlanned = true;
        for (const F_GHRSAL& e : travail) {
            if (e.EV_PeriodeDebut != jour || e.NE_CodeNature != parametresTemps().NatureHTrav)
                continue;
            faites += e.EV_Valeur;
            asPlanned &= estCommePrevu(e);
        }
        const auto absence = away.find(jour);
        if (absence != away.end() && compteCommeTravail(*contexte.donnees, *absence->second)) {
            ecart += prevues.employe(jour) - faites;
            continue;
        }
        if (faites <= 0 || !asPlanned)
            continue;
        // The grid has taken its own absences out of them.
        if (const double retenues = heuresRetenuesLe(absences, jour); retenues > 0)
            ecart -= std::max(0.0, faites - std::max(0.0, prevues.employe(jour) - retenues));
    }
    return ecart;
}

std::vector<CongeEnTrop> congesApresLeDepart(ContexteEvaluation& contexte)
{
    constexpr int longestRest = 31; // after the last day of a leave
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    if (depart == 0)
        return {};
    const std::vector<F_GHRSAL> evenements =
        evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {addDays(depart, -longestRest), depart});
    std::vector<CongeEnTrop> found;
    for (const F_GHRSAL& conge : evenements) {
        const F_GHR* nature = contexte.donnees->nature(conge.NE_CodeNature);
        if (!nature || !estUnConge(*contexte.donnees, *nature) || !conge.CT_Nombre.isCode() ||
            conge.EV_Valeur <= 0 ||
            conge.EV_DateValidite >= premierJourOuvert(nature, *contexte.fiche))
            continue;
        F_GHRSAL jusquAuDepart = conge;
        jusquAuDepart.EV_PeriodeFin = depart;
        double enTrop =
            conge.EV_Valeur - valeurPour(contexte, jusquAuDepart, jusquAuDepart.CT_Nombre);
        for (const F_GHRSAL& rendu : evenements) {
            if (rendu.NE_CodeNature == conge.NE_CodeNature && rendu.EV_Valeur < 0 &&
                sharesADay(rendu, conge))
                enTrop += rendu.EV_Valeur;
        }
        if (enTrop > Negligible)
            found.push_back({{conge.EV_PeriodeDebut, conge.EV_PeriodeFin}, enTrop});
    }
    return found;
}

std::vector<TravailEnAbsence> travailEnAbsence(ContexteEvaluation& contexte,
                                               std::vector<F_GHRSAL> evenements, Periode periode)
{
    const std::map<DayNumber, const F_GHR*> away = joursDAbsence(contexte, evenements, periode);
    std::erase_if(evenements, [](const F_GHRSAL& e) {
        return isCancelled(e) || e.NE_CodeNature != parametresTemps().NatureHTrav;
    });
    std::map<DayNumber, double> worked;
    for (const F_GHRSAL& e : evenements) {
        const DayNumber jour = e.EV_PeriodeDebut;
        const auto absence = away.find(jour);
        if (absence != away.end() && e.EV_Valeur > 0 &&
            !compteCommeTravail(*contexte.donnees, *absence->second) && e.CT_Nombre.isEntered())
            worked[jour] += e.EV_Valeur;
    }
    std::vector<TravailEnAbsence> found;
    for (const auto& [jour, heures] : worked) {
        const F_GHR* nature = away.at(jour);
        if (found.empty() || found.back().nature != nature ||
            jour != addDays(found.back().jours.fin, 1))
            found.push_back({{jour, jour}, 0, nature});
        found.back().jours.fin = jour;
        found.back().heures += heures;
    }
    return found;
}

} // namespace ravo
