// The weekly grid: the hours of one employee from Monday to Sunday, in a line for each nature that
// is typed there and in those that are worked out: "HR", the hours worked, to which other lines add
// or from which they subtract; "AH", the other hours; "TH", their total.
//
//     grille.load(contexte, jour);
//     grille.enter(contexte, ligne, jour, 9);
//     editTemps(owner, [&](ContexteEvaluation& c) { return grille.save(c); });
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"

#include <array>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_CST;
struct F_GHR;
struct F_GHRSAL;

// A file may name the hours worked as the grid does.
constexpr auto ligneDesHeures = "HR";

class GrilleHebdomadaire {
public:
    enum Variante { Reelle, Planning };

    struct Cellule {
        Operand nombre; // the value is worked out from it
        double valeur = 0;
        double enregistree = 0;   // what its records gave when they were read
        double interventions = 0; // call-outs, which the value has beside the day's own hours
        double absence = 0;       // what dated absences take of it, until somebody types the day
        bool sommee = false;      // several events, or a change of a day that is paid
        bool etalee = false;      // an event that lasts several days, which is changed as a whole
        bool figee = false;       // the day is paid or recorded
        bool sansContrat = false; // it comes before his hiring
        bool pointee = false;     // hours of a time clock: no absence is taken off them
        bool vide = true;         // no record
        bool operator==(const Cellule&) const = default;

        double sansInterventions() const { return valeur - interventions; }
        double sansAbsence() const { return valeur - absence; }
    };
    struct Ligne {
        ShortString<4> nature; // blank for "AH" and "TH"
        QString code;
        QString titre;
        bool saisieAilleurs = false;
        std::array<Cellule, DaysInAWeek> jours;

        double total() const; // without what absences take
        bool operator==(const Ligne&) const = default;
    };
    using Jours = std::array<bool, DaysInAWeek>;

    explicit GrilleHebdomadaire(Variante variante) : variante_(variante) {}

    // The week that holds the day, for the context's employee, with every open day worked out.
    void load(ContexteEvaluation& contexte, DayNumber jour);
    // For whoever sees the week that was just loaded. What he was to work stays planned while he is
    // away: a line says so, and a day that nobody typed has what his absences leave of it.
    void showAbsences(ContexteEvaluation& contexte);

    Variante variante() const { return variante_; }
    Periode semaine() const { return {lundi_, addDays(lundi_, DaysInAWeek - 1)}; }
    const std::vector<Ligne>& lignes() const { return lignes_; }
    const Jours& confirmes() const { return confirmes_; }
    const Jours& enErreur() const { return erreurs_; }

    bool modifiee() const { return lignes_ != lues_ || confirmes_ != confirmesLus_; }

    bool saisissable(int ligne, int jour) const;
    // Without `recalcule`, the other lines wait for calcule().
    void enter(ContexteEvaluation& contexte, int ligne, int jour, double valeur,
               bool recalcule = true);
    void enter(ContexteEvaluation& contexte, int ligne, int jour, const Operand& nombre);
    // The day went as planned.
    void takePlanning(ContexteEvaluation& contexte, int jour);
    void compute(ContexteEvaluation& contexte);

    // The events of the real week that the user has given another value, as they will be stored.
    std::vector<F_GHRSAL> changes(ContexteEvaluation& contexte) const;

    // The work of a LotDeTemps. Refuses when a day that the user changed was changed elsewhere too.
    bool save(ContexteEvaluation& contexte);

private:
    void buildLignes(DonneesDePaie& donnees);
    Cellule read(ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour,
                 const std::vector<F_GHRSAL>& evenements) const;
    void computeJour(ContexteEvaluation& contexte, int jour);
    std::optional<double> sommeDeLaLigne(const F_CST& constante, Periode periode) const;
    bool saveReel(ContexteEvaluation& contexte, const F_GHR& nature, int ligne, int jour);
    bool savePrevu(ContexteEvaluation& contexte, const F_GHR& nature, int ligne, int jour);
    void carryPrevu(ContexteEvaluation& contexte, const F_GHR& nature, const F_GHRSAL& prevu);

    DayNumber date(int jour) const { return addDays(lundi_, jour); }
    Ligne& travail() { return lignes_[travail_]; }

    const Variante variante_;
    DayNumber lundi_ = 0;
    std::vector<Ligne> lignes_;
    std::vector<Ligne> lues_;
    int travail_ = 0;
    Jours confirmes_{};
    Jours confirmesLus_{};
    Jours erreurs_{};
    std::array<double, DaysInAWeek> prevues_{}; // the hours worked, by the planning
};

// The same hours on each of the days that are kept.
struct GenerationSurPeriode {
    enum Exclus { Aucun, Feries, FeriesEtFermes };

    ShortString<4> nature;
    Operand nombre;
    Periode periode;
    BitSet<1> joursDeSemaine; // by JourSemaine
    int pas = 1;              // every n-th week
    Exclus exclus = FeriesEtFermes;
    // Of the hours worked, in minutes; two zeros give none.
    int heureDebut = 0;
    int heureFin = 0;
    ShortString<10> motif; // blank: that of the nature
};
// The work of a LotDeTemps.
bool GHR_GenereSurPeriode(ContexteEvaluation& contexte, GrilleHebdomadaire::Variante variante,
                          const GenerationSurPeriode& demande);

} // namespace ravo
