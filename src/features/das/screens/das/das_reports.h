// The prints of the prepared DAS, which the user checks against the payslips: the employees, the
// establishments with theirs, the company. One who was paid in two establishments has a line in
// each.
#pragma once

#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/report-objects/simple_reports.h"

#include <set>

namespace ravo {

namespace GenreEdition {
constexpr int DasSociete = 13, DasSalaries = 14, DasSocieteEtablissement = 17;
} // namespace GenreEdition

struct PresenceDAS;

class TObjetEditionDas : public TObjetEditionPaiements {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;
    bool ConstruitSelection() override { return ConstruitSelectionPartout(); }
    ValueRef resolve(const DescripteurChamp& champ) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    void PrepareSelection() override;
    void AvantColonneSalarie(Colonne& colonne) override;

    F_DAS declaration; // of the employee's line

private:
    // What the group of a pass declares, or the whole report.
    struct Totaux {
        F_DAS salaries;
        F_DAS2 etablissements;
        int nombre = 0;
        std::set<QString> lieux; // an establishment counts once
    };

    void add(Totaux& totaux, const F_DAS2& lieu) const;
    void loadTotaux();
    // A bound of one of his stays, according to his record.
    QString presence(Periode PresenceDAS::*sejour, DayNumber Periode::*borne) const;

    std::map<QString, Totaux> totaux_; // by establishment; under no code, those of the report
    Totaux montres_;
    QString nom_; // as he is sorted, then the name that he uses
};

class TObjetDasSocieteEtablissement : public TObjetEditionDas {
protected:
    void CreeEnvironnement() override;
};

class TObjetDasSociete : public TObjetDasSocieteEtablissement {
protected:
    void CreeEnvironnement() override;
};

class TObjetDasSalaries : public TObjetEditionDas {
protected:
    void EnregistreGestionnaires() override;
    void BlocsPremiereFiche(Blocs& blocs) override;

private:
    bool MontantDASNegatif() const;
    QString autresMontants() const;
};

} // namespace ravo
