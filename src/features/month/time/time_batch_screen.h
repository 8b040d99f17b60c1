// What the batches of working time share: the work that each does on one employee runs in a
// LotDeTemps, which commits him whole or leaves him as he was.
#pragma once

#include "features/month/batch_screen.h"
#include "features/time/parameters/nature_fields.h"

#include <QStringList>

namespace ravo {

struct ContexteEvaluation;
enum class IssueTemps;

class EcranDeTemps : public EcranDeLot {
protected:
    // Who may be selected.
    enum class Population { Tous, DansLaPaie, Actifs, Enregistres };

    EcranDeTemps(Population population, int libelleDeFin,
                 const std::function<bool(const F_SAL&)>& concerne = {});

    // Answers false to leave the employee as he was; contexte.report() says why.
    virtual bool travaille(ContexteEvaluation& contexte) = 0;
    // A run on several companies offers no dates, as each may be in another month.
    static Answer showsDate(FieldCall& call);
    // Called in each of them, before its employees.
    virtual void prendsLeMois() {}
    // What the report says that the run is about.
    virtual QString periodeTraitee() const { return {}; }
    static QString surLaPeriode(DayNumber jusquAu);
    static QString surLaPeriode(Periode jours);
    // A line that the work writes in the run's report, which leaves out an empty one.
    virtual QString ligneDuRapport(const ContexteEvaluation& /*contexte*/, const QString& ligne)
    {
        return ligne;
    }

    // Asks before the run; the user may give it up.
    void askBefore(int message, const std::function<bool()>& si = {});
    // The button that lets the user leave natures out.
    void offreDExclureDesNatures(const FiltreNature& parmi = {});
    // Tells that all is recorded up to that day, and answers false.
    static bool dejaEnregistre(ContexteEvaluation& contexte, int libelle, DayNumber jour);

    QStringList naturesExclues;
    bool nommeLesFaits = true; // the report names those for whom the work had nothing to say

private:
    void execute(CommandCall& call) final;
    void rapporte(IssueTemps issue, const QStringList& anomalies);

    const int libelleDeFin_;
    bool detaille_ = false; // the work has written about the current employee
};

} // namespace ravo
