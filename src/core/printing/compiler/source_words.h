// The small grammars of a mask source: words, lengths, style options and the fields in braces.
#pragma once

#include "core/printing/compiler/mask_source.h"

#include <QHash>

namespace ravo::mask_source {

// A statement is its words, then the cells that "|" introduces.
struct Statement {
    Place place;
    QStringList words;
    QStringList cells;
};

std::vector<Statement> splitStatements(const QString& source, const QString& fileName);

int readInteger(const QString& word, int lowest, int highest, const Place& place);
// From millimetres to twips.
int readLength(const QString& word, const Place& place);

// The styles and fields that a source has named.
struct Definitions {
    QHash<QString, QStringList> styles;
    QHash<QString, QStringList> fields;
    QStringList fieldNames; // the names of values that were read

    void apply(const QStringList& options, Style& style, const Place& place) const;
    Piece readField(QStringList words, const Place& place);
    std::vector<Piece> readPieces(const QString& text, const Place& place);
    // A cell may open with its own options in brackets.
    Cell readCell(QString text, const Style& rowStyle, const Place& place);
};

} // namespace ravo::mask_source
