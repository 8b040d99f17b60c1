// A page of ours, ready to be shown: HTML with the address's values in their places, or an XML
// document through its style sheet. It runs no script, writes no file and reaches no network.
//
//     <b data-valeur="nomsoc"></b>       shows the value of "?nomsoc=..."
//     <li data-si="S1">                  is there only when that value is
//     <a data-lien="urlwk">              leads to that value
#pragma once

#include <QStringList>
#include <QUrl>

#include <vector>

namespace ravo {

// An element of the page's first form, shown by a field of the program.
struct ControleDePage {
    enum Genre { Texte, Case, Liste, Paragraphe, Cache };

    Genre genre = Texte;
    QString nom;
    QString valeur;
    QStringList libelles = {}; // of a list, and the values that they stand for
    QStringList valeurs = {};
    int largeur = 20; // in characters
    int hauteur = 1;
};

struct PageWeb {
    QString html; // each control is the picture "champ:N"
    std::vector<ControleDePage> controles;
};

// Throws Error when the page cannot be read. `adresse` is a local file.
PageWeb lisPageWeb(const QUrl& adresse);

} // namespace ravo
