// The weeks of two payroll years, each with its weekly model: the two grids that the screens of a
// model planning and of an employee's own planning include (time/semaines.xml).
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/events/week_calendar.h"
#include "toolkit/screens/standard/standard_context.h"

#include <set>

namespace ravo {

class SemainesDeLAnnee {
public:
    explicit SemainesDeLAnnee(ContexteStandard& contexte);

    // With `copie`, the weeks that are stored count as changed, since they go to another planning.
    void load(const PlanningAnnuel& planning, bool copie = false);
    // The weeks that nobody chose follow it: all of them, or those to come.
    void changeModeleParDefaut(int modele, bool gardeLePasse);

    bool modifiees() const { return !changed_.empty(); }
    // Stores the changed weeks for that planning, in the caller's transaction. Those that closed
    // payslips were paid by stay as they were.
    [[nodiscard]] bool save(const PlanningAnnuel& planning);
    // From the first of these weeks to the last, of the last save.
    const std::optional<Periode>& payees() const { return payees_; }
    void enregistrees() { changed_.clear(); }

private:
    struct Annee {
        int premiere = 0; // in `semaines_`
        int nombre = 0;
        int courante = 0;
        QString titre;
        QString numero;
        Day debut;
        Day fin;
        Byte modele = 0;
        QString intitule;
        double heures = 0;
    };

    void declareYear(int decalage);
    void showWeek(Annee& annee, int row);
    void setModel(int semaine, int modele);
    QString summary(const Annee& annee) const;
    void declareRange();
    void applyToRange();
    const SemaineCalendrier& derniereSemaine() const;

    ContexteStandard& contexte_;
    PlanningAnnuel planning_;
    int modeleLu_ = 0; // of the weeks that nobody chose, before this edit
    CalendrierAnnuel semaines_;
    std::set<int> changed_;
    std::optional<Periode> payees_;
    std::array<Annee, 2> annees_;

    Day premierJour_;
    Day dernierJour_;
    Byte modele_ = 0;
    Byte pas_ = 1;
};

// Lets the user pick a week of the payroll year or of the next, starting on that of `jour`.
std::optional<Periode> ChoisitSemaine(DayNumber jour);

} // namespace ravo
