// The reports whose records are the payroll items: the ledger and its kin.
#pragma once

#include "core/datamodel/records/F_KES.h"
#include "core/report-objects/simple_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int LivreDePaie = 0, Rubriques = 1, RubriquesParPeriode = 12;
}

// Items in the order of the calculation, grouped by type; or contributions, grouped by fund. A line
// on which no column has an amount is left out.
class TObjetEditionRubriques : public TObjetEditionConstanteOuRubrique {
public:
    enum class Filtre : Byte { Toutes, Actives, ActivesEtImprimees };
    Filtre filtre = Filtre::Toutes;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    void PrepareSelection() override;
    bool FicheSuivante(bool premiere) override;
    bool CompteDansLesTotaux(const CelluleEdition& cellule) override;
    void BlocsDebutImpression(Blocs& blocs) override;
    void BlocsPremiereFiche(Blocs&) override {}
    void BlocsFiche(Blocs& blocs) override;

    // The lines that the item in the buffer has in this pass.
    virtual std::vector<CleLigne> lignesDeLaRubrique();
    // Whether the column has one of `montantsMontres` on the current line.
    bool hasMontant(Colonne& colonne);
    double ValeurCumul(const CelluleEdition& cellule) override;
    // What one hour, day or piece of the item costs on average.
    double prixMoyen(Colonne& colonne);
    // Puts it in the buffer, with its sign.
    void takeRubrique(const F_RUB& item);

    int index = 0; // of F_RUB
    std::vector<int> montantsMontres{TypeValeur::MontantSalarial, TypeValeur::MontantPatronal};
    std::vector<F_RUB> rubriques; // of this run, in its order
    File<F_KES> caisse = files().add<F_KES>();

    static constexpr int indexParCaisse = 3;
    static constexpr int indexParCodeDucs = 4;

private:
    struct Ligne {
        const F_RUB* item;
        CleLigne cle;
    };

    bool parCaisse() const { return index == indexParCaisse || index == indexParCodeDucs; }
    bool retient(const F_RUB& item) const;
    void composeLignes(); // for the columns of this pass
    bool finishGroupe(std::size_t ligne) const;
    void readCaisse(int code);
    QString repereDe(const F_RUB& item) const;
    Answer EDICHP_ValeursRubrique(FieldCall& call);

    std::vector<Ligne> lignesDeLaPasse_;
    std::size_t ligne_ = 0;
};

// The employees side by side, by establishment unless the user says otherwise.
class TObjetLivreDePaie : public TObjetEditionRubriques {
protected:
    void CreeEnvironnement() override;
};

// One employee on each page, with a column for each month, quarter or half-year.
class TObjetEditionPeriodes : public TObjetEditionRubriques {
public:
    TypePeriode periodicite = TypePeriode::Mois;

protected:
    void CreeEnvironnement() override;
    void AvantTri() override;
    bool SelectionVide(const LigneSelection&, const LigneSelection& suivante) override
    {
        return suivante.rang == 0;
    }
};

} // namespace ravo
