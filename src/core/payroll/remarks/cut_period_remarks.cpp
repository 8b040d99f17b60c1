#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/payroll/calculation/days_taken_back.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/days_to_settle.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/overtime_rules.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/payroll/remarks/overtime_premium.h"
#include "core/payroll/remarks/payslip_remark.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <set>

namespace ravo {

namespace {

// He left on that day, which closed payslips didn't know: they have paid the days after it, or left
// his untaken leave to this one.
bool estApprisTard(const BulletinCalcule& bulletin, DayNumber depart)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    return depart == bulletin.fiche().FP_Societe_.DateDepart && suitSonDepart(contexte) &&
           ((soldeSonDepart(contexte) && valueOrZero(contexte, "CP_TAPES") > 0) ||
            std::ranges::any_of(
                joursARegler(contexte, bulletin.periode.debut).enTrop,
                [=](const Periode& each) { return each.debut == addDays(depart, 1); }));
}

// Of these days, those of which his planning is known. Whoever takes over a company gives it its
// weeks from the first month here on, and the default one of a rota tells nothing of the weeks
// before.
Periode joursPlanifies(ContexteEvaluation& contexte, Periode jours)
{
    constexpr int longestRota = 12; // in weeks
    const DayNumber ici = DonneLundiDeLaSemaine(premierMoisPaye());
    if (jours.debut >= ici)
        return jours;
    const F_RENSSAL& fiche = *contexte.fiche;
    const Periode autour{addDays(jours.debut, -longestRota * DaysInAWeek), jours.fin};
    DayNumber donnee = 0;
    for (const auto& [type, key] :
         {std::pair(int(TypeCalendrier::PlanningModele), fiche.FP_GHR_CodePAM.text().toInt()),
          {TypeCalendrier::PlanningSalarie, fiche.SA_No_Salarie}}) {
        for (const F_GHRCAL& semaine : semainesSaisies(contexte, type, key, autour))
            donnee = donnee == 0 ? semaine.CL_PeriodeDebut.get()
                                 : std::min(donnee, semaine.CL_PeriodeDebut.get());
    }
    if (donnee != 0)
        jours.debut = std::max(jours.debut, std::min(donnee, ici));
    return jours;
}

// Of weeks that go together, those that he has, when this payslip pays the last of their days, or
// learns of it: he came or left between them, or was given another planning.
class PeriodesCoupees {
public:
    PeriodesCoupees(const BulletinCalcule& bulletin, const ParametresHeuresSup& groupe)
        : bulletin_(bulletin), groupe_(groupe)
    {
        const auto& presence = bulletin.fiche().FP_Societe_;
        for (const DayNumber limite : {presence.DateDEmbauche.get(), presence.DateDepart.get()})
            add(limite);
        for (const RegleAncienne& ancienne : groupe.anciennes) {
            add(ancienne.fin);
            add(addDays(ancienne.fin, 1));
        }
    }

    // Both of its ends may cut one.
    const std::set<std::pair<DayNumber, DayNumber>>& jours() const { return jours_; }
    int semaines() const { return semaines_; }

private:
    void add(DayNumber limite)
    {
        if (limite == 0)
            return;
        const auto& presence = bulletin_.fiche().FP_Societe_;
        const auto [jours, heuresSup, entiere] = periodeReglee(bulletin_.fiche(), groupe_, limite);
        const int semaines = periodiciteDe(*heuresSup).nbSemaines;
        Periode sienne = jours;
        sienne.debut = std::max(sienne.debut, presence.DateDEmbauche.get());
        if (presence.DateDepart != 0)
            sienne.fin = std::min(sienne.fin, presence.DateDepart.get());
        if (semaines <= 1 || sienne == entiere || sienne.fin < sienne.debut ||
            !(contient(bulletin_.periode, sienne.fin) || estApprisTard(bulletin_, sienne.fin)))
            return;
        sienne = joursPlanifies(bulletin_.contexte, sienne);
        jours_.emplace(sienne.debut, sienne.fin);
        semaines_ = semaines;
    }

