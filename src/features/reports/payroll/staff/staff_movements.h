// The monthly statement of who came to each establishment and who left it.
//
// A row is a move, and stands where it happened: its period has the day he came and the day he
// left, either of which may be none, and its label says whether he changed establishment.
#pragma once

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
    struct Comptes {
        int entrees = 0;
        int sorties = 0;
        int hommes = 0; // more, or fewer
        int femmes = 0;
        bool operator==(const Comptes&) const = default;
    };
    // What an establishment declares.
    struct Releve {
        Comptes mouvements;
        bool complet = false; // with all its moves of the month
        int hommes = 0;       // when the month begins
        int femmes = 0;
        std::array<bool, 4> cases = {};
        decltype(F_ETA::ET_AdresseDDTE_) inspection = {};
    };

    struct Sejour {
        LigneSelection lieu;
        DayNumber arrivee;
    };

    LigneSelection placeLe(DayNumber jour, LigneSelection ligne);
    std::vector<Sejour> sejoursDe(const LigneSelection& ligne, const F_RENSSAL& personne);
    std::vector<LigneSelection> mouvementsDe(const LigneSelection& salarie);
    std::vector<LigneSelection> mouvementsDuSejour(const LigneSelection& ligne,
                                                   const F_RENSSAL& personne);
    // As he was on the day of the row.
    F_RENSSAL ficheDeLaLigne();
    static std::map<QString, Comptes> count(const std::vector<LigneSelection>& mouvements);
    void prepareReleves();
    // The earlier months of the year whose moves are in no statement.
    QStringList moisNonDeclares();
    // The year before is closed, but its last month is declared once the next one has begun.
    bool estDernierMoisClos();
    std::map<QString, Comptes> comptesDeTous();
    // Whom each establishment has when that day ends.
    std::map<QString, Comptes> presentsAuSoir(DayNumber jour);
    bool writeEffectifs();
    // The code that the statement gives to a reason, a kind of contract or a nationality.
    QString codeMouvement(int table, const QString& code);
    Periode joursPayes();

    std::map<QString, Releve> releves_; // by establishment
    Releve releve_;                     // that of the page, or the one that the user checks
    QString lieu_;
    int ligne_ = 0; // of the establishment
    TBaseF apart_;
};

} // namespace ravo
