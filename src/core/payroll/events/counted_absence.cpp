#include "core/payroll/events/counted_absence.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/links/stoppages.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/journal.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/bad_weather.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_while_away.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <QScopedValueRollback>
#include <cmath>
#include <ranges>
#include <set>

namespace ravo {

bool isOfAbsence(int cumul)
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

bool estUnConge(DonneesDePaie& donnees, const F_GHR& nature)
{
    return nature.NE_ImprimableBulletin && !compteEnHeures(donnees, nature);
}

bool compteCommeTravail(DonneesDePaie& donnees, const F_GHR& nature)
{
    return estUnConge(donnees, nature) || estPayeParLaCaisse(donnees, nature);
}

bool Absence::compteCommeTravail() const
{
    return ravo::compteCommeTravail(*contexte_.donnees, nature_);
}

double Absence::place() const
{
    const Periode jours = this->jours();
    const auto& presence = contexte_.fiche->FP_Societe_;
    if (!isLeave()) {
        const double heures = heuresDe(jours);
        const int employed =
            daysBetween(std::max(jours.debut, presence.DateDEmbauche.get()),
                        presence.DateDepart != 0 ? std::min(jours.fin, presence.DateDepart.get())
                                                 : jours.fin) +
            1;
        return heures != 0 ? std::min(heures, heuresDesSemaines(jours)) - heuresTravaillees()
                           : std::max(employed, 0) * journeeDeTravail(jours.debut);
    }
    const DayNumber veille = addDays(prochainJourTravaille(contexte_, addDays(jours.fin, 1)), -1);
    const int workable = daysBetween(jours.debut, veille) + 1 -
                         TFSSDates::NombreJoursDeLaSemaine(Dimanche, jours.debut, veille);
    return std::max(daysOf(evenement_), workable);
}

bool Absence::isTooLarge() const
{
    return !evenement_.CT_Nombre.isCode() && nombre_ > place() + NegligibleAbsence;
}

double Absence::partDuJour(DayNumber jour) const
{
    const double heures = heuresDe(jours());
    // The last days off of a leave may be of a payslip that counts none of them, and a public
    // holiday is none of its days.
    const bool counts = heures != 0 ? heuresDuJour(jour) != 0
                                    : std::abs(nombre_) > NegligibleAbsence &&
                                          !(isLeave() && prevues().estFerieChome(jour));
    if (!counts)
        return 0;
    if (!isLeave()) {
        double faites = 0;
        for (const double duJour : std::views::values(heuresFaites()))
            faites += duJour;
        const double part = std::min((nombre_ + faites) / std::max(heures, place()), 1.0);
        return faites == 0 ? part : part * heuresPrises(jour) / heuresDuJour(jour);
    }
    if ((jour == evenement_.EV_PeriodeDebut && evenement_.EV_ApresMidi) ||
        (jour == evenement_.EV_PeriodeFin && evenement_.EV_Matin))
        return 0.5;
    // 4.5 days end at noon.
    const double reste = nombre_ - std::floor(nombre_);
    const bool whole = jour != evenement_.EV_PeriodeFin || evenement_.EV_ApresMidi;
    return whole || reste < NegligibleAbsence ? 1 : reste;
}

double Absence::nombreDuJour(DayNumber jour) const
{
    if (!contient(jours(), jour))
        return 0;
    if (isLeave())
        return std::copysign(partDuJour(jour), nombre_);
    double heures = heuresDe(jours());
    if (heures == 0)
        return nombre_ / daysOf(evenement_);
    if (heuresFaites().empty() && aDeuxHoraires())
        return nombre_ * prevues().part({jour, jour}, jours());
    for (const double faites : std::views::values(heuresFaites()))
        heures -= faites;
    if (heures <= 0)
        return 0;
    // A departure that is learnt later leaves its hours to fewer days, which hold no more.
    const DayNumber depart = contexte_.fiche->FP_Societe_.DateDepart;
    const bool isCut = depart != 0 && depart < jours().fin;
    const double part = nombre_ / heures;
    return heuresPrises(jour) * (isCut ? std::clamp(part, -1.0, 1.0) : part);
}

bool Absence::aDeuxHoraires() const
{
    if (!deuxHoraires_)
        deuxHoraires_ = jours().debut != jours().fin && !laisseLesFetes() &&
                        contratConvenu(contexte_, jours().debut).heures !=
                            contratConvenu(contexte_, jours().fin).heures;
    return *deuxHoraires_;
}

double Absence::nombreEntre(Periode jours) const
{
    const Periode siens = this->jours();
    const Operand& selonSesDates = nature_.NE_NombreDefaut;
    const auto numberOf = [&](Periode part) {
        F_GHRSAL e = evenement_;
        if (part.debut > part.fin)
            return 0.0;
        if (part.debut != siens.debut)
            e.EV_ApresMidi = 0;
        if (part.fin != siens.fin)
            e.EV_Matin = 0;
        e.EV_PeriodeDebut = part.debut;
        e.EV_PeriodeFin = part.fin;
        e.CT_Nombre = selonSesDates;
        return valeurPour(contexte_, e, selonSesDates);
    };
    // The days off after it went with it, and a stoppage that was learnt since may have them.
    const auto followsItsDates = [&] {
        const double autres = nombre_ - numberOf(siens);
        return std::abs(autres) < NegligibleAbsence ||
               (autres > 0 &&
                autres < daysBetween(siens.fin, jourDeReprise(contexte_, evenement_)));
    };
    if (isLeave() && selonSesDates.isCode() && followsItsDates())
        return nombre_ - numberOf({siens.debut, addDays(jours.debut, -1)}) -
               numberOf({addDays(jours.fin, 1), siens.fin});
    double nombre = 0;
    for (const DayNumber jour : joursDe(jours))
        nombre += nombreDuJour(jour);
    return nombre;
}

double Absence::quantity() const
{
    if (isValued(evenement_) || hasFixedValue(evenement_))
        return evenement_.EV_Valeur;
    const bool parJour = nature_.NE_NombreParJour || evenement_.EV_NombreParJour;
    return valeurPour(contexte_, evenement_, evenement_.CT_Nombre) *
           (parJour ? daysOf(evenement_) : 1);
}

double Absence::heuresTravaillees() const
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

const HeuresPrevues& Absence::prevues() const
{
    if (!prevues_)
        prevues_.emplace(contexte_, jours());
    return *prevues_;
}

double Absence::journeeDeTravail(DayNumber debut) const
{
    const HeuresPrevues semaine(contexte_, {debut, addDays(debut, 6)});
    double longest = 0;
    for (int rang = 0; rang < 7; ++rang) {
        const auto jour = semaine.jourModele(addDays(debut, rang));
        longest = std::max({longest, jour.heures.HTrav.get(), jour.pleinTemps});
    }
    return longest;
}

double Absence::heuresDesSemaines(Periode jours) const
{
    double prevu = 0;
    for (const DayNumber jour : joursDe(jours)) {
        if (!prevues().selonLeContrat(jour) || heuresSaisies(jour) != 0)
            return std::numeric_limits<double>::max();
        prevu += prevues().employe(jour, HeuresPrevues::CommeLesAutresJours);
    }
    const double semaine = heuresParSemaine(contratConvenu(contexte_, jours.debut).heures);
    const int semaines =
        daysBetween(DonneLundiDeLaSemaine(jours.debut), DonneLundiDeLaSemaine(jours.fin)) / 7 + 1;
    return semaine == 0 ? std::numeric_limits<double>::max() : std::max(prevu, semaines * semaine);
}

// What a payslip has counted doesn't change with the hours that are told later, nor does what gives
// it back.
double Absence::heuresSaisies(DayNumber jour) const
{
    const DayNumber fin = DonneFinDeMois(evenement_.EV_PeriodeFin);
    const DayNumber connuesLe =
        nombre_ < 0 && fin < evenement_.EV_DateValidite ? fin : connueJusquAu();
    double heures = 0;
    for (const F_GHRSAL& e :
         evenementsDuJour(contexte_.donnees->file<F_GHRSAL>(), contexte_.salarie->SA_No_Salarie,
                          parametresTemps().NatureHTrav, jour)) {
        if (!isCancelled(e) && e.CT_Nombre.isTyped() && !estUneIntervention(e) &&
            e.EV_DateValidite <= connuesLe)
            heures += e.CT_Nombre.value();
    }
    return heures;
}

double Absence::heuresDuJour(DayNumber jour) const
{
    const auto [known, created] = heures_.try_emplace(jour);
    if (created) {
        const bool sansFetes = isLeave() || laisseLesFetes();
        const double heures = heuresDuPrix(prevues().employe(
            jour, sansFetes ? HeuresPrevues::MemeFermee : HeuresPrevues::CommeLesAutresJours));
        if (heures > 0)
            known->second =
                std::max({heures, prevues().jourModele(jour).pleinTemps, heuresSaisies(jour)});
    }
    return known->second;
}

DayNumber Absence::connueJusquAu() const
{
    return isPaidEvent(contexte_, evenement_) ? DonneFinDeMois(evenement_.EV_DateValidite)
                                              : DateSansFin;
}

const std::map<DayNumber, double>& Absence::heuresFaites() const
{
    if (faites_)
        return *faites_;
    faites_.emplace();
    if (!laisseLesHeuresFaites())
        return *faites_;
    const DayNumber connuesLe = connueJusquAu();
    double reste = 0;
    for (const DayNumber jour : joursDe(jours())) {
        const double heures = heuresDuJour(jour);
        const double faites =
            heures > 0 ? std::min(heures, heuresFaitesDansLaJournee(contexte_, jour, connuesLe))
                       : 0;
        if (faites > 0)
            faites_->emplace(jour, faites);
        reste += heures - faites;
    }
    if (nombre_ > reste + NegligibleAbsence)
        faites_->clear();
    return *faites_;
}

double Absence::heuresDesJoursFaits() const
{
    constexpr double wholeDay = 0.9;
    double heures = 0;
    for (const auto& [jour, faites] : heuresFaites())
        heures += faites >= wholeDay * heuresDuJour(jour) ? heuresDuJour(jour) : 0;
    return heures;
}

// What gives hours back takes them from the days that had them, whatever their number.
bool Absence::rendSelonSesDates() const
{
    return nombre_ < 0 && estUneCorrection(evenement_) &&
           std::ranges::any_of(evenementsDeLaPeriode(contexte_.donnees->file<F_GHRSAL>(),
                                                     contexte_.salarie->SA_No_Salarie, jours()),
                               [&](const F_GHRSAL& e) {
                                   return e.IdGHrSal == evenement_.EV_NumeroDeLaFicheDOrigine &&
                                          e.CT_Nombre.isCode();
                               });
}

bool Absence::laisseLesFetes() const
{
    if (sansFetes_)
        return *sansFetes_;
    sansFetes_ = ravo::laisseLesFetes(*contexte_.donnees, evenement_);
    if (*sansFetes_ || evenement_.CT_Nombre.isCode() || isLeave() || nombre_ == 0 ||
        jours().debut == jours().fin || rendSelonSesDates())
        return *sansFetes_;
    double heures = 0, desFetes = 0;
    for (const DayNumber jour : joursDe(jours())) {
        const double ouvertes = heuresDuPrix(prevues().employe(jour, HeuresPrevues::MemeFermee));
        heures += ouvertes;
        desFetes +=
            heuresDuPrix(prevues().employe(jour, HeuresPrevues::CommeLesAutresJours)) - ouvertes;
    }
    constexpr double rounding = 0.01;
    // A doctor lets him work half of each day, or six tenths.
    const double tenths = std::round(10 * std::abs(nombre_) / heures);
    sansFetes_ = heures > 0 && desFetes > rounding && tenths >= 1 && tenths <= 10 &&
                 std::abs(std::abs(nombre_) - tenths * heures / 10) < rounding;
    return *sansFetes_;
}

std::set<DayNumber> Absence::fetesLaissees() const
{
    std::set<DayNumber> fetes;
    if (!laisseLesFetes() || ravo::laisseLesFetes(*contexte_.donnees, evenement_))
        return fetes;
    for (const DayNumber jour : joursDe(jours())) {
        if (prevues().employe(jour, HeuresPrevues::CommeLesAutresJours) >
            prevues().employe(jour, HeuresPrevues::MemeFermee))
            fetes.insert(jour);
    }
    return fetes;
}

bool Absence::laisseLesHeuresFaites() const
{
    return evenement_.CT_Nombre.isCode() &&
           ravo::laisseLesHeuresFaites(*contexte_.donnees, nature_);
}

double Absence::heuresPrises(DayNumber jour) const
{
    const auto faites = heuresFaites().find(jour);
    return heuresDuJour(jour) - (faites == heuresFaites().end() ? 0 : faites->second);
}

double Absence::heuresDe(Periode jours) const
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

void addRegularisations(ContexteEvaluation& contexte, std::vector<Absence>& absences,
                        PostesConnus connus)
{
    std::set<int> arrets;
    for (const Absence& absence : absences) {
        if (absence.evenement().EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret)
            arrets.insert(absence.evenement().EV_NumeroDeLaFicheDOrigine);
    }
    for (const int arret : arrets) {
        if (const std::optional<F_GHRSAL> rendus = joursRegularises(contexte, arret, connus))
            absences.emplace_back(contexte, *rendus);
    }
}

std::vector<Absence> absencesParmi(ContexteEvaluation& contexte,
                                   const std::vector<F_GHRSAL>& evenements, PostesConnus connus)
{
    std::vector<Absence> absences;
    for (const F_GHRSAL& e : evenements) {
        if (!isCancelled(e) && estUneAbsence(*contexte.donnees, e))
            absences.emplace_back(contexte, e);
    }
    addRegularisations(contexte, absences, connus);
    return absences;
}

} // namespace ravo
