// Where the descriptions of reports and imports are, and the character set of each format.
#pragma once

#include "core/forms/line_reader.h"

#include <QStringList>

namespace ravo {

constexpr int MaskNameLimit = 14;

struct DemandeFichierEtat {
    QString nom;                     // cut to MaskNameLimit
    int genreSortie = 0;             // the kind of the print destination
    bool importation = false;        // an import format rather than a report
    bool formulaireStandard = false; // a graphic destination does not look for a drawn form first
    int selecteur = 1; // 0: only imports and the word processor may read a description
};

// The files that may hold the description, the preferred one first. None for a name that would lead
// to another folder.
QStringList descriptionPaths(const DemandeFichierEtat& demande);

// Shows error 6 or 8 and answers nothing when it cannot. Sets the format letter.
std::optional<LecteurLignes> IOEDIT_OuvreFichierEtat(const DemandeFichierEtat& demande);

// The last letter of the extension of the description opened last, as a capital: "B" for an
// export, "I" for an import. Null when there is none.
QChar IOEDIT_Lettre();
void IOEDIT_FixeLettre(QStringView text);

// False when "PARAMIMPEXP.INI" says that the format's files are in code page 850.
bool IOEDIT_EstAnsi(bool importation, bool parametrable, const QString& format);

QString IOEDIT_NomAnsi(const QString& name);

// Converts between code pages 850 and 1252. With `replace`, or when both names are the same, the
// result takes the place of the source. A failure leaves the source as it was.
bool IOEDIT_ConvertitFichier(bool versAnsi, const QString& source, const QString& destination,
                             bool replace = false);

} // namespace ravo
