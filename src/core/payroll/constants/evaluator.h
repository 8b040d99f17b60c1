// The one evaluator of operands: a literal, or a constant and all that it refers to, for one
// employee and one period.
//
//     ContexteEvaluation contexte(owner);          // on the owner's current employee
//     contexte.dateDePaie = date;
//     double plafond = CALCCST_CalculConstanteParCode(contexte, nullptr, "PLAFOND", 0);
//
// Evaluation never fails outward: whatever cannot be evaluated counts as 0.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/journal.h"
#include "core/payroll/constants/payroll_data.h"

#include <functional>
#include <optional>

namespace ravo {

struct F_GHRSAL;
struct F_VALEURSGHRSAL;

// A total of the event controls. The order of the members is that in which they are walked.
struct CleControle {
    DayNumber jour = 0; // 0: the whole period
    int type = 0;       // the type of a nature, or one of the three below
    int indice = 0;     // its sub-type, or the number of a control cumul

    static constexpr int Semaine = 253;
    static constexpr int Fenetre = 254;
    static constexpr int Cumul = 255;

    auto operator<=>(const CleControle&) const = default;
};
using TotauxControle = std::map<CleControle, double>;

// What constants can see of a run on events. All of it is empty in a payslip calculation.
struct EtatEvenements {
    // The sub-selectors of predefined value 200.
    enum Valeur { Travail, Pause, AmplitudePrevue, Seuil, TravailPrevu, NombreDeValeurs };

    const F_GHRSAL* evenement = nullptr;
    const F_VALEURSGHRSAL* valorisation = nullptr;
    double valeurEvenement = 0;
    std::array<double, NombreDeValeurs> valeurs{};

    // Of the day being generated: what was entered in the natures of each summed list, and its
    // planned and actual hours in minutes after midnight.
    struct Horaires {
        int debut = 0;
        int fin = 0;
    };
    struct Journee {
        std::array<double, 2> sommesDesListes{};
        Horaires prevus;
        Horaires reels;
    } journee;

    Periode periode;
    bool enCalcul = false; // the run values the events
    // What the events treated so far gave each cumul.
    const std::map<int, double>* cumuls = nullptr;

    const TotauxControle* totaux = nullptr;
    const TotauxControle::value_type* totalControle = nullptr;

    // Gives the sums of events over a period a value that is not stored yet for the days of
    // `jours`, in place of the generated records of those days.
    std::function<std::optional<double>(const F_CST&, ravo::Periode)> valeurDuJour;
    Periode jours;
};

struct ContexteEvaluation {
    // On the owner's employee: its F_SAL and F_RENSSAL buffers, payslip lines and cumuls. What the
    // owner does not hold is added to it, empty.
    explicit ContexteEvaluation(FileOwner& fichiers, ContexteLot* lot = nullptr);
    ContexteEvaluation(FileOwner& fichiers, ContexteLot* lot,
                       std::shared_ptr<DonneesDePaie> donnees);
    ContexteEvaluation(const ContexteEvaluation&) = delete;

    // Notes a failure, and prints it when the owner has a report.
    void report(const QString& text);
    void reportEcritureRefusee(const RecordFile& file);

    // From the first cumul of a payslip to its last item nothing changes the history or the events.
    bool garderResultats() const
    {
        return calculDeBulletin && CALCCST_CalculEnCours && !moisDesConges;
    }

    FileOwner& fichiers;
    ContexteLot* const lot;
    Journal journal;
    const std::shared_ptr<DonneesDePaie> donnees;
    const Decimales decimales;

    F_SAL* salarie;
    F_RENSSAL* fiche;
    Class_BulletinSalarie* bulletin;
    Class_CumulSalarie* cumuls;

    DayNumber dateDePaie = 0;
    DayNumber debutPeriode = 0;
    DayNumber finPeriode = 0;
    DayNumber finDuMois = 0; // that the payslip pays, in full or in part

