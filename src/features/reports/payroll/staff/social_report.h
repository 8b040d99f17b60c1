// The social report: an indicator on each line, for the company and its groups of employees, over
// one payroll year or two.
#pragma once

#include "core/datamodel/records/F_BIL.h"
#include "core/datamodel/records/F_BILCUM.h"
#include "core/report-objects/simple_reports.h"

namespace ravo {

// The values of the indicators by number, "1" to "9999", in the order of these texts.
using ValeursIndicateurs = std::map<QString, double>;

// The value of IB_Expression. It is read from left to right, with no precedence:
// "#10-#20*&TAUX", "#1:12" for a sum. 0 when it divides by zero or cannot be read.
double evaluateExpressionBilan(const QString& expression, const ValeursIndicateurs& valeurs,
                               const std::function<double(const QString& code)>& constante);

namespace GenreEdition {
constexpr int BilanSocial = 22;
}

class TObjetEditionBilanSocial : public TObjetEditionGA {
protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    void AvantTri() override;
    void ApresLigne(Colonne& colonne) override;
    bool FicheSuivante(bool premiere) override;
    void BlocsFiche(Blocs& blocs) override;
    double ValeurRubriqueLigne(const CelluleEdition& cellule) override;
    double ValeurRubrique(const CelluleEdition& cellule) override;
    Answer printCellule(FieldCall& call) override;

private:
    // What was counted for one employee, and where he was then; for the company, under number 0.
    struct Compte {
        LigneSelection lieu;
        F_BILCUM cumul;
    };
    struct Releve {
        int salarie = 0;
        std::vector<Compte> comptes = {};
        std::set<QStringList> totalises = {}; // the groups that have him already
    };

    void addLignes(const LigneSelection& modele, const std::vector<F_BILCUM>& cumuls);
    std::vector<F_BILCUM> cumulsDe(int salarie);
    bool isInYear(const F_BILCUM& cumul, int colonne) const;
    double valeurBrute(const F_BIL& indicateur, const std::vector<F_BILCUM>& cumuls,
                       int colonne) const;
    double valeurIndicateur(const CelluleEdition& cellule);

    File<F_BIL> indicateur_ = files().add<F_BIL>();
    std::vector<F_BIL> indicateurs_; // in the order of their codes
    QString moisManquants_;
    std::vector<Releve> releves_; // by the rank of the rows: each employee's has one
    TBaseF apart_;
};

} // namespace ravo
