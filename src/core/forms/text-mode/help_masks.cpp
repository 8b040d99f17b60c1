// The help of the old screens: pictures of text, where some places lead to another one.
#include "core/forms/text-mode/text_editors.h"
#include "core/platform/code_pages.h"
#include "core/runtime/mask_container.h"

#include <QtEndian>

namespace ravo {

namespace {

struct Link {
    ZoneTexte zone;
    int mask;
};

std::vector<Link> linksOf(const QByteArray& fields)
{
    constexpr qsizetype fieldSize = 25;
    enum { Column, Line, Length, Kind = 4, Mask = 6 };
    std::vector<Link> links;
    for (qsizetype at = 0; at + fieldSize <= fields.size(); at += fieldSize) {
        const auto* field = reinterpret_cast<const uchar*>(fields.constData() + at);
        if (field[Kind] == 'H' || field[Kind] == 'h')
            links.push_back({{field[Column], field[Line], field[Length]},
                             qFromLittleEndian<quint16>(field + Mask)});
    }
    return links;
}

// A character and its colour for each cell.
void draw(EcranTexte& screen, const QByteArray& image)
{
    for (int cell = 0; 2 * cell + 1 < image.size(); ++cell)
        screen.write(cell % EcranTexte::colonnes, cell / EcranTexte::colonnes,
                     fromCp850(image.mid(2 * cell, 1)), uchar(image[2 * cell + 1]));
}

// The mask that the chosen place leads to; 0 when the user leaves.
int choose(const SaisieGrille& entry, const std::vector<Link>& links)
{
    constexpr int normal = 7, highlight = 112;
    std::size_t rank = 0;
    for (;;) {
        for (const Link& link : links)
            entry.ecran.colore(link.zone, &link == &links[rank] ? highlight : normal);
        const ToucheGrille key = entry.LireCalu(touches({touche::Haut, touche::Bas}), true);
        if (key == touche::Echap)
            return 0;
        if (links.empty())
            continue;
        if (key == touche::Entree)
            return links[rank].mask;
        rank = (rank + (key.etendue == touche::Haut ? links.size() - 1 : 1)) % links.size();
    }
}

} // namespace

void ChoisitMasqueAide(const SaisieGrille& saisie, const ConteneurMasques& aide, int numero)
{
    const ZoneTexte whole{0, 0, EcranTexte::colonnes, EcranTexte::lignes};
    const auto beneath = saisie.ecran.save(whole);
    while (const auto masque = aide.masque(numero)) {
        saisie.ecran.fill(whole, u' ');
        draw(saisie.ecran, masque->image);
        numero = choose(saisie, linksOf(masque->fieldTable));
    }
    saisie.ecran.restore(whole, beneath);
}

} // namespace ravo
