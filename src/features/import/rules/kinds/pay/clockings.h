// The lines that a time clock writes: the hours that somebody worked on a day.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/events/clocked_nights.h"
#include "features/import/rules/kinds/pay/earlier_import.h"
#include "features/import/rules/kinds/pay/employee.h"

#include <optional>
#include <set>

namespace ravo {

class PointagesLus {
public:
    explicit PointagesLus(SalarieLu& lu) : lu_(lu) {}

    // `horaires`: its hours are those of its times.
    void take(const F_GHRSAL& pointage, bool horaires);

    // A time clock writes the lines of everybody in turn, and those of a night on two dates: they
    // are written once the whole file is known.
    QStringList matricules() const;
    // Those of the employee whom the context has. Adds to `saisis` what finishSaisie() is to see.
    // False when a write failed.
    [[nodiscard]] bool write(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& saisis);
    // Once finishSaisie() has seen them: what the next file finds changed was corrected by hand.
    [[nodiscard]] bool retiens(const ContexteEvaluation& contexte);
    // Names the days that an earlier file gave with others that this one gives again, and that it
    // leaves out: they stay. And those of its days that count as planned for whoever clocks his
    // others, or did so in the last file, and those whose other hours this file has replaced: they
    // may be of another site.
    void finish();

private:
    struct Partie {
        int ligne = 0;
        F_GHRSAL heures;
    };
    struct Pointage {
        int ligne = 0;
        F_GHRSAL heures;
        bool horaires = false;
        std::vector<Partie> parties = {}; // of a day that was clocked in several
    };
    // What the file has of an employee, for one nature.
    struct Jours {
        Periode periode;
        std::set<DayNumber> donnes;
        std::set<DayNumber> repetes;  // of them, those that an earlier file had given
        std::set<DayNumber> memes;    // with the same hours
        std::set<DayNumber> ailleurs; // and at other times
        std::set<DayNumber> interventions;
        std::set<DayNumber> autresPostes;
        std::set<DayNumber> gardes;
        std::set<DayNumber> dejaPayes;
        std::set<DayNumber> sansPause;
        int ligne = 0;
    };
    using JoursParSalarie = std::map<std::pair<QString, QString>, Jours>; // and nature
    void avertit(int erreur, const QString& matricule, int ligne, const std::set<DayNumber>& jours);
    Periode joursDuFichier() const;
    // Answers who clocks his usual days in this file.
    std::set<QString> nommeLesOublies(const JoursParSalarie& parSalarie);
    void nommeLesAbsents(const std::set<QString>& reguliers,
                         const std::map<QString, Jours>& presents, Periode duFichier);
    void nommeLesDisparus(const JoursParSalarie& parSalarie, const std::set<QString>& reguliers);
    void gardeSesSejours(const F_SAL& salarie, std::set<DayNumber>& jours);
    bool sontHorsDeSonPlanning(const F_SAL& salarie, const std::set<DayNumber>& jours);
    std::set<DayNumber> joursDisparus(int salarie, const std::set<QString>& natures,
                                      const Periode& periode,
                                      const std::set<DayNumber>& donnes) const;

    // A day that is clocked in two parts has the hours of both: of one site together.
    void add(std::vector<Pointage>& duJour, const Pointage& pointage);
    static F_GHRSAL ensemble(const std::vector<Partie>& parties);
    static int debutDeLaPause(std::vector<Partie> parties);
    static std::vector<F_GHRSAL> postes(ContexteEvaluation& contexte, const Pointage& duJour);
    FichierDePointages fichier() const;

    // By employee and nature, with its first and last day.
    using Journee = std::tuple<QString, QString, DayNumber, DayNumber>;
    FaitDit faitDe(const ContexteEvaluation& contexte, const Journee& journee) const;
    bool estCorrigee(const FaitDit& fait, const Journee& journee,
                     const std::vector<F_GHRSAL>& connues);

    SalarieLu& lu_;
    std::map<std::pair<QString, QString>, std::vector<Pointage>> lus_; // by employee and nature
    std::optional<FichierDePointages> fichier_;
    std::map<Journee, std::vector<Pointage>> journees_;
    std::vector<std::pair<FaitDit, F_GHRSAL>> ecrites_; // of one employee, by a line of each day
    std::set<Journee> repetees_;                        // that an earlier file had given
    std::set<Journee> changees_;      // of them, those that have other hours by now
    std::set<Journee> ailleurs_;      // or had them at other times
    std::set<Journee> interventions_; // that have call-outs beside the hours of the day
    std::set<Journee> autresPostes_;  // whose hours take the place of those that were planned
    std::set<Journee> gardees_;       // whose call-outs an earlier file had given
    std::set<Journee> dejaPayees_;    // of which call-outs are a part
    std::set<Journee> sansPause_;     // clocked from arrival to departure only
    ImportRepete precedent_;          // that gave those that come again
};

} // namespace ravo
