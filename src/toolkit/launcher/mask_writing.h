// Writes the lines of a print mask, for the reports that build theirs at run time. Each function
// answers whether the file took the line.
#pragma once

#include "core/printing/mask/mask_descriptor.h"

class QIODevice;

namespace ravo {

struct FTGA;

// A text longer than a mask line goes on over a second one.
bool OBJETTRT_EcritLigne(QIODevice& masque, const QByteArray& texte);

// A field of the report generator: a value, a fixed text, or a sequence of that printer.
bool OBJETTRT_EcritChamp(QIODevice& masque, int largeur, const FTGA& definition,
                         const QString& imprimante, int colonne = 0, int ligne = 0);

struct BlocMasque {
    MaskKind kind;
    MaskStep step = MaskStep::Begin;
    int niveau = 0;
    int lignes = 0;
    std::string_view code{};
    int fichier = 0;
    int champ = 0;
    int handler = 0;
    int numero = 0; // block, entered level or page action
    int cle = 0;    // repeat key
    bool avecHauteur = false;
    bool finDeLigne = true;
};

bool OBJETTRT_EcritBloc(QIODevice& masque, const BlocMasque& bloc);

} // namespace ravo
