// Turns the items of a screen into widgets and layouts.
#pragma once

#include "core/forms/screen_description.h"

#include <map>
#include <span>

class QBoxLayout;
class QGridLayout;
class QLabel;
class QWidget;

namespace ravo {

class ScreenBody;
class ScreenPage;
class TEditChamps;
class TPageEcran;

class LayoutBuilder {
public:
    explicit LayoutBuilder(ScreenBody& body) : body_(body) {}

    // Lays the items out as a stack of rows. True when one of them can use more height.
    bool fill(QWidget& block, std::span<const ScreenItem> items, int margin = 0);
    QWidget* buttonRow(const ScreenItem& item);

private:
    struct Piece {
        QWidget* widget = nullptr; // none for an invisible field
        QLabel* label = nullptr;
        bool tall = false; // takes the height that is left
        bool wide = true;  // takes the width of the row
    };

    // Stacks that stand one above the other, whose labels share one width.
    struct LabelColumn {
        std::map<QGridLayout*, int> indents;
        int end = 0; // where the longest label ends
    };

    bool stack(QWidget& block, std::span<const ScreenItem> items);
    void addRow(QGridLayout& grid, int& row, const Piece& piece);
    Piece build(const ScreenItem& item);
    Piece field(const ScreenItem& item);
    Piece text(const ScreenItem& item);
    Piece line(const ScreenItem& item);
    Piece table(const ScreenItem& item);
    Piece block(const ScreenItem& item);
    Piece columns(const ScreenItem& item);
    Piece splitter(const ScreenItem& item);
    Piece pages(TPageEcran* control);
    Piece standingAlone(const ScreenItem& item);
    void alignLabel(QGridLayout& grid, const QLabel& label);
    void followFieldsSince(std::size_t first, QWidget* widget);

    ScreenBody& body_;
    ScreenPage* page_ = nullptr;
    LabelColumn* labels_ = nullptr;
    bool inCard_ = false;
};

} // namespace ravo
