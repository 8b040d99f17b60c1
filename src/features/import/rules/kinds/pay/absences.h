// The lines that say when somebody is absent, or what else a payslip takes from dated events.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"
#include "features/import/rules/kinds/pay/earlier_import.h"
#include "features/import/rules/kinds/pay/employee.h"

#include <set>

namespace ravo {

class AbsencesLues {
public:
    explicit AbsencesLues(SalarieLu& lu) : lu_(lu) {}

    // Before anything is written: what comes later is of this file.
    void commence();
    void take(const F_GHRSAL& evenement);

    bool empty() const { return lignes_.empty(); }
    // Adds to `saisis` what finishSaisie() is to see. False when a write failed.
    [[nodiscard]] bool write(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& saisis);
    // Who has lines that wait for the last one of the file, which write() then enters.
    QStringList matriculesEnAttente() const;
    void reprends(const QString& matricule);
    // Once finishSaisie() has seen them: what the next file finds changed was corrected by hand.
    [[nodiscard]] bool retiens();
    void clear() { lignes_.clear(); }
    // After the last line: names what a former version of the file had given.
    void finish();

private:
    struct Ligne {
        int ligne = 0;
        F_GHRSAL evenement;
    };

    FaitDit faitDe(const F_GHRSAL& evenement) const;
    QString joursDits(const F_GHRSAL& evenement) const;
    QString heuresDites(const F_GHRSAL& evenement) const;
    bool precedeLeFichier(const F_GHRSAL& evenement) const;
    bool estRendueDepuis(ContexteEvaluation& contexte, const F_GHRSAL& evenement,
                         const std::vector<F_GHRSAL>& voisines) const;
    std::vector<F_GHRSAL> voisinesDe(const F_GHRSAL& evenement,
                                     const std::vector<F_GHRSAL>& parties) const;
    [[nodiscard]] bool enter(ContexteEvaluation& contexte, F_GHRSAL evenement,
                             std::vector<F_GHRSAL>& saisis);
    [[nodiscard]] bool enterHeures(ContexteEvaluation& contexte, const F_GHRSAL& evenement);
    [[nodiscard]] bool enterAbsence(ContexteEvaluation& contexte, const F_GHRSAL& evenement,
                                    const std::vector<F_GHRSAL>& voisines,
                                    std::vector<F_GHRSAL>& saisis);
    void nameJoursEnArret(const F_GHRSAL& conge, const std::vector<F_GHRSAL>& parties);
    [[nodiscard]] bool edit(ContexteEvaluation& contexte, const F_GHRSAL& connu, F_GHRSAL evenement,
                            std::vector<F_GHRSAL>& saisis);
    [[nodiscard]] bool create(ContexteEvaluation& contexte, F_GHRSAL evenement, bool isDated,
                              std::vector<F_GHRSAL>& saisis);
    bool attendLaFin(ContexteEvaluation& contexte, F_GHRSAL evenement);
    bool corrigeUneAutre(ContexteEvaluation& contexte, const F_GHRSAL& evenement);
    std::vector<F_GHRSAL> deFichiersPrecedents(int salarie, const std::vector<Ligne>& lues);
    bool estSansDouteDeplacee(const F_GHRSAL& absence, const std::vector<Ligne>& lues) const;
    void nameDisparues(const QString& matricule, const std::vector<Ligne>& lues);
    void nameAbsents();
    using Instant = std::pair<DayNumber, int>;
    bool aQuelquUnDInchange(const Instant& derniere) const;
    Periode periodeRemplacee();

    SalarieLu& lu_;
    // Of one employee, but those that he has otherwise since; whether they changed something.
    std::vector<std::pair<F_GHRSAL, bool>> dites_;
    std::vector<F_GHRSAL> travaillees_; // the hours of several days, of one employee
    bool corrigee_ = false;             // the absence being entered, since the last file said it
    int dernierAvant_ = -1;             // the last event that was there before this import
    std::set<int> redits_;              // those before it that a line of this file says again
    std::set<int> reditsParLaLigne_;    // of which each part may say some days
    ImportRepete precedent_;            // which gave these
    std::vector<Ligne> lignes_;
    std::map<QString, std::set<int>> enAttente_; // by employee, the lines that wait
    bool finDuFichier_ = false;
    std::map<QString, Instant> connues_; // when the last of his lines that are known first came
    std::set<QString> corriges_;         // who has a line that isn't
    std::set<int> nouvelles_;            // these lines
    std::map<QString, std::vector<Ligne>> lues_; // by employee, of the whole file
    bool repete_ = false; // what an earlier import gave, which it may be meant to correct
    Periode remplacee_;   // the days of that one, when this file takes its place
};

} // namespace ravo
