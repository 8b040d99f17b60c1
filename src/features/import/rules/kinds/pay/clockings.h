// The lines that a time clock writes: the hours that somebody worked on a day.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"
#include "features/import/rules/kinds/pay/employee.h"

#include <set>

namespace ravo {

class PointagesLus {
public:
    explicit PointagesLus(SalarieLu& lu) : lu_(lu) {}

    // A day that is clocked in two parts has the hours of both: of one site together.
    void take(const F_GHRSAL& pointage);

    bool empty() const { return aEcrire_.empty(); }
    // Adds to `saisis` what finishSaisie() is to see. False when a write failed.
    [[nodiscard]] bool write(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& saisis);
    void clear() { aEcrire_.clear(); }
    // Names the days that an earlier file gave, and that this one leaves out among others that it
    // gives again: another file may have given them, so they stay. And those that count as planned,
    // among others that are clocked, and those whose other hours this file has replaced: they may
    // be of another site.
    void finish();

private:
    struct Pointage {
        int ligne = 0;
        F_GHRSAL heures;
    };
    // What the file has of an employee, for one nature.
    struct Jours {
        Periode periode;
        std::set<DayNumber> donnes;
        std::set<DayNumber> repetes;  // of them, those that an earlier file had given
        std::set<DayNumber> ailleurs; // and at other times
        int ligne = 0;
    };
    void avertit(int erreur, const QString& matricule, int ligne, const std::set<DayNumber>& jours);
    void nommeLesAbsents(const std::map<std::pair<QString, QString>, Jours>& parSalarie);

    // By employee and nature, with its first and last day.
    using Journee = std::tuple<QString, QString, DayNumber, DayNumber>;

    SalarieLu& lu_;
    // Of the whole file: a time clock writes the lines of everybody in turn, and a day counts as a
    // whole.
    std::map<Journee, std::vector<Pointage>> journees_;
    std::set<Journee> aEcrire_;
    std::set<Journee> repetees_; // that an earlier file had given
    std::set<Journee> ailleurs_; // of them, those that it had given at other times
};

} // namespace ravo
