// The print mask of a list, which is made for each print.
#pragma once

#include "features/generator/list_template.h"

namespace ravo {

// The handler of the calculated columns, which leaves the cell blank when there is no result.
constexpr int champCalculeGA = 801;
// The handler that a page with a foot calls at its top.
constexpr int debutDePageGA = 802;

// What prints column `rang`, from 1: "{c2 amount dec=2 grouped}".
QString GA_ChampDuMasque(const ColonneGA& colonne, int rang);
// What prints letters or forms at the top and the foot of each page, and after the last line.
struct CadreGA {
    QString entete{}, pied{}, fin{};
    double hauteur = 0; // of the first two, in twips

    // That section of the mask; nothing when there is no such document.
    static QString section(const char* nom, const QString& document);
    QString sectionEntete() const;
};
// What prints a list inside a letter, as the blocks of a level: 1 has the titles, 2 a line and 3 a
// total, whose texts are "t1", "t2"...
constexpr int blocsDuTableau = 3;
QString GA_TableauDuMasque(const ListeGA& liste);
// Whether its values can be read on paper, however narrow their columns. A data file has them all.
bool GA_TientSurUneFeuille(const ListeGA& liste);
// The source of the mask (data/masks/README.md).
QString GA_SourceDuMasque(const ListeGA& liste, const QString& titre, const CadreGA& cadre = {});
// The same, compiled for this user; its name, or nothing when it cannot be written.
QString GA_ConstruitMasque(const ListeGA& liste, const QString& titre, const CadreGA& cadre = {});

// Prints the layout: one line, with an X for each character. False when the mask cannot be written.
bool GA_ImprimeSpecimen(ListeGA liste, const QString& titre);

} // namespace ravo
