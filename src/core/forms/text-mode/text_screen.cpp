#include "core/forms/text-mode/text_screen.h"

#include "core/runtime/amounts.h"
#include "core/runtime/text_forms.h"

namespace ravo {

namespace {

// The strokes of a line kind, across and down.
std::pair<int, int> strokesOf(Trait trait)
{
    switch (trait) {
    case Trait::Aucun:
        return {0, 0};
    case Trait::Simple:
        return {1, 1};
    case Trait::Double:
        return {2, 2};
    case Trait::VerticalDouble:
        return {1, 2};
    case Trait::HorizontalDouble:
        break;
    }
    return {2, 1};
}

} // namespace

// The characters whose strokes are alike on both sides.
const std::vector<std::pair<char16_t, EcranTexte::Branches>>& EcranTexte::caracteresDeTrait()
{
    static const std::vector<std::pair<char16_t, Branches>> characters{
        {u'─', {0, 0, 1, 1}}, {u'│', {1, 1, 0, 0}}, {u'┌', {0, 1, 0, 1}}, {u'┐', {0, 1, 1, 0}},
        {u'└', {1, 0, 0, 1}}, {u'┘', {1, 0, 1, 0}}, {u'├', {1, 1, 0, 1}}, {u'┤', {1, 1, 1, 0}},
        {u'┬', {0, 1, 1, 1}}, {u'┴', {1, 0, 1, 1}}, {u'┼', {1, 1, 1, 1}}, {u'═', {0, 0, 2, 2}},
        {u'║', {2, 2, 0, 0}}, {u'╒', {0, 1, 0, 2}}, {u'╓', {0, 2, 0, 1}}, {u'╔', {0, 2, 0, 2}},
        {u'╕', {0, 1, 2, 0}}, {u'╖', {0, 2, 1, 0}}, {u'╗', {0, 2, 2, 0}}, {u'╘', {1, 0, 0, 2}},
        {u'╙', {2, 0, 0, 1}}, {u'╚', {2, 0, 0, 2}}, {u'╛', {1, 0, 2, 0}}, {u'╜', {2, 0, 1, 0}},
        {u'╝', {2, 0, 2, 0}}, {u'╞', {1, 1, 0, 2}}, {u'╟', {2, 2, 0, 1}}, {u'╠', {2, 2, 0, 2}},
        {u'╡', {1, 1, 2, 0}}, {u'╢', {2, 2, 1, 0}}, {u'╣', {2, 2, 2, 0}}, {u'╤', {0, 1, 2, 2}},
        {u'╥', {0, 2, 1, 1}}, {u'╦', {0, 2, 2, 2}}, {u'╧', {1, 0, 2, 2}}, {u'╨', {2, 0, 1, 1}},
        {u'╩', {2, 0, 2, 2}}, {u'╪', {1, 1, 2, 2}}, {u'╫', {2, 2, 1, 1}}, {u'╬', {2, 2, 2, 2}}};
    return characters;
}

EcranTexte::Branches EcranTexte::branchesDe(QChar caractere)
{
    for (const auto& [character, strokes] : caracteresDeTrait()) {
        if (character == caractere)
            return strokes;
    }
    return {};
}

// Where a single and a double stroke would go on from each other, both are double.
QChar EcranTexte::caractereDe(Branches branches)
{
    const auto even = [](int& one, int& other) {
        if (one != 0 && other != 0)
            one = other = std::max(one, other);
    };
    even(branches.haut, branches.bas);
    even(branches.gauche, branches.droite);
    // A line that stops short is drawn whole.
    if (branches.gauche == 0 && branches.droite == 0)
        branches.haut = branches.bas = std::max(branches.haut, branches.bas);
    if (branches.haut == 0 && branches.bas == 0)
        branches.gauche = branches.droite = std::max(branches.gauche, branches.droite);
    for (const auto& [character, strokes] : caracteresDeTrait()) {
        if (strokes == branches)
            return character;
    }
    return u' ';
}

EcranTexte::Cellule* EcranTexte::at(int colonne, int ligne)
{
    const bool inside = colonne >= 0 && colonne < colonnes && ligne >= 0 && ligne < lignes;
    return inside ? &cellules_[ligne][colonne] : nullptr;
}

EcranTexte::Cellule EcranTexte::cellule(int colonne, int ligne) const
{
    const Cellule* cell = const_cast<EcranTexte*>(this)->at(colonne, ligne);
    return cell ? *cell : Cellule();
}

QString EcranTexte::texte(int ligne) const
{
    QString text;
    for (int column = 0; column < colonnes; ++column)
        text += cellule(column, ligne).caractere;
    return trimmedRight(text);
}

void EcranTexte::write(int colonne, int ligne, const QString& texte, int attribut)
{
    for (const QChar character : texte) {
        if (Cellule* cell = at(colonne++, ligne)) {
            cell->caractere = character;
            if (attribut != attributParDefaut)
                cell->attribut = attribut;
        }
    }
}

void EcranTexte::fill(const ZoneTexte& zone, QChar caractere, int attribut)
{
    for (int line = 0; line < zone.hauteur; ++line)
        write(zone.colonne, zone.ligne + line, QString(std::max(zone.largeur, 0), caractere),
              attribut);
}

void EcranTexte::colore(const ZoneTexte& zone, int attribut)
{
    std::vector<Cellule> cells = save(zone);
    for (Cellule& cell : cells)
        cell.attribut = attribut;
    restore(zone, cells);
}

std::vector<EcranTexte::Cellule> EcranTexte::save(const ZoneTexte& zone) const
{
    std::vector<Cellule> cells;
    for (int line = 0; line < zone.hauteur; ++line) {
        for (int column = 0; column < zone.largeur; ++column)
            cells.push_back(cellule(zone.colonne + column, zone.ligne + line));
    }
    return cells;
}

void EcranTexte::restore(const ZoneTexte& zone, const std::vector<Cellule>& cellules)
{
    for (std::size_t rank = 0; rank < cellules.size() && zone.largeur > 0; ++rank) {
        if (Cellule* cell =
                at(zone.colonne + int(rank) % zone.largeur, zone.ligne + int(rank) / zone.largeur))
            *cell = cellules[rank];
    }
}

void EcranTexte::AfficheTexteZone(int attribut, const ZoneTexte& zone, const QString& texte)
{
    if (zone.largeur > 0)
        write(zone.colonne, zone.ligne, fixedWidth(texte, zone.largeur), attribut);
}

void EcranTexte::AfficheMontant(int attribut, const ZoneTexte& zone, int decimales, bool signe,
                                bool separateurs, double valeur)
{
    AfficheTexteZone(attribut, zone,
                     FormatMontant(zone.largeur, decimales, signe, valeur, separateurs));
}

void EcranTexte::AfficheDate(int attribut, const ZoneTexte& zone, DispositionDate disposition,
                             DayNumber jour)
{
    AfficheTexteZone(attribut, zone, FormateDate(jour, zone.largeur, disposition));
}

// Adds strokes to those that the neighbours send to the cell.
void EcranTexte::trace(int colonne, int ligne, Branches branches)
{
    Cellule* cell = at(colonne, ligne);
    if (!cell)
        return;
    const auto meet = [](int& own, int theirs) { own = std::max(own, theirs); };
    meet(branches.haut, branchesDe(cellule(colonne, ligne - 1).caractere).bas);
    meet(branches.bas, branchesDe(cellule(colonne, ligne + 1).caractere).haut);
    meet(branches.gauche, branchesDe(cellule(colonne - 1, ligne).caractere).droite);
    meet(branches.droite, branchesDe(cellule(colonne + 1, ligne).caractere).gauche);
    cell->caractere = caractereDe(branches);
}

void EcranTexte::writeTitre(const ZoneTexte& zone, const QString& titre, CadrageTitre cadrage,
                            bool cadre)
{
    const int width = zone.largeur, length = int(titre.size());
    if (titre.isEmpty() || length >= width)
        return;
    int offset = 0;
    if (cadrage == CadrageTitre::Droite)
        offset = width - length - 2;
    else if (cadrage == CadrageTitre::Centre)
        offset = (width - length) / 2 + (cadre && width % 2 == 0);
    write(zone.colonne + std::max(offset - 1, 0), zone.ligne, ' ' + titre + ' ');
}

void EcranTexte::GADRAW_LigneHorizontale(int colonne, int ligne, int largeur, Trait trait,
                                         const QString& titre, CadrageTitre cadrage)
{
    const int stroke = strokesOf(trait).first;
    const ZoneTexte zone{colonne, ligne, largeur};
    fill(zone, u' ');
    for (int rank = 0; stroke != 0 && rank < largeur; ++rank)
        trace(colonne + rank, ligne, {0, 0, stroke, stroke});
    // A frame that the line touches takes a junction.
    for (const int end : {colonne - 1, colonne + largeur}) {
        if (const Branches met = branchesDe(cellule(end, ligne).caractere);
            stroke != 0 && (met.haut != 0 || met.bas != 0))
            trace(end, ligne, met);
    }
    writeTitre(zone, titre, cadrage, false);
}

void EcranTexte::GADRAW_Cadre(const ZoneTexte& zone, Trait trait, const QString& titre,
                              CadrageTitre cadrage)
{
    const auto [across, down] = strokesOf(trait);
    const int right = zone.colonne + zone.largeur - 1, bottom = zone.ligne + zone.hauteur - 1;
    fill({zone.colonne, zone.ligne, zone.largeur, 1}, u' ');
    fill({zone.colonne, bottom, zone.largeur, 1}, u' ');
    for (int line = zone.ligne; line <= bottom; ++line) {
        for (int column = zone.colonne; column <= right; ++column) {
            const bool edge = line == zone.ligne || line == bottom;
            const bool side = column == zone.colonne || column == right;
            if (!edge && !side)
                continue;
            trace(column, line,
                  {side && line > zone.ligne ? down : 0, side && line < bottom ? down : 0,
                   edge && column > zone.colonne ? across : 0,
                   edge && column < right ? across : 0});
        }
    }
    for (const int end : {zone.ligne - 1, bottom + 1}) {
        if (const Branches met = branchesDe(cellule(zone.colonne, end).caractere);
            zone.largeur == 1 && down != 0 && (met.gauche != 0 || met.droite != 0))
            trace(zone.colonne, end, met);
    }
    if (zone.largeur >= 3 && zone.hauteur >= 2)
        writeTitre(zone, titre, cadrage, true);
}

} // namespace ravo
