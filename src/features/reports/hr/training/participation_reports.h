// The training that employees have followed: session by session, under their right to training, by
// age and category, or as a passport that each of them keeps.
#pragma once

#include "core/payroll/training/participants.h"
#include "core/report-objects/computed_report.h"
#include "features/reports/hr/training/session_steps.h"

namespace ravo {

// What a letter to an employee starts with.
struct EnTeteSalarie {
    QString identite;
    QString lieuEtDate;
    QString civilite;
};

// The sessions of a period, or of an exercise, in the steps that are ticked.
class TObjetEditionParticipants : public TObjetEditionCalculee {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool composeRangs() override;

    std::vector<Inscription> inscriptionsDe(const F_SAL& candidat) const;
    // Stands on this employee and reads his record.
    EnTeteSalarie litEnTete(const F_SAL& candidat);
    void montreEnTete(const EnTeteSalarie& entete) { entete_ = entete; }
    bool exports() const { return export_; }

private:
    struct Ligne {
        Inscription inscription;
        QString stage, etape;
        int nombre = 0;
        double heures = 0;
        double horsTravail = 0;
        double reel = 0;
        double deductible = 0;
        double reste = 0; // of his right to training
    };

    bool keep(const F_FORMATION& session) const;
    Ligne ligneDe(const Inscription& inscription) const;
    void addTotal(int bloc, Ligne total);

    int exerciceFormation_ = 0;
    EtapesChoisies etapes_;
    EnTeteSalarie entete_;
    Ligne ligne_;
};

// Employees trained, hours or costs, by age and category.
class TObjetFormation : public TObjetEditionParticipants {
protected:
    void EnregistreGestionnaires() override;
    bool composeRangs() override;

private:
    enum Mesure { Salaries, Heures, Couts };
    static constexpr int tranches = 4;                  // of ages, for men, then for women
    using Ligne = std::array<double, 2 * tranches + 3>; // then men, women and all

    double mesureDe(const std::vector<Inscription>& suivies, std::size_t rang) const;

    int mesure_ = Salaries;
    QString categorie_;
    QString titreMesure_;
    Ligne ligne_{};
};

class TObjetEditionPasseportFormation : public TObjetEditionParticipants {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override
    {
        return TObjetEditionGA::ValideEvenement(candidat, force);
    }

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    bool composeRangs() override;

private:
    struct Ligne {
        QString intitule, precision, mention;
        Day debut, fin;
    };
    using Lignes = std::vector<Ligne>;

    void compose(const F_SAL& candidat);
    void addRubrique(int rubrique, const Lignes& lignes);

    QString rubrique_;
    QString titreDu_, titreAu_; // of its dates
    Ligne ligne_;
};

} // namespace ravo
