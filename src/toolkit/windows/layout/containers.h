// The pieces of a screen that are not fields: titled blocks, folding panes, splitters and texts.
#pragma once

#include "core/forms/screen_description.h"

#include <QLabel>
#include <QSplitter>

namespace ravo {

class TMyMDIChild;

// A card with a title; as a pane it folds when its title is clicked.
class TContainerElastic : public QWidget {
public:
    static constexpr int sideMargin = 12;

    TContainerElastic(const ScreenItem& item, bool nested);

    QWidget& content() const { return *content_; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QWidget* foldingTitle(const ScreenItem& item);

    QWidget* content_;
    bool nested_;
};

// Remembers where the user leaves its bars.
class TQNSplitter : public QSplitter {
public:
    TQNSplitter(int ecran, const ScreenItem& item);
    // Once its children are in.
    void LitPosition();

private:
    QList<int> stored() const;
    void EcritPosition() const;

    QString key_;
    const ScreenItem& item_;
};

// A wrapped sentence: fixed, or bound to a value.
class TStatic2 : public QLabel {
public:
    explicit TStatic2(const ScreenItem& item);

    const ScreenItem& item() const { return item_; }
    void refresh(TMyMDIChild& ecran);
    QString text() const { return text_; }
    void setText(const QString& text);
    QSize sizeHint() const override;

    bool hiddenByUser = false; // from the next refresh

private:
    const ScreenItem& item_;
    QString text_;
};

// Gives a label the look that a Style attribute names.
void applyTextStyle(QWidget& label, const QString& style);
QWidget* makeRule();

} // namespace ravo
