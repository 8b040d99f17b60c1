// The records of the DAS file: zones of text placed over a template, written as blocks.
#pragma once

#include "core/datamodel/records/TDateHeure.h"

#include <QString>

namespace ravo {

struct F_RENSSAL;

// The fixed list of letters that lose their accent; the others keep it.
QString DECL_UT_ChaineMajuscule(const QString& texte);
bool DECL_UT_QueDesChiffres(const QString& texte);
// The 13 characters of a NIR whose blanks are zeros, but for those of the department; one that is
// empty has a form of its own.
QString DECL_UT_NumeroSecu(const QString& numero);
// That of a married woman is her own, when it is known.
QString DECL_UT_NomDeNaissance(const F_RENSSAL& fiche);
// The amount rounded, with no decimal point, after as many zeros as the width needs; these come
// before the sign of a negative one: "00000-1234".
QString DECL_UT_Montant(int decimales, int largeur, double montant);

// For the records that say when something was done.
TDateHeure DECL_UT_Maintenant();
// For a correction of a record: never the moment that it has, by which prepared ones are known.
TDateHeure DECL_UT_MomentDeCorrection(DayNumber date, int heure);

// A record as the file has it. In the diagnostic mode each of its blocks is a line.
QByteArray DECL_UT_EcritBlocs(const QString& fiche, int tailleBloc);
// What `taille` characters take there.
int DECL_UT_Longueur(int taille, int tailleBloc);

// One record. Positions count from 1 in its data, which leave out the blocks' prefixes.
class EnregistrementDAS {
public:
    static constexpr int tailleBloc = 128;
    static constexpr int taillePrefixe = 8;
    static constexpr int tailleDonnees = tailleBloc - taillePrefixe;
    static constexpr int tailleCourte = 672;

    EnregistrementDAS(QStringView code, int blocs);

    // An insertion widens the record there: this zone has the room, and the later ones move on.
    void place(int position, int largeur, const QString& texte, int insertion = 0);
    // Whatever was inserted before.
    void placeFixe(int position, int largeur, const QString& texte);

    QString complet() const;
    QString court() const;

private:
    QString modele_;
    QString donnees_;
    int blocs_;
    int decalage_ = 0;
};

} // namespace ravo
