// The editors of the old screens: a text, a number, a date, a password, a row of a table. Each
// works on the characters of an EcranTexte, with the keys that it is given, and answers the one
// that ended it: Tab, Return, Esc, or one that its caller allows. Key 0, when no key is left, is
// Esc.
#pragma once

#include "core/forms/text-mode/text_screen.h"

#include <bitset>
#include <functional>
#include <optional>

namespace ravo {

class ConteneurMasques;

// The character, or an extended code when that is 0.
struct ToucheGrille {
    char16_t caractere = 0;
    int etendue = 0;
    bool operator==(const ToucheGrille&) const = default;
};

namespace touche {
constexpr ToucheGrille Retour{u'\b'}, Tabulation{u'\t'}, Entree{u'\r'}, Echap{u'\x1b'};
constexpr int F1 = 59, Debut = 71, Haut = 72, PageHaut = 73, Gauche = 75, Droite = 77, Fin = 79;
constexpr int Bas = 80, PageBas = 81, Insertion = 82, Suppression = 83, AideDuChamp = 84;
constexpr int Calculatrice = 95, Restaure = 117, Vide = 119;
} // namespace touche

using LecteurTouches = std::function<ToucheGrille()>;
using JeuTouches = std::bitset<256>;
JeuTouches toutesLesLettres();
JeuTouches touches(std::initializer_list<int> codes);

struct SaisieGrille {
    EcranTexte& ecran;
    LecteurTouches touches;
    ZoneTexte zone;
    int attribut = EcranTexte::attributParDefaut;
    JeuTouches caracteres = toutesLesLettres(); // those that the caller allows
    JeuTouches etendues = {};                   // that end the entry
    std::function<void(int masque)> aide = {};  // 0: that of the window

    // The next key that is among the caller's or these.
    ToucheGrille LireCalu(JeuTouches editing = {}, bool anyCharacter = false) const;
};

struct OptionsTexteGrille {
    int longueurMaximale = 255;
    bool videAccepte = true;
    bool finQuandPlein = false;
    int position = 0;
    int aide = 0;
    QChar remplissage = u' ';
};
ToucheGrille SaisitTexteGrille(const SaisieGrille& saisie, QString& texte,
                               const OptionsTexteGrille& options = {});

struct OptionsNombreGrille {
    int decimales = 0;
    bool signe = false;
    bool separateurs = false;
    std::array<double, 10> valeursGardees{}; // that the extended codes 104 to 113 copy
};
// How many digits before the decimal separator fit in that width.
int ChiffresEntiersLargeur(int largeur, int decimales, bool separateurs);
ToucheGrille SaisitNombreGrille(const SaisieGrille& saisie, double& valeur,
                                const OptionsNombreGrille& options = {});

enum class GenreDateGrille {
    Jour = 0,
    JourSansSeparateur = 1,
    DebutDeMois = 2,
    FinDeMois = 3,
    JourSeul = 4
};
ToucheGrille SaisitDateGrille(const SaisieGrille& saisie, DayNumber& jour, GenreDateGrille genre);

// Shown as stars. A text as long as the zone ends like Return.
ToucheGrille SaisitMotDePasseGrille(const SaisieGrille& saisie, QString& texte);

struct LigneTableau {
    std::vector<QString> textes; // a "^" precedes the letter that picks the row
    bool cachee = false;
};
struct TableauGrille {
    std::vector<int> largeurs; // of its columns, 10 at most
    std::vector<LigneTableau> lignes;
    int visibles = 10;
    Trait cadre = Trait::Aucun;
    QString titre{};
    CadrageTitre cadrage = CadrageTitre::Centre;
};
// `ligne` counts from 0 among the rows that are not hidden.
ToucheGrille ChoisitDansTableau(const SaisieGrille& saisie, const TableauGrille& tableau,
                                int& ligne);
// Among the choices of a table; 0 is no code.
ToucheGrille ChoixCodeTable(const SaisieGrille& saisie, int table, int& code);

// Shows a help mask, and those that the user goes to from it, until he leaves with Esc.
void ChoisitMasqueAide(const SaisieGrille& saisie, const ConteneurMasques& aide, int numero);

// The value that the user accepts; nothing when he leaves with Esc.
std::optional<double> Calculatrice(const SaisieGrille& saisie, double valeur,
                                   std::array<double, 10>& memoires);

} // namespace ravo