    const BulletinCalcule& bulletin_;
    const ParametresHeuresSup& groupe_;
    std::set<std::pair<DayNumber, DayNumber>> jours_;
    int semaines_ = 0;
};

// A month that he came or left in, or changed contracts in, is paid by its planned hours.
bool estPayeCommePrevu(ContexteEvaluation& contexte, DayNumber jour)
{
    const auto& presence = contexte.fiche->FP_Societe_;
    const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
    return presence.DateDEmbauche > mois.debut ||
           (presence.DateDepart != 0 && presence.DateDepart < mois.fin) ||
           changeDeContrat(contexte, mois);
}

// What his monthly salary pays of a whole week of his contract, in hours at its rate. A part of a
// month that was to have few of them pays more for each.
double heuresPayees(ContexteEvaluation& contexte, const HeuresPrevues& prevues, Periode semaine,
                    double duContrat)
{
    const double deLaSemaine = prevues.somme(semaine, HeuresPrevues::CommeLesAutresJours);
    double payees = 0;
    for (const DayNumber jour : joursDe(semaine)) {
        const double taux = tauxHoraireDu(contexte, jour);
        const double siennes = prevues.somme({jour, jour}, HeuresPrevues::CommeLesAutresJours);
        if (estPayeCommePrevu(contexte, jour) && taux > 0)
            payees += siennes * std::max(1.0, prixDeLHeure(contexte, jour) / taux);
        else
            payees += duContrat * (deLaSemaine > 0 ? siennes / deLaSemaine : 1.0 / DaysInAWeek);
    }
    return payees;
}

// What he is owed of these days as they were planned. A public holiday that he has off is none of
// it in his first three months (article L3133-3).
double heuresPrevuesDues(ContexteEvaluation& contexte, const HeuresPrevues& prevues, Periode jours)
{
    double heures = prevues.somme(jours, HeuresPrevues::CommeLesAutresJours);
    for (const DayNumber jour : joursDe(jours)) {
        if (prevues.estFerieChome(jour) && !luiPaieSesFeries(*contexte.fiche, jour))
            heures -= prevues(jour, HeuresPrevues::CommeLesAutresJours) - prevues(jour);
    }
    return heures;
}

// What his salary lacks of a week, in hours at its price. For a whole month it pays the same hours
// in each, whatever was planned; for a part of one, or of a contract, and by the hour, the planned
// ones as any other. A full time may have fewer than 35; one of more has had the premiums of its
// own, which are those of the first hours.
double heuresDues(ContexteEvaluation& contexte, Periode semaine)
{
    const double duContrat = heuresParSemaine(contratConvenu(contexte, semaine.fin).heures);
    const double seuil = std::max(Loi::heuresParSemaine, duContrat);
    const HeuresPrevues prevues(contexte, semaine);
    const double prevu = heuresPrevuesDues(contexte, prevues, semaine);
    double faites = 0;
    for (const Poste& poste : postesTravailles(contexte, semaine))
        faites += poste.heures;
    const MajorationHeuresSup majoration = majorationHeuresSup(contexte);
    const double premiums =
        majoration.pour(std::max(seuil, std::min(faites, prevu)) - Loi::heuresParSemaine) -
        majoration.pour(seuil - Loi::heuresParSemaine);
    if (contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire)
        return premiums;
    // An absence has taken its hours off what is due and off what is paid.
    if (daysBetween(semaine.debut, semaine.fin) + 1 == DaysInAWeek)
        return premiums + std::max(0.0, std::max(prevu, duContrat) -
                                            heuresPayees(contexte, prevues, semaine, duContrat));
    return premiums +
           (estPayeCommePrevu(contexte, semaine.fin) ? 0 : std::max(0.0, prevu - duContrat));
}

// Of these days, what he worked beyond his planning and below the hours that are overtime: he is
// owed them whatever an agreement provides (article L3121-44). Other weeks may have had fewer. A
// line of its own pays those of a part of a week.
double heuresAuDelaDesPrevues(ContexteEvaluation& contexte, Periode jours)
{
    double enPlus = 0, enTout = 0;
    for (DayNumber debut = jours.debut; debut <= jours.fin;) {
        const Periode semaine{debut, std::min(DonneDimancheDeLaSemaine(debut), jours.fin)};
        double faites = 0;
        for (const Poste& poste : postesTravailles(contexte, semaine))
            faites += poste.heures;
        const double prevues =
            HeuresPrevues(contexte, semaine).somme(semaine, HeuresPrevues::CommeLesAutresJours);
        enTout += faites - prevues;
        if (daysBetween(semaine.debut, semaine.fin) + 1 == DaysInAWeek)
            enPlus += std::max(0.0, std::min(faites, double(Loi::heuresParSemaine)) - prevues);
        debut = addDays(semaine.fin, 1);
    }
    return std::max(0.0, std::min(enPlus, enTout));
}

} // namespace

