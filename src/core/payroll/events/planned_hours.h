// How many hours an employee was to work on a day. Absences and their price, incomplete months,
// overtime, certificates, declarations and reports all ask this, and none has a week of its own.
//
// What was typed for a day comes first. Then his own planning says it; else the yearly model that
// he follows; else the days on which his time clock usually has him, if he is paid by the hour;
// else the default weekly model. The days of the last two are in proportion to his contract. A day
// that is paid keeps the contract of its payslip.
#pragma once

#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/worked_shifts.h"

#include <functional>
#include <map>
#include <memory>

namespace ravo {

struct ContexteEvaluation;

// What was agreed with him: of a paid day, as its payslip has it.
struct ContratDuJour {
    Periode jours = {}; // that have the same
    double heures = 0;  // in a month
    double salaire = 0;
    double tauxHoraire = 0;
};
ContratDuJour contratDuJour(ContexteEvaluation& contexte, DayNumber jour);

struct SemaineDeTravail {
    F_PARFOR_GHR_PSEM modele;
    double heures = 0; // without its days off
};

// Of the context's employee, over a stretch of days whose records are read once.
class HeuresPrevues {
public:
    // `connus`: what his time clock tells of his usual days.
    HeuresPrevues(ContexteEvaluation& contexte, Periode jours,
                  PostesConnus connus = PostesConnus::Aujourdhui);

    // A public holiday and a closed day have no hours, or, as an absence counts them, those that
    // the weekday has: the pay of a month holds its public holidays. Leave takes closed days alone.
    enum Fetes { SansHeures, CommeLesAutresJours, MemeFermee };
    // Whether he is employed or not.
    double operator()(DayNumber jour, Fetes fetes = SansHeures) const;
    // Closed, with another planning since that came with another contract.
    bool estReplanifie(DayNumber jour) const;
    // None before his hire or after his departure, but for those of a former stay.
    double employe(DayNumber jour, Fetes fetes = SansHeures) const;
    bool dansUnAncienSejour(DayNumber jour) const;
    // The last day of his contract, if all that he had on it was the end of a clocked night.
    bool finitSaNuit(DayNumber jour) const { return jour == finDeSaNuit_; }
    // With that day, as his month would have had it.
    double selonLePlanning(DayNumber jour, Fetes fetes = SansHeures) const;
    double somme(Periode jours, Fetes fetes = SansHeures) const;
    // What these days have of the hours of all, holidays as other days; 0 when there are none.
    double part(Periode jours, Periode tous) const;
    // Whether his planning changed between one of these days and another day: the weeks of the
    // former planning are his own since.
    bool changeDePlanningEntre(Periode siens, DayNumber jour, DayNumber autre) const;
    // Whether he follows one planning on both days, and somebody gave it the week of one of them.
    bool aSaSemaineDuPlanning(DayNumber jour, DayNumber autre) const;
    // What a day would have by the planning, or the contract, of another one.
    double selonLePlanDu(DayNumber autre, DayNumber jour) const;

    // Before anything is typed or generated.
    struct JourModele {
        int modele = 0;
        THorairesJour horaires;
        THeuresJour heures;
        double pleinTemps = 0; // what the model has, when his contract gives him a part of it
        bool travaille = true; // neither a public holiday nor a closed day for that model
    };
    JourModele jourModele(DayNumber jour) const;
    // As the weekly model has them, whatever his clock tells of his days.
    THorairesJour horairesDuModele(DayNumber jour) const;
    // An EtatJour. The weekend of the company is no day off for whoever has hours on it.
    int etat(DayNumber jour) const;

    // A public holiday that he has off, whatever its weekday.
    bool estFerieChome(DayNumber jour) const;
    // One that he works on.
    bool estFerieTravaille(DayNumber jour) const { return jours_[jour].ferie && employe(jour) > 0; }
    // Takes one off (stopped_holidays.h).
    void arrete(DayNumber jour) { jours_.arrete(jour); }

    // No planning says when he works: his contract says how much.
    bool selonLeContrat(DayNumber jour) const { return planDu(jour).selonLeContrat; }
    // None does, but his time clock tells on which days he comes, and they are others than those
    // that a contract proposes.
    bool selonLePointage(DayNumber jour) const;
    // What was generated or typed for him, in the order of the days.
    const std::vector<F_GHRSAL>& planning() const { return planning_; }
    // The last day whose week somebody gave him, or the planning that he follows; 0 when all have
    // the usual one.
    DayNumber dernierePlanifiee() const;

private:
    struct Plan {
        int modele = 0;
        bool selonLeContrat = false;
    };

