// Case, accents and fixed widths.
#pragma once

#include <QString>

namespace ravo {

// The modes above 10 also turn apostrophes into blanks.
enum class Casse {
    Majuscules = 1,
    Minuscules = 2,
    Initiale = 3,
    MajusculesAccentuees = 4, // of people's names
    MajusculesSansApostrophe = 11,
    MinusculesSansApostrophe = 12,
    InitialeSansApostrophe = 13,
};

// The conversion that declarations and stored codes rely on. It folds a fixed list of accented
// letters, which has É but not È or À; to compare or search, use foldText().
QString ConvertitCasse(QStringView source, Casse mode = Casse::Majuscules);

// Capitals without any accent: "Émile" and "EMILE" fold alike. Keys sort and match this way.
QChar foldCharacter(QChar character);
QString foldText(QStringView text);

bool isBlank(QStringView text);
QString trimmedRight(QStringView text);

// Cut, or padded on the right with blanks.
QString fixedWidth(QStringView text, int width);

// For a text that is broken into lines: none begins with a mark that French sets apart from its
// word, or ends with an opening one or within an amount.
QString avecEspacesInsecables(QString text);

QString zeroPadded(long long number, int digits);

} // namespace ravo