RappelDePeriodes rappelDesPeriodesCoupees(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RUB* rappel = contexte.donnees->rubrique(Rubrique::RappelDeSalaire);
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, bulletin.fiche());
    const DescripteurPeriodicite periodicite = periodiciteDe(groupe.heuresSup);
    if (!rappel || periodicite.periodicite != Periodicite::Semaine ||
        (periodicite.nbSemaines <= 1 && groupe.anciennes.empty()) ||
        estATempsPartiel(contexte, contratDuJour(contexte, bulletin.periode.fin).heures))
        return {};
    const PeriodesCoupees coupees(bulletin, groupe);
    double du = 0, siAccord = 0;
    QStringList dates;
    for (const auto& [premier, dernier] : coupees.jours()) {
        double siennes = 0;
        for (DayNumber debut = premier; debut <= dernier;) {
            const Periode semaine{debut, std::min(DonneDimancheDeLaSemaine(debut), dernier)};
            if (const double heures = heuresDues(contexte, semaine); heures > 0)
                siennes += heures * tauxHoraireDu(contexte, semaine.fin);
            debut = addDays(semaine.fin, 1);
        }
        du += siennes;
        if (siennes > 0 && contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire)
            siAccord += heuresAuDelaDesPrevues(contexte, {premier, dernier}) *
                        tauxHoraireDu(contexte, dernier);
        if (siennes > 0)
            dates << FormateDate(premier) + " au " + FormateDate(dernier);
    }
    const double montant = ArrondiDecimales(contexte.decimales.montant, du);
    const LigneBulletin ligne(*contexte.bulletin, *rappel);
    const double paye = ligne ? ligne.valeur(Element::MontantSalarial).get() : 0;
    siAccord = std::min(montant, ArrondiDecimales(contexte.decimales.montant, siAccord));
    constexpr double aCent = 0.0101;
    const bool isRefused = ligne && ligne.operande(Element::MontantSalarial).isEntered() &&
                           std::abs(paye - siAccord) < aCent;
    if (montant <= 0 || isRefused || estPayeEnRappel(bulletin, paye, montant))
        return {};
    return {montant, siAccord, dates, coupees.semaines()};
}

void remarkPartOfAPeriod(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const auto [montant, siAccord, dates, semaines] = rappelDesPeriodesCoupees(bulletin);
    if (montant > 0)
        bulletin.demandeUnRappel(
            montant, u"CALPER", dates.join(" et du "), QString::number(semaines),
            formatAmount(montant, contexte.decimales.montant),
            contexte.donnees->rubrique(Rubrique::RappelDeSalaire)->RU_Intitule.text(),
            siAccord > 0 ? formatAmount(siAccord, contexte.decimales.montant) : QString("0"));
}

} // namespace ravo
