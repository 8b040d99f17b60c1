// A letter: rich text in which a field mark is one character, its file ".HED", and its layout,
// which the editor, the pagination and the pages share.
//
// The file is XML, with the pictures inside. Lengths are in twips:
//
//     <lettre version="1">
//       <p alignement="centre" tabulations="2000;5000d"><t gras="1">Texte</t><champ n="3" .../></p>
//
// Everything here but the mark's look is safe on any thread.
#pragma once

#include <QTextCursor>
#include <QTextDocument>

#include <functional>
#include <map>
#include <memory>
#include <vector>

namespace ravo {

struct MarqueChamp {
    int numero = 0;    // among the letter's fields
    QString libelle{}; // shown in its place
    QString source{};  // "RVO;31;3": the field of the dictionary, for a letter that it is pasted in
    // By which printed pages know it, so that they can still be shown after the letter is saved
    // again, with other numbers. 0: its first number.
    int repere = 0;
};

// Nothing for a character that is no mark.
std::optional<MarqueChamp> markOf(const QTextCharFormat& format);
// With the font of `format`.
QTextCharFormat formatDeMarque(const MarqueChamp& marque, const QTextCharFormat& format);
// In the order of the text. `visit` gets the mark selected, and may replace it.
void visiteMarques(QTextDocument& lettre,
                   const std::function<void(QTextCursor&, const MarqueChamp&)>& visit);
std::vector<int> champsDeLaLettre(const QTextDocument& lettre);

std::unique_ptr<QTextDocument> nouvelleLettre();
// Null for bytes that are no letter, or a damaged one.
std::unique_ptr<QTextDocument> readLettre(const QByteArray& fichier);
// `numeros` gives marks other numbers; those that it lacks keep theirs.
QByteArray writeLettre(const QTextDocument& lettre, const std::map<int, int>& numeros = {});

// In line, or with the text on its right or on its left. The picture is kept as it was read.
enum class PlaceImage { DansLaLigne, AGauche, ADroite };
bool insereImage(QTextCursor cursor, const QByteArray& fichier, PlaceImage place);
std::optional<PlaceImage> placeDeLImage(const QTextDocument& lettre, const QTextCharFormat& format);
// `largeur` is in the unit of the layout; the height follows.
void moveImage(QTextCursor selection, PlaceImage place, double largeur);

// Its files, so that a fragment may follow.
void copyImages(const QTextDocument& de, QTextDocument& vers);

// --- On paper

// In twips: an A4 sheet, less 20 millimetres on each side. A page keeps a little room below.
constexpr int LargeurLettre = 9638;
constexpr int HauteurLettre = 14500;
constexpr int TwipsParPoint = 15; // of the layout, which counts 96 to the inch

// For a column of that many twips, or less when a letter is shown on a screen.
void layOutPage(QTextDocument& lettre, double largeur);
// Those of its paragraphs, counted from 1. Marks become the text that `valeur` gives.
std::unique_ptr<QTextDocument> extraitDeLettre(const QTextDocument& lettre, int premier,
                                               int dernier);
void fillMarques(QTextDocument& lettre,
                 const std::function<QString(const MarqueChamp& marque)>& valeur);

// What fits on a sheet. A paragraph that is taller goes on over the next one, from `premiereLigne`.
struct PageDeLettre {
    int premier = 1, premiereLigne = 0;
    int dernier = 1, derniereLigne = 0; // 0: its end
    double hauteur = 0;                 // in twips
};
// Of a letter that layOutPage() has laid out, for sheets of that many twips.
std::vector<PageDeLettre> pagesDeLettre(const QTextDocument& lettre, double hauteur);
// From the top of the letter, in the layout's own unit; `ligne` may be beyond the last one.
double hautDeLigne(const QTextDocument& lettre, int paragraphe, int ligne);

} // namespace ravo