    Plan planDu(DayNumber jour) const;
    const SemaineDeTravail& semaine(int modele) const;
    const SemaineDeTravail& semaineDeTravail(DayNumber jour) const;
    // That of whoever is paid by the hour and has no planning, if his time clock tells which days
    // he comes on: his contract has its hours on these (usual_days.cpp).
    const SemaineDeTravail* habituelle(DayNumber jour, const SemaineDeTravail& proposee) const;
    std::shared_ptr<const SemaineDeTravail>
    semaineDuPointage(DayNumber jour, const SemaineDeTravail& proposee) const;
    double heuresDUneSemaine(const F_PARFOR_GHR_PSEM& modele) const;
    int modeleSelonLePlanDu(DayNumber autre, DayNumber jour) const;
    double heuresDuModele(DayNumber jour, DayNumber planifie) const;
    double heuresDuContrat(const SemaineDeTravail& prevue) const;

    ContexteEvaluation& contexte_;
    const PostesConnus connus_;
    TableJours jours_;
    std::vector<F_GHRSAL> planning_;
    DayNumber finDeSaNuit_ = 0;
    std::vector<TPresenceSociete> anciensSejours_;
    std::vector<Periode> replanifies_;
    std::vector<F_GHRCAL> sesSemaines_;
    std::vector<F_GHRCAL> semainesDuModele_;
    Plan defaut_;
    mutable std::optional<std::vector<F_GHRCAL>> semainesGardees_;
    mutable std::map<int, std::vector<F_GHRCAL>> semainesSuivies_; // of plannings that he has left
    mutable std::map<int, SemaineDeTravail> semaines_;
    mutable std::map<DayNumber, std::shared_ptr<const SemaineDeTravail>> habituelles_;
    mutable ContratDuJour contrat_;
    mutable double parSemaine_ = 0; // the hours that it has in a week
};

// Of a week that another planning cuts, by the last one alone, since the first may be paid. Nothing
// when he has one planning.
std::optional<double> heuresDUnSeulPlanning(const HeuresPrevues& prevues, const Periode& semaine);

// The weekly model of the context's employee on that day.
int modeleDuJour(ContexteEvaluation& contexte, DayNumber jour);
// Those of a single day, while he is employed.
double heuresPrevues(ContexteEvaluation& contexte, DayNumber jour);
// The same, as an absence counts them.
double heuresDAbsence(ContexteEvaluation& contexte, DayNumber jour);

// What tells the contract of a day: contratDuJour(), that of its payslip, which has one for all its
// days, or contratConvenu() (changed_contract.h).
using ContratsDesJours = ContratDuJour (*)(ContexteEvaluation& contexte, DayNumber jour);

// Of all these days, as absences count them and as the contract of one day has them: his hours may
// have changed since. Then the days of another contract have those of the planning that came with
// this one, or their part of its hours.
double heuresSelonLeContratDu(ContexteEvaluation& contexte, DayNumber jour, Periode jours,
                              ContratsDesJours contrats = contratDuJour);
// Of the month of that day.
double heuresDuMois(ContexteEvaluation& contexte, DayNumber jour,
                    ContratsDesJours contrats = contratDuJour);
// What these days have of the hours of their month.
double partDuMois(ContexteEvaluation& contexte, Periode jours);
// Whether those hours of absence take all of them. Absences follow the calendar, and the hours of
// his contract are the same in each month: their difference is no work.
bool prennentToutLeMois(ContexteEvaluation& contexte, DayNumber jour, double absence,
                        double contrat);

// The hours that such a contract has in a week, to the hundredth.
double heuresParSemaine(double heuresParMois);

// He is paid by the hour, and the hours that he worked are typed, or clocked: they leave out his
// absences and his leave, also when they happen to be as many as his contract has.
bool heuresTapees(ContexteEvaluation& contexte);

// From Monday to Friday.
bool chaqueJourDeSemaine(Periode jours, const std::function<bool(DayNumber)>& test);
// Whether nothing is planned in the week of that day, though neither a holiday nor a closure is
// why.
bool estSansHeures(const HeuresPrevues& prevues, DayNumber jour);

// The first day of the leave year that the day is in.
DayNumber debutAnneeConges(const ContexteEvaluation& contexte, DayNumber jour);
// That of a year which ends with the month `cloture`.
DayNumber debutAnneeConges(int cloture, DayNumber jour);
// His days in the leave year and in his contract, up to that day or to his departure. The last
// comes before the first when there is none.
Periode joursDeConges(const ContexteEvaluation& contexte, DayNumber jour);
// The weeks that he was to work on these, or on those of his contract in any leave year. One that
// is cut counts for its part of the hours.
enum class SemainesDe { SonAnnee, SonContrat };
double semainesDeConges(ContexteEvaluation& contexte, DayNumber jour,
                        SemainesDe lesquelles = SemainesDe::SonAnnee);
// What he was to work in the week of that day, as absences count it.
double heuresDeLaSemaine(const HeuresPrevues& prevues, DayNumber debutContrat, DayNumber jour);

} // namespace ravo
