// The 80 by 25 characters of the old screens. Nothing shows them any more: they serve the editors
// of this folder, which take their keys from whoever calls them.
#pragma once

#include "core/runtime/dates.h"

#include <QString>

#include <array>
#include <vector>

namespace ravo {

// Columns and lines count from 0.
struct ZoneTexte {
    int colonne = 0, ligne = 0;
    int largeur = 0, hauteur = 1;
};

enum class Trait { Aucun = 0, Simple = 1, Double = 2, VerticalDouble = 3, HorizontalDouble = 4 };
enum class CadrageTitre { Gauche = 1, Centre = 2, Droite = 3 };

class EcranTexte {
public:
    static constexpr int colonnes = 80, lignes = 25;
    static constexpr int attributParDefaut = 256;

    struct Cellule {
        QChar caractere = u' ';
        int attribut = 7;
        bool operator==(const Cellule&) const = default;
    };

    // Blank outside the screen.
    Cellule cellule(int colonne, int ligne) const;
    // As they read, without the blanks at the end.
    QString texte(int ligne) const;

    // What falls outside the screen is dropped. The default attribute leaves the colour alone.
    void write(int colonne, int ligne, const QString& texte, int attribut = attributParDefaut);
    void fill(const ZoneTexte& zone, QChar caractere, int attribut = attributParDefaut);
    void colore(const ZoneTexte& zone, int attribut);
    std::vector<Cellule> save(const ZoneTexte& zone) const;
    void restore(const ZoneTexte& zone, const std::vector<Cellule>& cellules);

    // Cut to `zone`, which is blanked first.
    void AfficheTexteZone(int attribut, const ZoneTexte& zone, const QString& texte);
    void AfficheMontant(int attribut, const ZoneTexte& zone, int decimales, bool signe,
                        bool separateurs, double valeur);
    void AfficheDate(int attribut, const ZoneTexte& zone, DispositionDate disposition,
                     DayNumber jour);

    // A line or a frame joins those that it meets, at its ends and on its way.
    void GADRAW_LigneHorizontale(int colonne, int ligne, int largeur, Trait trait,
                                 const QString& titre = {},
                                 CadrageTitre cadrage = CadrageTitre::Gauche);
    void GADRAW_Cadre(const ZoneTexte& zone, Trait trait, const QString& titre = {},
                      CadrageTitre cadrage = CadrageTitre::Gauche);

private:
    struct Branches {
        int haut = 0, bas = 0, gauche = 0, droite = 0; // 0: none, 1: single, 2: double
        bool operator==(const Branches&) const = default;
    };
    static const std::vector<std::pair<char16_t, Branches>>& caracteresDeTrait();
    static Branches branchesDe(QChar caractere);
    static QChar caractereDe(Branches branches);

    Cellule* at(int colonne, int ligne);
    void trace(int colonne, int ligne, Branches branches);
    void writeTitre(const ZoneTexte& zone, const QString& titre, CadrageTitre cadrage, bool cadre);

    std::array<std::array<Cellule, colonnes>, lignes> cellules_{};
};

} // namespace ravo
