// The screens that the report generator drew for the old interface: texts, lines, frames and fields
// on 80 by 25 characters, kept in "GA/<name>.TXT" and ".TGA".
#pragma once

#include "core/forms/text-mode/text_fields.h"
#include "core/session/records/FTGA.h"

namespace ravo {

// One item of such a screen, in the attributes of its FTGA record. Its text is TG_Libelle, and the
// key that employee screens search by is TG_Libelle2.
struct ElementEcranGA {
    enum Genre : Byte { Champ = 0, Cadre = 1, Texte = 3, Separation = 4 };

    Genre genre = Champ;
    Byte colonne = 0, ligne = 0;
    Byte largeur = 0, hauteur = 0;
    Byte trait = 0, cadrage = 0;
    Byte colonneDuChamp = 0, ligneDuChamp = 0;
    Byte actif = 1;
    Int16 ecran; // that a button opens
};
static_assert(sizeof(ElementEcranGA) <= sizeof FTGA::TG_Attributs);

// The next screen to show: "FEN" and 12 give FEN00012. Number 0 names none.
void GAUTIL_FixeEcran(const QString& prefixe, int numero);

class EcranGA {
public:
    // Draws the screen that is named, which is then named no more. Without its files, nothing.
    void GAUTIL_AfficheEcran(EcranTexte& ecran);

    const std::vector<DescripteurChamp>& champs() const { return champs_; }
    // By the field's rank, from 1. Empty, or 0, for a field that has none.
    QString GAUTIL_TexteCle(int rang) const;
    int GAUTIL_EcranBouton(int rang) const;

private:
    struct Infos {
        QString cle;
        int ecran = 0;
    };
    void addField(EcranTexte& ecran, const FTGA& item, const ElementEcranGA& shape);

    std::vector<DescripteurChamp> champs_;
    std::vector<Infos> infos_;
};

} // namespace ravo