    // Cycles and unknown codes are failures, not just zeros.
    bool calculDeBulletin = false;
    // The values of the open payslip count even if the employee is not marked as calculated.
    bool CALCCST_CalculEnCours = false;
    // A trial of the reverse calculation, which says nothing.
    bool essai = false;
    // Another calculation of this payslip follows, and says what is to be said.
    bool aRefaire = false;

    // The payslip withholds days of a stoppage, or gives some back. They may have no hours in all.
    bool aDesJoursDArret = false;

    // The item being calculated, and what earlier payslips assessed for the element in hand.
    const F_RUB* rubrique = nullptr;
    double dejaCotise = 0;

    EtatEvenements evenements;
    // Closed days keep the planning of their payslips, whatever was agreed for them since: arrears
    // have no meals.
    bool planningPaye = false;
    // But nobody tells the hours of a public holiday that he has off: it follows what was agreed.
    enum PlanningConvenu { AvecSonContrat, DejaRegle, ConnuAujourdhui };
    PlanningConvenu planningConvenu = AvecSonContrat;
    // So do they keep their contract.
    bool contratPaye = false;

    // The month whose leave is being priced, and what the payslip adds to the gross pay of the
    // months before it by their own leave.
    struct MoisDesConges {
        DayNumber premier = 0; // day; 0: that of the payslip
        double brutDAvant = 0;
    };
    std::optional<MoisDesConges> moisDesConges;

    // Leave that is being priced by itself, when the payslip has more, or gives some back.
    const std::vector<F_GHRSAL>* congesAPart = nullptr;

    // The text form of the last predefined value that has one, such as a date.
    QString CALCCST_TexteValeur;
    // On a payslip of two contracts: what a constant that follows the contract comes to for both.
    std::function<std::optional<double>(const F_CST&)> selonLesContrats;
    // Whether the last value is a date: a number such as 20040901, or 0 for one that is not set.
    bool valeurEstUneDate = false;
    QStringList anomalies;
    // Something that had to be stored was not: what was done must not be committed.
    bool ecritureRefusee = false;
    // The constants under evaluation, outermost first.
    std::vector<const F_CST*> pile;
    // Those that the operand in hand has evaluated. A chain may name one many times over, and
    // nothing that it reads changes meanwhile.
    std::vector<std::pair<const F_CST*, double>> evaluees;
};

Decimales decimalesDePaie();

double CALCCST_CalculUneConstante(ContexteEvaluation& contexte, const Operand& element,
                                  int ligne = 0);

// For `salarie`, or for the owner's current employee when it is null. `lecture` is what LIRE_SAL
// must first read into the owner's file set; the owner's F_SAL stays on its record.
double CALCCST_CalculConstanteParCode(ContexteEvaluation& contexte, const F_SAL* salarie,
                                      const QString& code, int lecture);

// The values of one cumul.
enum class ValeurCumul { Intermediaire = 0, Mois, Trimestre, Annee, Evenements };

// 0 when the employee has no such cumul.
double CALCCST_LitValeurCumul(const ContexteEvaluation& contexte, int numero,
                              ValeurCumul valeur = ValeurCumul::Intermediaire);
// The employee's cumul, created if need be and marked for writing. Null, and a failure, when there
// is no room for it.
F_CUMSAL* cumulAModifier(ContexteEvaluation& contexte, int numero);
void CALCCST_EcritValeurCumul(ContexteEvaluation& contexte, int numero, double valeur);
// Journals its label and its value.
void CALCCST_EcritCumul(ContexteEvaluation& contexte, int numero);

// The screens that a calculation may need; the payslip feature fills them. Until it does, a
// question is answered no and a failure goes to a message box.
struct EcransDuCalcul {
    std::function<void(const QString& anomalie, DayNumber dateDePaie)> montreAnomalie;
    std::function<bool(const QString& question, DayNumber dateDePaie)> confirme;
    std::function<std::optional<double>(const QString& question, DayNumber dateDePaie)> enterValeur;
    std::function<bool(const QString& question, DayNumber dateDePaie)> confirmeDate;
};
EcransDuCalcul& ecransDuCalcul();

} // namespace ravo
