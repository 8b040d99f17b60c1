// Small tables that a screen edits in a grid: one object for each row, kept in memory until the
// screen saves them.
//
// The columns are bound to the edit row, into which each row is copied in turn; the work row keeps
// what it held before the user changed it. A screen derives a row class, a grid class when the rows
// come from a file, and routes its handlers through a TGestionGrilles.
#pragma once

#include "core/forms/handlers.h"
#include "core/forms/lists/list_descriptor.h"

#include <QPointer>

#include <memory>
#include <optional>

namespace ravo {

class ContexteEcran;
class TCustomGrille;
class TGestionGrilles;
class TTableurL;

// What TraiteChamp may answer beyond the usual: the look of the cell and whether it is locked.
namespace StyleCellule {
constexpr Answer GrisVerrouille{100};
constexpr Answer Blanc{101};
constexpr Answer NoirVerrouille{102};
constexpr Answer GrisClairVerrouille{103};
constexpr Answer Jaune{104};
} // namespace StyleCellule

class TCustomGrilleLigne {
public:
    explicit TCustomGrilleLigne(TCustomGrille& grille) : grille_(&grille) {}
    virtual ~TCustomGrilleLigne() = default;

    TCustomGrille& Grille() const { return *grille_; }
    ContexteEcran& Contexte() const;

    // The other row is always of the same class.
    virtual void CopieVers(TCustomGrilleLigne& /*autre*/) const {}
    virtual bool Differe(const TCustomGrilleLigne& /*autre*/) const { return false; }
    // A row is saved when it is valid and not empty.
    virtual bool EstValide() const { return true; }
    virtual bool EstVide() const { return false; }
    virtual void Efface() {}
    virtual ValueRef DonneAdresseColonne(int /*colonne*/) { return {}; }

    // The handler of the columns, called on the edit row.
    virtual Answer TraiteChamp(FieldCall&) { return Answer::No; }
    // Turns its answer into the cell's colour and lock, and keeps an accepted value in the row.
    virtual Answer EtatCellule(FieldCall& call, Answer reponse);

private:
    TCustomGrille* grille_;
};
using TGrilleLigneMemoire = TCustomGrilleLigne;

class TGrilleLigneDB : public TCustomGrilleLigne {
public:
    using TCustomGrilleLigne::TCustomGrilleLigne;

    // From the current record of the grid's file, and into its cleared buffer.
    virtual void LitEnregistrement() {}
    virtual void EcritEnregistrement() const {}
};

using ClasseLigne = std::function<std::unique_ptr<TCustomGrilleLigne>(TCustomGrille&)>;

template <class Ligne>
ClasseLigne fileLigne()
{
    return [](TCustomGrille& grille) { return std::make_unique<Ligne>(grille); };
}

class TCustomGrille {
public:
    // Declares list `noListe` for the context. `identifiant` is the request that the screen gets
    // when a changed row is left.
    TCustomGrille(ContexteEcran& contexte, int identifiant, ClasseLigne classe, int noListe);
    virtual ~TCustomGrille();
    TCustomGrille(const TCustomGrille&) = delete;

    ContexteEcran& Contexte() const { return contexte_; }
    int Identifiant() const { return identifiant_; }
    int NoListe() const { return liste_->numero; }
    TGestionGrilles* Gestion() const { return gestion_; }

    int NbLignes() const { return int(lignes_.size()); }
    void FixeNbLignes(int nombre);
    // Rows added when the last one has been filled in; 0 for none.
    void FixePas(int pas) { pas_ = pas; }
    // From 1; null outside the rows.
    TCustomGrilleLigne* Ligne(int numero) const;
    TCustomGrilleLigne& LigneEdition() const { return *edition_; }
    int LigneCourante() const { return ligneCourante_; }

    bool Modifiee() const { return modifiee_; }
    void FixeModifiee(bool modifiee = true) { modifiee_ = modifiee; }
    // False as soon as one row is not valid, a spare one included.
    virtual bool Valide() const;

