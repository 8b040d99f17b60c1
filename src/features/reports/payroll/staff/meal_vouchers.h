// The order of meal vouchers: a file for their issuer, then the listing of what was ordered.
#pragma once

#include "core/report-objects/simple_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int TitresRestaurant = 41;
}

class TObjetCommandeTicketsRepas : public TObjetEditionPaiements {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    void PrepareSelection() override;
    bool SelectionAutorisee() override;
    void AvantColonneSalarie(Colonne&) override { ++numeroLigne_; }
    void TesteSelection(ScreenAnswer& reponse) override;
    double ValeurCumul(const CelluleEdition& cellule) override;

private:
    struct Titres {
        double nombre = 0;
        double valeur = 0; // of one voucher

        bool toOrder() const { return nombre > 0 && valeur > 0; }
    };

    // Those of his payslips of the period, by their value; with `place`, of those that he had
    // there.
    std::vector<Titres> titresDe(const F_SAL& salarie, const F_SAL* place = nullptr);
    const Titres& titres() { return titres_[colonnes.front().ligne.rang]; }
    Answer chooseRubrique(FieldCall& call);
    void readIntitule();
    // Warns of the payslips whose vouchers are not known yet.
    QString reserve();

    int rubriqueTitres_ = 0;
    QString intituleRubrique_;
    bool liste_ = false; // the second run
    int numeroLigne_ = 0;
    std::vector<Titres> titres_; // by the rank of the rows
    TBaseF apart_;
};

} // namespace ravo
