// The monthly statement of who came to each establishment and who left it.
//
// A row is a move, and stands where it happened: its period has the day he came and the day he
// left, either of which may be none, and its rank says whether he changed establishment.
#pragma once

#include "core/payroll/employees/staff_movements.h"
#include "core/report-objects/simple_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int Mouvements = 24;
}

class TObjetMouvements : public TObjetEditionPaiements {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;
    bool ConstruitSelection() override { return ConstruitSelectionPartout(); }

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    void PrepareSelection() override;
    bool SelectionAutorisee() override;
    void AvantColonneSalarie(Colonne& colonne) override;
    void EtapeFinGroupe() override;
    void TesteSelection(ScreenAnswer& reponse) override;

private:
    // What an establishment declares.
    struct Releve {
        ComptesDePersonnel mouvements;
        bool complet = false; // with all its moves of the month
        int hommes = 0;       // when the month begins
        int femmes = 0;
        QStringList legende = {}; // of the reasons' codes
        std::array<bool, 4> cases = {};
        decltype(F_ETA::ET_AdresseDDTE_) inspection = {};
    };

    std::vector<LigneSelection> mouvementsDe(const LigneSelection& ligne);
    // As he was on the day of the row.
    F_RENSSAL ficheDeLaLigne();
    void prepareReleves();
    // The earlier months of the year whose moves are in no statement.
    QStringList moisNonDeclares();
    // The year before is closed, but its last month is declared once the next one has begun.
    bool estDernierMoisClos();
    bool writeEffectifs();
    // `fiche` is that of the row's employee.
    MotifDeMouvement motifDEntree(const LigneSelection& move, const F_RENSSAL& fiche);
    MotifDeMouvement motifDeSortie(const LigneSelection& move, const F_RENSSAL& fiche);
    Periode joursPayes();

    std::map<QString, Releve> releves_; // by establishment
    Releve releve_;                     // that of the page, or the one that the user checks
    QString lieu_;
    int ligne_ = 0; // of the establishment
    MouvementsDuPersonnel personnel_;
    TBaseF apart_;
};

} // namespace ravo
