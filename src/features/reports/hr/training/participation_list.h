// The lists of the report generator that have a line for each participation in a training session,
// or for each nature of its cost when a column names it.
#pragma once

#include "core/payroll/training/cost_lines.h"
#include "features/generator/list_report.h"
#include "features/reports/hr/training/participation_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int FormationsGA = 247;
}

class TObjetEditionGAFormation : public TObjetEditionGASimple {
protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    std::vector<FicheGA> fichesDe(Colonne& colonne) override;
    std::optional<ValeurGA> champDeLaFiche(const F_CRT& champ, const FicheGA& fiche) override;
    std::optional<ValeurGA> champDesigne(const F_CRT& champ, const OptionsGA& options,
                                         const FicheGA& fiche) override;

private:
    enum class Ordre : Byte { Date, Session, Stage, Organisme };

    struct Ligne {
        Inscription inscription;
        ShortString<10> nature; // empty: all of them
        double budget = 0;
        double budgetDeductible = 0;
        double reel = 0;
        double reelDeductible = 0;

        double montant(int champ) const;
    };
    using GardeCout = std::function<bool(const LigneDeCout&)>;

    bool keep(const F_FORMATION& session, const Periode& jours) const;
    std::vector<Ligne> lignesDe(const Inscription& inscription, bool parNature,
                                const GardeCout& garde = {}) const;

    EtapesChoisies etapes_;
    Ordre ordre_ = Ordre::Date;
    std::vector<Ligne> lignes_; // of the current employee
};

} // namespace ravo
