// A mask source once read: its levels, bands and rows, laid out in twips from the page's margins.
#pragma once

#include "core/printing/compiler/mask_compiler.h"
#include "core/printing/mask/form_object.h"
#include "core/printing/mask/mask_descriptor.h"

#include <QStringList>

#include <memory>
#include <optional>
#include <set>
#include <vector>

namespace ravo::mask_source {

struct Place {
    QString file;
    int line = 0;

    [[noreturn]] void refuse(const QString& reason) const;
};

enum class Align { Natural, Left, Centre, Right };

struct Style {
    FormFont font{.face = "Liberation Sans"};
    int points = 9;
    FormColour colour = 0;
    Align align = Align::Natural;
    std::uint8_t vertical = form_text::Middle;
    int padding = 68;
    int indent = 0;
    int height = 0; // of a row; 0 lets the fonts decide
    int lines = 1;
    int span = 1;
    int angle = 0;
    char leader = 0;
    bool inSheet = true;

    // The decoration of a row is drawn once, across the row: its cells do not inherit it.
    struct Decoration {
        std::optional<FormColour> fill, above, below, grid, stroke;
        int pattern = 0;
        int thickness = 10;
        int radius = 0;
    } decoration;
};

// A literal text in code page 1252, or a field.
struct Piece {
    QByteArray literal;
    std::optional<MaskDescriptor> field;
    bool widthGiven = false;
};

struct Cell {
    std::vector<Piece> pieces;
    Style style;
    int x = 0;
    int width = 0;

    const MaskDescriptor* soleField() const;
    bool isLiteral() const { return pieces.size() == 1 && !pieces.front().field; }
    Align alignment() const;
};

struct Element {
    enum Kind { Row, Line, Part, Frame, Rule, Picture, Call, Space, Drawn, Letter, PageEnd };

    Kind kind = Row;
    Place place{};
    Style style{};
    int x = 0, y = 0, width = 0, height = 0;
    std::vector<Cell> cells{};
    FormObject drawn{};      // of a drawn form; its cell, if any, gives its value
    QByteArray paragraphs{}; // of a letter, as the spool names them
};

struct Level;

struct Band {
    Place place;
    std::vector<Element> elements;
    int cursor = 0; // where the next row goes
    int extent = 0; // the bottom of what is in the band
    std::optional<int> givenHeight, at, until;
    int keep = 0;
    int number = 0;
    bool hidden = false;
    bool alone = false;     // no other block of its record follows
    bool pageEnded = false; // what follows is on another page, and takes no room on the first
    std::unique_ptr<Level> child;

    int height() const { return givenHeight.value_or(extent); }
};

struct Level {
    int number = 0;
    Band heading, summary, overflow;
    std::vector<Band> blocks;
};

struct Mask {
    std::set<MaskForm> forms{MaskForm::Page, MaskForm::Text, MaskForm::Sheet};
    Orientation orientation = Orientation::Portrait;
    int left = 680, top = 567, right = 680, bottom = 567;
    Level root;
    Band footer;
    QStringList fieldNames;
};

bool isNumber(const MaskDescriptor& field);
// Stores the alignment the way the field's type codes it.
void alignField(MaskDescriptor& field, Align align);

// The text of a source or of an included file; `from` is blamed when it cannot be read.
QString readSource(const QString& path, const Place& from);
Mask parse(const QString& source, const QString& fileName);

} // namespace ravo::mask_source
