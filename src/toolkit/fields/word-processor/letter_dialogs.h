// The dialogs of the word processor. Each answers whether OK closed it, and then has changed what
// it was given.
#pragma once

#include "toolkit/fields/word-processor/letter_document.h"

namespace ravo {

namespace ecran_lettre {
constexpr int Image = 700, Recherche = 7620, Remplace = 7621, Occurrence = 7622, Paragraphe = 7623;
} // namespace ecran_lettre

struct TexteCherche {
    QString texte, remplacement;
    bool casse = false, motEntier = false;
};
bool enterRecherche(TexteCherche& cherche);

enum class Remplacement { Aucun = 2, UnParUn = 1, Tout = 3 };
Remplacement enterRemplacement(TexteCherche& cherche);
// Oui, Non, Annuler, or `toutRemplacer`.
constexpr int toutRemplacer = 17;
int askWhetherToReplace();

// The properties that were typed over.
bool enterParagraphe(QTextBlockFormat& format);
// `largeur` is in the unit of the layout.
bool enterImage(PlaceImage& place, double& largeur);

} // namespace ravo