    // In `creation` there are no earlier records to replace. False when a write failed.
    [[nodiscard]] virtual bool Sauvegarde(bool /*creation*/) { return true; }
    // Back to the first row, unmodified; a file grid reads its rows again.
    virtual void Reinitialise();
    // Until then, the list is not told of the rows that are added.
    virtual void FinEdition();
    void EffaceLignes();
    void Vide() { FixeNbLignes(0); }

    // The row procedure of the list.
    virtual RowAnswer TraiteRequete(RowRequest requete);
    // Keeps the edit row in the current row, and shows it.
    void SynchroniseLigneCourante();

    // Null until the grid has been displayed.
    TTableurL* Controle() const;
    // Where a derived grid adds columns of its own.
    virtual void AttacheControle(TTableurL& controle);
    void DetacheControle();
    void FigeColonnes(int nombre) const;
    void VerrouilleLigne(int ligne) const;

protected:
    int Pas() const { return pas_; }

private:
    friend class TGestionGrilles;

    void keepLigneEdition();
    void ValideLigne();

    ContexteEcran& contexte_;
    int identifiant_;
    ClasseLigne classe_;
    std::shared_ptr<DescripteurListe> liste_;
    std::vector<std::unique_ptr<TCustomGrilleLigne>> lignes_;
    std::unique_ptr<TCustomGrilleLigne> travail_;
    std::unique_ptr<TCustomGrilleLigne> edition_;
    TGestionGrilles* gestion_ = nullptr;
    QPointer<QObject> controle_;
    int ligneCourante_ = 1;
    int pas_ = 0;
    bool enChargement_ = true;
    bool aRouvrir_ = true; // on its first row
    bool modifiee_ = false;
};
using TGrilleMemoire = TCustomGrille;

// Its rows, of a TGrilleLigneDB class, are the records of a file from a key on, along index 1.
class TGrilleDB : public TCustomGrille {
public:
    using TCustomGrille::TCustomGrille;

    // Replaces the grid's records by its rows, all or nothing. The grid stays modified until the
    // outermost transaction has committed.
    [[nodiscard]] bool Sauvegarde(bool creation) override;
    // Leaves spare rows after the records, and never lowers the number of rows.
    void Reinitialise() override;

    [[nodiscard]] bool EffaceEnregistrements();

protected:
    virtual RecordFile Fichier() const { return {}; }
    // Puts the key of the first record in the cleared buffer.
    virtual void PrepareCle() {}
    virtual bool AccepteEnregistrement() const { return true; }

private:
    bool EcritLignes();
    bool firstRecord();

    bool readFailed_ = false; // the rows are not all the records, so they must not replace them
};

class TGestionGrilles {
public:
    static constexpr int premiereCommande = 110;

    virtual ~TGestionGrilles() = default;

    template <class UneGrille>
    UneGrille& AjouteGrille(std::unique_ptr<UneGrille> grille)
    {
        UneGrille& added = *grille;
        add(std::move(grille));
        return added;
    }
    int NbGrilles() const { return int(grilles_.size()); }
    // Null for an unknown list.
    TCustomGrille* Grille(int noListe) const;

    void FinEditionTout();
    void ReinitialiseTout();
    void DetacheTout();
    // All the grids or none. Call it inside the transaction that writes the screen's record.
    [[nodiscard]] bool SauvegardeTout(bool creation);

    // The handler of the columns, and that of the grid fields. Both find the grid by NoListe.
    Answer TraiteCellule(FieldCall& call);
    Answer TraiteEvenement(FieldCall& call);
    // For the screen handler: nothing when the request is no grid's.
    std::optional<ScreenAnswer> ValideLigne(int requete);

private:
    void add(std::unique_ptr<TCustomGrille> grille);

    std::vector<std::unique_ptr<TCustomGrille>> grilles_;
};

} // namespace ravo
